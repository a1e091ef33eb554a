#include "providers/security/acl/store.h"

#include "platform/text/comma_lists.h"
#include "providers/security/policy_requests.h"

namespace mox::policy {

std::vector<std::string> StoredPolicy::members() const
{
    return splitList(memberText, ";");
}

// Each record is a name and its members, both ended by a NUL. An empty name or an incomplete record ends the list.
void StoredPolicies::read(AclDatabase database)
{
    int32_t size = 0;
    int32_t status = 0;
    const Allocated<char> buffer(secGetAllPolicyMembers(database, &size, &status));
    if (status == ACL_BUSY || (!buffer && status < 0))
        code = status;
    std::string_view rest(buffer.get(), buffer ? std::max(size, 0) : 0);
    while (!rest.empty() && rest[0] != '\0') {
        const size_t nameEnd = rest.find('\0');
        const size_t end = nameEnd == rest.npos ? nameEnd : rest.find('\0', nameEnd + 1);
        if (end == rest.npos)
            return;
        all.push_back({rest.data(), rest.data() + nameEnd + 1, database});
        rest.remove_prefix(end + 1);
    }
}

mox_obj_err_t StoredPolicies::error() const
{
    if (code != ACL_BUSY)
        return aclError(code, "Failed to get ACL policy data");
    auto busy = libraryError(MOX_NOT_FOUND, "Module busy. Failed to get ACL policy data. Please try again");
    busy.library.index = code;
    return busy;
}

const StoredPolicy* StoredPolicies::named(std::string_view name) const
{
    auto found = std::ranges::find(all, name, &StoredPolicy::name);
    if (found == all.end())
        found = std::ranges::find_if(all, [&](const StoredPolicy& each) { return each.name.starts_with(name); });
    return found != all.end() ? &*found : nullptr;
}

} // namespace mox::policy
