#include <mox/maintenance.h>

#include "providers/operations/download_files.h"
#include "providers/operations/firmware/silent_tool.h"
#include "tarix/fup_status.h"
#include "tarix/standin/operations/progress.h"
#include "tests/providers/operations/maintenance/maintenance_test.h"

namespace mox::test {
namespace {

class FirmwareTest : public MaintenanceTest {
protected:
    FirmwareTest() { session.flags = MOX_SESSION_REST; }
    ~FirmwareTest() override { timeToReport = usualTime; }

    // Downloads from the preset's server, with some values changed. "-" leaves a value out.
    std::string download(const Values& changes = {})
    {
        return ask(Values{{"Protocol", "scp"},
                          {"HostIp", "192.0.2.30"},
                          {"User", "builder"},
                          {"Password", "a,b $c-Pass1"},
                          {"Path", "/firmware/v9.2.1"}} +
                   changes);
    }

    std::string ask(const Values& values) { return call("FirmwareDownload", {values}); }

    std::string status() { return poll("firmwaredownload")["status"]; }
    bool becomes(const char* expected)
    {
        return comesTrue([&] { return status() == expected; });
    }
    std::string steps() { return poll("firmwaredownload")["FirmwareDownloadStatus"]; }
    static void holdBefore(const char* step) { tarix::writeFile("/run/tarix/upgrade.hold", step); }
    Texts states() { return columns(list("Status"), "downloadstate"); }
    Texts versions() { return columns(list("FirmwareHistory"), "FirmwareVersion"); }

