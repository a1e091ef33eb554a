/*
 * Checks how groups, rules and policies of the monitoring library are created, read, changed and
 * deleted, and how their members are paused. A rule names a group and a policy names rules, so
 * tests create them in that order and delete them in reverse. Requests begin as REST, and tests
 * for other sessions clear the flags, since those sessions change groups and policies by a named
 * action. Bare numbers among the expected errors are codes of the library. After refused requests,
 * several tests compare the stored state with what it was before, because a refusal must leave
 * nothing half done.
 */
#include "platform/text/comma_lists.h"
#include "providers/monitoring/policies/classes.h"
#include "tests/providers/monitoring/monitoring_test.h"

namespace mox::test {
namespace {

constexpr char rule[] = "QMTRule";
constexpr char policy[] = "QMTPolicy";
constexpr char group[] = "QMTGroup";
constexpr char paused[] = "pauseContinue";

// REST names each item "member", while other sessions use the group's type, such as "port".
std::string members(const Texts& names, const char* id = "member")
{
    return entries(id, names);
}

// The values of a valid rule. Further ones replace those of the same name.
Values newRule(const Values& more = {})
{
    return Values{{"RuleName", "crc"},
                  {"Monitor", "CRC"},
                  {"TimeBase", "min"},
                  {"opsName", "g"},
                  {"opsValue", "5"},
                  {"GroupName", "ALL_PORTS"},
                  {"ActionsList", entries("action", {"raslog", "un-quarantine"})}} +
           more;
}

using Policies = MonitoringTest;

TEST_F(Policies, AGroupARuleAndAPolicyAreMadeEnabledAndDeletedInOrder)
{
    // The range 0/3-4 is taken apart and read back as two members.
    EXPECT_EQ(create(group, {{"GroupName", "hosts"}, {"GType", "fc-port"}, {"Member", members({"0/1", "0/3-4"})}}), "");
    EXPECT_EQ(create(rule, newRule({{"GroupName", "hosts"}})), "");
    EXPECT_EQ(create(policy, {{"PolicyName", "mine"}, {"RuleList", "crc"}, {"isActive", "1"}}), "");

    EXPECT_VALUES(read(group, {{"GroupName", "hosts"}}), {"Member", "member=0/1|member=0/3|member=0/4"},
                  {"pattern", "-"});
    EXPECT_VALUES(read(rule, {{"RuleName", "crc"}}), {"TimeBase", "min"},
                  {"ActionsList", "action=raslog|action=un-quarantine"}, {"ToggleTime", "-"}, {"uqttimeV2", "0"});
    EXPECT_VALUES(read(policy, {{"PolicyName", "mine"}}), {"RuleList", "crc"}, {"isActive", "1"}, {"isDefault", "0"});
    EXPECT_VALUES(read(policy, {{"PolicyName", "site_policy"}}), {"isActive", "0"}, {"SysRuleList", ""});

    // Code 17 refuses whatever is still in use: the group by the rule, the rule by the policy, and
    // the policy because it is active. A predefined policy has a code of its own.
    EXPECT_EQ(remove(group, {{"GroupName", "hosts"}}), "17");
    EXPECT_EQ(remove(rule, {{"RuleName", "crc"}}), "17");
    EXPECT_EQ(remove(policy, {{"PolicyName", "mine"}}), "17");
    EXPECT_EQ(remove(policy, {{"PolicyName", "dflt_base_policy"}}), "18");
    EXPECT_EQ(change(policy, {{"PolicyName", "mine"}, {"isActive", "0"}, {"RuleList", "crc"}}),
              "The active policy stays active until another one is activated");
    // Activating another policy is the way to make "mine" inactive, after which the request
    // refused above is accepted.
    EXPECT_EQ(change(policy, {{"PolicyName", "dflt_base_policy"}, {"isActive", "1"}}), "");
    EXPECT_EQ(change(policy, {{"PolicyName", "mine"}, {"isActive", "0"}, {"RuleList", "crc"}}), "");
    EXPECT_EQ(remove(policy, {{"PolicyName", "mine"}}), "");
    // A delete takes the key alone; one more property makes it invalid, and the rule stays.
    EXPECT_EQ(remove(rule, {{"RuleName", "crc"}, {"opsName", "g"}}), "0xff1002 Input parameters are invalid");
    EXPECT_EQ(remove(rule, {{"RuleName", "crc"}}), "");
    EXPECT_EQ(remove(group, {{"GroupName", "hosts"}}), "");
    EXPECT_VALUES(read(policy, {{"PolicyName", "mine"}}), {"error", "Policy Not Present"});
}

TEST_F(Policies, ABadRuleIsNotCreated)
{
    // Each case replaces some values of a valid rule. Where two values are bad, the expected code
    // shows which check comes first. The last case is valid but only asks for validation, so it
    // gives no error and yet stores nothing.
    const std::pair<Values, std::string> cases[] = {
        {{{"RuleName", ""}}, "object: Missing key property: RuleName"},
        {{{"RuleName", std::string(73, 'r')}}, "88"},
        {{{"ActionsList", ""}, {"Monitor", ""}}, "8"},
        {{{"ActionsList", entries("action", {"raslog", "none"})}}, "49"},
        {{{"GroupName", ""}, {"opsValue", ""}}, "6"},
        {{{"GroupName", std::string(33, 'g')}}, "3"},
        {{{"TimeBase", "fortnight"}}, "10"},
        {{{"QuietTime", "5"}}, "123"},
        {{{"uqttimeV2", "2"}, {"uqtunit", "moon"}}, "170"},
        {{{"uqttimeV2", "49711"}, {"uqtunit", "day"}}, "170"}, // would be 63,104 seconds in 32 bits
        {{{"uqttime", "soon"}, {"uqtunit", "day"}}, "170"},
        {{{"validateFlag", "0"}}, ""},
    };
    const auto before = state<tarix::MonitoringStore>().rules.size();
    for (const auto& [values, error] : cases)
        EXPECT_EQ(create(rule, newRule(values)), error) << values[0].first;
    // Holds for the validated rule as well as for the refused ones.
    EXPECT_EQ(state<tarix::MonitoringStore>().rules.size(), before);
}

TEST_F(Policies, ASetChangesOnlyWhatItNamesOfARule)
{
    ASSERT_EQ(create(rule, newRule({{"QuietTime", "120"}})), "");
    // Takes the values by copy, so that the key can be appended to them.
    const auto set = [&](Values values) {
        values.push_back({"RuleName", "crc"});
        return change(rule, values);
    };
    // Units are read without regard to case, and 2 hours are stored as 7200 seconds.
    EXPECT_EQ(set({{"uqttimeV2", "2"}, {"uqtunit", "HOUR"}}), "");
    // A unit without a time changes nothing, so 7200 is still read below.
    EXPECT_EQ(set({{"uqtunit", "min"}}), "");
    // The unit is checked even when the time is 0.
    EXPECT_EQ(set({{"uqttimeV2", "0"}, {"uqtunit", "moon"}}), "170");
    EXPECT_VALUES(read(rule, {{"RuleName", "crc"}}), {"uqttimeV2", "7200"}, {"QuietTime", "120"}, {"opsValue", "5"});
    // Setting a time and clearing it in one request contradict each other.
    EXPECT_EQ(set({{"uqttimeV2", "2"}, {"uqrtclear", "1"}}), "141");
    EXPECT_EQ(set({{"qtclear", "0"}}), "Unknown value for quiet-time-clear");
    EXPECT_EQ(set({{"isItRoRRule", "1"}}), "Invalid value specified in request (is-rule-on-rule)");
    // The clone is made with the changes of the same request, so the twin has both times at 0.
    EXPECT_EQ(set({{"qtclear", "1"}, {"uqrtclear", "1"}, {"cloneRuleName", "twin"}}), "");
    EXPECT_VALUES(read(rule, {{"RuleName", "twin"}}), {"uqttimeV2", "0"}, {"QuietTime", "0"});
    // Naming uqttime in the request asks for that property, which has no value for REST.
    EXPECT_VALUES(read(rule, {{"RuleName", "twin"}, {"uqttime", ""}}), {"uqttime", "-"});
    tarix::fail("md_rule_config", 10001);
    EXPECT_EQ(set({{"opsValue", "6"}}), "10001 (warning)");
}

TEST_F(Policies, InAWholeRuleOnlyWhatWasEditedCounts)
{
    ASSERT_EQ(create(rule, newRule({{"uqttimeV2", "60"}, {"QuietTime", "120"}})), "");
    // Other sessions send back the whole rule as they read it, with the edit among unchanged
    // values. The same time then arrives as both uqttime and uqttimeV2, and the edited one has to
    // win over the stale one.
    session.flags = 0;
    const Values key{{"RuleName", "crc"}};
    // The cases build on each other: 60 seconds become 70, then 3, then 3 minutes, which is 180,
    // then 2 minutes, which is 120, and then 0.
    const struct {
        Values edited;
        Value shown;
    } cases[] = {
        {{{"opsValue", "6"}}, {"uqttime", "60"}},
        {{{"uqttimeV2", "70"}}, {"uqttime", "70"}},
        {{{"uqttime", "3"}}, {"uqttimeV2", "3"}},
        {{{"uqtunit", "min"}}, {"uqttimeV2", "180"}},
        {{{"uqttimeV2", "2"}, {"uqtunit", "min"}}, {"uqttime", "120"}},
        {{{"uqrtclear", "1"}, {"Action", "RASLOG"}}, {"uqttimeV2", "0"}},
        {{{"Action", "RASLOG,SNMP"}}, {"Action", "RASLOG,SNMP"}},
        {{{"ActionsList", "EMAIL=1"}}, {"Action", "EMAIL"}},
        {{{"QuietTimeClear", "1"}}, {"QuietTime", "0"}},
    };
    for (const auto& [edited, shown] : cases) {
        // Read once and sent twice, so the second request carries values that are out of date.
        // With the unit "min" it sends 3 again and must give 180 again, not 180 minutes.
        const auto asRead = read(rule, key);
        for (const char* time : {"first", "again"}) {
            EXPECT_EQ(change(rule, Values(asRead.begin(), asRead.end()) + edited), "")
                << edited[0].first << " " << time;
            EXPECT_PRED_FORMAT2(hasValues, read(rule, key), {shown}) << time;
        }
    }
    // The twin takes over the last action that the cases have set.
    EXPECT_EQ(edit(rule, key, {{"cloneRuleName", "twin"}}), "");
    EXPECT_VALUES(read(rule, {{"RuleName", "twin"}}), {"Action", "EMAIL"}, {"validateFlag", "1"});
    EXPECT_EQ(change(rule, {key[0], {"cloneRuleName", ""}}), "5");
}

TEST_F(Policies, PortsThatAPatternSelectsDoNotBecomeFixedMembers)
{
    // Sends the full list of members, as a client does that read the group and returns it. Ports
    // chosen by the pattern are thus in the list and must be told from fixed ones.
    const auto hosts = [](const char* pattern, const Texts& ports) {
        return Values{{"GroupName", "hosts"},
                      {"GType", "fc-port"},
                      {"featureName", "port-name"},
                      {"pattern", pattern},
                      {"Member", members(ports)}};
    };
    // Asking for Addlist reads the fixed members only.
    const auto fixedMembers = [&] { return read(group, {{"GroupName", "hosts"}, {"Addlist", ""}})["Addlist"]; };
    // The pattern selects 0/1 and 0/2, which leaves 0/9 as the fixed member.
    EXPECT_EQ(create(group, hosts("port[12]", {"0/1", "0/2", "0/9"})), "");
    EXPECT_EQ(fixedMembers(), "fc-port=0/9");
    // The list still holds the ports of the former pattern. They must go with it and not become
    // fixed, so only 0/3 and 0/9 remain.
    EXPECT_EQ(change(group, hosts("port[3]", {"0/1", "0/2", "0/9"})), "");
    EXPECT_VALUES(read(group, {{"GroupName", "hosts"}}), {"Member", "member=0/3|member=0/9"});
    // 0/3 came from the old pattern and is dropped, while 0/10 was in neither pattern and becomes
    // fixed.
    EXPECT_EQ(change(group, hosts("port[4]", {"0/3", "0/9", "0/10"})), "");
    EXPECT_VALUES(read(group, {{"GroupName", "hosts"}}), {"Member", "member=0/4|member=0/9|member=0/10"});
    for (const char* time : {"first", "after somebody else has removed the port"}) {
        EXPECT_EQ(change(group, hosts("port[4]", {"0/4", "0/9", "0/10"})), "");
        EXPECT_VALUES(read(group, {{"GroupName", "hosts"}}), {"Member", "member=0/4|member=0/9|member=0/10"}) << time;
        // Takes 0/10 out of the store directly, so the second round sends the same request against
        // a changed group and must add the port again.
        state<tarix::MonitoringStore>().groups.at("hosts").added = {"9"};
    }
    EXPECT_EQ(change(group, {{"GroupName", "hosts"}, {"Member", members({""})}}), "");
    EXPECT_VALUES(read(group, {{"GroupName", "hosts"}}), {"Member", "member=0/4"});

    EXPECT_EQ(remove(group, {{"GroupName", "hosts"}}), "");
    // Adding members fails after the group itself is made. The same create then succeeds, which
    // shows that the failed one left no group behind.
    tarix::fail("md_group_member_add", MD_BAD_MEMBERS);
    EXPECT_EQ(create(group, hosts("port[12]", {"0/9"})), "168");
    EXPECT_EQ(create(group, hosts("port[12]", {"0/9"})), "");
    EXPECT_EQ(fixedMembers(), "fc-port=0/9");
}

TEST_F(Policies, AGroupWithoutAPatternIsMadeAgainAsItWasRead)
{
    session.flags = 0;
    // "N/A=-" is how a group without a pattern is read, so a create has to accept it as no
    // pattern.
    const Values whole{{"GroupName", "g"}, {"GType", "port"}, {"Member", "port=0/3"}, {"feature", "N/A=-"}};
    EXPECT_EQ(create(group, whole), "");
    EXPECT_VALUES(read(group, {{"GroupName", "g"}}), {"Member", "port=0/3"}, {"feature", "N/A=-"});
}

TEST_F(Policies, ARuleOrGroupThatCannotBeReadCostsAListOnlyItself)
{
    // The list shows only rules of this kind, so the others must not be counted.
    const auto isListed = [](const auto& stored) { return stored.second.kind == QMTRuleRecord::POLICY_RULE; };
    const auto count = std::ranges::count_if(state<tarix::MonitoringStore>().rules, isListed);
    // Whatever the code, one failed read costs one row, and the rest are still listed.
    for (const int code : {int{MD_NO_SUCH_RULE}, -1}) {
        tarix::fail("md_get_rule", code);
        EXPECT_EQ(std::ssize(list(rule)), count - 1);
    }
    // The third argument repeats the failure for as many reads as there are listed rules. When
    // none can be read, a single error takes the place of an empty list.
    tarix::fail("md_get_rule", -1, static_cast<int>(count));
    EXPECT_EQ(columns(list(rule), "RuleName"), Texts{"Monitoring error -1"});

    // For groups, the error of the first read stands in front and the later groups follow
    // unchanged.
    const auto lastGroup = list(group).back();
    tarix::fail("md_get_group", -1);
    const auto groups = list(group);
    EXPECT_EQ(groups.front().at("error"), "Monitoring error -1");
    EXPECT_EQ(groups.back(), lastGroup);
}

TEST_F(Policies, RuleListsAreTakenWholeAndTheFirstFailureIsReported)
{
    const Value site{"PolicyName", "site_policy"};
    // A reference into the store, so the comparison further down sees what the requests have done
    // to the rules.
    const auto& rules = state<tarix::MonitoringStore>().policies.at("site_policy").rules;
    const auto before = joinList(rules, "|");
    EXPECT_EQ(change(policy, {site, {"RuleList", joinList(Texts(4000, "critical_crc"), "|")}}), "3");
    // The unknown rule also stops the activation that came with it.
    EXPECT_EQ(change(policy, {site, {"RuleList", "unknown"}, {"isActive", "1"}}), "13");
    EXPECT_EQ(change(policy, {site, {"RuleList", before}, {"isActive", "1"}}), "");
    EXPECT_EQ(change(policy, {site, {"Action", "clone"}, {"ActionParam", std::string(33, 'p')}}), "10012");
    // An empty list of rules is refused, as it could be mistaken for a delete of the whole policy.
    EXPECT_EQ(json(policy, "DeleteInstance", "'name': 'site_policy', 'rule-list': {'rule': []}"), "Invalid input data");
    EXPECT_EQ(joinList(rules, "|"), before);

    // Creating a policy that exists adds the rule to it. A delete with a RuleList takes only those
    // rules away, so the added one is left and shows up in the copy.
    EXPECT_EQ(create(policy, {site, {"RuleList", "defCHASSISCPU_80"}}), "");
    EXPECT_EQ(remove(policy, {site, {"RuleList", before}}), "");
    EXPECT_EQ(change(policy, {site, {"Action", "clone"}, {"ActionParam", "copy"}}), "");
    EXPECT_VALUES(read(policy, {{"PolicyName", "copy"}}), {"RuleList", "defCHASSISCPU_80"});

    // The policy can be made but not enabled, and the create reports that failure.
    tarix::fail("md_policy_enable", MD_LIMIT_REACHED);
    EXPECT_EQ(create(policy, {{"PolicyName", "late"}, {"isActive", "1"}}), "19");
    const auto listedForRest = list(policy).size();
    session.flags = 0;
    // Sessions other than REST are shown one policy fewer.
    EXPECT_EQ(list(policy).size(), listedForRest - 1);
}

TEST_F(Policies, RestChangesGroups)
{
    const Value name{"GroupName", "named"}, ports{"GType", "fc-port"};
    EXPECT_EQ(create(group, {name, {"GType", "nothing"}}), "21");
    // A pattern needs its feature and a feature needs its pattern; each missing half has its own
    // code.
    EXPECT_EQ(create(group, {name, ports, {"pattern", "x"}}), "10014");
    EXPECT_EQ(create(group, {name, ports, {"featureName", "port-name"}}), "150");
    EXPECT_EQ(create(group, {name, ports, {"Member", members({"0/1", "9/9"})}}), "72");
    // The number of items counts here, even though they all name the same port.
    EXPECT_EQ(create(group, {name, ports, {"Member", members(Texts(3100, "0/1"))}}), "74");
    // The greatest length that is accepted; one character more is refused.
    const std::string longest(12288, 'p');
    EXPECT_EQ(create(group, {name, ports, {"featureName", "port-name"}, {"pattern", longest + 'p'}}), "3");
    EXPECT_EQ(create(group, {{"GroupName", "long"}, ports, {"featureName", "port-name"}, {"pattern", longest}}), "");
    EXPECT_VALUES(read(group, {{"GroupName", "long"}}), {"pattern", longest});
    // The pattern of this group selects no port, so an empty list names all of its members and the
    // group is deleted.
    EXPECT_EQ(remove(group, {{"GroupName", "long"}, {"Member", members({""})}}), "");
    EXPECT_EQ(create(group, {name, ports, {"featureName", "port-name"}, {"pattern", "port6[01]"}}), "");
    EXPECT_EQ(change(group, {name, {"GType", "sfp"}}), "10017");
    EXPECT_EQ(
        change(group, {name, {"featureName", "port-name"}, {"pattern", "port6[23]"}, {"Member", members({"0/5"})}}),
        "");
    // For REST, a list with some of the members removes just these, even one that the pattern
    // selects, and keeps the group.
    EXPECT_EQ(remove(group, {name, {"Member", members({"0/62"})}}), "");
    // The group still has 0/63 and 0/5, so the empty list does not cover its members and the group
    // is not deleted.
    EXPECT_EQ(remove(group, {name, {"Member", members({""})}}), "Only some members of the group are given");
    EXPECT_VALUES(read(group, {name}), {"Member", "member=0/63|member=0/5"}, {"featureName", "port-name"});
    EXPECT_VALUES(read(group, {{"GroupName", "ALL_PIDS"}}), {"Member", "member=All Pids monitored"},
                  {"isItDefault", "1"});
    EXPECT_VALUES(list(group).back(), {"GroupName", "named"}, {"isItDefault", "0"});
}

TEST_F(Policies, OtherSessionsChangeGroupsByActions)
{
    session.flags = 0;
    const Value name{"GroupName", "few"};
    EXPECT_EQ(create(group, {name, {"Member", members({"0/1"}, "port")}}), "");
    // Without REST, a change of a group must say what it does.
    EXPECT_EQ(change(group, {name}), "Missing action property");
    EXPECT_EQ(change(group, {name, {"Action", "add"}, {"Member", members({"0/2", "0/3"}, "port")}}), "");
    EXPECT_EQ(change(group, {name, {"Action", "delete"}, {"Member", members({"0/9"}, "port")}}), "168");
    // 0/1, 0/2 and 0/3 are members by now, and without 0/2 the clone below has 0/1 and 0/3.
    EXPECT_EQ(change(group, {name, {"Action", "update"}, {"Dellist", members({"0/2"}, "port")}}), "");
    EXPECT_EQ(change(group, {name, {"Action", "updatefeature"}}), "Feature/Pattern is not specified");
    EXPECT_EQ(
        change(group, {name, {"Action", "updatefeature"}, {"feature", members({std::string(32, 'x')}, "PORTNAME")}}),
        "Maximum permessible length is: 32");
    EXPECT_EQ(change(group, {name, {"Action", "clone"}, {"ActionParam", "a_long_clone_name"}}), "");
    EXPECT_VALUES(read(group, {{"GroupName", "a_long_clone_name"}}), {"Member", "port=0/1|port=0/3"},
                  {"feature", "N/A=-"});
    // Here a partial list is refused and removes nothing. The full list deletes the group, in
    // whatever order it names the members.
    EXPECT_EQ(remove(group, {name, {"Member", members({"0/1"}, "port")}}), "Only some members of the group are given");
    EXPECT_EQ(remove(group, {name, {"Member", members({"0/3", "0/1"}, "port")}}), "");
    EXPECT_VALUES(read(group, {name}), {"error", "15"});
}

TEST_F(Policies, AnActionThatDoesNothingIsNoSuccess)
{
    session.flags = 0;
    const Value site{"PolicyName", "site_policy"}, ports{"GroupName", "ALL_F_PORTS"};
    // Compared at the end to show that none of these requests has changed a policy.
    const auto before = list(policy);
    // ActionParam stands before Action and is not found there, so the order of the properties
    // matters.
    EXPECT_EQ(change(policy, {site, {"ActionParam", "copy"}, {"Action", "clone"}}), "Missing action param property");
    EXPECT_EQ(change(policy, {site, {"Action", "rename"}}), "40");
    EXPECT_EQ(change(policy, {site, {"ActionParam", "copy"}}), "40");
    // Empty texts count as no action, so this succeeds without doing anything.
    EXPECT_EQ(change(policy, {site, {"Action", ""}, {"ActionParam", ""}}), "");
    EXPECT_EQ(list(policy), before);
    // The action is called "delete"; a near miss is refused like any unknown word.
    EXPECT_EQ(change(group, {ports, {"Action", "remove"}, {"Member", members({"0/1"}, "port")}}), "40");
    // The action "add" takes its ports from Member, so an Addlist alone gives it nothing to add.
    EXPECT_EQ(change(group, {ports, {"Action", "add"}, {"Addlist", members({"0/1"}, "port")}}), "168");
}

TEST_F(Policies, MembersArePausedAllOrNone)
{
    const Value ports{"groupType", "fc-port"};
    // One bad member refuses the whole request. Each item must name one port: ranges, which groups
    // accept, and commas inside an item are invalid. "all" cannot be mixed with ports.
    const std::pair<Texts, std::string> refused[] = {{{"0/1", "all"}, "object: Invalid members"},
                                                     {{"1/1"}, "object: Invalid members"},
                                                     {{"0/4-7"}, "object: Invalid members"},
                                                     {{"0/4,0/5"}, "object: Invalid members"},
                                                     {{"0/1", "0/99"}, "object: Members out of range"},
                                                     {Texts(5000, "0/10"), "object: Members out of range"}};
    for (const auto& [names, error] : refused)
        EXPECT_EQ(create(paused, {ports, {"members", members(names)}}), error);
    EXPECT_EQ(create(paused, {{"groupType", "flow"}, {"members", members({""})}}), "object: Invalid members");
    EXPECT_EQ(create(paused, {ports}), "object: Members are not found");
    EXPECT_EQ(create(paused, {{"groupType", "toaster"}}), "object: group-type not found");
    // Creating pauses members and deleting lets them continue, so 0/5 alone is still paused
    // afterwards. None of the refused requests has left a pause.
    EXPECT_EQ(create(paused, {ports, {"members", members({"0/4", "0/5"})}}), "");
    EXPECT_EQ(remove(paused, {ports, {"members", members({"0/4"})}}), "");
    EXPECT_VALUES(read(paused, {ports}), {"members", "member=0/5"});
    EXPECT_EQ(remove(paused, {{"groupType", "all"}, {"members", members({"all"})}}), "");
    EXPECT_TRUE(list(paused).empty());

    // Builds the instance by hand to send a list without a single item, which differs from a list
    // with one empty name. Errors are left on the instance and are read from there.
    const auto pauseWithout = [&](const char* type) {
        const auto whole = make(paused, {{"groupType", type}, {"members", ""}});
        setMaps(property(&session, *whole, ZORVANT_PAUSECONTINUE_MEMBERS_ID), {});
        MOX_CreateInstance(&session, wwn, whole.get());
        return errorsOf(*whole);
    };
    EXPECT_EQ(pauseWithout("fc-port"), "object: Members are not found");
    // For flows, a list without items means all of them, whereas ports have to be named.
    EXPECT_EQ(pauseWithout("flow"), "");
    EXPECT_VALUES(read(paused, {{"groupType", "flow"}}), {"members", "member=all"});
}

} // namespace
} // namespace mox::test
