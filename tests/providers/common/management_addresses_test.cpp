// The table of management addresses, and the properties that show and change it.
#include "platform/switch/management_addresses.h"
#include "providers/common/management_address_properties.h"

#include <mox/plugin_kit/switch.h>

#include "platform/text/comma_lists.h"
#include "tarix/standin/mgmt/addresses.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

constexpr MOX_ClassId testClass = {-1, "Zorvant_Test", "test"};
constexpr MOX_PropertyDesc textProperty = {.type = mox_ptype_string, .name = "Text"};
constexpr MOX_PropertyDesc textsProperty = {.type = mox_ptype_string_array, .name = "Texts"};
constexpr MOX_PropertyDesc mapsProperty = {.type = mox_ptype_valuemap_array, .name = "Maps"};

// Reads and changes the addresses of a switch as its properties do.
template <typename Fixture>
class AddressTest : public Fixture {
protected:
    AddressTest() { EXPECT_EQ(getIPAddresses(table), 0); }

    // Returns what a getter puts into the property, and its error.
    template <typename Getter>
    Texts get(const MOX_PropertyDesc& descriptor, Getter getter)
    {
        renew(descriptor);
        PropertyGet get(&this->session, *instance);
        get.property = current;
        getter(get);
        error = propertyError(*instance, descriptor);
        if (descriptor.type == mox_ptype_string)
            return current->value.string ? Texts{current->value.string} : Texts{};
        Texts texts = textsOf(*current);
        for (const auto& entry : mapsOf(*current))
            texts.push_back(std::string(entry.mapId) + ' ' + entry.value);
        return texts;
    }

    // Whether a setter changes the table for these values, which are passed in the property's type.
    template <typename Setter>
    bool set(const MOX_PropertyDesc& descriptor, const Texts& values, Setter setter)
    {
        renew(descriptor);
        if (!values.empty())
            fill(*current, descriptor.type == mox_ptype_valuemap_array ? entries("", values) : joinList(values, "|"));
        PropertySet set(&this->session, *instance);
        set.property = current;
        const auto before = table;
        const bool changed = setter(set);
        EXPECT_EQ(changed, !(table == before));
        error = propertyError(*instance, descriptor);
        return changed;
    }

    bool setGateways(const Texts& values)
    {
        return set(mapsProperty, values, [&](auto& set) { return mox_set_gateway(set, table); });
    }
    bool setAddresses(const Texts& values)
    {
        return set(mapsProperty, values, [&](auto& set) { return mox_set_ip_address_ex(set, table, {}); });
    }
    bool replaceList(const Texts& values)
    {
        return set(textsProperty, values,
                   [&](auto& set) { return mox_set_ip_address(set, table, IPADM_ETHERNET, setLocalIpAddrEx, true); });
    }

    Texts gateways(int32_t cp = 0) { return getGWAddrInfo(table, cp); }
    Texts addresses()
    {
        return get(textsProperty,
                   [&](auto& get) { mox_get_ip_address(get, table, IPADM_ETHERNET, getLocalIPAddrStrEx); });
    }

    AddressTable table;
    std::string error;

private:
    void renew(const MOX_PropertyDesc& descriptor)
    {
        instance = newObject(&this->session, this->otherWwn, testClass);
        current = &property(&this->session, *instance, descriptor);
    }

    InstancePtr instance;
    MOX_Property* current = nullptr;
};

class FixedPortAddressTest : public AddressTest<SwitchTest> {};
class ChassisAddressTest : public AddressTest<ChassisTest> {};