    const std::chrono::seconds usualTime = timeToReport;
    static constexpr char running[] = "0xffffffff Another Firmwaredownload is already running.";
    static constexpr char checking[] = "message=Firmwaredownload sanity check in-progress.";
};

TEST_F(FirmwareTest, ADownloadMovesThroughItsStepsIntoTheHistory)
{
    tarix::writeFile("/remote/192.0.2.30.password", "a,b $c-Pass1");
    holdBefore("0");
    ASSERT_EQ(download({{"Port", "2222"}}), "");
    EXPECT_VALUES(answers.at(0), {"Password", "-"});
    ASSERT_TRUE(becomes("in-progress"));
    EXPECT_EQ(steps(), checking);
    EXPECT_EQ(download(), running);

    holdBefore("2");
    const Texts firstStep = {"message=Firmware is being downloaded to the switch."};
    ASSERT_TRUE(comesTrue([&] { return columns(list("Status"), "downloadstatus") == firstStep; }));
    EXPECT_EQ(states(), Texts{"Running"});
    EXPECT_EQ(download(), running);

    holdBefore("");
    ASSERT_TRUE(becomes("done"));
    EXPECT_TRUE(steps().ends_with("|message=Firmwaredownload command has completed successfully."));
    EXPECT_EQ(states(), Texts{"Completed"});
    EXPECT_EQ(versions(), (Texts{"v9.1.1", "v9.2.0", "v9.2.1"}));
    auto history = list("FirmwareHistory");
    EXPECT_EQ(history.back()["SequenceNumber"], "3");
    EXPECT_TRUE(history[0]["TimeStamp"].starts_with("2024-03-12T09:41:07"));
    EXPECT_EQ(tarix::journal(tarix::Event::Run),
              Texts{"firmwaredownload -R -p scp -m 2222 192.0.2.30,builder,/firmware/v9.2.1,***"});

    EXPECT_EQ(download({{"User", "a;b"}}), "object: Invalid Username value");
    EXPECT_EQ(status(), "error") << "not that of the download before";
}

TEST_F(FirmwareTest, ADownloadThatHasNotBegunIsNotTheOneBefore)
{
    ASSERT_EQ(download(), "");
    ASSERT_TRUE(becomes("done"));
    const auto tool = "/tarix/cliexec/firmwaredownload";
    tarix::installCommand(
        tool, "while [ ! -e \"$MOX_ROOT/go\" ]; do [ $((tries += 1)) -lt 1000 ] || exit 1; sleep 0.02; done");
    ASSERT_EQ(download(), "");
    EXPECT_EQ(status(), "in-progress");
    EXPECT_EQ(steps(), checking);
    EXPECT_EQ(states(), Texts{"Running"});
    EXPECT_EQ(download(), running);
    for (const auto* failsOnce : {"fup_status_count", "fup_status_get"}) {
        tarix::fail(failsOnce, -1);
        EXPECT_EQ(status(), "in-progress") << failsOnce;
        EXPECT_EQ(status(), "in-progress") << "after " << failsOnce;
    }
    tarix::writeFile("/go", "");
    EXPECT_EQ(status(), "in-progress");
    timeToReport = {};
    EXPECT_TRUE(becomes("error")) << "the tool has ended without a report";
    EXPECT_RESULT(result, -1, "Firmwaredownload operation failed");
    EXPECT_EQ(states(), Texts{"Failed"});

    tarix::writeFile(firmwareCheckRunning, "");
    EXPECT_EQ(steps(), checking);
    EXPECT_EQ(states(), Texts{"Running"});
    removeFile(firmwareCheckRunning);

    tarix::installCommand(tool, "exit 1");
    ASSERT_EQ(download(), "");
    EXPECT_TRUE(becomes("error"));
}

TEST_F(FirmwareTest, ADownloadThatNobodyPolledIsNotTheOneBefore)
{
    timeToReport = {};
    for (int i = 0; i < 3; ++i) {
        ASSERT_EQ(download(), "");
        ASSERT_TRUE(comesTrue([&] { return versions().size() == 3u + i && fup_status_final() == 1; }));
        EXPECT_EQ(status(), "done") << i;
    }
    timeToReport = usualTime;

    ASSERT_EQ(download({{"Path", "/firmware/none"}}), "");
    ASSERT_TRUE(becomes("error"));
    tarix::installCommand("/tarix/cliexec/firmwaredownload"); // it detaches itself at once
    ASSERT_EQ(download(), "");
    EXPECT_EQ(status(), "in-progress");
}

TEST_F(FirmwareTest, AFailedCheckIsTheOutcome)
{
    ASSERT_EQ(download({{"Path", "/firmware/none"}, {"CleanInstall", "1"}, {"Port", "22"}}), "");
    ASSERT_TRUE(becomes("error"));
    EXPECT_EQ(result.code, -1);
    EXPECT_EQ(states(), Texts{"Failed"});
    EXPECT_EQ(columns(list("Status"), "downloadstatus"),
              Texts{"message=The server is inaccessible or the firmware path is invalid.\n"
                    "Check the host, the login and the path."});
    EXPECT_EQ(tarix::journal(tarix::Event::Run),
              Texts{"firmwarecleaninstall -f -p scp 192.0.2.30,builder,/firmware/none,***"});
    EXPECT_FALSE(exists(firmwareCheckRunning));
    EXPECT_EQ(versions().size(), 2u);

    std::filesystem::remove(tarix::path("/tarix/cliexec/firmwaresync"));
    EXPECT_EQ(ask({{"FirmwareSync", "1"}}), "object: popen to execute Firmwaredwonload failed");
}

TEST_F(FirmwareTest, StagedFirmwareWaitsForItsActivation)
{
    EXPECT_EQ(change("Activate", {{"action", "0"}}), "0xb0000 Operation not supported");
    EXPECT_EQ(change("Activate", {{"action", "1"}}), "No Need to Actate firmware");
    EXPECT_EQ(ask({{"FirmwareActivate", "1"}}), "0xffffffff No need to activate firmware");
    EXPECT_EQ(readFile(firmwareRefusal), "No need to activate firmware");
    ASSERT_EQ(download({{"StagedDownload", "1"}}), "");
    ASSERT_TRUE(becomes("done"));
    EXPECT_EQ(versions().back(), "v9.2.0");
    holdBefore("1"); // the request is answered while the command runs on
    EXPECT_EQ(ask({{"FirmwareActivate", "1"}}), "");
    holdBefore("");
    ASSERT_TRUE(becomes("done"));
    EXPECT_EQ(versions().back(), "v9.2.1");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised).back(), "0x460039");
}

