// Trunks of the current logical switch: between switches (ISL trunks), towards hosts and Access
// Gateways (F-port trunks), and of an Access Gateway towards its fabric (N-port trunks).
//
// Requests name a trunk by its place in one of these lists, by its trunk area or by its master port.
#pragma once

#include <optional>
#include <vector>

#include "platform/switch/switch_records.h"

namespace mox {

struct TrunkMember {
    int32_t port;
    Wwn wwn;
};

// Lists of members have at most 8 of them, but for N-port trunks. There is no list when the trunk
// does not exist or cannot be read.

// ISL trunks: 0, 1, ... in the order of their master ports.
std::vector<int32_t> mox_GetTrunkList();
std::optional<Wwn> mox_GetTrunkMaster(int32_t trunk);
std::optional<std::vector<TrunkMember>> mox_GetTrunkMembers(int32_t trunk);

// ISL and F-port trunks in one numbering: 0, 1, ...
std::vector<int32_t> mox_GetUnifiedTrunkList();
std::optional<Wwn> mox_GetUnifiedTrunkMaster(int32_t trunk);

// The trunk areas of the F-port trunks.
std::vector<int32_t> mox_GetFPortTrunkList();
std::optional<std::vector<TrunkMember>> mox_GetFPortTrunkMembers(int32_t masterPort);
// One port of each trunk area, whether a trunk has formed there or not.
std::vector<int32_t> mox_GetTrunkAreaList();

// The master ports of the N-port trunks of an Access Gateway.
std::vector<int32_t> mox_GetNPortTrunkList();
std::vector<TrunkMember> mox_GetNPortTrunkMembers(int32_t masterPort);

} // namespace mox
