// Zorvant_LdapCfg: the map from LDAP groups to roles.
#include <memory>

#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "core/kit/required.h"
#include "platform/events.h"
#include "platform/lists.h"
#include "platform/system/child.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "providers/identity/roles/classes.h"
#include "providers/identity/roles/ldap_roles.h"
#include "tarix/ls.h"

using namespace mox;

namespace {

// Serves reads and changes of the mappings from LDAP groups to switch roles. Reads go through
// readLdapRoleMap(), which copies the platform's list, and the rules table turns an entry into
// properties. Changes gather the request into Attributes, check it, and then call the platform
// through setAttributes() and mapRole(). A Create on a group that is mapped already replaces the
// mapping and tries to restore the old one on failure, while a Set changes just the attributes it
// is given. The checks end the request at the first fault, so they must stay ahead of the platform
// calls.
const auto& ldapRoleId = ZORVANT_LDAPCFG_LDAPROLE_ID;

// Applies to new mappings. requiredLdapRole() lets names up to longestSwitchRole through, so that
// a longer name that is mapped already can still be changed or removed.
constexpr size_t longestLdapRole = 64;
constexpr size_t longestSwitchRole = 2048;
constexpr size_t longestChassisRole = 64;
constexpr int64_t highestFabric = 128;
constexpr uint32_t roleMapChanged = 0x56011a;
constexpr int32_t invalidInput = 0x10000;

constexpr char invalidParameter[] = "Invalid input parameter";
constexpr char invalidFabrics[] = "Invalid LF_ID list";
constexpr char needsFabrics[] = "Input parameter not allowed in NON-VF mode of operations";
constexpr char notValidated[] = "Resource not available";
constexpr char badChassisRole[] = "Invalid Chassis Role";

// Accepts ASCII letters alone. An empty text passes too, so callers that need a role must test for
// that themselves.
bool isLetters(std::string_view text)
{
    return std::ranges::all_of(text, [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); });
}

// The sign tells the two forms apart: "admin" is one role for the switch, "admin=1-5" is a role
// for certain fabrics.
bool isByFabric(std::string_view switchRole)
{
    return switchRole.find('=') != switchRole.npos;
}

// Gives "admin" for "admin=1-5,9;user=7". Without a sign, find() returns npos and substr() takes
// the whole text.
std::string firstRole(std::string_view switchRole)
{
    return std::string(switchRole.substr(0, switchRole.find('=')));
}

// ---- Reading

std::string switchRoleOf(const LdapMapping& mapping)
{
    auto text = mapping.switchRole.value_or("");
    // Drops one closing semicolon, so "admin=1-5;" is shown as "admin=1-5". With it, the text
    // could not be sent back in a Create, since validswRole() refuses an empty last item.
    if (text.ends_with(';'))
        text.pop_back();
    return text;
}

// The first line of an attribute, if it is set.
std::optional<std::string> attribute(const std::optional<std::string>& text)
{
    // The platform's text "(null)" counts as unset, just like a missing text.
    if (!text || text->starts_with("(null)"))
        return std::nullopt;
    return text->substr(0, text->find('\n'));
}

using MappingGet = GetFrom<LdapMapping>;

// An unset fabric leaves the property without a value, while a text that does not parse as a
// number is reported as 0.
void getHomeFabric(MappingGet& get)
{
    if (!VF_ENABLED())
        get.unsupported();
    else if (const auto home = attribute(get.from.homeFabric))
        get.value(parseNumber<uint32_t>(trimbuffer(*home)).value_or(0));
}

void getChassisRole(MappingGet& get)
{
    if (!VF_ENABLED())
        get.unsupported();
    else if (const auto role = attribute(get.from.chassisRole))
        get.value(*role);
}

// The first rule reads ldapRole without a test, so an entry without a group name must be turned
// away before fillFrom() gets it. Both the Get and the enumeration do so.
constexpr PropertyRule<MappingGet> rules[] = {
    {LDAPCFG_LDAPROLE, [](MappingGet& get) { get.value(*get.from.ldapRole); }},
    {LDAPCFG_SWITCHROLE, [](MappingGet& get) { get.value(switchRoleOf(get.from)); }},
    {LDAPCFG_HOMEAD, getHomeFabric},
    {LDAPCFG_CHASSISACCESS, getChassisRole},
};

// ---- Changes

struct Attributes {
    // A member without a value is left out of the platform's record, which is not the same as a
    // request to empty it.
    std::optional<std::string> switchRole, homeFabric, chassisRole;
};

