/*
 * Runs create, read, change, delete, rename and member requests for logical switches against a
 * simulated chassis and compares the answers with the model behind it. Requests are built from
 * small property helpers, sent through the fixture, and checked by reading the switch back or by
 * asking the model who owns a port. Fabric IDs and switch numbers differ: fabrics 128, 10, 20 and
 * 40 start as switches 0, 1, 2 and 3. Session flags choose between REST clients and older ones,
 * which get different rules. Every test has to end with switch 0 as the current one.
 */
#include <mox/ag_vf.h>

#include "tarix/ls.h"
#include "tests/documents.h"
#include "tests/providers/ag_vf/ag_vf_test.h"

namespace mox::test {
namespace {

using tarix::findSwitch;
using tarix::ownerOf;

constexpr char name[] = "LogicalSwitch";

Value fabric(int id)
{
    return {"FabricID", std::to_string(id)};
}
// The result serves both as a request argument and as the expected value of a later read, so its
// text must have the form in which the provider lists ports.
Value ports(const Texts& each)
{
    return {"PortMemberList", entries("port-member", each)};
}
// Entries carry the same port-member key as FC ports; only the property name tells the two lists
// apart.
Value gePorts(const Texts& each)
{
    return {"GePortMemberList", entries("port-member", each)};
}
Value indexes(const Texts& each)
{
    return {"PortIndexMembers", entries("port-index", each)};
}

class LogicalSwitchTest : public AgVfTest {
protected:
    LogicalSwitchTest() : AgVfTest(tarix::Preset::Chassis) {}
    // Catches a test that entered another logical switch and did not return, since the requests
    // after it would go to the wrong switch.
    ~LogicalSwitchTest() override { EXPECT_EQ(getMySwitch(), 0); }

    // Hides the inherited function of the same name, so a test that wants that one must write
    // AgVfTest::shown.
    Object shown(int id) { return read(name, {fabric(id)}); }

    // Sends requests to another logical switch.
    auto in(int number, const auto& requests)
    {
        // The answer is held by value, so it can still be returned after the switch back to 0,
        // where the other requests of a test are expected to run.
        enter(number);
        auto answer = requests();
        enter(0);
        return answer;
    }

