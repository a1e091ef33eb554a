// Zorvant_LogicalSwitch: lists, creates and deletes logical switches, and changes their fabric ids. For REST clients,
// Create and Delete with lists of members only add and remove those ports.
#include "platform/system/caller.h"
#include "providers/ag_vf/logical/logical_switch.h"

#include <mox/ag_vf.h>
#include <mox/web_front_end.h>

#include "core/kit/required.h"
#include "platform/guards.h"
#include "platform/switch/switch_names.h"
#include "platform/switch/switch_records.h"
#include "platform/system/child.h"
#include "platform/system/settle.h"
#include "providers/ag_vf/logical/port_sets.h"
#include "tarix/ls.h"

namespace mox {
namespace {

constexpr char missingFabricId[] = "Missing Fabric ID";

const auto& fabricIdKey = ZORVANT_LOGICALSWITCH_FABRICID_ID;

// The lists of members in a request, in the order in which Create and Delete use them.
struct MemberList {
    const MOX_PropertyDesc& descriptor;
    LsPortKind kind;
    const char* invalid;
};
const MemberList memberLists[] = {
    {ZORVANT_LOGICALSWITCH_PORTMEMBERLIST_ID, LS_FC_PORTS, "Invalid port member list"},
    {ZORVANT_LOGICALSWITCH_GEPORTMEMBERLIST_ID, LS_GE_PORTS, "Invalid GE port member list"},
    {ZORVANT_LOGICALSWITCH_PORTINDEXMEMBERS_ID, LS_FC_PORTS, "Invalid port member list"},
};

struct LogicalSwitches {
    int status = 0; // negative: the manager's error code
    std::vector<MOX_LsInfo> all;
};

LogicalSwitches readLogicalSwitches()
{
    LogicalSwitches read{.all = std::vector<MOX_LsInfo>(LS_MANAGED_LIMIT)};
    read.status = ls_mgr_get_all_ls_info(read.all.data(), LS_MANAGED_LIMIT);
    read.all.resize(std::clamp<int>(read.status, 0, LS_MANAGED_LIMIT));
    return read;
}

void runSwitchDisable(const MOX_LsInfo& which, std::vector<std::string> variables = {})
{
    variables.push_back(format("TARIX_SWITCHNO=%d", which.lsId));
    variables.push_back(format("CURRENT_VF=%d", which.fabricId));
    runChild({"switchdisable"}, {.environment = std::move(variables)});
}

int32_t numberOf(const ObjectRequest& request, int32_t fabricId, const char* unknown = "Partition ID failed")
{
    const int32_t logicalSwitch = ls_mgr_get_ls_id(fabricId);
    if (logicalSwitch == LS_NO_SUCH_SWITCH)
        refuseWithVyxError(request, unknown, LS_NO_SUCH_SWITCH);
    return logicalSwitch;
}

// Reads a setting that has an old and a new property. UINT32_MAX in the old one means that it is not given.
VersionPair numberPair(const MOX_Instance& instance, const MOX_PropertyDesc& older, const MOX_PropertyDesc& newer)
{
    auto pair = versionPair(instance, older, newer);
    if (pair.older == UINT32_MAX)
        pair.older.reset();
    if (pair.newer)
        pair.newer = *pair.newer == 1;
    return pair;
}

// The ports of a list; no value when the request does not have the list.
std::optional<MOX_LsPortSet> portsIn(const ObjectRequest& request, const MemberList& list)
{
    const auto* given = find(request.instance, list.descriptor);
    if (!given)
        return std::nullopt;
    const auto set = mox_lsBuildPortSet(list.kind, *given);
    if (!set)
        request.refuse(MOX_INVALID_PARAMETER, list.invalid);
    return set;
}

[[noreturn]] void refuseNoChange(const ObjectRequest& request)
{
    request.refuse(MOX_NOT_CHANGED, "No change in existing configuration for the logical switch.");
}

void moveAll(const ObjectRequest& request, std::span<const PortMove> moves)
{
    if (!mox_lsApplyMemberChange(request, moves))
        throw Failure{success()};
}

// Moves the listed ports to a logical switch, GE ports first. Lists that would change nothing are left out.
void moveListed(const ObjectRequest& request, int32_t to, auto beforeList, auto changesSomething)
{
    std::vector<PortMove> moves;
    for (const auto& list : memberLists) {
        if (!find(request.instance, list.descriptor))
            continue;
        beforeList(list.kind);
        const auto ports = *portsIn(request, list);
        if (changesSomething(ports))
            moves.insert(list.kind == LS_GE_PORTS ? moves.begin() : moves.end(), {to, ports});
    }
    if (moves.empty())
        refuseNoChange(request);
    moveAll(request, moves);
}

// ---- Create

void addPorts(const ObjectRequest& request, int32_t fabricId)
{
    if (!mox_lsRequestHasOnlyMembers(request.instance))
        refuseInvalidInput(request);
    const int32_t logicalSwitch = numberOf(request, fabricId);
    const auto members = membersOf(logicalSwitch);
    if (!members)
        request.refuse(MOX_NOT_FOUND, membersNotRead);
    const auto hasNewPort = [&](const MOX_LsPortSet& ports) {
        return ports.kind == LS_GE_PORTS || !includes(members->records[LS_FC_PORTS], ports);
    };
    moveListed(
        request, logicalSwitch, [](LsPortKind) {}, hasNewPort);
}

struct NewSwitch {
    int32_t base;
    int32_t ficon;
    bool logicalIsls;
};

NewSwitch settingsOf(const ObjectRequest& request)
{
    const auto agreed = [&](const VersionPair& pair, const char* mismatch, int32_t otherwise) {
        return static_cast<int32_t>(pair.agreed(request, MOX_INVALID_PARAMETER, mismatch).value_or(otherwise));
    };
    const int32_t base = agreed(baseSwitchIn(request.instance), "Base Switch value mismatch between ver1 and ver2", 0);
    const auto ficonMode = ficonModeIn(request.instance);
    if (request.isRest() && ficonMode.older > 1)
        request.refuse(MOX_INVALID_PARAMETER, invalidFiconMode);
    const int32_t ficon = agreed(ficonMode, "FICON mode mismatch between ver1 and ver2", 0);
    if (request.isRest() && base == 1 && ficon == 1)
        refuseObject(request, MOX_FAILED, "A logical switch cannot be both base switch and FICON logical switch.");
    return {base, ficon, agreed(lislStatusIn(request.instance), lislMismatch, 1) != 0};
}

void createSwitch(const ObjectRequest& request, int32_t fabricId, const NewSwitch& wanted)
{
    MOX_LsStatus status{};
    if (wanted.base == 1 || wanted.ficon == 1)
        checkManager(request, ls_mgr_validate_create_switch(fabricId, wanted.base, wanted.ficon, &status));
    if (const int32_t formerBase = wanted.base == 1 ? ls_mgr_get_bs() : -1; formerBase >= 0)
        disableLogicalSwitch(formerBase);
    checkManager(request, ls_mgr_create_switch(fabricId, wanted.base, wanted.ficon, &status, wanted.logicalIsls));
}

void describeCreated(const ObjectRequest& request, int32_t logicalSwitch, bool isBase)
{
    set(request.session, request.instance, ZORVANT_LOGICALSWITCH_ELEMENTNAME_ID, switchName(logicalSwitch));
    set(request.session, request.instance, ZORVANT_LOGICALSWITCH_ISBASESWITCH_ID, isBase);
    set(request.session, request.instance, ZORVANT_LOGICALSWITCH_ISBASESWITCHV2_ID, isBase);
    set(request.session, request.instance, ZORVANT_LOGICALSWITCH_NAME_ID,
        wwnText(wwnOfLogicalSwitch(logicalSwitch).data()));
}

// ---- Delete

bool hasMemberLists(const MOX_Instance& instance)
{
    return std::ranges::any_of(memberLists, [&](const auto& list) { return find(instance, list.descriptor); });
}

bool holdsAny(const MOX_LsPortSet& current, const MOX_LsPortSet& ports)
{
    return std::ranges::any_of(physicalPortsOf(ports), [&](int32_t port) { return holds(current, port); });
}

// Whether a list names a port of the logical switch, or something that is no port.
bool namesMember(const ObjectRequest& request, int32_t fabricId, const MemberList& list)
{
    const auto* given = find(request.instance, list.descriptor);
    if (!given || listedEntries(*given).empty())
        return false;
    const auto named = mox_lsBuildPortSet(list.kind, *given);
    const auto members = membersOf(numberOf(request, fabricId));
    return !named || !members || holdsAny(members->records[list.kind], *named);
}

// Moves the listed ports to the default switch, or all ports when the request has no lists.
void removePorts(const ObjectRequest& request, int32_t fabricId)
{
    if (!mox_lsRequestHasOnlyMembers(request.instance))
        refuseInvalidInput(request);
    mox_lsValidateMemberLists(request);
    const int32_t logicalSwitch = numberOf(request, fabricId);
    if (logicalSwitch == LS_DEFAULT_SWITCH)
        request.refuse(MOX_INVALID_PARAMETER, "Unable to perform deletion in default switch");
    const auto members = membersOf(logicalSwitch);
    if (!members)
        refuseWithVyxError(request, "Unable to fetch LS port list", logicalSwitch);

    if (hasMemberLists(request.instance)) {
        const auto requirePorts = [&](LsPortKind kind) {
            if (mox_lsPortSetIsEmpty(members->records[kind]))
                refuseWithVyxError(request, "Empty LS port list", logicalSwitch);
        };
        // A port of another logical switch stays there. Beside members, it makes the list invalid.
        const auto areMembers = [&](const MOX_LsPortSet& ports) {
            const auto& current = members->records[ports.kind];
            const bool all = includes(current, ports);
            if (!all && holdsAny(current, ports))
                refuseNoChange(request);
            return all;
        };
        return moveListed(request, LS_DEFAULT_SWITCH, requirePorts, areMembers);
    }
    std::vector<PortMove> moves;
    for (const auto kind : {LS_FC_PORTS, LS_GE_PORTS})
        if (const auto ports = physicalPortsOf(members->records[kind]); !ports.empty())
            moves.push_back({LS_DEFAULT_SWITCH, portSetOf(kind, ports)});
    moveAll(request, moves);
}

void deleteSwitch(const ObjectRequest& request, int32_t fabricId)
{
    MOX_LsStatus status{};
    if (findInteger(request.instance, ZORVANT_LOGICALSWITCH_DELETEABSENTPORTS_ID) == 1) {
        const int32_t logicalSwitch = numberOf(request, fabricId, "Failed to retrieve LS ID");
        checkManager(request, ls_mgr_restore_to_default(logicalSwitch, &status, 0, 0));
    }
    letSettle(std::chrono::seconds(1));
    teslLSoperationNotify(MOX_LS_DELETE_STARTS, fabricId);
    const bool deleted = managerAgrees(request, ls_mgr_delete_switch(fabricId, &status));
    teslLSoperationNotify(deleted ? MOX_LS_DELETE_DONE : MOX_LS_DELETE_FAILED, fabricId);
}

} // namespace

void requireVirtualFabrics(const ObjectRequest& request)
{
    if (!VF_ENABLED())
        refuseObject(request, MOX_FAILED, vfNotEnabledText);
}

int32_t mox_validateLSInstance(const ObjectRequest& request)
{
    requireVirtualFabrics(request);
    const auto fabricId = requiredKeyInteger(request, fabricIdKey, "Missing key property: FabricID");
    if (!isFabricId(fabricId) || !ls_mgr_vf_id_created(fabricId))
        refuseObject(request, MOX_FAILED, "Invalid Fabric ID");
    return fabricId;
}

VersionPair baseSwitchIn(const MOX_Instance& instance)
{
    auto pair = numberPair(instance, ZORVANT_LOGICALSWITCH_ISBASESWITCH_ID, ZORVANT_LOGICALSWITCH_ISBASESWITCHV2_ID);
    if (pair.older)
        pair.older = *pair.older == 1;
    return pair;
}

VersionPair ficonModeIn(const MOX_Instance& instance)
{
    return numberPair(instance, ZORVANT_LOGICALSWITCH_FICONMODE_ID, ZORVANT_LOGICALSWITCH_FICONMODEV2_ID);
}

VersionPair lislStatusIn(const MOX_Instance& instance)
{
    return numberPair(instance, ZORVANT_LOGICALSWITCH_LISLSTATUS_ID, ZORVANT_LOGICALSWITCH_LISLSTATUSV2_ID);
}

Wwn wwnOfLogicalSwitch(int32_t logicalSwitch)
{
    const LogicalSwitchGuard there(logicalSwitch);
    return switchWwn();
}

void disableLogicalSwitch(int32_t logicalSwitch)
{
    runSwitchDisable({logicalSwitch, ls_get_attribute(logicalSwitch, "FID", nullptr)});
}

} // namespace mox

