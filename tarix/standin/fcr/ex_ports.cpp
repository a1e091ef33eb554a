#include <algorithm>
#include <cstdlib>

#include "tarix/standin/call.h"
#include "tarix/standin/fcr/router.h"
#include "tarix/isw.h"
#include "tarix/port_link.h"

using namespace tarix;

namespace {

constexpr int noRouter = -5;
constexpr int badArguments = -13;

template <typename Value>
void store(Value& to, Value value, int unchanged)
{
    if (value != static_cast<Value>(unchanged))
        to = value;
}

} // namespace

int isw_get_ex_ports(ExPort** out, int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().part<RouterService>())
        return noRouter;
    const auto& ports = model().part<RouterService>()->exPorts;
    *count = int(ports.size());
    *out = ports.empty() ? nullptr : static_cast<ExPort*>(malloc(ports.size() * sizeof(ExPort)));
    ExPort* next = *out;
    for (const auto& [port, config] : ports)
        *next++ = {config, port};
    return 0;
}

int isw_get_ex_cfg(int port, ExPortConfig* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().part<RouterService>())
        return noRouter;
    const auto& ports = model().part<RouterService>()->exPorts;
    const auto found = ports.find(port);
    *out = found == ports.end() ? ExPortConfig{} : found->second;
    return 0;
}

int isw_set_ex_cfg(int port, const ExPortConfig* wanted)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().part<RouterService>())
        return noRouter;
    if (!model().ports.contains(port))
        return badArguments;
    ExPortConfig& config = model().part<RouterService>()->exPorts[port];
    store(config.admin, wanted->admin, EX_ADMIN_UNCHANGED);
    store(config.edgeFabricId, wanted->edgeFabricId, EX_ADMIN_UNCHANGED);
    store(config.domain, wanted->domain, EX_ADMIN_UNCHANGED);
    store(config.resourceTimeout, wanted->resourceTimeout, EX_TIMEOUT_UNCHANGED);
    store(config.errorTimeout, wanted->errorTimeout, EX_TIMEOUT_UNCHANGED);
    store(config.pidFormat, wanted->pidFormat, EX_PID_FORMAT_UNCHANGED);
    store(config.interopMode, wanted->interopMode, EX_MODE_UNCHANGED);
    store(config.negotiate, wanted->negotiate, EX_MODE_UNCHANGED);
    store(config.frontDomain, wanted->domain, EX_ADMIN_UNCHANGED);
    store(config.frontState, int32_t{wanted->negotiate}, EX_MODE_UNCHANGED);
    uint32_t& kind = model().records.ports[port].kind;
    kind = config.admin == 1 ? kind | PortRecord::EX_PORT : kind & ~PortRecord::EX_PORT;
    return 0;
}

int isw_set_rport_cost(int port, int cost)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().part<RouterService>())
        return noRouter;
    const auto found = model().part<RouterService>()->exPorts.find(port);
    if (found == model().part<RouterService>()->exPorts.end())
        return badArguments;
    found->second.portCost = cost;
    return 0;
}

int isw_get_routes(IswRoute** out, int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().part<RouterService>())
        return noRouter;
    const auto& routes = model().part<RouterService>()->routes;
    *count = int(routes.size());
    *out = static_cast<IswRoute*>(calloc(routes.size() + 1, sizeof(IswRoute)));
    std::copy(routes.begin(), routes.end(), *out);
    return 0;
}

int isw_get_nbr_slotport_info(int port, IswSlotPort* out)
{
    const Call call(__func__);
    return call.fails ? call.code : fabGetRemSlotPort(port, &out->slot, &out->port);
}

int iswPortCfgDefault(int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    auto& router = model().part<RouterService>();
    if (!router)
        return noRouter;
    if (router->exPorts.erase(port))
        model().records.ports[port].kind &= ~PortRecord::EX_PORT;
    std::erase_if(router->routes, [&](const IswRoute& route) { return route.port == port; });
    return 0;
}