// Takes its arguments by value because the texts are resized below and handed over as writable
// buffers. They live until the platform call has returned, so the pointers in the record stay
// valid.
int setAttributes(std::string ldapRole, Attributes given)
{
    // Pads the text with zero bytes up to `size`, and leaves a longer text at its own length. The
    // platform thus gets a buffer of at least `size` bytes, even for a short text such as "user".
    const auto withRoom = [](std::string& text, size_t size) {
        text.resize(std::max(text.size(), size));
        return text.data();
    };
    LdapRoleAttributes record{.ldapRole = withRoom(ldapRole, LDAP_ROLES_SIZE)};
    // Fills one of two fields by the form of the role: "admin" goes to switchRole, "admin=1-5" to
    // fabricRoles.
    if (auto& role = given.switchRole)
        (isByFabric(*role) ? record.fabricRoles : record.switchRole) = withRoom(*role, LDAP_ROLES_SIZE);
    if (given.homeFabric)
        record.homeFabric = withRoom(*given.homeFabric, LDAP_ATTRIBUTE_SIZE);
    if (given.chassisRole)
        record.chassisRole = withRoom(*given.chassisRole, LDAP_ATTRIBUTE_SIZE);
    return secLdapMapAttr(&record);
}

// Maps the group to the first role alone: "admin=1-5;user=7" is mapped as "admin". The full list
// by fabric gets there through a setAttributes() call that has to follow.
int mapRole(const std::string& ldapRole, std::string_view switchRole)
{
    const ChildSection children;
    return secLdapMapRole(ldapRole.c_str(), firstRole(switchRole).c_str());
}

// Replaces the mapping of an LDAP group. Returns 0, or the platform's code; after a failure the old mapping stays.
int replaceMapping(const std::string& ldapRole, const Attributes& attributes, const LdapMapping& old)
{
    // Tries the new role on the old mapping. Only if it is accepted is the group mapped again, which drops the
    // attributes that the request leaves out. The others are checked already; tried here, they could stay on the old
    // mapping, since the platform can replace but not remove them.
    if (const int code = setAttributes(ldapRole, {attributes.switchRole, {}, {}}); code != 0)
        return code;
    // The switch role must have a value here. checkNewSwitchRole() has ended a Create without one
    // before this point.
    int code = mapRole(ldapRole, *attributes.switchRole);
    if (code == 0)
        code = setAttributes(ldapRole, attributes);
    // Undoes the change in the same order as it was made, first the mapping and then its
    // attributes. The results of these two calls are not kept in `code`, so the caller learns the
    // failure that started the undoing.
    if (code != 0) {
        bestEffort(mapRole(ldapRole, switchRoleOf(old)));
        bestEffort(setAttributes(ldapRole, {switchRoleOf(old), attribute(old.homeFabric), attribute(old.chassisRole)}));
    }
    return code;
}

// Maps the group first, since the attributes belong to a mapping. If they are refused, the new
// mapping is removed again, so that the group is not left with a bare first role, and the code of
// the refusal is returned.
int addMapping(const std::string& ldapRole, const Attributes& attributes)
{
    if (const int code = mapRole(ldapRole, *attributes.switchRole); code != 0)
        return code;
    const int code = setAttributes(ldapRole, attributes);
    if (code != 0)
        bestEffort(secLdapUnmapRole(ldapRole.c_str()));
    return code;
}

// Runs before a Create or a Set changes the platform's map. It looks at the attributes that have a
// value and leaves the rest alone.
void validateLdapRoleMapInput(const ObjectRequest& request, const Attributes& given)
{
    const auto refuse = [&](const char* text) {
        refuseSaying(request, securityError(invalidInput, text), notValidated);
    };
    if (given.switchRole && given.switchRole->find(':') != std::string::npos)
        refuse(invalidFabrics);
    // The range is 1 to 128. A home fabric of 0 is refused here for a Create, whereas
    // attributesOfSet() passes over it before this check.
    if (given.homeFabric && !parseNumber(*given.homeFabric, 1, highestFabric))
        refuse("Incorrect value for Home VF");
    if (!given.chassisRole)
        return;
    // A text that isPlainArgument() refuses is not looked up at all. It gets the group id 0, which
    // the next test treats like an unknown group.
    const int group =
        isPlainArgument(*given.chassisRole, longestChassisRole) ? getgroupgid(given.chassisRole->c_str()) : 0;
    if (group <= 0)
        refuse(badChassisRole);
}

