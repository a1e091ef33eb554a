// Zorvant_FCOEMap: the fabric maps. Every operation on a single map reports failures of the service with the opcode of
// a Set.
#include "core/kit/as_read.h"
#include "providers/ethernet/fcoe/classes.h"
#include "providers/ethernet/fcoe/fcoe.h"

namespace mox {

namespace {

using Map = FcoeFabricMapConfig;

constexpr std::string_view defaultMap = "default";
constexpr const char* notRetrieved = "Failed to Retrive the fabricmap details";

std::string keyOf(const ObjectRequest& request)
{
    return fcoeKey(request, request.isRest() ? ZORVANT_FCOEMAP_RESTFABRICMAPNAME_ID : ZORVANT_FCOEMAP_FABRICMAPNAME_ID,
                   request.opcode);
}

// ---- Reading

Map readMap(RecordReader record)
{
    Map map{};
    copyText(map.name, record.text(sizeof map.name));
    for (auto* field :
         {&map.vlan, &map.fabricId, &map.fcMap, &map.priority, &map.keepAliveInterval, &map.keepAliveTimeout})
        *field = record.u32();
    return map;
}

std::optional<std::vector<Map>> mapsIn(const EthernetReply& reply)
{
    return recordsIn(reply, fcoeCountAt, 12, 64, readMap);
}

using MapGet = GetFrom<Map>;

void inForm(MapGet& get, bool rest, const auto& value)
{
    if (get.isRest() == rest)
        get.value(value);
}

constexpr FillRule<Map> fillRules[] = {
    {FCOEMAP_FABRICMAPNAME, [](MapGet& get) { inForm(get, false, textOfField(get.from.name)); }},
    {FCOEMAP_RESTFABRICMAPNAME, [](MapGet& get) { inForm(get, true, textOfField(get.from.name)); }},
    {FCOEMAP_VLAN, showField<&Map::vlan>},
    {FCOEMAP_VFID, [](MapGet& get) { inForm(get, false, get.from.fabricId); }},
    {FCOEMAP_PRIORITY, showField<&Map::priority>},
    {FCOEMAP_FCMAP, [](MapGet& get) { get.value(format("0x%x", get.from.fcMap)); }},
    {FCOEMAP_FKA, showField<&Map::keepAliveInterval>},
    {FCOEMAP_TIMEOUT, [](MapGet& get) { inForm(get, false, get.from.keepAliveTimeout != 0); }},
    {FCOEMAP_FKATIMEOUT, [](MapGet& get) { inForm(get, true, get.from.keepAliveTimeout ? "on" : "off"); }},
};

// ---- Changing

struct MapSet : PropertySet {
    using PropertySet::PropertySet;

    void change(uint32_t Map::*field, Map::Change bit, int64_t value)
    {
        map.*field = static_cast<uint32_t>(value);
        if (!creates())
            map.changes |= bit;
    }
    bool creates() const { return map.changes & Map::CREATE; }

