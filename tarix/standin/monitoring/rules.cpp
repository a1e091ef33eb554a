// The rules of the monitoring suite, and the checks that a new or changed one has to pass.
#include "tarix/md_systems.h"
#include "tarix/standin/monitoring/calls.h"
#include "tarix/standin/monitoring/store.h"
#include "tarix/standin/monitoring/telemetry_settings.h"

using namespace tarix;
using namespace tarix::md;

namespace {

constexpr int mostUserRules = 500;
constexpr int mostThresholds = 4000;
constexpr int week = 7 * 86'400;

MonitoringStore& store()
{
    return here<MonitoringStore>();
}

bool isRuleOnRule(const QMTRuleRecord& rule)
{
    return atoi(rule.isRuleOnRule) != 0;
}

int checkWhatIsWatched(const QMTRuleRecord& rule)
{
    if (isRuleOnRule(rule))
        return store().rules.contains(rule.monitor) ? 0 : MD_NO_SUCH_RULE;
    if (rule.kind == QMTRuleRecord::THRESHOLD)
        return here<TelemetryCollections>().byName.contains(rule.group) ? 0 : MD_NO_SUCH_COLLECTION;
    const auto group = store().groups.find(rule.group);
    if (group == store().groups.end())
        return MD_NO_SUCH_GROUP;
    const MonitoringSystem* systems = msGetMetaDataUsingEnum(0);
    const bool isKnown = std::any_of(systems, systems + MONITORING_SYSTEMS, [&](const MonitoringSystem& system) {
        return system.name && same(system.name, rule.monitor) && system.groupType == group->second.type;
    });
    return isKnown ? 0 : MD_BAD_MONITOR;
}

int checkFields(const QMTRuleRecord& rule)
{
    if (const int code = checkWhatIsWatched(rule))
        return code;
    if (!md_get_rest_name(rule.timeBase))
        return MD_BAD_TIME_BASE;
    if (!has({"l", "le", "g", "ge", "eq", "ne"}, rule.logicalOperator))
        return MD_BAD_OPERATOR;
    if (!*rule.threshold)
        return MD_BAD_THRESHOLD;
    if (!*rule.actions || !areActions(rule.actions))
        return MD_BAD_ACTION;
    if (*rule.toggleTime && !isNumberWithin(rule.toggleTime, 0, 3600))
        return MD_BAD_OPTIONS;
    bool isSeverity = !*rule.severity || same(rule.severity, "default");
    for (int severity = 1; mdGetActionSeverityStr(severity); severity++)
        isSeverity |= same(rule.severity, mdGetActionSeverityStr(severity));
    return isSeverity ? 0 : MD_BAD_OPTIONS;
}

int checkNew(const QMTRuleRecord& rule)
{
    if (!isName(rule.name) || same(rule.name, MD_NO_RULES))
        return MD_BAD_NAME;
    if (store().rules.contains(rule.name))
        return MD_NAME_TAKEN;
    const auto count = std::ranges::count_if(
        store().rules, [&](const auto& other) { return !other.second.isPredefined && other.second.kind == rule.kind; });
    if (count >= (rule.kind == QMTRuleRecord::THRESHOLD ? mostThresholds : mostUserRules))
        return MD_RULE_LIMIT_REACHED;
    return checkFields(rule);
}

// Severities are stored in capitals, in whatever case they are given.
void tidySeverity(QMTRuleRecord& rule)
{
    for (char& letter : rule.severity)
        letter = toupper(static_cast<unsigned char>(letter));
}

int add(QMTRuleRecord rule)
{
    tidySeverity(rule);
    rule.isPredefined = false;
    const int code = checkNew(rule);
    if (code == 0)
        store().rules[rule.name] = rule;
    return code;
}

QMTRuleRecord withChanges(QMTRuleRecord rule, const QMTRuleRecord& given)
{
    const auto take = [&](auto... fields) {
        ((strcmp(given.*fields, MD_UNCHANGED) == 0 ? void() : put(rule.*fields, given.*fields)), ...);
    };
    using Rule = QMTRuleRecord;
    take(&Rule::actions, &Rule::group, &Rule::monitor, &Rule::timeBase, &Rule::threshold, &Rule::logicalOperator,
         &Rule::toggleTime, &Rule::quietTime, &Rule::severity, &Rule::unquarantineTimeout);
    tidySeverity(rule);
    return rule;
}

bool sameCondition(const QMTRuleRecord& a, const QMTRuleRecord& b)
{
    return same(a.group, b.group) && same(a.monitor, b.monitor) && same(a.timeBase, b.timeBase) &&
           same(a.threshold, b.threshold) && same(a.logicalOperator, b.logicalOperator);
}

bool isInUse(const std::string& name)
{
    return std::ranges::any_of(store().policies, [&](const auto& policy) { return has(policy.second.rules, name); }) ||
           std::ranges::any_of(store().rules, [&](const auto& rule) {
               return isRuleOnRule(rule.second) && rule.second.monitor == name;
           });
}

int withRule(const char* name, auto&& use)
{
    const auto found = store().rules.find(name);
    return found == store().rules.end() ? MD_NO_SUCH_RULE : use(found->second);
}

} // namespace

