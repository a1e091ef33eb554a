// The password policies, and changes of passwords.
#include <mox/plugin_kit/switch.h>

#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "tarix/geps.h"
#include "tarix/security.h"
#include "tarix/standin/identity/accounts.h"
#include "tests/documents.h"
#include "tests/providers/identity/access/access_test.h"

namespace mox::test {
namespace {

// Checks the password policy for the switch and for single accounts, and password changes through
// the passwd class. Requests go through the fixture's change, create and remove; the effect is
// then seen in the answer, in a login or in the model's accounts. Tests write to those accounts
// directly to lock one or to make time pass without waiting. Some also record the caller's name,
// role and session flags, because these decide whether the old password may be left out.
class PasswordsTest : public AccessTest {
protected:
    // The journal has to be read before the lookup, or the account could still show its state from
    // before the last command. Reading does not empty it: the hash type test calls this first and
    // still finds both commands. An unknown name throws, as at() does.
    static tarix::Account& account(const std::string& name)
    {
        tarix::journal(tarix::Event::Run); // also applies what commands have changed
        return tarix::model().part<tarix::Accounts>().accounts.at(name);
    }

    // Returns 0 for a successful login. Both lengths count the terminating zero.
    static int logIn(const std::string& name, const std::string& password)
    {
        const ChildSection children;
        return secPasswdAuth(name.c_str(), name.size() + 1, password.c_str(), password.size() + 1, nullptr, nullptr,
                             nullptr, nullptr);
    }

