// Local accounts. With virtual fabrics they have a role in each fabric, else a single one.
#include "tarix/geps.h"
#include "tarix/standin/identity/accounts.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

// Sends create, set, delete and read requests for local accounts to a simulated switch and
// compares the error text, the result and the account kept in the model. The two fixtures share
// one base and differ in the preset they start from, which decides whether an account has a role
// in each fabric or just one. A request goes through run(), which adds the name, and the tests
// then look at the outcome through read(), listed() or account(). Tests of rights call logIn()
// first, because the caller's identity lies in the session and in process-wide settings that stay
// until they are set again.
constexpr char invalidInput[] = "Invalid or extra parameters in input request";
constexpr char notPermitted[] = "The caller may not do this to the account";
constexpr char badTimes[] = "Invalid start and end time";
// Index of the chassis role in an account's role table. It lies beyond the fabric ids, which end
// at 128, so a chassis role cannot collide with the role in a fabric.
constexpr int chassis = 255;

// Roles by fabric, such as "admin=1-5".
Value roles(const Texts& each)
{
    // Each text becomes an entry of its own under the key "role-id". Requests and expected answers
    // are both built here, so a list that was read back can be compared directly.
    return {"VFRoleList", entries("role-id", each)};
}

class AccountsTest : public ObjectTest {
protected:
    // With this flag, requests act for the user that logIn() has put into the session. The XML
    // test clears it, so that the credentials in the document count instead.
    explicit AccountsTest(tarix::Preset preset) : ObjectTest(preset) { session.flags = MOX_SESSION_REST; }

    // These are requests about the account of this name. With NULL they have no name.
    std::string run(int32_t opcode, const char* name, Values values)
    {
        // An empty name is still sent, as a Name without text, while NULL sends no Name at all.
        // The two give different errors. The values were passed by copy, so the insertion leaves
        // the caller's list as it was.
        if (name)
            values.insert(values.begin(), {"Name", name});
        const auto errors = ObjectTest::run(opcode, "UserConfig", values);
        const auto* password = last->find("Password");
        // Checked here so that each create, set and delete in these tests also proves that its
        // reply does not give the password back, whether the request succeeded or not.
        EXPECT_TRUE(!password || textOf(*password).empty());
        return errors;
    }
    std::string create(const char* name, const Values& values) { return run(MOX_OP_CREATE, name, values); }
    std::string change(const char* name, const Values& values) { return run(MOX_OP_SET, name, values); }
    std::string remove(const char* name, const Values& values = {}) { return run(MOX_OP_DELETE, name, values); }
    Object read(const char* name) { return ObjectTest::read("UserConfig", name ? Values{{"Name", name}} : Values{}); }

    // Wraps the list that was read in the same form as roles(), so that a test can compare both
    // with a single EXPECT_EQ.
    Value rolesOf(const char* name) { return {"VFRoleList", read(name)["VFRoleList"]}; }
    Texts listed() { return columns(list("UserConfig"), "Name"); }

    // Gives a reference into the model itself, so tests can also set states directly, such as a
    // lock or an end time that a request would refuse. The account must exist, since at() does not
    // add one.
    tarix::Account& account(const std::string& name)
    {
        return tarix::model().part<tarix::Accounts>().accounts.at(name);
    }

    // The session of a user who has logged in at a front end.
    void logIn(const char* name)
    {
        // The session gets a copy of the role table, so changes made to the account afterwards do
        // not reach it. A test that alters the caller's roles has to log in after that. The table
        // is indexed by fabric and includes the chassis entry, so the session's table must be as
        // long.
        const auto& roles = account(name).roles;
        std::copy(roles.begin(), roles.end(), session.roleTable);
        gset_name(name);
        gset_eff_name(name);
        // The single role is the one that the account has in its home fabric, or its only one
        // without virtual fabrics.
        gset_role(account(name).role.c_str());
    }
};

class FabricAccountsTest : public AccountsTest {
protected:
    FabricAccountsTest() : AccountsTest(tarix::Preset::Chassis) {}

    // The role list goes last, after the password and the extra values. The password makes this a
    // request for a new account: without one, a create only adds roles to an account that exists.
    std::string add(const char* name, const Texts& withRoles, Values more = {})
    {
        more.push_back({"Password", "analytical-1"});
        more.push_back(roles(withRoles));
        return create(name, more);
    }
};

class PlainAccountsTest : public AccountsTest {
protected:
    PlainAccountsTest() : AccountsTest(tarix::Preset::FixedPort) {}
};

// ---- With virtual fabrics

