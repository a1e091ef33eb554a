#include "tarix/standin/fabric/links.h"

#include <cstring>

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

void attachDevice(int port)
{
    const Wwn portName = wwnOf(0x10, 0, firstDevice + port);
    const Wwn nodeName = wwnOf(0x20, 0, firstDevice + port);
    const PortRecord& record = bringOnline(port, PortRecord::F_PORT, portName, nodeName);
    const std::string name = (port % 2 ? "host " : "array ") + std::to_string(port);
    model()
        .switches.at(ownerOf(port))
        .part<Fabric>()
        .devices.push_back({record.address, portName, nodeName, name, port});
}

RemoteSwitch& addNeighbour(int logicalSwitch, int domain)
{
    RemoteSwitch& other = model().switches.at(logicalSwitch).part<Fabric>().switches[domain];
    other.wwn = switchWwn(neighbour + domain);
    other.name = "edge" + std::to_string(domain);
    other.capabilities = {{10, std::string(4, '\xff')}, {41, std::string(4, '\xff')}};
    return other;
}

void link(std::initializer_list<int> ports, int domain)
{
    const int master = *ports.begin();
    const RemoteSwitch& other = model().switches.at(ownerOf(master)).part<Fabric>().switches.at(domain);
    for (const int port : ports) {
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
