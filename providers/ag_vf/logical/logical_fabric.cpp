// Zorvant_LogicalFabric: logical E-ports, the links of a logical switch over ports of the base switch.
#include "core/kit/required.h"
#include "platform/guards.h"
#include "platform/switch/switch_records.h"
#include "providers/ag_vf/logical/logical_switch.h"
#include "providers/ag_vf/logical/port_sets.h"
#include "providers/common/flag_answer.h"
#include "tarix/lf.h"
#include "tarix/ls.h"
#include "tarix/port.h"

namespace mox {
namespace {

const auto& portKey = ZORVANT_LOGICALFABRIC_LISLPORT_ID;
constexpr char notRead[] = "lfm ipc error during validation";

constexpr const char* stateNames[] = {"Init",
                                      "CreateRequestSent",
                                      "CreatReqRtryPendg",
                                      "PeerLSDown",
                                      "CreateFailed",
                                      "PeerReqInProcess",
                                      "PeerReqReceived",
                                      "PortOnline",
                                      "DeleteSent",
                                      "Invalid"};

bool usesXisl()
{
    return ls_get_attribute(getMySwitch(), "LF", nullptr) != 0;
}

// The record of the current logical switch's fabric from the manager of logical fabrics.
MOX_LfmRecord currentFabric()
{
    if (!VF_ENABLED())
        fail(MOX_FEATURE_OFF, vfNotEnabledText);
    if (!usesXisl())
        fail(MOX_FAILED, "XISL Use is OFF in the Switch");
    const int32_t fabricId = ls_get_attribute(getMySwitch(), "FID", nullptr);
    if (!isFabricId(fabricId))
        fail(MOX_FAILED, "Fabric Id does not exist");

    // If the manager fails for a fabric, that fabric counts as not found.
    MOX_LfmRecord all{.command = LFM_COUNT_FABRICS};
    bestEffort(lf_mgr_get_all_llink_info(&all, sizeof all));
    for (int32_t index = 0; index < std::min(all.fabrics, logicalSwitchLimit); ++index) {
        MOX_LfmRecord fabric{.command = LFM_FABRIC, .fabrics = index};
        bestEffort(lf_mgr_get_all_llink_info(&fabric, sizeof fabric));
        if (fabric.fabricId == fabricId)
            return {.fabricId = fabricId, .links = fabric.links, .fabrics = index};
    }
    fail(MOX_FAILED, "Fabric Id not found");
}

std::optional<std::vector<MOX_LfmRecord>> linksOf(const MOX_LfmRecord& fabric)
{
    if (fabric.links < 0 || fabric.links > fcPortLimit)
        return std::nullopt;
    std::vector<MOX_LfmRecord> links(fabric.links);
    if (links.empty())
        return links;
    links[0] = fabric;
    links[0].command = LFM_LINKS;
    if (lf_mgr_get_all_llink_info(links.data(), links.size() * sizeof links[0]) != 0)
        return std::nullopt;
    return links;
}

MOX_LfmRecord mox_validateLislPort(const ObjectRequest& request, const MOX_LfmRecord& fabric)
{
    const auto port = requiredKeyInteger(request, portKey, "Missing key property: LISLPORT");
    const auto links = linksOf(fabric);
    if (!links)
        refuseObject(request, MOX_FAILED, notRead);
    const auto link = std::ranges::find(*links, port, &MOX_LfmRecord::port);
    if (link == links->end())
        refuseObject(request, MOX_FAILED, "Logical E-Port does not exist");
    return *link;
}

struct Get : PropertyGet {
    using PropertyGet::PropertyGet;

    MOX_LfmRecord fabric{};
    MOX_LfmRecord link{};
};

void getOfflineReason(Get& get)
{
    if (get.link.state == LFM_LINK_ONLINE)
        return get.unsupported();
    get.value(stateNames[std::min<size_t>(get.link.state, std::size(stateNames) - 1)]);
}

void getPhysicalPorts(Get& get)
{
    const int32_t base = ls_mgr_get_bs();
    if (base < 0)
        return get.maps({});
    const bool hasSlots = chassisHasSlots();
    const LogicalSwitchGuard there(base);
    int32_t children[LFM_CHILD_LIMIT]{};
    int master = 0;
    const int count = fswitchLifGetChildAll(get.link.port, children, &master);
    if (count < 0)
        return showUnread(get, libraryError(MOX_FAILED, notRead));
    std::vector<MapEntry> entries;
    for (const int32_t child : std::span(children, std::min(count, LFM_CHILD_LIMIT))) {
        const SlotPort place = hasSlots ? placeOf(child) : SlotPort{0, child};
        if (place.slot < 0)
            return showUnread(get, libraryError(MOX_FAILED, notRead));
        entries.push_back({"port", slotPortText(place)});
    }
    get.maps(entries);
}

constexpr PropertyRule<Get> rules[] = {
    {LOGICALFABRIC_FABRICID, [](Get& get) { get.value(get.fabric.fabricId); }},
    {LOGICALFABRIC_LISLPORTSTATE,
     [](Get& get) { get.value(get.link.state == LFM_LINK_ONLINE ? "online" : "offline"); }},
    {LOGICALFABRIC_LISLOFFLINEREASON, getOfflineReason},
    {LOGICALFABRIC_REMOTESWITCHWWN, [](Get& get) { get.value(wwnText(get.link.neighbourWwn)); }},
    {LOGICALFABRIC_XISLPORTLIST, getPhysicalPorts},
};

} // namespace
} // namespace mox

MOX_Result mox::mox_GetLogicalFabricLislInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    Get get(session, *instance);
    requireRest(get);
    get.fabric = currentFabric();
    get.link = mox_validateLislPort(get, get.fabric);
    return getProperties(get, rules);
}

MOX_Result mox::mox_EnumerateLogicalFabricLislInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                           const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    if (isForSeveralFabrics(session) && !usesXisl())
        return list.finish(IfNone::NoEntries);
    const auto links = linksOf(currentFabric());
    if (!links)
        return failure(MOX_NOT_FOUND, "lfm ipc error during enumeration");
    for (const auto& link : *links)
        set(session, list.addBare(), portKey, link.port);
    return list.finish(IfNone::AddEmptyList);
}
