// Many clients use one daemon in every way. If the daemon's sanitizer finds something, the daemon does not exit with 0.
#include <random>

#include <mox/async.h>

#include "core/async/async_record.h"
#include "tarix/geps.h"
#include "tests/daemon_process.h"
#include "tests/threads/threads_test.h"

namespace mox::test {
namespace {

bool shows(const Answer& answer, const std::string& text)
{
    return answer.reply.find(text) != std::string::npos;
}

// Polls until the request has ended.
Answer outcomeOf(const std::function<Answer()>& poll)
{
    // The callers poll in XML and in JSON, so a state may appear as the text of an element, as a
    // JSON string or as a message. A new way to poll needs its own texts here, or an unfinished
    // request would pass for an ended one.
    constexpr const char* underWay[] = {">Queued<", ">Progress<", "\"queued\"", "\"in-progress\"", "Txn is queued"};
    const auto end = Clock::now() + std::chrono::minutes(1);
    while (true) {
        const auto answer = poll();
        const bool isUnderWay = std::ranges::any_of(underWay, [&](const char* state) { return shows(answer, state); });
        // After a minute the last answer is returned all the same, with a failure recorded, so
        // that a hanging request cannot hang the test.
        if (!isUnderWay || Clock::now() > end) {
            EXPECT_FALSE(isUnderWay) << answer.reply;
            return answer;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
}

// ---- Documents

Answer runAsync(Client& client, const std::string& document)
{
    // Puts the type right behind the opening tag's name: <Request opcode="..." becomes <Request
    // type="async" opcode="...". The document must therefore begin with exactly "<Request".
    const auto started = client.send("<Request type=\"async\"" + document.substr(strlen("<Request")));
    const auto poll = format(R"(<Request type="async" asyncId="%d"/>)", idIn(started.text()));
    return outcomeOf([&] { return client.send(poll); });
}

void forward(Client& client, const Document& document)
{
    // This goes around Client::send and calls the forwarding function directly, so it counts the
    // request and sets the session's flags itself. The reply belongs to the caller.
    char* reply = nullptr;
    int32_t length = 0;
    requestsSent.next();
    client.session.flags = document.flags;
    const auto result = MOX_ProcessXMLRequestThruMoxd(&client.session, getMySwitch(), document.text.c_str(),
                                                      static_cast<int32_t>(document.text.size()), &reply, &length);
    // A provider may refuse a read, so a failed result is accepted, but not a broken connection to
    // the daemon, nor a success with an empty reply.
    EXPECT_STRNE(result.text, "ipcSendRcv failed") << document.name;
    EXPECT_TRUE(failed(result) || length > 0) << document.name;
    free(reply);
}

// ---- Commands, as REST clients start, poll and abort them

Answer askRest(Client& client, const std::string& attribute, const char* name, const std::string& content)
{
    // The attribute is a whole JSON member, such as "asyncId": 7, and the content is what stands
    // between the braces of the class. Both are pasted in as they are.
    const auto document = format(R"({"request": {"type": "async", "restFormat": 2, "opcode": "Extrinsic", %s,
                                     "restOperation": 16, "classname": "%s", "class": {"%s": {%s}}}})",
                                 attribute.c_str(), name, name, content.c_str());
    MOX_AuthInfo admin = senderWith(role::admin);
    requestsSent.next();
    client.session.flags = MOX_SESSION_REST;
    return replyTo(client.session, client.wwn, document, &admin);
}

int32_t startCommand(Client& client, const std::string& line)
{
    // The line is not escaped, so it must not contain quotes or backslashes.
    return idIn(
        askRest(client, R"("opname": "CLICommand")", "cli-command", "\"command-buffer\": \"" + line + '"').text());
}

Answer pollRest(Client& client, int32_t id)
{
    return askRest(client, format("\"asyncId\": %d", id), "show-status", "");
}

void runCommands(Client& client, size_t turn)
{
    // Turns 0, 1, 2 and 3 run as user0, user1, user2 and user0, so several threads may use one
    // name at the same time.
    gset_eff_name(format("user%zu", turn % 3).c_str());
    // All three commands are started before the first is polled, so their outputs can be confused
    // if the daemon mixes up its ids. The turn comes from a counter that the threads share, so no
    // other round uses the same words.
    std::map<int32_t, std::string> words;
    for (int i = 0; i < 3; ++i) {
        const auto word = format("word-%zu-%d.", turn, i);
        words[startCommand(client, "say " + word)] = word;
    }
    for (const auto& started : words) {
        const auto answer = outcomeOf([&] { return pollRest(client, started.first); });
        EXPECT_HOLDS(answer.reply, started.second) << answer.result.text;
    }
}

// While a command is just starting or ending, it cannot be aborted, so the abort is repeated.
void abortCommand(Client& client)
{
    // Each poll of the outer loop first sends another abort, waits for the outcome of that abort,
    // which is a request with its own id, and only then asks for the state of the command. The
    // loop ends when the command itself has ended.
    const int32_t id = startCommand(client, "endless");
    const auto answer = outcomeOf([&] {
        const auto abort =
            askRest(client, R"("opname": "AbortOperation")", "abort-parameters", format("\"message-id\": %d", id));
        const int32_t abortId = idIn(abort.text());
        const auto outcome = outcomeOf([&] { return pollRest(client, abortId); });
        EXPECT_TRUE(shows(outcome, "\"done\"") || strcmp(outcome.result.text, "Unable to abort the operation") == 0)
            << outcome.result.text << outcome.reply;
        return pollRest(client, id);
    });
    // The command sleeps for two minutes, longer than outcomeOf waits, so it cannot end by itself
    // in time to hide an abort that did nothing.
    EXPECT_STREQ(answer.result.text, "Operation aborted") << answer.reply;
}

// ---- Transactions

// Like whichSwitch, but for an object with two properties.
std::string operation(const char* opcode, const char* className, const std::string& two)
{
    // The text starts with a space and has no opening tag, so it fits behind "<Request" as well as
    // behind a Request that already has a type and a txnId. The count of properties is fixed, so
    // pass exactly two results of value().
    return format(R"( opcode="%s" objectCount="1"><Class name="%s" majorVersion="1" minorVersion="3"
                      propertyCount="2">%s</Class>)",
                  opcode, className, two.c_str());
}

