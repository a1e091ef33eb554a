// IP interfaces and routes of extension ports.
#include "tarix/em_units.h"
#include "tests/providers/ethernet/ethernet_test.h"

namespace mox::test {
namespace {

// Creates, reads, changes, lists and deletes IP interfaces and routes, in plain and in REST
// sessions, and compares values and error texts. The two kinds of session use different keys and
// show addresses differently, so many tests run the same steps in both. Interfaces come before the
// routes that use them and can go only after those routes are deleted. Other tests pin down where
// a prefix length comes from, how a path is probed, and what a failing fetch or a switch without
// extension ports answers.
constexpr char interfaces[] = "SwitchPortIPInterface", routes[] = "IPRoute";
// Both sets of keys name the same port, 3/4 with DP 1: a plain session takes slot and port number
// apart, a REST session takes them as one SlotPort.
const Values plainPort = {{"SlotNumber", "3"}, {"GigEPortNumber", "4"}, {"DP", "1"}};
const Values restPort = {{"SlotPort", "3/4"}, {"DP", "1"}};

using IpTest = EthernetTest;

TEST_F(IpTest, InterfacesAndRoutesAreCreatedChangedListedAndDeleted)
{
    // One row for each IP version. Both gateways lie in the network of the address, so the route
    // can be changed from one to the other.
    const struct {
        std::string address, length, network, gateway, otherGateway;
    } families[] = {
        {"10.1.1.5", "24", "10.9.9.0", "10.1.1.1", "10.1.1.2"},
        {"2001:db8:7::5", "64", "2001:db8:9::", "2001:db8:7::1", "2001:db8:7::2"},
    };
    // Four passes in all, and each deletes what it created, so the next can create it on the same
    // port again.
    for (const bool rest : {false, true}) {
        for (const auto& one : families) {
            SCOPED_TRACE(one.address + (rest ? " REST" : " plain"));
            rest ? asRest() : asPlain();
            const auto keys = (rest ? restPort : plainPort) + Values{{"PrefixLength", one.length}};
            const auto suffix = rest ? "" : '/' + one.length;
            const auto interface = keys + Values{{"IPAddress", one.address}};
            const auto route = keys + Values{{"IPAddress", one.network}};
            // Exactly one row must match, so a change that added a second object instead of
            // replacing the first would fail. Rows that were there before do not disturb the
            // count.
            const auto isListed = [&](const char* name, const char* properties, const std::string& row) {
                return std::ranges::count(columns(list(name), properties), row) == 1;
            };

            EXPECT_EQ(create(interfaces, interface + Values{{"MTUSize", "1"}}), "");
            // Naming MTUSize without a value asks for it.
            EXPECT_VALUES(read(interfaces, interface + Values{{"MTUSize", ""}}), {"IPAddress", one.address + suffix},
                          {"MTUSize", "1"});
            EXPECT_EQ(change(interfaces, interface + Values{{"MTUSize", "9000"}, {"Vlan", "7"}}), "");
            EXPECT_TRUE(isListed(interfaces, "IPAddress MTUSize Vlan", one.address + suffix + " 9000 7"));

            EXPECT_EQ(create(routes, route + Values{{"Gateway", one.gateway}}), "");
            EXPECT_EQ(change(routes, route + Values{{"Gateway", one.otherGateway}}), "");
            EXPECT_VALUES(read(routes, route), {"Gateway", one.otherGateway}, {"StatusFlags", "U G S"});
            EXPECT_TRUE(isListed(routes, "IPAddress Gateway", one.network + suffix + ' ' + one.otherGateway));

            EXPECT_EQ(remove(interfaces, interface),
                      "A route uses the interface. Failed to delete IP interface. (-22)");
            // The area tells that the refusal came from the extension service.
            EXPECT_EQ(last->operationError->platform.area, MOX_AREA_EXTENSION_SERVICE);
            EXPECT_EQ(remove(routes, route), "");
            EXPECT_EQ(remove(interfaces, interface), "");
            EXPECT_EQ(read(routes, route)["error"], "Requested Extension IP route not found. (0xff1509)");
            EXPECT_EQ(read(interfaces, interface)["error"], "Requested Extension IP interface not found. (0xff1509)");
        }
    }
}

TEST_F(IpTest, ListsUseTheKeysOfTheSessionAndHideLinkLocalAddresses)
{
    // Asks for the keys of both kinds of session at once; those that a session does not use come
    // back as "-".
    const auto names = "SlotPort SlotNumber GigEPortNumber LANPort DP IPAddress PrefixLength";
    EXPECT_EQ(columns(list(interfaces), "LANPort IPAddress MTUSize"),
              (Texts{" 192.0.2.65/26 1500", " 2001:db8:1::10/64 9000", "lan 192.0.2.129/26 1500"}));
    // The plain list holds the link-local route but none of the LAN port, while the REST list
    // below has the two routes of 3/LAN and one fewer for 3/3.
    EXPECT_EQ(columns(list(routes), names),
              (Texts{"- 3 2 - 0 198.51.100.0/24 -", "- 3 2 - 0 192.0.2.64/26 -", "- 3 3 - 1 2001:db8:2::/48 -",
                     "- 3 3 - 1 2001:db8:1::/64 -", "- 3 3 - 1 fe80::/64 -"}));
    asRest();
    EXPECT_EQ(columns(list(interfaces), names),
              (Texts{"3/2 - - - 0 192.0.2.65 26", "3/3 - - - 1 2001:db8:1::10 64", "3/LAN - - - 0 192.0.2.129 26"}));
    EXPECT_EQ(columns(list(routes), "SlotPort Gateway"),
              (Texts{"3/2 192.0.2.126", "3/2 *", "3/3 2001:db8:1::1", "3/3 *", "3/LAN 192.0.2.190", "3/LAN *"}));
    // Without power in slot 3 the interfaces stay listed, with nothing but "U" left in their
    // flags.
    EXPECT_EQ(em_SlotPowerOff(0, 3), 0);
    EXPECT_EQ(columns(list(interfaces), "flags"), (Texts{"U", "U", "U"}));
    // Interfaces of a LAN port that is gone are left out, and the others are still listed.
    extension().lanPorts.clear();
    EXPECT_EQ(columns(list(interfaces), "SlotPort"), (Texts{"3/2", "3/3"}));
}

TEST_F(IpTest, BadRequestsChangeNothing)
{
    // Interfaces and routes refuse a bad length with the same text but different codes, so two
    // constants are needed.
    const auto badLength = "Invalid ip-prefix-length specified (0xff1500)";
    const auto badLengthOfRoute = "Invalid ip-prefix-length specified (0xff1002)";
    const auto badMask = "Invalid network mask (0xff1500)";
    const Refused plain[] = {
        {plainPort + Values{{"IPAddress", "10.1.1.5"}, {"PrefixLength", "33"}}, badLength},
        {plainPort + Values{{"IPAddress", "2001:db8::5/999"}}, badLength},
        {plainPort + Values{{"IPAddress", "2001:db8::5/x"}}, badLength},
        {plainPort + Values{{"IPAddress", "10.1.1.5"}, {"NetMask", "garbage"}}, badMask},
        {plainPort + Values{{"IPAddress", "10.1.1.5"}, {"NetMask", "ffff::"}}, badMask},
        {plainPort + Values{{"IPAddress", "10.1.1.5"}, {"NetMask", "0.0.0.255"}}, badMask},
        {plainPort + Values{{"IPAddress", "10.1.1.5"}, {"NetMask", "255.0.0.0"}, {"PrefixLength", "9"}},
         "Only one of Netmask or prefix length should be specified. (0xff1500)"},
        {plainPort + Values{{"IPAddress", "10.1.1.5/24"}}, "IPV4 prefix length is absent (0xff1500)"},
        {plainPort + Values{{"IPAddress", "2001:db8::5"}, {"NetMask", "ffff::"}},
         "IPV6 prefix length is absent (0xff1500)"},
        {plainPort + Values{{"IPAddress", "/24"}}, "IP address is invalid (0xff1002)"},
        {plainPort + Values{{"IPAddress", ""}}, "IP address is not specified (0xff1500)"},
        {{{"SlotNumber", "3"}, {"GigEPortNumber", "40"}, {"DP", "0"}},
         "GE port 3/40 is not present in the system (0xff1002)"},
    };
    // The limits of a REST session: 129 exceeds the 128 bits of an IPv6 address, a length of 0 is
    // refused for this address, and a suffix is not allowed at all.
    const Refused rest[] = {
        {restPort + Values{{"IPAddress", "2001:db8::5"}, {"PrefixLength", "129"}}, badLength},
        {restPort + Values{{"IPAddress", "10.1.1.5"}, {"PrefixLength", "0"}}, badLength},
        {restPort + Values{{"IPAddress", "10.1.1.5/24"}}, "IP Address should not contain prefix length. (0xff1002)"},
        {{{"SlotPort", "1/LAN"}, {"DP", "0"}}, "object: GE port 1/LAN is not present in the system (0xff1002)"},
        {{{"SlotPort", "3/4"}, {"DP", "2"}}, "Invalid dp-id (2) specified in request (0xff1002)"},
        {{{"SlotPort", "3/4"}}, "Missing dp-id attribute in request (0xff1500)"},
    };
    // Sends every case twice, as an interface and, with a gateway added, as a route. The error
    // must be the same except for the code of a bad length.
    const auto expectRefused = [&](std::span<const Refused> cases) {
        for (const auto& [values, errors] : cases) {
            EXPECT_EQ(create(interfaces, values), errors) << ::testing::PrintToString(values);
            EXPECT_EQ(create(routes, values + Values{{"Gateway", "10.1.1.1"}}),
                      errors == badLength ? badLengthOfRoute : errors)
                << ::testing::PrintToString(values);
        }
    };
    expectRefused(plain);
    asRest();
    expectRefused(rest);

    // The destination is IPv4, so an IPv6 gateway does not fit it. A "*" alone is accepted, but
    // not as the start of an address.
    const auto createRoute = [&](const char* gateway) {
        return create(
            routes,
            {{"SlotPort", "3/2"}, {"DP", "0"}, {"IPAddress", "10.0.0.0"}, {"PrefixLength", "8"}, {"Gateway", gateway}});
    };
    EXPECT_EQ(createRoute("2001:db8::1"), "IP Version mismatch for destination / gateway. (0xff1002)");
    for (const char* other : {"x", "*10.1.1.1"})
        EXPECT_EQ(createRoute(other), "Invalid Gateway IP Address (0xff1002)");
    EXPECT_EQ(createRoute("*"), "");
    EXPECT_EQ(create(interfaces, restPort + Values{{"IPAddress", "10.1.1.5"}}),
              "IP prefix length is not specified (0xff1500)");
    // The request has no address either, so getting this error shows that the capability of the
    // port is checked first.
    tarix::model().gePorts.at(4).capabilities[0] |= GE_NO_IP_INTERFACES;
    EXPECT_EQ(create(interfaces, restPort), "The GigE Interface configuration is not supported (0xb0000)");

    // Here 0 is the answer that denies access, and it is given twice, once for each of the
    // removals that follow.
    tarix::fail("ad_get_switch_access_ng", 0, 2);
    EXPECT_EQ(remove(routes, {{"SlotPort", "3/2"}, {"DP", "0"}, {"IPAddress", "198.51.100.0"}, {"PrefixLength", "24"}}),
              "input parameters failed ad check. (0xff100f)");
    EXPECT_EQ(remove(interfaces, {{"SlotPort", "3/3"}, {"DP", "1"}, {"IPAddress", "fe80::a:bff:fe00:103"}}),
              "input parameters failed ad check. (0xff100f)");
    // The count is one more than the three rows of a list, because the model also holds a
    // link-local interface that lists leave out. Neither the refused creations nor the denied
    // removals have changed it.
    EXPECT_EQ(extension().interfaces.size(), 4u);
    EXPECT_EQ(extension().routes.size(), 3u);
}

TEST_F(IpTest, PrefixesComeFromMasksSuffixesOrWhatIsThere)
{
    EXPECT_EQ(create(interfaces, plainPort + Values{{"IPAddress", "10.1.1.5/8"}, {"NetMask", "255.255.240.0"}}), "");
    // Capitals, a superfluous zero group and a doubled slash are all accepted; the address reads
    // back as 2001:db8::5/56.
    EXPECT_EQ(create(interfaces, plainPort + Values{{"IPAddress", "2001:DB8:0::5//56"}}), "");
    EXPECT_EQ(
        create(routes, plainPort + Values{{"IPAddress", "0.0.0.0"}, {"PrefixLength", "0"}, {"Gateway", "10.1.1.1"}}),
        "");
    // No length is given, so the interface is found by its address, in yet another spelling, and
    // its length is filled in.
    EXPECT_VALUES(read(interfaces, plainPort + Values{{"IPAddress", "2001:0db8::5"}}), {"IPAddress", "2001:db8::5/56"},
                  {"PrefixLength", "56"});
    // A suffix and an equal PrefixLength may stand together, and an empty LANPort is no obstacle,
    // so a client can send back what it has read.
    EXPECT_EQ(change(interfaces,
                     plainPort + Values{{"IPAddress", "2001:db8::5/56"}, {"PrefixLength", "56"}, {"LANPort", ""}}),
              "");
    EXPECT_VALUES(read(routes, plainPort + Values{{"IPAddress", "0.0.0.0"}, {"PrefixLength", "0"}}),
                  {"PrefixLength", "0"}, {"Gateway", "10.1.1.1"});
    asRest();
    // The change names no length and takes that of the existing interface.
    EXPECT_EQ(change(interfaces, restPort + Values{{"IPAddress", "10.1.1.5"}, {"Vlan", "9"}}), "");
    EXPECT_VALUES(
        read(interfaces,
             restPort + Values{{"IPAddress", "10.1.1.5"}, {"PrefixLength", ""}, {"NetMask", ""}, {"Vlan", ""}}),
        {"PrefixLength", "20"}, {"NetMask", "255.255.240.0"}, {"Vlan", "9"});
    const auto byMask = make(
        interfaces, restPort + Values{{"IPAddress", "10.1.1.5"}, {"NetMask", "255.255.240.0"}, {"PrefixLength", ""}});
    // After the first Get the object holds both the mask and the length 20. The second must not
    // refuse it for having both, as a creation would where they disagree.
    for (int i = 0; i < 2; ++i) { // the first Get fills in the length
        MOX_GetInstance(&session, wwn, byMask.get());
        EXPECT_EQ(errorsOf(*byMask), "");
    }
    // A length that is given must match: the interface has 20, so asking for 24 does not find it.
    EXPECT_EQ(read(interfaces, restPort + Values{{"IPAddress", "10.1.1.5"}, {"PrefixLength", "24"}})["error"],
              "Requested Extension IP interface not found. (0xff1509)");
}

TEST_F(IpTest, AGetByKeysTellsRoutesOfOneAddressApart)
{
    // Ports that already have a route to the address used below, so the new routes differ from
    // those in length and gateway alone.
    const Values v4 = {{"SlotNumber", "3"}, {"GigEPortNumber", "2"}, {"DP", "0"}},
                 v6 = {{"SlotNumber", "3"}, {"GigEPortNumber", "3"}, {"DP", "1"}};
    ASSERT_EQ(
        create(routes, v4 + Values{{"IPAddress", "198.51.100.0"}, {"PrefixLength", "25"}, {"Gateway", "192.0.2.125"}}),
        "");
    ASSERT_EQ(create(routes, v6 + Values{{"IPAddress", "2001:db8:2::/56"}, {"Gateway", "2001:db8:1::2"}}), "");
    const std::pair<Values, const char*> cases[] = {
        {v4 + Values{{"IPAddress", "198.51.100.0"}, {"NetMask", "255.255.255.128"}}, "192.0.2.125"},
        {v4 + Values{{"IPAddress", "198.51.100.0/25"}}, "IPV4 prefix length is absent (0xff1500)"},
        {v4 + Values{{"IPAddress", "198.51.100.0/25"}, {"PrefixLength", "24"}}, "192.0.2.126"},
        {v4 + Values{{"IPAddress", "198.51.100.0"}, {"PrefixLength", "0"}}, "192.0.2.126"},
        {v6 + Values{{"IPAddress", "2001:db8:2::/56"}}, "2001:db8:1::2"},
        {v6 + Values{{"IPAddress", "2001:db8:2::/64"}}, "Requested Extension IP route not found. (0xff1509)"},
    };
    // columns puts the error in place of the values, so one text covers both outcomes.
    for (const auto& [keys, outcome] : cases)
        EXPECT_EQ(columns({read(routes, keys)}, "Gateway"), Texts{outcome}) << ::testing::PrintToString(keys);
}

TEST_F(IpTest, LanPortsAreKnownByTheirNames)
{
    const auto get = [&](const std::string& name) {
        return run(MOX_OP_GET, interfaces,
                   Values{{"SlotNumber", "3"}, {"DP", "0"}, {"IPAddress", "192.0.2.129"}, {"LANPort", name}});
    };
    for (const auto* name : {"lan", "LAN", "lan0"})
        EXPECT_EQ(get(name), "") << name;
    // The last name holds 2 to the power of 32, which would wrap to 0 in 32 bits and pass for
    // "lan0".
    for (const std::string name : {"lan1", "lan-1", "lanx", "la", "lan4294967296"})
        EXPECT_EQ(get(name), "Invalid LAN port (" + name + ") specified in request (0xff1002)");
    // An empty LANPort beside a GE port number must count as absent and not as a bad name.
    EXPECT_EQ(
        run(MOX_OP_GET, interfaces,
            {{"SlotNumber", "3"}, {"GigEPortNumber", "2"}, {"DP", "0"}, {"IPAddress", "192.0.2.65"}, {"LANPort", ""}}),
        "")
        << "as a Get shows it";
}

TEST_F(IpTest, AGetWithADestinationProbesThePath)
{
    // MTUSize is requested because the probe returns its result there.
    const auto probe = [&](const char* destination, const Values& more = {}) {
        return read(interfaces, Values{{"SlotNumber", "3"},
                                       {"GigEPortNumber", "2"},
                                       {"DP", "0"},
                                       {"IPAddress", "192.0.2.65"},
                                       {"MTUSize", ""},
                                       {"DestIPAddress", destination}} +
                                    more);
    };
    // The probe answers 1400, the MTU of the path, while the interface itself has 1500.
    EXPECT_VALUES(probe("198.51.100.7", {{"Iptos", "3"}, {"DSCP", "46"}, {"L2cos", "5"}}), {"MTUSize", "1400"});
    // DSCP fills the upper six bits: 46 * 4 = 184. The Iptos of 3 leaves no trace, or the sum
    // would be 187.
    EXPECT_EQ(extension().lastProbe.typeOfService, 184);
    EXPECT_EQ(extension().lastProbe.options, EsmPathProbe::WITH_L2COS);

    EXPECT_EQ(probe("198.51.100.8")["error"],
              "Path MTU did not get a response from the peer interface.Please make sure the peer interface is "
              "up/configured and that you have ICMP enabled on the network path. (0xff1002)");
    EXPECT_EQ(probe("2001:db8::1")["error"], "Different ip versions for source and destination ip address (0xff1002)");
    // Six bits hold 0 to 63, so 64 is the first value out of range.
    EXPECT_EQ(probe("198.51.100.7", {{"DSCP", "64"}})["error"], "Invalid dscp value. (0xff1002)");
    // The "%s" shows that the text of the service is passed on as it is and never used as a
    // format.
    tarix::lastEsmText() = "100%s busy";
    tarix::fail("esm_iptool_pmtu", -5);
    EXPECT_EQ(probe("198.51.100.7")["error"], "100%s busy (0xff1002)");
    // The port goes down after the other probes, since from here on probes through it stop at its
    // state.
    fgePortDoDisable({}, 2, 2, 0);
    EXPECT_EQ(probe("198.51.100.7")["error"], "Port state invalid,outbound port state is Offline (0xff1002)");
    // A Get for the LAN port with a destination still succeeds, though GE port 2 is down.
    EXPECT_EQ(run(MOX_OP_GET, interfaces,
                  {{"SlotNumber", "3"},
                   {"LANPort", "lan"},
                   {"DP", "0"},
                   {"IPAddress", "192.0.2.129"},
                   {"DestIPAddress", "198.51.100.7"}}),
              "");
}

TEST_F(IpTest, AFailedFetchIsNoEmptyList)
{
    // An empty list would tell the client that nothing is configured, so a failed fetch must give
    // an error row. The failures are set anew in each pass because the lists use them up.
    for (const bool rest : {false, true}) {
        rest ? asRest() : asPlain();
        tarix::fail("esm_iproute_get", -5);
        EXPECT_EQ(columns(list(routes), "DP"), Texts{"Failed to get iproute (-5)"});
        tarix::fail("esm_ipaddr_get", -5);
        EXPECT_EQ(columns(list(interfaces), "DP"), Texts{"0xff1002 IP interface retrieval failed"});
    }
}

// The same fixture on a switch that has no extension ports.
struct WithoutExtension : EthernetTest {
    WithoutExtension() : EthernetTest(tarix::Preset::FixedPort) {}
};

TEST_F(WithoutExtension, ListsAreEmptyAndChangesRefused)
{
    const auto unsupported = "0xb0000 REST operation is not supported on this platform";
    for (const char* name : {interfaces, routes, "SwitchGigEPort"})
        EXPECT_EQ(list(name), std::vector<Object>{}) << name;
    // Creating, changing and deleting are refused alike, with a text that depends on the session.
    // The REST pass comes last, and the lists after the loop rely on the session it leaves behind.
    for (const bool rest : {false, true}) {
        rest ? asRest() : asPlain();
        for (const int32_t opcode : {MOX_OP_CREATE, MOX_OP_SET, MOX_OP_DELETE})
            EXPECT_EQ(run(opcode, routes, restPort + Values{{"Gateway", "10.0.0.1"}}),
                      rest ? unsupported : "0xff1002 Operation Not Supported");
    }
    // Even in a REST session the list of routes is empty and no error, unlike the lists of ports
    // and counters that follow.
    EXPECT_EQ(list(routes), std::vector<Object>{});
    for (const char* name : {"SwitchGigEPort", "GigEStats"})
        EXPECT_EQ(columns(list(name), ""), Texts{unsupported}) << name;
    EXPECT_EQ(columns(list("flexport"), ""), Texts{"No ports found in the switch (0xff1503)"});
}

} // namespace
} // namespace mox::test
