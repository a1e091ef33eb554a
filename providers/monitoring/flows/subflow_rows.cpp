#include "providers/monitoring/flows/subflow_rows.h"

#include <ctime>

#include <mox/monitoring.h>

#include "core/kit/list_values.h"
#include "platform/allocated.h"
#include "providers/monitoring/flows/classes.h"
#include "providers/monitoring/monitoring_errors.h"

namespace mox {
namespace {

constexpr float perMegabyte = 1.0f / (1 << 20);

uint32_t flagOfHeader(const StatisticsSection& section)
{
    if (section.flags & StatisticsSection::FRAMES)
        return FRAME_STATISTICS |
               (section.flags & StatisticsSection::SCSI_WITH_FRAMES ? SCSI_STATISTICS : NO_STATISTICS);
    if (section.flags & StatisticsSection::SCSI)
        return SCSI_STATISTICS;
    if (section.flags & StatisticsSection::RECEIVED_FRAMES)
        return RECEIVE_STATISTICS;
    return section.flags & StatisticsSection::TRANSMITTED_FRAMES ? TRANSMIT_STATISTICS : NO_STATISTICS;
}

// Stats rows and IO rows (Io, Nvme) differ in their decimals, and in how they show a counter that the flow lacks.
enum class RowKind { Stats, Io, Nvme };

struct SubflowGet : PropertyGet {
    SubflowGet(MOX_Session* session, MOX_Instance& row, const Subflow& subflow, RowKind kind)
        : PropertyGet(session, row), subflow(subflow), kind(kind),
          entry(entriesOf<StatisticsEntry>(subflow.section)[subflow.index]),
          named(entriesOf<StatisticsEntry>(subflow.section).back().fieldMask),
          wild(entriesOf<StatisticsEntry>(subflow.section).back().wildcardMask)
    {
    }

    bool has(StatsFlag flag) const { return subflow.statsFlag & flag; }

    void counter(bool isCounted, uint64_t count)
    {
        if (isCounted || kind == RowKind::Stats)
            value(isCounted ? count : UINT64_MAX);
    }

    void megabytes(float amount) { value(format(kind == RowKind::Stats ? "%f" : "%.2f", static_cast<double>(amount))); }

