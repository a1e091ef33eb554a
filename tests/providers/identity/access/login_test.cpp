// Login servers for REST and for other clients, and the authentication mode.
#include <mox/classes/identity_login.h>
#include <mox/identity.h>

#include "tarix/standin/identity/login.h"
#include "platform/system/child.h"
#include "tarix/security.h"
#include "tests/providers/identity/access/access_test.h"

namespace mox::test {
namespace {

using LoginTest = AccessTest;

// Drives the login server and mode classes through the fixture's create, change, edit, read, list
// and remove, then compares the answer text with what the model holds. An empty answer means
// success; anything else is the message the client gets. The same servers are reached through two
// families of classes with different property names, so a server written through one is often read
// through the other. The helper here returns a reference into the model, which shows what requests
// do not reveal, such as the stored form of a secret. The last two tests call the library
// functions for other components directly.
auto& stored(int kind)
{
    return tarix::model().part<tarix::RemoteLogin>().servers[kind];
}

TEST_F(LoginTest, ANewServerHasItsDefaultsInBothModelsAndShowsNoSecret)
{
    // The secret starts with a dash and is accepted, whereas a server name that starts with one is
    // refused.
    ASSERT_EQ(create("AAARadiusServer", {{"Server", "r.example"}, {"Secret", "-shared"}}), "");
    // Position is 3 because two RADIUS servers are configured before this one. The object has no
    // Secret entry, although one was just stored.
    EXPECT_EQ(read("AAARadiusServer", {{"Server", "r.example"}}), (Object{{"Server", "r.example"},
                                                                          {"ServerPort", "1812"},
                                                                          {"Interval", "3"},
                                                                          {"Authentication", "chap"},
                                                                          {"EncryptionType", "none"},
                                                                          {"Position", "3"}}));
    // Naming Secret in the read does not bring it out either; the whole read becomes an error.
    EXPECT_EQ(read("AAARadiusServer", {{"Server", "r.example"}, {"Secret", ""}})["error"],
              "0xff100f; object: Not supported");

    // Written through one class and listed through the other: PEAP comes back as PEAP-MSCHAPV2,
    // and the secret is present but empty.
    ASSERT_EQ(create("TacacsPServer", {{"Server", "t.example"}, {"Secret", "shared"}, {"Authentication", "PEAP"}}), "");
    EXPECT_EQ(list("TacacsServer").back(), (Object{{"CreationClassName", "Zorvant_TacacsServer"},
                                                   {"server", "t.example"},
                                                   {"port", "49"},
                                                   {"secret", ""},
                                                   {"timeout", "3"},
                                                   {"authentication", "PEAP-MSCHAPV2"},
                                                   {"Encryption", "NONE"}}));
    // The number of attempts is not part of the listing above, so it is taken from the model.
    EXPECT_EQ(stored(SEC_TACACS).back().attempts, 3);

    // Port, Timeout and TlsMode reappear below as ServerPort, Interval and TlsMode, with "ldaps!"
    // listed as plain ldaps.
    ASSERT_EQ(create("AdirServer", {{"Server", "l.example"}, {"Port", "636"}, {"Timeout", "9"}, {"TlsMode", "ldaps!"}}),
              "");
    EXPECT_EQ(list("LdapServer").back(), (Object{{"Server", "l.example"},
                                                 {"ServerPort", "636"},
                                                 {"Domain", "local"},
                                                 {"Interval", "9"},
                                                 {"TlsMode", "ldaps"},
                                                 {"Position", "2"}}));
    // Each class removes one server: the one created through AdirServer goes through LdapServer,
    // and the one that was there before goes through AdirServer.
    EXPECT_EQ(remove("LdapServer", {{"Server", "l.example"}}), "");
    EXPECT_EQ(remove("AdirServer", {{"Server", "ldap.example"}}), "");
    // The sizes are unsigned, so a sum of 0 means that both lists are empty.
    EXPECT_EQ(list("LdapServer").size() + list("AdirServer").size(), 0u);
    EXPECT_EQ(read("AdirServer", {{"Server", "ldap.example"}})["error"], "LDAP Configuration does not exist");
    // The two answers are joined, so the result is empty only if both removals succeed.
    EXPECT_EQ(remove("TacacsPServer", {{"Server", "t.example"}}) + remove("TacacsServer", {{"server", "192.0.2.43"}}),
              "");
    // An empty TACACS list is one object with an error text, unlike the LDAP lists above, which
    // simply have no entries.
    EXPECT_EQ(columns(list("TacacsServer"), "error"), Texts{"list of tacacs entries is empty"});
}

TEST_F(LoginTest, TheStoredSecretFollowsEachChangeOfSecretOrEncryption)
{
    // A reference, so each check below sees the current state. It keeps meaning the same server
    // because this test neither adds, removes nor moves one.
    const auto& server = stored(SEC_RADIUS)[0];
    // Only the encryption is named, so the secret already stored has to be converted: it still
    // reads as radius-Pass1, but its stored form no longer contains that text.
    ASSERT_EQ(change("AAARadiusServer", {{"Server", server.name}, {"EncryptionType", "AES256"}}), "");
    EXPECT_EQ(server.secret(), "radius-Pass1");
    EXPECT_LACKS(server.storedSecret, "Pass1");
    // Port -1 and an empty Encryption leave those settings alone: the port is still 1812 at the
    // end, and the new secret is stored encrypted like the old one.
    ASSERT_EQ(
        change("RadiusServer", {{"server", server.name}, {"secret", "another"}, {"port", "-1"}, {"Encryption", ""}}),
        "");
    EXPECT_EQ(server.secret(), "another");
    EXPECT_NE(server.storedSecret, "another");
    // A copy, not a reference, so that it can be compared with the stored form after the edits.
    const auto encrypted = server.storedSecret;
    // With encryption made to fail, the two edits succeed only if they leave the secret alone.
    // Encrypting it again for a mere change of timeout would give an error here.
    tarix::fail("encryptPassword", -2);
    EXPECT_EQ(edit("AAARadiusServer", {{"Server", server.name}}, {{"Interval", "7"}}), "");
    EXPECT_EQ(edit("RadiusServer", {{"server", server.name}}, {{"timeout", "8"}}), "");
    EXPECT_EQ(server.storedSecret, encrypted);
    // Turning encryption off brings the stored form back to the plain secret.
    ASSERT_EQ(change("RadiusServer", {{"server", server.name}, {"Encryption", "NONE"}}), "");
    EXPECT_EQ(server.storedSecret, "another");
    EXPECT_EQ(server.port, 1812);

    tarix::fail("encryptPassword", -2);
    EXPECT_EQ(change("AAARadiusServer", {{"Server", server.name}, {"EncryptionType", "aes256"}}),
              "Radius shared secret encryption failed");
    // The failed request must not leave the server marked as encrypted while its secret is still
    // stored in plain form.
    EXPECT_EQ(server.encryption, SEC_NOT_ENCRYPTED);
}

TEST_F(LoginTest, RefusedRequestsLeaveTheListAsItWas)
{
    // Together these two make a request that would be accepted, so each row that adds to them or
    // replaces one is refused for its own fault. The lengths of 256 lie beyond what a name or a
    // secret may have. The name a..b passes the property check and fails only when it is looked
    // up, hence the different kind of message.
    const Value fresh{"Server", "r.example"}, secret{"Secret", "shared"};
    EXPECT_REFUSALS(
        create, "AAARadiusServer", {{secret}, "missing SERVER property"},
        {{{"Server", "-r"}, secret}, "invalid SERVER property"},
        {{{"Server", std::string(256, 'r')}, secret}, "invalid SERVER property"},
        {{{"Server", "a..b"}, secret}, "Name or service not known"}, {{fresh}, "Missing shared secret"},
        {{fresh, {"Secret", "a\nb"}}, "Secret: invalid SECRET property"},
        {{fresh, {"Secret", std::string(256, 's')}}, "Secret: invalid SECRET property"},
        {{fresh, secret, {"Position", "1"}}, "Position: Position attribute not supported while adding a AAA server"},
        {{fresh, secret, {"Authentication", "peap"}}, "Authentication: invalid AUTHENTICATION property"},
        {{fresh, secret, {"EncryptionType", "des"}}, "EncryptionType: invalid ENCRYPTIONTYPE property"},
        {{{"Server", "192.0.2.41"}, secret}, "The server is configured already"});
    EXPECT_REFUSALS(remove, "AAARadiusServer", {{{"Server", "192.0.2.41"}, {"ServerPort", "1"}}, extra});
    // The bad TlsMode and the unknown name come with a valid Interval, which must not be applied
    // on its own. Names are compared with their case, so LDAP.example is not the configured
    // ldap.example.
    EXPECT_REFUSALS(change, "LdapServer",
                    {{{"Server", "ldap.example"}, {"Interval", "7"}, {"TlsMode", "LDAPS"}},
                     "0xffffffff Invalid setting for LDAP TLS mode configuration (valid values: ldaps/starttls)"},
                    {{{"Server", "ldap.example"}, {"Domain", "a\nb"}}, "Domain: invalid DOMAIN property"},
                    {{{"Server", "LDAP.example"}, {"Interval", "7"}}, "(no text)"});
    // The second row has a bad port and a bad authentication; the answer names the port, so the
    // order of the checks matters to clients.
    EXPECT_REFUSALS(create, "RadiusServer", {{{"server", "r.example"}, {"port", "1"}}, "missing SECRET property"},
                    {{{"server", "r.example"},
                      {"port", "x"},
                      {"secret", "s"},
                      {"timeout", "3"},
                      {"authentication", "chapter"},
                      {"Encryption", ""}},
                     "Failed to add Radius configuration (r.example): The port must be from 1 to 65535"});
    // In the third row the answer is about the timeout, although the port is 0 as well.
    EXPECT_REFUSALS(change, "AdirServer", {{{"Port", "1"}}, "object: missing SERVERNAME property"},
                    {{{"Server", "other"}, {"Port", "1"}}, "Server: invalid Adir name"},
                    {{{"Server", "ldap.example"}, {"Port", "0"}, {"Timeout", "x"}}, "Timeout: invalid timeout value"},
                    {{{"Server", "ldap.example"}, {"Port", "1"}, {"TlsMode", "tls"}}, "TlsMode: invalid tls value"});
    // A code without a text of its own ends up as "Unknown error", and the failure is reported as
    // an entry of the list instead of as an empty list.
    tarix::fail("secAuthconfGet", -4000);
    EXPECT_EQ(columns(list("TacacsPServer"), "error"), Texts{"Tacacs configuration failed: Unknown error"});
}

TEST_F(LoginTest, ServersMoveByPositionOrByOrder)
{
    // The long form of the address is stored in its short form, which is the name that the
    // requests below use.
    ASSERT_EQ(create("AAARadiusServer", {{"Server", "2001:0db8:0:0:0:0:0:1"}, {"Secret", "shared"}}), "");
    EXPECT_EQ(change("AAARadiusServer", {{"Server", "2001:db8::1"}, {"Position", "1"}}), "");
    // Moving a server to the position it already has is a success, not an error.
    EXPECT_EQ(change("AAARadiusServer", {{"Server", "2001:db8::1"}, {"Position", "1"}}), "");
    EXPECT_EQ(columns(list("AAARadiusServer"), "Server"), (Texts{"2001:db8::1", "192.0.2.41", "radius.example"}));

    EXPECT_EQ(change("RadiusConfig", {{"serverOrder", "radius.example;;192.0.2.41"}}), "");
    // The first name is valid, but the unknown second one refuses the whole order, so 2001:db8::1
    // does not move to the front.
    EXPECT_EQ(change("RadiusConfig", {{"serverOrder", "2001:db8::1;unknown"}}), "serverOrder: radius name invalid");
    tarix::fail("secRadiusChange", -3);
    EXPECT_EQ(change("AAARadiusServer", {{"Server", "2001:db8::1"}, {"Position", "1"}}),
              "The server's name or address is not valid");
    // Still the order set by the one accepted serverOrder: neither the refused order nor the
    // failed move has left a trace.
    EXPECT_EQ(columns(list("RadiusServer"), "server"), (Texts{"radius.example", "192.0.2.41", "2001:db8::1"}));
}

TEST_F(LoginTest, AllClassesShareOneMode)
{
    // The steps depend on their order, as each starts from the mode the previous one left. The
    // last four texts are the expected AuthMode, then what the RADIUS, TACACS and directory
    // classes say about it. For example, local ON gives radius;localbackup, and local OFF alone
    // then gives radius. From radius;local, however, radius ON together with local OFF changes
    // nothing. The directory class says Local only while the mode is local, and OFF while another
    // service is in use.
    const struct {
        const char* name;
        Values values;
        const char *mode, *radiusLocal, *tacacsLocal, *directory;
    } steps[] = {
        {"RadiusConfig", {{"radius", "ON"}, {"local", "ON"}}, "radius;localbackup", "radiuslocalbackup", "OFF", "OFF"},
        {"RadiusConfig", {{"local", "OFF"}}, "radius", "OFF", "OFF", "OFF"},
        {"ServerOrder", {{"AuthMode", "radius;local"}}, "radius;local", "radiuslocal", "OFF", "OFF"},
        {"RadiusConfig", {{"radius", "ON"}, {"local", "OFF"}}, "radius;local", "radiuslocal", "OFF", "OFF"},
        {"RadiusConfig",
         {{"radius", "OFF"}, {"serverOrder", "Get on serverOrder not supported"}, {"local", "radiuslocal"}},
         "local",
         "OFF",
         "OFF",
         "Local"},
        {"TacacsConfig", {{"local", "TacacsLocal"}}, "tacacs+;local", "OFF", "tacacslocal", "OFF"},
        {"AdirConfig", {{"ActiveDirectory", "ADIRLOCALBACKUP"}}, "ldap;localbackup", "OFF", "OFF", "Adirlocalbackup"},
        // A class cannot turn off the login through another service.
        {"RadiusConfig", {{"radius", "OFF"}, {"local", "OFF"}}, "ldap;localbackup", "OFF", "OFF", "Adirlocalbackup"},
        {"TacacsConfig", {{"state", "off"}, {"local", ""}}, "ldap;localbackup", "OFF", "OFF", "Adirlocalbackup"},
        {"AdirConfig", {{"ActiveDirectory", "OFF"}}, "local", "OFF", "OFF", "Local"},
        {"TacacsConfig", {{"local", "tacacslocal"}}, "tacacs+;local", "OFF", "tacacslocal", "OFF"},
        {"AdirConfig", {{"ActiveDirectory", "OFF"}}, "tacacs+;local", "OFF", "tacacslocal", "OFF"},
        {"TacacsConfig", {{"state", "Off"}, {"local", "tacacslocal"}}, "local", "OFF", "OFF", "Local"},
    };
    // After each step the mode is read through four classes, so a class that keeps its own idea of
    // it is noticed even if the change came through another one.
    for (const auto& step : steps) {
        SCOPED_TRACE(step.mode);
        EXPECT_EQ(change(step.name, step.values), "");
        EXPECT_EQ(columns(list("ServerOrder"), "AuthMode"), Texts{step.mode});
        EXPECT_EQ(columns(list("RadiusConfig"), "local"), Texts{step.radiusLocal});
        EXPECT_EQ(columns(list("TacacsConfig"), "local"), Texts{step.tacacsLocal});
        EXPECT_EQ(read("AdirConfig")["ActiveDirectory"], step.directory);
    }
    EXPECT_EQ(read("RadiusConfig")["currentRadiusCount"], "2");
    // The answer when state ON finds nothing to change. It is a text, so a caller that takes only
    // an empty answer as success has to know it.
    constexpr char already[] = "state: Tacacs configuration already enabled (warning)";
    ASSERT_EQ(change("TacacsConfig", {{"local", "tacacslocal"}}), "");
    EXPECT_EQ(change("TacacsConfig", {{"state", "ON"}}), already);
    // An empty local counts as not given, so it does not remove the local part of tacacs+;local.
    EXPECT_EQ(change("TacacsConfig", {{"state", "ON"}, {"local", ""}}), already);
    EXPECT_EQ(columns(list("ServerOrder"), "AuthMode"), Texts{"tacacs+;local"});
    // Here local OFF does count beside state ON: the mode goes from tacacs+;local to tacacs+. Only
    // the repetition gets the warning.
    EXPECT_EQ(change("TacacsConfig", {{"state", "ON"}, {"local", "OFF"}}), "") << "local accounts are shut out";
    EXPECT_EQ(columns(list("ServerOrder"), "AuthMode"), Texts{"tacacs+"});
    EXPECT_EQ(change("TacacsConfig", {{"state", "ON"}, {"local", "OFF"}}), already);
}

TEST_F(LoginTest, AnUnknownWordSwitchesNothing)
{
    // A mode with two parts, so that a refused request that switched off either part would show in
    // the check further down.
    ASSERT_EQ(change("ServerOrder", {{"AuthMode", "radius;localbackup"}}), "");
    // The words for radius are matched with their case: ON is accepted elsewhere, on is not. In
    // the third row radius OFF is valid, yet the bad local must stop it too. A mere beginning of a
    // word, such as radiuslocalback, is not enough.
    EXPECT_REFUSALS(change, "RadiusConfig", {{{"radius", "enabled"}}, "radius: invalid parameter"},
                    {{{"radius", "on"}}, "radius: invalid parameter"},
                    {{{"radius", "OFF"}, {"local", "backup"}}, "local: invalid parameter"},
                    {{{"local", "radiuslocalback"}}, "local: invalid parameter"});
    EXPECT_REFUSALS(change, "TacacsConfig", {{{"state", "true"}}, "state: invalid parameter"},
                    {{{"state", "ON"}, {"local", "backup"}}, "local: invalid parameter"});
    for (const char* word : {"on", "Adirbackup"})
        EXPECT_EQ(change("AdirConfig", {{"ActiveDirectory", word}}), "ActiveDirectory: invalid parameter");
    EXPECT_REFUSALS(
        change, "RadiusServer",
        {{{"server", "192.0.2.41"}, {"port", "1645"}, {"Encryption", "AES-256"}}, "Encryption: invalid parameter"});
    EXPECT_EQ(columns(list("ServerOrder"), "AuthMode"), Texts{"radius;localbackup"});

    // If it cannot be found out whether RADIUS is in use, the request fails instead of reporting
    // that there was nothing to turn off.
    tarix::fail("secIsRadiusEnabled", -3);
    EXPECT_EQ(change("RadiusConfig", {{"radius", "OFF"}}), "object: Failed to disable Radius configuration");
    tarix::fail("secIsRadiusLocalBkupEnabled", -3);
    EXPECT_EQ(columns(list("ServerOrder"), "AuthMode"), Texts{"-"}) << "a mode that cannot be read is no other mode";
    // PrimaryAuthLog can stand beside AuthMode in this object; when its value cannot be read it is
    // left out and the mode is still listed.
    tarix::fail("secLogMsgGet", 0);
    EXPECT_EQ(list("ServerOrder"), (std::vector<Object>{{{"AuthMode", "radius;localbackup"}}}));
}

TEST_F(LoginTest, EachClassAddsChangesAndRemovesAServer)
{
    // The key must come first in each set of values, because the loop below takes element 0 to
    // find the server again.
    const Values described{{"server", "s.example"}, {"port", "1812"},          {"secret", "shared"},
                           {"timeout", "3"},        {"authentication", "PAP"}, {"Encryption", "AES256"}};
    const struct {
        const char* name;
        Values server;
        // The value must be written just as the class reads it back, since the loop compares the
        // two texts directly.
        std::pair<std::string, std::string> changed;
    } rows[] = {
        {"RadiusServer", described, {"port", "1645"}},
        {"TacacsServer", described, {"authentication", "CHAP"}},
        {"TacacsPServer", {{"Server", "s.example"}, {"Secret", "shared"}}, {"EncryptionType", "aes256"}},
        {"TacacsPServer", {{"Server", "s.example"}, {"Secret", "shared"}}, {"ServerPort", "4949"}},
        {"TacacsPServer", {{"Server", "s.example"}, {"Secret", "shared"}}, {"Interval", "7"}},
        {"AAARadiusServer", {{"Server", "s.example"}, {"Secret", "shared"}}, {"Interval", "7"}},
        {"LdapServer", {{"Server", "s.example"}, {"ServerPort", "636"}}, {"Domain", "storage.example"}},
    };
    for (const auto& [name, server, changed] : rows) {
        SCOPED_TRACE(name);
        // Taken before the server is created and compared after its removal, so a leftover entry
        // or a change to another server makes the row fail.
        const auto before = list(name);
        EXPECT_EQ(create(name, server), "");
        EXPECT_EQ(change(name, {server[0], changed}), "");
        EXPECT_EQ(read(name, {server[0]})[changed.first], changed.second);
        EXPECT_EQ(remove(name, {server[0]}), "");
        EXPECT_EQ(list(name), before);
    }
}

TEST_F(LoginTest, TheModeDecidesWhetherLocalAccountsLogIn)
{
    // The lengths include the terminating zero: 5 + 1 for the name and 11 + 1 for the password.
    // The section lasts until the call has returned, because the result is computed before local
    // objects are destroyed.
    const auto logsIn = [] {
        const ChildSection children;
        return secPasswdAuth("admin", 6, "admin-Pass1", 12, nullptr, nullptr, nullptr, nullptr) == 0;
    };
    // Mode words are matched with their case, a request without a mode is refused even if its
    // other property is valid, and rsa needs a server that is not configured.
    EXPECT_REFUSALS(change, "ServerOrder", {{{"AuthMode", "LOCAL"}}, "object: Invalid authentication mode"},
                    {{{"PrimaryAuthLog", "0"}}, "object: Missing authentication mode property: authentication-mode"},
                    {{{"AuthMode", "rsa"}}, "No server is configured"});
    ASSERT_EQ(change("ServerOrder", {{"AuthMode", "ldap"}, {"PrimaryAuthLog", "0"}}), "");
    EXPECT_EQ(list("ServerOrder")[0], (Object{{"AuthMode", "ldap"}, {"PrimaryAuthLog", "0"}}));
    EXPECT_EQ(read("ServerOrder"), list("ServerOrder")[0]);
    EXPECT_EQ(read("ServerOrder", {{"NoLogOut", "0"}})["error"], "object: Invalid resource attribute in the request");
    // The mode is ldap without a local part, so the right password of a local account does not
    // help.
    EXPECT_FALSE(logsIn());
    // Refused because the mode is ldap and this is the only LDAP server.
    EXPECT_EQ(remove("LdapServer", {{"Server", "ldap.example"}}),
              "The last server cannot be removed while logins depend on it");
    ASSERT_EQ(change("ServerOrder", {{"AuthMode", "ldap;localbackup"}}), "");
    EXPECT_TRUE(logsIn());
}

TEST_F(LoginTest, OtherComponentsFindServersByTheirExactName)
{
    // One name is the beginning of the other, and the longer one stands first in the array. A
    // comparison of beginnings only would stop at element 1 instead of element 2. The entry
    // without a name has to be passed over.
    char first[] = "radius1", second[] = "radius10";
    secRadConf_t servers[] = {{nullptr}, {second}, {first}};
    secRadConf_t* found = nullptr;
    EXPECT_EQ(radiusNameValid("Radius1", servers, 3, &found), 0);
    // A negative count means no entries, although the name is in the array.
    EXPECT_EQ(radiusNameValid(first, servers, -1, &found), 0);
    EXPECT_EQ(tacacsNameValid(first, servers, 3, &found), 1);
    EXPECT_EQ(found, &servers[2]);

    secLdapConf_t directories[] = {{second}};
    secLdapConf_t* directory = nullptr;
    EXPECT_EQ(ldapNameValid(first, directories, 1, &directory), 0);
    EXPECT_EQ(ldapNameValid(second, directories, 1, &directory), 1);
    EXPECT_EQ(directory, directories);
}

TEST_F(LoginTest, OtherComponentsReadTheRequestedDirectoryMode)
{
    using Answer = std::array<int, 3>; // requested, mode, local only
    // Without the property the first number is 0, which is all that tells "not requested" from
    // OFF. The words are taken in any of the cases shown, even on, which a change of AdirConfig
    // refuses.
    const std::pair<const char*, Answer> cases[] = {
        {nullptr, {0, 0, 0}},     {"on", {1, 1, 0}},    {"ADIRLOCALBACKUP", {1, 2, 0}},
        {"Adirlocal", {1, 3, 0}}, {"local", {1, 0, 1}}, {"OFF", {1, 0, 0}},
    };
    for (const auto& [text, expected] : cases) {
        const auto configuration = object(ZORVANT_ADIRCONFIG_ID);
        if (text)
            set(&session, *configuration, ZORVANT_ADIRCONFIG_ACTIVEDIRECTORY_ID, text);
        // No expected answer contains -1, so an output that the call fails to write is noticed.
        Answer answer{-1, -1, -1};
        localAdirEnableRequested(&session, configuration.get(), nullptr, &answer[0], &answer[1], &answer[2]);
        EXPECT_EQ(answer, expected) << (text ? text : "none");
    }
}

} // namespace
} // namespace mox::test
