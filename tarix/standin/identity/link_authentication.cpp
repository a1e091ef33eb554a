#include "tarix/standin/identity/link_authentication.h"

#include <cstring>

#include "platform/text/comma_lists.h"
#include "tarix/standin/call.h"
#include "tarix/standin/daemons.h"
#include "tarix/standin/events.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/files.h"
#include "tarix/port_config.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/switch/settings.h"
#include "tarix/switch.h"

using namespace tarix;

namespace {

enum Code : int {
    badValue = -3,
    unknownPeer = -4,
    badSecret = -5,
    sameSecrets = -6,
    noSecrets = -7,
    noCredentials = -11
};

LinkAuthentication& current()
{
    return servedSwitch().part<LinkAuthentication>();
}

// ---- Settings

struct Setting {
    std::string_view name;
    std::string LinkAuthentication::*value;
    std::vector<std::string_view> choices; // the first one is all of them together
};

const Setting* findSetting(std::string_view name)
{
    static const auto& settings = *new std::vector<Setting>{
        {"authset", &LinkAuthentication::types, {"fcap,dhchap", "fcap", "dhchap"}},
        {"hashset", &LinkAuthentication::hashes, {"sha256,sha1,md5", "sha256", "sha1", "md5", "sha1,md5"}},
        {"groupset", &LinkAuthentication::groups, {"0,1,2,3,4", "0", "1", "2", "3", "4"}},
    };
    const auto found = std::ranges::find(settings, name, &Setting::name);
    return found != settings.end() ? &*found : nullptr;
}

void writeSettings(const LogicalSwitch& owner)
{
    const auto& state = owner.part<LinkAuthentication>();
    writeFile("/etc/tarix/authutil." + std::to_string(owner.number) + ".conf",
              "switch " + state.types + ' ' + state.hashes + ' ' + state.groups + '\n');
}

// Returns 0, or the code for the credentials that the configured protocols lack.
int missingCredentials(const LinkAuthentication& state)
{
    if (state.types == "fcap")
        return state.hasCertificate ? 0 : AUTH_NO_CERTIFICATE;
    if (state.types == "dhchap")
        return state.secrets.empty() ? AUTH_NO_SECRET : 0;
    return state.hasCertificate || !state.secrets.empty() ? 0 : noCredentials;
}

bool isEnforced(int policy)
{
    return policy == AUTH_ACTIVE || policy == AUTH_ON;
}

int change(const char* name, std::string_view value)
{
    const auto* setting = findSetting(name);
    if (setting && (value == "all" || value == "*"))
        value = setting->choices[0];
    if (!setting || !std::ranges::count(setting->choices, value) || !currentSwitch())
        return badValue;
    LinkAuthentication changed = current();
    changed.*setting->value = value;
    if (changed.types == "fcap" && changed.hashes == "md5")
        return AUTH_FCAP_WITH_MD5;
    if (changed.types != current().types && isEnforced(changed.switchPolicy) && missingCredentials(changed) != 0)
        return changed.types == "fcap" ? AUTH_TYPE_NEEDS_CERTIFICATE : AUTH_TYPE_NEEDS_SECRET;
    current() = changed;
    writeSettings(*currentSwitch());
    return 0;
}

int policyOf(int command)
{
    return command == AUTH_GET_SWITCH_POLICY   ? current().switchPolicy
           : command == AUTH_GET_DEVICE_POLICY ? current().devicePolicy
                                               : badValue;
}

// ---- Secrets

std::optional<Wwn> findPeer(const char* text)
{
    if (Wwn wwn; wwnscanf(text, wwn.data()) >= 0)
        return wwn;
    if (currentSwitch())
        for (const auto& [domain, other] : currentSwitch()->part<Fabric>().switches)
            if (other.name == text || std::to_string(domain) == text)
                return other.wwn;
    return std::nullopt;
}

// ---- The rest of the switch

// Part of the model. No files are written before the preset has been built.
struct PresetIsBuilt {
    bool value = false;
};

const PresetShare share(Stage::Late, [](Preset) {
    const LogicalSwitch& first = model().switches.begin()->second;
    if (const auto& others = first.part<Fabric>().switches; !others.empty())
        first.part<LinkAuthentication>().secrets[others.begin()->second.wwn] = {"peer-Pass1", "local-Pass1"};
    model().part<PresetIsBuilt>().value = true;
});

const Listener<FilesInstalled> installed([](const FilesInstalled&) {
    for (const auto& [number, each] : model().switches)
        writeSettings(each);
});

const Listener<SwitchCreated> created([](const SwitchCreated& event) {
    if (model().part<PresetIsBuilt>().value)
        writeSettings(event.logicalSwitch);
});

const DaemonAnswer policies("authdlr", AUTH_MESSAGE, [](const IpcRequest& request) -> std::optional<std::string> {
    auto reply = words({policyOf(wordOf(request.data, 0))});
    reply.resize(AUTH_REPLY_SIZE);
    return reply;
});

} // namespace

const char* const authPolicyString[AUTH_POLICIES] = {"PASSIVE", "ACTIVE", "ON", "OFF"};

const char* authPolMapError(int code)
{
    switch (code) {
    case badValue:
        return "The value is not valid";
    case AUTH_FCAP_WITH_MD5:
        return "FCAP cannot be used with MD5";
    case AUTH_NO_SECRET:
    case AUTH_NO_CERTIFICATE:
    case AUTH_TYPE_NEEDS_SECRET:
    case AUTH_TYPE_NEEDS_CERTIFICATE:
    case noCredentials:
        return "The secrets or the certificate that the protocol needs are missing";
    default:
        return nullptr;
    }
}

