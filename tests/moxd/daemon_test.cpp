// Runs the daemon as a separate process, with this process as its client.
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include <mox/async.h>
#include <mox/classes/operations_status.h>

#include "platform/switch/em_objects.h"
#include "tests/documents.h"
#include "tests/daemon_process.h"
#include "platform/switch/wwn.h"
#include "tests/fixture.h"
#include "tarix/standin/chassis/inventory.h"

using namespace mox;
using namespace mox::test;
namespace fs = std::filesystem;

namespace {

// Each test gets a fresh fixture and with it a newly started daemon, while the test itself acts as
// the client through the session of the base class. Requests go out with ask(), which leaves the
// answer in reply. The other helpers build on it, or read the daemon's records directly.
class DaemonTest : public SwitchTest {
protected:
    // GoogleTest calls this once before the first test of a suite, and again for the derived
    // fixture, which is a suite of its own. The module must be in its place before MOX_Initialize,
    // since this process will not look for it a second time.
    static void SetUpTestSuite()
    {
        // A process loads class modules only once, but each new daemon loads them again.
        tarix::reset();
        installModule();
        MOX_Session first{};
        ASSERT_EQ(MOX_Initialize("test", &first, nullptr, nullptr).code, MOX_SUCCESS);
    }

    // The module and the commands are installed before the daemon starts, so it finds them from
    // its first request on. Any other command name, such as "missing", has no script here and
    // serves the tests as a failing command.
    DaemonTest()
    {
        installModule();
        tarix::installCommand("/tarix/link_bin/show", "echo \"shown to $ROLE_ID\"");
        // This command blocks until the file exists and looks for it every 20 ms. A test can so
        // hold a request in progress for as long as it needs, without relying on timing.
        tarix::installCommand("/tarix/link_bin/wait",
                              "while [ ! -e '" + tarix::path("/tmp/go") + "' ]; do sleep 0.02; done; echo waited");
        daemon.start();
    }

    // Runs more than once in a process. Without overwrite_existing, copy_file reports an error
    // when the library is already there.
    static void installModule()
    {
        fs::create_directories(tarix::path("/tarix/lib"));
        fs::copy_file(TEST_COMMAND, tarix::path("/tarix/lib/libmox_command.so.1.0"),
                      fs::copy_options::overwrite_existing);
    }

    // Opening the stream creates the file, and the temporary closes it at once. The file stays, so
    // a "wait" that starts later in the same test returns immediately.
    static void letGo() { std::ofstream(tarix::path("/tmp/go")); }

    // The command is put into the XML as it stands, so it must not contain characters that XML
    // reserves, such as < or &. The empty output property asks for the command's output.
    static std::string document(const std::string& attributes, const std::string& command,
                                const char* opcode = "GetInstance")
    {
        return "<Request " + attributes + " objectCount=\"1\" opcode=\"" + opcode +
               R"("><Class name="Zorvant_TestCommand" majorVersion="1" minorVersion="3" propertyCount="2">
               <Property name="line" type="string" encoding="No Encoding"><Value>)" +
               command + R"(</Value></Property>
               <Property name="output" type="string" encoding="No Encoding"><Value/></Property></Class></Request>)";
    }

    // The next call overwrites reply, and that includes the calls made by poll(), result() and
    // replies(). Check the text before asking again.
    MOX_Result ask(const std::string& document, MOX_AuthInfo* caller = nullptr)
    {
        const auto answer = replyTo(session, wwn, document, caller);
        reply = answer.reply;
        return answer.result;
    }

    // Has the daemon run a command, and returns the request's id.
    int32_t start(const std::string& command, MOX_AuthInfo* caller = nullptr, const char* opcode = "GetInstance")
    {
        // Success means here that the request was accepted. What the command did is learned later,
        // by polling with the id.
        EXPECT_RESULT(ask(document("type=\"async\"", command, opcode), caller), MOX_SUCCESS, "");
        return idIn(reply);
    }

    MOX_Result poll(int32_t id) { return ask("<Request type=\"async\" asyncId=\"" + std::to_string(id) + "\"/>"); }

    // Polls as long as the reply shows the text.
    MOX_Result pollWhile(int32_t id, const std::string& text)
    {
        MOX_Result result{};
        // A failed poll ends the wait too, as its reply need not show any state. The result is
        // captured by reference, so the caller gets that of the last poll, even if the text stayed
        // until the wait gave up.
        EXPECT_TRUE(comesTrue([&] {
            result = poll(id);
            return failed(result) || reply.find(text) == reply.npos;
        })) << id
            << " stays " << text;
        return result;
    }
    // Waits first for the request to leave the queue and then for its end, and leaves the final
    // answer in reply. The second wait polls anew even if the first one already met the answer, so
    // a quick request may be fetched twice.
    MOX_Result result(int32_t id)
    {
        pollWhile(id, ">Queued<");
        return pollWhile(id, ">Progress<");
    }

    // Reads the record of a request or transaction instead of its response, and does not touch
    // reply. Unlike poll(), it therefore does not fetch the answer.
    MOX_AsyncRecord statusOf(int32_t id, MOX_RequestType type = MOX_REQUEST_ASYNC)
    {
        MOX_AsyncRecord question{};
        MOX_AsyncRecord record{};
        question.id = id;
        question.requestType = type;
        EXPECT_EQ(mox_getAsyncStatus(&session, &question, &record), 0);
        return record;
    }

    // The call itself must succeed even for a request that cannot be aborted. The refusal is in
    // the replyStatus that is returned, for example MOX_NOT_ABORTABLE.
    int32_t abort(int32_t id)
    {
        MOX_AsyncRecord question{};
        MOX_AsyncRecord record{};
        question.id = id;
        EXPECT_EQ(mox_abortAsyncOperation(&session, &question, &record), 0);
        return record.replyStatus;
    }

    DaemonProcess daemon;
    std::string reply;
    MOX_AuthInfo admin = senderWith(role::admin);
    MOX_AuthInfo observer = senderWith(role::user);
};

