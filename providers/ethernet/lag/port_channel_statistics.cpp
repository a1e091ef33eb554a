// Zorvant_LAGSTATS: the counters of the port channels.
#include "providers/ethernet/lag/classes.h"
#include "providers/ethernet/lag/port_channel.h"

namespace mox {

namespace {

struct Counters : LagCounters {
    std::string name;
};
using Direction = LagCounters::Direction;

template <auto counter>
constexpr auto sent = [](GetFrom<Counters>& get) { get.value(get.from.out.*counter); };

template <auto counter>
constexpr auto received = [](GetFrom<Counters>& get) { get.value(get.from.in.*counter); };

constexpr FillRule<Counters> rules[] = {
    {LAGSTATS_PONAME, showField<&Counters::name>},
    {LAGSTATS_FRAMESTRANSMITTED, sent<&Direction::frames>},
    {LAGSTATS_BYTESTRANSMITTED, sent<&Direction::bytes>},
    {LAGSTATS_UNICASTFRAMESTRANSMITTED, sent<&Direction::unicast>},
    {LAGSTATS_MULTICASTFRAMESTRANSMITTED, sent<&Direction::multicast>},
    {LAGSTATS_BROADCASTFRAMESTRANSMITTED, sent<&Direction::broadcast>},
    {LAGSTATS_VLANFRAMESTRANSMITTED, sent<&Direction::vlan>},
    {LAGSTATS_PAUSEFRAMESTRANSMITTED, sent<&Direction::pause>},
    {LAGSTATS_FRAMESRECEIVED, received<&Direction::frames>},
    {LAGSTATS_BYTESRECEIVED, received<&Direction::bytes>},
    {LAGSTATS_UNICASTFRAMESRECEIVED, received<&Direction::unicast>},
    {LAGSTATS_MULTICASTFRAMESRECEIVED, received<&Direction::multicast>},
    {LAGSTATS_BROADCASTFRAMESRECEIVED, received<&Direction::broadcast>},
    {LAGSTATS_VLANFRAMESRECEIVED, received<&Direction::vlan>},
    {LAGSTATS_PAUSEFRAMESRECEIVED, received<&Direction::pause>},
    {LAGSTATS_CARRIERLOSSERR, showField<&Counters::carrierLosses>},
    {LAGSTATS_ERRORCRC, showField<&Counters::crcErrors>},
    {LAGSTATS_ERRORJABBER, showField<&Counters::jabbers>},
};

MOX_Result mox_printlagstats_for_rest(MOX_Session* session, MOX_Instance& instance, const ChannelRecord& channel)
{
    Counters counters{{}, channel.name};
    get_fcip_lag_stats(channel.name.c_str(), &counters, 1);
    return fillFrom(session, instance, counters, rules);
}

} // namespace

MOX_Result mox_GetLAGStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    requirePortChannels(request);
    const std::string name(requiredKeyText(request, ZORVANT_LAGSTATS_PONAME_ID, "Missing key property: name"));
    const auto channel = queryChannel(request, name);
    return isShown(channel) ? mox_printlagstats_for_rest(session, *instance, channel) : leaveValuesOut(*instance);
}

MOX_Result mox_EnumerateLAGStatsInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                         MOX_InstanceList* out)
{
    return enumerateChannels(session, id, out, mox_printlagstats_for_rest);
}

} // namespace mox
