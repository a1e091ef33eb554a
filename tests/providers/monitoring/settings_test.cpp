#include <mox/monitoring.h>

#include "tarix/switch.h"
#include "tests/providers/monitoring/monitoring_test.h"

namespace mox::test {
namespace {

constexpr char config[] = "PELKConfig";
constexpr char fpi[] = "FPIPolicy";

using Settings = MonitoringTest;

TEST_F(Settings, ChangesReadBack)
{
    EXPECT_EQ(change(config, {{"emailV2", entries("recipient-address", {"a@x.org", "b@x.org"})},
                              {"RelayIP", "192.0.2.7"},
                              {"DomainName", "x.org"},
                              {"From", "sw@x.org"},
                              {"Action", entries("action", {"e-mail", "raslog"})},
                              {"decomBehavior", "IMPAIR"},
                              {"QuietTime", "600"},
                              {"Notification", "adaptive"},
                              {"testEmail", "sub=Hi"}}),
              "");
    EXPECT_VALUES(read(config), {"RelayIP", "192.0.2.7"}, {"From", "sw@x.org"},
                  {"Action", "action=raslog|action=e-mail"}, {"decomBehavior", "impair"}, {"QuietTime", "600"},
                  {"Notification", "adaptive"});
    const Values mails{{"email", ""}, {"testEmail", ""}};
    EXPECT_VALUES(read(config, mails), {"email", "a@x.org,b@x.org"}, {"testEmail", "-"});
    EXPECT_EQ(state<tarix::MonitoringSettings>().sentMails, Texts{"Hi: "});

    EXPECT_EQ(change(config, {{"emailV2", ""}, {"From", ""}, {"RelayIP", ""}, {"DomainName", "none"}}), "");
    EXPECT_VALUES(read(config), {"emailV2", ""}, {"From", ""}, {"RelayIP", ""});
    EXPECT_VALUES(read(config, mails), {"email", ""});
}

TEST_F(Settings, BadValuesChangeNothing)
{
    const std::pair<Values, std::string> cases[] = {
        {{{"emailV2", entries("recipient-address", Texts(6, "a@x.org"))}},
         "0xff1011 Too many or too long e-mail addresses; 75"},
        {{{"RelayIP", "192.0.2.7"}}, "Please configure both Relay IP and Domain Name"},
        {{{"RelayIP", "none"}, {"DomainName", "x.org"}},
         "0xff1011 Relay host and domain are set or cleared together; 119"},
        {{{"DomainName", std::string(256, 'd')}}, "0xff1011 The value is too long; 3"},
        {{{"decomBehavior", "disable"}}, "0xff1011 Invalid decommission mode; 10010"},
        {{{"fportFpiPolicy", "unknown"}}, "0xff1011 The FPI profile does not exist: unknown; 179"},
        {{{"Action", "action=dance"}, {"QuietTime", "1"}}, "0xff1011 Invalid quiet time; 49"},
        {{{"Action", "dance="}}, "49"}, // an empty list under this name
    };
    const auto before = read(config);
    for (const auto& [values, error] : cases)
        EXPECT_EQ(change(config, values), error);
    EXPECT_EQ(read(config), before);
}

TEST_F(Settings, OtherSessionsNeedTheKeyAndTheWholeMailGroup)
{
    session.flags = 0;
    const Value key{"Name", "x"};
    EXPECT_EQ(change(config, {{"QuietTime", "60"}}), "object: Missing key property: Name");
    EXPECT_EQ(change(config, {key, {"flowprofileOps", "restart"}}), "40");
    EXPECT_EQ(change(config, {key, {"email", "a@x.org"}, {"RelayIP", "r"}}),
              "Missing either email or relay ip or domain name");
    EXPECT_EQ(
        change(
            config,
            {key, {"email", "a@x.org"}, {"RelayIP", "r"}, {"DomainName", "d"}, {"Action", "RASLOG=1|SNMP=0|EMAIL=1"}}),
        "");
    EXPECT_VALUES(read(config, {key}), {"email", "a@x.org"}, {"DomainName", "d"});
    const auto& sender = state<tarix::MonitoringSettings>().sender;
    for (const auto& [text, stored] : {Value{"sw@x.org", "sw@x.org"}, {"", "sw@x.org"}, {"NONE", ""}}) {
        EXPECT_EQ(change(config, {key, {"From", text}}), "");
        EXPECT_EQ(sender, stored) << text;
    }
    EXPECT_EQ(state<tarix::MonitoringSettings>().actions, "RASLOG,EMAIL");
    for (const char* value : {"true", "2", "1x", ""})
        EXPECT_EQ(change(config, {key, {"Action", std::string("SNMP=") + value}}), "49") << value;
    EXPECT_EQ(state<tarix::MonitoringSettings>().actions, "RASLOG,EMAIL");
}

TEST_F(Settings, InWholeSettingsOnlyWhatWasEditedCounts)
{
    session.flags = 0;
    const Values key{{"Name", "x"}};
    state<tarix::MonitoringSettings>().fPortProfile = ""; // reads "Not Found"
    EXPECT_EQ(edit(config, key, {{"RelayIP", "r"}, {"DomainName", "d"}}), "");
    EXPECT_EQ(edit(config, key, {{"emailV2", entries("recipient-address", {"b@x.org"})}}), "");
    EXPECT_VALUES(read(config, key), {"email", "b@x.org"}, {"DomainName", "d"});
    EXPECT_EQ(edit(config, key, {{"email", "c@x.org"}}), "");
    EXPECT_VALUES(read(config, key), {"emailV2", "recipient-address=c@x.org"});
    EXPECT_EQ(state<tarix::MonitoringSettings>().sentMails, Texts());

    for (const auto& edited : Values{{"email", "d@x.org"}, {"emailV2", "recipient-address=e@x.org"}}) {
        const auto asRead = read(config, key);
        for (const char* time : {"first", "again"}) {
            EXPECT_EQ(change(config, Values(asRead.begin(), asRead.end()) + Values{edited}), "") << time;
            EXPECT_VALUES(read(config, key), edited) << time;
        }
    }
}

TEST_F(Settings, WhatCannotBeReadIsLeftOut)
{
    constexpr char dashboard[] = "DashboardInfoParams";
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"md_config_get_effective_decom_mode", config, "decomBehavior"},
        {"md_config_get_relay_ip_dname", config, "RelayIP"},
        {"md_config_get_email_address", config, "emailV2"},
        {"md_config_get_fpi_act_f_port_pl", config, "fportFpiPolicy"},
        {"mdGetPelkNotifyMode", config, "Notification"},
        {"hwGetFencedPorts", dashboard, "FencedPorts"},
        {"getCongData", dashboard, "CONGDBStartTime"},
    };
    for (const auto& [call, name, property] : cases) {
        EXPECT_TRUE(read(name).contains(property)) << property;
        tarix::fail(call, -7);
        EXPECT_VALUES(read(name), {property, "-"});
    }
    tarix::fail("md_convert_to_slot", -7);
    EXPECT_VALUES(read("QMTGroup", {{"GroupName", "critical_ports"}}), {"Member", "-"});
}

