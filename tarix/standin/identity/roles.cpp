// The roles that administrators define.
#include "tarix/roles.h"

#include <cstring>

#include "platform/text/words.h"
#include "tarix/standin/call.h"
#include "tarix/standin/identity/login.h"
#include "tarix/standin/identity/rbac_classes.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

// These must differ from the RBAC_ codes in the table below, since drbac_err_returnString() finds
// a message by its number alone.
enum Code : int { badName = -3, unknown = -5, ofSystem = -6, inUse = -7, tooMany = -9 };

constexpr mox::Word<> messages[] = {
    {"The permission is not valid", RBAC_BAD_PERMISSION},
    {"A role name has 4 to 16 lower-case letters and digits", badName},
    {"The role already exists", RBAC_ROLE_EXISTS},
    {"The role does not exist", unknown},
    {"The role belongs to the system", ofSystem},
    {"The role is in use", inUse},
    {"The role has these settings already", RBAC_NO_CHANGE},
    {"No more roles can be defined", tooMany},
    {"The RBAC class does not exist", RBAC_BAD_CLASS},
    {"The command does not exist", RBAC_BAD_COMMAND},
    {"The description is too long", RBAC_DESCRIPTION_TOO_LONG},
    {"The description has an invalid character", RBAC_BAD_DESCRIPTION},
};

// The roles of the system count too, so the ten of the presets leave room for 150 more.
constexpr size_t mostRoles = 160;

// Part of the model. Numbers are not used again, since a session may still have that of a deleted role.
struct RoleNumbers {
    // Both counters start above the numbers of the preset roles, which end at 9 and 609. The first
    // defined role gets 20 and 701.
    int nextId = 20;
    int nextGroup = 701;
};

auto& roles()
{
    return model().part<Accounts>().roles;
}

// Without a list the span is empty, whatever classCount says. drbac_free_role() relies on this
// when it is called twice.
std::span<RbacClassEntry* const> entriesOf(const RbacRole& record)
{
    return {record.classes, record.classes ? size_t(record.classCount) : 0};
}

// Names must come in lower case although the table has capitals: "roleconfig" passes and
// "RoleConfig" does not. The first bad entry decides the code.
int faultOfClasses(const RbacRole& record)
{
    for (const auto* entry : entriesOf(record)) {
        const std::string_view name = entry->className;
        if (!findCommandGroup(entry->className) ||
            std::ranges::any_of(name, [](unsigned char c) { return isupper(c); }))
            return RBAC_BAD_CLASS;
        if (entry->permission != RBAC_NONE && entry->permission != RBAC_OBSERVE &&
            entry->permission != RBAC_OBSERVE_MODIFY)
            return RBAC_BAD_PERMISSION;
    }
    return 0;
}

