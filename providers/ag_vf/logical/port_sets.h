// Member ports of logical switches: converts the lists of a request to the port sets that the manager takes, and moves
// the ports.
#pragma once

#include "providers/ag_vf/logical/classes.h"
#include "providers/ag_vf/slot_port_input.h"
#include "tarix/ls_mgr.h"

namespace mox {

constexpr char memberEntry[] = "port-member";
constexpr char indexEntry[] = "port-index";

inline bool holds(const MOX_LsPortSet& set, int32_t port)
{
    return set.port[port] & MOX_LsPortSet::MEMBER;
}

// Whether a port set has a place for the port. The manager writes there without a check.
inline bool fitsPortSet(const SlotPort& place)
{
    return place.slot >= 0 && place.slot <= UINT8_MAX && place.port >= 0 && place.port < fcPortLimit;
}

bool chassisHasSlots();
bool membersHaveSlots(); // otherwise lists show them with slot 0
std::vector<int32_t> physicalPortsOf(const MOX_LsPortSet&);
MOX_LsPortSet portSetOf(LsPortKind, std::span<const int32_t> ports);
bool mox_lsPortSetIsEmpty(const MOX_LsPortSet&); // looks only at physical ports
bool includes(const MOX_LsPortSet& whole, const MOX_LsPortSet& part);

std::optional<MOX_LsMembership> membersOf(int32_t logicalSwitch);
bool isPresent(LsPortKind, int32_t port); // looks in the current logical switch

// Whether the request has only the fabric id and lists of members.
bool mox_lsRequestHasOnlyMembers(const MOX_Instance&);

// Checks the two lists of FC ports in a request, by slot and by index. They must not name the same port, and a Set may
// have only one of them.
void mox_lsValidateMemberLists(const ObjectRequest&);

// Reads a list of members. Gives no value when the list is empty or not valid.
std::optional<MOX_LsPortSet> mox_lsBuildPortSet(LsPortKind, const MOX_Property& list);

// Errors of the operation for the codes of the logical switch manager, with the given text or with the manager's own.
mox_obj_err_t managerError(int32_t code);
void mox_AddVyxError(const ObjectRequest&, std::string_view text, int32_t code);
[[noreturn]] void refuseWithVyxError(const ObjectRequest&, std::string_view text, int32_t code);
bool managerAgrees(const ObjectRequest&, int32_t code);
void checkManager(const ObjectRequest&, int32_t code); // refuses the request unless the code is 0

// Moves ports to logical switches in the given order, but only if the manager finds all moves valid. Returns false
// after reporting an error on the operation.
struct PortMove {
    int32_t to;
    MOX_LsPortSet ports;
};
bool mox_lsApplyMemberChange(const ObjectRequest&, std::span<const PortMove>);

// Returns the moves that turn the current ports of a logical switch into the requested ones: those that are no longer
// requested go to the default switch first. Ports that are not present or have no slot stay, since a Get leaves them
// out.
std::vector<PortMove> mox_lsMoveMemberDifference(int32_t logicalSwitch, const MOX_LsPortSet& current,
                                                 const MOX_LsPortSet& requested);

} // namespace mox