TEST_F(FabricAccountsTest, AnAccountIsCreatedAndReadBack)
{
    // No HomeAD is given, so the lowest fabric with a role becomes the home. Here that is 1, from
    // "user=1-3", and so the account's own role is user although admin is listed first.
    EXPECT_EQ(add("ada", {"admin=5,7-8", "user=1-3"},
                  {{"Description", "Engines"},
                   {"ChassisAccess", "Operator"},
                   {"PromptChange", "1"},
                   {"AccessStartTime", "08:00"},
                   {"AccessEndTime", "17:30"}}),
              "");
    EXPECT_TRUE(account("ada").hasPassword("analytical-1"));
    EXPECT_EQ(account("ada").role, "user") << "that of the home fabric";

    auto ada = read("ada");
    EXPECT_EQ(ada["HomeAD"], "1");
    EXPECT_EQ(ada["Description"], "Engines");
    // It was sent as "Operator": the role's name is matched without regard to case and shown in
    // lower case.
    EXPECT_EQ(ada["ChassisAccess"], "operator");
    EXPECT_EQ(ada["AccessStartTime"], "08:00");
    EXPECT_EQ(ada["AccessEndTime"], "17:30");
    EXPECT_EQ(ada["Status"], "1");
    EXPECT_EQ(ada["PromptChange"], "1");
    EXPECT_EQ(ada["Locked"], "0");
    // With virtual fabrics the roles are shown in VFRoleList only, so there is no Role.
    for (const char* id : {"Password", "Role"})
        EXPECT_FALSE(ada.contains(id)) << id;
    EXPECT_EQ(rolesOf("ada"), roles({"admin=5,7-8", "user=1-3"}));

    // An explicit home overrides the lowest fabric: with home 5 the role is admin, not the user
    // role of fabric 1.
    EXPECT_EQ(add("eve", {"admin=5", "user=1"}, {{"HomeAD", "5"}}), "");
    EXPECT_EQ(account("eve").role, "admin");
    EXPECT_EQ(listed(), (Texts{"ada", "admin", "eve", "root", "user"}));
    EXPECT_EQ(remove("eve"), "");
    EXPECT_EQ(remove("eve"), "The account does not exist");
}

TEST_F(FabricAccountsTest, RoleListsAreChecked)
{
    constexpr char badList[] = "The list of fabric ids is not valid", badId[] = "The fabric id is not valid";
    constexpr char noRole[] = "The role does not exist", twice[] = "A fabric id is listed twice";
    // The error tells how far the check got. An entry without a role, an equals sign or a leading
    // digit has the wrong form, a bad range is a bad list, and a number outside 1 to 128 or with a
    // letter behind it is a bad id. 4294967297 is 2^32 + 1, which would pass as fabric 1 if it
    // were cut to 32 bits. In "admin=2", "user=1-3" fabric 2 is covered by both entries, which
    // counts as listed twice.
    const struct {
        Texts roles;
        const char* error;
    } cases[] = {
        {{}, invalidInput},
        {{""}, invalidInput},
        {{"admin"}, invalidInput},
        {{"admin="}, invalidInput},
        {{"admin=x"}, invalidInput},
        {{"nobody=1"}, noRole},
        {{"root=1"}, noRole},
        {{"admin=5-3"}, badList},
        {{"admin=1--2"}, badList},
        {{"admin=1-"}, badList},
        {{"admin=1-2-3"}, badList},
        {{"admin=1x"}, badId},
        {{"admin=0"}, badId},
        {{"admin=129"}, badId},
        {{"admin=4294967297"}, badId},
        {{"admin=1,1"}, twice},
        {{"admin=2", "user=1-3"}, twice},
        {{"admin=9", "user="}, invalidInput},
    };
    // She must exist before the loop, because each list is also tried as a change to her roles.
    EXPECT_EQ(add("eve", {"user=1"}), "");
    for (const auto& [list, error] : cases) {
        const std::string shown = list.empty() ? "" : list.back();
        EXPECT_EQ(add("ada", list), error) << shown;
        EXPECT_EQ(change("eve", {{"Description", "x"}, roles(list)}), error) << shown;
    }
    // The map's key is "role" instead of "role-id", so the entry counts as lacking its key even
    // though "user=1" itself is a valid role.
    EXPECT_EQ(create("ada", {{"Password", "analytical-1"}, {"VFRoleList", "role=user=1"}}),
              "Invalid or extra parameters in input request");
    EXPECT_EQ(last->operationError->library.rc, MOX_MISSING_KEY);

    EXPECT_EQ(create("ada", {{"Password", "analytical-1"}}), invalidInput);
    EXPECT_EQ(add("ada", {"user=1"}, {{"Role", "user"}}), invalidInput);
    EXPECT_EQ(add("ada", {"user=1"}, {{"HomeAD", "2"}}), "The account has no role in its home fabric");
    // 2147483649 is 2^31 + 1, too large for a signed 32-bit number, and must be refused instead of
    // wrapping round.
    EXPECT_EQ(add("ada", {"user=1"}, {{"HomeAD", "2147483649"}}), badId);
    EXPECT_EQ(add("ada", {"user=1"}, {{"ChassisAccess", "nobody"}}), "The chassis role does not exist");
    // No refused creation may leave a partial account behind, so "ada" must not be listed.
    EXPECT_EQ(listed(), (Texts{"admin", "eve", "root", "user"}));
    EXPECT_EQ(rolesOf("eve"), roles({"user=1"}));
}