    const Subflow& subflow;
    const RowKind kind;
    const StatisticsEntry& entry;
    const uint32_t named; // FlowField bits of what the flow's definition names
    const uint32_t wild;  // FlowField bits of what it names with a wildcard
};

// ---- The ends of a subflow. Those that the flow does not distinguish have no text

using End = int32_t FlowEnds::*;
using EndText = std::optional<std::string>(const SubflowGet&);

template <FlowField field, End end>
std::optional<std::string> deviceOf(const SubflowGet& get)
{
    if (!(get.wild & FLOW_DEVICES_AND_PORTS) && !(get.named & field))
        return std::nullopt;
    return get.entry.ends.*end == FLOW_WILDCARD ? "*" : format("%06x", get.entry.ends.*end);
}

template <FlowField field, End end>
std::optional<std::string> fabricOf(const SubflowGet& get)
{
    if (!((get.wild | get.named) & field))
        return std::nullopt;
    const bool showsWildcard = get.wild & field || get.kind != RowKind::Stats;
    return showsWildcard && get.entry.ends.*end == FLOW_WILDCARD ? "*" : std::to_string(get.entry.ends.*end);
}

template <FlowField field, int32_t StatisticsEntry::*domain>
std::optional<std::string> domainOf(const SubflowGet& get)
{
    return get.wild & get.named & field ? std::optional(std::to_string(get.entry.*domain)) : std::nullopt;
}

template <FlowField field, End end>
std::optional<std::string> numberOf(const SubflowGet& get)
{
    return get.named & field ? std::optional(std::to_string(get.entry.ends.*end)) : std::nullopt;
}

constexpr EndText* sourceDevice = deviceOf<FLOW_SOURCE_DEVICE, &FlowEnds::sourceDevice>;
constexpr EndText* destinationDevice = deviceOf<FLOW_DESTINATION_DEVICE, &FlowEnds::destinationDevice>;
constexpr EndText* sourceFabric = fabricOf<FLOW_SOURCE_FABRIC, &FlowEnds::sourceFabric>;
constexpr EndText* destinationFabric = fabricOf<FLOW_DESTINATION_FABRIC, &FlowEnds::destinationFabric>;
constexpr EndText* sourcePort = numberOf<FLOW_SOURCE_PORT, &FlowEnds::sourcePort>;
constexpr EndText* destinationPort = numberOf<FLOW_DESTINATION_PORT, &FlowEnds::destinationPort>;

template <EndText* textOfEnd>
void getEnd(SubflowGet& get)
{
    if (const auto text = textOfEnd(get))
        get.value(*text);
}

template <FlowField field, int32_t StatisticsEntry::*domain>
void getDomain(SubflowGet& get)
{
    if (domainOf<field, domain>(get))
        get.value(get.entry.*domain);
}

void mox_AddIosKeyProperty(SubflowGet& get)
{
    constexpr std::pair<const char*, EndText*> parts[] = {
        {"srcdev", sourceDevice},
        {"dstdev", destinationDevice},
        {"sfid", sourceFabric},
        {"dfid", destinationFabric},
        {"srcdomain", domainOf<FLOW_SOURCE_DOMAIN, &StatisticsEntry::sourceDomain>},
        {"dstdomain", domainOf<FLOW_DESTINATION_DOMAIN, &StatisticsEntry::destinationDomain>},
        {"srcport", sourcePort},
        {"dstport", destinationPort},
    };
    std::vector<MapEntry> entries;
    for (const auto& [name, textOfEnd] : parts) {
        if (const auto text = textOfEnd(get))
            entries.push_back({name, *text});
    }
    get.maps(entries);
}

// ---- Counters

struct Direction {
    FrameCounters StatisticsEntry::*counters;
    FlowField port;
    StatsFlag alone; // flag of a section that counts only this direction
};
constexpr Direction tx{&StatisticsEntry::transmit, FLOW_DESTINATION_PORT, TRANSMIT_STATISTICS};
constexpr Direction rx{&StatisticsEntry::receive, FLOW_SOURCE_PORT, RECEIVE_STATISTICS};

bool countsFully(const SubflowGet& get, const Direction& direction)
{
    return get.has(FRAME_STATISTICS) && ((get.named | get.wild) & direction.port || get.named & FLOW_BOTH_DIRECTIONS);
}

template <const Direction& direction, auto counter>
void getFrames(SubflowGet& get)
{
    const bool isCounted = get.has(FRAME_STATISTICS) ? countsFully(get, direction) : get.has(direction.alone);
    get.counter(isCounted, get.entry.*direction.counters.*counter);
}

template <const Direction& direction>
void getWords(SubflowGet& get)
{
    get.counter(countsFully(get, direction), (get.entry.*direction.counters).words);
}

template <const Direction& direction>
void getThroughput(SubflowGet& get)
{
    if (countsFully(get, direction))
        get.megabytes(static_cast<float>((get.entry.*direction.counters).throughput) * perMegabyte);
}

template <auto counter>
void getScsi(SubflowGet& get)
{
    get.counter(get.has(SCSI_STATISTICS), get.entry.scsi[0].*counter + get.entry.scsi[1].*counter);
}

// Shows the sum of the two data rates in megabytes. Of the second rate only whole megabytes count.
template <auto rate>
void getDataRate(SubflowGet& get)
{
    const auto& [first, second] = get.entry.scsi;
    if (get.has(SCSI_STATISTICS))
        get.megabytes(static_cast<float>(first.*rate) * perMegabyte + static_cast<float>(second.*rate >> 20));
}

std::string mox_stats_time(const timeval& stamp)
{
    tm parts{};
    char text[64] = {};
    return localtime_r(&stamp.tv_sec, &parts) && strftime(text, sizeof text, "%a %b %d %H:%M:%S %Z %Y", &parts) ? text
                                                                                                                : "";
}

template <StatsFlag flag>
void getStamp(SubflowGet& get)
{
    if (get.has(flag))
        get.value(mox_stats_time(get.subflow.section.stamp));
}

void getSubFlowId(SubflowGet& get)
{
    get.value(subFlowText(STATISTICS_SUBFLOW, nullptr, &get.subflow.section, get.subflow.index));
}

void getTimeOfReading(SubflowGet& get)
{
    if (get.kind == RowKind::Io)
        get.value(time(nullptr));
}

constexpr PropertyRule<SubflowGet> statsRules[] = {
    {TREVANE_STATS_STATS_SRCDEV, getEnd<sourceDevice>},
    {TREVANE_STATS_STATS_DSTDEV, getEnd<destinationDevice>},
    {TREVANE_STATS_STATS_SFID, getEnd<sourceFabric>},
    {TREVANE_STATS_STATS_DFID, getEnd<destinationFabric>},
    {TREVANE_STATS_STATS_SRCDOMAIN, getDomain<FLOW_SOURCE_DOMAIN, &StatisticsEntry::sourceDomain>},
    {TREVANE_STATS_STATS_DSTDOMAIN, getDomain<FLOW_DESTINATION_DOMAIN, &StatisticsEntry::destinationDomain>},
    {TREVANE_STATS_STATS_SRCPORT, getEnd<sourcePort>},
    {TREVANE_STATS_STATS_DSTPORT, getEnd<destinationPort>},
    {TREVANE_STATS_STATS_TXFCNT, getFrames<tx, &FrameCounters::frames>},
    {TREVANE_STATS_STATS_RXFCNT, getFrames<rx, &FrameCounters::frames>},
    {TREVANE_STATS_STATS_AVETXFRAMESIZE, getFrames<tx, &FrameCounters::averageFrameSize>},
    {TREVANE_STATS_STATS_AVERXFRAMESIZE, getFrames<rx, &FrameCounters::averageFrameSize>},
    {TREVANE_STATS_STATS_TXFRT, getFrames<tx, &FrameCounters::frameRate>},
    {TREVANE_STATS_STATS_RXFRT, getFrames<rx, &FrameCounters::frameRate>},
    {TREVANE_STATS_STATS_TXWDCNT, getWords<tx>},
    {TREVANE_STATS_STATS_RXWDCNT, getWords<rx>},
    {TREVANE_STATS_STATS_TXTH, getThroughput<tx>},
    {TREVANE_STATS_STATS_RXTH, getThroughput<rx>},
    {TREVANE_STATS_STATS_RDCNT, getScsi<&ScsiCounters::reads>},
    {TREVANE_STATS_STATS_WCNT, getScsi<&ScsiCounters::writes>},
    {TREVANE_STATS_STATS_RDRT, getScsi<&ScsiCounters::readRate>},
    {TREVANE_STATS_STATS_WRRT, getScsi<&ScsiCounters::writeRate>},
    {TREVANE_STATS_STATS_RDDATA, getScsi<&ScsiCounters::readData>},
    {TREVANE_STATS_STATS_WRDATA, getScsi<&ScsiCounters::writeData>},
    {TREVANE_STATS_STATS_RDR, getDataRate<&ScsiCounters::readDataRate>},
    {TREVANE_STATS_STATS_WDR, getDataRate<&ScsiCounters::writeDataRate>},
    {TREVANE_STATS_STATS_LUN, getEnd<numberOf<FLOW_LUN, &FlowEnds::lun>>},
    {TREVANE_STATS_STATS_TIME_FRAMESTAT, getStamp<FRAME_STATISTICS>},
    {TREVANE_STATS_STATS_TIME_SCSISTAT, getStamp<SCSI_STATISTICS>},
    {TREVANE_STATS_STATS_SUBFLOWID, getSubFlowId},
};

constexpr PropertyRule<SubflowGet> ioRules[] = {
    {TREVANE_STATS_IOS_FLOWID, mox_AddIosKeyProperty},
    {TREVANE_STATS_IOS_TXFCNT, getFrames<tx, &FrameCounters::frames>},
    {TREVANE_STATS_IOS_RXFCNT, getFrames<rx, &FrameCounters::frames>},
    {TREVANE_STATS_IOS_AVETXFRAMESIZE, getFrames<tx, &FrameCounters::averageFrameSize>},
    {TREVANE_STATS_IOS_AVERXFRAMESIZE, getFrames<rx, &FrameCounters::averageFrameSize>},
    {TREVANE_STATS_IOS_TXFRT, getFrames<tx, &FrameCounters::frameRate>},
    {TREVANE_STATS_IOS_RXFRT, getFrames<rx, &FrameCounters::frameRate>},
    {TREVANE_STATS_IOS_TXWDCNT, getWords<tx>},
    {TREVANE_STATS_IOS_RXWDCNT, getWords<rx>},
    {TREVANE_STATS_IOS_TXTH, getThroughput<tx>},
    {TREVANE_STATS_IOS_RXTH, getThroughput<rx>},
    {TREVANE_STATS_IOS_RDCNT, getScsi<&ScsiCounters::reads>},
    {TREVANE_STATS_IOS_WCNT, getScsi<&ScsiCounters::writes>},
    {TREVANE_STATS_IOS_RDRT, getScsi<&ScsiCounters::readRate>},
    {TREVANE_STATS_IOS_WRRT, getScsi<&ScsiCounters::writeRate>},
    {TREVANE_STATS_IOS_RDDATA, getScsi<&ScsiCounters::readData>},
    {TREVANE_STATS_IOS_WRDATA, getScsi<&ScsiCounters::writeData>},
    {TREVANE_STATS_IOS_RDR, getDataRate<&ScsiCounters::readDataRate>},
    {TREVANE_STATS_IOS_WDR, getDataRate<&ScsiCounters::writeDataRate>},
    {TREVANE_STATS_IOS_TIME_FRAMESTAT, getStamp<FRAME_STATISTICS>},
    {TREVANE_STATS_IOS_TIME_SCSISTAT, getStamp<SCSI_STATISTICS>},
    {TREVANE_STATS_IOS_SUBFLOWID, getSubFlowId},
    {TREVANE_STATS_IOS_TIMESTAMP, getTimeOfReading},
};

} // namespace

uint32_t statsFlagOf(const StatisticsSection& section)
{
    const auto& last = entriesOf<StatisticsEntry>(section).back();
    return last.auxMask || last.wildcardMask ? FRAME_STATISTICS : flagOfHeader(section);
}

uint32_t mox_get_stats_flag(const StatisticsSection& section)
{
    if (entriesOf<StatisticsEntry>(section).back().wildcardMask)
        return FRAME_STATISTICS;
    if (const uint32_t flag = flagOfHeader(section))
        return flag;
    if (section.ioKind & StatisticsSection::SCSI_IO)
        return SCSI_IO_STATISTICS;
    return section.ioKind & StatisticsSection::NVME_IO ? NVME_STATISTICS : NO_STATISTICS;
}

void mox_printFlowStatsInfo(MOX_Session* session, MOX_Instance& row, const Subflow& subflow)
{
    SubflowGet get(session, row, subflow, RowKind::Stats);
    check(getProperties(get, statsRules));
}

void mox_fillIOStats(MOX_Session* session, MOX_Instance& row, const Subflow& subflow)
{
    SubflowGet get(session, row, subflow, RowKind::Io);
    check(getProperties(get, ioRules));
}

void mox_fillNVMeStats(MOX_Session* session, MOX_Instance& row, const Subflow& subflow)
{
    SubflowGet get(session, row, subflow, RowKind::Nvme);
    check(getProperties(get, ioRules));
}

std::string subFlowText(SubFlowKind kind, const FlowDefinition* definition, const void* section, size_t index)
{
    char text[512] = {};
    tqGetSubFlowString(kind, definition, section, static_cast<int>(index), text, sizeof text);
    return std::string(textOfField(text));
}

} // namespace mox

