#include <mox/ports.h>

#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/ports/trunks.h"
#include "tests/providers/ports/statistics/objects_test.h"

namespace mox::test {
namespace {

MOX_Result create(MOX_Session* session, MOX_Instance* object, const uint8_t* wwn)
{
    return MOX_CreateInstance(session, wwn, object);
}

class TrunksTest : public ObjectsTest<tarix::Preset::FixedPort> {
protected:
    InstancePtr area(int index, const std::vector<std::string>& members)
    {
        auto made = with("TrunkArea", {{"TrunkIndex", index}});
        std::vector<MapEntry> entries;
        for (const auto& member : members)
            entries.push_back({"trunk-member", member});
        setMaps(property(&session, *made, *MOX_getPropertyIdByName(&made->classId, "TrunkMembers")), entries);
        return made;
    }

    InstancePtr member(int group, int port)
    {
        return get("RestTrunkShow", {{"TrunkIndex", group}, {"SourcePort", port}});
    }
    static auto& areas() { return tarix::currentSwitch()->part<tarix::Trunks>().areas; }
};

using ChassisTrunksTest = ObjectsTest<tarix::Preset::Chassis>;
using GatewayTrunksTest = ObjectsTest<tarix::Preset::Gateway>;

TEST_F(TrunksTest, ShowsAnIslTrunkAndItsLoad)
{
    EXPECT_EQ(listed("Trunk", "Master"), wwnOf(16) + ' ');
    expectValues(get("Trunk", {{"Id", 0}}), {{"Members", wwnOf(16) + ';' + wwnOf(17) + ';'},
                                             {"TotalBandwidth", "64"},
                                             {"TX_ThroughputCount", "6554140672"}});
    expectValues(get("TrunkPerformance", {{"TrunkIndex", 1}}), {{"PortType", "E-Port"},
                                                                {"TXRX_Bandwidth", "128"},
                                                                {"TX_Percentage", "10.24"},
                                                                {"TXRX_Throughput", "11469881344"}});
    tarix::model().ports.at(16).speed = 70'000 - 32;
    expectValues(get("Trunk", {{"Id", 0}}), {{"TotalBandwidth", "4464"}});

    const auto missing = get("Trunk", {{"Id", 1}});
    expectValues(missing, {{"Master", "00:00:00:00:00:00:00:00"}});
    EXPECT_EQ(errorOf(*missing), "cannot get trunk members");
    EXPECT_EQ(errorOf(*get("Trunk", {})), "missing TRUNK_ID property");
    tarix::fail("fabPortPerformance", -1);
    EXPECT_EQ(errorOf(*get("Trunk", {{"Id", 0}})), "missing port performance details");
    EXPECT_EQ(errorOf(*get("TrunkPerformance", {{"TrunkIndex", 2}})), "Trunk ID does not exist.");
}

TEST_F(TrunksTest, ShowsTheOtherEndOfEachMember)
{
    useRest();
    EXPECT_EQ(listed("RestTrunkShow", "Master"), "1 0 ");
    expectValues(member(1, 17), {{"DestPort", "17"},
                                 {"NeighborSwitchName", "edge2"},
                                 {"NeighborDomain", "2"},
                                 {"LinkDeskew", "16"},
                                 {"TrunkType", "inter-switch-link"}});
    record(17).attributes |= PortRecord::ICL;
    expectValues(member(1, 17), {{"TrunkType", "inter-chassis-link"}});
    record(17).kind |= PortRecord::EX_PORT;
    expectValues(member(1, 17), {{"TrunkType", "inter-fabric-link"}, {"DestPort", "65535"}, {"NeighborDomain", "0"}});

    EXPECT_EQ(errorOf(*member(0, 16)), "Invalid Trunk ID.");
    EXPECT_EQ(errorOf(*member(2, 16)), "Trunk ID does not exist.");
    EXPECT_EQ(errorOf(*member(2, 20)), "Not a Trunked Link.");
    EXPECT_EQ(errorOf(*member(1, 20)), "Given Port not part of the trunk.");

    tarix::formTrunkArea(6, {6, 7}); // a gateway is logged in at 7
    expectValues(member(1, 6), {{"TrunkType", "f-port"},
                                {"NeighborSwitchName", "-"},
                                {"NeighborDomain", "-"},
                                {"NeighborWWN", wwnText(record(6).peer.nodeWwn)}});
    expectValues(member(1, 7), {{"TrunkType", "f-port-access-gateway"}});
    tarix::fail("FABRIC_IPC", -1);
    EXPECT_EQ(errorOf(*member(1, 7)), "Unable to fetch port deatils.");
    tarix::fail("fabPortPerformance", -1);
    EXPECT_EQ(listed("RestTrunkShow", "Master"), "-Internal Error Getting Trunk Info. ");
}

TEST_F(TrunksTest, CreatesAndDeletesTrunkAreas)
{
    EXPECT_EQ(run(create, area(40, {"0/40", "0/41", "0/42"})), "");
    expectValues(get("TrunkArea", {{"TrunkIndex", 40}}),
                 {{"TrunkMembers", "trunk-member=0/40;trunk-member=0/41;trunk-member=0/42;"},
                  {"IsTrunkActive", "0"},
                  {"MasterPortNumber", ""},
                  {"PortType", "--;--;--;"}});
    EXPECT_EQ(errorOf(*get("TrunkArea", {{"TrunkIndex", 41}})), "cannot get trunk members");
    EXPECT_EQ(errorOf(*get("TrunkArea", {{"TrunkIndex", 900}})), "invalid port number.");

    EXPECT_EQ(run(create, area(43, {"0/43", "0/41"})), "Failed to enable TrunkArea. Port 41 is in another trunk area");
    EXPECT_EQ(run(MOX_DeleteInstance, area(40, {"0/43"})), "Port 43 is in no trunk area");
    EXPECT_EQ(run(MOX_DeleteInstance, area(40, {"0/41"})), "");
    EXPECT_EQ(areas().at(40).ports, (std::vector{40, 42}));

    const auto action = [&](const Values& values) {
        const auto made = with("TrunkArea", values);
        EXPECT_RESULT(mox_SetTrunkAreaInstance(&session, made.get()), MOX_SUCCESS, "");
        return errorOf(*made);
    };
    EXPECT_EQ(action({{"Action", "enable"}, {"PortName", "0/44"}}),
              "Action Enable should have trunk index as argument for SetInstance operation");
    EXPECT_EQ(action({{"Action", "enable"}, {"PortName", "0/44"}, {"TrunkIndex", 40}}), "");
    EXPECT_EQ(areas().at(40).ports, (std::vector{40, 42, 44}));
}

TEST_F(TrunksTest, FormsAndDissolvesFPortTrunks)
{
    std::ranges::copy(record(1).peer.nodeWwn, record(2).peer.nodeWwn);
    const auto created = with("FPortTrunk", {{"TrunkArea", 1}, {"PhyPortNumList", ",1, 2,"}});
    EXPECT_EQ(run(create, created), "Warning Message: Port 2 was online: its devices log in again");
    EXPECT_EQ(created->operationError->platform.severity, MOX_WARNING);
    expectValues(get("FPortTrunk", {{"TrunkArea", 1}}),
                 {{"PhyPortNumList", "1,2,"}, {"TrunkMaster", "1"}, {"lgcWWN", wwnOf(1)}});
    expectValues(get("TrunkArea", {{"TrunkIndex", 1}}),
                 {{"PortType", "Master;Slave;"}, {"PortState", "F-Port;--;"}, {"MasterPortNumber", "0/1"}});

    const auto change = [&](const Values& values) { return run(MOX_SetInstance, with("FPortTrunk", values)); };
    EXPECT_EQ(change({{"Action", "ENABLE"}}), "Action should be DISABLE or DISABLE_ALL for SetInstance operation");
    EXPECT_EQ(change({{"Action", "disable"}}), "Failed to complete set operation. No ports are named");
    EXPECT_EQ(change({{"Action", "disablex"}, {"PhyPortNumList", "1"}}), "");
    EXPECT_EQ(listed("FPortTrunk", "PhyPortNumList"), "2 ");
    EXPECT_EQ(change({{"Action", "DISABLE_ALL_NOW"}}), "");
    EXPECT_EQ(listed("FPortTrunk", "TrunkArea"), "");
    EXPECT_EQ(errorOf(*get("FPortTrunk", {{"TrunkArea", 1}})), "cannot get master port");
}

TEST_F(TrunksTest, BadMembersNeverReachThePlatform)
{
    tarix::fail("fswitchTrunkArea", -1);
    for (const char* list : {"0,1,2,3,4,5,6,7,8", "1,x", "0x10", "1-3", "4294967296"})
        EXPECT_EQ(run(create, with("FPortTrunk", {{"TrunkArea", 1}, {"PhyPortNumList", list}})),
                  "PhyPortNumList should be a list of at most 8 port numbers");
    for (const char* text : {"40", "0/40x", "0/40/1", "a/b", ""})
        EXPECT_EQ(run(MOX_DeleteInstance, area(40, {"0/41", text})), "SLOTPORT incorrect format") << text;
    EXPECT_EQ(run(create, area(40, std::vector<std::string>(9, "0/40"))), "A trunk area has at most 8 members");
    EXPECT_EQ(run(MOX_DeleteInstance, area(40, {})), "Trunk Members are not present in payload :TrunkArea");
    EXPECT_EQ(run(create, area(40, {"0/40"})), "Failed to enable TrunkArea. Internal error"); // good ones reach it
}

TEST_F(ChassisTrunksTest, ListsTheTrunksOfAllSwitches)
{
    session.fabricIds[0] = 128;
    session.fabricIds[1] = 10;
    const auto reply = json("VFAllRestTrunk", "EnumerateInstances", MOX_SESSION_ALL_FABRICS);
    for (const char* text : {"\"inter-switch-link\"", "\"f-port\""})
        EXPECT_NE(reply.find(text), reply.npos) << reply;
}

TEST_F(GatewayTrunksTest, ShowsNPortTrunks)
{
    EXPECT_EQ(listed("NPortTrunk", "PhyPortNumList"), "18,19, ");
    const auto missing = get("NPortTrunk", {{"TrunkMaster", 40}});
    EXPECT_EQ(errorOf(*missing), "Failed to get port(40)performace\tdetails");
    EXPECT_EQ(missing->objectError->library.rc, MOX_FAILED);
    EXPECT_EQ(missing->objectError->platform.rc, -1);
}

} // namespace
} // namespace mox::test
