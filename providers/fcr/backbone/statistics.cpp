// Zorvant_RouterStatistics and Zorvant_FCRouterPortStats: the router's resources, in total and for each EX-port.
#include "platform/ports/ports.h"
#include "providers/fcr/backbone/backbone.h"

using namespace mox;
using namespace mox::fcr;

namespace {

void requireRouter(const ObjectRequest& request)
{
    if (const auto error = mox_ValidateFCRouterState())
        request.refuse(*error);
}

MOX_Result listStateError(ListBuilder& list, const mox_obj_err_t& error)
{
    return list.error(routerError(-1, error.platform.desc), MOX_OP_ENUMERATE_INSTANCES);
}

IswResources readResources(const ObjectRequest& request)
{
    IswResources resources{};
    if (const int status = isw_get_resources(&resources))
        request.refuse(routerError(status, "Request to get resources failed."));
    return resources;
}

template <int32_t IswResources::*counter>
void inUse(GetFrom<IswResources>& get)
{
    get.from.*counter < 0 ? get.unsupported() : get.value(get.from.*counter);
}

template <uint32_t maximum>
void atMost(GetFrom<IswResources>& get)
{
    get.value(maximum);
}

constexpr FillRule<IswResources> rules[] = {
    {ROUTERSTATISTICS_LSANZONES, inUse<&IswResources::lsanZones>},
    {ROUTERSTATISTICS_MAXLSANDEVICES, atMost<15000>},
    {ROUTERSTATISTICS_LSANDEVICES, inUse<&IswResources::lsanDevices>},
    {ROUTERSTATISTICS_MAXPROXYDEVICESLOTS, atMost<15000>},
    {ROUTERSTATISTICS_PROXYDEVICESLOTS, inUse<&IswResources::proxySlots>},
    {ROUTERSTATISTICS_MAXPROXYDEVICES, atMost<4000>},
    {ROUTERSTATISTICS_MAXNRPORTS, atMost<1000>},
};

struct PortResources {
    int32_t proxyDevices;
    int32_t nrPorts;
};

constexpr FillRule<PortResources> portRules[] = {
    {FCROUTERPORTSTATS_PROXYDEVICECOUNT, [](auto& get) { get.value(get.from.proxyDevices); }},
    {FCROUTERPORTSTATS_NRPORTCOUNT, [](auto& get) { get.value(get.from.nrPorts); }},
};

bool hasStatistics(int64_t index)
{
    const auto port = static_cast<int32_t>(index);
    return index >= 0 && index < iswPortLimit && hasKind(port, PortRecord::EX_PORT) && hasPlainType(port);
}

} // namespace

MOX_Result mox::mox_GetRouterStatisticsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    requireRouter(request);
    return fillFrom(session, *instance, readResources(request), rules);
}

MOX_Result mox::mox_EnumerateRouterStatisticsInstance(MOX_Session* session, const MOX_ClassId* id,
                                                      const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    if (const auto error = mox_ValidateFCRouterState())
        return listStateError(list, *error);
    return enumerateOne(session, id, targetWwn, out, mox::mox_GetRouterStatisticsInstance);
}

MOX_Result mox::mox_GetFCRouterPortStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const int64_t port =
        request.requiredInteger(ZORVANT_FCROUTERPORTSTATS_EXPORTINDEX_ID, "Missing key property: ex-port-index");
    requireRouter(request);
    if (!hasStatistics(port))
        request.refuse(MOX_INVALID_PORT, "Invalid ex-port-index property.");
    const auto resources = readResources(request);
    return fillFrom(session, *instance, PortResources{resources.proxyDevices[port], resources.nrPorts[port]},
                    portRules);
}

MOX_Result mox::mox_EnumerateFCRouterPortStatsInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                           MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    if (const auto error = mox_ValidateFCRouterState())
        return listStateError(list, *error);
    for (const int32_t port : activeExPorts())
        if (hasStatistics(port))
            set(session, list.addBare(), ZORVANT_FCROUTERPORTSTATS_EXPORTINDEX_ID, port);
    return list.finish(IfNone::AddEmptyList);
}
