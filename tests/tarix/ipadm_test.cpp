// The management addresses.
#include <gtest/gtest.h>

#include <algorithm>

#include "tarix/standin/control.h"
#include "tarix/ipadm.h"

using namespace tarix;

namespace {

// A table with memory for its entries, which callers have to provide.
struct Table : ipAdmAddrTable {
    Table()
        : ipAdmAddrTable{ipAdmLocalLimit, ids,      addresses,       prefixes, flagsOfLocal, ipAdmGatewayLimit,
                         gatewayIds,      gateways, flagsOfGateways, 0,        &area40,      &area44}
    {
    }
    Table(const Table&) = delete;

    int read()
    {
        const int status = ipAdmLocalAddrIdGet(localIds, &localCount) | ipAdmGwAddrIdGet(gwIds, &gwCount);
        return status ? status : ipAdmIpAddrGet(this);
    }

    ipAdmLocalAddrId ids[ipAdmLocalLimit];
    sockaddr_storage addresses[ipAdmLocalLimit];
    uint8_t prefixes[ipAdmLocalLimit];
    uint32_t flagsOfLocal[ipAdmLocalLimit];
    ipAdmGwAddrId gatewayIds[ipAdmGatewayLimit];
    sockaddr_storage gateways[ipAdmGatewayLimit];
    uint32_t flagsOfGateways[ipAdmGatewayLimit];
    Area40 area40{};
    Area44 area44{};
};

TEST(IpAdm, AChangedTableReadsBack)
{
    reset(Preset::Chassis);
    Table table;
    ASSERT_EQ(table.read(), 0);
    const auto* end = table.ids + table.localCount;
    const int slot = std::find_if(table.ids, const_cast<ipAdmLocalAddrId*>(end),
                                  [](const ipAdmLocalAddrId& id) {
                                      return id.ownerKind == IPADM_CP && id.owner == 1 && id.family == AF_INET;
                                  }) -
                     table.ids;
    ASSERT_LT(slot, table.localCount);
    EXPECT_EQ(table.prefixes[slot], 24);
    table.prefixes[slot] = 16;
    table.flags = ipAdmAddrTable::DHCP;
    EXPECT_EQ(ipAdmIpAddrSet(&table, 0, 0), 0);

    Table again;
    ASSERT_EQ(again.read(), 0);
    EXPECT_EQ(again.prefixes[slot], 16);
    EXPECT_EQ(again.flags, ipAdmAddrTable::DHCP);

    again.area44[0]++; // the switch wants it back as it was
    EXPECT_NE(ipAdmIpAddrSet(&again, 0, 0), 0);
    again.area44[0]--;
    again.localCount--;
    EXPECT_NE(ipAdmIpAddrSet(&again, 0, 0), 0);
    again.localCount = 2;
    EXPECT_NE(ipAdmLocalAddrIdGet(again.localIds, &again.localCount), 0);
}

TEST(IpAdm, MasksAreOnesThenZeros)
{
    const struct {
        const char* mask;
        int prefix; // -1: the mask is refused
    } cases[] = {{"0.0.0.0", 0},
                 {"255.255.240.0", 20},
                 {"255.255.255.255", 32},
                 {"255.0.255.0", -1},
                 {"0.255.255.255", -1},
                 {"255.255.256.0", -1},
                 {"24", -1},
                 {"", -1}};
    for (const auto& [mask, prefix] : cases) {
        uint8_t converted = 99;
        EXPECT_EQ(ipAdmMaskValid(mask, 0), prefix < 0 ? -1 : 0) << mask;
        EXPECT_EQ(ipAdmMaskToPrefix(mask, &converted), prefix < 0 ? -1 : 0) << mask;
        char text[16];
        if (prefix < 0)
            continue;
        EXPECT_EQ(converted, prefix);
        EXPECT_EQ(ipAdmPrefixToMask(converted, text, sizeof text), 0);
        EXPECT_STREQ(text, mask);
    }
}

} // namespace
