// The DH-CHAP secrets of peers, which can be set and removed but are never shown.
#include "core/kit/enumeration.h"
#include "core/kit/method_objects.h"
#include "platform/text/base64.h"
#include "providers/identity/fcsp/classes.h"
#include "providers/identity/fcsp/fcsp.h"

using namespace mox;

namespace {

constexpr int shortestSecret = 12;
constexpr int longestSecret = 40;

// A secret, decoded from Base64 and wiped at the end. It is empty if it cannot be decoded. A NUL may end it.
class Secret {
public:
    explicit Secret(std::string_view encoded) : bytes(isBase64(encoded) ? base64Decode(encoded) : std::nullopt)
    {
        while (bytes && bytes->ends_with('\0'))
            bytes->pop_back();
    }
    ~Secret()
    {
        if (bytes)
            explicit_bzero(bytes->data(), bytes->size());
    }
    Secret(const Secret&) = delete;
    Secret& operator=(const Secret&) = delete;

    const char* text() const { return bytes ? bytes->c_str() : ""; }
    bool fits() const { return strlen(text()) >= shortestSecret && strlen(text()) <= longestSecret; }
    bool isWhole() const { return !bytes || bytes->find('\0') == bytes->npos; }

private:
    std::optional<std::string> bytes;
};

void setSecrets(const ObjectRequest& request, const std::string& member)
{
    const auto peerText = findText(request.instance, ZORVANT_SECURITYAUTHSECRETOPERATION_PEER_SECRET_ID).value_or("");
    const auto localText = findText(request.instance, ZORVANT_SECURITYAUTHSECRETOPERATION_LOCAL_SECRET_ID).value_or("");
    if (peerText.empty() || localText.empty())
        request.refuse(MOX_INVALID_PARAMETER, "Both peer and local secret key should be present");
    const Secret peer(peerText);
    const Secret local(localText);
    if (!peer.fits() || !local.fits())
        request.refuse(MOX_INVALID_PARAMETER,
                       format("Secret keys must be a minimum of %d characters and maximum of %d characters.",
                              shortestSecret, longestSecret));
    if (!peer.isWhole() || !local.isWhole()) // the security library would store only its beginning
        request.refuse(MOX_INVALID_PARAMETER, invalidParameters);

    if (hasSecrets(request, member))
        request.refuse(securityError(1, "Secret key Already exists"));
    if (const int code = authApiSecretSet(member.c_str(), peer.text(), local.text()))
        request.refuse(authSecretError(code, "authApiSecretSet call failed"));
}

void removeSecrets(const ObjectRequest& request, const std::string& member)
{
    const int devicePolicy = authGetPolicy(AUTH_GET_DEVICE_POLICY);
    const int switchPolicy = authGetPolicy(AUTH_GET_SWITCH_POLICY);
    for (const int policy : {devicePolicy, switchPolicy}) {
        if (!isAuthPolicy(policy))
            request.refuse(authPolicyError(policy, "authGetPolicy call failed"));
    }
    if (devicePolicy == AUTH_ON || switchPolicy == AUTH_ACTIVE || switchPolicy == AUTH_ON)
        request.refuse(MOX_INVALID_PARAMETER,
                       "Device/Switch authentication policy should be disabled before removing any secret key");
    if (const int code = authApiSecretRemove(member.starts_with('*') ? nullptr : member.c_str()))
        refuseAs(request, MOX_OP_DELETE, authSecretError(code, "authApiSecretRemove call failed"));
}

void changeSecrets(const ObjectRequest& request)
{
    const auto action = findText(request.instance, ZORVANT_SECURITYAUTHSECRETOPERATION_ACTION_ID);
    if (!action)
        refuseObject(request, MOX_FAILED, "Error: The 'action' input value is missing");
    if (action->empty())
        refuseObject(request, MOX_FAILED, "Error: An empty 'action' input value was specified.");
    if (action != "set" && action != "remove")
        request.refuse(
            MOX_INVALID_PARAMETER,
            format("The authentication-secret-parameters action '%s' is not supported.", std::string(*action).c_str()));
    const std::string member(
        request.requiredText(ZORVANT_SECURITYAUTHSECRETOPERATION_MEMBER_ID, "Missing key property: Member"));
    if (action == "set")
        setSecrets(request, member);
    else
        removeSecrets(request, member);
}

void mox_FillAuthSecretInstance(MOX_Session* session, MOX_Instance& object, const std::string& peer)
{
    setIfAsked(object, ZORVANT_SECURITYAUTHSECRETSHOW_SWITCH_WWN_ID, peer);
    Wwn wwn{};
    if (wwnscanf(peer.c_str(), wwn.data()) < 0)
        return addObjectError(session, object, libraryError(MOX_INVALID_PARAMETER, "Failed to parse switchwwn"));
    const AuthPeerSwitch found(wwn);
    const int domain = found.domain;
    setIfAsked(object, ZORVANT_SECURITYAUTHSECRETSHOW_SWITCH_WWN_ID, peer, domain > 0);
    setIfAsked(object, ZORVANT_SECURITYAUTHSECRETSHOW_DOMAIN_ID_ID, domain, domain > 0);
    setIfAsked(object, ZORVANT_SECURITYAUTHSECRETSHOW_SWITCH_NAME_ID, found.name.value_or(""), found.name.has_value());
    setIfAsked(object, ZORVANT_SECURITYAUTHSECRETSHOW_DEVICE_WWN_ID, peer, domain < 0);
}

} // namespace

MOX_Result mox::mox_AuthSecretOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    constexpr auto inputs =
        eachOf("Zorvant_securityAuthSecretOperation", "Not an instance of Zorvant_securityAuthSecretOperation class");
    forEachInput(session, operation, inputs, changeSecrets);
    return success();
}

MOX_Result mox::mox_EnumerateAuthSecretInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                 MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    int count = 0;
    const Allocated<AuthPeer> peers(authApiSecretGet(&count));
    if (count < 0 || (count > 0 && !peers))
        return list.error(libraryError(MOX_NOT_FOUND, "authApiSecretGet call failed"),
                          MOX_OP_ENUMERATE_SELECTED_INSTANCES);
    for (const auto& peer : std::span(peers.get(), count))
        mox_FillAuthSecretInstance(session, list.add(), std::string(textOfField(peer.wwn)));
    return list.finish(IfNone::NullList);
}
