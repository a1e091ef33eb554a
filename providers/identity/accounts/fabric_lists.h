// Lists of fabric ids, "1,3-5", and the entries of an account's role list, "admin=1,3-5".
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/kit/list_values.h"

namespace mox {

constexpr int32_t lastFabric = 128;

using FabricIds = std::vector<uint8_t>;
using FabricRoles = std::span<int32_t, 256>; // group ids, by fabric id

struct RoleEntry {
    explicit RoleEntry(const MOX_ValueMapEntry&);

    std::string role;
    int32_t group;                      // 0 or negative: no role that can be given
    std::optional<std::string> fabrics; // what follows "="
};

// Both functions return 0, or the account library's code for the first fault of the list.

// Enters the role for the listed fabrics, which must not have one yet, and returns their ids in `listed`.
int32_t mox_secAcctGetVFList(std::string_view list, int32_t group, FabricRoles, FabricIds& listed);
// Checks that the role is held in all listed fabrics.
int32_t mox_secAcctCheckVFList(std::string_view list, int32_t group, FabricRoles);

} // namespace mox
