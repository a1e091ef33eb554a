// The policies of the monitoring suite: the rules that each one has, and the one that is active.
#include "tarix/standin/monitoring/calls.h"
#include "tarix/standin/monitoring/store.h"

using namespace tarix;
using namespace tarix::md;

namespace {

// Carries out the calls that create, change, enable, copy, delete and list monitoring policies,
// all on the policies in the shared store. A policy is a list of rule names; new and copied ones
// pass through add, changed ones through configure, and both use checkRules before they write.
// Predefined policies are also kept as a fixed table, against which changes are judged and losses
// are computed. The active policy is stored by name, so deletion has to refuse the one in use.
constexpr int mostUserPolicies = 20;
constexpr size_t mostRulesInPolicy = 550;

MonitoringStore& store()
{
    return here<MonitoringStore>();
}

// Returns a pointer into the store, so configure can write through it. It must not be used after
// that policy is erased.
MonitoringPolicy* findPolicy(const char* name)
{
    const auto found = store().policies.find(name);
    return found == store().policies.end() ? nullptr : &found->second;
}

// MD_NO_RULES is a marker for an empty list, so it must not be split as if it were a rule name.
Names rulesOf(const QMTPolicyRecord& record)
{
    Names rules;
    if (strcmp(record.rules, MD_NO_RULES) != 0)
        addAll(rules, splitList(record.rules));
    return rules;
}

// Exactly 550 rules pass and 551 do not. An empty list is valid, since there is nothing to look
// up.
int checkRules(const Names& rules)
{
    if (rules.size() > mostRulesInPolicy)
        return MD_LIMIT_REACHED;
    return std::ranges::all_of(rules, [](const auto& rule) { return store().rules.contains(rule); }) ? 0
                                                                                                     : MD_NO_SUCH_RULE;
}

int add(const char* name, const Names& rules)
{
    if (!isName(name))
        return MD_BAD_NAME;
    if (findPolicy(name))
        return MD_NAME_TAKEN;
    // Predefined policies do not count. With 19 user policies one more fits; with 20 the call is
    // refused.
    if (std::ranges::count_if(store().policies, [](const auto& policy) { return !policy.second.isPredefined; }) >=
        mostUserPolicies)
        return MD_LIMIT_REACHED;
    const int code = checkRules(rules);
    // The policy is written only after all the checks, so a refused call leaves no partial entry.
    if (code == 0)
        store().policies[name] = {rules};
    return code;
}

// Changes the rules of a policy. A predefined policy can lose its rules and get them back, but takes no others.
int configure(const QMTPolicyRecord& record)
{
    MonitoringPolicy* policy = findPolicy(record.name);
    if (!policy)
        return MD_NO_SUCH_POLICY;
    const Names given = rulesOf(record);
    // Replacing starts from an empty list and adding from the present one, so both can share
    // addAll below. This is a copy; the policy itself changes only at the end.
    Names rules = record.operation == QMTPolicyRecord::REPLACE_RULES ? Names() : policy->rules;
    if (record.operation != QMTPolicyRecord::REMOVE_RULES)
        addAll(rules, given);
    else if (std::ranges::all_of(given, [&](const auto& rule) { return has(rules, rule); }))
        removeAll(rules, given);
    else
        return MD_NO_SUCH_RULE;
    // Checks the resulting list, not just the given rules, so the limit applies to the old and new
    // rules together.
    if (const int code = checkRules(rules))
        return code;
    if (policy->isPredefined) {
        // What is left after taking out the original rules did not belong to the policy. For
        // dflt_base_policy, dropping one of its two rules leaves nothing foreign and is accepted,
        // while adding defALL_PORTSCRC_10 is refused. The policy that is always active refuses any
        // change that gets this far.
        Names foreign = rules;
        removeAll(foreign, predefinedPolicies()[record.name].rules);
        if (!foreign.empty() || same(record.name, MD_ALWAYS_ACTIVE_POLICY))
            return MD_PREDEFINED;
    }
    policy->rules = rules;
    return 0;
}

} // namespace

// Builds a new map on each call, so callers can index or alter the result without touching the
// store.
std::map<std::string, MonitoringPolicy> tarix::predefinedPolicies()
{
    return {
        {MD_ALWAYS_ACTIVE_POLICY, {{"defCHASSISCPU_80", "defALL_PIDSIT_FLOW_32"}, true}},
        {"dflt_base_policy", {{"defALL_PSPS_STATE_FAULTY", "defALL_SFPSFP_TEMP_85"}, true}},
        {"dflt_moderate_policy",
         {{"defALL_PSPS_STATE_FAULTY", "defALL_SFPSFP_TEMP_85", "defALL_PORTSCRC_10", "defALL_E_PORTSITW_40",
           "defALL_F_PORTSUTIL_90"},
          true}},
    };
}

