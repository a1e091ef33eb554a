#include <mox/async.h>
#include <mox/classes/operations_status.h>

#include "core/async/async_record.h"
#include "platform/system/files.h"
#include "providers/operations/status/async_response.h"
#include "tarix/standin/model.h"
#include "tarix/standin/operations/progress.h"
#include "tests/core/daemon_double.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

constexpr char firmwareCheck[] = "/tmp/rest_preinst_progress";
constexpr char configMarker[] = "/tmp/configdownload_tmp.txt";
constexpr char configStatus[] = "/var/log/configdownload_rest_status.log";
constexpr char configLog[] = "/var/log/configdownload_rest.log";

class AsyncResponseTest : public ObjectTest {
protected:
    AsyncResponseTest()
    {
        session.flags = MOX_SESSION_REST;
        firmwareStartTime = {};
        makeFolder("/var", 0755);
        makeFolder("/var/log", 0755);
    }

    // Makes the status object of a request in this state. Returns the errors.
    std::string build(const char* method, int32_t state)
    {
        auto record = recordOf(MOX_REQUEST_ASYNC, 4711);
        record.state = state;
        record.startedAt = 100;
        record.changedAt = 90;
        copyText(record.methodName, method);
        copyText(record.appName, "web");
        MOX_Instance* out = nullptr;
        const auto result = mox_createAsyncResponseObject(&session, &record, &out);
        status = out ? shown(*InstancePtr(out)) : Object{};
        return failed(result) ? format("%d ", result.code) + result.text : "";
    }

    std::string firmware() { return status["FirmwareDownloadStatus"]; }
    std::string config() { return status["ConfigDownloadStatus"]; }

    tarix::FirmwareUpgrade& upgrade = tarix::model().part<tarix::Progress>().upgrade;
    Object status;
};

TEST_F(AsyncResponseTest, TellsStatusAndPercentageOfEachOperation)
{
    tarix::model().part<tarix::Progress>().supportSave = SupportSaveProgress{40, 4, 6};
    const struct {
        const char* method;
        int32_t state;
        const char* status;
        const char* percentage;
    } cases[] = {
        {"SupportSave", MOX_IN_PROGRESS, "in-progress", "40"},
        {"SupportSave", MOX_DONE, "done", "100"},
        {"SupportSave", MOX_QUEUED, "queued", "0"},
        {"CLICommand", MOX_IN_PROGRESS, "in-progress", "0"},
        {"portdecommission", MOX_DELIVERED, "delivered", "100"},
        {"FCPing", MOX_DONE, "done", "0"},
        {"FCPing", 0, "Unknown", "0"},
    };
    for (const auto& [method, state, expected, percentage] : cases) {
        EXPECT_EQ(build(method, state), "");
        EXPECT_VALUES(status, {"status", expected}, {"PercentageComplete", percentage}, {"ConfigDownloadStatus", "-"})
            << method;
    }

    session.flags = 0;
    EXPECT_EQ(build("SupportSave", MOX_DONE), "");
    EXPECT_VALUES(status, {"status", "Done"}, {"operation", " "}, {"PercentageComplete", "0"}, {"elapsedTime", "-10"},
                  {"id", "4711"}, {"applicationName", "web"});
}

TEST_F(AsyncResponseTest, AFailedConfigurationDownloadIsNotComplete)
{
    const struct {
        const char* outcome;
        const char* percentage;
    } cases[] = {{"0", "100"}, {"", "100"}, {"5", "0"}, {"-1000", "0"}};
    for (const auto& [outcome, expected] : cases) {
        ASSERT_TRUE(writeFile(configStatus, outcome));
        EXPECT_EQ(build("ConfigDownload", MOX_DONE), "");
        EXPECT_VALUES(status, {"PercentageComplete", expected}) << outcome;
    }
    ASSERT_TRUE(writeFile(configMarker, ""));
    build("ConfigDownload", MOX_IN_PROGRESS);
    EXPECT_VALUES(status, {"status", "in-progress"}, {"PercentageComplete", "0"},
                  {"ConfigDownloadStatus", "message=configdownload is in progress"});
    build("ConfigDownload", MOX_QUEUED);
    EXPECT_EQ(config(), "message=configdownload request queued");
}

TEST_F(AsyncResponseTest, ReadsTheMessagesOfAConfigurationDownload)
{
    build("ConfigDownload", MOX_DONE);
    EXPECT_EQ(config(), "message=Error while retriving the status");
    const std::string mark = configLog;
    const struct {
        std::string log;
        Texts messages;
    } cases[] = {
        {"", {"configdownload status log file empty"}},
        {mark, {}},
        {"A\n\nB\n" + mark, {"A", "B"}},
        {"A\nB", {"A", "B"}},
        {std::string(600, 'x') + "\n" + mark + "\nlater", {std::string(511, 'x'), std::string(89, 'x')}},
    };
    for (const auto& [log, expected] : cases) {
        ASSERT_TRUE(writeFile(configLog, log));
        build("ConfigDownload", MOX_DONE);
        EXPECT_EQ(config(), entries("message", expected)) << log;
    }
}

