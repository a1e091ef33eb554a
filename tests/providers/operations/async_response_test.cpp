#include <mox/async.h>
#include <mox/classes/operations_status.h>

#include "core/async/async_record.h"
#include "platform/system/files.h"
#include "providers/operations/status/async_response.h"
#include "tarix/standin/model.h"
#include "tarix/standin/operations/progress.h"
#include "tests/core/daemon_double.h"

using namespace mox;
using namespace mox::test;

namespace {

constexpr char firmwareCheck[] = "/tmp/rest_preinst_progress";
constexpr char configMarker[] = "/tmp/configdownload_tmp.txt";
constexpr char configStatus[] = "/var/log/configdownload_rest_status.log";
constexpr char configLog[] = "/var/log/configdownload_rest.log";

class AsyncResponseTest : public SwitchTest {
protected:
    AsyncResponseTest()
    {
        session.flags = MOX_SESSION_REST;
        firmwareStartTime = {};
        makeFolder("/var", 0755);
        makeFolder("/var/log", 0755);
    }

    MOX_Result build(const char* method, int32_t state)
    {
        auto record = recordOf(MOX_REQUEST_ASYNC, 4711);
        record.state = state;
        record.startedAt = 100;
        record.changedAt = 90;
        copyText(record.methodName, method);
        copyText(record.appName, "web");
        MOX_Instance* out = nullptr;
        const auto result = mox_createAsyncResponseObject(&session, &record, &out);
        status.reset(out);
        return result;
    }

    MOX_Property& property(const MOX_PropertyDesc& descriptor) { return *find(*status, descriptor); }
    std::string text(const MOX_PropertyDesc& descriptor) { return std::string(textOf(property(descriptor))); }

    std::vector<std::string> messages(const MOX_PropertyDesc& descriptor)
    {
        std::vector<std::string> texts;
        EXPECT_EQ(property(descriptor).id->type, mox_ptype_valuemap_array);
        for (const auto& entry : mapsOf(property(descriptor))) {
            EXPECT_STREQ(entry.mapId, "message");
            texts.emplace_back(entry.value);
        }
        return texts;
    }
    std::vector<std::string> firmware() { return messages(ZORVANT_ASYNCRESPONSE_FIRMWAREDOWNLOADSTATUS_ID); }
    std::vector<std::string> config() { return messages(ZORVANT_ASYNCRESPONSE_CONFIGDOWNLOADSTATUS_ID); }

