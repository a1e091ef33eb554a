// Zorvant_RoleConfig: the roles of the system and of its administrators.
#include "platform/system/caller.h"
#include "providers/identity/roles/roles.h"

#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "platform/system/child.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "providers/identity/request_checks.h"
#include "providers/identity/roles/classes.h"

using namespace mox;

namespace {

// Reads, creates, changes and deletes RBAC roles with their class permissions. roleOf() turns a
// request into a RoleRequest, whose sendTo() builds the library's record, first for a rules check
// and then for the change. Where classes have to fit the stored role, compareWithStored() runs one
// of the checks on them before classtolower(), because the spelling is compared exactly and the
// library takes lower case. StoredRoles owns what the library returns for the time of a read.
constexpr size_t shortestName = 4;
// Leaves room for the closing zero, so a name that passes parseClass() fits the record in
// sendTo().
constexpr size_t longestClassName = sizeof(RbacClassEntry::className) - 1;

constexpr char permissionMap[] = "class-permission";
constexpr char nameMissing[] = "Missing key property: Role name";

using Classes = std::vector<ClassPermission>;

// ---- Reading

using RoleGet = GetFrom<RbacRole>;

void getClasses(RoleGet& get)
{
    std::vector<MapEntry> entries;
    for (const auto& [name, permission] : classesOf(get.from)) {
        // Letters are looked up for the permissions that include observing, as in "Zoning=OM".
        const bool isShown = permission == RBAC_OBSERVE || permission == RBAC_OBSERVE_MODIFY;
        entries.push_back({permissionMap, name + '=' + (isShown ? wordOfValue(permissionLetters, permission) : "")});
    }
    get.maps(entries);
}

constexpr PropertyRule<RoleGet> rules[] = {
    {ROLECONFIG_ROLENAME, [](RoleGet& get) { get.value(get.from.name); }},
    {ROLECONFIG_ROLEDESCRIPTION, [](RoleGet& get) { get.value(get.from.description); }},
    {ROLECONFIG_ROLETYPE, [](RoleGet& get) { get.value(get.from.systemDefined ? "system-defined" : "user-defined"); }},
    {ROLECONFIG_CLASSLIST, getClasses},
};

// ---- The role of a request

// Reads an entry such as "Zoning=OM". Only a Create accepts the permission "N", or a class without a permission.
ClassPermission parseClass(const ObjectRequest& request, const MOX_ValueMapEntry& entry)
{
    const bool creates = request.opcode == MOX_OP_CREATE;
    auto pieces = splitList(textOfEntry(entry), "=");
    if (idOfEntry(entry) != permissionMap || (creates && pieces.empty()))
        request.refuse(invalidValue(invalidParameters));
    // A Create takes "Zoning" as "Zoning=O". In a Set or a Delete the single piece stays alone and
    // is refused below.
    if (creates && pieces.size() == 1)
        pieces.push_back("O");
    // Anything but two pieces has no permission, so "Zoning=O=M" is refused like an unknown
    // letter.
    const auto permission = pieces.size() == 2 ? valueOfWord(permissionLetters, pieces[1]) : std::nullopt;
    // Modifying without observing is refused for every operation. Getting past this test also
    // means that there are two pieces, so pieces[0] can be read.
    if (!permission || *permission == RBAC_MODIFY || (*permission == RBAC_NONE && !creates))
        checkRbac(request, RBAC_BAD_PERMISSION);
    if (!isPlainArgument(pieces[0], longestClassName))
        request.refuse(invalidValue(invalidParameters));
    return {pieces[0], *permission};
}

Classes parseClasses(const ObjectRequest& request, const MOX_Property& list)
{
    const auto entries = listedEntries(list);
    // Counts the entries before they are parsed, so a list that is too long is refused as such
    // whatever it holds.
    if (entries.size() > mostRoleClasses)
        request.refuse(invalidValue("RBAC class list cannot exceed 256 class names."));
    if (entries.empty())
        request.refuse(invalidValue("Invalid parameter in input request."));
    Classes classes;
    for (const auto& entry : entries)
        classes.push_back(parseClass(request, entry));
    return classes;
}

void checkName(const ObjectRequest& request, std::string_view name)
{
    const bool hasCapital = std::ranges::any_of(name, [](char c) { return c >= 'A' && c <= 'Z'; });
    // A Delete checks just the upper limit, so a role with a short name can still be removed. A
    // Create also refuses capitals, which a Set lets through: "Ops1" fails the one and passes the
    // other.
    if (request.opcode == MOX_OP_DELETE) {
        if (name.size() > longestRoleName)
            request.refuse(invalidValue(roleNameTooLong));
    } else if (name.size() < shortestName || name.size() > longestRoleName ||
               (hasCapital && request.opcode == MOX_OP_CREATE)) {
        request.refuse(invalidValue("Role name should be in lowercase with 4-16 characters in length."));
    }
    if (!isPlainArgument(name, longestRoleName))
        request.refuse(invalidValue(invalidParameters));
}

void checkDescription(const ObjectRequest& request, std::string_view text)
{
    if (text.size() > longestRoleDescription)
        checkRbac(request, RBAC_DESCRIPTION_TOO_LONG);
    if (text.find(':') != text.npos || !isOneLine(text, longestRoleDescription))
        checkRbac(request, RBAC_BAD_DESCRIPTION);
}

RoleRequest roleOf(const ObjectRequest& request)
{
    const bool deletes = request.opcode == MOX_OP_DELETE;
    RoleRequest role;
    for (const auto& given : request.instance.properties) {
        const int32_t index = given->id->index;
        if (index == ROLECONFIG_ROLENAME) {
            // Stores the name and checks the stored text in one step. The check does not return on
            // a fault, so a bad name goes no further.
            checkName(request, role.name = textOf(*given));
        } else if (index == ROLECONFIG_CLASSLIST) {
            role.classes = parseClasses(request, *given);
        } else if (index == ROLECONFIG_ROLEDESCRIPTION && !deletes) {
            // A Delete does not accept a description and falls through to the refusal below.
            checkDescription(request, role.description = textOf(*given));
        } else {
            request.refuse(invalidValue(deletes ? "Invalid resource attribute in the request" : extraParameters));
        }
    }
    return role;
}

// ---- Comparing the request's classes with the stored ones

const ClassPermission* findClass(const Classes& classes, std::string_view name)
{
    // Ignores case so that callers can tell a misspelled class from a missing one. They compare
    // the exact name themselves.
    const auto found =
        std::ranges::find_if(classes, [&](const auto& each) { return matchesWord(each.name, name, Match::AnyCase); });
    // The pointer leads into `classes` and is no longer valid once the vector grows.
    return found == classes.end() ? nullptr : &*found;
}

// Whether it is one of the classes that every role has.
bool defaultclass(const ClassPermission& entry)
{
    return matchesWord(entry.name, "Nocheck", Match::AnyCase) ||
           matchesWord(entry.name, "LocalUserEnvironment", Match::AnyCase);
}

// Why the request's classes do not fit the stored ones.
struct Fault {
    std::string text;
    // Stands for faults that have no code of the library. addClasses() does not use it and reports
    // RBAC_ROLE_EXISTS instead.
    int code = 1;
};
using Finding = std::optional<Fault>;

Fault otherSpelling(const ClassPermission& given, const ClassPermission& stored)
{
    return {format("Incorrect input class name '%s' instead of '%s'.", given.name.c_str(), stored.name.c_str())};
}

// `compare` may change the request's classes: the patch check adds some, and the delete check sets
// their permissions to none. What is sent to the library afterwards is the changed list.
Finding compareWithStored(RoleRequest& role, Finding (*compare)(Classes& given, const Classes& stored))
{
    const StoredRoles stored(role.name.c_str());
    if (stored.code() != 0)
        return Fault{"Role does not exist.", stored.code()};
    // The first role can be read because StoredRoles reports a failure when a lookup by name finds
    // nothing.
    return compare(role.classes, classesOf(stored.roles()[0]));
}

// For classes to add: the role must have none of them yet.
Finding role_add_mof_check(Classes& given, const Classes& stored)
{
    for (const auto& entry : given) {
        const auto* held = findClass(stored, entry.name);
        // With "Zoning" stored, "zoning" is answered with the right spelling, and "Zoning" with
        // the message that it is present.
        if (held && held->name != entry.name)
            return otherSpelling(entry, *held);
        if (held)
            return Fault{format("Cannot add class name '%s' for addition in 'class-permission' leaf-list, as its  "
                                "already present.",
                                entry.name.c_str())};
    }
    return std::nullopt;
}

// For a list that replaces the role's: stored classes that it leaves out are added to it with no permission.
Finding role_patch_mof_check(Classes& given, const Classes& stored)
{
    // A request without classes changes the description alone, so it must not take the stored
    // classes away.
    if (given.empty())
        return std::nullopt;
    for (const auto& held : stored) {
        const auto* entry = findClass(given, held.name);
        if (entry && entry->name != held.name)
            return otherSpelling(*entry, held);
        // With Zoning, Fabric and Nocheck stored and just Fabric given, Zoning is added with
        // RBAC_NONE. Nocheck is left out because it is a default class.
        if (!entry && !defaultclass(held))
            given.push_back({held.name, RBAC_NONE});
    }
    return std::nullopt;
}

// For classes to remove: the role must have each of them with the same permission, which is then set to none.
Finding role_delete_mof_check(Classes& given, const Classes& stored)
{
    for (auto& entry : given) {
        const auto* held = findClass(stored, entry.name);
        if (!held)
            return Fault{format("Incorrect class name '%s' for delete, class not present.", entry.name.c_str())};
        if (held->name != entry.name)
            return otherSpelling(entry, *held);
        // The client has to name the permission that it takes away, so a request based on an
        // outdated view of the role is refused.
        if (held->permission != entry.permission)
            return Fault{format("Incorrect access permission '%s' instead of '%s' for class '%s' for delete.",
                                wordOfValue(permissionLetters, entry.permission, ""),
                                wordOfValue(permissionLetters, held->permission, ""), entry.name.c_str())};
        entry.permission = RBAC_NONE;
    }
    return std::nullopt;
}

// Whether the request only repeats what the role has.
bool role_idem_mof_check(const RoleRequest& role, bool hasDescription)
{
    const StoredRoles stored(role.name.c_str());
    // The code is tested first, since there is no role to read after a failed lookup. The
    // description counts just when the request has one.
    if (stored.code() != 0 || (hasDescription && role.description != stored.roles()[0].description))
        return false;
    const auto held = classesOf(stored.roles()[0]);
    // Counts the classes that are not default ones, so a request may leave those out and still be
    // a repetition.
    const auto ownCount = [](const Classes& classes) { return std::ranges::count(classes, false, defaultclass); };
    const auto isHeld = [&](const ClassPermission& entry) {
        const auto* same = findClass(held, entry.name);
        return same && same->name == entry.name && same->permission == entry.permission;
    };
    // The counts catch stored classes that the request leaves out, which isHeld alone would not
    // see. A default class that the request does list must still match in name and permission.
    return role.classes.empty() ||
           (ownCount(role.classes) == ownCount(held) && std::ranges::all_of(role.classes, isHeld));
}

// ---- Changes

int addRole(RbacRole* record)
{
    // Gives drbac_role_add() the form with one argument that sendTo() calls.
    return drbac_role_add(record, 0);
}

int changeRole(RbacRole* record)
{
    return drbac_role_change(record);
}

// A Create of an existing role adds classes to it. The RBAC library's refusals then appear as those of a Set.
void addClasses(const ObjectRequest& request, RoleRequest& role)
{
    const ObjectRequest asSet(request.session, request.instance, MOX_OP_SET);
    // Without classes there is nothing to add, so the request is a plain attempt to create a role
    // that exists.
    if (role.classes.empty())
        checkRbac(asSet, RBAC_ROLE_EXISTS);
    if (const auto fault = compareWithStored(role, role_add_mof_check))
        request.refuse(securityError(RBAC_ROLE_EXISTS, fault->text));
    // Has to come after the comparison, which would otherwise take the lower-case names for
    // misspellings of the stored ones.
    role.classtolower();
    checkRbac(asSet, role.sendTo(drbac_role_change_rules_check));
    checkRbac(asSet, role.sendTo(changeRole));
}

} // namespace

