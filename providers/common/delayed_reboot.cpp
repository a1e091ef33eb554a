/*
 * Starts a reboot and returns at once, either through the reboot command after a delay or on a
 * thread of its own.
 */
#include "providers/common/delayed_reboot.h"

#include <system_error>
#include <thread>

#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "tarix/reboot.h"

namespace mox {

bool startRebootCommand(const std::vector<std::string>& options, std::chrono::milliseconds delay)
{
    std::vector<std::string> command{"/tarix/cliexec/reboot"};
    command.insert(command.end(), options.begin(), options.end());
    // The guard must live until startLater has returned, so it has a name; a temporary would end
    // before the call.
    const EffectiveUserGuard effectiveUser;
    return startLater(delay, command);
}

bool startSystemReboot()
{
    try {
        // The thread is detached because destroying one that is still joinable would terminate the
        // process. The constructor throws if no thread can be created.
        std::thread(reboot_system, nullptr).detach();
        return true;
    } catch (const std::system_error&) {
        return false;
    }
}

} // namespace mox
