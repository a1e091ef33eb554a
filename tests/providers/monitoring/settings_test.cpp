#include <mox/monitoring.h>

#include "tarix/switch.h"
#include "tests/providers/monitoring/monitoring_test.h"

namespace mox::test {
namespace {

const auto& config = ZORVANT_PELKCONFIG_ID;
const auto& fpi = ZORVANT_FPIPOLICY_ID;

using Settings = MonitoringTest;

TEST_F(Settings, ChangesReadBack)
{
    EXPECT_EQ(change(config, {{"emailV2", entriesNamed("recipient-address", Texts{"a@x.org", "b@x.org"})},
                              {"RelayIP", "192.0.2.7"},
                              {"DomainName", "x.org"},
                              {"From", "sw@x.org"},
                              {"Action", entriesNamed("action", Texts{"e-mail", "raslog"})},
                              {"decomBehavior", "IMPAIR"},
                              {"QuietTime", 600},
                              {"Notification", "adaptive"},
                              {"testEmail", Entries{{"sub", "Hi"}}}}),
              "");
    EXPECT_SHOWS(get(config), {"email", "a@x.org,b@x.org"}, {"RelayIP", "192.0.2.7"}, {"From", "sw@x.org"},
                 {"Action", "action=raslog,action=e-mail"}, {"decomBehavior", "impair"}, {"QuietTime", "600"},
                 {"Notification", "adaptive"}, {"testEmail", "(left out)"});
    EXPECT_EQ(state<tarix::MonitoringSettings>().sentMails, Texts{"Hi: "});

    EXPECT_EQ(change(config, {{"emailV2", Entries{}}, {"From", ""}, {"RelayIP", ""}, {"DomainName", "none"}}), "");
    EXPECT_SHOWS(get(config), {"email", ""}, {"From", ""}, {"RelayIP", ""});
}

TEST_F(Settings, BadValuesChangeNothing)
{
    const std::pair<Fields, std::string> cases[] = {
        {{{"emailV2", entriesNamed("recipient-address", Texts(6, "a@x.org"))}}, "75"},
        {{{"RelayIP", "192.0.2.7"}}, "Please configure both Relay IP and Domain Name"},
        {{{"RelayIP", "none"}, {"DomainName", "x.org"}}, "119"},
        {{{"DomainName", std::string(256, 'd')}}, "3"},
        {{{"decomBehavior", "disable"}}, "10010"},
        {{{"fportFpiPolicy", "unknown"}}, "179"},
        {{{"Action", Entries{{"action", "dance"}}}, {"QuietTime", 1}}, "49"},
        {{{"Action", Entries{{"dance", ""}}}}, "49"}, // an empty list under this name
    };
    const auto before = get(config);
    for (const auto& [fields, error] : cases)
        EXPECT_EQ(change(config, fields), error);
    EXPECT_EQ(get(config), before);
}

TEST_F(Settings, OtherSessionsNeedTheKeyAndTheWholeMailGroup)
{
    session.flags = 0;
    const std::pair<std::string, std::string> key{"Name", "x"};
    EXPECT_EQ(change(config, {{"QuietTime", 60}}), "Missing key property: Name");
    EXPECT_EQ(change(config, {key, {"flowprofileOps", "restart"}}), "40");
    EXPECT_EQ(change(config, {key, {"email", "a@x.org"}, {"RelayIP", "r"}}),
              "Missing either email or relay ip or domain name");
    EXPECT_EQ(change(config, {key,
                              {"email", "a@x.org"},
                              {"RelayIP", "r"},
                              {"DomainName", "d"},
                              {"Action", Entries{{"RASLOG", "1"}, {"SNMP", "0"}, {"EMAIL", "1"}}}}),
              "");
    EXPECT_SHOWS(get(config, {key}), {"email", "a@x.org"}, {"DomainName", "d"});
    EXPECT_EQ(state<tarix::MonitoringSettings>().actions, "RASLOG,EMAIL");
    for (const char* value : {"true", "2", "1x", ""})
        EXPECT_EQ(change(config, {key, {"Action", Entries{{"SNMP", value}}}}), "49") << value;
    EXPECT_EQ(state<tarix::MonitoringSettings>().actions, "RASLOG,EMAIL");
}

TEST_F(Settings, InWholeSettingsOnlyWhatWasEditedCounts)
{
    const Fields key{{"Name", "x"}};
    state<tarix::MonitoringSettings>().fPortProfile = ""; // reads "Not Found"
    EXPECT_EQ(changeWhole(config, key, {{"RelayIP", "r"}, {"DomainName", "d"}}), "");
    EXPECT_EQ(changeWhole(config, key, {{"emailV2", entriesNamed("recipient-address", Texts{"b@x.org"})}}), "");
    EXPECT_SHOWS(get(config), {"email", "b@x.org"}, {"DomainName", "d"});
    EXPECT_EQ(changeWhole(config, key, {{"email", "c@x.org"}}), "");
    EXPECT_SHOWS(get(config), {"emailV2", "recipient-address=c@x.org"});
    EXPECT_EQ(state<tarix::MonitoringSettings>().sentMails, Texts());
}

TEST_F(Settings, WhatCannotBeReadIsLeftOut)
{
    const auto& dashboard = ZORVANT_DASHBOARDINFOPARAMS_ID;
    const std::tuple<const char*, const MOX_ClassId&, const char*> cases[] = {
        {"mdGetGlobalQtConfig", config, "QuietTime"},
        {"md_config_get_effective_decom_mode", config, "decomBehavior"},
        {"md_config_get_relay_ip_dname", config, "RelayIP"},
        {"md_config_get_email_address", config, "emailV2"},
        {"md_config_get_fpi_act_f_port_pl", config, "fportFpiPolicy"},
        {"mdGetPelkNotifyMode", config, "Notification"},
        {"hwGetFencedPorts", dashboard, "FencedPorts"},
        {"mdGetSddqData", dashboard, "QuarantinedPorts"},
        {"getCongData", dashboard, "CONGDBStartTime"},
    };
    for (const auto& [call, id, leaf] : cases) {
        tarix::fail(call, -7);
        EXPECT_SHOWS(get(id), {"error", ""}, {leaf, "(left out)"});
    }
    tarix::fail("md_convert_to_slot", -7);
    EXPECT_SHOWS(get(ZORVANT_QMTGROUP_ID, {{"GroupName", "critical_ports"}}), {"error", ""}, {"Member", "(left out)"});
}

TEST_F(Settings, AListThatCannotBeReadIsNotEmpty)
{
    const std::pair<const char*, const MOX_ClassId&> cases[] = {
        {"md_get_all_policies", ZORVANT_QMTPOLICY_ID},
        {"md_get_default_group_list", ZORVANT_QMTGROUP_ID},
        {"md_get_all_profiles", ZORVANT_PROFILE_ID},
        {"md_get_SSP_data", ZORVANT_PELKSSP_ID},
        {"mdConfigGetGroupPauseList", ZORVANT_PAUSECONTINUE_ID},
        {"tqGetTopFlows", ZORVANT_TWTOPFLOWS_ID},
    };
    for (const auto& [call, id] : cases) {
        tarix::fail(call, -7, MD_GROUP_TYPES);
        MOX_InstanceList out = nullptr;
        const auto result = MOX_EnumerateInstances(&session, &id, wwn, &out);
        const auto rows = take(out);
        EXPECT_TRUE(failed(result) || (rows.size() == 1 && !rows[0].at("error").empty())) << call;
    }
}

struct ChassisSettings : MonitoringTest {
    ChassisSettings() : MonitoringTest(tarix::Preset::Chassis) {}
};

TEST_F(ChassisSettings, TheRelayHostIsThatOfTheFirstLogicalSwitch)
{
    setMySwitch(1);
    std::ranges::copy(tarix::findSwitch(1)->wwn, wwn);
    EXPECT_EQ(change(config, {{"RelayIP", "192.0.2.7"}, {"DomainName", "x.org"}}), "");
    EXPECT_SHOWS(get(config), {"RelayIP", "192.0.2.7"});
    EXPECT_EQ(getMySwitch(), 1);
    EXPECT_EQ(state<tarix::MonitoringSettings>().relayHost, "192.0.2.7");
    setMySwitch(0);
}

TEST_F(Settings, AnFpiProfileLives)
{
    const std::pair<std::string, std::string> name{"policyName", "strict"};
    EXPECT_EQ(create(fpi, {name, {"frameLoss", Entries{{"transmit", "1"}}}}), "Invalid input name!");
    EXPECT_EQ(create(fpi, {{"policyName", std::string(33, 'p')}}), "10013");
    EXPECT_EQ(json(fpi, "CreateInstance", R"("name": "strict", "frame-loss": {"transmit-queue-latency": "7"})"),
              "Invalid input data type");
    json(fpi, "CreateInstance", R"("name": "strict", "port-oversubscription": {"transmit-percentage": 80})");
    EXPECT_EQ(change(fpi, {name,
                           {"perfImpact", Entries{{"credit-zero-percentage-5-sec", "20"}}},
                           {"frameLoss", Entries{{"class-3-frame-timeout", "9"}}}}),
              "");
    EXPECT_EQ(change(fpi, {name, {"action", "CLONE"}}), "Missing key property: policy");
    EXPECT_EQ(change(fpi, {name, {"action", "CLONE"}, {"actionParam", "twin"}}), "");
    EXPECT_EQ(change(config, {{"eportFpiPolicy", "twin"}}), "");
    EXPECT_SHOWS(get(fpi, {{"policyName", "twin"}}), {"isActive", "1"}, {"oversubscription", "transmit-percentage=80"},
                 {"frameLoss", "transmit-queue-latency=80"},
                 {"perfImpact", "transmit-queue-latency=10,credit-zero-percentage-1-sec=70,"
                                "credit-zero-percentage-5-sec=20,credit-zero-percentage-10-sec=30"});
    json(fpi, "CreateInstance", R"("name": "idle", "port-oversubscription": {"transmit-percentage": 0})");
    EXPECT_SHOWS(get(fpi, {{"policyName", "idle"}}), {"oversubscription", "transmit-percentage=0"});
    EXPECT_EQ(remove(fpi, {{"policyName", "twin"}}), "17");
    EXPECT_EQ(remove(fpi, {name}), "");
    EXPECT_SHOWS(get(fpi, {name}), {"error", "The FPI profile name not found"});
}

TEST_F(Settings, OtherProgramsBuildAnFpiProfileFromItsRecord)
{
    session.flags = 0;
    FpiProfile record{};
    copyText(record.action, "clone");
    record.oversubscription.thresholds[FpiState::TRANSMIT_PERCENTAGE] = 80;
    record.frameLoss.thresholds[FpiState::LOSS_LATENCY] = 9;
    const auto owner = object(fpi);
    auto* made = owner.get();
    for (const auto& result : {mox_fill_fpi_policy_prop(&session, &made, "strict"),
                               mox_fill_fpi_action_prop(&session, &made, &record, "twin"),
                               mox_fill_fpi_stthresh_prop(&session, &made, &record, 4),
                               mox_fill_fpi_stthresh_prop(&session, &made, &record, 6)})
        EXPECT_EQ(result.code, MOX_SUCCESS);
    EXPECT_SHOWS(shown(*made), {"policyName", "strict"}, {"action", "clone"}, {"actionParam", "twin"},
                 {"oversubscription", "transmit-percentage=80"}, {"frameLoss", "transmit-queue-latency=9"});
    EXPECT_STREQ(mox_fill_fpi_pol_fport(&session, nullptr, "strict").text, "Failed to set fportfpipolicy prop");
}

TEST_F(Settings, AFlowProfileIsStoredAndFoundByItsWholeName)
{
    const auto& profile = ZORVANT_PROFILE_ID;
    const std::pair<std::string, std::string> name{"name", "pending_io"};
    EXPECT_EQ(change(profile, {name, {"threshold", 7}, {"customDescription", std::string(81, 'd')}}), "183");
    EXPECT_EQ(change(profile, {name, {"customDescription", "mine"}}), "");
    tarix::fail("validateProfileThreshold", 10001);
    EXPECT_EQ(change(profile, {name, {"threshold", 7}}), "10001");
    EXPECT_SHOWS(get(profile, {name}), {"threshold", "250"}, {"customDescription", "mine"});
    EXPECT_EQ(change(profile, {name, {"newName", "pending_io_2"}, {"threshold", 7}}),
              "A flow profile cannot be renamed");
    EXPECT_SHOWS(get(profile, {name}), {"threshold", "250"});
    EXPECT_SHOWS(get(profile, {{"name", "pending_io_2"}}), {"error", "202"});
}

TEST_F(Settings, TheMatrixDescribesEachSystem)
{
    const auto& matrix = ZORVANT_MS_ID;
    EXPECT_SHOWS(get(matrix, {{"msName", "crc"}, {"groupType", "fc-port"}}), {"msName", "CRC"}, {"dataType", "uint32"},
                 {"dataRange", "0-999999999"}, {"rorTimeBasesMap", "MIN:HOUR,DAY,WEEK,HOUR:DAY,WEEK,DAY:WEEK"},
                 {"isThresholdRangeBasedV2", "poll-based"}, {"dbCatagory", "port-health"});
    EXPECT_SHOWS(get(matrix, {{"msName", "PS_STATE"}, {"groupType", "power-supply"}}), {"RORtimeBaseV2", "(left out)"},
                 {"minQuietTime", "(left out)"}, {"logicalOperators", "logical-operator=eq"});
    EXPECT_SHOWS(get(matrix, {{"msName", "DAEMON_RESTART"}, {"groupType", "chassis"}}),
                 {"error", "Monitoring System not found"});
    EXPECT_EQ(list(matrix).size(), 8u);
    session.flags = 0;
    EXPECT_SHOWS(get(ZORVANT_META_DATA_ID), {"severityList", "CRITICAL,ERROR,WARNING,INFO"});
    EXPECT_SHOWS(get(ZORVANT_PELKLIMIT_ID), {"maxRuleInPolicy", "550"}, {"maxUDGroups", "64"});
}

} // namespace
} // namespace mox::test
