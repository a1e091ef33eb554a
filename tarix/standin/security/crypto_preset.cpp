// The crypto settings of the presets, and what the commands do to them.
#include "tarix/standin/commands.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"
#include "tarix/standin/security/crypto.h"
#include "tarix/standin/switch/settings.h"

namespace tarix {
namespace {

// A list in OpenSSL's notation, where "!" bars a cipher for good. provideCryptoSettings gives it
// to four services, so a change reaches them all.
constexpr char tlsCiphers[] =
    "ECDSA:ECDH:RSA:AES:3DES:!RSAPSK:!DHEPSK:!PSK:!DSS:!AESCCM8:!AESCCM:!ARIAGCM:!CAMELLIA:!CHACHA20:!SEED:!RC4";

// The settings are the same for all presets. With GE ports there is also one IPsec policy, whose
// entry of 0 means that it exists and has not been restarted; esm_ipsec_restart refuses names
// without an entry.
const PresetShare share(Stage::Settings, [](Preset) {
    provideCryptoSettings();
    if (!model().gePorts.empty())
        model().part<Crypto>().ikeRestarts["site_link"] = 0;
});

const CommandEffect keyStored("cryptokey", [](const std::string& arguments) {
    const auto blank = arguments.find(' ');
    // The value is all that follows the first blank, so it may contain blanks itself.
    const auto key = arguments.substr(0, blank), value = arguments.substr(blank + 1);
    // This key is a flag in the Crypto part, which secIsFipsExtn reads. It returns early so that
    // it does not end up in the configuration.
    if (key == "fips.dp") {
        model().part<Crypto>().dataProcessorFips = value == "1";
        return;
    }
    // Keys that start with "fips." are stored as numbers and others as text: "fips.inside 1"
    // stores the number 1. A number that atoi cannot read becomes 0.
    findSwitch(0)->config[key] = key.starts_with("fips.") ? ConfigValue(atoi(value.c_str())) : ConfigValue(value);
    commitConfiguration(0);
});

const SecretArguments secrets("seccertmgmt", {"-password"});

const ClassRights rights({"Zorvant_SecCryptoCfg", "Zorvant_SecCryptoTemplate", "Zorvant_SecCryptoTemplateShow",
                          "Zorvant_securityComplianceOperation", "Zorvant_seccert_show", "Zorvant_seccert_gen",
                          "Zorvant_seccert_action", "Zorvant_seccert_show_extension",
                          "Zorvant_SecurityCertificateOperation"},
                         Context::Chassis,
                         {{"switchadmin", Access::Observe},
                          {"operator", Access::Observe},
                          {"fabricadmin", Access::Observe},
                          {"basicswitchadmin", Access::Observe},
                          {"securityadmin", Access::Modify}});

} // namespace

void provideCryptoSettings()
{
    LogicalSwitch& chassis = *findSwitch(0);
    // Each value is committed as it is stored, so no commit is needed at the end.
    const auto store = [&](const std::string& key, const ConfigValue& value) { storeCommitted(chassis, key, value); };
    store("kex.ssh", "ecdh-sha2-nistp256,ecdh-sha2-nistp384,ecdh-sha2-nistp521,diffie-hellman-group-exchange-sha256,"
                     "diffie-hellman-group-exchange-sha1,diffie-hellman-group14-sha1,diffie-hellman-group1-sha1");
    store("cipher.ssh", "aes128-ctr,aes192-ctr,aes256-ctr,aes128-cbc,3des-cbc,aes192-cbc,aes256-cbc");
    store("mac.ssh", "hmac-sha1,hmac-sha2-256,hmac-sha2-512");
    // Makes pairs such as "cipher.ldap" and "protocol.ldap".
    for (const std::string service : {"https", "radius", "ldap", "syslog"}) {
        store("cipher." + service, tlsCiphers);
        store("protocol." + service, "Any");
    }
    // HTTPS alone has a list for TLS 1.3, in line with validateProtocolRange.
    store("cipher_tls13.https", "TLS_AES_256_GCM_SHA384:TLS_CHACHA20_POLY1305_SHA256:TLS_AES_128_GCM_SHA256");
    store("X509v3.validation", "Basic");
    store("fips.selftests", FIPS_SELFTESTS_OFF);
    store("fips.inside", 0);
    store("fips.promallow", 1);
}

} // namespace tarix
