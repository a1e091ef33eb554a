// Admin Domains: defining, changing, applying and aborting them, and the classes that show them.
#include <mox/classes/fabric_admin_domains.h>
#include <mox/fabric.h>

#include "platform/guards.h"
#include "tarix/ad.h"
#include "tarix/standin/identity/accounts.h"
#include "tests/providers/fabric/views/fabric_test.h"

namespace mox::test {
namespace {

class AdminDomains : public FabricTest {
protected:
    static MOX_ClassId association(const char* name)
    {
        MOX_ClassId id{};
        copyText(id.name, name);
        return id;
    }

    static std::string wwnOf(const char* device) { return "Wwn=" + std::string(device); }

    // Adds members, or takes them away for the action "remove". A member is its type and its name:
    // {"port", "DomainPort=1,5"}. Returns the errors.
    std::string changeMembers(const std::string& name, const std::string& action, const Values& members,
                              const Values& more = {})
    {
        const auto changed = make("AD", Values{{"name", name}, {"action", action}} + more);
        InstanceList objects;
        for (const auto& [type, member] : members)
            objects.add(make("ADMember", {{"type", type}, {"member", member}}));
        const auto list = objects.release();
        const auto id = association("Members");
        const auto operation = action == "remove" ? MOX_DeleteAssociatedInstances : MOX_CreateAssociatedInstances;
        EXPECT_EQ(operation(&session, wwn, changed.get(), &id, list).code, 0);
        freeList(list);
        return errorsOf(*changed);
    }

    std::string act(const char* action) { return change("ADConfig", {{"action", action}}); }
    std::string state() { return columns({read("ADConfig")}, "effectiveSameAsDefined isTrueADEnvironment")[0]; }

    Texts members(const char* name)
    {
        return columns(follow("AD", {{"name", name}, {"source", "Transaction"}}, "Members"), "member");
    }
    Texts domains(const char* source)
    {
        return columns(follow("AD", {{"name", ""}, {"source", source}}, "ADInstances"), "id name active");
    }

