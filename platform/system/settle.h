// Pauses in which hardware settles after a change.
#pragma once

#include <chrono>

namespace mox {

// Holds the calling thread.
void letSettle(std::chrono::milliseconds);

// From now on there are no pauses: tests run on a switch that settles at once.
void settleAtOnce();

} // namespace mox
