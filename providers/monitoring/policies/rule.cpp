// Monitoring rules.
#include "providers/monitoring/policies/classes.h"

#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "platform/switch/switch_records.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/monitoring/actions.h"
#include "providers/monitoring/monitoring_errors.h"
#include "providers/monitoring/monitoring_values.h"
#include "tarix/md_policies.h"
#include "tarix/md_systems.h"

namespace mox {
namespace {

using Rule = QMTRuleRecord;

constexpr Word<> secondsOfUnit[] = {{"sec", 1}, {"min", 60}, {"hour", 3600}, {"day", 86400}};

std::string mox_validateRuleInstance(const ObjectRequest& request)
{
    const auto name = findText(request.instance, ZORVANT_QMTRULE_RULENAME_ID).value_or("");
    if (name.empty())
        refuseObject(request, MOX_MISSING_KEY, "Missing key property: RuleName");
    if (name.size() >= sizeof(Rule::name))
        request.refuse(monitoringError(MD_RULE_NAME_TOO_LONG));
    return std::string(name);
}

template <size_t size>
uint32_t numberIn(const char (&field)[size])
{
    return parseNumber<uint32_t>(textOfField(field)).value_or(0);
}

// ---- Get

struct RuleGet : PropertyGet {
    RuleGet(MOX_Session* session, MOX_Instance& instance, const Rule& rule) : PropertyGet(session, instance), rule(rule)
    {
    }

    bool takes(std::string_view action) const { return hasAction(textOfField(rule.actions), action); }

    const Rule& rule;
};

template <auto field>
void getField(RuleGet& get)
{
    get.value(textOfField(get.rule.*field));
}

void getIsRuleOnRule(RuleGet& get)
{
    get.value(numberIn(get.rule.isRuleOnRule) != 0);
}

void getIsPredefined(RuleGet& get)
{
    get.value(get.rule.isPredefined != 0);
}

void getTimeBase(RuleGet& get)
{
    const std::string name(textOfField(get.rule.timeBase));
    if (const char* shown = get.isRest() ? md_get_rest_name(name.c_str()) : name.c_str())
        get.value(shown);
}

void getToggleTime(RuleGet& get)
{
    get.isRest() && !get.takes("TOGGLE") ? get.unsupported() : get.value(numberIn(get.rule.toggleTime));
}

void getQuietTime(RuleGet& get)
{
    textOfField(get.rule.monitor) == "IT_FLOW" ? get.unsupported() : get.value(numberIn(get.rule.quietTime));
}

void getSeverity(RuleGet& get)
{
    const auto severity = textOfField(get.rule.severity);
    get.isRest() ? get.value(strToLowerCase(severity)) : get.value(severity);
}

void getTimeoutText(RuleGet& get)
{
    const auto timeout = textOfField(get.rule.unquarantineTimeout);
    get.isRest() && timeout.empty() ? get.unsupported() : get.value(timeout);
}

void getTimeout(RuleGet& get)
{
    get.isRest() && !get.takes("UNQUAR") ? get.unsupported() : get.value(numberIn(get.rule.unquarantineTimeout));
}

// ---- Create and Set

struct RuleSet : PropertySet {
    RuleSet(MOX_Session* session, MOX_Instance* instance, int32_t opcode) : PropertySet(session, *instance, opcode)
    {
        copyText(rule.name, mox_validateRuleInstance(*this));
    }

    bool creates() const { return opcode == MOX_OP_CREATE; }

    void require(bool condition, int32_t code) const
    {
        if (!condition)
            refuse(monitoringError(code));
    }

    // Reports the library's result before its status word, since the client sees the first error.
    MOX_Result send(const auto& call) const
    {
        int status = 0;
        const int answer = call(&rule, &status);
        for (const int code : {answer, status}) {
            if (code != 0)
                reportFirst(*this, opcode == MOX_OP_SET ? monitoringErrorOrWarning(code) : monitoringError(code));
        }
        return success();
    }

