// Zorvant_AUTHPolicy: the authentication of links, for clients that do not use REST. A value that begins with a known
// word, in any letter case, counts as that word. A Set ends at the first refusal, and what was changed before it stays.
#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "platform/big_endian.h"
#include "platform/ports/ports.h"
#include "platform/text/beginnings.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/words.h"
#include "providers/identity/fcsp/classes.h"
#include "providers/identity/fcsp/fcsp.h"
#include "tarix/ad.h"
#include "tarix/product.h"
#include "tarix/switch.h"
#include "tarix/trunk.h"

using namespace mox;

namespace {

const auto& keyId = ZORVANT_AUTHPOLICY_SYSTEMNAME_ID;

constexpr Word<std::string_view> types[] = {{"all", "all"}, {"fcap", "fcap"}, {"dhchap", "dhchap"}};
constexpr Word<std::string_view> hashes[] = {
    {"all", "all"}, {"md5", "md5"}, {"sha1md5", "sha1,md5"}, {"sha256", "sha256"}, {"sha1", "sha1"},
};
constexpr int32_t strongestGroup = 4;

AuthPolicy policyOf(const ObjectRequest& request, AuthCommand command, const char* failure)
{
    const int policy = authGetPolicy(command);
    if (!isAuthPolicy(policy))
        request.refuse(authPolicyError(policy, failure));
    return AuthPolicy(policy);
}

constexpr char noSwitchPolicy[] = "Failed to retrieve Switch Authentication PolicyConfiguration";
constexpr char noDevicePolicy[] = "Failed to retrieve Device Authentication PolicyConfiguration";

// ---- Reading

struct Settings {
    char types[AUTH_SETTING_SIZE] = "";
    char hashes[AUTH_SETTING_SIZE] = "";
    char groups[AUTH_SETTING_SIZE] = "";
};
using SettingsGet = GetFrom<Settings>;

void getSwitchPolicy(SettingsGet& get)
{
    get.word(authPolicyString[policyOf(get, AUTH_GET_SWITCH_POLICY, noSwitchPolicy)]);
}

void getDevicePolicy(SettingsGet& get)
{
    get.word(authPolicyString[policyOf(get, AUTH_GET_DEVICE_POLICY, noDevicePolicy)]);
}

// ---- Settings

void setPolicy(PropertySet& set, std::initializer_list<AuthPolicy> choices, AuthCommand read, AuthCommand write,
               const char* invalid)
{
    const auto policy = std::ranges::find_if(choices, [&](AuthPolicy each) {
        return authPolicyString[each] && beginsWith(set.text(), authPolicyString[each]);
    });
    if (policy == choices.end())
        set.refuse(invalidValue(invalid));
    if (const int code = *policy == authGetPolicy(read) ? 0 : authSetPolicy(write, *policy); code < 0)
        set.refuse(authPolicyError(code, "authSetPolicy call failed"));
}

void setSwitchPolicy(PropertySet& set)
{
    setPolicy(set, {AUTH_PASSIVE, AUTH_ACTIVE, AUTH_ON, AUTH_OFF}, AUTH_GET_SWITCH_POLICY, AUTH_SET_SWITCH_POLICY,
              "Invalid value for switch auth policy");
}

void setDevicePolicy(PropertySet& set)
{
    setPolicy(set, {AUTH_PASSIVE, AUTH_OFF, AUTH_ON}, AUTH_GET_DEVICE_POLICY, AUTH_SET_DEVICE_POLICY,
              "Invalid value for device auth policy");
}

void apply(PropertySet& set, const char* command, const char* value, const char* failure)
{
    if (const int code = changeSetting(authApiSet, command, value); code < 0)
        set.refuse(authPolicyError(code, failure));
}

// Matches each item of the list: the "fcap,dhchap" that a Get shows must not be taken for "fcap" alone.
std::string requiredWords(const PropertySet& set, std::span<const Word<std::string_view>> known, const char* refusal)
{
    auto items = splitList(set.text());
    for (auto& item : items) {
        const auto word = valueOfWord(known, item, Match::LeadingAnyCase);
        if (!word)
            set.refuse(invalidValue(refusal));
        item = *word;
    }
    auto list = joinList(items);
    if (list.empty() || list.size() >= AUTH_SETTING_SIZE)
        set.refuse(invalidValue(refusal));
    return list;
}

void setType(PropertySet& set)
{
    const auto type = requiredWords(set, types, "Invalid authentication type");
    if (type.starts_with("fcap") && policyOf(set, AUTH_GET_DEVICE_POLICY, noDevicePolicy) == AUTH_PASSIVE)
        set.refuse(invalidValue(
            "Failed to set authentication protocol to fcap: device authentication policy is set to PASSIVE"));
    apply(set, "authset", type.c_str(), "authApiSet call failed");
}

void setHash(PropertySet& set)
{
    const auto hash = requiredWords(set, hashes, "Invalid hash type");
    if (secFipsModeGet() && hash != "sha256") {
        if (hash != "sha1")
            set.refuse(
                invalidValue(format("FIPS mode is enabled. %s cannot be configured at this time", hash.c_str())));
        set.reportOperation(platformError(-1, "FIPS mode is enabled. sha1 is not recommeded in this mode", MOX_WARNING,
                                          MOX_AREA_APPLICATION));
    }
    apply(set, "hashset", hash.c_str(), "authApiSet call failed for hash type");
}

void setGroup(PropertySet& set)
{
    const auto group = parseNumber(set.text(), 0, strongestGroup);
    if (!group && !set.text().starts_with('*'))
        refuseProperty(set, set.descriptor(), invalidValue("Invalid dhGroup"));
    if (secFipsModeGet() && group != strongestGroup)
        set.refuse(invalidValue("FIPS mode is enabled. This group type cannot be configured "));
    apply(set, "groupset", group ? std::to_string(*group).c_str() : "*", "authApiSet call failed for Grouptype");
}

// ---- Starting the authentication

std::vector<uint16_t> portsOf(const PropertySet& set, std::span<const MOX_ValueMapEntry> entries)
{
    if (!beginsWith(idOfEntry(entries[0]), "port"))
        set.refuse(MOX_FAILED, "Invalid mapid in authinit");
    std::vector<uint16_t> ports;
    for (const auto& entry : entries) {
        if (!beginsWith(idOfEntry(entry), "port"))
            set.refuse(MOX_FAILED, "Invalid map id");
        const auto port = parseNumber(textOfEntry(entry));
        if (!port)
            set.refuse(MOX_FAILED, "Input Error");
        if (*port < 0 || !isUserPort(*port) || std::ssize(ports) >= userPortLimit())
            set.refuse(MOX_FAILED, "Invalid port");
        if (ad_has_port_ctrl_by_area(fgetMyDomain(switchHandle()) & 0xff, getIndexFromBoundPort(*port, 0)) <= 0)
            set.refuse(MOX_FAILED, "AD Error for port");
        ports.push_back(*port);
    }
    return ports;
}

void startAuthentication(PropertySet& set)
{
    const auto entries = set.maps();
    if (entries.empty() || (isEmptyList(*set.property) && idOfEntry(entries[0]).empty()))
        return;
    if (policyOf(set, AUTH_GET_SWITCH_POLICY, noSwitchPolicy) == AUTH_OFF)
        set.refuse(invalidValue("Authentication can't be initiated since the policyis OFF"));
    const bool isForAll = beginsWith(idOfEntry(entries[0]), "all");
    if (isForAll && !beginsWith(textOfEntry(entries[0]), "allE"))
        set.refuse(MOX_FAILED, "Invalid value for mapid all");
    const auto ports = isForAll ? std::vector<uint16_t>() : portsOf(set, entries);

    RecordWriter request(AUTH_REQUEST_SIZE + ports.size() * sizeof(uint16_t));
    request.i32(AUTH_START).i32(isForAll ? AUTH_ALL_PORTS : AUTH_LISTED_PORTS).i32(ports.size());
    for (const uint16_t port : ports)
        request.u16(port);
    char reply[AUTH_REPLY_SIZE] = "";
    if (const int code = authPolicyUtil(request.str().data(), reply); code < 0) {
        const auto reason = RecordReader(reply, sizeof reply).at(AUTH_REPLY_TEXT).text(sizeof reply - AUTH_REPLY_TEXT);
        set.refuse(securityError(code, "Failed to initiate authentication. " + reason));
    }
}

constexpr PropertyRule<SettingsGet> rules[] = {
    {AUTHPOLICY_SWITCHAUTHPOLICY, getSwitchPolicy, setSwitchPolicy},
    {AUTHPOLICY_DEVICEAUTHPOLICY, getDevicePolicy, setDevicePolicy},
    {AUTHPOLICY_AUTHTYPE, [](SettingsGet& get) { get.value(get.from.types); }, setType},
    {AUTHPOLICY_HASHTYPE, [](SettingsGet& get) { get.value(get.from.hashes); }, setHash},
    {AUTHPOLICY_GROUPTYPE, [](SettingsGet& get) { get.value(get.from.groups); }, setGroup},
    {AUTHPOLICY_AUTHINIT, nullptr, startAuthentication},
};

} // namespace

MOX_Result mox::mox_EnumerateAUTHPolicyInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                    MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    set(session, list.addBare(), keyId, systemName());
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_GetAUTHPolicyInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    checkSystemName(request, keyId);
    Settings settings;
    if (const int code = authApiGetConfig(settings.types, settings.hashes, settings.groups); code < 0)
        request.refuse(authPolicyError(code, "authApiGetPolicy call failed"));
    return fillFrom(session, *instance, settings, rules);
}

MOX_Result mox::mox_SetAUTHPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance);
    checkSystemName(set, keyId);
    return setProperties(set, rules);
}
