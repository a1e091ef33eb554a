// The counters of the FCoE Initialization Protocol. Zorvant_EthernetStats shows them as two lists,
// Zorvant_FCOEEthernetStats and Zorvant_FCOEPortchannelStats as separate properties.
#include "platform/ports/ports.h"
#include "providers/ethernet/fcoe/classes.h"
#include "providers/ethernet/fcoe/fcoe.h"

namespace mox {

namespace {

using CountersGet = GetFrom<FcoeInterface>;

// ---- As lists

constexpr Word<FipCounter> sent[] = {
    {"VLANReq", FIP_OUT_VLAN_RESPONSES}, {"FIPDiscSA", FIP_OUT_SOLICITED}, {"FIPDiscUA", FIP_OUT_UNSOLICITED},
    {"FLOGI", FIP_OUT_FLOGI_ACCEPTS},    {"FDISC", FIP_OUT_FDISC_ACCEPTS}, {"REJECT", FIP_OUT_REJECTS},
    {"CVL", FIP_OUT_CLEAR_LINKS},        {"Error", FIP_OUT_ERRORS},
};

constexpr Word<FipCounter> received[] = {
    {"VLANReq", FIP_IN_VLAN_REQUESTS},
    {"DiscSolic", FIP_IN_SOLICITATIONS},
    {"FLOGI", FIP_IN_FLOGI},
    {"FDISC", FIP_IN_FDISC},
    {"LOGO", FIP_IN_LOGO},
    {"EKeepAlive", FIP_IN_ENODE_KEEP_ALIVES},
    {"VNKeepAlive", FIP_IN_PORT_KEEP_ALIVES},
    {"Error", FIP_IN_ERRORS},
};

void getList(CountersGet& get, std::span<const Word<FipCounter>> counters)
{
    std::vector<MapEntry> entries;
    for (const auto& [id, counter] : counters)
        entries.push_back({id, std::to_string(get.from.counters[counter])});
    get.maps(entries);
}

constexpr FillRule<FcoeInterface> listRules[] = {
    {ETHERNETSTATS_INDEX,
     [](CountersGet& get) {
         get.maps(entriesNamed("ifName", {&get.from.name, 1}));
     }},
    {ETHERNETSTATS_TX, [](CountersGet& get) { getList(get, sent); }},
    {ETHERNETSTATS_RX, [](CountersGet& get) { getList(get, received); }},
};

// ---- As properties, which have the same indexes in both classes

static_assert(int32_t{FCOEETHERNETSTATS_TXERRORS} == FCOEPORTCHANNELSTATS_TXERRORS);

template <FipCounter counter>
void getCounter(CountersGet& get)
{
    get.value(get.from.counters[counter]);
}

constexpr FillRule<FcoeInterface> counterRules[] = {
    {FCOEETHERNETSTATS_NAME, showField<&FcoeInterface::name>},
    {FCOEETHERNETSTATS_RXFIPVLANDISCOVERYREQUESTS, getCounter<FIP_IN_VLAN_REQUESTS>},
    {FCOEETHERNETSTATS_RXFIPDISCOVERYSOLICIATION, getCounter<FIP_IN_SOLICITATIONS>},
    {FCOEETHERNETSTATS_RXFIPFLOGI, getCounter<FIP_IN_FLOGI>},
    {FCOEETHERNETSTATS_RXFIPFDISC, getCounter<FIP_IN_FDISC>},
    {FCOEETHERNETSTATS_RXFIPLOGO, getCounter<FIP_IN_LOGO>},
    {FCOEETHERNETSTATS_RXFIPENODEKEEPALIVE, getCounter<FIP_IN_ENODE_KEEP_ALIVES>},
    {FCOEETHERNETSTATS_RXFIPVNPORTKEEPALIVE, getCounter<FIP_IN_PORT_KEEP_ALIVES>},
    {FCOEETHERNETSTATS_RXERRORS, getCounter<FIP_IN_ERRORS>},
    {FCOEETHERNETSTATS_TXFIPVLANDISCOVERYRESPONSE, getCounter<FIP_OUT_VLAN_RESPONSES>},
    {FCOEETHERNETSTATS_TXFIPDISCVOERYSOLICITEDADV, getCounter<FIP_OUT_SOLICITED>},
    {FCOEETHERNETSTATS_TXFIPDISCVOERYUNSOLICITEDADV, getCounter<FIP_OUT_UNSOLICITED>},
    {FCOEETHERNETSTATS_TXFIPFLOGIACC, getCounter<FIP_OUT_FLOGI_ACCEPTS>},
    {FCOEETHERNETSTATS_TXFIPFDISCACC, getCounter<FIP_OUT_FDISC_ACCEPTS>},
    {FCOEETHERNETSTATS_TXLSRJT, getCounter<FIP_OUT_REJECTS>},
    {FCOEETHERNETSTATS_TXCVL, getCounter<FIP_OUT_CLEAR_LINKS>},
    {FCOEETHERNETSTATS_TXERRORS, getCounter<FIP_OUT_ERRORS>},
};

constexpr char notEthernet[] = "Given interface is not an ethernet port";

struct CounterClass {
    const MOX_PropertyDesc& name;
    const MOX_PropertyDesc& reset;
    bool ofPorts; // false: of port channels
    const char* noRecord;
    const char* noList;

