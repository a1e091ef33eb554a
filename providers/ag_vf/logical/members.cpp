// The association "Members" of a logical switch, with a Zorvant_LSMember for each of its ports.
#include <mox/ag_vf.h>

#include "platform/guards.h"
#include "platform/ports/gige_ports.h"
#include "platform/ports/ports.h"
#include "platform/text/words.h"
#include "providers/ag_vf/logical/logical_switch.h"
#include "providers/ag_vf/logical/port_sets.h"
#include "providers/common/slot_port_keys.h"
#include "tarix/ge_port.h"
#include "tarix/ls.h"

namespace mox {
namespace {

// Read both ways: valueOfWord finds the kind for a word, and memberTypes[kind] takes the kind as
// an index. The entries must therefore stand in the order of the LsPortKind values.
constexpr Word<LsPortKind> memberTypes[] = {{"FCPort", LS_FC_PORTS}, {"GEPort", LS_GE_PORTS}};
constexpr char placeEntry[] = "Slot/Port";

const auto& typeId = ZORVANT_LSMEMBER_TYPE_ID;
const auto& memberId = ZORVANT_LSMEMBER_MEMBER_ID;

// Returns only when the association is "Members", because refuse ends the request. Callers need no
// check of their own afterwards.
void requireMembers(const ObjectRequest& request, const MOX_ClassId& associated)
{
    if (!matchesWord(associated.name, "Members", Match::LeadingAnyCase))
        request.refuse(MOX_NOT_SUPPORTED, "Operation not supported");
}

// The caller picks the code that goes into the error record: enumeration passes -1, adding and
// removing pass LS_NO_SUCH_SWITCH. The request ends here when the fabric has no logical switch, so
// a returned number is never LS_NO_SUCH_SWITCH.
int32_t numberOf(const ObjectRequest& request, int32_t fabricId, int32_t code)
{
    const int32_t logicalSwitch = ls_mgr_get_ls_id(fabricId);
    if (logicalSwitch == LS_NO_SUCH_SWITCH)
        refuseObject(request, platformError(code, "logical_partition_id failed", MOX_ERROR, MOX_AREA_VIRTUAL_FABRIC));
    return logicalSwitch;
}

// Returns a copy, so the result stays as it was read even while ports are being moved. A failed
// read ends the request instead of passing for a switch without members.
MOX_LsMembership requiredMembers(const ObjectRequest& request, int32_t logicalSwitch)
{
    const auto members = membersOf(logicalSwitch);
    if (!members)
        request.refuse(MOX_NOT_FOUND, membersNotRead);
    return *members;
}

// The count is cut to the size of the array, so a larger recordCount cannot lead past the last
// record. The span points into members, which must outlive it.
std::span<const MOX_LsPortSet> recordsOf(const MOX_LsMembership& members)
{
    return std::span(members.records).first(std::min<size_t>(members.recordCount, std::size(members.records)));
}

// Two hex digits for each byte, with leading zeros: a MAC that starts with the bytes 10, 0, 255
// starts with "0a:00:ff" in the text.
std::string macAddressOf(const ObjectRequest& member, int32_t gePort)
{
    uint8_t mac[6]{};
    if (fgetGeMac(switchHandle(), gePort, mac) < 0)
        refuseObject(member, MOX_NOT_FOUND, "Error retrieving port MAC attribute");
    return format("%.2x:%.2x:%.2x:%.2x:%.2x:%.2x", mac[0], mac[1], mac[2], mac[3], mac[4], mac[5]);
}

// Fills one instance for a member port. FC and GE ports take different routes to their place and
// to the WWN property, which holds a MAC address for a GE port. A port whose place cannot be found
// refuses the whole enumeration.
void mox_CreateLSMemberInstance(MOX_Session* session, MOX_Instance& member, int32_t port, LsPortKind kind)
{
    const bool isGe = kind == LS_GE_PORTS;
    const ObjectRequest request(session, member, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES);
    // placeOf handles FC ports and shows failure by a negative slot. For a GE port the place
    // starts as -1/-1 and fgePortGetSlot fills it in, with failure shown by its return code.
    SlotPort place = isGe ? SlotPort{-1, -1} : placeOf(port);
    if (isGe ? fgePortGetSlot(switchHandle(), port, &place.slot, nullptr, &place.port) < 0 : place.slot < 0)
        refuseObject(request, MOX_NOT_FOUND, membersNotRead);
    set(session, member, ZORVANT_LSMEMBER_CREATIONCLASSNAME_ID, "Zorvant_LSMember");
    set(session, member, typeId, memberTypes[kind].word);
    // The key is a map with one entry, such as "Slot/Port" with "2/5". NamedPorts::add reads the
    // same form back.
    setMap(property(session, member, memberId), {placeEntry, slotPortText(place)});
    set(session, member, ZORVANT_LSMEMBER_WWN_ID, isGe ? macAddressOf(request, port) : wwnText(portWwn(port).data()));
}

// Reads the membership once and then makes an instance for each member port, record by record and
// in ascending order of port.
MOX_Result mox_enumerateLSMemberInstances(const ObjectRequest& request, int32_t fabricId, MOX_InstanceList* out)
{
    const int32_t logicalSwitch = numberOf(request, fabricId, -1);
    const auto members = requiredMembers(request, logicalSwitch);
    // Stays in force until the method returns, because the lookups of place, MAC address and WWN
    // for each port must run in the logical switch that owns the ports.
    const LogicalSwitchGuard there(logicalSwitch);
    ListBuilder list(request.session, &ZORVANT_LSMEMBER_ID, out);
    for (const auto& record : recordsOf(members)) {
        // Records of a kind above LS_GE_PORTS are passed over without a look at their ports. This
        // also keeps memberTypes[kind] inside its two entries.
        for (int32_t port = 0; port < fcPortLimit && record.kind <= LS_GE_PORTS; ++port) {
            if (!holds(record, port))
                continue;
            // The first member with this flag ends its record: with members 0, 1 and 64, and the
            // flag on 64, only 0 and 1 are listed.
            if (record.port[port] & MOX_LsPortSet::NOT_PHYSICAL)
                break;
            list.add([&](MOX_Instance& member) {
                mox_CreateLSMemberInstance(request.session, member, port, LsPortKind(record.kind));
            });
        }
    }
    return list.finish(IfNone::NoEntries);
}

// The ports that the members in a request name.
struct NamedPorts {
    // Indexed by LsPortKind. A set comes into being with the first port of its kind, so a kind
    // that no member names leads to no move.
    std::optional<MOX_LsPortSet> byKind[2];
    // Null when ports are added, which turns off the membership test in add. The pointer is
    // borrowed, so the membership must live as long as this object.
    const MOX_LsMembership* leaving = nullptr; // the members of the switch that the ports are removed from

