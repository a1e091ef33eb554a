#include "platform/ports/ports.h"

#include <gtest/gtest.h>

#include "platform/ports/trunks.h"
#include "tarix/standin/control.h"
#include "tarix/standin/ports/trunks.h"
#include "tarix/standin/ports/media.h"
#include "tarix/switch.h"

namespace mox {
namespace {

using testing::Test;

std::vector<int32_t> portsOf(const std::vector<TrunkMember>& members)
{
    std::vector<int32_t> ports;
    for (const auto& member : members) {
        EXPECT_EQ(member.wwn, tarix::model().ports[member.port].wwn);
        ports.push_back(member.port);
    }
    return ports;
}

using Ports = std::vector<int32_t>;

class PortsTest : public Test {
protected:
    explicit PortsTest(tarix::Preset preset = tarix::Preset::FixedPort) { tarix::reset(preset); }

    static PortRecord& record(int port) { return tarix::model().records.ports[port]; }
    static Wwn wwn(int port) { return tarix::model().ports[port].wwn; }
};

class ChassisPortsTest : public PortsTest {
protected:
    ChassisPortsTest() : PortsTest(tarix::Preset::Chassis) {}
};

TEST_F(PortsTest, ListsThePortsThatMayBeUsed)
{
    record(5).attributes |= PortRecord::HIDDEN;
    record(6).flags &= ~PortRecord::VALID;
    const auto list = mox_GetFilteredPortList(nullptr, PORTS_USER);
    ASSERT_EQ(list.size(), 62u);
    EXPECT_EQ(list[4], wwn(4));
    EXPECT_EQ(list[5], wwn(7));

    EXPECT_TRUE(isUserPort(7));
    for (const int port : {-1, 5, 6, 64, 1800, 1 << 30})
        EXPECT_FALSE(isUserPort(port)) << port;
}

TEST_F(ChassisPortsTest, SeesThePortsOfItsLogicalSwitch)
{
    setMySwitch(3);
    EXPECT_EQ(mox_GetFilteredPortList(nullptr, PORTS_USER).size(), 16u);
    EXPECT_EQ(mox_GetTrunkMaster(0), wwn(64));
    EXPECT_FALSE(isUserPort(0));

    // If the process has not mapped the records itself, it reads them through the switch's instance.
    chassis_mmap_info = nullptr;
    EXPECT_TRUE(isUserPort(64));
    setMySwitch(0);
    EXPECT_TRUE(isUserPort(0));
}

TEST_F(PortsTest, FindsIslTrunksByTheirPlace)
{
    EXPECT_EQ(mox_GetTrunkList(), Ports{0});
    EXPECT_EQ(mox_GetTrunkMaster(0), wwn(16));
    EXPECT_EQ(portsOf(mox_GetTrunkMembers(0).value()), (Ports{16, 17}));
    EXPECT_EQ(mox_GetTrunkMaster(1), std::nullopt);
    EXPECT_FALSE(mox_GetTrunkMembers(1));
    EXPECT_FALSE(mox_GetTrunkMembers(-1));

    for (int port = 40; port < 50; ++port)
        tarix::model().ports[port].trunkMaster = 16;
    EXPECT_EQ(mox_GetTrunkMembers(0)->size(), 8u);

    tarix::fail("fportGetTInfo", -1);
    EXPECT_FALSE(mox_GetTrunkMembers(0));
}

TEST_F(PortsTest, NumbersAllTrunksAlike)
{
    tarix::formTrunkArea(8, {8, 9, 10});
    tarix::formTrunkArea(32, {32, 33});
    EXPECT_EQ(mox_GetUnifiedTrunkList(), (Ports{0, 1, 2}));
    EXPECT_EQ(mox_GetUnifiedTrunkMaster(0), wwn(8));
    EXPECT_EQ(mox_GetUnifiedTrunkMaster(1), wwn(16));
    EXPECT_EQ(mox_GetFPortTrunkList(), (Ports{8, 32}));

    // When a master is left out of the list, the numbers of the others change.
    tarix::model().ports[8].loopback = true;
    EXPECT_EQ(mox_GetUnifiedTrunkList(), (Ports{0, 1}));
    EXPECT_EQ(mox_GetUnifiedTrunkMaster(0), wwn(16));
    EXPECT_EQ(mox_GetUnifiedTrunkMaster(1), wwn(32));
}

TEST_F(PortsTest, ReadsTrunkAreas)
{
    constexpr int logicalPort = 60;
    tarix::formTrunkArea(32, {32, 33, 34, 35}, logicalPort);
    tarix::currentSwitch()->part<tarix::Trunks>().areas[36] = {{36, 37}, -1};
    EXPECT_EQ(mox_GetTrunkAreaList(), (Ports{32, 36}));
    EXPECT_EQ(portsOf(mox_GetFPortTrunkMembers(32).value()), (Ports{32, 33, 34, 35}));
    EXPECT_FALSE(mox_GetFPortTrunkMembers(33));
    EXPECT_EQ(getLgcPWWNforTAEnabledPort(33), wwn(logicalPort));
    EXPECT_EQ(getLgcPWWNforTAEnabledPort(36), std::nullopt);

    EXPECT_EQ(mox_GetFPortTrunkList(), Ports{32});

    EXPECT_EQ(getPortBM(0), 0u);
    EXPECT_EQ(getPortBM(32), 1u);
    auto& types = tarix::currentSwitch()->ports.fc;
    types[32] = types[33] = PortMap::MEMBER | PortMap::F_TRUNK;
    EXPECT_EQ(getPortBM(32), 7u);
    EXPECT_EQ(getPortBM(33), 3u);
}

TEST_F(PortsTest, ReadsTheTrunksOfAnAccessGateway)
{
    for (const int port : {1, 2, 3}) {
        tarix::model().ports[port].configuration[0] = PORT_G_LOCKED | PORT_E_DISABLED;
        tarix::model().ports[port].trunkMaster = 1;
    }
    record(3).attributes |= PortRecord::HIDDEN;
    // 255 is a port number and also means "no master".
    auto& current = tarix::model().records.switches[0];
    current.userPorts = current.portRecords = 256;
    tarix::currentSwitch()->ports.fc[255] = PortMap::MEMBER;
    EXPECT_EQ(mox_GetNPortTrunkList(), Ports{1});
    EXPECT_TRUE(mox_GetNPortTrunkMembers(255).empty());
    EXPECT_EQ(portsOf(mox_GetNPortTrunkMembers(1)), (Ports{1, 2}));
    EXPECT_TRUE(mox_GetNPortTrunkMembers(2).empty());
}

TEST_F(PortsTest, NamesMediaAndAddresses)
{
    EXPECT_EQ(getPortMod(0), "sw");
    EXPECT_EQ(getPortMod(63), "--");
    tarix::model().ports[0].part<tarix::MediaSlot>()->type = "idlw";
    EXPECT_EQ(getPortMod(0), "lw");
    tarix::fail("gbicSerialId", 0);
    EXPECT_EQ(getPortMod(0), "idlw");
    record(0).kind |= PortRecord::LOGICAL;
    EXPECT_EQ(getPortMod(0), "--");

    EXPECT_EQ(portaddress_fromareaid(3), "010300");
    EXPECT_EQ(portaddress_fromareaid(200), std::nullopt);
}

TEST_F(PortsTest, TellsSimPorts)
{
    tarix::model().ports[0].configuration[1] = tarix::model().ports[40].configuration[1] = PORT_SIM;
    EXPECT_TRUE(portCfgBmIsSIMPortOnline(0));
    EXPECT_TRUE(portCfgBmIsSIMPort(40));
    EXPECT_FALSE(portCfgBmIsSIMPortOnline(40));
    EXPECT_FALSE(portCfgBmIsSIMPort(1));
    EXPECT_FALSE(portCfgBmIsSIMPort(1800));
}

} // namespace
} // namespace mox