TEST_F(Settings, AListThatCannotBeReadIsNotEmpty)
{
    const std::pair<const char*, const char*> cases[] = {
        {"md_get_all_policies", "QMTPolicy"},
        {"md_get_default_group_list", "QMTGroup"},
        {"md_get_all_profiles", "profile"},
        {"md_get_SSP_data", "PELKSsp"},
        {"mdConfigGetGroupPauseList", "pauseContinue"},
    };
    for (const auto& [call, name] : cases) {
        tarix::fail(call, -7, MD_GROUP_TYPES);
        const auto objects = list(name);
        EXPECT_TRUE(objects.size() == 1 && objects[0].contains("error")) << call;
    }
}

struct ChassisSettings : MonitoringTest {
    ChassisSettings() : MonitoringTest(tarix::Preset::Chassis) {}
};

TEST_F(ChassisSettings, TheRelayHostIsThatOfTheFirstLogicalSwitch)
{
    enter(1);
    EXPECT_EQ(change(config, {{"RelayIP", "192.0.2.7"}, {"DomainName", "x.org"}}), "");
    EXPECT_VALUES(read(config), {"RelayIP", "192.0.2.7"});
    EXPECT_EQ(getMySwitch(), 1);
    EXPECT_EQ(state<tarix::MonitoringSettings>().relayHost, "192.0.2.7");
}