    Rule rule{};
    std::optional<bool> isRuleOnRule;
    bool adds = true; // false if the rule is only to be validated
    bool hasTimeout = false;
    std::optional<int32_t> timeoutUnit; // in seconds; -1 for an unknown unit
    bool clearsTimeout = false;
    bool clearsQuietTime = false;
    bool clones = false;
};

template <auto field>
void setField(RuleSet& set)
{
    putField(set, set.rule.*field, set.text());
}

template <auto field>
void setSeconds(RuleSet& set)
{
    copyText(set.rule.*field, std::to_string(static_cast<int32_t>(set.integer())));
}

void setIsRuleOnRule(RuleSet& set)
{
    if (set.creates() || set.descriptor().index == QMTRULE_ISITRORRULE)
        set.isRuleOnRule = set.integer() != 0;
}

void setTimeBase(RuleSet& set)
{
    const std::string given(set.text());
    const char* name = set.isRest() ? mdGetMdTbName(given.c_str()) : given.c_str();
    putField(set, set.rule.timeBase, name ? name : "");
}

void setActionList(RuleSet& set)
{
    const auto actions = mox_formActionString(set, *set.property);
    set.require(actions.has_value(), MD_BAD_ACTION_ENTRY);
    copyText(set.rule.actions, *actions);
}

void setSeverity(RuleSet& set)
{
    if (!set.text().empty())
        putField(set, set.rule.severity, set.text());
}

void setTimeout(RuleSet& set)
{
    const auto text =
        set.descriptor().index == QMTRULE_UQTTIME ? std::string(set.text()) : std::to_string(set.integer());
    putField(set, set.rule.unquarantineTimeout, text, MD_BAD_UNQUARANTINE_TIMEOUT);
    set.hasTimeout = true;
}

void setTimeoutUnit(RuleSet& set)
{
    if (!set.text().empty())
        set.timeoutUnit = valueOfWord(secondsOfUnit, set.text(), Match::AnyCase).value_or(-1);
}

void setQuietTimeClear(RuleSet& set)
{
    if (set.creates())
        return;
    if (!set.integer() && (set.isRest() || set.descriptor().index == QMTRULE_QUIETTIMECLEAR))
        set.refuse(monitoringRefusal("Unknown value for quiet-time-clear"));
    set.clearsQuietTime = set.integer() != 0;
}

void setCloneName(RuleSet& set)
{
    set.clones = !set.creates();
    if (set.clones)
        putField(set, set.rule.cloneName, set.text(), MD_RULE_NAME_TOO_LONG);
}

// Converts the timeout to seconds. A new rule without one gets 0; in a Set, a unit without a timeout changes nothing.
// Returns false for an unknown unit, and for a timeout that is not a number or too large.
bool applyTimeoutUnit(RuleSet& set)
{
    if (!set.timeoutUnit || (!set.hasTimeout && !set.creates()))
        return true;
    if (set.timeoutUnit == -1)
        return false;
    const auto text = textOfField(set.rule.unquarantineTimeout);
    const auto count = set.hasTimeout && !text.empty() ? parseNumber<uint32_t>(text) : 0;
    const int64_t seconds = int64_t{count.value_or(0)} * *set.timeoutUnit;
    copyText(set.rule.unquarantineTimeout, std::to_string(seconds));
    return count && seconds == static_cast<int32_t>(seconds);
}

void dropZeroQuietTime(Rule& rule)
{
    if (textOfField(rule.quietTime) == "0")
        copyText(rule.quietTime, "");
}

constexpr PropertyRule<RuleGet, RuleSet> rules[] = {
    {QMTRULE_RULENAME, getField<&Rule::name>},
    {QMTRULE_ISRORRULE, getIsRuleOnRule, setIsRuleOnRule},
    {QMTRULE_ISITRORRULE, getIsRuleOnRule, setIsRuleOnRule},
    {QMTRULE_MONITOR, getField<&Rule::monitor>, setField<&Rule::monitor>},
    {QMTRULE_TIMEBASE, getTimeBase, setTimeBase},
    {QMTRULE_OPSNAME, getField<&Rule::logicalOperator>, setField<&Rule::logicalOperator>},
    {QMTRULE_OPSVALUE, getField<&Rule::threshold>, setField<&Rule::threshold>},
    {QMTRULE_GROUPNAME, getField<&Rule::group>, setField<&Rule::group>},
    {QMTRULE_ACTION, [](RuleGet& get) { get.value(*get.rule.actions ? textOfField(get.rule.actions) : "none"); },
     setField<&Rule::actions>},
    {QMTRULE_ACTIONSLIST, [](RuleGet& get) { mox_printActionValue(get, textOfField(get.rule.actions)); },
     setActionList},
    {QMTRULE_DFLTACTIONSLIST, leaveOut},
    {QMTRULE_ISDEFAULT, getIsPredefined},
    {QMTRULE_ISITDEFAULT, getIsPredefined},
    {QMTRULE_VALIDATEFLAG, [](RuleGet& get) { get.value(true); }, [](RuleSet& set) { set.adds = set.integer() != 0; }},
    {QMTRULE_TOGGLETIME, getToggleTime, setSeconds<&Rule::toggleTime>},
    {QMTRULE_QUIETTIME, getQuietTime, setSeconds<&Rule::quietTime>},
    {QMTRULE_SEVERITY, getSeverity, setSeverity},
    {QMTRULE_DFLTSEVERITY, leaveOut},
    {QMTRULE_UQTTIME, getTimeoutText, setTimeout},
    {QMTRULE_UQTTIMEV2, getTimeout, setTimeout},
    {QMTRULE_UQTUNIT, [](RuleGet& get) { get.takes("UNQUAR") ? get.value("sec") : get.unsupported(); }, setTimeoutUnit},
    {QMTRULE_UQRTCLEAR, leaveOut, [](RuleSet& set) { set.clearsTimeout = set.integer() != 0; }},
    {QMTRULE_QUIETTIMECLEAR, nullptr, setQuietTimeClear},
    {QMTRULE_QTCLEAR, leaveOut, setQuietTimeClear},
    {QMTRULE_CLONERULENAME, nullptr, setCloneName},
};

MOX_Result mox_FillRuleData(MOX_Session* session, MOX_Instance& instance, const Rule& rule)
{
    RuleGet get(session, instance, rule);
    return getProperties(get, rules);
}

} // namespace

MOX_Result mox_GetQMTRuleInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    Rule rule{};
    if (const int code = md_get_rule(mox_validateRuleInstance(request).c_str(), &rule))
        request.refuse(monitoringError(code));
    return mox_FillRuleData(session, *instance, rule);
}

