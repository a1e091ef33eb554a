#include <mox/plugin_kit/ports.h>
#include <mox/plugin_kit/switch.h>

#include <unistd.h>

#include "platform/events.h"
#include "platform/guards.h"
#include "platform/log.h"
#include "platform/switch/configuration.h"
#include "platform/switch/peer_board.h"
#include "platform/switch/switch_records.h"
#include "platform/system/child.h"
#include "platform/system/remote_download.h"
#include "providers/plugin_kit/results.h"
#include "tarix/config.h"
#include "tarix/ham.h"
#include "tarix/switch.h"

using namespace mox;
using namespace mox::plugin_kit;
using namespace std::chrono_literals;

namespace {

constexpr char csctlKey[] = "vyx.csctlMode"; // this setting belongs to logical switch 0
constexpr uint32_t csctlModeChanged = 0x180015;
constexpr int32_t noCsctlMode = -1;

constexpr char npivLimitKey[] = "switch.login.perPortMax";
constexpr int32_t usualNpivLimit = 126;
constexpr uint32_t highestNpivLimit = 255;

// Stores and commits a setting. If the commit fails, the former value is stored again; otherwise the new one would be
// shown, and be saved by the next commit.
bool replaceSetting(const char* key, int32_t former, int32_t value)
{
    if (storeConfig(key, value) != 0)
        return false;
    if (configUpdate() >= 0)
        return true;
    storeConfig(key, former);
    return false;
}

// Whether automatic mode may be turned on: a standby control processor that is ready to take over has to support it.
bool standbyKnowsAutoMode()
{
    constexpr int32_t inStep = HAM_HEARTBEAT | HAM_SYNCHRONIZED;
    const int status = getHAMStat();
    if (status < 0 || !(status & HAM_STANDBY_HEALTHY) || (status & HAM_ENABLED && (status & inStep) != inStep))
        return true;
    return fisSwitch71FeatureCapable(switchHandle()) != 0;
}

constexpr char fastboot[] = "/tarix/cliexec/fastboot";

void runOnPeer(const std::string& address, const std::vector<std::string>& command, std::chrono::seconds timeLimit)
{
    std::vector<std::string> arguments{"/usr/bin/rsh", address};
    arguments.insert(arguments.end(), command.begin(), command.end());
    runChild(arguments, {.timeLimit = timeLimit});
}

void restartPeer()
{
    const auto address = peerAddress();
    if (address.empty()) {
        MOX_LOG(Important, "The standby control processor has no address");
        return;
    }
    runOnPeer(address, {"sync"}, 60s);
    runOnPeer(address, {"/sbin/hainfo", "RebootReason", "InteropMode"}, 10s);
    runOnPeer(address, {fastboot}, 10s); // it may reboot before it answers
}

} // namespace

int32_t mox_vyx_validation_csctl(int32_t mode, char* refusal, uint32_t size)
{
    tell(refusal, size, "Csctl mode can't be stored.\n");
    return guardedWith(0, [&] {
        const LogicalSwitchGuard onDefaultSwitch(0);
        if (mode == MOX_CSCTL_AUTO && !standbyKnowsAutoMode()) {
            tell(refusal, size, "Auto Csctl mode can't be set. Standby CP has lower version.\n");
            return 0;
        }
        // Never stores noCsctlMode, because readers of the key would take it for a failure.
        const auto former = storedInteger(csctlKey, MOX_CSCTL_DEFAULT);
        if (!former || !replaceSetting(csctlKey, *former, mode == MOX_CSCTL_AUTO ? MOX_CSCTL_AUTO : MOX_CSCTL_DEFAULT))
            return 0;
        tell(refusal, size, "");
        raiseEvent(csctlModeChanged, mode == MOX_CSCTL_AUTO ? "Auto Mode" : "Default Mode");
        return 1;
    });
}

int32_t mox_get_csctl()
{
    return guardedWith(-1, [] {
        const LogicalSwitchGuard onDefaultSwitch(0);
        return configInteger(csctlKey, noCsctlMode);
    });
}

int32_t get_npivlimit(int32_t* limit)
{
    if (!limit)
        return -1;
    const auto stored = storedInteger(npivLimitKey, usualNpivLimit);
    if (!stored)
        return -1;
    *limit = *stored;
    return 0;
}

int32_t set_npivlimit(uint32_t limit)
{
    if (limit > highestNpivLimit)
        return -1;
    if (configInit() != 0)
        return -1;
    const auto wanted = static_cast<int32_t>(limit);
    const auto former = storedInteger(npivLimitKey, usualNpivLimit);
    if (wanted == former)
        return 0;
    if (!former || fswitchStateGet(switchHandle()) < 0) // what is not known could not be restored
        return -1;
    if (switchIsDisabled()) // a disabled switch stays disabled
        return replaceSetting(npivLimitKey, *former, wanted) ? 0 : -1;
    if (fswitchDisable(switchHandle()) != 0)
        return -1;
    const bool stored = replaceSetting(npivLimitKey, *former, wanted);
    return fswitchEnable(switchHandle()) == 0 && stored ? 0 : -1;
}

int32_t mox_downloadFiles(const MOX_RemoteFolder* folder, int32_t fabricId, char* error, uint32_t size)
{
    tell(error, size, "");
    if (!folder)
        return 0;
    return guardedWith(0, [&] {
        const auto textOf = [](const char* text) { return std::string(orEmpty(text)); };
        const Download download = downloadFiles({.protocol = textOf(folder->protocol),
                                                 .host = textOf(folder->host),
                                                 .user = textOf(folder->user),
                                                 .password = textOf(folder->password),
                                                 .path = textOf(folder->path),
                                                 .port = textOf(folder->port)},
                                                fabricId);
        tell(error, size, download.error);
        return download.succeeded;
    });
}

int32_t configSystemReboot()
{
    return guardedWith(-1, [] {
        if (configUpdate() < 0)
            return -1; // the new setting would be lost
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
