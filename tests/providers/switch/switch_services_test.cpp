// The switch's services, modes and fabric parameters.
#include <filesystem>
#include <thread>

#include "tarix/standin/monitoring/telemetry_settings.h"
#include "tarix/standin/commands.h"
#include "tarix/standin/fcr/router.h"
#include "tarix/standin/ficon/ficon.h"
#include "tarix/standin/mgmt/time_service.h"
#include "tarix/standin/switch/settings.h"
#include "tests/providers/switch/values_test.h"

using namespace mox;
using namespace mox::test;
using tarix::Event;

#define P(name) ZORVANT_SWITCH_##name##_ID

namespace {

const std::string mustBeDisabled = "Switch must be disabled to modify this property";

class SwitchServicesTest : public ValuesTest<SwitchTest> {};
class ChassisServicesTest : public ValuesTest<ChassisTest> {};

TEST_F(SwitchServicesTest, SaysWhatItIs)
{
    const Given expected[] = {
        {P(VENDORNAME), "Zorvant"},
        {P(FIRMWAREVERSION), "v9.2.0"},
        {P(MAXNUMOFPORTS), "64"},
        {P(MAXDOMAINID), "239"},
        {P(MINDOMAINID), "1"},
        {P(ADDRESSKNOWN), "1"},
        {P(REBOOTREASON), "Reboot"},
        {P(VFID), "128"},
        {P(ACLDBDISTCONFIG), "254"},
        {P(ISCSILASTCHANGE), "PortChange=0|AuthChange=0|DevChange=0|DDChange=0"},
        {P(LSANTAGNAME), "ENFORCE=backup|SPEED=fast"},
        {P(ADDRESSMODE), "unsupported"},
        {P(GATEWAYLIST), "192.0.2.1"},
        {P(ENODES), "0"},
        {P(LIRRPORTNUMBER), "!FMS mode is disabled"},
    };
    for (const auto& [descriptor, value] : expected)
        EXPECT_EQ(read(descriptor), value) << descriptor.name;

    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(read(P(VFID)), "-1");
    EXPECT_EQ(read(P(LACPSYSTEMMAC)), "unsupported");
    tarix::model().part<tarix::RouterService>()->lsanTags.resize(8);
    EXPECT_EQ(read(P(LSANTAGNAME)), "");
    EXPECT_EQ(read(P(LSANTAGS)), "8");
}

TEST_F(SwitchServicesTest, ADisabledSwitchIsOutOfItsFabric)
{
    const auto& port = tarix::model().records.ports[3];
    EXPECT_EQ(change({{P(ENABLEDSTATE), "3"}, {P(OTHERIDENTIFYINGINFO), "77"}}), "");
    EXPECT_EQ(read(P(ISPRINCIPAL)), "0");
    EXPECT_EQ(port.state, PortRecord::OFFLINE);
    EXPECT_EQ(change({{P(ENABLEDSTATE), "2"}}), "");
    EXPECT_EQ(read(P(ISPRINCIPAL)), "1");
    EXPECT_EQ(port.state, PortRecord::ONLINE);
    EXPECT_EQ(port.address >> 16, 77u);
}

TEST_F(SwitchServicesTest, ServicesChangeAndReadBack)
{
    expectChanges({
        {P(BANNER), "<Keep> & out"},
        {P(BANNER), "bell\a", "secBannerSet failed: contains invalid characters"},
        {P(TIMEZONEOFFSET), "-90"},
        {P(TIMEZONE), "Europe/Berlin"},
        {P(TIMEZONE), "Nowhere", "Timezone setting failed: Invalid timezone"},
        {P(TIMEZONEOFFSET), "330"},
        {P(TIMEZONEOFFSET), "90", "Timezone setting failed: Invalid offset value specified"}, // no such zone
        {P(TIMEZONEOFFSET), "1200", "operation: Timezone setting failed: Invalid offset hours value specified"},
        {P(FABRICNAME), std::string(128, 'f')},
        {P(FABRICNAME), std::string(129, 'f'), "Error: Fabric Name length 129 invalid"},
        {P(FABRICNAME), ""},
        {P(RLSSERVICESTATUS), "1"},
        {P(ISFCRENABLED), "0", "FC Router feature is already disabled"},
        {P(ISFCRENABLED), "1"},
        {P(ISFCRENABLED), "1", "FC Router feature is already enabled"},
        {P(ISFCRENABLED), "0"},
        {P(ISPORTLOGENABLED), "0"},
        {P(SYSLOGERRORLEVEL), "3"},
        {P(SYSLOGERRORLEVEL), "8", "syslog set error failed"},
        {P(IODDELAYSETRESET), "5,200|7,100", "", "5,200"},
        {P(IODDELAYSETRESET), "5", "invalid parameter"},
        {P(IODDELAYSETRESET), "5,0", "", ""},
        {P(DHCP), "2", "invalid parameter"},
        {P(AUTOCONF), "2", "invalid parameter"},
        {P(DIDOFFSET), "32", "", "0"}, // changes only together with the mode
        {P(WWNBASEDPID), "1"},
        {P(ADSPOLICY), "1"},
        {P(AUTOCONF), "1"},
        {P(ISIPSECENABLED), "1", "", "0"},
        {P(ISIPSECENABLED), "0", "IPSEC feature is already disabled"},
        {P(PADMODE), "3", "operation: Invalid Suspend/Resume Option"},
        {P(ISLFENABLED), "0", "Logical Fabric cannot be enabled due to Compatibility Issue"},
        {P(ADDRESSINGMODE), "1", mustBeDisabled},
        {P(PERSISTENTENABLEDSTATE), "0"},
        {P(ADDRESSINGMODE), "1"},
        {P(PERSISTENTENABLEDSTATE), "1"},
    });
    tarix::currentSwitch()->part<tarix::Ficon>().managed = true;
    expectChanges(
        {{P(LIRRPORTNUMBER), "5"}, {P(LIRRPORTNUMBER), "500", "Failed to set the current LIRR device port number"}});
}

TEST_F(SwitchServicesTest, AFailureIsNeitherDoneNorAValue)
{
    const struct {
        const char* call;
        Given change;
        const char* error;
    } changes[] = {
        {"portLogDisable", {P(ISPORTLOGENABLED), "0"}, "portLogDisable failed"},
        {"portLogEnable", {P(ISPORTLOGENABLED), "1"}, "portLogEnable failed"},
        {"isw_get_fcr_state", {P(INTEROPMODE), "0"}, "FCR is enabled, please disable the FCR;"},
    };
    disable();
    tarix::currentSwitch()->config["switch.interopMode"] = 1;
    for (const auto& [call, given, error] : changes) {
        tarix::fail(call, -7);
        EXPECT_TRUE(change({given}).starts_with(error)) << call;
    }
    EXPECT_EQ(change({{P(ISFCRENABLED), "1"}}), "");
    tarix::fail("VF_ENABLED", -7, 2); // both questions whether the router matters
    EXPECT_TRUE(change({{P(INTEROPMODE), "0"}}).starts_with("FCR is enabled"));
    const struct {
        const char* call;
        const MOX_PropertyDesc& descriptor;
        int code = -7;
    } reads[] = {
        {"portLogDisabled", P(ISPORTLOGENABLED)},
        {"fswitchBeaconGet", P(BEACON)},
        {"dlsIsSet", P(DLS)},
        {"fswitchStateGet", P(ENABLEDSTATEREST)},
        {"acceptDist", P(ACLDBDISTCONFIG)},
        {"isw_get_fcr_state", P(ISFCRENABLED)},
        {"getThisCPNum", P(STATICGATEWAYLIST)},
        {"configFabNameGet", P(FABRICNAME), 0},
        {"configGet", P(PERSISTENTENABLEDSTATE)},
        {"configGet", P(BBCREDIT)},
        {"getPersistentPID", P(WWNBASEDPID)},
        {"frteGetCapabilities", P(APTPOLICY)},
        {"dlsIsSet", P(DLSV2)},
        {"iodIsSet", P(IODV2)},
    };
    for (const auto& [call, descriptor, code] : reads) {
        session.flags = 0;
        tarix::fail(call, code);
        EXPECT_TRUE(read(descriptor).starts_with("!")) << call;
        session.flags = MOX_SESSION_REST; // an error would take the place of all other values
        tarix::fail(call, code);
        EXPECT_EQ(read(descriptor), "unsupported") << call;
    }
}

TEST_F(SwitchServicesTest, AStateThatCannotBeReadDisablesNothingWhenSentBack)
{
    tarix::fail("configGet", -7);
    const auto state = addressed();
    property(&session, *state, P(PERSISTENTENABLEDSTATE));
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, state.get()), MOX_SUCCESS, "");
    EXPECT_EQ(propertyError(*state, P(PERSISTENTENABLEDSTATE)), "Error Loading the configured parameter");
    EXPECT_RESULT(MOX_SetInstance(&session, state.get(), wwn), MOX_SUCCESS, "");
    EXPECT_TRUE(tarix::currentSwitch()->enabled);
}

