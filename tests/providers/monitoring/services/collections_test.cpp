#include <mox/classes/monitoring_collections.h>
#include <mox/monitoring.h>

#include "platform/text/comma_lists.h"
#include "tarix/standin/monitoring/telemetry_settings.h"
#include "tests/providers/monitoring/monitoring_test.h"

namespace mox::test {
namespace {

constexpr char collections[] = "Collection";
constexpr char thresholds[] = "Threshold";

class Collections : public MonitoringTest {
protected:
    Collections() { session.flags = 0; }

    static Values threshold(const std::string& name, const Values& more = {})
    {
        return Values{{"ThresholdName", name}, {"Collection", "uplinks"}, {"Monitor", "CRC"},       {"TimeBase", "MIN"},
                      {"opsName", "g"},        {"opsValue", "5"},         {"Action", "RASLOG|SNMP"}} +
               more;
    }

    Object readThreshold(const std::string& name)
    {
        const auto asked = make(thresholds, {{"ThresholdName", name}, {"opsValue", ""}, {"Action", ""}});
        EXPECT_RESULT(mox_GetThresholdInstance(&session, wwn, asked.get()), MOX_SUCCESS, "");
        return shown(*asked);
    }
};

TEST_F(Collections, AreChangedStepByStepUntilOneFails)
{
    auto& stored = state<tarix::TelemetryCollections>().byName;
    EXPECT_EQ(create(collections,
                     {{"Collection", "hosts"}, {"Type", "port"}, {"Members", "1|2"}, {"Services", "streaming|other"}}),
              "");
    EXPECT_EQ(stored.at("hosts").services, 0x4);
    EXPECT_EQ(
        change(collections, {{"Collection", "hosts"}, {"Config", "Enable"}, {"DelMembers", "9"}, {"AddMembers", "3"}}),
        "168");
    EXPECT_EQ(stored.at("hosts").members, (Texts{"1", "2", "3"}));
    EXPECT_EQ(change(collections, {{"Collection", "hosts"}, {"Config", "Disable"}, {"AddMembers", "4"}}), "");
    EXPECT_EQ(stored.at("hosts").members.size(), 4u);
    EXPECT_FALSE(stored.at("hosts").policyEnabled);
    EXPECT_EQ(change(collections, {{"Collection", "hosts"}, {"Config", "Enable"}, {"real_time", "1"}}), "");
    EXPECT_TRUE(stored.at("hosts").policyEnabled && stored.at("hosts").realTime);

    EXPECT_EQ(change(collections, {{"Collection", "hosts"},
                                   {"AddMembers", "5"},
                                   {"Members", joinList(Texts(2, std::string(256'000, 'm')), "|")}}),
              "Maximum length of memberlist is exceeded");
    EXPECT_EQ(stored.at("hosts").members.size(), 4u);
    EXPECT_EQ(remove(collections, {{"Collection", std::string(33, 'c')}}),
              "Maximum length of Collection Name is exceeded");
    EXPECT_EQ(remove(collections, {}), "object: Missing Collection Name");
    for (const char* list : {"AddMembers", "DelMembers"})
        EXPECT_EQ(remove(collections, {{"Collection", "hosts"}, {list, "1"}}),
                  "Members are added and removed with a Set");
    EXPECT_EQ(remove(collections, {{"Collection", "hosts"}, {"Type", "port"}, {"Members", "1|2"}}), "");
    EXPECT_FALSE(stored.contains("hosts"));
}

TEST_F(Collections, ThresholdsKeepWhatAChangeDoesNotName)
{
    const std::string name(72, 't');
    EXPECT_EQ(create(thresholds, threshold(name, {{"validateFlag", "0"}})), "");
    EXPECT_VALUES(readThreshold(name), {"error", "13"});
    EXPECT_EQ(create(thresholds, threshold(name)), "");
    EXPECT_EQ(change(thresholds, {{"ThresholdName", name}, {"opsValue", "9"}}), "");
    EXPECT_VALUES(readThreshold(name), {"opsValue", "9"}, {"Action", "RASLOG|SNMP"});
    tarix::fail("md_get_rule", -1);
    EXPECT_VALUES(readThreshold(name), {"error", "Monitoring error -1"});

    EXPECT_EQ(remove(thresholds, {{"ThresholdName", name + 'x'}}), "Maximum length of ThresholdName is exceeded");
    EXPECT_EQ(change(thresholds, {{"opsValue", "9"}}), "object: Missing key property: RuleName");
    MOX_InstanceList out = nullptr;
    EXPECT_RESULT(mox_EnumerateThresholdInstances(&session, &ZORVANT_THRESHOLD_ID, wwn, &out), MOX_SUCCESS, "");
    EXPECT_EQ(owned(out).size(), 2u);
    EXPECT_EQ(remove(thresholds, {{"ThresholdName", name}}), "");

    tarix::fail("md_rule_add", MD_RULE_LIMIT_REACHED);
    tarix::fail("md_config_get_rule_limit", -1);
    create(thresholds, threshold(name));
    EXPECT_EQ(textOfError(last->operationError), "The limit of rules has been reached: 4000");
}

TEST_F(Collections, PredefinedRulesAndPoliciesAreRestored)
{
    auto& store = state<tarix::MonitoringStore>();
    store.policies["dflt_base_policy"].rules = store.policies["dflt_moderate_policy"].rules = {};
    copyText(store.rules["defCHASSISCPU_80"].actions, "SNMP");
    EXPECT_EQ(call("PELKPolicyRestore", {{{"Policy", "dflt_base_policy"}}}), "");
    EXPECT_EQ(store.policies["dflt_base_policy"].rules.size(), 2u);
    EXPECT_TRUE(store.policies["dflt_moderate_policy"].rules.empty());
    EXPECT_EQ(call("PELKRuleRestore", {{{"Rule", ""}}}), "");
    EXPECT_STREQ(store.rules["defCHASSISCPU_80"].actions, "RASLOG");

    EXPECT_EQ(call("PELKPolicyRestore", {{{"Policy", "site_policy"}}}), "14");
    EXPECT_EQ(call("PELKRuleRestore", {{}}), "Rule name is missing");
    tarix::fail("md_dflt_rule_restore", 10001);
    EXPECT_EQ(call("PELKRuleRestore", {{{"Rule", ""}}}), "10001 (warning)");
}

} // namespace
} // namespace mox::test