    const Texts prepared{"10 finance 1", "20 research 0"};
    const Texts ofFinance{wwnOf(edge2), "DomainPort=1,0", wwnOf(host1)};
};

TEST_F(AdminDomains, AreDefinedSavedAppliedAndAborted)
{
    int32_t id = 0;
    char error[200];
    ASSERT_EQ(mox_startTxn(MOX_AD_TXN, &id, error, sizeof error), 0);
    EXPECT_EQ(changeMembers("lab", "", {{"port", "DomainPort=1,5"}}), "");
    EXPECT_EQ(domains("transaction").at(0), "1 lab 0");
    EXPECT_EQ(domains("Trans"), prepared);
    ASSERT_EQ(mox_stopTxn(MOX_AD_TXN, &id, error, sizeof error), 0);
    EXPECT_EQ(domains("Transaction"), prepared);
    MOX_InstanceList defined = nullptr; // what is listed without an object that names a source
    const auto instances = association("ADInstances");
    EXPECT_RESULT(mox_EnumerateADAssociatedInstances(&session, wwn, &instances, nullptr, &defined), MOX_SUCCESS, "");
    EXPECT_EQ(columns(shown(owned(defined)), "name").at(0), "finance");

    EXPECT_EQ(changeMembers("lab", "", {{"Switch", "DomainID=3"}}, {{"active", "1"}}), "");
    EXPECT_EQ(changeMembers("lab", "", {{"Switch", "DomainID=3"}}), "The name is in use");
    EXPECT_EQ(act("appl"), "Invalid value for action property");
    EXPECT_EQ(act("save"), "");
    EXPECT_EQ(state(), "0 0");
    tarix::fail("adIsDefBufNewer", -3);
    EXPECT_VALUES(read("ADConfig"), {"isTrueADEnvironment", "0"},
                  {"error", "effectiveSameAsDefined: Unable to retrieve AD state"});
    tarix::fail("cfgSize", -3);
    EXPECT_VALUES(read("AD", {{"name", "finance"}, {"source", "Transaction"}}), {"allowEportControl", "1"},
                  {"error", "hasNoZoneConfig: Unable to retrieve the zoning of the AD; "
                            "activeConfigName: Unable to retrieve the zoning of the AD"});
    EXPECT_EQ(act("APPLY now"), "");
    EXPECT_EQ(state(), "1 1");
    EXPECT_EQ(domains("Effective").at(0), "1 lab 1");

    tarix::fail("adClear", -99);
    EXPECT_EQ(act("expunge"), "Could not perform requested action");
    EXPECT_EQ(act("expunge"), "");
    EXPECT_EQ(domains("Effective"), Texts{});
}

TEST_F(AdminDomains, ANewOneHasTheNameAndTheIdOfItsRequest)
{
    const Values port{{"port", "DomainPort=1,5"}};
    EXPECT_EQ(changeMembers("accounting", "", port, {{"id", "33"}, {"active", "1"}}), "");
    EXPECT_EQ(changeMembers("AD34", "", port, {{"id", "34"}}), "");
    EXPECT_EQ(changeMembers("finance", "", port, {{"id", "35"}}), "The name is in use");
    EXPECT_EQ(changeMembers("0day", "", port, {{"id", "35"}}), "Cannot rename AD0");
    EXPECT_EQ(changeMembers("255x", "", port, {{"id", "35"}}), "Cannot rename physical fabric");
    EXPECT_EQ(changeMembers(std::string(64, 'n'), "", port, {{"id", "35"}}), "Unable to rename AD");
    EXPECT_EQ(domains("Transaction"), (Texts{prepared[0], prepared[1], "33 accounting 1", "34 AD34 0"}));
}

TEST_F(AdminDomains, MembersChangeAndTheStateStays)
{
    EXPECT_EQ(changeMembers("finance", "append", {{"device", wwnOf(array0)}, {"alias", "x=y"}}), "");
    EXPECT_EQ(changeMembers("finance", "remove", {{"switch", wwnOf(edge2)}}), "");
    EXPECT_EQ(members("finance"), (Texts{"DomainPort=1,0", wwnOf(host1), wwnOf(array0)}));
    EXPECT_EQ(changeMembers("finance", "update", {{"port", "DomainPort=2,4"}, {"device", wwnOf(host1)}}), "");
    EXPECT_EQ(members("finance"), (Texts{"DomainPort=2,4", wwnOf(host1)}));
    EXPECT_EQ(domains("Transaction"), prepared);

    // A device may have the same WWN as the temporary member.
    constexpr char lookalike[] = "Wwn=0a:0a:0a:0a:0a:0a:0a:0a";
    EXPECT_EQ(changeMembers("finance", "update", {{"device", lookalike}}), "");
    EXPECT_EQ(members("finance"), Texts{lookalike});
    EXPECT_EQ(changeMembers("finance", "update", {{"device", wwnOf(host1)}}, {{"active", "0"}}), "");
    EXPECT_EQ(members("finance"), Texts{wwnOf(host1)});
    EXPECT_EQ(domains("Transaction").at(0), "10 finance 0");

    EXPECT_EQ(changeMembers("AD0", "create", {{"port", "DomainPort=1,9"}}, {{"active", "0"}}), "");
    EXPECT_EQ(members("AD0"), Texts{"DomainPort=1,9"});
    EXPECT_EQ(change("AD", {{"name", "AD0"}, {"action", "deleteExplicit"}}), "Invalid action for AD0");
    EXPECT_EQ(change("AD", {{"name", "AD0"}, {"action", "deleteExplicitMembers"}}), "");
    EXPECT_EQ(members("AD0"), Texts{});
}

TEST_F(AdminDomains, BadMembersAreLeftOut)
{
    const std::pair<Value, const char*> cases[] = {
        {{"switch", "DomainID=0"}, "Invalid DomainID value"},
        {{"switch", "DomainID=240"}, "Invalid DomainID value"},
        {{"switch", "DomainID=3;2"}, "Invalid DomainID value"},
        {{"port", "DomainPort=1,1;1,2"}, "Invalid DomainPort value"},
        {{"device", "wwn=10:00"}, "Invalid wwn value"},
        {{"device", "DomainPort=1,1"}, "Invalid mapId for ADMember"},
        {{"port", "DomainPort=1,-5"}, "Invalid DomainPort value"},
    };
    for (const auto& [member, error] : cases) {
        EXPECT_EQ(changeMembers("finance", "update", {member}), error);
        EXPECT_EQ(members("finance"), ofFinance);
    }
    for (const char* action : {"update", "remove"})
        EXPECT_EQ(changeMembers("finance", action, {}), "AD member value missing");
    EXPECT_EQ(changeMembers("research", "append", {{"device", "wwn=10:00"}, {"switch", "DomainID=3"}}),
              "Invalid wwn value");
    EXPECT_EQ(members("research"), (Texts{"Unknown=3", "DomainPort=1,2", "DomainPort=1,3"}));
}

TEST_F(AdminDomains, AFailedUpdateChangesNothing)
{
    const auto expectUnchanged = [&](const char* port, const char* error) {
        EXPECT_EQ(changeMembers("finance", "update", {{"port", port}}, {{"active", "0"}}), error);
        EXPECT_EQ(members("finance"), ofFinance);
        EXPECT_EQ(domains("Transaction"), prepared);
    };
    tarix::fail("adAdd", -99);
    expectUnchanged("DomainPort=2,4", "Unable to add a temp member to AD");
    tarix::fail("adRemove", -99);
    expectUnchanged("DomainPort=2,4", "Unable to remove existing members from AD");
    // This one is refused after the old members were removed.
    expectUnchanged("DomainPort=2,1000000", "A member is not valid or not defined");
}

TEST_F(AdminDomains, AreRenamedDeactivatedAndDeleted)
{
    const auto rename = [&](std::string newName) {
        const auto renamed = make("AD", {{"name", "research"}, {"source", "Transaction"}});
        MOX_Value value{};
        value.string = strdup(newName.c_str());
        addNewKey(*renamed, &ZORVANT_AD_NAME_ID, value);
        MOX_RenameInstance(&session, wwn, renamed.get());
        return errorsOf(*renamed);
    };
    const auto deactivate = [&](const char* id) { return change("AD", {{"id", id}, {"active", "0"}}); };
    const auto removeNamed = [&](const std::string& name) {
        return remove("AD", {{"name", name}, {"source", "Transaction"}});
    };
    EXPECT_EQ(rename("0day"), "Cannot rename AD0");
    EXPECT_EQ(rename("255x"), "Cannot rename physical fabric");
    EXPECT_EQ(rename(std::string(64, 'n')), "Unable to rename AD");
    EXPECT_EQ(rename("science"), "");
    EXPECT_EQ(deactivate("0"), "Cannot deactivate AD0");
    EXPECT_EQ(deactivate("256"), "Invalid AD identifier");
    EXPECT_EQ(deactivate("10"), "");
    EXPECT_EQ(domains("Transaction"), (Texts{"10 finance 0", "20 science 0"}));

    const AdminDomainGuard inside(10);
    EXPECT_EQ(deactivate("20"), "Operation not permitted");
    EXPECT_EQ(changeMembers("science", "append", {{"switch", "DomainID=3"}}), "Operation not permitted");
    EXPECT_EQ(removeNamed("AD255"), "Cannot delete physical fabric");
    EXPECT_EQ(removeNamed("nobody"), "Unable to retrieve ad number from name");
    EXPECT_EQ(removeNamed(std::string(64, 'n')), "Missing one or more key properties");
    EXPECT_EQ(removeNamed("science"), "");
    EXPECT_EQ(domains("Transaction"), Texts{"10 finance 0"});
}

TEST_F(AdminDomains, ShowTheirMembersAndWhatTheseReach)
{
    changeMembers("finance", "append",
                  {{"switch", "DomainID=3"}, {"device", wwnOf(array0)}, {"port", "DomainPort=2,1"}});
    act("apply");
    const AdminDomainGuard inside(10);
    const auto ofFinance = [&](const char* association, const char* properties) {
        return columns(follow("AD", {{"name", "finance"}, {"source", "Transaction"}}, association), properties);
    };
    EXPECT_EQ(ofFinance("DirectMembers", "type isControllable isZoneable"),
              (Texts{"Switch 1 0", "Switch 0 0", "Port 0 1", "Port 1 1", "Device 0 1", "Device 0 1"}));
    // All 24 ports of the member switch, two ports of this switch, and the device whose port is not a member.
    const auto reached = ofFinance("IndirectMembers", "member isControllable isResolved");
    ASSERT_EQ(reached.size(), 27u);
    EXPECT_EQ(Texts(reached.begin() + 24, reached.end()),
              (Texts{"DomainPort=1,0 1 1", "DomainPort=1,1 0 1", "DomainPort=1,256 0 0"}));
    tarix::fail("ad_get_visible_ports_ng", -3);
    EXPECT_EQ(ofFinance("IndirectMembers", ""), Texts{"0xff1003 Unable to build AD member list"});
    EXPECT_EQ(ofFinance("ImplicitMembers", ""), Texts{"Operation permitted only in AD0"});
    EXPECT_EQ(ofFinance("Friends", ""), Texts{"Operation not supported"});
}

TEST_F(AdminDomains, SeeEachSwitchUnderANameOfTheirOwn)
{
    EXPECT_EQ(columns(list("ADSwitches"), "id morphedWwn").at(4), "20 10:14:02:0a:0b:00:02:02");
    EXPECT_VALUES(read("ADSwitches", {{"name", "finance"}, {"wwn", edge2}}), {"name", "Unknown"}); // it is not applied
    EXPECT_EQ(read("ADSwitches", {{"name", "finance"}, {"wwn", zero}})["error"], "Failed to parse switch wwn");
    tarix::fail("adGetAdList", -3);
    EXPECT_EQ(columns(list("ADSwitches"), "id"), Texts{"0xff1003 Failure getting AD list"});
}

TEST_F(AdminDomains, FiltersTellWhatAClassOfRightsAllows)
{
    EXPECT_EQ(list("ADFilter").size(), 41u);
    EXPECT_VALUES(read("ADFilter", {{"class", "rbac_zoning"}}), {"adCapability", "AD0=V,M|AD255=N|AD1-254=V,M"});
    EXPECT_EQ(read("ADFilter", {{"class", "RBAC_Zon"}})["error"], "Invalid RBAC Class Name");
}

TEST_F(AdminDomains, UsersSeeOnlyTheirActiveOnes)
{
    act("apply");
    tarix::model().part<tarix::Accounts>().accounts.at("user").adminDomains = {10, 20};
    const auto asking = make("AD");
    MOX_InstanceList list = nullptr;
    EXPECT_EQ(mox_VisibleADList(&session, wwn, asking.get(), "user", &list).code, 0);
    EXPECT_EQ(columns(shown(owned(list)), "id name"), Texts{"10 finance"});
    mox_VisibleADList(&session, wwn, asking.get(), "nobody", &list);
    EXPECT_EQ(errorsOf(*asking), "Failed to get account data for user");
}

} // namespace
} // namespace mox::test
