/*
 * Decides whether a role may work on a management class or use a command, from the roles and
 * classes in the model. The exported functions that return a result first open a Call under their
 * own name, and return its code if it fails. Requests on objects then go to verify(), which weighs
 * the role in the logical switch against the chassis role. Requests on commands go to mayUse(),
 * which looks up the right to the class behind the command. The rights to change classes are also
 * written as text, for the commands to read.
 */
#include "tarix/rbac.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include <strings.h>

#include "tarix/ls.h"
#include "tarix/standin/call.h"
#include "tarix/standin/embedded.h"
#include "tarix/standin/files.h"
#include "tarix/standin/identity/accounts.h"

using namespace tarix;

int32_t LQAuthMode;

namespace {

constexpr int chassisFabric = 255;

// The first members of a MOX_ClassId.
struct ClassIdentity {
    // verify() lays this struct over a MOX_ClassId to read the name, so the order and sizes of the
    // members must match that type.
    int32_t index;
    char name[41];
};

// Anything that is not known to read counts as a change, so an opcode that is missing here asks
// for more, not less. Opcode 5 needs Observe and opcode 9 needs Modify. `method` may be null.
Access accessNeeded(int opcode, const char* method)
{
    // The opcodes of Get, the enumerations and GetAssociatedInstance, and a method that only looks.
    const bool reads = opcode == 0 || (opcode >= 4 && opcode <= 8) || opcode == 15 ||
                       (method && strcasecmp(method, "DashboardParams") == 0);
    return reads ? Access::Observe : Access::Modify;
}

// The roles are keyed by name, so the number has to be searched for. A number without a role, such
// as -1 or that of a deleted role, gives no access.
Access accessOf(int roleId, const std::string& className)
{
    for (const auto& [name, role] : model().part<Accounts>().roles) {
        if (role.id == roleId)
            return role.accessTo(className);
    }
    return Access::None;
}

// These act on the whole chassis, in whichever logical switch they are called.
constexpr const char* chassisMethods[] = {
    "ChassisDistribute",
    "ConfigDownload",
    "ConfigUpload",
    "DateOperation",
    "ExtnCfgParams",
    "FactoryReset",
    "FirmwareDownload",
    "MgmtEthifParams",
    "PcieHealth",
    "RestartOp",
    "RestartOperation",
    "SecurityCertificateOperation",
    "securityIpfilterOperation",
    "securityrbacRoleConfigOperation",
    "slotconfig",
    "SupportSave",
    "SwapBlade",
    "TimeServerOperation",
    "UsbOperation",
    "VelQuist",
    "VelQuistInventory",
};

bool actsOnChassis(const char* method)
{
    return method && std::any_of(std::begin(chassisMethods), std::end(chassisMethods),
                                 [&](const char* name) { return strcasecmp(name, method) == 0; });
}

// Returns 0 if the access suffices and -1 if not. Example with virtual fabrics: a user role with
// Modify on Zorvant_LdapCfg and a chassis role of -1 give the weaker of Modify and None, so even
// reading is refused.
int verify(const MOX_ClassId* classId, int opcode, int userRole, int chassisRole, int fabricId, const char* method)
{
    const std::string className = classId ? reinterpret_cast<const ClassIdentity*>(classId)->name : "";
    const Accounts& accounts = model().part<Accounts>();
    const Access needed = accessNeeded(opcode, method);
    // A class in chassisClasses asks for the chassis role even to be read, one in changedOnChassis
    // just to be changed.
    const bool needsChassisRole = accounts.chassisClasses.contains(className) ||
                                  (needed == Access::Modify && accounts.changedOnChassis.contains(className));
    Access access = accessOf(userRole, className);
    // An unset chassis role is 0, which is root's, and must not open the chassis.
    const bool hasOnlyChassisRole = userRole < 0 && chassisRole > 0 && accounts.chassisClasses.contains(className);
    // In the first case the chassis role alone decides; in the second both roles must suffice. The
    // order matters: a chassis method on a chassis class fits both, and must not depend on the
    // role in the logical switch. Without virtual fabrics, the chassis role counts for fabric 255
    // alone.
    if (VF_ENABLED() && (actsOnChassis(method) || hasOnlyChassisRole))
        access = accessOf(chassisRole, className);
    else if (fabricId == chassisFabric || (VF_ENABLED() && needsChassisRole))
        access = std::min(access, accessOf(chassisRole, className));
    return access >= needed ? 0 : -1;
}

// Whether a role may use a command. This depends on its right to the class that the command works on.
bool mayUse(int roleId, std::string_view command, std::string_view option)
{
    if (command != "userconfig")
        return false;
    // Any option other than "show" counts as a change.
    return accessOf(roleId, "Zorvant_UserConfig") >= (option == "show" ? Access::Observe : Access::Modify);
}

// ROLE_ID holds the name of a role, not its number. If it is unset or names no role, the caller is
// refused. The result is 0 for yes and -1 for no.
int callerMayUse(const char* command, const char* option)
{
    const char* name = getenv("ROLE_ID");
    const auto role = model().part<Accounts>().roles.find(name ? name : "");
    return role != model().part<Accounts>().roles.end() && mayUse(role->second.id, command, option) ? 0 : -1;
}

// The management classes that the commands hand to requireRight.
std::set<std::string> classesOfCommands()
{
    constexpr std::string_view call = "requireRight ";
    std::set<std::string> names;
    for (const EmbeddedFile& file : embeddedFiles())
        for (size_t at = 0; (at = file.content.find("requireRight Zorvant_", at)) != file.content.npos;) {
            // Skips the call but not the class name, which then runs to the next space or newline,
            // or to the end of the file. Moving on also keeps find() from returning the same place
            // again.
            at += call.size();
            names.emplace(file.content.substr(at, file.content.find_first_of(" \n", at) - at));
        }
    return names;
}

// Who may change objects through commands. Each line has a class, where it is served, and the roles with that right: by
// name or, on the chassis, by group id. /tarix/share/caller.sh reads the lines.
std::string rightsOfCommands()
{
    static const auto& names = *new auto(classesOfCommands()); // never destroyed: threads may outlive static objects
    const Accounts& accounts = model().part<Accounts>();
    std::string text;
    for (const std::string& name : names) {
        // Without virtual fabrics, chassis classes are marked "switch" too and list their roles by
        // name. With them, securityadmin stands as 609 on a chassis line.
        const bool isOfChassis = model().chassis.virtualFabrics && accounts.chassisClasses.contains(name);
        text += name + (isOfChassis ? " chassis" : " switch");
        for (const auto& [roleName, role] : accounts.roles)
            if (role.accessTo(name) == Access::Modify)
                text += ' ' + (isOfChassis ? std::to_string(role.gid) : roleName);
        text += '\n';
    }
    return text;
}

const ModelFile rights("rights", rightsOfCommands);

} // namespace

