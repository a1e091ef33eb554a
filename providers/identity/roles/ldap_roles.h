// The map from LDAP groups to roles, for Zorvant_LdapCfg and Zorvant_AdirConfig.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "providers/identity/request_checks.h"
#include "tarix/login.h"

namespace mox {

// The mapping of one group, with the texts as the platform returns them.
struct LdapMapping {
    std::optional<std::string> ldapRole, switchRole, homeFabric, chassisRole;
};

struct LdapRoleMap {
    int count; // negative: the platform's code
    std::vector<LdapMapping> entries;
};
LdapRoleMap readLdapRoleMap(void (*release)(List*) = secLdapRoleConfigListClean);

mox_obj_err_t ldapRoleError(int code);

// Returns what is wrong with the name of an LDAP group, or nothing.
inline constexpr char notInLdapRole[] = "/[]:;|=,+*?<>";
std::optional<std::string> validldapRole(std::string_view);

// Whether the text is a role, such as "admin", or lists roles by fabric, such as "admin=1-5,9;user=7".
bool validswRole(std::string_view);

} // namespace mox