    Map map{};
};

void requireDefaultMap(const MapSet& set, std::string_view refusal)
{
    if (set.creates() || !matchesWord(set.map.name, defaultMap, Match::Leading))
        refuseObject(set, MOX_MISSING_KEY, refusal);
}

void setFabricId(MapSet& set)
{
    if (!set.creates() && !set.isRest())
        set.change(&Map::fabricId, Map::FABRIC_ID, set.integer());
}

void setFcMap(MapSet& set)
{
    set.change(&Map::fcMap, Map::FC_MAP, convert_fcmap_to_int(std::string(set.text()).c_str()));
}

void setInterval(MapSet& set)
{
    requireDefaultMap(set, "FKA interval cannot be modified for non default fabric-map");
    set.change(&Map::keepAliveInterval, Map::KEEP_ALIVE_INTERVAL, set.integer());
}

void setTimeout(MapSet& set)
{
    if (!set.creates())
        set.change(&Map::keepAliveTimeout, Map::KEEP_ALIVE_TIMEOUT, set.integer());
}

void setTimeoutWord(MapSet& set)
{
    requireDefaultMap(set, "FKA time out cannot be modified for non default fabric-map");
    if (set.text() != "on" && set.text() != "off")
        set.refuse(MOX_MISSING_KEY, "Incorrect FCOE FKA TIME OUT, value should be 'on' | 'off'");
    set.change(&Map::keepAliveTimeout, Map::KEEP_ALIVE_TIMEOUT, set.text() == "on");
}

constexpr PropertyRule<PropertyGet, MapSet> changeRules[] = {
    {FCOEMAP_VLAN, nullptr, [](MapSet& set) { set.change(&Map::vlan, Map::VLAN, set.integer()); }},
    {FCOEMAP_VFID, nullptr, setFabricId},
    {FCOEMAP_PRIORITY, nullptr, [](MapSet& set) { set.change(&Map::priority, Map::PRIORITY, set.integer()); }},
    {FCOEMAP_FCMAP, nullptr, setFcMap},
    {FCOEMAP_FKA, nullptr, setInterval},
    {FCOEMAP_TIMEOUT, nullptr, setTimeout},
    {FCOEMAP_FKATIMEOUT, nullptr, setTimeoutWord},
};

struct NameRefusals {
    const char* tooLong;
    const char* characters;
};
constexpr NameRefusals capitalised{
    "The fabric map name exceeds the maximum length of 31 characters",
    "Invalid fabric map name - Characters allowed are alphanumeric with special char underscore(_) only"};
constexpr NameRefusals lowerCase{
    "the fabric map name exceeds the maximum length of 31 characters",
    "invalid fabric map name - characters allowed are alphanumeric with special char underscore(_) only"};

void takeName(MapSet& set, const NameRefusals& refusals, const char* ifDefault = nullptr)
{
    const auto name = keyOf(set);
    if (ifDefault && matchesWord(name, defaultMap, Match::AnyCase))
        refuseObject(set, MOX_MISSING_KEY, ifDefault);
    const int code = validate_fab_map_name(name.c_str());
    if (code == FCOE_NAME_CHARACTERS)
        refuseObject(set, MOX_MISSING_KEY, refusals.characters);
    if (code == FCOE_NAME_TOO_LONG || !copyText(set.map.name, name))
        refuseObject(set, MOX_MISSING_KEY, refusals.tooLong);
}

MOX_Result send(const MapSet& set, decltype(mox_validate_Fabricmap_Parameters) validate, std::string_view ifRefused)
{
    const Map& map = set.map;
    char text[256]{};
    copyText(text, ifRefused);
    if (const int code = validate(map.changes, &map, text))
        set.refuse(code, textOfField(text));
    auto request = EthernetMessages::fabricMap.record();
    request.u32(map.changes).text(map.name, sizeof map.name).u32(map.vlan).u32(map.fabricId).u32(map.fcMap);
    request.u32(map.priority).u32(map.keepAliveInterval).u32(map.keepAliveTimeout);
    if (const auto reply = askEthernetService(EthernetMessages::fabricMap, request); reply.status != 0)
        set.refuse(fcoeServiceError(reply));
    return success();
}

} // namespace

MOX_Result mox_GetFCOEMapInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = keyOf(request);
    int exists = 0, unused = 0;
    bestEffort(verify_fab_map_exists(name.c_str(), &exists, &unused)); // the answer is in the arguments
    if (!exists)
        refuseObject(request, MOX_MISSING_KEY, "Entered fabric-map does not exist");
    const auto reply = askFcoe(fcoeRequest(FcoeQuery::FabricMaps));
    if (reply.status != 0)
        refuseAs(request, MOX_OP_SET, fcoeServiceError(reply));
    const auto maps = mapsIn(reply);
    if (!maps)
        request.refuse(-1, notRetrieved);
    const auto map = std::ranges::find_if(*maps, [&](const Map& one) { return name == one.name; });
    if (map == maps->end())
        request.refuse(MOX_OBJECT_NOT_FOUND, "Request Object doesn't exist");
    return fillFrom(session, *instance, *map, fillRules);
}

MOX_Result mox_EnumerateFCOEMapInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                        MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const auto reply = askFcoe(fcoeRequest(FcoeQuery::FabricMaps));
    if (reply.status != 0)
        return list.error(fcoeServiceError(reply), MOX_OP_ENUMERATE_INSTANCES);
    const auto maps = mapsIn(reply);
    if (!maps)
        return list.error(libraryError(-1, notRetrieved), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& map : *maps)
        list.add(map, fillRules);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox_SetFCOEMapInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    MapSet set(session, *instance);
    takeName(set, capitalised);
    const WithoutValuesAsRead edited(
        set, {&ZORVANT_FCOEMAP_FKA_ID, {&ZORVANT_FCOEMAP_TIMEOUT_ID, &ZORVANT_FCOEMAP_FKATIMEOUT_ID}});
    check(setProperties(set, changeRules));
    return send(set, mox_validate_Fabricmap_Parameters, "Fabric MAP config Failed -");
}

MOX_Result mox_CreateFCOEMapInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    constexpr uint32_t standardPriority = 3, standardFcMap = 0x0efc00; // the defaults of FC-BB-5
    MapSet set(session, *instance);
    takeName(set, lowerCase, "'default' fabric-map cannot be created");
    set.map.changes = Map::CREATE;
    set.map.priority = standardPriority;
    set.map.fcMap = standardFcMap;
    check(setProperties(set, changeRules));
    return send(set, mox_validate_Fabricmap_Create_Parameters, "Fabric MAP create Failed -");
}

MOX_Result mox_DeleteFCOEMapInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    MapSet set(session, *instance);
    takeName(set, lowerCase, "'default' fabric-map cannot be deleted");
    set.map.changes = Map::DELETE;
    return send(set, mox_validate_Fabricmap_Delete_Parameters, "");
}

} // namespace mox