using namespace mox;

MOX_Result mox_fillBriefStats()
{
    return success();
}

MOX_Result mox_fillR4BriefStats(MOX_Session* session, MOX_Instance* instance, int32_t entry,
                                const StatisticsSection* section)
{
    return guarded([&] {
        if (!section || entry < 0 || static_cast<uint32_t>(entry) >= section->count)
            return failure(MOX_INVALID_PARAMETER);
        const Subflow subflow{*section, static_cast<size_t>(entry), SCSI_STATISTICS};
        SubflowGet get(session, requiredObject(session, instance, noInput), subflow, RowKind::Io);
        for (const auto* descriptor : {&ZORVANT_TREVANE_STATS_IOS_RDCNT_ID, &ZORVANT_TREVANE_STATS_IOS_WCNT_ID,
                                       &ZORVANT_TREVANE_STATS_IOS_RDRT_ID, &ZORVANT_TREVANE_STATS_IOS_WRRT_ID,
                                       &ZORVANT_TREVANE_STATS_IOS_RDDATA_ID, &ZORVANT_TREVANE_STATS_IOS_WRDATA_ID,
                                       &ZORVANT_TREVANE_STATS_IOS_RDR_ID, &ZORVANT_TREVANE_STATS_IOS_WDR_ID}) {
            get.property = &property(session, *instance, *descriptor);
            findRule(ioRules, descriptor->index)->get(get);
        }
        return success();
    });
}

