// Zorvant_UserPasswdCfg: the ageing of single accounts' passwords.
#include <map>

#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/switch/configuration.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "platform/text/values.h"
#include "providers/identity/local_account.h"
#include "providers/identity/passwords/classes.h"
#include "providers/identity/passwords/policy.h"
#include "tarix/config.h"

using namespace mox;

namespace {

const auto& nameId = ZORVANT_USERPASSWDCFG_PASSWDCFGUSERNAME_ID;

constexpr char missingKey[] = "Missing key property: user-name";
constexpr char missingNameKey[] = "Missing user name key property: user-name";

struct Age {
    const MOX_PropertyDesc& id;
    int32_t SecPwdCfg::*word;
};
constexpr Age ages[] = {
    {ZORVANT_USERPASSWDCFG_MINPASSWORDAGE_ID, &SecPwdCfg::minAge},
    {ZORVANT_USERPASSWDCFG_MAXPASSWORDAGE_ID, &SecPwdCfg::maxAge},
    {ZORVANT_USERPASSWDCFG_WARNONEXPIRE_ID, &SecPwdCfg::warning},
};

SecPwdCfg withoutAges()
{
    SecPwdCfg policy{};
    for (const auto& age : ages)
        policy.*age.word = SEC_PWD_NOT_SET;
    return policy;
}

SecPwdCfg withoutValues()
{
    SecPwdCfg policy = withoutAges();
    for (auto* word :
         {&policy.minLength, &policy.minLowerCase, &policy.minUpperCase, &policy.charSet, &policy.userNameAllowed,
          &policy.minDigits, &policy.minSpecial, &policy.history, &policy.lockOutThreshold, &policy.lockOutDuration,
          &policy.adminLockOut, &policy.repeatLimit, &policy.sequenceLimit, &policy.changed,
          &policy.reverseUserNameAllowed, &policy.expire, &policy.minDifference})
        *word = SEC_PWD_NOT_SET;
    return policy;
}

// ---- What the platform has

// Owns an array that the platform has allocated, and the user names in it.
template <typename Entry>
struct UserArray {
    UserArray() = default;
    ~UserArray()
    {
        for (const auto& entry : entries())
            free(entry.userName);
        free(array);
    }
    UserArray(const UserArray&) = delete;
    UserArray& operator=(const UserArray&) = delete;

    std::span<Entry> entries() const { return {array, array && count > 0 ? size_t(count) : 0}; }

    Entry* array = nullptr;
    int count = 0;
};

struct UserPolicies {
    bool isUnreadable = false;
    bool lacksText = false;                       // the configuration key exists, but has no text
    std::map<std::string, SecPwdCfg> byName = {}; // the records' own user names are NULL
};

UserPolicies readUserPolicies()
{
    ConfigString value{};
    if (configGet(SEC_PWD_USER_POLICIES_KEY, CONFIG_STRING, &value) < 0)
        return {.isUnreadable = !lacksKey(SEC_PWD_USER_POLICIES_KEY, CONFIG_STRING)};
    const Allocated<char> text(value.text);
    UserPolicies policies{.lacksText = !text};
    UserArray<SecPwdCfg> parsed;
    parsed.count = text ? secPwdCfgParamGetAll(text.get(), &parsed.array) : 0;
    policies.isUnreadable = parsed.count < 0;
    for (auto policy : parsed.entries()) {
        const std::string name(orEmpty(std::exchange(policy.userName, nullptr)));
        policies.byName.emplace(name, policy);
    }
    return policies;
}

std::string hashTypeOf(const SecUserPwdHash& hash)
{
    constexpr size_t longest = 6;
    const auto type = orEmpty(hash.type);
    return type.starts_with("NONE") ? "md5" : strToLowerCase(type.substr(0, longest));
}

// ---- Reading

struct UserPolicy {
    const SecPwdCfg& policy;
    const SecUserPwdHash& hash;
};
using UserGet = GetFrom<UserPolicy>;

template <int32_t SecPwdCfg::*word>
void getAge(UserGet& get)
{
    if (get.from.policy.*word == SEC_PWD_NOT_SET)
        get.unsupported();
    else
        get.value(get.from.policy.*word);
}

constexpr PropertyRule<UserGet> rules[] = {
    {USERPASSWDCFG_HASHTYPE, [](UserGet& get) { get.value(hashTypeOf(get.from.hash)); }},
    {USERPASSWDCFG_MINPASSWORDAGE, getAge<&SecPwdCfg::minAge>},
    {USERPASSWDCFG_MAXPASSWORDAGE, getAge<&SecPwdCfg::maxAge>},
    {USERPASSWDCFG_WARNONEXPIRE, getAge<&SecPwdCfg::warning>},
    {USERPASSWDCFG_EXPIREACTIVATED, [](UserGet& get) { get.unsupported(); }},
};

// ---- Changes

// Refuses an unknown account. Returns whether the account has to change its password.
bool checkAccount(const ObjectRequest& request, const std::string& name)
{
    const auto account = findAccount(name);
    if (!account)
        request.refuse(policyError(SEC_PWD_NO_ACCOUNT));
    return account->passwordChangeEnforced != 0;
}

// Puts the request's ages into the policy. Returns whether it has any.
bool takeAges(const ObjectRequest& request, SecPwdCfg& policy)
{
    bool hasAny = false;
    for (const auto& age : ages) {
        if (const auto* given = find(request.instance, age.id)) {
            policy.*age.word = policyWord(*given);
            hasAny = true;
        }
    }
    return hasAny;
}

void store(const ObjectRequest& request, std::string name, SecPwdCfg policy)
{
    policy.userName = name.data();
    const ChildSection children;
    if (const int code = secPwdCfgSet(&policy, 0, 0); code != 0)
        request.refuse(policyError(code));
}

} // namespace

