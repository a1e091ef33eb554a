// What the Access Gateway service knows of single ports.
#include <algorithm>
#include <cstdlib>

#include "tarix/ag.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/ports/configure.h"

using namespace tarix;

namespace {

AgPortType typeOf(int port)
{
    const auto found = model().ports.find(port);
    if (found == model().ports.end())
        return AG_OFFLINE_PORT;
    // The configuration is tested before the link state, so an N-port keeps its type while it is
    // offline. Only other ports have to be online to count as F-ports.
    if (ports::has(found->second, PortConfig::nport))
        return AG_N_PORT;
    return ports::isOnline(port) ? AG_F_PORT : AG_OFFLINE_PORT;
}

// The caller passes its own name, since __func__ in here would name this template. A port of
// another type gives null, and fields not set below stay zero.
template <typename Info>
Info* describe(const char* function, int port, AgPortType type)
{
    const Call call(function);
    if (call.fails || typeOf(port) != type)
        return nullptr;
    auto* info = static_cast<Info*>(calloc(1, sizeof(Info)));
    info->port = port;
    info->address = ports::recordOf(port).address;
    return info;
}

} // namespace

int agd_get_port_type(int port)
{
    const Call call(__func__);
    return call.fails ? call.code : typeOf(port);
}

int agd_is_policyenabled(int policy)
{
    const Call call(__func__);
    // Without a current switch the answer is 0, and the switch is not dereferenced.
    return call.fails ? call.code : currentSwitch() && currentSwitch()->part<AccessGateway>().policies.contains(policy);
}

AgFPortInfo* agd_get_fport_info(int port)
{
    return describe<AgFPortInfo>(__func__, port, AG_F_PORT);
}

AgNPortInfo* agd_get_nport_info(int port)
{
    return describe<AgNPortInfo>(__func__, port, AG_N_PORT);
}

AgDevices* agd_get_fport_wwninfo(int port)
{
    const Call call(__func__);
    if (call.fails || !currentSwitch() || typeOf(port) != AG_F_PORT)
        return nullptr;
    const auto& all = currentSwitch()->part<Fabric>().devices;
    // Counting first gives the exact size of the block, which holds the header and the devices
    // behind it, so one free releases both.
    const size_t count = std::ranges::count(all, port, &Device::port);
    auto* found = static_cast<AgDevices*>(calloc(1, sizeof(AgDevices) + count * sizeof(AgDevice)));
    found->devices = reinterpret_cast<AgDevice*>(found + 1);
    // The count starts at zero from calloc and serves as the next index, so it ends as the number
    // of devices copied.
    for (const Device& device : all)
        if (device.port == port)
            std::ranges::copy(device.portWwn, found->devices[found->count++].portWwn);
    return found;
}
