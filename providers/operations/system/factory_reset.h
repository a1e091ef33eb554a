// Going back to the factory's configuration.
#pragma once

#include <chrono>

namespace mox {

// How long the answer has to reach the client before the switch reboots.
extern std::chrono::milliseconds timeToAnswerReset;

} // namespace mox