// Without virtual fabrics, refuses the properties and values that need them.
void checkMode(const ObjectRequest& request, const MOX_Property& given)
{
    const int32_t index = given.id->index;
    // The group name identifies the mapping in both modes, so it needs no check.
    if (index == LDAPCFG_LDAPROLE || VF_ENABLED())
        return;
    if (index == LDAPCFG_SWITCHROLE && !findText(request.instance, *given.id))
        request.refuse(invalidValue(extraParameters));
    // Without virtual fabrics a switch role such as "admin" passes and "admin=1-5" does not. The
    // other properties are refused in whatever form, except where isAsRead() accepts them.
    if ((index != LDAPCFG_SWITCHROLE || isByFabric(textOf(given))) && !isAsRead(request, *given.id))
        request.refuse(invalidValue(needsFabrics));
}

// Adds the error to the key property if the request has one, else to the operation. For an error of the switch role,
// only a key that comes before it counts.
[[noreturn]] void refuseMapping(const ObjectRequest& request, bool hasKey, const mox_obj_err_t& error,
                                std::string_view result)
{
    if (!hasKey)
        refuseSaying(request, error, result);
    // The error is attached to the property by now, so the request ends with MOX_SUCCESS as its
    // code, and the client has to look at the property to see the refusal.
    addPropertyError(request.session, request.instance, ldapRoleId, error);
    fail(MOX_SUCCESS, result);
}

// The name of a group that is mapped already. It may be longer than validldapRole() allows for a new mapping, and have
// other characters.
std::string requiredLdapRole(const ObjectRequest& request, const char* missing)
{
    const auto name = findText(request.instance, ldapRoleId);
    // find() also sees a key property that has no text, in which case the error goes to that
    // property. If the key is absent, the error goes to the operation.
    if (!name)
        refuseMapping(request, find(request.instance, ldapRoleId), libraryError(MOX_MISSING_KEY, missing), missing);
    if (!isPlainArgument(*name, longestSwitchRole))
        request.refuse(invalidValue("Invalid ldaprole."));
    return std::string(*name);
}

Attributes attributesOfCreate(const ObjectRequest& request)
{
    // Checks the mode for the whole request before a value is read, so a property that needs
    // virtual fabrics is reported ahead of a malformed value.
    for (const auto& given : request.instance.properties)
        checkMode(request, *given);
    Attributes attributes;
    attributes.switchRole = findText(request.instance, ZORVANT_LDAPCFG_SWITCHROLE_ID);
    if (const auto role = findText(request.instance, ZORVANT_LDAPCFG_CHASSISACCESS_ID); role != "")
        attributes.chassisRole = role;
    // The platform's record holds texts, so the number is written out again, and its range is
    // checked later on that text.
    if (const auto home = findInteger(request.instance, ZORVANT_LDAPCFG_HOMEAD_ID))
        attributes.homeFabric = std::to_string(*home);
    return attributes;
}

void checkNewSwitchRole(const ObjectRequest& request, const std::optional<std::string>& role)
{
    constexpr char tooLong[] = "Please input LF list of length less than 2048 characters";
    // The length is tested apart from validswRole(), which would refuse the same text but without
    // telling the client about the limit.
    if (!role || role->size() > longestSwitchRole)
        refuseSaying(request, invalidInput, tooLong);
    if (!validswRole(*role))
        refuseSaying(request, securityError(-1, invalidParameter), invalidParameter);
    // validswRole() lets "=5" through, because isLetters() accepts the empty text before the sign.
    // mapRole() would then have no role to map the group to.
    if (firstRole(*role).empty())
        refuseSaying(request, invalidInput, invalidParameter);
}

// `hasKey` tells whether the group name came earlier in the request, which decides where
// refuseMapping() puts the error. A role without text and a malformed one are refused alike, with
// a text that depends on the mode.
std::string changedSwitchRole(const ObjectRequest& request, const MOX_Property& given, bool hasKey)
{
    const auto role = findText(request.instance, *given.id);
    if (role && validswRole(*role))
        return std::string(*role);
    if (VF_ENABLED())
        refuseMapping(request, hasKey, libraryError(MOX_MISSING_KEY, invalidFabrics), invalidFabrics);
    refuseMapping(request, hasKey, libraryError(invalidInput, "Invalid input parameter - switchrole"),
                  "Invalid input - switchrole");
}

