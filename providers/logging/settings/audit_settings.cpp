// Zorvant_AuditCfg: what is audited.
#include "core/kit/list_values.h"
#include "platform/application_error.h"
#include "platform/events.h"
#include "platform/text/comma_lists.h"
#include "providers/logging/log_administration.h"
#include "providers/logging/settings/classes.h"

namespace mox {

using namespace logging;

namespace {

constexpr char invalidValue[] = "Invalid Value";
constexpr char severityNotSet[] = "Cannot set severity, VYX error.";
constexpr char classesNotSet[] = "Cannot set class, VYX error.";

enum AuditEvent : uint32_t { ENABLED = 0x410011, DISABLED = 0x410012, CLASSES_CHANGED = 0x410013 };

AuditConfiguration readConfiguration()
{
    AuditConfiguration configuration{};
    if (audit_get_cfg(&configuration) < 0)
        fail(-1, "Failed to get audit config");
    return configuration;
}

struct AuditGet : PropertyGet {
    using PropertyGet::PropertyGet;
    const AuditConfiguration audit = readConfiguration();
};

bool isSeverity(int64_t number)
{
    return number >= RAS_CRITICAL && number <= RAS_INFO;
}

// Returns whether a call succeeded. Reports an error if its status is negative.
bool accepted(PropertySet& set, int status, const char* otherwise)
{
    if (status < 0)
        set.report(applicationError(status, otherwise));
    return status >= 0;
}

// ---- Plain sessions

std::vector<int64_t> classNumbers(const AuditConfiguration& audit)
{
    std::vector<int64_t> numbers;
    for (int number = AUDIT_ZONE; number <= AUDIT_RAS; ++number) {
        if (audit.classes >> number & 1)
            numbers.push_back(number);
    }
    return numbers;
}

void setClassNumbers(PropertySet& set)
{
    constexpr size_t longestList = 31;
    std::vector<std::string> numbers;
    if (const auto& given = set.property->value.numbers;
        set.descriptor().type == mox_ptype_uint8_array && given.items) {
        for (const uint8_t number : std::span(static_cast<const uint8_t*>(given.items), std::max(given.count, 0)))
            numbers.push_back(std::to_string(number));
    }
    const auto list = joinListWithin(numbers, longestList);
    int state = 0;
    const int answer = list ? audit_class_check(list->c_str(), &state) : AUDIT_CLASS_INVALID;
    if (answer == AUDIT_CLASS_INVALID || answer == AUDIT_CLASS_REPEATED)
        accepted(set, answer, answer == AUDIT_CLASS_INVALID ? "Invalid value" : "Duplicate class");
    else if (accepted(set, audit_class_set(list->c_str()), classesNotSet))
        raiseEvent(CLASSES_CHANGED, list->c_str());
}

void setSeverityNumber(PropertySet& set)
{
    if (isSeverity(set.integer()))
        accepted(set, audit_set_severity(static_cast<int>(set.integer())), severityNotSet);
    else
        accepted(set, -1, "Cannot set severity, invalid value.");
}

void setState(PropertySet& set)
{
    const bool on = set.integer() != 0;
    if (accepted(set, audit_filter_state(on), on ? "Cannot enable, VYX error." : "Cannot disable, VYX error."))
        raiseEvent(on ? ENABLED : DISABLED);
}

void getState(AuditGet& get)
{
    get.value(get.audit.enabled != 0);
}

constexpr PropertyRule<AuditGet> plainRules[] = {
    {AUDITCFG_STATE, getState, setState},
    {AUDITCFG_CLASS, [](AuditGet& get) { get.integers(classNumbers(get.audit)); }, setClassNumbers},
    {AUDITCFG_SEVERITY, [](AuditGet& get) { get.value(isSeverity(get.audit.severity) ? get.audit.severity : 0); },
     setSeverityNumber},
};

// ---- REST sessions

std::vector<MapEntry> classEntries(const AuditConfiguration& audit, const char* id)
{
    std::vector<MapEntry> entries;
    for (const auto& [word, number] : auditClassWords) {
        if (audit.classes >> number & 1)
            entries.push_back({id, word});
    }
    return entries;
}

// Changes the classes that have words. The others stay as they are.
void setClassWords(PropertySet& set)
{
    const auto before = classNumbers(readConfiguration());
    std::vector<std::string> numbers;
    for (const auto& word : listedTexts(*set.property)) {
        const auto number = valueOfWord(auditClassWords, word);
        if (!number)
            fail(MOX_INVALID_PARAMETER, invalidValue);
        if (const auto digit = std::to_string(*number); !std::ranges::count(numbers, digit))
            numbers.push_back(digit);
    }
    if (numbers.empty())
        fail(MOX_INVALID_PARAMETER, invalidValue);
    for (const auto number : before) {
        if (!wordOfValue(auditClassWords, static_cast<int>(number)))
            numbers.push_back(std::to_string(number));
    }
    accepted(set, audit_class_set(joinList(numbers).c_str()), classesNotSet);
}

void getSeverityWord(AuditGet& get)
{
    if (const char* word = wordOfValue(severityWords, get.audit.severity))
        get.value(word);
}

void setSeverityWord(PropertySet& set)
{
    const auto severity = valueOfWord(severityWords, set.text(), Match::LeadingAnyCase);
    if (!severity)
        fail(MOX_INVALID_PARAMETER, invalidValue);
    accepted(set, audit_set_severity(static_cast<int>(*severity)), severityNotSet);
}

constexpr PropertyRule<AuditGet> restRules[] = {
    {AUDITCFG_AUDITENABLED, getState,
     [](PropertySet& set) {
         accepted(set, audit_filter_state(set.integer() == 1), "Cannot change state, VYX error.");
     }},
    {AUDITCFG_SEVERITYLEVEL, getSeverityWord, setSeverityWord},
    {AUDITCFG_FILTERCLASS, [](AuditGet& get) { get.maps(classEntries(get.audit, "filter-class")); }, setClassWords},
};

} // namespace

} // namespace mox

MOX_Result mox::mox_GetAuditCfgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    openEventLog();
    AuditGet get(session, *instance);
    return getProperties(get, get.isRest() ? restRules : plainRules);
}

MOX_Result mox::mox_SetAuditCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    openEventLog();
    PropertySet set(session, *instance);
    // setProperties skips keys, but the keys of this class are settings too.
    for (const auto& given : instance->properties) {
        set.property = given.get();
        if (const auto* rule = findRule(set.isRest() ? restRules : plainRules, given->id->index))
            rule->set(set);
    }
    return success();
}

MOX_Result mox::mox_EnumerateAuditcfgKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                          MOX_InstanceList* out)
{
    if (!isRestSession(session))
        return failure(MOX_NO_RESOURCES);
    return enumerateOne(session, id, targetWwn, out, [&](MOX_Instance& object) {
        AuditConfiguration audit{};
        if (audit_get_cfg(&audit) < 0)
            fail(MOX_NO_RESPONSE_FILE);
        if (!isSeverity(audit.severity))
            fail(MOX_INVALID_PARAMETER, invalidValue);
        set(session, object, ZORVANT_AUDITCFG_AUDITENABLED_ID, audit.enabled != 0);
        set(session, object, ZORVANT_AUDITCFG_SEVERITYLEVEL_ID, wordOfValue(severityWords, audit.severity));
        setMaps(property(session, object, ZORVANT_AUDITCFG_FILTERCLASS_ID), classEntries(audit, "filterclass"));
    });
}
