// Zorvant_SecAuthSecret: the DH-CHAP secrets that the switch shares with its peers.
#include "core/kit/enumeration.h"
#include "platform/system/child.h"
#include "providers/identity/fcsp/classes.h"
#include "providers/identity/fcsp/fcsp.h"

using namespace mox;

namespace {

const auto& keyId = ZORVANT_SECAUTHSECRET_SYSTEMNAME_ID;
const auto& peerId = ZORVANT_SECAUTHSECRET_SWITCHWWN_ID;

constexpr size_t longestPeer = 79;
constexpr size_t longestNewSecret = 79;
constexpr size_t longestChangedSecret = 255;

// Fills in the domain and name of a peer: a switch of this fabric, one of an edge fabric, or an unknown one.
void mox_FillSecAuthSecretInstance(MOX_Session* session, MOX_Instance& object, const std::string& peer)
{
    const auto wwn = parseWwn(peer);
    if (!wwn)
        return addObjectError(session, object, invalidValue("Failed to parse switchwwn"));
    const AuthPeerSwitch found(*wwn);
    set(session, object, ZORVANT_SECAUTHSECRET_DOMAINID_ID, found.domain < 0 ? found.edgeDomain : found.domain);
    set(session, object, ZORVANT_SECAUTHSECRET_SWITCHNAME_ID, found.name.value_or("Unknown"));
}

std::string checkedPeer(const ObjectRequest& request, std::string_view peer)
{
    if (!isPlainArgument(peer, longestPeer))
        request.refuse(invalidValue(invalidParameters));
    return std::string(peer);
}

// A new peer is given by its WWN, name or domain id. If the request has several of them, the last one counts.
std::string newPeer(const ObjectRequest& request)
{
    std::string peer;
    for (const auto& given : request.instance.properties) {
        const int32_t index = given->id->index;
        if (index == SECAUTHSECRET_DOMAINID)
            peer = std::to_string(integerOf(*given));
        else if ((index == SECAUTHSECRET_SWITCHWWN || index == SECAUTHSECRET_SWITCHNAME) && !textOf(*given).empty())
            peer = textOf(*given);
    }
    if (peer.empty())
        request.refuse(invalidValue("switchwwn or domainid or switchname required for createinstance"));
    return checkedPeer(request, peer);
}

// Points to the texts of the request's properties.
struct Secrets {
    const char* peer;
    const char* local;
};

Secrets secretsOf(const ObjectRequest& request, size_t longest, const char* missing)
{
    const auto peer = findText(request.instance, ZORVANT_SECAUTHSECRET_PEERSECRET_ID).value_or("");
    const auto local = findText(request.instance, ZORVANT_SECAUTHSECRET_LOCALSECRET_ID).value_or("");
    if (peer.empty() || local.empty())
        request.refuse(invalidValue(missing));
    if (peer.size() > longest || local.size() > longest)
        request.refuse(invalidValue(invalidParameters));
    return {peer.data(), local.data()};
}

void store(const ObjectRequest& request, const std::string& peer, const Secrets& secrets)
{
    if (const int code = authApiSecretSet(peer.c_str(), secrets.peer, secrets.local); code != 0)
        request.refuse(authSecretError(code, "authApiSecretSet call failed"));
}

int requiredPolicy(const ObjectRequest& request, AuthCommand command)
{
    const int policy = authGetPolicy(command);
    if (!isAuthPolicy(policy))
        request.refuse(authSecretError(policy, "authGetPolicy call failed"));
    return policy;
}

bool policiesNeedSecrets(const ObjectRequest& request)
{
    if (requiredPolicy(request, AUTH_GET_DEVICE_POLICY) == AUTH_ON)
        return true;
    const int policy = requiredPolicy(request, AUTH_GET_SWITCH_POLICY);
    return policy == AUTH_ACTIVE || policy == AUTH_ON;
}

} // namespace

MOX_Result mox::mox_EnumerateSecAuthSecretInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                    MOX_InstanceList* out)
{
    const auto wwn = switchWwn();
    ListBuilder list(session, id, wwn.data(), out);
    int count = 0;
    const Allocated<AuthPeer> peers(authApiSecretGet(&count));
    if (count < 0 || (count > 0 && !peers))
        return list.error(securityError(std::min(count, -1), "authApiSecretGet call failed"),
                          MOX_OP_ENUMERATE_INSTANCES);
    const auto name = systemName();
    for (const auto& entry : std::span(peers.get(), count)) {
        const std::string peer(textOfField(entry.wwn));
        auto& object = list.add();
        set(session, object, keyId, name);
        set(session, object, peerId, peer);
        mox_FillSecAuthSecretInstance(session, object, peer);
    }
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_CreateSecAuthSecretInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    checkSystemName(request, keyId, MOX_INVALID_PARAMETER, "Missing SystemName property");
    const auto peer = newPeer(request);
    const auto secrets = secretsOf(request, longestNewSecret, "switch or peer or local secret key is missing");
    if (hasSecrets(request, peer))
        request.refuse(authSecretError(1, "Secret key is already present for this switch"));
    store(request, peer, secrets);
    return success();
}

MOX_Result mox::mox_SetSecAuthSecretInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    checkSystemName(request, keyId);
    const auto peer = checkedPeer(request, request.requiredText(peerId, "Missing key property: SwitchWwn"));
    const auto secrets = secretsOf(request, longestChangedSecret, "Both peer and local secret key should be present");
    if (!hasSecrets(request, peer))
        request.refuse(securityError(-1, "Secret key does not exists"));
    store(request, peer, secrets);
    return success();
}

MOX_Result mox::mox_DeleteSecAuthSecretInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    checkSystemName(request, keyId, MOX_INVALID_PARAMETER, "Missing SYSTEMNAME property");
    const auto given = findText(*instance, peerId);
    if (!given)
        request.refuse(invalidValue("Missing SWITCHWWN property"));
    const auto peer = checkedPeer(request, *given);
    if (policiesNeedSecrets(request))
        request.refuse(
            invalidValue("Device/Switch authentication policy should be disabled before removing any secret key"));
    if (const int code = authApiSecretRemove(peer.starts_with('*') ? nullptr : peer.c_str()); code != 0)
        request.refuse(authSecretError(code, "authApiSecretRemove call failed"));
    return success();
}
