#include "platform/switch/clock.h"

#include <sys/time.h>

#include "platform/allocated.h"
#include "tarix/ts.h"

namespace mox {

time_t switchTime()
{
    timeval now{};
    gettimeofday(&now, nullptr);
    return now.tv_sec;
}

int askClockText(int (*ask)(char**), std::string& text)
{
    char* given = nullptr;
    const int status = ask(&given);
    const Allocated<char> owner(given);
    text = given ? given : "";
    return status;
}

const char* refusalOfZoneOffset(int status)
{
    if (status == TS_BAD_HOURS)
        return "Timezone setting failed: Invalid offset hours value specified";
    if (status == TS_BAD_COMBINATION)
        return "Timezone setting failed: Invalid offset hours and minutes combination specified";
    return "Timezone setting failed: Invalid offset minutes value specified";
}

// The C library does not notice a new time zone by itself.
static int inNewZone(int status)
{
    tzset();
    return status;
}

int applyZoneOffset(int hours, int minutes)
{
    constexpr int noZoneOfThatOffset = -200;
    if (!tsUsingNewTimeZoneFormat())
        return inNewZone(setTsTimeZoneExt(hours, minutes));
    const Allocated<char> name(tsGetTZFileName(hours, minutes));
    return name ? applyZoneName(name.get()) : noZoneOfThatOffset;
}

int applyZoneName(const char* name)
{
    return inNewZone(tsSetSystemTZNameExt(name));
}

} // namespace mox
