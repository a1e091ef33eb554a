#include "tarix/port_link.h"

#include <algorithm>
#include <cstring>

#include "tarix/port.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/standin/events.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;
using namespace tarix::ports;

namespace {

constexpr uint32_t trunkKinds =
    PortRecord::TRUNKED | PortRecord::ISL_TRUNK_MASTER | PortRecord::F_TRUNK_MEMBER | PortRecord::F_TRUNK_MASTER;

bool mayBeOnline(int number, const Port& port)
{
    const PortRecord& record = recordOf(number);
    const bool isCabled = record.peer.flags != 0 || port.part<PortLink>().trunk >= 0;
    const LogicalSwitch* owner = findSwitch(ownerOf(number));
    if (!isCabled || record.flags & PortRecord::DISABLED || (owner && !owner->enabled))
        return false;
    const bool isNPort = port.configuration[0] & PORT_G_LOCKED; // the links of an Access Gateway
    if (record.kind & PortRecord::E_PORT)
        return isNPort || !has(port, PortConfig::eportDisabled);
    return !has(port, PortConfig::eportLocked);
}

// Makes the ports of a trunk remember it, so that one that leaves can join it again.
void rememberTrunk(const Port& port)
{
    const int master = port.trunkMaster;
    if (master < 0 || port.part<PortLink>().trunk >= 0)
        return;
    for (const auto& [number, other] : model().ports)
        if (other.trunkMaster == master)
            other.part<PortLink>().trunk = master;
}

// Forms a trunk of those of its ports in a logical switch that are online and allow trunking. The master stays if it is
// among them.
void formTrunk(int trunk, int logicalSwitch)
{
    std::vector<int> members;
    int master = -1;
    for (auto& [number, port] : model().ports) {
        if (port.part<PortLink>().trunk != trunk || ownerOf(number) != logicalSwitch)
            continue;
        if (isOnline(number) && has(port, PortConfig::trunking)) {
            members.push_back(number);
            if (master < 0 || port.trunkMaster == number)
                master = number;
        }
        port.trunkMaster = -1;
        recordOf(number).kind &= ~trunkKinds;
    }
    for (const int member : members) {
        uint32_t& kind = recordOf(member).kind;
        const bool ofDevices = kind & PortRecord::F_PORT;
        model().ports.at(member).trunkMaster = master;
        kind |= ofDevices ? PortRecord::F_TRUNK_MEMBER : PortRecord::TRUNKED;
        if (member == master)
            kind |= ofDevices ? PortRecord::F_TRUNK_MASTER : PortRecord::ISL_TRUNK_MASTER;
    }
}

int copyWwn(const char* function, int port, const uint8_t (PeerRecord::*from)[8], uint8_t wwn[8])
{
    return configure(function, port, [&](const Port&) {
        if (!isOnline(port))
            return -1;
        memcpy(wwn, recordOf(port).peer.*from, 8);
        return 0;
    });
}

int buffersNeeded(const Port& port)
{
    constexpr int least = 20;
    const PortSettings& settings = settingsOf(port);
    return settings.distanceCredits ? settings.distanceCredits
                                    : std::max(least, settings.distance * port.speed / 2 + 6);
}

const Listener<SwitchStateChanged> followSwitch([](const SwitchStateChanged& changed) {
    for (const auto& [number, port] : model().ports)
        if (changed.logicalSwitch.ports.fc[number] & PortMap::MEMBER && recordOf(number).peer.flags != 0)
            updateLink(number);
});

// The cable of a port comes with it to another logical switch.
const Listener<PortMoved> followPort([](const PortMoved& moved) {
    if (moved.gePort || !findSwitch(moved.from) || !findSwitch(moved.to))
        return;
    Port& port = model().ports.at(moved.port);
    rememberTrunk(port);
    port.trunkMaster = -1;
    updateLink(moved.port);
    if (const int trunk = port.part<PortLink>().trunk; trunk >= 0)
        formTrunk(trunk, moved.from);
});

} // namespace

void tarix::markLogin(PortRecord& record)
{
    const bool isLoggedIn = record.state == PortRecord::ONLINE && record.kind & PortRecord::F_PORT;
    record.kind = isLoggedIn ? record.kind | KIND_LOGGED_IN : record.kind & ~KIND_LOGGED_IN;
}

uint32_t tarix::stateChangeOf(const PortRecord& record)
{
    enum { Offline = 2, Eport = 16, Fport = 32, Segmented = 64 };
    if (record.state != PortRecord::ONLINE)
        return Offline;
    return record.kind & PortRecord::SEGMENTED ? Segmented : record.kind & PortRecord::E_PORT ? Eport : Fport;
}

void tarix::updateLink(int number)
{
    const Port& port = model().ports.at(number);
    PortRecord& record = recordOf(number);
    rememberTrunk(port);
    const bool online = mayBeOnline(number, port);
    record.generation += online != isOnline(number);
    record.state = online ? PortRecord::ONLINE : PortRecord::OFFLINE;
    record.flags = online ? record.flags | PortRecord::ACTIVE : record.flags & ~PortRecord::ACTIVE;
    record.stateChange = stateChangeOf(record);
    markLogin(record);
    if (const int trunk = port.part<PortLink>().trunk; trunk >= 0)
        formTrunk(trunk, ownerOf(number));
}