TEST_F(FixedPortAddressTest, SlotsTakeAddressesAndMasks)
{
    LocalAddress& ipv4 = table.local[0];
    LocalAddress& ipv6 = table.local[1];
    ASSERT_EQ(getLocalIPAddrStr(ipv4), "192.0.2.20");
    for (const AddressWriter write : {setLocalIpAddr, setLocalIpAddrEx}) {
        EXPECT_TRUE(write(ipv4, "0.0.0.0").changed);
        EXPECT_EQ(getLocalIPAddrStr(ipv4), "0.0.0.0");
        EXPECT_FALSE(write(ipv4, "0.0.0.0").changed);
        EXPECT_TRUE(write(ipv4, "192.0.2.20").changed);
        EXPECT_EQ(getLocalIPMaskStr(ipv4), "255.255.255.0");

        EXPECT_TRUE(write(ipv6, "2001:db8::1/64").changed);
        EXPECT_FALSE(write(ipv6, "2001:DB8:0::1/64").changed);
        EXPECT_TRUE(write(ipv6, "2001:db8::1/48").changed);
        EXPECT_EQ(getLocalIPAddrStrEx(ipv6), "2001:db8::1/48");
        for (const char* refused : {"2001:db8::2", "2001:db8::2/129", "192.0.2.1", "x", ""})
            EXPECT_EQ(write(ipv6, refused).refusal, std::string("Bad IP Address: ") + refused + '\n');
        EXPECT_TRUE(write(ipv6, "::/64").changed);
        EXPECT_FALSE(ipv6.isSet());
    }

    EXPECT_FALSE(setLocalIpMask(ipv4, "255.255.255.0").changed);
    EXPECT_TRUE(setLocalIpMask(ipv4, "255.255.0.0").changed);
    EXPECT_EQ(ipv4.prefix, 16);
    EXPECT_EQ(setLocalIpMask(ipv4, "255.0.255.0").refusal, "Bad IP Mask: 255.0.255.0\n");
    EXPECT_TRUE(setLocalIpMask(ipv4, "0.0.0.0").changed);
    EXPECT_EQ(getLocalIPMaskStr(ipv4), "0.0.0.0");
    EXPECT_EQ(getLocalIPMaskStr(ipv6), std::nullopt);
}

TEST_F(FixedPortAddressTest, AGatewayBelongsToOneProcessor)
{
    EXPECT_EQ(getGWIPAddrStr(table, 0), "192.0.2.1");
    EXPECT_EQ(getGWIPAddrStr(table, 1), std::nullopt);
    EXPECT_EQ(getIpv6GWIPAddrStr(table, 0), std::nullopt);
    EXPECT_TRUE(setIpv6GwIpAddr(table, "2001:db8::ff", 0).changed);
    EXPECT_EQ(getIpv6GWIPAddrStr(table, 0), "2001:db8::ff");
    EXPECT_EQ(getGWIPAddrStr(table, 0), "192.0.2.1");
    EXPECT_EQ(gateways(), (Texts{"192.0.2.1", "2001:db8::ff"}));

    EXPECT_EQ(setGwIpAddr(table, "192.0.2.300", 0).refusal, "Bad IP Address: 192.0.2.300\n");
    EXPECT_EQ(setGwIpAddr(table, "192.0.2.3", 1).refusal, "Invalid Gateway specified: 192.0.2.3\n");
    EXPECT_TRUE(setGwIpAddr(table, "0.0.0.0", 0).changed);
    EXPECT_EQ(getGWIPAddrStr(table, 0), "0.0.0.0");
    EXPECT_TRUE(setIpv6GwIpAddr(table, "", 0).changed);
    EXPECT_EQ(gateways(), Texts{});
}

TEST_F(FixedPortAddressTest, AChangedTableGoesBackToThePlatform)
{
    EXPECT_TRUE(setAddresses({"192.0.2.99", "2001:db8::1/64"}));
    EXPECT_EQ(setIPAddresses(table), 0);
    SwitchIpv4Settings ipv4;
    EXPECT_EQ(getSwitchIpAddress(ipv4), 0);
    EXPECT_EQ(ipv4.address, "192.0.2.99");
    EXPECT_EQ(ipv4.mask, "255.255.255.0");
    EXPECT_EQ(ipv4.gateway, "192.0.2.1");
    EXPECT_EQ(ipv4.ipfcAddress, "0.0.0.0");

    EXPECT_EQ(getCpIpAddress(0, ipv4), 0);
    EXPECT_EQ(ipv4.address, "192.0.2.21");
    EXPECT_EQ(getCpIpAddress(1, ipv4), 0);
    EXPECT_EQ(ipv4.address, "none");
    tarix::fail("ipAdmIpAddrGet", -7);
    EXPECT_EQ(getCpIpAddress(0, ipv4), -7);
}