using namespace mox;

MOX_Result mox::mox_EnumerateLogicalSwitchInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                       const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    if (!VF_ENABLED())
        return failure(MOX_FEATURE_OFF, vfNotEnabledText);
    const auto [status, all] = readLogicalSwitches();
    if (status < 0)
        return list.error(managerError(status));
    for (const auto& one : all)
        set(session, list.addBare(), fabricIdKey, one.fabricId);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_CreateLogicalSwitchInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    requireVirtualFabrics(request);
    const auto fabricId = requiredKeyInteger(request, fabricIdKey, missingFabricId);
    if (request.isRest()) {
        mox_lsValidateMemberLists(request);
        if (isFabricId(fabricId) && ls_mgr_vf_id_created(fabricId)) {
            addPorts(request, fabricId);
            return success();
        }
    }

    const auto wanted = settingsOf(request);
    std::vector<PortMove> moves;
    for (const auto& list : memberLists)
        if (const auto ports = request.isRest() ? portsIn(request, list) : std::nullopt)
            moves.push_back({LS_NO_SUCH_SWITCH, *ports});
    createSwitch(request, fabricId, wanted);
    const int32_t logicalSwitch = numberOf(request, fabricId);
    for (auto& move : moves)
        move.to = logicalSwitch;
    moveAll(request, moves);
    describeCreated(request, logicalSwitch, wanted.base == 1);
    return success();
}

