// The fabric service's data on trunks: their load, and the neighbours at their other end.
#include <algorithm>

#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/daemons.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/trunk.h"

using namespace tarix;
using namespace tarix::ports;

namespace {

// A port beyond the limit adds neither an entry nor bandwidth or throughput, so the sums always
// match the listed members. Deskew values rise by place: 15, 16, 17 and so on.
void addMember(TrunkPerfRecord& trunk, int port)
{
    constexpr int shortestDeskew = 15;
    if (trunk.memberCount == trunkEntryLimit)
        return;
    trunk.members[trunk.memberCount] = {port, shortestDeskew + trunk.memberCount};
    trunk.memberCount++;
    trunk.bandwidth += model().ports.at(port).speed;
    // Counters hold bytes per second, while throughput is in bits.
    trunk.txThroughput += recordOf(port).counters.txByteRate * 8;
    trunk.rxThroughput += recordOf(port).counters.rxByteRate * 8;
}

// The first word of the request is the port number. find() is used so that asking for an unknown
// port does not add it; such a request gets no reply.
const DaemonAnswer neighbourOfPort("FABRIC_IPC", 58, [](const IpcRequest& request) -> std::optional<std::string> {
    const auto found = model().ports.find(int(wordOf(request.data, 0)));
    if (found == model().ports.end())
        return std::nullopt;
    const auto& node = recordOf(found->first).peer.nodeWwn;
    return words({0, 0}) + std::string(std::begin(node), std::end(node)) +
           words({portNumberIn(found->second.neighbourPort.data()), 0, 0});
});

} // namespace

// Any member may be asked for: the answer describes the whole trunk under its master. A port
// without a trunk is treated as its own master and only member.
int fabPortPerformance(int port, TrunkPerfRecord* trunk)
{
    return configure(__func__, port, [&](const Port& asked) {
        if (!isOnline(port))
            return -1;
        const bool isTrunked = asked.trunkMaster >= 0;
        const int master = isTrunked ? asked.trunkMaster : port;
        *trunk = {.trunkPort = master};
        if (recordOf(master).kind & PortRecord::E_PORT)
            trunk->trunkKind = isTrunked ? TrunkPerfRecord::ISL_TRUNK : TrunkPerfRecord::SINGLE_ISL;
        else
            trunk->trunkKind = isTrunked ? TrunkPerfRecord::F_PORT_TRUNK : TrunkPerfRecord::SINGLE_F_PORT;
        // The master goes first to get the shortest deskew, so the loop has to skip it.
        addMember(*trunk, master);
        for (const auto& [number, other] : model().ports)
            if (other.trunkMaster == master && number != master)
                addMember(*trunk, number);
        // Speeds are in Gbit/s, so one percent is 1e9 / 100 bits per second for each. At speed 32
        // that is 320,000,000, and 3,276,963,840 bits per second are about 10.24 percent.
        const double onePercent = trunk->bandwidth * 1e7;
        trunk->capacity = trunk->bandwidth;
        trunk->txPercentage = trunk->txThroughput / onePercent;
        trunk->rxPercentage = trunk->rxThroughput / onePercent;
        trunk->txrxPercentage = (trunk->txPercentage + trunk->rxPercentage) / 2;
        return 0;
    });
}

// Domain 1, area 0x1c and last byte 0 give 0x011c00.
uint32_t fabGetID(const SwitchRecord*, uint8_t domain, uint8_t area, uint8_t last)
{
    return domain << 16 | area << 8 | last;
}

// Sets *isGateway only when a gateway is attached at a port with this address; otherwise the
// caller's value stays. A failure of the call takes precedence over an unknown switch.
int fswitchGetAGForPID(SwitchHandle handle, uint32_t address, int* isGateway)
{
    const Call call(__func__);
    const LogicalSwitch* asked = findSwitch(handle);
    if (call.fails || !asked)
        return call.fails ? call.code : -1;
    for (const auto& known : asked->part<FabricGateways>().gateways)
        if (std::ranges::any_of(known.attachedAt, [&](int port) { return recordOf(port).address == address; }))
            *isGateway = 1;
    return 0;
}
