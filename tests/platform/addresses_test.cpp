#include <gtest/gtest.h>

#include <string>

#include "platform/text/addresses.h"

using namespace mox;

TEST(Addresses, OnlyWholeAddressesAreValid)
{
    const std::string zeros(40, '0');
    const struct {
        std::string text;
        bool ipv4;
        bool ipv6;
        bool ipv6WithPrefix;
    } cases[] = {
        {"192.168.1.1", true, false, false},
        {"192.168.1.1.", true, false, false},
        {"192.168.010.1", true, false, false},
        {"192.168.1", false, false, false},
        {"192.168.1.", false, false, false},
        {"192.168.1.1..", false, false, false},
        {"192.168..1", false, false, false},
        {"192.168.1.256", false, false, false},
        {"192.168.1.4294967297", false, false, false},
        {"192.168.1.1a", false, false, false},
        {"192.168.1.+1", false, false, false},
        {"", false, false, false},
        {"fe80::1", false, true, false},
        {"fe80::1/64", false, true, true},
        {"fe80::1/129", false, false, false},
        {"fe80::1/6x", false, false, false},
        {"fe80::1/", false, false, false},
        {"::1", false, false, false},
        {"1:2:3:4:5:6:7:8", false, true, false},
        {"1:2:3:4:5:6:7:8:9", false, false, false},
        {"1::2::3", false, false, false},
        {zeros + "1::1", false, false, false},
    };
    for (const auto& [text, ipv4, ipv6, ipv6WithPrefix] : cases) {
        EXPECT_EQ(MOX_IsValidIPV4(text.c_str()), ipv4) << text;
        EXPECT_EQ(MOX_IsValidIPV6AddressPrefix(text.c_str(), 0), ipv6) << text;
        EXPECT_EQ(MOX_IsValidIPV6AddressPrefix(text.c_str(), 1), ipv6WithPrefix) << text;
        EXPECT_EQ(MOX_IsValidAddressPrefix(text.c_str()), ipv4 || ipv6WithPrefix) << text;
    }
    EXPECT_EQ(MOX_IsValidIPV4(nullptr), 0);
    EXPECT_EQ(MOX_IsValidAddress("127.0.0.1"), 0);
    EXPECT_NE(MOX_IsValidAddress("no such host"), 0);
}

TEST(Addresses, HostNamesHaveFourTo63CharactersAndNoBlank)
{
    for (const std::string& accepted : {std::string("host"), std::string("a\tbc"), std::string(63, 'h')})
        EXPECT_EQ(validateDNSName(accepted.c_str()), 0) << accepted;
    for (const std::string& refused : {std::string(), std::string("abc"), std::string("my host"), std::string(64, 'h')})
        EXPECT_EQ(validateDNSName(refused.c_str()), -1) << refused;
}

TEST(Addresses, AccessListAdmitsOnlyItsHosts)
{
    constexpr int32_t admitted = 0, refused = 1;
    const struct {
        const char* host;
        const char* client;
        int32_t result;
    } cases[] = {
        {"10.0.0.0", "10.1.2.3", admitted},
        {"10.1.2.3", "10.1.2.3", admitted},
        {"10.1.0.5", "10.1.2.3", refused},
        {"0.0.0.0", "10.1.2.3", admitted},
        {"0.0.0.0", "garbage", refused},
        {"255.255.255.255", "garbage", refused},
        {"garbage", "255.255.255.255", refused},
        {"10.0.0.0", "2001:db8::1", refused},
        {"2001:db8::", "10.1.2.3", refused},
        {"2001:db8::/64", "2001:db8::77:1", admitted},
        {"2001:db8::5/64", "2001:db8::77:1", admitted},
        {"2001:db8::/64", "2001:db8:0:1::1", refused},
        {"2001:db8::/33", "2001:db8:8000::1", refused},
        {"2001:db8::/33", "2001:db8:7fff::1", admitted},
        {"2001:db8::/0", "2001:db8::1", refused},
        {"2001:db8::/200", "2001:db8::1", refused},
        {"2001:db8::/257", "2001:db8::1", refused}, // must not be read as a length of 1
        {"2001:db8::/64", "2001:db8::x", refused},
        {"2001:db8::1", "2001:DB8:0::1", admitted},
        {"2001:db8::1", "2001:db8::2", refused},
        {"2001:db8::x", "2001:db8::2", -1},
    };
    for (const auto& [host, client, result] : cases)
        EXPECT_EQ(verify_ipaccess(host, client), result) << host << ' ' << client;
}
