// Local accounts. With virtual fabrics they have a role in each fabric, else a single one.
#include <variant>
#include <mox/classes/identity_accounts.h>

#include "tarix/geps.h"
#include "tests/fixture.h"
#include "tarix/standin/identity/accounts.h"

using namespace mox;
using namespace mox::test;

namespace {

const auto& nameId = ZORVANT_USERCONFIG_NAME_ID;
const auto& passwordId = ZORVANT_USERCONFIG_PASSWORD_ID;
const auto& roleId = ZORVANT_USERCONFIG_ROLE_ID;
const auto& descriptionId = ZORVANT_USERCONFIG_DESCRIPTION_ID;
const auto& enabledId = ZORVANT_USERCONFIG_STATUS_ID;
const auto& changeEnforcedId = ZORVANT_USERCONFIG_PROMPTCHANGE_ID;
const auto& lockedId = ZORVANT_USERCONFIG_LOCKED_ID;
const auto& homeId = ZORVANT_USERCONFIG_HOMEAD_ID;
const auto& rolesId = ZORVANT_USERCONFIG_VFROLELIST_ID;
const auto& chassisRoleId = ZORVANT_USERCONFIG_CHASSISACCESS_ID;
const auto& startId = ZORVANT_USERCONFIG_ACCESSSTARTTIME_ID;
const auto& endId = ZORVANT_USERCONFIG_ACCESSENDTIME_ID;
const auto& defaultPasswordId = ZORVANT_USERCONFIG_DEFAULTPASSWORDSTATUS_ID;
const auto& tokenId = ZORVANT_USERCONFIG_AUTHTOKENPRESENT_ID;

constexpr char invalidInput[] = "Invalid or extra parameters in input request";
constexpr char notPermitted[] = "The caller may not do this to the account";
constexpr char badTimes[] = "Invalid start and end time";
constexpr int admin = 2, user = 3, chassis = 255;

using Roles = std::vector<std::string>;

// A property of a request with its value.
struct Given {
    Given(const MOX_PropertyDesc& id, std::variant<int64_t, const char*> value) : id(&id), value(value) {}
    Given(const Roles& roles) : id(&rolesId), roles(roles) {}

    const MOX_PropertyDesc* id;
    std::variant<int64_t, const char*> value;
    Roles roles;
};
using Request = std::vector<Given>;

class AccountsTest : public SwitchTest {
protected:
    explicit AccountsTest(tarix::Preset preset) : SwitchTest(preset) { session.flags = MOX_SESSION_REST; }

    static std::vector<MapEntry> entriesOf(const Roles& roles)
    {
        std::vector<MapEntry> entries;
        for (const auto& role : roles)
            entries.push_back({"role-id", role});
        return entries;
    }

    InstancePtr request(const char* name, const Request& givens)
    {
        auto instance = object(ZORVANT_USERCONFIG_ID);
        if (name)
            set(&session, *instance, nameId, name);
        for (const auto& given : givens) {
            auto& property = mox::property(&session, *instance, *given.id);
            if (given.id == &rolesId)
                setMaps(property, entriesOf(given.roles));
            else
                std::visit([&](auto value) { setValue(property, value); }, given.value);
        }
        return instance;
    }

    // Returns the text of the error, or an empty text on success.
    std::string run(int32_t opcode, const char* name, const Request& givens)
    {
        const auto instance = request(name, givens);
        const auto result = opcode == MOX_OP_CREATE   ? MOX_CreateInstance(&session, wwn, instance.get())
                            : opcode == MOX_OP_DELETE ? MOX_DeleteInstance(&session, instance.get(), wwn)
                                                      : MOX_SetInstance(&session, instance.get(), wwn);
        EXPECT_EQ(result.code, MOX_SUCCESS) << result.text;
        resultText = result.text;
        EXPECT_FALSE(findText(*instance, passwordId) && *findText(*instance, passwordId) != "");
        for (const auto& property : instance->properties) {
            if (const auto error = propertyError(*instance, *property->id); !error.empty())
                return error;
        }
        EXPECT_TRUE(!holdsError(instance->operationError) || instance->operationErrorOpcode == opcode);
        return textOfError(instance->operationError);
    }
    std::string create(const char* name, const Request& givens) { return run(MOX_OP_CREATE, name, givens); }
    std::string change(const char* name, const Request& givens) { return run(MOX_OP_SET, name, givens); }
    std::string remove(const char* name, const Request& givens = {}) { return run(MOX_OP_DELETE, name, givens); }

