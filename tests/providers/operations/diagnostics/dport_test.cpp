#include <cmath>

#include "tarix/standin/operations/diagnostics.h"
#include "tarix/standin/ports/configure.h"
#include "tests/providers/operations/diagnostics/diagnostics_test.h"

namespace mox::test {
namespace {

// Port 51 is a D_Port that has passed a test.
class Dport : public DiagnosticsTest {
protected:
    static DportPortResult& test(int port = 51)
    {
        return tarix::model().ports.at(port).part<tarix::DportTest>().result;
    }

    // REST clients name the port by its text, others by slot and port.
    Object read() { return ObjectTest::read("PortDiag", {{"Name", "0/51"}}); }
    std::string change(const Values& values)
    {
        return ObjectTest::change("PortDiag", Values{{"Name", "0/51"}} + values);
    }
    static Value place(const std::string& port) { return {"SlotPort", "Slot=0|Port=" + port}; }

    std::string operate(const std::vector<Values>& ports) { return call("PortDiagOperation", ports); }
};

TEST_F(Dport, ResultsReadInBothForms)
{
    test().localErrors = 0x3;
    test().trafficEstimate = 3725;
    EXPECT_VALUES(read(), {"Mode", "automatic"}, {"State", "PASSED"}, {"Distance", "1200"}, {"FrameCount", "1000000"},
                  {"FrameSize", "1024"},
                  {"RemoteLoopbackTest", "result=PASSED|comments=|start-time=22:13:20|estimate-time=01:02:05"},
                  {"FailureReport", "errors-detected-local=yes|errors-detected-remote=no"},
                  {"FailureReportLocal", "error=crc|error=enc-out"}, {"FailureReportRemote", "error=none"},
                  {"EgressPowerLoss", "tx=-2.30|rx=-5.00|loss=2.70|comments=Loss is within tolerable limit"},
                  {"PayldPattn", "pattern=jCJTPAT"});
    EXPECT_HOLDS(json("PortDiag", "GetInstance", "'name': '0/51'"), "{'tx':-2.3,'rx':-5.0,'loss':2.7,");
    session.flags = 0;
    EXPECT_EQ(columns(list("PortDiag"), "SlotPort Mode EgressPowerLoss BufferRequired"),
              Texts{"Slot=0|Port=51 Automatic TX=-2.30|RX=-5.00|LOSS=2.70|COMMENTS=Loss is within tolerable limit "
                    "Buffers required: 20 (for 2112 byte frames at 32Gbps speed)"});

    test().localTx = -INFINITY;
    EXPECT_VALUES(ObjectTest::read("PortDiag", {place("51")}),
                  {"EgressPowerLoss", "TX=Not Avail|RX=-5.00|LOSS=|COMMENTS="});
    const auto selected =
        send(R"(<Request opcode="EnumerateSelectedInstances" objectCount="1"><Class name="Zorvant_PortDiag"
        majorVersion="1" minorVersion="3" propertyCount="1"><Property name="State" type="string"><Value/></Property>
        </Class></Request>)");
    for (const char* part : {"\"Port\">51<", "PASSED"})
        EXPECT_HOLDS(selected, part);
    session.flags = MOX_SESSION_REST;
    EXPECT_VALUES(read(), {"EgressPowerLoss", "-"}, {"DiagStart", "-"}); // 0 would stop the test
}

TEST_F(Dport, ReadsReportWhatTheyCannotShow)
{
    session.flags = 0;
    EXPECT_EQ(ObjectTest::read("PortDiag", {place("3")})["error"], "object: The port is not a D_Port");
    EXPECT_EQ(ObjectTest::read("PortDiag", {place("99")})["error"], "Invalid Slot/Port values");
    tarix::fail("dport_test_show", 7);
    EXPECT_EQ(columns(list("PortDiag"), "State"), Texts{"Unable to retrieve port diagnostics test details"});
    tarix::reset(tarix::Preset::Chassis);
    EXPECT_EQ(columns(list("PortDiag"), "State"), Texts{"No port diagnostics test results available"});
}

TEST_F(Dport, SetSendsOptionsAndThenTheAction)
{
    EXPECT_EQ(change({{"DiagStart", "2"}, {"Time", "01:30"}, {"FEC", "enable=yes"}, {"PayldPattn", "payload=0xAB"}}),
              "");
    EXPECT_EQ(sent(), (Texts{"dport 2 51", "dport 3 51"}));
    EXPECT_VALUES(read(), {"Mode", "manual"}, {"State", "IN PROGRESS"}, {"Time", "01:30"},
                  {"FEC", "enable=yes|active=no|option=yes"}, {"PayldPattn", "payload=0xab"}, {"FrameCount", "-"});
    EXPECT_EQ(change({{"DiagStart", "1"}}), "A test is in progress");
}

TEST_F(Dport, OptionsAreSentBackAsTheyWereRead)
{
    const auto changeBeside = [&](const Values& values) {
        return change(Values{{"FrameCount", "1000000"},
                             {"FEC", "enable=no|active=no|option=no"},
                             {"CR", "enable=no|active=no|option=no"},
                             {"PayldPattn", "pattern=jCJTPAT"}} +
                      values);
    };
    EXPECT_EQ(changeBeside({{"FrameSize", "512"}, {"DiagStart", "1"}}), "");
    EXPECT_EQ(sent(), (Texts{"dport 2 51", "dport 1 51"}));
    EXPECT_EQ(test().frameSize, 512);
    EXPECT_EQ(test().frameCount, 1000000);
    EXPECT_EQ(changeBeside({{"FrameSize", "0"}}), "invalid frame Size");
    EXPECT_EQ(change({{"FrameSize", "512"}, {"FEC", "active=no|enable=yes|option=no"}}), "");
    EXPECT_TRUE(test().options & DportPortResult::FEC_ENABLED);
    EXPECT_EQ(change({{"FrameSize", "512"}, {"CR", "enable=maybe"}}), "invalid CR parameter");
}

TEST_F(Dport, OptionsThatAnActionHasChangedCanBeSentAgain)
{
    test().options = DportPortResult::FEC_ACTIVE;
    const Values stop{{"DiagStart", "0"}, {"FEC", "enable=no|active=yes|option=no"}};
    EXPECT_EQ(change(stop), "");
    test().options = 0;
    EXPECT_EQ(change(stop), "");
    EXPECT_EQ(sent(), (Texts{"dport 0 51", "dport 0 51"}));
}

TEST_F(Dport, TheDefaultCountCanBeSentAgain)
{
    const Values test{{"DiagStart", "2"}, {"FrameCount", "1000000"}, {"Time", "00:05"}};
    EXPECT_EQ(change(test), "");
    EXPECT_EQ(change(test), "");
    EXPECT_VALUES(read(), {"FrameCount", "-"}, {"Time", "00:05"});
}

TEST_F(Dport, EachTestHasItsOwnOptions)
{
    const Value port = {"PortName", "0/51"}, start = {"DiagStart", "start-test"};
    EXPECT_EQ(operate({{port, start, {"FEC", "1"}, {"FrameSize", "64"}}}), "");
    EXPECT_EQ(operate({{port, {"DiagStart", "stop-test"}}}), "");
    EXPECT_VALUES(read(), {"FrameSize", "64"}, {"FEC", "enable=yes|active=no|option=yes"});
    EXPECT_EQ(change({{"Time", "01:30"}}), ""); // for the next test
    EXPECT_EQ(change({{"FrameSize", "512"}, {"DiagStart", "1"}}), "");
    EXPECT_VALUES(read(), {"FrameSize", "512"}, {"Time", "01:30"}, {"FEC", "enable=no|active=no|option=no"});
    EXPECT_EQ(change({{"DiagStart", "0"}}), "");
    EXPECT_EQ(operate({{port, start, {"FEC", "0"}}}), "");
    EXPECT_VALUES(read(), {"FrameCount", "1000000"}, {"FrameSize", "1024"}, {"PayldPattn", "pattern=jCJTPAT"});
}

TEST_F(Dport, OnlyPlainSetsSendOptionsAtFault)
{
    const char* wrongCount = "Number of frames should be in the range of 1-65535";
    const std::pair<Values, const char*> cases[] = {
        {{{"DiagStart", "3"}}, "DiagStart: Invalid diagnostic action"},
        {{{"DiagStart", "1"}, {"FrameCount", "70000"}}, wrongCount},
        {{{"FrameSize", "0"}}, "invalid frame Size"},
        {{{"Time", "5:30"}}, "Time: Invalid time parameter"},
        {{{"Time", "05:60"}}, "Time: Invalid time parameter"},
        {{{"FEC", "enable=no"}}, "invalid FEC parameter"},
        {{{"CR", "active=yes"}}, "invalid CR parameter"},
        {{{"PayldPattn", "pattern=plaid"}}, "invalid Pattern parameter"},
        {{{"PayldPattn", "payload=12"}}, " Invalid value for payload. Use proper hexadecimal"},
        {{{"PayldPattn", "payload=0x100000001"}}, "The valid range of Payload is from 0x1 to 0xffffffff"},
    };
    for (const auto& [values, error] : cases)
        EXPECT_EQ(change(values), error);
    session.flags = 0;
    EXPECT_EQ(ObjectTest::change("PortDiag", {place("51"), {"DiagStart", "1"}}), "");
    EXPECT_EQ(sent(), Texts{});

    EXPECT_EQ(ObjectTest::change("PortDiag", {place("51"), {"FrameCount", "70000"}}), wrongCount);
    EXPECT_EQ(test().frameCount, 70000);
}

TEST_F(Dport, PortDiagActsOnAllPortsOrOnNone)
{
    session.flags = 0;
    const Value start = {"DiagStart", "1"};
    EXPECT_EQ(call("PortDiag", {{place("51"), start}, {place("x"), start}}),
              "SlotPort: Invalid Slot/Port values are passed");
    EXPECT_EQ(call("PortDiag", {{place("51")}}), "object: Diagstart missing");
    EXPECT_EQ(call("PortDiag", {{place("51"), {"DiagStart", "3"}}}), "DiagStart: Invalid diagnostic action");
    EXPECT_EQ(sent(), Texts{});

    EXPECT_EQ(call("PortDiag", {{place("51"), start}, {place("4"), {"DiagStart", "2"}}}),
              "DiagStart: Operation failed");
    EXPECT_EQ(sent(), (Texts{"dport 1 51", "dport 3 4"})) << "each port has its own action";
    auto started = make("PortDiag", {place("51"), start});
    MOX_GetInstance(&session, wwn, started.get());
    EXPECT_EQ(integerOf(*started->find("DiagStart")), 1) << "0 would stop the test";
    tarix::fail("dport_test_action", 7);
    EXPECT_EQ(call("PortDiag", {{place("51"), start}, {place("51"), start}}),
              "DiagStart: dport_start_stop failed; DiagStart: dport_start_stop failed")
        << "none was started";
}

TEST_F(Dport, EachPortOfAnOperationHasItsOwnRequest)
{
    const Value start = {"DiagStart", "start-test"}, stop = {"DiagStart", "stop-test"};
    EXPECT_EQ(operate({{{"PortName", "0/51"}, stop, {"FrameSize", "64"}}}), "Unsupported option for this action");
    EXPECT_EQ(operate({{{"PortName", "0/51"}}}), "Invalid diagnostic action");
    EXPECT_EQ(sent(), Texts{});

    tarix::ports::setDport(52, true);
    EXPECT_EQ(operate({{{"PortName", "0/51"}, start, {"FrameSize", "2112"}}, {{"PortName", "0/52"}, start}}), "");
    EXPECT_EQ(sent(), (Texts{"dport 0 51", "dport 1 51", "dport 1 52"}));
    EXPECT_EQ(test(51).frameSize, 2112);
    EXPECT_EQ(test(52).frameSize, 1024);

    EXPECT_EQ(operate({{{"PortName", "0/99"}, stop}, {{"PortName", "0/52"}, stop}}),
              "PortName: Invalid Slot/Port values are passed");
    EXPECT_EQ(sent().back(), "dport 0 52") << "an object behind a refused one would count as done";
}

} // namespace
} // namespace mox::test
