// Collections: named sets of members that services and threshold rules watch.
#include "tarix/md_collections.h"
#include "tarix/standin/monitoring/calls.h"
#include "tarix/standin/monitoring/store.h"
#include "tarix/standin/monitoring/telemetry_settings.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"

using namespace tarix;
using namespace tarix::md;

namespace {

using Record = CollectionConfigRecord;

auto& collections()
{
    return here<TelemetryCollections>().byName;
}

// Returns the position of a text in a list, counted from 1. 0 if it is not there.
int codeOf(const Names& texts, const char* text)
{
    const auto found = std::ranges::find_if(texts, [&](const auto& known) { return same(known, text); });
    return found == texts.end() ? 0 : found - texts.begin() + 1;
}

int edit(const char* function, const Record* record, int32_t* status, auto&& apply)
{
    return change(function, status, [&]() -> int {
        const auto found = collections().find(record->name);
        return found == collections().end() ? MD_NO_SUCH_COLLECTION : apply(found->second);
    });
}

const PresetShare share(Stage::Settings, [](Preset) {
    findSwitch(0)->part<TelemetryCollections>().byName["uplinks"] = {.type = 1, .members = {"0", "1"}};
    QMTRuleRecord& rule = findSwitch(0)->part<MonitoringStore>().rules["uplinks_busy"];
    rule = monitoringRule("uplinks_busy", "uplinks", "UTIL", "MIN", "80", "RASLOG");
    rule.kind = QMTRuleRecord::THRESHOLD;
});

const ClassRights rights({"Zorvant_Collection", "Zorvant_Threshold", "Zorvant_PELKRuleRestore",
                          "Zorvant_PELKPolicyRestore"},
                         Context::LogicalSwitch, {{"switchadmin", Access::Modify}, {"operator", Access::Observe}});

} // namespace

int validateCollectionType(const char* text)
{
    return codeOf({"port", "device", "flow"}, text);
}

int validateCollectionServiceType(const char* text)
{
    return codeOf({"monitoring", "streaming", "statistics"}, text);
}

int collection_create(const Record* record, int32_t* status)
{
    return change(__func__, status, [&]() -> int {
        if (!isName(record->name))
            return MD_BAD_NAME;
        if (record->type == 0)
            return MD_BAD_GROUP_TYPE;
        const MonitoringCollection made{record->type,        splitList(record->members), record->services, false,
                                        record->defaultRule, record->granularity,        record->realTime};
        return collections().emplace(record->name, made).second ? 0 : MD_NAME_TAKEN;
    });
}

int collection_delete(const Record* record, int32_t* status)
{
    return edit(__func__, record, status, [&](MonitoringCollection&) -> int {
        for (const auto& [name, rule] : here<MonitoringStore>().rules)
            if (rule.kind == QMTRuleRecord::THRESHOLD && strcmp(rule.group, record->name) == 0)
                return MD_IN_USE;
        collections().erase(record->name);
        return 0;
    });
}

int collection_config_add_member(const Record* record, int32_t* status)
{
    return edit(__func__, record, status, [&](MonitoringCollection& collection) {
        addAll(collection.members, splitList(record->members));
        return 0;
    });
}

int collection_config_delete_member(const Record* record, int32_t* status)
{
    return edit(__func__, record, status, [&](MonitoringCollection& collection) -> int {
        const Names gone = splitList(record->members);
        if (!std::ranges::all_of(gone, [&](const auto& member) { return has(collection.members, member); }))
            return MD_BAD_MEMBERS;
        removeAll(collection.members, gone);
        return 0;
    });
}

int collection_config_update_member(const Record* record, int32_t* status)
{
    return edit(__func__, record, status, [&](MonitoringCollection& collection) {
        collection.members = splitList(record->members);
        return 0;
    });
}

int collection_policy_enable(const Record* record, int32_t* status)
{
    return edit(__func__, record, status, [](MonitoringCollection& collection) {
        collection.policyEnabled = true;
        return 0;
    });
}

int collection_update_attr(const Record* record, int32_t* status)
{
    return edit(__func__, record, status, [&](MonitoringCollection& collection) {
        collection.defaultRule = record->defaultRule;
        collection.granularity = record->granularity;
        collection.realTime = record->realTime;
        return 0;
    });
}

// Also removes the threshold rules, since they belong to collections.
int collection_config_remove_all(int32_t* status)
{
    return answer(__func__, [&] {
        collections().clear();
        std::erase_if(here<MonitoringStore>().rules,
                      [](const auto& rule) { return rule.second.kind == QMTRuleRecord::THRESHOLD; });
        return *status = 0;
    });
}
