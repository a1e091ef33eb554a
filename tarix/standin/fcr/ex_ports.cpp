// The EX-ports of the FC router, and the routes through them.
#include <cstdlib>

#include "tarix/standin/events.h"
#include "tarix/standin/fcr/service.h"
#include "tarix/isw.h"
#include "tarix/port_link.h"

using namespace tarix;

namespace {

constexpr int badArguments = -13;

template <typename Value>
void store(Value& to, Value value, int unchanged)
{
    if (value != static_cast<Value>(unchanged))
        to = value;
}

void endExPort(Router& router, int port)
{
    if (router.exPorts.erase(port))
        model().records.ports[port].kind &= ~PortRecord::EX_PORT;
}

// EX-ports are only in the base switch.
const Listener<PortMoved> leaveBackbone([](const PortMoved& moved) {
    if (auto& router = model().part<RouterService>(); router && !moved.gePort)
        endExPort(*router, moved.port);
});

} // namespace

std::vector<IswRoute> tarix::routesOf(const Router& router)
{
    std::vector<IswRoute> routes;
    for (const IswRoute& route : router.routes) {
        const auto exPort = router.exPorts.find(route.port);
        if (exPort == router.exPorts.end() || !isOnlineExPort(route.port))
            continue;
        IswRoute& shown = routes.emplace_back(route);
        shown.edgeFabricId = exPort->second.edgeFabricId;
        shown.cost = uint16_t(exPort->second.portCost);
        shown.routerAddress = model().records.ports[route.port].address;
    }
    return routes;
}

int isw_get_ex_ports(ExPort** out, int* count)
{
    return withRouter(__func__, [&](Router& router) {
        const auto& ports = router.exPorts;
        *count = int(ports.size());
        *out = ports.empty() ? nullptr : static_cast<ExPort*>(malloc(ports.size() * sizeof(ExPort)));
        ExPort* next = *out;
        for (const auto& [port, config] : ports)
            *next++ = {config, port};
        return 0;
    });
}

int isw_get_ex_cfg(int port, ExPortConfig* out)
{
    return withRouter(__func__, [&](Router& router) {
        const auto& ports = router.exPorts;
        const auto found = ports.find(port);
        *out = found == ports.end() ? ExPortConfig{} : found->second;
        return 0;
    });
}

int isw_set_ex_cfg(int port, const ExPortConfig* wanted)
{
    return withRouter(__func__, [&](Router& router) {
        if (!model().ports.contains(port) || wanted->edgeFabricId > 128)
            return badArguments;
        ExPortConfig& config = router.exPorts[port];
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
    });
}

int isw_set_rport_cost(int port, int cost)
{
    return withRouter(__func__, [&](Router& router) {
        const auto found = router.exPorts.find(port);
        if (found == router.exPorts.end())
            return badArguments;
        found->second.portCost = cost;
        return 0;
    });
}

int isw_get_routes(IswList<IswRoute>** out)
{
    return withRouter(__func__, [&](Router& router) { return handOver(routesOf(router), out); });
}

int isw_get_nbr_slotport_info(int port, IswSlotPort* out)
{
    const Call call(__func__);
    return call.fails ? call.code : fabGetRemSlotPort(port, &out->slot, &out->port);
}

int iswPortCfgDefault(int port)
{
    return withRouter(__func__, [&](Router& router) {
        endExPort(router, port);
        return 0;
    });
}
