// The counters of a named flow: the lists of its associations, and the Get of one subflow.
#include <cerrno>

#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "core/kit/required.h"
#include "platform/allocated.h"
#include "platform/log.h"
#include "platform/text/numbers.h"
#include "platform/text/words.h"
#include "providers/monitoring/flows/classes.h"
#include "providers/monitoring/flows/subflow_rows.h"
#include "tarix/platform_kinds.h"

namespace mox {
namespace {

constexpr char noSuchSubflow[] = "specified flow combination is not found";

std::string flowErrorText(int code)
{
    char text[200] = {};
    tqLibStatus2ErrStrConversion(code, sizeof text, text);
    return std::string(textOfField(text));
}

mox_obj_err_t flowError(int code)
{
    return platformError(code, flowErrorText(code), MOX_ERROR, MOX_AREA_TREVANE);
}

struct Feature {
    const char* name;
    FlowFeature code;
    int32_t FlowFeatureStates::*state;
};
constexpr Feature generator{"Generator", FLOW_GENERATOR, &FlowFeatureStates::generator};
constexpr Feature mirror{"Mirror", FLOW_MIRROR, &FlowFeatureStates::mirror};
constexpr Feature statistics{"Stats", FLOW_STATISTICS, &FlowFeatureStates::statistics};

// The definition and data of a flow. The request is refused if they cannot be read.
class Flow {
public:
    Flow(const ObjectRequest& request, std::string_view flowName, const FlowDataRequest& selection = {})
        : request(request), name(flowName), selection(selection)
    {
        if (name.size() >= FLOW_NAME_SIZE)
            request.refuse(MOX_NOT_SUPPORTED, noSuchSubflow);
        if (gettimeofday(&this->selection.now, nullptr) != 0)
            request.refuse(errno, "Unable to get the current time");
        FlowDefinition* found = nullptr;
        const int code = tqGetFlowDef(name.c_str(), &found, &reference, &states);
        definition.reset(found);
        if (code < 0)
            request.refuse(code, flowErrorText(code));
    }

    // Reads the data of a feature. Returns false if the feature is not active.
    bool read(const Feature& feature)
    {
        if (states.*feature.state != FLOW_FEATURE_ACTIVE) {
            MOX_LOG(Info, "%s feature is not active for flow: %s", feature.name, name.c_str());
            return false;
        }
        FlowData* block = nullptr;
        const int code = tqGetFlowDataByApp(name.c_str(), feature.code, &selection, &block, &reference);
        data.reset(block);
        if (code != 0 || !data)
            request.refuse(flowError(code));
        return true;
    }

    bool defines(FlowField field) const { return definition && definition->fields & field; }
    bool hasStatistics() const { return data->statisticsSize >= sizeof(StatisticsSection); }

    const GeneratorSection& generatorSection() const
    {
        return listSection<GeneratorSection, GeneratorEntry>(0, data->generatorSize,
                                                             "Generator has no data to display");
    }

    const StatisticsSection& statisticsSection() const
    {
        return listSection<StatisticsSection, StatisticsEntry>(data->generatorSize, data->statisticsSize,
                                                               "Stats feature has no data to display");
    }

    const MirrorSection& mirrorSection() const
    {
        return section<MirrorSection>(size_t{data->generatorSize} + data->statisticsSize, data->mirrorSize,
                                      "Mirror feature has no data to display");
    }

    const ObjectRequest& request;
    const std::string name;
    Allocated<FlowDefinition> definition;

private:
    template <typename Section>
    Section& section(size_t offset, size_t size, const char* noData) const
    {
        if (size < sizeof(Section))
            request.refuse(MOX_NOT_SUPPORTED, noData);
        return *reinterpret_cast<Section*>(reinterpret_cast<char*>(data.get() + 1) + offset);
    }

    // A section that is a list. Its count is limited to the entries that were received.
    template <typename Section, typename Entry>
    Section& listSection(size_t offset, size_t size, const char* noData) const
    {
        auto& found = section<Section>(offset, size, noData);
        found.count = std::min(found.count, static_cast<uint32_t>((size - sizeof(Section)) / sizeof(Entry)));
        return found;
    }

