// Lists the rules that have fired: the latest of each category, or those of a time that the client chooses.
#include "providers/monitoring/dashboards/classes.h"

#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "core/kit/required.h"
#include "core/requests/extrinsic.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "providers/monitoring/dashboards/dashboard.h"
#include "tarix/md_systems.h"
#include "tarix/platform_kinds.h"
#include "tarix/port.h"

namespace mox {

// Reads the fired rules from the monitoring library and lists an object for each rule that has
// objects. There are two ways in: the enumeration shows the summary, and the method
// mox_dashboardParams first has requestedWindow translate the client's choice into a view and a
// start. Both then call mox_fillDashboard, which points a FiredRuleGet at one rule after another
// and runs the property rules on it. The getters read straight from the fetched record, so it has
// to outlive the filling of the list. A null record counts as a failure even if the library
// reports success, and then gets the code -1.
Fetched<dbRuleData> fetchFiredRules(DashboardView view, time_t start)
{
    const DashboardTime time{start, 0};
    dbRuleData* data = nullptr;
    const int code = dbRuleDataGet(view, &time, &data);
    Allocated<dbRuleData> record(data);
    if (code != 0 || !record)
        return {nullptr, dashboardError(code != 0 ? code : -1)};
    return {std::move(record)};
}

namespace {

constexpr uint32_t rulesInSummary = 5; // shown for each category
constexpr time_t secondsInHour = 3600;

// The fields are set after construction. rule is null until then, and objects() as well as most
// getters dereference it, so it must be set before getProperties runs.
struct FiredRuleGet : PropertyGet {
    using PropertyGet::PropertyGet;

    std::span<const FiredRule::Object> objects() const { return filledPart(rule->objects, rule->objectCount); }

