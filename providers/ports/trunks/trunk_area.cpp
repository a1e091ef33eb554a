// Zorvant_TrunkArea: the ports that share an index, whether they have formed a trunk or not.
#include <mox/ports.h>

#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "platform/ports/port_lists.h"
#include "platform/text/values.h"
#include "providers/common/slot_port_keys.h"
#include "providers/ports/port_keys.h"
#include "providers/ports/trunks/area_change.h"
#include "providers/ports/trunks/classes.h"
#include "providers/ports/trunks/trunk_load.h"

using namespace mox;

namespace {

constexpr const auto& indexKey = ZORVANT_TRUNKAREA_TRUNKINDEX_ID;
constexpr char invalidPort[] = "invalid port number.";

// ---- Reading

// The ports in the same trunk area: those of the port's group of eight that have its index. None if it is in no area.
std::vector<int32_t> getPortTrunkAreaPorts(int32_t port)
{
    constexpr int32_t group = 8;
    std::vector<int32_t> members;
    if (!trunkAreaValid(port))
        return members;
    const int32_t first = port / group * group;
    for (int32_t other = first; other < first + group; ++other) {
        if (trunkAreaValid(other) && getIndexFromBoundPort(other, 0) == getIndexFromBoundPort(port, 0))
            members.push_back(other);
    }
    return members;
}

class AreaGet : public PropertyGet {
public:
    using PropertyGet::PropertyGet;

    bool isActive() const { return hasKind(boundPort, PortRecord::F_TRUNK_MEMBER); }

    int32_t boundPort = -1;
    std::vector<int32_t> members;
};

std::string roleOf(int32_t port)
{
    return hasKind(port, PortRecord::F_TRUNK_MASTER)   ? "Master"
           : hasKind(port, PortRecord::F_TRUNK_MEMBER) ? "Slave"
                                                       : "--";
}

std::string stateOf(int32_t port)
{
    const auto* record = usablePort(port);
    return record && actsAsFPort(*record) ? "F-Port" : "--";
}

std::vector<std::string> textsOfMembers(const AreaGet& get, std::string (*textOfPort)(int32_t))
{
    std::vector<std::string> texts;
    std::ranges::transform(get.members, std::back_inserter(texts), textOfPort);
    return texts;
}

// Answers with a text for each member, though the class declares a single text.
template <std::string (*textOfPort)(int32_t)>
void getMemberTexts(AreaGet& get)
{
    held(*get.property).setType(mox_ptype_string_array);
    get.texts(textsOfMembers(get, textOfPort));
}

void getDestinationIndexes(AreaGet& get)
{
    std::vector<int64_t> indexes;
    std::ranges::transform(get.members, std::back_inserter(indexes), destinationIndex);
    get.integers(indexes);
}

constexpr PropertyRule<AreaGet> rules[] = {
    {TRUNKAREA_PORTNAME, [](AreaGet& get) { get.value(slotPortOf(get.boundPort)); }},
    {TRUNKAREA_PORTTYPE, getMemberTexts<roleOf>},
    {TRUNKAREA_PORTSTATE, getMemberTexts<stateOf>},
    {TRUNKAREA_ISAREASTATIC, [](AreaGet& get) { get.valueAs(mox_ptype_boolean_v2, true); }},
    {TRUNKAREA_ISTRUNKACTIVE, [](AreaGet& get) { get.valueAs(mox_ptype_boolean_v2, get.isActive()); }},
    {TRUNKAREA_MASTERPORTNUMBER, [](AreaGet& get) { get.value(get.isActive() ? slotPortOf(get.boundPort) : ""); }},
    {TRUNKAREA_TRUNKMEMBERS,
     [](AreaGet& get) { get.maps(entriesNamed("trunk-member", textsOfMembers(get, slotPortOf))); }},
    {TRUNKAREA_DESTINATIONINDEX, getDestinationIndexes},
};

// ---- Changing

// Reads a port from "slot/port". Refuses any other text.
int32_t portAt(const ObjectRequest& request, std::string_view text, int32_t refusal)
{
    const auto place = plainSlotPort(trimbuffer(text));
    if (!place)
        refuseObject(request, refusal,
                     request.isRest() ? "key resource is in incorrect format" : "SLOTPORT incorrect format");
    return userPortOf(place);
}

MOX_Result changeMembers(MOX_Session* session, MOX_Instance* instance, int32_t opcode, TrunkAreaAction action)
{
    const ObjectRequest request(session, *instance, opcode);
    const auto index = requiredKeyInteger(request, indexKey, "Missing key property: TrunkArea");
    const auto* list = find(*instance, ZORVANT_TRUNKAREA_TRUNKMEMBERS_ID);
    const auto members = list ? listedTexts(*list) : std::vector<std::string>();
    if (members.empty())
        refuseObject(request, MOX_MISSING_KEY, "Trunk Members are not present in payload :TrunkArea");
    if (members.size() > trunkEntryLimit)
        refuseObject(request, MOX_INVALID_PARAMETER, "A trunk area has at most 8 members");
    std::vector<int32_t> ports;
    for (const auto& member : members)
        ports.push_back(portAt(request, member, MOX_INVALID_PARAMETER));
    changeTrunkArea(request, {action, static_cast<int32_t>(index), ports});
    return success();
}

AreaChange requestedAction(const ObjectRequest& request)
{
    std::optional<std::vector<int32_t>> ports;
    if (const auto* name = find(request.instance, ZORVANT_TRUNKAREA_PORTNAME_ID)) {
        ports = {portAt(request, textOf(*name), MOX_MISSING_KEY)};
        if (!isUserPort(ports->front()))
            refuseObject(request, MOX_INVALID_PORT, invalidPort);
    }
    const auto index = findInteger(request.instance, indexKey);
    const auto action = areaAction(findText(request.instance, ZORVANT_TRUNKAREA_ACTION_ID).value_or(""));
    const auto refuse = [&](const std::string& text) {
        refuseObject(request, MOX_MISSING_KEY, text + " for SetInstance operation");
    };
    if (!action)
        refuse("Action should be ENABLE or DISABLE or DISABLE_ALL");
    if (action != TRUNK_AREA_DISABLE_ALL && !ports)
        refuse("Action Enable should have port num as argument");
    if (action == TRUNK_AREA_ENABLE && !index)
        refuse("Action Enable should have trunk index as argument");
    return {*action, static_cast<int32_t>(index.value_or(noTrunkIndex)), ports};
}

} // namespace