int fportGetBaudrate(SwitchHandle, int port)
{
    return configure(__func__, port, [&](const Port& found) {
        const bool negotiates = isNegotiated(settingsOf(found).speedCode, settingsOf(found).speedLevel);
        const int gigabits = negotiates && !isOnline(port) ? 0 : found.speed;
        for (const BaudRate& rate : baudRates)
            if (rate.gigabits == gigabits && rate.isNegotiated == negotiates)
                return rate.code;
        return 0;
    });
}

int getLinkCost(int port)
{
    return configure(__func__, port,
                     [&](const Port&) { return isOnline(port) && recordOf(port).kind & PortRecord::E_PORT ? 500 : 0; });
}

uint32_t fabGetPortFlag(int port)
{
    return configure(__func__, port, [&](const Port&) { return isOnline(port) ? int(recordOf(port).kind) : 0; });
}

int fportGetSegmentReason(SwitchHandle, int port)
{
    return configure(__func__, port, [](const Port& found) { return found.part<PortLink>().segmentReason; });
}

int portGetAsicID(int, int port)
{
    return configure(__func__, port, [](const Port&) { return ASIC_WITH_FLOW_FILTERS; });
}

int switchGetPhySlotNum(int port)
{
    return configure(__func__, port, [](const Port& found) { return found.slot; });
}

int fGetBladeID(SwitchHandle, int slot, int* bladeId)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& units = model().part<Inventory>().units;
    const auto blade = units.find({1, slot});
    if (blade == units.end())
        return -1;
    *bladeId = blade->second.bladeType >> 8 & 0xffff;
    return 0;
}

const char* portDistance2chCode(int mode)
{
    constexpr const char* codes[] = {"L0", "L1", "L2", "LE", "L0.5", "LD", "LS"};
    return mode >= 0 && mode < int(std::size(codes)) ? codes[mode] : "??";
}

int fportLxDistance(SwitchHandle, int port, int* measured, int* estimated)
{
    return configure(__func__, port, [&](const Port& found) {
        *measured = isOnline(port) ? found.part<PortLink>().length : -1;
        *estimated = settingsOf(found).distance;
        return 0;
    });
}

int fportGetLongdistOption(SwitchHandle, int port, int* option)
{
    return configure(__func__, port, [&](const Port& found) {
        const PortSettings& settings = settingsOf(found);
        *option = settings.distanceCredits ? DISTANCE_CREDITS : settings.distance ? DISTANCE_KM : NO_DISTANCE_VALUE;
        return 0;
    });
}

int fportGetEstdBuffers(SwitchHandle, int port, int* buffers)
{
    return readBack(__func__, port, &PortSettings::distanceCredits, buffers);
}

int fportBufferAlloc(SwitchHandle, int port, PortBufferUsage* usage)
{
    constexpr int usual = 8;
    constexpr int ofChip = 4096;
    return configure(__func__, port, [&](const Port& found) {
        const PortSettings& settings = settingsOf(found);
        const bool online = isOnline(port);
        const auto ports = std::to_array(usage->ports);
        *usage = usedMemory<PortBufferUsage>();
        std::ranges::copy(ports, usage->ports);
        usage->reserved = settings.buffers ? settings.buffers : usual;
        usage->needed = buffersNeeded(found);
        usage->allocated = !online ? 0 : recordOf(port).kind & PortRecord::E_PORT ? usage->needed : usage->reserved;
        usage->availableOnChip = ofChip - usage->allocated;
        usage->averageTx = online ? 3 : -1;
        usage->averageRx = online ? 2 : -1;
        usage->averageTxFrameSize = online ? 2048 : -1;
        usage->averageRxFrameSize = online ? 1024 : -1;
        usage->frameSize = settings.frameSize;
        return 0;
    });
}

int fgetNpPortName(SwitchHandle, int port, uint8_t wwn[8])
{
    return copyWwn(__func__, port, &PeerRecord::portWwn, wwn);
}

int fgetNpNodeName(SwitchHandle, int port, uint8_t wwn[8])
{
    return copyWwn(__func__, port, &PeerRecord::nodeWwn, wwn);
}

// Slot 0 for every known port, since the other switches have no slots.
int fabGetRemSlotPort(int port, int* slot, int* portInSlot)
{
    return configure(__func__, port, [&](const Port& found) {
        const bool isKnown = isOnline(port) && found.neighbourPort != Wwn{};
        *slot = isKnown ? 0 : UNKNOWN_SLOT;
        *portInSlot = isKnown ? portNumberIn(found.neighbourPort.data()) : UNKNOWN_PORT_IN_SLOT;
        return 0;
    });
}

int authProtocolType(int port, int* type, int* group, int* hash)
{
    return configure(__func__, port, [&](const Port& found) {
        const auto& used = found.part<PortLink>().authentication;
        *type = isOnline(port) ? used.type : LINK_AUTH_NONE;
        *group = used.group;
        *hash = used.hash;
        return 0;
    });
}
