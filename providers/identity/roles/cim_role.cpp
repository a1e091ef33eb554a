// Zorvant_Role: the system's roles and those that administrators define, for clients that do not use REST.
#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "core/kit/refusals.h"
#include "platform/allocated.h"
#include "platform/application_error.h"
#include "platform/system/caller.h"
#include "platform/text/beginnings.h"
#include "platform/text/values.h"
#include "providers/identity/roles/classes.h"
#include "providers/identity/roles/roles.h"

using namespace mox;

namespace {

// The name of the request's role in lower case, which also replaces the name in the reply.
std::string roleName(const ObjectRequest& request)
{
    const auto name = strToLowerCase(request.requiredText(ZORVANT_ROLE_ROLENAME_ID, "RoleName Key Property Absent"));
    setIfAsked(request.instance, ZORVANT_ROLE_ROLENAME_ID, name);
    return name;
}

// The beginning of the name decides here, unlike in Zorvant_RoleConfig.
bool isInEveryRole(std::string_view className)
{
    return beginsWith(className, "localuserenvironment") || beginsWith(className, "nocheck");
}

// Reads a class with its permission. Only a Set may remove a class ("N"), and never one that every role has.
ClassPermission readClass(const ObjectRequest& request, const MOX_ValueMapEntry& entry)
{
    constexpr Word<> permissions[] = {{"OM", RBAC_OBSERVE_MODIFY}, {"O", RBAC_OBSERVE}, {"N", RBAC_NONE}};
    const std::string name(idOfEntry(entry));
    const auto permission = valueOfWord(permissions, textOfEntry(entry));
    if (!permission || (permission == RBAC_NONE && request.opcode != MOX_OP_SET))
        checkRbac(request, RBAC_BAD_PERMISSION);
    if (permission == RBAC_NONE && isInEveryRole(name))
        request.refuse(securityError(-1, format("Default RBAC class %s cannot be removed.", name.c_str())));
    if (name.size() >= sizeof RbacClassEntry::className)
        checkRbac(request, RBAC_BAD_CLASS);
    return {strToLowerCase(name), *permission};
}

void readClasses(const ObjectRequest& request, const MOX_Property& given, RoleRequest& role)
{
    for (const auto& entry : mapsOf(given)) {
        if (idOfEntry(entry).empty() && isEmptyList(given))
            return;
        if (role.classes.size() == mostRoleClasses)
            request.refuse(securityError(-1, "RBAC class list cannot exceed 256 class names."));
        role.classes.push_back(readClass(request, entry));
    }
}

// Refuses a Delete that lists only some of the role's classes, since it would delete the whole role.
void requireAllClasses(const ObjectRequest& request, const std::string& name)
{
    const auto* given = find(request.instance, ZORVANT_ROLE_RBAC_LIST_ID);
    if (!given || isEmptyList(*given))
        return;
    const StoredRoles stored(name.c_str());
    checkRbac(request, stored.code());
    for (const auto& each : classesOf(stored.roles()[0])) {
        const auto isNamed = [&](const auto& entry) {
            return matchesWord(idOfEntry(entry), each.name, Match::AnyCase);
        };
        if (!isInEveryRole(each.name) && std::ranges::none_of(listedEntries(*given), isNamed))
            request.refuse(MOX_INVALID_PARAMETER, extraParameters);
    }
}

MOX_Result storeRole(MOX_Session* session, MOX_Instance* instance, int32_t opcode, int (*checkAndStore)(RbacRole*))
{
    const ObjectRequest request(session, *instance, opcode);
    RoleRequest role;
    role.name = roleName(request);
    if (role.name.size() > longestRoleName)
        request.refuse(MOX_INVALID_PARAMETER, roleNameTooLong);
    for (const auto& given : instance->properties) {
        if (given->id->index == ROLE_RBAC_LIST)
            readClasses(request, *given, role);
        else if (given->id->index == ROLE_DESCRIPTION)
            role.description = textOf(*given);
        if (role.description.size() > longestRoleDescription)
            request.refuse(
                securityError(-1, format("Role Description cannot exceed %zu characters.", longestRoleDescription)));
        if (contains(role.description, ":") || hasControlCharacter(role.description))
            checkRbac(request, RBAC_BAD_DESCRIPTION);
    }
    if (opcode == MOX_OP_SET && findText(*instance, ZORVANT_ROLE_DESCRIPTION_ID) == "" && role.classes.empty())
        requireNoDescription(request, role.name, securityError(-1, "Role Description cannot be removed."));
    checkRbac(request, role.sendTo(checkAndStore));
    return success();
}

void mox_FillRoleProperties(MOX_Instance& object, const RbacRole& role)
{
    setIfAsked(object, ZORVANT_ROLE_ISDEFAULT_ID, role.systemDefined != 0);
    setIfAsked(object, ZORVANT_ROLE_DESCRIPTION_ID, textOfField(role.description));
    if (auto* asked = find(object, ZORVANT_ROLE_RBAC_LIST_ID)) {
        std::vector<MapEntry> entries;
        for (const auto& [name, permission] : classesOf(role))
            entries.push_back({name, wordOfValue(permissionLetters, permission, "")});
        setMaps(*asked, entries);
    }
    if (auto* asked = find(object, ZORVANT_ROLE_ISADMINROLE_ID))
        setText(*asked, drbac_compare_roles(&role, "admin") == 0 ? "Yes" : "No");
}

// Lists the roles. Each object has its key and the properties that `addProperties` adds.
MOX_Result mox_EnumerateUserDefinedRoles(MOX_Session* session, ListBuilder list, int32_t opcode, auto addProperties)
{
    const StoredRoles stored(nullptr);
    if (stored.code() != 0)
        return list.error(securityError(stored.code(), rbacMessage(stored.code())), opcode);
    for (const auto& role : stored.roles()) {
        auto& object = list.addBare();
        set(session, object, ZORVANT_ROLE_ROLENAME_ID, textOfField(role.name));
        addProperties(object);
        mox_FillRoleProperties(object, role);
    }
    return list.finish(IfNone::NoEntries);
}

} // namespace