TEST_F(FixedPortAddressTest, ModulesLearnWhichAddressesAreAboutToGo)
{
    EXPECT_TRUE(setAddresses({"2001:db8::10/64"}));
    const struct {
        uint32_t flag;
        int32_t preferred, listed;
    } cases[] = {{IPADM_DEPRECATED, 0, 0}, {IPADM_TENTATIVE, 0, 1}, {0, 1, 1}};
    char texts[2][128] = {};
    for (const auto& [flag, preferred, listed] : cases) {
        table.local[1].flags = flag;
        EXPECT_EQ(setIPAddresses(table), 0);
        EXPECT_EQ(preferredServerAddress("2001:db8::10"), preferred) << flag;
        EXPECT_EQ(getNonDeprecatedIPV6Addrs(texts), listed) << flag;
    }
    EXPECT_STREQ(texts[0], "2001:db8::10/64");
    EXPECT_EQ(preferredServerAddress("2001:db8::1"), 0); // the stored address only begins with this one
    EXPECT_EQ(preferredServerAddress("203.0.113.9"), 1);

    EXPECT_EQ(getSwitchIpAddressV6Only(0, texts[1], 16), 0);
    EXPECT_STREQ(texts[1], "2001:db8::10/64");
    EXPECT_EQ(getSwitchIpAddressV6(0, texts[1], 15, nullptr, 0, 0), 0);
    EXPECT_STREQ(texts[1], ""); // must not be read as an address with the prefix length 6
}

TEST_F(FixedPortAddressTest, ARefusedListLeavesTheGatewaysAlone)
{
    EXPECT_FALSE(setGateways({"192.0.2.1"}));
    EXPECT_TRUE(setGateways({"2001:db8::ff", "192.0.2.9"}));
    EXPECT_EQ(gateways(), (Texts{"192.0.2.9", "2001:db8::ff"}));

    const struct {
        Texts values;
        const char* error;
    } refused[] = {
        {{"1.1.1.1", "1.1.1.2"}, "Only one IPv4 gateway is allowed"},
        {{"2001:db8::1", "2001:db8::2"}, "Only one IPv6 gateway is allowed"},
        {{"1.1.1.1", "1.1.1.2", "1.1.1.3"}, "More than two gateways are not allowed"},
        {{"1.1.1.1", "x"}, "invalid parameter passed"},
        {{"2001:db8::1/64"}, "invalid parameter passed"},
    };
    for (const auto& [values, text] : refused) {
        EXPECT_FALSE(setGateways(values));
        EXPECT_EQ(error, text);
    }
    // Both addresses are well-formed, but the platform refuses the second one.
    tarix::fail("ipAdmAddrValid", -1);
    EXPECT_FALSE(setGateways({"2001:db8::1", "192.0.2.7"}));
    EXPECT_EQ(error, "Could not set Gateway IP address : Bad IP Address: 192.0.2.7\n");
    EXPECT_EQ(gateways(), (Texts{"192.0.2.9", "2001:db8::ff"}));

    EXPECT_TRUE(setGateways({""}));
    EXPECT_EQ(gateways(), Texts{});
}

TEST_F(FixedPortAddressTest, DhcpKeepsItsAddresses)
{
    EXPECT_TRUE(setGateways({"192.0.2.1", "2001:db8::ff"}));
    table.flags |= ipAdmAddrTable::DHCP;
    EXPECT_TRUE(setGateways({}));
    EXPECT_EQ(error, "Since DHCP is enabled, IPv4 gateway will not be cleared");
    EXPECT_EQ(gateways(), Texts{"192.0.2.1"});
    EXPECT_TRUE(setAddresses({"192.0.2.77", "2001:db8::1/64"}));
    EXPECT_EQ(error, "Since DHCP is enabled, IPv4 address passed will not be configured");
    EXPECT_EQ(addresses(), (Texts{"192.0.2.20", "2001:db8::1/64"}));
    const auto setMask = [&](auto& set) { return mox_set_subnet_mask(set, table); };
    EXPECT_FALSE(set(textProperty, {"255.0.0.0"}, setMask));
    EXPECT_EQ(error, "Since DHCP is enabled, subnet mask passed will not be configured");

    const auto ofOrigin = [&](uint32_t origins) {
        return get(mapsProperty, [&](auto& get) { mox_get_ip_address_ex(get, table, {}, origins); });
    };
    EXPECT_EQ(ofOrigin(STATIC_ADDRESSES), Texts{"ip-address 2001:db8::1/64"});
    EXPECT_EQ(ofOrigin(STATEFUL_ADDRESSES), Texts{"ip-address 192.0.2.20"});
    const auto gateway = [&](auto& get) { mox_get_gateway_ex(get, table, DHCP_IPV4); };
    EXPECT_EQ(get(textProperty, gateway), Texts{"192.0.2.1"});
    EXPECT_EQ(get(mapsProperty, gateway), Texts{"ip-gateway 192.0.2.1"});
}

