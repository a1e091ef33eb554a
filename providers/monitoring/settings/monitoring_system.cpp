// The measures that rules can watch, and the actions and severities of the monitoring suite.
#include "providers/monitoring/settings/classes.h"

#include <mox/monitoring.h>

#include "core/kit/list_values.h"
#include "platform/log.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/monitoring/actions.h"
#include "providers/monitoring/monitoring_errors.h"
#include "providers/monitoring/monitoring_values.h"
#include "tarix/md_policies.h"
#include "tarix/md_systems.h"

namespace mox {
namespace {

using enum MonitoringSystem::Flag;
using TimeBases = std::span<const MdTimeBase>;

// Answers reads of one measure, of the list of measures and of the suite's metadata. A measure is
// an entry of the library's table, and its index there is the number that further library calls
// take. Both the single read and the enumeration skip unlisted entries, then pass entry and number
// to mox_printMSInfo, which runs the property rules on a SystemGet. Many rules choose their form
// by the kind of session: REST has its own names, and some properties are unsupported outside it.
constexpr size_t mostTimeBases = 10;
constexpr size_t mostSeverities = 5;
constexpr size_t mostOperators = 6;
constexpr size_t longestUnitText = 80;
constexpr size_t longestDatasetPart = 99;
constexpr int severityCount = 4;

// A null table gives an empty span, so a lookup ends as not found and an enumeration writes no
// rows.
std::span<const MonitoringSystem> allSystems()
{
    const auto* table = msGetMetaDataUsingEnum(0);
    return {table, table ? size_t{MONITORING_SYSTEMS} : 0};
}

// An entry without a name is never listed. Lookup and enumeration must both use this test, or one
// would show a measure that the other denies.
bool isListed(const MonitoringSystem& system)
{
    return system.name && md_is_valid_platform(system.platformMask, system.flags) && !(system.flags & HIDDEN);
}

// The extended name wins over the name in the table. The lookup compares with this same result, so
// a name that was read can be used as a key again.
const char* nameOf(const MonitoringSystem& system, int number)
{
    const char* extended = getExtMSName(number);
    return extended ? extended : system.name;
}

// The list ends at code 0 or after ten entries, whichever comes first: codes 3, 5, 0 give two
// entries. A null list gives an empty span. The span only points into the list, so the list must
// outlive it.
TimeBases timeBasesIn(const MdTimeBase* list)
{
    size_t count = 0;
    while (list && count < mostTimeBases && list[count].code != 0)
        ++count;
    return {list, count};
}

// Holds what the rules need about one measure. The entry is kept by reference and must outlive
// this object. The number has to be the index of that same entry, because some answers come from
// the entry and others from calls with the number.
struct SystemGet : PropertyGet {
    SystemGet(MOX_Session* session, MOX_Instance& instance, const MonitoringSystem& system, int number)
        : PropertyGet(session, instance), system(system), number(number)
    {
    }

    bool has(MonitoringSystem::Flag flag) const { return system.flags & flag; }

    std::string dataset() const
    {
        char text[512] = {};
        // A measure without a dataset shows "N/A"
        bestEffort(md_get_valid_dataset(system.dataset, sizeof text - 1, text));
        return std::string(textOfField(text));
    }

    // The returned owner must stay alive while spans into the list are in use. The callers
    // therefore keep it in the variable of their if statement.
    Allocated<MdTimeBase> ruleOnRuleTimeBases() const
    {
        MdTimeBase* list = nullptr;
        bestEffort(md_get_ror_timebase(number, &list)); // NULL if there are none
        return Allocated<MdTimeBase>(list);
    }