TEST_F(Settings, AnFpiProfileIsMadeChangedClonedAndDeleted)
{
    const Value name{"policyName", "strict"};
    EXPECT_EQ(create(fpi, {name, {"frameLoss", "transmit=1"}}), "0xff1001 Invalid input name");
    EXPECT_EQ(create(fpi, {{"policyName", std::string(33, 'p')}}),
              "0xff1011 An FPI profile name has at most 32 characters; 10013");
    EXPECT_EQ(json(fpi, "CreateInstance", "'name': 'strict', 'frame-loss': {'transmit-queue-latency': '7'}"),
              "Invalid input data type");
    tarix::fail("md_get_fpi_state_thresh", -1);
    EXPECT_EQ(create(fpi, {name, {"oversubscription", "transmit-percentage=80"}}),
              "0xff1011 The FPI profile does not exist; 179");
    json(fpi, "CreateInstance", "'name': 'strict', 'port-oversubscription': {'transmit-percentage': 80}");
    EXPECT_EQ(
        change(fpi,
               {name, {"perfImpact", "credit-zero-percentage-5-sec=20"}, {"frameLoss", "class-3-frame-timeout=9"}}),
        "");
    EXPECT_EQ(change(fpi, {name, {"action", "CLONE"}}),
              "0xff1002 Parameter not found; object: Missing key property: policy");
    EXPECT_EQ(change(fpi, {name, {"action", "CLONE"}, {"actionParam", "twin"}}), "");
    EXPECT_EQ(change(config, {{"eportFpiPolicy", "twin"}}), "");
    EXPECT_VALUES(read(fpi, {{"policyName", "twin"}, {"isActive", ""}}), {"isActive", "1"});
    EXPECT_VALUES(read(fpi, {{"policyName", "twin"}}), {"oversubscription", "transmit-percentage=80"},
                  {"frameLoss", "transmit-queue-latency=80"},
                  {"perfImpact", "transmit-queue-latency=10|credit-zero-percentage-1-sec=70|"
                                 "credit-zero-percentage-5-sec=20|credit-zero-percentage-10-sec=30"});
    json(fpi, "CreateInstance", "'name': 'idle', 'port-oversubscription': {'transmit-percentage': 0}");
    EXPECT_VALUES(read(fpi, {{"policyName", "idle"}}), {"oversubscription", "transmit-percentage=0"});
    EXPECT_EQ(columns(list(fpi), "policyName"), (Texts{"dflt_fpi_profile", "idle", "strict", "twin"}));
    EXPECT_EQ(remove(fpi, {{"policyName", "twin"}}), "0xff1011 It is in use and cannot be deleted; 17");
    EXPECT_EQ(remove(fpi, {name}), "");
    EXPECT_VALUES(read(fpi, {name}), {"error", "The FPI profile name not found"});
}

TEST_F(Settings, OtherProgramsBuildAnFpiProfileFromItsRecord)
{
    session.flags = 0;
    FpiProfile record{};
    copyText(record.action, "clone");
    record.oversubscription.thresholds[FpiState::TRANSMIT_PERCENTAGE] = 80;
    record.frameLoss.thresholds[FpiState::LOSS_LATENCY] = 9;
    const auto owner = make(fpi);
    auto* made = owner.get();
    for (const auto& result : {mox_fill_fpi_policy_prop(&session, &made, nullptr, 0, "strict"),
                               mox_fill_fpi_action_prop(&session, &made, &record, 0, "twin"),
                               mox_fill_fpi_stthresh_prop(&session, &made, &record, 4),
                               mox_fill_fpi_stthresh_prop(&session, &made, &record, 6)})
        EXPECT_EQ(result.code, MOX_SUCCESS);
    EXPECT_VALUES(shown(*made), {"policyName", "strict"}, {"action", "clone"}, {"actionParam", "twin"},
                  {"oversubscription", "transmit-percentage=80"}, {"frameLoss", "transmit-queue-latency=9"});
    EXPECT_STREQ(mox_fill_fpi_pol_fport(&session, nullptr, "strict").text, "Failed to set fportfpipolicy prop");
}

