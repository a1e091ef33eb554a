// The statistics and the flows of the performance groups.
#include "platform/switch/switch_records.h"
#include "platform/text/words.h"
#include "providers/monitoring/optimizer/classes.h"
#include "providers/monitoring/optimizer/optimizer.h"
#include "tarix/ls.h"

namespace mox {
namespace {

using namespace optimizer;
using Record = PGMonitorRecord;

// ---- Statistics

constexpr Word<> durations[] = {{"5-minute", Record::FIVE_MINUTES}, {"24-hour", Record::DAY}};
constexpr Word<> categories[] = {{"read", Record::READ}, {"write", Record::WRITE}, {"read-write", Record::READ_WRITE}};

// Data for all groups of an answer, read only once.
struct Circumstances {
    Circumstances()
    {
        fswitchGetPgInfo(channels);
        limit = get_tq_scale_limit();
    }

    bool shows(const Record& record) const { return !isEmpty(record.id) && !isHidden(record.id, profile); }

    int32_t profile = activeProfileId();
    PGInfoEntry channels[TO_MOST_GROUPS]{};
    ScaleLimit limit;
};

struct Statistics {
    const Circumstances& all;
    const Record& record;
    const Word<>& duration;
    const Word<>& category;
};
using StatisticsGet = GetFrom<Statistics>;

void getDescription(StatisticsGet& get)
{
    char text[256] = {};
    getPGdescFromPGID(get.from.record.id.high, get.from.record.id.low, text, get.from.all.profile);
    get.value(textOfField(text));
}

void getVirtualChannels(StatisticsGet& get)
{
    const auto& channels = get.from.all.channels;
    if (std::ranges::count(channels, PGId{}, &PGInfoEntry::id) == std::ssize(channels)) // the switch has not answered
        return get.unsupported();
    const auto* info = std::ranges::find(channels, get.from.record.id, &PGInfoEntry::id);
    std::vector<MapEntry> entries;
    for (int channel = 0; info != std::end(channels) && channel < 64; ++channel) {
        if (info->virtualChannels >> channel & 1)
            entries.push_back({"virtual-channel", std::to_string(channel), mox_ptype_uint64});
    }
    get.maps(entries);
}

// Shows a sum over all flows. Beyond the scale limit some flows are not measured, and the sum would be wrong.
void showSum(StatisticsGet& get, uint64_t sum)
{
    get.from.all.limit == ScaleLimit::Within ? get.value(sum) : get.unsupported();
}

template <auto counter>
void getSum(StatisticsGet& get)
{
    showSum(get, get.from.record.statistics[get.from.duration.value][get.from.category.value].*counter);
}

void getFlowCount(StatisticsGet& get)
{
    showSum(get, get.from.record.statistics[Record::FIVE_MINUTES][get.from.category.value].flows);
}

constexpr FillRule<Statistics> statisticsRules[] = {
    {PERFORMANCEGROUPS_IDENTIFIER, [](auto& get) { get.value(groupName(get.from.record.id, get.from.all.profile)); }},
    {PERFORMANCEGROUPS_STATSDURATION, [](auto& get) { get.value(get.from.duration.word); }},
    {PERFORMANCEGROUPS_IOCATEGORY, [](auto& get) { get.value(get.from.category.word); }},
    {PERFORMANCEGROUPS_PGDESCRIPTION, getDescription},
    {PERFORMANCEGROUPS_VIRTUALCHANNELS, getVirtualChannels},
    {PERFORMANCEGROUPS_AGGREGATETHROUGHPUT, getSum<&PGStatistics::throughput>},
    {PERFORMANCEGROUPS_AGGREGATEIOPS, getSum<&PGStatistics::iops>},
    {PERFORMANCEGROUPS_MAXIOLATENCY, getSum<&PGStatistics::longestLatency>},
    {PERFORMANCEGROUPS_IOERRORS, getSum<&PGStatistics::errors>},
    {PERFORMANCEGROUPS_FLOWCOUNT, getFlowCount},
    {PERFORMANCEGROUPS_AGGREGATEVIOLATION, getSum<&PGStatistics::violations>},
};

const Word<>& requiredWord(const ObjectRequest& request, const MOX_PropertyDesc& key, std::span<const Word<>> words,
                           const char* missing, const char* unknown)
{
    const auto* word = findWord(words, requiredKey(request, key, missing), Match::AnyCase);
    if (!word)
        refuseObject(request, MOX_MISSING_KEY, unknown);
    return *word;
}

// ---- Flows

struct Flow : CFSFlowRecord {
    int32_t profile;
};

constexpr FillRule<Flow> flowRules[] = {
    {PERFORMANCEGROUPFLOWS_IDENTIFIER, [](auto& get) { get.value(groupName(get.from.group, get.from.profile)); }},
    {PERFORMANCEGROUPFLOWS_SOURCEPID, [](auto& get) { get.value(portIdText(get.from.source >> 8)); }},
    {PERFORMANCEGROUPFLOWS_DESTINATIONPID, [](auto& get) { get.value(portIdText(get.from.destination >> 8)); }},
    {PERFORMANCEGROUPFLOWS_VIRTUALCHANNEL, [](auto& get) { get.value(get.from.virtualChannel); }},
};

} // namespace

MOX_Result mox_GetPGStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = requiredKey(request, ZORVANT_PERFORMANCEGROUPS_IDENTIFIER_ID, missingName);
    const auto& duration =
        requiredWord(request, ZORVANT_PERFORMANCEGROUPS_STATSDURATION_ID, durations,
                     "Missing key property: Stats Duration", "Error: Stats duration can be 5-minute or 24-hour");
    const auto& category =
        requiredWord(request, ZORVANT_PERFORMANCEGROUPS_IOCATEGORY_ID, categories, "Missing key property: IO Category",
                     "Error: IO category can be Read or write or read-write");