// The requested attributes. Adds their names to `summary`, the text of the event.
Attributes attributesOfSet(const ObjectRequest& request, std::string& summary)
{
    Attributes attributes;
    bool hasKey = false;
    // Goes through the properties in the request's order. This matters for `hasKey`, which is
    // still false when the switch role comes before the group name.
    for (const auto& given : request.instance.properties) {
        checkMode(request, *given);
        const int32_t index = given->id->index;
        if (index == LDAPCFG_LDAPROLE) {
            hasKey = true;
        } else if (index == LDAPCFG_SWITCHROLE) {
            attributes.switchRole = changedSwitchRole(request, *given, hasKey);
            // A home fabric of 0 and an empty chassis role add nothing to the summary. A request
            // with nothing else to change therefore ends with an empty summary, which the Set
            // refuses.
            summary += "Switch Role,";
        } else if (index == LDAPCFG_HOMEAD && integerOf(*given) != 0) {
            attributes.homeFabric = std::to_string(integerOf(*given));
            summary += "homeAD,";
        } else if (index == LDAPCFG_CHASSISACCESS && !textOf(*given).empty()) {
            attributes.chassisRole = textOf(*given);
            summary += "Chassis Role,";
        }
    }
    return attributes;
}

// Refuses to take the chassis role away from a mapping: the platform can only replace it. A property without
// a value does not ask for this.
void refuseToEmptyChassisRole(const ObjectRequest& request, const std::string& ldapRole)
{
    if (findText(request.instance, ZORVANT_LDAPCFG_CHASSISACCESS_ID) != "")
        return;
    // The map is read just for requests that get past the return above, which spares an ordinary
    // Set the extra platform call.
    const auto map = readLdapRoleMap();
    if (map.count < 0)
        request.refuse(ldapRoleError(map.count));
    const auto stored = std::ranges::find(map.entries, std::optional(ldapRole), &LdapMapping::ldapRole);
    // The request passes if the group has no mapping or its stored role is unset or empty, since
    // there is nothing to take away then.
    if (stored != map.entries.end() && !attribute(stored->chassisRole).value_or("").empty())
        refuseSaying(request, securityError(invalidInput, badChassisRole), notValidated);
}

} // namespace

LdapRoleMap mox::readLdapRoleMap(void (*release)(List*))
{
    List list;
    lstInit(&list);
    // Set up before the read, so the list is released on both returns, also after a failure. The
    // entries stay usable after that because they hold copies of the texts.
    const std::unique_ptr<List, void (*)(List*)> owner(&list, release);
    LdapRoleMap map{moxReadLdapConfig(&list), {}};
    const auto copy = [](const char* text) { return text ? std::optional<std::string>(text) : std::nullopt; };
    // A count of 0 is an empty map and a negative one is the platform's code. Callers have to test
    // the count, as `entries` is empty in both cases.
    if (map.count <= 0)
        return map;
    for (const auto& entry : NodesOf<LdapRoleEntry>{list}) {
        map.entries.push_back(
            {copy(entry.ldapRole), copy(entry.switchRole), copy(entry.homeFabric), copy(entry.chassisRole)});
    }
    return map;
}

mox_obj_err_t mox::ldapRoleError(int code)
{
    return securityError(code, orEmpty(secLdapRoleMapErrCodeToMsgFunc(code)));
}

std::optional<std::string> mox::validldapRole(std::string_view name)
{
    // Comes before the general check, which would refuse a long name too but with a text that does
    // not mention the limit.
    if (name.size() > longestLdapRole)
        return format("Maximum supported length for ldap role name is %d characters", int(longestLdapRole));
    if (name.empty() || !isPlainArgument(name, longestLdapRole))
        return "Invalid ldaprole.";
    // Reports the first such character by its place in the name, even if more of them follow.
    if (const size_t place = name.find_first_of(notInLdapRole); place != name.npos)
        return format("Invalid Character '%c' in ldap role name.", name[place]);
    return std::nullopt;
}

// Checks the characters but not the sense of the numbers, so "admin=9-1" passes. A plain role may
// be empty here.
bool mox::validswRole(std::string_view text)
{
    if (text.size() > longestSwitchRole)
        return false;
    if (!isByFabric(text))
        return isLetters(text);
    const auto isMapping = [](std::string_view mapping) {
        const size_t sign = mapping.find('=');
        // The sign must be there with something after it, so "admin=" fails. In "admin=1-5,9" the
        // part before the sign is letters, and the rest is digits, commas and hyphens.
        return sign != mapping.npos && sign + 1 < mapping.size() && isLetters(mapping.substr(0, sign)) &&
               mapping.find_first_not_of("0123456789,-", sign + 1) == mapping.npos;
    };
    // Empty items are kept so that they fail the test: "admin=1;;user=2" has an item without a
    // sign and is refused.
    return std::ranges::all_of(splitList(text, ";", EmptyItems::Keep), isMapping);
}

