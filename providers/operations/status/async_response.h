// The status objects of async requests.
#pragma once

#include <chrono>

namespace mox {

// The time in which a firmware download has to report that it cannot start.
extern std::chrono::milliseconds firmwareStartTime;

} // namespace mox
