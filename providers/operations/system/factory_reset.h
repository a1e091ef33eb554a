// Resetting the switch to the factory's configuration.
#pragma once

#include <chrono>

namespace mox {

// The time that the reply gets to reach the client before the switch reboots.
extern std::chrono::milliseconds timeToAnswerReset;

} // namespace mox