MOX_Result mox_print_IO_stats(MOX_Property* histogram, const uint64_t values[6], uint32_t bucket, uint32_t group)
{
    static constexpr const char* metrics[] = {"IOCnt",        "IOPS-Max", "IOPS-Avg6sec", "IOPS-AvgAll",
                                              "IOPS-Acu6sec", "6Sec-Max", "All-Max",      "6Sec-Avg",
                                              "All-Avg",      "Acu6sec",  "Acu"};
    static constexpr const char* sizes[] = {"le-8K", "8K-64K", "64K-512K", "ge-512K", "ALL"};
    constexpr size_t inFirstGroup = 5;
    return guarded([&] {
        if (!histogram || !values || group > 1 || histogram->id->type != mox_ptype_valuemap_array)
            return failure(MOX_INVALID_PARAMETER);
        std::vector<MapEntry> entries;
        for (const auto& entry : mapsOf(*histogram))
            entries.push_back({std::string(idOfEntry(entry)), std::string(textOfEntry(entry))});
        const size_t count = inFirstGroup + group;
        const bool hasPlace = bucket < std::size(sizes);
        const size_t first = hasPlace ? bucket * count : 0;
        entries.resize(std::max(entries.size(), first + count));
        for (size_t i = 0; i < count; ++i)
            entries[first + i] = {format("%s(%s)", metrics[group * inFirstGroup + i], hasPlace ? sizes[bucket] : "ALL"),
                                  std::to_string(values[i])};
        setMaps(*histogram, entries);
        return success();
    });
}

