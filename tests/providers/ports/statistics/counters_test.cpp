/*
 * Checks port counter reads, resets, history lists and multi-switch lists against a simulated
 * switch. The tests write values into a port's record, read a class back through the session and
 * compare the text of its properties. Session flags decide which variant of an answer comes back,
 * so the order of useRest, listedWith and direct changes to the flags matters within a test. A
 * failure set up with tarix::fail affects a later read or reset, which must still leave a defined
 * result.
 */
#include <mox/classes/ports_statistics.h>

#include "tarix/standin/daemons.h"
#include "tarix/standin/ports/statistics_daemon.h"
#include "tests/providers/ports/statistics/statistics_test.h"

namespace mox::test {
namespace {

using CountersTest = StatisticsTest<>;
using ChassisCountersTest = StatisticsTest<tarix::Preset::Chassis>;

constexpr char fc[] = "SwitchFCPortStats";
constexpr char ethernet[] = "EthernetPortErrorStats";

TEST_F(CountersTest, APortShowsItsOwnCounters)
{
    // The word count is chosen so that the bytes exceed 32 bits: 0x40000000 words of 4 bytes are
    // 4294967296 bytes.
    auto& counters = record(1).counters;
    counters.txWords = 0x40000000;
    counters.fecUncorrected = record(30).counters.fecUncorrected = 7;
    record(1).peer.crcErrors = -1;
    // The two keys name different ports, and the values are those of port 1, so DeviceID wins over
    // SlotPort.
    EXPECT_VALUES(read(fc, {{"DeviceID", wwnOf(1)}, {"SlotPort", "0/2"}}), {"BytesTransmitted", "4294967296"},
                  {"FramesReceived", "90001"}, {"RateTxFrame", "200001"}, {"FECUncorrected", "7"},
                  {"RemoteCRCErrors", "0"}, {"totalUpTime", "0"}, {"RateSamplePeriod", "2"},
                  {"portBufferCredit", "bb-credit=8|peer-bb-credit=8"});
    EXPECT_VALUES(read(ethernet, {{"SlotPort", "0/30"}}), {"FECUncorrected", "7"});

    // The same stored -1 reads as 0 without the REST flag and as the unsigned 4294967295 with it.
    useRest();
    EXPECT_VALUES(read(fc, {{"SlotPort", "0/1"}}), {"RemoteCRCErrors", "4294967295"}, {"totalUpTime", "100"});
    // Port 30 still holds 7 in its record, yet as a VE port it shows 0, and the values that do not
    // apply to it are absent.
    record(30).attributes |= PortRecord::VE_PORT;
    EXPECT_VALUES(read(fc, {{"SlotPort", "0/30"}}), {"FECUncorrected", "0"}, {"RemoteCRCErrors", "-"},
                  {"RemotebufferCredit", "-"}, {"Interrupts", "-"}, {"totalOfflineTime", "100"});
    // Losing this call costs the up time, which falls from 100 to 0, but the counters are still
    // delivered.
    tarix::fail("getSamData", -1);
    EXPECT_VALUES(read(fc, {{"SlotPort", "0/1"}}), {"FramesReceived", "90001"}, {"totalUpTime", "0"});
}

TEST_F(CountersTest, KeysOfNoPortAreRefused)
{
    EXPECT_EQ(read(fc, {{"SlotPort", ""}})["error"], "object: Missing key attribute in the request");
    EXPECT_EQ(read(fc, {{"SlotPort", "0/1x"}})["error"], "object: Missing key attribute in the request");
    EXPECT_EQ(read(fc, {{"DeviceID", "nonsense"}})["error"], "object: Invalid Port Number");
    EXPECT_EQ(read(ethernet, {{"SlotPort", "0/99"}})["error"], "Failed to retrieve the stats");
    EXPECT_EQ(change(fc, {{"SlotPort", "0/99"}, {"Reset", "1"}}), "object: invalid port number.");

    useRest();
    tarix::model().chassis.model = 162;
    record(3).kind |= PortRecord::ENCRYPTION_RESERVED;
    EXPECT_EQ(read(fc, {{"SlotPort", "0/44"}})["error"],
              "object: This request is not allowed on ports 44-47 reserved for Encryption Support");
}

TEST_F(CountersTest, AResetClearsOnePortWhenAsked)
{
    // A refused reset is reported as text on the object. The three calls before the counter check
    // must leave the counters as they are: 0 asks for nothing, the second is denied, and 2 is no
    // valid action.
    const auto reset = [&](const char* action) { return change(fc, {{"SlotPort", "0/1"}, {"Reset", action}}); };
    EXPECT_EQ(reset("0"), "");
    tarix::fail("ad_has_port_ctrl_by_area", 0);
    EXPECT_EQ(reset("1"), "object: input parameters failed ad check.");
    useRest();
    EXPECT_EQ(reset("2"), "Reset: Invalid input action");
    EXPECT_EQ(record(1).counters.crcErrors, 1u);

    // The reset works in steps, and this one fails after the error counters were cleared.
    // CRCErrors is therefore 0 while FramesReceived keeps 90001. The failure is used up by one
    // call, so the next reset completes.
    tarix::fail("portClrStatsAudit", -4);
    EXPECT_EQ(reset("1"), "Reset: Failed to reset port statistics");
    EXPECT_VALUES(read(fc, {{"SlotPort", "0/1"}}), {"CRCErrors", "0"}, {"FramesReceived", "90001"});
    EXPECT_EQ(reset("1"), "");
    EXPECT_VALUES(read(fc, {{"SlotPort", "0/1"}}), {"FramesReceived", "0"});
    EXPECT_VALUES(read(fc, {{"SlotPort", "0/2"}}), {"FramesReceived", "90002"});
}

TEST_F(CountersTest, StreamedRowsShowNothingOfThePortBefore)
{
    const auto reply = listedWith(MOX_SESSION_STREAM, fc);
    // Cuts out the row of port 0/8, up to the name of the next port. The closing quote in the
    // search text keeps longer port names from matching.
    const size_t start = reply.find("\"0/8\"");
    const auto row = reply.substr(start, reply.find("\"0/9\"") - start);
    EXPECT_HOLDS(reply, "remote-crc-errors");
    EXPECT_LACKS(row, "remote-crc-errors");
    EXPECT_HOLDS(row, "\"in-frames\": 0,");
}

TEST_F(CountersTest, TheDaemonAnswersForTheHistories)
{
    EXPECT_HOLDS(listedWith(0, "FCPortPerformance"), "rx-performance-sample-list\": {\"sample\": [");
    EXPECT_HOLDS(listedWith(0, "FcPortStats"), "invalid-crc-sample-list\": {\"sample\": [");
    useRest();

    // This is a reference into the simulated daemon, so each assignment below changes the answer
    // to the next list. Code -6 becomes a row with an error, whereas -2 gives an empty list.
    auto& reply = tarix::model().part<tarix::StatisticsDaemon>().reply;
    reply = tarix::words({-6});
    EXPECT_EQ(columns(list("FCPortPerformance"), "Name"),
              Texts{"Error in dumping the file because invalid thread ID received from tessilor."});
    EXPECT_EQ(columns(list("FcPortStats"), "Name"),
              Texts{"Error in dumping the file because invalid thread ID is received from tessilor."});
    reply = tarix::words({-2});
    EXPECT_EQ(columns(list("FcPortStats"), "Name"), Texts{});
}

TEST_F(ChassisCountersTest, ListsEthernetPortsAndTheCountersOfAllSwitches)
{
    EXPECT_EQ(columns(list(ethernet), "SlotPort"), (Texts{"1/10", "1/11", "1/14"}));

    session.fabricIds[0] = 128;
    session.fabricIds[1] = 10;
    const auto reply = listedWith(MOX_SESSION_ALL_FABRICS, "VFAllSwitchFCPortStats");
    for (const char* text : {"\"1/0\"", "\"1/28\"", "90028"})
        EXPECT_HOLDS(reply, text);

    enter(1);
    // listedWith left its REST and JSON flags in the session. They must go first, because an empty
    // switch gives no rows without REST but a row with an error under REST.
    session.flags = 0;
    EXPECT_EQ(columns(list(ethernet), "SlotPort"), Texts{});
    useRest();
    MOX_InstanceList none = nullptr;
    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_ETHERNETPORTERRORSTATS_ID, wwn, &none), MOX_SUCCESS, "");
    EXPECT_EQ(columns(shown(owned(none)), "SlotPort"), Texts{"No ports found in the switch"});
}

} // namespace
} // namespace mox::test