TEST_F(SwitchServicesTest, TheStateIsTheOneThatTheRequestNames)
{
    const auto& state = P(ENABLEDSTATEREST);
    const auto& atStart = P(PERSISTENTENABLEDSTATE);
    for (const auto flags : {MOX_SessionFlag(), MOX_SESSION_REST}) {
        session.flags = flags;
        for (const auto& [now, later, then] : {std::tuple("0", "1", "01"),
                                               {"0", "0", "00"},
                                               {"0", "1", "01"},
                                               {"1", "1", "11"},
                                               {"1", "0", "00"},
                                               {"1", "0", "10"}}) {
            EXPECT_EQ(change({{state, now}, {atStart, later}}), "");
            EXPECT_EQ(read(state) + read(atStart), then);
        }
    }
}

TEST_F(SwitchServicesTest, FabricParametersKeepToTheirRanges)
{
    expectChanges({{P(BBCREDIT), "8", mustBeDisabled}, {P(INSISTENTDOMAINIDMODE), "1"}});
    EXPECT_EQ(read(P(DOMAINIDCONFIGURABLE)), "0");
    disable();
    const std::string invalid = " set failed, Invalid value.";
    expectChanges({
        {P(R_A_TOV), "120000"},
        {P(R_A_TOV), "121000", "RA_TOV" + invalid},
        {P(R_A_TOV), "9500", "RA_TOV" + invalid},
        {P(R_A_TOV), "3000", "RA_TOV" + invalid},
        {P(R_A_TOV), "9000"},
        {P(E_D_TOV), "6000", "ED_TOV" + invalid},
        {P(E_D_TOV), "0", "ED_TOV" + invalid},
        {P(E_D_TOV), "5000"},
        {P(WAN_TOV), "30000"},
        {P(WAN_TOV), "1500", "WAN_TOV" + invalid},
        {P(MAX_HOPS), "19"},
        {P(MAX_HOPS), "6", "MAX_HOPS" + invalid},
        {P(DATAFIELDSIZE), "256"},
        {P(DATAFIELDSIZE), "2110", "DataFieldSize" + invalid},
        {P(BBCREDIT), "8"},
        {P(SEQUENCELEVELSWITCHING), "1"},
        {P(DISABLEDEVICEPROBING), "1"},
        {P(SUPPRESSFCLASSTRAFFIC), "1"},
        {P(PERFRAMEROUTEPRIORITY), "1"},
        {P(LONGDISTANCEFABRIC), "1"},
    });
    tarix::fail("configSet", -7);
    expectChanges({{P(MAX_HOPS), "8", "MAX_HOPS set failed"}});
    tarix::fail("configGet", -7); // the value of E_D_TOV, which limits R_A_TOV
    EXPECT_EQ(change({{P(R_A_TOV), "1000"}}), "Error Loading the configured parameter");
}

