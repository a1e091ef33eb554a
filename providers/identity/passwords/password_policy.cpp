// Zorvant_PasswdCfg: the password policy of the whole switch.
#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "platform/text/words.h"
#include "providers/identity/passwords/classes.h"
#include "providers/identity/passwords/policy.h"

using namespace mox;

namespace {

// The properties that are numbers in the policy record.
constexpr struct {
    int32_t index;
    int32_t SecPwdCfg::*word;
} fields[] = {
    {PASSWDCFG_MINLENGTH, &SecPwdCfg::minLength},
    {PASSWDCFG_CHARSET, &SecPwdCfg::charSet},
    {PASSWDCFG_USERNAMEALLOWED, &SecPwdCfg::userNameAllowed},
    {PASSWDCFG_MINLOWERCASECHARACTER, &SecPwdCfg::minLowerCase},
    {PASSWDCFG_MINUPPERCASECHARACTER, &SecPwdCfg::minUpperCase},
    {PASSWDCFG_MINNUMERICCHARACTER, &SecPwdCfg::minDigits},
    {PASSWDCFG_MINSPECIALCHARACTER, &SecPwdCfg::minSpecial},
    {PASSWDCFG_PASTPASSWORDHISTORY, &SecPwdCfg::history},
    {PASSWDCFG_MINPASSWORDAGE, &SecPwdCfg::minAge},
    {PASSWDCFG_MAXPASSWORDAGE, &SecPwdCfg::maxAge},
    {PASSWDCFG_WARNONEXPIRE, &SecPwdCfg::warning},
    {PASSWDCFG_LOCKOUTTHRESHOLD, &SecPwdCfg::lockOutThreshold},
    {PASSWDCFG_LOCKOUTDURATION, &SecPwdCfg::lockOutDuration},
    {PASSWDCFG_ADMINLOCKOUTENABLED, &SecPwdCfg::adminLockOut},
    {PASSWDCFG_ADMINLOCKOUTCONSOLEACCESSENABLED, &SecPwdCfg::adminLockOutConsole},
    {PASSWDCFG_REPEATCHARACTERLIMIT, &SecPwdCfg::repeatLimit},
    {PASSWDCFG_SEQUENCECHARACTERLIMIT, &SecPwdCfg::sequenceLimit},
    {PASSWDCFG_PASSWDCONFIGACTIVATED, &SecPwdCfg::changed},
    {PASSWDCFG_REVERSEUSERNAMEALLOWED, &SecPwdCfg::reverseUserNameAllowed},
    {PASSWDCFG_EXPIREACTIVATED, &SecPwdCfg::expire},
    {PASSWDCFG_MINDIFF, &SecPwdCfg::minDifference},
};

// ---- Reading

class StoredPolicy {
public:
    StoredPolicy() : code(secPwdHashCfgGet(&hash))
    {
        if (code == 0)
            code = secPwdCfgGetAll(&policy);
    }
    ~StoredPolicy() { free(hash.type); }
    StoredPolicy(const StoredPolicy&) = delete;
    StoredPolicy& operator=(const StoredPolicy&) = delete;

