/*
 * Sends requests about addresses, Ethernet interfaces and tracked connections to a simulated
 * switch, then checks what reads back and which events the journal holds. Tests on MgmtTest work
 * with cp0, while those on MgmtChassisTest can also reach a standby cp1. A result prepared with
 * tarix::fail is taken by one call of the named function, so the request after it goes through
 * again. Sessions start in REST form, and a test sets session.flags to 0 where plain sessions get
 * other values or errors.
 */
#include "platform/system/files.h"
#include "tarix/geps.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/standin/mgmt/port_tracker.h"
#include "tarix/standin/model.h"
#include "tests/providers/mgmt/mgmt_test.h"

namespace mox::test {
namespace {

using InterfacesTest = MgmtTest;
constexpr char ip[] = "ManagementIPInterface";
constexpr char ethernet[] = "MgmtEthernetInterface";
constexpr char connections[] = "MgmtPortTrackData";

// Puts the two keys of an interface in front of the fields in more, so that the same list serves
// as the keys of a read or as a complete change.
Values on(const char* cp, const char* name, const Values& more = {})
{
    return Values{{"CPName", cp}, {"InterfaceName", name}} + more;
}

TEST_F(InterfacesTest, AnAddressChangedOnceShowsInEveryClass)
{
    const auto addresses = entries("ip-address", {"192.0.2.99", "2001:db8::9/64"});
    EXPECT_EQ(change(ip, {{"StaticIPAddress", addresses}, {"StaticSubnetMask", "255.255.0.0"}}), "");
    EXPECT_VALUES(read(ip), {"StaticIPAddress", addresses}, {"StaticSubnetMask", "255.255.0.0"});
    // A mask that cannot be derived reads as "-" and does not fail the whole read. The failure is
    // used up here, so the Ethernet read below shows the mask again.
    tarix::fail("ipAdmPrefixToMask", -1);
    EXPECT_VALUES(read(ip), {"StaticSubnetMask", "-"});
    // The address and mask were set through the other class. RxBytes is above 4294967295, so a
    // count cut to 32 bits would show 1849073504 instead.
    EXPECT_VALUES(read(ethernet, on("cp0", "eth0")), {"InetAddress", "192.0.2.99"}, {"SubnetMask", "255.255.0.0"},
                  {"GlobalInet6Addresses", "global-inet6-address=2001:db8::9/64"},
                  {"Flags", entries("flag", {"up", "broadcast", "running", "multicast"})}, {"RxBytes", "6144040800"},
                  {"EndMemoryAddress", "0xfe4e0fff"});

    EXPECT_EQ(change(ip, {{"DDNSEnabled", "1"}, {"DHCPEnabled", "1"}}), "");
    // Switching DHCP on drops the static IPv4 address but keeps the IPv6 one.
    EXPECT_VALUES(read(ip), {"StaticIPAddress", "ip-address=2001:db8::9/64"}, {"DHCPGateway", "192.0.2.1"},
                  {"DDNSEnabled", "1"});
    // The request switched two settings, yet exactly one raised event is expected.
    EXPECT_EQ(journal(tarix::Event::Raised), "0x860008 Enabled");
    tarix::fail("ipAdmIpAddrSet", -1);
    EXPECT_HOLDS(change(ip, {{"DHCPEnabled", "0"}}), "Setting of IP Addresses failed : ");

    session.flags = 0;
    EXPECT_EQ(change(ip, {{"DDNSEnabled", "0"}}), "");
    // Only tests that the file can be read after DDNS was switched off, not what it holds.
    EXPECT_TRUE(readFile("/etc/dhclientv6/.ipadm_ipv6_ddns_file"));
}

TEST_F(MgmtChassisTest, AnAddressChangedInAnotherLogicalSwitchReadsBack)
{
    enter(1);
    EXPECT_EQ(change(ip, {{"StaticIPAddress", "ip-address=192.0.2.99"}}), "");
    EXPECT_VALUES(read(ip), {"StaticIPAddress", "ip-address=192.0.2.99"});
}

TEST_F(InterfacesTest, RefusedLinkModesRunNoCommand)
{
    // Each case pairs the fields of a request with a part of the expected error. 10BASE-T on its
    // own is refused because the interface still negotiates; the next test sends the same speed
    // beside an AutoNegotiate of 0 and it is accepted.
    const Refused cases[] = {{on("cp0", "eth3", {{"lldpEnabled", "0"}}), "is only eth0"},
                             {on("cp0", "eth0", {{"AutoNegotiate", "0"}}), "speed must be specified"},
                             {on("cp0", "eth0", {{"AutoNegotiate", "0"}, {"Speed", "1000BASE-T"}}), "only 10|100"},
                             {on("cp0", "eth0", {{"Speed", "10BASE-T"}}), "invalid value for auto-negotiate"},
                             {on("cp0", "eth0", {{"Speed", "fast"}}), "Invalid value passed for speed"}};
    for (const auto& [fields, text] : cases)
        EXPECT_HOLDS(change(ethernet, fields), text);
    // The checks have to come before the command is run, otherwise a refused request could already
    // have altered the link.
    EXPECT_EQ(journal(tarix::Event::Run), "");
}

TEST_F(InterfacesTest, TheLinkIsLeftAloneWhenOnlyLldpIsEdited)
{
    EXPECT_EQ(edit(ethernet, on("cp0", "eth0"), {{"lldpEnabled", "0"}}), "");
    // edit sends back the whole object as it was read, including AutoNegotiate and Speed. Since
    // those equal the current state, the command must not get the -an option.
    EXPECT_LACKS(journal(tarix::Event::Run), "-an");
    EXPECT_VALUES(read(ethernet, on("cp0", "eth0")), {"lldpEnabled", "0"});
    EXPECT_EQ(change(ethernet, on("cp0", "eth0", {{"AutoNegotiate", "0"}, {"Speed", "100BASE-TX"}})), "");
    // AutoNegotiate was read as 0 and is sent along with the new speed, which is what makes
    // 10BASE-T acceptable here.
    EXPECT_EQ(edit(ethernet, on("cp0", "eth0"), {{"Speed", "10BASE-T"}}), "");
    EXPECT_VALUES(read(ethernet, on("cp0", "eth0")), {"AutoNegotiate", "0"}, {"Speed", "10BASE-T"});
}

TEST_F(InterfacesTest, MalformedOutputOfTheCommandIsAnError)
{
    // An error line that ends in a newline is passed on as it stands. A line cut off before its
    // newline is not trusted as a message, and neither is the last output, which is 5004
    // characters without a newline: "MAC " and a number padded with zeros to 5000 digits.
    const std::pair<std::string, std::string> cases[] = {
        {"echo 'Error: No link'; echo 'MAC Address: 1'", "Error: No link"},
        {"printf 'Error: cut'", "Internal ethif command failure"},
        {"printf 'MAC %05000d' 1", "Internal ethif command failure"}};
    for (const auto& [script, text] : cases) {
        tarix::installCommand("/tarix/link_sbin/ethif", script);
        // A read adds the opcode to the text, while a change reports the text alone.
        EXPECT_EQ(read(ethernet, on("cp0", "eth0"))["error"], text + " (opcode 1)") << "reported for the change";
        EXPECT_EQ(change(ethernet, on("cp0", "eth0", {{"AutoNegotiate", "1"}})), text);
    }
}

TEST_F(MgmtChassisTest, InterfacesOfBothProcessorsAreShownAndChanged)
{
    // The semicolon would end the command in a shell, so the login name has to arrive inside
    // single quotes, as the journal shows below.
    gset_name("a;b");
    EXPECT_EQ(
        change(ethernet, on("cp1", "eth3", {{"AutoNegotiate", "0"}, {"Speed", "100BASE-TX"}, {"lldpEnabled", "0"}})),
        "");
    gset_name("admin");
    EXPECT_HOLDS(journal(tarix::Event::Run), "LOGIN_ID='a;b'");
    EXPECT_HOLDS(journal(tarix::Event::Run), " CURRENT_VF=128 CHASSIS_ROLEID=");
    const auto resetErrors = [&](const char* cp, const char* name) {
        return call("MgmtEthifParams", {{{"CpName", cp}, {"PhysicalInterface", name}, {"Action", "reset-error"}}});
    };
    EXPECT_EQ(resetErrors("cp1", "eth0"), "");
    // Both names merely begin with a valid one, so comparing only the first characters of cp1 or
    // eth0 would wrongly accept them.
    for (const auto& [cp, name] : {std::pair("cp10", "eth0"), {"cp1", "eth01"}}) {
        EXPECT_HOLDS(resetErrors(cp, name), "Valid values of ");
        EXPECT_HOLDS(change(ethernet, on(cp, name, {{"lldpEnabled", "0"}})), "Invalid keys");
    }
    // The row of cp1 eth0 has 0 errors because of the reset above, and cp1 eth3 shows the link
    // mode and LLDP state set at the start. LLDP reads as "-" for bond0, which cannot be
    // configured.
    EXPECT_EQ(columns(list(ethernet), "CPName InterfaceName AutoNegotiate lldpEnabled RxErrors"),
              (Texts{"cp0 eth0 1 1 3", "cp0 eth3 1 1 3", "cp0 bond0 1 - 3", "cp1 eth0 1 1 0", "cp1 eth3 0 0 3",
                     "cp1 bond0 1 - 3"}));
    EXPECT_VALUES(read(ethernet, on("cp1", "bond0")), {"SlaveInterface", "interface=eth3"});
    EXPECT_HOLDS(change(ethernet, on("cp1", "bond0", {{"lldpEnabled", "0"}})), "cannot be configured");

    tarix::fail("getThisCPNum", -1);
    EXPECT_EQ(change(ethernet, on("cp0", "eth0", {{"lldpEnabled", "0"}})),
              "object: Failed to get the number of this CP");

    // Clears just the bit for the standby being up and keeps the other status bits.
    tarix::model().part<tarix::HighAvailability>().status &= ~HAM_STANDBY_UP;
    EXPECT_HOLDS(read(ethernet, on("cp1", "eth0"))["error"], "Standby CP cp1 is not up. GET");
}

TEST_F(MgmtChassisTest, TrackedConnectionsCanBeFiltered)
{
    auto& own = tarix::model().part<tarix::PortTracker>().own;
    // The appended digit makes a longer address that must still be listed, as port 80 is below.
    // back() needs the model to hold at least one connection already.
    own.push_back({own.back().local + "0", 80, "192.0.2.10", 4000}); // only begins like an address of the backplane
    EXPECT_EQ(columns(list(connections), "Lport Pname"),
              (Texts{"22 sshd", "443 unknown", "161 snmpd", "80 unknown", "22 sshd"}));
    // 65536 is one above the highest port number. A refused query comes back as a single object
    // with the error, so its text takes the place of the address and the loop can compare both
    // alike.
    const std::pair<Value, std::string> cases[] = {{{"cp-name", "cp1"}, "192.0.2.22"},
                                                   {{"operational-status", "inactive"}, "2001:db8::20"},
                                                   {{"protocol", "udp"}, "0.0.0.0"},
                                                   {{"remote-port", "50122"}, "192.0.2.20"},
                                                   {{"local-port", "65536"}, "Invalid query value"}};
    for (const auto& [query, address] : cases)
        EXPECT_EQ(columns(list(connections, {query}), "Laddr"), Texts{address});
}

TEST_F(MgmtChassisTest, SettingsOfConnectionTrackingReadBack)
{
    session.flags = 0;
    EXPECT_VALUES(read("ManagementPortTrackCfg"), {"ScanEnabled", "1"}, {"Interval", "60"});
    session.flags = MOX_SESSION_REST;
    // 29 is just below the accepted range and 300 is its upper end, so both limits are covered.
    EXPECT_HOLDS(change("ManagementPortTrackCfg", {{"Interval", "29"}}), "between 30 to 300");
    EXPECT_EQ(change("ManagementPortTrackCfg", {{"Interval", "300"}}), "");
    EXPECT_VALUES(read("ManagementPortTrackCfg"), {"Interval", "300"});
    EXPECT_EQ(change("ManagementPortTrackCfg", {{"ScanEnabled", "0"}}), "");
    // The three messages must follow one another in this order; others may stand before or after
    // them.
    EXPECT_HOLDS(journal(tarix::Event::Sent), "SPSM_IPC 6\nSPSM_IPC 7\nSPSM_IPC 6");
    EXPECT_HOLDS(columns(list(connections), "").at(0), "currently disabled");

    session.flags = 0;
    EXPECT_VALUES(read("ManagementPortTrackCfg"), {"Interval", "-"});
    // While scanning is off, a plain session reads the interval as "-". A 0 sent from such a
    // session counts as not given, so the 300 stored earlier comes back when scanning is switched
    // on.
    EXPECT_EQ(change("ManagementPortTrackCfg", {{"ScanEnabled", "1"}, {"Interval", "0"}}), "");
    EXPECT_VALUES(read("ManagementPortTrackCfg"), {"Interval", "300"});
}

TEST_F(MgmtChassisTest, PlainSessionsGetAnErrorForWhatCannotBeRead)
{
    session.flags = 0;
    const struct {
        const char* name;
        Values keys;
        const char* failing;
        const char* error;
    } cases[] = {
        {"MgmtAppCfg", {}, "configGet", "restenabled: No valid management interface configuration"},
        {"ManagementPortTrackCfg", {}, "configGet", "ScanEnabled: The settings of the port tracker could not be read"},
        {"velquistprofile", {}, "configGet", "period: No valid velquistprofile configuration"},
        {ethernet, on("cp0", "eth0"), "ucid_make_vyx_ipc_call",
         "lldpEnabled: Error: The state of LLDP could not be read"},
    };
    // The first read uses no prepared failure, so the error of the second comes from the named
    // call alone. The error also has to name the field that could not be read.
    for (const auto& [name, keys, failing, error] : cases) {
        EXPECT_VALUES(read(name, keys));
        tarix::fail(failing, -1);
        EXPECT_EQ(read(name, keys)["error"], error);
    }
}

TEST_F(MgmtChassisTest, ARefusedChangeIsMadeWhenItIsSentAgain)
{
    const struct {
        const char* name;
        Values fields;
        const char* failing;
        const char* errors;
    } cases[] = {
        {ip, {{"DDNSEnabled", "1"}}, "ipAdmUpdateDNS", "0x11 Update DDNS state failed."},
        // Only the peer's would be removed.
        {ip, {{"StaticIPGateway", ""}}, "getThisCPNum", "Failed to get the number of this CP"},
        {"ManagementPortTrackCfg", {{"ScanEnabled", "0"}}, "ipcSendRcv", "0xff1003 Configuration could not be updated"},
        {"velquistprofile", {{"port", "8443"}, {"username", "ada"}}, "configSet", "Velquist configuration failed."},
        {"velquistprofile", {{"port", "8443"}, {"username", "ada"}}, "configUpdate", "Velquist configuration failed."},
    };
    // A failed change must leave what was read before, and the same request must then take effect
    // rather than be dropped as already done. The reset at the end of each round is needed because
    // two cases send the same velquistprofile fields: without it the second would start from the
    // new values, and its last comparison would fail.
    for (const auto& [name, fields, failing, errors] : cases) {
        const auto before = read(name);
        tarix::fail(failing, -1);
        EXPECT_EQ(change(name, fields), errors) << failing;
        EXPECT_EQ(read(name), before) << failing;
        EXPECT_EQ(change(name, fields), "") << failing;
        EXPECT_NE(read(name), before) << failing;
        tarix::reset(tarix::Preset::Chassis);
    }
}

} // namespace
} // namespace mox::test
