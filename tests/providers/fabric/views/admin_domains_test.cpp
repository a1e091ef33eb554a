// Admin Domains: defining, changing, applying and aborting them, and the classes that show them.
#include <mox/classes/fabric_admin_domains.h>
#include <mox/fabric.h>

#include "platform/guards.h"
#include "tarix/ad.h"
#include "tarix/standin/identity/accounts.h"
#include "tests/providers/fabric/views/fabric_test.h"

namespace mox::test {
namespace {

struct Given {
    const char* type;
    const char* spelling;
    const char* value;
};

class AdminDomains : public FabricTest {
protected:
    InstancePtr domain(const std::string& name, const char* source = "Transaction")
    {
        return with(ZORVANT_AD_ID, {{"name", name}, {"source", source}});
    }

    // Runs a Set, or a Delete for the action "remove". Returns the error text, or an empty text.
    std::string change(const char* name, const std::string& action, std::initializer_list<Given> given,
                       std::optional<bool> active = {}, std::optional<int> number = {})
    {
        const auto changed = with(ZORVANT_AD_ID, {{"name", name}, {"action", action}});
        if (number)
            set(&session, *changed, ZORVANT_AD_ID_ID, *number);
        if (active)
            set(&session, *changed, ZORVANT_AD_ACTIVE_ID, *active);
        InstanceList members;
        for (const auto& [type, spelling, value] : given) {
            auto member = with(ZORVANT_ADMEMBER_ID, {{"type", type}});
            setMap(property(&session, *member, ZORVANT_ADMEMBER_MEMBER_ID), {spelling, value});
            members.add(std::move(member));
        }
        const auto list = members.release();
        const auto id = association("Members");
        const auto operation = action == "remove" ? MOX_DeleteAssociatedInstances : MOX_CreateAssociatedInstances;
        EXPECT_EQ(operation(&session, wwn, changed.get(), &id, list).code, 0);
        freeList(list);
        return errorOn(*changed);
    }

    std::string apply(const InstancePtr& changed)
    {
        MOX_SetInstance(&session, changed.get(), wwn);
        return errorOn(*changed);
    }
    std::string act(const char* action) { return apply(with(ZORVANT_ADCONFIG_ID, {{"action", action}})); }
    std::string state() { return get(object(ZORVANT_ADCONFIG_ID), {"effectiveSameAsDefined", "isTrueADEnvironment"}); }

    Texts members(const char* name) { return associated(domain(name), "Members", {"member"}); }
    Texts domains(const char* source)
    {
        return associated(domain("", source), "ADInstances", {"id", "name", "active"});
    }

