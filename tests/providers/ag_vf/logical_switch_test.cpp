#include <mox/ag_vf.h>
#include <mox/classes/ag_vf_logical.h>
#include <mox/classes/ports_fc_port.h>

#include "platform/guards.h"
#include "platform/switch/switch_records.h"
#include "tarix/ls.h"
#include "tests/providers/ag_vf/ag_vf_test.h"

namespace mox::test {
namespace {

using tarix::findSwitch;
using tarix::ownerOf;

const auto& switchId = ZORVANT_LOGICALSWITCH_ID;
const auto& fabricId = ZORVANT_LOGICALSWITCH_FABRICID_ID;

std::string ports(const std::string& list, const std::string& leaf = "port-member-list")
{
    return ",'" + leaf + "':{'port-member':[" + list + "]}";
}

std::string indexes(const std::string& list)
{
    return ",'port-index-members':{'port-index':[" + list + "]}";
}

class LogicalSwitchTest : public AgVfTest {
protected:
    LogicalSwitchTest() : AgVfTest(tarix::Preset::Chassis) {}
    ~LogicalSwitchTest() override { EXPECT_EQ(getMySwitch(), 0); }

    std::string shown(int id) { return rest(switchId, "GetInstance", "'fabric-id':" + std::to_string(id)); }

    std::string askPorts(int number, const char* opcode = "EnumerateInstances", const std::string& content = "")
    {
        const LogicalSwitchGuard there(number);
        const Wwn own = switchWwn();
        std::ranges::copy(own, wwn);
        const auto reply = rest(ZORVANT_SWITCHFCPORT_ID, opcode, content);
        std::ranges::copy(findSwitch(0)->wwn, wwn);
        return reply;
    }

    InstancePtr member(const char* type, const char* place, const char* mapId = "Slot/Port")
    {
        auto made = keyed(ZORVANT_LSMEMBER_ID, ZORVANT_LSMEMBER_TYPE_ID, type);
        setMap(property(&session, *made, ZORVANT_LSMEMBER_MEMBER_ID), {mapId, place});
        return made;
    }

