// Starts, polls and aborts downloads and commands of the command-line interface, as REST clients do.
#include "core/async/async_record.h"
#include "core/requests/execute.h"
#include "moxd/requests.h"
#include "moxd/service.h"
#include "tests/documents.h"
#include "tests/providers/operations/maintenance/maintenance_test.h"

namespace mox::test {
namespace {

// Sends JSON documents as a REST session does, to a moxd::Requests that runs in the test process,
// and polls until the replies show what is expected. The constructor installs two commands, hooks
// `requests` in and starts it. A test then begins something with start() or run(), which yield an
// id, and follows it with comesToShow() or isRunning(). ask() sends under the role in `caller` and
// overwrites `result` with each document, polls included, so a test has to look at `result` right
// after the call that it means.
class CommandsTest : public MaintenanceTest {
protected:
    explicit CommandsTest(const moxd::Limits& limits = {}) : requests(limits)
    {
        session.flags = MOX_SESSION_REST;
        tarix::installCommand("/tarix/link_bin/role", "echo \"role of $ROLE_ID\"");
        tarix::installCommand("/tarix/link_bin/endless", "exec /bin/sleep 60");
        moxd::setHooks(&requests);
        requests.start();
    }
    // The body runs before the members are destroyed, so the hooks are gone before `requests` is.
    ~CommandsTest() override { moxd::setHooks(nullptr); }

    // Returns the reply, or the text of the result.
    std::string ask(const std::string& attributes, const std::string& name, const std::string& content)
    {
        // The name goes in twice, as the value of classname and as the key of the object with the
        // content. The parts are pasted in unchanged, so callers pass finished JSON, quotes
        // included.
        const auto document = R"({"request": {"type": "async", "restFormat": 2, "opcode": "Extrinsic", )" + attributes +
                              R"(, "restOperation": 16, "classname": ")" + name + R"(", "class": {")" + name + "\": {" +
                              content + "}}}}";
        const auto answer = replyTo(session, wwn, document, &caller);
        result = answer.result;
        return answer.text();
    }

    // A refusal fails the test but does not end it, since EXPECT_EQ goes on.
    int32_t start(const std::string& method, const std::string& name, const std::string& content)
    {
        const auto reply = ask("\"opname\": \"" + method + '"', name, content);
        EXPECT_EQ(result.code, MOX_SUCCESS) << reply;
        return idIn(reply);
    }
    int32_t run(const std::string& line)
    {
        return start("CLICommand", "cli-command", "\"command-buffer\": \"" + line + '"');
    }

    std::string status(int32_t id) { return ask("\"asyncId\": " + std::to_string(id), "show-status", ""); }
    // Searches the whole reply, so a text such as "done" is passed with its JSON quotes to match
    // an entire value.
    bool comesToShow(int32_t id, const char* text)
    {
        return comesTrue([&] { return status(id).find(text) != std::string::npos; });
    }

    bool isRunning(int32_t id)
    {
        auto question = recordOf(MOX_REQUEST_ASYNC, id);
        MOX_AsyncRecord record{};
        return mox_getAsyncStatus(&session, &question, &record) == 0 && record.pid > 0;
    }

    static bool appears(const char* file)
    {
        return comesTrue([&] { return std::filesystem::exists(tarix::path(file)); });
    }

    // The abort is a request of its own, whose id is dropped; the aborted request has to say under
    // its own id what became of it. Waiting for the process first makes sure that the abort meets
    // a running command and not a queued one.
    void abort(int32_t id)
    {
        ASSERT_TRUE(comesTrue([&] { return isRunning(id); }));
        start("AbortOperation", "abort-parameters", "\"message-id\": " + std::to_string(id));
        EXPECT_TRUE(comesToShow(id, "Operation aborted"));
    }

