// Get and Set of a logical switch: its members, its roles and its logical ISLs.
#include <mox/web_front_end.h>

#include "platform/guards.h"
#include "platform/switch/switch_names.h"
#include "platform/switch/switch_records.h"
#include "platform/system/caller.h"
#include "providers/ag_vf/logical/logical_switch.h"
#include "providers/ag_vf/logical/port_sets.h"
#include "providers/common/flag_answer.h"
#include "tarix/chassis.h"
#include "tarix/ge_port.h"
#include "tarix/lf.h"
#include "tarix/ls.h"
#include "tarix/port.h"
#include "tarix/port_link.h"

namespace mox {
namespace {

constexpr int32_t refusedHere = -1;

template <typename Turn>
struct OfLogicalSwitch : Turn {
    using Turn::Turn;

    const int32_t fabricId = mox_validateLSInstance(*this);
    const int32_t number = ls_mgr_get_ls_id(fabricId);
};
using Get = OfLogicalSwitch<PropertyGet>;
struct Set : OfLogicalSwitch<PropertySet> {
    using OfLogicalSwitch::OfLogicalSwitch;

    std::vector<PortMove> moves; // made when all properties have been read, if none of them has an error
};

// Tells the web front end that a logical switch is being read, so that it deletes none meanwhile.
class Reading {
public:
    explicit Reading(const ObjectRequest& request)
    {
        if (teslLSoperationNotify(MOX_LS_READ_STARTS, -1) != 0)
            request.refuse(MOX_NOT_FOUND, "LS operation is in progress. Please try after sometime.");
    }
    ~Reading() { teslLSoperationNotify(MOX_LS_READ_ENDS, -1); }
    Reading(const Reading&) = delete;
    Reading& operator=(const Reading&) = delete;
};

std::optional<int32_t> lislState(int32_t fabricId)
{
    MOX_LfmRecord record{.command = LFM_LISL_USE, .fabricId = fabricId};
    return lf_mgr_get_all_llink_info(&record, sizeof record) == 0 ? std::optional(record.state) : std::nullopt;
}

// Returns 1 or 0, or the manager's negative error code.
int isFiconSwitch(int32_t logicalSwitch)
{
    const int answer = ls_get_attribute(logicalSwitch, "FICON_SW", nullptr);
    return std::min(answer, 1);
}

// ---- Get

void getIsBase(Get& get)
{
    MOX_LsInfo base{-1, 0};
    ls_mgr_get_bs_info(&base);
    if (base.lsId < 0 && base.lsId != LS_NO_SUCH_SWITCH)
        return showUnread(get, managerError(base.lsId));
    get.value(base.lsId != LS_NO_SUCH_SWITCH && base.fabricId == get.fabricId);
}

void getWwn(Get& get)
{
    if (ls_mgr_get_ls_id(get.fabricId) == LS_NO_SUCH_SWITCH)
        return mox_AddVyxError(get, "Failed retrieving switchId", MOX_OBJECT_NOT_FOUND);
    get.value(wwnText(wwnOfLogicalSwitch(get.number).data()));
}

void getIsDefault(Get& get)
{
    get.value(get.number == LS_DEFAULT_SWITCH);
}

void getLislStatus(Get& get)
{
    if (!get.isRest())
        return;
    const auto state = lislState(get.fabricId);
    if (!state)
        return showUnread(get, libraryError(refusedHere, "LISL get state failed in backend"));
    get.value(get.descriptor().index == LOGICALSWITCH_LISLSTATUS ? *state : *state == 1);
}

void getFiconMode(Get& get)
{
    if (const int answer = isFiconSwitch(get.number); answer < 0)
        showUnread(get, managerError(answer));
    else
        get.value(answer);
}

constexpr SlotPort leftOut{-1, -1};

std::optional<SlotPort> placeOfGePort(int32_t port)
{
    SlotPort place = leftOut;
    if (!isPresent(LS_GE_PORTS, port))
        return leftOut;
    if (fgePortGetSlot(switchHandle(), port, &place.slot, nullptr, &place.port) < 0)
        return std::nullopt;
    return place.slot > 0 && fswitchGeUserPortNumber(place.slot, 0, place.port) != port ? leftOut : place;
}

// Shows the members that are present and, where there are slots, have one. A client may write the list back, so one
// that lacks others is not shown.
void getMembers(Get& get, LsPortKind kind, bool byIndex)
{
    const auto unreadable = [&] { showUnread(get, libraryError(MOX_NOT_FOUND, membersNotRead)); };
    const auto members = membersOf(get.number);
    if (!members)
        return unreadable();
    const bool haveSlots = membersHaveSlots();
    const LogicalSwitchGuard there(get.number);
    std::vector<MapEntry> entries;
    bool isPlaceMissing = false;
    for (const int32_t port : physicalPortsOf(members->records[kind])) {
        const auto place = !haveSlots            ? SlotPort{0, port}
                           : kind == LS_GE_PORTS ? placeOfGePort(port)
                                                 : std::optional(placeOf(port));
        if (!place)
            return unreadable();
        if (place->slot < 0) {
            isPlaceMissing |= kind == LS_FC_PORTS && isPresent(kind, port);
            continue;
        }
        if (!byIndex)
            entries.push_back({memberEntry, slotPortText(*place)});
        else if (isPresent(kind, port))
            entries.push_back({indexEntry, std::to_string(port), mox_ptype_sint32});
    }
    if (entries.empty() && isPlaceMissing)
        return unreadable();
    get.maps(entries);
}

void getFcMembers(Get& get)
{
    if (get.isRest())
        getMembers(get, LS_FC_PORTS, get.descriptor().index == LOGICALSWITCH_PORTINDEXMEMBERS);
}

bool hasExtensionBlade()
{
    constexpr int extensionBlade = 75;
    const int slots = chassisHasSlots() ? getNumberOfSlots() : 0;
    for (int slot = 1; slot <= slots; ++slot)
        if (int id = 0; fGetBladeID(switchHandle(), slot, &id) >= 0 && id == extensionBlade)
            return true;
    return false;
}

void getGeMembers(Get& get)
{
    if (get.isRest() && (IsESMCapableFCIPSwitch(get.session->flags) || hasExtensionBlade()))
        getMembers(get, LS_GE_PORTS, false);
}

// ---- Set

template <LsPortKind kind>
void setMembers(Set& set)
{
    if (!set.property->value.valueMaps.items)
        return set.reportOperation(libraryError(MOX_INVALID_PARAMETER, "Invalid member list"));
    if (set.maps().empty())
        return;
    const auto members = membersOf(set.number);
    if (!members)
        return mox_AddVyxError(set, "Unable to fetch LS port list", set.number);
    const auto& current = members->records[kind];
    if (mox_lsPortSetIsEmpty(current))
        return mox_AddVyxError(set, "Empty LS port list", set.number);
    const auto requested = mox_lsBuildPortSet(kind, *set.property);
    if (!requested)
        return set.reportOperation(libraryError(MOX_INVALID_PARAMETER, "Invalid port member list"));
    const auto moves = mox_lsMoveMemberDifference(set.number, current, *requested);
    if (moves.empty())
        return;
    if (kind == LS_FC_PORTS)
        mox_lsValidateMemberLists(set);
    if (set.number == LS_DEFAULT_SWITCH)
        return set.report(libraryError(refusedHere, kind == LS_FC_PORTS
                                                        ? "Default switch port member list cannot be modified"
                                                        : "Default switch GE port member list cannot be modified"));
    set.moves.insert(set.moves.end(), moves.begin(), moves.end());
}

// Changes whether the switch uses logical ISLs. Returns false when the setting is as it should be.
bool changeLislStatus(const Set& set, const VersionPair& given)
{
    const auto wanted = given.agreed(set, MOX_INVALID_PARAMETER, lislMismatch);
    const auto state = lislState(set.fabricId);
    if (!state)
        addObjectError(set.session, set.instance, libraryError(refusedHere, "LISL state set failed in backend"));
    if (wanted == state.value_or(0))
        return !state;
    if (ls_get_attribute(set.number, "LF", nullptr) <= 0)
        refuseObject(set, refusedHere, "LISL enable failed, Logical Fabric is not enabled");
    if (wanted > 1)
        refuseObject(set, refusedHere, "Invalid LISL value");
    if (wanted == 0)
        refuseObject(set, refusedHere, "LISL disable is not allowed");
    MOX_LfmRecord record{.command = LFM_ENABLE_LISLS, .fabricId = set.fabricId, .port = lfmAllPorts};
    if (lf_mgr_get_all_llink_info(&record, sizeof record) != 0)
        refuseObject(set, refusedHere, "LISL enable failed in backend");
    return true;
}

// Changes which switch is the base switch. The switches that gain or lose this role stay disabled.
void changeBaseSwitch(const Set& set)
{
    const auto wanted = baseSwitchIn(set.instance)
                            .agreed(set, MOX_INVALID_PARAMETER, "Base switch mode mismatch between ver1 and ver2");
    if (!wanted)
        return;
    const int32_t base = ls_mgr_get_bs();
    if ((base == set.number) == (wanted == 1))
        return;
    const LogicalSwitchGuard there(set.number);
    MOX_LsStatus status{};
    if (wanted == 1) {
        checkManager(set, ls_mgr_new_base_switch_validate(set.number, &status));
        if (base >= 0)
            disableLogicalSwitch(base);
    }
    disableLogicalSwitch(set.number);
    managerAgrees(set, withCaller([&] { return ls_mgr_new_base_switch(set.number, &status); }));
}

void changeFiconMode(const Set& set)
{
    const auto wanted =
        ficonModeIn(set.instance).agreed(set, MOX_INVALID_PARAMETER, "Ficon mode mismatch between ver1 and ver2");
    if (!wanted)
        return;
    const int isFicon = isFiconSwitch(set.number);
    if (isFicon < 0)
        set.refuse(managerError(isFicon));
    if (*wanted == isFicon)
        return;
    if (wanted != 1) // the mode cannot be left again
        set.refuse(MOX_INVALID_PARAMETER, invalidFiconMode);
    const LogicalSwitchGuard there(set.number);
    MOX_LsStatus status{};
    const int code = ls_mgr_new_ficon_switch_validate(set.number, &status);
    if (code == LS_FICON_ALREADY)
        return;
    checkManager(set, code);
    checkManager(set, ls_mgr_new_ficon_switch(set.number, &status));
}

// Whether the request of an older client asks for a change. Such a client reads only the roles, and 0 for the use of
// logical ISLs.
bool asksForChange(const Set& set)
{
    const auto differs = [](const VersionPair& given, int64_t shown) {
        return given.older.value_or(shown) != shown || given.newer.value_or(shown) != shown;
    };
    const auto changesLisls = [&](const auto& given) {
        return given.value_or(0) != 0 && given != lislState(set.fabricId);
    };
    const auto lislStatus = lislStatusIn(set.instance);
    return differs(baseSwitchIn(set.instance), ls_mgr_get_bs() == set.number) ||
           differs(ficonModeIn(set.instance), isFiconSwitch(set.number)) || changesLisls(lislStatus.older) ||
           changesLisls(lislStatus.newer) ||
           std::ranges::any_of(set.instance.properties, [](const auto& given) { return !mapsOf(*given).empty(); });
}

constexpr PropertyRule<Get, Set> rules[] = {
    {LOGICALSWITCH_CREATIONCLASSNAME, [](Get& get) { get.value("Zorvant_LogicalSwitch"); }},
    {LOGICALSWITCH_FABRICID, [](Get& get) { get.value(get.fabricId); }},
    {LOGICALSWITCH_ELEMENTNAME, [](Get& get) { get.value(switchName(get.number)); }},
    {LOGICALSWITCH_ISBASESWITCH, getIsBase},
    {LOGICALSWITCH_ISBASESWITCHV2, getIsBase},
    {LOGICALSWITCH_NAME, getWwn},
    {LOGICALSWITCH_ISDEFAULTSWITCH, getIsDefault},
    {LOGICALSWITCH_DEFAULTSWITCH, getIsDefault},
    {LOGICALSWITCH_LISLSTATUS, getLislStatus},
    {LOGICALSWITCH_LISLSTATUSV2, getLislStatus},
    {LOGICALSWITCH_FICONMODE, getFiconMode},
    {LOGICALSWITCH_FICONMODEV2, getFiconMode},
    {LOGICALSWITCH_PORTMEMBERLIST, getFcMembers, setMembers<LS_FC_PORTS>},
    {LOGICALSWITCH_GEPORTMEMBERLIST, getGeMembers, setMembers<LS_GE_PORTS>},
    {LOGICALSWITCH_PORTINDEXMEMBERS, getFcMembers, setMembers<LS_FC_PORTS>},
};

} // namespace
} // namespace mox

MOX_Result mox::mox_GetLogicalSwitchInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    Get get(session, *instance);
    if (get.number == LS_NO_SUCH_SWITCH)
        refuseWithVyxError(get, "logical_partition_id failed", LS_NO_SUCH_SWITCH);
    const Reading reading(get);
    return getProperties(get, rules);
}

MOX_Result mox::mox_SetLogicalSwitchInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    Set set(session, *instance);
    if (!set.isRest() && asksForChange(set))
        set.refuse(MOX_NOT_SUPPORTED, "Operation not supported");
    if (!set.isRest())
        return success();
    check(setProperties(set, rules));
    if (!set.moves.empty() && !holdsError(instance->operationError) && instance->propertyErrors.empty())
        mox_lsApplyMemberChange(set, set.moves);

    // A request that changes the use of logical ISLs changes no roles.
    if (const auto lislStatus = lislStatusIn(*instance); lislStatus.value() && changeLislStatus(set, lislStatus))
        return success();
    changeBaseSwitch(set);
    changeFiconMode(set);
    return success();
}
