#include "providers/switch/switch_changes.h"

#include <algorithm>

#include "platform/ports/gige_ports.h"
#include "platform/result.h"
#include "platform/switch/configuration.h"
#include "platform/switch/switch_records.h"
#include "platform/switch/wwn.h"
#include "tarix/chassis.h"
#include "tarix/ls.h"
#include "tarix/port.h"
#include "tarix/port_state.h"
#include "tarix/port_link.h"
#include "tarix/switch_modes.h"

namespace mox {

namespace {

bool hasIclPorts()
{
    const auto* members = portMap();
    for (int port = 0; members && port < fcPortLimit; ++port)
        if (members->fc[port] & PortMap::MEMBER && fportICLPort(switchHandle(), port) > 0)
            return true;
    return false;
}

bool isOnBladeWithoutXisl(int gePort)
{
    constexpr int bladeWithoutXisl = 24;
    int slot = 0;
    int portInSlot = 0;
    int bladeId = 0;
    return fgePortGetSlot(switchHandle(), gePort, &slot, nullptr, &portInSlot) >= 0 &&
           fGetBladeID(switchHandle(), slot, &bladeId) >= 0 && bladeId == bladeWithoutXisl;
}

bool hasGePortsWithoutXisl()
{
    for (int port = 0; port < gePortLimit; ++port) {
        if (findGePort(port) && isOnBladeWithoutXisl(port))
            return true;
    }
    return false;
}

// An edge fabric is one that contains a front phantom domain, which stands for an FC router.
bool isInEdgeFabric()
{
    return std::ranges::any_of(fabricDomains(), [](uint8_t domain) { return essIsDomainFrontPhantom(domain, 0) != 0; });
}

const char* defaultSwitchRefusal()
{
    constexpr int chassisModels[] = {165, 166, 179, 180, 200, 201};
    if (std::ranges::count(chassisModels, sysconModel()))
        return "ERROR! XISL cannot be enabled on default switch in chassis";
    return ls_get_sys_attribute("DFSW_NO_LF", nullptr) != 0 ? "ERROR! switch is not LF capable." : nullptr;
}

int writeXislAttribute(bool on)
{
    return ls_set_attribute(getMySwitch(), "LF", on ? "1" : "0");
}

} // namespace

int32_t switchAttribute(const char* name)
{
    return ls_get_attribute(getMySwitch(), name, nullptr);
}

SettingStatus changeAddressMode(int32_t mode)
{
    const int status = fswitchConfigAddrMode(switchHandle(), mode);
    const char* text = nullptr;
    fswitchAddrModeGetErrorMsg(switchHandle(), status, &text);
    return {status == ADDRESS_MODE_UNCHANGED ? 0 : status, text ? text : ""};
}

SettingStatus changePersistentPidMode(bool on)
{
    const int status = fswitchConfigPersistentPIDMode(switchHandle(), on);
    const char* text = nullptr;
    if (status != 0)
        fswitchConfigPersistentPIDModeGetErrorMsg(switchHandle(), status, &text);
    return {status, text ? text : ""};
}

const char* xislRefusal(bool on)
{
    if (on && isAppHeaderConfiguredInLS())
        return "Application-Header is enabled on one or more ports of this switch";
    if (switchAttribute("BSW") != 0)
        return "ERROR! XISL configuration is not allowed in base switch.";
    if (const char* refusal = getMySwitch() == 0 ? defaultSwitchRefusal() : nullptr)
        return refusal;
    if (hasIclPorts())
        return "ERROR! switch contains ICL ports.";
    if (hasGePortsWithoutXisl())
        return "ERROR! switch contains GigE ports.";
    if (on && !switchIsDisabled() && isInEdgeFabric())
        return "ERROR! This logical switch is part of edge fabric and is not allowed to use XISL.";
    return nullptr;
}

XislStatus storeXislUse(bool on)
{
    const bool former = switchAttribute("LF") > 0;
    if (const int status = writeXislAttribute(on))
        return {.attribute = status};
    const int status = storeConfig(xislUseKey, on);
    if (status != 0)
        bestEffort(writeXislAttribute(former));
    return {.key = status};
}

} // namespace mox
