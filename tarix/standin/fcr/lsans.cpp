// The routers of the backbone, and the devices that LSAN zones share between edge fabrics.
#include <cstdio>
#include <set>

#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/fcr/service.h"

using namespace tarix;

namespace {

// Answers queries about LSAN zones and their devices from the router model. seenFrom turns one
// zone member into a record with the state and addresses that a given fabric sees, and lsanDevices
// gathers such records over the zones. The resource counts, the device list and the lookup of a
// single device rest on that derivation, so they agree with one another. States are worked out
// anew in each call from the EX-ports, translate domains and proxy slots; an EX-port that goes
// offline therefore changes the next answer.
IswLsanDevice seenFrom(const Router& router, uint16_t fabricId, const Wwn& wwn)
{
    auto seen = usedMemory<IswLsanDevice>();
    seen.fabricId = fabricId;
    std::ranges::copy(wwn, seen.portWwn);
    seen.physicalFabricId = 0;
    seen.physicalAddress = seen.proxyAddress = 0;
    seen.state = IswLsanDevice::ABSENT;
    std::ranges::fill(seen.nodeWwn, 0);
    // ABSENT stands for two cases: the device is not logged in, or its own fabric has no online
    // EX-port. Both return early with the addresses still 0.
    const auto found = router.devices.find(wwn);
    if (found == router.devices.end() || exPortTo(router, found->second.fabricId) < 0)
        return seen;

    const EdgeDevice& device = found->second;
    seen.physicalFabricId = device.fabricId;
    seen.physicalAddress = device.address;
    std::ranges::copy(device.nodeWwn, seen.nodeWwn);
    // At home a device simply EXISTS. Seen from another fabric it stays INITIALIZING until the
    // loop below finds that it can be imported.
    seen.state = device.fabricId == fabricId ? IswLsanDevice::EXISTS : IswLsanDevice::INITIALIZING;

    const auto slot = router.proxySlots.find({fabricId, wwn});
    for (const auto& through : router.translateDomains) {
        // An import needs a presented translate domain that leads from the viewing fabric to the
        // device's own, and a proxy slot for this fabric and WWN. The opposite direction has its
        // own translate domain and does not count here.
        if (through.fabricId == fabricId && through.otherFabricId == device.fabricId && isPresented(router, through) &&
            slot != router.proxySlots.end()) {
            seen.state = IswLsanDevice::IMPORTED;
            // The domain goes above bit 15 and the slot below it: domain 200 with slot 0xf001
            // gives 0xc8f001.
            seen.proxyAddress = through.domain << 16 | slot->second;
        }
    }
    return seen;
}

} // namespace

int tarix::exPortTo(const Router& router, int fabricId)
{
    // The map is ordered by port number, so the lowest online port wins, and the answer can move
    // to another port when that one goes offline.
    for (const auto& [port, config] : router.exPorts)
        if (config.edgeFabricId == fabricId && isOnlineExPort(port))
            return port;
    return -1;
}

bool tarix::isPresented(const Router& router, const IswTranslateDomain& domain)
{
    // Only the link to the fabric that sees the domain is checked, not the one to the other
    // fabric.
    return domain.ownerDomain != 0 && exPortTo(router, domain.fabricId) >= 0;
}

std::vector<IswLsanDevice> tarix::lsanDevices(const Router& router)
{
    std::vector<IswLsanDevice> devices;
    // The key holds the fabric as well as the WWN. A device in two zones of one fabric is listed
    // once, but one zoned in fabrics 50 and 60 gets a record for each.
    std::set<std::pair<uint16_t, Wwn>> listed;
    for (const EdgeZone& zone : router.zones)
        for (const Wwn& member : zone.members)
            if (listed.insert({zone.fabricId, member}).second)
                devices.push_back(seenFrom(router, zone.fabricId, member));
    return devices;
}

int isw_get_groups(IswRouter** out)
{
    return withRouter(__func__, [&](Router& router) -> int {
        // Routers are listed only if this one is enabled and the current switch is the base
        // switch, or virtual fabrics are off. Otherwise the call still succeeds, with an empty
        // list.
        const LogicalSwitch* current = currentSwitch();
        std::vector<IswRouter> routers;
        if (router.state == ISW_ENABLED && current && (current->base || !model().chassis.virtualFabrics)) {
            routers.push_back({backboneOf(router), uint32_t(currentDomain())});
            for (const uint32_t domain : router.otherRouters)
                routers.push_back({backboneOf(router), domain});
        }
        *out = static_cast<IswRouter*>(calloc(routers.size() + 1, sizeof(IswRouter)));
        if (!*out)
            return ISW_NO_MEMORY;
        // One record more than needed was allocated, and calloc left it zero, so a zero record
        // follows the last router even if the list is empty.
        std::ranges::copy(routers, *out);
        return 0;
    });
}

int isw_get_resources(IswResources* out)
{
    return withRouter(__func__, [&](Router& router) {
        const auto devices = lsanDevices(router);
        *out = {.lsanZones = int32_t(router.zones.size()),
                .lsanDevices = int32_t(devices.size()),
                .proxySlots = int32_t(router.proxySlots.size())};
        std::ranges::fill(out->reserved12, 0xa5);
        for (const auto& [port, config] : router.exPorts) {
            if (port >= iswPortLimit)
                continue;
            // Each comparison adds 0 or 1. All EX-ports to the same fabric get the same count,
            // since devices are matched by fabric and not by port.
            for (const auto& device : devices)
                out->proxyDevices[port] +=
                    device.fabricId == config.edgeFabricId && device.state == IswLsanDevice::IMPORTED;
            for (const auto& domain : router.translateDomains)
                out->nrPorts[port] += domain.fabricId == config.edgeFabricId && isPresented(router, domain);
        }
        return 0;
    });
}

int isw_get_lsanzones(IswList<IswLsanZone>** out)
{
    return withRouter(__func__, [&](Router& router) {
        std::vector<IswLsanZone> zones;
        for (const EdgeZone& known : router.zones) {
            IswLsanZone& zone = zones.emplace_back();
            snprintf(zone.name, sizeof zone.name, "%s", known.name.c_str());
            zone.fabricId = known.fabricId;
            // Members beyond the record's array are dropped without an error, just as snprintf
            // cuts a long name.
            for (size_t i = 0; i < std::min(known.members.size(), std::size(zone.members)); i++)
                std::ranges::copy(known.members[i], zone.members[i]);
        }
        return handOver(zones, out);
    });
}

int isw_get_devices(IswList<IswLsanDevice>** out)
{
    return withRouter(__func__, [&](Router& router) { return handOver(lsanDevices(router), out); });
}

int isw_get_device(uint16_t fabricId, const uint8_t portWwn[8], IswLsanDevice* out)
{
    return withRouter(__func__, [&](Router& router) -> int {
        const auto hasIt = [&](const EdgeZone& zone) {
            return zone.fabricId == fabricId && std::ranges::count(zone.members, wwnAt(portWwn));
        };
        // Membership in a zone of this fabric is required, a login is not: a zoned device that is
        // not logged in succeeds with state ABSENT.
        if (std::ranges::none_of(router.zones, hasIt))
            return ISW_BAD_ARGUMENT;
        *out = seenFrom(router, fabricId, wwnAt(portWwn));
        return 0;
    });
}