TEST_F(SwitchServicesTest, TheClockIsSetByItsCommand)
{
    const time_t noon = 1'000'000'000;
    char shown[64];
    strftime(shown, sizeof shown, "date --set=%a %b %d %T %Y", localtime(&noon));
    EXPECT_EQ(change({{P(SWITCHTIME), std::to_string(noon)}}), "");
    EXPECT_EQ(tarix::journal(Event::Run), Texts{shown});
    EXPECT_NEAR(std::stod(read(P(SWITCHTIME))), noon, 60);
    tarix::installCommand("/tarix/link_bin/date", "exit 1");
    EXPECT_EQ(change({{P(SWITCHTIME), "0"}}), "Failed to set the switch time");
    EXPECT_EQ(change({{P(SNTPADDRESSLIST), "192.0.2.9"}, {P(SWITCHTIME), "0"}}), "tsIsUpdatable failed");
}

TEST_F(SwitchServicesTest, OneModelHostsApplications)
{
    EXPECT_EQ(read(P(APPLNAMES)), "");
    tarix::model().chassis.model = 55;
    EXPECT_EQ(read(P(APPLNAMES)), "MIGR");
    EXPECT_EQ(read(P(APPLVERSIONS)), "MIGRPrimaryApplVersion=v3.4.1|MIGRSecondaryApplVersion=v3.4.0");
    tarix::fail("fup_retrieve", -1);
    EXPECT_EQ(read(P(BANNER)), "!operation: fup_retrieve api failed.");
}