TEST_F(DaemonTest, ALongRequestIsPolledAndFetched)
{
    // The command is held until letGo(), so the request cannot skip the progress state that is
    // checked next.
    const auto id = start("wait");
    EXPECT_RESULT(pollWhile(id, ">Queued<"), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, ">Progress<");
    letGo();
    EXPECT_RESULT(result(id), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, ">waited\n<");
    // The response has been fetched by now, which moves the state on from MOX_DONE.
    EXPECT_EQ(statusOf(id).state, MOX_DELIVERED);
    EXPECT_RESULT(poll(4194400), MOX_FAILED, "Unable to retrieve response");
    EXPECT_RESULT(result(start("missing")), MOX_FAILED, "the command failed");
}

TEST_F(DaemonTest, RunsWithTheRightsOfTheCaller)
{
    std::fill(std::begin(session.roleTable), std::end(session.roleTable), role::user);
    EXPECT_RESULT(result(start("show", &observer)), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "shown to user");

    // If the library lets a request pass by mistake, the daemon must refuse it.
    const std::string change = document("type=\"async\"", "show", "SetInstance");
    EXPECT_RESULT(ask(change, &observer), MOX_NOT_AUTHORIZED, "Authorization Error");
    // The request is placed by hand, past the check that has just refused it. The context carries
    // the observer's roles, which is what the daemon has to judge by.
    MOX_AsyncRecord record{};
    MOX_AsyncRecord scheduled{};
    record.id = 4'200'000;
    record.context = {0, {}, 1, observer.userRole, observer.chassisRole, 0};
    // The document is stored under the id first, because the scheduled record holds no more than
    // that id to find it by.
    ASSERT_EQ(mox_save(record.id, change.data(), change.size()), 0);
    ASSERT_EQ(mox_scheduleAsyncRequest(&session, &record, &scheduled), 0);
    EXPECT_RESULT(result(record.id), MOX_SUCCESS, "");
    // Fetching the response succeeds, and the refusal stands in its text.
    EXPECT_HOLDS(reply, "Authorization Error");
}

