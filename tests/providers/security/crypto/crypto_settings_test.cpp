// The crypto settings of the chassis, changed through their class and directly in their store.
#include "tarix/config.h"
#include "tarix/config_transfer.h"
#include "tarix/switch.h"
#include "tests/providers/security/crypto/crypto_test.h"

using namespace mox;
using namespace mox::test;

namespace {

const auto& settings = ZORVANT_SECCRYPTOCFG_ID;

struct CryptoSettingsTest : CryptoTest {
    CryptoSettingsTest() : CryptoTest(tarix::Preset::Chassis) { session.flags = 0; } // REST has no leaf for FIPS inside

    void enterSwitch(int number)
    {
        ASSERT_EQ(setMySwitch(number), 0);
        std::ranges::copy(tarix::findSwitch(number)->wwn, wwn);
    }
};

TEST_F(CryptoSettingsTest, EachChangeReadsBackInAnyLogicalSwitch)
{
    enterSwitch(1);
    const Values changes = {
        {"ssh-cipher", "aes256-ctr"},
        {"ssh-kex", "ecdh-sha2-nistp384"},
        {"ssh-mac", "hmac-sha2-512"},
        {"https-cipher", "ECDHE+AESGCM"},
        {"https-tlsv13-cipher", "TLS_AES_256_GCM_SHA384"},
        {"radius-cipher", "AES256"},
        {"ldap-cipher", "AES128"},
        {"syslog-cipher", "AESGCM"},
        {"https-tls-protocol", "TLSv1.3"},
        {"radius-tls-protocol", "TLSv1"},
        {"ldap-tls-protocol", "TLSv1.2"},
        {"syslog-tls-protocol", "tlsv1.2"},
        {"x509v3-validation-mode", "strict"},
        {"boot-up-self-test-enabled", "1"},
        {"FipsInsideEnabled", "1"},
    };
    auto expected = rows(settings).at(0);
    EXPECT_EQ(expected["ldap-tls-protocol"], "any");
    EXPECT_EQ(expected["x509v3-validation-mode"], "basic");
    EXPECT_FALSE(expected.contains("boot-up-self-test-status"));

    Values sofar; // repeats the settings in force, which is no change
    for (const auto& each : changes) {
        sofar.push_back(each);
        EXPECT_EQ(change(settings, sofar), "") << each.first;
        expected[each.first] = each.second;
    }
    expected["boot-up-self-test-status"] = "not-run";
    EXPECT_EQ(rows(settings).at(0), expected);
    EXPECT_EQ(getMySwitch(), 1);
    EXPECT_EQ(timesRun("-force"), 9u);
    EXPECT_TRUE(comesToRun("restarthttps", 4));
}

TEST_F(CryptoSettingsTest, RefusesWhatIsWrongAndKeepsTheSettings)
{
    const auto before = rows(settings);
    const std::pair<Values, const char*> cases[] = {
        {{{"ssh-mac", "hmac-sha1"}, {"ssh-kex", "x"}}, "More than one property specified for configuration"},
        {{{"syslog-cipher", ""}}, "Empty SYSLOG Cipher property"},
        {{{"syslog-cipher", "AES;reboot"}}, "Invalid Syslog Cipher property"},
        {{{"ssh-cipher", std::string(1000, 'a')}}, "Invalid SSH Cipher property"},
        {{{"ldap-tls-protocol", "TLSv1.3"}}, "Invalid LDAP TLS PROTOCOL property"},
        {{{"x509v3-validation-mode", "Strictly"}}, "Invalid Validation Mode property"},
        {{{"ssh-cipher", "rot13"}}, "Operation failed, invalid configuration"},
    };
    for (const auto& [values, error] : cases)
        EXPECT_EQ(change(settings, values), error);

    const Values inside{{"FipsInsideEnabled", "1"}};
    tarix::installCommand("/tarix/link_bin/seccryptocfg", "echo FIPS inside mode has been set to; echo No licence");
    EXPECT_EQ(change(settings, inside), "No licence");
    tarix::installCommand("/tarix/link_bin/seccryptocfg", "exit 1");
    EXPECT_EQ(change(settings, inside), "Operation failed, invalid configuration");
    tarix::installCommand("/tarix/link_bin/seccryptocfg", "echo FIPS inside mode has been set to; kill $$");
    EXPECT_EQ(change(settings, inside), "Operation failed, invalid configuration");
    EXPECT_EQ(rows(settings), before);
}

TEST_F(CryptoSettingsTest, AnUnreadableKeyEndsAReadButLosesNoChange)
{
    tarix::findSwitch(0)->config.erase("kex.ssh");
    auto row = rows(settings).at(0);
    EXPECT_EQ(row["error"], "Failed to get SSH Kex Algorithms list from the config file");
    EXPECT_NE(row["ssh-cipher"], "");
    EXPECT_EQ(row["ssh-mac"], "");
    EXPECT_EQ(change(settings, {{"ssh-kex", "curve25519-sha256"}}), "");
    EXPECT_EQ(rows(settings).at(0)["ssh-kex"], "curve25519-sha256");

    for (const char* name : {"BootUpSelfTestEnabled", "FipsInsideEnabled"}) {
        const auto before = timesRun("-value no");
        tarix::fail("secFipsGet", -1);
        EXPECT_EQ(change(settings, {{name, "0"}}), "");
        EXPECT_GT(timesRun("-value no"), before) << name;
    }
}

TEST_F(CryptoSettingsTest, AResetBringsThoseOfANewChassisBack)
{
    const auto fresh = rows(settings);
    for (auto& [number, one] : tarix::model().switches)
        one.enabled = false;
    EXPECT_EQ(change(settings, {{"ssh-mac", "hmac-sha2-512"}}), "");
    EXPECT_GE(factory_reset(RESET_SECURITY_DEFAULTS), 0);
    auto secure = rows(settings).at(0);
    EXPECT_EQ(secure["ssh-mac"], "hmac-sha2-256,hmac-sha2-512");
    EXPECT_EQ(secure["https-tls-protocol"], "TLSv1.2");
    EXPECT_GE(factory_reset(RESET_CLEAR_ALL), 0);
    EXPECT_EQ(rows(settings), fresh);
}

TEST_F(CryptoSettingsTest, TheStoreReportsFailedWritesAndCommitsNothingThen)
{
    enterSwitch(1);
    const auto ask = [](int32_t operation, int32_t option, const char* given = nullptr) {
        auto* value = const_cast<char*>(given);
        const int32_t result = secCryptoSystemConfig(operation, option, &value);
        const std::string text = value ? value : std::to_string(result);
        free(value);
        return text;
    };
    EXPECT_EQ(ask(CRYPTO_CFG_SET, OPT_SSH_MAC, "hmac-sha1"), "0");
    EXPECT_EQ(stored("mac.ssh"), tarix::ConfigValue("hmac-sha1"));
    const auto commits = tarix::journal(tarix::Event::Committed);
    for (const int status : {-1, 2}) {
        tarix::fail("configSet", status);
        EXPECT_EQ(ask(CRYPTO_CFG_SET_DEFAULT, OPT_SSH_MAC), "-1") << status;
    }
    EXPECT_EQ(tarix::journal(tarix::Event::Committed), commits);
    EXPECT_EQ(ask(CRYPTO_CFG_SET_DEFAULT, OPT_SSH_MAC), "0");
    EXPECT_EQ(ask(CRYPTO_CFG_GET, OPT_SSH_MAC), ask(CRYPTO_CFG_GET_DEFAULT, OPT_SSH_MAC));

    tarix::findSwitch(0)->config["fips.inside"] = tarix::findSwitch(0)->config["fips.selftests"] = 2;
    EXPECT_EQ(ask(CRYPTO_CFG_GET, OPT_COMPLIANCE_FIPS_INSIDE), "yes");
    EXPECT_EQ(ask(CRYPTO_CFG_GET, OPT_FIPS_SELFTESTS), "0");
    EXPECT_EQ(ask(CRYPTO_CFG_GET, OPT_COMPLIANCE_BOOTPROM), "-1");
    EXPECT_EQ(getMySwitch(), 1);
    EXPECT_EQ(countAlg("a,b\nc,d,e", 1), 2);
}

} // namespace