TEST_F(SwitchServicesTest, TheOnlyChangeOfInteroperabilityIsBackToTheNativeMode)
{
    auto& config = tarix::currentSwitch()->config;
    config["switch.interopMode"] = 1;
    EXPECT_EQ(change({{P(INTEROPMODE), "2"}}), "Interop Mode not supported;");
    EXPECT_EQ(change({{P(INTEROPMODE), "0"}}), "Please disable switch before changing the interop mode.;");
    disable();
    EXPECT_EQ(change({{P(INTEROPMODE), "0"}}), "");
    EXPECT_EQ(std::get<int32_t>(config.at("switch.interopMode")), 0);
    EXPECT_TRUE(isCommitted());
    EXPECT_EQ(change({{P(INTEROPMODE), "0"}}), "Same Mode!;");
}

TEST_F(SwitchServicesTest, ClockServersComeWithTheActiveOneFirst)
{
    expectChanges({
        {P(SNTPADDRESSLIST), "10.0.0.1|10.0.0.10|10.0.0.2"},
        {P(SNTPADDRESSLIST), "", "", "10.0.0.1|10.0.0.10|10.0.0.2"},
        {P(SNTPADDRESSLIST), std::string(250, 'a') + "|10.0.0.3", "tsSetClockServer failed"},
        {P(SNTPADDRESSLIST), "a;b", "tsSetClockServer failed"},
    });
    auto& active = tarix::model().part<tarix::TimeService>().activeServer;
    active = "10.0.0.2";
    EXPECT_EQ(read(P(SNTPADDRESSLIST)), "10.0.0.2|10.0.0.1|10.0.0.10");
    active = "LOCL";
    EXPECT_EQ(read(P(SNTPADDRESSLIST)), "LOCL|10.0.0.1|10.0.0.10|10.0.0.2");
    auto& configured = tarix::model().part<tarix::TimeService>().servers;
    EXPECT_EQ(change({{P(SNTPADDRESSLIST), "LOCL|10.0.0.1|10.0.0.3"}}), "");
    EXPECT_EQ(configured, (Texts{"10.0.0.1", "10.0.0.3"}));
    EXPECT_EQ(change({{P(SNTPADDRESSLIST), "LOCL"}}), "");
    EXPECT_EQ(configured, Texts{"LOCL"});
}

TEST_F(SwitchServicesTest, SyslogServersAreNotLostToABadList)
{
    const std::string failedToAdd = "result: Failed to add syslog server ";
    expectChanges({
        {P(SYSLOGSERVERINFO), "a=6514,1,3|b=515", "", "a=6514,1,0|b=515,0,0"},
        {P(SYSLOGSERVERINFO), "c d=514,0,5|e f=514", failedToAdd + "c d Error Code: 3,e f  Error Code: 3"},
        {P(SYSLOGSERVERINFO), "a=port", "invalid parameter"},
        {P(SYSLOGSERVERINFO), "c d=514|g=514,0,2", failedToAdd + "c d Error Code: 3", "g=514,0,2"},
        {P(SYSLOGADDRESSLIST), "a|b|c|d|e|f"},
        {P(SYSLOGADDRESSLIST), "1|2|3|4|5|6|7", "syslogdIpAdd failed"},
        {P(SYSLOGADDRESSLIST), "c d", "syslogdIpAdd failed"},
        {P(SYSLOGADDRESSLIST), ""},
        {P(SYSLOGSERVERINFO), "a=6514,1,2"},
        {P(SYSLOGADDRESSLIST), "b|a"},
    });
    EXPECT_EQ(read(P(SYSLOGSERVERINFO)), "b=514,0,2|a=6514,1,2");
    EXPECT_EQ(change({{P(SYSLOGADDRESSLIST), "a|c"}, {P(SYSLOGSERVERINFO), "b=514,0,2|a=6514,1,2"}}), "");
    EXPECT_EQ(read(P(SYSLOGSERVERINFO)), "a=6514,1,2|c=514,0,2"); // not undone by the list as it was
}

