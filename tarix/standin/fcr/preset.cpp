// The routers of the presets.
#include "tarix/standin/presets.h"
#include <algorithm>
#include <cstdio>

#include "tarix/standin/fabric/links.h"
#include "tarix/standin/fcr/router.h"

namespace tarix {
namespace {

const PresetShare share(Stage::Hardware, [](Preset preset) {
    model().part<RouterService>() = preset == Preset::Chassis ? Router{1, 40} : Router{};
});

// An active EX-port, and the route through it to the principal switch of its fabric.
void attachEdgeFabric(int port, uint16_t fabricId)
{
    constexpr uint32_t cost = 1000;
    const uint32_t edgeSwitch = neighbour + 0x100 + fabricId;
    const Wwn node = switchWwn(edgeSwitch);
    const Wwn& otherPort = model().ports.at(port).neighbourPort = portWwn(port, edgeSwitch);
    const PortRecord& record = bringOnline(port, PortRecord::EX_PORT | PortRecord::E_PORT, otherPort, node);
    Router& router = *model().part<RouterService>();

    ExPortConfig& config = router.exPorts[port];
    config.admin = 1;
    config.edgeFabricId = fabricId;
    config.resourceTimeout = 10'000;
    config.errorTimeout = 2000;
    config.domain = config.frontDomain = 160;
    config.frontState = config.negotiate = 1;
    config.pidFormat = FabricParameters::PORT_ID_FORMAT_1;
    config.portCost = cost;
    std::ranges::copy(wwnOf(0x50, fabricId, thisSwitch), config.frontWwn);
    std::ranges::copy(node, config.neighbourNodeWwn);
    std::ranges::copy(otherPort, config.neighbourPortWwn);

    IswRoute& route = router.routes.emplace_back();
    route.edgeFabricId = fabricId;
    route.routerAddress = record.address;
    route.cost = cost;
    route.port = port;
    route.ipv4 = 0xc6336400 + fabricId; // 198.51.100.n
    std::ranges::copy(std::array<uint8_t, 4>{0x20, 0x01, 0x0d, 0xb8}, route.ipv6);
    route.ipv6[15] = fabricId;
    snprintf(route.switchName, sizeof route.switchName, "edge%d", fabricId);
    snprintf(route.fabricName, sizeof route.fabricName, "fabric%d", fabricId);
    std::ranges::copy(node, route.principalWwn);
    std::ranges::copy(node, route.neighbourWwn);
}

const PresetShare edgeFabrics(Stage::Links, [](Preset preset) {
    if (preset != Preset::Chassis)
        return;
    attachEdgeFabric(68, 50); // 2/20 and 2/24, of the base switch
    attachEdgeFabric(72, 60);
});

} // namespace
} // namespace tarix