MOX_Result mox::mox_GetuserpasswdCfgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const CallerOfLibraries caller(*session);
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const std::string name(request.requiredText(nameId, missingKey));
    if (int32_t code = 0; !findAccount(name.c_str(), code))
        request.refuse(code, "Password expiration policy is not configured for this user");
    SecPwdCfg policy{};
    if (secPwdCfgParamGetSingleUser(name.c_str(), &policy) < 0)
        policy = withoutAges();
    UserArray<SecUserPwdHash> hash;
    hash.count = 1; // the service may store a count only for a list
    const int code = secUserPwdHashGet(name.c_str(), &hash.array, &hash.count);
    if (code < 0 || hash.entries().empty())
        request.refuse(policyError(code < 0 ? code : SEC_PWD_NO_ACCOUNT));
    return fillFrom(session, *instance, UserPolicy{policy, hash.entries()[0]}, rules);
}

MOX_Result mox::mox_EnumerateuserpasswdCfgInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                    MOX_InstanceList* out)
{
    const CallerOfLibraries caller(*session);
    ListBuilder list(session, id, out);
    const auto policies = readUserPolicies();
    if (policies.isUnreadable)
        return list.error(policyError(SEC_PWD_UNREADABLE), MOX_OP_ENUMERATE_INSTANCES);
    if (policies.lacksText)
        return success();
    UserArray<SecUserPwdHash> hashes;
    if (const int code = secUserPwdHashGet(nullptr, &hashes.array, &hashes.count); code < 0)
        return list.error(policyError(code), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& hash : hashes.entries()) {
        const std::string name(orEmpty(hash.userName));
        const auto own = policies.byName.find(name);
        auto& object = list.addBare();
        set(session, object, nameId, name);
        for (const auto& age : ages)
            if (own != policies.byName.end() && own->second.*age.word != SEC_PWD_NOT_SET)
                set(session, object, age.id, own->second.*age.word);
        set(session, object, ZORVANT_USERPASSWDCFG_HASHTYPE_ID, hashTypeOf(hash));
    }
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_CreateuserpasswdCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    const std::string name(request.requiredText(nameId, missingKey));
    checkAccount(request, name);
    const auto policies = readUserPolicies();
    if (policies.isUnreadable)
        request.refuse(policyError(SEC_PWD_UNREADABLE));
    if (policies.byName.contains(name))
        request.refuse(invalidValue("User specific password config already exists"));
    refuseOtherProperties(request, {USERPASSWDCFG_PASSWDCFGUSERNAME, USERPASSWDCFG_MINPASSWORDAGE,
                                    USERPASSWDCFG_MAXPASSWORDAGE, USERPASSWDCFG_WARNONEXPIRE});
    auto policy = withoutAges();
    if (!takeAges(request, policy))
        request.refuse(invalidValue(extraParameters));
    store(request, name, policy);
    return success();
}

MOX_Result mox::mox_SetuserpasswdCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const std::string name(request.requiredText(nameId, missingNameKey));
    const bool isExpired = checkAccount(request, name);
    if (find(*instance, ZORVANT_USERPASSWDCFG_HASHTYPE_ID))
        request.refuse(invalidValue(extraParameters));
    auto policy = withoutValues();
    const bool hasAges = takeAges(request, policy);
    const auto expires = findInteger(*instance, ZORVANT_USERPASSWDCFG_EXPIREACTIVATED_ID);

    if (expires && !hasAges) {
        if ((*expires != 0) == isExpired)
            return success();
    } else if (const auto policies = readUserPolicies(); !policies.byName.contains(name)) {
        request.refuse(
            policyError(policies.isUnreadable || policies.lacksText ? SEC_PWD_UNREADABLE : SEC_PWD_NO_USER_POLICY));
    }
    if (expires == 0)
        request.refuse(invalidValue("Cannot disable password change enforcement if password has expired already"));
    if (expires)
        policy.expire = 1;
    store(request, name, policy);
    return success();
}

MOX_Result mox::mox_DeleteuserpasswdCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    refuseOtherProperties(request, {USERPASSWDCFG_PASSWDCFGUSERNAME});
    std::string name(request.requiredText(nameId, missingNameKey));
    checkAccount(request, name);
    SecPwdCfg policy{};
    policy.userName = name.data();
    if (const int code = secUserPwdCfgDeleteAll(&policy, 0, 0); code != 0)
        request.refuse(policyError(code));
    return success();
}
