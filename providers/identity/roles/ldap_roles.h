// The map from LDAP groups to roles, for its own class and for the older LDAP configuration.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "providers/identity/common.h"
#include "tarix/login.h"

namespace mox {

// The texts as the platform has them.
struct LdapMapping {
    std::optional<std::string> ldapRole, switchRole, homeFabric, chassisRole;
};

struct LdapRoleMap {
    int count; // negative: the platform's code
    std::vector<LdapMapping> entries;
};
LdapRoleMap readLdapRoleMap(void (*release)(List*) = secLdapRoleConfigListClean);

mox_obj_err_t ldapRoleError(int code);

// Why this is no name of an LDAP group; nothing when it is one.
std::optional<std::string> validldapRole(std::string_view);

// Whether it is a role, "admin", or roles by fabric, "admin=1-5,9;user=7".
bool validswRole(std::string_view);

} // namespace mox