MOX_Result mox::mox_CreateUserDefinedRoleInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const CallerOfLibraries caller(*session);
    return storeRole(session, instance, MOX_OP_CREATE, [](RbacRole* role) {
        const int code = drbac_role_add_rules_check(role);
        return code != 0 ? code : drbac_role_add(role, 0);
    });
}

MOX_Result mox::mox_SetUserDefinedRoleInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const CallerOfLibraries caller(*session);
    return storeRole(session, instance, MOX_OP_SET, [](RbacRole* role) {
        const int code = drbac_role_change_rules_check(role);
        return code != 0 ? code : drbac_role_change(role);
    });
}

MOX_Result mox::mox_DeleteUserDefinedRoleInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const CallerOfLibraries caller(*session);
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const auto name = roleName(request);
    checkRbac(request, drbac_role_delete_rules_check(name.c_str()));
    requireAllClasses(request, name);
    checkRbac(request, drbac_role_delete(name.c_str()));
    return success();
}

MOX_Result mox::mox_GetUserDefinedRoleInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const CallerOfLibraries caller(*session);
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = roleName(request);
    checkRbac(request, drbac_role_show_rules_check(name.c_str()));
    const StoredRoles stored(name.c_str());
    checkRbac(request, stored.code());
    mox_FillRoleProperties(*instance, stored.roles()[0]);
    return success();
}

MOX_Result mox::mox_EnumerateUserDefinedRoleInstances(MOX_Session* session, const MOX_ClassId* id,
                                                      const uint8_t* targetWwn, MOX_InstanceList* out)
{
    const CallerOfLibraries caller(*session);
    return mox_EnumerateUserDefinedRoles(session, {session, id, targetWwn, out}, MOX_OP_ENUMERATE_INSTANCES,
                                         [&](MOX_Instance& object) { check(MOX_AddAllProperties(session, &object)); });
}

MOX_Result mox::mox_EnumerateUserDefinedRoleInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                         const uint8_t* targetWwn, MOX_InstanceList* out)
{
    const CallerOfLibraries caller(*session);
    return mox_EnumerateUserDefinedRoles(session, {session, id, targetWwn, out}, MOX_OP_ENUMERATE_INSTANCES,
                                         [](MOX_Instance&) {});
}

MOX_Result mox::mox_EnumerateSelectedUserDefinedRoleInstances(MOX_Session* session, const MOX_ClassId* id,
                                                              const uint8_t* targetWwn, MOX_InstanceList* out,
                                                              MOX_Instance* selection)
{
    const CallerOfLibraries caller(*session);
    const auto addSelected = [&](MOX_Instance& object) {
        for (const auto& selected : selection->properties)
            property(session, object, *selected->id);
    };
    return mox_EnumerateUserDefinedRoles(session, {session, id, targetWwn, out}, MOX_OP_ENUMERATE_SELECTED_INSTANCES,
                                         addSelected);
}