// The text goes into the XML without escaping, so it must not contain markup characters.
std::string value(const char* name, const std::string& text, const char* type = "string")
{
    return format(R"(<Property name="%s" type="%s" encoding="No Encoding"><Value>%s</Value></Property>)", name, type,
                  text.c_str());
}

// Runs a transaction with these steps, commits it, and returns the replies to the steps.
Answer commit(Client& client, const char* type, const std::vector<std::string>& steps)
{
    const auto act = [&](const char* opcode, const std::string& two) {
        return client.send("<Request" + operation(opcode, "Zorvant_Txn", two) + "</Request>");
    };
    const int32_t id = idIn(act("CreateInstance", value("type", type) + value("action", "START")).text());
    const auto inside = format(R"(<Request type="txn" txnId="%d")", id);
    // Inside the transaction each step is only accepted at first. Whether it worked shows in the
    // replies that are fetched after the commit.
    for (const auto& step : steps)
        EXPECT_RESULT(client.send(inside + step + "</Request>").result, MOX_SUCCESS, "");
    // The result of the commit is not looked at here; a failure must show in the replies or in the
    // record below.
    act("SetInstance", value("Id", std::to_string(id), "uint32") + value("action", "COMMIT"));
    const auto replies = outcomeOf([&] {
        return client.send(inside + R"( objectCount="1" opcode="EnumerateAssociatedInstances"><Class
            name="Zorvant_TxnResponse" majorVersion="1" minorVersion="3" propertyCount="0"/></Request>)");
    });
    EXPECT_LACKS(replies.reply, "<Error");

    // Compares the transaction's own record with what was sent: it must be closed, and its
    // sequence must equal the number of steps, so a lost or repeated step is noticed.
    auto question = recordOf(MOX_REQUEST_TXN, id);
    MOX_AsyncRecord record{};
    EXPECT_EQ(mox_getAsyncStatus(&client.session, &question, &record), 0);
    EXPECT_EQ(record.txnStatus, MOX_TXN_CLOSED) << record.message;
    EXPECT_EQ(size_t(record.sequence), steps.size());
    return replies;
}

TEST_F(Threads, EachClientOfTheDaemonGetsItsOwnAnswers)
{
    tarix::installCommand("/tarix/link_bin/say", "echo \"$1\"");
    // With exec, sleep takes the place of the shell, so the command is a single process.
    tarix::installCommand("/tarix/link_bin/endless", "exec /bin/sleep 120");
    DaemonProcess daemon;
    ASSERT_NO_FATAL_FAILURE(daemon.start("chassis"));

    auto reads = allReads();
    std::erase_if(reads, [](const Document& document) { return document.text.starts_with('{'); });
    // The order follows from the seed of the test program, so a run with the same seed sends the
    // documents in the same order.
    std::ranges::shuffle(reads, std::mt19937(::testing::UnitTest::GetInstance()->random_seed()));
    Counter forwarded, commands, aborts, transactions;

    add(4, [&](Client& client) {
        // Two successive turns get the same document, so that a provider also runs beside itself:
        // turns 0 and 1 take the first, 2 and 3 the second. After the last document it starts
        // again.
        forward(client, reads[forwarded.next() / 2 % reads.size()]);
        client.expectOwnSwitch(
            client.send("<Request opcode=\"MultiCode\"><Operation" + whichSwitch + "</Operation></Request>"));
    });
    add(3, [](Client& client) { client.expectOwnSwitch(runAsync(client, "<Request" + whichSwitch + "</Request>")); });
    add(4, [&](Client& client) { runCommands(client, commands.next()); });
    add(2, [&](Client& client) {
        aborts.next();
        abortCommand(client);
    });
    // There is one such thread for each switch, so a switch has one zoning transaction of this
    // kind at a time.
    add(switches.size(), [&](Client& client) {
        transactions.next();
        client.expectOwnSwitch(commit(client, "ZONE_TXN", {whichSwitch, whichSwitch}));
    });
    add(1, [&](Client& client) {
        transactions.next();
        // The policy is created in one transaction and deleted in the next, so each turn leaves
        // things as it found them and the following turn can create the same name again. A second
        // thread on this switch would collide with it.
        const auto policy = value("Name", "site") + value("Type", "IPv4");
        for (const char* opcode : {"CreateInstance", "DeleteInstance"})
            commit(client, "IPF_TXN", {operation(opcode, "Zorvant_IPFilterPolicy", policy)});
    });
    runSideBySide("test");
    std::cout << forwarded.value() << " reads from " << reads.size() << " documents; rounds of commands "
              << commands.value() << ", of aborts " << aborts.value() << ", of transactions " << transactions.value()
              << '\n';

    // If SIGCHLD were ignored, the system would drop the exit status of the child, and the wait
    // below could not get it.
    signal(SIGCHLD, SIG_DFL);
    daemon.tell(SIGTERM);
    EXPECT_EQ(daemon.wait(), 0);
}

} // namespace
} // namespace mox::test
