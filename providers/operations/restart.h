// Restarting and halting the switch on request.
#pragma once

#include <chrono>

namespace mox {

// The time that the announcement gets to reach the client before the switch goes down.
extern std::chrono::milliseconds timeToAnswer;

} // namespace mox