TEST_F(FabricAccountsTest, RolesAreAddedAndWithdrawn)
{
    EXPECT_EQ(add("ada", {"user=3", "admin=7"}, {{"AccessStartTime", "08:00"}, {"AccessEndTime", "17:30"}}), "");
    // Set in the model to show that adding and withdrawing roles does not unlock the account.
    account("ada").locked = true;

    // A create without a password for an existing account adds the roles to those it has, whereas
    // a set would replace them.
    EXPECT_EQ(create("ada", {roles({"operator=1-2"})}), "");
    EXPECT_EQ(rolesOf("ada"), roles({"admin=7", "user=3", "operator=1-2"}));
    // The home stays at 3 although fabric 1 is now the lowest with a role. It moves only when its
    // own role goes away.
    EXPECT_EQ(account("ada").homeFabric, 3);
    EXPECT_EQ(create("eve", {roles({"user=1"})}), "The account does not exist");

    // The role has to match as well as the fabric: in fabric 7 the account is admin, not user.
    EXPECT_EQ(remove("ada", {roles({"user=7"})}), "The account does not have that role in the fabric");
    EXPECT_EQ(remove("ada", {roles({"user=3"})}), "");
    // The role in home fabric 3 was withdrawn, so the home moves to the lowest one left, which is
    // 1 from "operator=1-2", and the account's own role follows it.
    EXPECT_EQ(account("ada").homeFabric, 1);
    EXPECT_EQ(account("ada").role, "operator");
    // This list names all roles that are left. An account must keep at least one, so none of them
    // is withdrawn, as the list read below confirms.
    EXPECT_EQ(remove("ada", {roles({"operator=1-2", "admin=7"})}), "The account would have no role in any fabric");
    EXPECT_EQ(remove("ada", {roles({"admin=7"}), {"Description", "x"}}), invalidInput);
    EXPECT_EQ(remove("admin", {roles({"admin=7"})}), "The account belongs to the system");
    EXPECT_EQ(create("admin", {roles({"user=7"})}), "The account belongs to the system");
    EXPECT_EQ(rolesOf("ada"), roles({"admin=7", "operator=1-2"}));
    // Access times are kept as minutes after midnight, so 17:30 is 17 * 60 + 30 = 1050.
    EXPECT_EQ(account("ada").accessEnd, 17 * 60 + 30) << "its other settings stay";
    EXPECT_TRUE(account("ada").locked);
}

TEST_F(FabricAccountsTest, ASetReplacesTheRolesAndKeepsTheRest)
{
    EXPECT_EQ(add("ada", {"user=3", "admin=7"}, {{"ChassisAccess", "user"}, {"Description", "Engines"}}), "");
    // The old fabrics 3 and 7 are dropped, not merged with the new ones. The home was 3, which has
    // no role any more, so the lowest new fabric, 5, takes its place.
    EXPECT_EQ(change("ada", {roles({"operator=5", "admin=9"})}), "");
    EXPECT_EQ(rolesOf("ada"), roles({"admin=9", "operator=5"}));
    EXPECT_EQ(account("ada").homeFabric, 5);
    EXPECT_EQ(account("ada").role, "operator");
    EXPECT_EQ(account("ada").roles[chassis], role::user);

    EXPECT_EQ(change("ada", {{"HomeAD", "3"}}), "The account has no role in its home fabric");
    // The home is judged by the list in the same request. Fabric 5 still has a role in the
    // account, but the new list would leave only fabric 9.
    EXPECT_EQ(change("ada", {roles({"admin=9"}), {"HomeAD", "5"}}), "The account has no role in its home fabric");
    EXPECT_EQ(change("ada", {{"HomeAD", "9"}}), "");
    EXPECT_EQ(account("ada").role, "admin");
    EXPECT_EQ(change("ada", {{"ChassisAccess", "ADMIN"}}), "");
    EXPECT_EQ(account("ada").roles[chassis], role::admin);
    EXPECT_EQ(rolesOf("ada"), roles({"admin=9", "operator=5"}));
    EXPECT_EQ(account("ada").homeFabric, 9);
    EXPECT_EQ(account("ada").description, "Engines");
    EXPECT_EQ(change("ada", {{"Role", "user"}}), invalidInput);
    EXPECT_EQ(change("admin", {roles({"user=1"})}), "The account belongs to the system")
        << "the rules see its new role";
    EXPECT_EQ(change("admin", {roles({"admin=5", "user=1"})}), "The account belongs to the system");
}