    // Adds a member's port. Returns false after reporting an error on the member.
    bool add(const ObjectRequest& member)
    {
        // Both lambdas report and return false, so that one return statement does the two
        // together. This one blames the member as a whole, the next one a single property.
        const auto missing = [&](const char* text) {
            addObjectError(member.session, member.instance, libraryError(MOX_FAILED, text));
            return false;
        };
        const auto invalid = [&](const MOX_PropertyDesc& descriptor, int32_t code, const char* text) {
            addPropertyError(member.session, member.instance, descriptor, libraryError(code, text));
            return false;
        };
        const auto type = findText(member.instance, typeId);
        if (!type)
            return missing("LS member type missing");
        const auto* value = find(member.instance, memberId);
        if (!value || mapsOf(*value).empty())
            return missing("LS member value missing");
        const auto kind = valueOfWord(memberTypes, *type, Match::LeadingAnyCase);
        if (!kind)
            return invalid(typeId, MOX_NOT_SUPPORTED, "Invalid Type for LSMember");
        // Only the first entry of the map counts. There is one, since an empty map was turned away
        // above.
        const auto& entry = mapsOf(*value).front();
        if (!matchesWord(idOfEntry(entry), placeEntry, Match::LeadingAnyCase))
            return invalid(memberId, MOX_NOT_SUPPORTED, "Invalid mapId for LSMember");
        // The range test must come before the manager sees the place: "300/1" reads well but fails
        // here, because a slot may be 255 at most.
        const auto place = plainSlotPort(textOfEntry(entry));
        if (!place || !fitsPortSet(*place))
            return invalid(memberId, MOX_FAILED, "Slot Port Incorrect Format");
        return add(member, *kind, *place);
    }

    // Marks the port in the set for its kind. Members of one kind gather in the same set, so ten
    // GE ports make one move and not ten.
    bool add(const ObjectRequest& member, LsPortKind kind, SlotPort place)
    {
        if (leaving && !isLeaving(kind, place)) {
            member.reportOperation(libraryError(MOX_FAILED, "Port not LS Member for deletion"));
            return false;
        }
        auto& set = byKind[kind];
        if (!set)
            set = MOX_LsPortSet{kind, {}};
        return managerAgrees(member,
                             ls_mgr_fill_bit_map(&*set, place.slot, place.port, place.port, -1, kind == LS_GE_PORTS));
    }

