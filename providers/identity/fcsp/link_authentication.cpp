// Zorvant_AuthUtil: how links to switches and devices are authenticated.
#include <sys/stat.h>

#include "core/kit/enumeration.h"
#include "platform/daemon_request.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/text/text_stream.h"
#include "platform/text/words.h"
#include "providers/identity/fcsp/classes.h"
#include "providers/identity/fcsp/fcsp.h"
#include "tarix/product.h"
#include "tarix/switch.h"

using namespace mox;

namespace {

// A value: its word in requests, its text in the platform's file, and the text for authUtilStart() where that differs.
struct Setting {
    const char* word;
    std::string_view value;
    const char* asTold = nullptr;

    const char* told() const { return asTold ? asTold : value.data(); }
};

constexpr Setting types[] = {{"fcap", "fcap"}, {"dh-chap", "dhchap"}, {"all", "fcap,dhchap", "all"}};
constexpr Setting hashes[] = {
    {"sha256", "sha256"}, {"sha1", "sha1"}, {"md5", "md5"}, {"sha1-md5", "sha1,md5"}, {"all", "sha256,sha1,md5", "all"},
};
constexpr Setting groups[] = {
    {"dh-group-null", "0"}, {"dh-group-1024", "1"}, {"dh-group-1280", "2"},
    {"dh-group-1536", "3"}, {"dh-group-2048", "4"}, {"dh-group-all", "0,1,2,3,4", "*"},
};
constexpr Word<> authPolicystring[] = {
    {"passive", AUTH_PASSIVE}, {"active", AUTH_ACTIVE}, {"on", AUTH_ON}, {"off", AUTH_OFF}};

// ---- Reading

struct Settings {
    std::string types, hashes, groups;
    int32_t switchPolicy = 0, devicePolicy = 0;
};

// Returns a policy, or a negative number on failure.
int32_t mox_authGetPolicy(AuthCommand command)
{
    constexpr DaemonMessage query{
        .service = "authdlr", .number = AUTH_MESSAGE, .replyRoom = AUTH_REPLY_SIZE, .seconds = 60};
    const auto reply = askDaemon(query, RecordWriter(AUTH_REQUEST_SIZE).i32(command));
    auto reader = reply.reader();
    const int32_t policy = reader.i32();
    return reply.status == 0 && reader.ok() ? policy : -1;
}

// Reads the settings. Returns an error if that fails.
std::optional<mox_obj_err_t> mox_GetAuthUtilShow(Settings& settings)
{
    const auto file = format("/etc/tarix/authutil.%d.conf", getMySwitch());
    struct stat status;
    if (stat(path(file).c_str(), &status) != 0)
        return securityError(-3, "Failed to retrieve authentication configuration file.");
    if (status.st_size == 0)
        return securityError(-4, "Authentication configuration file is empty.");
    const auto content = readFile(file);
    if (!content)
        return securityError(-5, "Failed to open authentication configuration file.");

    // The record "switch" counts, or the last one if there is none.
    TextStream words(*content);
    for (std::string entity; words >> entity >> settings.types >> settings.hashes >> settings.groups;)
        if (matchesWord(entity, "switch", Match::AnyCase))
            break;
    if ((settings.switchPolicy = mox_authGetPolicy(AUTH_GET_SWITCH_POLICY)) < 0)
        return securityError(-6, "Get switch policy failed.");
    if ((settings.devicePolicy = mox_authGetPolicy(AUTH_GET_DEVICE_POLICY)) < 0)
        return securityError(-7, "Get device policy failed.");
    return std::nullopt;
}

using SettingsGet = GetFrom<Settings>;

// ---- Changes

class SettingsSet : public PropertySet {
public:
    using PropertySet::PropertySet;

    // Reports an error and lets the Set go on. It no longer changes the type and the hash then, only other properties.
    void reject(const mox_obj_err_t& error)
    {
        hasRejected = true;
        report(error);
    }