    const MonitoringSystem& system;
    const int number;
};

// The rule is a template argument, so each use is a plain function that fits into the rule table.
template <void (*rule)(SystemGet&)>
void restOrUnsupported(SystemGet& get)
{
    get.isRest() ? rule(get) : get.unsupported();
}

// The flags tell what a measure lacks, while the properties tell what it has. With NO_QUIET_TIME
// set, for example, the property for quiet time support becomes false.
template <MonitoringSystem::Flag flag>
void getIsClear(SystemGet& get)
{
    get.value(!get.has(flag));
}

void getGroupType(SystemGet& get)
{
    // The group type is an index into g_typeKeyMap, so both ends are checked first. A type outside
    // the table leaves the property without a value.
    if (get.system.groupType < 0 || get.system.groupType >= MD_GROUP_TYPES)
        return;
    const auto& type = g_typeKeyMap[get.system.groupType];
    get.value(textOfField(get.isRest() ? type.restName : type.name));
}

// Shows the type or the range of a dataset, which is a text "type: range".
template <bool isRange>
void getDatasetPart(SystemGet& get)
{
    const auto text = get.dataset();
    const size_t colon = text.find(':');
    if (colon == text.npos)
        return get.value("N/A");
    // For "Float: 0-100" the colon is at 5, so the type is "Float" and the range starts at 7,
    // after the space. For "Float:" the start would be 7 in a text of size 6, where substr throws;
    // the minimum makes it 6 and the range empty.
    get.value(
        cutText(isRange ? text.substr(std::min(colon + 2, text.size())) : text.substr(0, colon), longestDatasetPart));
}

void getCategory(SystemGet& get)
{
    int category = dbGetError(get.number);
    // Only REST sessions ask the second database, and only if the first lookup gave -1. In other
    // sessions the -1 goes on to the name lookup.
    if (category == -1 && get.isRest())
        category = db_get_cat_from_ext_database(get.number);
    const char* name = pelkGetdbRestMap(category);
    if (!name)
        MOX_LOG(Info, "category null for measure = %s", get.system.name);
    get.value(name);
}

// The three fields must keep the same size, because operandsOf passes the size of the first one
// for all of them.
struct Operand {
    char name[80], severity[80], logicalOperator[80];
};

std::vector<Operand> operandsOf(const MonitoringSystem& system, size_t most)
{
    std::vector<Operand> operands;
    Operand next{};
    // The library gets the cursor by address and keeps its place in it between calls, so it must
    // be set up once, outside the loop.
    int cursor = -1;
    // Stops at the limit or at the first result other than 0. The operands pointer is tested
    // first, so the library is not called for a measure without operands. Each push copies the
    // texts, which lets the next round reuse the same buffers.
    while (system.operands && operands.size() < most &&
           get_severity_opr_next(&system, &cursor, next.name, next.severity, next.logicalOperator, sizeof next.name) ==
               0)
        operands.push_back(next);
    return operands;
}

void getSeverities(SystemGet& get)
{
    std::vector<std::string> texts;
    // Each text joins the operand's name and its default severity, as in "above:critical".
    for (const auto& operand : operandsOf(get.system, mostSeverities))
        texts.push_back(std::string(textOfField(operand.name)).append(":").append(textOfField(operand.severity)));
    get.texts(texts);
}

void getOperators(SystemGet& get)
{
    std::vector<MapEntry> entries;
    // A measure with ONE_OPERATOR shows just the operator of its first operand; others show up to
    // six.
    for (const auto& operand : operandsOf(get.system, get.has(ONE_OPERATOR) ? 1 : mostOperators))
        entries.push_back({"logical-operator", std::string(textOfField(operand.logicalOperator))});
    get.maps(entries);
}

void getDescription(SystemGet& get)
{
    get.value(cutText(orEmpty(get.system.unit ? get.system.unit->description : nullptr), longestUnitText));
}

// A measure may have no unit record, which shows as an empty text. REST sessions read a separate
// field of the same record.
void getUnit(SystemGet& get)
{
    const auto* unit = get.system.unit;
    get.value(cutText(orEmpty(!unit ? nullptr : get.isRest() ? unit->restUnit : unit->unit), longestUnitText));
}

// Copies the names, so the result stays valid after the library's list is released.
std::vector<std::string> namesOf(TimeBases bases)
{
    std::vector<std::string> names;
    for (const auto& base : bases)
        names.emplace_back(orEmpty(base.name));
    return names;
}

// Looks up the REST name by the code and does not use the name in the entry. A code without a REST
// name still gives an entry, with an empty text.
std::vector<MapEntry> restNamesOf(TimeBases bases, const char* id)
{
    std::vector<MapEntry> entries;
    for (const auto& base : bases)
        entries.push_back({id, std::string(orEmpty(mdGetRestTbName(base.code)))});
    return entries;
}

void getRestTimeBases(SystemGet& get)
{
    get.maps(restNamesOf(timeBasesIn(get.system.timeBases), "time-base"));
}

void getRuleOnRuleTimeBases(SystemGet& get)
{
    // Without a list the property gets no value at all, not an empty list.
    if (const auto list = get.ruleOnRuleTimeBases())
        get.texts(namesOf(timeBasesIn(list.get())));
}

void getRestRuleOnRuleTimeBases(SystemGet& get)
{
    // Tells a measure that cannot have rules on rules, which is unsupported, from one that merely
    // has no list, which gets no value.
    if (get.has(NO_RULE_ON_RULE))
        get.unsupported();
    else if (const auto list = get.ruleOnRuleTimeBases())
        get.maps(restNamesOf(timeBasesIn(list.get()), "rule-on-rule-time-base"));
}

// Returns a text like "MIN:HOUR,DAY": a time base, and the longer ones that a rule on a rule with this base can have.
std::string formRoRTimeBaseString(const MdTimeBase& base, TimeBases ofRulesOnRules)
{
    const auto same = std::ranges::find(ofRulesOnRules, base.code, &MdTimeBase::code);
    auto text = std::string(orEmpty(base.name)) + ':';
    // Relies on a list ordered from short to long. With MIN, HOUR, DAY and the base HOUR it starts
    // at DAY and gives "HOUR:DAY". A base that is not in the list gets all names up to the first
    // missing one.
    for (auto next = same == ofRulesOnRules.end() ? ofRulesOnRules.begin() : same + 1;
         next != ofRulesOnRules.end() && next->name; ++next)
        text.append(next->name).append(",");
    // Removes the last comma, or the colon if no name was added: the longest base "DAY:" becomes
    // "DAY". The text is never empty here, as the colon is always appended.
    text.pop_back();
    return text;
}

void getRuleOnRuleTimeBaseMap(SystemGet& get)
{
    if (get.has(NO_RULE_ON_RULE) || !get.system.timeBases)
        return;
    std::vector<std::string> texts;
    if (const auto list = get.ruleOnRuleTimeBases()) {
        for (const auto& base : timeBasesIn(get.system.timeBases))
            texts.push_back(formRoRTimeBaseString(base, timeBasesIn(list.get())));
    }
    // Unlike the early return above, a missing library list still sets the property, to an empty
    // list.
    get.texts(texts);
}

// Shared by the actions of the measure and those for rules on rules. The buffer starts zeroed and
// the library is told one byte less than its size, which leaves the final zero in place.
void printActions(SystemGet& get, uint32_t bits)
{
    char text[MD_ACTION_TEXT_SIZE] = {};
    mdGetActionsString(bits, text, sizeof text - 1);
    mox_printActionValue(get, textOfField(text));
}

void getRestActions(SystemGet& get)
{
    printActions(get, get.system.actions);
}

void getMonitoringType(SystemGet& get)
{
    get.valueAs(mox_ptype_string, get.has(EVENT_BASED) ? "event-based" : "poll-based");
}

void getMonitoredSwitches(SystemGet& get)
{
    get.value(get.has(DEFAULT_SWITCH_ONLY) ? "default-switch-only" : "all-logical-switches");
}

// The flag decides first, so the library is not asked about a measure that has no quiet time.
void getLeastQuietTime(SystemGet& get)
{
    get.has(NO_QUIET_TIME) ? get.unsupported() : get.value(md_get_ms_min_qt(get.number));
}

// Getters only, so nothing here can be changed by a request. Where a property has a V2 form, both
// are derived from the same field, flag or library list and have to be changed together.
constexpr PropertyRule<SystemGet> rules[] = {
    {MS_MSNAME, [](SystemGet& get) { get.value(nameOf(get.system, get.number)); }},
    {MS_GROUPTYPE, getGroupType},
    {MS_DATATYPE, getDatasetPart<false>},
    {MS_DATARANGE, getDatasetPart<true>},
    {MS_DBCATAGORY, getCategory},
    {MS_THRESHOLDOPERANDDEFAULTSEVERITY, getSeverities},
    {MS_THRESHOLDOPERANDVALUE, [](SystemGet& get) { get.value(get.dataset()); }},
    {MS_DESCRIPTION, getDescription},
    {MS_THRESHOLDUNIT, getUnit},
    {MS_TIMEBASE, [](SystemGet& get) { get.texts(namesOf(timeBasesIn(get.system.timeBases))); }},
    {MS_TIMEBASEV2, restOrUnsupported<getRestTimeBases>},
    {MS_ACTION, [](SystemGet& get) { get.value(get.system.actions); }},
    {MS_ACTIONV2, restOrUnsupported<getRestActions>},
    {MS_QUIETTIMESUPPORTED, getIsClear<MonitoringSystem::NO_QUIET_TIME>},
    {MS_QUIETTIMESUPPORTEDV2, restOrUnsupported<getIsClear<MonitoringSystem::NO_QUIET_TIME>>},
    {MS_RORSUPPORTED, getIsClear<MonitoringSystem::NO_RULE_ON_RULE>},
    {MS_RORSUPPORTEDV2, restOrUnsupported<getIsClear<MonitoringSystem::NO_RULE_ON_RULE>>},
    {MS_LOGICALSWITCHROR, [](SystemGet& get) { get.value(ms_ror_support_only_in_defsw(get.number) == 0); }},
    {MS_RORTIMEBASE, getRuleOnRuleTimeBases},
    {MS_RORTIMEBASEV2, getRestRuleOnRuleTimeBases},
    {MS_ISTHRESHOLDRANGEBASED, getIsClear<MonitoringSystem::EVENT_BASED>},
    {MS_ISTHRESHOLDRANGEBASEDV2, restOrUnsupported<getMonitoringType>},
    {MS_RORTIMEBASESMAP, getRuleOnRuleTimeBaseMap},
    {MS_LOGICALSWITCH, [](SystemGet& get) { get.valueAs(mox_ptype_boolean, !get.has(DEFAULT_SWITCH_ONLY)); }},
    {MS_LOGICALSWITCHV2, restOrUnsupported<getMonitoredSwitches>},
    {MS_LOGICALOPERATORS, getOperators},
    {MS_MINQUIETTIME, getLeastQuietTime},
    {MS_RORACTION, [](SystemGet& get) { printActions(get, md_get_ms_ror_action_bmp(get.number)); }},
    {MS_READONLY, [](SystemGet& get) { get.value(get.has(READ_ONLY)); }},
    {MS_SPECIALTHRESHOLDS, leaveOut},
    {MS_ADAPTIVENOTIFSUPPORTED, getIsClear<MonitoringSystem::NO_QUIET_TIME>},
};

// The single read and the enumeration both end here, so a measure shows the same properties in
// both.
MOX_Result mox_printMSInfo(MOX_Session* session, MOX_Instance& instance, const MonitoringSystem& system, int number)
{
    SystemGet get(session, instance, system, number);
    return getProperties(get, rules);
}

void getSupportedActions(PropertyGet& get)
{
    uint32_t bits = 0;
    int status = 0;
    if (md_config_get_supported_actions(&bits, &status) != 0)
        return get.reportOperation(libraryError(-1, "Failed to get supported actions from db"));
    get.value(bits);
}

void getActionSeverities(PropertyGet& get)
{
    std::vector<std::string> names;
    // Severities are numbered from 1, not 0. One without a text adds an empty name, so the others
    // keep their positions.
    for (int severity = 1; severity <= severityCount; ++severity)
        names.emplace_back(orEmpty(mdGetActionSeverityStr(severity)));
    get.texts(names);
}

constexpr PropertyRule<> metaDataRules[] = {
    {META_DATA_ACTIONLIST, getSupportedActions},
    {META_DATA_SEVERITYLIST, getActionSeverities},
    {META_DATA_FEATURELIST, [](PropertyGet& get) { get.valueAs(mox_ptype_boolean, true); }},
};

} // namespace

MOX_Result mox_GetMsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    constexpr char noType[] = "Missing key property: Group Type is missing";
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto systems = allSystems();
    const auto name = request.requiredText(ZORVANT_MS_MSNAME_ID, "Missing key property: MS name is missing");
    // The library needs a zero-terminated text; the temporary string provides it and lives until
    // the call returns.
    const int type = isItValidRestKeyType(std::string(request.requiredText(ZORVANT_MS_GROUPTYPE_ID, noType)).c_str());
    // A group type that is present but unknown gets the same refusal as a missing one.
    if (type == MD_NO_TYPE)
        request.refuse(MOX_MISSING_KEY, noType);
    for (int number = 0; number < std::ssize(systems); ++number) {
        const auto& system = systems[number];
        // Name and group type must both match, so the right name with another type is not found.
        // The name is compared without regard to case, and the first match ends the search.
        if (isListed(system) && system.groupType == type && matchesWord(name, nameOf(system, number), Match::AnyCase))
            return mox_printMSInfo(session, *instance, system, number);
    }
    request.refuse(monitoringRefusal("Monitoring System not found"));
}

MOX_Result mox_Enumerate_MSInstance(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                    MOX_InstanceList* out)
{
    const auto systems = allSystems();
    RowWriter rows(session, targetWwn, ZORVANT_MS_ID, out);
    for (int number = 0; number < std::ssize(systems); ++number) {
        if (!isListed(systems[number]))
            continue;
        // The row is filled before it is written, and a failed fill must not reach the write.
        check(mox_printMSInfo(session, rows.next(), systems[number], number));
        rows.write();
    }
    rows.finish();
    return success();
}

MOX_Result mox_GetMSmetaInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, metaDataRules);
}

} // namespace mox

// Walks the list up to its null pointer and frees each object. A null list and a list that holds
// no array are both accepted. The array of pointers itself is not freed here.
void mox_free_associate_obj(MOX_Session* session, MOX_InstanceList* list)
{
    for (auto* object = list ? *list : nullptr; object && *object; ++object)
        MOX_FreeInstance(session, *object);
}
