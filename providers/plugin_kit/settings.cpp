#include <mox/plugin_kit/switch.h>

#include <unistd.h>

#include "core/async/remote_download.h"
#include "platform/events.h"
#include "platform/guards.h"
#include "platform/log.h"
#include "platform/switch/configuration.h"
#include "platform/switch/switch_records.h"
#include "platform/system/child.h"
#include "providers/plugin_kit/results.h"
#include "tarix/config.h"
#include "tarix/ham.h"

using namespace mox;
using namespace mox::plugin_kit;
using namespace std::chrono_literals;

namespace {

constexpr char csctlKey[] = "vyx.csctlMode"; // of logical switch 0
constexpr uint32_t csctlModeChanged = 0x180015;

// Whether a standby control processor will take over with what is set now, and knows of automatic
// mode. One that is not in step with this one is not asked.
bool standbyKnowsAutoMode()
{
    constexpr int32_t inStep = HAM_HEARTBEAT | HAM_SYNCHRONIZED;
    const int status = getHAMStat();
    if (status < 0 || !(status & HAM_STANDBY_HEALTHY) || (status & HAM_ENABLED && (status & inStep) != inStep))
        return true;
    return fisSwitch71FeatureCapable(switchHandle()) != 0;
}

constexpr char fastboot[] = "/tarix/cliexec/fastboot";

void runOnPeer(const char* address, const std::vector<std::string>& command, std::chrono::seconds timeLimit)
{
    std::vector<std::string> arguments{"/usr/bin/rsh", address};
    arguments.insert(arguments.end(), command.begin(), command.end());
    runChild(arguments, {.timeLimit = timeLimit});
}

void restartPeer()
{
    const char* address = get_peer_ip_str();
    if (!address) {
        MOX_LOG(1, "The standby control processor has no address\n");
        return;
    }
    runOnPeer(address, {"sync"}, 60s);
    runOnPeer(address, {"/sbin/hainfo", "RebootReason", "InteropMode"}, 10s);
    runOnPeer(address, {fastboot}, 10s); // it may go down before it answers
}

} // namespace

int32_t mox_vyx_validation_csctl(int32_t mode, char* refusal, uint32_t size)
{
    tell(refusal, size, "");
    return guardedWith(0, [&] {
        const LogicalSwitchGuard onDefaultSwitch(0);
        if (mode == MOX_CSCTL_AUTO && !standbyKnowsAutoMode()) {
            tell(refusal, size, "Auto Csctl mode can't be set. Standby CP has lower version.\n");
            return 0;
        }
        if (storeConfig(csctlKey, mode) != 0 || configUpdate() < 0) {
            tell(refusal, size, "Csctl mode can't be stored.\n");
            return 0;
        }
        raiseEvent(csctlModeChanged, mode == MOX_CSCTL_AUTO ? "Auto Mode" : "Default Mode");
        return 1;
    });
}

int32_t mox_get_csctl()
{
    return guardedWith(-1, [] {
        const LogicalSwitchGuard onDefaultSwitch(0);
        return configInteger(csctlKey, -1);
    });
}

int32_t mox_downloadFiles(const MOX_RemoteFolder* folder, int32_t fabricId, char* error, uint32_t size)
{
    tell(error, size, "");
    if (!folder)
        return 0;
    return guardedWith(0, [&] {
        const auto orEmpty = [](const char* text) { return text ? text : ""; };
        const Download download = downloadFiles({.protocol = orEmpty(folder->protocol),
                                                 .host = orEmpty(folder->host),
                                                 .user = orEmpty(folder->user),
                                                 .password = orEmpty(folder->password),
                                                 .path = orEmpty(folder->path),
                                                 .port = orEmpty(folder->port)},
                                                fabricId);
        tell(error, size, download.error);
        return download.succeeded;
    });
}

int32_t configSystemReboot()
{
    return guardedWith(-1, [] {
        configUpdate();
        const int status = getHAMStat();
        if (status >= 0 && status & HAM_ACTIVE) {
            if (status & HAM_SYNCHRONIZED)
                restartPeer();
            else
                runChild({"hadisable"}, {.timeLimit = 60s});
        }
        sync();
        runChild({"/sbin/hainfo", "RebootReason", "interopMode"}, {.timeLimit = 10s});
        return runChild({fastboot}, {.input = "y\ny\ny\ny\n", .timeLimit = 10min}).status;
    });
}