    SecPwdHashCfg hash{};
    SecPwdCfg policy{};
    int code;
};

void fillProperty(GetFrom<StoredPolicy>& get)
{
    const auto& [hash, policy, code] = get.from;
    const int32_t index = get.descriptor().index;
    if (index == PASSWDCFG_PASSWDCFGACTION || index == PASSWDCFG_EXPIREACTIVATED ||
        (index == PASSWDCFG_ADMINLOCKOUTCONSOLEACCESSENABLED && !policy.adminLockOut)) {
        get.unsupported();
    } else if (index == PASSWDCFG_HASHTYPE) {
        get.word(hash.type);
    } else if (index == PASSWDCFG_MANUALHASHCHANGE) {
        get.value(hash.manual != 0);
    } else if (const auto* field = findRule(fields, index)) {
        const int32_t word = policy.*field->word;
        get.value(propertyType(get.descriptor().type).kind == ValueKind::Boolean ? word != 0 : word);
    }
}

void mox_fillPasswdCfgInstance(MOX_Session* session, MOX_Instance& instance, const StoredPolicy& stored)
{
    GetFrom get(session, instance, stored);
    for (const auto& property : instance.properties) {
        get.property = property.get();
        fillProperty(get);
    }
}

// ---- Changes

// Puts the request's values in place of the stored ones.
void setPwdCfg(const MOX_Instance& instance, SecPwdCfg& policy)
{
    for (const auto& given : instance.properties) {
        const auto* field = findRule(fields, given->id->index);
        if (!field)
            fail(MOX_INVALID_PARAMETER, "incorrect parameter passed");
        policy.*field->word = policyWord(*given);
        if (field->index == PASSWDCFG_EXPIREACTIVATED && !policy.expire)
            fail(MOX_NOT_SUPPORTED, "Deactivation Not Allowed");
    }
    const auto console = findInteger(instance, ZORVANT_PASSWDCFG_ADMINLOCKOUTCONSOLEACCESSENABLED_ID);
    if (console.value_or(0) && !policy.adminLockOut)
        fail(MOX_INVALID_PARAMETER,
             "admin-lock-out-console-access-enabled can not be true when admin-lock-out-enabled is false");
    if (!console && findInteger(instance, ZORVANT_PASSWDCFG_ADMINLOCKOUTENABLED_ID) == 0)
        policy.adminLockOutConsole = 0;
}

// Each of the following functions returns 0, or the platform's code.

int changePolicy(const ObjectRequest& request)
{
    const WithoutValuesAsRead edited(request, {&ZORVANT_PASSWDCFG_HASHTYPE_ID, &ZORVANT_PASSWDCFG_MANUALHASHCHANGE_ID,
                                               &ZORVANT_PASSWDCFG_EXPIREACTIVATED_ID});
    if (find(request.instance, ZORVANT_PASSWDCFG_HASHTYPE_ID) ||
        find(request.instance, ZORVANT_PASSWDCFG_MANUALHASHCHANGE_ID))
        request.refuse(invalidValue(extraParameters));
    SecPwdCfg policy{};
    if (const int code = secPwdCfgGetAll(&policy); code != 0)
        return code;
    setPwdCfg(request.instance, policy);
    return secPwdCfgSet(&policy, 0, 0);
}

int changeHash(const ObjectRequest& request)
{
    refuseOtherProperties(request, {PASSWDCFG_PASSWDCFGACTION, PASSWDCFG_HASHTYPE, PASSWDCFG_MANUALHASHCHANGE});
    const auto given = findText(request.instance, ZORVANT_PASSWDCFG_HASHTYPE_ID);
    if (!given)
        request.refuse(invalidValue("Missing hash type property: hash-type"));
    std::string type(*given);
    if (type != "md5" && type != "sha256" && type != "sha512")
        return SEC_PWD_BAD_HASH;
    const bool isManual = findInteger(request.instance, ZORVANT_PASSWDCFG_MANUALHASHCHANGE_ID).value_or(0);
    const SecPwdHashCfg hash{type.data(), isManual};
    return std::min(secPwdHashCfgSet(&hash), 0);
}

int restoreDefaults(const ObjectRequest& request)
{
    refuseOtherProperties(request, {PASSWDCFG_PASSWDCFGACTION});
    const int code = secPwdCfgSetDefault();
    return code == SEC_PWD_DEFAULT_ALREADY ? 0 : std::min(code, 0);
}

int deleteUserPolicies(const ObjectRequest& request)
{
    refuseOtherProperties(request, {PASSWDCFG_PASSWDCFGACTION});
    const SecPwdCfg everybody{};
    const int code = secUserPwdCfgDeleteAll(&everybody, 0, 0);
    return code == SEC_PWD_NO_USER_POLICIES ? 0 : code;
}

constexpr Word<int (*)(const ObjectRequest&)> actions[] = {
    {"hash-config", changeHash},
    {"default", restoreDefaults},
    {"delete-all", deleteUserPolicies},
};

} // namespace

MOX_Result mox::mox_GetpasswdCfgInstances(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const StoredPolicy stored;
    if (stored.code != 0)
        addOperationError(session, *instance, MOX_OP_GET, policyError(stored.code));
    else
        mox_fillPasswdCfgInstance(session, *instance, stored);
    return success();
}

MOX_Result mox::mox_EnumeratepasswdCfgInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const StoredPolicy stored;
    if (stored.code != 0) {
        const auto text = format("Password configuration failed: %s", policyMessage(stored.code).c_str());
        return list.error(securityError(stored.code, text), MOX_OP_ENUMERATE_INSTANCES);
    }
    mox_fillPasswdCfgInstance(session, list.add(), stored);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_SetpasswdCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const WithoutValuesAsRead edited(request, {&ZORVANT_PASSWDCFG_PASSWDCFGACTION_ID});
    const auto name = findText(*instance, ZORVANT_PASSWDCFG_PASSWDCFGACTION_ID);
    const auto action = name ? valueOfWord(actions, *name).value_or(nullptr) : changePolicy;
    if (!action)
        request.refuse(invalidValue("Invalid action parameter"));
    if (const int code = action(request); code != 0)
        request.refuse(policyError(code));
    return success();
}
