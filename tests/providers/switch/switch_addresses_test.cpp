// The management addresses of the switch.
#include "platform/system/files.h"
#include "tests/providers/switch/switch_object_test.h"
#include "tarix/standin/mgmt/addresses.h"

using namespace mox;
using namespace mox::test;

namespace {

class SwitchAddressesTest : public SwitchObjectTest {
protected:
    SwitchAddressesTest() { session.flags = MOX_SESSION_REST; }
    static size_t writes() { return tarix::journal(tarix::Event::Committed).size(); }
    tarix::ManagementAddresses& addresses() { return tarix::model().part<tarix::ManagementAddresses>(); }
};
using ChassisSwitchAddressesTest = ChassisObjectTest;

TEST_F(SwitchAddressesTest, AllChangesOfARequestAreWrittenOnce)
{
    EXPECT_EQ(change({{"DHCP", "0"},
                      {"OutBandIPAddressList", "192.0.2.50|2001:db8::1/64"},
                      {"IPFCAddress", "10.1.0.1"},
                      {"IPFCSubnetMask", "255.255.0.0"},
                      {"RestOutBandMask", "255.255.255.128"},
                      {"Gateway", "192.0.2.2"}}),
              "");
    EXPECT_EQ(writes(), 1u);
    EXPECT_EQ(value("OutBandIPAddressList"), "192.0.2.50|2001:db8::1/64");
    EXPECT_EQ(value("OutBandMask"), "255.255.255.128|");
    EXPECT_EQ(value("RestOutBandMask"), "255.255.255.128");
    EXPECT_EQ(value("IPFCAddress"), "10.1.0.1");
    EXPECT_EQ(value("IPFCSubnetMask"), "255.255.0.0");
    EXPECT_EQ(value("InBandIPAddressList"), "10.1.0.1");
    EXPECT_EQ(value("Gateway"), "192.0.2.2");

    EXPECT_EQ(change({{"RestOutBandMask", "255.255.255.128"}}), ""); // already set
    EXPECT_EQ(writes(), 1u);
    // Requests in XML lose the empty mask of the IPv6 address.
    EXPECT_EQ(change({{"RestOutBandMask", "255.255.255.0"}, {"OutBandMask", "255.255.255.128"}}), "");
    EXPECT_EQ(value("RestOutBandMask"), "255.255.255.0") << "undone by the other mask as it was read";
    tarix::fail("ipAdmMaskValid", 1); // only -1 means that it is not valid
    tarix::fail("ipAdmAddrValid", 1);
    EXPECT_EQ(change({{"RestOutBandMask", "255.255.0.0"}, {"Gateway", "192.0.2.3"}}), "");
    EXPECT_EQ(value("RestOutBandMask") + ' ' + value("Gateway"), "255.255.0.0 192.0.2.3");
    EXPECT_EQ(change({{"DHCP", "1"}}), "");
    EXPECT_EQ(value("DHCP"), "1");
}

TEST_F(SwitchAddressesTest, ARefusedChangeKeepsWhatWasThereAndTheOtherChanges)
{
    EXPECT_EQ(change({{"Gateway", "192.0.2.2"},
                      {"OutBandIPAddressList", "192.0.2.50|192.0.2.51"},
                      {"RestOutBandMask", "255.0.255.0"}}),
              "OutBandIPAddressList: Could not find IP address slot to store; "
              "RestOutBandMask: ipAdmMaskValid verification failed");
    EXPECT_EQ(writes(), 1u);
    EXPECT_EQ(value("OutBandIPAddressList"), "192.0.2.20");
    EXPECT_EQ(value("Gateway"), "192.0.2.2");
    EXPECT_EQ(change({{"Gateway", "gw"}}), "Gateway: ipAdmAddrValid verification failed");

    tarix::fail("ipAdmIpAddrSet", -1);
    EXPECT_EQ(change({{"Gateway", "192.0.2.3"}}), "Address change failed:The addresses were refused");
    EXPECT_EQ(writes(), 1u);
}

TEST_F(SwitchAddressesTest, UnreadableAddressesAreNeverWritten)
{
    tarix::fail("ipAdmIpAddrGet", -7, 2);
    EXPECT_EQ(change({{"DHCP", "1"}, {"Gateway", "192.0.2.3"}}),
              "Could not get IP addresses\n; Gateway: Could not set GW IpAddr");
    EXPECT_EQ(writes(), 0u);
}

TEST_F(SwitchAddressesTest, TheFirstStepsReportWhateverIsAskedFor)
{
    tarix::fail("ipAdmIpAddrGet", -7, 3);
    EXPECT_EQ(change({{"Beacon", "1"}}), "Could not get IP addresses\n");
    EXPECT_VALUES(read({{"Beacon", ""}}), {"Beacon", "1"}, {"error", "Could not get IP addresses\n"});
    EXPECT_EQ(change({{"RestOutBandMask", "255.0.0.0"}}),
              "Could not get IP addresses\n; RestOutBandMask: Could not locate switch ip interface");

    tarix::fail("sysconModel", 55, 100);
    tarix::fail("fup_retrieve", -7, 100);
    EXPECT_EQ(value("Beacon"), "fup_retrieve api failed.");
}

TEST_F(SwitchAddressesTest, AFailedIpfcChangeIsNamed)
{
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(change({{"IPFCSubnetMask", ""}}), ""); // as it is without an address
    EXPECT_EQ(change({{"IPFCSubnetMask", "255.0.0.0"}}), "IPFCSubnetMask: A valid IPFC address is not configured");
    tarix::fail("ipAdmIpAddrSet", -1);
    EXPECT_EQ(change({{"IPFCAddress", "10.1.0.1"}}), "Setting of IPFC Address failed : The addresses were refused");
}

TEST_F(SwitchAddressesTest, AnIpfcAddressCanBeRemovedTwiceBesideItsMask)
{
    session.flags = MOX_SESSION_REST;
    std::string mask;
    for (const char* none : {"", "0.0.0.0"}) {
        EXPECT_EQ(change({{"IPFCAddress", "10.1.0.1"}}), "");
        mask = value("IPFCSubnetMask");
        for (const char* time : {"first", "again"})
            EXPECT_EQ(change({{"IPFCAddress", none}, {"IPFCSubnetMask", mask}}), "") << time;
        EXPECT_EQ(value("IPFCAddress"), "");
    }

    const Values another{{"IPFCAddress", "10.1.0.2"}, {"IPFCSubnetMask", mask}};
    EXPECT_EQ(change({{"IPFCAddress", "10.1.0.1"}}), "");
    EXPECT_EQ(change(another), "");
    EXPECT_EQ(change({{"IPFCSubnetMask", "255.255.0.0"}}), "");
    EXPECT_EQ(change(another), "");
    EXPECT_EQ(value("IPFCSubnetMask"), mask) << "somebody else has changed it";
}

TEST_F(SwitchAddressesTest, PlatformsWithoutTheSlotsRefuseTheirAddresses)
{
    addresses().local.erase(addresses().local.begin());
    addresses().gateways.clear();
    EXPECT_VALUES(read({{"Gateway", ""}, {"RestOutBandMask", ""}}),
                  {"error", "0xff1003 Could not get IP address; Gateway: Could not get Local address"});
    EXPECT_EQ(result.subcode, -1);
    EXPECT_EQ(change({{"RestOutBandMask", "255.0.0.0"}}), "RestOutBandMask: Could not locate switch ip interface");
    EXPECT_EQ(change({{"Gateway", "192.0.2.3"}}), "Gateway: Could not set GW IpAddr");
}

TEST_F(SwitchAddressesTest, IpfcIsForRestSessionsOutsideAccessGatewayMode)
{
    EXPECT_EQ(change({{"IPFCAddress", "10.1.0.1"}}), "");
    session.flags = 0;
    EXPECT_EQ(value("IPFCAddress"), "");
    EXPECT_EQ(change({{"IPFCAddress", "10.1.0.2"}}), "");
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(value("IPFCAddress"), "10.1.0.1");

    ASSERT_TRUE(writeFile("/etc/tarix/ag_platform.0", ""));
    EXPECT_EQ(change({{"IPFCAddress", "10.1.0.2"}}), "object: IPFC address is not supported in AG mode.");
    EXPECT_EQ(change({{"IPFCSubnetMask", "255.0.0.0"}}), "object: IPFC subnet mask is not supported in AG mode.");
    EXPECT_EQ(writes(), 1u);
}

TEST_F(ChassisSwitchAddressesTest, ALogicalSwitchHasItsOwnInBandAddress)
{
    enter(1);
    EXPECT_EQ(change({{"InBandIPAddressList", "10.1.0.1"}}), "");
    EXPECT_EQ(value("InBandIPAddressList"), "10.1.0.1");
    enter(0);
    EXPECT_EQ(value("InBandIPAddressList"), "0.0.0.0");
}

} // namespace