int verifyRbac(const MOX_ClassId* classId, int opcode, int userRole, int chassisRole, int fabricId, const char* method)
{
    const Call call(__func__);
    return call.fails ? call.code : verify(classId, opcode, userRole, chassisRole, fabricId, method);
}

int verifyRbac_mox(const MOX_ClassId* classId, int opcode, int userRole, int chassisRole, int fabricId,
                   const char* method)
{
    const Call call(__func__);
    return call.fails ? call.code : verify(classId, opcode, userRole, chassisRole, fabricId, method);
}

// Tells whether the class belongs to the chassis, not whether the caller has access. Classes that
// need the chassis just for changes give 0.
int isChassisAcess_mox(const RbacObject* object, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return model().part<Accounts>().chassisClasses.contains(object->classEntry->classId->name);
}

// Returns -1 for an unknown number and leaves `text` as it was. A longer name is cut to 63
// characters.
int vyxRoleToRoleName(int id, char text[64])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (const auto& [name, role] : model().part<Accounts>().roles) {
        if (role.id == id) {
            snprintf(text, 64, "%s", name.c_str());
            return 0;
        }
    }
    return -1;
}

int rbac_cli_opt_check(const char* command, const char* option)
{
    const Call call(__func__);
    return call.fails ? call.code : callerMayUse(command, option);
}

int rbac_context_type_handler(const char* command, const char* option)
{
    const Call call(__func__);
    return call.fails ? call.code : callerMayUse(command, option);
}

void rbac_close()
{
    const Call call(__func__);
}

// The result is 1 for allowed and 0 for refused, the reverse of rbac_cli_opt_check(). A group
// without a role is refused.
int rbac_udrole_check_permission(int group, const char* command, const char* option)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (const auto& [name, role] : model().part<Accounts>().roles)
        if (role.gid == group)
            return mayUse(role.id, command, option);
    return false;
}
