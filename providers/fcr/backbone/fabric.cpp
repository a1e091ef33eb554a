// Zorvant_Fabric: the backbone fabric, and the edge fabrics that its routers reach.
#include <map>

#include "providers/fcr/backbone/backbone.h"
#include "tarix/fabric.h"
#include "tarix/ls.h"

using namespace mox;
using namespace mox::fcr;

namespace {

constexpr const MOX_PropertyDesc& fabricKey = ZORVANT_FABRIC_FABRICID_ID;

struct Fabric {
    enum Type : uint8_t { BACKBONE = 0, EDGE = 1 };

    int32_t id;
    const IswRoute* route = nullptr; // the first route to the fabric; NULL for the backbone
};

void getPrincipal(GetFrom<Fabric>& get)
{
    if (get.from.route)
        return get.value(wwnText(get.from.route->principalWwn));
    Wwn name{};
    ffabFabricName(switchHandle(), name.data());
    if (mox_isWWNZero(name.data()))
        get.report(routerError(MOX_FAILED, "Error retrieving backbone fabric information"));
    else
        get.value(wwnText(name.data()));
}

constexpr FillRule<Fabric> rules[] = {
    {FABRIC_REQUESTEDFABRICID, [](auto& get) { get.value(0); }},
    {FABRIC_PRINCWWN, getPrincipal},
    {FABRIC_TYPE, [](auto& get) { get.value(uint8_t{get.from.route ? Fabric::EDGE : Fabric::BACKBONE}); }},
};

// The edge fabrics in ascending order, then the backbone.
std::vector<Fabric> fabricsOf(const Listing<IswRoute>& routes, uint16_t backbone)
{
    std::map<int32_t, const IswRoute*> edges;
    for (const auto& route : routes)
        if (route.edgeFabricId != backbone)
            edges.emplace(route.edgeFabricId, &route);
    std::vector<Fabric> fabrics;
    for (const auto& [id, route] : edges)
        fabrics.push_back({id, route});
    fabrics.push_back({backbone});
    return fabrics;
}

// Lists the fabrics. Depending on the opcode, the objects have only their key, all properties, or those of the
// selection.
MOX_Result mox_getFabric(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn, MOX_InstanceList* out,
                         int32_t opcode, const MOX_Instance* selection = nullptr)
{
    ListBuilder list(session, id, targetWwn, out);
    uint16_t backbone = 0;
    if (const int status = isw_get_fabric_tag(&backbone))
        return list.error(mox_get_fcr_errstr(status), opcode);
    const Listing<IswRoute> routes(isw_get_routes);
    if (routes.status != 0)
        return list.error(mox_get_fcr_errstr(routes.status), opcode);

    for (const Fabric& fabric : fabricsOf(routes, backbone)) {
        auto& object = opcode == MOX_OP_ENUMERATE_INSTANCES ? list.add() : list.addBare();
        set(session, object, fabricKey, fabric.id);
        if (selection)
            for (const auto& selected : selection->properties)
                property(session, object, *selected->id);
        check(fillFrom(session, object, fabric, rules));
    }
    return list.finish(IfNone::NoEntries);
}

void checkRead(const ObjectRequest& request, int status)
{
    if (status != 0)
        refuseProperty(request, fabricKey, mox_get_fcr_errstr(status));
}

bool isBackbone(const ObjectRequest& request, uint16_t fabricId)
{
    uint16_t backbone = 0;
    checkRead(request, isw_get_fabric_tag(&backbone));
    return fabricId == backbone;
}

} // namespace

uint16_t fcr::mox_ValidateFabricInstance(const ObjectRequest& request)
{
    const int64_t fabricId = request.requiredInteger(fabricKey, "Missing FabricId property");
    if (!isFabricId(fabricId))
        request.refuse(MOX_INVALID_PARAMETER, "Invalid FabricId Property");
    return static_cast<uint16_t>(fabricId);
}

MOX_Result mox::mox_GetFabricInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const uint16_t fabricId = mox_ValidateFabricInstance(request);
    if (isBackbone(request, fabricId))
        return fillAllFrom(session, *instance, Fabric{fabricId}, rules);

    const Listing<IswRoute> routes(isw_get_routes);
    checkRead(request, routes.status);
    const auto* route = routes.find([&](const IswRoute& known) { return known.edgeFabricId == fabricId; });
    if (!route)
        refuseProperty(request, fabricKey, libraryError(MOX_INVALID_PARAMETER, "fabric ID not found"));
    return fillAllFrom(session, *instance, Fabric{fabricId, route}, rules);
}

MOX_Result mox::mox_SetFabricInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    if (!isBackbone(request, mox_ValidateFabricInstance(request)))
        refuseProperty(request, fabricKey,
                       routerError(MOX_INVALID_PARAMETER, "Cannot set fabric ID for a non-backbone fabric"));
    MOX_Property* requested = nullptr;
    check(MOX_GetProperty(session, instance, &ZORVANT_FABRIC_REQUESTEDFABRICID_ID, &requested));
    if (!requested || requested->unsupported || integerOf(*requested) == 0) // a Get shows 0, and no fabric has that id
        return success();
    if (const int status = isw_set_fabric_tag_with_check(static_cast<uint16_t>(integerOf(*requested))))
        refuseProperty(request, *requested->id,
                       VF_ENABLED()
                           ? routerError(MOX_NOT_SUPPORTED, "BB Fabric ID cannot be changed since VF is enabled")
                           : mox_get_fcr_errstr(status));
    return success();
}

MOX_Result mox::mox_EnumerateFabricInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                             MOX_InstanceList* out)
{
    return mox_getFabric(session, id, targetWwn, out, MOX_OP_ENUMERATE_INSTANCES);
}

MOX_Result mox::mox_EnumerateFabricInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                MOX_InstanceList* out)
{
    return mox_getFabric(session, id, targetWwn, out, MOX_OP_ENUMERATE_INSTANCE_KEYS);
}

MOX_Result mox::mox_EnumerateSelectedFabricInstances(MOX_Session* session, const MOX_ClassId* id,
                                                     const uint8_t* targetWwn, MOX_InstanceList* out,
                                                     MOX_Instance* selection)
{
    return mox_getFabric(session, id, targetWwn, out, MOX_OP_ENUMERATE_SELECTED_INSTANCES, selection);
}
