#include "platform/big_endian.h"
#include "platform/switch/wwn.h"
#include "tarix/fabric_probes.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/standin/operations/diagnostics.h"
#include "tests/providers/operations/diagnostics/documents.h"

namespace mox::test {
namespace {

const std::string host = "10:00:02:0a:0b:01:00:01";
const std::string storage = "10:00:02:0a:0b:01:00:02";
const std::string stranger = "10:00:02:0a:0b:01:ff:ff";

class Fabric : public Documents {
protected:
    std::string ping(const std::string& properties) { return xml("FCPing", "FCPingZoneParams", {properties}); }
    std::string trace(const std::string& domain, const std::string& more = "")
    {
        return xml("PathInfo", "PathInfoParams", {given("destDomainID", domain, "sint16") + more});
    }
};

TEST_F(Fabric, PingsReachDevicesAndSwitches)
{
    EXPECT_TRUE(holds(ping(given("srcPortWWN", host) + given("dstPortWWN", storage)),
                      {"FCPingZoneParams", "FCPingResponse", host, "nFramesReceived", ">5<", "roundTripAvg", ">430<",
                       "FCPingResponse", storage}));
    ping(given("dstPortWWN", storage));
    EXPECT_TRUE(holds(ping(given("dstDomNum", "2", "uint16")), {"FCPingResponse", "10:00:02:0a:0b:00:02:02"}));
    EXPECT_EQ(sent(), (Texts{"fcping " + std::to_string(0x70), "fcping " + std::to_string(0x150),
                             "fcping " + std::to_string(0x310)}));

    const std::pair<std::string, const char*> cases[] = {
        {given("srcPortWWN", host), "Destination port wwn not specified"},
        {given("srcPortWWN", "00:00:00:00:00:00:00:00"), "Failed to parse source port wwn"},
        {given("dstPortWWN", stranger), "No Device is found with destination wwn"},
        {given("dstSwitchWWN", stranger), "fcPing Command failed"},
        {given("dstDomNum", "0", "uint16"), "Destination Domain Number is incorrect"},
        {"", "Failed to parse destination information"},
    };
    for (const auto& [properties, error] : cases)
        EXPECT_TRUE(holds(ping(properties), {error}));
    tarix::fail("fabGetElementID", -1);
    EXPECT_TRUE(holds(ping(given("dstDomNum", "2", "uint16")), {"fcPing Command failed"}));
}

TEST_F(Fabric, ZoneTestsFollowTheEffectiveConfiguration)
{
    auto& zoning = tarix::currentSwitch()->part<tarix::Zoning>();
    zoning.effectiveConfiguration = "day";
    zoning.effective = {{"pair", {"zone", {host, "1,2"}}}};
    const auto isZoned = [&] {
        const auto reply =
            ping(given("srcPortWWN", host) + given("dstPortWWN", storage) + given("zoneCheck", "1", "boolean"));
        const auto place = reply.find("<Value>", reply.find("isZoned"));
        return reply.substr(place, reply.find("</", place) - place);
    };
    EXPECT_EQ(isZoned(), "<Value>1");
    zoning.effective["pair"].members.pop_back();
    EXPECT_EQ(isZoned(), "<Value>0");
    EXPECT_EQ(sent().back(), "fcping " + std::to_string(0x60));
}

TEST_F(Fabric, PathsFollowTheLinks)
{
    EXPECT_TRUE(holds(trace("3", given("isReverse", "1", "boolean") + given("srcPort", "-1", "sint16")),
                      {"isReverse", ">0<", "outPort", ">20<", "core1", "isReverse", ">0<", "edge3", "isReverse", ">1<",
                       "edge3", "isReverse", ">1<", "core1"}));
    EXPECT_TRUE(holds(trace("9"), {"Destination domain is unreachable"}));
    EXPECT_TRUE(holds(trace("0"), {"Destination domain Id is incorrect"}));
    EXPECT_TRUE(holds(trace("2", given("srcPort", "5000", "sint16")), {"Source Port value is incorrect"}));
    EXPECT_TRUE(holds(trace("2", given("fabricID", "0", "uint16")), {"FabricID property value is invalid"}));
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
    EXPECT_TRUE(holds(answer(76, 16, 1, 60), {'>' + std::string(33, 'n') + '<'}));
    const int cases[][4] = {{77, 16, 1, 60}, {76, 0, 1, 60},  {76, 80, 1, 60}, {76, 16, 2, 60},
                            {76, 16, 1, 23}, {76, 16, 1, 61}, {76, 16, 1, 58}};
    for (const auto& [total, header, type, length] : cases)
        EXPECT_TRUE(holds(answer(total, header, type, length), {"Invalid Path Info"}));
}

TEST_F(Fabric, DiagnosticParametersAreThoseOfThePeer)
{
    auto& peer = tarix::model().records.ports[1].peer;
    peer.speeds = 0x8400;
    peer.revision[1] = '0';
    peer.voltageLimits = {36000, 30000, 35000, 31000, 0x12};
    const auto get = [&](const std::string& port, const std::string& option) {
        return xml("GetInstance", "RDP",
                   {given("DeviceId", "20:" + port + ":02:0a:0b:00:01:00") +
                    givenMaps("rdpOption", {{option, "1"}}, "valuemap")});
    };
    EXPECT_TRUE(holds(get("01", "l"), {"Optical Port Type", "QSFP", "3310.000000", "7.000000", ">1Gbps    16Gbps    <",
                                       host, "\"revision\">0<", "3600,3000,3500,3100,2"}));
    EXPECT_TRUE(holds(get("01", "links"), {"Invalid mapId"}));
    EXPECT_TRUE(holds(get("1e", "link"), {"PEER PORT / SFP is Not Available"}));
    EXPECT_TRUE(holds(get("1e", "linkf"), {"PEER information is unavailable"}));
    EXPECT_TRUE(holds(get("f0", "link"), {"Invalid port"}));
    const auto farEnd = given("DeviceId", wwnText(tarix::model().ports.at(16).neighbourPort.data()));
    EXPECT_TRUE(holds(xml("GetInstance", "RDP", {farEnd + givenMaps("rdpOption", {{"link", "1"}}, "valuemap")}),
                      {"Invalid port"}));
    EXPECT_TRUE(holds(xml("EnumerateInstances", "RDP", {""}), {host, "is Not Available", "20:3f:02"}));
}

TEST_F(Fabric, TheTrafficControllerShowsItsDevices)
{
    const auto get = [&](const std::string& id) {
        return json("GetInstance", "fabric-traffic-controller-device", "{'n-port-id': '" + id + "'}");
    };
    auto& entry = tarix::model().ports.at(1).part<tarix::TrafficControl>().entry;
    entry.congestionStates = 0x18000000;
    entry.delivery.received = UINT32_MAX;
    EXPECT_TRUE(holds(get("0X010100"), {"'0x010100'", host, "'fpin-congestion','fpin-link-integrity'",
                                        "'credit-stall','oversubscribed'", "'delivery-count':4294967295",
                                        "'tx-signal-capability':'warning-and-alarm'", "'fec-degrade-interval':1000"}));
    const auto withoutSignals = get("0x010200");
    EXPECT_TRUE(holds(withoutSignals, {"'port-index':2", "'edc-owner':'0x000000'"}));
    EXPECT_TRUE(lacks(withoutSignals, "capabilities"));
    EXPECT_TRUE(holds(get("0x0102"), {"invalid port-id property"}));
    EXPECT_TRUE(holds(get("0x01ee00"), {"port-id entry not found"}));
    EXPECT_TRUE(holds(xml("EnumerateInstances", "ftcDevice", {""}), {"0x010000", "0x010702"}));
    tarix::fail("ftcLibGetAllEntries", -3);
    EXPECT_TRUE(holds(xml("EnumerateInstances", "ftcDevice", {""}), {"FTC LIB error"}));
}

TEST_F(Fabric, PayloadsReachTheDeviceThatIsNamed)
{
    const auto deliver = [&](const std::string& name, const std::string& id, const std::string& payload) {
        return json("DeviceManagement", "device",
                    "{'n-port-wwn': '" + name + "', 'n-port-id': '" + id + "', 'payload': '" + payload + "'}");
    };
    EXPECT_TRUE(holds(deliver(host, "10100", "AAEC"), {"'payload':'AAEC'", "'n-port-id':'10100'", "'version':0"}));
    EXPECT_TRUE(holds(deliver(host, "0x010200", "AAEC"), {"Device WWN and PID do not match"}));
    EXPECT_TRUE(holds(deliver(host, "0x010100000", "AAEC"), {"FCID property value is invalid"}));
    EXPECT_TRUE(holds(deliver("host", "0x010100", "AAEC"), {"Failed to parse port wwn"}));
    EXPECT_TRUE(holds(deliver(host, "0x010100", "AAE"), {"Failed to Decode Received payload"}));
    EXPECT_TRUE(holds(deliver(host, "0x010100", "AA*C"), {"Failed to Decode Received payload"}));
    EXPECT_TRUE(
        holds(xml("DeviceManagement", "DeviceManagement", {given("Fcid", "1")}), {"Missing Key Property: Payload"}));
    tarix::fail("fdmix_sendExternalCmd", 40);
    EXPECT_TRUE(holds(deliver(host, "0x010100", "AAEC"), {"Unknown error code"}));
}

} // namespace
} // namespace mox::test
