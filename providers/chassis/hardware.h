// Shared by the classes of the chassis: errors, texts from the headers of units, and lists of the environment monitor.
#pragma once

#include <chrono>

#include "core/kit/provider.h"
#include "platform/allocated.h"
#include "platform/application_error.h"
#include "platform/switch/em_objects.h"
#include "tarix/em_units.h"

namespace mox {

// The time limit for commands that only print something. It is short, since a Get that waits holds up every change.
constexpr std::chrono::seconds queryTimeLimit{20};

constexpr int32_t hoursInDay = 24;

// ---- Errors

inline mox_obj_err_t monitorError(int32_t code, std::string_view text)
{
    return platformError(code, text, MOX_ERROR, MOX_AREA_ENVIRONMENTAL_MONITOR);
}

// The error of a fixed-port switch for data that only a chassis has.
inline mox_obj_err_t notOnThisPlatform()
{
    return libraryError(MOX_NOT_ON_PLATFORM, "Not supported on this platform");
}

// ---- Values that clients send back as they were read

// A Get shows this as the statistics to clear, so that none are cleared.
constexpr uint16_t noStatistics = UINT16_MAX;

// Plain replies show this for an idle time-out that is not known, since 0 would switch it off.
constexpr uint32_t unknownTimeout = UINT32_MAX;

// Of the message of the day, a Get shows only the first line.
inline std::string_view firstLineOf(std::string_view message)
{
    return message.substr(0, message.find('\n'));
}

// ---- Rules

void valueOrUnsupported(PropertyGet& get, bool exists, const auto& value)
{
    if (exists)
        get.value(value);
    else
        get.unsupported();
}

// ---- Headers of units

// These treat "none" as empty, since it is the content of fields that were never written.
inline bool isBlank(std::string_view text)
{
    return text.empty() || text == "none";
}
inline bool beginsBlank(std::string_view text)
{
    return text.empty() || text.starts_with("none");
}

inline std::string dayMonthYear(const EmDate& date)
{
    return format("Day: %2d  Month: %2d  Year: %d", date.day, date.month, date.year);
}

inline std::string paddedDate(const EmDate& date)
{
    return format("%2d/%2d/%4d", date.month, date.day, date.year);
}

// ---- Lists

// Finds the first unit of the chassis that passes the test. Returns 0, even if there is none, or the monitor's code.
int findChassisUnit(std::optional<EmChassisUnit>& found, auto&& test)
{
    int count = 0;
    if (const int status = em_GetChassisObjectCount(&count))
        return status;
    return readInRanges(count, em_GetChassisInfo, [&](const EmChassisUnit& unit) {
        if (test(unit))
            found = unit;
        return found.has_value();
    });
}

} // namespace mox