TEST_F(FabricAccountsTest, NobodyRaisesTheOwnRights)
{
    EXPECT_EQ(add("ada", {"admin=10"}), "");
    EXPECT_EQ(add("eve", {"user=10", "admin=20"}), "");
    EXPECT_EQ(add("bob", {"operator=10"}), "");
    // A copy, not a reference, so that it keeps the state from before the refused requests.
    const auto before = tarix::model().part<tarix::Accounts>().accounts;
    const struct {
        const char* caller;
        int32_t opcode;
        const char* name;
        // Ada is admin in fabric 10 only. Whatever gives or takes a role in 11 or 20, or sets a
        // chassis role, is beyond her rights, even if the rest of the request concerns fabric 10.
        // Bob, an operator, may not even change his own description.
        Values givens;
    } refused[] = {
        {"ada", MOX_OP_SET, "ada", {roles({"admin=10,20"})}},
        {"ada", MOX_OP_CREATE, "ada", {roles({"user=20"})}},
        {"ada", MOX_OP_SET, "ada", {{"ChassisAccess", "admin"}}},
        {"ada", MOX_OP_CREATE, "new", {{"Password", "analytical-1"}, roles({"admin=10-11"})}},
        {"ada", MOX_OP_SET, "eve", {roles({"user=10"})}}, // would remove a role in another fabric
        {"ada", MOX_OP_DELETE, "eve", {roles({"admin=20"})}},
        {"ada", MOX_OP_DELETE, "eve", {}},
        {"bob", MOX_OP_SET, "bob", {roles({"admin=10"})}},
        {"bob", MOX_OP_SET, "bob", {{"Description", "x"}}},
    };
    for (const auto& [caller, opcode, name, givens] : refused) {
        logIn(caller);
        EXPECT_EQ(run(opcode, name, givens), notPermitted) << caller << ' ' << name << ' ' << opcode;
    }
    // The loop's own variable "account" hides the method of that name, hence the "this->".
    for (const auto& [name, account] : before)
        EXPECT_EQ(this->account(name.c_str()).roles, account.roles) << name;
    logIn("ada");
    // Within her own fabric an admin may raise somebody else, so the refusals above come from the
    // fabrics and not from the request as such.
    EXPECT_EQ(change("bob", {roles({"admin=10"})}), "");
}

TEST_F(FabricAccountsTest, RolesOfOnesOwnMayAllowPartOfTheChanges)
{
    constexpr int helper = 40;
    tarix::model().part<tarix::Accounts>().roles["helper"] = {.id = helper, .gid = 710};
    EXPECT_EQ(add("ada", {"helper=10-12"}), "");
    EXPECT_EQ(add("bob", {"user=10,11"}), "");
    logIn("ada");
    // The rights are checked in the order "change", "addlf", "deletelf", each for the caller's three fabrics.
    const auto changeWithout = [&](int options, const Values& givens) {
        // An option takes three checks, one for each of the fabrics 10 to 12. Thus options = 2
        // covers the first six checks, those for "change" and "addlf", and leaves "deletelf" to be
        // granted.
        tarix::fail("rbac_udrole_check_permission", 0, 3 * options);
        return change("bob", givens);
    };
    EXPECT_EQ(changeWithout(1, {{"Description", "x"}}), notPermitted);
    tarix::fail("rbac_udrole_check_permission", -77, 3);
    EXPECT_EQ(change("bob", {{"Description", "x"}}), notPermitted) << "a right that cannot be asked for";
    // Bob has 10 and 11, so this list adds fabric 12. With all three options refused there is no
    // right left that could allow it.
    EXPECT_EQ(changeWithout(3, {roles({"user=10-12"})}), notPermitted);
    // The right to add roles is enough here, and a harmless setting such as the description passes
    // along with the list.
    EXPECT_EQ(changeWithout(1, {roles({"user=10-12"}), {"Description", "x"}}), "");
    // Going from 10-12 to 12 only removes roles, so "deletelf" alone allows it.
    EXPECT_EQ(changeWithout(2, {roles({"user=12"})}), "");
    EXPECT_EQ(rolesOf("bob"), roles({"user=12"}));

    // A setting that opens the account or locks its user out needs the right to "change", also beside a role list.
    account("bob").locked = true;
    const auto list = roles({"user=11-12"});
    // The last pair would leave the user a single minute a day to log in, which amounts to a lock.
    for (const Values& givens : {Values{list, {"Locked", "0"}},
                                 {list, {"Status", "0"}},
                                 {list, {"PromptChange", "1"}},
                                 {list, {"AccessStartTime", "01:00"}, {"AccessEndTime", "01:01"}}})
        EXPECT_EQ(changeWithout(1, givens), notPermitted) << givens[1].first;
    // Values equal to the present state are no changes and so need no right to "change". Only the
    // added fabric 11 counts.
    EXPECT_EQ(changeWithout(1, {list, {"Locked", "1"}, {"Status", "1"}}), "") << "as they are";
    EXPECT_TRUE(account("bob").locked);
}

TEST_F(FabricAccountsTest, UsersReadTheirOwnAccount)
{
    // Both accounts have a token, so the "0" that the user reads below comes from who asks and not
    // from the account.
    account("user").restToken = account("admin").restToken = true;
    logIn("user");
    tarix::environment().authType = 1;
    EXPECT_EQ(read("user")["Authtokenpresent"], "0");
    EXPECT_RESULT(result, MOX_SUCCESS, "");
    read("admin");
    EXPECT_RESULT(result, 0xff150a, "RBAC permission denied.");
    // For a user without the right to see others, the list shrinks to the own account instead of
    // failing.
    EXPECT_EQ(listed(), Texts{"user"});

    logIn("admin");
    EXPECT_EQ(read("user")["Authtokenpresent"], "1");
    // An unknown account is told inside the object that is returned. The request itself still
    // counts as a success, with a general text in the result.
    EXPECT_EQ(read("nobody")["error"], "The account does not exist");
    EXPECT_RESULT(result, MOX_SUCCESS, "Unable to get account information");
    EXPECT_EQ(read(nullptr)["error"], "missing NAME property");
    tarix::fail("secAcctGet2", -7);
    // A list that cannot be fetched comes back as a single row with the error in place of a name.
    EXPECT_EQ(listed(), Texts{"cannot get account list"});
}