TEST_F(DaemonTest, RunsJsonRequestsOfRestFrontEnds)
{
    session.flags = MOX_SESSION_REST;
    const std::string document = R"({"request": {"type": "async", "restFormat": 2, "opcode": "GetInstance",
        "restOperation": 16, "classname": "sample-container", "class": {"sample-container": {}}}})";
    EXPECT_RESULT(ask(document, &admin), MOX_SUCCESS, "");
    const int32_t id = idIn(reply);
    // The end is awaited through the record, since poll() would send an XML request in a session
    // that is set to REST. The stored response is then read directly.
    ASSERT_TRUE(comesTrue([&] { return statusOf(id).state == MOX_DONE; }));
    char* text = nullptr;
    int32_t length = 0;
    ASSERT_EQ(mox_retrieve(id, &text, &length), 0);
    EXPECT_HOLDS(text, "sample-uint32");
    // mox_retrieve hands over a buffer that the caller has to free.
    free(text);
}

TEST_F(DaemonTest, TheItemsOfAModulesListMayLackAName)
{
    session.flags = MOX_SESSION_REST;
    // Both documents carry the same list, once as bare strings in a JSON array and once as
    // repeated elements within an element of the same name. They are decoded in this process and
    // have to give the same two texts.
    const std::string documents[] = {
        R"({"request": {"restFormat": 2, "restOperation": 32, "opcode": "SetInstance", "classname": "test-command",
            "class": {"test-command": {"options": {"options": ["-a", "-b"]}}}}})",
        R"(<Request restFormat="1" restOperation="32" opcode="SetInstance" objectCount="1"><Class name="test-command">
            <test-command><options><options>-a</options><options>-b</options></options></test-command></Class></Request>)",
    };
    for (const auto& document : documents) {
        MOX_Request request{};
        MOX_RequestAttributes attributes{};
        const auto length = static_cast<int32_t>(document.size());
        // The first character tells the formats apart: { for JSON, < for XML.
        const auto result = document[0] == '{'
                                ? MOX_DecodeJSON(&session, document.c_str(), length, wwn, &request, &attributes)
                                : MOX_DecodeXML(&session, document.c_str(), length, wwn, &request);
        EXPECT_RESULT(result, MOX_SUCCESS, "");
        ASSERT_EQ(request.op.objects.count, 1);
        EXPECT_EQ(textsOf(*request.op.objects.instances[0]->find("options")), (std::vector<std::string>{"-a", "-b"}));
        mox_FreeRequest(&session, &request);
        // Only the JSON decoder is given the attributes. After the XML document the pointers are
        // still null, which free() accepts.
        for (char* owned : {attributes.responseUrl, attributes.className, attributes.opname})
            free(owned);
    }
}

TEST_F(DaemonTest, AStoppedDaemonFinishesAndTheNextOneGoesOn)
{
    const auto running = start("wait");
    const auto waiting = start("show");
    // The signal has to meet the first request while it runs, with the second still behind it.
    pollWhile(running, ">Queued<");
    daemon.tell(SIGTERM);
    // Gives the signal time to arrive. If the command were let go at once, the daemon could finish
    // it and begin the second request before it knows that it should stop.
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    letGo();
    EXPECT_EQ(daemon.wait(), 0);
    // With no daemon there is no status to be had, yet the same id yields its result after the
    // start below. The requests thus outlast the process.
    EXPECT_RESULT(poll(running), MOX_FAILED, "Unable to retrieve request status");
    daemon.start();
    EXPECT_RESULT(result(running), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "waited");
    EXPECT_RESULT(result(waiting), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "shown to");
}

TEST_F(DaemonTest, AKilledDaemonLosesNothingInSilence)
{
    const auto running = start("wait");
    const auto waiting = start("show");
    pollWhile(running, ">Queued<");
    daemon.stop(SIGKILL);
    // Looks through the stored files while no daemon runs. The document of a request that has
    // begun must be gone from them, which is also why the next daemon reports that request as
    // interrupted instead of repeating it. The waiting request has not begun and is still run.
    for (const auto& entry : fs::directory_iterator(tarix::path("/tmp/mox"))) {
        std::ifstream file(entry.path());
        const std::string text{std::istreambuf_iterator<char>(file), {}};
        // The brackets match the command as document() writes it, between the Value tags.
        EXPECT_LACKS(text, ">wait<") << "it might have been a password: " << entry.path();
    }
    // A command that outlived its daemon would otherwise go on looking for the file.
    letGo();
    daemon.start();
    EXPECT_RESULT(result(running), MOX_FAILED, "The request was interrupted by a restart of the daemon");
    EXPECT_RESULT(result(waiting), MOX_SUCCESS, "");
}

