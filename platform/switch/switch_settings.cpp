#include "platform/switch/switch_settings.h"

#include "platform/events.h"
#include "platform/guards.h"
#include "platform/switch/configuration.h"
#include "platform/switch/switch_records.h"
#include "tarix/ag.h"
#include "tarix/config.h"
#include "tarix/ham.h"
#include "tarix/port.h"

namespace mox {

namespace {

constexpr char csctlKey[] = "vyx.csctlMode";
constexpr char npivLimitKey[] = "switch.login.perPortMax";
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

// Keeps the switch disabled, unless it was so before.
class DisabledSwitch {
public:
    DisabledSwitch() : wasDisabled(fswitchStateGet(switchHandle()) == 2)
    {
        isDisabled = wasDisabled || fswitchDisable(switchHandle()) == 0;
    }
    ~DisabledSwitch() { enable(); }
    DisabledSwitch(const DisabledSwitch&) = delete;
    DisabledSwitch& operator=(const DisabledSwitch&) = delete;

    explicit operator bool() const { return isDisabled; }

    bool enable()
    {
        if (!isDisabled || wasDisabled)
            return true;
        isDisabled = false;
        return fswitchEnable(switchHandle()) == 0;
    }

private:
    bool wasDisabled;
    bool isDisabled;
};

} // namespace

bool mox_vyx_validation_csctl(int32_t mode, std::string& refusal)
{
    const LogicalSwitchGuard onDefaultSwitch(0);
    if (mode == CSCTL_AUTO && !standbyKnowsAutoMode()) {
        refusal = "Auto Csctl mode can't be set. Standby CP has lower version.\n";
        return false;
    }
    if (storeConfig(csctlKey, mode) != 0 || configUpdate() < 0) {
        refusal = "Csctl mode can't be stored.\n";
        return false;
    }
    raiseEvent(csctlModeChanged, mode == CSCTL_AUTO ? "Auto Mode" : "Default Mode");
    return true;
}

int32_t mox_get_csctl()
{
    const LogicalSwitchGuard onDefaultSwitch(0);
    return configInteger(csctlKey, -1);
}

int32_t get_npivlimit()
{
    return configInteger(npivLimitKey, 126);
}

bool set_npivlimit(uint32_t limit)
{
    const auto wanted = static_cast<int32_t>(limit);
    if (limit > npivLimitMaximum)
        return false;
    configInit();
    if (wanted == get_npivlimit())
        return true;
    DisabledSwitch disabled;
    if (!disabled || storeConfig(npivLimitKey, wanted) != 0)
        return false;
    const bool lasts = configUpdate() >= 0;
    return disabled.enable() && lasts;
}

bool clearNFMapping(int32_t port, std::string& message)
{
    constexpr uint32_t nPort = PORT_G_LOCKED | PORT_E_DISABLED;
    uint32_t configuration[4]{};
    if (fportGetCfgBm(switchHandle(), port, configuration) < 0)
        message = "Unable to get Nport configuration";
    else if ((configuration[0] & nPort) != nPort)
        message = "Port[s] not configured as N Port";
    else if (agd_portcfgnporttopo(port, nullptr, 0) != 0)
        message = "Failed to clear N-F Map";
    else
        return true;
    return false;
}

} // namespace mox
