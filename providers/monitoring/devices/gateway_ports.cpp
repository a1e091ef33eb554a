// The ports of an Access Gateway, as its fabric traffic controller sees them.
#include "platform/log.h"
#include "platform/text/words.h"
#include "providers/monitoring/devices/classes.h"
#include "providers/monitoring/entries.h"
#include "tarix/ftc_gateway.h"

namespace mox {
namespace {

using namespace monitoring;
using Entries = std::vector<MapEntry>;

// ---- F-ports

using FPortGet = EntryGet<FtcAgFportEntry>;

constexpr Word<uint32_t> congestionStates[] = {
    {"credit-stall", FtcDeviceEntry::CREDIT_STALL},
    {"lost-credit", FtcDeviceEntry::LOST_CREDIT},
    {"oversubscribed", FtcDeviceEntry::OVERSUBSCRIBED},
};
constexpr Word<uint32_t> signalCapabilities[] = {
    {"warning", FTC_WARNING},
    {"warning-and-alarm", FTC_WARNING_AND_ALARM},
};
constexpr Word<uint16_t> scales[] = {
    {"seconds", FTC_SECONDS},
    {"milliseconds", FTC_MILLISECONDS},
    {"microseconds", FTC_MICROSECONDS},
    {"nanoseconds", FTC_NANOSECONDS},
};

MapEntry number(const char* id, uint32_t value)
{
    return {id, std::to_string(value), mox_ptype_uint32};
}

const char* capabilityOf(const FtcSignal& signal)
{
    return wordOfValue(signalCapabilities, signal.capability & FTC_CAPABILITY_BITS, "none");
}

Entries entriesOf(const FtcSignals& signals)
{
    return {
        {"tx-signal-capability", capabilityOf(signals.tx)},
        number("tx-signal-cycle", signals.tx.cycle),
        {"tx-signal-scale", wordOfValue(scales, signals.tx.scale, "none")},
        {"rx-signal-capability", capabilityOf(signals.rx)},
        number("rx-signal-cycle", signals.rx.cycle),
        {"rx-signal-scale", wordOfValue(scales, signals.rx.scale, "none")},
    };
}

Entries entriesOf(const FtcCapabilities& capabilities)
{
    auto entries = entriesOf(capabilities.signals);
    entries.push_back(number("degrade-activate-threshold", capabilities.faults.degradeActivate));
    entries.push_back(number("degrade-deactivate-threshold", capabilities.faults.degradeDeactivate));
    entries.push_back(number("fec-degrade-interval", capabilities.faults.fecDegradeInterval));
    return entries;
}

template <auto field>
void getCapabilities(FPortGet& get)
{
    get.entry.edcOwner != 0 ? get.maps(entriesOf(get.entry.*field)) : get.unsupported();
}

void getCongestion(FPortGet& get)
{
    Entries entries;
    for (const auto& [word, bit] : congestionStates) {
        if (get.entry.congestion & bit)
            entries.push_back({"congestion-state", word});
    }
    if (entries.empty())
        entries.push_back({"congestion-state", "none"});
    get.maps(entries);
}

constexpr EntryRule<FtcAgFportEntry> fPortRules[] = {
    {FTCAGFPORT_PORT_INDEX, [](auto& get) { get.value(get.entry.port); }},
    {FTCAGFPORT_AG_MAPPED_N_PORT_INDEX, [](auto& get) { get.value(get.entry.mappedNPort); }},
    {FTCAGFPORT_CONGESTION_STATES, getCongestion},
    {FTCAGFPORT_EDC_OWNER, [](auto& get) { get.value(portIdText(get.entry.edcOwner)); }},
    {FTCAGFPORT_N_PORT_DIAGNOSTIC_CAPABILITIES, getCapabilities<&FtcAgFportEntry::nPort>},
    {FTCAGFPORT_F_PORT_DIAGNOSTIC_CAPABILITIES, getCapabilities<&FtcAgFportEntry::fPort>},
    {FTCAGFPORT_APPLIED_SIGNALING_CAPABILITIES, getCapabilities<&FtcAgFportEntry::applied>},
};

// ---- N-ports

void showNotifications(PropertyGet& get, bool supported)
{
    get.maps(supported ? Entries{{"capability", "agpin"}} : Entries{});
}

constexpr EntryRule<FtcAgNportEntry> nPortRules[] = {
    {FTCAGNPORT_PORT_INDEX, [](auto& get) { get.value(get.entry.port); }},
    {FTCAGNPORT_PORT_ID, [](auto& get) { get.value(portIdText(get.entry.portId)); }},
    {FTCAGNPORT_AG_N_PORT_NOTIFICATION_CAPABILITIES, [](auto& get) { showNotifications(get, true); }},
    {FTCAGNPORT_FABRIC_NEIGHBOR_NOTIFICATION_CAPABILITIES,
     [](auto& get) { showNotifications(get, get.entry.flags & FtcAgNportEntry::NEIGHBOUR_NOTIFIES); }},
};

// ---- Both

template <typename Entry>
MOX_Result listPorts(EntryList&& list, int (*readAll)(Entry**, int*), const auto& rules)
{
    int count = 0;
    const HandedArray<Entry> ports([&](Entry** out) { return readAll(out, &count); });
    if (ports.count < 0)
        return list.error(platformError(ports.count, "FTC LIB error", MOX_ERROR, MOX_AREA_APPLICATION));
    for (const auto& port : ports.entries())
        list.addEntry(port, rules);
    return list.finish(IfNone::AddEmptyList);
}

template <typename Entry>
MOX_Result getPort(MOX_Session* session, MOX_Instance* instance, const MOX_PropertyDesc& key,
                   int (*read)(int, Entry*, int*), const auto& rules)
{
    if (!session || !instance) {
        MOX_LOG(3, "ctxt or object is NULL");
        return failure(MOX_INVALID_PARAMETER);
    }
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto port = static_cast<int>(request.requiredInteger(key, "missing port-index property"));
    Entry entry{};
    int unused = 0;
    const int found = read(port, &entry, &unused);
    if (found < 0)
        request.refuse(MOX_INVALID_PARAMETER, "invalid port-index property");
    if (found == 0)
        request.refuse(MOX_OBJECT_NOT_FOUND, "port-index entry not found");
    return fillFrom(session, *instance, entry, rules);
}

} // namespace

MOX_Result mox_GetFtcAGFportInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getPort(session, instance, ZORVANT_FTCAGFPORT_PORT_INDEX_ID, ftcLibGetAgFportEntryByPortIndex, fPortRules);
}

MOX_Result mox_GetFtcAGNportInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getPort(session, instance, ZORVANT_FTCAGNPORT_PORT_INDEX_ID, ftcLibGetAgNportEntryByPortIndex, nPortRules);
}

MOX_Result mox_EnumerateFtcAGFportInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                            MOX_InstanceList* out)
{
    return listPorts({session, id, out, targetWwn}, ftcLibGetAgFportEntries, fPortRules);
}

MOX_Result mox_EnumerateFtcAGNportInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                            MOX_InstanceList* out)
{
    return listPorts({session, id, out, targetWwn}, ftcLibGetAgNportEntries, nPortRules);
}

} // namespace mox
