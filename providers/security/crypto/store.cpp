/*
 * Maps option codes to keys of the chassis configuration and reads, writes and resets the values
 * behind them. Everything starts from the settings table, where a default text marks a setting as
 * text and its absence marks a number that is shown as "yes" or "no". storedOption and storeOption
 * serve the C++ callers, while secCryptoSystemConfig offers the same through a C interface with
 * allocated strings. Only text settings can be written here.
 */
#include "providers/security/crypto/store.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "platform/allocated.h"
#include "platform/guards.h"
#include "platform/log.h"
#include "platform/switch/configuration.h"
#include "platform/system/fixed_files.h"
#include "tarix/crypto.h"

namespace mox {
namespace {

constexpr char tlsCiphers[] =
    "ECDSA:ECDH:RSA:AES:3DES:!RSAPSK:!DHEPSK:!PSK:!DSS:!AESCCM8:!AESCCM:!ARIAGCM:!CAMELLIA:!CHACHA20:!SEED:!RC4";

struct Setting {
    int32_t option;
    const char* key;
    const char* usual = nullptr; // the default text; NULL for settings that are numbers

    bool isText() const { return usual; }
};

// Some keys appear twice: the Compliance options for self-tests and FIPS inside read the same
// settings as the FIPS options. Giving a numeric row a default text would turn it into a text
// setting, for reading as well as writing.
constexpr Setting settings[] = {
    {OPT_SSH_KEX, "kex.ssh",
     "ecdh-sha2-nistp256,ecdh-sha2-nistp384,ecdh-sha2-nistp521,diffie-hellman-group-exchange-sha256,"
     "diffie-hellman-group-exchange-sha1,diffie-hellman-group14-sha1,diffie-hellman-group1-sha1"},
    {OPT_SSH_ENC, "cipher.ssh", "aes128-ctr,aes192-ctr,aes256-ctr,aes128-cbc,3des-cbc,aes192-cbc,aes256-cbc"},
    {OPT_SSH_MAC, "mac.ssh", "hmac-sha1,hmac-sha2-256,hmac-sha2-512"},
    {OPT_HTTPS_CIPHERS, "cipher.https", tlsCiphers},
    {OPT_HTTPS_PROTOCOL, "protocol.https", "Any"},
    {OPT_RADIUS_CIPHERS, "cipher.radius", tlsCiphers},
    {OPT_LDAP_CIPHERS, "cipher.ldap", tlsCiphers},
    {OPT_RADIUS_PROTOCOL, "protocol.radius", "Any"},
    {OPT_LDAP_PROTOCOL, "protocol.ldap", "Any"},
    {OPT_FIPS_SELFTESTS, "fips.selftests"},
    {OPT_FIPS_BOOTPROM, "fips.promallow"},
    {OPT_FIPS_INSIDE, "fips.inside"},
    {OPT_SYSLOG_CIPHERS, "cipher.syslog", tlsCiphers},
    {OPT_SYSLOG_PROTOCOL, "protocol.syslog", "Any"},
    {OPT_X509_VALIDATION, "X509v3.validation", "Basic"},
    {OPT_HTTPS_TLS13_CIPHERS, "cipher_tls13.https",
     "TLS_AES_256_GCM_SHA384:TLS_CHACHA20_POLY1305_SHA256:TLS_AES_128_GCM_SHA256"},
    {OPT_COMPLIANCE_BOOTUP_SELFTESTS, "fips.selftests"},
    {OPT_COMPLIANCE_FIPS_INSIDE, "fips.inside"},
};

const Setting* settingOf(int32_t option)
{
    for (const auto& setting : settings) {
        if (setting.option == option)
            return &setting;
    }
    trace("Invalid Option Type");
    return nullptr;
}

std::optional<std::string> readText(const char* key)
{
    ConfigString stored{};
    if (configGet(key, CONFIG_STRING, &stored) != 0)
        return std::nullopt;
    const Allocated<char> owner(stored.text);
    // The text is copied into the result while owner still holds it. A setting that was read but
    // has no text yields an empty string, which differs from the failure above.
    return stored.text ? stored.text : "";
}

std::optional<std::string> readYesOrNo(const char* key)
{
    int32_t number = 0;
    if (configGet(key, CONFIG_INT32, &number) != 0)
        return std::nullopt;
    // The extra value for "yes" counts only under the key "fips.inside"; under another key it ends
    // in the last line as unreadable.
    if (number == 1 || (number == FIPS_INSIDE_ON && key == std::string_view("fips.inside")))
        return "yes";
    if (number == 0)
        return "no";
    return std::nullopt;
}

} // namespace

std::optional<std::string> storedOption(int32_t option)
{
    const auto* setting = settingOf(option);
    if (!setting)
        return std::nullopt;
    // Selects logical switch 0 until the function returns, so the guard has to come before the
    // access to the configuration.
    const LogicalSwitchGuard chassis(0);
    auto value = setting->isText() ? readText(setting->key) : readYesOrNo(setting->key);
    if (!value)
        MOX_LOG(Trace, "Failed to get %s from the config file", setting->key);
    return value;
}

bool storeOption(int32_t option, const std::string& value)
{
    const auto* setting = settingOf(option);
    if (!setting || !setting->isText())
        return false;
    const LogicalSwitchGuard chassis(0);
    // The two calls signal failure differently: storeConfig by any value but zero, configUpdate by
    // a negative one. If the first fails, the second is not run.
    const char* failed = storeConfig(setting->key, value) ? "Config Set operation failed"
                         : configUpdate() < 0             ? "Config update failed"
                                                          : nullptr;
    if (failed)
        MOX_LOG(Trace, "%s", failed);
    return !failed;
}

void trace(std::string_view line)
{
    constexpr size_t longestLine = 4095;
    // Longer lines are cut to 4095 characters.
    appendLine(traceFile, line.substr(0, longestLine));
}

} // namespace mox

int32_t secCryptoSystemConfig(int32_t operation, int32_t option, char** value)
{
    using namespace mox;
    return orMinusOne([&] {
        const auto* setting = settingOf(option);
        if (!setting || !value)
            return -1;
        // Clears the caller's pointer first, so it is NULL unless a text is returned. This happens
        // when setting a value, too, and the text is not freed here, so a caller that has to free
        // it must keep its own pointer.
        const char* given = std::exchange(*value, nullptr);
        switch (operation) {
        case CRYPTO_CFG_GET:
            // A failed read still returns 0; the caller tells it by the NULL value. A returned
            // text comes from strdup and must be released with free.
            if (const auto stored = storedOption(option))
                *value = strdup(stored->c_str());
            return 0;
        case CRYPTO_CFG_SET:
            return given && storeOption(option, given) ? 0 : -1;
        case CRYPTO_CFG_GET_DEFAULT:
            *value = setting->usual ? strdup(setting->usual) : nullptr;
            return 0;
        case CRYPTO_CFG_SET_DEFAULT:
            // A numeric setting has no default text, so nothing is stored and the call succeeds.
            return !setting->usual || storeOption(option, setting->usual) ? 0 : -1;
        default:
            return 0;
        }
    });
}

// Counts separators and adds one, so NULL or an empty list gives 1. By commas, only the first line
// counts: "a,b,c\nd,e" gives 3. By colons, the whole text counts.
int32_t countAlg(const char* list, int32_t byCommas)
{
    const std::string_view text = list ? list : "";
    const auto counted = byCommas ? text.substr(0, text.find('\n')) : text;
    return static_cast<int32_t>(std::ranges::count(counted, byCommas ? ',' : ':')) + 1;
}