    // A GE port that does not exist passes, because the manager refuses it with a better text.
    bool isLeaving(LsPortKind kind, SlotPort place) const
    {
        // A membership is indexed by switch-wide port numbers, so the slot and port are converted
        // first. For GE ports without slots, the port is already that number.
        if (kind == LS_FC_PORTS)
            return IsPortFCMember(leaving, fchassisUserPortNumber(place.slot, 0, place.port));
        const int32_t port = chassisHasSlots() ? ls_mgr_get_generic_ge_port(place.slot, place.port) : place.port;
        // The range tests come first because holds indexes the array without a check.
        return port < 0 || port >= fcPortLimit || holds(leaving->records[LS_GE_PORTS], port);
    }
};

// Adds or removes members. No port moves unless all members are valid and the manager accepts all of them.
void mox_ConfigureLogicalSwitchMembers(const ObjectRequest& request, MOX_InstanceList members, int32_t logicalSwitch,
                                       bool adding)
{
    // Declared before named, which keeps a pointer to it. When adding, the membership is not
    // needed and not read.
    const auto current = adding ? MOX_LsMembership{} : requiredMembers(request, logicalSwitch);
    // Removing a port from a switch means moving it to the default switch.
    const int32_t target = adding ? logicalSwitch : LS_DEFAULT_SWITCH;
    NamedPorts named{.leaving = adding ? nullptr : &current};
    // The &= below has no short circuit: after a bad member the others are still checked, so one
    // request reports the errors of all its members.
    bool allValid = true;
    for (; *members; ++members)
        allValid &= named.add(ObjectRequest(request.session, **members, request.opcode));
    if (!allValid)
        return;
    // Both kinds go into one call, so that the GE and the FC ports are both validated before the
    // first port moves.
    std::vector<PortMove> moves;
    for (const auto kind : {LS_GE_PORTS, LS_FC_PORTS})
        if (named.byKind[kind])
            moves.push_back({target, *named.byKind[kind]});
    mox_lsApplyMemberChange(request, moves);
}

// Shared by adding and removing, which differ only in the opcode. Errors of single members and of
// the manager are reported on the request, so success here does not mean that ports have moved.
MOX_Result changeMembers(const ObjectRequest& request, const MOX_ClassId* associated, MOX_InstanceList members)
{
    const int32_t logicalSwitch = numberOf(request, mox_validateLSInstance(request), LS_NO_SUCH_SWITCH);
    requireMembers(request, *associated);
    if (!members)
        return failure(MOX_INVALID_PARAMETER, "Null input params");
    const bool adding = request.opcode == MOX_OP_CREATE_ASSOCIATED_INSTANCES;
    mox_ConfigureLogicalSwitchMembers(request, members, logicalSwitch, adding);
    return success();
}

} // namespace
} // namespace mox

using namespace mox;

// Clears the output first, so a refusal leaves the caller with a null list and not with an old
// pointer. The fabric id is validated before the association name, and so its error wins when both
// are wrong.
MOX_Result mox::mox_EnumerateLogicalSwitchAssociatedInstances(MOX_Session* session, const uint8_t*,
                                                              const MOX_ClassId* associated, MOX_Instance* instance,
                                                              MOX_InstanceList* out)
{
    *out = nullptr;
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES);
    const int32_t fabricId = mox_validateLSInstance(request);
    requireMembers(request, *associated);
    return mox_enumerateLSMemberInstances(request, fabricId, out);
}

MOX_Result mox::mox_CreateAssociatedLogicalSwitchMemberInstances(MOX_Session* session, const uint8_t*,
                                                                 MOX_Instance* instance, const MOX_ClassId* associated,
                                                                 MOX_InstanceList members)
{
    return changeMembers(ObjectRequest(session, *instance, MOX_OP_CREATE_ASSOCIATED_INSTANCES), associated, members);
}

MOX_Result mox::mox_DeleteAssociatedLogicalSwitchMemberInstances(MOX_Session* session, const uint8_t*,
                                                                 MOX_Instance* instance, const MOX_ClassId* associated,
                                                                 MOX_InstanceList members)
{
    return changeMembers(ObjectRequest(session, *instance, MOX_OP_DELETE_ASSOCIATED_INSTANCES), associated, members);
}

// Gives the MEMBER bit itself, not necessarily 1, so test the result against 0. A null membership,
// a port out of range and a membership without FC record all count as "not a member".
int32_t IsPortFCMember(const MOX_LsMembership* members, int32_t port)
{
    if (!members || port < 0 || port >= fcPortLimit)
        return 0;
    const auto records = recordsOf(*members);
    const auto fcPorts = std::ranges::find(records, LS_FC_PORTS, &MOX_LsPortSet::kind);
    return fcPorts == records.end() ? 0 : fcPorts->port[port] & MOX_LsPortSet::MEMBER;
}

// Writes the name of a GE port to the caller's buffer and returns 0, or -1 on failure. The handler
// around the whole body turns exceptions into -1 too, so none reaches the caller.
int32_t getGigetype(char* name, int32_t slot, int32_t port, int32_t ownerKey, int32_t size)
try {
    const int32_t userPort = fswitchGeUserPortNumber(slot, 0, port);
    // The capabilities are read in the logical switch found for this port, so the guard must stand
    // before fportGetGeCapBm.
    const LogicalSwitchGuard owner(ls_mgr_get_lsid_for_prot_port(ownerKey, userPort, 1));
    uint32_t capabilities[geCapabilityWords]{};
    if (!name || size < 1 || fportGetGeCapBm(switchHandle(), userPort, capabilities) < 0)
        return -1;
    return copyText(name, size, getGigePortname(slot, port, capabilities)) ? 0 : -1;
} catch (...) {
    return -1;
}