TEST_F(SwitchServicesTest, StaticGatewaysAreReplacedTogether)
{
    const auto& list = P(STATICGATEWAYLIST);
    EXPECT_EQ(read(list), "ip-static-gateway=192.0.2.1");
    session.flags = MOX_SESSION_REST;
    expectChanges({
        {list, "ip-static-gateway=192.0.2.2|ip-static-gateway=fe80::1"},
        {list, "g=192.0.2.3|g=192.0.2.4", "Only one ipv4 gateway allowed"},
        {list, "g=192.0.2.3|g=x", "Not a valid ipaddress"},
        {list, "g=x|g=y|g=z", "More than two gateways not allowed"},
        {list, "ip-static-gateway=192.0.2.3"},
        {list, "", "", "ip-static-gateway=0.0.0.0"},
    });
}

TEST_F(SwitchServicesTest, APropertySentBackAsItWasDoesNotUndoTheOtherOneOfItsSetting)
{
    const std::string list = "ip-static-gateway=";
    const std::pair<Given, Given> settings[] = {
        {{P(GATEWAY), "192.0.2.9"}, {P(STATICGATEWAYLIST), list + "192.0.2.9|" + list + "2001:db8::1"}},
        {{P(OUTBANDMASK_LIST), "255.255.0.0|"}, {P(RESTOUTBANDMASK), "255.255.0.0"}},
        {{P(TIMEZONE), "Europe/Berlin"}, {P(TIMEZONEOFFSET), "60"}},
        {{P(ENABLEDSTATE), "3"}, {P(ENABLEDSTATEREST), "0"}},
    };
    for (const auto& [one, other] : settings) {
        SCOPED_TRACE(one.descriptor.name);
        for (const auto& [isOneChanged, isOtherChanged] : {std::pair(true, false), {false, true}, {true, true}}) {
            for (const bool isOneFirst : {true, false}) {
                tarix::reset();
                EXPECT_EQ(change({{P(OUTBANDIPADDRESS_LIST), "192.0.2.20|2001:db8::20/64"},
                                  {P(STATICGATEWAYLIST), list + "192.0.2.1|" + list + "2001:db8::1"}}),
                          "");
                const Given first{one.descriptor, isOneChanged ? one.value : read(one.descriptor)};
                const Given second{other.descriptor, isOtherChanged ? other.value : read(other.descriptor)};
                EXPECT_EQ(isOneFirst ? change({first, second}) : change({second, first}), "");
                EXPECT_EQ(read(one.descriptor), one.value);
                EXPECT_EQ(read(other.descriptor), other.value);
            }
        }
    }
}

TEST_F(SwitchServicesTest, NoFailureCostsAnotherPropertyItsChange)
{
    const Given failing[] = {
        {P(BOUNDAPPLICATION), ""},   {P(INTEROPMODE), "9"},        {P(SYSLOGSERVERINFO), "c d=514"},
        {P(TIMEZONEOFFSET), "1200"}, {P(LACPSYSTEMPRIORITY), "1"}, {P(ENODES), "5"},
    };
    session.flags = MOX_SESSION_REST;
    for (const auto& bad : failing) {
        SCOPED_TRACE(bad.descriptor.name);
        tarix::reset();
        EXPECT_NE(change({{P(RLSSERVICESTATUS), "1"},
                          {P(GATEWAY), "192.0.2.7"},
                          {P(IODV2), "0"},
                          bad,
                          {P(BANNER), "later"},
                          {P(DLSV2), "lossless-dls"}}),
                  "");
        EXPECT_TRUE(isCommitted());
        EXPECT_EQ(read(P(RLSSERVICESTATUS)) + read(P(GATEWAY)) + read(P(BANNER)) + read(P(DLSV2)),
                  "1192.0.2.7laterlossless-dls");
    }
}

