// The fabrics of the presets.
#include "tarix/standin/fabric/links.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"

namespace tarix {
namespace {

// The virtual devices that a blade has logged in through an internal port.
void addVirtualDevices(int slot)
{
    constexpr int area = 0xf0;
    auto& devices = model().switches.at(0).part<Fabric>().devices;
    // The role is the low byte of the port id and goes into both WWNs, which keeps the initiator
    // and the target apart although they share area, fabric port and slot.
    for (const uint8_t role : {NS_INITIATOR, NS_TARGET})
        devices.push_back({
            .portId = uint32_t(model().records.switches[0].domain << 16 | area << 8 | role),
            .portWwn = wwnOf(0x50, role, thisSwitch),
            .nodeWwn = wwnOf(0x51, role, thisSwitch),
            .symbolicName = role == NS_TARGET ? "Zorvant Virtual Target 1" : "Zorvant Virtual Initiator 1",
            .type = uint8_t(NS_VIRTUAL | role),
            .fabricPortWwn = wwnOf(0x2f, area, thisSwitch),
            .slot = slot,
        });
}

// The order matters within a preset: link() needs the neighbour, and addNpivLogins() needs the
// device at the port.
const PresetShare share(Stage::Links, [](Preset preset) {
    if (preset == Preset::FixedPort) {
        // Ports 1, 3, 5 and 7 get hosts, ports 0, 2, 4 and 6 storage.
        for (int port = 0; port < 8; port++)
            attachDevice(port);
        // Domain 2 is reached over a trunk with port 16 as its master, domain 3 over the single
        // port 20.
        addNeighbour(0, 2);
        link({16, 17}, 2);
        addNeighbour(0, 3);
        link({20}, 3);
        // Port 7 is odd and so has a host, whose virtual machines log in as 1 and 2.
        addNpivLogins(7, 2);
        // Storage behind domain 2 and, from the odd port 5, a host behind domain 3.
        attachRemoteDevice(0, 2, 4);
        attachRemoteDevice(0, 3, 5);
    } else if (preset == Preset::Chassis) {
        for (const int port : {0, 1, 2, 16, 17, 18, 48, 49})
            attachDevice(port);
        addNeighbour(0, 2);
        link({8, 9}, 2);
        // A second fabric, that of logical switch 3. Ports 64 and 65 must belong to this switch
        // before this stage, because link() looks for domain 42 in the fabric of their owner.
        addNeighbour(3, 42);
        link({64, 65}, 42);
        attachRemoteDevice(0, 2, 4);
        addVirtualDevices(3);
        // Domain 7 is not one of the neighbours added above.
        model().switches.at(0).part<Fabric>().logicalIslRestrictedDomains = {7};
    }
});

// Admin Domains that are defined but not applied.
const PresetShare adminDomains(Stage::Settings, [](Preset preset) {
    if (preset == Preset::FixedPort)
        model().switches.at(0).part<Fabric>().definedDomains = {
            {10, {"finance", true, {"10:00:02:0a:0b:00:02:02", "1,0"}, {"10:00:02:0a:0b:01:00:01"}}},
            {20, {"research", false, {"1,2", "1,3"}}},
        };
});

// Of the roles listed here securityadmin alone may modify; the other four may observe.
const ClassRights adminDomainRights({"Zorvant_AD", "Zorvant_ADConfig", "Zorvant_ADMember"}, Context::LogicalSwitch,
                                    {{"switchadmin", Access::Observe},
                                     {"operator", Access::Observe},
                                     {"fabricadmin", Access::Observe},
                                     {"basicswitchadmin", Access::Observe},
                                     {"securityadmin", Access::Modify}});

const ClassRights fabricRights({"Zorvant_FabricOperation", "Zorvant_ConfigureFabric"}, Context::LogicalSwitch,
                               {{"operator", Access::Observe}, {"basicswitchadmin", Access::Observe}});

const ClassRights zoningRights({"Zorvant_ZoneOperation", "Zorvant_zone", "Zorvant_cfg", "Zorvant_alias",
                                "Zorvant_effectiveConfiguration"},
                               Context::LogicalSwitch, {{"zoneadmin", Access::Modify}});

} // namespace
} // namespace tarix
