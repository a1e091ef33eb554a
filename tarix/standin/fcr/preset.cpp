// The routers of the presets.
#include "tarix/standin/presets.h"
#include <algorithm>
#include <cstdio>

#include "tarix/standin/fabric/links.h"
#include "tarix/standin/fcr/router.h"
#include "tarix/standin/rights.h"
#include "tarix/standin/used_memory.h"

namespace tarix {
namespace {

// Fills the router of a preset in two stages and sets the rights for its classes. The hardware
// stage creates the router, and the links stage, for the chassis alone, adds two edge fabrics and
// the devices they share. The links stage dereferences that router, so the hardware stage has to
// come first. Fabric ids, WWNs and slots must match across the helpers, because the service
// derives the state of a device by looking them up.
constexpr uint8_t frontDomain = 160;

const PresetShare share(Stage::Hardware, [](Preset preset) {
    // The chassis starts enabled with backbone fabric 40. Other presets also hold a router after
    // this, with the defaults: disabled, and backbone 128.
    model().part<RouterService>() = preset == Preset::Chassis ? Router{1, 40} : Router{};
});

// Adds an active EX-port, and the route through it to the principal switch of its fabric.
void attachEdgeFabric(int port, uint16_t fabricId)
{
    constexpr uint32_t cost = 1000;
    const uint32_t edgeSwitch = neighbour + 0x100 + fabricId;
    const Wwn node = switchWwn(edgeSwitch);
    // One WWN serves three places: the model's port, bringOnline and the EX-port's configuration,
    // so they agree on the neighbour.
    const Wwn& otherPort = model().ports.at(port).neighbourPort = portWwn(port, edgeSwitch);
    bringOnline(port, PortRecord::EX_PORT | PortRecord::E_PORT, otherPort, node);
    Router& router = *model().part<RouterService>();

    ExPortConfig& config = router.exPorts[port] = usedMemory<ExPortConfig>();
    config.admin = 1;
    config.edgeFabricId = fabricId;
    config.resourceTimeout = 10'000;
    config.errorTimeout = 2000;
    config.domain = config.frontDomain = frontDomain;
    config.frontState = config.negotiate = 1;
    config.pidFormat = FabricParameters::PORT_ID_FORMAT_1;
    config.interopMode = config.authentication = config.domainOffset = 0;
    config.portCost = cost;
    // Derived from the fabric and not from the port: two EX-ports to the same fabric would share
    // this WWN and so appear as one front domain.
    std::ranges::copy(wwnOf(0x50, fabricId, thisSwitch), config.frontWwn);
    std::ranges::copy(node, config.neighbourNodeWwn);
    std::ranges::copy(otherPort, config.neighbourPortWwn);

    IswRoute& route = router.routes.emplace_back(usedMemory<IswRoute>());
    route.port = port;
    route.ipv4 = 0xc6336400 + fabricId; // 198.51.100.n
    // The twelve bytes not given are zero, so this clears the rest of the field and has to precede
    // the line that sets the last byte.
    std::ranges::copy(std::array<uint8_t, 16>{0x20, 0x01, 0x0d, 0xb8}, route.ipv6);
    route.ipv6[15] = fabricId;
    snprintf(route.switchName, sizeof route.switchName, "edge%d", fabricId);
    snprintf(route.fabricName, sizeof route.fabricName, "fabric%d", fabricId);
    std::ranges::copy(node, route.principalWwn);
    std::ranges::copy(node, route.neighbourWwn);
}

Wwn addEdgeDevice(Router& router, uint16_t fabricId, uint8_t port)
{
    const uint32_t number = firstDevice + 0x8000 + fabricId;
    const Wwn wwn = wwnOf(0x10, port, number);
    // Port 1 gives the address 0x010100 and port 2 gives 0x010200.
    router.devices[wwn] = {fabricId, 0x010000u | port << 8, wwnOf(0x20, port, number)};
    return wwn;
}

void addTranslateDomain(Router& router, uint16_t fabricId, uint16_t otherFabricId, uint8_t domain)
{
    IswTranslateDomain& added = router.translateDomains.emplace_back();
    // An owner other than 0 is what lets isPresented accept the domain once the EX-port is online.
    added = {.fabricId = fabricId, .otherFabricId = otherFabricId, .domain = domain, .ownerDomain = frontDomain};
    std::ranges::copy(wwnOf(0x51, fabricId, thisSwitch + otherFabricId), added.wwn);
}

// Lets a host of fabric 50 and a tape drive of fabric 60 reach each other. A second drive is zoned but not logged in.
void shareDevices(Router& router)
{
    const Wwn host = addEdgeDevice(router, 50, 1);
    const Wwn drive = addEdgeDevice(router, 60, 2);
    // Follows the WWN scheme of addEdgeDevice but adds no entry to the devices, so the drive shows
    // as ABSENT although it has a slot.
    const Wwn spareDrive = wwnOf(0x10, 3, firstDevice + 0x8000 + 60);
    router.zones = {{"LSAN_backup", 50, {host, drive, spareDrive}}, {"LSAN_backup", 60, {host, drive}}};
    // Slots belong to the importing fabric, which is why 0xf001 can appear under both 50 and 60.
    router.proxySlots = {{{50, drive}, 0xf001}, {{50, spareDrive}, 0xf002}, {{60, host}, 0xf001}};
    // Each direction needs its own translate domain. Fabric 50 sees the drive at 0xc8f001, and
    // fabric 60 sees the host at 0xc9f001.
    addTranslateDomain(router, 50, 60, 200);
    addTranslateDomain(router, 60, 50, 201);
    // The two entries take different paths in isw_del_stalexd: 210 can be deleted, while 211 is
    // refused with its owner, domain 161.
    router.staleDomains[50] = {{210, frontDomain, 0}, {211, frontDomain + 1, IswStaleDomain::REMOTE_OWNER}};
    router.aliases = {{40, "backbone"}, {50, "servers"}};
    router.otherRouters = {42};
}

const PresetShare edgeFabrics(Stage::Links, [](Preset preset) {
    if (preset != Preset::Chassis)
        return;
    attachEdgeFabric(68, 50); // ports 2/20 and 2/24 of the base switch
    attachEdgeFabric(72, 60);
    shareDevices(*model().part<RouterService>());
});

const ClassRights
    rights({"Zorvant_FCRConfigure", "Zorvant_EdgeFabAlias", "Zorvant_ProxyConfig", "Zorvant_TranslateDomainConfig",
            "Zorvant_StaleTranslateDomain", "Zorvant_Fabric", "Zorvant_PhantomSwitch"},
           Context::LogicalSwitch,
           {{"switchadmin", Access::Observe}, {"operator", Access::Observe}, {"basicswitchadmin", Access::Observe}});

} // namespace
} // namespace tarix
