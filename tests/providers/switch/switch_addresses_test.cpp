// The management addresses of the switch.
#include "platform/guards.h"
#include "platform/system/files.h"
#include "tests/providers/switch/switch_object_test.h"
#include <mox/classes/switch.h>
#include "tarix/standin/mgmt/addresses.h"

using namespace mox;
using namespace mox::test;

namespace {

const auto& inBand = ZORVANT_SWITCH_INBANDIPADDRESS_LIST_ID;
const auto& outOfBand = ZORVANT_SWITCH_OUTBANDIPADDRESS_LIST_ID;
const auto& outOfBandMasks = ZORVANT_SWITCH_OUTBANDMASK_LIST_ID;
const auto& mask = ZORVANT_SWITCH_RESTOUTBANDMASK_ID;
const auto& ipfcAddress = ZORVANT_SWITCH_IPFCADDRESS_ID;
const auto& ipfcMask = ZORVANT_SWITCH_IPFCSUBNETMASK_ID;
const auto& dhcp = ZORVANT_SWITCH_DHCP_ID;
const auto& gateway = ZORVANT_SWITCH_GATEWAY_ID;

using Texts = std::vector<std::string>;

class SwitchAddressesTest : public SwitchObjectTest<SwitchTest> {
protected:
    SwitchAddressesTest() { session.flags = MOX_SESSION_REST; }
    static size_t writes() { return tarix::journal(tarix::Event::Committed).size(); }
    tarix::ManagementAddresses& addresses() { return tarix::model().part<tarix::ManagementAddresses>(); }
};
class ChassisSwitchAddressesTest : public SwitchObjectTest<ChassisTest> {};

TEST_F(SwitchAddressesTest, AllChangesOfARequestAreWrittenOnce)
{
    auto object = change(dhcp, false, outOfBand, Texts{"192.0.2.50", "2001:db8::1/64"}, ipfcAddress, "10.1.0.1", //
                         ipfcMask, "255.255.0.0", mask, "255.255.255.128", gateway, "192.0.2.2");
    EXPECT_TRUE(object->propertyErrors.empty());
    EXPECT_EQ(writes(), 1u);
    EXPECT_EQ(texts(outOfBand), (Texts{"192.0.2.50", "2001:db8::1/64"}));
    EXPECT_EQ(texts(outOfBandMasks), (Texts{"255.255.255.128", ""}));
    EXPECT_EQ(text(mask), "255.255.255.128");
    EXPECT_EQ(text(ipfcAddress), "10.1.0.1");
    EXPECT_EQ(text(ipfcMask), "255.255.0.0");
    EXPECT_EQ(texts(inBand), Texts{"10.1.0.1"});
    EXPECT_EQ(text(gateway), "192.0.2.2");

    EXPECT_EQ(errorOfChange(mask, "255.255.255.128"), ""); // already set
    EXPECT_EQ(writes(), 1u);
    change(dhcp, true);
    EXPECT_EQ(number(dhcp), 1);
}

TEST_F(SwitchAddressesTest, ARefusedChangeKeepsWhatWasThereAndTheOtherChanges)
{
    auto object = change(gateway, "192.0.2.2", outOfBand, Texts{"192.0.2.50", "192.0.2.51"}, mask, "255.0.255.0");
    EXPECT_EQ(propertyError(*object, outOfBand), "Could not find IP address slot to store");
    EXPECT_EQ(propertyError(*object, mask), "ipAdmMaskValid verification failed");
    EXPECT_EQ(writes(), 1u);
    EXPECT_EQ(texts(outOfBand), Texts{"192.0.2.20"});
    EXPECT_EQ(text(gateway), "192.0.2.2");
    EXPECT_EQ(errorOfChange(gateway, "gw"), "ipAdmAddrValid verification failed");

    tarix::fail("ipAdmIpAddrSet", -1);
    EXPECT_EQ(textOfError(change(gateway, "192.0.2.3")->operationError),
              "Address change failed:The addresses were refused");
    EXPECT_EQ(writes(), 1u);
}

TEST_F(SwitchAddressesTest, UnreadableAddressesAreNeverWritten)
{
    tarix::fail("ipAdmIpAddrGet", -7, 2);
    EXPECT_EQ(textOfError(change(dhcp, true, gateway, "192.0.2.3")->operationError), "Could not get IP addresses\n");
    EXPECT_EQ(writes(), 0u);
}

TEST_F(SwitchAddressesTest, TheFirstStepsReportWhateverIsAskedFor)
{
    const auto& beacon = ZORVANT_SWITCH_BEACON_ID;
    tarix::fail("ipAdmIpAddrGet", -7, 3);
    EXPECT_EQ(textOfError(change(beacon, true)->operationError), "Could not get IP addresses\n");
    const auto object = read(beacon);
    EXPECT_EQ(textOfError(object->operationError), "Could not get IP addresses\n");
    EXPECT_EQ(findInteger(*object, beacon), 1);
    EXPECT_EQ(errorOfChange(mask, "255.0.0.0"), "Could not locate switch ip interface");

    tarix::fail("sysconModel", 55, 100);
    tarix::fail("fup_retrieve", -7, 100);
    EXPECT_EQ(textOfError(read(beacon)->operationError), "fup_retrieve api failed.");
}

TEST_F(SwitchAddressesTest, AFailedIpfcChangeIsNamed)
{
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(errorOfChange(ipfcMask, ""), ""); // as it is without an address
    EXPECT_EQ(errorOfChange(ipfcMask, "255.0.0.0"), "A valid IPFC address is not configured");
    tarix::fail("ipAdmIpAddrSet", -1);
    EXPECT_EQ(textOfError(change(ipfcAddress, "10.1.0.1")->operationError),
              "Setting of IPFC Address failed : The addresses were refused");
}

TEST_F(SwitchAddressesTest, PlatformsWithoutTheSlots)
{
    addresses().local.erase(addresses().local.begin());
    addresses().gateways.clear();
    auto object = keys();
    set(&session, *object, gateway, "");
    set(&session, *object, mask, "");
    const auto result = MOX_GetInstance(&session, wwn, object.get());
    EXPECT_RESULT(result, MOX_NOT_FOUND, "Could not get IP address");
    EXPECT_EQ(result.subcode, -1);
    EXPECT_EQ(propertyError(*object, gateway), "Could not get Local address");
    EXPECT_EQ(errorOfChange(mask, "255.0.0.0"), "Could not locate switch ip interface");
    EXPECT_EQ(errorOfChange(gateway, "192.0.2.3"), "Could not set GW IpAddr");
}

TEST_F(SwitchAddressesTest, IpfcIsForRestSessionsOutsideAccessGatewayMode)
{
    change(ipfcAddress, "10.1.0.1");
    session.flags = 0;
    EXPECT_EQ(findText(*read(ipfcAddress), ipfcAddress), std::nullopt);
    EXPECT_EQ(errorOfChange(ipfcAddress, "10.1.0.2"), "");
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(text(ipfcAddress), "10.1.0.1");

    ASSERT_TRUE(writeFile("/etc/tarix/ag_platform.0", ""));
    EXPECT_EQ(textOfError(change(ipfcAddress, "10.1.0.2")->objectError), "IPFC address is not supported in AG mode.");
    EXPECT_EQ(textOfError(change(ipfcMask, "255.0.0.0")->objectError), "IPFC subnet mask is not supported in AG mode.");
    EXPECT_EQ(writes(), 1u);
}

TEST_F(ChassisSwitchAddressesTest, ALogicalSwitchHasItsOwnInBandAddress)
{
    const auto switchOf = [this](int number) {
        const auto& switchWwn = tarix::model().switches.at(number).wwn;
        std::copy(switchWwn.begin(), switchWwn.end(), wwn);
        return LogicalSwitchGuard(number);
    };
    {
        const auto guard = switchOf(1);
        EXPECT_EQ(errorOfChange(inBand, Texts{"10.1.0.1"}), "");
        EXPECT_EQ(texts(inBand), Texts{"10.1.0.1"});
    }
    const auto guard = switchOf(0);
    EXPECT_EQ(texts(inBand), Texts{"0.0.0.0"});
}

} // namespace