TEST_F(FixedPortAddressTest, AddressListIsReplacedWholeOrNotAtAll)
{
    EXPECT_TRUE(replaceList({"2001:db8::1/64", "192.0.2.50", "2001:db8::2/64"}));
    EXPECT_EQ(addresses(), (Texts{"192.0.2.50", "2001:db8::1/64", "2001:db8::2/64"}));

    EXPECT_FALSE(replaceList({"192.0.2.51", "garbage"}));
    EXPECT_EQ(error, "invalid parameter passed");
    EXPECT_FALSE(replaceList({"192.0.2.51", "192.0.2.52"}));
    EXPECT_EQ(error, "Could not find IP address slot to store");
    EXPECT_FALSE(replaceList({}));
    EXPECT_EQ(error, "invalid parameter passed");
    EXPECT_EQ(addresses(), (Texts{"192.0.2.50", "2001:db8::1/64", "2001:db8::2/64"}));

    EXPECT_TRUE(replaceList({"192.0.2.50"})); // all others are removed
    EXPECT_EQ(addresses(), Texts{"192.0.2.50"});
}

TEST_F(FixedPortAddressTest, WhatIsNotThereIsReportedOrLeftOut)
{
    EXPECT_EQ(get(textsProperty, [&](auto& get) { mox_get_gateway(get, table, 7); }), Texts{});
    EXPECT_EQ(error, "Could not get Gateway list");
    EXPECT_EQ(get(textsProperty, [&](auto& get) { mox_get_ipv6_address_info(get, table, Ipv6Info::States); }), Texts{});
    EXPECT_EQ(error, "Could not get address list");
    EXPECT_EQ(get(textProperty, [&](auto& get) { mox_get_ipfc_address(get, table, 0); }), Texts{});
    EXPECT_EQ(error, "");
}

TEST_F(FixedPortAddressTest, TheIpfcMaskNeedsAnAddress)
{
    const auto address = [&](auto& set) { return mox_set_ipfc_address(set, table, 0); };
    const auto mask = [&](auto& set) { return mox_set_ipfc_subnet_mask(set, table, 0); };
    EXPECT_FALSE(set(textProperty, {"255.255.0.0"}, mask));
    EXPECT_EQ(error, "A valid IPFC address is not configured");
    EXPECT_FALSE(set(textProperty, {"2001:db8::1"}, address));
    EXPECT_EQ(error, "A valid IPv4 address should be specified");
    EXPECT_TRUE(set(textProperty, {"198.51.100.5"}, address));
    EXPECT_TRUE(set(textProperty, {"255.255.0.0"}, mask));
    EXPECT_EQ(get(textProperty, [&](auto& get) { mox_get_ipfc_address(get, table, 0); }), Texts{"198.51.100.5"});
    EXPECT_EQ(get(textProperty, [&](auto& get) { mox_get_ipfc_subnet_mask(get, table, 0); }), Texts{"255.255.0.0"});
    EXPECT_FALSE(set(textProperty, {}, mask));
    EXPECT_EQ(error, "Null string passed for setting subnet mask");
    EXPECT_TRUE(set(textProperty, {""}, address));
}

TEST_F(ChassisAddressTest, BothProcessorsTakeGatewayAndMask)
{
    EXPECT_TRUE(setGateways({"192.0.2.9"}));
    EXPECT_EQ(gateways(0), Texts{"192.0.2.9"});
    EXPECT_EQ(gateways(1), Texts{"192.0.2.9"});

    EXPECT_TRUE(set(textProperty, {"255.255.0.0"}, [&](auto& set) { return mox_set_subnet_mask(set, table); }));
    for (const auto& slot : table.local) {
        if (slot.id.interface == IPADM_ETHERNET && slot.id.family == AF_INET) {
            EXPECT_EQ(slot.prefix, slot.id.ownerKind == IPADM_BLADE ? 0 : 16);
        }
    }
}

