// Reading and changing the password policies.
#include <cstring>
#include <sstream>

#include "platform/text/words.h"
#include "tarix/standin/call.h"
#include "tarix/standin/identity/accounts.h"
#include "tarix/standin/identity/passwords.h"
#include "tarix/standin/switch/settings.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

enum Code : int { outOfRange = -3, tooManyCharacters = -4, badAges = -5 };

constexpr mox::Word<> messages[] = {
    {"A value of the password policy is out of range", outOfRange},
    {"The required characters exceed the minimum length", tooManyCharacters},
    {"The minimum age and the warning must not exceed the maximum age", badAges},
    {"The account does not exist", SEC_PWD_NO_ACCOUNT},
    {"The account has no password policy of its own", SEC_PWD_NO_USER_POLICY},
    {"The hash type is not valid", SEC_PWD_BAD_HASH},
};

constexpr int32_t mostDays = 999;
constexpr struct {
    int32_t SecPwdCfg::*word;
    int32_t lowest, highest;
} ranges[] = {
    {&SecPwdCfg::minLength, 8, 40},   {&SecPwdCfg::minLowerCase, 0, 40},      {&SecPwdCfg::minUpperCase, 0, 40},
    {&SecPwdCfg::charSet, 0, 40},     {&SecPwdCfg::minDigits, 0, 40},         {&SecPwdCfg::minSpecial, 0, 40},
    {&SecPwdCfg::history, 0, 24},     {&SecPwdCfg::lockOutThreshold, 0, 999}, {&SecPwdCfg::lockOutDuration, 0, 99999},
    {&SecPwdCfg::repeatLimit, 1, 40}, {&SecPwdCfg::sequenceLimit, 1, 40},     {&SecPwdCfg::minDifference, 0, 40},
};

PasswordPolicy& policy()
{
    return model().part<PasswordPolicy>();
}

auto& accounts()
{
    return model().part<Accounts>().accounts;
}

int faultOfAges(const PasswordAges& ages)
{
    for (const int32_t days : {ages.least, ages.most, ages.warning})
        if (days != SEC_PWD_NOT_SET && (days < 0 || days > mostDays))
            return outOfRange;
    return ages.most > 0 && std::max(ages.least, ages.warning) > ages.most ? badAges : 0;
}

int faultOf(const SecPwdCfg& given)
{
    for (const auto& [word, lowest, highest] : ranges)
        if (given.*word < lowest || given.*word > highest)
            return outOfRange;
    const int letters = std::max(given.charSet, given.minLowerCase + given.minUpperCase);
    if (letters + given.minDigits + given.minSpecial > given.minLength)
        return tooManyCharacters;
    return faultOfAges({given.minAge, given.maxAge, given.warning});
}

void expireAll()
{
    for (auto& [name, account] : accounts())
        account.changeEnforced |= name != "root";
}

int setOfSwitch(const SecPwdCfg& given)
{
    if (const int code = faultOf(given))
        return code;
    policy().settings = given;
    policy().settings.changed = 1;
    if (std::exchange(policy().settings.expire, 0) == 1)
        expireAll();
    return 0;
}

int setOfAccount(const SecPwdCfg& given)
{
    if (!accounts().contains(given.userName))
        return SEC_PWD_NO_ACCOUNT;
    Account& account = accounts().at(given.userName);
    auto ages = account.ages;
    for (const auto& [days, kept] : {std::pair(given.minAge, &PasswordAges::least),
                                     {given.maxAge, &PasswordAges::most},
                                     {given.warning, &PasswordAges::warning}}) {
        if (days == SEC_PWD_NOT_SET)
            continue;
        if (!ages)
            ages = {SEC_PWD_NOT_SET, SEC_PWD_NOT_SET, SEC_PWD_NOT_SET};
        (*ages).*kept = days;
    }
    if (const int code = ages ? faultOfAges(*ages) : 0)
        return code;
    account.ages = ages;
    account.changeEnforced |= given.expire == 1;
    publishUserPolicies();
    return 0;
}

SecPwdCfg recordOf(const PasswordAges& ages)
{
    auto record = usedMemory<SecPwdCfg>();
    record.userName = nullptr;
    record.minAge = ages.least;
    record.maxAge = ages.most;
    record.warning = ages.warning;
    return record;
}

} // namespace

void tarix::publishUserPolicies()
{
    std::ostringstream text;
    for (const auto& [name, account] : accounts())
        if (account.ages)
            text << name << ' ' << account.ages->least << ' ' << account.ages->most << ' ' << account.ages->warning
                 << ' ';
    for (auto& [number, each] : model().switches)
        if (!text.view().empty() || each.config.contains(SEC_PWD_USER_POLICIES_KEY))
            storeCommitted(each, SEC_PWD_USER_POLICIES_KEY, text.str());
}

char* secPwdCfgErrMsg(int code, char* text, int size)
{
    snprintf(text, size, "%s\n", mox::wordOfValue(messages, code, "The password policy cannot be used"));
    return text;
}

int secPwdCfgGetAll(SecPwdCfg* out)
{
    const Call call(__func__);
    if (!call.fails)
        *out = policy().settings;
    return call.code;
}

int secPwdCfgSet(const SecPwdCfg* given, int, int)
{
    const Call call(__func__);
    return call.fails ? call.code : given->userName ? setOfAccount(*given) : setOfSwitch(*given);
}

int secPwdCfgSetDefault()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return std::exchange(policy().settings, defaultPasswordPolicy).changed ? 0 : SEC_PWD_DEFAULT_ALREADY;
}

int secPwdCfgParamGetAll(const char* text, SecPwdCfg** out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    std::vector<SecPwdCfg> records;
    std::istringstream words(text);
    std::string name;
    for (PasswordAges ages; words >> name >> ages.least >> ages.most >> ages.warning;)
        records.emplace_back(recordOf(ages)).userName = strdup(name.c_str());
    *out = static_cast<SecPwdCfg*>(calloc(records.size() + 1, sizeof(SecPwdCfg)));
    std::ranges::copy(records, *out);
    return records.size();
}

int secPwdCfgParamGetSingleUser(const char* name, SecPwdCfg* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!accounts().contains(name) || !accounts().at(name).ages)
        return SEC_PWD_NO_USER_POLICY;
    *out = recordOf(*accounts().at(name).ages);
    return 0;
}

int secUserPwdCfgDeleteAll(const SecPwdCfg* given, int, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    bool hadAny = false;
    for (auto& [name, account] : accounts())
        if (!given->userName || name == given->userName)
            hadAny |= std::exchange(account.ages, std::nullopt).has_value();
    publishUserPolicies();
    return hadAny ? 0 : given->userName ? SEC_PWD_NO_USER_POLICY : SEC_PWD_NO_USER_POLICIES;
}

int secPwdHashCfgGet(SecPwdHashCfg* out)
{
    const Call call(__func__);
    if (!call.fails)
        *out = {strdup(policy().hashType.c_str()), policy().manualHashChange};
    return call.code;
}

int secPwdHashCfgSet(const SecPwdHashCfg* given)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const std::string type = given->type;
    if (type != "md5" && type != "sha256" && type != "sha512")
        return SEC_PWD_BAD_HASH;
    policy().manualHashChange = given->manual;
    if (std::exchange(policy().hashType, type) != type && !given->manual)
        expireAll();
    return 0;
}
