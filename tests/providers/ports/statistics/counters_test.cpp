#include "tarix/standin/daemons.h"
#include "tarix/standin/ports/statistics_daemon.h"
#include "tests/providers/ports/statistics/objects_test.h"

namespace mox::test {
namespace {

using CountersTest = ObjectsTest<tarix::Preset::FixedPort>;
using ChassisCountersTest = ObjectsTest<tarix::Preset::Chassis>;

constexpr char fc[] = "SwitchFCPortStats";
constexpr char ethernet[] = "EthernetPortErrorStats";

TEST_F(CountersTest, AnswersTheRecordOfThePort)
{
    auto& counters = record(1).counters;
    counters.txWords = 0x40000000;
    counters.fecUncorrected = record(30).counters.fecUncorrected = 7;
    record(1).peer.crcErrors = -1;
    expectValues(get(fc, {{"DeviceID", wwnOf(1)}, {"SlotPort", "0/2"}}),
                 {{"BytesTransmitted", "4294967296"},
                  {"FramesReceived", "90001"},
                  {"RateTxFrame", "200001"},
                  {"FECUncorrected", "7"},
                  {"RemoteCRCErrors", "0"},
                  {"totalUpTime", "0"},
                  {"RateSamplePeriod", "2"},
                  {"portBufferCredit", "bb-credit=8;peer-bb-credit=8;"}});
    expectValues(get(ethernet, {{"SlotPort", "0/30"}}), {{"FECUncorrected", "7"}});

    useRest();
    expectValues(get(fc, {{"SlotPort", "0/1"}}), {{"RemoteCRCErrors", "4294967295"}, {"totalUpTime", "100"}});
    record(30).attributes |= PortRecord::VE_PORT;
    expectValues(get(fc, {{"SlotPort", "0/30"}}), {{"FECUncorrected", "0"},
                                                   {"RemoteCRCErrors", "-"},
                                                   {"RemotebufferCredit", "-"},
                                                   {"Interrupts", "-"},
                                                   {"totalOfflineTime", "100"}});
    tarix::fail("getSamData", -1);
    expectValues(get(fc, {{"SlotPort", "0/1"}}), {{"FramesReceived", "90001"}, {"totalUpTime", "0"}});
}

TEST_F(CountersTest, RefusesKeysOfNoPort)
{
    EXPECT_EQ(errorOf(*get(fc, {{"SlotPort", ""}})), "Missing key attribute in the request");
    EXPECT_EQ(errorOf(*get(fc, {{"SlotPort", "0/1x"}})), "Missing key attribute in the request");
    EXPECT_EQ(errorOf(*get(fc, {{"DeviceID", "nonsense"}})), "Invalid Port Number");
    EXPECT_EQ(errorOf(*get(ethernet, {{"SlotPort", "0/99"}})), "Failed to retrieve the stats");
    EXPECT_EQ(run(MOX_SetInstance, with(fc, {{"SlotPort", "0/99"}, {"Reset", 1}})), "invalid port number.");

    useRest();
    tarix::model().chassis.model = 162;
    record(3).kind |= PortRecord::ENCRYPTION_RESERVED;
    EXPECT_EQ(errorOf(*get(fc, {{"SlotPort", "0/44"}})),
              "This request is not allowed on ports 44-47 reserved for Encryption Support");
}

TEST_F(CountersTest, ResetsOnlyWhenAsked)
{
    const auto reset = [&](int action) {
        return run(MOX_SetInstance, with(fc, {{"SlotPort", "0/1"}, {"Reset", action}}));
    };
    EXPECT_EQ(reset(0), "");
    tarix::fail("ad_has_port_ctrl_by_area", 0);
    EXPECT_EQ(reset(1), "input parameters failed ad check.");
    useRest();
    EXPECT_EQ(reset(2), "Invalid input action");
    EXPECT_EQ(record(1).counters.crcErrors, 1u);

    tarix::fail("portClrStatsAudit", -4);
    EXPECT_EQ(reset(1), "Failed to reset port statistics");
    expectValues(get(fc, {{"SlotPort", "0/1"}}), {{"CRCErrors", "0"}, {"FramesReceived", "90001"}});
    EXPECT_EQ(reset(1), "");
    expectValues(get(fc, {{"SlotPort", "0/1"}}), {{"FramesReceived", "0"}});
    expectValues(get(fc, {{"SlotPort", "0/2"}}), {{"FramesReceived", "90002"}});
}

TEST_F(CountersTest, StreamedRowsShowNothingOfThePortBefore)
{
    const auto reply = json(fc, "EnumerateInstances", MOX_SESSION_STREAM);
    const size_t start = reply.find("\"0/8\"");
    const auto row = reply.substr(start, reply.find("\"0/9\"") - start);
    EXPECT_NE(reply.find("remote-crc-errors"), reply.npos);
    EXPECT_EQ(row.find("remote-crc-errors"), row.npos);
    EXPECT_NE(row.find("\"in-frames\": 0,"), row.npos) << row;
}

TEST_F(CountersTest, TheDaemonAnswersForTheHistories)
{
    EXPECT_NE(json("FCPortPerformance").find("rx-performance-sample-list\": {\"sample\": ["), std::string::npos);
    EXPECT_NE(json("FcPortStats").find("invalid-crc-sample-list\": {\"sample\": ["), std::string::npos);

    auto& reply = tarix::model().part<tarix::StatisticsDaemon>().reply;
    reply = tarix::words({-6});
    EXPECT_EQ(listed("FCPortPerformance", "Name"),
              "-Error in dumping the file because invalid thread ID received from tessilor. ");
    EXPECT_EQ(listed("FcPortStats", "Name"),
              "-Error in dumping the file because invalid thread ID is received from tessilor. ");
    reply = tarix::words({-2});
    EXPECT_EQ(listed("FcPortStats", "Name"), "- ");
}

TEST_F(ChassisCountersTest, ListsEthernetPortsAndTheCountersOfAllSwitches)
{
    EXPECT_EQ(listed(ethernet, "SlotPort"), "1/10 1/11 1/14 ");

    session.fabricIds[0] = 128;
    session.fabricIds[1] = 10;
    const auto reply = json("VFAllSwitchFCPortStats", "EnumerateInstances", MOX_SESSION_ALL_FABRICS);
    for (const char* text : {"\"1/0\"", "\"1/28\"", "90028"})
        EXPECT_NE(reply.find(text), reply.npos) << text << reply.substr(0, 500);

    setMySwitch(1);
    session.flags = 0;
    std::ranges::copy(tarix::currentSwitch()->wwn, wwn);
    EXPECT_EQ(listed(ethernet, "SlotPort"), "");
    useRest();
    EXPECT_EQ(listed(ethernet, "SlotPort"), "-No ports found in the switch ");
}

} // namespace
} // namespace mox::test