    // An empty old password leaves the property out of the request instead of sending it empty,
    // which is how the tests ask for a change without one. An empty name is still sent.
    std::string passwd(const std::string& old, const std::string& chosen, const std::string& name = "user")
    {
        Values values{{"userName", name}, {"newPassword", chosen}};
        if (!old.empty())
            values.push_back({"oldPassword", old});
        return change("passwd", values);
    }
};

TEST_F(PasswordsTest, ASetChangesOnlyWhatItNames)
{
    auto expected = read("PasswdCfg");
    // These two are absent from the defaults. The first appears once it has been set, which the
    // comparison below relies on.
    EXPECT_FALSE(expected.contains("adminLockOutConsoleAccessEnabled") || expected.contains("expireActivated"));
    const auto defaults = expected;
    const Values changes{{"minLength", "12"},
                         {"charSet", "4"},
                         {"minLowerCaseCharacter", "1"},
                         {"minUpperCaseCharacter", "2"},
                         {"minSpecialCharacter", "3"},
                         {"reverseUserNameAllowed", "1"},
                         {"minDiff", "3"},
                         {"maxPasswordAge", "90"},
                         {"warnOnExpire", "5"},
                         {"lockOutDuration", "20"},
                         {"adminLockOutEnabled", "1"},
                         {"adminLockOutConsoleAccessEnabled", "1"}};
    ASSERT_EQ(change("PasswdCfg", changes), "");
    // Only the named values are replaced or added, so the comparison also fails if a setting that
    // was not named has changed. The one exception, passwdConfigActivated, turns to 1 by itself.
    for (const auto& [name, value] : changes)
        expected[name] = value;
    expected["passwdConfigActivated"] = "1";
    EXPECT_EQ(list("PasswdCfg")[0], expected);

    // The large maxPasswordAge is 2^32 - 9999, which would become -9999 if cut to 32 bits, so it
    // has to be refused before that. The hash type is accepted only along with its action and in
    // lower case, and the default action takes no other settings beside it.
    EXPECT_REFUSALS(
        change, "PasswdCfg", {{{"minLength", "9"}, {"expireActivated", "0"}}, "0xb0000 Deactivation Not Allowed"},
        {{{"adminLockOutEnabled", "0"}, {"adminLockOutConsoleAccessEnabled", "1"}},
         "0xff1002 admin-lock-out-console-access-enabled can not be true when admin-lock-out-enabled is false"},
        {{{"maxPasswordAge", "4294957297"}}, "A value of the password policy is out of range"},
        {{{"hashType", "md5"}}, extra}, {{{"passwdCfgAction", "default"}, {"minLength", "9"}}, extra},
        {{{"passwdCfgAction", "hash-config"}, {"hashType", "SHA512"}}, "The hash type is not valid"},
        {{{"passwdCfgAction", "reset"}}, "Invalid action parameter"});
    // The second round has nothing left to reset and must succeed as well.
    for (int twice = 0; twice < 2; ++twice)
        EXPECT_EQ(change("PasswdCfg", {{"passwdCfgAction", "default"}}), "");
    EXPECT_EQ(read("PasswdCfg"), defaults);
}

TEST_F(PasswordsTest, ThePolicyRefusesWeakPasswordsOfNewAndOldAccounts)
{
    ASSERT_EQ(change("PasswdCfg", {{"minLength", "10"},
                                   {"minNumericCharacter", "2"},
                                   {"repeatCharacterLimit", "2"},
                                   {"sequenceCharacterLimit", "3"},
                                   {"userNameAllowed", "0"},
                                   {"pastPasswordHistory", "2"},
                                   {"minDiff", "2"}}),
              "");
    // Each password breaks one rule: shorty-19 has 9 characters where 10 are needed, one-digit-7
    // has one digit instead of two, waaait-for-19 has three equal letters in a row where two are
    // allowed, and count-4321 has a run of four where three are allowed. The last one counts
    // downwards, so both directions matter, and its length is exactly 10.
    const Value weak[] = {
        {"shorty-19", "The password is too short"},
        {"one-digit-7", "The password lacks the required letters, digits or special characters"},
        {"waaait-for-19", "The password repeats a character too often"},
        {"count-4321", "The password has too many characters in sequence"},
    };
    for (const auto& [password, reason] : weak) {
        // The same rule must hold for a change and for a new account. The change answers with
        // exactly the reason, while the creation only has to contain it.
        EXPECT_EQ(passwd("user-Pass1", password), reason + ". ");
        EXPECT_HOLDS(create("UserConfig", {{"Name", "ada"}, {"Password", password}, {"Role", "user"}}), reason);
    }
    EXPECT_EQ(passwd("user-Pass1", "the-user-19"), "The password holds the name of the account. ");
    // A leading dash, a blank, a backslash, a dollar sign and a quote must reach the command
    // unchanged; the next change proves it by giving this password as the old one.
    ASSERT_EQ(passwd("user-Pass1", "-a \\$'good-19"), "");
    // Only the last character differs, and minDiff asks for two.
    EXPECT_EQ(passwd("-a \\$'good-19", "-a \\$'good-18"), "The password is too similar to the old one. ");
    ASSERT_EQ(passwd("-a \\$'good-19", "better-one-57"), "");
    // This password was replaced one change ago, which is within the history of two.
    EXPECT_EQ(passwd("better-one-57", "-a \\$'good-19"), "The password has been used before. ");
    EXPECT_TRUE(account("user").hasPassword("better-one-57"));
}

TEST_F(PasswordsTest, AChangeUsesTheHashTypeAndLeavesNoTrace)
{
    ASSERT_EQ(
        change("PasswdCfg", {{"passwdCfgAction", "hash-config"}, {"hashType", "sha256"}, {"manualHashChange", "1"}}),
        "");
    // Set directly in the model, so that the check below can show that a change of password clears
    // restToken.
    account("user").defaultPassword = account("user").restToken = true;
    // The blanks at both ends are cut off before the password is stored.
    ASSERT_EQ(passwd("user-Pass1", " another-one "), "");
    EXPECT_TRUE(account("user").hasPassword("another-one"));
    EXPECT_FALSE(account("user").restToken);
    // The new type applies only when a password is set: the third entry, user, has sha256, and the
    // other accounts keep sha512.
    EXPECT_EQ(columns(list("UserPasswdCfg"), "hashType"), (Texts{"sha512", "sha512", "sha256"}));
    // The recorded command line has only the options, not the passwords themselves.
    EXPECT_EQ(tarix::journal(tarix::Event::Run), (Texts{"passwd user -old -new", "storepasswd user"}));
    EXPECT_STREQ(geps_name(), "admin");
}

TEST_F(PasswordsTest, RefusedChangesKeepThePassword)
{
    EXPECT_EQ(passwd("", "another-one"), "Old password not provided.");
    // A line break is refused in the old password and in the new one, each with its own message.
    EXPECT_EQ(passwd("user-Pass1\nanother-one", "another-two"), "Invalid Old Password.");
    EXPECT_EQ(passwd("user-Pass1", "another-one\nmore"), "Password contains invalid characters.");
    // One character more than the 40 that are allowed.
    EXPECT_EQ(passwd("user-Pass1", std::string(41, 'x')), "Password must be between 8 and 40 characters long.");
    EXPECT_EQ(passwd("root-Pass1", "another-one", "root"), "Root user is not supported in REST.");
    EXPECT_EQ(passwd("user-Pass1", "another-one", ""), "No username received.");
    EXPECT_EQ(passwd("user-Pass1", "another-one", "nobody"), "Unknown user name 'nobody'.");
    account("user").locked = true;
    EXPECT_EQ(passwd("user-Pass1", "another-one"), "User account locked.");
    // None of the refusals above has started a command; they were decided from the request and the
    // account alone.
    EXPECT_EQ(tarix::journal(tarix::Event::Run), Texts{});

    // Unlocked again, or the next changes would stop at the lock and not reach the command.
    account("user").locked = false;
    EXPECT_EQ(passwd("wrong-Pass1", "another-one"), "The old password is not correct. ");
    // The replacement prints two lines and ends with status 0, but the change still has to count
    // as failed. The lines come back joined by blanks.
    tarix::installCommand("/tarix/link_bin/passwd", "echo Ended; echo unsuccessfully");
    EXPECT_EQ(passwd("user-Pass1", "another-one"), "Ended unsuccessfully ");
    EXPECT_TRUE(account("user").hasPassword("user-Pass1"));
}

TEST_F(PasswordsTest, OnlyAKnownAdministratorNeedsNoOldPassword)
{
    session.flags = MOX_SESSION_JSON;
    // No name, an unknown name and the owner of the account: none of them may leave out the old
    // password.
    for (const char* caller : {"", "none", "user"}) {
        gset_name(caller);
        EXPECT_EQ(passwd("", "another-one"), "Old password not provided.") << caller;
    }
    gset_name("ada");
    gset_role("operator");
    EXPECT_EQ(passwd("", "another-one"), "Old password not provided.");
    gset_role("admin");
    // If the permission cannot be checked, the answer is the same as for a caller without it. The
    // failure applies to one call only, so the same request succeeds right after.
    tarix::fail("secAcctADPermCheck", -99);
    EXPECT_EQ(passwd("", "another-one"), "Old password not provided.");
    EXPECT_EQ(passwd("", "another-one"), "");
    EXPECT_TRUE(account("user").hasPassword("another-one"));
}

TEST_F(ChassisAccessTest, AnAdministratorOfOneFabricSetsNoPasswordsOfOthers)
{
    constexpr int fabric = 10;
    // bob has a role in fabric 10 only, while eve has roles in 10 and 20.
    for (const std::string name : {"bob", "eve"})
        ASSERT_EQ(create("UserConfig", {{"Name", name},
                                        {"Password", "analytical-1"},
                                        {"VFRoleList", name == "bob" ? "role-id=admin=10" : "role-id=operator=10,20"}}),
                  "");
    session.flags = MOX_SESSION_JSON;
    // The caller is administrator in fabric 10 and has no role in any other.
    std::ranges::fill(session.roleTable, role::none);
    session.roleTable[fabric] = role::admin;
    gset_name("ten");
    enter(mox_Fid2Swno(fabric));
    const Value chosen{"newPassword", "another-one"};
    EXPECT_EQ(change("passwd", {{"userName", "admin"}, chosen}), "Old password not provided.");
    // eve also belongs to fabric 20, where the caller has no rights, so being administrator of 10
    // is not enough. For bob it is.
    EXPECT_EQ(change("passwd", {{"userName", "eve"}, chosen}), "Old password not provided.");
    EXPECT_EQ(change("passwd", {{"userName", "bob"}, chosen}), "");
    // With the old password the same caller may change even the account refused above.
    EXPECT_EQ(change("passwd", {{"userName", "admin"}, {"oldPassword", "admin-Pass1"}, chosen}), "");
}

TEST_F(ChassisAccessTest, WithoutATableOfRolesTheRequestSaysTheOneOnTheChassis)
{
    session.flags = MOX_SESSION_JSON;
    gset_name("ten");
    gset_role("admin");
    // Builds the JSON request by hand, because the caller's rights have to travel with it as a
    // separate argument.
    const auto setPassword = [&](MOX_AuthInfo* caller, const std::string& chosen) {
        const auto document = requestFor(*MOX_getClassByName("Zorvant_passwd"), Form::Json, "SetInstance",
                                         R"("user-name": "admin", "new-password": ")" + chosen + '"');
        return std::string(answerTo(session, wwn, document, caller).result.text);
    };
    // The recorded role is admin and so is the sender's first role, yet the old password is
    // required: without a table of roles, the sender's role on the chassis decides.
    for (const int chassisRole : {role::none, role::user}) {
        MOX_AuthInfo ten = senderWith(role::admin, chassisRole);
        EXPECT_EQ(setPassword(&ten, "YW4rhUymov2opnU="), "Old password not provided.") << chassisRole;
        const RequestRights rights(&ten);
        EXPECT_EQ(callerGroups(session)[10], callerGroups({})[128]);
        // Off for a single comparison and then on again, because the next round expects virtual
        // fabrics.
        tarix::model().chassis.virtualFabrics = false;
        EXPECT_EQ(callerGroups(session)[255], callerGroups(session)[10]);
        tarix::model().chassis.virtualFabrics = true;
    }
    MOX_AuthInfo ofChassis = senderWith(role::admin);
    EXPECT_EQ(setPassword(&ofChassis, "YW4rhUymov2opnU="), "");
    // Without any sender information the recorded role, admin, is enough.
    EXPECT_EQ(setPassword(nullptr, "YW1luSykvy54d16="), "");
}

TEST_F(PasswordsTest, FailedLoginsLockAnAccountForTheDuration)
{
    ASSERT_EQ(change("PasswdCfg", {{"lockOutThreshold", "2"}}), "");
    // Two wrong passwords for each account reach the threshold of 2. user is locked even for the
    // right password, but admin is not, as adminLockOutEnabled is not set here.
    for (const char* name : {"user", "user", "admin", "admin"})
        EXPECT_NE(logIn(name, "guessed"), 0);
    EXPECT_NE(logIn("user", "user-Pass1"), 0);
    EXPECT_EQ(passwd("user-Pass1", "another-one"), "User account locked.");
    EXPECT_EQ(logIn("admin", "admin-Pass1"), 0);
    // Moves the end of the lock back by 1800 seconds, which puts it in the past without waiting.
    account("user").lockedUntil -= 30 * 60;
    EXPECT_EQ(logIn("user", "user-Pass1"), 0);
}

TEST_F(PasswordsTest, PasswordsAreChangedBetweenTheirAges)
{
    ASSERT_EQ(change("PasswdCfg", {{"minPasswordAge", "2"}, {"maxPasswordAge", "90"}}), "");
    // The account gets a maximum age of its own but no minimum, so the 2 days of the general
    // policy still hold for it, as the next change shows.
    ASSERT_EQ(create("UserPasswdCfg", {{"passwdCfgUserName", "user"}, {"maxPasswordAge", "5"}}), "");
    EXPECT_EQ(passwd("user-Pass1", "another-one"), "The password has not reached its minimum age. ");
    // Makes the password 5 days old. That is past the minimum of 2 and reaches the account's own
    // maximum of 5, though not the general 90. The login is refused, but the password can still be
    // changed.
    account("user").passwordSetAt -= 5 * 24 * 60 * 60;
    EXPECT_NE(logIn("user", "user-Pass1"), 0);
    EXPECT_EQ(passwd("user-Pass1", "another-one"), "");
    EXPECT_EQ(logIn("user", "another-one"), 0);
}

TEST_F(PasswordsTest, AnAccountHasItsOwnAges)
{
    const Value user{"passwdCfgUserName", "user"};
    // A policy needs at least one setting, cannot be created with expireActivated, and needs the
    // exact account name: use is only the beginning of user.
    EXPECT_REFUSALS(create, "UserPasswdCfg", {{user}, extra},
                    {{user, {"maxPasswordAge", "9"}, {"expireActivated", "1"}}, extra},
                    {{{"passwdCfgUserName", "use"}, {"maxPasswordAge", "9"}}, "The account does not exist"});
    EXPECT_EQ(change("UserPasswdCfg", {user, {"minPasswordAge", "1"}}),
              "The account has no password policy of its own");
    ASSERT_EQ(create("UserPasswdCfg", {user, {"maxPasswordAge", "90"}}), "");
    // The account already has a policy here. If reading fails, the request must say so and not
    // take the failure for a missing policy and create one.
    for (const char* call : {"configGet", "secPwdCfgParamGetAll"}) {
        tarix::fail(call, -1);
        EXPECT_EQ(create("UserPasswdCfg", {user, {"minPasswordAge", "1"}}), "The password policy cannot be used")
            << call;
    }
    EXPECT_EQ(create("UserPasswdCfg", {user, {"maxPasswordAge", "9"}}), "User specific password config already exists");
    EXPECT_EQ(change("UserPasswdCfg", {user, {"warnOnExpire", "7"}}), "");
    // Only the ages that were set are listed, beside the hash type. The value added by the change
    // stands next to the one from the creation.
    const Object expected{user, {"hashType", "sha512"}, {"maxPasswordAge", "90"}, {"warnOnExpire", "7"}};
    EXPECT_EQ(read("UserPasswdCfg", {user}), expected);
    EXPECT_EQ(list("UserPasswdCfg").back(), expected);
    EXPECT_EQ(read("PasswdCfg")["minLength"], "8");

    EXPECT_EQ(change("UserPasswdCfg", {user, {"expireActivated", "1"}}), "");
    EXPECT_TRUE(account("user").changeEnforced);
    // Enforcing a change works in one direction: once set, it cannot be withdrawn by a request.
    EXPECT_EQ(change("UserPasswdCfg", {user, {"expireActivated", "0"}}),
              "Cannot disable password change enforcement if password has expired already");
    EXPECT_EQ(remove("UserPasswdCfg", {user}), "");
    // The account stays in the list after its policy is removed, with nothing but its hash type.
    EXPECT_EQ(list("UserPasswdCfg").back(), (Object{user, {"hashType", "sha512"}}));
    // Succeeds even though the policy created here is already gone.
    EXPECT_EQ(change("PasswdCfg", {{"passwdCfgAction", "delete-all"}}), "");
}

} // namespace
} // namespace mox::test
