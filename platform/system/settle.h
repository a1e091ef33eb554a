// Pauses that give the hardware time to settle after a change.
#pragma once

#include <chrono>

namespace mox {

// Stops the calling thread for this time.
void letSettle(std::chrono::milliseconds);

// Ends all pauses from now on, for tests.
void settleAtOnce();

} // namespace mox