TEST_F(AsyncResponseTest, TellsTheStepsOfAFirmwareDownload)
{
    upgrade.outcome = 1;
    upgrade.warning = "short";
    upgrade.steps = {{1, "Started"}, {0xbf02, "whatever"}, {0x8a03, "whatever"}};
    EXPECT_EQ(build("FirmwareDownload", MOX_DELIVERED), "");
    EXPECT_EQ(firmware(), entries("message", {"Started",
                                              "Firmwaredownload command has completed successfully on CP(s). "
                                              "Upgrade on extension blade(s) may still be in progress.",
                                              "Firmwaredownload command has completed successfully."}));
    EXPECT_VALUES(status, {"status", "done"}, {"PercentageComplete", "100"});

    tarix::fail("fup_status_get", -1);
    build("FirmwareDownload", MOX_DELIVERED);
    EXPECT_EQ(std::ranges::count(firmware(), '|'), 1) << "a step that cannot be read is left out";
    tarix::fail("fup_status_count", -1);
    EXPECT_EQ(build("FirmwareDownload", MOX_DELIVERED), "");
    EXPECT_VALUES(status, {"FirmwareDownloadStatus", "-"});

    upgrade.warning = "first\nsecond line";
    build("FirmwareDownload", MOX_DELIVERED);
    EXPECT_TRUE(firmware().starts_with("message=first.second line|"));

    ASSERT_TRUE(writeFile(firmwareCheck, ""));
    build("FirmwareDownload", MOX_IN_PROGRESS);
    EXPECT_VALUES(status, {"status", "in-progress"},
                  {"FirmwareDownloadStatus", "message=Firmwaredownload sanity check in-progress."});
}

TEST_F(AsyncResponseTest, AFailedFirmwareDownloadFailsTheRequest)
{
    upgrade.running = true;
    EXPECT_EQ(build("FirmwareDownload", MOX_QUEUED), "-1 Another Firmwaredownload is already running.");
    ASSERT_EQ(mox_save(4711, "<Response/>", 11), 0);
    firmwareStartTime = std::chrono::hours(1); // the answer does not wait for it once the daemon has run the request
    EXPECT_EQ(build("FirmwareDownload", MOX_QUEUED), ""); // it was not refused, so it is running
    firmwareStartTime = {};
    upgrade.steps = {{1, "The image check failed"}, {2, "never seen"}};
    EXPECT_EQ(build("FirmwareDownload", MOX_DONE), "-1 The image check failed");
    upgrade.steps = {{0x1e, "x"}};
    EXPECT_EQ(build("FirmwareDownload", MOX_DONE), "-1 Firmware download failed - New image has not been committed");
    upgrade.error = "Not enough space\non slot 2";
    EXPECT_EQ(build("FirmwareDownload", MOX_DONE), "-1 Not enough space.on slot 2");
    ASSERT_TRUE(writeFile("/tmp/rest_fwdl_validation_err", "no such server"));
    EXPECT_EQ(build("FirmwareDownload", MOX_DONE), format("%d no such server", MOX_INVALID_PARAMETER));
    EXPECT_FALSE(status.empty()) << "the caller gets what there is";
}

TEST_F(AsyncResponseTest, HandsOverTheOutputOfACommand)
{
    EXPECT_EQ(build("CLICommand", MOX_DONE), "-1 Async Object Creation Error");
    EXPECT_TRUE(status.empty());
    ASSERT_EQ(mox_save(4711, "port 1\nport 2\n", 14), 0);
    EXPECT_EQ(build("CLICommand", MOX_DONE), "");
    EXPECT_VALUES(status, {"cliCommand", "port 1\nport 2\n"});
    build("CLICommand", MOX_IN_PROGRESS);
    EXPECT_VALUES(status, {"cliCommand", "-"});
}

TEST_F(AsyncResponseTest, AClientReadsWhatItAsksFor)
{
    DaemonDouble daemon;
    EXPECT_EQ(read("AsyncResponse")["error"], "0xff1002 Parameter not found; Missing ID Property");

    EXPECT_EQ(read("AsyncResponse", {{"id", "4711"}, {"status", ""}}), (Object{{"id", "4711"}, {"status", "queued"}}));
    EXPECT_EQ(daemon.asked.at(0).id, 4711);

    const Values asked = {{"id", "20000"}, {"FirmwareDownloadStatus", ""}};
    copyText(daemon.answer.methodName, "FirmwareDownload");
    daemon.answer.state = MOX_DONE;
    upgrade.steps = {{1, "A step of the download before"}};
    ASSERT_TRUE(writeFile("/tmp/rest_fwdl_validation_err", "no such server"));
    EXPECT_VALUES(read("AsyncResponse", asked), {"FirmwareDownloadStatus", "message=no such server"});

    daemon.answer.replyStatus = MOX_UNKNOWN_REQUEST;
    EXPECT_EQ(read("AsyncResponse", asked)["error"], "Cannot retrieve async status, id may be invalid");
}

} // namespace
} // namespace mox::test
