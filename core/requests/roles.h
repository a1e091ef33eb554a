// Compares the roles of those who send requests. The daemon uses this header too, without the library's inner
// functions.
#pragma once

#include <algorithm>
#include <iterator>
#include <optional>
#include <string_view>

#include <mox/async.h>
#include <mox/session.h>

#include "platform/switch/switch_records.h"
#include "platform/system/caller.h"
#include "tarix/ls.h"
#include "tarix/rbac.h"
#include "tarix/switch.h"

namespace mox {

// The rights of requests that come without any: from command-line tools, and from other switches of the fabric.
inline MOX_AuthInfo defaultRights{nullptr, nullptr, MOX_ADMIN_ROLE, MOX_ADMIN_ROLE, 0};

// The authId of rights that came with credentials, once these are checked.
inline char checkedCredentials[] = "";

inline int32_t currentFabric()
{
    return ls_get_attribute(getMySwitch(), "FID", nullptr);
}

// The caller's role in a fabric, or MOX_NO_ROLE. If they gave credentials, the table holds all their roles. Otherwise
// the rights count, and for other fabrics than their own the table, if the front end has filled it.
inline int32_t roleIn(const int32_t (&roleTable)[256], const MOX_AuthInfo& caller, int32_t ownFabric, int32_t fabricId)
{
    const bool isOther = isFabricId(fabricId) && fabricId != ownFabric;
    if (!VF_ENABLED() || !(caller.authId || (isOther && isFilled(roleTable))))
        return caller.userRole;
    if (fabricId == MOX_CHASSIS_ENTRY)
        return caller.chassisRole;
    return fabricId >= 0 && fabricId < MOX_CHASSIS_ENTRY ? roleTable[fabricId] : MOX_NO_ROLE;
}

// Ranks a role: a higher rank has more rights. Nothing when the platform does not know the role.
inline std::optional<ptrdiff_t> rankOf(int32_t role)
{
    constexpr std::string_view administrators[] = {"root", "factory", "admin"};
    char name[64] = "";
    if (vyxRoleToRoleName(role, name) < 0)
        return std::nullopt;
    return std::end(administrators) - std::ranges::find(administrators, std::string_view(name));
}

// Whether a role has all rights of another one. Of two different roles below the administrators, neither has.
inline bool covers(int32_t role, int32_t other)
{
    if (role == other || other < 0)
        return true;
    const auto rank = rankOf(role);
    const auto otherRank = rankOf(other);
    return rank && otherRank && *rank > *otherRank;
}

// The rights that a session's table gives its user on the current logical switch; nothing when it is empty.
inline std::optional<MOX_AuthInfo> rightsOf(const MOX_Session& session)
{
    if (!isFilled(session.roleTable))
        return std::nullopt;
    const int32_t fabric = std::clamp(currentFabric(), 0, MOX_CHASSIS_ENTRY);
    return MOX_AuthInfo{nullptr, nullptr, session.roleTable[fabric], session.roleTable[MOX_CHASSIS_ENTRY], 0};
}

// The sender's rights, as a request's record has them.
inline MOX_AuthInfo rightsOf(const MOX_AsyncRecord& sender)
{
    const auto& context = sender.context;
    if (context.hasRights == MOX_NO_RIGHTS_GIVEN)
        return defaultRights;
    return {nullptr, context.hasRights == MOX_RIGHTS_BY_FABRIC ? checkedCredentials : nullptr, context.userRole,
            context.chassisRole, context.mode};
}

// Whether somebody has at least the rights that the sender of an earlier request on the same logical switch had, in its
// fabrics and on the chassis. Only then may they see its reply or abort it.
inline bool hasRightsOf(const int32_t (&roleTable)[256], const MOX_AuthInfo& caller, const MOX_AsyncRecord& sender)
{
    const auto rights = rightsOf(sender);
    const int32_t own = ls_get_attribute(sender.context.logicalSwitch, "FID", nullptr);
    const auto coversIn = [&](int32_t fabricId) {
        return covers(roleIn(roleTable, caller, own, fabricId), roleIn(sender.roleTable, rights, own, fabricId));
    };
    if (!coversIn(own) || (VF_ENABLED() && !covers(caller.chassisRole, rights.chassisRole)))
        return false;
    return !(sender.sessionFlags & MOX_SESSION_ALL_FABRICS) ||
           std::ranges::all_of(sender.context.fabricIds,
                               [&](int32_t fabricId) { return !isFabricId(fabricId) || coversIn(fabricId); });
}

} // namespace mox
