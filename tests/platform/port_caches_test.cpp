#include <gtest/gtest.h>

#include <mox/fcr.h>
#include <mox/records.h>

#include "platform/switch/configuration.h"
#include "platform/switch/remote_support.h"
#include "tarix/standin/control.h"
#include "tarix/esm.h"
#include "tarix/isw.h"
#include "tarix/standin/model.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/fcr/router.h"

using namespace mox;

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
    tarix::model().part<tarix::Extension>().ports = {{40, 2, 3}, {41, 1, 9}, {42, 2, 8}};
    EXPECT_EQ(mox_init_esm_portcfg(), 0);
    EXPECT_EQ(mox_get_esm_portcfg(42, &config), 0);
    EXPECT_EQ(config.speed, 8);
    EXPECT_EQ(mox_get_esm_portcfg(41, &config), 0); // this port is of another kind
    EXPECT_EQ(config.speed, 0);
    mox_uninit_esm_portcfg();
}

TEST(RemoteSupport, SettingsAreStoredAndCommitted)
{
    tarix::reset();
    EXPECT_EQ(getReportInterval(), 15);
    EXPECT_EQ(setReportInterval(30), 0);
    EXPECT_EQ(getReportInterval(), 30);
    EXPECT_EQ(setDeviceKey("k-1"), 0);
    const MOX_SupportServer server{8443, "192.0.2.7", "M-12", "SN5"};
    EXPECT_EQ(setscgconfig(&server), 0);
    const auto& committed = tarix::currentSwitch()->committedConfig;
    EXPECT_EQ(std::get<std::string>(committed.at("mox.rmsv.devicekey")), "k-1");
    EXPECT_EQ(std::get<int32_t>(committed.at("mox.rmsv.serverport")), 8443);
    EXPECT_EQ(configText("mox.rmsv.serverip") + configText("mox.rmsv.model") + configText("mox.rmsv.serial"),
              "192.0.2.7M-12SN5");
    EXPECT_EQ(tarix::journal(tarix::Event::Committed).size(), 3u);

    testing::internal::CaptureStdout();
    tarix::fail("configSet", -1);
    EXPECT_EQ(setscgconfig(&server), -1);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "ConfigSet failed for mox.rmsv.serverip\n");
    EXPECT_EQ(tarix::journal(tarix::Event::Committed).size(), 3u);
    tarix::fail("configUpdate", -1);
    EXPECT_EQ(setReportInterval(5), -1);
}

} // namespace
