/*
 * Checks trunks between switches, trunk areas, F-port trunks and the N-port trunks of a gateway.
 * The tests create, read, change and remove objects through the session, then look at the result
 * in another class or in the simulated switch itself. Several tests build on the state left by
 * their earlier lines, such as the members of an area, so the order of the steps matters. Refusals
 * are compared as the text left on the object.
 */
#include <mox/ports.h>

#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/ports/trunks.h"
#include "tests/providers/ports/statistics/statistics_test.h"

namespace mox::test {
namespace {

// Builds the values that name an area and its members, for use in both create and remove.
Values area(const char* index, const Texts& members)
{
    return {{"TrunkIndex", index}, {"TrunkMembers", entries("trunk-member", members)}};
}

class TrunksTest : public StatisticsTest<> {
protected:
    // Reads one member of a trunk. Both keys are needed, since the same group number can belong to
    // an ISL trunk and to an F-port trunk.
    Object member(const char* group, const char* port)
    {
        return read("RestTrunkShow", {{"TrunkIndex", group}, {"SourcePort", port}});
    }
    // Gives direct access to the areas of the current simulated switch, to check what a request
    // really changed.
    static auto& areas() { return tarix::currentSwitch()->part<tarix::Trunks>().areas; }
};

using ChassisTrunksTest = StatisticsTest<tarix::Preset::Chassis>;
using GatewayTrunksTest = StatisticsTest<tarix::Preset::Gateway>;

TEST_F(TrunksTest, AnIslTrunkShowsItsMembersAndItsLoad)
{
    EXPECT_EQ(columns(list("Trunk"), "Master"), Texts{wwnOf(16)});
    // This class counts trunks from 0, while TrunkPerformance and RestTrunkShow below call the
    // same trunk 1.
    EXPECT_VALUES(read("Trunk", {{"Id", "0"}}), {"Members", wwnOf(16) + '|' + wwnOf(17)}, {"TotalBandwidth", "64"},
                  {"TX_ThroughputCount", "6554140672"});
    // The load agrees with the count above: 6554140672 is 10.24 percent of 64,000,000,000. The
    // bandwidth of both directions is 2 * 64 = 128.
    EXPECT_VALUES(read("TrunkPerformance", {{"TrunkIndex", "1"}}), {"PortType", "E-Port"}, {"TXRX_Bandwidth", "128"},
                  {"TX_Percentage", "10.24"}, {"TXRX_Throughput", "11469881344"});
    // The total is kept in 16 bits. The other member adds 32, so the sum is 70000, and 70000 -
    // 65536 = 4464 is shown.
    tarix::model().ports.at(16).speed = 70'000 - 32;
    EXPECT_VALUES(read("Trunk", {{"Id", "0"}}), {"TotalBandwidth", "4464"});

    EXPECT_VALUES(read("Trunk", {{"Id", "1"}}), {"Master", "00:00:00:00:00:00:00:00"},
                  {"error", "Members: cannot get trunk members"});
    EXPECT_EQ(read("Trunk", {})["error"], "object: missing TRUNK_ID property");
    tarix::fail("fabPortPerformance", -1);
    EXPECT_EQ(read("Trunk", {{"Id", "0"}})["error"], "object: missing port performance details");
    EXPECT_EQ(read("TrunkPerformance", {{"TrunkIndex", "2"}})["error"], "TrunkIndex: Trunk ID does not exist.");
}

TEST_F(TrunksTest, EachMemberShowsItsOtherEnd)
{
    useRest();
    // One row comes back per member, so the single trunk gives two: the master first, then the
    // other link.
    EXPECT_EQ(columns(list("RestTrunkShow"), "Master"), (Texts{"1", "0"}));
    EXPECT_VALUES(member("1", "17"), {"DestPort", "17"}, {"NeighborSwitchName", "edge2"}, {"NeighborDomain", "2"},
                  {"LinkDeskew", "16"}, {"TrunkType", "inter-switch-link"});
    record(17).attributes |= PortRecord::ICL;
    EXPECT_VALUES(member("1", "17"), {"TrunkType", "inter-chassis-link"});
    // The ICL flag is still set from above, so this also shows that the EX port takes precedence
    // when the trunk type is chosen. Its other end is then given as port 65535 and domain 0.
    record(17).kind |= PortRecord::EX_PORT;
    EXPECT_VALUES(member("1", "17"), {"TrunkType", "inter-fabric-link"}, {"DestPort", "65535"},
                  {"NeighborDomain", "0"});

    tarix::formTrunkArea(6, {6, 7}); // a gateway is logged in at 7
    EXPECT_VALUES(member("1", "6"), {"TrunkType", "f-port"}, {"NeighborSwitchName", "-"}, {"NeighborDomain", "-"},
                  {"NeighborWWN", wwnText(record(6).peer.nodeWwn)});
    EXPECT_VALUES(member("1", "7"), {"TrunkType", "f-port-access-gateway"});
    tarix::fail("FABRIC_IPC", -1);
    EXPECT_EQ(member("1", "7")["error"], "TrunkIndex: Unable to fetch port deatils.");
    // When the listing itself fails, it still returns one row, which carries the error.
    tarix::fail("fabPortPerformance", -1);
    EXPECT_EQ(columns(list("RestTrunkShow"), "Master"), Texts{"Internal Error Getting Trunk Info."});
}

TEST_F(TrunksTest, APortOutsideTheTrunkIsRefusedWithTheReason)
{
    useRest();
    // The reason depends on both keys. Group 0 is invalid as such; group 2 does not exist for port
    // 16, which is in a trunk, but port 20 is in none and gets another message. With the existing
    // group 1, port 20 is reported as no part of it.
    EXPECT_EQ(member("0", "16")["error"], "TrunkIndex: Invalid Trunk ID.");
    EXPECT_EQ(member("2", "16")["error"], "TrunkIndex: Trunk ID does not exist.");
    EXPECT_EQ(member("2", "20")["error"], "TrunkIndex: Not a Trunked Link.");
    EXPECT_EQ(member("1", "20")["error"], "SourcePort: Given Port not part of the trunk.");
}

TEST_F(TrunksTest, TrunkAreasAreCreatedAndDeleted)
{
    EXPECT_EQ(create("TrunkArea", area("40", {"0/40", "0/41", "0/42"})), "");
    EXPECT_VALUES(read("TrunkArea", {{"TrunkIndex", "40"}}),
                  {"TrunkMembers", "trunk-member=0/40|trunk-member=0/41|trunk-member=0/42"}, {"IsTrunkActive", "0"},
                  {"MasterPortNumber", ""}, {"PortType", "--|--|--"});
    EXPECT_EQ(read("TrunkArea", {{"TrunkIndex", "41"}})["error"], "TrunkIndex: cannot get trunk members");
    EXPECT_EQ(read("TrunkArea", {{"TrunkIndex", "900"}})["error"], "object: invalid port number.");

    EXPECT_EQ(create("TrunkArea", area("43", {"0/43", "0/41"})),
              "Failed to enable TrunkArea. Port 41 is in another trunk area");
    // This also shows that the refused creation above was not carried out in part: port 43 did not
    // join an area.
    EXPECT_EQ(remove("TrunkArea", area("40", {"0/43"})), "Port 43 is in no trunk area");
    EXPECT_EQ(remove("TrunkArea", area("40", {"0/41"})), "");
    // Removing a member leaves the area in place with the others.
    EXPECT_EQ(areas().at(40).ports, (std::vector{40, 42}));

    // Calls the set function of the class directly, so that actions can be tried with incomplete
    // keys. The call must succeed, and the refusal is read from the object.
    const auto action = [&](const Values& values) {
        const auto made = make("TrunkArea", values);
        EXPECT_RESULT(mox_SetTrunkAreaInstance(&session, made.get()), MOX_SUCCESS, "");
        return errorsOf(*made);
    };
    EXPECT_EQ(action({{"Action", "enable"}, {"PortName", "0/44"}}),
              "object: Action Enable should have trunk index as argument for SetInstance operation");
    EXPECT_EQ(action({{"Action", "enable"}, {"PortName", "0/44"}, {"TrunkIndex", "40"}}), "");
    EXPECT_EQ(areas().at(40).ports, (std::vector{40, 42, 44}));
}

TEST_F(TrunksTest, FPortTrunksAreFormedAndDissolved)
{
    // Gives ports 1 and 2 the same peer node, so that both links lead to one device before they
    // are joined.
    std::ranges::copy(record(1).peer.nodeWwn, record(2).peer.nodeWwn);
    // Blanks and empty entries in the list are skipped, so it names ports 1 and 2. The warning
    // does not stop the trunk from being formed, as the next reads show.
    EXPECT_EQ(create("FPortTrunk", {{"TrunkArea", "1"}, {"PhyPortNumList", ",1, 2,"}}),
              "Warning Message: Port 2 was online: its devices log in again (warning)");
    EXPECT_VALUES(read("FPortTrunk", {{"TrunkArea", "1"}}), {"PhyPortNumList", "1,2,"}, {"TrunkMaster", "1"},
                  {"lgcWWN", wwnOf(1)});
    // The same trunk is visible as a trunk area, with one entry per member in each list.
    EXPECT_VALUES(read("TrunkArea", {{"TrunkIndex", "1"}}), {"PortType", "Master|Slave"}, {"PortState", "F-Port|--"},
                  {"MasterPortNumber", "0/1"});

    // Hides the inherited method of the same name, which is why the call inside is qualified.
    const auto change = [&](const Values& values) { return ObjectTest::change("FPortTrunk", values); };
    EXPECT_EQ(change({{"Action", "ENABLE"}}),
              "object: Action should be DISABLE or DISABLE_ALL for SetInstance operation");
    EXPECT_EQ(change({{"Action", "disable"}}), "Failed to complete set operation. No ports are named");
    // The action is matched by its beginning and without regard to case, so disablex works as
    // disable and takes out port 1, leaving port 2.
    EXPECT_EQ(change({{"Action", "disablex"}, {"PhyPortNumList", "1"}}), "");
    EXPECT_EQ(columns(list("FPortTrunk"), "PhyPortNumList"), Texts{"2"});
    // This text begins with DISABLE as well, but it clears the whole trunk and needs no port list,
    // so the longer action has to be recognized first.
    EXPECT_EQ(change({{"Action", "DISABLE_ALL_NOW"}}), "");
    EXPECT_EQ(columns(list("FPortTrunk"), "TrunkArea"), Texts{});
    EXPECT_EQ(read("FPortTrunk", {{"TrunkArea", "1"}})["error"], "TrunkArea: cannot get master port");
}

TEST_F(TrunksTest, BadMembersNeverReachThePlatform)
{
    // The failure stays pending until the platform call is made. The last creation in this test
    // gets it, which proves that none of the refused requests used it up.
    tarix::fail("fswitchTrunkArea", -1);
    // The first list has nine ports. The last number is 2 to the power of 32, which would become 0
    // if it were cut to 32 bits.
    for (const char* list : {"0,1,2,3,4,5,6,7,8", "1,x", "0x10", "1-3", "4294967296"})
        EXPECT_EQ(create("FPortTrunk", {{"TrunkArea", "1"}, {"PhyPortNumList", list}}),
                  "object: PhyPortNumList should be a list of at most 8 port numbers");
    // A good member comes first, so one bad entry must refuse the whole request before anything is
    // removed.
    for (const char* text : {"40", "0/40x", "0/40/1", "a/b", ""})
        EXPECT_EQ(remove("TrunkArea", area("40", {"0/41", text})), "object: SLOTPORT incorrect format") << text;
    // Entries are counted without removing duplicates: nine times the same port is still too many.
    EXPECT_EQ(create("TrunkArea", area("40", Texts(9, "0/40"))), "object: A trunk area has at most 8 members");
    EXPECT_EQ(remove("TrunkArea", area("40", {})), "object: Trunk Members are not present in payload :TrunkArea");
    EXPECT_EQ(create("TrunkArea", area("40", {"0/40"})),
              "Failed to enable TrunkArea. Internal error"); // good ones reach it
}

TEST_F(ChassisTrunksTest, ListsTheTrunksOfAllSwitches)
{
    // Names the two switches whose trunks are wanted; the reply must hold an ISL trunk as well as
    // an F-port trunk.
    session.fabricIds[0] = 128;
    session.fabricIds[1] = 10;
    const auto reply = listedWith(MOX_SESSION_ALL_FABRICS, "VFAllRestTrunk");
    for (const char* text : {"\"inter-switch-link\"", "\"f-port\""})
        EXPECT_HOLDS(reply, text);
}

TEST_F(GatewayTrunksTest, NPortTrunksShowTheirPorts)
{
    EXPECT_EQ(columns(list("NPortTrunk"), "PhyPortNumList"), Texts{"18,19,"});
    EXPECT_EQ(read("NPortTrunk", {{"TrunkMaster", "40"}})["error"],
              "object: Failed to get port(40)performace\tdetails");
    // The object's error keeps two codes apart: the general failure of the library and the -1 that
    // came from the platform.
    EXPECT_EQ(last->objectError->library.rc, MOX_FAILED);
    EXPECT_EQ(last->objectError->platform.rc, -1);
}

} // namespace
} // namespace mox::test
