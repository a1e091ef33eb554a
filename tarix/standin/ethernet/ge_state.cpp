// GE ports: their links, settings and counters, and the GE ports of the chassis preset.
#include <algorithm>

#include "tarix/ge_port.h"
#include "tarix/port.h"
#include "tarix/port_config.h"
#include "tarix/standin/call.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

constexpr int noSuchPort = -1;

template <typename Use>
int withLink(const char* function, int port, Use use)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    const auto found = model().gePorts.find(port);
    return found != model().gePorts.end() ? use(found->second.part<GeLink>()) : noSuchPort;
}

EsmPortConfig* configOf(int port)
{
    auto& all = model().part<Extension>().ports;
    const auto found = std::ranges::find(all, port, &EsmPortConfig::port);
    return found != all.end() ? &*found : nullptr;
}

EsmPortConfig deliveredConfig(int port)
{
    const bool is40G = model().gePorts.at(port).capabilities[1] & GE_40G;
    auto config = usedMemory<EsmPortConfig>();
    config.port = port;
    config.kind = 2;
    config.speed = is40G ? ESM_SPEED_40G : ESM_SPEED_10G;
    config.autoNegotiation = config.unassigned = 0;
    config.fecMode = config.protocol = config.validMask = config.changeMask = 0;
    return config;
}

void addInterface(int port, uint16_t dp, const char* address, int prefix, uint16_t mtu = 1500, uint16_t vlan = 0)
{
    esm_ipaddr_rec added{.uport = port, .dp = dp, .vlan = vlan, .mtu = mtu};
    added.family = ip_pton(added.address, address);
    ip_set_pfx(added.mask, prefix);
    esm_ipaddr_add(0, &added);
}

void addRoute(int port, uint16_t dp, const char* destination, int prefix, const char* gateway)
{
    esm_iproute_rec route{.uport = port, .dp = dp};
    route.family = ip_pton(route.address, destination);
    ip_set_pfx(route.mask, prefix);
    ip_pton(route.gateway, gateway);
    esm_iproute_add(0, &route);
}

std::string slotPortOf(int port)
{
    return interfaceOf(model().gePorts.at(port));
}

// Two ports with 40 Gbit/s and sixteen with 10. Ports 2 and 3 are connected to other sites; 16 and 17 form a port
// channel to a LAN.
const PresetShare share(Stage::Settings, [](Preset preset) {
    if (preset != Preset::Chassis)
        return;
    constexpr int lanPort = 200;
    auto& extension = model().part<Extension>();
    auto& service = model().part<EthernetInterfaces>();
    for (auto& [number, port] : model().gePorts) {
        port.capabilities[number < 2] |= number < 2 ? GE_40G : GE_10G;
        extension.ports.push_back(deliveredConfig(number));
        service.interfaces["3/" + std::to_string(port.portInSlot)];
    }
    for (const int port : {2, 3, 16, 17}) {
        const uint64_t frames = 1'000'000 * port;
        model().gePorts.at(port).part<GeLink>() = {
            .cabled = true,
            .counters = {.sent = {frames + 50, frames * 1400, frames, 40, 10},
                         .received = {frames / 2 + 30, frames * 300, frames / 2, 20, 10},
                         .errors = {.carrierLoss = 1, .crc = uint32_t(port)}}};
    }
    for (const int port : {16, 17}) {
        const auto name = "3/" + std::to_string(port);
        configOf(port)->protocol = ESM_LAN_MODE;
        service.channels["lan-uplink"].members[name];
        service.interfaces[name].vlans = {1, 100};
    }
    extension.lanPorts[lanPort] = {.slot = 3, .portInSlot = 18, .kind = 8};
    extension.lanPorts[lanPort].part<GeLink>().cabled = true;

    addInterface(2, 0, "192.0.2.65", 26);
    addInterface(3, 1, "2001:db8:1::10", 64, 9000, 30);
    addInterface(3, 1, "fe80::a:bff:fe00:103", 64);
    addInterface(lanPort, 0, "192.0.2.129", 26, 1500, 100);
    addRoute(2, 0, "198.51.100.0", 24, "192.0.2.126");
    addRoute(3, 1, "2001:db8:2::", 48, "2001:db8:1::1");
    addRoute(lanPort, 0, "203.0.113.0", 24, "192.0.2.190");
    extension.pathMtus = {{"198.51.100.7", 1400}, {"2001:db8:2::10", 9000}};
    for (const auto& [port, unused] : model().gePorts)
        updateGeLink(port);
});

const PresetShare flexPorts(Stage::Late, [](Preset preset) {
    if (preset == Preset::Chassis)
        for (const int port : {12, 13})
            model().ports.at(port).capabilities[PortCapability::flexPort.word] |= PortCapability::flexPort.mask;
});

} // namespace