TEST_F(FirmwareTest, BadParametersStartNothing)
{
    const char* badHost = "Ip address/domain verification failed.";
    const struct {
        Values changes;
        const char* whenPolled;
        bool hasRecord;
    } cases[] = {
        {{{"StagedDownload", "1"}, {"FirmwareActivate", "0"}},
         "Invalid staged-download and firmware-activate cannot be provided together",
         false},
        {{{"Protocol", "-"}}, "Protocol value missing. Only ftp/scp/sftp/http is supported.", false},
        {{{"Protocol", "tftp"}}, "Invalid protocol value. Only ftp/scp/sftp/http is supported.", true},
        {{{"Protocol", "http"}, {"CleanInstall", "1"}},
         "Invalid protocol value. http is not supported for clean-install.",
         false},
        {{{"Protocol", "ftp"}, {"Port", "21"}}, "Port option is only supported for SCP ,SFTP or http protocol.", false},
        {{{"Port", "65536"}}, "Invalid port number. Valid range of port is 1-65535.", false},
        {{{"HostIp", "a"}}, "Host IP value is incorrect.", false},
        {{{"HostIp", "-oProxy"}}, badHost, true},
        {{{"HostIp", "host,other"}}, badHost, true},
        {{{"HostIp", "1ab"}}, badHost, true},
        {{{"User", "-"}}, "Missing user name property.", true},
        {{{"User", "Anonymous"}}, "User name cannot be anonymous for scp/sftp/http protocol.", false},
        {{{"Password", "-"}}, "Missing password property.", true},
        {{{"Password", std::string(129, 'x')}}, "Password value is incorrect.", true},
        {{{"Path", "/a,b"}}, "Path value is incorrect.", true},
        {{{"FirmwareSync", "1"}}, "Invalid input parameters for  firmwaresync.", true},
        {{{"FirmwareActivate", "1"}}, "Invalid input parameters for firmwareactivate.", true},
    };
    for (const auto& [changes, whenPolled, hasRecord] : cases) {
        EXPECT_EQ(!download(changes).empty(), hasRecord) << whenPolled;
        EXPECT_EQ(status(), "error");
        EXPECT_STREQ(result.text, whenPolled);
    }
    tarix::model().switches.at(0).config["cfgload.secure"] = 1;
    EXPECT_EQ(download({{"Protocol", "https"}}),
              "object: Secure mode is enabled. Please use SCP or SFTP for firmwaredownload");
    EXPECT_EQ(callWith("FirmwareDownload", make("Blade")), "object: Slot No is absent");
    EXPECT_EQ(callWith("FirmwareDownload", make("Connection")), "0xff1002 Missing Zorvant_FwdlParams object");
    EXPECT_TRUE(tarix::journal(tarix::Event::Run).empty());
}

TEST_F(FirmwareTest, GetAndEnumerationJudgeTheStatusDifferently)
{
    auto& upgrade = tarix::model().part<tarix::Progress>().upgrade;
    upgrade = {false, 1, {{1, "Started"}}, "Fifteen letters", ""};
    EXPECT_VALUES(read("Status"), {"downloadstate", "Failed"});
    EXPECT_EQ(states(), Texts{"Completed"});
    tarix::fail("fup_status_get", -1);
    EXPECT_EQ(columns(list("Status"), "downloadstatus"), Texts{""}) << "no message for such a step";
    upgrade.outcome = 2;
    EXPECT_EQ(states(), Texts{"0xff1003 Failed to get fwdStatus info"});
    tarix::fail("glog_readlog", 0);
    EXPECT_EQ(versions(), Texts{"Read log failed. Unable to retrieve version history."});
    tarix::fail("glog_openlog", 0);
    EXPECT_EQ(versions(), Texts{});
}

TEST(SlotLists, BecomeBitMasks)
{
    for (const auto& [slots, expected] : {std::pair{"0,5", 1u}, {"1,,3,40,66", 0xeu}, {"", 0u}}) {
        uint32_t bitmap = 99;
        mox_populate_slotbitmap(slots, &bitmap);
        EXPECT_EQ(bitmap, expected) << slots;
    }
}

TEST_F(FirmwareTest, ADownloadCanBeginWhenItsFilesAreThere)
{
    char message[1024] = "";
    EXPECT_EQ(mox_getSanityState("192.0.2.30", "/firmware/v9.2.1", "builder", "", 0, 1, message), 0);
    EXPECT_NE(mox_getSanityState("192.0.2.30", "/none", "builder", "", 0, 1, message), 0);
    EXPECT_STREQ(message, "The server is inaccessible or the firmware path is invalid.");
}

} // namespace
} // namespace mox::test
