// The accounts and roles of the presets.
#include <algorithm>

#include "tarix/standin/presets.h"
#include "tarix/standin/registry.h"
#include "tarix/standin/identity/accounts.h"

namespace tarix {
namespace {

// Sets up the account, or overwrites the one of that name. Its role carries the same name, so
// `name` and `roleId` must belong to the same row of the role table in addAccounts().
void addAccount(const std::string& name, int userId, int roleId, bool ofChassis)
{
    Account& account = model().part<Accounts>().accounts[name];
    account.userId = userId;
    account.role = name;
    account.description = "The " + name + " account";
    static auto& hashes = *new std::map<std::string, std::string>; // kept, since computing one takes long
    if (hashes.contains(name))
        account.password = hashes[name];
    else
        account.setPassword(name + "-Pass1");
    hashes[name] = account.password;
    // Each entry starts at -1, which is no role's number, so accessOf() gives Access::None for it.
    // The next fill covers entries 1 to 128 with virtual fabrics and 0 to 128 without, since the
    // flag counts as 1 or 0 in the start position.
    account.roles.fill(-1);
    const bool virtualFabrics = model().chassis.virtualFabrics;
    std::fill(account.roles.begin() + virtualFabrics, account.roles.begin() + 129, roleId);
    account.homeFabric = virtualFabrics ? 128 : 0;
    // Must follow the fills, since the first one puts -1 into this entry too. For "user" it stays
    // -1, so that account has no chassis role.
    account.roles[chassisRoleEntry] = ofChassis ? roleId : -1;
    for (int domain = 0; domain < 256; domain++)
        account.adminDomains.insert(domain);
}

void addAccounts(Preset)
{
    Accounts& accounts = model().part<Accounts>();
    // Replaces the whole table, so rights from an earlier run are gone. It must come before the
    // loop below, where at() throws for a role name that the table lacks.
    accounts.roles = {
        {"root", {0, 0, "Everything"}},
        {"factory", {1, 601, "Everything of the maker"}},
        {"admin", {2, 602, "All administration"}},
        {"user", {3, 603, "Looks at everything", true, Access::Observe}},
        {"switchadmin", {4, 604, "Administration of the switch"}},
        {"operator", {5, 605, "Daily operation"}},
        {"zoneadmin", {6, 606, "Zoning", true, Access::Observe}},
        {"fabricadmin", {7, 607, "Administration of the fabric"}},
        {"basicswitchadmin", {8, 608, "Administration of the switch without fabric"}},
        {"securityadmin", {9, 609, "Security", true, Access::Observe}},
    };
    for (const ClassRights& rights : registered<ClassRights>())
        for (const std::string& name : rights.classes) {
            if (rights.context == Context::Chassis)
                accounts.chassisClasses.insert(name);
            // verify() adds the demand for a chassis role when these classes are changed, but not
            // when they are read.
            if (rights.context == Context::ChassisToChange)
                accounts.changedOnChassis.insert(name);
            // A role that is not named here gets no entry and falls back to its general access in
            // Role::accessTo().
            for (const auto& [role, access] : rights.byRole)
                accounts.roles.at(role).classes[name] = access;
        }
    addAccount("root", 0, 0, true);
    addAccount("admin", 2, 2, true);
    addAccount("user", 3, 3, false);
}

const PresetShare share(Stage::Settings, addAccounts);

// For example, zoneadmin is not listed and keeps its general Observe for these classes, while
// securityadmin is lifted from Observe to Modify.
const std::map<std::string, Access> ofSecurity = {{"switchadmin", Access::Observe},
                                                  {"operator", Access::Observe},
                                                  {"fabricadmin", Access::Observe},
                                                  {"basicswitchadmin", Access::Observe},
                                                  {"securityadmin", Access::Modify}};

const ClassRights switchRights({"Zorvant_UserConfig", "Zorvant_AuthUtil", "Zorvant_AUTHPolicy", "Zorvant_SecAuthSecret",
                                "Zorvant_sshutil_knownhost"},
                               Context::LogicalSwitch, ofSecurity);

const ClassRights
    chassisRights({"Zorvant_RoleConfig", "Zorvant_rbacClassConfig", "Zorvant_LdapCfg", "Zorvant_PasswdCfg",
                   "Zorvant_UserPasswdCfg", "Zorvant_AAARadiusServer", "Zorvant_LdapServer", "Zorvant_TacacsPServer",
                   "Zorvant_ServerOrder", "Zorvant_RadiusConfig", "Zorvant_RadiusServer", "Zorvant_AdirConfig",
                   "Zorvant_AdirServer", "Zorvant_TacacsConfig", "Zorvant_TacacsServer", "Zorvant_sshutil",
                   "Zorvant_sshutilKey", "Zorvant_sshutil_public_key", "Zorvant_sshutil_pub_key_action"},
                  Context::Chassis, ofSecurity);

// Everybody may change a password that they know; the password program decides the rest.
const ClassRights
    passwordRights({"Zorvant_passwd"}, Context::LogicalSwitch,
                   {{"user", Access::Modify}, {"zoneadmin", Access::Modify}, {"securityadmin", Access::Modify}});

} // namespace
} // namespace tarix