// One refused request and both places where its fault may show: the error that run() returns and
// the text in the result. They are separate because many faults reach only the first.
struct Refusal {
    int32_t opcode;
    const char* name;
    Values givens;
    std::string error;
    std::string resultText;
};
constexpr char invalidParameters[] = "Invalid input parameters";

TEST_F(FabricAccountsTest, TheFirstFaultIsToldAndSomeInTheResultToo)
{
    constexpr char badName[] = "Name: missing or invalid NAME property", noName[] = "missing NAME property",
                   withoutName[] = "missing or invalid NAME property";
    const Value password{"Password", "analytical-1"}, other{"Description", "x"}, badStart{"AccessStartTime", "8"};
    // Rows with two faults fix the order of the checks. On a create, an unknown role is told
    // before a bad start time, but the bad time before fabric id 0: roles are looked up first,
    // then times, then ids. On a delete, entries are judged one by one, so the missing role in
    // fabric 2 is told before the bad id 0 behind it.
    const Refusal refusals[] = {
        {MOX_OP_CREATE, "", {{"Locked", "1"}}, invalidInput, invalidParameters},
        {MOX_OP_CREATE, "", {password}, badName, ""},
        {MOX_OP_CREATE, "", {roles({"user=1"})}, badName, invalidParameters},
        {MOX_OP_CREATE, nullptr, {roles({"user=1"})}, withoutName, ""},
        {MOX_OP_CREATE, nullptr, {{"Status", "1"}}, withoutName, ""},
        {MOX_OP_CREATE, "new", {{"Role", "user"}}, "missing or invalid NEWPASSWORD  property", ""},
        {MOX_OP_CREATE, "new", {password, roles({"nobody=1"}), badStart}, "The role does not exist", ""},
        {MOX_OP_CREATE, "new", {password, roles({"user=0"}), badStart}, badTimes, ""},
        {MOX_OP_CREATE, "new", {roles({"user="})}, invalidInput, invalidParameters},
        {MOX_OP_SET, nullptr, {other}, noName, ""},
        {MOX_OP_SET, "root", {password}, invalidInput, ""},
        {MOX_OP_SET, "ada", {other, password}, invalidInput, invalidParameters},
        {MOX_OP_SET, "ada", {roles({"user"})}, "The list of fabric ids is not valid", ""},
        {MOX_OP_SET, "ada", {roles({"user="})}, invalidInput, ""},
        {MOX_OP_SET, "ada", {{"Role", "admin"}, {"HomeAD", "2147483649"}}, "The fabric id is not valid", ""},
        {MOX_OP_SET, "ada", {other, roles({}), badStart}, invalidInput, invalidParameters},
        {MOX_OP_DELETE, nullptr, {}, noName, noName},
        {MOX_OP_DELETE, nullptr, {roles({"user=1"})}, invalidInput, invalidParameters},
        {MOX_OP_DELETE, "ada", {roles({})}, invalidInput, ""},
        {MOX_OP_DELETE, "ada", {roles({"user=2", "user=0"})}, "The account does not have that role in the fabric", ""},
    };
    // Must come before the loop, since the set and delete rows for "ada" expect faults in the
    // request and not a missing account.
    EXPECT_EQ(add("ada", {"user=1"}), "");
    for (const auto& row : refusals) {
        EXPECT_EQ(run(row.opcode, row.name, row.givens), row.error) << &row - refusals;
        // Rows without a text follow rows with one, so this also catches a text left over from an
        // earlier request. The pointer difference printed on failure is the row's index, from 0.
        EXPECT_EQ(std::string(result.text), row.resultText) << &row - refusals;
    }
}

TEST_F(FabricAccountsTest, TheAccountLibraryJudgesFabricsAndHomes)
{
    // The library's answer is taken as it is: fabric 7 becomes the home although the roles are in
    // 1 and 9, where 1 would be the usual choice.
    tarix::fail("secAcctVFConvert", 7);
    EXPECT_EQ(add("ada", {"user=1", "admin=9"}), "");
    EXPECT_EQ(account("ada").homeFabric, 7);
    tarix::fail("secAcctGetRoleFromGID", 0, 2); // the first call is for the caller's role
    EXPECT_EQ(add("eve", {"user=1"}), "The role does not exist");
    // Fabric 9 is a proper home for this account, so only the library's code can cause the
    // refusal. A code without a text of its own gives the general message.
    tarix::fail("secAcctADListCheck", -99);
    EXPECT_EQ(change("ada", {{"HomeAD", "9"}}), "The account library has failed");
    tarix::fail("secAcctGetVFList", -99);
    EXPECT_EQ(remove("ada", {roles({"admin=9"})}), "The account library has failed");
}