    FlowDataRequest selection;
    int32_t reference = 0;
    FlowFeatureStates states{};
    Allocated<FlowData> data;
};

// ---- Generator and mirror

// Fills the row of a subflow. If there are several, only a last row for the whole flow has counts: those of the first
// entry.
void mox_printFlowGeneratorInfo(MOX_Instance& row, const Flow& flow, const GeneratorSection& section, size_t index)
{
    const bool isSummary = index == section.count;
    const bool hasCounts = isSummary || section.count == 1;
    const auto& entry = entriesOf<GeneratorEntry>(section)[isSummary ? 0 : index];
    const auto put = [&](const MOX_PropertyDesc& descriptor, auto value) {
        set(flow.request.session, row, descriptor, value);
    };
    const auto device = [&](int32_t address) { return isSummary ? "*" : format("%06x", address); };
    const auto count = [&](FlowField port, uint64_t frames) {
        return hasCounts && flow.defines(port) ? frames : UINT64_MAX;
    };

    put(ZORVANT_TREVANE_STATS_GENERATOR_SRCDEV_ID, device(entry.ends.sourceDevice));
    put(ZORVANT_TREVANE_STATS_GENERATOR_DSTDEV_ID, device(entry.ends.destinationDevice));
    if (flow.defines(FLOW_SOURCE_PORT))
        put(ZORVANT_TREVANE_STATS_GENERATOR_SRCPORT_ID, std::to_string(entry.ends.sourcePort));
    if (flow.defines(FLOW_DESTINATION_PORT))
        put(ZORVANT_TREVANE_STATS_GENERATOR_DSTPORT_ID, std::to_string(entry.ends.destinationPort));
    put(ZORVANT_TREVANE_STATS_GENERATOR_TXCOUNT_ID, count(FLOW_DESTINATION_PORT, entry.transmitted));
    put(ZORVANT_TREVANE_STATS_GENERATOR_RXCOUNT_ID, count(FLOW_SOURCE_PORT, entry.received));
    put(ZORVANT_TREVANE_STATS_GENERATOR_CSCTL_ID, entry.csCtl);
    put(ZORVANT_TREVANE_STATS_GENERATOR_OXID_ID, entry.oxId);
    put(ZORVANT_TREVANE_STATS_GENERATOR_OPTION_ID, section.option);
    put(ZORVANT_TREVANE_STATS_GENERATOR_SUBFLOWID_ID,
        subFlowText(GENERATOR_SUBFLOW, flow.definition.get(), &section, index));
    put(ZORVANT_TREVANE_STATS_GENERATOR_COMPLETERUNS_ID, section.completeRuns);
    put(ZORVANT_TREVANE_STATS_GENERATOR_PERCENTCOMPLETERUNS_ID, section.percentCompleteRuns);
}

MOX_Result mox_Assoc_Zorvant_TQStats_Generator(const Flow& flow, ListBuilder& list)
{
    const auto& section = flow.generatorSection();
    const size_t rows = section.count > 1 ? section.count + 1 : section.count;
    for (size_t index = 0; index < rows; ++index)
        mox_printFlowGeneratorInfo(list.add(), flow, section, index);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox_Assoc_Zorvant_TQStats_Mirror(const Flow& flow, ListBuilder& list)
{
    const auto& section = flow.mirrorSection();
    auto& row = list.add();
    set(flow.request.session, row, ZORVANT_TREVANE_STATS_MIRROR_FRAMECOUNT_ID, section.frames);
    set(flow.request.session, row, ZORVANT_TREVANE_STATS_MIRROR_TXMIRRORFRAMES_ID, section.transmitted);
    set(flow.request.session, row, ZORVANT_TREVANE_STATS_MIRROR_RXMIRRORFRAMES_ID, section.received);
    return list.finish(IfNone::NoEntries);
}

// ---- Statistics

using RowFiller = void(MOX_Session*, MOX_Instance&, const Subflow&);

// Lists the entries for which `fillerOf` returns a function. Without any counters, the result is a NULL list.
MOX_Result listSubflows(const Flow& flow, ListBuilder& list, uint32_t (*flagOf)(const StatisticsSection&),
                        const auto& fillerOf)
{
    const auto& section = flow.statisticsSection();
    if (section.count == 0)
        return list.finish(IfNone::NoEntries);
    const uint32_t flag = flagOf(section);
    if (flag == NO_STATISTICS)
        return list.finish(IfNone::NullList);
    for (size_t index = 0; index < section.count; ++index) {
        if (RowFiller* fill = fillerOf(entriesOf<StatisticsEntry>(section)[index]))
            fill(flow.request.session, list.add(), {section, index, flag});
    }
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox_Assoc_Zorvant_TQStats_Stats(const Flow& flow, ListBuilder& list)
{
    return listSubflows(flow, list, statsFlagOf, [](const StatisticsEntry&) { return mox_printFlowStatsInfo; });
}

// Whether it is a predefined flow with both SCSI and NVMe entries. Then each entry tells its own kind.
bool hasBriefStatistics(const Flow& flow)
{
    return (flow.name == "sys_mon_all_fports" || flow.name == "sys_mon_all_vms") &&
           (is_r4_platform() || is_r4_plus_platform()) && !inAccessGatewayMode();
}

MOX_Result listIoStats(const Flow& flow, ListBuilder& list)
{
    const uint32_t ioKind = flow.hasStatistics() ? flow.statisticsSection().ioKind : 0;
    const uint32_t kindOfAll = ioKind & StatisticsSection::SCSI_IO   ? uint32_t{StatisticsEntry::SCSI}
                               : ioKind & StatisticsSection::NVME_IO ? uint32_t{StatisticsEntry::NVME}
                                                                     : 0;
    if (!kindOfAll && !hasBriefStatistics(flow))
        return list.finish(IfNone::NullList);
    return listSubflows(flow, list, mox_get_stats_flag, [&](const StatisticsEntry& entry) -> RowFiller* {
        const uint32_t kind = kindOfAll ? kindOfAll : entry.kind;
        return kind == StatisticsEntry::SCSI   ? mox_fillIOStats
               : kind == StatisticsEntry::NVME ? mox_fillNVMeStats
                                               : nullptr;
    });
}

constexpr struct {
    const char* word;
    Feature feature;
    const MOX_ClassId* rows;
    MOX_Result (*list)(const Flow&, ListBuilder&);
} associations[] = {
    {"Generator", generator, &ZORVANT_TREVANE_STATS_GENERATOR_ID, mox_Assoc_Zorvant_TQStats_Generator},
    {"Mirror", mirror, &ZORVANT_TREVANE_STATS_MIRROR_ID, mox_Assoc_Zorvant_TQStats_Mirror},
    {"Stats", statistics, &ZORVANT_TREVANE_STATS_STATS_ID, mox_Assoc_Zorvant_TQStats_Stats},
    {"IOStats", statistics, &ZORVANT_TREVANE_STATS_IOS_ID, listIoStats},
};

// ---- One subflow

struct FlowKey {
    std::string name;
    FlowDataRequest selection{.lun = FlowDataRequest::NO_LUN};

    // A wildcard in the key matches any value.
    bool selects(const FlowEnds& ends) const
    {
        const auto fits = [](int32_t wanted, int32_t given) { return wanted == FLOW_WILDCARD || wanted == given; };
        return fits(selection.sourceDevice, ends.sourceDevice) &&
               fits(selection.destinationDevice, ends.destinationDevice) &&
               (selection.lun == FlowDataRequest::NO_LUN || fits(selection.lun, ends.lun));
    }
};

FlowKey readFlowKey(const ObjectRequest& request)
{
    MOX_Property* property = nullptr;
    const auto found =
        MOX_GetProperty(request.session, &request.instance, &ZORVANT_TREVANE_STATS_IOS_FLOWID_ID, &property);
    if (failed(found) || mapsOf(*property).empty()) {
        request.reportOperation(libraryError(MOX_MISSING_KEY, "Missing key property"));
        throw Failure{found};
    }
    FlowKey key;
    for (const auto& entry : mapsOf(*property)) {
        const auto id = idOfEntry(entry);
        const auto value = textOfEntry(entry);
        const auto numberOr = [&](std::optional<uint32_t> number) {
            if (!number && !value.starts_with('*'))
                request.refuse(MOX_NOT_SUPPORTED, noSuchSubflow);
            return number ? static_cast<int32_t>(*number) : FLOW_WILDCARD;
        };
        if (id.starts_with("flowname"))
            key.name = value;
        else if (id.starts_with("srcdev"))
            key.selection.sourceDevice = numberOr(parseHex(value, HexPrefix::Optional));
        else if (id.starts_with("dstdev"))
            key.selection.destinationDevice = numberOr(parseHex(value, HexPrefix::Optional));
        else if (id.starts_with("lun"))
            key.selection.lun = numberOr(parseNumber<uint32_t>(value));
    }
    return key;
}

} // namespace

MOX_Result mox_EnumerateTQAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn,
                                              const MOX_ClassId* associated, MOX_Instance* instance,
                                              MOX_InstanceList* out)
{
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES);
    *out = nullptr;
    const auto name = requiredKeyText(request, ZORVANT_TREVANE_STATS_FLOWNAME_ID, "Missing key property: FlowName");
    const auto* association = findWord(associations, associated->name, Match::AnyCase);
    if (const int state = mox_tqGetDaemonState()) {
        // The name of an association is not a class, so the error is put on an object of the class that its rows have.
        const auto* id = association ? association->rows : &ZORVANT_TREVANE_STATS_ID;
        return ListBuilder(session, id, targetWwn, out).error(flowError(state), request.opcode);
    }

    Flow flow(request, name);
    if (!association)
        request.refuse(MOX_NOT_SUPPORTED, "TQ association class not recognized\n");
    if (!flow.read(association->feature))
        return success();
    ListBuilder list(session, association->rows, out);
    return association->list(flow, list);
}

MOX_Result mox_GetIosFlowInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto key = readFlowKey(request);
    Flow flow(request, key.name, key.selection);
    if (!flow.read(statistics))
        return success();
    const auto& section = flow.statisticsSection();
    if (!(section.ioKind & StatisticsSection::SCSI_IO))
        request.refuse(MOX_NOT_SUPPORTED, "IOS feature is not supported for the specified flow");
    if (section.count == 0)
        return success();

    const auto entries = entriesOf<StatisticsEntry>(section);
    const auto found = std::ranges::find_if(entries, [&](const auto& entry) { return key.selects(entry.ends); });
    if (found == entries.end())
        request.refuse(MOX_NOT_SUPPORTED, noSuchSubflow);
    struct {
        StatisticsSection section;
        StatisticsEntry entry;
    } alone{section, *found};
    alone.section.count = 1;
    mox_fillIOStats(session, *instance, {alone.section, 0, mox_get_stats_flag(section)});
    return success();
}

} // namespace mox
