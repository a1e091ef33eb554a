// The status objects of async requests.
#pragma once

#include <chrono>

namespace mox {

// How long a firmware download may take to say that it cannot start.
extern std::chrono::milliseconds firmwareStartTime;

} // namespace mox
