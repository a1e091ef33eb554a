// The associations of Zorvant_Fabric: what belongs to a fabric.
#include <mox/classes/switch.h>

#include "providers/fcr/backbone/backbone.h"
#include "providers/fcr/phantoms/phantoms.h"

using namespace mox;
using namespace mox::fcr;

namespace {

struct FabricRequest : ObjectRequest {
    FabricRequest(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance& fabric, int32_t opcode,
                  MOX_InstanceList* out)
        : ObjectRequest(session, fabric, opcode), targetWwn(targetWwn), out(out),
          fabricId(mox_ValidateFabricInstance(*this))
    {
    }

    bool isBackbone() const
    {
        uint16_t backbone = 0;
        if (const int status = isw_get_fabric_tag(&backbone))
            refuse(mox_get_fcr_errstr(status));
        return fabricId == backbone;
    }

    const uint8_t* const targetWwn;
    MOX_InstanceList* const out;
    const uint16_t fabricId;
};

MOX_Result listDevices(const FabricRequest& request)
{
    return mox_LsanDeviceInFabric(request.session, request.targetWwn, request.instance, request.fabricId, request.out);
}

template <Detail detail>
MOX_Result listZones(const FabricRequest& request)
{
    return mox_LsanZoneInFabric(request.session, request.targetWwn, request.instance, request.fabricId, detail,
                                request.out);
}

template <Detail detail>
MOX_Result listPhantoms(const FabricRequest& request)
{
    return mox_EnumPhantomSwitchInFabric(request.session, request.targetWwn, request.instance, request.fabricId, detail,
                                         request.out);
}

MOX_Result listFirstRoute(const FabricRequest& request)
{
    constexpr size_t mostRoutes = 128;
    ListBuilder list(request.session, &ZORVANT_FCRROUTE_ID, request.targetWwn, request.out);
    if (request.isBackbone())
        request.refuse(routerError(MOX_INVALID_PARAMETER, "No routes to backbone fabric"));
    const Listing<IswRoute> routes(isw_get_routes);
    if (routes.status != 0)
        request.refuse(mox_get_fcr_errstr(routes.status));
    if (routes.missing() || routes.size() > mostRoutes)
        return list.error(routerError(MOX_INVALID_PARAMETER, "route count is out of range"), request.opcode);
    const auto* route = routes.find([&](const IswRoute& known) { return known.edgeFabricId == request.fabricId; });
    if (!route)
        return list.error(routerError(MOX_INVALID_PARAMETER, "Could not find the edge fabric ID"), request.opcode);
    list.add(getFcrRouteObjects(request.session, request.targetWwn, *route, Detail::Keys));
    return list.finish(IfNone::NoEntries);
}

MOX_Result listSwitches(const FabricRequest& request)
{
    ListBuilder list(request.session, &ZORVANT_SWITCH_ID, request.targetWwn, request.out);
    if (!request.isBackbone())
        request.refuse(routerError(MOX_INVALID_PARAMETER, "Association supported only for backbone fabric"));
    for (const Wwn& wwn : mox_GetSwitchList())
        list.add(switchKey(request.session, request.targetWwn, wwn.data()));
    return list.finish(IfNone::NoEntries);
}

struct FabricAssociation {
    const char* word; // how the association's name begins
    MOX_Result (*listKeys)(const FabricRequest&);
    MOX_Result (*listWhole)(const FabricRequest&) = nullptr; // NULL: a Get for each key fills the objects
};

constexpr FabricAssociation associations[] = {
    {"Lsan_Device_In_Fabric", listDevices},
    {"Lsan_Zone_In_Fabric", listZones<Detail::Keys>, listZones<Detail::Whole>},
    {"First_Route", listFirstRoute},
    {"Phantom_Switch_In_Fabric", listPhantoms<Detail::Keys>, listPhantoms<Detail::Whole>},
    {"Switch_In_Fabric", listSwitches},
};

} // namespace

MOX_Result mox::mox_EnumerateFabricAssociatedInstanceKeys(MOX_Session* session, const uint8_t* targetWwn,
                                                          const MOX_ClassId* associated, MOX_Instance* instance,
                                                          MOX_InstanceList* out)
{
    constexpr int32_t opcode = MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS;
    *out = nullptr;
    const auto* association = findWord(associations, associated->name, Match::LeadingAnyCase);
    if (!association)
        ObjectRequest(session, *instance, opcode).refuse(MOX_NOT_SUPPORTED, "Unrecognized association name");
    return association->listKeys({session, targetWwn, *instance, opcode, out});
}

MOX_Result mox::mox_EnumerateFabricAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn,
                                                       const MOX_ClassId* associated, MOX_Instance* instance,
                                                       MOX_InstanceList* out)
{
    const auto* association = findWord(associations, associated->name, Match::LeadingAnyCase);
    if (association && association->listKeys == listSwitches)
        return failure(MOX_NOT_SUPPORTED, "Use EnumerateAssociatedInstanceKeys for Switch_In_Fabric");
    if (association && association->listWhole)
        return association->listWhole({session, targetWwn, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES, out});
    return mox_DefaultEnumerateAssociatedInstances(session, targetWwn, associated, instance, out);
}
