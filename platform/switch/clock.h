// The time service: its texts, and time zones by their offset from GMT.
#pragma once

#include <string>

namespace mox {

// Takes a text that the service gives; its status.
int askClockText(int (*ask)(char**), std::string& text);

// The text for a status of tsValidateTimeZone other than 0.
const char* refusalOfZoneOffset(int status);

// The zone stays in the form that it has, offset or name. 0, or the service's status.
int applyZoneOffset(int hours, int minutes);

} // namespace mox