bool tarix::isGePortOnline(int port)
{
    const GePort* found = findExtensionPort(port);
    return found && isBladeOn(found->slot) && found->part<GeLink>().cabled && !found->part<GeLink>().disabled;
}

void tarix::updateGeLink(int port)
{
    GePortRecord& record = model().records.gePorts[port];
    const bool isDisabled = model().gePorts.at(port).part<GeLink>().disabled;
    record.flags = (record.flags & ~GePortRecord::DISABLED) | (isDisabled ? GePortRecord::DISABLED : 0u);
    record.led = record.speedLed = isGePortOnline(port);
    record.status = record.led ? GE_ONLINE : GE_OFFLINE;
}

int tarix::resetGePort(int port)
{
    return withLink("portCfgDefault", port, [&](GeLink& link) {
        link.disabled &= !std::exchange(link.persistentlyDisabled, false);
        updateGeLink(port);
        if (auto* config = configOf(port))
            *config = deliveredConfig(port);
        if (auto* channel = channelOf(slotPortOf(port))) // has members in LAN mode only
            channel->second.members.erase(slotPortOf(port));
        return 0;
    });
}

const char* fgeportStateName(int gePort)
{
    const Call call(__func__);
    return call.fails ? nullptr : isGePortOnline(gePort) ? "Online" : "Offline";
}

int fgeGetportSpeed(SwitchHandle, int gePort, int32_t* speed)
{
    constexpr std::pair<int32_t, int32_t> codes[] = {{ESM_SPEED_1G, GE_SPEED_1G},
                                                     {ESM_SPEED_10G, GE_SPEED_10G},
                                                     {ESM_SPEED_25G, GE_SPEED_25G},
                                                     {ESM_SPEED_40G, GE_SPEED_40G},
                                                     {ESM_SPEED_100G, GE_SPEED_100G}};
    return withLink(__func__, gePort, [&](const GeLink&) {
        const auto* config = configOf(gePort);
        const auto* found = std::ranges::find(codes, config ? config->speed : 0, &std::pair<int32_t, int32_t>::first);
        *speed = found != std::end(codes) ? found->second : 0;
        return 0;
    });
}

int fgePortDoEnable(SwitchHandle, int gePort, int)
{
    return withLink(__func__, gePort, [&](GeLink& link) {
        link.disabled = link.persistentlyDisabled;
        updateGeLink(gePort);
        return link.disabled ? noSuchPort : 0;
    });
}

int fgePortDoDisable(SwitchHandle, int gePort, int, int)
{
    return withLink(__func__, gePort, [&](GeLink& link) {
        link.disabled = true;
        updateGeLink(gePort);
        return 0;
    });
}

void fgePortCfgGet(SwitchHandle, int gePort, GePortConfig* out, int)
{
    withLink(__func__, gePort, [&](const GeLink& link) {
        *out = usedMemory<GePortConfig>();
        out->persistentlyDisabled = link.persistentlyDisabled;
        return 0;
    });
}

int ge_portcfg_set(int gePort, int value, int)
{
    return withLink(__func__, gePort, [&](GeLink& link) {
        link.persistentlyDisabled = value;
        return 0;
    });
}

int fchassisGetBulkGEPortStats(GePortStatistics* entries, int room)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    int count = 0;
    for (const auto& [number, port] : model().gePorts) {
        if (count == room)
            break;
        GePortStatistics& entry = entries[count++] = usedMemory<GePortStatistics>();
        entry.port = int16_t(number);
        fgetGeMac({}, number, entry.mac);
        entry.counters = port.part<GeLink>().counters;
    }
    return count;
}

int esm_portcfg_set(int, const EsmPortConfig* request, int operation)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    auto* config = configOf(request->port);
    if (!config)
        return esmRefusal("No such port.");
    if (operation == ESM_PORT_TO_WAN && channelOf(slotPortOf(request->port)))
        return esmRefusal("The port is a member of a port channel.");
    if (operation != ESM_PORT_MODIFY) {
        config->protocol = operation == ESM_PORT_TO_LAN ? ESM_LAN_MODE : 0;
        return 0;
    }
    if (request->changeMask & ESM_PORT_SPEED) {
        const int32_t highest = deliveredConfig(request->port).speed;
        if (request->speed != highest && !(highest == ESM_SPEED_10G && request->speed == ESM_SPEED_1G))
            return esmRefusal("The port cannot run at that speed.");
        config->speed = request->speed;
    }
    if (request->changeMask & ESM_PORT_AUTO_NEGOTIATION)
        config->autoNegotiation = request->autoNegotiation;
    if (request->changeMask & ESM_PORT_FEC)
        config->fecMode = request->fecMode;
    return 0;
}