TEST_F(DaemonTest, RequestsAreAborted)
{
    const auto running = start("wait");
    const auto waiting = start("show");
    pollWhile(running, ">Queued<");
    // The request can show progress before its record has a process id. The abort below is meant
    // to meet a command whose process is known.
    ASSERT_TRUE(comesTrue([&] { return statusOf(running).pid != 0; }));
    // The waiting request goes first. If the running one were ended before it, this one could
    // start and would no longer be a waiting one.
    EXPECT_EQ(abort(waiting), MOX_ACCEPTED);
    EXPECT_EQ(abort(running), MOX_ACCEPTED);
    // The two end differently: this request never ran and is reported as aborted, while the other
    // one loses its process and so shows a failed command.
    EXPECT_RESULT(result(waiting), MOX_FAILED, "Operation aborted");
    EXPECT_RESULT(result(running), MOX_FAILED, "the command failed");
    EXPECT_EQ(abort(running), MOX_NOT_ABORTABLE);
    EXPECT_EQ(abort(4194400), MOX_UNKNOWN_REQUEST);

    // Another process must not be able to tell the daemon which process to end.
    const auto other = start("wait");
    pollWhile(other, ">Queued<");
    ASSERT_TRUE(comesTrue([&] { return statusOf(other).pid != 0; }));
    auto record = statusOf(other);
    // Puts this process's own id into the copy and keeps the real one for the comparison. If the
    // daemon took over the change, aborting the request would be aimed at the test itself.
    const int32_t pid = std::exchange(record.pid, getpid());
    mox_setAsyncStatus(&session, &record, nullptr);
    EXPECT_EQ(statusOf(record.id).pid, pid);
    letGo();
    EXPECT_RESULT(result(other), MOX_SUCCESS, "");
}

// Adds the life of a transaction: open() starts one and gives its id, step() queues a command in
// it, act() commits or stops it, and settled() waits for the steps before their outcome is read
// with replies().
class DaemonTransactionTest : public DaemonTest {
protected:
    // Without an id a new transaction is created, and with one the existing transaction is
    // changed. The object is returned because the new id is found in it.
    InstancePtr act(const char* action, int32_t id = 0)
    {
        auto transaction = object(ZORVANT_TXN_ID);
        set(&session, *transaction, ZORVANT_TXN_TYPE_ID, type);
        set(&session, *transaction, ZORVANT_TXN_ACTION_ID, action);
        if (id != 0)
            set(&session, *transaction, ZORVANT_TXN_ID_ID, id);
        const auto result = id != 0 ? MOX_SetInstance(&session, transaction.get(), wwn)
                                    : MOX_CreateInstance(&session, wwn, transaction.get());
        EXPECT_RESULT(result, MOX_SUCCESS, "");
        // The call can succeed and still leave an error in the object, so both are checked.
        EXPECT_EQ(textOfError(transaction->operationError), "");
        return transaction;
    }

    // Yields 0 if the answer holds no id, so callers can test for a value above 0.
    int32_t open() { return findInteger(*act("START"), ZORVANT_TXN_ID_ID).value_or(0); }

    // The result tells whether the step was accepted. How it ended is seen in settled() and
    // replies().
    MOX_Result step(int32_t id, const char* command)
    {
        return ask(document("type=\"txn\" txnId=\"" + std::to_string(id) + '"', command, "SetInstance"));
    }

    // Waits until no step of the transaction waits or runs, and returns its record.
    MOX_AsyncRecord settled(int32_t id)
    {
        MOX_AsyncRecord record{};
        EXPECT_TRUE(comesTrue([&] {
            record = statusOf(id, MOX_REQUEST_TXN);
            return record.state != MOX_QUEUED && record.state != MOX_IN_PROGRESS;
        })) << "the steps of transaction "
            << id << " do not end";
        return record;
    }

    // The answer also stays in reply, which the callers use in their failure messages.
    std::string replies(int32_t id)
    {
        EXPECT_RESULT(ask("<Request type=\"txn\" txnId=\"" + std::to_string(id) +
                          R"(" objectCount="1" opcode="EnumerateAssociatedInstances">
                          <Class name="Zorvant_TxnResponse" majorVersion="1" minorVersion="3" propertyCount="0"/>
                          </Request>)"),
                      MOX_SUCCESS, "");
        return reply;
    }

