// The definitions and counters of named flows, and the flows of each port.
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/monitoring/calls.h"
#include "tarix/standin/monitoring/observations.h"

using namespace tarix;
using namespace tarix::md;

namespace {

// Serves the definitions, data and strings of named flows, the top flows, and the flows watched on
// each port, all from one Flows record. A caller looks a flow up by name and gets its definition
// or one packed block of its sections. Entries of a section are then turned to text by index,
// which works because dataOf writes the entries directly behind their section's header. An unknown
// name gives noSuchFlow, and an unwatched port gives -1.
constexpr int noSuchFlow = -2501;

Flows& flows()
{
    return here<Flows>();
}

// A count of 0 gives an empty string without reading the records, because the data pointer of an
// empty vector may be null.
template <class Record>
std::string bytesOf(const Record* records, size_t count = 1)
{
    return count ? std::string(reinterpret_cast<const char*>(records), count * sizeof(Record)) : "";
}

// Returns the sections of all active features, whichever one is requested.
FlowData* dataOf(const NamedFlow& flow)
{
    std::string generator, mirror, statistics;
    if (flow.generator)
        generator = bytesOf(&*flow.generator) + bytesOf(flow.generated.data(), flow.generated.size());
    if (flow.mirror)
        mirror = bytesOf(&*flow.mirror);
    if (flow.statistics)
        statistics = bytesOf(&*flow.statistics) + bytesOf(flow.counted.data(), flow.counted.size());
    auto sizes = usedMemory<FlowData>();
    sizes.generatorSize = generator.size();
    sizes.mirrorSize = mirror.size();
    sizes.statisticsSize = statistics.size();
    // The sections lie in the order generator, statistics, mirror, so a reader finds each one by
    // adding up the sizes before it: the mirror starts at the header's size plus generatorSize
    // plus statisticsSize. An inactive feature has size 0 and takes no room. The block comes from
    // malloc and is released with free.
    const std::string block = bytesOf(&sizes) + generator + statistics + mirror;
    return static_cast<FlowData*>(memcpy(malloc(block.size()), block.data(), block.size()));
}

// The cast turns a negative index into a huge one, -1 into 4294967295, so that a single comparison
// with the header's count covers both ends of the range. An index outside it gives null, which the
// caller prints as wildcards.
template <class Section, class Entry>
const FlowEnds* endsIn(const void* section, int index)
{
    const auto* header = static_cast<const Section*>(section);
    return uint32_t(index) < header->count ? &reinterpret_cast<const Entry*>(header + 1)[index].ends : nullptr;
}

} // namespace

void tqLibStatus2ErrStrConversion(int code, int size, char* text)
{
    if (code == noSuchFlow)
        snprintf(text, size, "The flow does not exist");
    else
        snprintf(text, size, "Flow monitoring error %d", code);
}

int tqGetFlowDef(const char* name, FlowDefinition** out, int32_t*, FlowFeatureStates* states)
{
    return answer(__func__, [&] {
        if (!flows().named.contains(name))
            return noSuchFlow;
        const NamedFlow& flow = flows().named.at(name);
        const auto stateOf = [](const auto& section) { return section ? FLOW_FEATURE_ACTIVE : 0; };
        *states = usedMemory<FlowFeatureStates>();
        states->generator = stateOf(flow.generator);
        states->mirror = stateOf(flow.mirror);
        states->statistics = stateOf(flow.statistics);
        *out = allocate<FlowDefinition>();
        (*out)->fields = flow.fields;
        return 0;
    });
}

int tqGetFlowDataByApp(const char* name, int, const FlowDataRequest*, FlowData** out, int32_t*)
{
    return answer(__func__, [&] {
        if (!flows().named.contains(name))
            return noSuchFlow;
        *out = dataOf(flows().named.at(name));
        return 0;
    });
}

void tqGetSubFlowString(int kind, const FlowDefinition*, const void* section, int index, char* text, int size)
{
    const FlowEnds* ends = kind == GENERATOR_SUBFLOW ? endsIn<GeneratorSection, GeneratorEntry>(section, index)
                                                     : endsIn<StatisticsSection, StatisticsEntry>(section, index);
    if (ends)
        snprintf(text, size, "SID(%06x),DID(%06x)", ends->sourceDevice, ends->destinationDevice);
    else
        snprintf(text, size, "SID(*),DID(*)");
}

void tqGetTopFlows(TopFlows* out)
{
    run(__func__, [&] { *out = flows().top; });
}

// The capacity is read as a limit and then overwritten with the number of ports stored, which is
// also the result. With ports 3, 5 and 8 watched and a capacity of 2, the caller gets 3 and 5.
int tqGetValidTidewatchPorts(int* ports, int* capacity)
{
    return answer(__func__, [&] {
        int count = 0;
        for (const auto& [port, watched] : flows().byPort)
            if (count < *capacity)
                ports[count++] = port;
        return *capacity = count;
    });
}

int tqGetPortFlowMetadata(int port, int, int, int, int most, PortFlowMetadata* out)
{
    return answer(__func__, [&] {
        if (!flows().byPort.contains(port))
            return -1;
        leaveUnset(*out);
        const auto& watched = flows().byPort.at(port);
        const auto devices = std::ranges::count(here<Fabric>().devices, port, &Device::port);
        out->port_id = model().records.ports[port].address;
        // The first device is not counted as an additional one: three devices on the port give 1
        // and 2, a single device gives 0 and 0.
        out->is_npiv = devices > 1;
        out->npiv_dev_count = devices > 1 ? devices - 1 : 0;
        out->dev_type = out->protocol = 1;
        out->port_speed = model().ports.at(port).speed;
        // This is the full number of flows, even if it exceeds the entries copied below, which
        // stop at most.
        out->flow_count = watched.size();
        std::copy_n(watched.begin(), std::min<size_t>(most, watched.size()), out->flows);
        return 0;
    });
}
