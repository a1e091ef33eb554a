#include <mox/classes/mgmt_interfaces.h>

#include "platform/guards.h"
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

Fields on(const char* cp, const char* name, Fields more = {})
{
    more.insert(more.begin(), {{"CPName", cp}, {"InterfaceName", name}});
    return more;
}

TEST_F(InterfacesTest, AnAddressShowsEverywhere)
{
    EXPECT_EQ(change(ip, {{"StaticIPAddress", "ip-address=192.0.2.99,ip-address=2001:db8::9/64"},
                          {"StaticSubnetMask", "255.255.0.0"}}),
              "");
    EXPECT_EQ(read(ip)["StaticIPAddress"], "192.0.2.99,2001:db8::9/64");
    tarix::fail("ipAdmPrefixToMask", -1);
    auto unmasked = read(ip);
    EXPECT_EQ(unmasked.count("StaticSubnetMask") + unmasked["error"].size(), 0u);
    auto shown = read(ethernet, on("cp0", "eth0"));
    EXPECT_EQ(shown["InetAddress"] + shown["SubnetMask"] + shown["GlobalInet6Addresses"],
              "192.0.2.99255.255.0.02001:db8::9/64");
    EXPECT_EQ(shown["Flags"] + shown["RxBytes"] + shown["EndMemoryAddress"],
              "up,broadcast,running,multicast61440408000xfe4e0fff");

    EXPECT_EQ(change(ip, {{"DDNSEnabled", "1"}, {"DHCPEnabled", "1"}}), "");
    EXPECT_EQ(read(ip)["StaticIPAddress"] + read(ip)["DHCPGateway"] + read(ip)["DDNSEnabled"],
              "2001:db8::9/64192.0.2.11");
    EXPECT_EQ(journal(tarix::Event::Raised), "0x860008 Enabled");
    tarix::fail("ipAdmIpAddrSet", -1);
    EXPECT_SHOWS(change(ip, {{"DHCPEnabled", "0"}}), "Setting of IP Addresses failed : ");

    session.flags = 0;
    EXPECT_EQ(change(ip, {{"DDNSEnabled", "0"}}), "");
    EXPECT_TRUE(readFile("/etc/dhclientv6/.ipadm_ipv6_ddns_file"));
}

TEST_F(MgmtChassisTest, AnAddressChangedInAnotherLogicalSwitchReadsBack)
{
    const LogicalSwitchGuard other(1);
    EXPECT_EQ(change(ip, {{"StaticIPAddress", "ip-address=192.0.2.99"}}), "");
    EXPECT_EQ(read(ip)["StaticIPAddress"], "192.0.2.99");
}

TEST_F(InterfacesTest, RefusedLinkModesRunNoCommand)
{
    const Refusal cases[] = {{on("cp0", "eth3"), "is only eth0"},
                             {on("cp0", "eth0", {{"AutoNegotiate", "0"}}), "speed must be specified"},
                             {on("cp0", "eth0", {{"AutoNegotiate", "0"}, {"Speed", "1000BASE-T"}}), "only 10|100"},
                             {on("cp0", "eth0", {{"Speed", "10BASE-T"}}), "invalid value for auto-negotiate"},
                             {on("cp0", "eth0", {{"Speed", "fast"}}), "Invalid value passed for speed"}};
    for (const auto& [fields, text] : cases)
        EXPECT_SHOWS(change(ethernet, fields), text);
    EXPECT_EQ(journal(tarix::Event::Run), "");
}

TEST_F(InterfacesTest, MalformedOutputIsAnError)
{
    const std::pair<std::string, const char*> cases[] = {
        {"echo 'Error: No link'; echo 'MAC Address: 1'", "Error: No link"},
        {"printf 'Error: cut'", "Internal ethif command failure"},
        {"printf 'MAC %05000d' 1", "Internal ethif command failure"}};
    for (const auto& [script, text] : cases) {
        tarix::installCommand("/tarix/link_sbin/ethif", script);
        EXPECT_EQ(read(ethernet, on("cp0", "eth0"))["error"], text);
        EXPECT_EQ(change(ethernet, on("cp0", "eth0", {{"AutoNegotiate", "1"}})), text);
    }
}

TEST_F(MgmtChassisTest, TheOtherProcessorsInterfaces)
{
    gset_name("a;b");
    EXPECT_EQ(
        change(ethernet, on("cp1", "eth3", {{"AutoNegotiate", "0"}, {"Speed", "100BASE-TX"}, {"lldpEnabled", "0"}})),
        "");
    gset_name("admin");
    EXPECT_SHOWS(journal(tarix::Event::Run), "LOGIN_ID='a;b'");
    EXPECT_SHOWS(journal(tarix::Event::Run), " CURRENT_VF=128 CHASSIS_ROLEID=");
    EXPECT_EQ(call(::mox_ManagementEthernetInterfaceOperation, "MgmtEthifParams",
                   {{{"CpName", "cp1"}, {"PhysicalInterface", "eth0"}, {"Action", "reset-error"}}}),
              "");
    for (const auto& [cp, name] : {std::pair("cp10", "eth0"), {"cp1", "eth01"}}) {
        EXPECT_SHOWS(call(::mox_ManagementEthernetInterfaceOperation, "MgmtEthifParams",
                          {{{"CpName", cp}, {"PhysicalInterface", name}, {"Action", "reset-error"}}}),
                     "Valid values of ");
        EXPECT_SHOWS(change(ethernet, on(cp, name, {{"lldpEnabled", "0"}})), "Invalid keys");
    }
    EXPECT_EQ(column(ethernet, "AutoNegotiate"), "1,1,1,1,0,1");
    EXPECT_EQ(column(ethernet, "lldpEnabled"), "1,1,,1,0,");
    EXPECT_EQ(column(ethernet, "RxErrors"), "3,3,3,0,3,3");
    EXPECT_EQ(read(ethernet, on("cp1", "bond0"))["SlaveInterface"], "eth3");
    EXPECT_SHOWS(change(ethernet, on("cp1", "bond0")), "cannot be configured");

    tarix::fail("getThisCPNum", -1);
    EXPECT_EQ(change(ethernet, on("cp0", "eth0", {{"lldpEnabled", "0"}})), "Failed to get the number of this CP");

    tarix::model().part<tarix::HighAvailability>().status &= ~HAM_STANDBY_UP;
    EXPECT_SHOWS(read(ethernet, on("cp1", "eth0"))["error"], "Standby CP cp1 is not up. GET");
}