    // The kind of transaction that act() names. A test that needs another one sets it before
    // open().
    const char* type = "ZONE_TXN";
};

// The daemon has a simulated switch of its own, so the result of the changes is read through it.
TEST_F(DaemonTransactionTest, PoliciesAndFiltersAreCommittedOrDropped)
{
    const auto value = [](const std::string& name, const std::string& kind, const std::string& text) {
        return "<Property name=\"" + name + "\" type=\"" + kind + R"(" encoding="No Encoding"><Value>)" + text +
               "</Value></Property>";
    };
    // Waits for the step to end, so that the commit or stop that follows meets a finished change.
    const auto send = [&](int32_t id, const char* opcode, const char* className, const std::string& two) {
        EXPECT_RESULT(ask(format(R"(<Request type="txn" txnId="%d" objectCount="1" opcode="%s"><Class name="%s" )"
                                 R"(majorVersion="1" minorVersion="3" propertyCount="2">%s</Class></Request>)",
                                 id, opcode, className, two.c_str())),
                      MOX_SUCCESS, "");
        settled(id);
    };
    const struct {
        const char* type;
        const char* className;
        std::string properties;
    } cases[] = {
        {"IPF_TXN", "Zorvant_IPFilterPolicy", value("Name", "string", "site") + value("Type", "string", "IPv4")},
        {"ACL_TXN", "Zorvant_ACLPolicy", value("Name", "string", "FCS_POLICY") + value("Status", "uint16", "0")},
    };
    for (const auto& each : cases) {
        type = each.type;
        // The same object is created three times. The first is dropped by STOP, so the second
        // finds no trace of it and is committed. The third then meets "already exists", which
        // shows that the commit, and not the stop, kept it.
        for (const auto& [end, wasKept] : {std::pair{"STOP", false}, {"COMMIT", false}, {"STOP", true}}) {
            const int32_t id = open();
            ASSERT_GT(id, 0);
            send(id, "CreateInstance", each.className, each.properties);
            act(end, id);
            EXPECT_EQ(settled(id).txnStatus, MOX_TXN_CLOSED);
            EXPECT_EQ(replies(id).find("already exists") != std::string::npos, wasKept) << type << end << reply;
        }
    }

    type = "IPF_TXN";
    const int32_t id = open();
    // The policy "site" exists since the commit in the loop above. This action closes the
    // transaction by itself, so no COMMIT is sent before the check.
    send(id, "SetInstance", "Zorvant_IPFilterPolicy",
         value("Name", "string", "site") + value("Action", "string", "commitAfterActivate"));
    EXPECT_EQ(settled(id).txnStatus, MOX_TXN_CLOSED) << replies(id);
}

TEST_F(DaemonTransactionTest, RunsOverSeveralStepsToItsCommit)
{
    const int32_t id = open();
    ASSERT_GT(id, 0);
    EXPECT_RESULT(step(id, "wait"), MOX_SUCCESS, "");
    EXPECT_RESULT(step(id, "show"), MOX_SUCCESS, "");
    // The commit is queued behind the held command like a step. The transaction is therefore still
    // open to the next request, which is accepted but must not run.
    act("COMMIT", id);
    EXPECT_RESULT(step(id, "show"), MOX_SUCCESS, "");
    EXPECT_HOLDS(replies(id), "Txn is queued or in progress");
    letGo();
    const auto record = settled(id);
    EXPECT_EQ(record.txnStatus, MOX_TXN_CLOSED);
    EXPECT_EQ(record.sequence, 3);
    EXPECT_STREQ(record.message, "The transaction was closed before this step");
    const auto texts = replies(id);
    // The search for the second output starts at the first, which checks their order too. If
    // either is missing, find() gives npos, and the assertion below catches that because npos is
    // not below the size.
    const size_t second = texts.find("shown to", texts.find("waited"));
    ASSERT_LT(second, texts.size()) << texts;
    EXPECT_HOLDS(texts.substr(second), "closed before this step");
    // Starting one character further keeps the output just found from matching again.
    EXPECT_LACKS(texts.substr(second + 1), "shown to") << "a step after the commit must not run";
    EXPECT_RESULT(step(id, "show"), MOX_FAILED, "Unable to process async request");

    // The next transaction can be opened. Its successful step must not show the failure of the earlier one.
    const int32_t next = open();
    // The step is accepted although its command will fail, and the failure shows in the record
    // once the step has ended.
    EXPECT_RESULT(step(next, "missing"), MOX_SUCCESS, "");
    EXPECT_STREQ(settled(next).message, "the command failed");
    act("STOP", next);
    EXPECT_STREQ(settled(next).message, "");
    EXPECT_EQ(settled(next).txnStatus, MOX_TXN_CLOSED);
}