MOX_Result mox_EnumerateQMTRuleInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                         MOX_InstanceList* out)
{
    *out = nullptr;
    const auto wwn = switchWwn();
    const auto names = splitList(takeText(md_get_all_rule_list(Rule::POLICY_RULE)).value_or(""));
    if (names.empty())
        return failure(MOX_FAILED, "Empty rule list");
    RowWriter rows(session, wwn.data(), ZORVANT_QMTRULE_ID, out);
    bool isAnyRead = false;
    int unread = 0;
    for (const auto& name : names) {
        Rule rule{};
        if (const int code = md_get_rule(name.c_str(), &rule)) {
            if (code != MD_NO_SUCH_RULE) // deleted since the list was read
                unread = code;
            continue;
        }
        check(mox_FillRuleData(session, rows.next(), rule));
        rows.write();
        isAnyRead = true;
    }
    if (!isAnyRead && unread != 0)
        return ListBuilder(session, id, wwn.data(), out).error(monitoringError(unread), MOX_OP_ENUMERATE_INSTANCES);
    rows.finish();
    return success();
}

MOX_Result mox_CreateQMTRuleInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    RuleSet set(session, instance, MOX_OP_CREATE);
    auto& rule = set.rule;
    check(setProperties(set, rules));
    const bool isTimeout = applyTimeoutUnit(set);
    if (set.isRuleOnRule == true)
        copyText(rule.isRuleOnRule, "1");

    set.require(*rule.actions, MD_BAD_ACTION);
    set.require(*rule.monitor, MD_BAD_MONITOR);
    set.require(*rule.logicalOperator, MD_BAD_OPERATOR);
    set.require(*rule.isRuleOnRule || *rule.group, MD_BAD_GROUP);
    set.require(*rule.threshold, MD_BAD_THRESHOLD);
    set.require(*rule.timeBase, MD_BAD_TIME_BASE);
    set.require(!*rule.quietTime || isItValidQuietTimeout(rule.quietTime), MD_BAD_QUIET_TIME);
    dropZeroQuietTime(rule);
    set.require(isTimeout && (!*rule.unquarantineTimeout || isItValidUnQuarantineTimeout(rule.unquarantineTimeout)),
                MD_BAD_UNQUARANTINE_TIMEOUT);

    rule.marker = 1;
    copyText(rule.libraryText, "0");
    if (set.adds)
        return set.send(md_rule_add);
    return set.send([](const Rule* record, int* status) { return md_rule_add_validate(record, status, 0); });
}

