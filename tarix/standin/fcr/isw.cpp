#include "tarix/isw.h"

#include <cstdio>

#include "tarix/standin/call.h"
#include "tarix/standin/fcr/router.h"

using namespace tarix;

namespace {

constexpr int noRouter = -5;

struct ErrorText {
    int code;
    const char* text;
};
constexpr ErrorText errorTexts[] = {
    {noRouter, "The FC router service is not running"},
    {-12, "The FC router service has no memory left"},
    {-13, "The FC router service refuses the arguments"},
    {-16, "The FC router service does not support this"},
};

} // namespace

int isw_get_fcr_state(uint16_t* state)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().part<RouterService>())
        return noRouter;
    *state = model().part<RouterService>()->state;
    return 0;
}

int isw_get_fabric_tag(uint16_t* backboneFabricId)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().part<RouterService>())
        return noRouter;
    *backboneFabricId = model().part<RouterService>()->backboneFabricId;
    return 0;
}

int isw_get_err_string(int code, char* text, int size)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (const auto& row : errorTexts)
        if (row.code == code)
            return snprintf(text, size, "%s", row.text);
    return snprintf(text, size, "FC router error %d", code);
}

int isw_get_edge_nbrwwn_info(const uint8_t nodeWwn[8], EdgeNeighbour* out)
{
    constexpr int32_t firstDomain = 1; // an edge fabric here is one switch
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().part<RouterService>())
        return noRouter;
    for (const IswRoute& route : model().part<RouterService>()->routes) {
        if (!std::equal(nodeWwn, nodeWwn + 8, route.neighbourWwn))
            continue;
        *out = {firstDomain, route.edgeFabricId, ""};
        snprintf(out->switchName, sizeof out->switchName, "%s", route.switchName);
        return 0;
    }
    return -1;
}

int isw_get_edge_wwn_info(int port, IswEdge* edge)
{
    constexpr int principalDomain = 1; // EX-ports lead to the principal switches of their fabrics
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& router = model().part<RouterService>();
    if (!router || !router->exPorts.contains(port))
        return -1;
    edge->domain = principalDomain;
    std::ranges::copy(router->exPorts.at(port).neighbourNodeWwn, edge->switchWwn);
    std::ranges::copy(router->exPorts.at(port).neighbourPortWwn, edge->portWwn);
    return 0;
}
