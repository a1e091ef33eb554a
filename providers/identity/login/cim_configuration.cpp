// Zorvant_RadiusConfig, Zorvant_TacacsConfig and Zorvant_AdirConfig: how logins use RADIUS, TACACS+ and LDAP servers.
//
// A Set takes its steps in a fixed order and goes on after a step that fails. Unknown words are refused before the
// first step, since a wrong guess at their meaning may lock users out.
#include <mox/identity.h>

#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "core/kit/repeated_set.h"
#include "core/kit/required.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "platform/system/lost_user.h"
#include "platform/text/beginnings.h"
#include "providers/identity/login/cim_servers.h"
#include "providers/identity/login/classes.h"
#include "providers/identity/login/servers.h"
#include "providers/identity/roles/ldap_roles.h"

using namespace mox;

namespace {

void getClassName(PropertyGet& get)
{
    get.value(get.instance.classId.name);
}

void getServerOrder(PropertyGet& get)
{
    get.value("Get on serverOrder not supported");
}

constexpr char notRead[] = "The authentication mode could not be read";

// Shows the word of the first mode that is in force, or "OFF".
void showMode(PropertyGet& get, std::initializer_list<std::pair<int, const char*>> modes)
{
    for (const auto& [isInForce, word] : modes) {
        if (isInForce < 0)
            return get.report(securityError(isInForce, notRead));
        if (isInForce > 0)
            return get.value(word);
    }
    get.value("OFF");
}

MOX_Result enumerateState(ListBuilder list, MOX_Session* session, const MOX_PropertyDesc& state, int isOn)
{
    if (isOn < 0)
        return list.error(securityError(isOn, notRead));
    set(session, list.addBare(), state, isOn ? "ON" : "OFF");
    return list.finish(IfNone::NoEntries);
}

void reportUnlessDone(const ObjectRequest& request, const MOX_PropertyDesc& on, int code, std::string_view text)
{
    if (code != 0)
        addPropertyError(request.session, request.instance, on, securityError(code, text));
}

bool saysOff(std::string_view text)
{
    return text.empty() || matchesWord(text, "OFF", Match::AnyCase);
}

bool saysOn(std::string_view text)
{
    return text == "ON";
}

// The text of a property, or nothing when the request lacks it. Refuses all but "off" and known words.
std::optional<std::string_view> knownWord(const ObjectRequest& request, const MOX_PropertyDesc& property,
                                          bool (*isKnown)(std::string_view))
{
    const auto text = findText(request.instance, property);
    if (text && !saysOff(*text) && !isKnown(*text))
        refuseProperty(request, property, invalidValue("invalid parameter"));
    return text;
}

// Of an "OFF" and a mode of the same login service, one comes back as it was read and gives way: the mode if it is in
// force, else the "OFF". Returns whether the "OFF" remains.
bool turnsOff(const MOX_Instance& object, const MOX_PropertyDesc& state, const MOX_PropertyDesc& local, int mode)
{
    const bool hasTurnedOn = givesWay(object, state, false);
    const bool does = givesWay(object, local, !hasTurnedOn && secIsAuthTypeEnabled(mode) > 0);
    givesWay(object, state, !does);
    return does;
}

// Goes back to local accounts if the login service is in force, and leaves another service alone. Returns 0, or the
// code of the failure.
int leaveService(int isInForce, int (*useLocalAccounts)())
{
    return isInForce > 0 ? useLocalAccounts() : isInForce;
}

int useLocalAccounts()
{
    return secEnableAuthType(SEC_AUTH_LOCAL, 0);
}

struct Mode {
    const char* word;
    SecAuthMode value;
    const char* failed;
};

void enableAuthType(const ObjectRequest& request, const MOX_PropertyDesc& on, const Mode& mode)
{
    reportUnlessDone(request, on, secEnableAuthType(mode.value, 0), mode.failed);
}

// ---- RADIUS

void getRadiusLocal(PropertyGet& get)
{
    showMode(get, {{secIsRadiusLocalBkupEnabled(), "radiuslocalbackup"}, {secIsRadiusLocalEnabled(), "radiuslocal"}});
}

constexpr PropertyRule<> radiusRules[] = {
    {RADIUS_CONFIG_CREATIONCLASSNAME, getClassName},
    {RADIUS_CONFIG_STATE,
     [](PropertyGet& get) {
         showMode(get, {{secIsRadiusEnabled(), "ON"}});
     }},
    {RADIUS_CONFIG_CHANGEORDER, getServerOrder},
    {RADIUS_CONFIG_LOCAL_STATE, getRadiusLocal},
    {RADIUS_CONFIG_SERVER_COUNT, [](PropertyGet& get) { getServerCount(get, SEC_RADIUS); }},
};

constexpr Word<> radiusModes[] = {
    {"ON", SEC_AUTH_RADIUS_BACKUP},
    {"radiuslocalbackup", SEC_AUTH_RADIUS_BACKUP},
    {"radiuslocal", SEC_AUTH_RADIUS_LOCAL},
};

void setRadiusState(const ObjectRequest& request, std::string_view state)
{
    if (!saysOff(state)) {
        if (const int code = secAuthRadius(); code != SEC_MODE_ALREADY)
            reportUnlessDone(request, ZORVANT_RADIUS_CONFIG_STATE_ID, code, "Failed to enable Radius configuration");
    } else if (const int code = leaveService(secIsRadiusEnabled(), secAuthLocal);
               code != 0 && code != SEC_LOCAL_ALREADY) {
        addObjectError(request.session, request.instance,
                       securityError(code, "Failed to disable Radius configuration"));
    }
}

void setRadiusLocal(const ObjectRequest& request, std::string_view local)
{
    const auto& id = ZORVANT_RADIUS_CONFIG_LOCAL_STATE_ID;
    const auto mode = valueOfWord(radiusModes, local);
    if (mode == SEC_AUTH_RADIUS_BACKUP) {
        if (secIsRadiusLocalBkupEnabled() <= 0)
            reportUnlessDone(request, id, secAuthRadiusLocalBkp(), "Failed to enable Local Radius configuration");
    } else if (mode == SEC_AUTH_RADIUS_LOCAL) {
        if (secIsRadiusLocalEnabled() <= 0)
            reportUnlessDone(request, id, secAuthRadiusLocal(), "Failed to enable Radius Localconfiguration");
    } else if (const int code = leaveService(secIsRadiusLocalBkupEnabled(), secRadiusDisableLocal)) {
        reportUnlessDone(
            request, id, code,
            format("Failed to disable Local Radius configuration: %s", loginMessage(secRadiusErrMsg, code)));
    }
}

// ---- TACACS+

constexpr Mode tacacsModes[] = {
    {"tacacslocalbackup", SEC_AUTH_TACACS_BACKUP, "Failed to enable Tacacs Local Backup configuration"},
    {"tacacslocal", SEC_AUTH_TACACS_LOCAL, "Failed to enable Tacacs Local configuration"},
    {"tacacs", SEC_AUTH_TACACS, "Failed to enable Tacacs Only configuration"},
};

void getTacacsLocal(PropertyGet& get)
{
    showMode(get, {{secIsAuthTypeEnabled(SEC_AUTH_TACACS_LOCAL), "tacacslocal"},
                   {secIsAuthTypeEnabled(SEC_AUTH_TACACS_BACKUP), "tacacslocalbackup"}});
}

constexpr PropertyRule<> tacacsRules[] = {
    {TACACSCONFIG_CREATIONCLASSNAME, getClassName},
    {TACACSCONFIG_STATE,
     [](PropertyGet& get) {
         showMode(get, {{secIsTacacsEnabled(), "ON"}});
     }},
    {TACACSCONFIG_SERVERORDER, getServerOrder},
    {TACACSCONFIG_LOCAL, getTacacsLocal},
    {TACACSCONFIG_CURRENTTACACSCOUNT, [](PropertyGet& get) { getServerCount(get, SEC_TACACS); }},
};

// `endsLocalLogin` tells that the request also turns the modes with local accounts off. Else "ON" leaves such a mode as
// it is.
void setTacacsState(const ObjectRequest& request, std::string_view state, bool endsLocalLogin)
{
    const auto& id = ZORVANT_TACACSCONFIG_STATE_ID;
    const int isInForce = secIsTacacsEnabled(); // true in the modes with local accounts, too
    if (saysOff(state)) {
        if (const int code = leaveService(isInForce, useLocalAccounts))
            addObjectError(request.session, request.instance,
                           securityError(code, "Failed to disable Tacacs configuration"));
    } else if (const int code =
                   isInForce > 0 && !endsLocalLogin ? SEC_MODE_ALREADY : secEnableAuthType(SEC_AUTH_TACACS, 0);
               code == SEC_MODE_ALREADY) {
        addPropertyError(request.session, request.instance, id,
                         platformError(code, "Tacacs configuration already enabled", MOX_WARNING, MOX_AREA_SECURITY));
    } else {
        reportUnlessDone(request, id, code, "Failed to enable Tacacs configuration");
    }
}

// ---- LDAP

constexpr Mode ldapOnly{"ON", SEC_AUTH_LDAP, "Failed to enable Ldap Only configuration"};
constexpr Mode ldapBackup{"Adirlocalbackup", SEC_AUTH_LDAP_BACKUP, "Failed to enable Ldap Local Backup configuration"};
constexpr Mode ldapLocal{"Adirlocal", SEC_AUTH_LDAP_LOCAL, "Failed to enable Ldap Local configuration"};
constexpr Mode localOnly{"Local", SEC_AUTH_LOCAL, "Failed to enable Local only configuration"};

constexpr Mode ldapModes[] = {ldapOnly, ldapBackup, ldapLocal, localOnly};

// Returns NULL for an unknown mode. "ON" has to be in capitals, the other words match in any letter case.
const Mode* ldapModeOf(std::string_view text)
{
    const auto* mode = findWord(ldapModes, text, Match::AnyCase);
    return mode && (mode->value != SEC_AUTH_LDAP || saysOn(text)) ? mode : nullptr;
}

void setLdapMode(const ObjectRequest& request, std::string_view text)
{
    const auto& id = ZORVANT_ADIRCONFIG_ACTIVEDIRECTORY_ID;
    if (saysOff(text))
        reportUnlessDone(request, id, leaveService(secIsLdapEnabled(), useLocalAccounts), localOnly.failed);
    else
        enableAuthType(request, id, *ldapModeOf(text));
}

void getLdapMode(PropertyGet& get)
{
    const auto answerOf = [](const Mode& mode) { return std::pair(secIsAuthTypeEnabled(mode.value), mode.word); };
    showMode(get, {answerOf(ldapOnly), answerOf(ldapBackup), answerOf(ldapLocal), answerOf(localOnly)});
}

void getRoleMap(PropertyGet& get)
{
    const auto map = readLdapRoleMap(secLdapConfigListClean);
    if (map.count < 0)
        return get.report(ldapRoleError(map.count));
    if (map.count == 0)
        return;
    if (map.entries.empty())
        return get.report(securityError(LDAP_ROLE_MAP_EMPTY, "Failed to retrieve Ldap configuration\n"));
    std::vector<MapEntry> entries;
    for (const auto& entry : map.entries)
        entries.push_back({entry.ldapRole.value_or(""), entry.switchRole.value_or("")});
    get.maps(entries);
}

constexpr PropertyRule<> ldapRules[] = {
    {ADIRCONFIG_CREATIONCLASSNAME, getClassName},
    {ADIRCONFIG_ACTIVEDIRECTORY, getLdapMode},
    {ADIRCONFIG_SERVERORDER, getServerOrder},
    {ADIRCONFIG_CURRENTADIRCOUNT, [](PropertyGet& get) { getServerCount(get, SEC_LDAP); }},
    {ADIRCONFIG_ROLEMAP, getRoleMap},
};

int mapRoleAsEffectiveUser(const std::string& ldapRole, const std::string& switchRole)
{
    EffectiveUserGuard user;
    if (!user.holds())
        return LDAP_ROLE_FAILED;
    const ChildSection children;
    const int code = secLdapMapRole(ldapRole.c_str(), switchRole.c_str());
    if (!user.restore())
        fail(MOX_FAILED, userNotRestored);
    return code;
}

// Whether the text lists roles by fabric, as a Get shows them: "admin=1-5;user=7;".
bool listsFabrics(std::string_view switchRole)
{
    if (switchRole.ends_with(';'))
        switchRole.remove_suffix(1);
    return switchRole.find('=') != switchRole.npos && validswRole(switchRole);
}

// The switch OS knows which roles there are and how long names may be, but runs commands for a mapping.
bool canBeMapped(std::string_view ldapRole, std::string_view switchRole)
{
    return !ldapRole.empty() && ldapRole.find_first_of(notInLdapRole) == ldapRole.npos &&
           std::ranges::all_of(switchRole, [](unsigned char c) { return isalnum(c) || strchr("_-.,=", c); });
}

// A switch role with a ";" in it removes the mapping, except for roles by fabric: writing back the stored ones changes
// nothing, and others cannot be set here.
std::optional<mox_obj_err_t> changeMapping(const std::string& ldapRole, const std::string& switchRole)
{
    const bool removes = switchRole.find(';') != switchRole.npos;
    if (!isPlainArgument(ldapRole) || !isPlainArgument(switchRole))
        return securityError(-1, "Invalid input parameter");
    const auto map = readLdapRoleMap(secLdapConfigListClean);
    if (map.count < 0)
        return ldapRoleError(map.count);
    const auto isStored = [&](const auto& entry) {
        return entry.ldapRole.value_or("") == ldapRole && entry.switchRole.value_or("") == switchRole;
    };
    if (std::ranges::any_of(map.entries, isStored))
        return std::nullopt;
    if (removes ? listsFabrics(switchRole) : !canBeMapped(ldapRole, switchRole))
        return securityError(-1, "Invalid input parameter");
    const int code = removes ? secLdapUnmapRole(ldapRole.c_str()) : mapRoleAsEffectiveUser(ldapRole, switchRole);
    return code != 0 ? std::optional(ldapRoleError(code)) : std::nullopt;
}

void ldapChangeConfig(const ObjectRequest& request, const MOX_Property& roleMap)
{
    for (const auto& entry : listedEntries(roleMap))
        if (const auto error = changeMapping(std::string(idOfEntry(entry)), std::string(textOfEntry(entry))))
            addPropertyError(request.session, request.instance, *roleMap.id, *error);
}

} // namespace