// The order of the tests decides which fault is reported when there are several: name, duplicate,
// number of roles, then classes.
int faultOfNew(const RbacRole& record)
{
    const std::string_view name = record.name;
    if (name.size() < 4 || name.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789") != name.npos)
        return badName;
    if (roles().contains(record.name))
        return RBAC_ROLE_EXISTS;
    return roles().size() >= mostRoles ? tooMany : faultOfClasses(record);
}

// The test for the name must come first, since at() throws for a role that does not exist.
int faultOfStored(const char* name)
{
    return !roles().contains(name) ? unknown : roles().at(name).systemDefined ? ofSystem : 0;
}

int faultOfChange(const RbacRole& record)
{
    const int code = faultOfStored(record.name);
    return code != 0 ? code : faultOfClasses(record);
}

// Works on a copy, so a caller can compare the result with the stored role. The classes must have
// passed faultOfClasses(), since the group found for each is used without a test for null.
Role changed(Role role, const RbacRole& record)
{
    // An empty description means "keep the old one", so a change cannot clear it.
    if (record.description[0])
        role.description = record.description;
    // Classes that the record does not mention keep their permission. Rights are stored under the
    // name in the table, so "zoning" becomes "Zoning", which permissionOn() looks for. Groups that
    // every role may change are not stored.
    for (const auto* entry : entriesOf(record)) {
        const auto& group = *findCommandGroup(entry->className);
        if (entry->permission == RBAC_NONE)
            role.classes.erase(group.name);
        else if (!group.ofEveryRole)
            role.classes[group.name] = Access(entry->permission);
    }
    return role;
}

RbacRole recordOf(const std::string& name, const Role& role)
{
    auto record = usedMemory<RbacRole>();
    snprintf(record.name, sizeof record.name, "%s", name.c_str());
    snprintf(record.description, sizeof record.description, "%s", role.description.c_str());
    std::ranges::fill(record.reserved81, 0);
    record.systemDefined = role.systemDefined;
    record.classCount = 0;
    // One slot more than there are groups, so the list ends with null even if all are filled.
    record.classes = static_cast<RbacClassEntry**>(calloc(commandGroups().size() + 1, sizeof(RbacClassEntry*)));
    for (const auto& group : commandGroups()) {
        // Takes the permission that results, not the stored entries. So a system role, which lists
        // management classes, also comes out in RBAC classes, and a role without any entry still
        // shows Nocheck.
        const Access access = permissionOn(role, group);
        if (access == Access::None)
            continue;
        auto* entry = record.classes[record.classCount++] =
            static_cast<RbacClassEntry*>(malloc(sizeof(RbacClassEntry)));
        snprintf(entry->className, sizeof entry->className, "%s", group.name);
        // The cast here and the one in changed() need Access to have the same numbers as the RBAC_
        // permissions.
        entry->permission = int32_t(access);
    }
    return record;
}

// Calls the function with the record of a new role that has the permissions of the source role.
int withCopy(const char* name, const char* source, int (*function)(const RbacRole&))
{
    if (!roles().contains(source))
        return unknown;
    // recordOf() would cut a name that does not fit, and the shortened name could then pass the
    // checks.
    if (strlen(name) >= sizeof RbacRole::name)
        return badName;
    RbacRole record = recordOf(name, roles().at(source));
    // recordOf() writes the names with capitals, which faultOfClasses() rejects.
    for (auto* entry : entriesOf(record))
        for (char* c = entry->className; *c; ++c)
            *c = tolower(static_cast<unsigned char>(*c));
    // The record is freed right after this, so the function must copy what it keeps. changed()
    // does so by storing strings.
    const int code = function(record);
    drbac_free_role(&record);
    return code;
}

// Both strings are copied, even the constant "unused", because rbac_val_clean() frees them both.
RbacValue valueOf(const char* className, const char* roleName)
{
    auto value = usedMemory<RbacValue>();
    value.className = strdup(className);
    value.roleName = strdup(roleName);
    return value;
}

// The role must exist, since at() throws otherwise. An account counts if it has the role in any
// entry, including that of the chassis.
bool isInUse(const std::string& name)
{
    for (const auto& [user, account] : model().part<Accounts>().accounts)
        if (std::ranges::count(account.roles, roles().at(name).id))
            return true;
    // switchRole is either one role name or a list with "name=" entries split by semicolons. The
    // added semicolon lets the first entry match like the rest: in "audit=5;ops1=7" both "audit"
    // and "ops1" are found, but "udit" is not.
    for (const auto& [ldapRole, group] : model().part<RemoteLogin>().groups)
        if (group.chassisRole == name || group.switchRole == name ||
            (';' + group.switchRole).find(';' + name + '=') != std::string::npos)
            return true;
    return false;
}

} // namespace

// strcpy() does not check the size, so each message, the one for unknown codes included, must fit
// into RBAC_MESSAGE_SIZE.
void drbac_err_returnString(int code, char text[RBAC_MESSAGE_SIZE])
{
    strcpy(text, mox::wordOfValue(messages, code, "The RBAC library has failed"));
}

int drbac_role_get(const char* name, int selection, RbacRole** out, int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (selection == RBAC_BY_NAME && !roles().contains(name))
        return unknown;
    *out = static_cast<RbacRole*>(calloc(roles().size(), sizeof(RbacRole)));
    *count = 0;
    for (const auto& [each, role] : roles())
        if (selection != RBAC_BY_NAME || each == name)
            (*out)[(*count)++] = recordOf(each, role);
    return 0;
}

// Frees the entries and their list but not the record, which may be a local variable, as in
// withCopy(), or part of an array.
void drbac_free_role(RbacRole* record)
{
    for (auto* entry : entriesOf(*record))
        free(entry);
    free(std::exchange(record->classes, nullptr));
}

int drbac_role_show_rules_check(const char* name)
{
    const Call call(__func__);
    return call.fails ? call.code : roles().contains(name) ? 0 : unknown;
}

int drbac_role_add_rules_check(RbacRole* record)
{
    const Call call(__func__);
    return call.fails ? call.code : faultOfNew(*record);
}

