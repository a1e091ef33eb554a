// What follows a port into another logical switch, and what it leaves behind.
#include "platform/big_endian.h"
#include "tarix/fclag.h"
#include "tarix/ficu_cup.h"
#include "tarix/lacp.h"
#include "tarix/ls_mgr.h"
#include "tarix/name_server.h"
#include "tarix/port_state.h"
#include "tarix/standin/control.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/ports/trunks.h"
#include "tarix/switch.h"
#include "tarix/trunk.h"

namespace tarix {
namespace {

class MovedPorts : public testing::Test {
protected:
    MovedPorts() { reset(Preset::Chassis); }

    void move(std::initializer_list<int> ports, int to, bool ge = false)
    {
        MOX_LsPortSet set{};
        for (const int port : ports)
            set.port[port] = MOX_LsPortSet::MEMBER;
        MOX_LsStatus status{};
        EXPECT_EQ(ge ? ls_mgr_ge_config_change(&set, to, &status) : ls_mgr_fc_config_change(&set, to, &status, 0), 0);
    }

    // The addresses of the name server's own devices in a logical switch.
    static std::set<uint32_t> devicesOf(int logicalSwitch)
    {
        setMySwitch(logicalSwitch);
        std::set<uint32_t> addresses;
        for (const Device& device : currentFabric().devices)
            if (device.port >= 0 && isLoggedIn(device))
                addresses.insert(device.portId);
        setMySwitch(0);
        return addresses;
    }
};

TEST_F(MovedPorts, ADeviceLogsInWhereItsPortIs)
{
    const auto before = devicesOf(0);
    move({0}, 1);
    EXPECT_EQ(model().records.ports[0].state, PortRecord::ONLINE);
    EXPECT_TRUE(devicesOf(1).contains(0x0b0000));
    EXPECT_EQ(devicesOf(0).size(), before.size() - 1);
    EXPECT_EQ(findSwitch(1)->part<Fabric>().hbas.back().id, findSwitch(1)->part<Fabric>().devices.back().portWwn);

    setSwitchEnabled(*findSwitch(2), false);
    move({0}, 2);
    EXPECT_EQ(model().records.ports[0].state, PortRecord::OFFLINE);
    move({0}, 0);
    EXPECT_EQ(devicesOf(0), before);
}

TEST_F(MovedPorts, ATrunkIsFormedOfThePortsThatAreTogether)
{
    const auto& ports = model().ports;
    const auto reaches = [](int logicalSwitch) {
        const auto& switches = findSwitch(logicalSwitch)->part<Fabric>().switches;
        return switches.contains(2);
    };
    move({8}, 1);
    EXPECT_EQ(ports.at(9).trunkMaster, 9);
    EXPECT_EQ(ports.at(8).trunkMaster, 8);
    EXPECT_TRUE(reaches(0) && reaches(1));
    move({9}, 1);
    EXPECT_EQ(ports.at(9).trunkMaster, 8);
    EXPECT_TRUE(reaches(1) && !reaches(0));
    setMySwitch(1);
    EXPECT_EQ(portsTo(*findDomain(2)), (std::vector{8, 9}));
    EXPECT_TRUE(std::ranges::any_of(currentFabric().devices, [](const auto& one) { return one.portId >> 16 == 2; }));
    move({8, 9}, 0);
    EXPECT_EQ(ports.at(9).trunkMaster, 8);
    EXPECT_TRUE(reaches(0) && !reaches(1));
}

TEST_F(MovedPorts, ATrunkAreaBelongsToItsSwitch)
{
    TrunkAreaNotice error{}, warning{};
    const auto enable = [&](int index, std::vector<int32_t> ports) {
        return fswitchTrunkArea({}, index, ports.data(), int(ports.size()), TRUNK_AREA_ENABLE, &error, &warning, 0);
    };
    move({26, 27, 31}, 2);
    EXPECT_EQ(getTrunkAreaFromPort(31), -1);
    EXPECT_EQ(getTrunkAreaFromPort(30), 30);
    setMySwitch(2);
    EXPECT_NE(enable(30, {31}), 0); // the area 30 of the other switch
    EXPECT_EQ(enable(31, {26, 31}), 0);
    EXPECT_EQ(getTrunkAreaFromPort(26), 31);
    setMySwitch(1);
    EXPECT_EQ(getTrunkAreaFromPort(30), 30);
    setMySwitch(0);
}

TEST_F(MovedPorts, APortLeavesTheLagsOfItsOldSwitch)
{
    addFcLag("backup", {"1/4", "1/5"});
    move({4, 10}, 1);
    EXPECT_EQ(findSwitch(0)->part<FcLags>().byName.at("backup").members[0], "");
    EXPECT_EQ(findSwitch(0)->committedConfig.at("fclagd.numberof.port.configured.infclag.0"), ConfigValue(2));
    EXPECT_FALSE(findChannel("servers")->members.contains("1/10"));
    EXPECT_TRUE(findChannel("servers")->members.contains("1/11"));
    move({16}, 1, true);
    EXPECT_FALSE(findChannel("lan-uplink")->members.contains("3/16"));

    auto& channels = model().part<EthernetInterfaces>().channels;
    channels["other"].logicalSwitch = 1;
    deleteSwitch(1);
    EXPECT_FALSE(channels.contains("other"));
    EXPECT_TRUE(channels.contains("servers"));
}

TEST_F(MovedPorts, LogicalPathsFollowTheDomainIdOfTheirSwitch)
{
    LogicalSwitch& mainframe = *findSwitch(2);
    setSwitchEnabled(mainframe, false);
    mainframe.config["fabric.domain"] = 0x21;
    setSwitchEnabled(mainframe, true);
    const auto paths = [] {
        uint32_t length = 0;
        void* table = nullptr;
        setMySwitch(2);
        EXPECT_EQ(ficu_lp_info_get_ipc_call({}, &length, &table), 0);
        setMySwitch(0);
        const std::string bytes(static_cast<char*>(table), length);
        free(table);
        return std::pair(mox::RecordReader(bytes).at(8).u32(), mox::RecordReader(bytes).at(60).u32());
    };
    EXPECT_EQ(paths(), std::pair(3u, 0x213000u));
    move({48}, 1);
    EXPECT_EQ(paths().first, 0u);
}

TEST_F(MovedPorts, AnFcoePortStaysOne)
{
    movePort(2, 0); // where it is
    EXPECT_TRUE(fportFcoEPort(SwitchHandle(0), 2));
    move({2}, 1);
    EXPECT_TRUE(fportFcoEPort(SwitchHandle(1), 2));
}

TEST_F(MovedPorts, ANewSwitchHasItsSettings)
{
    MOX_LsStatus status{};
    ASSERT_EQ(ls_mgr_create_switch(30, 0, 0, &status, 1), 0);
    const auto& made = *findSwitch(ls_mgr_get_ls_id(30));
    for (const auto& [key, value] : findSwitch(1)->config)
        EXPECT_TRUE(made.config.contains(key)) << key;
    EXPECT_EQ(made.config, made.committedConfig);
}

} // namespace
} // namespace tarix