QMTRuleRecord tarix::monitoringRule(const char* name, const char* group, const char* monitor, const char* timeBase,
                                    const char* threshold, const char* actions)
{
    QMTRuleRecord rule{};
    put(rule.name, name);
    put(rule.group, group);
    put(rule.monitor, monitor);
    put(rule.timeBase, timeBase);
    put(rule.logicalOperator, isdigit(*threshold) ? "g" : "eq");
    put(rule.threshold, threshold);
    put(rule.actions, actions);
    put(rule.severity, "WARNING");
    return rule;
}

std::map<std::string, QMTRuleRecord> tarix::predefinedRules()
{
    std::map<std::string, QMTRuleRecord> rules;
    for (QMTRuleRecord rule : {
             monitoringRule("defALL_PORTSCRC_10", "ALL_PORTS", "CRC", "MIN", "10", "RASLOG,SNMP,EMAIL"),
             monitoringRule("defALL_E_PORTSITW_40", "ALL_E_PORTS", "ITW", "MIN", "40", "RASLOG,FENCE,DECOM"),
             monitoringRule("defALL_F_PORTSUTIL_90", "ALL_F_PORTS", "UTIL", "HOUR", "90", "RASLOG"),
             monitoringRule("defALL_SFPSFP_TEMP_85", "ALL_SFP", "SFP_TEMP", "NONE", "85", "RASLOG,SFP_MARGINAL"),
             monitoringRule("defALL_PSPS_STATE_FAULTY", "ALL_PS", "PS_STATE", "NONE", "FAULTY", "RASLOG,SNMP"),
             monitoringRule("defCHASSISCPU_80", "CHASSIS", "CPU", "NONE", "80", "RASLOG"),
             monitoringRule("defALL_PIDSIT_FLOW_32", "ALL_PIDS", "IT_FLOW", "NONE", "32", "RASLOG"),
         }) {
        rule.isPredefined = true;
        put(rule.defaultActions, rule.actions);
        put(rule.defaultSeverity, rule.severity);
        rules[rule.name] = rule;
    }
    return rules;
}

int md_rule_add(const QMTRuleRecord* rule, int* status)
{
    return change(__func__, status, [&] { return add(*rule); });
}

int md_rule_add_validate(const QMTRuleRecord* rule, int* status, int)
{
    return change(__func__, status, [&] { return checkNew(*rule); });
}

int md_rule_config(const QMTRuleRecord* given, int* status)
{
    return change(__func__, status, [&] {
        return withRule(given->name, [&](QMTRuleRecord& rule) -> int {
            const QMTRuleRecord changed = withChanges(rule, *given);
            if (rule.isPredefined && !sameCondition(rule, changed))
                return MD_PREDEFINED;
            const int code = checkFields(changed);
            if (code == 0)
                rule = changed;
            return code;
        });
    });
}

int md_rule_clone(const QMTRuleRecord* given, int* status)
{
    return change(__func__, status, [&] {
        return withRule(given->name, [&](const QMTRuleRecord& rule) {
            QMTRuleRecord clone = withChanges(rule, *given);
            put(clone.name, given->cloneName);
            return add(clone);
        });
    });
}

int md_rule_delete(const QMTRuleRecord* given, int* status)
{
    return change(__func__, status, [&] {
        return withRule(given->name, [&](const QMTRuleRecord& rule) -> int {
            if (rule.isPredefined)
                return MD_PREDEFINED;
            if (isInUse(given->name))
                return MD_IN_USE;
            store().rules.erase(given->name);
            return 0;
        });
    });
}

int md_get_rule(const char* name, QMTRuleRecord* out)
{
    return answer(__func__, [&] {
        return withRule(name, [&](const QMTRuleRecord& rule) {
            *out = rule;
            leaveUnset(out->reserved4, out->reserved477, out->reserved1003, out->reserved1084, out->reserved1134);
            return 0;
        });
    });
}

char* md_get_all_rule_list(int kind)
{
    return handOut(__func__, [&] {
        Names names;
        for (const auto& [name, rule] : store().rules)
            if (int(rule.kind) == kind)
                names.push_back(name);
        return joinList(names);
    });
}

int isItValidQuietTimeout(const char* seconds)
{
    return !*seconds || isNumberWithin(seconds, 0, 0) || isNumberWithin(seconds, 60, 52 * week);
}

int isItValidUnQuarantineTimeout(const char* seconds)
{
    return !*seconds || isNumberWithin(seconds, 0, week);
}

int isRuleROR(const char* name, int*)
{
    return answer(__func__, [&] { return store().rules.contains(name) && isRuleOnRule(store().rules.at(name)); });
}

int md_config_get_rule_limit(int32_t* limit, const QMTRuleRecord* rule)
{
    return answer(__func__, [&] {
        *limit = rule->kind == QMTRuleRecord::THRESHOLD ? mostThresholds : mostUserRules;
        return 0;
    });
}

int md_dflt_rule_restore(const MdRestoreRequest* request, int, int* status)
{
    return change(__func__, status,
                  [&] { return restore(store().rules, predefinedRules(), request->name, MD_NO_SUCH_RULE); });
}
