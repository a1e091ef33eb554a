// How long the switch has been running.
#pragma once

#include <cstdint>

namespace mox {

enum UptimeMode : int32_t {
    SINCE_START = 1,
    SINCE_BASE = 2, // counted from the uptime in the base file
};
int64_t getsysUptime(int32_t mode); // seconds; -1: not known

} // namespace mox