// ---- Without virtual fabrics

TEST_F(PlainAccountsTest, TheFirstFaultIsToldAndSomeInTheResultToo)
{
    const Value password{"Password", "analytical-1"}, role{"Role", "user"};
    // HomeAD is not accepted on a create here either, yet the second row expects the fault in the
    // times, which is therefore found first.
    const Refusal refusals[] = {
        {MOX_OP_CREATE, "new", {roles({"user=1"})}, invalidInput, ""},
        {MOX_OP_CREATE, "new", {password, role, {"HomeAD", "1"}, {"AccessStartTime", "8"}}, badTimes, ""},
        {MOX_OP_SET, "user", {roles({"user=1"})}, invalidInput, invalidParameters},
        {MOX_OP_DELETE, "user", {roles({"user=1"})}, invalidInput, ""},
    };
    for (const auto& row : refusals) {
        EXPECT_EQ(run(row.opcode, row.name, row.givens), row.error) << &row - refusals;
        EXPECT_EQ(std::string(result.text), row.resultText) << &row - refusals;
    }
    logIn("user");
    tarix::fail("secAcctRuleCheck1", -99, 2); // rights are checked before the rules
    EXPECT_EQ(create("new", {password, role}), notPermitted);
    EXPECT_EQ(change("user", {{"Description", "x"}}), notPermitted);
}

TEST_F(PlainAccountsTest, AnAccountHasOneRole)
{
    const Value password{"Password", "analytical-1"};
    EXPECT_EQ(create("ada", {password, {"Role", "operator"}, {"Status", "0"}, {"Locked", "0"}}), "");
    auto ada = read("ada");
    EXPECT_EQ(ada["Role"], "operator");
    EXPECT_EQ(ada["Status"], "0");
    for (const char* id : {"Password", "HomeAD", "VFRoleList", "ChassisAccess"})
        EXPECT_FALSE(ada.contains(id)) << id;

    // The base has 12 characters and 29 more make 41, just one over the limit of 40.
    const std::string longPassword = "analytical-1" + std::string(29, 'x');
    const struct {
        const char* name;
        Values givens;
        const char* error;
    } refused[] = {
        {"eve", {password}, invalidInput},
        {"eve", {password, {"Role", "nobody"}}, "The role does not exist"},
        {"eve", {password, {"Role", "user"}, {"Locked", "1"}}, invalidInput},
        {"eve", {password, {"Role", "user"}, {"DefaultPasswordStatus", "1"}}, invalidInput},
        {"eve", {password, {"Role", "user"}, {"HomeAD", "1"}}, invalidInput},
        {"eve", {password, {"Role", "user"}, {"ChassisAccess", "user"}}, invalidInput},
        {"eve", {password, roles({"user=1"})}, invalidInput},
        {"eve", {{"Role", "user"}}, "missing or invalid NEWPASSWORD  property"},
        {"eve", {{"Role", "user"}, {"Password", ""}}, "Password: missing or invalid NEWPASSWORD  property"},
        {"eve", {{"Role", "user"}, {"Password", "\xc3\xa4nalytical"}}, "Password contains invalid characters"},
        {"eve", {{"Role", "user"}, {"Password", "short"}}, "The password is too short"},
        // With such a password, its owner could never change it: they cannot enter it as the old one.
        {"eve", {{"Role", "user"}, {"Password", "analytical\n1"}}, "Password contains invalid characters"},
        {"eve", {{"Role", "user"}, {"Password", " analytical-1"}}, "Password contains invalid characters"},
        {"eve", {{"Role", "user"}, {"Password", longPassword}}, "Password must be between 8 and 40 characters long."},
        {"eve", {password, {"Role", "user"}, {"Description", "a\nb"}}, invalidInput},
        {"", {password, {"Role", "user"}}, "Name: missing or invalid NAME property"},
        {nullptr, {password, {"Role", "user"}}, "missing or invalid NAME property"},
        {"ada", {password, {"Role", "user"}}, "The account already exists"},
    };
    for (const auto& [name, givens, error] : refused)
        EXPECT_EQ(create(name, givens), error);
    // Each refused creation must leave the list alone, so "eve" is missing and "ada" is there
    // once.
    EXPECT_EQ(listed(), (Texts{"ada", "admin", "root", "user"}));

    EXPECT_EQ(change("ada", {{"Role", "user"}, {"Description", "Engines"}}), "");
    EXPECT_EQ(account("ada").role, "user");
    EXPECT_EQ(change("ada", {{"Role", "nobody"}}), "The role does not exist");
    EXPECT_EQ(change("ada", {{"HomeAD", "3"}}), "The account has no role in its home fabric");
    EXPECT_EQ(change("ada", {roles({"user=1"})}), invalidInput);
    EXPECT_EQ(remove("ada", {roles({"user=1"})}), invalidInput);
    EXPECT_EQ(remove("ada"), "");
    EXPECT_EQ(remove("admin"), "The account belongs to the system");
}