TEST_F(SwitchServicesTest, RoutingPolicyAndLoadSharingGoTogether)
{
    expectChanges({
        {P(DLSV2), "lossless-dls", "", "dls"}, // plain sessions cannot change it
        {P(LOSSLESS), "1"},
        {P(LOSSLESS), "0"},
        {P(IOD), "1"},
        {P(DLS), "0", "DLS cannot be disabled with the current APT Policy"},
    });
    session.flags = MOX_SESSION_REST;
    expectChanges({
        {P(IODV2), "0"},
        {P(DLSV2), "two-hop-lossless-dls"},
        {P(DLSV2), "lossless-dls"},
        {P(DLSV2), "dls"},
        {P(DLSV2), "DLS", "Invalid value"},
        {P(DLSV2), "disabled", "DLS cannot be disabled with the current APT mode."},
        {P(APTPOLICY), "exchange-based"},
        {P(APTPOLICY), "port-based", "Switch needs to be disabled"},
    });
    disable();
    EXPECT_EQ(change({{P(APTPOLICY), "device-based"}, {P(DLSV2), "disabled"}}),
              "object: The requested combination of APT and DLS are not supported together.");
    EXPECT_EQ(change({{P(APTPOLICY), "any"}, {P(DLSV2), "lossless-dls"}}), "Invalid policy provided");
    EXPECT_EQ(read(P(APTPOLICY)) + read(P(DLSV2)), "exchange-baseddls");
    EXPECT_EQ(change({{P(DLSV2), "disabled"}, {P(APTPOLICY), "port-based"}}), "");
    EXPECT_EQ(read(P(APTPOLICY)) + read(P(DLSV2)), "port-baseddisabled");

    tarix::currentSwitch()->part<tarix::Routing>().supportedPolicies.erase(APT_DEVICE_BASED);
    tarix::fail("dlsSet", DLS_XISL_IN_USE);
    expectChanges({
        {P(DLSV2), "lossless-dls", "LosslessDLS is not supported while XISL use is enabled."},
        {P(LOSSLESS), "1", "Lossless set failed."},
        {P(APTPOLICY), "device-based", "The policy is not supported on this platform."},
        {P(DLS), "1"},
    });
}

