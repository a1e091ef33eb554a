#include <gtest/gtest.h>

#include <mox/fcr.h>
#include <mox/records.h>

#include "tarix/standin/control.h"
#include "tarix/esm.h"
#include "tarix/isw.h"
#include "tarix/standin/model.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/fcr/router.h"

namespace {

TEST(PortCaches, ExPortsAreFetchedOnceAndReleased)
{
    tarix::reset();
    auto& router = tarix::model().part<tarix::RouterService>().emplace();
    router.exPorts[5].edgeFabricId = 20;
    ExPortConfig config{};
    mox_uninit_isw_port_details();
    EXPECT_EQ(mox_get_isw_port_details(5, &config), 0);
    EXPECT_EQ(config.edgeFabricId, 20);

    router.exPorts[5].edgeFabricId = 21;
    EXPECT_EQ(mox_get_isw_port_details(5, &config), 0);
    EXPECT_EQ(config.edgeFabricId, 20);
    EXPECT_EQ(mox_init_cache_isw_port_details(), 0);
    EXPECT_EQ(mox_get_isw_port_details(5, &config), 0);
    EXPECT_EQ(config.edgeFabricId, 21);
    EXPECT_EQ(mox_get_isw_port_details(6, &config), 0);
    EXPECT_EQ(config.edgeFabricId, 0);
    EXPECT_EQ(mox_get_isw_port_details(5, nullptr), -1);
    ASSERT_EQ(mox_ex_entries, 1);
    EXPECT_EQ(mox_ex_cfg_groups[0].port, 5);

    mox_uninit_isw_port_details();
    EXPECT_EQ(mox_ex_entries, -1);
    config.edgeFabricId = 3;
    tarix::fail("isw_get_ex_ports", -22);
    EXPECT_EQ(mox_get_isw_port_details(5, &config), -22);
    EXPECT_EQ(mox_fcr_err, -22);
    EXPECT_EQ(config.edgeFabricId, 3);
    EXPECT_EQ(mox_get_isw_port_details(5, &config), 0);
    mox_uninit_isw_port_details();
}

TEST(PortCaches, PortsOfAnotherKindHaveNoGeSettings)
{
    tarix::reset();
    EsmPortConfig config{};
    mox_uninit_esm_portcfg();
    tarix::model().part<tarix::Extension>().ports.clear();
    EXPECT_EQ(mox_get_esm_portcfg(40, &config), -1);
    tarix::model().part<tarix::Extension>().ports = {
        {.port = 40, .kind = 2, .speed = 3}, {.port = 41, .kind = 1, .speed = 9}, {.port = 42, .kind = 2, .speed = 8}};
    EXPECT_EQ(mox_init_esm_portcfg(), 0);
    EXPECT_EQ(mox_get_esm_portcfg(42, &config), 0);
    EXPECT_EQ(config.speed, 8);
    EXPECT_EQ(mox_get_esm_portcfg(41, &config), 0); // this port is of another kind
    EXPECT_EQ(config.speed, 0);
    mox_uninit_esm_portcfg();
}

} // namespace