MOX_Result mox::mox_GetRadiusCfgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, radiusRules);
}

MOX_Result mox::mox_EnumerateRadiusConfigInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                      const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerateState({session, id, targetWwn, out}, session, ZORVANT_RADIUS_CONFIG_STATE_ID, secIsRadiusEnabled());
}

MOX_Result mox::mox_SetRadiusCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    auto state = knownWord(request, ZORVANT_RADIUS_CONFIG_STATE_ID, saysOn);
    auto local = knownWord(request, ZORVANT_RADIUS_CONFIG_LOCAL_STATE_ID,
                           [](std::string_view text) { return findWord(radiusModes, text) != nullptr; });
    if (const auto mode = valueOfWord(radiusModes, local.value_or("")); mode && state && saysOff(*state)) {
        const bool isOff =
            turnsOff(request.instance, ZORVANT_RADIUS_CONFIG_STATE_ID, ZORVANT_RADIUS_CONFIG_LOCAL_STATE_ID, *mode);
        (isOff ? local : state).reset();
    }
    if (state)
        setRadiusState(request, *state);
    changeOrder(request, ZORVANT_RADIUS_CONFIG_CHANGEORDER_ID, SEC_RADIUS);
    if (local)
        setRadiusLocal(request, *local);
    return success();
}

