#include "platform/ports/trunks.h"

#include <algorithm>
#include <numeric>

#include "platform/ports/ports.h"
#include "tarix/ag.h"
#include "tarix/trunk.h"

namespace mox {

namespace {

bool leadsIslTrunk(int32_t port)
{
    return hasKind(port, PortRecord::ISL_TRUNK_MASTER);
}

bool leadsTrunkOfKind(int32_t port, uint32_t kinds)
{
    const auto* record = usablePort(port);
    return record && record->kind & kinds && !(record->kind & PortRecord::L_PORT) &&
           record->flags & PortRecord::ACTIVE && hasPlainType(port) && fportLoopback(switchHandle(), port) == 0;
}

std::vector<int32_t> unifiedMasters()
{
    return portsWhere(
        [](int32_t port) { return leadsTrunkOfKind(port, PortRecord::ISL_TRUNK_MASTER | PortRecord::F_TRUNK_MASTER); });
}

// The positions in a list, by which requests name its trunks.
std::vector<int32_t> placesOf(const std::vector<int32_t>& masters)
{
    std::vector<int32_t> places(masters.size());
    std::iota(places.begin(), places.end(), 0);
    return places;
}

std::optional<Wwn> wwnAt(const std::vector<int32_t>& masters, int32_t place)
{
    if (place < 0 || place >= static_cast<int32_t>(masters.size()))
        return std::nullopt;
    return portWwn(masters[place]);
}

std::vector<TrunkMember> membersOf(const TrunkEntry* entries, int32_t count)
{
    std::vector<TrunkMember> members;
    for (int32_t i = 0; i < std::min(count, trunkEntryLimit); ++i)
        members.push_back({entries[i].port, portWwn(entries[i].port)});
    return members;
}

// Whether a port of an Access Gateway belongs to the N-port trunk of this master port.
bool isInNPortTrunk(int32_t port, int32_t master)
{
    constexpr int32_t none = 255; // 255 means that there is no master; a port with this number cannot be one
    const auto* record = findPort(port);
    return record && hasPlainType(port) &&
           !(record->flags & PortRecord::VALID && record->attributes & PortRecord::HIDDEN) && master != none &&
           aglib_get_nport_master(port) == master;
}

std::vector<int32_t> mox_portGetNInfo(int32_t master)
{
    return portsWhere([=](int32_t port) { return isInNPortTrunk(port, master); });
}

} // namespace

std::vector<int32_t> mox_GetTrunkList()
{
    return placesOf(portsWhere(leadsIslTrunk));
}

std::optional<Wwn> mox_GetTrunkMaster(int32_t trunk)
{
    return wwnAt(portsWhere(leadsIslTrunk), trunk);
}

std::optional<std::vector<TrunkMember>> mox_GetTrunkMembers(int32_t trunk)
{
    const auto masters = portsWhere(leadsIslTrunk);
    if (trunk < 0 || trunk >= static_cast<int32_t>(masters.size()) || !hasKind(masters[trunk], PortRecord::TRUNKED))
        return std::nullopt;
    TrunkEntry entries[trunkTableSize]{};
    int count = 0;
    if (fportGetTInfo(switchHandle(), masters[trunk], entries, &count) < 0)
        return std::nullopt;
    return membersOf(entries, count);
}

std::vector<int32_t> mox_GetUnifiedTrunkList()
{
    return placesOf(unifiedMasters());
}

std::optional<Wwn> mox_GetUnifiedTrunkMaster(int32_t trunk)
{
    return wwnAt(unifiedMasters(), trunk);
}

std::vector<int32_t> mox_GetFPortTrunkList()
{
    auto list = portsWhere([](int32_t port) { return leadsTrunkOfKind(port, PortRecord::F_TRUNK_MASTER); });
    std::transform(list.begin(), list.end(), list.begin(), getTrunkAreaFromPort);
    return list;
}

std::optional<std::vector<TrunkMember>> mox_GetFPortTrunkMembers(int32_t masterPort)
{
    TrunkInfo trunk{};
    if (!hasKind(masterPort, PortRecord::F_TRUNK_MEMBER) || !hasKind(masterPort, PortRecord::F_TRUNK_MASTER) ||
        getTrunkInfo(masterPort, &trunk) != 0)
        return std::nullopt;
    return membersOf(trunk.members, trunk.count);
}

std::vector<int32_t> mox_GetTrunkAreaList()
{
    // The ports of a trunk area are in the same group of eight.
    constexpr int32_t group = 8;
    std::vector<int32_t> listed;
    const auto isListed = [&](int32_t port) {
        return std::any_of(listed.begin(), listed.end(), [port](int32_t other) {
            return other / group == port / group && getIndexFromBoundPort(other, 0) == getIndexFromBoundPort(port, 0);
        });
    };
    for (int32_t port = 0; port < userPortLimit(); ++port)
        if (trunkAreaValid(port) && usablePort(port) && hasPlainType(port) && !isListed(port))
            listed.push_back(port);
    return listed;
}

std::vector<int32_t> mox_GetNPortTrunkList()
{
    return portsWhere([](int32_t port) { return isInNPortTrunk(port, port); });
}

std::vector<TrunkMember> mox_GetNPortTrunkMembers(int32_t masterPort)
{
    std::vector<TrunkMember> members;
    for (const int32_t port : mox_portGetNInfo(masterPort))
        members.push_back({port, portWwn(port)});
    return members;
}

} // namespace mox
