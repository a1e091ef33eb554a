// Zorvant_FPortTrunk and Zorvant_NPortTrunk: the two ends of a trunk between a switch and an Access Gateway or a host.
#include "core/kit/enumeration.h"
#include "providers/ports/trunks/area_change.h"
#include "providers/ports/trunks/classes.h"
#include "providers/ports/trunks/trunk_load.h"

using namespace mox;

namespace {

class DeviceTrunkGet : public TrunkGet {
public:
    using TrunkGet::TrunkGet;

    int32_t master = -1;
    int32_t logicalPort = -1; // only of an F-port trunk
    std::vector<TrunkMember> members;
};

void readLoad(DeviceTrunkGet& get)
{
    const int code = fabPortPerformance(get.master, &get.load);
    if (code == 0)
        return;
    const auto text = format("Failed to get port(%d)performace\tdetails", get.master);
    auto error = libraryError(MOX_FAILED, text);
    error.platform = portFailure(code, text).platform;
    refuseObject(get, error);
}

void getMemberWwns(DeviceTrunkGet& get)
{
    get.texts(wwnTexts(get.members));
}

// A single number has no comma ("5"), but several end with one ("5,6,").
void getMemberNumbers(DeviceTrunkGet& get)
{
    std::string text;
    for (const auto& member : get.members)
        text += std::to_string(member.port) + (get.members.size() > 1 ? "," : "");
    get.value(text);
}

constexpr PropertyRule<DeviceTrunkGet> fPortRules[] = {
    {FPORTTRUNK_LGCWWN, [](DeviceTrunkGet& get) { get.value(wwnText(portWwn(get.logicalPort).data())); }},
    {FPORTTRUNK_TRUNKMASTER, [](DeviceTrunkGet& get) { get.value(get.master); }},
    {FPORTTRUNK_PHYPWWNMEMBERS, getMemberWwns},
    {FPORTTRUNK_PHYPORTNUMLIST, getMemberNumbers},
    {FPORTTRUNK_TOTALBANDWIDTH, getBandwidth},
    {FPORTTRUNK_TX_PERCENTAGE, getLoad<&TrunkPerfRecord::txPercentage>},
    {FPORTTRUNK_RX_PERCENTAGE, getLoad<&TrunkPerfRecord::rxPercentage>},
    {FPORTTRUNK_TX_THROUGHPUT, getLoad<&TrunkPerfRecord::txThroughput>},
    {FPORTTRUNK_RX_THROUGHPUT, getLoad<&TrunkPerfRecord::rxThroughput>},
    {FPORTTRUNK_TX_THROUGHPUTCOUNT, getLoad<&TrunkPerfRecord::txThroughput>},
    {FPORTTRUNK_RX_THROUGHPUTCOUNT, getLoad<&TrunkPerfRecord::rxThroughput>},
};

constexpr PropertyRule<DeviceTrunkGet> nPortRules[] = {
    {NPORTTRUNK_PHYPWWNMEMBERS, getMemberWwns},
    {NPORTTRUNK_PHYPORTNUMLIST, getMemberNumbers},
    {NPORTTRUNK_TOTALBANDWIDTH, getBandwidth},
    {NPORTTRUNK_TX_PERCENTAGE, getLoad<&TrunkPerfRecord::txPercentage>},
    {NPORTTRUNK_RX_PERCENTAGE, getLoad<&TrunkPerfRecord::rxPercentage>},
    {NPORTTRUNK_TX_THROUGHPUT, getLoad<&TrunkPerfRecord::txThroughput>},
    {NPORTTRUNK_RX_THROUGHPUT, getLoad<&TrunkPerfRecord::rxThroughput>},
    {NPORTTRUNK_TX_THROUGHPUTCOUNT, getLoad<&TrunkPerfRecord::txThroughput>},
    {NPORTTRUNK_RX_THROUGHPUTCOUNT, getLoad<&TrunkPerfRecord::rxThroughput>},
};

constexpr const auto& areaKey = ZORVANT_FPORTTRUNK_TRUNKAREA_ID;
constexpr const auto& masterKey = ZORVANT_NPORTTRUNK_TRUNKMASTER_ID;
constexpr char missingArea[] = "Missing key property: TrunkArea";

MOX_Result listKeys(MOX_Session* session, const MOX_ClassId* id, MOX_InstanceList* out, const MOX_PropertyDesc& key,
                    const std::vector<int32_t>& trunks)
{
    ListBuilder list(session, id, out);
    for (const int32_t trunk : trunks)
        set(session, list.addBare(), key, trunk);
    return list.finish(IfNone::NoEntries);
}

// The ports that the request lists, or nothing if it has no list.
std::optional<std::vector<int32_t>> requestedPorts(const ObjectRequest& request)
{
    const auto text = findText(request.instance, ZORVANT_FPORTTRUNK_PHYPORTNUMLIST_ID);
    const auto ports = text ? getPortList(*text) : std::nullopt;
    if (text && !ports)
        refuseObject(request, MOX_INVALID_PARAMETER, "PhyPortNumList should be a list of at most 8 port numbers");
    return ports;
}

} // namespace

MOX_Result mox::mox_GetFPortTrunkInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    DeviceTrunkGet get(session, *instance);
    const auto area = static_cast<int32_t>(get.requiredInteger(areaKey, missingArea));
    get.logicalPort = getBoundPortFromIndex(area, 0, 1);
    get.master = getBoundPortFromIndex(area, 0, 0);
    if (!hasKind(get.master, PortRecord::F_TRUNK_MASTER))
        refuseProperty(get, areaKey, libraryError(MOX_FAILED, "cannot get master port"));
    const auto members = mox_GetFPortTrunkMembers(get.master);
    if (!members)
        refuseProperty(get, areaKey, noTrunkMembers);
    get.members = *members;
    readLoad(get);
    return getProperties(get, fPortRules);
}

MOX_Result mox::mox_EnumerateFPortTrunkInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                    MOX_InstanceList* out)
{
    return listKeys(session, id, out, areaKey, mox_GetFPortTrunkList());
}

MOX_Result mox::mox_CreateFPortTrunkInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    const auto area = requiredKeyInteger(request, areaKey, missingArea);
    const auto ports = requestedPorts(request);
    if (!ports)
        refuseObject(request, MOX_MISSING_KEY, "Missing property: PhyPortNumList");
    changeTrunkArea(request, {TRUNK_AREA_ENABLE, static_cast<int32_t>(area), ports});
    return success();
}

// Removes ports from the trunk areas that they are in. The key of the request is ignored.
MOX_Result mox::mox_SetFPortTrunkInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto text = requiredKeyText(request, ZORVANT_FPORTTRUNK_ACTION_ID, "Missing property: Action");
    const auto action = areaAction(text);
    if (!action || action == TRUNK_AREA_ENABLE)
        refuseObject(request, MOX_MISSING_KEY, "Action should be DISABLE or DISABLE_ALL for SetInstance operation");
    changeTrunkArea(request, {*action, noTrunkIndex, requestedPorts(request)});
    return success();
}

MOX_Result mox::mox_GetNPortTrunkInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    DeviceTrunkGet get(session, *instance);
    get.master = static_cast<int32_t>(get.requiredInteger(masterKey, "Missing key property: TrunkMaster"));
    get.members = mox_GetNPortTrunkMembers(get.master);
    readLoad(get);
    return getProperties(get, nPortRules);
}

MOX_Result mox::mox_EnumerateNPortTrunkInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                    MOX_InstanceList* out)
{
    return listKeys(session, id, out, masterKey, mox_GetNPortTrunkList());
}
