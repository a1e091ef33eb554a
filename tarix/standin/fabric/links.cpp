/*
 * Builds the links and devices of the presets in the shared model, and takes them along when a
 * port moves to another logical switch. attachDevice() and link() first let bringOnline() fill the
 * record of the port, then add what is special to a device or a link. Remote devices and
 * neighbours have no port record and are kept in the fabric of a logical switch. A neighbour must
 * be added before it is linked, and a device attached before it gets NPIV logins.
 */
#include "tarix/standin/fabric/links.h"

#include <algorithm>
#include <cstring>

#include "tarix/standin/events.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/ports/media.h"

namespace tarix {

PortRecord& bringOnline(int port, uint32_t kind, const Wwn& peerPort, const Wwn& peerNode)
{
    PortRecord& record = model().records.ports[port];
    record.flags |= PortRecord::ACTIVE;
    record.kind = kind;
    record.state = PortRecord::ONLINE;
    // The domain is the top byte of the 24-bit address and the area the middle one. The low byte
    // stays 0 for the first login: domain 2 and area 5 give 0x020500.
    record.address = model().records.switches[ownerOf(port)].domain << 16 | record.area << 8;
    record.bbCredit = record.peerBbCredit = 8;
    record.counters.txFrames = 100'000 + port;
    record.counters.rxFrames = 90'000 + port;
    record.counters.txWords = 5'000'000 + port;
    record.counters.rxWords = 4'000'000 + port;

    PeerRecord& peer = record.peer;
    peer.flags = 0x1;
    peer.speeds = 0x2e00; // 4, 8, 16 and 32 Gbit/s
    peer.mediaFlags = 0x50;
    memcpy(peer.nodeWwn, peerNode.data(), peerNode.size());
    memcpy(peer.portWwn, peerPort.data(), peerPort.size());
    peer.temperature = 38;
    peer.voltage = 33'100;
    peer.current = 3'500;
    peer.txPower = 6'100;
    peer.rxPower = 5'800;
    peer.bbCredit = peer.peerBbCredit = 8;
    strcpy(peer.vendor, "ZORVANT");
    strcpy(peer.partNumber, "SFP-32SW-01");
    strcpy(peer.serialNumber, "ZA2000");
    strcpy(peer.dateCode, "200101");

    model().ports[port].part<MediaSlot>() = shortWaveMedia(port);
    return record;
}

namespace {

Fabric& fabricOf(int logicalSwitch)
{
    return model().switches.at(logicalSwitch).part<Fabric>();
}

// Derives role, names and WWNs from the number: 7 is "host 7", 2004 is "array 2004". The caller
// sets the port id, and the port if there is one.
Device numberedDevice(uint32_t number)
{
    const bool isHost = number % 2;
    const std::string name = (isHost ? "host " : "array ") + std::to_string(number);
    return {.portWwn = wwnOf(0x10, 0, firstDevice + number),
            .nodeWwn = wwnOf(0x20, 0, firstDevice + number),
            .symbolicName = name,
            .nodeSymbolicName = name + (isHost ? " adapter" : " controller"),
            .type = uint8_t(NS_PHYSICAL | (isHost ? NS_INITIATOR : NS_TARGET))};
}

// Adds devices and their adapters to the fabric of another logical switch.
template <class Test>
void copyDevices(const Fabric& from, Fabric& to, Test test)
{
    for (const Device& device : from.devices) {
        if (!test(device))
            continue;
        to.devices.push_back(device);
        std::ranges::copy_if(from.hbas, std::back_inserter(to.hbas),
                             [&](const Hba& hba) { return hba.id == device.portWwn; });
    }
}

template <class Test>
void removeDevices(Fabric& fabric, Test test)
{
    // The adapters go first, since the devices are needed to tell which ones to remove.
    for (const Device& device : fabric.devices)
        if (test(device))
            std::erase_if(fabric.hbas, [&](const Hba& hba) { return hba.id == device.portWwn; });
    std::erase_if(fabric.devices, test);
}

// The devices at a port follow it to another logical switch. The switch at the other end of its link is in every fabric
// that has a link to it.
const Listener<PortMoved> followPort([](const PortMoved& moved) {
    if (moved.gePort || !findSwitch(moved.from) || !findSwitch(moved.to))
        return;
    Fabric &from = fabricOf(moved.from), &to = fabricOf(moved.to);
    const auto isHere = [&](const Device& device) { return device.port == moved.port; };
    copyDevices(from, to, isHere);
    removeDevices(from, isHere);
    // Looks for the devices in the fabric of the port's owner, so they must have been copied there
    // by now.
    updateAddress(moved.port);

    const PeerRecord& peer = model().records.ports[moved.port].peer;
    const auto leadsThere = [&](const auto& port) {
        return ownerOf(port.first) == moved.from &&
               std::ranges::equal(model().records.ports[port.first].peer.nodeWwn, peer.nodeWwn);
    };
    // On a link the peer's node WWN is that of the other switch. For a device nothing matches, and
    // the move ends here.
    const auto other = std::ranges::find_if(
        from.switches, [&](const auto& known) { return std::ranges::equal(known.second.wwn, peer.nodeWwn); });
    // Two switches of one fabric cannot share a domain, so a neighbour with the domain of the new
    // owner is not taken along.
    if (other == from.switches.end() || other->first == model().records.switches[moved.to].domain)
        return;
    const int domain = other->first;
    const auto isBehind = [&](const Device& device) { return device.remote && int(device.portId >> 16) == domain; };
    // A domain that is already known there keeps its entry, and its devices are not copied a
    // second time.
    const auto [known, isNew] = to.switches.try_emplace(domain, other->second);
    if (isNew)
        copyDevices(from, to, isBehind);
    // The old fabric gives up the neighbour with its last link. Of a trunk of 16 and 17, moving 16
    // leaves the neighbour in both fabrics, and moving 17 then removes it from the old one. It
    // also stays if the domain means another switch in the new fabric.
    if (known->second.wwn == other->second.wwn && std::ranges::none_of(model().ports, leadsThere)) {
        removeDevices(from, isBehind);
        from.switches.erase(other);
    }
});

} // namespace

void updateAddress(int port)
{
    PortRecord& record = model().records.ports[port];
    if (record.address == 0)
        return;
    // The devices below keep their low byte, which tells the logins at one port apart: 0x010702
    // becomes 0x050702 in domain 5.
    record.address = model().records.switches[ownerOf(port)].domain << 16 | record.area << 8;
    for (Device& device : fabricOf(ownerOf(port)).devices)
        if (device.port == port)
            device.portId = record.address | (device.portId & 0xff);
}

void attachDevice(int port)
{
    Device device = numberedDevice(port);
    // The port id must be known before registerHba() puts it into the attributes.
    device.portId = bringOnline(port, PortRecord::F_PORT, device.portWwn, device.nodeWwn).address;
    device.port = port;
    fabricOf(ownerOf(port)).devices.push_back(device);
    registerHba(ownerOf(port), device);
}

void addNpivLogins(int port, int count)
{
    auto& devices = fabricOf(ownerOf(port)).devices;
    // A copy, because adding to the devices may move them in memory. The port must have a device
    // already.
    const Device host = *std::ranges::find(devices, port, &Device::port);
    for (int login = 1; login <= count; login++) {
        Device& guest = devices.emplace_back(host);
        // The host's low byte is 0, so login 2 at 0x010700 gets 0x010702. The number also fills
        // one byte of both WWNs and so must stay below 256.
        guest.portId += login;
        guest.portWwn[1] = guest.nodeWwn[1] = login;
        guest.symbolicName += " guest " + std::to_string(login);
        guest.nodeSymbolicName.clear();
        guest.type = NS_NPIV | NS_INITIATOR;
        guest.permanentWwn = host.portWwn;
    }
}

void attachRemoteDevice(int logicalSwitch, int domain, int port)
{
    // An even factor, so that the port alone decides between host and storage: domain 2 and port 4
    // give number 2004, an array. Ports from 1000 on would run into the numbers of the next
    // domain.
    constexpr int numbersPerDomain = 1000;
    Device device = numberedDevice(domain * numbersPerDomain + port);
    device.portId = domain << 16 | port << 8;
    device.remote = true;
    device.fabricPortWwn = portWwn(port, neighbour + domain);
    fabricOf(logicalSwitch).devices.push_back(device);
    registerHba(logicalSwitch, device);
}

RemoteSwitch& addNeighbour(int logicalSwitch, int domain)
{
    RemoteSwitch& other = model().switches.at(logicalSwitch).part<Fabric>().switches[domain];
    other.wwn = switchWwn(neighbour + domain);
    other.name = "edge" + std::to_string(domain);
    other.capabilities = {{10, std::string(4, '\xff')}, {41, std::string(4, '\xff')}};
    other.capabilities[ESS_FIRMWARE] = "v9.1.1";
    other.capabilities[ESS_SERIAL_NUMBER] = "ZE" + std::to_string(30'000 + domain);
    other.chassisWwn = wwnOf(0x10, 0, neighbour + 0x8000 + domain);
    other.chassisName = "rack" + std::to_string(domain);
    other.model = 170;
    other.revision = 2;
    other.addresses = {0xcb007100u + domain, {0x20, 0x01, 0x0d, 0xb8}}; // 203.0.113.n
    other.addresses.ipv6[15] = domain;
    return other;
}

// The neighbour must already be in the fabric of the first port's owner, or at() throws. The first
// port becomes the master of a trunk, and its own trunkMaster is set too.
void link(std::initializer_list<int> ports, int domain)
{
    const int master = *ports.begin();
    const RemoteSwitch& other = model().switches.at(ownerOf(master)).part<Fabric>().switches.at(domain);
    for (const int port : ports) {
        // A link joins ports of the same number: port 16 here leads to port 16 there.
        const Wwn otherPort = portWwn(port, neighbour + domain);
        PortRecord& record = bringOnline(port, PortRecord::E_PORT, otherPort, other.wwn);
        model().ports[port].neighbourPort = otherPort;
        if (ports.size() == 1)
            continue;
        record.kind |= PortRecord::TRUNKED;
        if (port == master)
            record.kind |= PortRecord::ISL_TRUNK_MASTER;
        model().ports[port].trunkMaster = master;
    }
}

} // namespace tarix
