// Zorvant_FCRRoute: the routes to edge fabrics.
#include "platform/text/addresses.h"
#include "providers/fcr/backbone/backbone.h"

using namespace mox;
using namespace mox::fcr;

namespace {

void getRouterWwn(GetFrom<IswRoute>& get)
{
    const int domain = get.from.routerAddress >> 16 & 0xff;
    Wwn wwn{};
    get.value(ffabGetWwn(switchHandle(), domain, wwn.data()) == 0 ? wwnText(wwn.data()) : "");
}

constexpr FillRule<IswRoute> rules[] = {
    {FCRROUTE_EDGEFABRICID, [](auto& get) { get.value(get.from.edgeFabricId); }},
    {FCRROUTE_COST, [](auto& get) { get.value(get.from.cost); }},
    {FCRROUTE_NEIGHBORSWITCHWWN, [](auto& get) { get.value(wwnText(get.from.neighbourWwn)); }},
    {FCRROUTE_NEIGHBORSWITCHIP, [](auto& get) { get.value(getIPAddrFromInt(get.from.ipv4)); }},
    {FCRROUTE_NEIGHBORSWITCHIPV6, [](auto& get) { get.value(ipv6Text(get.from.ipv6)); }},
    {FCRROUTE_NEIGHBORSWITCHNAME, [](auto& get) { get.value(textOfField(get.from.switchName)); }},
    {FCRROUTE_ROUTERWWN, getRouterWwn},
};

mox_obj_err_t routesNotRead(const Listing<IswRoute>& routes)
{
    return readError(routes.failure(), "Could not get routes", notOnThisPlatform);
}

MOX_Result mox_getFCRRoutes(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                            MOX_InstanceList* out, Detail detail)
{
    ListBuilder list(session, id, targetWwn, out);
    const Listing<IswRoute> routes(isw_get_routes);
    if (routes.missing())
        return list.error(routesNotRead(routes), opcodeOf(detail));
    for (const auto& route : routes)
        list.add(getFcrRouteObjects(session, targetWwn, route, detail));
    return list.finish(IfNone::NoEntries);
}

} // namespace

InstancePtr fcr::getFcrRouteObjects(MOX_Session* session, const uint8_t* targetWwn, const IswRoute& route,
                                    Detail detail)
{
    auto object = newObject(session, targetWwn, ZORVANT_FCRROUTE_ID);
    set(session, *object, ZORVANT_FCRROUTE_ROUTERPID_ID, route.routerAddress);
    if (detail == Detail::Whole)
        check(fillAllFrom(session, *object, route, rules));
    return object;
}

MOX_Result mox::mox_GetFCRRouteInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto address = requiredKeyInteger(request, ZORVANT_FCRROUTE_ROUTERPID_ID, "RouterPID is absent");
    const Listing<IswRoute> routes(isw_get_routes);
    if (routes.missing())
        request.refuse(routesNotRead(routes));
    const auto* route = routes.find([&](const IswRoute& known) { return known.routerAddress == address; });
    if (!route)
        request.refuse(MOX_INVALID_PARAMETER, "Could not find the route");
    return fillAllFrom(session, *instance, *route, rules);
}

MOX_Result mox::mox_EnumerateFCRRouteInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    return mox_getFCRRoutes(session, id, targetWwn, out, Detail::Whole);
}

MOX_Result mox::mox_EnumerateFCRRouteInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    return mox_getFCRRoutes(session, id, targetWwn, out, Detail::Keys);
}

MOX_Result mox::mox_EnumerateFCRRouteAssociatedInstanceKeys(MOX_Session* session, const uint8_t*, const MOX_ClassId*,
                                                            MOX_Instance* instance, MOX_InstanceList*)
{
    ObjectRequest(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS)
        .refuse(MOX_NOT_SUPPORTED, "Operation not supported");
}
