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

TEST_F(GigePortsTest, ListsThePortsOfTheSwitch)
{
    tarix::moveGePort(1, 1);
    tarix::model().records.gePorts[2].flags = 0;
    const auto ports = gigePorts();
    ASSERT_EQ(ports.size(), 16u);
    EXPECT_EQ(ports[1].slot, 3);
    EXPECT_EQ(ports[1].port, 3);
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

} // namespace
} // namespace mox
