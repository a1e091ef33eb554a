// Zorvant_ftcDevice: registrations, congestion and diagnostic capabilities of the attached devices.
#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/switch/wwn.h"
#include "providers/common/congestion_signals.h"
#include "providers/operations/diagnostics.h"
#include "providers/operations/fabric/classes.h"
#include "tarix/ftc.h"

using namespace mox;
using namespace mox::diagnostics;
using namespace mox::ftc;

namespace {

using Entry = FtcDeviceEntry;

using DeviceGet = GetFrom<Entry>;

constexpr Word<uint32_t> registrations[] = {
    {"fpin-congestion", Entry::FPIN_CONGESTION},         {"fpin-peer-congestion", Entry::FPIN_PEER_CONGESTION},
    {"fpin-link-integrity", Entry::FPIN_LINK_INTEGRITY}, {"fpin-delivery", Entry::FPIN_DELIVERY},
    {"pmn-decommission", Entry::PMN_DECOMMISSION},       {"pmn-recommission", Entry::PMN_RECOMMISSION},
    {"pmn-fcsb-port-id", Entry::PMN_FCSB_PORT_ID},
};

template <uint32_t FtcNotifications::*count>
void getNotifications(DeviceGet& get)
{
    const MapEntry entries[] = {
        numberEntry("peer-congestion-count", get.from.peerCongestion.*count),
        numberEntry("congestion-count", get.from.congestion.*count),
        numberEntry("link-integrity-count", get.from.linkIntegrity.*count),
        numberEntry("delivery-count", get.from.delivery.*count),
    };
    get.maps(entries);
}

void getCapabilities(DeviceGet& get, const FtcSignals& signals, const FtcLinkFaults* faults)
{
    get.from.edcOwner != 0 ? get.maps(capabilityEntries(signals, faults)) : get.unsupported();
}

constexpr FillRule<Entry> rules[] = {
    {FTCDEVICE_N_PORT_ID, [](auto& get) { get.value(format("0x%06x", get.from.portId)); }},
    {FTCDEVICE_N_PORT_WWN, [](auto& get) { get.value(wwnText(get.from.nPortWwn)); }},
    {FTCDEVICE_F_PORT_WWN, [](auto& get) { get.value(wwnText(get.from.fPortWwn)); }},
    {FTCDEVICE_PORT_INDEX, showField<&Entry::portIndex>},
    {FTCDEVICE_RDF_REGISTRATIONS,
     [](auto& get) { get.maps(bitEntries("rdf-registration", registrations, get.from.registrations)); }},
    {FTCDEVICE_CONGESTION_STATES, [](auto& get) { get.maps(congestionEntries(get.from.congestionStates)); }},
    {FTCDEVICE_EDC_OWNER, [](auto& get) { get.value(format("0x%06x", get.from.edcOwner)); }},
    {FTCDEVICE_FPIN_SEND_STATISTICS, getNotifications<&FtcNotifications::sent>},
    {FTCDEVICE_FPIN_RECEIVE_STATISTICS, getNotifications<&FtcNotifications::received>},
    {FTCDEVICE_N_PORT_DIAGNOSTIC_CAPABILITIES,
     [](auto& get) { getCapabilities(get, get.from.nPortSignals, &get.from.nPortFaults); }},
    {FTCDEVICE_F_PORT_DIAGNOSTIC_CAPABILITIES,
     [](auto& get) { getCapabilities(get, get.from.fPortSignals, &get.from.fPortFaults); }},
    {FTCDEVICE_APPLIED_SIGNALING_CAPABILITIES,
     [](auto& get) { getCapabilities(get, get.from.appliedSignals, nullptr); }},
};

} // namespace

MOX_Result mox::mox_GetFtcDeviceInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto* key = find(*instance, ZORVANT_FTCDEVICE_N_PORT_ID_ID);
    if (!key)
        request.refuse(MOX_MISSING_KEY, "missing N_PORT_ID property");
    const auto id = textOf(*key);
    if (id.size() != sizeof "0x010200" - 1 || !matchesWord(id, "0x", Match::LeadingAnyCase))
        request.refuse(MOX_INVALID_PARAMETER, "invalid port-id property");

    Entry device{};
    uint32_t unused = 0;
    const int32_t found = ftcLibGetOneEntryByPortID(leadingHex(id), &device, &unused);
    if (found < 0)
        request.refuse(MOX_INVALID_PARAMETER, "ftc invalid port-id property");
    if (found == 0)
        request.refuse(MOX_OBJECT_NOT_FOUND, "port-id entry not found");
    return fillFrom(session, *instance, device, rules);
}

MOX_Result mox::mox_EnumerateFtcDeviceInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    Entry* devices = nullptr;
    uint32_t unused = 0;
    const int32_t count = ftcLibGetAllEntries(&devices, &unused);
    const Allocated<Entry> owner(devices);
    if (count < 0)
        return list.error(applicationError(count, "FTC LIB error"));
    for (const auto& device : std::span(devices, devices ? count : 0))
        list.add(device, rules);
    return list.finish(IfNone::AddEmptyList);
}
