/*
 * Sorts commands and management classes into the RBAC classes of one fixed table and works out
 * what a role may do with them. The lookups return pointers and references into that table, so two
 * groups are the same when their addresses are. permissionOn() and Role::accessTo() translate
 * between roles that list RBAC classes and roles that list management classes. The exported
 * functions open a Call first, then answer from the table or copy groups into C records on the
 * heap, whose command lists drbac_free_class() releases.
 */
#include "tarix/standin/identity/rbac_classes.h"

#include <cstring>

#include "tarix/roles.h"
#include "tarix/standin/call.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

// The record of a group with all its commands, or with `only` one of them.
RbacClass recordOf(const CommandGroup& group, int slots, const char* only = nullptr)
{
    auto record = usedMemory<RbacClass>();
    snprintf(record.name, sizeof record.name, "%s", group.name);
    // Each command takes two slots, so `slots` must be at least twice the number of commands
    // copied: UserManagement, with two commands, fills four. calloc() leaves the other slots null,
    // which free() accepts later.
    auto** slot = record.commands = static_cast<RbacCommand**>(calloc(slots, sizeof(RbacCommand*)));
    for (const char* name : group.commands) {
        if (only && strcmp(name, only) != 0)
            continue;
        for (const auto& option : {RbacCommand{"", "show", RBAC_OBSERVE}, RbacCommand{"", "set", RBAC_MODIFY}}) {
            // Every entry is a block of its own, since drbac_free_class() frees the slots one by
            // one.
            auto* command = *slot++ = static_cast<RbacCommand*>(malloc(sizeof(RbacCommand)));
            *command = option;
            snprintf(command->name, sizeof command->name, "%s", name);
        }
    }
    return record;
}

// The comparison is by text and exact in letter case, unlike that of findCommandGroup(). Returns
// null if no group has the command.
const CommandGroup* groupWithCommand(std::string_view command)
{
    for (const auto& group : commandGroups())
        if (std::ranges::count(group.commands, command))
            return &group;
    return nullptr;
}

} // namespace

// A management class belongs to the first group with a stem that fits, or else to the last group. A role of the system
// has the same right to all classes of a group that can be changed, so that a copy has its rights.
std::span<const CommandGroup> tarix::commandGroups()
{
    using enum Context;
    // The order decides where stems overlap. Zorvant_PasswdCfg must meet "PasswdCfg" in
    // UserManagement before "passwd" in LocalUserEnvironment, or every role could change it. The
    // catch-all group must stay last. The table is never destroyed, so pointers into it stay
    // valid.
    static const auto& groups = *new std::vector<CommandGroup>{
        {"Nocheck", LogicalSwitch, {}, {"Txn", "AbortOperation"}, true},
        {"UserManagement", Chassis, {"userconfig", "passwdcfg"}, {"User", "PasswdCfg"}},
        {"LocalUserEnvironment", LogicalSwitch, {"passwd"}, {"passwd"}, true},
        {"RoleConfig", Chassis, {"roleconfig", "ldapcfg"}, {"Role", "rbac", "securityrbac", "LdapCfg"}},
        {"Authentication",
         Chassis,
         {"aaaconfig", "authutil"},
         {"AAA", "Radius", "Ldap", "Adir", "Tacacs", "ServerOrder", "Auth", "SecAuth", "securityAuth"}},
        {"Security",
         Chassis,
         {"sshutil", "ipfilter"},
         {"ssh", "sec", "ACL", "IPFilter", "Certificate", "Distribute", "PolicyDistribute", "ChassisDistribute",
          "FabricWidePolicy", "ResetSecurity"}},
        {"Zoning",
         LogicalSwitch,
         {"zone"},
         {"zone", "cfg", "alias", "effectiveConf", "definedConf", "VFAllEffectiveConf", "VFAllDefinedConf",
          "ConfigureZone"}},
        {"AdminDomains", LogicalSwitch, {"ad"}, {"AD"}},
        {"LogicalSwitches", Chassis, {"lscfg"}, {"Logical", "LSMember"}},
        {"PortConfiguration",
         LogicalSwitch,
         {"portcfg"},
         {"SwitchFCPort", "SwitchGigEPort", "FcPort", "Port", "Media", "Trunk", "FPortTrunk", "NPortTrunk"}},
        {"ChassisConfiguration",
         Chassis,
         {"chassiscfg"},
         {"Chassis", "snchassis", "Blade", "slotconfig", "FRU", "Fan", "Powersupply", "Sensor", "WWNCARD", "HAstatus"}},
        {"SwitchManagement",
         Chassis,
         {"mgmtcfg"},
         {"Mgmt", "ManagementIP", "ManagementPort", "velquist", "FabricOperation", "ConfigureFabric"}},
        {"FactoryReset", Chassis, {"factoryreset"}, {"FactoryReset"}},
        {"FabricRouting",
         LogicalSwitch,
         {"fcrcfg"},
         {"Fabric", "FCRConfigure", "EdgeFab", "ProxyConfig", "StaleTranslate", "TranslateDomain", "PhantomSwitch"}},
        {"Clock", Chassis, {"clockcfg"}, {"ClockServer", "NtpClock", "TimeServer", "TimeZone"}},
        {"SNMP", Chassis, {"snmpcfg"}, {"SNMP"}},
        {"Logs", Chassis, {"logcfg"}, {"Audit", "logsetting", "LogQuiet"}},
        {"Maintenance",
         Chassis,
         {"firmwaredownload", "configdownload"},
         {"Firmware", "Fwdl", "ConfigDownload", "ConfigParams", "Activate", "Status"}},
        {"Operation",
         Chassis,
         {"configupload", "reboot"},
         {"ConfigUpload", "Restart", "USB", "CLICommand", "Connection"}},
        {"Monitoring",
         LogicalSwitch,
         {"errdump"},
         {"PELK", "QMT", "pauseContinue", "FPI", "profile", "SlowDrain", "Sdd", "Trevane", "Dashboard", "ErrLog",
          "Collection", "Threshold", "DeviceLoginRebalance", "trafficoptimizer", "telemetry"}},
        {"SwitchConfiguration", LogicalSwitch, {"configure", "switchname"}, {""}},
    };
    return groups;
}