std::string mox::rbacMessage(int code)
{
    char text[RBAC_MESSAGE_SIZE] = "";
    drbac_err_returnString(code, text);
    return text;
}

void mox::mox_vyxrbacErrorCode(MOX_Session* session, MOX_Instance& instance, int32_t opcode, int code)
{
    addOperationError(session, instance, opcode, securityError(code, rbacMessage(code)));
}

StoredRoles::StoredRoles(const char* name)
    : count(name != nullptr), // the library may store a count only for a list
      status(drbac_role_get(name, name ? RBAC_BY_NAME : RBAC_ALL_ROLES, &records, &count))
{
    // Makes the count fit the array: 0 if there is no array or the count is negative. The
    // destructor relies on this for its range.
    count = records ? std::max(count, 0) : 0;
    // A lookup by name that finds no role becomes a failure. Callers that have seen code 0 can
    // thus read the first role without a further test.
    if (status == 0 && name && count == 0)
        status = -1;
}

StoredRoles::~StoredRoles()
{
    // Releases the contents of the roles while the array that holds them is still there.
    for (auto& role : std::span(records, count))
        drbac_free_role(&role);
    free(records);
}

std::vector<ClassPermission> mox::classesOf(const RbacRole& role)
{
    Classes classes;
    // The list ends at a null pointer, and a role without a list gives no classes.
    for (auto** entry = role.classes; entry && *entry; ++entry)
        classes.push_back({(*entry)->className, (*entry)->permission});
    return classes;
}

