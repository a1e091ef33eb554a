// Restarting the switch, and how long it has been running.
#pragma once

#include <cstdint>

namespace mox {

// Restarts the control processors after a change of the interoperability mode: the standby one
// first. The wait status of the last command.
int32_t configSystemReboot();

enum UptimeMode : int32_t {
    SINCE_START = 1,
    SINCE_BASE = 2, // since the uptime that the base file holds
};
int64_t getsysUptime(int32_t mode); // seconds; -1: not known

void printTimeStr(); // the time, to the debug log

} // namespace mox
