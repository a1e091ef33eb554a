// Zorvant_LogQuietControl: the quiet time of a log, in which it gives no messages: always, daily, or on some days of
// the week.
#include <fcntl.h>
#include <sys/ioctl.h>

#include <ctime>

#include <mox/logging.h>

#include "core/kit/as_read.h"
#include "core/kit/list_values.h"
#include "platform/allocated.h"
#include "platform/events.h"
#include "platform/system/descriptor.h"
#include "platform/system/files.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "providers/logging/log_administration.h"
#include "providers/logging/settings/classes.h"
#include "tarix/product.h"

namespace mox {

using namespace logging;

namespace {

constexpr char timeFormat[] = "%H:%M";
constexpr char none[] = "NA";
constexpr char forever[] = "FOREVER";
constexpr char everyDay[] = "EVERYDAY";

enum QuietEvent : uint32_t { QUIET_SET = 0x5000d, QUIET_CLEARED = 0x5000e };

constexpr struct LogType {
    const char* word;
    QuietLog log;
    const char* keyStem;
    const char* inEvents;
    const char* unreadableEvent;
    const char* unreadable;
} logTypes[] = {
    {"audit", QUIET_AUDIT_LOG, "auditlog.quiettime.", "Audit LOG", "Quietshow Audit Config failed",
     "Quiet Audit Config failed"},
    {"raslog", QUIET_RAS_LOG, "raslog.quiettime.", "RAS LOG", "Quietshow RASlog Config failed",
     "Quiet Raslog Config failed"},
};

constexpr Word<char> dayWords[] = {{"mon", '1'}, {"tue", '2'}, {"wed", '3'}, {"thu", '4'},
                                   {"fri", '5'}, {"sat", '6'}, {"sun", '7'}};

const LogType& requestedLog(const ObjectRequest& request)
{
    const auto name = requiredKey(request, ZORVANT_LOGQUIETCONTROL_LOGTYPE_ID, "Missing key property: LogType",
                                  "Empty key property: LogType");
    const auto* type = findWord(logTypes, name, Match::Leading);
    if (!type)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid LogType");
    return *type;
}

// ---- Reading

// Reads the quiet time of a log. On failure it reports an error and returns nothing.
std::optional<QuietTime> readWindow(const ObjectRequest& request, const LogType& type)
{
    const std::string stem = type.keyStem;
    QuietTime window;
    rquiet_mem_clear(&window);
    const int answer = get_rquiet_data(&window, (stem + "enable").c_str(), (stem + "starttime").c_str(),
                                       (stem + "endtime").c_str(), (stem + "dow").c_str());
    if (answer == allQuietKeysRead)
        return window;
    raiseInternalFailure(format("%s %d", type.unreadableEvent, answer));
    request.reportOperation(libraryError(MOX_INVALID_PARAMETER, type.unreadable));
    return std::nullopt;
}

struct QuietGet : PropertyGet {
    using PropertyGet::PropertyGet;
    QuietTime window{};
};

void getTime(QuietGet& get, std::string_view stored)
{
    if (!get.window.enabled)
        get.unsupported();
    else if (stored.size() == std::size("HHMM") - 1)
        get.value(std::string(stored).insert(2, ":"));
}

std::vector<std::string> convert_day_of_week(std::string stored)
{
    if (stored.starts_with(none) || stored.starts_with(forever) || stored.starts_with(everyDay))
        return {strToLowerCase(stored)};
    sort_array_ascending(stored.data(), static_cast<int>(stored.size()));
    std::vector<std::string> days;
    for (const char digit : stored) {
        if (const char* day = wordOfValue(dayWords, digit))
            days.emplace_back(day);
    }
    return days;
}

void getDays(QuietGet& get)
{
    if (get.window.enabled)
        get.maps(entriesNamed("day", convert_day_of_week(std::string(textOfField(get.window.days)))));
}

// ---- Changing

struct QuietSet : PropertySet {
    using PropertySet::PropertySet;
    std::optional<bool> enabled;
    std::string start, end;  // HH:MM
    std::string days;        // "6,7,"
    std::string daysAsShown; // "everyday" or "forever", which a Get shows in place of days
};

[[noreturn]] void failSet(const char* text)
{
    fail(MOX_INVALID_PARAMETER, text, MOX_INVALID_PARAMETER);
}

std::string givenTime(QuietSet& set, const char* invalid)
{
    std::string text(set.text());
    if (text.size() != std::size("HH:MM") - 1 || validate_quiet_time(text.c_str(), timeFormat) != 0)
        set.refuse(MOX_INVALID_PARAMETER, invalid);
    return text;
}

void takeDays(QuietSet& set)
{
    const auto days = listedTexts(*set.property);
    if (days.size() == 1 && (days[0] == strToLowerCase(everyDay) || days[0] == strToLowerCase(forever))) {
        set.daysAsShown = days[0];
        return;
    }
    for (const auto& day : days) {
        const auto digit = valueOfWord(dayWords, day, Match::Leading);
        if (!digit || days.size() > std::size(dayWords))
            failSet("Invalid Day of Week");
        set.days += {*digit, ','};
    }
}

bool validate_time(const std::string& text)
{
    tm parts{};
    char again[8] = "";
    return strptime(text.c_str(), timeFormat, &parts) && strftime(again, sizeof again, timeFormat, &parts) &&
           text == again;
}

// Returns the digits of a list of days, or nothing if the list is malformed or has a day twice.
std::optional<std::string> parse_day_week(const std::string& list)
{
    constexpr int longestList = 15;
    if (validate_comma_separated_number(list.c_str(), longestList, ',') != 0)
        return std::nullopt;
    std::string digits;
    for (const auto& day : splitList(list)) {
        if (digits.find(day) != digits.npos) {
            console_printf("repeated day of week = %d\n", day[0] - '0');
            return std::nullopt;
        }
        digits += day;
    }
    return digits;
}

QuietTime windowOf(const QuietSet& set)
{
    QuietTime window;
    rquiet_mem_clear(&window);
    window.enabled = *set.enabled;
    if (set.start.empty()) {
        copyText(window.start, none);
        copyText(window.end, none);
        copyText(window.days, window.enabled ? forever : none);
        return window;
    }
    if (!validate_time(set.start) || !validate_time(set.end))
        failSet("Invalid Quiet Time");
    const auto days = set.days.empty() ? everyDay : parse_day_week(set.days);
    if (!days)
        failSet("Failed to parse day of week");
    if (!window.enabled)
        failSet("-disable can not be used with time");
    copyText(window.start, std::string(set.start).erase(2, 1));
    copyText(window.end, std::string(set.end).erase(2, 1));
    copyText(window.days, *days);
    return window;
}

// Raises the event about a new quiet time. Called before that is stored, which could silence the event.
void announce(const QuietSet& set, const LogType& type)
{
    std::string text = type.inEvents;
    if (*set.enabled)
        text += set.start.empty()  ? ", forever"
                : set.days.empty() ? ", with stime and etime"
                                   : ", with stime, etime and dow";
    raiseEvent({*set.enabled ? QUIET_SET : QUIET_CLEARED, LoggedEvent::AUDITED}, text.c_str());
}

void set_quiet(const QuietSet& set, const LogType& type)
{
    const auto window = windowOf(set);
    announce(set, type);
    if (update_quiet_time_config(window, type.log) != 0)
        failSet("ERROR in update_quiet_time_config");
}

constexpr PropertyRule<QuietGet, QuietSet> rules[] = {
    {LOGQUIETCONTROL_ISENABLED, [](QuietGet& get) { get.value(get.window.enabled != 0); },
     [](QuietSet& set) { set.enabled = set.integer() != 0; }},
    {LOGQUIETCONTROL_STARTTIME, [](QuietGet& get) { getTime(get, textOfField(get.window.start)); },
     [](QuietSet& set) { set.start = givenTime(set, "Invalid Start Time"); }},
    {LOGQUIETCONTROL_ENDTIME, [](QuietGet& get) { getTime(get, textOfField(get.window.end)); },
     [](QuietSet& set) { set.end = givenTime(set, "Invalid End Time"); }},
    {LOGQUIETCONTROL_DAY, getDays, takeDays},
};

MOX_Result changeWindow(QuietSet& set, const LogType& type)
{
    check(setProperties(set, rules));
    if (!set.enabled)
        set.refuse(MOX_INVALID_PARAMETER, "Quiet Flag is not given");
    if (set.start.empty() != set.end.empty())
        set.refuse(MOX_INVALID_PARAMETER, "Both Start Time and End Time have to be specified");
    if (set.start.empty() && !set.days.empty())
        set.refuse(MOX_INVALID_PARAMETER, "days-of-week configuration requires start-time and end-time set");
    if (!set.daysAsShown.empty() && set.daysAsShown != strToLowerCase(set.start.empty() ? forever : everyDay))
        failSet("Invalid Day of Week");
    if (!set.start.empty() && set.start == set.end)
        set.refuse(MOX_INVALID_PARAMETER, "Start Time and End Time are the same");
    set_quiet(set, type);
    return success();
}

// Whether the log will be quiet at certain times. They are needed whole, also those that were not edited.
bool keepsTimes(const MOX_Instance& object)
{
    const auto* days = find(object, ZORVANT_LOGQUIETCONTROL_DAY_ID);
    return findInteger(object, ZORVANT_LOGQUIETCONTROL_ISENABLED_ID) != 0 &&
           findText(object, ZORVANT_LOGQUIETCONTROL_STARTTIME_ID) != "" &&
           !(days && listedTexts(*days) == std::vector{strToLowerCase(forever)});
}

void fillListed(MOX_Session* session, MOX_Instance& object, const LogType& type)
{
    set(session, object, ZORVANT_LOGQUIETCONTROL_LOGTYPE_ID, type.word);
    QuietGet get(session, object);
    const auto window = readWindow(get, type);
    if (!window)
        return;
    get.window = *window;
    property(session, object, ZORVANT_LOGQUIETCONTROL_ISENABLED_ID);
    if (window->enabled) {
        property(session, object, ZORVANT_LOGQUIETCONTROL_STARTTIME_ID);
        property(session, object, ZORVANT_LOGQUIETCONTROL_ENDTIME_ID);
    }
    property(session, object, ZORVANT_LOGQUIETCONTROL_DAY_ID);
    check(getProperties(get, rules));
}

} // namespace

} // namespace mox

