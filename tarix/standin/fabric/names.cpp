// The names, WWNs and domain ids of the fabric and its switches.
#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "tarix/fabric.h"
#include "tarix/port.h"
#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"

using namespace tarix;

int nsIdToWwn(uint32_t portId, uint8_t portWwn[8])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Device* device = findDevice(portId);
    if (!device)
        return -1;
    std::ranges::copy(device->portWwn, portWwn);
    return 0;
}

// Goes from the WWN to the port number and from there to the devices of the current switch. NPIV
// logins have the port number of their host and are listed too.
int nsFPnameToIds(const uint8_t switchPortWwn[8], uint32_t** portIds)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const int port = getPortByPWWN(switchPortWwn);
    if (port < 0 || !currentSwitch())
        return -1;
    std::vector<uint32_t> found;
    // A port that is not online gives an empty list and the result 0, not an error. The array is
    // allocated even then, with a zero after the last id, and the caller owns it.
    for (const Device& device : currentSwitch()->part<Fabric>().devices)
        if (device.port == port && model().records.ports[port].state == PortRecord::ONLINE)
            found.push_back(device.portId);
    *portIds = static_cast<uint32_t*>(calloc(found.size() + 1, sizeof(uint32_t)));
    std::ranges::copy(found, *portIds);
    return int(found.size());
}

int ffabGetSwitchID(SwitchHandle handle, const uint8_t nodeWwn[8])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* asked = findSwitch(handle);
    if (!asked)
        return -1;
    // The switch itself is compared apart from the others, since its domain is in its own record
    // and not a key of the fabric's switches.
    if (std::equal(asked->wwn.begin(), asked->wwn.end(), nodeWwn))
        return model().records.switches[asked->number].domain;
    for (const auto& [domain, other] : asked->part<Fabric>().switches)
        if (std::equal(other.wwn.begin(), other.wwn.end(), nodeWwn))
            return domain;
    return -1;
}

// Accepts the domain of the current switch and those of its known neighbours.
int fabGetName(int domain, char* name, int size)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* current = currentSwitch();
    if (!current)
        return -1;
    const auto& others = current->part<Fabric>().switches;
    const bool isOwn = domain == currentDomain();
    if (!isOwn && !others.contains(domain))
        return -1;
    // A name that does not fit is cut to size - 1 characters, and the result is still 0.
    snprintf(name, size, "%s", (isOwn ? current->name : others.at(domain).name).c_str());
    return 0;
}
