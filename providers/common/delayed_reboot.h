// Reboots after a change of mode. The request is still answered, because these functions do not wait. Call them last,
// when all changes of the request are committed.
#pragma once

#include <chrono>
#include <string>
#include <vector>

namespace mox {

// Runs the reboot command with these options after the delay. Returns false when it cannot be started.
bool startRebootCommand(const std::vector<std::string>& options, std::chrono::milliseconds delay = {});

// Starts the platform's own reboot after a change of the virtual-fabric mode. Returns false when that fails.
bool startSystemReboot();

} // namespace mox
