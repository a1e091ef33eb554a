// FCoE: fabric maps, ports, logins and counters.
#include "tests/providers/ethernet/converged/converged_test.h"

namespace mox::test {
namespace {

class Fcoe : public Converged {
protected:
    Fcoe() : Converged("FCOEMap") {}
};

TEST_F(Fcoe, FabricMaps)
{
    const std::string name = "restFabricMapName=";
    EXPECT_EQ(create(name + "red Vlan=100"), "");
    EXPECT_EQ(change(name + "default FKA=500 fkatimeout=off FCMAP=0x0efc07 Priority=4"), "");
    expectEach(MOX_OP_CREATE, {
                                  {name, "key resource is empty (object 0xff1500)"},
                                  {name + "Default", "'default' fabric-map cannot be created (object 0xff1500)"},
                                  {name + std::string(32, 'm'),
                                   "the fabric map name exceeds the maximum length of 31 characters (object 0xff1500)"},
                                  {name + "default2 FKA=500",
                                   "FKA interval cannot be modified for non default fabric-map (object 0xff1500)"},
                                  {name + "red", "Fabric MAP create Failed - The fabric map already exists (set -1)"},
                              });
    expectEach(
        MOX_OP_SET,
        {
            {name + "red Vlan=200 FKA=8000 fkatimeout=on", ""}, // the last two as they were read
            {name + "red FKA=8000", "FKA interval cannot be modified for non default fabric-map (object 0xff1500)"},
            {name + "red Vlan=9 fkatimeout=off",
             "FKA time out cannot be modified for non default fabric-map (object 0xff1500)"},
            {name + "default fkatimeout=ON",
             "Incorrect FCOE FKA TIME OUT, value should be 'on' | 'off' (set 0xff1500)"},
            {name + "red Priority=7", "Fabric MAP config Failed - The priority must be in the range 0-6 (set -1)"},
        });
    EXPECT_EQ(list("restFabricMapName Vlan Priority FCMAP FKA fkatimeout"),
              "default 1002 4 0xefc07 500 off\nred 200 3 0xefc00 8000 on\n");
    asPlain();
    EXPECT_EQ(change("FabricMapName=red VFID=10 FKA=8000 Timeout=0 fkatimeout="), "");
    EXPECT_EQ(read("FabricMapName=red", "VFID Timeout"), "10 0");
    cutRepliesAt(100);
    EXPECT_EQ(read("FabricMapName=red", ""), "Request Object doesn't exist (get 0xff1503)");
    tarix::fail("ucid_make_vyx_ipc_call", -7);
    EXPECT_EQ(remove("FabricMapName=red"), "Error -7 of the Ethernet service (set -7)");
    EXPECT_EQ(remove("FabricMapName=red"), "");
    EXPECT_EQ(read("FabricMapName=red", ""), "Entered fabric-map does not exist (object 0xff1500)");
}

TEST_F(Fcoe, TheSwitchKeepsItsLimitUnlessANewOneIsGiven)
{
    about("fcoeswitch");
    expectEach(
        MOX_OP_SET,
        {{"enodescount=100", ""}, {"", ""}, {"enodescount=5000", "The switch admits at most 1600 ENodes (set -1)"}});
    EXPECT_EQ(list("fcfmacaddress enodescount loginscount"), "02:0a:0b:00:01:fc 100 1\n");
    cutRepliesAt(20);
    EXPECT_EQ(list(""), "Failed to get the fcoe-switch details (get -1)\n");
}

TEST_F(Fcoe, PortsAndLogins)
{
    const std::string device = "10:00:02:0a:0b:01:00:02", session = "0e:fc:00:01:02:00";
    about("FCoEConnectedDevice");
    EXPECT_EQ(list("restSessionMAC InterfaceName vfPort deviceWWN"), session + " 1/14 2 " + device + '\n');
    EXPECT_EQ(read("restSessionMAC=" + session, "deviceMAC"), "02:0a:0b:d0:00:02");
    EXPECT_EQ(read("restSessionMAC=0e:fc", ""), "invalid session-mac-address (object 0xff1002)");
    asPlain();
    EXPECT_EQ(read("Index=>1/10;Lag>1/14", "sessionMAC"), session);
    EXPECT_EQ(read("Index=ifName>1/10", ""), "No device for the requested info (get 0xff1503)");

    about("FCOEPort");
    expectEach(MOX_OP_SET, {{"name=7 adminstate=0", ""},
                            {"name=2 adminstate=2", "Not a valid admin state (get -1)"},
                            {"name=3 adminstate=0", "Not a valid FCoE Port (get -1)"},
                            {"name=4000000000 adminstate=0", "Not a valid FCoE Port (get -1)"}});
    EXPECT_EQ(list("name adminstate operationalstatus devicelogincount neighbor logininterfacename"),
              "2 1 1 1 " + device + " 1/14\n7 0 2 0  \n");
    tarix::fail("nsFPnameToIds", -1);
    EXPECT_EQ(read("name=2", "devicelogincount"), "0"); // a negative count means none
    tarix::fail("portEnableAudit", -9);
    EXPECT_EQ(change("name=7 adminstate=1"), "Port Enable Failed (property -9)");

    EXPECT_EQ(change("name=2 adminstate=0"), "");
    about("FCoEConnectedDevice");
    EXPECT_EQ(list("vfPort"), "");
}

TEST_F(Fcoe, FipCounters)
{
    const std::string some = "name rxfipenodekeepalive rxerrors txerrors";
    service().interfaces["1/14"].fip[15] = 3'000'000'000;
    about("FCOEEthernetStats");
    EXPECT_EQ(list(some), "1/14 106 105 3000000000\n");
    EXPECT_EQ(read("name=servers", ""), "Given interface is not an ethernet port (get -1)");
    EXPECT_EQ(read("name=1/3", ""), "Invalid slot/port of an Ethernet port (set -1)");
    about("FCOEPortchannelStats");
    EXPECT_EQ(change("name=servers resetstatistics=0"), "");
    EXPECT_EQ(change("name=1/14 resetstatistics=1"), "Given interface is not an ethernet port (set -1)");
    EXPECT_EQ(list(some), "servers 206 205 215\n");
    EXPECT_EQ(change("name=servers resetstatistics=1"), "");
    EXPECT_EQ(read("name=servers", some), "servers 0 0 0");
    EXPECT_EQ(read("name=lan-uplink", ""), "Request Object doesn't exist (get 0xff1503)");

    about("EthernetStats");
    asPlain();
    EXPECT_EQ(read("Index=ifName>1/14", "Tx RX"),
              "108;109;110;111;112;113;114;3000000000 100;101;102;103;104;106;107;105");
    cutRepliesAt(300);
    EXPECT_EQ(list(""), "Cannot get the interface details (list 0x90000)\n");
}

} // namespace
} // namespace mox::test
