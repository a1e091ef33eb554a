// Passwords: how they are stored, and which are accepted. The account library and the password program, which is a
// script, go by the same rules and write the same hashes.
#include "tarix/standin/identity/passwords.h"

#include <cstring>
#include <fstream>
#include <sstream>

#include <crypt.h>
#include <openssl/crypto.h>
#include <regex.h>

#include "platform/text/words.h"
#include "tarix/security.h"
#include "tarix/standin/call.h"
#include "tarix/standin/commands.h"
#include "tarix/standin/files.h"
#include "tarix/standin/identity/accounts.h"

using namespace tarix;

namespace {

// ---- Hashes

constexpr struct HashType {
    const char* name;
    const char* shown;
    const char* prefix;
} hashTypes[] = {{"md5", "MD5", "$1$"}, {"sha256", "SHA256", "$5$"}, {"sha512", "SHA512", "$6$"}};

const char* currentPrefix()
{
    return std::ranges::find(hashTypes, model().part<PasswordPolicy>().hashType, &HashType::name)->prefix;
}

// Hashes a password with the type and salt of another hash. Returns an empty text if the other one is no hash.
std::string hashLike(const std::string& password, const char* other)
{
    const auto work = std::make_unique<crypt_data>();
    const char* hash = crypt_rn(password.c_str(), other, work.get(), sizeof *work);
    return hash ? hash : "";
}

std::string newHash(const std::string& password)
{
    char salt[CRYPT_GENSALT_OUTPUT_SIZE] = "";
    crypt_gensalt_rn(currentPrefix(), 0, nullptr, 0, salt, sizeof salt);
    return hashLike(password, salt);
}

// ---- Rules

enum Fault : int { tooShort = -5, tooFewKinds = -6, repeated = -7, inSequence = -8, holdsName = -9 };

const char* textOf(int code)
{
    constexpr mox::Word<> texts[] = {
        {"The password is too short", tooShort},
        {"The password lacks the required letters, digits or special characters", tooFewKinds},
        {"The password repeats a character too often", repeated},
        {"The password has too many characters in sequence", inSequence},
        {"The password holds the name of the account", holdsName},
    };
    return mox::wordOfValue(texts, code, "The password is not accepted");
}

struct Rule {
    bool mustMatch;
    std::string pattern; // an extended regular expression without blanks
    Fault fault;
};

// A pattern for sequences of this length, such as "abc|cba|bcd|...". Empty when there is none so long.
std::string sequences(size_t length)
{
    std::string pattern;
    for (const std::string row : {"abcdefghijklmnopqrstuvwxyz", "ABCDEFGHIJKLMNOPQRSTUVWXYZ", "0123456789"})
        for (size_t start = 0; start + length <= row.size(); start++) {
            const auto run = row.substr(start, length);
            pattern += (pattern.empty() ? "" : "|") + run + '|' + std::string(run.rbegin(), run.rend());
        }
    return pattern;
}

std::string literal(auto&& characters)
{
    std::string pattern;
    for (const char c : characters)
        pattern += {'[', c, ']'};
    return pattern;
}

std::vector<Rule> rulesFor(const std::string& account)
{
    const SecPwdCfg& policy = model().part<PasswordPolicy>().settings;
    const auto times = [](int count) { return '{' + std::to_string(count) + '}'; };
    std::vector<Rule> rules{{true, "^." + times(policy.minLength), tooShort}};
    for (const auto& [kind, least] : {std::pair<std::string, int>("[:lower:]", policy.minLowerCase),
                                      {"[:upper:]", policy.minUpperCase},
                                      {"[:alpha:]", policy.charSet},
                                      {"[:digit:]", policy.minDigits},
                                      {"[:punct:]", policy.minSpecial}})
        if (least > 0)
            rules.push_back({true, "^([^" + kind + "]*[" + kind + "])" + times(least), tooFewKinds});
    if (policy.repeatLimit > 1)
        rules.push_back({false, "(.)\\1" + times(policy.repeatLimit), repeated});
    if (const auto runs = policy.sequenceLimit > 1 ? sequences(policy.sequenceLimit + 1) : ""; !runs.empty())
        rules.push_back({false, runs, inSequence});
    if (!policy.userNameAllowed)
        rules.push_back({false, literal(account), holdsName});
    if (!policy.reverseUserNameAllowed)
        rules.push_back({false, literal(std::string(account.rbegin(), account.rend())), holdsName});
    return rules;
}

bool keeps(const char* password, const Rule& rule)
{
    regex_t compiled;
    if (regcomp(&compiled, rule.pattern.c_str(), REG_EXTENDED | REG_NOSUB) != 0)
        return false;
    const bool matches = regexec(&compiled, password, 0, nullptr, 0) == 0;
    regfree(&compiled);
    return matches == rule.mustMatch;
}

// ---- Ages

// In whole days.
int ageOfPassword(const Account& account)
{
    return (time(nullptr) - account.passwordSetAt) / (24 * 60 * 60);
}

// The account's own number of days, or else the switch's. 0: no limit.
int ageLimit(const Account& account, int32_t PasswordAges::*own, int32_t SecPwdCfg::*usual)
{
    const int32_t days = account.ages ? (*account.ages).*own : SEC_PWD_NOT_SET;
    return days != SEC_PWD_NOT_SET ? days : model().part<PasswordPolicy>().settings.*usual;
}

bool isTooEarlyToChange(const Account& account)
{
    return !account.mustChangePassword() &&
           ageOfPassword(account) < ageLimit(account, &PasswordAges::least, &SecPwdCfg::minAge);
}

// ---- The password program

// What the password program needs to know of the accounts. Each line has an account's name, a word for the kind of
// fact, and the fact.
std::string factsOfAccounts()
{
    const auto& [accounts, roles] = std::tie(model().part<Accounts>().accounts, model().part<Accounts>().roles);
    const SecPwdCfg& policy = model().part<PasswordPolicy>().settings;
    std::ostringstream text;
    for (const auto& [name, account] : accounts) {
        text << name << " hash " << account.password << '\n';
        text << name << " method " << currentPrefix()[1] << '\n';
        text << name << " difference " << policy.minDifference << '\n';
        if (isTooEarlyToChange(account))
            text << name << " young yes\n";
        for (const auto& [roleName, role] : roles)
            if (mayManage(&role, roles.contains(account.role) ? &roles.at(account.role) : nullptr))
                text << name << " manager " << roleName << '\n';
        for (const Rule& rule : rulesFor(name))
            text << name << (rule.mustMatch ? " needs " : " bars ") << rule.pattern << ' ' << textOf(rule.fault)
                 << '\n';
        for (int age = 0; age < policy.history && age <= std::ssize(account.formerPasswords); age++)
            text << name << " used " << (age == 0 ? account.password : account.formerPasswords[age - 1]) << '\n';
    }
    return text.str();
}

void storePassword(const std::string& name)
{
    constexpr size_t longestHistory = 24;
    auto& accounts = model().part<Accounts>().accounts;
    const std::string file = ownFile("password." + name);
    std::string hash;
    if (!accounts.contains(name) || !(std::ifstream(file) >> hash))
        return;
    remove(file.c_str());
    Account& account = accounts.at(name);
    auto& former = account.formerPasswords;
    former.insert(former.begin(), std::exchange(account.password, hash));
    former.resize(std::min(former.size(), longestHistory));
    account.defaultPassword = account.changeEnforced = false;
    account.passwordSetAt = time(nullptr);
}

const ModelFile facts("passwords", factsOfAccounts, 0600);
const CommandEffect stored("storepasswd", storePassword);

} // namespace