MOX_Result mox::mox_GetLdapCfgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = findText(*instance, ldapRoleId);
    if (!name)
        request.refuse(ldapRoleError(LDAP_ROLE_FAILED));
    const auto map = readLdapRoleMap();
    // A Get treats an empty map as an error with a code of its own, unlike the enumeration, which
    // returns an empty list.
    if (map.count <= 0)
        request.refuse(ldapRoleError(map.count < 0 ? map.count : LDAP_ROLE_MAP_EMPTY));
    for (const auto& mapping : map.entries) {
        // An entry without a name ends the search as a failure, even if the wanted group would
        // come after it.
        if (!mapping.ldapRole)
            request.refuse(ldapRoleError(LDAP_ROLE_FAILED));
        if (*mapping.ldapRole == *name)
            return fillFrom(session, *instance, mapping, rules);
    }
    // Gets here if no entry matched. If the platform gave a positive count but no entries, that is
    // reported as a failure and not as an unknown group.
    request.refuse(ldapRoleError(map.entries.empty() ? LDAP_ROLE_FAILED : LDAP_ROLE_UNKNOWN));
}

MOX_Result mox::mox_EnumerateLdapCfgInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                              MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto map = readLdapRoleMap();
    if (map.count < 0) {
        check(
            list.error(securityError(map.count, "Failed to retrieve Ldap configuration."), MOX_OP_ENUMERATE_INSTANCES));
        return failure(MOX_SUCCESS, "Failed to retrieve Ldap configuration");
    }
    for (const auto& mapping : map.entries) {
        // Stops at the first incomplete entry and reports it, instead of passing over it in
        // silence.
        if (!mapping.ldapRole || !mapping.switchRole) {
            constexpr char incomplete[] = "Ldap or switch role is null";
            check(list.error(securityError(-1, incomplete), MOX_OP_ENUMERATE_INSTANCES));
            return failure(MOX_SUCCESS, incomplete);
        }
        list.add([&](MOX_Instance& object) { return fillFrom(session, object, mapping, rules); });
    }
    check(list.finish(IfNone::AddEmptyList));
    return failure(MOX_SUCCESS, map.entries.empty() ? "Role Map Configuration does not exist" : "");
}

MOX_Result mox::mox_CreateLdapCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    const auto attributes = attributesOfCreate(request);
    const std::string name(findText(*instance, ldapRoleId).value_or(""));
    if (const auto fault = validldapRole(name))
        request.refuse(invalidValue(*fault));
    // Must precede the platform calls below, because replaceMapping() and addMapping() read the
    // switch role without testing it.
    checkNewSwitchRole(request, attributes.switchRole);
    validateLdapRoleMapInput(request, attributes);

    const auto map = readLdapRoleMap();
    if (map.count < 0)
        request.refuse(ldapRoleError(map.count));
    // Compares names exactly, so a name that differs in case from a mapped one leads to
    // addMapping().
    const auto old = std::ranges::find(map.entries, std::optional(name), &LdapMapping::ldapRole);
    const int code = old != map.entries.end() ? replaceMapping(name, attributes, *old) : addMapping(name, attributes);
    if (code != 0)
        request.refuse(ldapRoleError(code));
    raiseEvent(roleMapChanged, "Map", "SUCCESS", name.c_str(), "has been mapped successfully.");
    return success();
}

MOX_Result mox::mox_SetLdapCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    std::string summary;
    // The properties are read under MOX_OP_SET, so faults in them are reported under that opcode.
    const auto attributes = attributesOfSet({session, *instance, MOX_OP_SET}, summary);

    // Clients find the errors from here on under the opcode of a Create.
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    const auto name = requiredLdapRole(request, "missing LDAP role property");
    if (summary.empty())
        refuseSaying(request, invalidInput, invalidParameter);
    validateLdapRoleMapInput(request, attributes);
    refuseToEmptyChassisRole(request, name);
    // The group is not mapped again, which would drop the attributes that the request leaves out.
    // They stay as they are.
    if (const int code = setAttributes(name, attributes); code != 0)
        request.refuse(ldapRoleError(code));
    // Cuts the name to 99 characters in the event, because the name of an existing mapping may be
    // much longer.
    raiseEvent(roleMapChanged, "Change", "SUCCESS", format("%.99s : %s", name.c_str(), summary.c_str()).c_str(),
               " has been changed successfully.");
    return success();
}

MOX_Result mox::mox_DeleteLdapCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const auto name = requiredLdapRole(request, "missing ldap role property");
    // The group name is all that a Delete accepts. Other properties are refused before the mapping
    // is removed.
    refuseOtherProperties(request, {LDAPCFG_LDAPROLE});
    if (const int code = secLdapUnmapRole(name.c_str()); code != 0)
        request.refuse(ldapRoleError(code));
    raiseEvent(roleMapChanged, "Unmap", "SUCCESS", name.c_str(), "has been Unmapped successfully.");
    return success();
}