    int category = 0;
    uint32_t triggered = 0;
    const FiredRule* rule = nullptr;
    bool withPortSuffix = false;
};

std::string nameOf(const FiredRule::Object& object)
{
    const std::string name(textOfField(object.name));
    return object.key.type == MD_FLOWS ? format("Flow (%s)", name.c_str()) : name;
}

// Back-end ports have their number computed from slot and port, and other ports carry it in the
// key. Any other type gives 0, so its name ends in "#0" when suffixes are on.
int64_t userPortOf(const MemberKey& key)
{
    if (key.type == MD_BACK_END_PORTS)
        return fchassisUserPortNumber(static_cast<int>(key.slot), getMyPic(), static_cast<int>(key.portInSlot));
    return key.type == MD_PORTS ? key.userPort : 0;
}

void getObjectValues(FiredRuleGet& get)
{
    std::vector<MapEntry> entries;
    for (const auto& object : get.objects()) {
        const auto suffix = get.withPortSuffix ? '#' + std::to_string(userPortOf(object.key)) : "";
        entries.push_back({nameOf(object) + suffix, valueText(object.value)});
    }
    get.maps(entries);
}

void getObjects(FiredRuleGet& get)
{
    std::vector<MapEntry> entries;
    for (const auto& object : get.objects()) {
        // Relies on the order of the type constants: everything from MD_GROUP_TYPES on counts as
        // unknown.
        if (object.key.type == MD_NO_TYPE || object.key.type >= MD_GROUP_TYPES) {
            if (get.isRest())
                return get.unsupported();
            // Outside REST, the error is added and the entries gathered before the unknown key are
            // still shown. In REST the whole property becomes unsupported instead.
            addObjectError(get.session, get.instance, libraryError(MOX_MISSING_KEY, "Key Type Unknown"));
            break;
        }
        entries.push_back({"object", nameOf(object) + ':' + valueText(object.value)});
    }
    get.maps(entries);
}

constexpr PropertyRule<FiredRuleGet> rules[] = {
    {DASHBOARDSUMMARY_CATEGORY, [](FiredRuleGet& get) { get.value(pelkGetdbRestMap(get.category)); }},
    {DASHBOARDSUMMARY_TORT, [](FiredRuleGet& get) { get.valueAs(mox_ptype_uint32, get.triggered); }},
    {DASHBOARDSUMMARY_RULENAME, [](FiredRuleGet& get) { get.value(textOfField(get.rule->name)); }},
    {DASHBOARDSUMMARY_TIMESTAMP, [](FiredRuleGet& get) { get.value(mox_TimeToRFC3339(get.rule->lastFired)); }},
    {DASHBOARDSUMMARY_NUMOFTIMERULETRIGGERED,
     [](FiredRuleGet& get) { get.valueAs(mox_ptype_uint32, get.rule->repetitions); }},
    {DASHBOARDSUMMARY_CONDITION, [](FiredRuleGet& get) { get.value(textOfField(get.rule->condition)); }},
    {DASHBOARDSUMMARY_TARGETOBJVALUELIST, getObjectValues},
    {DASHBOARDSUMMARY_OBJECTSV2, getObjects},
};

// Adds the fired rules to the list, except those without objects.
void mox_fillDashboard(MOX_Session* session, ListBuilder& list, const dbRuleData& data, DashboardView view,
                       bool withPortSuffix)
{
    for (int number = 0; number < std::ssize(data.categories); ++number) {
        const auto& category = data.categories[number];
        // The summary shows at most five rules: of 8 it takes the first 5, of 3 all 3. The cap
        // comes before the test for objects, so fewer can appear.
        const auto count = view == DB_SUMMARY ? std::min(category.ruleCount, rulesInSummary) : category.ruleCount;
        for (const auto& rule : filledPart(category.rules, count)) {
            if (rule.objectCount == 0)
                continue;
            // The object is added after the test above, so a skipped rule leaves no blank object
            // in the list.
            FiredRuleGet get(session, list.add());
            get.category = number;
            // Comes from the category's own counters, so it does not depend on how many rules are
            // shown.
            get.triggered = category.triggered[0] + category.triggered[1];
            get.rule = &rule;
            get.withPortSuffix = withPortSuffix;
            check(getProperties(get, rules));
        }
    }
}

// Reads a date such as "12/31/2025" at the beginning of a text. Returns the start of that day in local time.
std::optional<time_t> startOfDay(const std::string& date)
{
    tm parts{};
    if (!strptime(date.c_str(), "%m/%d/%Y", &parts))
        return std::nullopt;
    const int day = parts.tm_mday;
    // Lets mktime find out whether daylight saving time applies on that day.
    parts.tm_isdst = -1;
    const time_t start = mktime(&parts);
    // mktime turns impossible dates into real ones: 02/30/2025 becomes March 2. The day then
    // differs from the one that was read, and the date is rejected.
    return start != -1 && parts.tm_mday == day ? std::optional(start) : std::nullopt;
}

// Reads the hour at the beginning of a text such as "13:00".
std::optional<int32_t> hourOfDay(std::string_view text)
{
    // Cuts the text at the first character that is not a digit, so "13:00" gives 13, while "24:00"
    // is out of range.
    return parseNumber(text.substr(0, text.find_first_not_of("0123456789")), 0, 23);
}

// What start means depends on the view: for DB_DAY it is a point in time, for DB_HOUR the seconds
// since midnight.
struct Window {
    DashboardView view;
    time_t start = 0;
};

Window requestedWindow(const ObjectRequest& request)
{
    constexpr char invalid[] = "Invalid TimeStatus";
    const auto* status = find(request.instance, ZORVANT_DASHBOARDPARAMS_TIMESTATUS_ID);
    if (!status)
        refuseObject(request, MOX_MISSING_KEY, invalid);
    const auto entry = mapsOf(*status).empty() ? MOX_ValueMapEntry{} : mapsOf(*status)[0];
    const auto kind = idOfEntry(entry);
    // The value is dereferenced right after the test, so this depends on refuseObject not
    // returning. The same goes for refuseProperty at the end of the function, where no return
    // follows.
    const auto valid = [&](auto time) {
        if (!time)
            refuseObject(request, MOX_MISSING_KEY, invalid);
        return *time;
    };
    if (kind.starts_with("all"))
        return {DB_SUMMARY};
    if (kind.starts_with("day"))
        return {DB_DAY, valid(startOfDay(std::string(textOfEntry(entry))))};
    // "13:00" becomes 13 * 3600 = 46800.
    if (kind.starts_with("hr"))
        return {DB_HOUR, valid(hourOfDay(textOfEntry(entry))) * secondsInHour};
    if (kind.starts_with("This hour")) {
        const time_t now = time(nullptr);
        tm parts{};
        localtime_r(&now, &parts);
        return {DB_HOUR, parts.tm_hour * secondsInHour};
    }
    if (kind.starts_with("details"))
        return {DB_DETAILS};
    refuseProperty(request, ZORVANT_DASHBOARDPARAMS_TIMESTATUS_ID,
                   libraryError(MOX_NOT_SUPPORTED, "Invalid mapId for TimeStatus"));
}

} // namespace

MOX_Result mox_EnumerateDashbroadSummaryInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto [data, error] = fetchFiredRules();
    if (!data)
        return list.error(error, MOX_OP_NONE);
    // The enumeration shows names with a port suffix, whereas the method below asks for names
    // without one.
    mox_fillDashboard(session, list, *data, DB_SUMMARY, true);
    return list.finish(isRestSession(session) ? IfNone::AddEmptyList : IfNone::NoEntries);
}

MOX_Result mox_dashboardParams(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    const auto input = methodInput(session, operation, "Zorvant_DashboardParams",
                                   "Invalid Class Name - Zorvant_DashboardParams class expected");
    if (!input.object)
        return input.result;
    const auto window = requestedWindow({session, *input.object, MOX_OP_EXTRINSIC});
    const auto [data, error] = fetchFiredRules(window.view, window.start);
    if (!data) {
        // The error is attached to the input object and the call itself succeeds, so the client
        // finds the reason there.
        addObjectError(session, *input.object, error);
        return success();
    }
    MOX_InstanceList results = nullptr;
    ListBuilder list(session, &ZORVANT_DASHBOARDSUMMARY_ID, targetWwn, &results);
    mox_fillDashboard(session, list, *data, window.view, false);
    // The list has to be finished before results is handed to the operation.
    check(list.finish(IfNone::NoEntries));
    addResults(*operation, results);
    return success();
}

} // namespace mox
