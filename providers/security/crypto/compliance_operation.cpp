// Applies a single option without a template: runs self-tests or zeroizes keys on demand.
#include "providers/security/crypto/classes.h"

#include "core/kit/method_objects.h"
#include "core/kit/refusals.h"
#include "platform/system/caller.h"
#include "platform/text/values.h"
#include "providers/security/crypto/options.h"
#include "providers/security/crypto/store.h"
#include "providers/security/crypto/template_file.h"
#include "providers/security/crypto_commands.h"
#include "tarix/crypto.h"

const ComplianceAction optLookUp[25] = {
    {"self-test-all", "SelfTests", "all"},
    {"self-test-default", "SelfTests", "default"},
    {"self-test-dh", "SelfTests", "DH"},
    {"self-test-drbg", "SelfTests", "DRBG"},
    {"self-test-aes", "SelfTests", "AES"},
    {"self-test-aes-gcm", "SelfTests", "AES_GCM"},
    {"self-test-rsa", "SelfTests", "RSA"},
    {"self-test-rsa2048-sha256", "SelfTests", "RSA2048_SHA256"},
    {"self-test-des", "SelfTests", "DES"},
    {"self-test-dsa", "SelfTests", "DSA"},
    {"self-test-sha1", "SelfTests", "SHA1"},
    {"self-test-sha256", "SelfTests", "SHA256"},
    {"self-test-sha384", "SelfTests", "SHA384"},
    {"self-test-sha512", "SelfTests", "SHA512"},
    {"self-test-hmac-sha1", "SelfTests", "HMAC_SHA1"},
    {"self-test-hmac-sha224", "SelfTests", "HMAC_SHA224"},
    {"self-test-hmac-sha256", "SelfTests", "HMAC_SHA256"},
    {"self-test-hmac-sha384", "SelfTests", "HMAC_SHA384"},
    {"self-test-hmac-sha512", "SelfTests", "HMAC_SHA512"},
    {"self-test-sha3", "SelfTests", "SHA3"},
    {"self-test-ecdsa", "SelfTests", "ECDSA"},
    {"self-test-ecdh", "SelfTests", "ECDH"},
    {"crypto-integrity-test", "CryptoIntegrityTest", "yes"},
    {"zeroize", "Zeroize", "yes"},
    {"zeroize-extension", "ZeroizeExtn", "yes"},
};

namespace mox {
namespace {

constexpr int32_t notificationFailed = -18;

int32_t changeOption(const char* groupName, const char* optionName, const char* value)
{
    const int32_t option = IS_OPT_VALID(groupName, optionName);
    if (option < 0 || !value)
        return -1;
    const int32_t place = IS_GRP_VALID(groupName);
    Template change;
    change.set(place, option, trimbuffer(value));
    if (std::vector<std::string> ignored; !cryptoCfgValidateData(change.groups.data(), ignored))
        return -1;
    if (notifyHttpsOfChange() != 0)
        return notificationFailed;
    auto& group = change.groups[place];
    return group.apply(&group, nullptr) == 0 ? 0 : -1;
}

void runAction(const ObjectRequest& request)
{
    refuseOtherProperties(request, {SECURITYCOMPLIANCEOPERATION_SECURITYCOMPLIANCEACTION});
    const auto action = findText(request.instance, ZORVANT_SECURITYCOMPLIANCEOPERATION_SECURITYCOMPLIANCEACTION_ID);
    const auto* asked = std::ranges::find(optLookUp, action.value_or(""), &ComplianceAction::action);
    if (asked == std::end(optLookUp))
        request.refuse(MOX_INVALID_PARAMETER, "Invalid parameter in input request");
    if (IsFipsSupportedFCIPSwitch("Compliance") != 0 && asked->option == std::string_view("ZeroizeExtn"))
        request.refuse(MOX_NOT_SUPPORTED, "This operation is not supported on this platform");
    const CallerEnvironment caller(*request.session);
    if (changeOption("Compliance", asked->option, asked->value) != 0)
        request.refuse(MOX_INVALID_PARAMETER, "Error in configuring Security Compliance parameter");
}

constexpr MethodObjects inputs{.className = "Zorvant_securityComplianceOperation",
                               .foreignText = "Not an instance of Zorvant_securityComplianceOperation class",
                               .foreignOpcode = MOX_OP_EXTRINSIC,
                               .ifNull = IfNull::Stop,
                               .opcode = MOX_OP_SET};

} // namespace
} // namespace mox

using namespace mox;

int32_t cryptoCfgChange(char* group, char* option, char* value)
{
    const int32_t result = orMinusOne([&] { return changeOption(group, option, value); });
    for (char* text : {group, option, value})
        free(text);
    return result;
}

MOX_Result mox_SecurityComplianceOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    return guarded([&] {
        if (!session || !operation)
            return failure(MOX_INVALID_PARAMETER);
        if (operation->objects.count != 1)
            return failure(MOX_INVALID_PARAMETER, "Invalid number of input list");
        forEachInput(session, operation, inputs, runAction);
        return success();
    });
}