void Account::setPassword(const std::string& chosen)
{
    password = newHash(chosen);
}

bool Account::hasPassword(const std::string& tried) const
{
    const std::string hash = hashLike(tried, password.c_str());
    return !hash.empty() && hash.size() == password.size() &&
           CRYPTO_memcmp(hash.data(), password.data(), hash.size()) == 0;
}

bool Account::mustChangePassword() const
{
    const int limit = ageLimit(*this, &PasswordAges::most, &SecPwdCfg::maxAge);
    return defaultPassword || changeEnforced || (limit > 0 && ageOfPassword(*this) >= limit);
}

bool Account::logIn(const std::string& tried)
{
    if (lockedUntil != 0 && (!locked || time(nullptr) >= lockedUntil))
        locked = false, lockedUntil = 0;
    if (!enabled || locked)
        return false;
    if (hasPassword(tried)) {
        failedLogins = 0;
        return true;
    }
    const SecPwdCfg& policy = model().part<PasswordPolicy>().settings;
    const bool isSpared = role == "root" || (role == "admin" && !policy.adminLockOut);
    if (!isSpared && policy.lockOutThreshold > 0 && ++failedLogins >= policy.lockOutThreshold) {
        locked = true;
        failedLogins = 0;
        lockedUntil = policy.lockOutDuration > 0 ? time(nullptr) + policy.lockOutDuration * 60 : 0;
    }
    return false;
}

int secEncryptedPasswdGet(const char* user, const char*, int, const char* password, int, int, char** encrypted)
{
    const Call call(__func__);
    *encrypted = nullptr;
    if (call.fails)
        return call.code;
    for (const Rule& rule : rulesFor(user))
        if (!keeps(password, rule))
            return rule.fault;
    *encrypted = strdup(newHash(password).c_str());
    return 0;
}

char* secPwdErrMsg(int code, char* text, int size)
{
    snprintf(text, size, "%s", textOf(code));
    return text;
}

int secUserPwdHashGet(const char* name, SecUserPwdHash** out, int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& accounts = model().part<Accounts>().accounts;
    if (name && !accounts.contains(name))
        return SEC_PWD_NO_ACCOUNT;
    auto* next = *out = static_cast<SecUserPwdHash*>(calloc(accounts.size() + 1, sizeof(SecUserPwdHash)));
    for (const auto& [each, account] : accounts) {
        const auto type = std::ranges::find(hashTypes, account.password.substr(0, 3), &HashType::prefix);
        if (!name || each == name)
            *next++ = {strdup(each.c_str()), type != std::end(hashTypes) ? type->shown : "NONE"};
    }
    if (count)
        *count = next - *out;
    return 0;
}

int secChkDefaultPasswd(const char* name)
{
    const Call call(__func__);
    const auto& accounts = model().part<Accounts>().accounts;
    return call.fails ? call.code : accounts.contains(name) && accounts.at(name).defaultPassword;
}

void secUserLogout(const char* name, int)
{
    const Call call(__func__);
    auto& accounts = model().part<Accounts>().accounts;
    if (!call.fails && accounts.contains(name))
        accounts.at(name).restToken = false;
}