    const Texts prepared{"10|finance|1", "20|research|0"};
    const Texts ofFinance{edge2, "1,0", host1};
};

TEST_F(AdminDomains, AreDefinedSavedAppliedAndAborted)
{
    int32_t id = 0;
    char error[200];
    ASSERT_EQ(mox_startTxn(MOX_AD_TXN, &id, error, sizeof error), 0);
    EXPECT_EQ(change("lab", "", {{"port", "DomainPort", "1,5"}}), "");
    EXPECT_EQ(domains("transaction").at(0), "1|lab|0");
    EXPECT_EQ(domains("Trans"), prepared);
    ASSERT_EQ(mox_stopTxn(MOX_AD_TXN, &id, error, sizeof error), 0);
    EXPECT_EQ(domains("Transaction"), prepared);
    MOX_InstanceList defined = nullptr; // what is listed without an object that names a source
    const auto list = association("ADInstances");
    EXPECT_RESULT(mox_EnumerateADAssociatedInstances(&session, wwn, &list, nullptr, &defined), MOX_SUCCESS, "");
    EXPECT_EQ(findText(*defined[0], ZORVANT_AD_NAME_ID), "finance");
    freeList(defined);

    EXPECT_EQ(change("lab", "", {{"Switch", "DomainID", "3"}}, true), "");
    EXPECT_EQ(change("lab", "", {{"Switch", "DomainID", "3"}}), "The name is in use");
    EXPECT_EQ(act("appl"), "Invalid value for action property");
    EXPECT_EQ(act("save"), "");
    EXPECT_EQ(state(), "0|0");
    tarix::fail("adIsDefBufNewer", -3);
    EXPECT_EQ(state(), "|0");
    tarix::fail("cfgSize", -3);
    const auto finance = domain("finance");
    EXPECT_EQ(get(finance, {"allowEportControl"}), "1");
    EXPECT_EQ(propertyError(*finance, ZORVANT_AD_HASNOZONECONFIG_ID), "Unable to retrieve the zoning of the AD");
    EXPECT_EQ(act("APPLY now"), "");
    EXPECT_EQ(state(), "1|1");
    EXPECT_EQ(domains("Effective").at(0), "1|lab|1");

    tarix::fail("adClear", -99);
    EXPECT_EQ(act("expunge"), "Could not perform requested action");
    EXPECT_EQ(act("expunge"), "");
    EXPECT_EQ(domains("Effective"), Texts{});
}

TEST_F(AdminDomains, ANewOneHasTheNameAndTheIdOfItsRequest)
{
    const Given member{"port", "DomainPort", "1,5"};
    EXPECT_EQ(change("accounting", "", {member}, true, 33), "");
    EXPECT_EQ(change("AD34", "", {member}, {}, 34), "");
    EXPECT_EQ(change("finance", "", {member}, {}, 35), "The name is in use");
    EXPECT_EQ(domains("Transaction"), (Texts{prepared[0], prepared[1], "33|accounting|1", "34|AD34|0"}));
}

TEST_F(AdminDomains, MembersChangeAndTheStateStays)
{
    EXPECT_EQ(change("finance", "append", {{"device", "wwn", array0}, {"alias", "x", "y"}}), "");
    EXPECT_EQ(change("finance", "remove", {{"switch", "wwn", edge2}}), "");
    EXPECT_EQ(members("finance"), (Texts{"1,0", host1, array0}));
    EXPECT_EQ(change("finance", "update", {{"port", "DomainPort", "2,4"}, {"device", "wwn", host1}}), "");
    EXPECT_EQ(members("finance"), (Texts{"2,4", host1}));
    EXPECT_EQ(domains("Transaction"), prepared);

    // A device may have the same WWN as the temporary member.
    constexpr char lookalike[] = "0a:0a:0a:0a:0a:0a:0a:0a";
    EXPECT_EQ(change("finance", "update", {{"device", "wwn", lookalike}}), "");
    EXPECT_EQ(members("finance"), Texts{lookalike});
    EXPECT_EQ(change("finance", "update", {{"device", "wwn", host1}}, false), "");
    EXPECT_EQ(members("finance"), Texts{host1});
    EXPECT_EQ(domains("Transaction").at(0), "10|finance|0");

    EXPECT_EQ(change("AD0", "create", {{"port", "DomainPort", "1,9"}}, false), "");
    EXPECT_EQ(members("AD0"), Texts{"1,9"});
    EXPECT_EQ(apply(with(ZORVANT_AD_ID, {{"name", "AD0"}, {"action", "deleteExplicit"}})), "Invalid action for AD0");
    EXPECT_EQ(apply(with(ZORVANT_AD_ID, {{"name", "AD0"}, {"action", "deleteExplicitMembers"}})), "");
    EXPECT_EQ(members("AD0"), Texts{});
}

TEST_F(AdminDomains, BadMembersAreLeftOut)
{
    const std::pair<Given, const char*> cases[] = {
        {{"switch", "DomainID", "0"}, "Invalid DomainID value"},
        {{"switch", "DomainID", "240"}, "Invalid DomainID value"},
        {{"switch", "DomainID", "3;2"}, "Invalid DomainID value"},
        {{"port", "DomainPort", "1,1;1,2"}, "Invalid DomainPort value"},
        {{"device", "wwn", "10:00"}, "Invalid wwn value"},
        {{"device", "DomainPort", "1,1"}, "Invalid mapId for ADMember"},
        {{"port", "DomainPort", "1,-5"}, "Invalid DomainPort value"},
    };
    for (const auto& [member, error] : cases) {
        EXPECT_EQ(change("finance", "update", {member}), error);
        EXPECT_EQ(members("finance"), ofFinance);
    }
    for (const char* action : {"update", "remove"})
        EXPECT_EQ(change("finance", action, {}), "AD member value missing");
    EXPECT_EQ(change("research", "append", {cases[4].first, {"switch", "DomainID", "3"}}), "Invalid wwn value");
    EXPECT_EQ(members("research"), (Texts{"3", "1,2", "1,3"}));
}

TEST_F(AdminDomains, AFailedUpdateChangesNothing)
{
    const auto expectUnchanged = [&](const char* value, const char* error) {
        EXPECT_EQ(change("finance", "update", {{"port", "DomainPort", value}}, false), error);
        EXPECT_EQ(members("finance"), ofFinance);
        EXPECT_EQ(domains("Transaction"), prepared);
    };
    tarix::fail("adAdd", -99);
    expectUnchanged("2,4", "Unable to add a temp member to AD");
    tarix::fail("adRemove", -99);
    expectUnchanged("2,4", "Unable to remove existing members from AD");
    expectUnchanged("2,1000000", "A member is not valid or not defined"); // refused after the old members were removed
}

TEST_F(AdminDomains, AreRenamedDeactivatedAndDeleted)
{
    const auto rename = [&](std::string newName) {
        const auto renamed = domain("research");
        MOX_Value value{};
        value.string = strdup(newName.c_str());
        addNewKey(*renamed, &ZORVANT_AD_NAME_ID, value);
        MOX_RenameInstance(&session, wwn, renamed.get());
        return errorOn(*renamed);
    };
    const auto deactivate = [&](int number) {
        const auto changed = object(ZORVANT_AD_ID);
        set(&session, *changed, ZORVANT_AD_ID_ID, number);
        set(&session, *changed, ZORVANT_AD_ACTIVE_ID, false);
        return apply(changed);
    };
    const auto remove = [&](const std::string& name) {
        const auto removed = domain(name);
        MOX_DeleteInstance(&session, removed.get(), wwn);
        return errorOn(*removed);
    };
    EXPECT_EQ(rename("0day"), "Cannot rename AD0");
    EXPECT_EQ(rename("255x"), "Cannot rename physical fabric");
    EXPECT_EQ(rename(std::string(64, 'n')), "Unable to rename AD");
    EXPECT_EQ(rename("science"), "");
    EXPECT_EQ(deactivate(0), "Cannot deactivate AD0");
    EXPECT_EQ(deactivate(256), "Invalid AD identifier");
    EXPECT_EQ(deactivate(10), "");
    EXPECT_EQ(domains("Transaction"), (Texts{"10|finance|0", "20|science|0"}));

    const AdminDomainGuard inside(10);
    EXPECT_EQ(deactivate(20), "Operation not permitted");
    EXPECT_EQ(change("science", "append", {{"switch", "DomainID", "3"}}), "Operation not permitted");
    EXPECT_EQ(remove("AD255"), "Cannot delete physical fabric");
    EXPECT_EQ(remove("nobody"), "Unable to retrieve ad number from name");
    EXPECT_EQ(remove(std::string(64, 'n')), "Missing one or more key properties");
    EXPECT_EQ(remove("science"), "");
    EXPECT_EQ(domains("Transaction"), Texts{"10|finance|0"});
}

TEST_F(AdminDomains, ShowTheirMembersAndWhatTheseReach)
{
    change("finance", "append",
           {{"switch", "DomainID", "3"}, {"device", "wwn", array0}, {"port", "DomainPort", "2,1"}});
    act("apply");
    const AdminDomainGuard inside(10);
    EXPECT_EQ(associated(domain("finance"), "DirectMembers", {"type", "isControllable", "isZoneable"}),
              (Texts{"Switch|1|0", "Switch|0|0", "Port|0|1", "Port|1|1", "Device|0|1", "Device|0|1"}));
    // All 24 ports of the member switch, two ports of this switch, and the device whose port is not a member.
    const auto reached = associated(domain("finance"), "IndirectMembers", {"member", "isControllable", "isResolved"});
    ASSERT_EQ(reached.size(), 27u);
    tarix::fail("ad_get_visible_ports_ng", -3);
    MOX_InstanceList none = nullptr;
    const auto indirect = association("IndirectMembers");
    EXPECT_RESULT(MOX_EnumerateAssociatedInstances(&session, wwn, &indirect, domain("finance").get(), &none),
                  MOX_NOT_FOUND, "Unable to build AD member list");
    EXPECT_EQ(Texts(reached.begin() + 24, reached.end()), (Texts{"1,0|1|1", "1,1|0|1", "1,256|0|0"}));
    EXPECT_EQ(associated(domain("finance"), "ImplicitMembers", {}), Texts{"Operation permitted only in AD0"});
    EXPECT_EQ(associated(domain("finance"), "Friends", {}), Texts{"Operation not supported"});
}

TEST_F(AdminDomains, Views)
{
    EXPECT_EQ(all(ZORVANT_ADSWITCHES_ID, {"id", "morphedWwn"}).at(4), "20|10:14:02:0a:0b:00:02:02");
    EXPECT_EQ(get(with(ZORVANT_ADSWITCHES_ID, {{"name", "finance"}, {"wwn", edge2}}), {"name"}),
              "Unknown"); // the domain is not applied
    EXPECT_EQ(get(with(ZORVANT_ADSWITCHES_ID, {{"name", "finance"}, {"wwn", zero}}), {}), "Failed to parse switch wwn");
    for (const char* call : {"adGetAdList", "fgetDomainLst"}) {
        tarix::fail(call, -3);
        EXPECT_TRUE(all(ZORVANT_ADSWITCHES_ID, {"id"}).at(0).starts_with("Failure getting ")) << call;
    }
    EXPECT_EQ(all(ZORVANT_ADFILTER_ID, {"class"}).size(), 41u);
    EXPECT_EQ(get(with(ZORVANT_ADFILTER_ID, {{"class", "rbac_zoning"}}), {"adCapability"}), "V,M N V,M");
    EXPECT_EQ(get(with(ZORVANT_ADFILTER_ID, {{"class", "RBAC_Zon"}}), {}), "Invalid RBAC Class Name");

    act("apply");
    tarix::model().part<tarix::Accounts>().accounts.at("user").adminDomains = {10, 20};
    const auto asking = object(ZORVANT_AD_ID);
    MOX_InstanceList list = nullptr;
    EXPECT_EQ(mox_VisibleADList(&session, wwn, asking.get(), "user", &list).code, 0);
    EXPECT_EQ(rowsOf(list, {"id", "name"}), Texts{"10|finance"});
    freeList(list);
    mox_VisibleADList(&session, wwn, asking.get(), "nobody", &list);
    EXPECT_EQ(errorOn(*asking), "Failed to get account data for user");
}

} // namespace
} // namespace mox::test
