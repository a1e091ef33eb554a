// The presets' Ethernet ports, port channels, LLDP and FCoE.
#include <numeric>

#include "tarix/ethernet_port.h"
#include "tarix/fcoe_config.h"
#include "tarix/standin/ethernet/fcoe.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"

namespace tarix {
namespace {

// Counters that increase by one, starting from `first`.
template <size_t size>
std::array<uint32_t, size> countersFrom(uint32_t first)
{
    std::array<uint32_t, size> counters;
    std::iota(counters.begin(), counters.end(), first);
    return counters;
}

// The values derive from the port, so that links can be told apart: port 10 gives "Eth1/10", 10 %
// 3 = 1 and the counters 1000 to 1006.
LldpLink linkTo(const std::string& system, int port)
{
    return {LldpLink::Neighbour{"020a.0bf0.0001", "Eth1/" + std::to_string(port), system, uint32_t(port % 3)},
            countersFrom<7>(100 * port)};
}

// The port must be in the model already, since at() throws otherwise, and findInterface must know
// its name in slot 1. Port 10 gets the frame counters 10000 to 10033, a range that does not
// overlap with those of ports 11 and 14.
void addEthernetPort(int port)
{
    Port& made = model().ports.at(port);
    ports::recordOf(port).kind |= PortRecord::ETHERNET;
    ports::setNumber(made, EthernetConfig::breakout, 1);
    ports::setNumber(made, EthernetConfig::speed, ETHERNET_10G);
    made.part<EthernetFrames>().counters = countersFrom<34>(1000 * port);
    findInterface("1/" + std::to_string(port))->lldp = linkTo("rack1", port);
    made.speed = 10;
    ports::recordOf(port).peer.flags = 0x1; // has a cable
    // Comes last, when the kind, the speed and the cable bit are in place.
    updateLink(port);
}

// Ports 1/10 and 1/11 form a port channel with FCoE, and 1/14 has FCoE by itself. The device at port 2 logs in through
// 1/14.
void furnishChassis()
{
    auto& service = model().part<EthernetInterfaces>();
    for (const auto& [number, port] : model().ports) { // flex ports can become Ethernet ports
        // The last two bytes are the port number, high byte first, which keeps the addresses
        // distinct: port 300 is 0x012c and gets 02:0a:0b:e0:01:2c.
        const uint8_t mac[] = {0x02, 0x0a, 0x0b, 0xe0, uint8_t(number >> 8), uint8_t(number)};
        PortRecord& record = ports::recordOf(number);
        record.interfaceId = interfaceNumber(interfaceOf(port));
        std::ranges::copy(mac, record.mac);
    }
    for (const int port : {10, 11, 14})
        addEthernetPort(port);
    for (const int port : {2, 7})
        model().switches.at(0).ports.fc[port] |= PortMap::FCOE;
    // Ties port 2, flagged as FCoE just above, to the interface 1/14. The last byte of the
    // device's address repeats the port number.
    model().part<FcoeService>().links = {{2, "1/14", "02:0a:0b:d0:00:02"}};
    service.interfaces["1/14"].fcoeProvision = FCOE_DEFAULT_MODE;
    service.interfaces["1/14"].fip = countersFrom<16>(100);
    // Refers by name to the profile that the next line adds, so both strings must stay equal.
    service.interfaces["1/14"].lldpProfile = "storage";
    service.lldpProfiles.push_back({"storage", 10, 0, 0x1c00});
    // The FIP counters run from 200 to 215 here and from 100 to 115 on 1/14, so a value shows
    // which of the two it belongs to.
    service.channels["servers"] = {.members = {{"1/10", {}}, {"1/11", {}}},
                                   .key = 2,
                                   .fcoeProvision = FCOE_DEFAULT_MODE,
                                   .fip = countersFrom<16>(200)};

    PortChannel& uplink = service.channels["lan-uplink"];
    uplink.key = 1;
    // The frames are the sum of unicast, multicast and broadcast: 16,500,000 + 40 + 20 =
    // 16,500,060 coming in. Keep the sums right when changing a number. The byte counts exceed 32
    // bits.
    uplink.counters = {.in = {.frames = 16'500'060,
                              .bytes = 9'900'000'000,
                              .unicast = 16'500'000,
                              .multicast = 40,
                              .broadcast = 20,
                              .vlan = 16'000'000,
                              .pause = 3},
                       .out = {.frames = 33'000'100,
                               .bytes = 46'200'000'000,
                               .unicast = 33'000'000,
                               .multicast = 80,
                               .broadcast = 20,
                               .vlan = 32'000'000,
                               .pause = 5},
                       .crcErrors = 33,
                       .carrierLosses = 2,
                       .jabbers = 0};
    for (const auto& [name, member] : uplink.members)
        service.interfaces[name].lldp = linkTo("lan1", placeOf(name).port);

    // The first element is the active processor's map, which already holds the eth0 that the
    // preset share has set. Only eth3 is added to it, whereas the standby's map is replaced as a
    // whole.
    auto& [active, standby] = model().part<LldpSwitch>().management;
    active["eth3"] = {};
    standby = {{"eth0", linkTo("admin1", 2)}, {"eth3", {}}};
}

// Runs for every preset and needs logical switch 0 with its name, which it copies, so it belongs
// to a late stage. The chassis gets its further ports and channels only after the common LLDP
// values are set.
const PresetShare share(Stage::Late, [](Preset preset) {
    auto& lldp = model().part<LldpSwitch>();
    lldp.systemName = model().switches.at(0).name;
    lldp.systemDescription = "Fibre_Channel_Switch";
    lldp.management[0]["eth0"] = linkTo("admin1", 1);
    if (preset == Preset::Chassis)
        furnishChassis();
});

const ClassRights rights({"Zorvant_LAG", "Zorvant_LAGSTATS", "Zorvant_FCLAG", "Zorvant_ethernetstat",
                          "Zorvant_CEEPhysicalInterface", "Zorvant_LLDPSwitch", "Zorvant_LLDPProfile",
                          "Zorvant_LLDPOperations", "Zorvant_LLDPStats", "Zorvant_LLDPNbr", "Zorvant_LLDPStatsMgmt",
                          "Zorvant_LLDPNbrMgmt", "Zorvant_FCOEMap", "Zorvant_fcoeswitch", "Zorvant_FCOEPort",
                          "Zorvant_FCoEConnectedDevice", "Zorvant_EthernetStats", "Zorvant_FCOEEthernetStats",
                          "Zorvant_FCOEPortchannelStats"},
                         Context::LogicalSwitch, {{"securityadmin", Access::Observe}, {"zoneadmin", Access::Observe}});

} // namespace
} // namespace tarix