    tarix::FirmwareUpgrade& upgrade = tarix::model().part<tarix::Progress>().upgrade;
    InstancePtr status;
};

TEST_F(AsyncResponseTest, TellsStatusAndPercentageOfEachOperation)
{
    tarix::model().part<tarix::Progress>().supportSave = SupportSaveProgress{40, 4, 6};
    const struct {
        const char* method;
        int32_t state;
        const char* status;
        int percentage;
    } cases[] = {
        {"SupportSave", MOX_IN_PROGRESS, "in-progress", 40},
        {"SupportSave", MOX_DONE, "done", 100},
        {"SupportSave", MOX_QUEUED, "queued", 0},
        {"CLICommand", MOX_IN_PROGRESS, "in-progress", 0},
        {"portdecommission", MOX_DELIVERED, "delivered", 100},
        {"FCPing", MOX_DONE, "done", 0},
        {"FCPing", 0, "Unknown", 0},
    };
    ASSERT_TRUE(writeFile("/tmp/mox/4711.xml", "") || makeFolder("/tmp/mox", 0770));
    for (const auto& [method, state, expected, percentage] : cases) {
        EXPECT_RESULT(build(method, state), MOX_SUCCESS, "");
        EXPECT_EQ(text(ZORVANT_ASYNCRESPONSE_STATUS_ID), expected) << method;
        EXPECT_EQ(integerOf(property(ZORVANT_ASYNCRESPONSE_PERCENTAGECOMPLETE_ID)), percentage) << method;
        EXPECT_EQ(property(ZORVANT_ASYNCRESPONSE_CONFIGDOWNLOADSTATUS_ID).unsupported, 1);
    }

    session.flags = 0;
    EXPECT_RESULT(build("SupportSave", MOX_DONE), MOX_SUCCESS, "");
    EXPECT_EQ(text(ZORVANT_ASYNCRESPONSE_STATUS_ID), "Done");
    EXPECT_EQ(text(ZORVANT_ASYNCRESPONSE_OPERATION_ID), " ");
    EXPECT_EQ(integerOf(property(ZORVANT_ASYNCRESPONSE_PERCENTAGECOMPLETE_ID)), 0);
    EXPECT_EQ(static_cast<int64_t>(property(ZORVANT_ASYNCRESPONSE_ELAPSEDTIME_ID).value.uint64), -10);
    EXPECT_EQ(integerOf(property(ZORVANT_ASYNCRESPONSE_ID_ID)), 4711);
    EXPECT_EQ(text(ZORVANT_ASYNCRESPONSE_APPLICATIONNAME_ID), "web");
}

TEST_F(AsyncResponseTest, AFailedConfigurationDownloadIsNotComplete)
{
    const auto percentage = [&] { return integerOf(property(ZORVANT_ASYNCRESPONSE_PERCENTAGECOMPLETE_ID)); };
    const struct {
        const char* outcome;
        int percentage;
    } cases[] = {{"0", 100}, {"", 100}, {"5", 0}, {"-1000", 0}};
    for (const auto& [outcome, expected] : cases) {
        ASSERT_TRUE(writeFile(configStatus, outcome));
        EXPECT_RESULT(build("ConfigDownload", MOX_DONE), MOX_SUCCESS, "");
        EXPECT_EQ(percentage(), expected) << outcome;
    }
    ASSERT_TRUE(writeFile(configMarker, ""));
    build("ConfigDownload", MOX_IN_PROGRESS);
    EXPECT_EQ(text(ZORVANT_ASYNCRESPONSE_STATUS_ID), "in-progress");
    EXPECT_EQ(config(), std::vector<std::string>{"configdownload is in progress"});
    EXPECT_EQ(percentage(), 0);
    build("ConfigDownload", MOX_QUEUED);
    EXPECT_EQ(config(), std::vector<std::string>{"configdownload request queued"});
}

TEST_F(AsyncResponseTest, ReadsTheMessagesOfAConfigurationDownload)
{
    using Texts = std::vector<std::string>;
    build("ConfigDownload", MOX_DONE);
    EXPECT_EQ(config(), Texts{"Error while retriving the status"});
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
        EXPECT_EQ(config(), expected) << log;
    }
}

TEST_F(AsyncResponseTest, TellsTheStepsOfAFirmwareDownload)
{
    upgrade.outcome = 1;
    upgrade.warning = "short";
    upgrade.steps = {{1, "Started"}, {0xbf02, "whatever"}, {0x8a03, "whatever"}};
    EXPECT_RESULT(build("FirmwareDownload", MOX_DELIVERED), MOX_SUCCESS, "");
    EXPECT_EQ(firmware(), (std::vector<std::string>{"Started",
                                                    "Firmwaredownload command has completed successfully on CP(s). "
                                                    "Upgrade on extension blade(s) may still be in progress.",
                                                    "Firmwaredownload command has completed successfully."}));
    EXPECT_EQ(text(ZORVANT_ASYNCRESPONSE_STATUS_ID), "done");
    EXPECT_EQ(integerOf(property(ZORVANT_ASYNCRESPONSE_PERCENTAGECOMPLETE_ID)), 100);

    tarix::fail("fup_status_get", -1);
    build("FirmwareDownload", MOX_DELIVERED);
    EXPECT_EQ(firmware().size(), 2u);
    tarix::fail("fup_status_count", -1);
    EXPECT_RESULT(build("FirmwareDownload", MOX_DELIVERED), MOX_SUCCESS, "");
    EXPECT_TRUE(property(ZORVANT_ASYNCRESPONSE_FIRMWAREDOWNLOADSTATUS_ID).unsupported);

    upgrade.warning = "first\nsecond line";
    build("FirmwareDownload", MOX_DELIVERED);
    EXPECT_EQ(firmware().at(0), "first.second line");

    ASSERT_TRUE(writeFile(firmwareCheck, ""));
    build("FirmwareDownload", MOX_IN_PROGRESS);
    EXPECT_EQ(firmware(), std::vector<std::string>{"Firmwaredownload sanity check in-progress."});
    EXPECT_EQ(text(ZORVANT_ASYNCRESPONSE_STATUS_ID), "in-progress");
}