TEST_F(MgmtChassisTest, TrackedConnections)
{
    auto& own = tarix::model().part<tarix::PortTracker>().own;
    own.push_back({own.back().local + "0", 80, "192.0.2.10", 4000}); // only begins like an address of the backplane
    EXPECT_EQ(column(connections, "Lport"), "22,443,161,80,22");
    EXPECT_EQ(column(connections, "Pname"), "sshd,unknown,snmpd,unknown,sshd");
    const std::pair<MOX_QueryParameter, const char*> cases[] = {{is("cp-name", "cp1"), "192.0.2.22"},
                                                                {is("operational-status", "inactive"), "2001:db8::20"},
                                                                {is("protocol", "udp"), "0.0.0.0"},
                                                                {is("remote-port", "50122"), "192.0.2.20"}};
    for (const auto& [parameter, addresses] : cases) {
        query({parameter});
        EXPECT_EQ(column(connections, "Laddr"), addresses);
    }
    query({is("local-port", "65536")});
    EXPECT_EQ(column(connections, "error"), "Invalid query value");

    session.flags = 0;
    auto shown = read("ManagementPortTrackCfg");
    EXPECT_EQ(shown["ScanEnabled"] + ' ' + shown["Interval"], "1 60");
    session.flags = MOX_SESSION_REST;
    EXPECT_SHOWS(change("ManagementPortTrackCfg", {{"Interval", "29"}}), "between 30 to 300");
    EXPECT_EQ(change("ManagementPortTrackCfg", {{"Interval", "300"}}), "");
    EXPECT_EQ(read("ManagementPortTrackCfg")["Interval"], "300");
    EXPECT_EQ(change("ManagementPortTrackCfg", {{"ScanEnabled", "0"}}), "");
    EXPECT_SHOWS(journal(tarix::Event::Sent), "SPSM_IPC 6\nSPSM_IPC 7\nSPSM_IPC 6");
    EXPECT_SHOWS(column(connections, "Lport"), "currently disabled");

    session.flags = 0;
    EXPECT_EQ(read("ManagementPortTrackCfg")["Interval"], "");
    EXPECT_EQ(change("ManagementPortTrackCfg", {{"ScanEnabled", "1"}, {"Interval", "0"}}), "");
    EXPECT_EQ(read("ManagementPortTrackCfg")["Interval"], "300");
}

TEST_F(MgmtChassisTest, PlainSessionsGetAnErrorForWhatCannotBeRead)
{
    session.flags = 0;
    const std::tuple<const char*, Fields, const char*> cases[] = {
        {"MgmtAppCfg", {}, "configGet"},
        {"ManagementPortTrackCfg", {}, "configGet"},
        {"velquistprofile", {}, "configGet"},
        {ethernet, on("cp0", "eth0"), "ucid_make_vyx_ipc_call"},
    };
    for (const auto& [name, keys, failing] : cases) {
        EXPECT_EQ(read(name, keys)["error"], "");
        tarix::fail(failing, -1);
        EXPECT_NE(read(name, keys)["error"], "") << name;
    }
}

TEST_F(MgmtChassisTest, ARefusedChangeIsMadeWhenItIsSentAgain)
{
    const struct {
        const char* name;
        Fields fields;
        const char* failing;
    } cases[] = {
        {ip, {{"DDNSEnabled", "1"}}, "ipAdmUpdateDNS"},
        {ip, {{"StaticIPGateway", ""}}, "getThisCPNum"}, // only the peer's would be removed
        {"ManagementPortTrackCfg", {{"ScanEnabled", "0"}}, "ipcSendRcv"},
        {"velquistprofile", {{"port", "8443"}, {"username", "ada"}}, "configSet"},
        {"velquistprofile", {{"port", "8443"}, {"username", "ada"}}, "configUpdate"},
    };
    for (const auto& [name, fields, failing] : cases) {
        const auto before = read(name);
        tarix::fail(failing, -1);
        EXPECT_NE(change(name, fields), "") << failing;
        EXPECT_EQ(read(name), before) << failing;
        EXPECT_EQ(change(name, fields), "") << failing;
        EXPECT_NE(read(name), before) << failing;
        tarix::reset(tarix::Preset::Chassis);
    }
}

} // namespace
} // namespace mox::test