MOX_Result mox::mox_DeleteLogicalSwitchInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const int32_t fabricId = mox_validateLSInstance(request);
    const auto hasMember = [&](const MemberList& list) { return namesMember(request, fabricId, list); };
    if (request.isRest())
        removePorts(request, fabricId);
    else if (std::ranges::any_of(memberLists, hasMember)) // the whole switch would be deleted
        refuseInvalidInput(request);
    if (!request.isRest() || !hasMemberLists(*instance))
        deleteSwitch(request, fabricId);
    return success();
}

// Changes the fabric id. The switch stays disabled afterwards.
MOX_Result mox::mox_RenameLogicalSwitchInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_RENAME);
    const int32_t fabricId = mox_validateLSInstance(request);
    const int32_t logicalSwitch = numberOf(request, fabricId, "Invalid VFID specified");
    MOX_Property* newKey = nullptr;
    if (failed(MOX_GetNewKeyProperty(session, instance, &fabricIdKey, &newKey)))
        request.refuse(MOX_MISSING_KEY, missingFabricId);
    const int32_t newFabricId = integerOf(*newKey);

    MOX_LsStatus status{};
    checkManager(request, ls_mgr_new_fid_validate(logicalSwitch, newFabricId, &status));
    runSwitchDisable({logicalSwitch, fabricId}, {"IGNORE_UAM=TRUE"});
    checkManager(request, withCaller([&] { return ls_mgr_new_fid(logicalSwitch, newFabricId, &status); }));
    return success();
}

void disableSwitches()
{
    guarded([] {
        for (const auto& one : readLogicalSwitches().all)
            if (isFabricId(one.fabricId))
                runSwitchDisable(one);
        return success();
    });
}