MOX_Result mox_SetQMTRuleInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    RuleSet set(session, instance, MOX_OP_SET);
    auto& rule = set.rule;
    rule.marker = 1;
    const auto leaveUnchanged = [](auto&... fields) { (copyText(fields, MD_UNCHANGED), ...); };
    leaveUnchanged(rule.actions, rule.group, rule.monitor, rule.timeBase, rule.threshold, rule.logicalOperator,
                   rule.libraryText, rule.toggleTime, rule.quietTime, rule.severity, rule.unquarantineTimeout);
    const WithoutValuesAsRead edited(set, {{&ZORVANT_QMTRULE_ACTION_ID, &ZORVANT_QMTRULE_ACTIONSLIST_ID},
                                           {{&ZORVANT_QMTRULE_UQTUNIT_ID}, // shown only for rules that end a quarantine
                                            {&ZORVANT_QMTRULE_ACTION_ID, &ZORVANT_QMTRULE_ACTIONSLIST_ID},
                                            Setting::ThisSetting},
                                           &ZORVANT_QMTRULE_QUIETTIMECLEAR_ID,
                                           &ZORVANT_QMTRULE_QTCLEAR_ID,
                                           &ZORVANT_QMTRULE_CLONERULENAME_ID});
    const bool hasNewUnit = find(*instance, ZORVANT_QMTRULE_UQTUNIT_ID); // for the timeout, even if that is as read
    const bool clears = findInteger(*instance, ZORVANT_QMTRULE_UQRTCLEAR_ID).value_or(0);
    const Setting timeout({&ZORVANT_QMTRULE_UQTTIME_ID, &ZORVANT_QMTRULE_UQTTIMEV2_ID},
                          {clears ? &ZORVANT_QMTRULE_UQRTCLEAR_ID : nullptr}, Setting::LaterInRequest, hasNewUnit);
    const WithoutValuesAsRead editedTimeout(set, {timeout});
    check(setProperties(set, rules));

    int status = 0;
    if (set.isRuleOnRule && *set.isRuleOnRule != (isRuleROR(rule.name, &status) != 0))
        set.refuse(MOX_INVALID_PARAMETER, "Invalid value specified in request (is-rule-on-rule)");
    set.require(!set.clearsTimeout || !(set.hasTimeout || set.timeoutUnit), MD_TIMEOUT_WITH_CLEAR);
    if (set.clearsQuietTime)
        copyText(rule.quietTime, "");
    dropZeroQuietTime(rule);
    set.require(applyTimeoutUnit(set), MD_BAD_UNQUARANTINE_TIMEOUT);
    if (set.clearsTimeout)
        copyText(rule.unquarantineTimeout, "");

    const auto isUnchanged = [](std::string_view field) { return field == MD_UNCHANGED; };
    set.require(isUnchanged(rule.unquarantineTimeout) || isItValidUnQuarantineTimeout(rule.unquarantineTimeout),
                MD_BAD_UNQUARANTINE_TIMEOUT);
    set.require(isUnchanged(rule.quietTime) || isItValidQuietTimeout(rule.quietTime), MD_BAD_QUIET_TIME);
    return set.send(set.clones ? md_rule_clone : md_rule_config);
}

MOX_Result mox_DeleteQMTRuleInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const RuleSet set(session, instance, MOX_OP_DELETE);
    isItValidHttpRequest(set, {QMTRULE_RULENAME});
    return set.send(md_rule_delete);
}

} // namespace mox