MOX_Result mox::mox_GetTrunkAreaInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    AreaGet get(session, *instance);
    const auto index =
        static_cast<int32_t>(get.requiredInteger(indexKey, "Missing key property TrunkIndex: TrunkArea"));
    get.boundPort = getBoundPortFromIndex(index, 0, 0);
    if (!isUserPort(get.boundPort))
        refuseObject(get, MOX_INVALID_PORT, invalidPort);
    if (getIndexFromBoundPort(get.boundPort, 0) == index)
        get.members = getPortTrunkAreaPorts(get.boundPort);
    if (get.members.empty())
        refuseProperty(get, indexKey, noTrunkMembers);
    return getProperties(get, rules);
}

MOX_Result mox::mox_EnumerateTrunkAreaInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                   MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    for (const int32_t port : mox_GetTrunkAreaList())
        set(session, list.addBare(), indexKey, getTrunkAreaFromPort(port));
    return list.finish(IfNone::AddEmptyList);
}

MOX_Result mox::mox_CreateTrunkAreaInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeMembers(session, instance, MOX_OP_CREATE, TRUNK_AREA_ENABLE);
}

MOX_Result mox::mox_DeleteTrunkAreaInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeMembers(session, instance, MOX_OP_DELETE, TRUNK_AREA_DISABLE);
}

MOX_Result mox_SetTrunkAreaInstance(MOX_Session* session, MOX_Instance* instance)
{
    if (!session || !instance)
        return failure(MOX_INVALID_PARAMETER, "Object uninitialized");
    return guarded([&] {
        const ObjectRequest request(session, *instance, MOX_OP_SET);
        changeTrunkArea(request, requestedAction(request));
        return success();
    });
}