MOX_Result mox::mox_GetLogQuietControlInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    QuietGet get(session, *instance);
    const auto window = readWindow(get, requestedLog(get));
    if (!window)
        return success();
    get.window = *window;
    return getProperties(get, rules);
}

MOX_Result mox::mox_EnumerateLogQuietControlKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    for (const auto& type : logTypes)
        fillListed(session, list.addBare(), type);
    return list.finish(IfNone::NullList);
}

MOX_Result mox::mox_EnumerateInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                       MOX_InstanceList* out)
{
    return MOX_EnumerateInstanceKeys(session, id, targetWwn, out);
}

MOX_Result mox::mox_SetLogQuietControlInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    QuietSet set(session, *instance, MOX_OP_GET); // errors name the operation Get
    const auto& type = requestedLog(set);
    if (keepsTimes(*instance))
        return changeWindow(set, type);
    const auto &enabled = ZORVANT_LOGQUIETCONTROL_ISENABLED_ID, &start = ZORVANT_LOGQUIETCONTROL_STARTTIME_ID,
               &end = ZORVANT_LOGQUIETCONTROL_ENDTIME_ID, &day = ZORVANT_LOGQUIETCONTROL_DAY_ID;
    const bool hasTimes = findText(*instance, start) != ""; // both are needed, also if one was not edited
    const WithoutValuesAsRead edited(set, {{{&start}, {&enabled, &day}, Setting::ThisSetting, hasTimes},
                                           {{&end}, {&enabled, &day}, Setting::ThisSetting, hasTimes},
                                           {{&day}, {&enabled, &start, &end}, Setting::ThisSetting}});
    return changeWindow(set, type);
}

int32_t get_totalslots()
try {
    constexpr unsigned long askNumberOfSlots = 0x2000df0d;
    const mox::Descriptor device(mox::openFile("/dev/fabsys", O_RDWR));
    if (device >= 0)
        return ioctl(device, askNumberOfSlots, nullptr);
    mox::logging::raiseInternalFailure(mox::format("Get totslots Failed %s", "quiet_time.cpp"));
    return -1;
} catch (const std::bad_alloc&) {
    return -1;
}