TEST_F(Settings, AFlowProfileIsStoredAndFoundByItsWholeName)
{
    constexpr char profile[] = "profile";
    const Value name{"name", "pending_io"};
    EXPECT_EQ(change(profile, {name, {"threshold", "7"}, {"customDescription", std::string(81, 'd')}}), "183");
    EXPECT_EQ(change(profile, {name, {"customDescription", "mine"}}), "");
    tarix::fail("md_profile_update", 10001);
    EXPECT_EQ(change(profile, {name, {"threshold", "7"}}), "10001");
    tarix::fail("validateProfileThreshold", 10001);
    EXPECT_EQ(change(profile, {name, {"threshold", "7"}}), "10001");
    EXPECT_EQ(change(profile, {name, {"newName", "pending_io_2"}, {"threshold", "7"}}),
              "A flow profile cannot be renamed");
    EXPECT_VALUES(read(profile, {name}), {"threshold", "250"}, {"customDescription", "mine"});
    EXPECT_EQ(change(profile, {name, {"threshold", "7"}}), "");
    EXPECT_VALUES(read(profile, {name}), {"threshold", "7"}, {"customDescription", "mine"});
    EXPECT_VALUES(read(profile, {{"name", "pending_io_2"}}), {"error", "202"});
}

TEST_F(Settings, TheMatrixDescribesEachSystem)
{
    constexpr char matrix[] = "MS";
    EXPECT_VALUES(read(matrix, {{"msName", "crc"}, {"groupType", "fc-port"}}), {"msName", "CRC"},
                  {"dataType", "uint32"}, {"dataRange", "0-999999999"}, {"isThresholdRangeBasedV2", "poll-based"},
                  {"dbCatagory", "port-health"});
    EXPECT_VALUES(read(matrix, {{"msName", "crc"}, {"groupType", "fc-port"}, {"rorTimeBasesMap", ""}}),
                  {"rorTimeBasesMap", "MIN:HOUR,DAY,WEEK|HOUR:DAY,WEEK|DAY:WEEK"});
    EXPECT_VALUES(read(matrix, {{"msName", "PS_STATE"}, {"groupType", "power-supply"}}), {"RORtimeBaseV2", "-"},
                  {"minQuietTime", "-"}, {"logicalOperators", "logical-operator=eq"});
    EXPECT_VALUES(read(matrix, {{"msName", "DAEMON_RESTART"}, {"groupType", "chassis"}}),
                  {"error", "Monitoring System not found"});
    EXPECT_EQ(list(matrix).size(), 8u);
    session.flags = 0;
    auto crc = read(matrix, {{"msName", "crc"}, {"groupType", "fc-port"}});
    EXPECT_VALUES(crc, {"thresholdOperandDefaultSeverity", "g:WARNING|ge:WARNING|l:INFO|le:INFO|eq:INFO"},
                  {"thresholdOperandValue", "uint32: 0-999999999"}, {"timeBase", "MIN|HOUR|DAY"}, {"action", "2543"},
                  {"RORtimeBase", "MIN|HOUR|DAY|WEEK"}, {"logicalSwitch", "1"}, {"logicalSwitchRoR", "1"});
    EXPECT_HOLDS(crc["rorAction"], "FENCE=1|SFP_MARGINAL=0|DECOM=1");
    EXPECT_VALUES(read(matrix, {{"msName", "PS_STATE"}, {"groupType", "power-supply"}}), {"timeBase", "NONE"},
                  {"RORtimeBase", ""}, {"logicalSwitch", "0"}, {"logicalSwitchRoR", "0"});
    EXPECT_VALUES(read("Meta_data"), {"severityList", "CRITICAL|ERROR|WARNING|INFO"});
    EXPECT_VALUES(read("PELKLimit"), {"maxRuleInPolicy", "550"}, {"maxUDGroups", "64"});
}

} // namespace
} // namespace mox::test
