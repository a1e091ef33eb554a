// Zorvant_LsanZone: the zones of edge fabrics that share devices with other fabrics.
#include "core/kit/list_values.h"
#include "providers/fcr/backbone/backbone.h"

using namespace mox;
using namespace mox::fcr;

namespace {

using ZoneGet = GetFrom<IswLsanZone>;

// The members of a zone that are shown to clients.
std::span<const uint8_t[8]> membersOf(const IswLsanZone& zone)
{
    constexpr size_t mostMembers = 200;
    size_t count = 0;
    while (count < mostMembers && !mox_isWWNZero(zone.members[count]))
        ++count;
    return {zone.members, count};
}

std::vector<std::string> memberTexts(const IswLsanZone& zone)
{
    std::vector<std::string> texts;
    for (const auto& member : membersOf(zone))
        texts.push_back(wwnText(member));
    return texts;
}

void getFabricId(ZoneGet& get)
{
    get.value(get.from.fabricId);
}

void getName(ZoneGet& get)
{
    get.value(textOfField(get.from.name));
}

void getMembers(ZoneGet& get)
{
    get.maps(entriesNamed("member", memberTexts(get.from)));
}

constexpr FillRule<IswLsanZone> rules[] = {
    {LSANZONE_CREATIONCLASSNAME, [](ZoneGet& get) { get.value("Zorvant_LsanZone"); }},
    {LSANZONE_FABRICID, getFabricId},
    {LSANZONE_LSANZONENAME, getName},
    {LSANZONE_EDGEFABRICID, restOnly<getFabricId>},
    {LSANZONE_ZONENAME, restOnly<getName>},
    {LSANZONE_LSANZONEMEMBER, restOnly<getMembers>},
    {LSANZONE_WWNLIST, [](ZoneGet& get) { get.texts(memberTexts(get.from)); }},
};

void addZone(MOX_Session* session, ListBuilder& list, const IswLsanZone& zone, Detail detail)
{
    auto& object = list.addBare();
    set(session, object, ZORVANT_LSANZONE_FABRICID_ID, zone.fabricId);
    set(session, object, ZORVANT_LSANZONE_LSANZONENAME_ID, textOfField(zone.name));
    if (detail == Detail::Whole)
        check(fillAllFrom(session, object, zone, rules));
}

MOX_Result mox_EnumerateLsanZoneInstances_ex(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                             MOX_InstanceList* out, Detail detail)
{
    ListBuilder list(session, id, targetWwn, out);
    const bool isRest = isRestSession(session);
    if (isRest && !is_base_switch_on())
        return list.finish(IfNone::AddEmptyList);
    const Listing<IswLsanZone> zones(isw_get_lsanzones);
    if (zones.status != 0)
        return list.error(mox_get_fcr_errstr(zones.status));
    for (const auto& zone : zones)
        addZone(session, list, zone, detail);
    return list.finish(isRest ? IfNone::AddEmptyList : IfNone::NoEntries);
}

// The zone that the object names, if the router knows it. The fabric id is needed too, because zones of different
// fabrics usually have the same name.
std::optional<IswLsanZone> namedZone(const ObjectRequest& request)
{
    const auto fabricId = requiredKeyInteger(request, ZORVANT_LSANZONE_FABRICID_ID, "Missing FabricId property");
    if (!isFabricId(fabricId))
        refuseObject(request, libraryError(MOX_INVALID_PARAMETER, "Invalid FabricId Property"));
    const auto name = requiredKeyText(request, ZORVANT_LSANZONE_LSANZONENAME_ID, "Missing lsanZoneName property");

    const Listing<IswLsanZone> zones(isw_get_lsanzones);
    if (zones.status != 0)
        request.refuse(mox_get_fcr_errstr(zones.status));
    const auto* zone = zones.find(
        [&](const IswLsanZone& known) { return known.fabricId == fabricId && textOfField(known.name) == name; });
    return zone ? std::optional(*zone) : std::nullopt;
}

} // namespace

MOX_Result fcr::mox_LsanZoneInFabric(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance& fabric,
                                     uint16_t fabricId, Detail detail, MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_LSANZONE_ID, targetWwn, out);
    const Listing<IswLsanZone> zones(isw_get_lsanzones);
    if (zones.missing())
        ObjectRequest(session, fabric, MOX_OP_ENUMERATE_INSTANCE_KEYS)
            .refuse(routerError(zones.status, "Failed to get lsanzones"));
    for (const auto& zone : zones)
        if (zone.fabricId == fabricId)
            addZone(session, list, zone, detail);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_EnumerateLsanZoneInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    return mox_EnumerateLsanZoneInstances_ex(session, id, targetWwn, out, Detail::Whole);
}

MOX_Result mox::mox_EnumerateLsanZoneInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    return mox_EnumerateLsanZoneInstances_ex(session, id, targetWwn, out, Detail::Keys);
}

MOX_Result mox::mox_GetLsanZoneInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    if (request.isRest()) // clients expect this error with the opcode of a Set
        ObjectRequest(session, *instance, MOX_OP_SET)
            .refuse(routerError(MOX_METHOD_NOT_SUPPORTED, "Method not allowed"));
    const auto zone = namedZone(request);
    return zone ? fillFrom(session, *instance, *zone, rules) : success();
}

MOX_Result mox::mox_EnumerateLsanZoneAssociatedInstanceKeys(MOX_Session* session, const uint8_t* targetWwn,
                                                            const MOX_ClassId* associated, MOX_Instance* instance,
                                                            MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_LSANDEVICE_ID, targetWwn, out);
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS);
    if (!matchesWord(associated->name, "Lsan_Device_In_Zone", Match::AnyCase))
        request.refuse(MOX_NOT_SUPPORTED, "Unrecognized association name");
    const auto zone = namedZone(request);
    if (!zone)
        request.refuse(routerError(MOX_MISSING_KEY, "No matching instances available"));
    for (const auto& member : membersOf(*zone))
        list.add(mox_CreateLsanDeviceObjectKeys(session, targetWwn, static_cast<uint16_t>(zone->fabricId), member));
    return list.finish(IfNone::NoEntries);
}
