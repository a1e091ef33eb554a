// The state of the FC router, the texts of its codes, and its neighbours in edge fabrics.
#include "tarix/isw.h"

#include <algorithm>
#include <cstdio>

#include "platform/text/words.h"
#include "tarix/standin/fcr/service.h"

using namespace tarix;

namespace {

constexpr mox::Word<> errorTexts[] = {
    {"The FC router service is not running", ISW_NOT_RUNNING},
    {"The FC router service has no memory left", ISW_NO_MEMORY},
    {"The FC router service refuses the arguments", -13},
    {"The FC router service is busy", ISW_BUSY},
    {"The FC router service does not know this value", ISW_BAD_ARGUMENT},
};

} // namespace

uint16_t tarix::backboneOf(const Router& router)
{
    for (const auto& [number, one] : model().switches)
        if (one.base && model().chassis.virtualFabrics)
            return uint16_t(one.fabricId);
    return router.backboneFabricId;
}

int isw_get_fcr_state(uint16_t* state)
{
    return withRouter(__func__, [&](Router& router) {
        *state = router.state;
        return 0;
    });
}

int isw_set_fcr_state(int state)
{
    return withRouter(__func__, [&](Router& router) -> int {
        if (state != ISW_ENABLED && state != ISW_DISABLED)
            return ISW_BAD_ARGUMENT;
        const auto isEnabled = [](const auto& port) {
            return port.second.admin == 1 && !(model().records.ports[port.first].flags & PortRecord::DISABLED);
        };
        if (state == ISW_DISABLED && std::ranges::any_of(router.exPorts, isEnabled))
            return ISW_BUSY;
        router.state = uint16_t(state);
        return 0;
    });
}

int isw_get_fabric_tag(uint16_t* backboneFabricId)
{
    return withRouter(__func__, [&](Router& router) {
        *backboneFabricId = backboneOf(router);
        return 0;
    });
}

int isw_get_err_string(int code, char* text, int size)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (const char* known = mox::wordOfValue(errorTexts, code))
        return snprintf(text, size, "%s", known);
    return snprintf(text, size, "FC router error %d", code);
}

int isw_get_edge_nbrwwn_info(const uint8_t nodeWwn[8], EdgeNeighbour* out)
{
    return withRouter(__func__, [&](Router& router) {
        for (const IswRoute& route : routesOf(router)) {
            if (!std::equal(nodeWwn, nodeWwn + 8, route.neighbourWwn))
                continue;
            *out = usedMemory<EdgeNeighbour>();
            snprintf(out->switchName, sizeof out->switchName, "%s", route.switchName);
            return 0;
        }
        return -1;
    });
}

int isw_get_edge_wwn_info(int port, IswEdge* edge)
{
    constexpr int principalDomain = 1; // an EX-port is connected to the principal switch of its fabric
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& router = model().part<RouterService>();
    if (!router || !router->exPorts.contains(port))
        return -1;
    *edge = usedMemory<IswEdge>();
    edge->domain = principalDomain;
    std::ranges::copy(router->exPorts.at(port).neighbourNodeWwn, edge->switchWwn);
    std::ranges::copy(router->exPorts.at(port).neighbourPortWwn, edge->portWwn);
    return 0;
}
