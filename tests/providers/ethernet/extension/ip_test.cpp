#include "tarix/em_units.h"
#include "tests/providers/ethernet/extension/extension_test.h"

namespace mox::test {
namespace {

const auto& interfaces = ZORVANT_SWITCHPORTIPINTERFACE_ID;
const auto& routes = ZORVANT_IPROUTE_ID;
const std::string plainPort = "SlotNumber=3 GigEPortNumber=4 DP=1 ";
const std::string restPort = "SlotPort=3/4 DP=1 ";

using IpTest = ExtensionTest;

TEST_F(IpTest, InterfacesAndRoutesAreCreatedChangedListedAndDeleted)
{
    const struct {
        std::string address, length, network, gateway, otherGateway;
    } families[] = {
        {"10.1.1.5", "24", "10.9.9.0", "10.1.1.1", "10.1.1.2"},
        {"2001:db8:7::5", "64", "2001:db8:9::", "2001:db8:7::1", "2001:db8:7::2"},
    };
    for (const bool rest : {false, true}) {
        for (const auto& one : families) {
            SCOPED_TRACE(one.address + (rest ? " REST" : " plain"));
            useRest(rest);
            const auto keys = (rest ? restPort : plainPort) + "PrefixLength=" + one.length + " IPAddress=";
            const auto suffix = rest ? "" : '/' + one.length;
            const auto interface = keys + one.address;
            const auto route = keys + one.network;

            EXPECT_EQ(run(MOX_OP_CREATE, interfaces, interface + " MTUSize=1"), "");
            EXPECT_EQ(run(MOX_OP_GET, interfaces, interface + " MTUSize"), "");
            EXPECT_EQ(show(*last, "IPAddress MTUSize"), one.address + suffix + " 1");
            EXPECT_EQ(run(MOX_OP_SET, interfaces, interface + " MTUSize=9000 Vlan=7"), "");
            EXPECT_TRUE(list(interfaces, "IPAddress MTUSize Vlan").find(one.address + suffix + " 9000 7\n") + 1);

            EXPECT_EQ(run(MOX_OP_CREATE, routes, route + " Gateway=" + one.gateway), "");
            EXPECT_EQ(run(MOX_OP_SET, routes, route + " Gateway=" + one.otherGateway), "");
            EXPECT_EQ(run(MOX_OP_GET, routes, route), "");
            EXPECT_EQ(show(*last, "Gateway StatusFlags"), one.otherGateway + " U G S");
            EXPECT_TRUE(list(routes, "IPAddress Gateway").find(one.network + suffix + ' ' + one.otherGateway) + 1);

            EXPECT_EQ(run(MOX_OP_DELETE, interfaces, interface),
                      "A route uses the interface. Failed to delete IP interface.");
            EXPECT_EQ(last->operationError->platform.area, MOX_AREA_EXTENSION_SERVICE);
            EXPECT_EQ(run(MOX_OP_DELETE, routes, route), "");
            EXPECT_EQ(run(MOX_OP_DELETE, interfaces, interface), "");
            EXPECT_EQ(run(MOX_OP_GET, routes, route), "Requested Extension IP route not found.");
            EXPECT_EQ(run(MOX_OP_GET, interfaces, interface), "Requested Extension IP interface not found.");
        }
    }
}

TEST_F(IpTest, ListsUseTheKeysOfTheSessionAndHideLinkLocalAddresses)
{
    const auto names = "SlotPort SlotNumber GigEPortNumber LANPort DP IPAddress PrefixLength";
    EXPECT_EQ(list(interfaces, "LANPort IPAddress MTUSize"),
              "192.0.2.65/26 1500\n2001:db8:1::10/64 9000\nlan 192.0.2.129/26 1500\n");
    EXPECT_EQ(
        list(routes, names),
        "3 2 0 198.51.100.0/24\n3 2 0 192.0.2.64/26\n3 3 1 2001:db8:2::/48\n3 3 1 2001:db8:1::/64\n3 3 1 fe80::/64\n");
    useRest();
    EXPECT_EQ(list(interfaces, names), "3/2 0 192.0.2.65 26\n3/3 1 2001:db8:1::10 64\n3/LAN 0 192.0.2.129 26\n");
    EXPECT_EQ(list(routes, "SlotPort Gateway"),
              "3/2 192.0.2.126\n3/2 *\n3/3 2001:db8:1::1\n3/3 *\n3/LAN 192.0.2.190\n3/LAN *\n");
    EXPECT_EQ(em_SlotPowerOff(0, 3), 0);
    EXPECT_EQ(list(interfaces, "flags"), "U\nU\nU\n");
    extension().lanPorts.clear();
    EXPECT_EQ(list(interfaces, "SlotPort"), "3/2\n3/3\n");
}

TEST_F(IpTest, BadRequestsChangeNothing)
{
    const auto badLength = "Invalid ip-prefix-length specified (create 0xff1500)";
    const auto badMask = "Invalid network mask (create 0xff1500)";
    const struct {
        bool rest;
        std::string settings;
        const char* error;
    } cases[] = {
        {false, plainPort + "IPAddress=10.1.1.5 PrefixLength=33", badLength},
        {false, plainPort + "IPAddress=2001:db8::5/999", badLength},
        {false, plainPort + "IPAddress=2001:db8::5/x", badLength},
        {true, restPort + "IPAddress=2001:db8::5 PrefixLength=129", badLength},
        {true, restPort + "IPAddress=10.1.1.5 PrefixLength=0", badLength},
        {false, plainPort + "IPAddress=10.1.1.5 NetMask=garbage", badMask},
        {false, plainPort + "IPAddress=10.1.1.5 NetMask=ffff::", badMask},
        {false, plainPort + "IPAddress=10.1.1.5 NetMask=0.0.0.255", badMask},
        {false, plainPort + "IPAddress=10.1.1.5 NetMask=255.0.0.0 PrefixLength=8",
         "Only one of Netmask or prefix length should be specified. (create 0xff1500)"},
        {false, plainPort + "IPAddress=10.1.1.5/24", "IPV4 prefix length is absent (create 0xff1500)"},
        {false, plainPort + "IPAddress=2001:db8::5 NetMask=ffff::", "IPV6 prefix length is absent (create 0xff1500)"},
        {true, restPort + "IPAddress=10.1.1.5/24", "IP Address should not contain prefix length. (create 0xff1002)"},
        {false, plainPort + "IPAddress=/24", "IP address is invalid (create 0xff1002)"},
        {false, plainPort + "IPAddress=", "IP address is not specified (create 0xff1500)"},
        {false, "SlotNumber=3 GigEPortNumber=40 DP=0", "GE port 3/40 is not present in the system (create 0xff1002)"},
        {true, "SlotPort=1/LAN DP=0", "GE port 1/LAN is not present in the system (object 0xff1002)"},
        {true, "SlotPort=3/4 DP=2", "Invalid dp-id (2) specified in request (create 0xff1002)"},
        {true, "SlotPort=3/4", "Missing dp-id attribute in request (create 0xff1500)"},
    };
    for (const auto& one : cases) {
        useRest(one.rest);
        const auto text = run(MOX_OP_CREATE, interfaces, one.settings);
        EXPECT_EQ(shownErrors(*last), one.error) << one.settings;
        EXPECT_EQ(run(MOX_OP_CREATE, routes, one.settings + " Gateway=10.1.1.1"), text) << one.settings;
    }
    const auto route = "SlotPort=3/2 DP=0 IPAddress=10.0.0.0 PrefixLength=8 Gateway=";
    EXPECT_EQ(run(MOX_OP_CREATE, routes, route + std::string("2001:db8::1")),
              "IP Version mismatch for destination / gateway.");
    for (const char* other : {"x", "*10.1.1.1"})
        EXPECT_EQ(run(MOX_OP_CREATE, routes, route + std::string(other)), "Invalid Gateway IP Address");
    EXPECT_EQ(run(MOX_OP_CREATE, routes, route + std::string("*")), "");
    EXPECT_EQ(run(MOX_OP_CREATE, interfaces, restPort + "IPAddress=10.1.1.5"), "IP prefix length is not specified");
    tarix::model().gePorts.at(4).capabilities[0] |= GE_NO_IP_INTERFACES;
    EXPECT_EQ(run(MOX_OP_CREATE, interfaces, restPort), "The GigE Interface configuration is not supported");

    tarix::fail("ad_get_switch_access_ng", 0, 2);
    EXPECT_EQ(run(MOX_OP_DELETE, routes, "SlotPort=3/2 DP=0 IPAddress=198.51.100.0 PrefixLength=24"),
              "input parameters failed ad check.");
    EXPECT_EQ(run(MOX_OP_DELETE, interfaces, "SlotPort=3/3 DP=1 IPAddress=fe80::a:bff:fe00:103"),
              "input parameters failed ad check.");
    EXPECT_EQ(extension().interfaces.size(), 4u);
    EXPECT_EQ(extension().routes.size(), 3u);
}

TEST_F(IpTest, PrefixesComeFromMasksSuffixesOrWhatIsThere)
{
    EXPECT_EQ(run(MOX_OP_CREATE, interfaces, plainPort + "IPAddress=10.1.1.5/8 NetMask=255.255.240.0"), "");
    EXPECT_EQ(run(MOX_OP_CREATE, interfaces, plainPort + "IPAddress=2001:DB8:0::5//56"), "");
    EXPECT_EQ(run(MOX_OP_CREATE, routes, plainPort + "IPAddress=0.0.0.0 PrefixLength=0 Gateway=10.1.1.1"), "");
    EXPECT_EQ(run(MOX_OP_GET, interfaces, plainPort + "IPAddress=2001:0db8::5"), "");
    EXPECT_EQ(show(*last, "IPAddress PrefixLength"), "2001:db8::5/56 56");
    EXPECT_EQ(run(MOX_OP_SET, interfaces, plainPort + "IPAddress=2001:db8::5/56 PrefixLength=56 LANPort="), "");
    EXPECT_EQ(run(MOX_OP_GET, routes, plainPort + "IPAddress=0.0.0.0 PrefixLength=0"), "");
    EXPECT_EQ(show(*last, "PrefixLength Gateway"), "0 10.1.1.1");
    useRest();
    EXPECT_EQ(run(MOX_OP_SET, interfaces, restPort + "IPAddress=10.1.1.5 Vlan=9"), "");
    EXPECT_EQ(run(MOX_OP_GET, interfaces, restPort + "IPAddress=10.1.1.5 PrefixLength NetMask Vlan"), "");
    EXPECT_EQ(show(*last, "PrefixLength NetMask Vlan"), "20 255.255.240.0 9");
    EXPECT_EQ(run(MOX_OP_GET, interfaces, restPort + "IPAddress=10.1.1.5 PrefixLength=24"),
              "Requested Extension IP interface not found.");
}

TEST_F(IpTest, AGetByKeysTellsRoutesOfOneAddressApart)
{
    const std::string v4 = "SlotNumber=3 GigEPortNumber=2 DP=0 IPAddress=198.51.100.0";
    const std::string v6 = "SlotNumber=3 GigEPortNumber=3 DP=1 IPAddress=2001:db8:2::";
    ASSERT_EQ(run(MOX_OP_CREATE, routes, v4 + " PrefixLength=25 Gateway=192.0.2.125"), "");
    ASSERT_EQ(run(MOX_OP_CREATE, routes, v6 + "/56 Gateway=2001:db8:1::2"), "");
    const std::pair<std::string, const char*> cases[] = {
        {v4 + " NetMask=255.255.255.128", "192.0.2.125"},
        {v4 + "/25", "IPV4 prefix length is absent"},
        {v4 + "/25 PrefixLength=24", "192.0.2.126"},
        {v4 + " PrefixLength=0", "192.0.2.126"},
        {v6 + "/56", "2001:db8:1::2"},
        {v6 + "/64", "Requested Extension IP route not found."},
    };
    for (const auto& [keys, outcome] : cases) {
        const auto error = run(MOX_OP_GET, routes, keys);
        EXPECT_EQ(error + show(*last, "Gateway"), outcome) << keys;
    }
}

TEST_F(IpTest, LanPortsHaveNames)
{
    const auto get = [&](const std::string& name) {
        return run(MOX_OP_GET, interfaces, "SlotNumber=3 DP=0 IPAddress=192.0.2.129 LANPort=" + name);
    };
    for (const auto* name : {"lan", "LAN", "lan0"})
        EXPECT_EQ(get(name), "") << name;
    for (const std::string name : {"lan1", "lan-1", "lanx", "la", "lan4294967296"})
        EXPECT_EQ(get(name), "Invalid LAN port (" + name + ") specified in request");
    const char gePort[] = "SlotNumber=3 GigEPortNumber=2 DP=0 IPAddress=192.0.2.65 LANPort="; // as a Get shows it
    EXPECT_EQ(run(MOX_OP_GET, interfaces, gePort), "");
}

TEST_F(IpTest, ProbesThePath)
{
    const std::string from = "SlotNumber=3 GigEPortNumber=2 DP=0 IPAddress=192.0.2.65 MTUSize DestIPAddress=";
    EXPECT_EQ(run(MOX_OP_GET, interfaces, from + "198.51.100.7 Iptos=3 DSCP=46 L2cos=5"), "");
    EXPECT_EQ(show(*last, "MTUSize"), "1400");
    EXPECT_EQ(extension().lastProbe.typeOfService, 184);
    EXPECT_EQ(extension().lastProbe.options, EsmPathProbe::WITH_L2COS);

    EXPECT_TRUE(run(MOX_OP_GET, interfaces, from + "198.51.100.8").starts_with("Path MTU did not get a response"));
    EXPECT_EQ(run(MOX_OP_GET, interfaces, from + "2001:db8::1"),
              "Different ip versions for source and destination ip address");
    EXPECT_EQ(run(MOX_OP_GET, interfaces, from + "198.51.100.7 DSCP=64"), "Invalid dscp value.");
    extension().error = "100%s busy";
    tarix::fail("esm_iptool_pmtu", -5);
    EXPECT_EQ(run(MOX_OP_GET, interfaces, from + "198.51.100.7"), "100%s busy");
    fgePortDoDisable({}, 2, 2, 0);
    EXPECT_EQ(run(MOX_OP_GET, interfaces, from + "198.51.100.7"), "Port state invalid,outbound port state is Offline");
    EXPECT_EQ(
        run(MOX_OP_GET, interfaces, "SlotNumber=3 LANPort=lan DP=0 IPAddress=192.0.2.129 DestIPAddress=198.51.100.7"),
        "");
}

TEST_F(IpTest, AFailedFetchIsNoEmptyList)
{
    for (const bool rest : {false, true}) {
        useRest(rest);
        tarix::fail("esm_iproute_get", -5);
        EXPECT_EQ(list(routes, "DP"), "Failed to get iproute\n");
        tarix::fail("esm_ipaddr_get", -5);
        EXPECT_EQ(list(interfaces, "DP"), "IP interface retrieval failed");
    }
}

struct WithoutExtension : ExtensionTest {
    WithoutExtension() : ExtensionTest(tarix::Preset::FixedPort) {}
};

TEST_F(WithoutExtension, ListsAreEmptyAndChangesRefused)
{
    const auto unsupported = "REST operation is not supported on this platform";
    EXPECT_EQ(list(interfaces, "DP"), "\n");
    EXPECT_EQ(list(routes, "DP"), "");
    EXPECT_EQ(list(ZORVANT_SWITCHGIGEPORT_ID, "Speed"), "");
    for (const bool rest : {false, true}) {
        useRest(rest);
        for (const int32_t opcode : {MOX_OP_CREATE, MOX_OP_SET, MOX_OP_DELETE})
            EXPECT_EQ(run(opcode, routes, restPort + "Gateway=10.0.0.1"),
                      rest ? unsupported : "Operation Not Supported");
    }
    EXPECT_EQ(list(routes, "DP"), "\n");
    EXPECT_EQ(list(ZORVANT_SWITCHGIGEPORT_ID, "Speed"), unsupported);
    EXPECT_EQ(list(ZORVANT_GIGESTATS_ID, "Slot"), unsupported);
    EXPECT_EQ(list(ZORVANT_FLEXPORT_ID, "slotport"), "No ports found in the switch\n");
}

} // namespace
} // namespace mox::test
