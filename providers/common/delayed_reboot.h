// Reboots that a change of mode needs. The request is still answered: nobody waits for them. Start them
// last, when all that the request has changed is committed.
#pragma once

#include <chrono>
#include <string>
#include <vector>

namespace mox {

// Runs the reboot command with these options after the delay; false when it cannot be started.
bool startRebootCommand(const std::vector<std::string>& options, std::chrono::milliseconds delay = {});

// The platform's own reboot after a change of the virtual-fabric mode; false when it cannot be started.
bool startSystemReboot();

} // namespace mox