TEST_F(ChassisAddressTest, BladesHaveInterfacesAndAGatewayOfTheirOwn)
{
    ASSERT_EQ(getIPAddresses(table), 0);
    const auto last = static_cast<int32_t>(table.local.size()) - 1;
    EXPECT_EQ(get_local_ifidx(table, {IPADM_BLADE, 3}), last - 1);
    EXPECT_EQ(get_local_ifidx(table, {IPADM_BLADE, 3}, 1), last);
    EXPECT_EQ(get_local_ifidx(table, {IPADM_BLADE, 4}), -1);
    EXPECT_EQ(get_local_ifidx(table, {}), 0);

    EXPECT_EQ(getGWIPStr(table, 3), "0.0.0.0");
    EXPECT_EQ(getGWIPStr(table, 0), std::nullopt); // this one belongs to a CP
    EXPECT_TRUE(setGwIP(table, "192.0.2.7", 3).changed);
    EXPECT_FALSE(setGwIP(table, "192.0.2.7", 3).changed);
    EXPECT_EQ(getGWIPStr(table, 3), "192.0.2.7");
    EXPECT_EQ(setGwIP(table, "192.0.2.7", 4).refusal, "Invalid Gateway specified: 192.0.2.7\n");
    EXPECT_TRUE(setGwIP(table, "0.0.0.0", 3).changed);
}

TEST_F(ChassisAddressTest, ProcessorsListTheirAddressesAndGateways)
{
    const auto ofProcessor = [](auto& get) { EXPECT_EQ(mox_get_CpIpAddress(get, 1), 0); };
    const auto gatewayList = [&](auto& get) { mox_get_gateway_list(get, table, 0); };
    EXPECT_EQ(get(textProperty, ofProcessor), Texts{"255.255.255.0"});
    EXPECT_TRUE(set(mapsProperty, {"192.0.2.22", "2001:db8::1/64"}, [&](auto& set) {
        return mox_set_ip_address_ex(set, table, {IPADM_CP, 1});
    }));
    setIPAddresses(table);
    EXPECT_EQ(get(mapsProperty, ofProcessor), (Texts{"ip-address 192.0.2.22", "ip-address 2001:db8::1/64"}));
    tarix::fail("ipAdmIpAddrGet", -7);
    EXPECT_EQ(get(mapsProperty, ofProcessor), Texts{"ip-address 2001:db8::1/64"});

    EXPECT_TRUE(setGateways({"192.0.2.1", "2001:db8::ff"}));
    EXPECT_EQ(get(mapsProperty, gatewayList), (Texts{"ip-gateway 192.0.2.1", "ip-gateway 2001:db8::ff"}));
    for (auto& slot : table.local)
        slot.flags |= slot.id.family == AF_INET6 ? uint32_t{IPADM_NO_ADDRESS} : 0;
    EXPECT_EQ(get(mapsProperty, gatewayList), Texts{"ip-gateway 192.0.2.1"}); // IPv6 is not in use
    table.gateways.clear();
    EXPECT_EQ(get(mapsProperty, gatewayList), Texts{});
    EXPECT_EQ(error, "could not get gateway list");
}

TEST_F(ChassisAddressTest, AnAddressThatCannotBeReadIsNotAvailable)
{
    const auto address = [&](int32_t cp) {
        return get(textProperty, [&](auto& get) { mox_get_linklocal_address(get, cp); });
    };
    tarix::installCommand("/sbin/ip", "[ \"$6\" = eth0 ] && echo '2: eth0    inet6 fe80::1/64 scope link \\ valid'");
    tarix::installCommand("/usr/bin/rsh", "echo '2: bond0    inet6 fe80::2/64 scope link'");
    EXPECT_EQ(address(0), Texts{"fe80::1/64"});
    EXPECT_EQ(address(1), Texts{"fe80::2/64"});
    tarix::installCommand("/sbin/ip", "exit 1");
    EXPECT_EQ(address(0), Texts{"NOT available"});
    tarix::installCommand("/usr/bin/rsh", "echo '/usr/bin/rsh: no route'");
    EXPECT_EQ(address(1), Texts{"NOT available"});
}

} // namespace
} // namespace mox::test
