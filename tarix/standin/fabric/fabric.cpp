#include "tarix/fabric.h"

#include <algorithm>
#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/standin/fabric/fabric.h"

using namespace tarix;

namespace tarix {

const Fabric& currentFabric()
{
    static const auto& none = *new Fabric;
    return currentSwitch() ? currentSwitch()->part<Fabric>() : none;
}

int currentDomain()
{
    return currentSwitch() ? model().records.switches[currentSwitch()->number].domain : -1;
}

const RemoteSwitch* findDomain(int domain)
{
    const auto& switches = currentFabric().switches;
    const auto found = switches.find(domain);
    return found == switches.end() ? nullptr : &found->second;
}

bool isLoggedIn(const Device& device)
{
    if (!currentSwitch()->enabled)
        return false;
    if (device.remote) {
        const RemoteSwitch* owner = findDomain(device.portId >> 16);
        return owner && owner->reachable;
    }
    if (device.port >= 0)
        return model().records.ports[device.port].state == PortRecord::ONLINE;
    const auto& units = model().part<Inventory>().units;
    const auto blade = units.find({EM_CLASS_BLADE, device.slot});
    return blade == units.end() || blade->second.state == EM_ON;
}

const Device* findDevice(const uint8_t portWwn[8])
{
    for (const Device& device : currentFabric().devices)
        if (memcmp(device.portWwn.data(), portWwn, sizeof(Wwn)) == 0 && isLoggedIn(device))
            return &device;
    return nullptr;
}

const Device* findDevice(uint32_t portId)
{
    for (const Device& device : currentFabric().devices)
        if (device.portId == portId && isLoggedIn(device))
            return &device;
    return nullptr;
}

int portIndexOf(const Device& device)
{
    return device.port >= 0 ? device.port : int(device.portId >> 8 & 0xff);
}

Wwn fabricPortOf(const Device& device)
{
    return device.port >= 0 ? model().ports.at(device.port).wwn : device.fabricPortWwn;
}

std::vector<int> portsTo(const RemoteSwitch& other)
{
    std::vector<int> ports;
    const LogicalSwitch* current = currentSwitch();
    for (const auto& [number, port] : model().ports) {
        const PortRecord& record = model().records.ports[number];
        if (current->enabled && current->ports.fc[number] & PortMap::MEMBER && record.kind & PortRecord::E_PORT &&
            record.state == PortRecord::ONLINE && std::ranges::equal(other.wwn, record.peer.nodeWwn))
            ports.push_back(number);
    }
    return ports;
}

Wwn wwnAt(const uint8_t bytes[8])
{
    Wwn wwn;
    std::copy_n(bytes, wwn.size(), wwn.begin());
    return wwn;
}

} // namespace tarix

int nsWwnToId(const uint8_t portWwn[8])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Device* device = findDevice(portWwn);
    return device ? int(device->portId) : -1;
}
