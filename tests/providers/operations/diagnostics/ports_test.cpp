#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/ports/settings.h"
#include "tests/providers/operations/diagnostics/documents.h"

namespace mox::test {
namespace {

using PortMethods = Documents;
using ChassisPortMethods = ChassisDocuments;

std::string operation(const std::string& port, const std::string& type)
{
    return given("PortName", port) + given("PortOperationType", type);
}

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
        return json("PortOperation", "port-operation-parameters",
                    "{'name': '" + port +
                        "', 'operation-type': 'port-address-bind', 'auto-bind': false, 'user-port-address': '" +
                        address + "'}");
    };
    EXPECT_TRUE(lacks(bind("0/30", "0X5A00"), "error"));
    EXPECT_EQ(addressOf(30), 0x5a00);

    const char* cases[][3] = {
        {"0/31", "0x5a00", "The area is assigned to port 0/30"},
        {"0/31", "5A29", "of this format 0x5A29, port:0/31"},
        {"0/31", "0x5G29", "of this format 0x5A29"},
        {"0/31", "005A29", "preceeded by 0x"},
        {"31", "0x5b00", "Incorrect slot port format, port:31"},
        {"0/99", "0x5b00", "Invalid port number, port:0/99"},
    };
    for (const auto& [port, address, error] : cases)
        EXPECT_TRUE(holds(bind(port, address), {error}));
    EXPECT_EQ(addressOf(31), std::nullopt);

    xml("PortOperation", "PortOperation", {operation("0/30", "port-address-unbind")});
    EXPECT_EQ(addressOf(30), std::nullopt);
}

TEST_F(PortMethods, OnlyFailedPortsAreAnswered)
{
    const auto reply = xml("PortOperation", "PortOperation",
                           {operation("0/1", "Port-Reset-Statistics"), operation("0/2", "port-reset-statistics"),
                            given("PortOperationType", "port-reset-statistics")});
    EXPECT_TRUE(holds(reply, {"enum value used: Port-Reset-Statistics", "Missing property name"}));
    EXPECT_TRUE(lacks(reply, "0/2"));
    const auto& ports = tarix::model().records.ports;
    EXPECT_NE(ports[0].counters.txFrames, 0u);
    EXPECT_NE(ports[1].counters.txFrames, 0u);
    EXPECT_EQ(ports[2].counters.txFrames, 0u);

    tarix::fail("fport64ClearErrs", -2);
    EXPECT_TRUE(holds(xml("PortOperation", "PortOperation", {operation("0/2", "port-reset-statistics")}),
                      {"Failed to reset port error counters"}));
}

TEST_F(ChassisPortMethods, SlotsAndGePortsAreChecked)
{
    const auto run = [&](const char* port) {
        return xml("PortOperation", "PortOperation", {operation(port, "extension-ge-port-reset-statistics")});
    };
    EXPECT_TRUE(holds(run("3/1"), {"objectCount=\"0\" hasError=\"0\""}));
    EXPECT_TRUE(holds(run("2/4"), {"Incorrect value for slot, port: 2/4"}));
    tarix::fail("portClrStatsAudit", -4);
    EXPECT_TRUE(holds(run("3/1"), {"GE Port 3/1 reset statistics failed: -4."}));
    tarix::moveGePort(1, 1);
    EXPECT_TRUE(holds(run("3/1"), {"Invalid port:3/1, Port not present on this LS"}));
}

TEST_F(PortMethods, NothingIsDecommissionedUnlessAllIsValid)
{
    const auto type = given("PortDecommissionType", "port");
    EXPECT_TRUE(holds(xml("PortDecommission", "PortDecomOperation",
                          {given("PortName", "0/5") + type, type, given("PortName", "0/6")}),
                      {"port, , port -2/-2: Invalid port provided", ", 0/6, port 0/6: Invalid decommissioning type"}));
    EXPECT_TRUE(isOnline(0) && isOnline(5) && isOnline(6));
}

TEST_F(PortMethods, DecommissionedPortsReadAsDisabled)
{
    const auto qsfp = given("PortDecommissionType", "qsfp-port");
    json("PortDecommission", "port-decommission-parameters", "{'slot-port': '0/5', 'port-decommission-type': 'port'}");
    EXPECT_TRUE(holds(json("GetInstance", "fibrechannel", "{'name': '0/5'}"), {"'is-enabled-state':false"}));

    const auto reply = xml("PortDecommission", "PortDecomOperation",
                           {given("PortName", "0/6") + qsfp, given("PortName", "0/1") + qsfp});
    EXPECT_TRUE(holds(reply, {"qsfp-port, 0/6, port 0/5: The port is not online"}));
    EXPECT_TRUE(lacks(reply, "0/1"));
    EXPECT_FALSE(isOnline(0) || isOnline(7));
}

TEST_F(ChassisPortMethods, AQsfpIsSharedWithNoOtherSwitch)
{
    const auto decommission = [&] {
        return json("PortDecommission", "port-decommission-parameters",
                    "{'slot-port': '1/1', 'port-decommission-type': 'qsfp-port'}");
    };
    auto& ports = tarix::model().records.ports;
    const auto isDisabled = [&](int port) { return (ports[port].flags & PortRecord::DISABLED) != 0; };
    tarix::movePort(3, 1);
    EXPECT_TRUE(holds(decommission(), {"qsfp-port, 1/1, port 1/3: Port is not present in this LS"}));
    EXPECT_FALSE(isDisabled(1) || isDisabled(3));
    ports[3].flags &= ~PortRecord::VALID; // absent
    EXPECT_TRUE(lacks(decommission(), "not present"));
    EXPECT_TRUE(isDisabled(1));
}

TEST_F(ChassisPortMethods, PortChannelStatisticsAreReset)
{
    const auto run = [&](const std::string& name, const std::string& action) {
        return json("PortchannelOperations", "portchannel-operation-parameters",
                    "{'name': '" + name + "', 'action': '" + action + "'}");
    };
    EXPECT_TRUE(holds(run("nothing", "reset-statistics"), {"portchannel does not exists"}));
    EXPECT_TRUE(holds(run(std::string(32, 'a'), "reset-statistics"), {"Invalid length"}));
    EXPECT_TRUE(holds(run("lan-uplink", "Reset-Statistics"), {"Invalid action."}));
    const auto& counters = tarix::model().part<tarix::EthernetInterfaces>().channels.at("lan-uplink").counters;
    EXPECT_NE(counters.crcErrors, 0u);
    xml("PortchannelOperations", "PortchannelOperations",
        {given("poName", "lan-uplink") + given("Action", "reset-statistics")});
    EXPECT_EQ(counters.crcErrors, 0u);
}

} // namespace
} // namespace mox::test
