/*
 * Answers questions about trunks from the model, and forms trunk areas in it. Membership is kept
 * twice: each port names its trunkMaster, and each logical switch lists its areas by index, whose
 * ports need not have formed a trunk. Questions about masters and members use the first, those
 * about areas and indexes the second, and the kind bits of the port records decide whether a port
 * qualifies. The queries begin with a Call and return its code at once if it fails.
 * formTrunkArea() writes area, records and masters together, so that these views agree.
 */
#include "tarix/trunk.h"

#include <algorithm>

#include "tarix/port_config.h"
#include "tarix/standin/call.h"
#include "tarix/standin/ports/trunks.h"

using namespace tarix;

namespace {

constexpr int none = -1;

// True if the port has at least one of the given kinds. The range is checked first, since callers
// pass on port numbers as they get them and the records are indexed directly.
bool isOf(int port, uint32_t kinds)
{
    return port >= 0 && port < fcPortLimit && model().records.ports[port].kind & kinds;
}

// Returns how many ports name this master, itself included if it does so. Entries beyond
// trunkEntryLimit are counted but not stored.
int membersOf(int master, TrunkEntry members[trunkEntryLimit])
{
    int count = 0;
    for (const auto& [number, port] : model().ports) {
        if (port.trunkMaster != master)
            continue;
        if (count < trunkEntryLimit)
            members[count] = {number, 0};
        count++;
    }
    return count;
}

// The look-up with contains() comes before the operator[], which would otherwise add a port to the
// model.
int masterOf(int port, uint32_t kinds)
{
    return isOf(port, kinds) && model().ports.contains(port) ? model().ports[port].trunkMaster : none;
}

// Searches the switch that owns the port, which need not be the current one.
const std::pair<const int, TrunkArea>* areaOf(int port)
{
    return trunkAreaOf(port, ownerOf(port));
}

} // namespace

namespace tarix {

// The logical switch must exist, or at() throws. The result points into the map, so it is valid
// only until that area is erased.
std::pair<const int, TrunkArea>* trunkAreaOf(int port, int logicalSwitch)
{
    for (auto& area : model().switches.at(logicalSwitch).part<Trunks>().areas)
        if (std::ranges::count(area.second.ports, port))
            return &area;
    return nullptr;
}

// The list must not be empty, as its first port determines both the switch and the master. An area
// that has this index already is replaced.
void formTrunkArea(int index, const std::vector<int>& ports, int logicalPort)
{
    findSwitch(ownerOf(ports.front()))->part<Trunks>().areas[index] = {ports, logicalPort};
    for (const int port : ports) {
        PortRecord& record = model().records.ports[port];
        record.flags |= PortRecord::ACTIVE;
        record.kind = PortRecord::F_PORT | PortRecord::F_TRUNK_MEMBER;
        record.state = PortRecord::ONLINE;
        model().ports[port].trunkMaster = ports.front();
    }
    // Comes after the loop, which assigns the kind afresh. With ports 28 and 29, both are members
    // and name 28 as master, but only 28 gets this bit.
    model().records.ports[ports.front()].kind |= PortRecord::F_TRUNK_MASTER;
}

} // namespace tarix

int fportGetTInfo(SwitchHandle, int master, TrunkEntry members[trunkTableSize], int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!isOf(master, PortRecord::ISL_TRUNK_MASTER))
        return none;
    *count = membersOf(master, members);
    return 0;
}

// Apart from a failure code, the result is 1 or 0, and 0 for an unknown port.
int fportTrunkable(SwitchHandle, int port)
{
    const Call call(__func__);
    const auto [word, mask] = PortConfig::trunking;
    return call.fails ? call.code : model().ports.contains(port) && model().ports[port].configuration[word] & mask;
}

int fportGetTMaster(SwitchHandle, int port)
{
    const Call call(__func__);
    return call.fails ? call.code : masterOf(port, PortRecord::E_PORT | PortRecord::EX_PORT);
}

int getTrunkInfo(int master, TrunkInfo* info)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!isOf(master, PortRecord::F_TRUNK_MASTER))
        return none;
    info->count = membersOf(master, info->members);
    return 0;
}

int fportGetTFMaster(SwitchHandle, int port)
{
    const Call call(__func__);
    return call.fails ? call.code : masterOf(port, PortRecord::F_TRUNK_MEMBER);
}

int trunkAreaValid(int port)
{
    const Call call(__func__);
    return call.fails ? call.code : areaOf(port) != nullptr;
}

int getTrunkAreaFromPort(int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto* area = areaOf(port);
    return area ? area->first : none;
}

// A port in an area has the index of that area, and any other existing port has its own number.
// With an area 30 of ports 30 and 31, port 31 gives 30.
int getIndexFromBoundPort(int port, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto* area = areaOf(port);
    return area ? area->first : model().ports.contains(port) ? port : none;
}

// The reverse look-up, but in the current logical switch only. An index without an area stands for
// the port of that number if the bound port is asked for (which is 0).
int getBoundPortFromIndex(int index, int, int which)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& areas = currentSwitch()->part<Trunks>().areas;
    const auto area = areas.find(index);
    if (area == areas.end())
        return which == 0 && model().ports.contains(index) ? index : none;
    if (which != 0)
        return area->second.logicalPort;
    const auto& ports = area->second.ports;
    const auto master = std::ranges::find_if(ports, [](int port) { return isOf(port, PortRecord::F_TRUNK_MASTER); });
    // An area without a trunk has no master, so its first port stands in. This relies on areas
    // never being left empty.
    return master != ports.end() ? *master : ports.front();
}

int getLgcPortFromPort(int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto* area = areaOf(port);
    return area ? area->second.logicalPort : none;
}
