// The accounts and roles of the presets.
#include <algorithm>

#include "tarix/standin/presets.h"
#include "tarix/standin/registry.h"
#include "tarix/standin/identity/accounts.h"

namespace tarix {
namespace {

void addAccount(const std::string& name, int userId, int roleId, bool ofChassis)
{
    Account& account = model().part<Accounts>().accounts[name];
    account.userId = userId;
    account.role = name;
    account.description = "The " + name + " account";
    account.setPassword(name + "-Pass1");
    account.roles.fill(-1);
    const bool virtualFabrics = model().chassis.virtualFabrics;
    std::fill(account.roles.begin() + virtualFabrics, account.roles.begin() + 129, roleId);
    account.homeFabric = virtualFabrics ? 128 : 0;
    account.roles[255] = ofChassis ? roleId : -1;
    for (int domain = 0; domain < 256; domain++)
        account.adminDomains.insert(domain);
}

void addAccounts(Preset)
{
    Accounts& accounts = model().part<Accounts>();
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
            for (const auto& [role, access] : rights.byRole)
                accounts.roles.at(role).classes[name] = access;
        }
    addAccount("root", 0, 0, true);
    addAccount("admin", 2, 2, true);
    addAccount("user", 3, 3, false);
}

const PresetShare share(Stage::Settings, addAccounts);

const ClassRights rights({"Zorvant_UserConfig"}, Context::LogicalSwitch,
                         {{"switchadmin", Access::Observe},
                          {"operator", Access::Observe},
                          {"fabricadmin", Access::Observe},
                          {"basicswitchadmin", Access::Observe},
                          {"securityadmin", Access::Modify}});

} // namespace
} // namespace tarix
