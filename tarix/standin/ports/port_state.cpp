#include "tarix/port_state.h"

#include <cstdio>

#include "tarix/standin/call.h"
#include "tarix/standin/ficon/ficon.h"
#include "tarix/standin/monitoring/observations.h"
#include "tarix/standin/ports/settings.h"
#include "tarix/standin/ports/media.h"
#include "tarix/port_config.h"

using namespace tarix;

namespace {

constexpr int noSuchPort = -1;
constexpr int tooLong = -2;
constexpr int managedByMainframe = -3;
constexpr size_t longestName = 128;

struct FoundPort {
    Port& port;
    PortRecord& record;
};

std::optional<FoundPort> find(int number)
{
    const auto found = model().ports.find(number);
    if (found == model().ports.end())
        return std::nullopt;
    return FoundPort{found->second, model().records.ports[number]};
}

int disable(int number, int reason)
{
    const auto found = find(number);
    if (!found)
        return noSuchPort;
    auto& record = found->record;
    record.transitions += !(record.flags & PortRecord::DISABLED);
    record.flags |= PortRecord::DISABLED;
    record.disableReason = reason;
    updateLink(number);
    return 0;
}

// In FMS mode, ports are neither disabled nor enabled persistently. There, enabling ends a disabling from before.
bool inFmsMode()
{
    return currentSwitch() && currentSwitch()->part<Ficon>().managed;
}

int enable(int number)
{
    const auto found = find(number);
    if (!found || (found->port.part<PortSettings>().persistentlyDisabled && !inFmsMode()))
        return noSuchPort;
    found->port.part<PortSettings>().persistentlyDisabled = false;
    auto& record = found->record;
    record.transitions += (record.flags & PortRecord::DISABLED) != 0;
    record.flags &= ~PortRecord::DISABLED;
    record.disableReason = 0;
    updateLink(number);
    if (auto* owner = findSwitch(ownerOf(number))) {
        owner->part<Dashboard>().fencedPorts.erase(number);
        owner->part<Dashboard>().decommissionedPorts.erase(number);
    }
    return 0;
}

enum class Link { NoModule, NoLight, InSync, Faulty };

Link linkOf(int number)
{
    const auto found = find(number);
    if (!found || !found->port.part<MediaSlot>())
        return Link::NoModule;
    if (found->record.state == PortRecord::FAULTY)
        return Link::Faulty;
    return found->record.state == PortRecord::ONLINE ? Link::InSync : Link::NoLight;
}

int isLink(const char* function, int port, Link link)
{
    const Call call(function);
    return call.fails ? call.code : linkOf(port) == link;
}

int isNever(const char* function)
{
    const Call call(function);
    return call.code;
}

} // namespace

int fportICLPort(SwitchHandle, int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto found = find(port);
    return found && found->record.attributes & PortRecord::ICL;
}

int fportFcoEPort(SwitchHandle handle, int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* owner = findSwitch(handle);
    return owner && find(port) && (owner->ports.fc[port] & PortMap::TYPE) == PortMap::FCOE;
}

int fportFlexPort(SwitchHandle, int port, int mode, char* text, int size)
{
    const Call call(__func__);
    snprintf(text, size, "%s", "The protocol of this port cannot be changed");
    if (call.fails)
        return call.code;
    const auto found = find(port);
    constexpr auto flex = PortCapability::flexPort;
    if (!found || !(found->port.capabilities[flex.word] & flex.mask))
        return noSuchPort;
    found->record.kind &= ~PortRecord::ETHERNET;
    if (mode == 0)
        found->record.kind |= PortRecord::ETHERNET;
    return 0;
}

int fportDisabled(SwitchHandle, int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto found = find(port);
    return found && found->record.flags & PortRecord::DISABLED;
}

int fportPersistentlyDisabled(SwitchHandle, int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto found = find(port);
    return found && found->port.part<PortSettings>().persistentlyDisabled;
}

int fportDoDisable(SwitchHandle, int port, int, int reason)
{
    const Call call(__func__);
    return call.fails ? call.code : disable(port, reason);
}

int fportDoEnable(SwitchHandle, int port, int)
{
    const Call call(__func__);
    return call.fails ? call.code : enable(port);
}

int portDisableAudit(int port)
{
    const Call call(__func__);
    return call.fails ? call.code : disable(port, 0);
}

int portEnableAudit(int port)
{
    const Call call(__func__);
    return call.fails ? call.code : enable(port);
}

const char* portOpErrMsg(int code)
{
    const Call call(__func__);
    return !call.fails && code == noSuchPort ? "The port does not exist or is persistently disabled" : nullptr;
}

int portCfgPersistentEnableAudit(int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (inFmsMode())
        return managedByMainframe;
    if (const auto found = find(port))
        found->port.part<PortSettings>().persistentlyDisabled = false;
    return enable(port);
}

int portCfgPersistentDisableAudit(int port, int, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (inFmsMode())
        return managedByMainframe;
    if (const auto found = find(port))
        found->port.part<PortSettings>().persistentlyDisabled = true;
    return disable(port, 0);
}

int portGetName(int port, char text[256])
{
    const Call call(__func__);
    const auto found = find(port);
    snprintf(text, 256, "%s", found ? found->port.name.c_str() : "");
    return call.fails ? call.code : found ? 0 : noSuchPort;
}

int portSetName(int port, const char* text)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const std::string name = text;
    const auto found = find(port);
    if (!found)
        return noSuchPort;
    if (name.size() > longestName)
        return tooLong;
    found->port.name = name;
    return 0;
}

const char* fportStateName(SwitchHandle, int port)
{
    const Call call(__func__);
    const auto found = find(port);
    return found && found->record.state == PortRecord::ONLINE ? "Online " : "Offline ";
}

const char* fportPhysName(SwitchHandle, int port)
{
    const Call call(__func__);
    switch (linkOf(port)) {
    case Link::NoModule:
        return "No_Module";
    case Link::NoLight:
        return "No_Light ";
    case Link::InSync:
        return "In_Sync  ";
    default:
        return "Port_Flt ";
    }
}

int fportPhysState(SwitchHandle, int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    constexpr int noModule = 11;
    constexpr int inSync = 4;
    constexpr int other = 6;
    const Link link = linkOf(port);
    return link == Link::NoModule ? noModule : link == Link::InSync ? inSync : other;
}

int fportPhysNoCard(SwitchHandle, int)
{
    return isNever(__func__);
}

int fportPhysNoModule(SwitchHandle, int port)
{
    return isLink(__func__, port, Link::NoModule);
}

int fportPhysLaserFalt(SwitchHandle, int)
{
    return isNever(__func__);
}

int fportPhysNoLight(SwitchHandle, int port)
{
    return isLink(__func__, port, Link::NoLight);
}

int fportPhysNoSync(SwitchHandle, int)
{
    return isNever(__func__);
}

int fportPhysInSync(SwitchHandle, int port)
{
    return isLink(__func__, port, Link::InSync);
}

int fportPhysPortFalt(SwitchHandle, int port)
{
    return isLink(__func__, port, Link::Faulty);
}

int fportPhysHardFalt(SwitchHandle, int)
{
    return isNever(__func__);
}

int fportPhysDiagFalt(SwitchHandle, int)
{
    return isNever(__func__);
}

int fportPhysLockRef(SwitchHandle, int)
{
    return isNever(__func__);
}
