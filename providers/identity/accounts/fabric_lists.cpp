#include "platform/text/text_stream.h"
#include "providers/identity/accounts/fabric_lists.h"

#include "tarix/security.h"

namespace mox {
namespace {

// Calls `visit` for each fabric id of the list, in order. Stops at a fault of the list or a code other than 0 from
// `visit`, and returns its code.
int32_t forEachFabric(std::string_view list, const auto& visit)
{
    constexpr int withVirtualFabrics = 1; // role lists exist only with them
    constexpr size_t longestId = 63;
    TextStream items{std::string(list)};
    for (std::string item; std::getline(items, item, ',');) {
        if (item.empty())
            continue;
        const size_t dash = item.find('-');
        const auto from = item.substr(0, dash);
        const auto to = dash == item.npos ? from : item.substr(dash + 1);
        if (from.empty() || to.empty() || to.find('-') != to.npos)
            return SEC_ACCT_BAD_FABRIC_LIST;
        if (std::max(from.size(), to.size()) > longestId)
            return SEC_ACCT_BAD_FABRIC;
        const int32_t first = secAcctVFConvert(from.c_str(), withVirtualFabrics);
        const int32_t last = dash == item.npos ? first : secAcctVFConvert(to.c_str(), withVirtualFabrics);
        if (first > last)
            return SEC_ACCT_BAD_FABRIC_LIST;
        if (first < 1 || last > lastFabric)
            return SEC_ACCT_BAD_FABRIC;
        for (int32_t fabric = first; fabric <= last; ++fabric) {
            if (const int32_t code = visit(static_cast<uint8_t>(fabric)))
                return code;
        }
    }
    return 0;
}

} // namespace

RoleEntry::RoleEntry(const MOX_ValueMapEntry& entry)
{
    const auto text = textOfEntry(entry);
    const size_t equals = text.find('=');
    role = text.substr(0, equals);
    group = secAcctGetGIDFromRole(role.c_str());
    if (equals != text.npos)
        fabrics = text.substr(equals + 1);
}

int32_t mox_secAcctGetVFList(std::string_view list, int32_t group, FabricRoles roles, FabricIds& listed)
{
    listed.clear();
    return forEachFabric(list, [&](uint8_t fabric) -> int32_t {
        if (roles[fabric] != MOX_NO_ROLE)
            return SEC_ACCT_FABRIC_TWICE;
        roles[fabric] = group;
        listed.push_back(fabric);
        return 0;
    });
}

int32_t mox_secAcctCheckVFList(std::string_view list, int32_t group, FabricRoles roles)
{
    return forEachFabric(list, [&](uint8_t fabric) { return roles[fabric] == group ? 0 : SEC_ACCT_ROLE_NOT_HELD; });
}

} // namespace mox
