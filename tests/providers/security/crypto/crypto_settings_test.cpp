// The crypto settings of the chassis, changed through their class and directly in their store.
#include "tarix/config.h"
#include "tarix/config_transfer.h"
#include "tarix/switch.h"
#include "tests/providers/security/crypto/crypto_test.h"

namespace mox::test {
namespace {

constexpr char settings[] = "SecCryptoCfg";

struct CryptoSettingsTest : CryptoTest {
    CryptoSettingsTest() { session.flags = 0; } // REST has no leaf for FIPS inside
};

// Works in logical switch 1 to show that the settings of the chassis can be changed and read from
// there, and that each request leaves the caller in the switch it came from.
TEST_F(CryptoSettingsTest, EachChangeReadsBackInAnyLogicalSwitch)
{
    enter(1);
    const Values changes = {
        {"SshCipherConfiguration", "aes256-ctr"},
        {"SshKexConfiguration", "ecdh-sha2-nistp384"},
        {"SshMacConfiguration", "hmac-sha2-512"},
        {"HttpsCipherConfiguration", "ECDHE+AESGCM"},
        {"Httpstlsv13CipherConfiguration", "TLS_AES_256_GCM_SHA384"},
        {"RadiusCipherConfiguration", "AES256"},
        {"LdapCipherConfiguration", "AES128"},
        {"SyslogCipherConfiguration", "AESGCM"},
        {"HttpsTlsProtocol", "TLSv1.3"},
        {"RadiusTlsProtocol", "TLSv1"},
        {"LdapTlsProtocol", "TLSv1.2"},
        {"SyslogTlsProtocol", "tlsv1.2"},
        {"ValidationMode", "strict"},
        {"BootUpSelfTestEnabled", "1"},
        {"FipsInsideEnabled", "1"},
    };
    // Starts as the row of an unchanged chassis and takes over each change, so the comparison at
    // the end also finds a setting that changed without being asked to.
    auto expected = list(settings).at(0);
    EXPECT_EQ(expected["LdapTlsProtocol"], "any");
    EXPECT_EQ(expected["ValidationMode"], "basic");
    EXPECT_FALSE(expected.contains("BootUpSelfTestStatus"));

    Values sofar; // repeats the settings in force, which is no change
    // The third pass, for example, sends three settings of which only the last is new. A request
    // with two real changes is refused, so this succeeds only if the values in force are not
    // counted.
    for (const auto& each : changes) {
        sofar.push_back(each);
        EXPECT_EQ(change(settings, sofar), "") << each.first;
        expected[each.first] = each.second;
    }
    // The status appears only once the self-tests have been enabled, as the check before the loop
    // shows it absent.
    expected["BootUpSelfTestStatus"] = "not-run";
    EXPECT_EQ(list(settings).at(0), expected);
    EXPECT_EQ(getMySwitch(), 1);
    // Fewer than the 15 changes, so not each of them is made with this option.
    EXPECT_EQ(timesRun("-force"), 9u);
    EXPECT_TRUE(comesToRun("restarthttps", 4));
}

TEST_F(CryptoSettingsTest, RefusesWhatIsWrongAndKeepsTheSettings)
{
    const auto before = list(settings);
    // Most errors name the property at fault. The last value is well formed but unknown, and gets
    // the general text for a failed command instead.
    const std::pair<Values, const char*> cases[] = {
        {{{"SshMacConfiguration", "hmac-sha1"}, {"SshKexConfiguration", "x"}},
         "More than one property specified for configuration"},
        {{{"SyslogCipherConfiguration", ""}}, "Empty SYSLOG Cipher property"},
        {{{"SyslogCipherConfiguration", "AES;reboot"}}, "Invalid Syslog Cipher property"},
        {{{"SshCipherConfiguration", std::string(1000, 'a')}}, "Invalid SSH Cipher property"},
        {{{"LdapTlsProtocol", "TLSv1.3"}}, "Invalid LDAP TLS PROTOCOL property"},
        {{{"ValidationMode", "Strictly"}}, "Invalid Validation Mode property"},
        {{{"SshCipherConfiguration", "rot13"}}, "Operation failed, invalid configuration"},
    };
    for (const auto& [values, error] : cases)
        EXPECT_EQ(change(settings, values), error);

    const Values inside{{"FipsInsideEnabled", "1"}};
    // The command reports success in words and then adds a line. That line counts as the error,
    // although the exit code is 0.
    tarix::installCommand("/tarix/link_bin/seccryptocfg", "echo FIPS inside mode has been set to; echo No licence");
    EXPECT_EQ(change(settings, inside), "No licence");
    tarix::installCommand("/tarix/link_bin/seccryptocfg", "exit 1");
    EXPECT_EQ(change(settings, inside), "Operation failed, invalid configuration");
    // The words of success don't count when the command is ended by a signal.
    tarix::installCommand("/tarix/link_bin/seccryptocfg", "echo FIPS inside mode has been set to; kill $$");
    EXPECT_EQ(change(settings, inside), "Operation failed, invalid configuration");
    EXPECT_EQ(list(settings), before);
}

TEST_F(CryptoSettingsTest, AnUnreadableKeyEndsAReadButLosesNoChange)
{
    // Takes the stored key away, so that reading the settings fails partway through.
    tarix::findSwitch(0)->config.erase("kex.ssh");
    auto row = list(settings).at(0);
    EXPECT_VALUES(row, {"error", "Failed to get SSH Kex Algorithms list from the config file"},
                  {"SshMacConfiguration", ""});
    // What was read before the missing key stays in the row beside the error.
    EXPECT_NE(row["SshCipherConfiguration"], "");
    // The old value can't be compared with the new one here, yet the change must be made, and it
    // also makes the setting readable again.
    EXPECT_EQ(change(settings, {{"SshKexConfiguration", "curve25519-sha256"}}), "");
    EXPECT_EQ(list(settings).at(0)["SshKexConfiguration"], "curve25519-sha256");

    // Asks for "0" while the current state can't be read. Taking the unreadable state for "0"
    // would make this look like no change and drop the request.
    for (const char* name : {"BootUpSelfTestEnabled", "FipsInsideEnabled"}) {
        // Counted anew for each name, because the journal still holds the commands of the pass
        // before.
        const auto before = timesRun("-value no");
        tarix::fail("secFipsGet", -1);
        EXPECT_EQ(change(settings, {{name, "0"}}), "");
        EXPECT_GT(timesRun("-value no"), before) << name;
    }
}

// The two resets differ: the one for security defaults sets stricter values of its own, and only
// the one that clears everything brings back the row of the start.
TEST_F(CryptoSettingsTest, AResetBringsThoseOfANewChassisBack)
{
    const auto fresh = list(settings);
    for (auto& [number, one] : tarix::model().switches)
        one.enabled = false;
    EXPECT_EQ(change(settings, {{"SshMacConfiguration", "hmac-sha2-512"}}), "");
    EXPECT_GE(factory_reset(RESET_SECURITY_DEFAULTS), 0);
    auto secure = list(settings).at(0);
    EXPECT_EQ(secure["SshMacConfiguration"], "hmac-sha2-256,hmac-sha2-512");
    EXPECT_EQ(secure["HttpsTlsProtocol"], "TLSv1.2");
    EXPECT_GE(factory_reset(RESET_CLEAR_ALL), 0);
    EXPECT_EQ(list(settings), fresh);
}

// Returns the value that the store gives, or its result when there is none.
std::string ask(int32_t operation, int32_t option, const char* given = nullptr)
{
    // The store uses one pointer in both directions, so a given text has to lose its const. A null
    // afterwards means that there is no value and the result is returned.
    auto* value = const_cast<char*>(given);
    const int32_t result = secCryptoSystemConfig(operation, option, &value);
    // The text is copied before the store's memory is freed, and freeing a null pointer does
    // nothing.
    const std::string text = value ? value : std::to_string(result);
    free(value);
    return text;
}

TEST_F(CryptoSettingsTest, TheStoreReportsFailedWritesAndCommitsNothingThen)
{
    enter(1);
    EXPECT_EQ(ask(CRYPTO_CFG_SET, OPT_SSH_MAC, "hmac-sha1"), "0");
    EXPECT_EQ(stored("mac.ssh"), tarix::ConfigValue("hmac-sha1"));
    // Taken after the successful write, so that the comparison covers only the failing ones.
    const auto commits = tarix::journal(tarix::Event::Committed);
    // Negative and positive results both count as a failed write and become -1.
    for (const int status : {-1, 2}) {
        tarix::fail("configSet", status);
        EXPECT_EQ(ask(CRYPTO_CFG_SET_DEFAULT, OPT_SSH_MAC), "-1") << status;
    }
    EXPECT_EQ(tarix::journal(tarix::Event::Committed), commits);
    EXPECT_EQ(ask(CRYPTO_CFG_SET_DEFAULT, OPT_SSH_MAC), "0");
    EXPECT_EQ(ask(CRYPTO_CFG_GET, OPT_SSH_MAC), ask(CRYPTO_CFG_GET_DEFAULT, OPT_SSH_MAC));
    EXPECT_EQ(getMySwitch(), 1);
}

TEST_F(CryptoSettingsTest, TheStoreReadsFipsSettingsFromTheDefaultSwitch)
{
    enter(1);
    // Sets both keys of switch 0 to 2 while switch 1 is the current one. The same 2 then reads as
    // "yes" for one option and as "0" for the other.
    tarix::findSwitch(0)->config["fips.inside"] = tarix::findSwitch(0)->config["fips.selftests"] = 2;
    EXPECT_EQ(ask(CRYPTO_CFG_GET, OPT_COMPLIANCE_FIPS_INSIDE), "yes");
    EXPECT_EQ(ask(CRYPTO_CFG_GET, OPT_FIPS_SELFTESTS), "0");
    EXPECT_EQ(ask(CRYPTO_CFG_GET, OPT_COMPLIANCE_BOOTPROM), "-1");
    EXPECT_EQ(getMySwitch(), 1);
}

TEST(CryptoLists, OnlyTheFirstLineCounts)
{
    // The line break ends the count after "a" and "b". Counting by commas through the whole text
    // would give 4.
    EXPECT_EQ(countAlg("a,b\nc,d,e", 1), 2);
}

} // namespace
} // namespace mox::test
