#include "platform/ports/gige_ports.h"

#include <gtest/gtest.h>

#include "tarix/standin/control.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/port.h"

namespace mox {
namespace {

class GigePortsTest : public testing::Test {
protected:
    GigePortsTest() { tarix::reset(tarix::Preset::Chassis); }
};

TEST_F(GigePortsTest, VisitsThePortsOfTheSwitch)
{
    tarix::moveGePort(1, 1);
    tarix::model().records.gePorts[2].flags = 0;
    std::vector<int32_t> seen;
    const auto all = for_each_GigE_port([&](const GigePort& port) {
        EXPECT_EQ(port.slot, 3);
        seen.push_back(port.port);
        return success();
    });
    EXPECT_EQ(all.visited, 16);
    EXPECT_EQ(seen[1], 3);

    seen.clear();
    const auto some = for_each_GigE_port([&](const GigePort& port) {
        seen.push_back(port.index);
        return seen.size() == 3 ? failure(MOX_FAILED, "third") : success();
    });
    EXPECT_EQ(some.result.code, MOX_FAILED);
    EXPECT_EQ(some.visited, 2);
    EXPECT_EQ(for_each_GigE_port(nullptr).visited, 0);
}

TEST_F(GigePortsTest, FindsPortsForTunnels)
{
    for (const int port : {4, 9})
        tarix::model().gePorts[port].capabilities[0] = GE_EXTENSION;
    EXPECT_EQ(getNextGigePort(-1), 4);
    EXPECT_EQ(getNextGigePort(4), 9);
    EXPECT_EQ(getNextGigePort(9), -1);
}

TEST_F(GigePortsTest, NamesPorts)
{
    const uint32_t tenGigabits[] = {GE_10G, 0};
    tarix::model().part<tarix::Inventory>().units[{1, 2}].bladeType = 75 << 8;
    EXPECT_EQ(getGigePortname(2, 12, tenGigabits), "xge2");
    EXPECT_EQ(getGigePortname(2, 12, nullptr), "ge12");
    EXPECT_EQ(getGigePortname(3, 12, tenGigabits), "ge12");
    EXPECT_EQ(getGigePortname(30, 12, tenGigabits), "ge12");
}

TEST_F(GigePortsTest, TellsTheKindsApart)
{
    EXPECT_EQ(get_esm_port_type_from_slot_port(3, 18), ESM_LAN_PORT);
    tarix::model().part<tarix::Extension>().lanPorts.clear();
    for (const int port : {14, 15})
        tarix::model().gePorts[port].kind = ESM_LAN_PORT;
    for (const int port : {16, 17})
        tarix::model().gePorts[port].kind = ESM_XGE_PORT;
    EXPECT_EQ(get_esm_port_type_from_slot_port(3, 13), ESM_GE_PORT);
    EXPECT_EQ(get_esm_port_type_from_slot_port(3, 14), ESM_LAN_PORT);
    EXPECT_EQ(get_esm_port_type_from_slot_port(3, 17), ESM_XGE_PORT);
    EXPECT_EQ(get_esm_port_type_from_slot_port(1, 17), ESM_GE_PORT);
}

TEST_F(GigePortsTest, RefusesUnknownManagementInterfaces)
{
    for (const int interface : {-1, 2, 4}) {
        EXPECT_EQ(mox_getEthernetPortLinkState(interface), std::nullopt);
        EXPECT_EQ(mox_getEthernetPortLinkSpeed(interface), std::nullopt);
    }
}

} // namespace
} // namespace mox
