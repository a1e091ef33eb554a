// Clients read an object, edit one value and send the whole object back. In plain sessions, values that the switch does
// not have or does not show read as empty, 0 or false.
#include "core/kit/repeated_set.h"
#include "tarix/security.h"
#include "tarix/standin/identity/login.h"
#include "tests/providers/identity/access/access_test.h"

namespace mox::test {
namespace {

using SentBackTest = AccessTest;

// Each object is read, changed in one value and written back whole in a plain session. Reading it
// again must give the first reading with just that value replaced.
TEST_F(SentBackTest, OnlyTheEditedValueChanges)
{
    session.flags = 0;
    ASSERT_EQ(change("PasswdCfg", {{"minLength", "10"}}), ""); // the first change also activates the policy
    const struct {
        const char* name;
        Values keys;
        Value edited;
    } edits[] = {
        {"PasswdCfg", {}, {"minLength", "9"}},
        {"UserConfig", {{"Name", "user"}}, {"Description", "x"}},
        {"LdapCfg", {{"LdapRole", "storage-admins"}}, {"SwitchRole", "user"}},
        {"AAARadiusServer", {{"Server", "192.0.2.41"}}, {"ServerPort", "1813"}},
        {"TacacsPServer", {{"Server", "192.0.2.43"}}, {"EncryptionType", "aes256"}},
    };
    for (const auto& [name, keys, edited] : edits) {
        auto expected = read(name, keys);
        expected[edited.first] = edited.second;
        EXPECT_EQ(edit(name, keys, {edited}), "") << name;
        EXPECT_EQ(read(name, keys), expected);
    }
    // Secrets aren't shown when a server is read, so the objects above went back without them. The
    // stored ones must have survived.
    auto& servers = tarix::model().part<tarix::RemoteLogin>().servers;
    EXPECT_EQ(servers[SEC_RADIUS][0].secret(), "radius-Pass1");
    EXPECT_NE(servers[SEC_TACACS][0].secret(), "");

    EXPECT_REFUSALS(change, "PasswdCfg", {{{"hashType", "md5"}, {"minLength", "10"}}, extra},
                    {{{"passwdCfgAction", ""}}, "Invalid action parameter"});
    EXPECT_REFUSALS(change, "UserConfig", {{{"Name", "user"}, {"ChassisAccess", ""}}, extra});
    // With only the key beside it, an empty secret counts as a wish to change it and is refused.
    EXPECT_REFUSALS(change, "AAARadiusServer",
                    {{{"Server", "192.0.2.41"}, {"Secret", ""}}, "The shared secret must have 1 to 128 characters"});
}

// "OFF" and a mode of the same login service: one of them is edited, and the other comes back as it was read.
TEST_F(SentBackTest, ARepeatedChangeOfTheLoginModeChangesNothingMore)
{
    // The value that differs from the present mode is taken as the edited one. From "local", OFF
    // with "radiuslocal" gives "radius;local", because OFF is what was read. From "radius;local"
    // the same two values give "local", because now OFF is new.
    const struct {
        const char* before;
        const char* name;
        Values values;
        const char* after;
    } cases[] = {
        {"local", "RadiusConfig", {{"radius", "OFF"}, {"local", "radiuslocal"}}, "radius;local"},
        {"radius;local", "RadiusConfig", {{"radius", "OFF"}, {"local", "radiuslocal"}}, "local"},
        {"radius;local", "RadiusConfig", {{"radius", "OFF"}, {"local", "radiuslocalbackup"}}, "radius;localbackup"},
        {"local", "RadiusConfig", {{"radius", "ON"}, {"local", "OFF"}}, "radius"},
        {"local", "TacacsConfig", {{"state", "OFF"}, {"local", "tacacslocal"}}, "tacacs+;local"},
        {"tacacs+;local", "TacacsConfig", {{"state", "OFF"}, {"local", "tacacslocal"}}, "local"},
        {"tacacs+;local", "TacacsConfig", {{"state", "ON"}, {"local", "tacacslocalbackup"}}, "tacacs+;localbackup"},
    };
    for (const auto& [before, name, values, after] : cases) {
        SCOPED_TRACE(name + values[0].second + values[1].second);
        // The first two cases send the same request. Without forgetting, the second could be taken
        // for a repetition of the first.
        forgetAllSets();
        ASSERT_EQ(change("ServerOrder", {{"AuthMode", before}}), "");
        // Judged by the mode alone, the second sending would undo the first: "local" would become
        // "radius;local" and then "local" again. It must be recognised as a repetition.
        for (const char* time : {"first", "again"}) {
            change(name, values);
            EXPECT_EQ(columns(list("ServerOrder"), "AuthMode"), Texts{after}) << time;
        }
        // Once another request has put the old mode back, the same values must take effect again
        // instead of being passed over as a repetition.
        ASSERT_EQ(change("ServerOrder", {{"AuthMode", before}}), "");
        change(name, values);
        EXPECT_EQ(columns(list("ServerOrder"), "AuthMode"), Texts{after}) << "after somebody else has undone it";
    }
}

// Each request holds nothing but its secret, so it fails for want of other values. The caller's
// instance must still contain the secret afterwards, so that it can be completed and sent again.
TEST_F(SentBackTest, AnObjectKeepsItsSecretForACorrectedRequest)
{
    const struct {
        int32_t opcode;
        const char* name;
        Value secret;
    } requests[] = {
        {MOX_OP_CREATE, "AAARadiusServer", {"Secret", "shared"}},
        {MOX_OP_SET, "TacacsServer", {"secret", "shared"}},
        {MOX_OP_CREATE, "SecAuthSecret", {"PeerSecret", "their-secret"}},
        {MOX_OP_SET, "passwd", {"newPassword", "New-Pass12"}},
        {MOX_OP_SET, "sshutil_pub_key_action", {"loginPassword", "remote-Pass1"}},
    };
    for (const auto& [opcode, name, secret] : requests) {
        EXPECT_NE(run(opcode, name, {secret}), "") << name;
        EXPECT_EQ(textOf(*last->find(secret.first.c_str())), secret.second) << name;
    }
}

// The last change equals the second one word for word. Since the roles were altered in between, it
// must be carried out and not be skipped as already done.
TEST_F(ChassisAccessTest, ARepeatedRequestUndoesWhatSomebodyElseHasChanged)
{
    const Value name{"Name", "ada"}, roles{"VFRoleList", "role-id=user=1-128"};
    // Reads the account anew at each call, so it shows the state after the latest request.
    const auto rolesNow = [&] { return read("UserConfig", {name})["VFRoleList"]; };
    EXPECT_EQ(create("UserConfig", {name, {"Password", "New-Pass12"}, roles, {"ChassisAccess", "user"}}), "");
    EXPECT_EQ(change("UserConfig", {name, roles, {"ChassisAccess", "admin"}}), "");
    enter(1);
    EXPECT_EQ(change("UserConfig", {name, {"VFRoleList", "role-id=admin=1-128"}}), "");
    EXPECT_EQ(rolesNow(), "role-id=admin=1-128");
    enter(0);
    EXPECT_EQ(change("UserConfig", {name, roles, {"ChassisAccess", "admin"}}), "");
    EXPECT_EQ(rolesNow(), roles.second);
}

// An account without a chassis role reads with empty text there, and the whole object comes back
// like that. Empty roles must then mean "none", for a change as for a create, and leave the
// existing roles alone.
TEST_F(ChassisAccessTest, ARoleThatAnAccountLacksIsSentBack)
{
    // This matters for the result: without it, an empty ChassisAccess is refused as an invalid
    // chassis role, as the tests of LDAP groups show.
    session.flags = 0;
    const Values edited{{"Name", "user"}, {"Description", "x"}, {"Role", ""}, {"ChassisAccess", ""}};
    EXPECT_EQ(change("UserConfig", edited), "");
    EXPECT_EQ(read("UserConfig", {edited[0]})["Description"], "x");
    EXPECT_EQ(read("UserConfig", {edited[0]})["VFRoleList"], "role-id=user=1-128");
    EXPECT_EQ(create("LdapCfg", {{"LdapRole", "ops"}, {"SwitchRole", "user=1"}, {"ChassisAccess", ""}}), "");
    EXPECT_VALUES(read("LdapCfg", {{"LdapRole", "ops"}}), {"SwitchRole", "user=1"}, {"HomeAD", "0"},
                  {"ChassisAccess", ""});
    EXPECT_EQ(
        create("UserConfig",
               {{"Name", "ada"}, {"Password", "New-Pass12"}, {"VFRoleList", "role-id=user=1"}, {"ChassisAccess", ""}}),
        "");
}

} // namespace
} // namespace mox::test