    // For a command that makes the file "/ready" when it can be aborted.
    void abortWhenReady(const std::string& command)
    {
        // The file says more than isRunning() can: the script has come past its trap, so the
        // signal cannot arrive before the trap is set.
        const int32_t id = run(command);
        ASSERT_TRUE(appears("/ready"));
        abort(id);
    }

    moxd::Requests requests;
    MOX_AuthInfo caller = senderWith(role::admin);
};

class ImpatientDaemonTest : public CommandsTest {
protected:
    ImpatientDaemonTest() : CommandsTest({.patience = std::chrono::milliseconds(200)}) {}
};

TEST_F(CommandsTest, ACommandRunsWithItsCallersRole)
{
    caller = senderWith(role::operatorRole);
    EXPECT_TRUE(comesToShow(run("role"), "role of operator"));
    // An unknown command is accepted like others, as start() checks. Its failure shows only in the
    // poll, whose code `result` then holds.
    EXPECT_TRUE(comesToShow(run("unknown"), "Unable to execute the command"));
    EXPECT_EQ(result.code, MOX_FAILED);
}

TEST_F(CommandsTest, ALongCommandKeepsNobodyWaiting)
{
    const int32_t endless = run("endless");
    ASSERT_TRUE(comesTrue([&] { return isRunning(endless); }));
    EXPECT_TRUE(comesToShow(run("role"), "role of admin"));
    EXPECT_TRUE(comesToShow(
        start("ConfigUpload", "configupload-parameters", R"("config-upload-download-option": "all")"), "\"done\""));

    const auto id = std::to_string(endless);
    // Another user cannot abort the command and is told that the id is invalid. Clearing the
    // environment turns the test back into the sender that started it.
    tarix::environment().effectiveName = tarix::environment().role = "operator";
    EXPECT_EQ(call("AbortOperation", {{{"messageId", id}}}), "Invalid message id received");
    tarix::environment() = {};
    start("AbortOperation", "abort-parameters", "\"message-id\": " + id);
    EXPECT_TRUE(comesToShow(endless, "Operation aborted"));
    EXPECT_EQ(call("AbortOperation", {{{"messageId", id}}}), "Unable to abort the operation");
}

TEST_F(CommandsTest, ASendersCommandsLeaveRoomForOthers)
{
    tarix::environment().effectiveName = "eager";
    // As many requests as there are places for commands. Were that 8, ids[3] would come to run and
    // ids[4] would stay queued, because one sender gets only half of the places.
    std::vector<int32_t> ids(moxd::Limits().commands);
    std::ranges::generate(ids, [&] { return run("endless"); });
    const size_t half = ids.size() / 2;
    EXPECT_TRUE(comesTrue([&] { return isRunning(ids[half - 1]); }));

    tarix::environment().effectiveName = "other";
    EXPECT_TRUE(comesToShow(run("role"), "role of admin"));
    EXPECT_HOLDS(status(ids[half]), "queued");

    // Each abort makes room for another request of this sender.
    tarix::environment().effectiveName = "eager";
    // The order matters: abort() waits until its request runs, and those of the second half cannot
    // run before earlier ones have ended.
    for (const int32_t id : ids)
        abort(id);
}

TEST_F(CommandsTest, AnAbortedCommandMayTidyUp)
{
    // The trap needs 6 seconds before it writes /tidy and ends the shell with SIGKILL. The default
    // patience has to cover that time.
    tarix::installCommand("/tarix/link_bin/careful", "trap '/bin/sleep 6; echo >$MOX_ROOT/tidy; kill -9 $$' TERM; "
                                                     "echo >$MOX_ROOT/ready; /bin/sleep 60");
    abortWhenReady("careful");
    EXPECT_TRUE(appears("/tidy"));
}

TEST_F(ImpatientDaemonTest, ACommandThatIgnoresItsAbortIsKilled)
{
    // A signal that a shell ignores is also ignored by the programs it starts, so SIGTERM ends
    // neither the loop nor its sleep.
    tarix::installCommand("/tarix/link_bin/stubborn",
                          "trap '' TERM; echo >$MOX_ROOT/ready; while :; do /bin/sleep 60; done");
    abortWhenReady("stubborn");
}

TEST_F(ImpatientDaemonTest, WhatAnAbortedCommandLeavesBehindGoesOn)
{
    // The shell itself dies of SIGTERM, while the subshell in the background ignores it and needs
    // a second, five times the patience of 200 ms. /left appears only if the subshell is not
    // killed as well.
    tarix::installCommand("/tarix/link_bin/leaver",
                          "(trap '' TERM; echo >$MOX_ROOT/ready; /bin/sleep 1; echo >$MOX_ROOT/left) & /bin/sleep 60");
    abortWhenReady("leaver");
    EXPECT_TRUE(appears("/left"));
}

TEST_F(CommandsTest, ACommandThatNobodyAbortsEndsAtItsLimit)
{
    // The limit is global, so it is put back for later tests. A failing EXPECT_TRUE does not leave
    // the function, so the last line is reached.
    const auto usual = std::exchange(asyncCommandLimit, std::chrono::milliseconds(100));
    EXPECT_TRUE(comesToShow(run("endless"), "Operation aborted"));
    asyncCommandLimit = usual;
}

TEST_F(CommandsTest, ADownloadThatWaitsIsNotTakenForTheOneBefore)
{
    // Left by an earlier download. A poll that relied on this file would report the outcome of
    // that one.
    tarix::writeFile("/var/log/configdownload_rest_status.log", "0");
    std::unique_lock lock(grw_lock); // no request can run meanwhile
    const int32_t id =
        start("ConfigDownload", "configdownload-parameters", R"("config-upload-download-option": "all")");
    EXPECT_HOLDS(status(id), "in-progress");
    ask(R"("opname": "ConfigDownload")", "configdownload-parameters", "");
    EXPECT_NE(result.code, MOX_SUCCESS) << "a second one is turned away";
    EXPECT_HOLDS(status(id), "in-progress");
    lock.unlock();
    EXPECT_TRUE(comesToShow(id, "No data to perform config download or validate."));
    EXPECT_HOLDS(status(id), "\"error\"");
}

TEST_F(CommandsTest, ADownloadThatNeverBeginsIsNotTakenForTheOneBefore)
{
    tarix::writeFile("/var/log/configdownload_rest_status.log", "0");
    EXPECT_EQ(ask(R"("opname": "ConfigDownload")", "configdownload-parameters", R"("unknown": 1)"),
              "Invalid resource attribute in the request");
    constexpr char otherContent[] = R"("command-buffer": "role")";
    // A class that does not fit the method is still accepted by start(); the error comes with the
    // poll.
    const int32_t id = start("ConfigDownload", "cli-command", otherContent);
    EXPECT_TRUE(comesToShow(id, "class expected"));
    EXPECT_HOLDS(status(id), "\"error\"");
    EXPECT_TRUE(comesToShow(start("FirmwareDownload", "cli-command", otherContent), "Requested classname is invalid"));
}

TEST_F(CommandsTest, ADownloadThatADaemonLeftUnfinishedHasFailed)
{
    auto record = recordOf(MOX_REQUEST_ASYNC, mox_get_static_asyncId("configdownload"));
    record.state = MOX_IN_PROGRESS;
    record.sessionFlags = MOX_SESSION_REST;
    ASSERT_TRUE(moxd::Store().keep(record));
    tarix::writeFile("/tmp/configdownload_tmp.txt", "");
    tarix::writeFile("/var/log/configdownload_rest.log", "");
    // Constructing it is enough to mark the unfinished record as failed; start() is not called.
    const moxd::Requests next;
    EXPECT_TRUE(comesToShow(record.id, "interrupted by a restart of the daemon"));
    EXPECT_HOLDS(status(record.id), "\"error\"");
}

} // namespace
} // namespace mox::test