    const MonitorData data(TO_LOCAL_DATA);
    if (data.isMissing())
        request.refuse(MOX_NO_DATA, noMonitorData);
    if (readProfiles().empty())
        refuseObject(request, MOX_MISSING_KEY, noProfileData);
    const Circumstances all;
    if (all.limit == ScaleLimit::MonitorOff)
        refuseObject(request, MOX_NO_DATA, monitorIsOff);

    for (const auto& record : data.records()) {
        if (all.shows(record) && matchesWord(name, groupName(record.id, all.profile), Match::AnyCase))
            return fillFrom(session, *instance, Statistics{all, record, duration, category}, statisticsRules);
    }
    refuseObject(request, MOX_NO_DATA, "Requested PG not Found");
}

MOX_Result mox_EnumeratePGStatsInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                        MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const MonitorData data(TO_LOCAL_DATA);
    if (data.isMissing() || readProfiles().empty())
        return failure(MOX_NO_RESOURCES, noObjects);
    const Circumstances all;
    if (all.limit == ScaleLimit::MonitorOff)
        return failure(MOX_NO_RESOURCES, monitorIsOff);

    for (const auto& record : data.records()) {
        if (!all.shows(record))
            continue;
        for (const auto& duration : durations) {
            for (const auto& category : categories)
                list.add(Statistics{all, record, duration, category}, statisticsRules);
        }
    }
    return list.size() == 0 ? failure(MOX_NO_RESOURCES, noObjects) : list.finish(IfNone::NullList);
}

MOX_Result mox_EnumeratePGFlowsInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                        MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const int32_t most = cfs_get_max_flow_count();
    if (most <= 0)
        return failure(MOX_NO_RESOURCES, noObjects);
    const auto flows = readFlows(ls_get_attribute(getMySwitch(), "FID", nullptr), most);
    const int32_t profile = activeProfileId();
    for (const auto& flow : flows) {
        if (flow.slot >= 0)
            list.add(Flow{flow, profile}, flowRules);
    }
    return list.finish(flows.empty() ? IfNone::AddEmptyList : IfNone::NoEntries);
}

} // namespace mox