void mox::requireNoDescription(const ObjectRequest& request, const std::string& role, const mox_obj_err_t& refusal)
{
    const StoredRoles stored(role.c_str());
    // Ends the request if the role cannot be read, before its description is looked at.
    checkRbac(request, stored.code());
    if (!textOfField(stored.roles()[0].description).empty())
        request.refuse(refusal);
}

// Builds a new record for each call from the current state of the request, so changes to the
// classes between a rules check and the change itself are seen. The record points to local vectors
// and is gone after the call.
int RoleRequest::sendTo(int (*call)(RbacRole*)) const
{
    std::vector<RbacClassEntry> entries(classes.size());
    // Has at least one slot more than there are classes. Unused slots are null, which ends the
    // list: three classes take slots 0 to 2, and slot 3 stays null.
    std::vector<RbacClassEntry*> list(std::max<size_t>(classes.size() + 1, RBAC_CLASS_SLOTS));
    for (size_t i = 0; i < classes.size(); ++i) {
        copyText(entries[i].className, classes[i].name);
        entries[i].permission = classes[i].permission;
        list[i] = &entries[i];
    }
    RbacRole record{};
    copyText(record.name, name);
    copyText(record.description, description);
    // No classes are passed as a null pointer instead of a list that holds nothing.
    record.classes = classes.empty() ? nullptr : list.data();
    record.classCount = classes.size();
    return call(&record);
}