    bool hasRejected = false;
};

int tellUtility(const char* command, const Setting& setting)
{
    return changeSetting(authUtilStart, command, setting.told());
}

void applyTypeOrHash(SettingsSet& set, const char* command, const Setting& setting)
{
    constexpr Word<> refusals[] = {
        {"FCAP cannot be configured with MD5", AUTH_FCAP_WITH_MD5},
        {"FCAP certificate not configured. Failed to set authentication type", AUTH_TYPE_NEEDS_CERTIFICATE},
        {"DH-CHAP secret not configured. Failed to set authentication type", AUTH_TYPE_NEEDS_SECRET},
    };
    if (const int code = tellUtility(command, setting); code != 0)
        set.reject(invalidValue(wordOfValue(refusals, code, "Failed to set authentication type")));
}

// An error record with the code 0 would count as no error.
int32_t asFailure(int32_t code)
{
    return code != 0 ? code : -1;
}

void setType(SettingsSet& set)
{
    const auto* type = findWord(types, set.text());
    if (!type)
        return set.reject(invalidValue(invalidParameters));
    if (set.hasRejected)
        return;
    if (type->value != "dhchap" && isSwitchEncryptionConfigured(0)) {
        if (const int code = authIsStandbyHAVersionCompatible(); code != 0)
            return set.reject(securityError(code, "auth is failed"));
    }
    if (type->value == "fcap") {
        const int policy = authGetPolicy(AUTH_GET_DEVICE_POLICY);
        if (!isAuthPolicy(policy))
            return set.reject(securityError(policy, "Get device policy failed."));
        if (policy == AUTH_PASSIVE || policy == AUTH_ON)
            return set.reject(securityError(asFailure(policy), "Failed to set authentication protocol to fcap: device "
                                                               "authentication policy is set to PASSIVE or ON"));
    }
    applyTypeOrHash(set, "authset", *type);
}

void setHash(SettingsSet& set)
{
    const auto* hash = findWord(hashes, set.text());
    if (!hash)
        return set.reject(invalidValue(invalidParameters));
    if (set.hasRejected)
        return;
    if (secFipsModeGet() && hash->value != "sha256")
        return set.reject(securityError(-1, "FIPS mode is enabled. Cannot be configured at this time"));
    applyTypeOrHash(set, "hashset", *hash);
}

void setGroup(SettingsSet& set)
{
    const auto* group = findWord(groups, set.text());
    if (!group)
        return set.reject(invalidValue("Invalid dhGroup, Only [dh-group-xxx] format Supported "));
    if (group->value != "4") {
        if (secFipsModeGet())
            return set.reject(securityError(-1, "FIPS mode is enabled. DH group cannot be configured at this time"));
        if (group->value.size() == 1 && isSwitchEncryptionConfigured(1))
            return set.reject(securityError(
                -1, "Inflight encryption feature is configured. DH group cannot be configured at this time"));
    }
    if (tellUtility("groupset", *group) != 0)
        set.reject(invalidValue("Failed to set DH Group"));
}

void applyPolicy(SettingsSet& set, AuthCommand command, int32_t policy, const char* failure)
{
    constexpr Word<> missing[] = {{"FCAP certificate not configured", AUTH_NO_CERTIFICATE},
                                  {"DH-CHAP secret not configured", AUTH_NO_SECRET}};
    const int code = policy == AUTH_ACTIVE || policy == AUTH_ON ? authIsCertKeyPresent() : 0;
    if (code < 0)
        set.reject(
            libraryError(MOX_FAILED, wordOfValue(missing, code, "DH-CHAP secret or FCAP certificate not configured")));
    else if (authSetPolicy(command, policy) != 0)
        set.reject(libraryError(MOX_FAILED, failure));
}

void setSwitchPolicy(SettingsSet& set)
{
    const auto policy = valueOfWord(authPolicystring, set.text());
    if (policy == AUTH_ACTIVE && inAccessGatewayMode())
        return set.reject(invalidValue("ACTIVE/PASSIVE mode not applicable in AG mode."));
    if (!policy)
        return set.reject(invalidValue(invalidParameters));
    if (*policy != authGetPolicy(AUTH_GET_SWITCH_POLICY))
        applyPolicy(set, AUTH_SET_SWITCH_POLICY, *policy, "Failed to set switch Authentication Policy");
}

void setDevicePolicy(SettingsSet& set)
{
    const auto policy = valueOfWord(authPolicystring, set.text());
    if (!policy || policy == AUTH_ACTIVE)
        return set.reject(invalidValue(invalidParameters));
    if (*policy == authGetPolicy(AUTH_GET_DEVICE_POLICY))
        return;
    if (char type[AUTH_SETTING_SIZE] = "";
        authGetConfig("authset", type) == 0 && matchesWord(type, "fcap", Match::AnyCase))
        return set.reject(libraryError(MOX_FAILED, "DH-CHAP not configured"));
    applyPolicy(set, AUTH_SET_DEVICE_POLICY, *policy, "Failed to set device Authentication Policy");
}

constexpr PropertyRule<SettingsGet, SettingsSet> rules[] = {
    {AUTHUTIL_AUTHTYPE, [](SettingsGet& get) { get.word(wordOfValue(types, get.from.types)); }, setType},
    {AUTHUTIL_AUTHHASHTYPE, [](SettingsGet& get) { get.word(wordOfValue(hashes, get.from.hashes)); }, setHash},
    {AUTHUTIL_DHGROUP, [](SettingsGet& get) { get.word(wordOfValue(groups, get.from.groups)); }, setGroup},
    {AUTHUTIL_SWITCHAUTHPOLICY,
     [](SettingsGet& get) { get.word(wordOfValue(authPolicystring, get.from.switchPolicy)); }, setSwitchPolicy},
    {AUTHUTIL_DEVICEAUTHPOLICY,
     [](SettingsGet& get) { get.word(wordOfValue(authPolicystring, get.from.devicePolicy)); }, setDevicePolicy},
};

} // namespace

MOX_Result mox::mox_GetAuthUtilInstances(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    Settings settings;
    if (const auto error = mox_GetAuthUtilShow(settings))
        refuseSaying({session, *instance, MOX_OP_GET}, *error, "Unable to get authutil information.");
    return fillFrom(session, *instance, settings, rules);
}

MOX_Result mox::mox_EnumerateAuthUtilInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    Settings settings;
    if (const auto error = mox_GetAuthUtilShow(settings))
        return list.error(*error);
    list.add(settings, rules);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_SetAuthUtilInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    SettingsSet set(session, *instance);
    return setProperties(set, rules);
}