TEST_F(DaemonTransactionTest, ARestartAbortsWhatIsOpen)
{
    // An open transaction ends the same way after an orderly stop and after a kill, whereas a
    // single waiting request is carried on by the next daemon.
    for (const int signal : {SIGTERM, SIGKILL}) {
        const int32_t id = open();
        ASSERT_GT(id, 0);
        EXPECT_RESULT(step(id, "show"), MOX_SUCCESS, "");
        // The step must be over before the signal, so that its response is stored and can be read
        // at the end of the round.
        settled(id);
        daemon.stop(signal);
        daemon.start();
        const auto record = settled(id);
        EXPECT_EQ(record.txnStatus, MOX_TXN_CLOSED);
        EXPECT_STREQ(record.message, "The transaction was aborted by a restart of the daemon");
        EXPECT_HOLDS(replies(id), "shown to");
    }
}

TEST_F(DaemonTest, DocumentsDoNotWaitForCommands)
{
    const auto running = start("wait", nullptr, "SetInstance");
    // From here on the command is surely running, and it cannot end before letGo(). An answer to
    // the next document thus proves that it did not have to wait.
    ASSERT_TRUE(comesTrue([&] { return statusOf(running).pid != 0; }));
    EXPECT_RESULT(ask(R"(<Request opcode="MultiCode"><Operation opcode="GetInstance" objectCount="1">
        <Class name="Zorvant_MetaInfo" majorVersion="1" minorVersion="3" propertyCount="0"/></Operation></Request>)"),
                  MOX_SUCCESS, "");
    letGo();
}

TEST_F(DaemonTest, AnswersForMedia)
{
    const auto request = [](const std::string& opcode, int count, const std::string& properties) {
        return R"(<Request objectCount="1" opcode=")" + opcode +
               R"("><Class name="Zorvant_Media" majorVersion="1" minorVersion="3" propertyCount=")" +
               std::to_string(count) + "\">" + properties + "</Class></Request>";
    };
    // With the media calls failing in this process, a right answer must come from the daemon.
    tarix::fail("gbicPresent", 0, 1000); // affects only this process
    EXPECT_RESULT(ask(request("EnumerateInstances", 0, "")), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "QSFP-128SW-01");
    EXPECT_RESULT(ask(request("GetInstance", 2,
                              R"(<Property name="DeviceID" type="string" encoding="No Encoding"><Value>)" +
                                  wwnText(tarix::model().ports.at(56).wwn.data()) + R"(</Value></Property>
                              <Property name="Wavelength" type="uint32" encoding="No Encoding"><Value/></Property>)")),
                  MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "<Value>1310</Value>");

    daemon.stop(SIGTERM);
    // Without the daemon the request fails, and the library does not fall back on an answer of its
    // own.
    EXPECT_RESULT(ask(request("EnumerateInstances", 0, "")), MOX_NOT_FOUND, "ipcSendRcv failed");
}

TEST_F(DaemonTest, RunsDocumentsAndKnowsTheHardware)
{
    EXPECT_RESULT(ask(R"(<Request opcode="MultiCode"><Operation opcode="GetInstance" objectCount="1">
        <Class name="Zorvant_MetaInfo" majorVersion="1" minorVersion="3" propertyCount="0"/></Operation></Request>)"),
                  MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "MinorVersion");

    std::vector<MOX_EmObject> objects;
    EXPECT_EQ(mox_getAllEmObjects(objects), 0);
    // The expected counts are taken from this process's model, so they follow when the simulated
    // chassis changes.
    EXPECT_EQ(objects.size(), tarix::model().part<tarix::Inventory>().units.size());
    MOX_EmChassisObject chassis{};
    EXPECT_EQ(mox_getEmChassisObject(chassis), 0);
    EXPECT_EQ(chassis.modules, tarix::model().chassis.slots);
}

} // namespace
