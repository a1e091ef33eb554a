// The map from the groups of an LDAP server to roles.
#include <cstring>
#include <sstream>

#include "platform/text/words.h"
#include "tarix/security.h"
#include "tarix/standin/call.h"
#include "tarix/standin/identity/accounts.h"
#include "tarix/standin/identity/login.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

constexpr int badRole = -2;
constexpr int badFabrics = -3;

auto& groups()
{
    return model().part<RemoteLogin>().groups;
}

// The group id of a role, or -1 if there is no such role. That of root, which nobody can be given, is 0.
int groupOfRole(const std::string& name)
{
    const auto& roles = model().part<Accounts>().roles;
    return roles.contains(name) ? roles.at(name).gid : -1;
}

int faultOfFabricRoles(const char* text)
{
    std::istringstream mappings(text);
    for (std::string role, list; std::getline(mappings, role, '=') && std::getline(mappings, list, ';');) {
        uint8_t fabrics[256];
        int count = 0;
        if (groupOfRole(role) <= 0)
            return badRole;
        if (secAcctGetVFList(fabrics, &count, list.c_str(), 1) != 0 || count == 0)
            return badFabrics;
    }
    return 0;
}

char* attribute(const std::string& text, const char* end)
{
    return strdup(((text.empty() ? "(null)" : text) + end).c_str());
}

} // namespace

int moxReadLdapConfig(List* list)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (const auto& [name, group] : groups()) {
        auto* entry = static_cast<LdapRoleEntry*>(malloc(sizeof(LdapRoleEntry)));
        *entry = usedMemory<LdapRoleEntry>();
        entry->ldapRole = strdup(name.c_str());
        entry->switchRole = strdup(group.switchRole.c_str());
        entry->homeFabric = attribute(group.homeFabric, "");
        entry->chassisRole = attribute(group.chassisRole, "\n");
        lstAdd(list, &entry->node);
    }
    return groups().size();
}

void secLdapRoleConfigListClean(List* list)
{
    while (auto* entry = reinterpret_cast<LdapRoleEntry*>(lstGet(list))) {
        for (char* text : {entry->ldapRole, entry->switchRole, entry->homeFabric, entry->chassisRole})
            free(text);
        free(entry);
    }
}

void secLdapConfigListClean(List* list)
{
    secLdapRoleConfigListClean(list);
}

int secLdapMapRole(const char* ldapRole, const char* switchRole)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (groupOfRole(switchRole) <= 0)
        return badRole;
    groups()[ldapRole] = {switchRole};
    return 0;
}

int secLdapMapAttr(const LdapRoleAttributes* given)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!groups().contains(given->ldapRole))
        return LDAP_ROLE_UNKNOWN;
    for (const char* role : {given->switchRole, given->chassisRole})
        if (role && groupOfRole(role) <= 0)
            return badRole;
    if (const int code = given->fabricRoles ? faultOfFabricRoles(given->fabricRoles) : 0)
        return code;

    LdapGroup& group = groups()[given->ldapRole];
    if (given->switchRole)
        group.switchRole = given->switchRole;
    if (given->fabricRoles)
        group.switchRole = strcat(given->fabricRoles, ";");
    if (given->homeFabric)
        group.homeFabric = given->homeFabric;
    if (given->chassisRole)
        group.chassisRole = given->chassisRole;
    return 0;
}

int secLdapUnmapRole(const char* ldapRole)
{
    const Call call(__func__);
    return call.fails ? call.code : groups().erase(ldapRole) ? 0 : LDAP_ROLE_UNKNOWN;
}

const char* secLdapRoleMapErrCodeToMsgFunc(int code)
{
    constexpr mox::Word<> texts[] = {
        {"The switch role does not exist", badRole},
        {"The list of fabric ids is not valid", badFabrics},
        {"The LDAP role is not mapped", LDAP_ROLE_UNKNOWN},
        {"No LDAP role is mapped", LDAP_ROLE_MAP_EMPTY},
    };
    return mox::wordOfValue(texts, code, "The role map cannot be used");
}

int getgroupgid(const char* role)
{
    const Call call(__func__);
    return call.fails ? call.code : groupOfRole(role);
}
