// The switch's clock, the texts of its time service, and its time zone.
#pragma once

#include <ctime>
#include <string>

namespace mox {

// Returns the time of the switch's clock. A simulated switch has one of its own, which time() does not know.
time_t switchTime();

// Stores the text that a function of the time service returns. Returns its status.
int askClockText(int (*ask)(char**), std::string& text);

// Returns the text for a status of tsValidateTimeZone other than 0.
const char* refusalOfZoneOffset(int status);

// Sets the time zone by its offset. Where the service stores zones by name, the name for the offset is used. Returns 0,
// or the service's status.
int applyZoneOffset(int hours, int minutes);

// Sets the time zone by its name. Returns the service's status.
int applyZoneName(const char* name);

} // namespace mox
