// The ports of an Access Gateway, with the data of its fabric traffic controller.
#include "platform/application_error.h"
#include "providers/common/congestion_signals.h"
#include "providers/monitoring/devices/classes.h"
#include "providers/monitoring/entries.h"
#include "tarix/ftc_gateway.h"

namespace mox {
namespace {

using namespace monitoring;

// ---- F-ports

using FPortGet = GetFrom<FtcAgFportEntry>;

void showCapabilities(FPortGet& get, const FtcSignals& signals, const FtcLinkFaults* faults = nullptr)
{
    get.from.edcOwner != 0 ? get.maps(ftc::capabilityEntries(signals, faults)) : get.unsupported();
}

template <FtcSignals FtcAgFportEntry::*signals, FtcLinkFaults FtcAgFportEntry::*faults>
void getCapabilities(FPortGet& get)
{
    showCapabilities(get, get.from.*signals, &(get.from.*faults));
}

constexpr FillRule<FtcAgFportEntry> fPortRules[] = {
    {FTCAGFPORT_PORT_INDEX, [](auto& get) { get.value(get.from.port); }},
    {FTCAGFPORT_AG_MAPPED_N_PORT_INDEX, [](auto& get) { get.value(get.from.mappedNPort); }},
    {FTCAGFPORT_CONGESTION_STATES, [](auto& get) { get.maps(ftc::congestionEntries(get.from.congestion)); }},
    {FTCAGFPORT_EDC_OWNER, [](auto& get) { get.value(portIdText(get.from.edcOwner)); }},
    {FTCAGFPORT_N_PORT_DIAGNOSTIC_CAPABILITIES,
     getCapabilities<&FtcAgFportEntry::nPortSignals, &FtcAgFportEntry::nPortFaults>},
    {FTCAGFPORT_F_PORT_DIAGNOSTIC_CAPABILITIES,
     getCapabilities<&FtcAgFportEntry::fPortSignals, &FtcAgFportEntry::fPortFaults>},
    {FTCAGFPORT_APPLIED_SIGNALING_CAPABILITIES, [](auto& get) { showCapabilities(get, get.from.appliedSignals); }},
};

// ---- N-ports

void showNotifications(PropertyGet& get, bool supported)
{
    std::vector<MapEntry> entries;
    if (supported)
        entries.push_back({"capability", "agpin"});
    get.maps(entries);
}

constexpr FillRule<FtcAgNportEntry> nPortRules[] = {
    {FTCAGNPORT_PORT_INDEX, [](auto& get) { get.value(get.from.port); }},
    {FTCAGNPORT_PORT_ID, [](auto& get) { get.value(portIdText(get.from.portId)); }},
    {FTCAGNPORT_AG_N_PORT_NOTIFICATION_CAPABILITIES, [](auto& get) { showNotifications(get, true); }},
    {FTCAGNPORT_FABRIC_NEIGHBOR_NOTIFICATION_CAPABILITIES,
     [](auto& get) { showNotifications(get, get.from.flags & FtcAgNportEntry::NEIGHBOUR_NOTIFIES); }},
};

// ---- Both

template <typename Entry>
MOX_Result listPorts(ListBuilder&& list, int (*readAll)(Entry**, int*), const auto& rules)
{
    int count = 0;
    const HandedArray<Entry> ports([&](Entry** out) { return readAll(out, &count); });
    if (ports.count < 0)
        return list.error(applicationError(ports.count, "FTC LIB error"));
    for (const auto& port : ports.entries())
        list.add(port, rules);
    return list.finish(IfNone::AddEmptyList);
}

template <typename Entry>
MOX_Result getPort(MOX_Session* session, MOX_Instance* instance, const MOX_PropertyDesc& key,
                   int (*read)(int, Entry*, int*), const auto& rules)
{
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

MOX_Result mox_EnumerateFtcAGFportInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                            MOX_InstanceList* out)
{
    return listPorts({session, id, out}, ftcLibGetAgFportEntries, fPortRules);
}

MOX_Result mox_EnumerateFtcAGNportInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                            MOX_InstanceList* out)
{
    return listPorts({session, id, out}, ftcLibGetAgNportEntries, nPortRules);
}

} // namespace mox
