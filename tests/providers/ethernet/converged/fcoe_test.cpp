// FCoE: fabric maps, ports, logins and counters.
#include "tests/providers/ethernet/ethernet_test.h"

namespace mox::test {
namespace {

class Fcoe : public EthernetTest {
protected:
    Fcoe() { asRest(); }
};

TEST_F(Fcoe, OnlyTheDefaultFabricMapHasOtherTimes)
{
    EXPECT_EQ(create("FCOEMap", {{"restFabricMapName", "red"}, {"Vlan", "100"}}), "");
    EXPECT_EQ(change("FCOEMap", {{"restFabricMapName", "default"},
                                 {"FKA", "500"},
                                 {"fkatimeout", "off"},
                                 {"FCMAP", "0x0efc07"},
                                 {"Priority", "4"}}),
              "");
    EXPECT_EQ(change("FCOEMap", {{"restFabricMapName", "red"}, {"Vlan", "200"}, {"FKA", "8000"}, {"fkatimeout", "on"}}),
              "")
        << "the last two as they were read";
    EXPECT_REFUSALS(
        create, "FCOEMap", {{{"restFabricMapName", ""}}, "object: key resource is empty (0xff1500)"},
        {{{"restFabricMapName", "Default"}}, "object: 'default' fabric-map cannot be created (0xff1500)"},
        {{{"restFabricMapName", std::string(32, 'm')}},
         "object: the fabric map name exceeds the maximum length of 31 characters (0xff1500)"},
        {{{"restFabricMapName", "default2"}, {"FKA", "500"}},
         "object: FKA interval cannot be modified for non default fabric-map (0xff1500)"},
        {{{"restFabricMapName", "red"}}, "Fabric MAP create Failed - The fabric map already exists (-1) (opcode 1)"});
    EXPECT_REFUSALS(change, "FCOEMap",
                    {{{"restFabricMapName", "red"}, {"FKA", "8000"}},
                     "object: FKA interval cannot be modified for non default fabric-map (0xff1500)"},
                    {{{"restFabricMapName", "red"}, {"Vlan", "9"}, {"fkatimeout", "off"}},
                     "object: FKA time out cannot be modified for non default fabric-map (0xff1500)"},
                    {{{"restFabricMapName", "default"}, {"fkatimeout", "ON"}},
                     "Incorrect FCOE FKA TIME OUT, value should be 'on' | 'off' (0xff1500)"},
                    {{{"restFabricMapName", "red"}, {"Priority", "7"}},
                     "Fabric MAP config Failed - The priority must be in the range 0-6 (-1)"});
    EXPECT_EQ(columns(list("FCOEMap"), "restFabricMapName Vlan Priority FCMAP FKA fkatimeout"),
              (Texts{"default 1002 4 0xefc07 500 off", "red 200 3 0xefc00 8000 on"}));
    asPlain();
    const Value map{"FabricMapName", "default"};
    for (const char* time : {"first", "again"}) {
        EXPECT_EQ(change("FCOEMap", {map, {"fkatimeout", "on"}, {"Timeout", "0"}}), "") << time;
        EXPECT_VALUES(read("FCOEMap", {map}), {"Timeout", "1"}) << time;
    }
}

TEST_F(Fcoe, AFabricMapThatIsDeletedIsGone)
{
    EXPECT_EQ(create("FCOEMap", {{"restFabricMapName", "red"}}), "");
    asPlain();
    const Values red = {{"FabricMapName", "red"}};
    EXPECT_EQ(change("FCOEMap",
                     {{"FabricMapName", "red"}, {"VFID", "10"}, {"FKA", "8000"}, {"Timeout", "0"}, {"fkatimeout", ""}}),
              "");
    EXPECT_VALUES(read("FCOEMap", red), {"VFID", "10"}, {"Timeout", "0"});
    cutRepliesAt(100);
    EXPECT_EQ(read("FCOEMap", red)["error"], "Request Object doesn't exist (0xff1503)");
    tarix::fail("ucid_make_vyx_ipc_call", -7);
    EXPECT_EQ(remove("FCOEMap", red), "Error -7 of the Ethernet service (-7) (opcode 1)");
    EXPECT_EQ(remove("FCOEMap", red), "");
    EXPECT_EQ(read("FCOEMap", red)["error"], "object: Entered fabric-map does not exist (0xff1500)");
}

TEST_F(Fcoe, TheSwitchKeepsItsLimitUnlessANewOneIsGiven)
{
    EXPECT_EQ(change("fcoeswitch", {{"enodescount", "100"}}), "");
    EXPECT_EQ(change("fcoeswitch", {{"loginscount", "1"}}), "");
    EXPECT_EQ(change("fcoeswitch", {{"enodescount", "5000"}}), "The switch admits at most 1600 ENodes (-1)");
    EXPECT_EQ(columns(list("fcoeswitch"), "fcfmacaddress enodescount loginscount"), Texts{"02:0a:0b:00:01:fc 100 1"});
    cutRepliesAt(20);
    EXPECT_EQ(failedList("fcoeswitch"), "Failed to get the fcoe-switch details (-1) (opcode 0)");
}

TEST_F(Fcoe, LoginsEndWhenTheirPortIsDisabled)
{
    constexpr char login[] = "0e:fc:00:01:02:00";
    EXPECT_EQ(columns(list("FCoEConnectedDevice"), "restSessionMAC InterfaceName vfPort deviceWWN"),
              Texts{login + std::string(" 1/14 2 10:00:02:0a:0b:01:00:02")});
    EXPECT_VALUES(read("FCoEConnectedDevice", {{"restSessionMAC", login}}), {"deviceMAC", "02:0a:0b:d0:00:02"});
    EXPECT_EQ(read("FCoEConnectedDevice", {{"restSessionMAC", "0e:fc"}})["error"],
              "object: invalid session-mac-address (0xff1002)");
    asPlain();
    EXPECT_VALUES(read("FCoEConnectedDevice", {{"Index", "=1/10|Lag=1/14"}}), {"sessionMAC", login});
    EXPECT_EQ(read("FCoEConnectedDevice", {{"Index", "ifName=1/10"}})["error"],
              "No device for the requested info (0xff1503)");

    EXPECT_EQ(change("FCOEPort", {{"name", "7"}, {"adminstate", "0"}}), "");
    EXPECT_REFUSALS(change, "FCOEPort",
                    {{{"name", "2"}, {"adminstate", "2"}}, "Not a valid admin state (-1) (opcode 0)"},
                    {{{"name", "3"}, {"adminstate", "0"}}, "Not a valid FCoE Port (-1) (opcode 0)"},
                    {{{"name", "4000000000"}, {"adminstate", "0"}}, "Not a valid FCoE Port (-1) (opcode 0)"});
    EXPECT_EQ(
        columns(list("FCOEPort"), "name adminstate operationalstatus devicelogincount neighbor logininterfacename"),
        (Texts{"2 1 1 1 wwn=10:00:02:0a:0b:01:00:02 1/14", "7 0 2 0  "}));
    tarix::fail("nsFPnameToIds", -1);
    EXPECT_VALUES(read("FCOEPort", {{"name", "2"}, {"devicelogincount", ""}}),
                  {"devicelogincount", "0"}); // a negative count means none
    tarix::fail("portEnableAudit", -9);
    EXPECT_EQ(change("FCOEPort", {{"name", "7"}, {"adminstate", "1"}}), "adminstate: Port Enable Failed (-9)");

    EXPECT_EQ(change("FCOEPort", {{"name", "2"}, {"adminstate", "0"}}), "");
    EXPECT_EQ(columns(list("FCoEConnectedDevice"), "vfPort"), Texts{});
}

TEST_F(Fcoe, FipCountersOfPortsAndChannelsAreApart)
{
    constexpr char some[] = "name rxfipenodekeepalive rxerrors txerrors";
    service().interfaces["1/14"].fip[15] = 3'000'000'000;
    EXPECT_EQ(columns(list("FCOEEthernetStats"), some), Texts{"1/14 106 105 3000000000"});
    EXPECT_EQ(read("FCOEEthernetStats", {{"name", "servers"}})["error"],
              "Given interface is not an ethernet port (-1)");
    EXPECT_EQ(read("FCOEEthernetStats", {{"name", "1/3"}})["error"],
              "Invalid slot/port of an Ethernet port (-1) (opcode 1)");
    EXPECT_EQ(change("FCOEPortchannelStats", {{"name", "servers"}, {"resetstatistics", "0"}}), "");
    EXPECT_EQ(change("FCOEPortchannelStats", {{"name", "1/14"}, {"resetstatistics", "1"}}),
              "Given interface is not an ethernet port (-1)");
    EXPECT_EQ(columns(list("FCOEPortchannelStats"), some), Texts{"servers 206 205 215"});
    EXPECT_EQ(change("FCOEPortchannelStats", {{"name", "servers"}, {"resetstatistics", "1"}}), "");
    EXPECT_VALUES(read("FCOEPortchannelStats", {{"name", "servers"}}), {"rxfipenodekeepalive", "0"}, {"rxerrors", "0"},
                  {"txerrors", "0"});
    EXPECT_EQ(read("FCOEPortchannelStats", {{"name", "lan-uplink"}})["error"],
              "Request Object doesn't exist (0xff1503)");
}

TEST_F(Fcoe, PlainCountersOfAPortHaveTheirNames)
{
    service().interfaces["1/14"].fip[15] = 3'000'000'000;
    asPlain();
    EXPECT_VALUES(
        read("EthernetStats", {{"Index", "ifName=1/14"}}),
        {"Tx", "VLANReq=108|FIPDiscSA=109|FIPDiscUA=110|FLOGI=111|FDISC=112|REJECT=113|CVL=114|Error=3000000000"},
        {"RX", "VLANReq=100|DiscSolic=101|FLOGI=102|FDISC=103|LOGO=104|EKeepAlive=106|VNKeepAlive=107|Error=105"});
    cutRepliesAt(300);
    EXPECT_EQ(failedList("EthernetStats"), "Cannot get the interface details (0x90000) (opcode 4)");
}

} // namespace
} // namespace mox::test
