#include "platform/switch/clock.h"

#include "platform/allocated.h"
#include "tarix/ts.h"

namespace mox {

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

int applyZoneOffset(int hours, int minutes)
{
    constexpr int noZoneOfThatOffset = -200;
    if (!tsUsingNewTimeZoneFormat())
        return setTsTimeZoneExt(hours, minutes);
    const Allocated<char> name(tsGetTZFileName(hours, minutes));
    return name ? tsSetSystemTZNameExt(name.get()) : noZoneOfThatOffset;
}

} // namespace mox
