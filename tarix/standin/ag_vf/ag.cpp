#include "tarix/ag.h"

#include <cstdio>
#include <utility>

#include "tarix/standin/call.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/port.h"

using namespace tarix;

namespace {

constexpr uint32_t nPort = PORT_G_LOCKED | PORT_E_DISABLED;

} // namespace

int aglib_get_nport_master(int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    constexpr int none = 255;
    const auto found = model().ports.find(port);
    if (found == model().ports.end() || (found->second.configuration[0] & nPort) != nPort)
        return none;
    return found->second.trunkMaster < 0 ? none : found->second.trunkMaster;
}

int agd_portcfgnporttopo(int port, const uint8_t* fPorts, int count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!currentSwitch())
        return -1;
    currentSwitch()->part<AccessGateway>().nPortMap[port].assign(fPorts, fPorts + count);
    return 0;
}

int agd_portcfgnport(int port, int enable)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto found = model().ports.find(port);
    if (found == model().ports.end())
        return -1;
    uint32_t& settings = found->second.configuration[0];
    const uint32_t wanted = enable ? settings | nPort : settings & ~nPort;
    constexpr int unchanged = -34;
    return std::exchange(settings, wanted) == wanted ? unchanged : 0;
}

void ag_errto_string(int, int code, char* text, int size)
{
    const Call call(__func__);
    snprintf(text, size, "The Access Gateway service refused the change (%d)", code);
}
