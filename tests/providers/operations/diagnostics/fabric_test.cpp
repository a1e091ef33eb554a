#include "platform/big_endian.h"
#include "platform/switch/wwn.h"
#include "tarix/fabric_probes.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/standin/operations/diagnostics.h"
#include "tests/providers/operations/diagnostics/diagnostics_test.h"

namespace mox::test {
namespace {

const std::string host = "10:00:02:0a:0b:01:00:01";
const std::string storage = "10:00:02:0a:0b:01:00:02";
const std::string stranger = "10:00:02:0a:0b:01:ff:ff";

class Fabric : public DiagnosticsTest {
protected:
    Fabric() { session.flags = 0; } // REST clients know only two of these classes

    std::string ping(const Values& values) { return call("FCPing", {values}); }
    std::string trace(const std::string& domain, const Values& more = {})
    {
        return call("PathInfo", {Values{{"destDomainID", domain}} + more});
    }
    std::string deliver(const std::string& name, const std::string& id, const std::string& payload)
    {
        return call("DeviceManagement", {{{"Wwn", name}, {"Fcid", id}, {"Payload", payload}}});
    }
};

TEST_F(Fabric, PingsReachDevicesAndSwitches)
{
    EXPECT_EQ(ping({{"srcPortWWN", host}, {"dstPortWWN", storage}}), "");
    EXPECT_EQ(columns(answers, "PortWWN nFramesReceived roundTripAvg"), // the first answers the question itself
              (Texts{"- - -", host + " 5 430", storage + " 5 430"}));
    EXPECT_EQ(ping({{"dstPortWWN", storage}}), "");
    EXPECT_EQ(ping({{"dstDomNum", "2"}}), "");
    EXPECT_EQ(columns(answers, "PortWWN"), (Texts{"-", "10:00:02:0a:0b:00:02:02"}));
    EXPECT_EQ(sent(), (Texts{"fcping " + std::to_string(0x70), "fcping " + std::to_string(0x150),
                             "fcping " + std::to_string(0x310)}));

    const std::pair<Values, const char*> cases[] = {
        {{{"srcPortWWN", host}}, "Destination port wwn not specified"},
        {{{"srcPortWWN", "00:00:00:00:00:00:00:00"}}, "Failed to parse source port wwn"},
        {{{"dstPortWWN", stranger}}, "object: No Device is found with destination wwn"},
        {{{"dstSwitchWWN", stranger}}, "object: fcPing Command failed"},
        {{{"dstDomNum", "0"}}, "dstDomNum: Destination Domain Number is incorrect "},
        {{}, "Failed to parse destination information"},
    };
    for (const auto& [values, error] : cases)
        EXPECT_EQ(ping(values), error);
    tarix::fail("fabGetElementID", -1);
    EXPECT_EQ(ping({{"dstDomNum", "2"}}), "object: fcPing Command failed");
}

TEST_F(Fabric, ZoneTestsFollowTheEffectiveConfiguration)
{
    auto& zoning = tarix::currentSwitch()->part<tarix::Zoning>();
    zoning.effectiveConfiguration = "day";
    zoning.effective = {{"pair", {"zone", {host, "1,2"}}}};
    const Values test = {{"srcPortWWN", host}, {"dstPortWWN", storage}, {"zoneCheck", "1"}};
    EXPECT_EQ(ping(test), "");
    EXPECT_VALUES(answers.at(0), {"isZoned", "1"});
    zoning.effective["pair"].members.pop_back();
    EXPECT_EQ(ping(test), "");
    EXPECT_VALUES(answers.at(0), {"isZoned", "0"});
    EXPECT_EQ(sent().back(), "fcping " + std::to_string(0x60));
}

TEST_F(Fabric, PathsFollowTheLinks)
{
    EXPECT_EQ(trace("3", {{"isReverse", "1"}, {"srcPort", "-1"}}), "");
    EXPECT_EQ(columns(answers, "isReverse outPort Name"),
              (Texts{"0 20 core1", "0 -1 edge3", "1 20 edge3", "1 -1 core1"}));
    EXPECT_EQ(trace("9"), "object: Destination domain is unreachable");
    EXPECT_EQ(trace("0"), "destDomainID: Destination domain Id is incorrect ");
    EXPECT_EQ(trace("2", {{"srcPort", "5000"}}), "srcPort: Source Port value is incorrect ");
    EXPECT_EQ(trace("2", {{"fabricID", "0"}}), "fabricID: FabricID property value is invalid");
}

TEST_F(Fabric, PathRepliesWithWrongLengthsAreRefused)
{
    const auto answer = [&](int total, int header, int type, int length) {
        RecordWriter reply(76);
        reply.u32(pathReplyMark).at(8).u16(total).at(15).u8(header).u16(type).u16(length).at(28).u16(1);
        reply.at(40).bytes(std::string(36, 'n'));
        tarix::model().part<tarix::Diagnostics>().pathReply = reply.str();
        return trace("2");
    };
    EXPECT_EQ(answer(76, 16, 1, 60), "");
    EXPECT_EQ(columns(answers, "Name"), Texts{std::string(33, 'n')});
    const int cases[][4] = {{77, 16, 1, 60}, {76, 0, 1, 60},  {76, 80, 1, 60}, {76, 16, 2, 60},
                            {76, 16, 1, 23}, {76, 16, 1, 61}, {76, 16, 1, 58}};
    for (const auto& [total, header, type, length] : cases)
        EXPECT_EQ(answer(total, header, type, length), "object: Invalid Path Info");
}

TEST_F(Fabric, DiagnosticParametersAreThoseOfThePeer)
{
    auto& peer = tarix::model().records.ports[1].peer;
    peer.speeds = 0x8400;
    peer.revision[1] = '0';
    peer.voltageLimits = {36000, 30000, 35000, 31000, 0x12};
    const auto get = [&](const std::string& port, const std::string& option) {
        return read("RDP", {{"DeviceId", "20:" + port + ":02:0a:0b:00:01:00"}, {"rdpOption", option + "=1"}});
    };
    EXPECT_VALUES(get("01", "l"), {"sfpType", "Optical Port Type"}, {"connecterType", "QSFP"},
                  {"voltage", "3310.000000"}, {"current", "7.000000"}, {"portSpeedCapability", "1Gbps    16Gbps    "},
                  {"peerPortwwn", host},
                  {"opd", "vname=ZORVANT|partNum=SFP-32SW-01|serialNum=ZA2000|revision=0|mdate=200101"},
                  {"oed", "voltage=3600,3000,3500,3100,2|temp=75,-5,70,0,0|txBias=12000,2000,11500,2500,0|"
                          "txPower=1995,126,1585,251,0|rxPower=1995,126,1585,251,0"});
    EXPECT_EQ(get("01", "links")["error"], "object: Invalid mapId");
    EXPECT_EQ(get("1e", "link")["error"], "PEER PORT / SFP is Not Available (opcode 4)");
    EXPECT_EQ(get("1e", "linkf")["error"], "rdpOption: PEER information is unavailable");
    EXPECT_EQ(get("f0", "link")["error"], "object: Invalid port");
    const auto farEnd = wwnText(tarix::model().ports.at(16).neighbourPort.data());
    EXPECT_EQ(read("RDP", {{"DeviceId", farEnd}, {"rdpOption", "link=1"}})["error"], "object: Invalid port");
    const auto peers = list("RDP");
    EXPECT_EQ(peers.size(), 64u);
    EXPECT_VALUES(peers.at(1), {"DeviceId", "20:01:02:0a:0b:00:01:00"}, {"peerPortwwn", host});
    EXPECT_VALUES(peers.at(63), {"DeviceId", "20:3f:02:0a:0b:00:01:00"}, {"error", "PEER PORT / SFP is Not Available"});
}

TEST_F(Fabric, TheTrafficControllerShowsItsDevices)
{
    session.flags = MOX_SESSION_REST;
    const auto get = [&](const std::string& id) { return read("ftcDevice", {{"N_PORT_ID", id}}); };
    auto& entry = tarix::model().ports.at(1).part<tarix::TrafficControl>().entry;
    entry.congestionStates = 0x18000000;
    entry.delivery.received = UINT32_MAX;
    EXPECT_VALUES(
        get("0X010100"), {"N_PORT_ID", "0x010100"}, {"N_PORT_WWN", host}, {"F_PORT_WWN", "20:01:02:0a:0b:00:01:00"},
        {"PORT_INDEX", "1"},
        {"FPIN_SEND_STATISTICS", "peer-congestion-count=0|congestion-count=3|link-integrity-count=0|delivery-count=0"},
        {"FPIN_RECEIVE_STATISTICS",
         "peer-congestion-count=0|congestion-count=0|link-integrity-count=0|delivery-count=4294967295"},
        {"RDF_REGISTRATIONS", entries("rdf-registration", {"fpin-congestion", "fpin-link-integrity"})},
        {"CONGESTION_STATES", entries("congestion-state", {"credit-stall", "oversubscribed"})},
        {"F_PORT_DIAGNOSTIC_CAPABILITIES",
         "tx-signal-capability=warning-and-alarm|tx-signal-cycle=10|tx-signal-scale=milliseconds|"
         "rx-signal-capability=warning|rx-signal-cycle=10|rx-signal-scale=milliseconds|"
         "degrade-activate-threshold=200|degrade-deactivate-threshold=100|fec-degrade-interval=1000"});
    const auto reply = json("ftcDevice", "GetInstance", "'n-port-id': '0x010100'");
    for (const char* part : {"'fpin-congestion','fpin-link-integrity'", "'delivery-count':4294967295"})
        EXPECT_HOLDS(reply, part);
    EXPECT_VALUES(get("0x010200"), {"PORT_INDEX", "2"}, {"EDC_OWNER", "0x000000"},
                  {"N_PORT_DIAGNOSTIC_CAPABILITIES", "-"}, {"F_PORT_DIAGNOSTIC_CAPABILITIES", "-"},
                  {"APPLIED_SIGNALING_CAPABILITIES", "-"});
    EXPECT_EQ(get("0x0102")["error"], "invalid port-id property");
    EXPECT_EQ(get("0x01ee00")["error"], "port-id entry not found");
    session.flags = 0;
    EXPECT_EQ(columns(list("ftcDevice"), "N_PORT_ID"),
              (Texts{"0x010000", "0x010100", "0x010200", "0x010300", "0x010400", "0x010500", "0x010600", "0x010700",
                     "0x010701", "0x010702"}));
    tarix::fail("ftcLibGetAllEntries", -3);
    EXPECT_EQ(columns(list("ftcDevice"), "N_PORT_ID"), Texts{"FTC LIB error"});
}

TEST_F(Fabric, APayloadReachesTheDeviceThatIsNamed)
{
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(deliver(host, "10100", "AAEC"), "");
    EXPECT_VALUES(answers.at(0), {"Payload", "AAEC"}, {"Fcid", "10100"}, {"Version", "0"});
}

TEST_F(Fabric, APayloadThatCannotBeDeliveredSaysWhy)
{
    EXPECT_EQ(call("DeviceManagement", {{{"Fcid", "1"}}}), "object: Missing Key Property: Payload");
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(deliver(host, "0x010200", "AAEC"), "Device WWN and PID do not match");
    EXPECT_EQ(deliver(host, "0x010100000", "AAEC"), "Fcid: FCID property value is invalid");
    EXPECT_EQ(deliver("host", "0x010100", "AAEC"), "Failed to parse port wwn");
    EXPECT_EQ(deliver(host, "0x010100", "AAE"), "Failed to Decode Received payload");
    EXPECT_EQ(deliver(host, "0x010100", "AA*C"), "Failed to Decode Received payload");
    tarix::fail("fdmix_sendExternalCmd", 40);
    EXPECT_EQ(deliver(host, "0x010100", "AAEC"), "Unknown error code");
}

} // namespace
} // namespace mox::test
