// Threshold rules: a measure of a collection, the threshold for it, and the actions when it is crossed.
#include <mox/monitoring.h>

#include "core/kit/list_values.h"
#include "platform/text/comma_lists.h"
#include "providers/monitoring/collections/answer.h"
#include "providers/monitoring/collections/classes.h"
#include "tarix/md_policies.h"

namespace mox {
namespace {

using namespace monitoring;
using Rule = QMTRuleRecord;

constexpr size_t longestActions = 139;
constexpr int32_t usualRuleLimit = 4000;
constexpr char missingName[] = "Missing Threshold name";
constexpr char missingKey[] = "Missing key property: RuleName";

[[noreturn]] void refuseLength(const ObjectRequest& request, const MOX_PropertyDesc& descriptor)
{
    request.refuse(MOX_INVALID_PARAMETER, format("Maximum length of %s is exceeded", descriptor.name));
}

// Starts the library's record for a request, with the name of the object's rule.
Rule mox_validateThresholdInstance(const ObjectRequest& request, const char* missing)
{
    Rule rule{};
    if (!copyText(rule.name, requiredKeyText(request, ZORVANT_THRESHOLD_THRESHOLDNAME_ID, missing)))
        refuseLength(request, ZORVANT_THRESHOLD_THRESHOLDNAME_ID);
    rule.kind = Rule::THRESHOLD;
    rule.marker = rule.thresholdMarker = 1;
    return rule;
}

void takeProperties(const ObjectRequest& request, Rule& rule)
{
    const auto take = [&](const MOX_PropertyDesc& descriptor, auto& field) {
        const auto* given = find(request.instance, descriptor);
        if (given && !copyText(field, textOf(*given)))
            refuseLength(request, descriptor);
    };
    take(ZORVANT_THRESHOLD_COLLECTION_ID, rule.group);
    take(ZORVANT_THRESHOLD_MONITOR_ID, rule.monitor);
    take(ZORVANT_THRESHOLD_TIMEBASE_ID, rule.timeBase);
    take(ZORVANT_THRESHOLD_OPSNAME_ID, rule.logicalOperator);
    take(ZORVANT_THRESHOLD_OPSVALUE_ID, rule.threshold);
    if (const auto* given = find(request.instance, ZORVANT_THRESHOLD_ACTION_ID)) {
        const auto actions = joinList(listedTexts(*given));
        if (actions.size() > longestActions)
            refuseLength(request, ZORVANT_THRESHOLD_ACTION_ID);
        copyText(rule.actions, actions);
    }
    copyText(rule.libraryText, "0");
}

mox_obj_err_t ruleError(int32_t code, const Rule& rule)
{
    if (code != MD_RULE_LIMIT_REACHED)
        return wordyError(code);
    int32_t limit = 0;
    bestEffort(md_config_get_rule_limit(&limit, &rule));
    return wordyError(code, limit != 0 ? &limit : &usualRuleLimit);
}

MOX_Result send(const ObjectRequest& request, const Rule& rule, int (*call)(const Rule*, int*))
{
    int status = 0;
    const int result = call(&rule, &status);
    if (const int32_t code = codeOfAnswer(result, status))
        request.reportOperation(ruleError(code, rule));
    return success();
}

constexpr FillRule<Rule> rules[] = {
    {THRESHOLD_COLLECTION, getText<&Rule::group>},
    {THRESHOLD_THRESHOLDNAME, getText<&Rule::name>},
    {THRESHOLD_MONITOR, getText<&Rule::monitor>},
    {THRESHOLD_TIMEBASE, getText<&Rule::timeBase>},
    {THRESHOLD_OPSNAME, getText<&Rule::logicalOperator>},
    {THRESHOLD_OPSVALUE, getText<&Rule::threshold>},
    {THRESHOLD_ACTION, [](auto& get) { get.texts(splitList(textOfField(get.from.actions))); }},
};

// Fills in the rule's data. If the rule cannot be read, reports an error of the operation and returns false.
bool mox_FillThresholdData(const ObjectRequest& request, const char* name)
{
    Rule rule{};
    if (const int code = md_get_rule(name, &rule)) {
        request.reportOperation(ruleError(code, rule));
        return false;
    }
    check(fillFrom(request.session, request.instance, rule, rules));
    return true;
}

MOX_Result listThresholds(MOX_Session* session, MOX_InstanceList* out)
{
    if (!session)
        return failure(MOX_INVALID_PARAMETER, "Input NULL");
    ListBuilder list(session, &ZORVANT_THRESHOLD_ID, out);
    const auto names = splitList(takeText(md_get_all_rule_list(Rule::THRESHOLD)).value_or(""));
    if (names.empty())
        return failure(MOX_FAILED, "Empty rule list");
    for (const auto& name : names) {
        const ObjectRequest request(session, list.add(), MOX_OP_ENUMERATE_INSTANCES);
        if (!mox_FillThresholdData(request, name.c_str()))
            return list.error(request.instance.operationError, request.opcode);
    }
    return list.finish(IfNone::NullList);
}

} // namespace

MOX_Result mox_CreateThresholdInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    auto rule = mox_validateThresholdInstance(request, missingName);
    takeProperties(request, rule);
    rule.changesPolicy = 1;
    if (findInteger(*instance, ZORVANT_THRESHOLD_VALIDATEFLAG_ID) == 0)
        return send(request, rule,
                    [](const Rule* tried, int* status) { return md_rule_add_validate(tried, status, 0); });
    return send(request, rule, md_rule_add);
}

MOX_Result mox_SetThresholdInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    auto rule = mox_validateThresholdInstance(request, missingKey);
    const auto keep = [](auto&... fields) { (copyText(fields, MD_UNCHANGED), ...); };
    keep(rule.group, rule.monitor, rule.timeBase, rule.threshold, rule.logicalOperator, rule.actions, rule.toggleTime,
         rule.quietTime, rule.severity, rule.unquarantineTimeout);
    takeProperties(request, rule);
    return send(request, rule, md_rule_config);
}

MOX_Result mox_DeleteThresholdInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    auto rule = mox_validateThresholdInstance(request, missingName);
    rule.leavesPolicy = rule.changesPolicy = 1;
    return send(request, rule, md_rule_delete);
}

} // namespace mox

MOX_Result mox_GetThresholdInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    using namespace mox;
    return guarded([&] {
        const ObjectRequest request(session, requiredObject(session, instance, noInput), MOX_OP_GET);
        mox_FillThresholdData(request, mox_validateThresholdInstance(request, missingKey).name);
        return success();
    });
}

MOX_Result mox_EnumerateThresholdInstances(MOX_Session* session, const MOX_ClassId*, const uint8_t*,
                                           MOX_InstanceList* out)
{
    return mox::guarded([&] { return mox::listThresholds(session, out); });
}