int drbac_role_add(const RbacRole* record, int)
{
    const Call call(__func__);
    // The second test matters when a Call fails with code 0: the function then returns 0 without
    // storing anything.
    if (const int code = call.fails ? call.code : faultOfNew(*record); code != 0 || call.fails)
        return code;
    auto& numbers = model().part<RoleNumbers>();
    // The numbers are taken after all checks, so a refused role uses none up. The role starts with
    // no access, so classes that the record leaves out stay closed.
    roles()[record->name] = changed({numbers.nextId++, numbers.nextGroup++, "", false, Access::None, {}}, *record);
    return 0;
}

// Tries the change on a copy and leaves the model alone. Finding no difference is a fault here,
// but drbac_role_change() accepts it.
int drbac_role_change_rules_check(RbacRole* record)
{
    const Call call(__func__);
    if (const int code = call.fails ? call.code : faultOfChange(*record); code != 0 || call.fails)
        return code;
    const Role& before = roles().at(record->name);
    const Role after = changed(before, *record);
    return after.description == before.description && after.classes == before.classes ? RBAC_NO_CHANGE : 0;
}

int drbac_role_change(const RbacRole* record)
{
    const Call call(__func__);
    if (const int code = call.fails ? call.code : faultOfChange(*record); code != 0 || call.fails)
        return code;
    Role& role = roles().at(record->name);
    // Number and group stay the same, so accounts with this role get the new rights at once.
    role = changed(role, *record);
    return 0;
}

int drbac_role_delete_rules_check(const char* name)
{
    const Call call(__func__);
    return call.fails ? call.code : faultOfStored(name);
}

int drbac_role_delete(const char* name)
{
    const Call call(__func__);
    if (const int code = call.fails ? call.code : faultOfStored(name); code != 0 || call.fails)
        return code;
    // Must follow the check that the role exists. Accounts hold the number of a role, which would
    // lead to nothing after the deletion.
    if (isInUse(name))
        return inUse;
    roles().erase(name);
    return 0;
}

int drbac_role_copy_rules_check(const char* name, const char* source)
{
    const Call call(__func__);
    return call.fails ? call.code : withCopy(name, source, faultOfNew);
}

// Goes through drbac_role_add(), which opens a Call of its own, so either of the two can fail.
int drbac_role_copy(const char* name, const char* source)
{
    const Call call(__func__);
    return call.fails ? call.code
                      : withCopy(name, source, [](const RbacRole& copy) { return drbac_role_add(&copy, 0); });
}

// Returns 1 if the roles differ in any RBAC class and 0 if not. Just the name in the record is
// used: both roles are read from the model, and their descriptions do not count.
int drbac_compare_roles(const RbacRole* record, const char* other)
{
    const Call call(__func__);
    if (call.fails || !roles().contains(record->name) || !roles().contains(other))
        return call.fails ? call.code : unknown;
    return std::ranges::any_of(commandGroups(), [&](const CommandGroup& group) {
        return permissionOn(roles().at(record->name), group) != permissionOn(roles().at(other), group);
    });
}

int rbac_init(int)
{
    const Call call(__func__);
    return call.code;
}

int rbac_class_retrieve(RbacValue** out, int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *out = static_cast<RbacValue*>(calloc(commandGroups().size(), sizeof(RbacValue)));
    *count = 0;
    for (const auto& group : commandGroups())
        (*out)[(*count)++] = valueOf(group.name, "unused");
    return 0;
}

// Each role gets a value, even one without access, so `count` is the number of roles.
int rbac_perms_class_query(const char* className, RbacValue** out, int* count)
{
    const Call call(__func__);
    const auto* group = findCommandGroup(className);
    if (call.fails || !group)
        return call.fails ? call.code : RBAC_BAD_CLASS;
    *out = static_cast<RbacValue*>(calloc(roles().size(), sizeof(RbacValue)));
    *count = 0;
    for (const auto& [name, role] : roles()) {
        RbacValue& value = (*out)[(*count)++] = valueOf("unused", name.c_str());
        value.permission = int32_t(permissionOn(role, *group));
    }
    return 0;
}

// Frees the strings but not the array. They are set to null, so a second call does no harm.
void rbac_val_clean(RbacValue* values, int count)
{
    for (RbacValue& value : std::span(values, count)) {
        free(std::exchange(value.className, nullptr));
        free(std::exchange(value.roleName, nullptr));
    }
}