    // A data member and not a temporary, because the association calls take its address.
    MOX_ClassId members{-1, "Members", ""};
};

TEST_F(LogicalSwitchTest, ShowsRolesAndMembers)
{
    auto production = shown(10);
    EXPECT_VALUES(production, {"Name", "10:00:02:0a:0b:00:01:01"}, {"LislStatusv2", "1"}, {"DefaultSwitch", "0"});
    EXPECT_HOLDS(production["PortMemberList"], "port-member=1/16|port-member=1/17|");
    EXPECT_HOLDS(production["PortIndexMembers"], "port-index=16|port-index=17|");
    EXPECT_VALUES(shown(20), {"FiconMode", "1"});
    EXPECT_VALUES(shown(40), {"IsBaseSwitchv2", "1"});
    EXPECT_HOLDS(shown(128)["GePortMemberList"], "port-member=3/0|port-member=3/1|");

    // Port 17 stays a member of the switch, but with its record cleared the index list goes from
    // 16 straight to 18.
    tarix::model().records.ports[17].flags = 0;
    EXPECT_HOLDS(shown(10)["PortIndexMembers"], "port-index=16|port-index=18|");

    // Without the REST flag the same switch is still shown with its name, but its port list is
    // empty.
    session.flags = 0;
    EXPECT_VALUES(shown(10), {"ElementName", "production"}, {"PortMemberList", ""});

    session.flags = restClient;
    tarix::fail("tessilor", -1);
    EXPECT_EQ(shown(10)["error"], "LS operation is in progress. Please try after sometime.");
}

TEST_F(LogicalSwitchTest, IsCarvedOutUsedAndDeleted)
{
    // Slot/port and index entries are merged: index 5 is read back as 1/5 beside 1/0 and 1/4.
    EXPECT_EQ(create(name, {fabric(7), ports({"1/0", "1/4"}), gePorts({"3/2"}), indexes({"5"})}), "");
    // The session is moved by switch number, not by fabric ID, so the number given to fabric 7 has
    // to be looked up.
    const int number = ls_mgr_get_ls_id(7);
    EXPECT_VALUES(shown(7), ports({"1/0", "1/4", "1/5"}), gePorts({"3/2"}));
    const auto renamePort = [&] { return change("SwitchFCPort", {{"SlotPort", "1/4"}, {"PortName", "tape1"}}); };
    const auto listPorts = [&] { return columns(list("SwitchFCPort"), "SlotPort PortName"); };
    EXPECT_EQ(in(number, renamePort), "");
    // The same listing is run in both switches: a port and its new name are seen only from the
    // switch that owns it.
    EXPECT_EQ(std::ranges::count(in(number, listPorts), "1/4 tape1"), 1);
    EXPECT_EQ(std::ranges::count(in(0, listPorts), "1/4 tape1"), 0);

    // Create on a fabric that exists adds ports, and Delete with a port list takes out just those
    // ports. Starting from 0, 4 and 5, adding 6 and removing index 0 leaves 4, 5 and 6.
    EXPECT_EQ(create(name, {fabric(7), ports({"1/6"})}), "");
    EXPECT_EQ(remove(name, {fabric(7), indexes({"0"})}), "");
    EXPECT_VALUES(shown(7), ports({"1/4", "1/5", "1/6"}));
    EXPECT_EQ(create(name, {fabric(8), gePorts({"3/3"})}), "");
    // Port 3/3 belongs to fabric 8 and 1/16 to fabric 10. One foreign port refuses the whole
    // request, so 1/4 stays, as the read after the next request confirms.
    EXPECT_REFUSALS(remove, name,
                    {{fabric(7), gePorts({"3/3"})}, "No change in existing configuration for the logical switch."},
                    {{fabric(7), gePorts({"3/2"}), ports({"1/4", "1/16"})},
                     "No change in existing configuration for the logical switch."});
    // The FC list alone would be valid and would drop 1/4 and 1/6. The unknown GE port 3/99 must
    // stop the request before any port moves.
    EXPECT_EQ(change(name, {fabric(7), ports({"1/5"}), gePorts({"3/99"})}), "Invalid port member list");
    EXPECT_VALUES(shown(7), ports({"1/4", "1/5", "1/6"}));
    // Change replaces the list instead of adding to it: from 4, 5 and 6 to 5 and 7 means that 4
    // and 6 leave and 7 joins.
    EXPECT_EQ(change(name, {fabric(7), ports({"1/5", "1/7"})}), "");
    EXPECT_VALUES(shown(7), ports({"1/5", "1/7"}));
    EXPECT_EQ(change(name, {fabric(7), ports({"1/5"})}), ""); // removes 1/7, from another switch
    EXPECT_EQ(ownerOf(7), 0);

    // With no port list the switch itself is deleted, and its FC and GE ports go back to default
    // switch 0. Port 3/3 is not expected there, because fabric 8 still has it.
    EXPECT_EQ(remove(name, {fabric(7)}), "");
    EXPECT_EQ(findSwitch(number), nullptr);
    EXPECT_EQ(ownerOf(5), 0);
    EXPECT_HOLDS(shown(128)["GePortMemberList"], "=3/1|port-member=3/2");
}

TEST_F(LogicalSwitchTest, RefusesBadRequestsAndChangesNothing)
{
    const Value ficon{"FiconMode", "1"}, base{"IsBaseSwitch", "1"};
    // Two entries are easy to misread. 1/3 and index 3 are the same port, hence the duplicate.
    // 4294967301 is 2^32 + 5, which would pass for port 5 if it were cut to 32 bits.
    EXPECT_REFUSALS(
        create, name, {{fabric(129)}, "The fabric ID must be 1 to 128."},
        {{fabric(7), base, {"IsBaseSwitchv2", "0"}}, "Base Switch value mismatch between ver1 and ver2"},
        {{fabric(7), {"FiconMode", "2"}}, "Invalid value for FICON mode"},
        {{fabric(7), ficon, base}, "object: A logical switch cannot be both base switch and FICON logical switch."},
        {{fabric(7), ports({"1/3"}), indexes({"3"})}, "Duplicate port index entry exists."},
        {{fabric(10), ficon}, "Invalid input(s)"},
        {{fabric(10), ports({"1/16"})}, "No change in existing configuration for the logical switch."},
        {{fabric(10), ports({"0/5"})}, "Invalid port member list"},
        {{fabric(10), ports({"1/4294967301"})}, "Invalid port member list"},
        {{fabric(10), ports({""})}, "Invalid port member list"},
        {{fabric(10), indexes({"1800"})}, "Invalid port member list"},
        {{fabric(10), gePorts({"3/99"})}, "Invalid GE port member list"});
    EXPECT_REFUSALS(
        remove, name, {{fabric(129)}, "object: Invalid Fabric ID"},
        {{fabric(128)}, "Unable to perform deletion in default switch"},
        {{fabric(10), ports({"1/16", "2/0"})}, "No change in existing configuration for the logical switch."},
        {{fabric(10), ports({""})}, "Invalid port member list"},
        {{fabric(10), ports({"1/16-19"})}, "Invalid port member list"},
        {{fabric(10), gePorts({"3/0"})}, "Empty LS port list"});
    EXPECT_REFUSALS(
        change, name, {{fabric(11), ficon}, "object: Invalid Fabric ID"},
        {{fabric(10), ports({"1/16"}), indexes({"16"})}, "Cannot have both index and port-member list"},
        {{fabric(128), ports({"1/0"})}, "PortMemberList: Default switch port member list cannot be modified"},
        {{fabric(10), {"LislStatus", "0"}}, "object: LISL disable is not allowed"},
        {{fabric(10), {"LislStatus", "5"}}, "object: Invalid LISL value"},
        {{fabric(20), {"LislStatus", "1"}}, "object: LISL enable failed, Logical Fabric is not enabled"},
        {{fabric(20), {"FiconMode", "0"}}, "Invalid value for FICON mode"},
        {{fabric(10), {"FiconMode", "5"}}, "Invalid value for FICON mode"},
        {{fabric(20), base}, "A base switch cannot be a FICON switch."});
    // An empty journal shows that none of the refused requests got as far as running a command.
    EXPECT_EQ(tarix::journal(tarix::Event::Run), Texts());

    // Slot 2 starts at index 48, so port 66 is the one addressed as 2/18 below.
    tarix::model().records.ports[66].kind |= PortRecord::EX_PORT;
    // Fabric 10 owns 1/16 to 1/31. This list leaves out 1/16 and adds 2/18, so it asks for one
    // removal and one addition, and the refused addition must also prevent the removal.
    Texts others{"1/17"};
    for (int port = 18; port < 32; ++port)
        others.push_back(format("1/%d", port));
    others.push_back("2/18");
    EXPECT_REFUSALS(create, name,
                    {{fabric(10), ports({"2/18"})}, "Port 2/18: An EX_Port cannot leave the base switch."},
                    {{fabric(7), ports({"9/99"})}, "Invalid port member list"});
    EXPECT_REFUSALS(change, name, // and 1/16 is not removed either
                    {{fabric(10), ports(others)}, "Port 2/18: An EX_Port cannot leave the base switch."});
}

TEST_F(LogicalSwitchTest, AListInAWrongFormDeletesNothing)
{
    const auto before = list(name);
    // A Delete without ports deletes the whole switch. A port list in an unexpected form must
    // therefore be an error; if it were ignored, the request would turn into a deletion of fabric
    // 10.
    for (const char* wrong : {"'port-member-list':['1/16']", "'port-member-list':'1/16'", "'port-index-members':16",
                              "'port-member-list':{'port-member':[]}"}) {
        EXPECT_EQ(json(name, "DeleteInstance", std::string("'fabric-id':10,") + wrong), "Invalid input data");
        EXPECT_EQ(list(name), before) << wrong;
    }
    // The same rule for the XML form: text directly inside the list element, without a port-member
    // element, is refused too.
    session.flags = MOX_SESSION_REST;
    const auto request = requestFor(*MOX_getClassByName("Zorvant_LogicalSwitch"), Form::RestXml, "DeleteInstance",
                                    "<fabric-id>10</fabric-id><port-member-list>1/16</port-member-list>");
    EXPECT_RESULT(answerTo(session, wwn, request).result, MOX_INVALID_PARAMETER, "Invalid input data");
    EXPECT_EQ(list(name), before);
}

TEST_F(LogicalSwitchTest, LeavesOutWhatCannotBeRead)
{
    tarix::fail("ls_mgr_get_all_ls_info", -1);
    // A failure to list the switches has to appear as an entry with an error, so that it can't be
    // taken for a chassis without switches.
    EXPECT_TRUE(list(name).at(0).contains("error"));
    // Each failing call costs only the property that depends on it. The switch is still shown,
    // with its name, and the unread property is absent instead of holding a default.
    for (const auto& [failing, unread] : {std::pair{"ls_get_swport", "PortMemberList"},
                                          {"ls_get_attribute", "FiconMode"},
                                          {"lf_mgr_get_all_llink_info", "LislStatus"},
                                          {"ls_mgr_get_bs_info", "IsBaseSwitch"}}) {
        tarix::fail(failing, -1);
        EXPECT_VALUES(shown(10), {"Name", "10:00:02:0a:0b:00:01:01"}, {unread, "-"}) << failing;
    }
    // A read can leave out an attribute it could not get, but a change can't go on without it: the
    // request fails and the FICON mode stays off.
    tarix::fail("ls_get_attribute", -1);
    EXPECT_EQ(change(name, {fabric(10), {"FiconMode", "1"}}), "The logical-switch manager has failed.");
    EXPECT_FALSE(findSwitch(1)->ficon);
    tarix::model().chassis.virtualFabrics = false;
    EXPECT_EQ(columns(list(name), ""), Texts{"0xff1009 VF feature is not enabled"});
}

TEST_F(LogicalSwitchTest, LeavesOutAndKeepsAPortWithoutASlot)
{
    // The port is still owned by switch 1, but without a slot it has no slot/port address and
    // can't be listed.
    tarix::model().ports[17].slot = -1;
    const auto listed = shown(10)["PortMemberList"];
    EXPECT_HOLDS(listed, "port-member=1/16|port-member=1/18|");
    // Writes back the list just read, plus 1/3. Port 17 is not in it, but a client could not have
    // known of it, so its absence must not count as a removal.
    EXPECT_EQ(change(name, {fabric(10), {"PortMemberList", listed + "|port-member=1/3"}}), "");
    EXPECT_EQ((std::array{ownerOf(3), ownerOf(17)}), (std::array{1, 1}));

    // When no slot can be read at all, the list is left out completely, since an empty one would
    // claim that the switch has no ports.
    tarix::fail("fportGetSlot", -1, 100);
    EXPECT_VALUES(shown(10), {"PortMemberList", "-"});
}

TEST_F(LogicalSwitchTest, KeepsPortsOfARemovedBladeThatAListLeavesOut)
{
    // Empties the records of 1/17 to 1/31, leaving 1/16 as the only port of fabric 10 that still
    // has one.
    for (int port = 17; port < 32; port++)
        tarix::model().records.ports[port].flags = 0;
    for (const Texts& listed : {Texts{"1/16"}, Texts{"1/3", "1/16"}}) {
        EXPECT_EQ(change(name, {fabric(10), ports(listed)}), "");
        EXPECT_EQ(ownerOf(17), 1) << listed[0];
    }
    EXPECT_EQ(ownerOf(3), 1);

    // They leave when a Delete names them, and with their switch.
    EXPECT_EQ(change(name, {fabric(10), ports({"1/3"})}), "");
    EXPECT_EQ(remove(name, {fabric(10), ports({"1/17"})}), "");
    EXPECT_EQ((std::array{ownerOf(16), ownerOf(17), ownerOf(18)}), (std::array{0, 0, 1}));
    tarix::model().records.ports[49].flags = 0;
    EXPECT_EQ(remove(name, {fabric(20)}), "");
    EXPECT_EQ(ownerOf(49), 0);
}

TEST_F(LogicalSwitchTest, ChangesRoles)
{
    // Not every switch has its commands in the same folder.
    std::filesystem::create_directories(tarix::path("/tarix/sbin"));
    // The change below has to disable switches, so it succeeds only if the command is also found
    // in this second folder.
    std::filesystem::rename(tarix::path("/tarix/cliexec/switchdisable"), tarix::path("/tarix/sbin/switchdisable"));
    EXPECT_EQ(change(name, {fabric(10), {"IsBaseSwitchv2", "1"}, {"LislStatusv2", "1"}}), "");
    EXPECT_EQ(ls_mgr_get_bs(), 1);
    // Fabric 40 was the base switch, so moving the role to fabric 10 affects both. Both end up
    // disabled, while default switch 0 keeps running.
    EXPECT_FALSE(findSwitch(1)->enabled || findSwitch(3)->enabled);
    EXPECT_TRUE(findSwitch(0)->enabled);
    EXPECT_EQ(change(name, {fabric(40), {"IsBaseSwitch", "0"}, {"FiconMode", "1"}}), "");
    EXPECT_TRUE(findSwitch(3)->ficon);
    EXPECT_EQ(change(name, {fabric(40), {"FiconModev2", "0"}}), "Invalid value for FICON mode"); // it stays
    // The base role has to go first, because a switch can't be base and FICON at once. A negative
    // number from ls_mgr_get_bs means that there is no base switch.
    EXPECT_EQ(change(name, {fabric(10), {"IsBaseSwitch", "0"}}), "");
    EXPECT_LT(ls_mgr_get_bs(), 0);
    EXPECT_EQ(change(name, {fabric(10), {"FiconModev2", "1"}}), "");
    EXPECT_VALUES(shown(10), {"FiconMode", "1"});

    EXPECT_EQ(create(name, {fabric(7), {"LislStatus", "0"}}), "");
    EXPECT_VALUES(shown(7), {"LislStatus", "0"});
    // Here the LISL status goes from 0 to 1 and the base role asked for with it is not taken.
    // Fabric 10 above already had status 1 when it became base.
    EXPECT_EQ(change(name, {fabric(7), {"LislStatusv2", "1"}, {"IsBaseSwitch", "1"}}), "");
    EXPECT_VALUES(shown(7), {"LislStatus", "1"});
    EXPECT_LT(ls_mgr_get_bs(), 0);
}

TEST_F(LogicalSwitchTest, CreateAnswersWithWhatWasMadeWhichAlsoDeletesIt)
{
    session.flags = 0;
    EXPECT_EQ(create(name, {fabric(7), {"IsBaseSwitchv2", "1"}, {"ElementName", "wish"}, ports({"1/4"})}), "");
    // The answer describes the switch as made, not as requested: the wished name is replaced by
    // switch_7, and the WWN ends in 04 for switch number 4.
    EXPECT_VALUES(AgVfTest::shown(*last), {"IsBaseSwitch", "1"}, {"ElementName", "switch_7"},
                  {"Name", "10:00:02:0a:0b:00:01:04"});
    EXPECT_EQ(ownerOf(4), 0); // only REST clients give a new switch its ports
    // Switch 3 is fabric 40, the former base switch. It lost the role to the new switch and was
    // disabled.
    EXPECT_FALSE(findSwitch(3)->enabled || findSwitch(3)->base);
    MOX_DeleteInstance(&session, last.get(), wwn);
    EXPECT_EQ(errorsOf(*last), "");
    EXPECT_LT(ls_mgr_get_ls_id(7), 0);
}

TEST_F(LogicalSwitchTest, OlderClientsCannotChangeASwitchButWriteItBack)
{
    session.flags = 0;
    EXPECT_EQ(edit(name, {fabric(10)}, {}), "");
    // A value equal to the current one is accepted, so a client can send back a whole instance it
    // has read. Only a real difference is refused.
    EXPECT_EQ(edit(name, {fabric(10)}, {{"LislStatus", "1"}}), "") << "as it is";
    EXPECT_EQ(edit(name, {fabric(10)}, {{"IsBaseSwitch", "1"}}), "Operation not supported");
}

TEST_F(LogicalSwitchTest, DeleteOfOlderClientsWantsAnEmptySwitch)
{
    session.flags = 0;
    const Value absent{"DeleteAbsentPorts", "1"};
    EXPECT_EQ(remove(name, {fabric(20)}), "The logical switch still has ports.");
    // Naming any port refuses the deletion, whether it is a single port, a range or one that does
    // not exist, and 2/0 stays with switch 2.
    for (const char* place : {"2/0", "2/0-1", "9/99"}) {
        EXPECT_EQ(remove(name, {fabric(20), absent, ports({"1/4", place})}), "Invalid input(s)") << place;
        EXPECT_EQ(ownerOf(48), 2);
    }
    // With the flag set and an empty list the switch may go although it still has ports, which
    // return to switch 0.
    EXPECT_EQ(remove(name, {fabric(20), absent, ports({})}), "") << "as older clients read it";
    EXPECT_EQ(findSwitch(2), nullptr);
    EXPECT_EQ(ownerOf(48), 0);
}

TEST_F(LogicalSwitchTest, RenameDisablesOnlyWhenItCanGoOn)
{
    session.flags = 0;
    const auto rename = [&](std::optional<int32_t> to) {
        const auto named = make(name, {fabric(10)});
        MOX_Value value{};
        value.sint32 = to.value_or(0);
        // Without a target the new key is left out altogether, which is the missing-ID case; a
        // target of 0 would be a different request. The key reuses the ID of the first property,
        // so the fabric ID must come first in the instance.
        if (to)
            mox_AddNewKeyProperty(&session, named.get(), named->properties[0]->id, &value);
        MOX_RenameInstance(&session, wwn, named.get());
        return errorsOf(*named);
    };
    EXPECT_EQ(rename({}), "Missing Fabric ID");
    EXPECT_EQ(rename(20), "The fabric ID is in use.");
    // Both refusals must come before the switch is disabled, or a rename that can't succeed would
    // still interrupt it.
    EXPECT_TRUE(findSwitch(1)->enabled);
    EXPECT_EQ(rename(11), "");
    EXPECT_EQ(findSwitch(1)->fabricId, 11);
    EXPECT_FALSE(findSwitch(1)->enabled);

    disableSwitches();
    EXPECT_TRUE(VF_ENABLED() && !findSwitch(0)->enabled && !findSwitch(3)->enabled);
}

TEST_F(LogicalSwitchTest, MembersMoveAllOrNotAtAll)
{
    session.flags = 0;
    const auto member = [&](const char* type, const char* place) {
        return make("LSMember", {{"type", type}, {"member", place}});
    };
    const auto named = make(name, {fabric(10)});
    // The odd capitals are deliberate input: type and place are matched without regard to case and
    // are read back as FCPort and Slot/Port.
    const auto fc = member("fcport", "slot/port=1/3"), ge = member("GEPort", "Slot/Port=3/11");
    MOX_Instance* joining[] = {fc.get(), ge.get(), nullptr};
    EXPECT_RESULT(MOX_CreateAssociatedInstances(&session, wwn, named.get(), &members, joining), 0, "");
    EXPECT_EQ(ownerOf(3), 1);

    tarix::model().records.gePorts[11].flags = 0; // the record is empty, but it is still a GE port
    const auto listed = columns(follow(name, {fabric(10)}, "Members"), "type member WWN");
    // 16 original FC ports, 1/16 to 1/31, plus 1/3 and 3/11 make 18.
    EXPECT_EQ(listed.size(), 18u);
    EXPECT_EQ(listed.front(), "FCPort Slot/Port=1/3 20:03:02:0a:0b:00:01:00");
    EXPECT_EQ(listed.back(), "GEPort Slot/Port=3/11 02:0a:0b:00:01:0b");

    // Each place fails at a different check: owned by another switch, not existing, malformed, or
    // of an unknown kind.
    const std::array<const char*, 3> cases[] = {
        {"FCPort", "Slot/Port=2/0", "Port not LS Member for deletion"},
        {"FCPort", "Slot/Port=9/99", "Port not LS Member for deletion"},
        {"GEPort", "Slot/Port=3/99", "The port does not exist."},
        {"GEPort", "Slot/Port=3/0", "Port not LS Member for deletion"},
        {"FCPort", "Slot/Port=3", "member: Slot Port Incorrect Format"},
        {"FCPort", "Slot/Port=1/3/4", "member: Slot Port Incorrect Format"},
        {"FCPort", "Index=1/3", "member: Invalid mapId for LSMember"},
        {"VEPort", "Slot/Port=1/3", "type: Invalid Type for LSMember"},
    };
    for (const auto& [type, place, error] : cases) {
        const auto bad = member(type, place);
        // The valid port comes first on purpose. If members were moved one by one, 1/3 would
        // already be gone when the second is refused.
        MOX_Instance* leaving[] = {fc.get(), bad.get(), nullptr};
        MOX_DeleteAssociatedInstances(&session, wwn, named.get(), &members, leaving);
        EXPECT_EQ(errorsOf(*bad), error);
        EXPECT_EQ(ownerOf(3), 1);
    }
    MOX_DeleteAssociatedInstances(&session, wwn, named.get(), &members, joining);
    EXPECT_EQ(ownerOf(3), 0);
}

TEST_F(LogicalSwitchTest, AGePortOfAnotherSwitchHasAName)
{
    tarix::moveGePort(11, 1);
    tarix::model().records.gePorts[11].flags = 0; // the name does not depend on the port's record
    // Hides the class name constant of the file within this test. Eight bytes are enough for ge11
    // and its terminating zero.
    char name[8];
    EXPECT_EQ(getGigetype(name, 3, 11, 0, sizeof name), 0);
    EXPECT_STREQ(name, "ge11");
}

TEST_F(LogicalSwitchTest, ShowsLogicalIsls)
{
    EXPECT_EQ(columns(list("LogicalFabric"), ""), Texts{"0x90000 XISL Use is OFF in the Switch"});

    // Logical links belong to a switch, and the default switch answers with an error entry
    // instead, so the session has to move to switch 1 first.
    enter(1);
    const auto links = list("LogicalFabric");
    EXPECT_VALUES(links.at(0), {"LislPort", "448"}, {"FabricID", "10"}, {"LislPortState", "online"},
                  {"LislOfflineReason", "-"}, {"XISLportList", "port=2/16|port=2/17"});
    // The offline reason is present only for a link that is down; the online link above has none.
    EXPECT_VALUES(links.at(1), {"LislPortState", "offline"}, {"LislOfflineReason", "PeerLSDown"});
    EXPECT_EQ(read("LogicalFabric", {{"LislPort", "3"}})["error"], "object: Logical E-Port does not exist");
    // Neither the listing nor the failed read may leave the session in a different switch.
    EXPECT_EQ(getMySwitch(), 1);
    enter(0);
}

} // namespace
} // namespace mox::test