void RoleRequest::classtolower()
{
    for (auto& entry : classes)
        entry.name = strToLowerCase(entry.name);
}

MOX_Result mox::mox_GetRoleConfigInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const CallerOfLibraries caller(*session);
    // Other kinds of session are turned away before the request is read or the library is asked.
    if (!isRestSession(session))
        return failure(MOX_INVALID_OPCODE);
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const std::string name(request.requiredText(ZORVANT_ROLECONFIG_ROLENAME_ID, "Missing key property: Role Name"));
    if (name.size() > longestRoleName)
        request.refuse(invalidValue(roleNameTooLong));
    if (name.empty())
        request.refuse(MOX_MISSING_KEY, nameMissing);
    checkRbac(request, drbac_role_show_rules_check(name.c_str()));
    const StoredRoles stored(name.c_str());
    checkRbac(request, stored.code());
    // `stored` owns the role, so it must live until the properties are filled.
    return fillFrom(session, *instance, stored.roles()[0], rules);
}

MOX_Result mox::mox_EnumerateRoleConfigInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                 MOX_InstanceList* out)
{
    const CallerOfLibraries caller(*session);
    if (!isRestSession(session))
        return failure(MOX_INVALID_OPCODE);
    ListBuilder list(session, id, out);
    // A null name asks the library for all roles. An empty result is then no failure, unlike in a
    // lookup by name.
    const StoredRoles stored(nullptr);
    if (stored.code() != 0)
        return list.error(securityError(stored.code(), "cannot retrive role list"));
    for (const auto& role : stored.roles())
        list.add([&](MOX_Instance& object) { return fillFrom(session, object, role, rules); });
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_CreateRoleConfigInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const CallerOfLibraries caller(*session);
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    auto role = roleOf(request);
    // Tries the class names as the client wrote them. The answer also tells whether the role
    // exists, in which case the request becomes an addition of classes.
    const int code = role.sendTo(drbac_role_add_rules_check);
    if (code == RBAC_ROLE_EXISTS) {
        addClasses(request, role);
        return success();
    }
    // A refused class name may just be a matter of capitals, so it gets a second try in lower
    // case. Other refusals end the request here.
    if (code != RBAC_BAD_CLASS)
        checkRbac(request, code);
    role.classtolower();
    // Checks again because the names have changed since the first check.
    checkRbac(request, role.sendTo(drbac_role_add_rules_check));
    checkRbac(request, role.sendTo(addRole));
    return success();
}

