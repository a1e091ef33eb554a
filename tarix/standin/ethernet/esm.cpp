#include "tarix/esm.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "tarix/standin/call.h"
#include "tarix/standin/ethernet/extension.h"

using namespace tarix;

namespace {

// The ports in a slot of one kind, in order.
std::vector<int> portsOf(int slot, int kind)
{
    std::vector<int> ports;
    for (const auto& [number, port] : model().gePorts)
        if (port.slot == slot && port.kind == kind)
            ports.push_back(port.portInSlot);
    std::sort(ports.begin(), ports.end());
    return ports;
}

} // namespace

int esm_portcfg_get(int, int port, int kind, EsmPortConfig** out, int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    std::vector<EsmPortConfig> asked;
    std::copy_if(model().part<Extension>().ports.begin(), model().part<Extension>().ports.end(),
                 std::back_inserter(asked),
                 [&](const auto& one) { return one.kind == kind && (port == -1 || one.port == port); });
    *count = int(asked.size());
    *out = asked.empty() ? nullptr : static_cast<EsmPortConfig*>(malloc(asked.size() * sizeof asked[0]));
    std::copy(asked.begin(), asked.end(), *out);
    return 0;
}

int esm_get_min_port(int slot, int, int, int kind)
{
    const Call call(__func__);
    const auto ports = portsOf(slot, kind);
    return call.fails ? call.code : ports.empty() ? -1 : ports.front();
}

int esm_get_max_port(int slot, int, int, int kind)
{
    const Call call(__func__);
    const auto ports = portsOf(slot, kind);
    return call.fails ? call.code : ports.empty() ? -1 : ports.back();
}

int esm_get_uport(int slot, int portInSlot, int kind)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (const auto& [number, port] : model().gePorts)
        if (port.slot == slot && port.portInSlot == portInSlot && port.kind == kind)
            return number;
    return -1;
}

int esm_port_present(int port, int kind)
{
    const Call call(__func__);
    const auto found = model().gePorts.find(port);
    return !call.fails && found != model().gePorts.end() && found->second.kind == kind;
}

const char* esm_lasterr(int)
{
    return model().part<Extension>().error.c_str();
}
