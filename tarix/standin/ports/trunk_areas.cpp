// Making and dissolving trunk areas.
#include <algorithm>
#include <cstdio>
#include <span>

#include "tarix/standin/events.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/ports/trunks.h"
#include "tarix/trunk.h"

using namespace tarix;
using namespace tarix::ports;

namespace {

// The codes count upwards from -140, so NoSuchPort is -139 and NotInArea is -135. A new one
// belongs at the end if the others are to keep their values.
enum Refusal : int32_t { NoPorts = -140, NoSuchPort, OtherGroup, OtherArea, ForeignIndex, NotInArea };

using Ports = std::span<const int32_t>;

std::map<int, TrunkArea>& areas()
{
    return currentSwitch()->part<Trunks>().areas;
}

int areaOf(int port)
{
    const auto* area = trunkAreaOf(port, currentSwitch()->number);
    return area ? area->first : -1;
}

// The port must exist before its number is used as an index into the port map of the switch.
bool isMember(int port)
{
    return model().ports.contains(port) && currentSwitch()->ports.fc[port] & PortMap::MEMBER;
}

// Takes a port out of its trunk but not out of its area. Other kinds of ports are left alone, so
// trunks between switches are not broken up.
void leaveTrunk(int port)
{
    if (!(recordOf(port).kind & PortRecord::F_PORT))
        return;
    model().ports.at(port).part<PortLink>().trunk = model().ports.at(port).trunkMaster = -1;
    recordOf(port).kind &= ~(PortRecord::F_TRUNK_MEMBER | PortRecord::F_TRUNK_MASTER);
}

// Forms a trunk of the area's F-ports that lead to the same node as the first one.
void formTrunk(const TrunkArea& area)
{
    int first = -1;
    // Each port leaves its old trunk before it is considered, so nothing remains of a former
    // master. The first F-port matches itself and thus becomes a member too.
    for (const int port : area.ports) {
        leaveTrunk(port);
        if (!(recordOf(port).kind & PortRecord::F_PORT))
            continue;
        first = first < 0 ? port : first;
        if (std::ranges::equal(recordOf(port).peer.nodeWwn, recordOf(first).peer.nodeWwn))
            model().ports.at(port).part<PortLink>().trunk = first;
    }
    // Without an F-port there is no trunk to form, and first is still -1.
    if (first >= 0)
        updateLink(first);
}

// The remaining ports form their trunk anew, since the one that leaves may have been the master:
// when 28 leaves an area of 28 and 29, port 29 becomes the first. An area that loses its last port
// is erased.
void leaveArea(int port, int logicalSwitch)
{
    auto* area = trunkAreaOf(port, logicalSwitch);
    if (!area)
        return;
    leaveTrunk(port);
    std::erase(area->second.ports, port);
    if (area->second.ports.empty())
        findSwitch(logicalSwitch)->part<Trunks>().areas.erase(area->first);
    else
        formTrunk(area->second);
}

// Checks the whole request before anything is changed, so a refused one leaves all areas as they
// were. The first obstacle found is reported. A negative index skips the comparison with the
// port's present area.
TrunkAreaNotice refusalOf(int index, Ports ports, int action)
{
    // Ports are grouped by eight: 24 to 31 make up group 3, so port 32 cannot join an area with
    // index 28.
    constexpr int group = 8;
    if (ports.empty())
        return {NoPorts};
    for (const int port : ports) {
        if (!isMember(port))
            return {NoSuchPort, {port}};
        const int present = areaOf(port);
        if (action == TRUNK_AREA_DISABLE && present < 0)
            return {NotInArea, {port}};
        if (present >= 0 && index >= 0 && present != index)
            return {OtherArea, {port}};
    }
    if (action == TRUNK_AREA_DISABLE)
        return {};
    // A new area has to contain the port whose number is its index. One that exists can be
    // extended without naming that port again.
    if (!areas().contains(index) && !std::ranges::count(ports, index))
        return {ForeignIndex, {index}};
    const auto stranger = std::ranges::find_if(ports, [&](int port) { return port / group != index / group; });
    return stranger != ports.end() ? TrunkAreaNotice{OtherGroup, {*stranger}} : TrunkAreaNotice{};
}

void enable(int index, Ports ports, TrunkAreaNotice& warning)
{
    // Keeps an area that exists; a new one starts empty, with its index as the logical port.
    TrunkArea& area = areas().try_emplace(index, TrunkArea{{}, index}).first->second;
    for (const int port : ports) {
        if (areaOf(port) >= 0)
            continue;
        area.ports.push_back(port);
        // The warning holds one port, so the last online port that was added is the one named.
        if (isOnline(port))
            warning = {TRUNK_AREA_WARNING, {port}};
    }
    // Sorted so that formTrunk() starts from the lowest F-port, whatever order the caller used.
    std::ranges::sort(area.ports);
    formTrunk(area);
}

// A port that changes its logical switch leaves its area in the old one. GE ports have numbers of
// their own that overlap those of FC ports, so they are skipped. The old switch is looked up first
// because trunkAreaOf() throws for one that does not exist.
const Listener<PortMoved> forget([](const PortMoved& moved) {
    if (!moved.gePort && findSwitch(moved.from))
        leaveArea(moved.port, moved.from);
});

} // namespace

int fswitchTrunkArea(SwitchHandle, int index, const int32_t* ports, int count, int action, TrunkAreaNotice* error,
                     TrunkAreaNotice* warning, int)
{
    const Call call(__func__);
    *warning = {};
    *error = {call.code};
    if (call.fails)
        return call.code;
    // Index and port list are ignored here: every port of the current logical switch leaves its
    // area.
    if (action == TRUNK_AREA_DISABLE_ALL) {
        for (const auto& [number, port] : model().ports)
            if (isMember(number))
                leaveArea(number, currentSwitch()->number);
        return 0;
    }
    // A negative count becomes an empty list, which is then refused with NoPorts.
    const Ports named(ports, std::max(count, 0));
    *error = refusalOf(index, named, action);
    if (error->code != 0)
        return error->code;
    if (action == TRUNK_AREA_ENABLE)
        enable(index, named, *warning);
    else
        for (const int port : named)
            leaveArea(port, currentSwitch()->number);
    return 0;
}

void trunkAreaErrStr(char* text, int size, const TrunkAreaNotice* notice)
{
    // The number comes from the notice: NotInArea with 29 gives "Port 29 is in no trunk area".
    // snprintf() cuts the text to the given size.
    const auto say = [&](const char* subject, const char* what) {
        snprintf(text, size, "%s %d %s", subject, notice->details[0], what);
    };
    switch (notice->code) {
    case TRUNK_AREA_WARNING:
        return say("Port", "was online: its devices log in again");
    case NoSuchPort:
        return say("Port", "is not a port of this switch");
    case OtherGroup:
        return say("Port", "is not in the port group of the trunk index");
    case OtherArea:
        return say("Port", "is in another trunk area");
    case NotInArea:
        return say("Port", "is in no trunk area");
    case ForeignIndex:
        return say("Index", "is not that of one of the ports");
    default:
        snprintf(text, size, "%s", notice->code == NoPorts ? "No ports are named" : "Internal error");
    }
}