int md_config_is_policy_present(const char* name, const QMTPolicyRecord*)
{
    return answer(__func__, [&] { return findPolicy(name) != nullptr; });
}

int md_policy_create(const QMTPolicyRecord* record, int* status)
{
    return change(__func__, status, [&] { return add(record->name, rulesOf(*record)); });
}

int md_policy_config(const QMTPolicyRecord* record, int* status)
{
    return change(__func__, status, [&] { return configure(*record); });
}

int md_policy_enable(const QMTPolicyRecord* record, int* status)
{
    return change(__func__, status, [&]() -> int {
        if (!findPolicy(record->name))
            return MD_NO_SUCH_POLICY;
        // This policy applies beside the chosen one, as md_policy_get_active_rl shows, so it
        // cannot be made the chosen one itself.
        if (same(record->name, MD_ALWAYS_ACTIVE_POLICY))
            return MD_NOTHING_TO_CHANGE;
        store().activePolicy = record->name;
        return 0;
    });
}

int md_policy_clone(const QMTPolicyRecord* record, int* status)
{
    return change(__func__, status, [&] {
        const MonitoringPolicy* source = findPolicy(record->source);
        // Copies only the rules. The copy of a predefined policy is a user policy, subject to the
        // limits in add.
        return source ? add(record->name, source->rules) : MD_NO_SUCH_POLICY;
    });
}

int md_policy_delete(const QMTPolicyRecord* record, int* status)
{
    return change(__func__, status, [&]() -> int {
        const MonitoringPolicy* policy = findPolicy(record->name);
        if (!policy)
            return MD_NO_SUCH_POLICY;
        if (policy->isPredefined)
            return MD_PREDEFINED;
        // Erasing it would leave activePolicy naming a policy that findPolicy cannot find.
        if (store().activePolicy == record->name)
            return MD_IN_USE;
        store().policies.erase(record->name);
        return 0;
    });
}

char* md_config_get_active_policy(int*)
{
    return handOut(__func__, [] { return unlessEmpty(store().activePolicy); });
}

// A rule counts as unmonitored while its static group has no members.
int md_policy_get_active_rl(QMTActiveRuleLists* out)
{
    return answer(__func__, [&]() -> int {
        const MonitoringPolicy* active = findPolicy(store().activePolicy.c_str());
        if (!active)
            return MD_NO_SUCH_POLICY;
        Names unmonitored;
        for (const auto& name : active->rules) {
            // The lookup with at() relies on every rule of a policy being in the store, which
            // checkRules ensures for changes made here. A rule whose group is not in the store is
            // not listed as unmonitored.
            const auto group = store().groups.find(store().rules.at(name).group);
            if (group != store().groups.end() && group->second.feature == QMTGroupRecord::STATIC &&
                group->second.members.empty())
                unmonitored.push_back(name);
        }
        // Has to come before the two lists are put in, since it covers the whole record.
        leaveUnset(*out);
        put(out->unmonitored, joinList(unmonitored));
        put(out->system, joinList(store().policies.at(MD_ALWAYS_ACTIVE_POLICY).rules));
        return 0;
    });
}

char* md_get_policy_rule_list(const char* name, int)
{
    return handOut(__func__, [&] {
        const MonitoringPolicy* policy = findPolicy(name);
        // Keeps two cases apart: an unknown policy gives no value, while a policy without rules
        // gives the joined empty list.
        return policy ? std::optional(joinList(policy->rules)) : std::nullopt;
    });
}

char* md_config_get_deleted_rule_list_per_dflt_policy(const char* name, int*)
{
    return handOut(__func__, [&] {
        // Takes the original rules and removes those still present. For a name that is not
        // predefined, the lookup adds an empty entry to the temporary map, so nothing counts as
        // deleted.
        Names deleted = predefinedPolicies()[name].rules;
        if (const MonitoringPolicy* policy = findPolicy(name))
            removeAll(deleted, policy->rules);
        return unlessEmpty(joinList(deleted));
    });
}

int md_is_dflt_policy(const char* name, int)
{
    return answer(__func__, [&] { return findPolicy(name) && findPolicy(name)->isPredefined; });
}

char* md_get_all_policies(int)
{
    return handOut(__func__, [] {
        Names names;
        for (const auto& [name, policy] : store().policies)
            names.push_back(name);
        return joinList(names);
    });
}

int md_dflt_policy_restore(const MdRestoreRequest* request, int, int* status)
{
    // Uses the same table that configure compares with, so a restored policy has no foreign rules.
    return change(__func__, status,
                  [&] { return restore(store().policies, predefinedPolicies(), request->name, MD_NO_SUCH_POLICY); });
}
