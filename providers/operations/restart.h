// Restarting and halting the switch on request.
#pragma once

#include <chrono>

namespace mox {

// How long the announcement has to reach the client before the switch goes down.
extern std::chrono::milliseconds timeToAnswer;

} // namespace mox