TEST_F(PlainAccountsTest, NobodyRaisesTheOwnRights)
{
    const Value password{"Password", "analytical-1"};
    EXPECT_EQ(create("guard", {password, {"Role", "securityadmin"}}), "");
    EXPECT_EQ(create("bob", {password, {"Role", "operator"}}), "");
    logIn("guard");
    // A security admin manages accounts but may not hand out more than its own role: neither to
    // itself, nor through a new account, nor by touching one that ranks higher.
    EXPECT_EQ(change("guard", {{"Role", "admin"}}), notPermitted);
    EXPECT_EQ(create("new", {password, {"Role", "admin"}}), notPermitted);
    EXPECT_EQ(change("admin", {{"Status", "0"}}), notPermitted);
    EXPECT_EQ(change("bob", {{"Role", "user"}}), "");
    // Logging in after the change above matters: the session now holds the role user, and Bob
    // cannot take back the operator role he had.
    logIn("bob");
    EXPECT_EQ(change("bob", {{"Role", "operator"}}), notPermitted);
    EXPECT_EQ(remove("guard"), notPermitted);
}

TEST_F(PlainAccountsTest, OnlyDifferencesReachTheAccount)
{
    // The failure stays armed through the next request, which succeeds because nothing differs and
    // the library is not called. The change to "user" after it does call the library and meets the
    // failure. The order of these two requests is therefore essential.
    tarix::fail("secAcctChange", -99);
    const Values asItIs = {
        {"Description", "The root account"}, {"Status", "1"}, {"Role", "root"}, {"Authtokenpresent", "1"}};
    EXPECT_EQ(change("root", asItIs), "");
    EXPECT_EQ(change("user", {{"Description", "The user"}}), "The account library has failed");
    tarix::fail("secAcctChange", -10); // this code is a success, too
    EXPECT_EQ(change("user", {{"Description", "The user"}}), "");

    EXPECT_EQ(change("root", {{"Description", "x"}}), "Named account does not exist.");
    EXPECT_EQ(change("user", {{"Password", "analytical-1"}}), invalidInput);
    EXPECT_EQ(change("user", {{"Description", "x"}, {"Authtokenpresent", "1"}}), invalidInput);
    EXPECT_EQ(change("nobody", {{"Description", "x"}}), "The account does not exist");
    EXPECT_EQ(change("user", {{"PromptChange", "1"}, {"Locked", "1"}}), "");
    // Once a password change is enforced, it cannot be taken back by a request. Unlocking, which
    // follows, must leave it in force too.
    EXPECT_EQ(change("user", {{"PromptChange", "0"}}),
              "Cannot disable password change enforcement if password has expired already");
    EXPECT_EQ(change("user", {{"Locked", "0"}}), "");
    EXPECT_TRUE(account("user").changeEnforced);
    EXPECT_FALSE(account("user").locked);
}

TEST_F(PlainAccountsTest, AccessEndsAtValidTimesOnly)
{
    const auto times = [](const char* start, const char* end) {
        return Values{{"AccessStartTime", start}, {"AccessEndTime", end}};
    };
    // Hours end at 23 and minutes at 59, both need two digits, the separator is a colon, and
    // nothing may follow, not even a space.
    for (const auto& [start, end] :
         {std::pair{"24:00", "10:00"}, {"08:60", "09:00"}, {"8:00", "17:30"}, {"08:00", "17:30 "}, {"08-00", "17:30"}})
        EXPECT_EQ(change("user", times(start, end)), badTimes) << start << '-' << end;
    // The account has no access times yet, so a start alone would leave them half set. The read
    // below confirms that nothing was stored.
    EXPECT_EQ(change("user", {{"AccessStartTime", "08:00"}}), badTimes);
    EXPECT_VALUES(read("user"), {"AccessStartTime", ""}, {"AccessEndTime", ""});

    EXPECT_EQ(change("user", times("00:00", "10:00")), "");
    // Midnight is minute 0 and has to be shown as a time, not taken for an account without access
    // times.
    EXPECT_EQ(read("user")["AccessStartTime"], "00:00");
    EXPECT_EQ(change("user", {{"Description", "x"}}), "");
    EXPECT_EQ(change("user", times("", "")), "");
    EXPECT_EQ(change("user", times("08:00", "")), "");
    EXPECT_EQ(change("user", {{"AccessEndTime", ""}}), badTimes);
    // Even a new description sends the stored times through this call, so its failure stops a
    // change that has nothing to do with times.
    tarix::fail("secModifyAccessDayTime", -1);
    EXPECT_EQ(change("user", {{"Description", "y"}}), "Operation failed, invalid configuration found for this user");
    EXPECT_EQ(read("user")["AccessEndTime"], "10:00") << "other changes leave the times alone";
    EXPECT_EQ(change("user", times("17:00", "08:00")), "") << "over midnight";
    EXPECT_EQ(account("user").accessStart, 17 * 60);
    EXPECT_EQ(change("user", times("00:00", "00:00")), "");
    EXPECT_EQ(account("user").accessEnd, 0);
    // 1440 is 24 * 60, one past the last minute of the day, 1439. A request cannot set it, so it
    // is put into the model directly to show that bad stored times block unrelated changes.
    account("user").accessEnd = 1440;
    EXPECT_EQ(change("user", {{"Description", "y"}}), "Operation failed, invalid configuration found for this user");
}

