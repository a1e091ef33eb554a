// Zorvant_GigEStats: the counters of the GE ports.
#include <ctime>
#include <map>

#include "platform/switch/switch_records.h"
#include "providers/ethernet/extension/classes.h"
#include "providers/ethernet/extension/extension_ports.h"
#include "tarix/ge_state.h"
#include "tarix/counter_reset.h"

namespace mox {

namespace {

constexpr char noStatistics[] = "Cannot retrieve GIGE stats information";

const SlotPortKeys keys{ZORVANT_GIGESTATS_SLOTPORT_ID, ZORVANT_GIGESTATS_SLOT_ID, ZORVANT_GIGESTATS_GIGEPORT_ID};

using CountersGet = GetFrom<GeCounters>;

template <auto counter>
void sent(CountersGet& get)
{
    get.value(uint64_t{get.from.sent.*counter});
}

template <auto counter>
void received(CountersGet& get)
{
    get.value(uint64_t{get.from.received.*counter});
}

template <auto counter>
void errors(CountersGet& get)
{
    get.value(get.from.errors.*counter);
}

// There are no rules for IP errors, because the platform does not count them.
constexpr FillRule<GeCounters> rules[] = {
    {GIGESTATS_FRAMESTRANSMITTED, sent<&GeTraffic::frames>},
    {GIGESTATS_BYTESTRANSMITTED, sent<&GeTraffic::bytes>},
    {GIGESTATS_UNICASTFRAMESTRANSMITTED, sent<&GeTraffic::unicastFrames>},
    {GIGESTATS_MULTICASTFRAMESTRANSMITTED, sent<&GeTraffic::multicastFrames>},
    {GIGESTATS_BROADCASTFRAMESTRANSMITTED, sent<&GeTraffic::broadcastFrames>},
    {GIGESTATS_VLANFRAMESTRANSMITTED, sent<&GeTraffic::vlanFrames>},
    {GIGESTATS_PAUSEFRAMESTRANSMITTED, sent<&GeTraffic::pauseFrames>},
    {GIGESTATS_FRAMESRECEIVED, received<&GeTraffic::frames>},
    {GIGESTATS_BYTESRECEIVED, received<&GeTraffic::bytes>},
    {GIGESTATS_UNICASTFRAMESRECEIVED, received<&GeTraffic::unicastFrames>},
    {GIGESTATS_MULTICASTFRAMESRECEIVED, received<&GeTraffic::multicastFrames>},
    {GIGESTATS_BROADCASTFRAMESRECEIVED, received<&GeTraffic::broadcastFrames>},
    {GIGESTATS_VLANFRAMESRECEIVED, received<&GeTraffic::vlanFrames>},
    {GIGESTATS_PAUSEFRAMESRECEIVED, received<&GeTraffic::pauseFrames>},
    {GIGESTATS_CARRIERLOSSERR, errors<&GeErrors::carrierLoss>},
    {GIGESTATS_ERRORCOLLITION, errors<&GeErrors::collision>},
    {GIGESTATS_ERRORLENGTH, errors<&GeErrors::length>},
    {GIGESTATS_ERRORCRC, errors<&GeErrors::crc>},
    {GIGESTATS_ERRORDRIBBLING, errors<&GeErrors::dribbling>},
    {GIGESTATS_ERRORRUNT, errors<&GeErrors::runt>},
    {GIGESTATS_ERRORJABBER, errors<&GeErrors::jabber>},
    {GIGESTATS_ERRORABORT, errors<&GeErrors::abort>},
    {GIGESTATS_ERROROVERRUN, errors<&GeErrors::overrun>},
    {GIGESTATS_ERRORFIFOOVERFLOW, errors<&GeErrors::fifoOverflow>},
    {GIGESTATS_CLEARSTATS, [](auto& get) { get.value(false); }},
    {GIGESTATS_TIMEGENERATED, [](auto& get) { get.value(time(nullptr)); }},
};

// The counters, indexed by user port; empty when they cannot be read.
std::map<int32_t, GeCounters> readCounters()
{
    const int32_t room = switchRecord() ? std::clamp(switchRecord()->gePorts, 0, gePortLimit) : 0;
    std::vector<GePortStatistics> entries(room + 1);
    entries.resize(std::clamp(fchassisGetBulkGEPortStats(entries.data(), room), 0, room));
    std::map<int32_t, GeCounters> counters;
    for (const auto& entry : entries)
        counters.emplace(entry.port, entry.counters);
    return counters;
}

MOX_Result listCounters(MOX_Session* session, const MOX_ClassId* id, MOX_InstanceList* out, Detail detail)
{
    ListBuilder list(session, id, out);
    requireExtensionForRest(session);
    const auto ports = gigePorts();
    if (ports.empty() && isRestSession(session))
        return list.finish(IfNone::AddEmptyList);
    std::map<int32_t, GeCounters> counters;
    if (detail == Detail::Whole) {
        counters = readCounters();
        if (counters.empty())
            return list.error(libraryError(MOX_NOT_FOUND, noStatistics), MOX_OP_ENUMERATE_INSTANCES);
    }
    for (const GigePort& port : ports) {
        auto& object = list.addBare();
        if (isRestSession(session))
            set(session, object, keys.slotPort, slotPortText({port.slot, port.port}));
        set(session, object, keys.slot, port.slot);
        set(session, object, keys.port, port.port);
        if (const auto found = counters.find(port.index); found != counters.end()) {
            check(MOX_AddAllProperties(session, &object));
            check(fillFrom(session, object, found->second, rules));
        }
    }
    return list.finish(IfNone::NoEntries);
}

void clearCounters(const ObjectRequest& request, int32_t port, int64_t value)
{
    constexpr int ofGePort = 1;
    if (isRestSession(request.session) && value != 1)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid value for reset statistics attribute specified in request. Set "
                                              "the value of this attribute to 1 to reset port statistics.");
    if (value != 0 && portClrStatsAudit(port, ofGePort) < 0)
        addPropertyError(request.session, request.instance, ZORVANT_GIGESTATS_CLEARSTATS_ID,
                         portFailure(-1, "Clearing statistics failed"));
}

} // namespace

} // namespace mox