    bool has(std::string_view interface) const { return (interface.find('/') != interface.npos) == ofPorts; }
};

constexpr CounterClass ports{ZORVANT_FCOEETHERNETSTATS_NAME_ID, ZORVANT_FCOEETHERNETSTATS_RESETSTATISTICS_ID, true,
                             "Failed to retrieve fcoe statistic details for the ethernet port",
                             "Failed to retrieve FCoE Ethernet Statistics"};
constexpr CounterClass channels{ZORVANT_FCOEPORTCHANNELSTATS_NAME_ID, ZORVANT_FCOEPORTCHANNELSTATS_RESETSTATISTICS_ID,
                                false, "Failed to Retrive the portchannel fcoe statistic details",
                                "Failed to retrieve FCoE Portchannel Statistics"};

MOX_Result getCounters(MOX_Session* session, MOX_Instance* instance, const CounterClass& of)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = fcoeKey(request, of.name, MOX_OP_GET);
    if (!of.has(name))
        request.refuse(-1, notEthernet);
    char refusal[256]{};
    if (const int code = of.ofPorts ? mox_validate_slot_port_param(name.c_str(), refusal) : 0)
        refuseAs(request, MOX_OP_SET, libraryError(code, textOfField(refusal)));
    const auto reply = askFcoe(fcoeRequest(FcoeQuery::CountersOfInterface).at(16).padded(name, fcoeNameSize));
    if (reply.status != 0)
        refuseAs(request, MOX_OP_SET, fcoeServiceError(reply));
    const auto interfaces = interfacesIn(reply);
    if (!interfaces)
        request.refuse(-1, of.noRecord);
    if (interfaces->empty())
        request.refuse(MOX_OBJECT_NOT_FOUND, "Request Object doesn't exist");
    return fillFrom(session, *instance, interfaces->front(), counterRules);
}

MOX_Result listCounters(MOX_Session* session, const MOX_ClassId* id, MOX_InstanceList* out, const CounterClass& of)
{
    ListBuilder list(session, id, out);
    const auto reply = askFcoe(fcoeRequest(FcoeQuery::Counters));
    if (reply.status != 0)
        return list.error(fcoeServiceError(reply), MOX_OP_ENUMERATE_INSTANCES);
    const auto interfaces = interfacesIn(reply);
    if (!interfaces)
        return list.error(libraryError(-1, of.noList), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& interface : *interfaces) {
        if (of.has(interface.name))
            list.add(interface, counterRules);
    }
    return list.finish(IfNone::NoEntries);
}

MOX_Result resetCounters(MOX_Session* session, MOX_Instance* instance, const CounterClass& of)
{
    constexpr int32_t allCounters = 14;
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto name = fcoeKey(request, of.name, MOX_OP_SET);
    const int64_t reset = findInteger(*instance, of.reset).value_or(0);
    if (reset == 0)
        return success();
    if (reset != 1)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid reset parameters");
    if (!of.has(name) || (of.ofPorts && !isUserPort(userPortOf(process_slotport_str(name)))))
        request.refuse(-1, notEthernet);
    auto record = EthernetMessages::fipReset.record();
    record.i32(allCounters).at(16).padded(name, fcoeNameSize);
    if (const auto reply = askEthernetService(EthernetMessages::fipReset, record); reply.status != 0)
        request.refuse(fcoeServiceError(reply));
    return success();
}

} // namespace

MOX_Result mox_GetEtherStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = interfaceInIndex(request, ZORVANT_ETHERNETSTATS_INDEX_ID, {"ifName"});
    if (!name)
        return success();
    const auto reply =
        askFcoe(fcoeRequest(FcoeQuery::CountersOfInterface, allFcoePorts).at(16).text(*name, fcoeNameSize));
    const auto interfaces = interfacesIn(reply);
    if (reply.status != 0 || !interfaces || interfaces->empty())
        request.refuse(numberedError(reply.status, MOX_FAILED, "Cannot get details for the given interface"));
    return fillFrom(session, *instance, interfaces->front(), listRules);
}

MOX_Result mox_EnumerateEthernetStatsInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto reply = askFcoe(fcoeRequest(FcoeQuery::Counters, allFcoePorts));
    const auto interfaces = interfacesIn(reply);
    if (reply.status != 0 || !interfaces)
        return list.error(numberedError(reply.status, MOX_FAILED, "Cannot get the interface details"),
                          MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& interface : *interfaces)
        list.add(interface, listRules);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox_GetFCOEEthernetStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getCounters(session, instance, ports);
}

MOX_Result mox_EnumerateFCOEEthernetStatsInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                  MOX_InstanceList* out)
{
    return listCounters(session, id, out, ports);
}

MOX_Result mox_SetFCOEEthernetStatsInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return resetCounters(session, instance, ports);
}

MOX_Result mox_GetFCOEPortchannelStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getCounters(session, instance, channels);
}

MOX_Result mox_EnumerateFCOEPortchannelStatsInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                     MOX_InstanceList* out)
{
    return listCounters(session, id, out, channels);
}

MOX_Result mox_SetFCOEPortchannelStatsInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return resetCounters(session, instance, channels);
}

} // namespace mox