TEST_F(PlainAccountsTest, SomeAccountsCannotBeSwitchedOnOrOff)
{
    const Value password{"Password", "analytical-1"};
    // "rooted" only begins like the root account, but the checks below treat it as that one.
    for (const char* name : {"rooted", "maintenance"})
        EXPECT_EQ(create(name, {password, {"Role", "user"}}), "");
    tarix::model().part<tarix::Accounts>().fips["fips.simulate"] = 1;
    EXPECT_EQ(change("rooted", {{"Status", "0"}}), "Simulate mode is in active state. Cannot disable root account.");
    tarix::fail("secFipsGet", -1);
    EXPECT_EQ(change("rooted", {{"Status", "0"}}), "Error in retrieving fips.simulate");
    // The simulate mode has to be off again, or the requests to disable "rooted" below would still
    // be refused because of it.
    tarix::model().part<tarix::Accounts>().fips.clear();

    tarix::model().chassis.supplierBranded = true;
    for (const char* name : {"rooted", "maintenance"}) {
        EXPECT_EQ(change(name, {{"Status", "0"}}), "");
        // Switching off works and only switching on again is refused. The message says "root" for
        // "rooted" but gives the other account its full name.
        EXPECT_EQ(change(name, {{"Status", "1"}}),
                  (name[0] == 'r' ? "root" : name) + std::string(" cannot be enabled in this platform"));
    }
}

TEST_F(PlainAccountsTest, DefaultPasswordsAreShown)
{
    account("user").defaultPassword = true;
    EXPECT_EQ(read("user")["DefaultPasswordStatus"], "1");
    EXPECT_EQ(read("admin")["DefaultPasswordStatus"], "0");
    tarix::fail("is_rest_auth_token_present", -1);
    EXPECT_EQ(read("user").count("Authtokenpresent"), 0u) << "an account whose logins cannot be read shows none";
}

// ---- Documents

TEST_F(FabricAccountsTest, JsonCreatesAndShows)
{
    EXPECT_LACKS(json("UserConfig", "CreateInstance",
                      "'name': 'ada', 'password': 'YW3gsHf1bGRlwZ9y', "
                      "'virtual-fabric-role-id-list': {'role-id': ['admin=1-10', 'user=20']}"),
                 "YW5hbHl0");
    // The document carries the password in encoded form. This shows that the account got the
    // decoded one, while the reply above must not even repeat the start of the encoded text.
    EXPECT_TRUE(account("ada").hasPassword("analytical-1"));
    const auto shown = json("UserConfig", "GetInstance", "'name': 'ada'");
    for (const char* part : {"'admin=1-10','user=20'", "'home-virtual-fabric':1,"})
        EXPECT_HOLDS(shown, part);
    EXPECT_LACKS(shown, "password'");
}

// A request has the rights of the account that it names, not those of the front end.
TEST_F(FabricAccountsTest, XmlRequestsHaveTheRightsOfTheirUser)
{
    EXPECT_EQ(add("guard", {"securityadmin=1-128"}), "");
    // Without the REST flag the rights come from the AuthId in the document, which is why this
    // test does not call logIn().
    session.flags = 0;
    const auto createWith = [&](const char* role, const char* authId) {
        // The arguments follow the order of the placeholders in the document: the AuthId stands in
        // its head, the role near its end.
        return send(format(R"(<Request opcode="CreateInstance" objectCount="1">
            <Authentication AuthType="BASICSESSION" AuthId="%s"/>
            <Class name="Zorvant_UserConfig" majorVersion="1" minorVersion="3" propertyCount="3">
              <Property name="Name" type="string"><Value>new</Value></Property>
              <Property name="Password" type="string" encoding="Base64 Encoding"><Value>YW5hbHl0aWNhbC0x</Value></Property>
              <Property name="VFRoleList" type="valuemap_array" itemCount="1">
                <Value mapId="role-id">%s=1</Value></Property>
            </Class></Request>)",
                           authId, role));
    };
    constexpr char user[] = "dXNlcjp1c2VyLVBhc3Mx", guard[] = "Z3VhcmQ6YW3gsHf1bGRlwZ9y";
    auto& accounts = tarix::model().part<tarix::Accounts>().accounts;
    // The two refusals come from different stages. The plain user is turned away as a whole, while
    // the security admin gets through to the account rules, which forbid granting admin.
    EXPECT_HOLDS(createWith("user", user), "Authorization Error");
    EXPECT_HOLDS(createWith("admin", guard), notPermitted);
    EXPECT_FALSE(accounts.contains("new"));
    // The same request with a role that this user may grant succeeds, so the role alone made the
    // difference. It has to come after the check that "new" does not exist yet.
    const auto reply = createWith("operator", guard);
    EXPECT_TRUE(accounts.contains("new")) << reply;
    EXPECT_LACKS(reply, "YW5hbHl0");
}

} // namespace
} // namespace mox::test