    // Reads all properties of an account.
    InstancePtr read(const char* name)
    {
        auto instance = request(name, {});
        MOX_AddAllProperties(&session, instance.get());
        readResult = MOX_GetInstance(&session, wwn, instance.get());
        return instance;
    }
    Roles rolesOf(const char* name)
    {
        Roles roles;
        const auto instance = read(name);
        for (const auto& entry : mapsOf(*find(*instance, rolesId)))
            roles.push_back(entry.value);
        return roles;
    }
    Roles listed()
    {
        MOX_InstanceList list = nullptr;
        EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_USERCONFIG_ID, wwn, &list), MOX_SUCCESS, "");
        Roles names;
        for (auto** each = list; *each; ++each)
            names.emplace_back(findText(**each, nameId).value_or(textOfError((*each)->operationError)));
        freeList(list);
        return names;
    }

    tarix::Account& account(const char* name) { return tarix::model().part<tarix::Accounts>().accounts.at(name); }

    // The session of a user who has logged in at a front end.
    void logIn(const char* name)
    {
        const auto& roles = account(name).roles;
        std::copy(roles.begin(), roles.end(), session.roleTable);
        gset_name(name);
        gset_eff_name(name);
        gset_role(account(name).role.c_str());
    }

    MOX_Result readResult{};
    std::string resultText; // of the last change
};

class FabricAccountsTest : public AccountsTest {
protected:
    FabricAccountsTest() : AccountsTest(tarix::Preset::Chassis) {}

