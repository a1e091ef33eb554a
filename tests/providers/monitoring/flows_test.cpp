#include <mox/classes/monitoring_flows.h>
#include <mox/monitoring.h>

#include "platform/system/files.h"
#include "platform/text/comma_lists.h"
#include "tests/documents.h"
#include "tests/providers/monitoring/monitoring_test.h"

namespace mox::test {
namespace {

struct FlowStatistics : MonitoringTest {
    std::vector<Object> rowsOf(const char* association, const std::string& name = "host_to_array")
    {
        // Clears the REST flag itself, so a test that calls this goes on with a plain session.
        session.flags = 0;
        return follow("Trevane_Stats", {{"flowName", name}}, association);
    }

    tarix::Flows& flows = state<tarix::Flows>();
    tarix::NamedFlow& flow = flows.named.at("host_to_array");
};

TEST_F(FlowStatistics, AssociationsAreChosenByName)
{
    // Association names are matched without regard to case; a name that is not known gives an
    // error row.
    EXPECT_VALUES(rowsOf("MIRROR").at(0), {"framecount", "256"});
    EXPECT_VALUES(rowsOf("Other").at(0), {"error", "TQ association class not recognized\n"});
    EXPECT_VALUES(rowsOf("Stats", "unknown").at(0), {"error", "The flow does not exist"});
    // An existing flow without mirror data gives no rows at all, unlike an unknown flow, which
    // gives an error.
    EXPECT_TRUE(rowsOf("Mirror", "sys_mon_all_fports").empty());
    tarix::fail("tqIsSupportedPlatform", -7);
    EXPECT_TRUE(rowsOf("Stats").at(0).contains("error"));
}

TEST_F(FlowStatistics, SeveralGeneratedSubflowsEndWithASummary)
{
    EXPECT_VALUES(rowsOf("generator").at(0), {"RXCount", "120000"}, {"TXCount", "-1"});
    // Three equal subflows give three rows and a summary. The received count, which a single
    // subflow shows in its own row, then stands in the summary, and the first row has -1.
    flow.generated.resize(3, flow.generated[0]);
    flow.generator->count = 1000;
    const auto rows = rowsOf("Generator");
    ASSERT_EQ(rows.size(), 4u);
    EXPECT_VALUES(rows[0], {"RXCount", "-1"});
    EXPECT_VALUES(rows[3], {"srcdev", "*"}, {"RXCount", "120000"});
}

TEST_F(FlowStatistics, RowsShowTheCountersThatTheFlowHas)
{
    auto& entry = flow.counted[0];
    // The rates add up to 8 MiB and 1000 bytes. Six decimals would show the rest as 8.000954, so
    // "8.000000" proves that it is dropped before the number is formatted.
    entry.scsi[0].readDataRate = 3'145'728;
    entry.scsi[1].readDataRate = 5'242'880 + 1000;
    EXPECT_VALUES(rowsOf("Stats").at(0), {"RDR", "8.000000"}, {"TxFrt", "6000"});
    EXPECT_VALUES(rowsOf("IOStats").at(0), {"RDR", "8.00"}, {"RdCnt", "12000"});

    // Only received frames remain flagged. Stats rows then mark missing counters with -1 and a
    // missing rate with an empty text, while IOStats rows show 0.
    flow.statistics->flags = StatisticsSection::RECEIVED_FRAMES;
    EXPECT_VALUES(rowsOf("Stats").at(0), {"RxFrt", "6000"}, {"TxFCnt", "-1"}, {"RxWdCnt", "-1"}, {"RDR", ""});
    EXPECT_VALUES(rowsOf("IOStats").at(0), {"RxFrt", "6000"}, {"TxFCnt", "0"});
    flow.statistics->ioKind = StatisticsSection::NVME_IO;
    EXPECT_VALUES(rowsOf("IOStats").at(0), {"RxFrt", "6000"}, {"TimeStamp", "0"});
    flow.statistics->ioKind = StatisticsSection::SCSI_IO;
    entry.auxMask = 1; // has an effect on Stats rows only
    EXPECT_VALUES(rowsOf("Stats").at(0), {"TxFrt", "6000"});
    EXPECT_VALUES(rowsOf("IOStats").at(0), {"TxFrt", "0"});
    flow.counted.clear();
    EXPECT_TRUE(rowsOf("IOStats").empty());

    auto& all = flows.named.at("sys_mon_all_fports").counted;
    // An entry whose kind is 0 is skipped, so the list is one row shorter.
    all[1].kind = 0;
    EXPECT_EQ(rowsOf("IOStats", "sys_mon_all_fports").size(), all.size() - 1);
}

TEST_F(FlowStatistics, OneSubflowIsFoundByItsKey)
{
    session.flags = 0;
    // Devices are compared as hexadecimal and the lun as decimal: "10" finds source device 16, and
    // lun=10 finds 10. The text "0a" means device 10 and finds nothing. The "*" accepts
    // destination 32.
    flow.counted[0].ends = {.sourceDevice = 16, .destinationDevice = 32, .sourcePort = 3, .lun = 10};
    const auto subflow = [&](const char* source) {
        const auto key = std::string("flowname=host_to_array|lun=10|dstdev=*|srcdev=") + source;
        return read("Trevane_Stats_Ios", {{"FlowId", key}});
    };
    EXPECT_VALUES(subflow("10"), {"FlowId", "srcdev=000010|dstdev=000020|srcport=3"}, {"WCnt", "6000"});
    EXPECT_VALUES(subflow("0a"), {"error", "specified flow combination is not found"});
}

TEST_F(FlowStatistics, BusyPortsAreReadWholeUpToALimit)
{
    // The second port has no flows but must still get a row, with a count of 0.
    flows.byPort = {{1, std::vector(1500, WatchedFlow{7, 0xa, 0xb})}, {2, {}}};
    const auto reply = json("TwPortMetaData", "EnumerateInstances");
    size_t listed = 0;
    // Each listed flow shows its source once as '0xa', so counting that text counts the flows. The
    // step in the loop moves past the last match, without which find would return the same place
    // forever.
    for (size_t place = 0; (place = reply.find("'0xa'", place)) != reply.npos; ++place)
        ++listed;
    EXPECT_EQ(listed, 1500u);
    EXPECT_VALUES(list("TwPortMetaData").at(1), {"Name", "0/2"}, {"FlowCount", "0"});
    // Port 2 alone exceeds the limit, yet the first row of the list becomes the error.
    flows.byPort[2].resize(9000);
    EXPECT_VALUES(list("TwPortMetaData").at(0), {"error", "MetaData from TW returned flows greater than 8k"});
    session.flags = 0; // a plain session, whose reply is streamed
    const auto& entry = *MOX_getClassByName("Zorvant_TwPortMetaData");
    EXPECT_HOLDS(answerTo(session, wwn, requestFor(entry, Form::PlainXml, "EnumerateInstances")).reply,
                 "greater than 8k");
}

TEST_F(FlowStatistics, TopFlowsAreAlwaysTwentyFiveAndDumpedOnDemand)
{
    flows.top = {};
    // Rows come as five places for each of five metrics, so metric 4, place 0 is row 4 * 5 + 0 =
    // 20. Places without a flow are listed too, which makes 25 rows here.
    flows.top.byMetric[4][0] = {{1, 0xa, 0xb}, 99};
    // Parents come before the folders inside them.
    for (const char* folder : {"/tmp/tarix", "/var", "/var/log"})
        makeFolder(folder, 0700);
    // The presence of this file turns the dump on, so it has to exist before the list is
    // requested.
    ASSERT_TRUE(writeFile("/tmp/tarix/.enabletwtopflows", ""));
    const auto rows = list("TwTopFlows");
    ASSERT_EQ(rows.size(), 25u);
    EXPECT_VALUES(rows[20], {"SID", "0xa"}, {"MetricType", "bits-per-second"}, {"MetricValue", "99"});
    EXPECT_HOLDS(readFile("/var/log/twtopflows").value_or(""), "vmid 1 sid 0xa did 0xb metric 99\n");
}

TEST_F(FlowStatistics, BriefStatisticsAreTheScsiSumsOfOneEntry)
{
    session.flags = 0;
    // The function gets only the address of the section and finds the entries behind it, so they
    // must follow it directly in memory.
    struct {
        StatisticsSection section;
        StatisticsEntry entries[2];
    } data{};
    // Valid entries are 0 and 1, which is why -1 and 2 are refused below.
    data.section.count = 2;
    auto& [first, second] = data.entries[1].scsi;
    // Both records are added field by field. The sixth sum wraps in 32 bits, UINT32_MAX + 61
    // giving 60. The last two are shown in units of 1 << 20, so 0.5 + 2 gives "2.50" and 1 + 3
    // gives "4.00".
    first = {1, 2, 3, 4, 5, UINT32_MAX, 1 << 19, 1 << 20};
    second = {10, 20, 30, 40, 50, 61, 2 << 20, 3 << 20};
    const auto row = make("Trevane_Stats_Ios");
    for (const int32_t entry : {-1, 2})
        EXPECT_EQ(mox_fillR4BriefStats(&session, row.get(), entry, &data.section).code, MOX_INVALID_PARAMETER);
    EXPECT_EQ(mox_fillR4BriefStats(&session, row.get(), 1, &data.section).code, MOX_SUCCESS);
    // The whole object is compared, so a property set beyond these eight would fail the test too.
    EXPECT_EQ(shown(*row), Object({{"Wrdata", "11"},
                                   {"RDdata", "22"},
                                   {"WCnt", "33"},
                                   {"RdCnt", "44"},
                                   {"WrRt", "55"},
                                   {"RDRt", "60"},
                                   {"Wdr", "2.50"},
                                   {"RDR", "4.00"}}));
}

TEST_F(FlowStatistics, BriefTimesComeInPairs)
{
    session.flags = 0;
    // Two neighbours at a time fill one property, the 6-second value first. The last one shows
    // that all 64 bits are printed as unsigned.
    const uint64_t values[] = {1, 2, 3, 4, 5, 6, 7, UINT64_MAX};
    const auto row = make("Trevane_Stats_Ios");
    EXPECT_EQ(mox_printBriefStats(&session, row.get(), nullptr).code, MOX_INVALID_PARAMETER);
    EXPECT_EQ(mox_printBriefStats(&session, row.get(), values).code, MOX_SUCCESS);
    EXPECT_VALUES(shown(*row), {"RDStatusTime", "comp_time_max_6sec=1|comp_time_max_all=2"},
                  {"RD1RespTime", "first_resp_max_6sec=3|first_resp_max_all=4"},
                  {"RDIOCount", "iops_avg_6sec=5|iops_avg_all=6"},
                  {"RDPendingIOs", "pending_ios_max_6sec=7|pending_ios_max_all=18446744073709551615"});
}

TEST_F(FlowStatistics, EachSizeBucketHasItsPlaceInAHistogram)
{
    session.flags = 0;
    const uint64_t values[] = {1, 2, 3, 4, UINT64_MAX, 6};
    const auto row = make("Trevane_Stats_Ios");
    auto& counts = property(&session, *row, ZORVANT_TREVANE_STATS_IOS_RDIOCOUNT_ID);
    auto& times = property(&session, *row, ZORVANT_TREVANE_STATS_IOS_RDSTATUSTIME_ID);
    const auto entry = [](const MOX_Property& histogram, size_t place) {
        return splitList(shownValue(histogram), "|").at(place);
    };
    // A count histogram has five values per bucket: ALL takes places 0 to 4 and 8K-64K takes 5 to
    // 9. The second call must keep what the first one wrote, as both are checked afterwards.
    EXPECT_EQ(mox_print_IO_stats(&counts, values, 1, 0).code, MOX_SUCCESS);
    EXPECT_EQ(mox_print_IO_stats(&counts, values, 9, 0).code, MOX_SUCCESS);
    EXPECT_EQ(entry(counts, 0), "IOCnt(ALL)=1");
    EXPECT_EQ(entry(counts, 5), "IOCnt(8K-64K)=1");
    EXPECT_EQ(entry(counts, 9), "IOPS-Acu6sec(8K-64K)=18446744073709551615");
    // A time histogram has six values per bucket, so this one fills places 24 to 29, from the
    // first value, 1, to the last, 6.
    EXPECT_EQ(mox_print_IO_stats(&times, values, 4, 1).code, MOX_SUCCESS);
    EXPECT_EQ(entry(times, 24), "6Sec-Max(ALL)=1");
    EXPECT_EQ(entry(times, 29), "Acu(ALL)=6");
    EXPECT_EQ(mox_print_IO_stats(&times, values, 0, 2).code, MOX_INVALID_PARAMETER);
}

TEST_F(FlowStatistics, ATopTalkingFlowBecomesAnObject)
{
    // The ports lie directly behind the flow, whose last field gives their number; the function
    // receives the address of the flow alone.
    const struct {
        TopTalkingFlow flow{0x10400, 0x20500, 250'000, 2};
        TopTalkingFlow::Port ports[2]{{1, 3}, {2, 10}};
    } record;
    MOX_Instance* made = nullptr;
    EXPECT_EQ(mox_CreateTopTalkingFlows(&session, wwn, &record.flow, &made).code, MOX_SUCCESS);
    // The caller owns the instance that the function made, and this frees it at the end of the
    // test.
    const InstancePtr owner(made);
    EXPECT_VALUES(shown(*made), {"SID", "0x010400"}, {"SlotPort", "1/3|2/10"});
    // A rate of 250,000 in the record is 1.0 in the property.
    EXPECT_EQ(find(*made, ZORVANT_TOPTALKINGFLOWS_DATARATE_ID)->value.real32, 1.0f);
}

} // namespace
} // namespace mox::test
