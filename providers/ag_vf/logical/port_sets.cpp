/*
 * Parses member lists into port sets, which hold flags for each port index, and gives them to the
 * logical switch manager as moves. mox_lsBuildPortSet turns slot/port or index entries into a
 * requested set, and mox_lsMoveMemberDifference compares such a set with the current one to get
 * the moves. mox_lsApplyMemberChange then validates the whole list of moves before it carries out
 * the first. Codes and status records from the manager become errors on the operation, with the
 * port written the way a user knows it. Several lookups depend on the current logical switch, so
 * guards must be in place before them.
 */
#include "providers/ag_vf/logical/port_sets.h"

#include <set>

#include "core/cache/partition.h"
#include "platform/allocated.h"
#include "platform/guards.h"
#include "platform/ports/gige_ports.h"
#include "platform/ports/ports.h"
#include "platform/system/caller.h"
#include "platform/text/numbers.h"
#include "providers/ag_vf/logical/logical_switch.h"
#include "tarix/chassis.h"
#include "tarix/ge_port.h"

namespace mox {
namespace {

// The ports of one that other lacks: {1, 2, 5} against {2, 3} gives {1, 5}. Only physical ports of
// one are considered.
std::vector<int32_t> onlyIn(const MOX_LsPortSet& one, const MOX_LsPortSet& other)
{
    auto ports = physicalPortsOf(one);
    std::erase_if(ports, [&](int32_t port) { return holds(other, port); });
    return ports;
}

// The port indexes in a list, and the error text for its last invalid entry.
struct IndexList {
    std::set<int32_t> indexes;
    // Points to a string literal, so nothing has to be freed. Null means that all entries were
    // valid.
    const char* problem = nullptr;
};

// Goes on after an invalid entry, so the valid indexes are complete and can still be compared with
// the other list.
IndexList readIndexes(const MOX_Property& list)
{
    IndexList read;
    for (const auto& entry : mapsOf(list)) {
        // A local view, because takeDecimal removes what it has read from its argument.
        auto text = textOfEntry(entry);
        if (!idOfEntry(entry).starts_with(indexEntry))
            read.problem = "Invalid port index input(s)";
        else if (const auto index = takeDecimal(text))
            read.indexes.insert(*index);
        else
            read.problem = "Invalid data in port index member list";
    }
    return read;
}

// The port index of an entry "slot/port". An invalid entry is reported and gives no value.
std::optional<int32_t> indexOfMember(const ObjectRequest& request, const MOX_ValueMapEntry& entry)
{
    // Reports on the operation and gives no value, so the caller can go on with the next entry. A
    // slot below 1 on a chassis with slots is treated more strictly: it refuses the request.
    const auto report = [&](int32_t code, const char* text) {
        request.reportOperation(libraryError(code, text));
        return std::nullopt;
    };
    if (!idOfEntry(entry).starts_with(memberEntry))
        return report(MOX_INVALID_PARAMETER, "Invalid input(s)");
    const auto place = mox_ag_get_slotport(textOfEntry(entry));
    if (!place)
        return report(MOX_FAILED, "Invalid port member list");
    // Without slots the port number is already the index. With slots the manager computes it from
    // both numbers, and a negative result means that there is no such port.
    int32_t index = place->port;
    if (chassisHasSlots()) {
        if (place->slot < 1)
            request.refuse(MOX_FAILED, "Invalid slot in port member list");
        index = ls_mgr_get_generic_fc_port(place->slot, place->port);
    }
    if (index < 0)
        return report(MOX_FAILED, "Invalid port in port member list");
    return index;
}

// The way back from an index to a place. Without slots, index 7 is simply 0/7. With slots, the
// slot is looked up in the memberships of the logical switches, so all must point to the complete
// array.
std::optional<SlotPort> placeOfIndex(std::string_view text, bool hasSlots, const MOX_LsMembership* all)
{
    const auto index = parseNumber<uint32_t>(text, 0, fcPortLimit - 1);
    if (!index)
        return std::nullopt;
    if (!hasSlots)
        return SlotPort{0, static_cast<int32_t>(*index)};
    const int32_t slot = get_slot_from_fc_port(*index, all);
    const int32_t port = get_slot_port_from_fc_port_slot(slot, *index);
    return port < 0 ? std::nullopt : std::optional(SlotPort{slot, port});
}

std::string reasonOf(const MOX_LsStatus& status)
{
    return status.reason ? status.reason : "";
}

// Searches for the port in the slot whose index is status.port, as the manager is asked only for
// the other direction. If port 3 of the slot has index 19, then 19 gives 3. Without a match the
// result is the number of ports in the slot.
int32_t portInSlot(const MOX_LsStatus& status, int (*indexOf)(int slot, int portInSlot))
{
    const int32_t count = ls_mgr_num_ports(status.slot);
    int32_t port = 0;
    while (port < count && indexOf(status.slot, port) != status.port)
        ++port;
    return port;
}

// Builds texts such as "Port 2/5: reason". An empty port leaves the prefix out.
std::string explained(const MOX_LsStatus& status, const std::string& port)
{
    auto text = (port.empty() ? "" : "Port " + port + ": ") + reasonOf(status);
    // The length is limited to the field, so a detail that fills it without a closing null is not
    // read past its end.
    if (status.detailFlag)
        text.append(" ").append(status.detail, strnlen(status.detail, sizeof status.detail));
    return text;
}

// A negative port means that the error concerns no single port. A slot below 1 leaves just the
// port number, and otherwise the index is turned back into slot/port.
std::string Mox_ErrFCport(const MOX_LsStatus& status)
{
    if (status.port < 0)
        return explained(status, "");
    if (status.slot < 1)
        return explained(status, std::to_string(status.port));
    return explained(status, slotPortText({status.slot, portInSlot(status, ls_mgr_get_generic_fc_port)}));
}

std::string Mox_ErrGEport(const ObjectRequest& request, const MOX_LsStatus& status)
{
    constexpr int32_t firstXgePort = 10;
    if (status.port < 0)
        return explained(status, "");
    if (status.slot < 1)
        return explained(status, format("GE%d", status.port));
    // Ports from 10 on are counted anew as XGE: in slot 3, port 4 becomes "3/GE4" and port 12
    // becomes "3/XGE2". If IsESMCapableFCIPSwitch holds, port 12 stays "3/GE12".
    const int32_t port = portInSlot(status, ls_mgr_get_generic_ge_port);
    if (port >= firstXgePort && !IsESMCapableFCIPSwitch(request.session->flags))
        return explained(status, format("%d/XGE%d", status.slot, port - firstXgePort));
    return explained(status, format("%d/GE%d", status.slot, port));
}

} // namespace

bool chassisHasSlots()
{
    return sysCfgIsSlotBased(currentPartition().sysmodHandle) != 0;
}

// A slot-based chassis with exactly one slot counts as having none.
bool membersHaveSlots()
{
    return chassisHasSlots() && getNumberOfSlots() != 1;
}

// In ascending order. The limit is the smaller of the platform's port range and the array size, so
// neither can lead the loop outside the set.
std::vector<int32_t> physicalPortsOf(const MOX_LsPortSet& set)
{
    std::vector<int32_t> ports;
    const int32_t limit = std::min(get_max_phy_port_range(), fcPortLimit);
    for (int32_t port = 0; port < limit; ++port)
        if (holds(set, port))
            ports.push_back(port);
    return ports;
}

// Writes without a range check: each port must be from 0 to fcPortLimit - 1, as those from
// physicalPortsOf are.
MOX_LsPortSet portSetOf(LsPortKind kind, std::span<const int32_t> ports)
{
    MOX_LsPortSet set{kind, {}};
    for (const int32_t port : ports)
        set.port[port] = MOX_LsPortSet::MEMBER;
    return set;
}

bool mox_lsPortSetIsEmpty(const MOX_LsPortSet& set)
{
    return physicalPortsOf(set).empty();
}

// Compares all port indexes, not only the physical ones. An empty part is included in any set.
bool includes(const MOX_LsPortSet& whole, const MOX_LsPortSet& part)
{
    for (int32_t port = 0; port < fcPortLimit; ++port)
        if (holds(part, port) && !holds(whole, port))
            return false;
    return true;
}

std::optional<MOX_LsMembership> membersOf(int32_t logicalSwitch)
{
    MOX_LsMembership members{};
    return ls_get_swport(logicalSwitch, &members) < 0 ? std::nullopt : std::optional(members);
}

bool isPresent(LsPortKind kind, int32_t port)
{
    return kind == LS_FC_PORTS ? usablePort(port) != nullptr : findGePort(port) != nullptr;
}

// Also true for an instance without properties.
bool mox_lsRequestHasOnlyMembers(const MOX_Instance& instance)
{
    return std::ranges::all_of(instance.properties, [](const auto& property) {
        const int32_t index = property->id->index;
        return index == LOGICALSWITCH_FABRICID || index == LOGICALSWITCH_PORTMEMBERLIST ||
               index == LOGICALSWITCH_GEPORTMEMBERLIST || index == LOGICALSWITCH_PORTINDEXMEMBERS;
    });
}

// Returns early unless both lists are there, since one list alone cannot contradict the other.
void mox_lsValidateMemberLists(const ObjectRequest& request)
{
    requireVirtualFabrics(request);
    const auto* byIndex = find(request.instance, ZORVANT_LOGICALSWITCH_PORTINDEXMEMBERS_ID);
    const auto* byPlace = find(request.instance, ZORVANT_LOGICALSWITCH_PORTMEMBERLIST_ID);
    if (!byIndex || !byPlace)
        return;
    if (request.opcode == MOX_OP_SET)
        request.refuse(MOX_FAILED, "Cannot have both index and port-member list");

    // Places are converted to indexes for the comparison: if the manager gives 2/3 the index 19,
    // then "2/3" in one list clashes with "19" in the other.
    const auto [indexes, problem] = readIndexes(*byIndex);
    for (const auto& entry : mapsOf(*byPlace)) {
        const auto index = indexOfMember(request, entry);
        if (index && indexes.contains(*index))
            request.refuse(MOX_ALREADY_EXISTS, "Duplicate port index entry exists.");
        if (index && problem)
            request.reportOperation(libraryError(MOX_FAILED, problem));
    }
}

// One invalid entry discards the whole list, so a caller never gets a set with only some of the
// requested ports.
std::optional<MOX_LsPortSet> mox_lsBuildPortSet(LsPortKind kind, const MOX_Property& list)
{
    if (mapsOf(list).empty())
        return std::nullopt;
    std::vector<MOX_LsMembership> all(LS_MANAGED_LIMIT);
    for (int32_t logicalSwitch = 0; logicalSwitch < LS_MANAGED_LIMIT; ++logicalSwitch)
        bestEffort(ls_get_swport(logicalSwitch, &all[logicalSwitch])); // on failure its ports are refused
    const bool hasSlots = chassisHasSlots();

    MOX_LsPortSet set{kind, {}};
    bool byIndex = false; // after the first index, all entries are read as indexes
    for (const auto& entry : mapsOf(list)) {
        const bool isIndex = idOfEntry(entry).starts_with(indexEntry);
        // Once set, it stays set: after a port-index "5", a port-member "7" is read as index 7 and
        // not as slot/port.
        byIndex |= isIndex;
        const auto text = textOfEntry(entry);
        const auto place = byIndex ? placeOfIndex(text, hasSlots, all.data()) : mox_ag_get_slotport(text);
        // The order matters. The place must exist before its ranges are tested, and
        // ls_mgr_fill_bit_map comes last because it writes to the set. Slot 0 is accepted only on
        // a chassis without slots.
        const bool isValid =
            (isIndex || idOfEntry(entry).starts_with(memberEntry)) && place && fitsPortSet(*place) &&
            !(hasSlots && place->slot < 1) &&
            ls_mgr_fill_bit_map(&set, place->slot, place->port, place->port, -1, kind == LS_GE_PORTS) == 0;
        if (!isValid)
            return std::nullopt;
    }
    return set;
}

static mox_obj_err_t errorWithText(std::string_view text, int32_t code)
{
    // An error record with code 0 would count as no error.
    return platformError(code != 0 ? code : MOX_FAILED, text, MOX_ERROR, MOX_AREA_VIRTUAL_FABRIC);
}

// The manager leaves either a text in the buffer or the address of one. With 8-byte pointers, a
// byte other than zero after the first 8 means a text; otherwise those 8 bytes are taken as the
// address. The buffer must start zeroed, or old bytes would look like text.
mox_obj_err_t managerError(int32_t code)
{
    char buffer[256]{};
    ls_mgr_qev_error_msg(code, buffer);
    const char* address = nullptr;
    memcpy(&address, buffer, sizeof address);
    const bool hasText = std::ranges::any_of(std::span(buffer).subspan(sizeof address), std::identity());
    return errorWithText(hasText ? textOfField(buffer) : orEmpty(address), code);
}

// Only reports. The caller goes on and must decide itself whether to stop.
void mox_AddVyxError(const ObjectRequest& request, std::string_view text, int32_t code)
{
    request.reportOperation(errorWithText(text, code));
}

void refuseWithVyxError(const ObjectRequest& request, std::string_view text, int32_t code)
{
    mox_AddVyxError(request, text, code);
    // Ends the request. The failure carries success because the error is already on the operation.
    throw Failure{success()};
}

// Reports and lets the caller continue, while checkManager ends the request for the same code.
bool managerAgrees(const ObjectRequest& request, int32_t code)
{
    if (code != 0)
        request.reportOperation(managerError(code));
    return code == 0;
}

void checkManager(const ObjectRequest& request, int32_t code)
{
    if (!managerAgrees(request, code))
        throw Failure{success()};
}

// Asks the manager about one move without carrying it out. On refusal, the status names the port
// for the error text.
static bool validateMove(const ObjectRequest& request, int32_t logicalSwitch, const MOX_LsPortSet& set)
{
    const bool isGe = set.kind == LS_GE_PORTS;
    MOX_LsStatus status{};
    const int code = isGe ? ls_mgr_validate_ge_config_change(&set, logicalSwitch, &status)
                          : ls_mgr_validate_config_change(&set, logicalSwitch, &status);
    if (code != 0)
        mox_AddVyxError(request, isGe ? Mox_ErrGEport(request, status) : Mox_ErrFCport(status), code);
    return code == 0;
}

static bool applyMove(const ObjectRequest& request, int32_t logicalSwitch, const MOX_LsPortSet& set)
{
    MOX_LsStatus status{};
    const int code = withCaller([&] {
        return set.kind == LS_GE_PORTS ? ls_mgr_ge_config_change(&set, logicalSwitch, &status)
                                       : ls_mgr_fc_config_change(&set, logicalSwitch, &status, 0);
    });
    if (code != 0)
        mox_AddVyxError(request, reasonOf(status), code);
    return code == 0;
}

// Both passes stop at the first failure. An invalid move therefore prevents all changes, but when
// a move fails in the second pass, those before it remain done. An empty list gives true.
bool mox_lsApplyMemberChange(const ObjectRequest& request, std::span<const PortMove> moves)
{
    const auto isValid = [&](const PortMove& move) { return validateMove(request, move.to, move.ports); };
    const auto apply = [&](const PortMove& move) { return applyMove(request, move.to, move.ports); };
    return std::ranges::all_of(moves, isValid) && std::ranges::all_of(moves, apply);
}

// With current ports {1, 2, 3} and requested {2, 4}, the result is {1, 3} to the default switch
// and then {4} to this one. If port 3 is not present, only 1 leaves.
std::vector<PortMove> mox_lsMoveMemberDifference(int32_t logicalSwitch, const MOX_LsPortSet& current,
                                                 const MOX_LsPortSet& requested)
{
    const LogicalSwitchGuard there(logicalSwitch); // only the switch itself knows which of its ports are present
    const auto kind = LsPortKind(requested.kind);
    auto leaving = onlyIn(current, requested);
    const bool bySlot = kind == LS_FC_PORTS && membersHaveSlots();
    std::erase_if(leaving, [&](int32_t port) { return !isPresent(kind, port) || (bySlot && placeOf(port).slot < 0); });
    std::vector<PortMove> moves;
    // Leaves out empty sets, so equal lists give no moves and the manager is not called for them.
    const auto add = [&](int32_t to, const std::vector<int32_t>& ports) {
        if (!ports.empty())
            moves.push_back({to, portSetOf(kind, ports)});
    };
    add(LS_DEFAULT_SWITCH, leaving);
    add(logicalSwitch, onlyIn(requested, current));
    return moves;
}

} // namespace mox