    std::string add(const char* name, const Roles& roles, Request more = {})
    {
        more.emplace_back(passwordId, "analytical-1");
        more.emplace_back(roles);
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
    EXPECT_EQ(add("ada", {"admin=5,7-8", "user=1-3"},
                  {{descriptionId, "Engines"},
                   {chassisRoleId, "Operator"},
                   {changeEnforcedId, 1},
                   {startId, "08:00"},
                   {endId, "17:30"}}),
              "");
    EXPECT_TRUE(account("ada").hasPassword("analytical-1"));
    EXPECT_EQ(account("ada").role, "user") << "that of the home fabric";

    const auto ada = read("ada");
    EXPECT_EQ(findInteger(*ada, homeId), 1);
    EXPECT_EQ(findText(*ada, descriptionId), "Engines");
    EXPECT_EQ(findText(*ada, chassisRoleId), "operator");
    EXPECT_EQ(findText(*ada, startId), "08:00");
    EXPECT_EQ(findText(*ada, endId), "17:30");
    EXPECT_EQ(findInteger(*ada, enabledId), 1);
    EXPECT_EQ(findInteger(*ada, changeEnforcedId), 1);
    EXPECT_EQ(findInteger(*ada, lockedId), 0);
    for (const auto* id : {&passwordId, &roleId})
        EXPECT_EQ(find(*ada, *id)->unsupported, 1);
    EXPECT_EQ(rolesOf("ada"), (Roles{"admin=5,7-8", "user=1-3"}));

    EXPECT_EQ(add("eve", {"admin=5", "user=1"}, {{homeId, 5}}), "");
    EXPECT_EQ(account("eve").role, "admin");
    EXPECT_EQ(listed(), (Roles{"ada", "admin", "eve", "root", "user"}));
    EXPECT_EQ(remove("eve"), "");
    EXPECT_EQ(remove("eve"), "The account does not exist");
}

TEST_F(FabricAccountsTest, RoleListsAreChecked)
{
    constexpr char badList[] = "The list of fabric ids is not valid", badId[] = "The fabric id is not valid";
    constexpr char noRole[] = "The role does not exist", twice[] = "A fabric id is listed twice";
    const struct {
        Roles roles;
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
    EXPECT_EQ(add("eve", {"user=1"}), "");
    for (const auto& [roles, error] : cases) {
        const std::string shown = roles.empty() ? "" : roles.back();
        EXPECT_EQ(add("ada", roles), error) << shown;
        EXPECT_EQ(change("eve", {{descriptionId, "x"}, roles}), error) << shown;
    }
    const auto otherKind = request("ada", {{passwordId, "analytical-1"}, Roles{}});
    setMaps(*find(*otherKind, rolesId), std::vector<MapEntry>{{"role", "user=1"}});
    EXPECT_EQ(MOX_CreateInstance(&session, wwn, otherKind.get()).code, MOX_SUCCESS);
    EXPECT_EQ(otherKind->operationError->library.rc, MOX_MISSING_KEY);

    EXPECT_EQ(create("ada", {{passwordId, "analytical-1"}}), invalidInput);
    EXPECT_EQ(add("ada", {"user=1"}, {{roleId, "user"}}), invalidInput);
    EXPECT_EQ(add("ada", {"user=1"}, {{homeId, 2}}), "The account has no role in its home fabric");
    EXPECT_EQ(add("ada", {"user=1"}, {{homeId, 0x80000001}}), badId);
    EXPECT_EQ(add("ada", {"user=1"}, {{chassisRoleId, "nobody"}}), "The chassis role does not exist");
    EXPECT_EQ(listed(), (Roles{"admin", "eve", "root", "user"}));
    EXPECT_EQ(rolesOf("eve"), Roles{"user=1"});
}

TEST_F(FabricAccountsTest, RolesAreAddedAndWithdrawn)
{
    const auto roles = [](const Roles& roles) { return Request{roles}; };
    EXPECT_EQ(add("ada", {"user=3", "admin=7"}, {{startId, "08:00"}, {endId, "17:30"}}), "");
    account("ada").locked = true;

    EXPECT_EQ(create("ada", roles({"operator=1-2"})), "");
    EXPECT_EQ(rolesOf("ada"), (Roles{"admin=7", "user=3", "operator=1-2"}));
    EXPECT_EQ(account("ada").homeFabric, 3);
    EXPECT_EQ(create("eve", roles({"user=1"})), "The account does not exist");

    EXPECT_EQ(remove("ada", roles({"user=7"})), "The account does not have that role in the fabric");
    EXPECT_EQ(remove("ada", roles({"user=3"})), "");
    EXPECT_EQ(account("ada").homeFabric, 1);
    EXPECT_EQ(account("ada").role, "operator");
    EXPECT_EQ(remove("ada", roles({"operator=1-2", "admin=7"})), "The account would have no role in any fabric");
    EXPECT_EQ(remove("ada", {Roles{"admin=7"}, {descriptionId, "x"}}), invalidInput);
    EXPECT_EQ(remove("admin", roles({"admin=7"})), "The account belongs to the system");
    EXPECT_EQ(create("admin", roles({"user=7"})), "The account belongs to the system");
    EXPECT_EQ(rolesOf("ada"), (Roles{"admin=7", "operator=1-2"}));
    EXPECT_EQ(account("ada").accessEnd, 17 * 60 + 30) << "its other settings stay";
    EXPECT_TRUE(account("ada").locked);
}

TEST_F(FabricAccountsTest, ASetReplacesTheRolesAndKeepsTheRest)
{
    EXPECT_EQ(add("ada", {"user=3", "admin=7"}, {{chassisRoleId, "user"}, {descriptionId, "Engines"}}), "");
    EXPECT_EQ(change("ada", {Roles{"operator=5", "admin=9"}}), "");
    EXPECT_EQ(rolesOf("ada"), (Roles{"admin=9", "operator=5"}));
    EXPECT_EQ(account("ada").homeFabric, 5);
    EXPECT_EQ(account("ada").role, "operator");
    EXPECT_EQ(account("ada").roles[chassis], user);

    EXPECT_EQ(change("ada", {{homeId, 3}}), "The account has no role in its home fabric");
    EXPECT_EQ(change("ada", {Roles{"admin=9"}, {homeId, 5}}), "The account has no role in its home fabric");
    EXPECT_EQ(change("ada", {{homeId, 9}}), "");
    EXPECT_EQ(account("ada").role, "admin");
    EXPECT_EQ(change("ada", {{chassisRoleId, "ADMIN"}}), "");
    EXPECT_EQ(account("ada").roles[chassis], admin);
    EXPECT_EQ(rolesOf("ada"), (Roles{"admin=9", "operator=5"}));
    EXPECT_EQ(account("ada").homeFabric, 9);
    EXPECT_EQ(account("ada").description, "Engines");
    EXPECT_EQ(change("ada", {{roleId, "user"}}), invalidInput);
    EXPECT_EQ(change("admin", {Roles{"user=1"}}), "The account belongs to the system") << "the rules see its new role";
    EXPECT_EQ(change("admin", {Roles{"admin=5", "user=1"}}), "The account belongs to the system");
}

TEST_F(FabricAccountsTest, NobodyRaisesTheOwnRights)
{
    EXPECT_EQ(add("ada", {"admin=10"}), "");
    EXPECT_EQ(add("eve", {"user=10", "admin=20"}), "");
    EXPECT_EQ(add("bob", {"operator=10"}), "");
    const auto before = tarix::model().part<tarix::Accounts>().accounts;
    const struct {
        const char* caller;
        int32_t opcode;
        const char* name;
        Request givens;
    } refused[] = {
        {"ada", MOX_OP_SET, "ada", {Roles{"admin=10,20"}}},
        {"ada", MOX_OP_CREATE, "ada", {Roles{"user=20"}}},
        {"ada", MOX_OP_SET, "ada", {{chassisRoleId, "admin"}}},
        {"ada", MOX_OP_CREATE, "new", {{passwordId, "analytical-1"}, Roles{"admin=10-11"}}},
        {"ada", MOX_OP_SET, "eve", {Roles{"user=10"}}}, // would remove a role in another fabric
        {"ada", MOX_OP_DELETE, "eve", {Roles{"admin=20"}}},
        {"ada", MOX_OP_DELETE, "eve", {}},
        {"bob", MOX_OP_SET, "bob", {Roles{"admin=10"}}},
        {"bob", MOX_OP_SET, "bob", {{descriptionId, "x"}}},
    };
    for (const auto& [caller, opcode, name, givens] : refused) {
        logIn(caller);
        EXPECT_EQ(run(opcode, name, givens), notPermitted) << caller << ' ' << name << ' ' << opcode;
    }
    for (const auto& [name, account] : before)
        EXPECT_EQ(this->account(name.c_str()).roles, account.roles) << name;
    logIn("ada");
    EXPECT_EQ(change("bob", {Roles{"admin=10"}}), "");
}

TEST_F(FabricAccountsTest, RolesOfOnesOwnMayAllowPartOfTheChanges)
{
    constexpr int helper = 40;
    tarix::model().part<tarix::Accounts>().roles["helper"] = {.id = helper, .gid = 710};
    EXPECT_EQ(add("ada", {"helper=10-12"}), "");
    EXPECT_EQ(add("bob", {"user=10,11"}), "");
    logIn("ada");
    // The rights are checked in the order "change", "addlf", "deletelf", each for the caller's three fabrics.
    const auto changeWithout = [&](int options, const Request& givens) {
        tarix::fail("rbac_udrole_check_permission", 0, 3 * options);
        return change("bob", givens);
    };
    EXPECT_EQ(changeWithout(1, {{descriptionId, "x"}}), notPermitted);
    tarix::fail("rbac_udrole_check_permission", -77, 3);
    EXPECT_EQ(change("bob", {{descriptionId, "x"}}), notPermitted) << "a right that cannot be asked for";
    EXPECT_EQ(changeWithout(3, {Roles{"user=10-12"}}), notPermitted);
    EXPECT_EQ(changeWithout(1, {Roles{"user=10-12"}, {descriptionId, "x"}}), "");
    EXPECT_EQ(changeWithout(2, {Roles{"user=12"}}), "");
    EXPECT_EQ(rolesOf("bob"), Roles{"user=12"});

    // A setting that opens the account or locks its user out needs the right to "change", also beside a role list.
    account("bob").locked = true;
    const Given roles = Roles{"user=11-12"};
    for (const Request& givens : {Request{roles, {lockedId, int64_t{0}}},
                                  {roles, {enabledId, int64_t{0}}},
                                  {roles, {changeEnforcedId, 1}},
                                  {roles, {startId, "01:00"}, {endId, "01:01"}}})
        EXPECT_EQ(changeWithout(1, givens), notPermitted) << givens[1].id->name;
    EXPECT_EQ(changeWithout(1, {roles, {lockedId, 1}, {enabledId, 1}}), "") << "as they are";
    EXPECT_TRUE(account("bob").locked);
}

TEST_F(FabricAccountsTest, UsersReadTheirOwnAccount)
{
    account("user").restToken = account("admin").restToken = true;
    logIn("user");
    tarix::environment().authType = 1;
    EXPECT_EQ(findInteger(*read("user"), tokenId), 0);
    EXPECT_RESULT(readResult, MOX_SUCCESS, "");
    read("admin");
    EXPECT_RESULT(readResult, 0xff150a, "RBAC permission denied.");
    EXPECT_EQ(listed(), Roles{"user"});

    logIn("admin");
    EXPECT_EQ(findInteger(*read("user"), tokenId), 1);
    EXPECT_EQ(textOfError(read("nobody")->operationError), "The account does not exist");
    EXPECT_RESULT(readResult, MOX_SUCCESS, "Unable to get account information");
    EXPECT_EQ(propertyError(*read(nullptr), nameId), "missing NAME property");
    tarix::fail("secAcctGet2", -7);
    EXPECT_EQ(listed(), Roles{"cannot get account list"});
}

struct Refusal {
    int32_t opcode;
    const char* name;
    Request givens;
    std::string error;
    std::string resultText;
};
constexpr char invalidParameters[] = "Invalid input parameters";

TEST_F(FabricAccountsTest, TheFirstFaultIsToldAndSomeInTheResultToo)
{
    constexpr char badName[] = "missing or invalid NAME property", noName[] = "missing NAME property";
    const Given password{passwordId, "analytical-1"}, other{descriptionId, "x"}, badStart{startId, "8"};
    const Refusal refusals[] = {
        {MOX_OP_CREATE, "", {{lockedId, 1}}, invalidInput, invalidParameters},
        {MOX_OP_CREATE, "", {password}, badName, ""},
        {MOX_OP_CREATE, "", {Roles{"user=1"}}, badName, invalidParameters},
        {MOX_OP_CREATE, nullptr, {Roles{"user=1"}}, badName, ""},
        {MOX_OP_CREATE, nullptr, {{enabledId, 1}}, badName, ""},
        {MOX_OP_CREATE, "new", {{roleId, "user"}}, "missing or invalid NEWPASSWORD  property", ""},
        {MOX_OP_CREATE, "new", {password, Roles{"nobody=1"}, badStart}, "The role does not exist", ""},
        {MOX_OP_CREATE, "new", {password, Roles{"user=0"}, badStart}, badTimes, ""},
        {MOX_OP_CREATE, "new", {Roles{"user="}}, invalidInput, invalidParameters},
        {MOX_OP_SET, nullptr, {other}, noName, ""},
        {MOX_OP_SET, "root", {password}, invalidInput, ""},
        {MOX_OP_SET, "ada", {other, password}, invalidInput, invalidParameters},
        {MOX_OP_SET, "ada", {Roles{"user"}}, "The list of fabric ids is not valid", ""},
        {MOX_OP_SET, "ada", {Roles{"user="}}, invalidInput, ""},
        {MOX_OP_SET, "ada", {{roleId, "admin"}, {homeId, 0x80000001}}, "The fabric id is not valid", ""},
        {MOX_OP_SET, "ada", {other, Roles{}, badStart}, invalidInput, invalidParameters},
        {MOX_OP_DELETE, nullptr, {}, noName, noName},
        {MOX_OP_DELETE, nullptr, {Roles{"user=1"}}, invalidInput, invalidParameters},
        {MOX_OP_DELETE, "ada", {Roles{}}, invalidInput, ""},
        {MOX_OP_DELETE, "ada", {Roles{"user=2", "user=0"}}, "The account does not have that role in the fabric", ""},
    };
    EXPECT_EQ(add("ada", {"user=1"}), "");
    for (const auto& row : refusals) {
        EXPECT_EQ(run(row.opcode, row.name, row.givens), row.error) << &row - refusals;
        EXPECT_EQ(resultText, row.resultText) << &row - refusals;
    }
}

TEST_F(FabricAccountsTest, TheAccountLibraryJudgesFabricsAndHomes)
{
    tarix::fail("secAcctVFConvert", 7);
    EXPECT_EQ(add("ada", {"user=1", "admin=9"}), "");
    EXPECT_EQ(account("ada").homeFabric, 7);
    tarix::fail("secAcctGetRoleFromGID", 0, 2); // the first call is for the caller's role
    EXPECT_EQ(add("eve", {"user=1"}), "The role does not exist");
    tarix::fail("secAcctADListCheck", -99);
    EXPECT_EQ(change("ada", {{homeId, 9}}), "The account library has failed");
    tarix::fail("secAcctGetVFList", -99);
    EXPECT_EQ(remove("ada", {Roles{"admin=9"}}), "The account library has failed");
}

// ---- Without virtual fabrics

TEST_F(PlainAccountsTest, TheFirstFaultIsToldAndSomeInTheResultToo)
{
    const Given password{passwordId, "analytical-1"}, role{roleId, "user"};
    const Refusal refusals[] = {
        {MOX_OP_CREATE, "new", {Roles{"user=1"}}, invalidInput, ""},
        {MOX_OP_CREATE, "new", {password, role, {homeId, 1}, {startId, "8"}}, badTimes, ""},
        {MOX_OP_SET, "user", {Roles{"user=1"}}, invalidInput, invalidParameters},
        {MOX_OP_DELETE, "user", {Roles{"user=1"}}, invalidInput, ""},
    };
    for (const auto& row : refusals) {
        EXPECT_EQ(run(row.opcode, row.name, row.givens), row.error) << &row - refusals;
        EXPECT_EQ(resultText, row.resultText) << &row - refusals;
    }
    logIn("user");
    tarix::fail("secAcctRuleCheck1", -99, 2); // rights are checked before the rules
    EXPECT_EQ(create("new", {password, role}), notPermitted);
    EXPECT_EQ(change("user", {{descriptionId, "x"}}), notPermitted);
}

TEST_F(PlainAccountsTest, AnAccountHasOneRole)
{
    const Given password{passwordId, "analytical-1"};
    EXPECT_EQ(create("ada", {password, {roleId, "operator"}, {enabledId, 0}, {lockedId, 0}}), "");
    const auto ada = read("ada");
    EXPECT_EQ(findText(*ada, roleId), "operator");
    EXPECT_EQ(findInteger(*ada, enabledId), 0);
    for (const auto* id : {&passwordId, &homeId, &rolesId, &chassisRoleId})
        EXPECT_EQ(find(*ada, *id)->unsupported, 1) << id->name;

    const std::string longPassword = "analytical-1" + std::string(29, 'x');
    const struct {
        const char* name;
        Request givens;
        const char* error;
    } refused[] = {
        {"eve", {password}, invalidInput},
        {"eve", {password, {roleId, "nobody"}}, "The role does not exist"},
        {"eve", {password, {roleId, "user"}, {lockedId, 1}}, invalidInput},
        {"eve", {password, {roleId, "user"}, {defaultPasswordId, 1}}, invalidInput},
        {"eve", {password, {roleId, "user"}, {homeId, 1}}, invalidInput},
        {"eve", {password, {roleId, "user"}, {chassisRoleId, "user"}}, invalidInput},
        {"eve", {password, Roles{"user=1"}}, invalidInput},
        {"eve", {{roleId, "user"}}, "missing or invalid NEWPASSWORD  property"},
        {"eve", {{roleId, "user"}, {passwordId, ""}}, "missing or invalid NEWPASSWORD  property"},
        {"eve", {{roleId, "user"}, {passwordId, "\xc3\xa4nalytical"}}, "Password contains invalid characters"},
        {"eve", {{roleId, "user"}, {passwordId, "short"}}, "The password is too short"},
        // With such a password, its owner could never change it: he cannot enter it as the old one.
        {"eve", {{roleId, "user"}, {passwordId, "analytical\n1"}}, "Password contains invalid characters"},
        {"eve", {{roleId, "user"}, {passwordId, " analytical-1"}}, "Password contains invalid characters"},
        {"eve",
         {{roleId, "user"}, {passwordId, longPassword.c_str()}},
         "Password must be between 8 and 40 characters long."},
        {"eve", {password, {roleId, "user"}, {descriptionId, "a\nb"}}, invalidInput},
        {"", {password, {roleId, "user"}}, "missing or invalid NAME property"},
        {nullptr, {password, {roleId, "user"}}, "missing or invalid NAME property"},
        {"ada", {password, {roleId, "user"}}, "The account already exists"},
    };
    for (const auto& [name, givens, error] : refused)
        EXPECT_EQ(create(name, givens), error);
    EXPECT_EQ(listed(), (Roles{"ada", "admin", "root", "user"}));

    EXPECT_EQ(change("ada", {{roleId, "user"}, {descriptionId, "Engines"}}), "");
    EXPECT_EQ(account("ada").role, "user");
    EXPECT_EQ(change("ada", {{roleId, "nobody"}}), "The role does not exist");
    EXPECT_EQ(change("ada", {{homeId, 3}}), "The account has no role in its home fabric");
    EXPECT_EQ(change("ada", {Roles{"user=1"}}), invalidInput);
    EXPECT_EQ(remove("ada", {Roles{"user=1"}}), invalidInput);
    EXPECT_EQ(remove("ada"), "");
    EXPECT_EQ(remove("admin"), "The account belongs to the system");
}

TEST_F(PlainAccountsTest, NobodyRaisesTheOwnRights)
{
    const Given password{passwordId, "analytical-1"};
    EXPECT_EQ(create("guard", {password, {roleId, "securityadmin"}}), "");
    EXPECT_EQ(create("bob", {password, {roleId, "operator"}}), "");
    logIn("guard");
    EXPECT_EQ(change("guard", {{roleId, "admin"}}), notPermitted);
    EXPECT_EQ(create("new", {password, {roleId, "admin"}}), notPermitted);
    EXPECT_EQ(change("admin", {{enabledId, 0}}), notPermitted);
    EXPECT_EQ(change("bob", {{roleId, "user"}}), "");
    logIn("bob");
    EXPECT_EQ(change("bob", {{roleId, "operator"}}), notPermitted);
    EXPECT_EQ(remove("guard"), notPermitted);
}

TEST_F(PlainAccountsTest, OnlyDifferencesReachTheAccount)
{
    tarix::fail("secAcctChange", -99);
    const Request asItIs = {{descriptionId, "The root account"}, {enabledId, 1}, {roleId, "root"}, {tokenId, 1}};
    EXPECT_EQ(change("root", asItIs), "");
    EXPECT_EQ(change("user", {{descriptionId, "The user"}}), "The account library has failed");
    tarix::fail("secAcctChange", -10); // this code is a success, too
    EXPECT_EQ(change("user", {{descriptionId, "The user"}}), "");

    EXPECT_EQ(change("root", {{descriptionId, "x"}}), "Named account does not exist.");
    EXPECT_EQ(change("user", {{passwordId, "analytical-1"}}), invalidInput);
    EXPECT_EQ(change("user", {{descriptionId, "x"}, {tokenId, 1}}), invalidInput);
    EXPECT_EQ(change("nobody", {{descriptionId, "x"}}), "The account does not exist");
    EXPECT_EQ(change("user", {{changeEnforcedId, 1}, {lockedId, 1}}), "");
    EXPECT_EQ(change("user", {{changeEnforcedId, 0}}),
              "Cannot disable password change enforcement if password has expired already");
    EXPECT_EQ(change("user", {{lockedId, 0}}), "");
    EXPECT_TRUE(account("user").changeEnforced);
    EXPECT_FALSE(account("user").locked);
}

TEST_F(PlainAccountsTest, AccessTimes)
{
    const auto times = [](const char* start, const char* end) { return Request{{startId, start}, {endId, end}}; };
    for (const auto& [start, end] :
         {std::pair{"24:00", "10:00"}, {"08:60", "09:00"}, {"8:00", "17:30"}, {"08:00", "17:30 "}, {"08-00", "17:30"}})
        EXPECT_EQ(change("user", times(start, end)), badTimes) << start << '-' << end;
    EXPECT_EQ(change("user", {{startId, "08:00"}}), badTimes);
    EXPECT_FALSE(findText(*read("user"), startId));

    EXPECT_EQ(change("user", times("00:00", "10:00")), "");
    EXPECT_EQ(findText(*read("user"), startId), "00:00");
    EXPECT_EQ(change("user", {{descriptionId, "x"}}), "");
    EXPECT_EQ(change("user", times("", "")), "");
    EXPECT_EQ(change("user", times("08:00", "")), "");
    EXPECT_EQ(change("user", {{endId, ""}}), badTimes);
    tarix::fail("secModifyAccessDayTime", -1);
    EXPECT_EQ(change("user", {{descriptionId, "y"}}), "Operation failed, invalid configuration found for this user");
    EXPECT_EQ(findText(*read("user"), endId), "10:00") << "other changes leave the times alone";
    EXPECT_EQ(change("user", times("17:00", "08:00")), "") << "over midnight";
    EXPECT_EQ(account("user").accessStart, 17 * 60);
    EXPECT_EQ(change("user", times("00:00", "00:00")), "");
    EXPECT_EQ(account("user").accessEnd, 0);
    account("user").accessEnd = 1440;
    EXPECT_EQ(change("user", {{descriptionId, "y"}}), "Operation failed, invalid configuration found for this user");
}

TEST_F(PlainAccountsTest, SomeAccountsCannotBeSwitchedOnOrOff)
{
    const Given password{passwordId, "analytical-1"};
    for (const char* name : {"rooted", "maintenance"})
        EXPECT_EQ(create(name, {password, {roleId, "user"}}), "");
    tarix::model().part<tarix::Accounts>().fips["fips.simulate"] = 1;
    EXPECT_EQ(change("rooted", {{enabledId, 0}}), "Simulate mode is in active state. Cannot disable root account.");
    tarix::fail("secFipsGet", -1);
    EXPECT_EQ(change("rooted", {{enabledId, 0}}), "Error in retrieving fips.simulate");
    tarix::model().part<tarix::Accounts>().fips.clear();

    tarix::model().chassis.supplierBranded = true;
    for (const char* name : {"rooted", "maintenance"}) {
        EXPECT_EQ(change(name, {{enabledId, 0}}), "");
        EXPECT_EQ(change(name, {{enabledId, 1}}),
                  (name[0] == 'r' ? "root" : name) + std::string(" cannot be enabled in this platform"));
    }
}

TEST_F(PlainAccountsTest, DefaultPasswordsAreShown)
{
    account("user").defaultPassword = true;
    EXPECT_EQ(findInteger(*read("user"), defaultPasswordId), 1);
    EXPECT_EQ(findInteger(*read("admin"), defaultPasswordId), 0);
    tarix::fail("is_rest_auth_token_present", -1);
    EXPECT_EQ(find(*read("user"), tokenId)->unsupported, 1) << "an account whose logins cannot be read shows none";
}

// ---- Documents

TEST_F(FabricAccountsTest, JsonCreatesAndShows)
{
    const auto with = [](const char* opcode, const char* leaves) {
        return format(R"({"request": {"restFormat": 2, "opcode": "%s", "restOperation": %d, "classname": "user-config",
                         "class": {"user-config": {"name": "ada"%s}}}})",
                      opcode, *opcode == 'C' ? 48 : 16, leaves);
    };
    const auto created = send(with("CreateInstance", R"(, "password": "YW5hbHl0aWNhbC0x",
                                  "virtual-fabric-role-id-list": {"role-id": ["admin=1-10", "user=20"]})"));
    EXPECT_EQ(created.find("YW5hbHl0"), created.npos) << created;
    EXPECT_TRUE(account("ada").hasPassword("analytical-1"));
    const auto shown = send(with("GetInstance", ""));
    for (const char* part : {"\"admin=1-10\",", "\"user=20\"", "\"home-virtual-fabric\": 1"})
        EXPECT_NE(shown.find(part), shown.npos) << part << " in " << shown;
    EXPECT_EQ(shown.find("password\""), shown.npos) << shown;
}

// A request has the rights of the account that it names, not those of the front end.
TEST_F(FabricAccountsTest, XmlRequestsHaveTheRightsOfTheirUser)
{
    EXPECT_EQ(add("guard", {"securityadmin=1-128"}), "");
    session.flags = 0;
    const auto createWith = [&](const char* role, const char* authId) {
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
    constexpr char user[] = "dXNlcjp1c2VyLVBhc3Mx", guard[] = "Z3VhcmQ6YW5hbHl0aWNhbC0x";
    auto& accounts = tarix::model().part<tarix::Accounts>().accounts;
    EXPECT_NE(createWith("user", user).find("Authorization Error"), std::string::npos);
    EXPECT_NE(createWith("admin", guard).find(notPermitted), std::string::npos);
    EXPECT_FALSE(accounts.contains("new"));
    const auto reply = createWith("operator", guard);
    EXPECT_TRUE(accounts.contains("new")) << reply;
    EXPECT_EQ(reply.find("YW5hbHl0"), reply.npos);
}

} // namespace
