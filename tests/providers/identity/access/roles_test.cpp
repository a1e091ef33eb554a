// Roles, RBAC classes and the roles of LDAP groups.
#include <thread>

#include <unistd.h>

#include "platform/switch/clock.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "tarix/lacp.h"
#include "tarix/rbac.h"
#include "tarix/standin/identity/login.h"
#include "tarix/standin/identity/rbac_classes.h"
#include "tests/providers/identity/access/access_test.h"

namespace mox::test {
namespace {

// Turns "Zoning=O Security=OM" into a class list.
Value classList(const std::string& permissions)
{
    // A name without "=" gets through creation and reads back as O: the fixture sends
    // "Authentication" and the first test finds "Authentication=O".
    return {"ClassList", entries("class-permission", splitList(permissions, " "))};
}

// Every test starts with the role "auditor", which holds Zoning=OM and Authentication=O. The
// member with the role's name has its own initialiser, so it is ready when the constructor's body
// sends the request.
class RolesTest : public AccessTest {
protected:
    RolesTest() { EXPECT_EQ(create("RoleConfig", {name, classList("Zoning=OM Authentication")}), ""); }

    // Reading a role shows two classes that no request here has given it, ahead of its own. The
    // comparison is of text, so the caller must list the own classes in the order in which they
    // are read, which is alphabetical in these tests.
    void expectClasses(const std::string& own)
    {
        EXPECT_EQ(read("RoleConfig", {name})["ClassList"],
                  classList("Nocheck=OM LocalUserEnvironment=OM " + own).second);
    }

    Texts rows(const Values& query, const std::string& property)
    {
        return columns(list("rbacClassConfig", query), property);
    }