const CommandGroup* tarix::findCommandGroup(const char* name)
{
    for (const auto& group : commandGroups())
        if (strcasecmp(group.name, name) == 0)
            return &group;
    return nullptr;
}

const CommandGroup& tarix::commandGroupOf(std::string_view name)
{
    // Drops all up to the first underscore. Without one, npos + 1 wraps to 0 and the name stays
    // whole. Then the first fitting stem wins, in any letter case: Zorvant_LdapCfg goes to
    // RoleConfig by "LdapCfg", and Zorvant_LdapServer goes on to Authentication by "Ldap".
    name.remove_prefix(name.find('_') + 1);
    for (const auto& group : commandGroups())
        for (const std::string_view stem : group.stems)
            if (name.size() >= stem.size() && strncasecmp(name.data(), stem.data(), stem.size()) == 0)
                return group;
    return commandGroups().back();
}

// `group` must be an element of the table and not a copy, since the loop below compares addresses.
Access tarix::permissionOn(const Role& role, const CommandGroup& group)
{
    if (group.ofEveryRole)
        return Access::Modify;
    // For these roles the keys of `classes` are names of RBAC classes, in the spelling of the
    // table.
    if (!role.systemDefined)
        return role.classes.contains(group.name) ? role.classes.at(group.name) : role.access;
    // Stays empty until a listed class falls into the group; if none does, the general access
    // applies. Modify on one class and Observe on another give Observe for the group.
    std::optional<Access> weakest;
    for (const auto& [name, access] : role.classes)
        if (&commandGroupOf(name) == &group)
            weakest = std::min(weakest.value_or(access), access);
    return weakest.value_or(role.access);
}

// A system role falls back to its general access for a class it does not list, without regard to
// the group. A defined role is asked by group: with Observe on RoleConfig, it has Observe on
// Zorvant_LdapCfg.
Access Role::accessTo(const std::string& managementClass) const
{
    if (const auto listed = classes.find(managementClass); listed != classes.end())
        return listed->second;
    return systemDefined ? access : permissionOn(*this, commandGroupOf(managementClass));
}

// On an error, `out` and `count` are left as they were. The array has room for all groups even
// when one is asked for by name, so `count` tells how many records are filled.
int drbac_class_get(const char* name, int selection, RbacClass** out, int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto* named = findCommandGroup(name);
    if (selection == RBAC_BY_NAME && !named)
        return RBAC_BAD_CLASS;
    *out = static_cast<RbacClass*>(calloc(commandGroups().size(), sizeof(RbacClass)));
    *count = 0;
    for (const auto& group : commandGroups())
        if (selection != RBAC_BY_NAME || &group == named)
            (*out)[(*count)++] = recordOf(group, RBAC_COMMAND_SLOTS);
    return 0;
}

// Walks RBAC_COMMAND_SLOTS slots, so the list must have been allocated with that many, as
// drbac_class_get() does. The record itself is not freed, since it may be part of an array.
void drbac_free_class(RbacClass* record)
{
    for (int slot = 0; record->commands && slot < RBAC_COMMAND_SLOTS; slot++)
        free(record->commands[slot]);
    // With the pointer reset to null, a second call finds nothing to free.
    free(std::exchange(record->commands, nullptr));
}

// An unknown command is no error: the result is 0 and a list that holds just its null end.
// Otherwise the first of the two slots has a record with the "show" and "set" entries of this
// command alone.
int drbac_class_get_cli_class(const char* command, RbacClass*** out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *out = static_cast<RbacClass**>(calloc(2, sizeof(RbacClass*)));
    if (const auto* group = groupWithCommand(command)) {
        **out = static_cast<RbacClass*>(malloc(sizeof(RbacClass)));
        ***out = recordOf(*group, RBAC_MATCH_SLOTS, command);
    }
    return 0;
}

// A group without commands, such as Nocheck, is known but gets a code of its own.
int verify_classnames(const char* name)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto* group = findCommandGroup(name);
    return !group ? RBAC_BAD_CLASS : group->commands.empty() ? RBAC_NOTHING_TO_LIST : 0;
}

int drbac_cli_rules_check(const char* command)
{
    const Call call(__func__);
    return call.fails ? call.code : groupWithCommand(command) ? 0 : RBAC_BAD_COMMAND;
}

int rbac_check_class(const RbacClass*)
{
    const Call call(__func__);
    return call.code;
}

int get_context(const RbacCommand* command, char text[RBAC_CONTEXT_SIZE])
{
    const Call call(__func__);
    const auto* group = groupWithCommand(command->name);
    if (call.fails || !group)
        return call.fails ? call.code : RBAC_BAD_COMMAND;
    // strcpy() needs room for "chassis" and its end, so RBAC_CONTEXT_SIZE must be at least 8.
    strcpy(text, group->context == Context::Chassis ? "chassis" : "vf");
    return 0;
}