    MOX_ClassId members = [] {
        MOX_ClassId id = ZORVANT_LSMEMBER_ID;
        copyText(id.name, "Members");
        return id;
    }();
};

TEST_F(LogicalSwitchTest, ShowsRolesAndMembers)
{
    const auto production = shown(10);
    for (const char* part : {"'switch-wwn':'10:00:02:0a:0b:00:01:01'", "'logical-isl-enabled-v2':true",
                             "'default-switch':false", "'port-member':['1/16','1/17',", "'port-index':[16,17,"})
        EXPECT_HOLDS(production, part);
    EXPECT_HOLDS(shown(20), "'ficon-mode-enabled':1");
    EXPECT_HOLDS(shown(40), "'base-switch-enabled-v2':true");
    EXPECT_HOLDS(shown(128), "'ge-port-member-list':{'port-member':['3/0','3/1',");

    tarix::model().records.ports[17].flags = 0;
    EXPECT_HOLDS(shown(10), "'port-index':[16,18,");

    const auto plain = read(keyed(switchId, fabricId, 10));
    EXPECT_EQ(findText(*plain, ZORVANT_LOGICALSWITCH_ELEMENTNAME_ID), "production");
    EXPECT_TRUE(mapsOf(*find(*plain, ZORVANT_LOGICALSWITCH_PORTMEMBERLIST_ID)).empty());

    tarix::fail("tessilor", -1);
    EXPECT_HOLDS(shown(10), "LS operation is in progress. Please try after sometime.");
}

TEST_F(LogicalSwitchTest, IsCarvedOutUsedAndDeleted)
{
    change(switchId, "CreateInstance",
           "'fabric-id':7" + ports("'1/0','1/4'") + ports("'3/2'", "ge-port-member-list") + indexes("5"));
    const int number = ls_mgr_get_ls_id(7);
    EXPECT_HOLDS(shown(7), "'port-member':['1/0','1/4','1/5']");
    EXPECT_HOLDS(shown(7), "'port-member':['3/2']");
    EXPECT_LACKS(askPorts(number, "SetInstance", "'name':'1/4','user-friendly-name':'tape1'"), "error");
    EXPECT_HOLDS(askPorts(number), "'user-friendly-name':'tape1'");
    EXPECT_LACKS(askPorts(0), "'name':'1/4'");

    change(switchId, "CreateInstance", "'fabric-id':7" + ports("'1/6'"));
    change(switchId, "DeleteInstance", "'fabric-id':7" + indexes("0"));
    EXPECT_HOLDS(shown(7), "'port-member':['1/4','1/5','1/6']");
    change(switchId, "CreateInstance", "'fabric-id':8" + ports("'3/3'", "ge-port-member-list"));
    expectRefusals(switchId,
                   {{"DeleteInstance", "'fabric-id':7" + ports("'3/3'", "ge-port-member-list"), "No change in"},
                    {"DeleteInstance", "'fabric-id':7" + ports("'3/2'", "ge-port-member-list") + ports("'1/4','1/16'"),
                     "No change in"}});
    EXPECT_HOLDS(
        rest(switchId, "SetInstance", "'fabric-id':7" + ports("'1/5'") + ports("'3/99'", "ge-port-member-list")),
        "Invalid port member list");
    EXPECT_HOLDS(shown(7), "'port-member':['1/4','1/5','1/6']");
    change(switchId, "SetInstance", "'fabric-id':7" + ports("'1/5','1/7'"));
    EXPECT_HOLDS(shown(7), "'port-member':['1/5','1/7']");
    change(switchId, "SetInstance", "'fabric-id':7" + ports("'1/5'")); // removes 1/7, from another switch
    EXPECT_EQ(ownerOf(7), 0);

    change(switchId, "DeleteInstance", "'fabric-id':7");
    EXPECT_EQ(findSwitch(number), nullptr);
    EXPECT_EQ(ownerOf(5), 0);
    EXPECT_HOLDS(shown(128), "'3/1','3/2'");
}

TEST_F(LogicalSwitchTest, RefusesBadRequestsAndChangesNothing)
{
    const std::string production = "'fabric-id':10";
    const char *create = "CreateInstance", *set = "SetInstance", *remove = "DeleteInstance";
    expectRefusals(
        switchId,
        {
            {set, "'fabric-id':11,'ficon-mode-enabled':1", "Invalid Fabric ID"},
            {remove, "'fabric-id':129", "Invalid Fabric ID"},
            {remove, "'fabric-id':128", "Unable to perform deletion in default switch"},
            {create, "'fabric-id':129", "The fabric ID must be 1 to 128."},
            {create, "'fabric-id':7,'base-switch-enabled':1,'base-switch-enabled-v2':false",
             "Base Switch value mismatch"},
            {create, "'fabric-id':7,'ficon-mode-enabled':2", "Invalid value for FICON mode"},
            {create, "'fabric-id':7,'ficon-mode-enabled':1,'base-switch-enabled':1", "cannot be both base switch"},
            {create, "'fabric-id':7" + ports("'1/3'") + indexes("3"), "Duplicate port index entry exists."},
            {create, production + ",'ficon-mode-enabled':1", "Invalid input(s)"},
            {create, production + ports("'1/16'"), "No change in existing configuration"},
            {create, production + ports("'0/5'"), "Invalid port member list"},
            {create, production + ports("'1/4294967301'"), "Invalid port member list"},
            {create, production + ports(""), "Invalid port member list"},
            {create, production + indexes("1800"), "Invalid port member list"},
            {create, production + ports("'3/99'", "ge-port-member-list"), "Invalid GE port member list"},
            {remove, production + ports("'1/16','2/0'"), "No change in existing configuration"},
            {remove, production + ports(""), "Invalid input data"},
            {remove, production + ports("'1/16-19'"), "Invalid port member list"},
            {remove, production + ",'port-member-list':['1/16']", "Invalid input data"},
            {remove, production + ",'port-member-list':'1/16'", "Invalid input data"},
            {remove, production + ",'port-index-members':16", "Invalid input data"},
            {remove, production + ports("'3/0'", "ge-port-member-list"), "Empty LS port list"},
            {set, production + ports("'1/16'") + indexes("16"), "Cannot have both index and port-member list"},
            {set, "'fabric-id':128" + ports("'1/0'"), "Default switch port member list cannot be modified"},
            {set, production + ",'logical-isl-enabled':0", "LISL disable is not allowed"},
            {set, production + ",'logical-isl-enabled':5", "Invalid LISL value"},
            {set, "'fabric-id':20,'logical-isl-enabled':1", "Logical Fabric is not enabled"},
            {set, "'fabric-id':20,'ficon-mode-enabled':0", "Invalid value for FICON mode"},
            {set, production + ",'ficon-mode-enabled':5", "Invalid value for FICON mode"},
            {set, "'fabric-id':20,'base-switch-enabled':1", "A base switch cannot be a FICON switch."},
        });
    EXPECT_EQ(tarix::journal(tarix::Event::Run), Texts());

    tarix::model().records.ports[66].kind |= PortRecord::EX_PORT;
    std::string others = "'1/17'";
    for (int port = 18; port < 32; ++port)
        others += format(",'1/%d'", port);
    const char* exPort = "Port 2/18: An EX_Port cannot leave";
    expectRefusals(switchId, {{create, production + ports("'2/18'"), exPort},
                              {set, production + ports(others + ",'2/18'"), exPort}, // and 1/16 is not removed either
                              {create, "'fabric-id':7" + ports("'9/99'"), "Invalid port member list"}});
    tarix::fail("ls_mgr_get_all_ls_info", -1);
    EXPECT_HOLDS(rest(switchId, "EnumerateInstances"), "error");
    const std::pair<const char*, const char*> reads[] = {
        {"ls_get_swport", "'port-member-list'"},         {"fportGetSlot", "'port-member-list'"},
        {"ls_get_attribute", "'ficon-mode-enabled'"},    {"lf_mgr_get_all_llink_info", "'logical-isl-enabled'"},
        {"ls_mgr_get_bs_info", "'base-switch-enabled'"},
    };
    for (const auto& [failing, leaf] : reads) {
        tarix::fail(failing, -1);
        const auto others = shown(10);
        EXPECT_HOLDS(others, "'switch-wwn'") << failing;
        EXPECT_LACKS(others, leaf) << failing;
    }
    tarix::fail("ls_get_attribute", -1);
    EXPECT_HOLDS(rest(switchId, set, production + ",'ficon-mode-enabled':1"), "error");
    EXPECT_FALSE(findSwitch(1)->ficon);
    tarix::model().chassis.virtualFabrics = false;
    EXPECT_HOLDS(rest(switchId, "EnumerateInstances"), "VF feature is not enabled");
}

TEST_F(LogicalSwitchTest, SurvivesAnXmlDeleteOfAPortWithoutItsElement)
{
    const auto before = shown(10);
    auto asking = session;
    asking.flags = MOX_SESSION_REST;
    const auto request = requestFor(classByName(switchId.name)->entry, Form::RestXml, "DeleteInstance",
                                    "<fabric-id>10</fabric-id><port-member-list>1/16</port-member-list>");
    EXPECT_RESULT(answerTo(asking, wwn, request).result, MOX_INVALID_PARAMETER, "Invalid input data");
    EXPECT_EQ(shown(10), before);
}

TEST_F(LogicalSwitchTest, KeepsPortsOfARemovedBladeThatAListLeavesOut)
{
    for (int port = 17; port < 32; port++)
        tarix::model().records.ports[port].flags = 0;
    for (const char* listed : {"'1/16'", "'1/3','1/16'"}) {
        change(switchId, "SetInstance", "'fabric-id':10" + ports(listed));
        EXPECT_EQ(ownerOf(17), 1) << listed;
    }
    EXPECT_EQ(ownerOf(3), 1);

    // They leave when a Delete names them, and with their switch.
    change(switchId, "SetInstance", "'fabric-id':10" + ports("'1/3'"));
    change(switchId, "DeleteInstance", "'fabric-id':10" + ports("'1/17'"));
    EXPECT_EQ((std::array{ownerOf(16), ownerOf(17), ownerOf(18)}), (std::array{0, 0, 1}));
    tarix::model().records.ports[49].flags = 0;
    change(switchId, "DeleteInstance", "'fabric-id':20");
    EXPECT_EQ(ownerOf(49), 0);
}

TEST_F(LogicalSwitchTest, ChangesRoles)
{
    change(switchId, "SetInstance", "'fabric-id':10,'base-switch-enabled-v2':true,'logical-isl-enabled-v2':true");
    EXPECT_EQ(ls_mgr_get_bs(), 1);
    EXPECT_FALSE(findSwitch(1)->enabled || findSwitch(3)->enabled);
    EXPECT_TRUE(findSwitch(0)->enabled);
    change(switchId, "SetInstance", "'fabric-id':40,'base-switch-enabled':0,'ficon-mode-enabled':1");
    EXPECT_TRUE(findSwitch(3)->ficon);
    change(switchId, "SetInstance", "'fabric-id':10,'base-switch-enabled':0");
    EXPECT_LT(ls_mgr_get_bs(), 0);

    change(switchId, "CreateInstance", "'fabric-id':7,'logical-isl-enabled':0");
    EXPECT_HOLDS(shown(7), "'logical-isl-enabled':0");
    change(switchId, "SetInstance", "'fabric-id':7,'logical-isl-enabled-v2':true,'base-switch-enabled':1");
    EXPECT_HOLDS(shown(7), "'logical-isl-enabled':1");
    EXPECT_LT(ls_mgr_get_bs(), 0);
}

TEST_F(LogicalSwitchTest, CreateAnswersWithWhatWasMadeWhichAlsoDeletesIt)
{
    const auto made = keyed(switchId, fabricId, 7);
    set(&session, *made, ZORVANT_LOGICALSWITCH_ISBASESWITCHV2_ID, true);
    set(&session, *made, ZORVANT_LOGICALSWITCH_ELEMENTNAME_ID, "wish");
    setMaps(property(&session, *made, ZORVANT_LOGICALSWITCH_PORTMEMBERLIST_ID), {{{"port-member", "1/4"}}});
    EXPECT_RESULT(MOX_CreateInstance(&session, wwn, made.get()), 0, "");
    EXPECT_EQ(errorsOf(*made), "");
    EXPECT_EQ(findInteger(*made, ZORVANT_LOGICALSWITCH_ISBASESWITCH_ID), 1);
    EXPECT_EQ(findText(*made, ZORVANT_LOGICALSWITCH_ELEMENTNAME_ID), "switch_7");
    EXPECT_EQ(ownerOf(4), 0); // only REST clients give a new switch its ports
    EXPECT_EQ(findText(*made, ZORVANT_LOGICALSWITCH_NAME_ID), "10:00:02:0a:0b:00:01:04");
    EXPECT_FALSE(findSwitch(3)->enabled || findSwitch(3)->base);
    MOX_DeleteInstance(&session, made.get(), wwn);
    EXPECT_EQ(errorsOf(*made), "");
    EXPECT_LT(ls_mgr_get_ls_id(7), 0);
}

TEST_F(LogicalSwitchTest, OlderClientsCannotChangeASwitchButWriteItBack)
{
    const auto written = read(keyed(switchId, fabricId, 10));
    const auto apply = [&] {
        EXPECT_RESULT(MOX_SetInstance(&session, written.get(), wwn), 0, "");
        return errorsOf(*written);
    };
    EXPECT_EQ(apply(), "");
    set(&session, *written, ZORVANT_LOGICALSWITCH_LISLSTATUS_ID, 1); // as it is
    EXPECT_EQ(apply(), "");
    set(&session, *written, ZORVANT_LOGICALSWITCH_ISBASESWITCH_ID, true);
    EXPECT_EQ(apply(), "Operation not supported");
}

TEST_F(LogicalSwitchTest, DeleteOfOlderClientsWantsAnEmptySwitch)
{
    auto named = keyed(switchId, fabricId, 20);
    MOX_DeleteInstance(&session, named.get(), wwn);
    EXPECT_EQ(errorsOf(*named), "The logical switch still has ports.");
    named = keyed(switchId, fabricId, 20);
    set(&session, *named, ZORVANT_LOGICALSWITCH_DELETEABSENTPORTS_ID, 1);
    auto& list = property(&session, *named, ZORVANT_LOGICALSWITCH_PORTMEMBERLIST_ID);
    for (const char* place : {"2/0", "2/0-1", "9/99"}) {
        setMaps(list, {{{"port-member", "1/4"}, {"port-member", place}}});
        MOX_DeleteInstance(&session, named.get(), wwn);
        EXPECT_EQ(errorsOf(*named), "Invalid input(s)") << place;
        EXPECT_EQ(ownerOf(48), 2);
    }
    setMaps(list, {}); // as older clients read it
    MOX_DeleteInstance(&session, named.get(), wwn);
    EXPECT_EQ(findSwitch(2), nullptr);
    EXPECT_EQ(ownerOf(48), 0);
}

TEST_F(LogicalSwitchTest, RenameDisablesOnlyWhenItCanGoOn)
{
    const auto rename = [&](std::optional<int32_t> to) {
        const auto named = keyed(switchId, fabricId, 10);
        MOX_Value value{};
        value.sint32 = to.value_or(0);
        if (to)
            mox_AddNewKeyProperty(&session, named.get(), &fabricId, &value);
        MOX_RenameInstance(&session, wwn, named.get());
        return errorsOf(*named);
    };
    EXPECT_EQ(rename({}), "Missing Fabric ID");
    EXPECT_EQ(rename(20), "The fabric ID is in use.");
    EXPECT_TRUE(findSwitch(1)->enabled);
    EXPECT_EQ(rename(11), "");
    EXPECT_EQ(findSwitch(1)->fabricId, 11);
    EXPECT_FALSE(findSwitch(1)->enabled);

    disableSwitches();
    EXPECT_TRUE(VF_ENABLED() && !findSwitch(0)->enabled && !findSwitch(3)->enabled);
}

TEST_F(LogicalSwitchTest, MembersMoveAllOrNotAtAll)
{
    const auto named = keyed(switchId, fabricId, 10);
    const auto fc = member("fcport", "1/3", "slot/port"), ge = member("GEPort", "3/11");
    MOX_Instance* joining[] = {fc.get(), ge.get(), nullptr};
    EXPECT_RESULT(MOX_CreateAssociatedInstances(&session, wwn, named.get(), &members, joining), 0, "");
    EXPECT_EQ(ownerOf(3), 1);

    tarix::model().records.gePorts[11].flags = 0; // the record is empty, but it is still a GE port
    MOX_InstanceList list = nullptr;
    EXPECT_RESULT(MOX_EnumerateAssociatedInstances(&session, wwn, &members, named.get(), &list), 0, "");
    const Objects listed(list, freeList); // the first object is the switch
    const auto describe = [](const MOX_Instance* one) {
        return Texts{std::string(*findText(*one, ZORVANT_LSMEMBER_TYPE_ID)),
                     mapsOf(*find(*one, ZORVANT_LSMEMBER_MEMBER_ID))[0].value,
                     std::string(*findText(*one, ZORVANT_LSMEMBER_WWN_ID))};
    };
    EXPECT_EQ(describe(list[1]), (Texts{"FCPort", "1/3", "20:03:02:0a:0b:00:01:00"}));
    EXPECT_EQ(describe(list[18]), (Texts{"GEPort", "3/11", "02:0a:0b:00:01:0b"}));
    EXPECT_EQ(list[19], nullptr);

    const std::array<const char*, 4> cases[] = {
        {"FCPort", "2/0", "Slot/Port", "Port not LS Member for deletion"},
        {"FCPort", "9/99", "Slot/Port", "Port not LS Member for deletion"},
        {"GEPort", "3/99", "Slot/Port", "The port does not exist."},
        {"GEPort", "3/0", "Slot/Port", "Port not LS Member for deletion"},
        {"FCPort", "3", "Slot/Port", "member: Slot Port Incorrect Format"},
        {"FCPort", "1/3/4", "Slot/Port", "member: Slot Port Incorrect Format"},
        {"FCPort", "1/3", "Index", "member: Invalid mapId for LSMember"},
        {"VEPort", "1/3", "Slot/Port", "type: Invalid Type for LSMember"},
    };
    for (const auto& [type, place, mapId, error] : cases) {
        const auto bad = member(type, place, mapId);
        MOX_Instance* leaving[] = {fc.get(), bad.get(), nullptr};
        MOX_DeleteAssociatedInstances(&session, wwn, named.get(), &members, leaving);
        EXPECT_EQ(errorsOf(*bad), error);
        EXPECT_EQ(ownerOf(3), 1);
    }
    char name[8];
    EXPECT_EQ(getGigetype(name, 3, 11, 0, sizeof name), 0);
    EXPECT_STREQ(name, "ge11");
    MOX_DeleteAssociatedInstances(&session, wwn, named.get(), &members, joining);
    EXPECT_EQ(ownerOf(3), 0);
}

TEST_F(LogicalSwitchTest, ShowsLogicalIsls)
{
    const auto& id = ZORVANT_LOGICALFABRIC_ID;
    EXPECT_HOLDS(rest(id, "EnumerateInstances"), "XISL Use is OFF in the Switch");

    const LogicalSwitchGuard there(1);
    std::ranges::copy(findSwitch(1)->wwn, wwn);
    const auto links = rest(id, "EnumerateInstances");
    EXPECT_HOLDS(links, "'port-index':448,'fabric-id':10,'operational-status':'online','neighbor-node-wwn'");
    EXPECT_HOLDS(links, "'port':['2/16','2/17']");
    EXPECT_HOLDS(links, "'operational-status':'offline','offline-reason':'PeerLSDown'");
    EXPECT_HOLDS(rest(id, "GetInstance", "'port-index':3"), "Logical E-Port does not exist");
    EXPECT_EQ(getMySwitch(), 1);
}

} // namespace
} // namespace mox::test
