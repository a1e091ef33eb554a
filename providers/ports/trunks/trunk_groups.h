// Trunk groups: ISL and F-port trunks as REST clients see them, numbered from 1.
#pragma once

#include "platform/allocated.h"
#include "providers/ports/trunks/trunk_load.h"

namespace mox {

inline mox_obj_err_t trunkError(int32_t code, std::string_view text)
{
    return platformError(code, text, MOX_ERROR, MOX_AREA_TRUNK);
}

inline const mox_obj_err_t noSuchGroup = trunkError(-9, "Trunk ID does not exist.");

inline int32_t requiredGroup(const ObjectRequest& request, const MOX_PropertyDesc& key, std::string_view missing)
{
    const auto group = requiredKeyInteger(request, key, missing);
    if (group == 0)
        refuseProperty(request, key, trunkError(-10, "Invalid Trunk ID."));
    return static_cast<int32_t>(group);
}

// Reads a group's load. Returns false if there is no such group, and refuses the request if it cannot be read.
inline bool readGroup(TrunkGet& get, const MOX_PropertyDesc& key, int32_t group)
{
    const auto master = mox_GetUnifiedTrunkMaster(group - 1);
    if (master && fabPortPerformance(getPortByPWWN(master->data()), &get.load) != 0)
        refuseProperty(get, key, trunkError(-5, "Internal error getting trunk members."));
    return master.has_value();
}

inline std::span<const TrunkEntry> membersIn(const TrunkPerfRecord& trunk)
{
    return filledPart(trunk.members, trunk.memberCount);
}

} // namespace mox
