/*
 * Sends requests about the chassis as a whole, such as its settings, versions, processor states
 * and credit recovery, to a modelled switch. A test reads with list, read or follow and writes
 * with change, whose result is the error text, empty when the request was accepted. It then reads
 * again or looks into the model itself. asRest and asPlain choose the kind of client for the
 * requests after them, while tarix::fail and installCommand make a call or a command misbehave.
 * Steps within a test build on each other, so their order counts.
 */
#include <mox/chassis.h>

#include "tarix/banner.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/standin/monitoring/store.h"
#include "tarix/ts.h"
#include "tests/providers/chassis/hardware_test.h"

namespace mox::test {
namespace {

constexpr char chassis[] = "Chassis";
constexpr char recovery[] = "creditRecovery";

TEST_F(Director, ChassisShowsMoreToRestClients)
{
    const auto plain = list(chassis);
    ASSERT_EQ(plain.size(), 1u);
    EXPECT_VALUES(plain[0], {"Tag", "10:00:02:0a:0b:00:01:00"}, {"UpdateDate", " 3/18/2024"}, {"TotalMem", "0"},
                  {"RegisteredOrganizationName", "Example Storage"}, {"OrganizationRegistrationDate", "mar 2024"});
    asRest();
    EXPECT_VALUES(read(chassis), {"Modelnumber", "zd-12"}, {"MaxNumOfBlades", "12"}, {"UserSessions", "2"},
                  {"OneMinuteLoadAverage", "0.25"}, {"FiveMinutesLoadAverage", "0.5"},
                  {"FifteenMinutesLoadAverage", "0.75"}, {"TotalMem", "8048576"}, {"AvailMem", "5431296"},
                  {"BackplaneRevisionnumber", "0x2C"});
    tarix::fail("em_GetEnclosureModel", 7);
    EXPECT_VALUES(read(chassis), {"Model", "-"}, {"MaxNumOfBlades", "12"});
}

TEST_F(Director, ARegistrationWithoutAValidDateShowsNone)
{
    // The first value ends in four digits that give no date, the second has only two characters
    // and the third has a dash among its digits. get_ron still returns 0 for each, so a
    // registration without a date is no failure.
    for (const char* stored : {"ACME2112", "AB", "ACME21-1"}) {
        tarix::model().part<tarix::ChassisServices>().organization = stored;
        EXPECT_EQ(get_ron(), 0);
        EXPECT_STREQ(reg_org_date, "N/A") << stored;
    }
}

TEST_F(FixedPort, ACommandThatFailsEmptiesTheChassis)
{
    // The loop puts no script back, so the uptime rows run with memshow still broken and the last
    // row with all three commands broken. Each row still expects the error of the command it has
    // just replaced, so moving a row can change which error comes out. In the first uptime row 0.1
    // is readable and x is not, hence the message about 5 minutes.
    const struct {
        const char* command;
        const char* script;
        const char* error;
    } cases[] = {
        {"memshow", "echo 'Mem: 1 2 3'", "Failed to fetch memory usage."},
        {"memshow", "echo Swap", "Failed to read memory usage data."},
        {"uptime", "echo 'up 2:05, 1 user, load average: 0.1, x'", "Failed to get 5 minutes load average."},
        {"uptime", "true", "Failed to read uptime data."},
        {"timeout", "exit 127", "internal command failure"},
    };
    for (const auto& one : cases) {
        tarix::installCommand(std::string("/tarix/cliexec/") + one.command, one.script);
        EXPECT_VALUES(read(chassis), {"ElementName", ""}, {"error", one.error});
    }
}

TEST_F(FixedPort, ATimeoutThatIsNotShownCostsOnlyItself)
{
    asRest();
    // Both variants spoil the shell line alone, once by leaving it empty and once by writing the
    // number as a word. The other values survive, whereas a timeout command that exits with 127
    // empties the chassis in the test above.
    for (const char* line : {"", "Shell Idle Timeout is ten minutes"}) {
        tarix::installCommand("/tarix/cliexec/timeout", format("echo '%s\nSession Idle Timeout is 45 minutes'", line));
        EXPECT_VALUES(read(chassis), {"ElementName", "Chassis1"}, {"ShellTimeout", "-"}, {"SSHSessionTimeout", "45"});
    }
    asPlain(); // whose replies cannot leave it out; sent back, it changes nothing
    EXPECT_VALUES(read(chassis), {"ShellTimeout", "4294967295"}, {"error", "ShellTimeout: failed to get idle timeout"});
    EXPECT_EQ(change(chassis, {{"ShellTimeout", "4294967295"}}), "");
}

TEST_F(FixedPort, AChassisIsSentBackAsItWasRead)
{
    ASSERT_EQ(secBannerSet("First line\nSecond line", 0, BANNER_OF_THE_DAY), 0);
    const auto stored = [] {
        char text[64] = "";
        EXPECT_EQ(secBannerGet(text, sizeof text, 0, BANNER_OF_THE_DAY), 0);
        return std::string(text);
    };
    // Alone, an order to disable what is already disabled is an error. Beside other values the
    // same 0 passes as merely sent along, and the first line of a longer message likewise leaves
    // the stored text whole.
    EXPECT_EQ(change(chassis, {{"IsVFEnabled", "0"}}), "IsVFEnabled: Virtual fabrics are already disabled");
    EXPECT_EQ(change(chassis, {{"IsVFEnabled", "0"}, {"MessageOfTheDay", "First line"}, {"Beacon", "1"}}), "");
    EXPECT_EQ(stored(), "First line\nSecond line");
    EXPECT_VALUES(read(chassis), {"Beacon", "1"});
    EXPECT_EQ(change(chassis, {{"MessageOfTheDay", ""}}), "");
    EXPECT_EQ(stored(), "");

    // counters refers to the live record and before is a copy, so memcmp tells whether sending the
    // chassis back unedited has touched the statistics of the first port.
    auto& counters = tarix::model().records.ports[0].counters;
    const auto before = counters;
    EXPECT_EQ(edit(chassis, {}, {}), "");
    EXPECT_TRUE(tarix::currentSwitch()->enabled);
    EXPECT_NE(is_pelk_enabled(), 0);
    EXPECT_EQ(memcmp(&counters, &before, sizeof before), 0);
}

TEST_F(FixedPort, AChassisStateThatCannotBeReadDisablesNothingWhenSentBack)
{
    asPlain();
    tarix::fail("fchassisStatusGet", -1);
    // The failed read still carries a ChassisEnabled value beside its error. Returning exactly
    // that value must not be taken for an order to disable the switch.
    auto answer = read(chassis);
    EXPECT_EQ(answer["error"], "ChassisEnabled: failed to get chassis status");
    EXPECT_EQ(change(chassis, {{"ChassisEnabled", answer.at("ChassisEnabled")}}), "");
    EXPECT_TRUE(tarix::currentSwitch()->enabled);
}

TEST_F(FixedPort, ChassisChangesReadBack)
{
    asRest();
    const Values changes = {{"ElementName", "Rack-4"},   {"ShellTimeout", "30"},
                            {"SSHSessionTimeout", "45"}, {"MessageOfTheDay", "Mind the gap"},
                            {"UsbDeviceEnabled", "1"},   {"TcpTimeoutLevel", "2"},
                            {"IsChassisEnabled", "0"}};
    for (int twice = 0; twice < 2; ++twice)
        EXPECT_EQ(change(chassis, changes), "");
    EXPECT_PRED_FORMAT2(hasValues, read(chassis), changes);
    EXPECT_FALSE(tarix::currentSwitch()->enabled);
    asPlain();
    tarix::fail("pf_mgr_set_chassis_state", -1);
    // The prepared failure hits this request only. The next one repeats the order with a beacon
    // beside it, and the switch is enabled.
    EXPECT_EQ(change(chassis, {{"ChassisEnabled", "1"}}), "ChassisEnabled: Chassis enable failed");
    EXPECT_EQ(change(chassis, {{"Beacon", "1"}, {"ChassisEnabled", "1"}}), "");
    EXPECT_VALUES(read(chassis), {"Beacon", "1"});
    EXPECT_TRUE(tarix::currentSwitch()->enabled);
    tarix::fail("pf_mgr_set_chassis_state", -1);
    EXPECT_EQ(change(chassis, {{"ChassisEnabled", "0"}}), "");
    EXPECT_FALSE(tarix::currentSwitch()->enabled);
}

TEST_F(FixedPort, TheDateFollowsTheTimeZone)
{
    asRest();
    // timegm takes the local clock reading as if it were UTC, so two results differ by the shift
    // of the time zone, apart from the time that has passed. The fields start at zero because
    // strptime fills in only what the format names.
    const auto date = [&] {
        tm parts{};
        strptime(read(chassis)["Date"].c_str(), "%m/%d/%Y-%T", &parts);
        return timegm(&parts);
    };
    const time_t before = date();
    ASSERT_EQ(setTsTimeZoneExt(-7, -30), 0);
    // Seven and a half hours back are 27000 seconds. The tolerance of 60 covers the time that
    // passes between the two reads.
    EXPECT_NEAR(before - date(), 7.5 * 3600, 60);
}

TEST_F(FixedPort, AWarningOfTheTimeoutCommandIsNoFailure)
{
    tarix::installCommand("/tarix/cliexec/timeout", "echo 'no terminal' >&2; echo 'Idle Timeout changed'");
    EXPECT_EQ(change(chassis, {{"ShellTimeout", "7"}}), "");
}

TEST_F(FixedPort, ARefusedValueKeepsTheWholeChassisAsItIs)
{
    asRest();
    EXPECT_EQ(change(chassis, {{"ElementName", std::string(40, 'a')}}),
              "ElementName: invalid input - new name is too long or too short");
    // From here on each refused request pairs a bad value with a good one. The read at the end
    // shows that nothing was applied: Beacon is still 0, ShellTimeout still 10 and
    // SSHSessionTimeout still 0.
    EXPECT_EQ(change(chassis, {{"TcpTimeoutLevel", "6"}, {"Beacon", "1"}}),
              "object: Allowed values for tcp-timeout-level are 1 to 5.");
    EXPECT_EQ(change(chassis, {{"ShellTimeout", "100000"}, {"SSHSessionTimeout", "5"}}),
              "Shell Idle Timeout must be 0 to 99999 minutes");
    tarix::fail("VF_SUPPORTED", 0);
    EXPECT_EQ(change(chassis, {{"ShellTimeout", "7"}, {"VFEnabled", "1"}}),
              "VFEnabled: VF is not supported on this platform.");
    asPlain();
    EXPECT_VALUES(read(chassis), {"ElementName", "Chassis1"}, {"Beacon", "0"}, {"ShellTimeout", "10"},
                  {"SSHSessionTimeout", "0"}, {"RegisteredOrganizationName", "-"});
}

TEST_F(FixedPort, TheRebootOfVirtualFabricsSurvivesALaterFailure)
{
    asRest();
    EXPECT_EQ(change(chassis, {{"VFEnabled", "0"}}), "");
    tarix::model().part<tarix::UsbDevice>().plugged = false;
    // Virtual fabrics are switched on although the USB part of the same request fails, so the
    // answer must hold the error and the warning of the reboot together.
    EXPECT_EQ(change(chassis, {{"VFEnabled", "1"}, {"UsbDeviceEnabled", "1"}}),
              "Unable to enable usb device:No USB device is plugged in; VFEnabled: VF state has changed. Switch will "
              "reboot (warning)");
    const auto rebooted = [] { return std::ranges::count(tarix::journal(tarix::Event::Run), "reboot_system") == 1; };
    EXPECT_TRUE(comesTrue(rebooted)) << "the switch does not reboot";
    EXPECT_VALUES(read(chassis), {"VFEnabled", "1"});
}

TEST_F(FixedPort, DiscardedFramesAreListedUntilTheyAreCleared)
{
    const auto frames = follow(chassis, {}, "SUMMARY");
    ASSERT_EQ(frames.size(), 2u);
    EXPECT_VALUES(frames[1], {"TxPort", "0/2"}, {"SID", "0x010100"}, {"Type", "unroute"}, {"SUID", "vm-17"},
                  {"DUID", "N/A"});
    EXPECT_EQ(change(chassis, {{"framelogOpcode", "4294967295"}}), ""); // as a Get shows it
    EXPECT_EQ(change(chassis, {{"framelogOpcode", "2"}}), "");
    EXPECT_EQ(follow(chassis, {}, "Summary"), std::vector<Object>());
    EXPECT_EQ(columns(follow(chassis, {}, "Zorvant_FrameViewerSummary"), ""),
              Texts{"FrameViewer association class not recognized\n"});
}

TEST_F(FixedPort, OnlyAKnownMonitoringPolicyBecomesActive)
{
    const auto& active = tarix::currentSwitch()->part<tarix::MonitoringStore>().activePolicy;
    EXPECT_EQ(change(chassis, {{"enablepolicy", "dflt_moderate_policy"}}), "");
    EXPECT_EQ(active, "dflt_moderate_policy");
    EXPECT_EQ(change(chassis, {{"enablepolicy", "no_such_policy"}}), "enablepolicy: The policy does not exist");
    EXPECT_EQ(active, "dflt_moderate_policy");
    EXPECT_EQ(change(chassis, {{"PELKEnabled", "1"}}), "");
    EXPECT_EQ(change(chassis, {{"PELKEnabled", "0"}}), "");
}

TEST_F(FixedPort, AnUnreadableVersionCostsOnlyItself)
{
    auto versions = list("version");
    EXPECT_VALUES(versions.at(0), {"kernel", "5.4.66"}, {"bootprom", "4.0.17"});
    EXPECT_TRUE(versions[0]["madeon"].starts_with("2025-01-10T12:00:00"));
    // The labels are arbitrary, yet 2 arrives as the tarix version, so the lines are told apart by
    // their position. The text soon is no date, which costs madeon alone.
    tarix::installCommand("/tarix/cliexec/version", "printf 'a: 1\\nb: 2\\nc: soon\\n'");
    EXPECT_VALUES(read("version"), {"tarix", "2"}, {"madeon", "-"});
    tarix::installCommand("/tarix/cliexec/version", "kill -9 $$");
    EXPECT_EQ(read("version")["error"], "Failed to read the version");
}

TEST_F(Director, TheStateOfBothProcessorsIsShownToRestClients)
{
    list("HAstatus");
    EXPECT_RESULT(result, MOX_NO_RESOURCES, "");
    asRest();
    EXPECT_VALUES(list("HAstatus").at(0), {"activeCPId", "cp0"}, {"standbySlotNo", "7"}, {"recoveryType", "warm"},
                  {"standbyHealth", "healthy"}, {"haSynchronized", "1"});
    auto& availability = tarix::model().part<tarix::HighAvailability>();
    availability.status = 0xc1;
    EXPECT_VALUES(read("HAstatus"), {"standbyHealth", "non-redundant"}, {"recoveryType", "cold"});
    availability.processors.pop_back();
    read("HAstatus");
    EXPECT_RESULT(result, MOX_NOT_FOUND, "Failed to get Standby CP id");
}

TEST_F(FixedPort, HasNoThingsOfAChassis)
{
    asRest();
    for (const char* name : {"HAstatus", recovery})
        EXPECT_EQ(columns(list(name), ""), Texts{"Not supported on this platform"});
    EXPECT_EQ(change(recovery, {{"mode", "off"}}), "Not supported on this platform (opcode 0)");
}

TEST_F(Director, CreditRecoveryChangesOnlyWhatIsEdited)
{
    const auto& stored = tarix::model().part<tarix::ChassisServices>().committedConfig;
    EXPECT_EQ(change(recovery, {{"mode", "link-reset-threshold"}}), "");
    EXPECT_EQ(change(recovery,
                     {{"mode", "link-reset-only"}, {"backendLossOfSyncEnabled", "0"}, {"linkResetThreshold", "10"}}),
              "");
    EXPECT_EQ(stored.at("system.intPortCrdRecov"), 0x29);
    EXPECT_EQ(change(recovery, {{"backendLossOfSyncEnabled", "0"},
                                {"backendCreditLossEnabled", "1"},
                                {"mode", "link-reset-threshold"}}),
              "");
    EXPECT_EQ(stored.at("system.intPortCrdRecov"), 0x32) << "the flag stays off beside a new mode";
    // The threshold of 11 is refused, yet the mode beside it has taken effect: the read below
    // shows off with the threshold still at 10, and credit loss cannot be enabled in that state.
    EXPECT_EQ(change(recovery, {{"mode", "OFF"}, {"linkResetThreshold", "11"}}),
              "Allowed values for link reset threshold are 2 to 10");
    EXPECT_EQ(stored.at("bottleneck.BECreditLossFaultingBlade"), 1);
    EXPECT_TRUE(
        change(recovery, {{"backendCreditLossEnabled", "1"}}).ends_with("before enabling credit loss Link Reset"));
    EXPECT_VALUES(read(recovery), {"mode", "off"}, {"linkResetThreshold", "10"}, {"faultOption", "core-blade"});
    // One flag sent without the other is an order even when the mode was off, hence 0x29. When
    // both flags come back as they were read, as in setMode below, the new mode sets them itself:
    // from off with both at 0, loss of sync ends at 1.
    EXPECT_EQ(change(recovery, {{"mode", "link-reset-only"}, {"backendLossOfSyncEnabled", "0"}}), "");
    EXPECT_EQ(stored.at("system.intPortCrdRecov"), 0x29);
    EXPECT_EQ(change(recovery, {{"mode", "off"}}), "");

    EXPECT_EQ(change(recovery, {{"mode", "link-reset-only"}, {"faultOption", "edge-blade"}}), "");
    EXPECT_EQ(change(recovery, {{"mode", "off"}, {"faultOption", "edge-blade"}}), "");
    EXPECT_VALUES(read(recovery), {"mode", "off"}, {"faultOption", "edge-blade"});

    // The other values are as they were read.
    const auto setMode = [&](const char* mode, const char* flag) {
        return change(recovery,
                      {{"mode", mode}, {"backendCreditLossEnabled", flag}, {"backendLossOfSyncEnabled", flag}});
    };
    EXPECT_EQ(setMode("link-reset-threshold", "0"), "");
    EXPECT_VALUES(read(recovery), {"mode", "link-reset-threshold"}, {"backendLossOfSyncEnabled", "1"});
    EXPECT_EQ(setMode("off", "1"), "");
    EXPECT_VALUES(read(recovery), {"mode", "off"}, {"backendLossOfSyncEnabled", "0"});
    tarix::fail("configChassisSet", -1);
    EXPECT_EQ(change(recovery, {{"faultOption", "edge-blade"}}), "faultOption: Failed to save Credit Loss state");
}

TEST_F(Director, CreditRecoveryIsSetAgainByARepeatedRequest)
{
    // The values are sums. link-reset-only is 0x08 plus 0x21 for credit loss, link-reset-threshold
    // is 0x10 plus 0x22 for credit loss, and loss of sync adds 0x40 to either. So 0x08 + 0x21 +
    // 0x40 is 0x69 and 0x10 + 0x22 + 0x40 is 0x72; without loss of sync they are 0x29 and 0x32.
    constexpr int off = 0, resetOnly = 0x69, threshold = 0x72, resetOnlyWithoutSync = 0x29;
    const struct {
        int before;
        const char *mode, *loss, *sync;
        int after, since; // somebody may have changed it when the request comes again
    } cases[] = {
        {off, "link-reset-only", "0", "0", resetOnly, resetOnly},
        {resetOnly, "off", "1", "1", off, off},
        {resetOnly, "link-reset-only", "0", "1", 0x48, 0x48},
        {resetOnly, "link-reset-threshold", "0", "0", 0x10, 0x10},
        {resetOnlyWithoutSync, "link-reset-threshold", "1", "0", 0x32, threshold},
        {off, "link-reset-only", "1", "1", resetOnly, threshold},
        {off, "link-reset-only", "1", "1", resetOnly, resetOnlyWithoutSync},
        {resetOnly, "link-reset-only", "1", "0", resetOnlyWithoutSync, resetOnly},
        {resetOnly, "off", "0", "0", off, resetOnly},
    };
    auto& state = tarix::model().part<tarix::CreditRecovery>().state;
    for (const auto& [before, mode, loss, sync, after, since] : cases) {
        SCOPED_TRACE(format("%s %s %s", mode, loss, sync));
        // A different request between the rows keeps the first sending of a row from being a
        // repetition. The two rows that send link-reset-only with 1 and 1 follow each other and
        // would otherwise run together.
        EXPECT_EQ(change(recovery, {{"linkResetThreshold", "5"}}), "");
        // In the first row the flags 0 and 0 match the off state, so only the mode is new and the
        // result is 0x69. The second sending finds 0x69, where the same zeros would look like
        // orders to switch both flags off, and must still end at 0x69.
        for (const int found : {before, since}) {
            state = found;
            EXPECT_EQ(change(recovery,
                             {{"mode", mode}, {"backendCreditLossEnabled", loss}, {"backendLossOfSyncEnabled", sync}}),
                      "");
            EXPECT_EQ(state, after) << format("from 0x%x", found);
        }
    }
}

} // namespace
} // namespace mox::test