MOX_Result mox::mox_EnumerateGigEStatsInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                   MOX_InstanceList* out)
{
    return listCounters(session, id, out, Detail::Keys);
}

MOX_Result mox::mox_EnumerateGigEStatsInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                MOX_InstanceList* out)
{
    return listCounters(session, id, out, Detail::Whole);
}

MOX_Result mox::mox_GetGigEStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    requireExtensionForRest(session);
    const GigePort port = requestedGePort({session, *instance, MOX_OP_GET}, keys);
    const auto counters = readCounters();
    if (counters.empty())
        addObjectError(session, *instance, portFailure(MOX_NOT_FOUND, noStatistics));
    else if (!counters.contains(port.index))
        addObjectError(session, *instance,
                       portFailure(MOX_NO_DATA, "Unable to retrieve GIGE stats information for the port"));
    else
        check(fillFrom(session, *instance, counters.at(port.index), rules));
    return success();
}

MOX_Result mox::mox_SetGigEStatsInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    requireExtensionForRest(session);
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const GigePort port = requestedGePort(request, keys);
    for (const auto& given : instance->properties) {
        if (given->id->index == GIGESTATS_CLEARSTATS)
            clearCounters(request, port.index, integerOf(*given));
        else if (!given->id->isKey && isRestSession(session))
            request.refuse(MOX_INVALID_PARAMETER, readOnlyGiven);
    }
    if (isRestSession(session) && !find(*instance, ZORVANT_GIGESTATS_CLEARSTATS_ID))
        request.refuse(MOX_INVALID_PARAMETER, "Nothing to modify.");
    return success();
}