MOX_Result mox_printBriefStats(MOX_Session* session, MOX_Instance* instance, const uint64_t values[8])
{
    static constexpr struct {
        const MOX_PropertyDesc* descriptor;
        const char* metric;
        const char* failureText;
    } pairs[] = {
        {&ZORVANT_TREVANE_STATS_IOS_RDSTATUSTIME_ID, "comp_time_max",
         "ERROR:RDSTATUSTIME: Unable to bind data in response"},
        {&ZORVANT_TREVANE_STATS_IOS_RD1RESPTIME_ID, "first_resp_max",
         "ERROR:RD1RESPTIME:Unable to bind data in response"},
        {&ZORVANT_TREVANE_STATS_IOS_RDIOCOUNT_ID, "iops_avg", "ERROR:RDIOCOUNT: Unable to bind data in response"},
        {&ZORVANT_TREVANE_STATS_IOS_RDPENDINGIOS_ID, "pending_ios_max",
         "ERROR:RDPENDINGIOS: Unable to bind data in response"},
    };
    if (!session || !instance || !values)
        return failure(MOX_INVALID_PARAMETER);
    for (const auto& pair : pairs) {
        const auto result = guarded([&] {
            const MapEntry entries[] = {{format("%s_6sec", pair.metric), std::to_string(values[0])},
                                        {format("%s_all", pair.metric), std::to_string(values[1])}};
            setMaps(property(session, *instance, *pair.descriptor), entries);
            return success();
        });
        if (failed(result))
            return failure(result.code, pair.failureText);
        values += 2;
    }
    return success();
}