MOX_Result mox::mox_GetTacacsCfgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, tacacsRules);
}

MOX_Result mox::mox_EnumerateTacacsConfigInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                      const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerateState({session, id, targetWwn, out}, session, ZORVANT_TACACSCONFIG_STATE_ID, secIsTacacsEnabled());
}

MOX_Result mox::mox_SetTacacsCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    auto state = knownWord(request, ZORVANT_TACACSCONFIG_STATE_ID, saysOn);
    auto local = knownWord(request, ZORVANT_TACACSCONFIG_LOCAL_ID, [](std::string_view text) {
        return findWord(tacacsModes, text, Match::AnyCase) != nullptr;
    });
    const auto* mode = findWord(tacacsModes, local.value_or(""), Match::AnyCase);
    if (mode && state && saysOff(*state)) {
        const bool isOff =
            turnsOff(request.instance, ZORVANT_TACACSCONFIG_STATE_ID, ZORVANT_TACACSCONFIG_LOCAL_ID, mode->value);
        (isOff ? local : state).reset();
    }
    if (state)
        setTacacsState(request, *state, local && !local->empty() && saysOff(*local));
    changeOrder(request, ZORVANT_TACACSCONFIG_SERVERORDER_ID, SEC_TACACS);
    if (mode && local)
        enableAuthType(request, ZORVANT_TACACSCONFIG_LOCAL_ID, *mode);
    return success();
}