const char* authSecMapError(int code)
{
    switch (code) {
    case unknownPeer:
        return "The peer is not known";
    case badSecret:
        return "A secret must have 8 to 40 characters";
    case sameSecrets:
        return "The two secrets must differ";
    case noSecrets:
        return "The peer has no secrets";
    default:
        return nullptr;
    }
}

int authGetPolicy(int command)
{
    const Call call(__func__);
    return call.fails ? call.code : policyOf(command);
}

int authSetPolicy(int command, int policy)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (policy < 0 || policy >= AUTH_POLICIES)
        return badValue;
    if (const int code = isEnforced(policy) ? missingCredentials(current()) : 0)
        return code;
    (command == AUTH_SET_SWITCH_POLICY ? current().switchPolicy : current().devicePolicy) = policy;
    return 0;
}

int authPolicyUtil(const void* request, void*)
{
    constexpr size_t headSize = 12;
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const std::string head(static_cast<const char*>(request), headSize);
    if (wordOf(head, 0) != AUTH_START)
        return policyOf(wordOf(head, 0));
    auto& started = current().startedPorts = {};
    const auto* listed = static_cast<const uint8_t*>(request) + headSize;
    for (uint32_t i = 0; i < wordOf(head, 2); i++)
        started.push_back(listed[2 * i] << 8 | listed[2 * i + 1]);
    if (wordOf(head, 1) == AUTH_ALL_PORTS)
        for (const auto& [number, port] : model().ports)
            if (ownerOf(number) == environment().logicalSwitch &&
                model().records.ports[number].kind & PortRecord::E_PORT)
                started.push_back(number);
    return 0;
}

int authReAuthenticate(const char* ports, char message[AUTH_MESSAGE_ROOM], int)
{
    const Call call(__func__);
    if (call.fails || !*ports)
        return call.fails ? call.code : badValue;
    std::map<std::string, int> named;
    std::vector<int> started;
    const bool all = strcmp(ports, "allE") == 0;
    for (const auto& [number, port] : model().ports) {
        if (ownerOf(number) != environment().logicalSwitch)
            continue;
        named[(port.slot ? std::to_string(port.slot) + '/' : "") + std::to_string(port.portInSlot)] = number;
        if (all && model().records.ports[number].kind & PortRecord::E_PORT)
            started.push_back(number);
    }
    for (const std::string& name : mox::splitList(all ? "" : ports)) {
        if (!named.contains(name)) {
            snprintf(message, AUTH_MESSAGE_ROOM, "Port %s is not a port of this switch", name.c_str());
            return badValue;
        }
        started.push_back(named.at(name));
    }
    current().startedPorts = started;
    return 0;
}

int authIsCertKeyPresent()
{
    const Call call(__func__);
    return call.fails ? call.code : missingCredentials(current());
}

int authIsStandbyHAVersionCompatible()
{
    const Call call(__func__);
    return call.code;
}

int isSwitchEncryptionConfigured(int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return std::ranges::any_of(model().ports, [](const auto& entry) {
        const auto& [word, mask] = PortConfig::encryption;
        return ownerOf(entry.first) == environment().logicalSwitch && entry.second.configuration[word] & mask;
    });
}

int authUtilStart(const char* const setting[2])
{
    const Call call(__func__);
    return call.fails ? call.code : change(setting[0], setting[1]);
}

int authApiSet(const char* const setting[2])
{
    const Call call(__func__);
    return call.fails ? call.code : change(setting[0], setting[1]);
}

int authGetConfig(const char* name, char value[AUTH_SETTING_SIZE])
{
    const Call call(__func__);
    const auto* setting = findSetting(name);
    if (call.fails || !setting)
        return call.fails ? call.code : badValue;
    snprintf(value, AUTH_SETTING_SIZE, "%s", (current().*setting->value).c_str());
    return 0;
}

int authApiGetConfig(char types[AUTH_SETTING_SIZE], char hashes[AUTH_SETTING_SIZE], char groups[AUTH_SETTING_SIZE])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    snprintf(types, AUTH_SETTING_SIZE, "%s", current().types.c_str());
    snprintf(hashes, AUTH_SETTING_SIZE, "%s", current().hashes.c_str());
    snprintf(groups, AUTH_SETTING_SIZE, "%s", current().groups.c_str());
    return 0;
}

AuthPeer* authApiSecretGet(int* count)
{
    const Call call(__func__);
    *count = call.code;
    if (call.fails)
        return nullptr;
    auto* peers = static_cast<AuthPeer*>(calloc(current().secrets.size() + 1, sizeof(AuthPeer)));
    for (const auto& [wwn, secrets] : current().secrets)
        wwnfmt_r(wwn.data(), peers[(*count)++].wwn, sizeof peers->wwn);
    return peers;
}

int authApiIsSecPresent(const char* peer)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto wwn = findPeer(peer);
    return wwn ? int(current().secrets.contains(*wwn)) : unknownPeer;
}

int authApiSecretSet(const char* peer, const char* peerSecret, const char* localSecret)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto wwn = findPeer(peer);
    if (!wwn)
        return unknownPeer;
    for (const char* secret : {peerSecret, localSecret})
        if (strlen(secret) < 8 || strlen(secret) > 40)
            return badSecret;
    if (strcmp(peerSecret, localSecret) == 0)
        return sameSecrets;
    current().secrets[*wwn] = {peerSecret, localSecret};
    return 0;
}

int authApiSecretRemove(const char* peer)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!peer) {
        current().secrets.clear();
        return 0;
    }
    const auto wwn = findPeer(peer);
    return !wwn ? unknownPeer : current().secrets.erase(*wwn) ? 0 : noSecrets;
}
