#include <cmath>

#include "tarix/standin/operations/diagnostics.h"
#include "tests/providers/operations/diagnostics/documents.h"

namespace mox::test {
namespace {

// Port 51 is a D_Port that has passed a test.
class Dport : public Documents {
protected:
    static DportPortResult& test(int port = 51)
    {
        return tarix::model().ports.at(port).part<tarix::DportTest>().result;
    }
    static std::string key(const std::string& port) { return givenMaps("SlotPort", {{"Slot", "0"}, {"Port", port}}); }

    std::string read() { return json("GetInstance", "fibrechannel-diagnostics", "{'name': '0/51'}"); }
    std::string change(const std::string& leaves)
    {
        return json("SetInstance", "fibrechannel-diagnostics", "{'name': '0/51', " + leaves + "}");
    }
    std::string operate(const std::string& objects)
    {
        return json("PortDiagOperation", "diagnostics-operation-parameters", objects);
    }
};

TEST_F(Dport, ResultsReadInBothForms)
{
    test().localErrors = 0x3;
    test().trafficEstimate = 3725;
    EXPECT_TRUE(
        holds(read(), {"'mode':'automatic'", "'state':'PASSED'", "'distance':1200", "'estimate-time':'01:02:05'",
                       "'frame-count':1000000", "'errors-detected-local':'yes'", "'crc'", "'enc-out'", "'none'",
                       "'tx':-2.3", "'rx':-5.0", "'loss':2.7", "within tolerable", "'pattern':'jCJTPAT'"}));
    EXPECT_TRUE(holds(xml("EnumerateInstances", "PortDiag", {""}),
                      {"\"Port\">51<", ">Automatic<", "Buffers required: 20 (for 2112 byte frames at 32Gbps speed)",
                       "\"LOSS\">2.70<"}));

    test().localTx = -INFINITY;
    EXPECT_TRUE(lacks(read(), "egress-power-loss"));
    EXPECT_TRUE(lacks(read(), "diagnostic-control")) << "0 would stop the test";
    EXPECT_TRUE(holds(xml("GetInstance", "PortDiag", {key("51")}), {"\"TX\">Not Avail<", "\"RX\">-5.00<"}));
    EXPECT_TRUE(holds(xml("EnumerateSelectedInstances", "PortDiag", {given("State", "")}), {"\"Port\">51<", "PASSED"}));
}

TEST_F(Dport, ReadsReportWhatTheyCannotShow)
{
    EXPECT_TRUE(holds(xml("GetInstance", "PortDiag", {key("3")}), {"The port is not a D_Port"}));
    EXPECT_TRUE(holds(xml("GetInstance", "PortDiag", {key("99")}), {"Invalid Slot/Port values"}));
    tarix::fail("dport_test_show", 7);
    EXPECT_TRUE(
        holds(xml("EnumerateInstances", "PortDiag", {""}), {"Unable to retrieve port diagnostics test details"}));
    tarix::reset(tarix::Preset::Chassis);
    EXPECT_TRUE(holds(xml("EnumerateInstances", "PortDiag", {""}), {"No port diagnostics test results available"}));
}

TEST_F(Dport, SetSendsOptionsAndThenTheAction)
{
    change(
        "'diagnostic-control': 2, 'time': '01:30', 'fec': {'enable': 'yes'}, 'payload-pattern': {'payload': '0xAB'}");
    EXPECT_EQ(sent(), (Texts{"dport 2 51", "dport 3 51"}));
    const auto reply = read();
    EXPECT_TRUE(
        holds(reply, {"'manual'", "'IN PROGRESS'", "'time':'01:30'", "'fec':{'enable':'yes'", "'payload':'0xab'"}));
    EXPECT_TRUE(lacks(reply, "frame-count"));
    EXPECT_TRUE(holds(change("'diagnostic-control': 1"), {"A test is in progress"}));
}

TEST_F(Dport, EachTestHasItsOwnOptions)
{
    operate("{'name': '0/51', 'action': 'start-test', 'fec-enabled': true, 'frame-size': 64}");
    operate("{'name': '0/51', 'action': 'stop-test'}");
    EXPECT_TRUE(holds(read(), {"'frame-size':64", "'fec':{'enable':'yes'"}));
    change("'time': '01:30'"); // for the next test
    change("'frame-size': 512, 'diagnostic-control': 1");
    EXPECT_TRUE(holds(read(), {"'frame-size':512", "'time':'01:30'", "'fec':{'enable':'no'"}));
    change("'diagnostic-control': 0");
    operate("{'name': '0/51', 'action': 'start-test', 'fec-enabled': false}");
    EXPECT_TRUE(holds(read(), {"'frame-count':1000000", "'frame-size':1024", "'pattern':'jCJTPAT'"}));
}

TEST_F(Dport, OnlyPlainSetsSendOptionsAtFault)
{
    const std::pair<const char*, const char*> cases[] = {
        {"'diagnostic-control': 3", "Invalid diagnostic action"},
        {"'diagnostic-control': 1, 'frame-count': 70000", "range of 1-65535"},
        {"'frame-size': 0", "invalid frame Size"},
        {"'time': '5:30'", "Invalid time parameter"},
        {"'time': '05:60'", "Invalid time parameter"},
        {"'fec': {'enable': 'no'}", "invalid FEC parameter"},
        {"'cr': {'active': 'yes'}", "invalid CR parameter"},
        {"'payload-pattern': {'pattern': 'plaid'}", "invalid Pattern parameter"},
        {"'payload-pattern': {'payload': '12'}", "Use proper hexadecimal"},
        {"'payload-pattern': {'payload': '0x100000001'}", "from 0x1 to 0xffffffff"},
    };
    for (const auto& [leaves, error] : cases)
        EXPECT_TRUE(holds(change(leaves), {error}));
    xml("SetInstance", "PortDiag", {key("51") + given("DiagStart", "1", "uint8")});
    EXPECT_EQ(sent(), Texts{});

    EXPECT_TRUE(
        holds(xml("SetInstance", "PortDiag", {key("51") + given("FrameCount", "70000", "uint32")}), {"1-65535"}));
    EXPECT_EQ(test().frameCount, 70000);
}

TEST_F(Dport, PortDiagActsOnAllPortsOrOnNone)
{
    const auto start = given("DiagStart", "1", "uint8");
    EXPECT_TRUE(holds(xml("PortDiag", "PortDiag", {key("51") + start, key("x") + start}),
                      {"Invalid Slot/Port values are passed"}));
    EXPECT_TRUE(holds(xml("PortDiag", "PortDiag", {key("51")}), {"Diagstart missing"}));
    EXPECT_TRUE(holds(xml("PortDiag", "PortDiag", {key("51") + given("DiagStart", "3", "uint8")}),
                      {"Invalid diagnostic action"}));
    EXPECT_EQ(sent(), Texts{});

    EXPECT_TRUE(holds(xml("PortDiag", "PortDiag", {key("51") + start, key("4") + given("DiagStart", "2", "uint8")}),
                      {"\"Port\">4<", "Operation failed"}));
    EXPECT_EQ(sent(), (Texts{"dport 1 51", "dport 3 4"})) << "each port has its own action";
    tarix::fail("dport_test_action", 7);
    const auto reply = xml("PortDiag", "PortDiag", {key("51") + start, key("51") + start});
    EXPECT_TRUE(holds(reply, {"dport_start_stop failed", "dport_start_stop failed"})) << "none was started";
}

TEST_F(Dport, EachPortOfAnOperationHasItsOwnRequest)
{
    EXPECT_TRUE(holds(operate("{'name': '0/51', 'action': 'stop-test', 'frame-size': 64}"), {"Unsupported option"}));
    EXPECT_TRUE(holds(operate("{'name': '0/51'}"), {"Invalid diagnostic action"}));
    EXPECT_EQ(sent(), Texts{});

    tarix::model().records.ports[52].dportState = 1;
    operate("[{'name': '0/51', 'action': 'start-test', 'frame-size': 2112}, {'name': '0/52', 'action': 'start-test'}]");
    EXPECT_EQ(sent(), (Texts{"dport 0 51", "dport 1 51", "dport 1 52"}));
    EXPECT_EQ(test(51).frameSize, 2112);
    EXPECT_EQ(test(52).frameSize, 1024);

    operate("[{'name': '0/99', 'action': 'stop-test'}, {'name': '0/52', 'action': 'stop-test'}]");
    EXPECT_EQ(sent().back(), "dport 0 52") << "an object behind a refused one would count as done";
}

} // namespace
} // namespace mox::test
