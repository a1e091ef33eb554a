#include "tarix/security.h"

#include <algorithm>
#include <csignal>
#include <cstring>
#include <regex>

#include <malloc.h>
#include <openssl/crypto.h>
#include <openssl/evp.h>

#include "tarix/standin/call.h"
#include "tarix/standin/identity/accounts.h"
#include "tarix/standin/identity/login.h"

using namespace tarix;

namespace {

// A text whose caller gives its size, which includes the NUL.
std::string textOf(const char* text, int size)
{
    return text && size > 0 ? std::string(text, strnlen(text, size)) : "";
}

void put(int* out, int value)
{
    if (out)
        *out = value;
}

} // namespace

int secPasswdAuth(const char* user, int userSize, const char* password, int passwordSize, int* role, int* chassisRole,
                  int* homeFabric, int* passwordAge)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    struct sigaction childEnds;
    sigaction(SIGCHLD, nullptr, &childEnds);
    if (childEnds.sa_handler == SIG_IGN) // the exit code of a child process would be lost
        return -1;
    if (!model().part<RemoteLogin>().admitsLocalAccounts())
        return -1;

    Account* account = findAccount(textOf(user, userSize).c_str());
    if (!account || !account->logIn(textOf(password, passwordSize)))
        return -1;
    put(role, account->roles[account->home()]);
    put(chassisRole, account->roles[chassisRoleEntry]);
    put(homeFabric, account->home());
    put(passwordAge, 0);
    constexpr int passwordMustChange = -42;
    return account->mustChangePassword() ? passwordMustChange : 0;
}

char* sec_base64Encode(const void* bytes, int size)
{
    const Call call(__func__);
    auto* text = call.fails ? nullptr : static_cast<char*>(malloc(size_t(size) / 3 * 4 + 5));
    if (text)
        EVP_EncodeBlock(reinterpret_cast<uint8_t*>(text), static_cast<const uint8_t*>(bytes), size);
    return text;
}

char* sec_mem_base64decode(const char* text, int* length)
{
    const Call call(__func__);
    const int size = text ? strlen(text) : 0;
    *length = 0;
    if (call.fails || size == 0 || size % 4 != 0)
        return nullptr;
    auto* bytes = static_cast<char*>(malloc(size / 4 * 3));
    int decoded = EVP_DecodeBlock(reinterpret_cast<uint8_t*>(bytes), reinterpret_cast<const uint8_t*>(text), size);
    if (decoded < 0) {
        free(bytes);
        return nullptr;
    }
    for (int i = size - 1; i >= size - 2 && text[i] == '='; i--)
        decoded--;
    *length = decoded;
    return bytes;
}

void sec_mem_free(void* bytes)
{
    if (bytes)
        OPENSSL_cleanse(bytes, malloc_usable_size(bytes));
    free(bytes);
}

int secIsFabricSecured()
{
    const Call call(__func__);
    return call.fails ? call.code : model().part<Accounts>().secureFabric;
}

int secAmISecure()
{
    const Call call(__func__);
    return call.fails ? call.code : model().part<Accounts>().secureFabric;
}

int secFipsGet(const char* setting)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& settings = model().part<Accounts>().fips;
    const auto found = settings.find(setting);
    if (found != settings.end())
        return found->second;
    const auto& config = findSwitch(0)->config; // the crypto commands store these settings there
    const auto* stored = config.contains(setting) ? std::get_if<int32_t>(&config.at(setting)) : nullptr;
    return stored ? *stored : 0;
}

int isUnicode(const char* text)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return std::any_of(text, text + strlen(text), [](char c) { return static_cast<uint8_t>(c) >= 0x80; });
}

int secValidateFingerprintFormat(const char* text)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    static const auto& fingerprint =
        *new std::regex("(MD5:)?[0-9a-fA-F]{2}(:[0-9a-fA-F]{2}){15}|SHA1:[0-9a-zA-Z+/]{27}=?|"
                        "SHA256:[0-9a-zA-Z+/]{43}=?|SHA384:[0-9a-zA-Z+/]{64}|"
                        "SHA512:[0-9a-zA-Z+/]{86}(==)?");
    constexpr size_t longest = 95;
    return strnlen(text, longest + 1) <= longest && std::regex_match(text, fingerprint) ? 0 : -1;
}