TEST_F(SwitchServicesTest, AccessGatewayModeRebootsOnceAfterTheCommit)
{
    const std::string noGateway = "AG mode not enabled or AG not supported in this platform";
    tarix::fail("agd_mode_set", 0x4);
    expectChanges({
        {P(ISAGMODE), "1"},
        {P(ISAGMODE), "0", "Invalid parameter"},
        {P(AUTOMAPBALANCEFPORTS), "1", noGateway},
        {P(ISAGMODE), "3", "The Access Gateway service refused the change (-3)"},
    });
    EXPECT_EQ(change({{P(ISAGMODESTRING), "enabled"}, {P(ISAGMODE), "3"}, {P(RLSSERVICESTATUS), "1"}}), "");
    for (int tries = 0; tries < 1000 && tarix::journal(Event::Run).size() < 2; ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_EQ(tarix::journal(Event::Run), (Texts{"configcommit -i 0", "reboot -s -f -r agmode enable"}));
    EXPECT_EQ(tarix::journal(Event::Sent), Texts{"snmp agmode 1"});
    EXPECT_EQ(read(P(ISAGMODESTRING)) + read(P(DLSV2)), "enabledunsupported");
    expectChanges({{P(AUTOMAPBALANCEFPORTS), "1"},
                   {P(AUTOMAPBALANCENPORTS), "2", "Invalid Input Value"},
                   {P(AUTOMAPBALANCENPORTS), "1"}});

    std::filesystem::remove(tarix::path("/tarix/cliexec/reboot"));
    EXPECT_EQ(change({{P(ISAGMODE), "1"}}), "The mode has changed, but the switch could not be rebooted");
}

TEST_F(ChassisServicesTest, TheEthernetServiceKeepsLacpAndEnodes)
{
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(read(P(LACPSYSTEMMAC)) + ' ' + read(P(MACADDRESS)), "02:0a:0b:00:01:80 02:0a:0b:00:01:fc");
    expectChanges({
        {P(LACPSYSTEMPRIORITY), "65535"},
        {P(LACPSYSTEMPRIORITY), "65536", "object: Error :: system Priority Value is out of range [0 - 65535]"},
        {P(ENODES), "16"},
        {P(ENODES), "9999", "operation: The switch admits at most 1600 ENodes"},
    });
    session.flags = 0; // the priority is also for plain sessions, the address is not
    EXPECT_EQ(read(P(LACPSYSTEMMAC)) + ' ' + read(P(LACPSYSTEMPRIORITY)), " 65535");
    tarix::fail("ucid_make_vyx_ipc_call", -1);
    EXPECT_EQ(read(P(BANNER)), "!operation: Failed to get the ENODES details");
}

TEST_F(ChassisServicesTest, LogicalFabricsFollowTheRulesOfXisls)
{
    expectChanges({{P(ISLFENABLED), "1", "IsLFEnabled set failed"},
                   {P(LISLSTATUS), "1", "LISL enable failed, Logical Fabric is not enabled"}});
    enter(1);
    EXPECT_EQ(change({{P(LISLSTATUS), "1"}}), "");
    EXPECT_TRUE(tarix::currentSwitch()->part<tarix::SwitchSettings>().logicalIsls);
    tarix::fail("configSet", -1);
    expectChanges({{P(ISLFENABLED), "0", "IsLFEnabled configuration set failed"}, {P(ISLFENABLED), "0"}});
}

TEST_F(ChassisServicesTest, OneApplicationIsBoundToTheWholeChassis)
{
    enter(1);
    auto& collections = tarix::findSwitch(2)->part<tarix::TelemetryCollections>().byName = {{"ports", {}}};
    auto& telemetry = tarix::model().part<tarix::TelemetrySettings>().values = {{"raZarozod", "ca"}};
    expectChanges({
        {P(BOUNDAPPLICATION), "", "Application unbinding error, IP is not available"},
        {P(BOUNDAPPLICATION), "192.0.2.40"},
        {P(BOUNDAPPLICATION), "192.0.2.40"},
        {P(BOUNDAPPLICATION), "192.0.2.41", "Logical entity is already bound with 192.0.2.40"},
    });

    id = &ZORVANT_SNCHASSIS_ID;
    const auto& bound = ZORVANT_SNCHASSIS_BOUNDAPPLICATION_ID;
    EXPECT_EQ(change({{bound, std::string(60, 'a')}, {ZORVANT_SNCHASSIS_FORCE_ID, "1"}}), "");
    EXPECT_EQ(read(bound), std::string(60, 'a'));
    EXPECT_FALSE(collections.empty());
    tarix::fail("ls_mgr_get_all_ls_info", -1);
    expectChanges({{bound, "", "Application unbinding error, the logical switches cannot be listed"}});
    tarix::fail("collection_config_remove_all", 7);
    expectChanges({{bound, "", "Monitoring error 7"}, {bound, ""}});
    EXPECT_TRUE(collections.empty() && telemetry.empty());
    EXPECT_EQ(events(),
              (Texts{"0xf1003d 192.0.2.40", "0xf1003d " + std::string(49, 'a'), "0xf1003e " + std::string(49, 'a')}));
    EXPECT_EQ(tarix::journal(Event::Committed), Texts(3, "switch 0"));
    EXPECT_EQ(tarix::currentSwitch()->number, 1);
}

TEST_F(ChassisServicesTest, ABindingOutOfReachCostsNoOtherChange)
{
    enter(1);
    tarix::fail("setMySwitch", -1, 2);
    EXPECT_EQ(change({{P(RLSSERVICESTATUS), "1"}, {P(GATEWAY), "192.0.2.7"}, {P(BOUNDAPPLICATION), "192.0.2.40"}}),
              "Logical switch 0 cannot be selected");
    EXPECT_EQ(read(P(BOUNDAPPLICATION)), "!QEV bind IP address get failed");
    EXPECT_TRUE(isCommitted());
    EXPECT_EQ(read(P(GATEWAY)), "192.0.2.7");
}

} // namespace
