#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/ports/settings.h"
#include "tests/providers/operations/diagnostics/diagnostics_test.h"

namespace mox::test {
namespace {

class PortMethods : public DiagnosticsTest {
protected:
    using DiagnosticsTest::DiagnosticsTest;

    std::string operate(const std::string& port, const std::string& type)
    {
        return call("PortOperation", {{{"PortName", port}, {"PortOperationType", type}}});
    }
    std::string decommission(const std::string& port, const std::string& type)
    {
        return call("PortDecommission", {{{"PortName", port}, {"PortDecommissionType", type}}});
    }
};

class ChassisPortMethods : public PortMethods {
protected:
    ChassisPortMethods() : PortMethods(tarix::Preset::Chassis) {}
};

std::optional<int> addressOf(int port)
{
    return tarix::model().ports.at(port).part<tarix::PortBinding>().address;
}

bool isOnline(int port)
{
    return tarix::model().records.ports[port].state == PortRecord::ONLINE;
}

TEST_F(PortMethods, AddressesAreBoundAndUnbound)
{
    const auto bind = [&](const std::string& port, const std::string& address) {
        return call("PortOperation", {{{"PortName", port},
                                       {"PortOperationType", "port-address-bind"},
                                       {"AutoBind", "0"},
                                       {"UserPortAddress", address}}});
    };
    EXPECT_EQ(bind("0/30", "0X5A00"), "");
    EXPECT_EQ(addressOf(30), 0x5a00);

    const char* wrongForm = "userportaddress should be of this format 0x5A29, port:0/31";
    const char* cases[][3] = {
        {"0/31", "0x5a00", "The address is taken. The area is assigned to port 0/30"},
        {"0/31", "5A29", wrongForm},
        {"0/31", "0x5G29", wrongForm},
        {"0/31", "005A29", "userportaddress should have hex value preceeded by 0x, port:0/31"},
        {"31", "0x5b00", "Incorrect slot port format, port:31"},
        {"0/99", "0x5b00", "Invalid port number, port:0/99"},
    };
    for (const auto& [port, address, error] : cases)
        EXPECT_EQ(bind(port, address), error);
    EXPECT_EQ(addressOf(31), std::nullopt);

    session.flags = 0;
    EXPECT_EQ(operate("0/30", "port-address-unbind"), "");
    EXPECT_EQ(addressOf(30), std::nullopt);
}

TEST_F(PortMethods, OnlyFailedPortsAreAnswered)
{
    session.flags = 0;
    EXPECT_EQ(call("PortOperation", {{{"PortName", "0/1"}, {"PortOperationType", "Port-Reset-Statistics"}},
                                     {{"PortName", "0/2"}, {"PortOperationType", "port-reset-statistics"}},
                                     {{"PortOperationType", "port-reset-statistics"}}}),
              "Invalid operation type enum value used: Port-Reset-Statistics; Missing property name");
    EXPECT_EQ(answers.size(), 2u);
    const auto& ports = tarix::model().records.ports;
    EXPECT_NE(ports[0].counters.txFrames, 0u);
    EXPECT_NE(ports[1].counters.txFrames, 0u);
    EXPECT_EQ(ports[2].counters.txFrames, 0u);

    tarix::fail("fport64ClearErrs", -2);
    EXPECT_EQ(operate("0/2", "port-reset-statistics"), "PortName: Failed to reset port error counters");
}

TEST_F(ChassisPortMethods, SlotsAndGePortsAreChecked)
{
    session.flags = 0;
    const char* type = "extension-ge-port-reset-statistics";
    EXPECT_EQ(operate("3/1", type), "");
    EXPECT_EQ(operate("2/4", type),
              "object: Operation not permitted on CP blades; Incorrect value for slot, port: 2/4");
    tarix::fail("portClrStatsAudit", -4);
    EXPECT_EQ(operate("3/1", type), "GE Port 3/1 reset statistics failed: -4.");
    tarix::moveGePort(1, 1);
    EXPECT_EQ(operate("3/1", type), "Invalid port:3/1, Port not present on this LS");
}

TEST_F(PortMethods, NothingIsDecommissionedUnlessAllIsValid)
{
    session.flags = 0;
    EXPECT_EQ(call("PortDecommission", {{{"PortName", "0/5"}, {"PortDecommissionType", "port"}},
                                        {{"PortDecommissionType", "port"}},
                                        {{"PortName", "0/6"}}}),
              "port, , port -2/-2: Invalid port provided; , 0/6, port 0/6: Invalid decommissioning type");
    EXPECT_TRUE(isOnline(0) && isOnline(5) && isOnline(6));
}

TEST_F(PortMethods, DecommissionedPortsReadAsDisabled)
{
    EXPECT_EQ(decommission("0/5", "port"), "");
    EXPECT_VALUES(read("SwitchFCPort", {{"SlotPort", "0/5"}, {"EnabledStateRest", ""}}), {"EnabledStateRest", "0"});

    session.flags = 0;
    EXPECT_EQ(call("PortDecommission", {{{"PortName", "0/6"}, {"PortDecommissionType", "qsfp-port"}},
                                        {{"PortName", "0/1"}, {"PortDecommissionType", "qsfp-port"}}}),
              "qsfp-port, 0/6, port 0/5: The port is not online");
    EXPECT_FALSE(isOnline(0) || isOnline(7));
}

TEST_F(ChassisPortMethods, AQsfpIsSharedWithNoOtherSwitch)
{
    auto& ports = tarix::model().records.ports;
    const auto isDisabled = [&](int port) { return (ports[port].flags & PortRecord::DISABLED) != 0; };
    tarix::movePort(3, 1);
    EXPECT_EQ(decommission("1/1", "qsfp-port"), "qsfp-port, 1/1, port 1/3: Port is not present in this LS");
    EXPECT_FALSE(isDisabled(1) || isDisabled(3));
    ports[3].flags &= ~PortRecord::VALID; // absent
    EXPECT_EQ(decommission("1/1", "qsfp-port"), "qsfp-port, 1/1, port 1/3: The port is not online");
    EXPECT_TRUE(isDisabled(1));
}

TEST_F(ChassisPortMethods, PortChannelStatisticsAreReset)
{
    const auto operate = [&](const std::string& name, const std::string& action) {
        return call("PortchannelOperations", {{{"poName", name}, {"Action", action}}});
    };
    EXPECT_EQ(operate("nothing", "reset-statistics"), "portchannel does not exists");
    EXPECT_EQ(operate(std::string(32, 'a'), "reset-statistics"), "portchannel name provided of Invalid length");
    EXPECT_EQ(operate("lan-uplink", "Reset-Statistics"), "Invalid action. Please use 'reset-statistics'");
    const auto& counters = tarix::model().part<tarix::EthernetInterfaces>().channels.at("lan-uplink").counters;
    EXPECT_NE(counters.crcErrors, 0u);
    session.flags = 0;
    EXPECT_EQ(operate("lan-uplink", "reset-statistics"), "");
    EXPECT_EQ(counters.crcErrors, 0u);
}

} // namespace
} // namespace mox::test
