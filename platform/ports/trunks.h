// Trunks of the current logical switch: to other switches (ISL trunks), to hosts and Access Gateways (F-port trunks),
// and from an Access Gateway to its fabric (N-port trunks).
//
// Requests name a trunk by its position in one of these lists, by its trunk area or by its master port.
#pragma once

#include <optional>
#include <vector>

#include "platform/switch/switch_records.h"

namespace mox {

struct TrunkMember {
    int32_t port;
    Wwn wwn;
};

// A trunk has at most 8 members, except for N-port trunks. No member list is returned when the trunk does not exist or
// cannot be read.

// ISL trunks, numbered 0, 1, ... in the order of their master ports.
std::vector<int32_t> mox_GetTrunkList();
std::optional<Wwn> mox_GetTrunkMaster(int32_t trunk);
std::optional<std::vector<TrunkMember>> mox_GetTrunkMembers(int32_t trunk);

// ISL and F-port trunks, numbered together: 0, 1, ...
std::vector<int32_t> mox_GetUnifiedTrunkList();
std::optional<Wwn> mox_GetUnifiedTrunkMaster(int32_t trunk);

// F-port trunks, listed by trunk area.
std::vector<int32_t> mox_GetFPortTrunkList();
std::optional<std::vector<TrunkMember>> mox_GetFPortTrunkMembers(int32_t masterPort);
// Returns one port of each trunk area, even if no trunk has formed there.
std::vector<int32_t> mox_GetTrunkAreaList();

// N-port trunks of an Access Gateway, listed by master port.
std::vector<int32_t> mox_GetNPortTrunkList();
std::vector<TrunkMember> mox_GetNPortTrunkMembers(int32_t masterPort);

} // namespace mox