    const Value name{"RoleName", "auditor"};
};

// The three operations treat a class list differently: create adds to the role, change replaces
// its list, and remove withdraws the named classes or, without a list, deletes the role.
TEST_F(RolesTest, ClassesAreAddedReplacedAndWithdrawn)
{
    expectClasses("Authentication=O Zoning=OM");
    // The role exists already, yet this create succeeds because it brings a class that the role
    // lacks. Without a class list it would be refused, as the next test shows.
    EXPECT_EQ(create("RoleConfig", {name, classList("Security=O")}), "");
    expectClasses("Authentication=O Security=O Zoning=OM");
    // Authentication is missing from this list and is therefore gone afterwards. The second, equal
    // change must succeed as well.
    const Values replacement{name, {"RoleDescription", "Looks"}, classList("Security=OM Zoning=O")};
    EXPECT_EQ(change("RoleConfig", replacement), "");
    EXPECT_EQ(change("RoleConfig", replacement), "");
    expectClasses("Security=OM Zoning=O");
    EXPECT_EQ(remove("RoleConfig", {name, classList("Security=OM")}), "");
    expectClasses("Zoning=O");
    EXPECT_EQ(change("RoleConfig", {name, {"RoleDescription", ""}, classList("Zoning=OM")}),
              "Role description cannot be removed.");
    // Here the description is present as a property but has no value, unlike the empty text that
    // was just refused. The request must pass, change only the classes and leave the description
    // "Looks", which is read further down.
    auto withoutText = make("RoleConfig", {name, {"RoleDescription", ""}, classList("Zoning=OM")});
    clearValue(*withoutText->find("RoleDescription"));
    EXPECT_RESULT(MOX_SetInstance(&session, withoutText.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(errorsOf(*withoutText), "");
    expectClasses("Zoning=OM");
    // A change that doesn't name the description at all keeps it too.
    EXPECT_EQ(change("RoleConfig", {name, classList("Zoning=O")}), "");
    EXPECT_EQ(read("RoleConfig", {name})["RoleDescription"], "Looks");
    expectClasses("Zoning=O");
    EXPECT_EQ(read("RoleConfig", {{"RoleName", "admin"}})["RoleType"], "system-defined");
    EXPECT_EQ(remove("RoleConfig", {name}), "");
    EXPECT_EQ(read("RoleConfig", {name})["error"], "The role does not exist");
}

// Several cases rest on the fixture's Zoning=OM: the class cannot be added again, not even with
// another permission, and it cannot be withdrawn as Zoning=O because the permission must match
// too.
TEST_F(RolesTest, RefusalsChangeNoRole)
{
    constexpr char badName[] = "Role name should be in lowercase with 4-16 characters in length.";
    constexpr char badPermission[] = "The permission is not valid";
    // "Helper" fails for its capital letter and "abc" for having three characters where four are
    // needed. "zoning" shows that class names are compared with their case.
    EXPECT_REFUSALS(
        create, "RoleConfig", {{{"RoleName", "Helper"}}, badName}, {{{"RoleName", "abc"}}, badName},
        {{name}, "The role already exists (opcode 1)"}, {{name, {"RoleType", "x"}}, extra},
        {{name, {"RoleDescription", "a:b"}}, "The description has an invalid character"},
        {{name, classList("Security=OM=O")}, badPermission},
        {{name, classList(joinList(Texts(256, "Security"), " "))}, "RBAC class list cannot exceed 256 class names."},
        {{name, classList("zoning=O")}, "Incorrect input class name 'zoning' instead of 'Zoning'."},
        {{name, classList("Zoning=O")},
         "Cannot add class name 'Zoning' for addition in 'class-permission' leaf-list, as its  already present."},
        {{{"RoleName", "helper"}, classList("Nothing=O")}, "The RBAC class does not exist"});
    // A class without a permission is refused in a change, although the fixture's create accepts
    // one.
    EXPECT_REFUSALS(change, "RoleConfig", {{name, classList("Zoning")}, badPermission},
                    {{name, classList("Zoning=N")}, badPermission},
                    {{{"RoleName", "admin"}, classList("Zoning=O")}, "The role belongs to the system"});
    EXPECT_REFUSALS(remove, "RoleConfig", {{}, "Missing key property: Role name"},
                    {{name, {"ClassList", "class-permission="}}, "Invalid parameter in input request."}, // JSON's []
                    {{name, classList("Security=O")}, "Incorrect class name 'Security' for delete, class not present."},
                    {{name, classList("Zoning=O")},
                     "Incorrect access permission 'O' instead of 'OM' for class 'Zoning' for delete."});
}

// Rights are tested through whole requests that carry the account's own login, first with
// Authentication=O and then with OM.
TEST_F(RolesTest, AnAccountOfTheRoleGetsItsRightsAndNoMore)
{
    ASSERT_EQ(create("UserConfig", {{"Name", "ada"}, {"Password", "analytical-1"}, {"Role", "auditor"}}), "");
    EXPECT_EQ(remove("RoleConfig", {name}), "The role is in use");
    const std::string login = "YWRrGoOcVPn9vBziUCxrOV=="; // her name and password
    // Sends one request as the account and tells whether it was authorised. Only the text
    // "Authorization Error" counts as a refusal, so a reply with a different error would still
    // give true.
    const auto asAda = [&](const std::string& opcode, const std::string& className, const std::string& property) {
        // The flags are set to 0 for this one request and put back afterwards, because the checks
        // between the calls use the same session.
        const auto flags = std::exchange(session.flags, 0);
        const auto reply = send(
            R"(<Request opcode=")" + opcode + R"(" objectCount="1"><Authentication AuthType="BASICSESSION" AuthId=")" +
            login + R"("/><Class name="Zorvant_)" + className +
            R"(" majorVersion="1" minorVersion="3" propertyCount="1"><Property name=")" + property +
            R"(" type="string" encoding="No Encoding"><Value>ldap;local</Value></Property></Class></Request>)");
        session.flags = flags;
        return reply.find("Authorization Error") == reply.npos;
    };
    // ServerOrder belongs to Authentication, so O lets her read it but not set it. Nothing in her
    // role covers PasswdCfg, so even reading that is refused.
    EXPECT_TRUE(asAda("GetInstance", "ServerOrder", "AuthMode"));
    EXPECT_FALSE(asAda("SetInstance", "ServerOrder", "AuthMode"));
    EXPECT_FALSE(asAda("GetInstance", "PasswdCfg", "hashType"));
    // Read with the test's own session: the refused set has left the mode alone.
    EXPECT_EQ(columns(list("ServerOrder"), "AuthMode"), Texts{"local"});

    // The account isn't touched here; the wider right must reach it through its role.
    ASSERT_EQ(change("RoleConfig", {name, classList("Authentication=OM")}), "");
    EXPECT_TRUE(asAda("SetInstance", "ServerOrder", "AuthMode"));
    EXPECT_EQ(columns(list("ServerOrder"), "AuthMode"), Texts{"ldap;local"});
}

// Conditions in a query are combined: a row must match the class and the command. An unknown class
// is an error, while a known class without a matching row gives an empty list.
TEST_F(RolesTest, QueriesSelectTheCommandsOfClasses)
{
    EXPECT_GT(rows({}, "ClassName").size(), 20u);
    EXPECT_EQ(rows({{"class-name", "Zoning"}}, "Permission"), (Texts{"O", "M"}));
    EXPECT_EQ(rows({{"class-name", "Zoning"}}, "Context"), (Texts{"-", "-"}));
    EXPECT_EQ(rows({{"command-name", "sshutil"}}, "ClassName"), (Texts{"Security", "Security"}));
    EXPECT_EQ(rows({{"class-names", "Security"}, {"command-name", "ipfilter"}}, "CommandName"),
              (Texts{"ipfilter", "ipfilter"}));
    // "zone" is no command of Security, so nothing is left and no error is reported.
    EXPECT_EQ(rows({{"class-name", "Security"}, {"command-name", "zone"}}, "CommandName"), Texts{});
    EXPECT_EQ(rows({{"class-name", "Nocheck"}}, "error"), Texts{});
    EXPECT_EQ(rows({{"class-name", "Nothing"}}, "error"), Texts{"The RBAC class does not exist"});
    EXPECT_EQ(rows({{"class-name", "a"}, {"class-name", "b"}}, "error"), Texts{"Query combination not supported"});
}

// RoleMap packs the mappings into one text, with "|" between them and "=" between the LDAP role
// and the switch role. LdapCfg shows the same mappings as single objects, so a change through one
// must be visible through the other.
TEST_F(RolesTest, TheOlderModelChecksAndChangesTheSameRoleMap)
{
    // An empty switch role withdraws a mapping: readers is added and storage-admins goes, which
    // leaves one object in the list.
    EXPECT_EQ(change("AdirConfig", {{"RoleMap", "readers=auditor|storage-admins=;"}}), "");
    EXPECT_EQ(list("LdapCfg"), (std::vector<Object>{{{"LdapRole", "readers"}, {"SwitchRole", "auditor"}}}));
    EXPECT_EQ(change("AdirConfig", {{"RoleMap", "a\nb=user"}}), "RoleMap: Invalid input parameter");
    EXPECT_EQ(change("AdirConfig", {{"RoleMap", "a=$(reboot)"}}), "RoleMap: Invalid input parameter");
    EXPECT_EQ(change("AdirConfig", {{"RoleMap", "=admin"}}), "RoleMap: Invalid input parameter");
    // The ";" before "=" makes both texts invalid, whatever the length of the name in front of it.
    for (const size_t length : {1, 70})
        EXPECT_EQ(change("AdirConfig", {{"RoleMap", std::string(length, 'a') + ";reboot=admin"}}),
                  "RoleMap: Invalid input parameter");
    // Seventy letters alone pass the check of the form, so the complaint is now about the switch
    // role, and in the next request about the missing mapping.
    EXPECT_EQ(change("AdirConfig", {{"RoleMap", std::string(70, 'a') + "=storage_2"}}),
              "RoleMap: The switch role does not exist");
    EXPECT_EQ(change("AdirConfig", {{"RoleMap", std::string(70, 'a') + "=;"}}), "RoleMap: The LDAP role is not mapped");
    EXPECT_EQ(create("LdapCfg", {{"LdapRole", "a"}, {"SwitchRole", "user=1"}}),
              "Input parameter not allowed in NON-VF mode of operations");
    // None of the refused texts may have changed the map.
    EXPECT_EQ(read("AdirConfig")["RoleMap"], "readers=auditor");
    // The mapping is written straight into the model because requests with fabric lists are
    // refused in this mode, as the create above shows.
    tarix::model().part<tarix::RemoteLogin>().groups["readers"].switchRole = "auditor=1-128;"; // with virtual fabrics
    // Sending back the very text that was read is accepted, but a different list of fabrics is
    // refused and leaves the mapping as it was.
    EXPECT_EQ(change("AdirConfig", {{"RoleMap", "readers=auditor=1-128;"}}), "");
    EXPECT_EQ(read("AdirConfig")["RoleMap"], "readers=auditor=1-128;");
    EXPECT_EQ(change("AdirConfig", {{"RoleMap", "readers=auditor=1-10;user=20;"}}), "RoleMap: Invalid input parameter");
    EXPECT_EQ(read("AdirConfig")["RoleMap"], "readers=auditor=1-128;");
    EXPECT_EQ(change("AdirConfig", {{"RoleMap", "readers=auditor;"}}), "");
    EXPECT_VALUES(read("AdirConfig"), {"RoleMap", ""});
}

// A thread that cannot return to its former user must not go on answering requests with that
// user's rights. The test needs root, since other users may not take on a foreign id.
TEST_F(RolesTest, AThreadThatKeepsAnotherUserServesNoMore)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "needs root rights";
    const std::string request = R"(<Request opcode="EnumerateInstances" objectCount="1"><Class name="Zorvant_LdapCfg" )"
                                R"(majorVersion="1" minorVersion="3" propertyCount="0"/></Request>)";
    session.flags = 0;
    // The change of user happens in a thread of its own, which ends with the block. The last check
    // shows that the test's thread still gets its answer.
    std::thread([&] {
        EffectiveUserGuard user;
        // Real, effective and saved id are all replaced. With the saved id gone too, there is
        // nothing left to return to, so restore() must report failure.
        ASSERT_EQ(zrvt_setresuid({65534, 65534, 65534}), 0); // this user cannot change back
        EXPECT_FALSE(user.restore());
        EXPECT_LACKS(send(request), "storage-admins");
    }).join();
    EXPECT_HOLDS(send(request), "storage-admins");
}

TEST_F(ChassisAccessTest, LdapGroupsGetRolesByFabricAndEachChangeIsAnEvent)
{
    // The same values serve as the request and as the expected object, so each of them must be
    // read back exactly as it was sent.
    const Object mapped{
        {"LdapRole", "ops"}, {"SwitchRole", "admin=1-5;user=7"}, {"HomeAD", "7"}, {"ChassisAccess", "user"}};
    ASSERT_EQ(create("LdapCfg", Values(mapped.begin(), mapped.end())), "");
    EXPECT_EQ(read("LdapCfg", {{"LdapRole", "ops"}}), mapped);
    EXPECT_REFUSALS(change, "LdapCfg",
                    {{{"LdapRole", "ops"}, {"HomeAD", "2"}, {"ChassisAccess", ""}}, "Invalid Chassis Role (opcode 2)"});
    EXPECT_EQ(change("LdapCfg", {{"LdapRole", "ops"}, {"HomeAD", "2"}}), "");
    // HomeAD 0 beside another value changes nothing: the fabric stays 2, as the next line checks,
    // while the chassis role becomes admin.
    EXPECT_EQ(change("LdapCfg", {{"LdapRole", "ops"}, {"HomeAD", "0"}, {"ChassisAccess", "admin"}}), "");
    EXPECT_EQ(read("LdapCfg", {{"LdapRole", "ops"}})["HomeAD"], "2");
    EXPECT_EQ(read("LdapCfg", {{"LdapRole", "ops"}})["ChassisAccess"], "admin");
    EXPECT_EQ(remove("LdapCfg", {{"LdapRole", "ops"}}), "");
    EXPECT_EQ(remove("LdapCfg", {{"LdapRole", "ops"}}), "The LDAP role is not mapped");
    // Four requests have succeeded: the create, two changes and the first remove. The refused
    // change and the second remove add no event. events[1] therefore belongs to the change of
    // HomeAD to 2.
    const auto events = tarix::journal(tarix::Event::Raised);
    ASSERT_EQ(events.size(), 4u);
    EXPECT_TRUE(events[1].ends_with("Change SUCCESS ops : homeAD,  has been changed successfully.")) << events[1];
}

// storage-admins is mapped from the start, so these creates would overwrite an existing mapping if
// a bad value were found too late. Injected failures then stop the work at later steps.
TEST_F(ChassisAccessTest, ARefusedCreateKeepsTheMappingThatWasThere)
{
    const Value known{"LdapRole", "storage-admins"}, user{"SwitchRole", "user=1"};
    EXPECT_REFUSALS(
        create, "LdapCfg", {{known, user, {"HomeAD", "129"}}, "Incorrect value for Home VF"},
        {{known, user, {"ChassisAccess", "root"}}, "Invalid Chassis Role"},
        {{known, {"SwitchRole", "user=1;nobody=2"}}, "The switch role does not exist"},
        {{{"LdapRole", "new"}, {"SwitchRole", "user=999"}}, "The list of fabric ids is not valid"},
        {{known, {"SwitchRole", "user=1;"}}, "Invalid input parameter"},
        {{{"LdapRole", "a\nb"}, user}, "Invalid ldaprole."},
        {{{"LdapRole", std::string(65, 'a')}, user}, "Maximum supported length for ldap role name is 64 characters"});
    // HomeAD 0 as the only value is refused, whereas the test above has it accepted beside a
    // chassis role.
    EXPECT_REFUSALS(change, "LdapCfg", {{known, {"HomeAD", "0"}}, "Invalid input parameter (opcode 2)"},
                    {{known, {"SwitchRole", "user="}}, "LdapRole: Invalid LF_ID list"},
                    {{user}, "missing LDAP role property (opcode 2)"});
    tarix::fail("getgroupgid", -77);
    EXPECT_REFUSALS(create, "LdapCfg", {{known, user, {"ChassisAccess", "user"}}, "Invalid Chassis Role"});
    // Gives "ops" a mapping first, so that the next create, which also names a home fabric and a
    // chassis role, fails while replacing something.
    ASSERT_EQ(create("LdapCfg", {{"LdapRole", "ops"}, user}), "");
    tarix::fail("secLdapMapRole", -1, 2);
    EXPECT_REFUSALS(create, "LdapCfg",
                    {{{"LdapRole", "ops"}, {"SwitchRole", "admin=1"}, {"HomeAD", "2"}, {"ChassisAccess", "admin"}},
                     "The role map cannot be used"});
    tarix::fail("secLdapMapAttr", -1, 9);
    // The same failure is tried with a mapping that exists and with a name that has none.
    EXPECT_REFUSALS(create, "LdapCfg", {{known, user}, "The role map cannot be used"},
                    {{{"LdapRole", "new"}, user}, "The role map cannot be used"});
}

// Checks the rights at two levels: first the decision of verifyRbac_mox, then what real commands
// do when they run for a caller with that role.
TEST_F(ChassisAccessTest, SomeRightsNeedTheChassisRole)
{
    using role::admin, role::none, role::operatorRole;
    constexpr int fabric = 10;
    // PortModule shows the rule: admin may read it without a chassis role, but setting it takes
    // the chassis role admin as well. For Activate, operator in both roles isn't enough.
    const struct {
        const char* name;
        int32_t opcode;
        int role, chassisRole;
        bool isAllowed;
    } cases[] = {
        {"PortModule", MOX_OP_GET, admin, none, true},
        {"PortModule", MOX_OP_SET, admin, none, false},
        {"PortModule", MOX_OP_SET, admin, admin, true},
        {"Activate", MOX_OP_SET, operatorRole, operatorRole, false},
        {"Activate", MOX_OP_SET, admin, admin, true},
        {"ConfigParams", MOX_OP_EXTRINSIC, operatorRole, operatorRole, false},
    };
    for (const auto& [name, opcode, role, chassisRole, isAllowed] : cases) {
        MOX_ClassId id{};
        copyText(id.name, std::string("Zorvant_") + name);
        EXPECT_EQ(verifyRbac_mox(&id, opcode, role, chassisRole, fabric, nullptr) == 0, isAllowed) << name;
    }
    for (const char* name : {"QMTRule", "FPIPolicy", "pauseContinue", "profile", "SlowDrainDevice"})
        EXPECT_STREQ(tarix::commandGroupOf(std::string("Zorvant_") + name).name, "Monitoring") << name;

    const std::vector<std::string> fipsInside{
        "/tarix/link_bin/seccryptocfg", "--apply", "-group", "Compliance", "-attr", "FIPSInside", "-value", "yes"};
    for (const auto& [role, outcome] :
         {std::pair(operatorRole, "Permission denied.\n"), {admin, "FIPS inside mode has been set to enabled\n"}}) {
        // Every entry of the table gets the role, so the outcome cannot depend on the fabric in
        // use. The caller's environment is then made from the session and must exist while the
        // child runs.
        std::ranges::fill(session.roleTable, role);
        const CallerEnvironment caller(session);
        EXPECT_EQ(runChild(fipsInside).output, outcome);
    }
    // The order matters: user comes first, while the clock is still right. After admin has set it
    // back, the check for user would fail even if his command had done nothing.
    for (const int role : {role::user, admin}) {
        std::ranges::fill(session.roleTable, role);
        const CallerEnvironment caller(session);
        runChild({"/tarix/link_bin/date", "--set=Sun Sep 9 01:46:40 2001"});
        // The limit lies between the date that is set, about 1'000'000'000 seconds, and the
        // present time. The clock is below it only if the command took effect.
        EXPECT_EQ(switchTime() < 1'100'000'000, role == admin);
    }
}

TEST_F(ChassisAccessTest, APortChannelIsKnownInItsLogicalSwitchOnly)
{
    EXPECT_EQ(verify_lacp_agg_exists("lan-uplink"), LACP_EXISTS);
    tarix::environment().logicalSwitch = 1;
    EXPECT_EQ(verify_lacp_agg_exists("lan-uplink"), LACP_ABSENT);
}

} // namespace
} // namespace mox::test