MOX_Result mox::mox_GetAdirCfgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, ldapRules);
}

MOX_Result mox::mox_EnumerateAdirConfigInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                    const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    list.addBare();
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_SetAdirCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    if (const auto mode = knownWord(request, ZORVANT_ADIRCONFIG_ACTIVEDIRECTORY_ID,
                                    [](std::string_view text) { return ldapModeOf(text) != nullptr; }))
        setLdapMode(request, *mode);
    changeOrder(request, ZORVANT_ADIRCONFIG_SERVERORDER_ID, SEC_LDAP);
    if (const auto* roleMap = find(*instance, ZORVANT_ADIRCONFIG_ROLEMAP_ID))
        ldapChangeConfig(request, *roleMap);
    return success();
}

MOX_Result localAdirEnableRequested(MOX_Session* session, MOX_Instance* instance, MOX_Property*, int* requested,
                                    int* mode, int* localOnly)
{
    if (!session || !instance || !requested || !mode || !localOnly)
        return failure(MOX_INVALID_PARAMETER);
    constexpr Word<> modes[] = {{"ON", 1}, {"Adirlocalbackup", 2}, {"Adirlocal", 3}};
    const auto* given = find(*instance, ZORVANT_ADIRCONFIG_ACTIVEDIRECTORY_ID);
    const auto text = given ? textOf(*given) : "";
    *requested = given != nullptr;
    *mode = valueOfWord(modes, text, Match::LeadingAnyCase).value_or(0);
    *localOnly = beginsWith(text, "Local");
    return success();
}
