// DateOperation: sets the clock, to the minute.
#include <chrono>

#include "core/kit/method_objects.h"
#include "platform/events.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "providers/operations/system/classes.h"

using namespace mox;

namespace {

constexpr char notSet[] = "date operation is failed.";

// The tool takes two digits of the year. 69 and above count as years of the last century.
constexpr int firstYear = 1970;
constexpr int lastYear = 2068;

constexpr Word<> months[] = {{"jan", 1}, {"feb", 2}, {"mar", 3}, {"apr", 4},  {"may", 5},  {"jun", 6},
                             {"jul", 7}, {"aug", 8}, {"sep", 9}, {"oct", 10}, {"nov", 11}, {"dec", 12}};
constexpr std::string_view weekdays[] = {"Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"};

int numberIn(const MOX_Instance& object, const MOX_PropertyDesc& property, const char* name, int lowest, int highest)
{
    const auto number = findInteger(object, property);
    if (!number)
        fail(MOX_INVALID_PARAMETER, format("%s is not provided", name));
    if (*number < lowest || *number > highest)
        fail(MOX_INVALID_PARAMETER, format("Invalid value in %s", name));
    return static_cast<int>(*number);
}

int monthIn(const MOX_Instance& object)
{
    const auto* word = find(object, ZORVANT_DATEOPERATION_MONTH_ID);
    if (!word)
        fail(MOX_INVALID_PARAMETER, "month is not provided");
    const auto month = valueOfWord(months, textOf(*word));
    if (!month)
        fail(MOX_INVALID_PARAMETER, "Invalid value in month");
    return *month;
}

void checkDay(const std::chrono::year_month_day& date)
{
    if (date.ok())
        return;
    if (date.month() != std::chrono::February)
        fail(MOX_INVALID_PARAMETER, "Invalid value for day-of-month");
    fail(MOX_INVALID_PARAMETER, date.year().is_leap() ? "Invalid value for day-of-month in feb for leap year"
                                                      : "Invalid value for day-of-month in feb for non leap year");
}

// Returns the requested time as MMDDhhmmYY.
std::string digitsOf(const MOX_Instance& object)
{
    const int day = numberIn(object, ZORVANT_DATEOPERATION_DAYOFMONTH_ID, "day-of-month", 1, 31);
    const int month = monthIn(object);
    const int year = numberIn(object, ZORVANT_DATEOPERATION_YEAR_ID, "year", firstYear, lastYear);
    const int hour = numberIn(object, ZORVANT_DATEOPERATION_HOUR_ID, "hour", 0, 23);
    const int minute = numberIn(object, ZORVANT_DATEOPERATION_MINUTE_ID, "minute", 0, 59);
    checkDay(std::chrono::year(year) / month / day);
    return format("%02d%02d%02d%02d%02d", month, day, hour, minute, year % 100);
}

} // namespace

MOX_Result mox::mox_Date(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    openEventLog();
    const auto input = firstInput(session, operation, ZORVANT_DATEOPERATION_ID.name);
    if (!input.object)
        return input.result;
    const auto digits = digitsOf(*input.object);
    const CallerEnvironment caller(*session);
    const auto run = runChild({"/tarix/cliexec/date", digits}, {.keepErrors = false});
    if (!run.ranToItsEnd())
        return failure(MOX_INVALID_PARAMETER, notSet);

    // The last line of the tool is the new date, or the reason why it was not set.
    const auto lines = run.lines();
    const std::string said = lines.empty() ? "" : lines.back();
    if (!said.empty() && std::ranges::none_of(weekdays, [&](auto weekday) { return said.starts_with(weekday); }))
        ObjectRequest(session, *input.object, MOX_OP_PUT).refuse(platformError(-1, said, MOX_ERROR, MOX_AREA_REST));
    addStatusResult(session, targetWwn, *operation, ZORVANT_DATESTATUS_ID, ZORVANT_DATESTATUS_DATESTATUSMESSAGE_ID,
                    said.empty() ? notSet : "date operation is completed successfully.");
    return success();
}
