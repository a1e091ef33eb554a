// The switch's services, modes and fabric parameters.
#include <arpa/inet.h>

#include <filesystem>

#include "tarix/standin/monitoring/telemetry_settings.h"
#include "tarix/standin/commands.h"
#include "tarix/standin/fcr/router.h"
#include "tarix/standin/ficon/ficon.h"
#include "tarix/standin/logging/syslog_servers.h"
#include "tarix/standin/mgmt/addresses.h"
#include "tarix/standin/mgmt/time_service.h"
#include "tarix/standin/switch/settings.h"
#include "tarix/ts.h"
#include "tests/providers/switch/switch_object_test.h"

using namespace mox;
using namespace mox::test;
using tarix::Event;

namespace {

// Shared tail of the refusal for an enabled switch. The tests put the property's name and a colon
// in front, as in "BBCredit: Switch must be disabled to modify this property".
const std::string mustBeDisabled = "Switch must be disabled to modify this property";

using SwitchServicesTest = SwitchObjectTest;
using ChassisServicesTest = ChassisObjectTest;

TEST_F(SwitchServicesTest, EachPropertyShowsItsOwnValue)
{
    expectValues({
        {"VendorName", "Zorvant"},
        {"FirmwareVersion", "v9.2.0"},
        {"MaxPorts", "64"},
        {"MaxDomainID", "239"},
        {"MinDomainID", "1"},
        {"AddressKnown", "1"},
        {"RebootReason", "Reboot"},
        {"VFID", "128"},
        {"ACLDbDistConfig", "254"},
        {"ISCSILastChange", "PortChange=0|AuthChange=0|DevChange=0|DDChange=0"},
        {"Lsantagname", "ENFORCE=backup|SPEED=fast"},
        {"AddressMode", "-"},
        {"GatewayList", "192.0.2.1"},
        {"Enodes", "0"},
    });
    // Outside FMS mode the read yields this warning in place of a number.
    // ServicesChangeAndReadBack sets the managed flag of the Ficon part before it writes the same
    // property.
    EXPECT_EQ(value("LIRRPortNumber"), "LIRRPortNumber: FMS mode is disabled (warning)");

    // From here the same properties are read in a REST session, where two of them look different:
    // VFID turns from 128 into -1, and LacpSystemMAC shows a dash.
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(value("VFID"), "-1");
    EXPECT_EQ(value("LacpSystemMAC"), "-");
    // Resizing the model's list sets the tag count without going through the provider. In this
    // session the count has its own property, lsantags, while Lsantagname is expected to be empty.
    tarix::model().part<tarix::RouterService>()->lsanTags.resize(8);
    EXPECT_EQ(value("Lsantagname"), "");
    EXPECT_EQ(value("lsantags"), "8");
}

// The domain ID is sent along with the order to disable, because it has to be in place when the
// switch comes back and its ports get their addresses. Principal role and port state must follow
// the switch down and up again.
TEST_F(SwitchServicesTest, ADisabledSwitchIsOutOfItsFabric)
{
    // This is a reference into the model, not a copy, so each later check sees the port as the
    // last change left it.
    const auto& port = tarix::model().records.ports[3];
    EXPECT_EQ(change({{"EnabledState", "3"}, {"OtherIdentifyingInfo", "77"}}), "");
    EXPECT_EQ(value("IsPrincipal"), "0");
    EXPECT_EQ(port.state, PortRecord::OFFLINE);
    EXPECT_EQ(change({{"EnabledState", "2"}}), "");
    EXPECT_EQ(value("IsPrincipal"), "1");
    EXPECT_EQ(port.state, PortRecord::ONLINE);
    // The domain sits above the low 16 bits of a port address: an address beginning with 0x4d
    // shifted right by 16 gives 0x4d, which is 77.
    EXPECT_EQ(port.address >> 16, 77u);
}

TEST_F(SwitchServicesTest, ServicesChangeAndReadBack)
{
    // Each row holds a property, the value sent, the expected error and, where it differs from
    // what was sent, the value read back. The rows share one model, so their order matters: the
    // second IsFCREnabled of 1 is refused because the one before it succeeded, and AddressingMode
    // passes once persistentenabledstate has been set to 0. When rows are moved or inserted, the
    // states that later rows rely on must be kept.
    expectChanges({
        {"Banner", "<Keep> & out"},
        {"Banner", "bell\a", "Banner: secBannerSet failed: contains invalid characters"},
        {"TimeZoneOffset", "-90"},
        {"TimeZone", "Europe/Berlin"},
        {"TimeZone", "Nowhere", "TimeZone: Timezone setting failed: Invalid timezone"},
        {"TimeZoneOffset", "330"},
        {"TimeZoneOffset", "90",
         "TimeZoneOffset: Timezone setting failed: Invalid offset value specified"}, // no such zone
        {"TimeZoneOffset", "1200", "Timezone setting failed: Invalid offset hours value specified"},
        {"FabricName", std::string(128, 'f')},
        {"FabricName", std::string(129, 'f'), "FabricName: Error: Fabric Name length 129 invalid"},
        {"FabricName", ""},
        {"RLSServiceStatus", "1"},
        {"IsFCREnabled", "0", "IsFCREnabled: FC Router feature is already disabled"},
        {"IsFCREnabled", "1"},
        {"IsFCREnabled", "1", "IsFCREnabled: FC Router feature is already enabled"},
        {"IsFCREnabled", "0"},
        {"IsPortLogEnabled", "0"},
        {"SyslogErrorLevel", "3"},
        {"SyslogErrorLevel", "8", "SyslogErrorLevel: syslog set error failed"},
        {"IODDelaySetReset", "5,200|7,100", "", "5,200"},
        {"IODDelaySetReset", "5", "IODDelaySetReset: invalid parameter"},
        {"IODDelaySetReset", "5,0", "", ""},
        {"DHCP", "2", "DHCP: invalid parameter"},
        {"AutoConf", "2", "AutoConf: invalid parameter"},
        {"DidOffset", "32", "", "0"}, // changes only together with the mode
        {"WWNBasedPID", "1"},
        {"ADSPolicy", "1"},
        {"AutoConf", "1"},
        {"IsIpsecEnabled", "1", "", "0"},
        {"IsIpsecEnabled", "0", "IsIpsecEnabled: IPSEC feature is already disabled"},
        {"PADMODE", "3", "Invalid Suspend/Resume Option"},
        {"IsLFEnabled", "0", "IsLFEnabled: Logical Fabric cannot be enabled due to Compatibility Issue"},
        {"AddressingMode", "1", "AddressingMode: " + mustBeDisabled},
        {"persistentenabledstate", "0"},
        {"AddressingMode", "1"},
        {"persistentenabledstate", "1"},
    });
    // With the switch managed, LIRRPortNumber can be written. Port 5 is accepted, port 500 is
    // refused.
    tarix::currentSwitch()->part<tarix::Ficon>().managed = true;
    expectChanges({{"LIRRPortNumber", "5"},
                   {"LIRRPortNumber", "500", "LIRRPortNumber: Failed to set the current LIRR device port number"}});
}

// Calls below the provider are made to fail. A failed write has to be reported under its property,
// and a failed read must not pass for a real value such as 0.
TEST_F(SwitchServicesTest, AFailureIsNeitherDoneNorAValue)
{
    // This text is expected in two situations: when the router's state cannot be read, and when
    // the router is on but the query about virtual fabrics fails. Both count as an enabled router,
    // so doubt blocks the change of mode.
    const std::string routed = "InterOpmode: FCR is enabled, please disable the FCR;"
                               "Switch interopmode not supported if FCR state is enabled.;";
    const struct {
        const char* call;
        Value change;
        std::string error;
    } changes[] = {
        {"portLogDisable", {"IsPortLogEnabled", "0"}, "IsPortLogEnabled: portLogDisable failed"},
        {"portLogEnable", {"IsPortLogEnabled", "1"}, "IsPortLogEnabled: portLogEnable failed"},
        {"isw_get_fcr_state", {"InterOpmode", "0"}, routed},
    };
    // The switch is disabled and given mode 1 so that neither the refusal for an enabled switch
    // nor the one for an unchanged mode hides the error under test.
    disable();
    tarix::currentSwitch()->config["switch.interopMode"] = 1;
    for (const auto& [call, given, error] : changes) {
        // The failure applies to the next use of the named call and is then spent, so it is set
        // anew for each row.
        tarix::fail(call, -7);
        EXPECT_EQ(change({given}), error) << call;
    }
    EXPECT_EQ(change({{"IsFCREnabled", "1"}}), "");
    // The third argument is the number of times the call fails. With one failure, the second
    // question would get a real answer and the test would no longer cover doubt in both places.
    tarix::fail("VF_ENABLED", -7, 2); // both questions whether the router matters
    EXPECT_EQ(change({{"InterOpmode", "0"}}), routed);
    const struct {
        const char* call;
        const char* property;
        // Most rows use -7 as the failing result. The row for configFabNameGet overrides it with
        // 0, which is the result that must count as a failure there.
        int code = -7;
    } reads[] = {
        {"portLogDisabled", "IsPortLogEnabled"},
        {"fswitchBeaconGet", "Beacon"},
        {"dlsIsSet", "DLS"},
        {"fswitchStateGet", "EnabledStateRest"},
        {"acceptDist", "ACLDbDistConfig"},
        {"isw_get_fcr_state", "IsFCREnabled"},
        {"getThisCPNum", "StaticGatewayList"},
        {"configFabNameGet", "FabricName", 0},
        {"configGet", "persistentenabledstate"},
        {"configGet", "BBCredit"},
        {"getPersistentPID", "WWNBasedPID"},
        {"frteGetCapabilities", "APTPolicy"},
        {"dlsIsSet", "DLSv2"},
        {"iodIsSet", "IODv2"},
    };
    // Each failure is read twice. A plain session gets an error in the object; a REST session gets
    // a dash as the value, so that the other properties of the same answer survive. The failure is
    // set again before the second read because the first one has used it up.
    for (const auto& [call, property, code] : reads) {
        session.flags = 0;
        tarix::fail(call, code);
        EXPECT_TRUE(read({{property, ""}}).contains("error")) << call;
        session.flags = MOX_SESSION_REST; // an error would take the place of all other values
        tarix::fail(call, code);
        EXPECT_EQ(value(property), "-") << call;
    }
}

// A client may read the object while the state is unavailable and then send it back with an empty
// state. That empty text must not be taken for 0, which would disable the switch.
TEST_F(SwitchServicesTest, AStateThatCannotBeReadDisablesNothingWhenSentBack)
{
    tarix::fail("configGet", -7);
    EXPECT_EQ(value("persistentenabledstate"), "persistentenabledstate: Error Loading the configured parameter");
    // The failure is set a second time because the read above has consumed the first one.
    tarix::fail("configGet", -7);
    EXPECT_EQ(edit("Switch", withKeys({{"persistentenabledstate", ""}}), {}), "");
    EXPECT_TRUE(tarix::currentSwitch()->enabled);
}

TEST_F(SwitchServicesTest, TheStateIsTheOneThatTheRequestNames)
{
    for (const auto flags : {MOX_SessionFlag(), MOX_SESSION_REST}) {
        session.flags = flags;
        // Each tuple holds the state wanted now, the persistent state, and both as read back,
        // joined into one text. The state carries over from one row to the next, so the repeated
        // rows send a request that is already fulfilled. "0" with "1" gives "01", a switch that is
        // off now but not for good, while "1" with "0" gives "00", because a persistently disabled
        // switch cannot stay enabled.
        for (const auto& [now, later, then] : {std::tuple("0", "1", "01"),
                                               {"0", "0", "00"},
                                               {"0", "1", "01"},
                                               {"1", "1", "11"},
                                               {"1", "0", "00"},
                                               {"1", "0", "00"}}) {
            EXPECT_EQ(change({{"EnabledStateRest", now}, {"persistentenabledstate", later}}), "");
            EXPECT_EQ(value("EnabledStateRest") + value("persistentenabledstate"), then);
        }
    }
}

// Some switches show a new state a moment later, or refuse to enable a switch that is disabled for good.
TEST_F(SwitchServicesTest, TheLastOrderDecidesWhateverTheSwitchShowsMeanwhile)
{
    // The first two numbers are states that fswitchStateGet is made to report. The third is a
    // repeat count high enough for the false report to outlast several queries within one request.
    constexpr int online = 1, disabled = 2, often = 99;
    const Value starts{"persistentenabledstate", "1"}, wasDisabled{"EnabledState", "3"},
        enable{"EnabledStateRest", "1"}, disable{"EnabledStateRest", "0"};
    // Each row gives the real state at the start, the request, the call that misbehaves, and
    // whether the switch must end up enabled. In the first row the switch goes on reporting that
    // it is disabled, yet EnabledStateRest of 1 has to win over EnabledState of 3, which merely
    // repeats the old state. The fourth row lacks that order, so a persistent state of 1 alone
    // leaves the switch disabled.
    const struct {
        bool isEnabled;
        Values request;
        const char* call;
        int code, times;
        bool staysEnabled;
    } cases[] = {
        {false, {wasDisabled, enable, starts}, "fswitchStateGet", disabled, often, true},
        {false, {wasDisabled, enable, starts}, "switchEnableAudit", -1, 1, true},
        {false, {starts, enable, wasDisabled}, "switchEnableAudit", -1, 1, true},
        {false, {wasDisabled, starts}, "fswitchStateGet", disabled, often, false},
        {true, {disable, starts}, "fswitchStateGet", online, often, false},
    };
    for (const auto flags : {MOX_SessionFlag(), MOX_SESSION_REST}) {
        session.flags = flags;
        for (const auto& [isEnabled, request, call, code, times, staysEnabled] : cases) {
            // The reset gives each case a fresh model, so that no failures left over from the high
            // repeat count reach the next case.
            tarix::reset();
            tarix::setSwitchEnabled(*tarix::currentSwitch(), isEnabled);
            // The switch starts out disabled for good, so a persistentenabledstate of 1 in the
            // request is a real change and not a repetition.
            tarix::currentSwitch()->config["switch.persistentDisable"] = 1;
            tarix::fail(call, code, times);
            // The returned errors are not compared, since some rows inject a failing call. What
            // counts is the state in which the switch is left.
            change(request);
            // The request and the name of the call are printed on failure, because the loop itself
            // does not show which row was running.
            EXPECT_EQ(tarix::currentSwitch()->enabled, staysEnabled) << ::testing::PrintToString(request) << call;
        }
    }
}

// Three properties speak about the state here, and some of them only repeat what was read before.
// Such a repetition must yield to the property that brings a change, whether the request comes
// once or twice.
TEST_F(SwitchServicesTest, AStateAsItWasGivesWayAgain)
{
    for (const auto flags : {MOX_SessionFlag(), MOX_SESSION_REST}) {
        session.flags = flags;
        tarix::reset();
        for (const char* time : {"first", "again"}) {
            EXPECT_EQ(change({{"EnabledState", "2"}, {"EnabledStateRest", "1"}, {"persistentenabledstate", "0"}}), "");
            // EnabledState of 3 followed by a persistent state of 0 gives "30": the new persistent
            // state has overruled both properties that still said enabled.
            EXPECT_EQ(value("EnabledState") + value("persistentenabledstate"), "30") << time;
        }
        // REST clients cannot edit the older one beside the newer one.
        const Values enable = flags ? Values{{"EnabledState", "3"}, {"EnabledStateRest", "1"}}
                                    : Values{{"EnabledState", "2"}, {"EnabledStateRest", "0"}};
        for (const char* time : {"first", "after a change by somebody else"}) {
            // Now the direction is reversed. One of the two state properties asks for enabling and
            // the other repeats the disabled state, and the result must be "21", enabled now and
            // persistently.
            EXPECT_EQ(change(enable + Values{{"persistentenabledstate", "1"}}), "");
            EXPECT_EQ(value("EnabledState") + value("persistentenabledstate"), "21") << time;
            // This simulates an outside change between the passes. The second pass sends an
            // identical request, which must be carried out again and not be dismissed as already
            // done.
            tarix::currentSwitch()->config["switch.persistentDisable"] = 1;
        }
    }
}

// Each case sends a request, checks one value, lets something else undo the setting and sends the
// same request again. A provider that remembered the request and skipped its repetition would fail
// in the second pass.
TEST_F(SwitchServicesTest, ARepeatedRequestUndoesWhatSomethingElseHasChanged)
{
    // Index 1 holds the IPv6 gateway and index 0 the IPv4 one. Clearing the address in the model
    // removes the gateway without the provider taking part.
    const auto removeIpv6Gateway = [] {
        auto& gateway = tarix::model().part<tarix::ManagementAddresses>().gateways.at(1);
        reinterpret_cast<sockaddr_in6&>(gateway.address).sin6_addr = {};
    };
    // This serves two purposes: it puts every case into a known zone before the first pass, and it
    // is the outside change in the case about the time zone.
    const auto leaveZone = [] { EXPECT_EQ(tsSetSystemTZNameExt("Europe/Berlin"), 0); };
    const auto removeServers = [] { tarix::model().part<tarix::Syslog>().servers.clear(); };
    // The last member is the one property to read and the value it must show after both passes.
    // One case has an action that does nothing: there the plain repetition is the test, and
    // EnabledStateRest of 1 must not bring the switch back up.
    const struct {
        Values request;
        std::function<void()> happens;
        Value shown;
    } cases[] = {
        {{{"EnabledStateRest", "0"}, {"persistentenabledstate", "0"}},
         [] { tarix::setSwitchEnabled(*tarix::currentSwitch(), true); },
         {"EnabledState", "3"}},
        {{{"EnabledState", "3"},
          {"OtherIdentifyingInfo", "9"},
          {"EnabledStateRest", "1"},
          {"persistentenabledstate", "0"}},
         [] {},
         {"EnabledState", "3"}},
        {{{"TimeZone", "Europe/London"}, {"TimeZoneOffset", "0"}}, leaveZone, {"TimeZone", "Europe/London"}},
        {{{"StaticGatewayList", "g=2001:db8::1"}, {"Gateway", "192.0.2.9"}},
         removeIpv6Gateway,
         {"StaticGatewayList", "ip-static-gateway=192.0.2.9|ip-static-gateway=2001:db8::1"}},
        {{{"SysLogServerInfo", "192.0.2.77=6514,1,7"}, {"SyslogErrorLevel", "3"}},
         removeServers,
         {"SysLogServerInfo", "192.0.2.77=6514,1,3"}},
        {{{"SysLogServerInfo", "192.0.2.78=6514,1,3"}, {"SysLogAddressList", "192.0.2.78"}},
         removeServers,
         {"SysLogServerInfo", "192.0.2.78=6514,1,3"}},
    };
    for (const auto& [request, happens, shown] : cases) {
        // The trace names the first two properties of the request, so each request in the table
        // needs at least two.
        SCOPED_TRACE(request[0].first + " and " + request[1].first);
        tarix::reset();
        leaveZone();
        for (const char* time : {"first", "again"}) {
            EXPECT_EQ(change(request), "") << time;
            EXPECT_EQ(value(shown.first), shown.second) << time;
            // The action runs after the checks, so its effect is met by the second pass. After
            // that pass it no longer matters, because the next case starts with a reset.
            happens();
        }
    }
}

// Both failures hit the gateway lookup, which has nothing to do with the state. The order to
// disable still has to win over EnabledStateRest, which repeats that the switch is enabled.
TEST_F(SwitchServicesTest, AStateAsItWasGivesWayAlsoIfTheAddressesCannotBeRead)
{
    tarix::fail("ipAdmGwAddrIdGet", -1, 2);
    change({{"EnabledState", "3"}, {"EnabledStateRest", "1"}});
    EXPECT_EQ(value("EnabledState"), "3");
}

TEST_F(SwitchServicesTest, FabricParametersKeepToTheirRanges)
{
    // On an enabled switch BBCredit is refused, whereas InsistentDomainIDMode is accepted. The
    // latter makes DomainIDConfigurable read 0.
    expectChanges({{"BBCredit", "8", "BBCredit: " + mustBeDisabled}, {"InsistentDomainIDMode", "1"}});
    EXPECT_EQ(value("DomainIDConfigurable"), "0");
    disable();
    const std::string invalid = " set failed, Invalid value.";
    // The limits depend on each other and on earlier rows. For R_A_TOV, 9000 and 120000 pass but
    // 9500 between them does not, so lying between two valid values is not enough. Once R_A_TOV is
    // 9000, an E_D_TOV of 6000 is refused and 5000 is accepted.
    expectChanges({
        {"R_A_TOV", "120000"},
        {"R_A_TOV", "121000", "R_A_TOV: RA_TOV" + invalid},
        {"R_A_TOV", "9500", "R_A_TOV: RA_TOV" + invalid},
        {"R_A_TOV", "3000", "R_A_TOV: RA_TOV" + invalid},
        {"R_A_TOV", "9000"},
        {"E_D_TOV", "6000", "E_D_TOV: ED_TOV" + invalid},
        {"E_D_TOV", "0", "E_D_TOV: ED_TOV" + invalid},
        {"E_D_TOV", "5000"},
        {"WAN_TOV", "30000"},
        {"WAN_TOV", "1500", "WAN_TOV: WAN_TOV" + invalid},
        {"MAX_HOPS", "19"},
        {"MAX_HOPS", "6", "MAX_HOPS: MAX_HOPS" + invalid},
        {"DataFieldSize", "256"},
        {"DataFieldSize", "2110", "DataFieldSize: DataFieldSize" + invalid},
        {"BBCredit", "8"},
        {"SequenceLevelSwitching", "1"},
        {"DisableDeviceProbing", "1"},
        {"SuppressFClassTraffic", "1"},
        {"PerFrameRoutePriority", "1"},
        {"LongDistanceFabric", "1"},
    });
    // A value within its range can still fail when it is stored. The message then lacks the part
    // about an invalid value, so the two causes can be told apart.
    tarix::fail("configSet", -7);
    expectChanges({{"MAX_HOPS", "8", "MAX_HOPS: MAX_HOPS set failed"}});
    tarix::fail("configGet", -7); // the value of E_D_TOV, which limits R_A_TOV
    // If the limit cannot be read, the change is refused with the error of that read and not
    // judged against a guessed limit.
    EXPECT_EQ(change({{"R_A_TOV", "1000"}}), "R_A_TOV: Error Loading the configured parameter");
}

TEST_F(SwitchServicesTest, TheClockIsSetByItsCommand)
{
    const time_t noon = 1'000'000'000;
    char shown[64];
    // The expected command is built with the local time of the machine that runs the test, so the
    // check does not depend on its time zone.
    strftime(shown, sizeof shown, "date --set=%a %b %d %T %Y", localtime(&noon));
    EXPECT_EQ(change({{"SwitchTime", std::to_string(noon)}}), "");
    EXPECT_EQ(tarix::journal(Event::Run), Texts{shown});
    // The clock may move on between the change and the read, hence a tolerance of 60 seconds
    // instead of equality.
    EXPECT_NEAR(std::stod(value("SwitchTime")), noon, 60);
    // The command is replaced by one that exits with 1, which shows that its exit status reaches
    // the client as an error.
    tarix::installCommand("/tarix/link_bin/date", "exit 1");
    EXPECT_EQ(change({{"SwitchTime", "0"}}), "SwitchTime: Failed to set the switch time");
    // The clock server is accepted, and the time in the same request is then refused for a
    // different reason than before: tsIsUpdatable fails once a server is set.
    EXPECT_EQ(change({{"SNTPAddressList", "192.0.2.9"}, {"SwitchTime", "0"}}), "SwitchTime: tsIsUpdatable failed");
}

TEST_F(SwitchServicesTest, OneModelHostsApplications)
{
    EXPECT_EQ(value("ApplNames"), "");
    // The list of applications is empty until the model number is 55, so both reads that follow
    // depend on this line.
    tarix::model().chassis.model = 55;
    EXPECT_EQ(value("ApplNames"), "MIGR");
    EXPECT_EQ(value("ApplVersions"), "MIGRPrimaryApplVersion=v3.4.1|MIGRSecondaryApplVersion=v3.4.0");
    tarix::fail("fup_retrieve", -1);
    // The property asked for is Banner, yet the error concerns the applications: a plain session
    // is told of the failure even if it did not ask for them.
    EXPECT_EQ(value("Banner"), "fup_retrieve api failed.");
}

TEST_F(SwitchServicesTest, TheOnlyChangeOfInteroperabilityIsBackToTheNativeMode)
{
    auto& config = tarix::currentSwitch()->config;
    config["switch.interopMode"] = 1;
    // The checks have an order. Mode 2 is refused as unsupported while the switch is still
    // enabled; mode 0 gets past that check and then fails because of the enabled switch.
    EXPECT_EQ(change({{"InterOpmode", "2"}}), "InterOpmode: Interop Mode not supported;");
    EXPECT_EQ(change({{"InterOpmode", "0"}}), "InterOpmode: Please disable switch before changing the interop mode.;");
    disable();
    // Storing fails once. The identical request after it must succeed, which proves that the
    // failed attempt did not leave the new mode in place; otherwise the answer would be "Same
    // Mode!".
    tarix::fail("configUpdate", -1);
    EXPECT_EQ(change({{"InterOpmode", "0"}}), "InterOpmode: InteropMode: Failed to store the mode.;");
    EXPECT_EQ(change({{"InterOpmode", "0"}}), "");
    EXPECT_EQ(std::get<int32_t>(config.at("switch.interopMode")), 0);
    EXPECT_TRUE(isCommitted());
    EXPECT_EQ(change({{"InterOpmode", "0"}}), "InterOpmode: Same Mode!;");
}

TEST_F(SwitchServicesTest, ClockServersComeWithTheActiveOneFirst)
{
    // An empty list leaves the servers as they were. The overlong name and the one with a
    // semicolon are refused, so the three addresses of the first row are still configured for the
    // checks below.
    expectChanges({
        {"SNTPAddressList", "10.0.0.1|10.0.0.10|10.0.0.2"},
        {"SNTPAddressList", "", "", "10.0.0.1|10.0.0.10|10.0.0.2"},
        {"SNTPAddressList", std::string(250, 'a') + "|10.0.0.3", "SNTPAddressList: tsSetClockServer failed"},
        {"SNTPAddressList", "a;b", "SNTPAddressList: tsSetClockServer failed"},
    });
    // Both references point into the model: one to the server in use, the other to the configured
    // list. The value shown is a mixture of the two, and the test changes and checks them
    // separately.
    auto& active = tarix::model().part<tarix::TimeService>().activeServer;
    active = "10.0.0.2";
    // The active server moves to the front and the others keep their order. A server that is
    // active but not configured, such as LOCL below, is put in front as an additional entry.
    EXPECT_EQ(value("SNTPAddressList"), "10.0.0.2|10.0.0.1|10.0.0.10");
    active = "LOCL";
    EXPECT_EQ(value("SNTPAddressList"), "LOCL|10.0.0.1|10.0.0.10|10.0.0.2");
    auto& configured = tarix::model().part<tarix::TimeService>().servers;
    // LOCL heads the list as it was shown, so it is dropped when it comes back in front of real
    // servers. Sent alone, it is a setting of its own and is stored.
    EXPECT_EQ(change({{"SNTPAddressList", "LOCL|10.0.0.1|10.0.0.3"}}), "");
    EXPECT_EQ(configured, (Texts{"10.0.0.1", "10.0.0.3"}));
    EXPECT_EQ(change({{"SNTPAddressList", "LOCL"}}), "");
    EXPECT_EQ(configured, Texts{"LOCL"});

    active = "10.0.0.9"; // of the principal switch
    EXPECT_EQ(change({{"SNTPAddressList", "10.0.0.9|10.0.0.1"}}), "");
    // The active server is stored this time, because the client has sent a new list and not the
    // one it was shown.
    EXPECT_EQ(configured, (Texts{"10.0.0.9", "10.0.0.1"}));
    active = "10.0.0.8";
    EXPECT_EQ(change({{"SNTPAddressList", value("SNTPAddressList")}, {"Beacon", "1"}}), "");
    EXPECT_EQ(configured, (Texts{"10.0.0.9", "10.0.0.1"}));
}

TEST_F(SwitchServicesTest, SyslogServersAreNotLostToABadList)
{
    const std::string failedToAdd = "0xffffffff Failed to add syslog server ";
    // Fields left out are filled in: "a=6514,1" style settings take a third field of 0, and
    // "b=515" becomes "b=515,0,0". A list with one bad entry reports that entry and still installs
    // the good one, g. Six servers fit, a seventh is refused.
    expectChanges({
        {"SysLogServerInfo", "a=6514,1,3|b=515", "", "a=6514,1,0|b=515,0,0"},
        {"SysLogServerInfo", "c d=514,0,5|e f=514", failedToAdd + "c d Error Code: 3,e f  Error Code: 3"},
        {"SysLogServerInfo", "a=port", "SysLogServerInfo: invalid parameter"},
        {"SysLogServerInfo", "c d=514|g=514,0,2", failedToAdd + "c d Error Code: 3", "g=514,0,2"},
        {"SysLogAddressList", "a|b|c|d|e|f"},
        {"SysLogAddressList", "1|2|3|4|5|6|7", "SysLogAddressList: syslogdIpAdd failed"},
        {"SysLogAddressList", "c d", "SysLogAddressList: syslogdIpAdd failed"},
        {"SysLogAddressList", ""},
        {"SysLogServerInfo", "a=6514,1,2"},
        {"SysLogAddressList", "b|a"},
    });
    // The address list says nothing about ports. Server a keeps its 6514,1 from the row before,
    // while the new server b gets 514,0 and shares the level 2.
    EXPECT_EQ(value("SysLogServerInfo"), "b=514,0,2|a=6514,1,2");
    // SysLogServerInfo repeats what was just read, so the changed address list decides: b goes, a
    // stays as it was and c is added with 514,0,2.
    EXPECT_EQ(change({{"SysLogAddressList", "a|c"}, {"SysLogServerInfo", "b=514,0,2|a=6514,1,2"}}), "");
    EXPECT_EQ(value("SysLogServerInfo"), "a=6514,1,2|c=514,0,2"); // not undone by the list as it was
    tarix::fail("syslogdIpClear", 1);
    EXPECT_EQ(change({{"SysLogAddressList", "d"}}), "") << "only a negative answer is a failure";
    EXPECT_HOLDS(value("SysLogServerInfo"), "d=514");
}

TEST_F(SwitchServicesTest, StaticGatewaysAreReplacedTogether)
{
    EXPECT_EQ(value("StaticGatewayList"), "ip-static-gateway=192.0.2.1");
    session.flags = MOX_SESSION_REST;
    // The name before the equals sign does not matter, as "g" shows. The count is checked before
    // the addresses, so three unreadable entries are reported as too many. An empty list clears
    // the IPv4 gateway, which then reads 0.0.0.0.
    expectChanges({
        {"StaticGatewayList", "ip-static-gateway=192.0.2.2|ip-static-gateway=fe80::1"},
        {"StaticGatewayList", "g=192.0.2.3|g=192.0.2.4", "StaticGatewayList: Only one ipv4 gateway allowed"},
        {"StaticGatewayList", "g=192.0.2.3|g=x", "StaticGatewayList: Not a valid ipaddress"},
        {"StaticGatewayList", "g=x|g=y|g=z", "StaticGatewayList: More than two gateways not allowed"},
        {"StaticGatewayList", "ip-static-gateway=192.0.2.3"},
        {"StaticGatewayList", "", "", "ip-static-gateway=0.0.0.0"},
        {"StaticGatewayList", "ip-static-gateway=192.0.2.1"},
    });

    // The IPv4 gateway is edited in one property, that for IPv6 in the other.
    const Values both{{"Gateway", "192.0.2.9"}, {"StaticGatewayList", "g=192.0.2.1|g=2001:db8::1"}};
    for (const char* time : {"first", "again"}) {
        EXPECT_EQ(change(both), "");
        EXPECT_EQ(value("StaticGatewayList"), "ip-static-gateway=192.0.2.9|ip-static-gateway=2001:db8::1") << time;
    }
    // Something else has changed it.
    auto& gateway = tarix::model().part<tarix::ManagementAddresses>().gateways.at(0);
    // With the address cleared, neither property matches the current gateway any more. The
    // repeated request must still end with 192.0.2.9.
    reinterpret_cast<sockaddr_in&>(gateway.address).sin_addr = {};
    EXPECT_EQ(change(both), "");
    EXPECT_EQ(value("StaticGatewayList"), "ip-static-gateway=192.0.2.9|ip-static-gateway=2001:db8::1");
    for (const char* time : {"first", "again"}) { // of two that contradict each other, the later one counts
        change({{"Gateway", "192.0.2.7"}, {"StaticGatewayList", "g=192.0.2.8"}, {"TimeZone", "Nowhere"}});
        EXPECT_EQ(value("StaticGatewayList"), "ip-static-gateway=192.0.2.8") << time;
    }
    expectChanges({{"StaticGatewayList", "ip-static-gateway=192.0.2.1"}});

    auto& learned = tarix::model().part<tarix::ManagementAddresses>().gateways.at(1);
    inet_pton(AF_INET6, "fe80::1", &reinterpret_cast<sockaddr_in6&>(learned.address).sin6_addr);
    // The flag marks the IPv6 gateway as learned from the network and not configured. A list that
    // names it beside the IPv4 gateway is accepted and reads back unchanged.
    learned.flags = IPADM_STATELESS;
    expectChanges({{"StaticGatewayList", "ip-static-gateway=192.0.2.1|ip-static-gateway=fe80::1"}});
}

TEST_F(SwitchServicesTest, APropertySentBackAsItWasDoesNotUndoTheOtherOneOfItsSetting)
{
    const std::string list = "ip-static-gateway=";
    // Each pair names two properties of one setting, with the values that both must show after the
    // change, whichever of them has carried it.
    const std::pair<Value, Value> settings[] = {
        {{"Gateway", "192.0.2.9"}, {"StaticGatewayList", list + "192.0.2.9|" + list + "2001:db8::1"}},
        {{"OutBandMask", "255.255.0.0|"}, {"RestOutBandMask", "255.255.0.0"}},
        {{"TimeZone", "Europe/Berlin"}, {"TimeZoneOffset", "60"}},
        {{"EnabledState", "2"}, {"EnabledStateRest", "1"}},
        {{"OtherIdentifyingInfo", "9"}, {"OtherIdentifyingInfoInt", "9"}},
        {{"SysLogAddressList", "192.0.2.77"}, {"SysLogServerInfo", "192.0.2.77=514,0,7"}},
        {{"SyslogErrorLevel", "3"}, {"SysLogServerInfo", "192.0.2.51=514,0,3"}},
    };
    for (const auto& [one, other] : settings) {
        SCOPED_TRACE(one.first);
        // Seven pairs, three choices of what has changed and two orders make 42 fresh models, each
        // of which gets its request twice.
        for (const auto& [isOneChanged, isOtherChanged] : {std::pair(true, false), {false, true}, {true, true}}) {
            for (const bool isOneFirst : {true, false}) {
                tarix::reset();
                // Starting disabled makes the values 2 and 1 of the state pair a real change.
                disable();
                EXPECT_EQ(change({{"OutBandIPAddressList", "192.0.2.20|2001:db8::20/64"},
                                  {"StaticGatewayList", list + "192.0.2.1|" + list + "2001:db8::1"}}),
                          "");
                // A property that is not changed carries what it shows at this moment, just as a
                // client would send back an object it has read.
                const Value first{one.first, isOneChanged ? one.second : value(one.first)};
                const Value second{other.first, isOtherChanged ? other.second : value(other.first)};
                for (const char* time : {"first", "again"}) {
                    EXPECT_EQ(isOneFirst ? change({first, second}) : change({second, first}), "") << time;
                    EXPECT_EQ(value(one.first), one.second) << time;
                    EXPECT_EQ(value(other.first), other.second) << time;
                }
            }
        }
    }
}

TEST_F(SwitchServicesTest, NoFailureCostsAnotherPropertyItsChange)
{
    const Value failing[] = {
        {"BoundApplication", ""},   {"InterOpmode", "9"},        {"SysLogServerInfo", "c d=514"},
        {"TimeZoneOffset", "1200"}, {"LacpSystemPriority", "1"}, {"Enodes", "5"},
    };
    session.flags = MOX_SESSION_REST;
    for (const auto& bad : failing) {
        SCOPED_TRACE(bad.first);
        tarix::reset();
        // The bad property stands in the middle, with three good ones before it and two after it.
        // Stopping at the first failure would lose Banner and DLSv2; undoing the request would
        // lose the others.
        EXPECT_NE(change({{"RLSServiceStatus", "1"},
                          {"Gateway", "192.0.2.7"},
                          {"IODv2", "0"},
                          bad,
                          {"Banner", "later"},
                          {"DLSv2", "lossless-dls"}}),
                  "");
        EXPECT_TRUE(isCommitted());
        EXPECT_EQ(value("RLSServiceStatus") + value("Gateway") + value("Banner") + value("DLSv2"),
                  "1192.0.2.7laterlossless-dls");
    }
}

TEST_F(SwitchServicesTest, RoutingPolicyAndLoadSharingGoTogether)
{
    expectChanges({
        {"DLSv2", "lossless-dls", "", "dls"}, // plain sessions cannot change it
        {"Lossless", "1"},
        {"Lossless", "0"},
        {"IOD", "1"},
        {"DLS", "0", "DLS: DLS cannot be disabled with the current APT Policy"},
    });
    session.flags = MOX_SESSION_REST;
    expectChanges({
        {"IODv2", "0"},
        {"DLSv2", "two-hop-lossless-dls"},
        {"DLSv2", "lossless-dls"},
        {"DLSv2", "dls"},
        {"DLSv2", "DLS", "DLSv2: Invalid value"},
        {"DLSv2", "disabled", "DLSv2: DLS cannot be disabled with the current APT mode."},
        {"APTPolicy", "exchange-based"},
        {"APTPolicy", "port-based", "APTPolicy: Switch needs to be disabled"},
    });
    disable();
    // Policy and load sharing are judged as a pair when they come together, and the error is
    // attached to the object because neither property alone is wrong.
    EXPECT_EQ(change({{"APTPolicy", "device-based"}, {"DLSv2", "disabled"}}),
              "object: The requested combination of APT and DLS are not supported together.");
    EXPECT_EQ(change({{"APTPolicy", "any"}, {"DLSv2", "lossless-dls"}}), "APTPolicy: Invalid policy provided");
    // Both refused requests have left both settings alone, including the valid lossless-dls that
    // came with the invalid policy.
    EXPECT_EQ(value("APTPolicy") + value("DLSv2"), "exchange-baseddls");
    // Under the exchange-based policy, disabling DLS was refused above. It passes here because the
    // port-based policy in the same request is taken into account, although it comes second.
    EXPECT_EQ(change({{"DLSv2", "disabled"}, {"APTPolicy", "port-based"}}), "");
    EXPECT_EQ(value("APTPolicy") + value("DLSv2"), "port-baseddisabled");

    tarix::currentSwitch()->part<tarix::Routing>().supportedPolicies.erase(APT_DEVICE_BASED);
    tarix::fail("dlsSet", DLS_XISL_IN_USE);
    expectChanges({
        {"DLSv2", "lossless-dls", "DLSv2: LosslessDLS is not supported while XISL use is enabled."},
        {"Lossless", "1", "Lossless: Lossless set failed."},
        {"APTPolicy", "device-based", "APTPolicy: The policy is not supported on this platform."},
        {"DLS", "1"},
    });
}

TEST_F(SwitchServicesTest, AccessGatewayModeRebootsOnceAfterTheCommit)
{
    const std::string noGateway = "AG mode not enabled or AG not supported in this platform";
    // The failure waits for the first request that really calls the service. That is the last row,
    // since the rows before it succeed or fail without using it up.
    tarix::fail("agd_mode_set", 0x4);
    expectChanges({
        {"IsAgMode", "1"},
        {"IsAgMode", "0", "IsAgMode: Invalid parameter"},
        {"AutoMapBalanceFPorts", "1", "AutoMapBalanceFPorts: " + noGateway},
        {"IsAgMode", "3", "IsAgMode: The Access Gateway service refused the change (-3)"},
    });
    // Two properties ask for the same mode and a third has nothing to do with it. Together they
    // must cause one commit and one reboot.
    EXPECT_EQ(change({{"IsAgModeString", "enabled"}, {"IsAgMode", "3"}, {"RLSServiceStatus", "1"}}), "");
    // The reboot does not have to be finished when the change returns, so the journal is polled
    // until both commands are there.
    EXPECT_TRUE(comesTrue([] { return tarix::journal(Event::Run).size() == 2; })) << "the switch is not rebooted";
    // The order is the point: a reboot ahead of the commit could lose the changes of the request.
    EXPECT_EQ(tarix::journal(Event::Run), (Texts{"configcommit -i 0", "reboot -s -f -r agmode enable"}));
    EXPECT_EQ(tarix::journal(Event::Sent), Texts{"snmp agmode 1"});
    EXPECT_EQ(value("IsAgModeString") + value("DLSv2"), "enabled-");
    expectChanges({{"AutoMapBalanceFPorts", "1"},
                   {"AutoMapBalanceNPorts", "2", "AutoMapBalanceNPorts: Invalid Input Value"},
                   {"AutoMapBalanceNPorts", "1"}});

    // Without the command the mode still changes, but the reboot cannot start. The client has to
    // learn that the first part is done and the second is not.
    std::filesystem::remove(tarix::path("/tarix/cliexec/reboot"));
    EXPECT_EQ(change({{"IsAgMode", "1"}}), "IsAgMode: The mode has changed, but the switch could not be rebooted");
}

TEST_F(ChassisServicesTest, TheEthernetServiceKeepsLacpAndEnodes)
{
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(value("LacpSystemMAC") + ' ' + value("MacAddress"), "02:0a:0b:00:01:80 02:0a:0b:00:01:fc");
    // 65535 is the highest priority and is kept, so the plain session below still reads it after
    // 65536 was refused.
    expectChanges({
        {"LacpSystemPriority", "65535"},
        {"LacpSystemPriority", "65536", "object: Error :: system Priority Value is out of range [0 - 65535]"},
        {"Enodes", "16"},
        {"Enodes", "9999", "The switch admits at most 1600 ENodes"},
    });
    session.flags = 0; // the priority is also for plain sessions, the address is not
    // The text begins with a space because the address before it is empty in a plain session.
    EXPECT_EQ(value("LacpSystemMAC") + ' ' + value("LacpSystemPriority"), " 65535");
    tarix::fail("ucid_make_vyx_ipc_call", -1);
    EXPECT_EQ(value("Banner"), "Failed to get the ENODES details");
}

TEST_F(ChassisServicesTest, LogicalFabricsFollowTheRulesOfXisls)
{
    expectChanges({{"IsLFEnabled", "1", "IsLFEnabled: IsLFEnabled set failed"},
                   {"LislStatus", "1", "LislStatus: LISL enable failed, Logical Fabric is not enabled"}});
    // The same request for LislStatus that has just failed succeeds on switch 1, so the answer
    // depends on the logical switch that is entered.
    enter(1);
    EXPECT_EQ(change({{"LislStatus", "1"}}), "");
    EXPECT_TRUE(tarix::currentSwitch()->part<tarix::SwitchSettings>().logicalIsls);
    tarix::fail("configSet", -1);
    // The same row appears twice: the first attempt meets the injected failure, the second shows
    // that nothing was left half done.
    expectChanges({{"IsLFEnabled", "0", "IsLFEnabled: IsLFEnabled configuration set failed"}, {"IsLFEnabled", "0"}});
}

TEST_F(ChassisServicesTest, OneApplicationIsBoundToTheWholeChassis)
{
    enter(1);
    // The chained assignment fills the model and binds the reference to the member itself, so
    // later checks see what unbinding does to it. The collections belong to switch 2, although the
    // requests are made from switch 1.
    auto& collections = tarix::findSwitch(2)->part<tarix::TelemetryCollections>().byName = {{"ports", {}}};
    auto& telemetry = tarix::model().part<tarix::TelemetrySettings>().values = {{"raZarozod", "ca"}};
    // Unbinding needs an address that is bound. Binding the same address again is accepted without
    // effect, and a different one is refused unless it is forced, as below.
    expectChanges({
        {"BoundApplication", "", "BoundApplication: Application unbinding error, IP is not available"},
        {"BoundApplication", "192.0.2.40"},
        {"BoundApplication", "192.0.2.40"},
        {"BoundApplication", "192.0.2.41", "BoundApplication: Logical entity is already bound with 192.0.2.40"},
    });

    about = "snchassis";
    EXPECT_EQ(change({{"BoundApplication", std::string(60, 'a')}, {"Force", "1"}}), "");
    EXPECT_EQ(value("BoundApplication"), std::string(60, 'a'));
    // Replacing the application keeps the collections. They are removed by unbinding.
    EXPECT_FALSE(collections.empty());
    tarix::fail("ls_mgr_get_all_ls_info", -1);
    // If the logical switches cannot be listed, unbinding is refused, since collections might
    // remain on a switch that was not visited.
    expectChanges({{"BoundApplication", "",
                    "BoundApplication: Application unbinding error, the logical switches cannot be listed"}});
    tarix::fail("collection_config_remove_all", 7);
    expectChanges({{"BoundApplication", "", "BoundApplication: Monitoring error 7"}, {"BoundApplication", ""}});
    EXPECT_TRUE(collections.empty() && telemetry.empty());
    // Three events stand for the first binding, the forced one and the successful unbinding. The
    // refused, failed and repeated requests leave none. An event carries 49 characters of the
    // address, whereas the property keeps all 60.
    EXPECT_EQ(events(),
              (Texts{"0xf1003d 192.0.2.40", "0xf1003d " + std::string(49, 'a'), "0xf1003e " + std::string(49, 'a')}));
    // The binding is kept on switch 0, so its commits go there. The session must nevertheless be
    // back on switch 1 afterwards.
    EXPECT_EQ(tarix::journal(Event::Committed), Texts(3, "switch 0"));
    EXPECT_EQ(tarix::currentSwitch()->number, 1);

    auto& ofSwitch0 = tarix::findSwitch(0)->part<tarix::TelemetryCollections>().byName = {{"ports", {}}};
    expectChanges({{"BoundApplication", "192.0.2.40"}});
    // A count of 0 must not mean that there is nothing to clean: the collections of switch 0 still
    // have to go.
    tarix::fail("ls_mgr_get_all_ls_info", 0); // as it may count without virtual fabrics
    expectChanges({{"BoundApplication", ""}});
    EXPECT_TRUE(ofSwitch0.empty());
}

TEST_F(ChassisServicesTest, ABindingOutOfReachCostsNoOtherChange)
{
    enter(1);
    // Two failures are needed, one for the change and one for the read of BoundApplication after
    // it. The third read, of Gateway, works without switch 0.
    tarix::fail("setMySwitch", -1, 2);
    EXPECT_EQ(change({{"RLSServiceStatus", "1"}, {"Gateway", "192.0.2.7"}, {"BoundApplication", "192.0.2.40"}}),
              "BoundApplication: Logical switch 0 cannot be selected");
    EXPECT_EQ(value("BoundApplication"), "BoundApplication: QEV bind IP address get failed");
    EXPECT_TRUE(isCommitted());
    EXPECT_EQ(value("Gateway"), "192.0.2.7");
}

} // namespace