TEST_F(AsyncResponseTest, AFailedFirmwareDownloadFailsTheRequest)
{
    upgrade.running = true;
    EXPECT_RESULT(build("FirmwareDownload", MOX_QUEUED), -1, "Another Firmwaredownload is already running.");
    ASSERT_EQ(mox_save(4711, "<Response/>", 11), 0);
    firmwareStartTime = std::chrono::hours(1); // the answer does not wait for it once the daemon has run the request
    EXPECT_RESULT(build("FirmwareDownload", MOX_QUEUED), MOX_SUCCESS, ""); // it was not refused, so it is running
    firmwareStartTime = {};
    upgrade.steps = {{1, "The image check failed"}, {2, "never seen"}};
    EXPECT_RESULT(build("FirmwareDownload", MOX_DONE), -1, "The image check failed");
    upgrade.steps = {{0x1e, "x"}};
    EXPECT_RESULT(build("FirmwareDownload", MOX_DONE), -1,
                  "Firmware download failed - New image has not been committed");
    upgrade.error = "Not enough space\non slot 2";
    EXPECT_RESULT(build("FirmwareDownload", MOX_DONE), -1, "Not enough space.on slot 2");
    ASSERT_TRUE(writeFile("/tmp/rest_fwdl_validation_err", "no such server"));
    EXPECT_RESULT(build("FirmwareDownload", MOX_DONE), MOX_INVALID_PARAMETER, "no such server");
    EXPECT_TRUE(status) << "the caller gets what there is";
}

TEST_F(AsyncResponseTest, HandsOverTheOutputOfACommand)
{
    const auto& output = ZORVANT_ASYNCRESPONSE_CLICOMMAND_ID;
    EXPECT_RESULT(build("CLICommand", MOX_DONE), -1, "Async Object Creation Error");
    EXPECT_FALSE(status);
    ASSERT_EQ(mox_save(4711, "port 1\nport 2\n", 14), 0);
    EXPECT_RESULT(build("CLICommand", MOX_DONE), MOX_SUCCESS, "");
    EXPECT_EQ(text(output), "port 1\nport 2\n");
    build("CLICommand", MOX_IN_PROGRESS);
    EXPECT_EQ(property(output).unsupported, 1);
}

TEST_F(AsyncResponseTest, AClientReadsWhatItAsksFor)
{
    DaemonDouble daemon;
    auto asked = object(ZORVANT_ASYNCRESPONSE_ID);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, asked.get()), MOX_INVALID_PARAMETER, "Parameter not found");
    EXPECT_EQ(textOfError(asked->operationError), "Missing ID Property");

    asked = object(ZORVANT_ASYNCRESPONSE_ID);
    set(&session, *asked, ZORVANT_ASYNCRESPONSE_ID_ID, 4711);
    set(&session, *asked, ZORVANT_ASYNCRESPONSE_STATUS_ID, "");
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, asked.get()), MOX_SUCCESS, "");
    EXPECT_EQ(findText(*asked, ZORVANT_ASYNCRESPONSE_STATUS_ID), "queued");
    EXPECT_EQ(asked->properties.size(), 2u);
    EXPECT_EQ(daemon.asked.at(0).id, 4711);

    asked = object(ZORVANT_ASYNCRESPONSE_ID);
    set(&session, *asked, ZORVANT_ASYNCRESPONSE_ID_ID, 20000);
    setTexts(mox::property(&session, *asked, ZORVANT_ASYNCRESPONSE_FIRMWAREDOWNLOADSTATUS_ID),
             std::vector<std::string>{""});
    copyText(daemon.answer.methodName, "FirmwareDownload");
    daemon.answer.state = MOX_DONE;
    upgrade.steps = {{1, "A step of the download before"}};
    ASSERT_TRUE(writeFile("/tmp/rest_fwdl_validation_err", "no such server"));
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, asked.get()), MOX_SUCCESS, "");
    EXPECT_STREQ(mapsOf(*find(*asked, ZORVANT_ASYNCRESPONSE_FIRMWAREDOWNLOADSTATUS_ID))[0].value, "no such server");

    daemon.answer.replyStatus = MOX_UNKNOWN_REQUEST;
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, asked.get()), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(asked->operationError), "Cannot retrieve async status, id may be invalid");
}

} // namespace
