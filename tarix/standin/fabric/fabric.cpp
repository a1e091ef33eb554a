#include "tarix/fabric.h"

#include <algorithm>
#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"

using namespace tarix;

int essQueryVendUniqCap(int domain, int, int, int item, void* value, int* length, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* current = currentSwitch();
    if (!current)
        return -1000;
    const auto other = current->part<Fabric>().switches.find(domain);
    if (other == current->part<Fabric>().switches.end() || !other->second.reachable)
        return -1000;
    const auto capability = other->second.capabilities.find(item);
    if (capability == other->second.capabilities.end())
        return -1002;
    *length = std::min<int>(*length, capability->second.size());
    memcpy(value, capability->second.data(), *length);
    return 0;
}

int nsWwnToId(const uint8_t portWwn[8])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* current = currentSwitch();
    if (!current)
        return -1;
    for (const Device& device : current->part<Fabric>().devices)
        if (std::equal(device.portWwn.begin(), device.portWwn.end(), portWwn))
            return device.portId;
    return -1;
}