MOX_Result mox::mox_SetRoleConfigInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const CallerOfLibraries caller(*session);
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    auto role = roleOf(request);
    int code = role.sendTo(drbac_role_change_rules_check);
    const bool hasDescription = findText(*instance, ZORVANT_ROLECONFIG_ROLEDESCRIPTION_ID).has_value();
    // Has to be worked out before the patch check, which may add classes to the request and so
    // spoil the comparison with the stored role.
    const bool isRepeated = role_idem_mof_check(role, hasDescription);
    if (code == RBAC_BAD_CLASS) { // the library takes class names in lower case, not as a Get shows them
        if (const auto fault = compareWithStored(role, role_patch_mof_check))
            request.refuse(securityError(fault->code, fault->text));
        // Follows the comparison for the same reason as in addClasses(), and the rules are then
        // checked anew with the names and classes that will be sent.
        role.classtolower();
        code = role.sendTo(drbac_role_change_rules_check);
    }
    // A request that repeats the stored role succeeds without a change. If it differs,
    // RBAC_NO_CHANGE is reported as a refusal below.
    if (code == RBAC_NO_CHANGE && isRepeated)
        return success();
    // An empty description is accepted if the role has none. Otherwise the client is told that it
    // cannot be removed, ahead of a bare code from the library.
    if (hasDescription && role.description.empty() && (code == 0 || code == RBAC_NO_CHANGE))
        requireNoDescription(request, role.name, invalidValue("Role description cannot be removed."));
    checkRbac(request, code);
    checkRbac(request, role.sendTo(changeRole));
    return success();
}

MOX_Result mox::mox_DeleteRoleConfigInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const CallerOfLibraries caller(*session);
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    auto role = roleOf(request);
    if (role.name.empty())
        request.refuse(MOX_MISSING_KEY, nameMissing);
    checkRbac(request, drbac_role_delete_rules_check(role.name.c_str()));
    // A Delete without classes removes the whole role. With classes it keeps the role and takes
    // just those away, by a change that gives them RBAC_NONE.
    if (role.classes.empty()) {
        checkRbac(request, drbac_role_delete(role.name.c_str()));
        return success();
    }
    // Compares before the names are put in lower case, and also sets the permissions that the
    // change below sends.
    if (const auto fault = compareWithStored(role, role_delete_mof_check))
        request.refuse(securityError(fault->code, fault->text));
    role.classtolower();
    checkRbac(request, role.sendTo(changeRole));
    return success();
}
