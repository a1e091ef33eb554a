// Member ports of logical switches: from the lists of a request to the sets that the manager moves.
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

bool chassisHasSlots();
std::vector<int32_t> physicalPortsOf(const MOX_LsPortSet&);
MOX_LsPortSet portSetOf(LsPortKind, std::span<const int32_t> ports);
bool mox_lsPortSetIsEmpty(const MOX_LsPortSet&); // of physical ports
bool includes(const MOX_LsPortSet& whole, const MOX_LsPortSet& part);

std::optional<MOX_LsMembership> membersOf(int32_t logicalSwitch);
bool isPresent(LsPortKind, int32_t port); // in the current logical switch

// Whether the request has nothing but the fabric id and lists of members.
bool mox_lsRequestHasOnlyMembers(const MOX_Instance&);

// Refuses a request whose two lists of FC ports do not go together.
void mox_lsValidateMemberLists(const ObjectRequest&);

// Nothing for a list without entries, or with one that names no port.
std::optional<MOX_LsPortSet> mox_lsBuildPortSet(LsPortKind, const MOX_Property& list);

// Whether the request differs only by leaving out ports that are not present.
bool mox_lsNoEffectiveMemberChange(const MOX_LsPortSet& current, const MOX_LsPortSet& requested);

// A failure of the manager becomes the error of the operation: with a text, or with the manager's for the code.
mox_obj_err_t managerError(int32_t code);
void mox_AddVyxError(const ObjectRequest&, std::string_view text, int32_t code);
[[noreturn]] void refuseWithVyxError(const ObjectRequest&, std::string_view text, int32_t code);
bool managerAgrees(const ObjectRequest&, int32_t code);
void checkManager(const ObjectRequest&, int32_t code); // refuses the request

// Moves ports into logical switches, in that order, once the manager has found all moves valid. False when the
// operation has got an error.
struct PortMove {
    int32_t to;
    MOX_LsPortSet ports;
};
bool mox_lsApplyMemberChange(const ObjectRequest&, std::span<const PortMove>);

// First ports leave for the default switch, then the others join; none of them unless all may.
bool mox_lsMoveMemberDifference(const ObjectRequest&, int32_t logicalSwitch, const MOX_LsPortSet& current,
                                const MOX_LsPortSet& requested);

} // namespace mox
