// Zorvant_AGPortGroup: lists, reads and deletes port groups, and adds ports to them or removes them.
#include "providers/ag_vf/gateway/port_group.h"

#include "core/kit/required.h"
#include "platform/ports/ports.h"

namespace mox {
namespace {

// Checks requests about port groups and their members and passes them to the service. A group is
// read through readGroup, which also decides whether it exists; Get and Delete take the id from
// the key and fetch the record with existingGroup before doing anything else. The functions that
// add or remove members parse a text, check all ports and then make one call for the whole list.
// Delete is the most delicate path: it removes listed members or the whole group, and refuses
// requests that leave doubt about which of the two is meant.
const auto& groupKey = ZORVANT_AGPORTGROUP_PORTGROUPID_ID;

constexpr char invalidGroupId[] = "Invalid Port group ID";
constexpr char noConfiguration[] = "Unable to get port configuration";
constexpr char tooManyFPorts[] = "Exceeds maximum F_Ports supported";

// Whether a port is an ordinary one. Only the numbers of such ports can be ids of groups.
bool isPlainPort(int64_t port)
{
    // The range is tested before the port is used as an index, so the order of these conditions
    // matters. The parameter has 64 bits because takesMembers passes a number that can lie just
    // above the 32-bit range.
    const auto* ports = portMap();
    if (!ports || port < 0 || port >= fcPortLimit || !(ports->fc[port] & PortMap::MEMBER) || !hasPlainType(port))
        return false;
    const auto* record = findPort(port);
    // A port without a record still counts as ordinary. A hidden attribute matters only if the
    // record is marked as valid.
    return !record || !(record->flags & PortRecord::VALID && record->attributes & PortRecord::HIDDEN);
}

// Whether ports can join the group. Here the port numbered id + 1 decides, not the one with the group's own number.
bool takesMembers(int32_t id)
{
    // Widening the id before adding 1 avoids an overflow for the largest 32-bit id. Group 0 takes
    // members if port 1 is an ordinary port; if id + 1 reaches fcPortLimit, the answer is no.
    return id >= 0 && isPlainPort(int64_t{id} + 1);
}

int checkNPorts(const AgPorts& ports, AgCode unreadable)
{
    // Returns 0 if all ports are N-ports outside any group, or else the code for the first
    // problem. The caller chooses the code for an unreadable port, as validateNPorts and
    // addNPortsToPG report it differently.
    for (const int32_t port : ports) {
        const auto configuration = configurationOf(port);
        if (!configuration)
            return unreadable;
        if (!configuration->isNPort())
            return AG_NOT_AN_N_PORT;
        // 0 means that the port is in no group. A positive answer means it has one already, and a
        // negative one that this could not be found out.
        if (const int group = aglib_is_port_grouped(port))
            return group > 0 ? AG_N_PORT_GROUPED : AG_GROUP_UNKNOWN;
    }
    return exceedsPhysicalPorts(ports.size()) ? AG_TOO_MANY_N_PORTS : 0;
}

std::vector<uint32_t> mox_GetAGPortGroupList()
{
    std::vector<uint32_t> ids;
    // Tries every port number below the limit as an id, and skips numbers that cannot belong to a
    // group. A group that cannot be read is left out without failing the list.
    for (int32_t id = 0, limit = get_max_phy_port(); id < limit; ++id) {
        if (!isPlainPort(id))
            continue;
        if (const auto [code, record] = readGroup(id); code == 0 && record)
            ids.push_back(record->id);
    }
    return ids;
}

// ---- Get

struct Get : PropertyGet {
    using PropertyGet::PropertyGet;

    // Must stay before `group`, whose initialiser uses it, since members are initialised in the
    // order of their declaration. Both can refuse the request, so no rule runs for a group that
    // the service reports as missing.
    const int32_t id = groupIdIn(*this);
    const Allocated<AgPortGroup> group = existingGroup(*this, id);
};

template <AgGroupMode mode>
void getMode(Get& get)
{
    get.value((get.group->modes & mode) != 0);
}

template <int (*isOn)(int nPort)>
void getForAllNPorts(Get& get)
{
    const auto nPorts = portsOf(get.group->nPorts);
    // True needs at least one N-port and a nonzero answer for all of them. A group without N-ports
    // gives false, and the loop ends at the first N-port that is off: for the answers 1, 0, 1 the
    // third is not asked for.
    bool allOn = !nPorts.empty();
    for (size_t i = 0; allOn && i < nPorts.size(); ++i) {
        const int answer = isOn(nPorts[i]);
        // After a failed answer no value is set, since the state of the whole group is unknown
        // then.
        if (!answered(get, answer))
            return;
        allOn = answer != 0;
    }
    get.value(allOn);
}

template <int (*isOn)(int group)>
void getBalancing(Get& get)
{
    const int answer = isOn(get.id);
    // AG_NOT_BALANCING is a valid state besides 0 and 1, and goes to the client as it is. Any
    // other answer is reported as an error.
    if (answer == 0 || answer == 1 || answer == AG_NOT_BALANCING)
        get.value(answer);
    else
        get.report(agError(answer, AG_ANY_OPERATION));
}

template <AgPortList AgPortGroup::*members>
void getMemberText(Get& get)
{
    // namesPart formats the members in the same way to recognise this text in a Delete, so the
    // limit on its length has to be the same in both places.
    get.value(mox_agFormatPortList(portsOf(*get.group.*members)));
}

template <AgPortList AgPortGroup::*members, const char* mapId>
void getMemberEntries(Get& get)
{
    if (get.isRest())
        mox_ag_set_vmap_arr_from_ports(*get.property, mapId, portsOf(*get.group.*members));
}

void getModeEntries(Get& get)
{
    if (!get.isRest())
        return;
    // A mode gives two entries with the same value, one for each version of its name. If its bit
    // is set, both are "1", the first typed as a uint8 and the second as a v2 boolean.
    std::vector<MapEntry> entries;
    for (const auto& mode : groupModes) {
        const char* value = get.group->modes & mode.bit ? "1" : "0";
        entries.push_back({mode.name, value, mox_ptype_uint8});
        entries.push_back({mode.nameV2, value, mox_ptype_boolean_v2});
    }
    get.maps(entries);
}

constexpr PropertyRule<Get> rules[] = {
    {AGPORTGROUP_PORTGROUPNAME, [](Get& get) { get.value(textOfField(get.group->name)); }},
    {AGPORTGROUP_NPORTMEMBERS, getMemberText<&AgPortGroup::nPorts>},
    {AGPORTGROUP_FPORTMEMBERS, getMemberText<&AgPortGroup::fPorts>},
    {AGPORTGROUP_ISLBENABLED, getMode<AG_LOAD_BALANCING>},
    {AGPORTGROUP_ISMFNMENABLED, getMode<AG_FABRIC_NAME_MONITORING>},
    {AGPORTGROUP_FAILOVER, getForAllNPorts<agd_get_nport_failover>},
    {AGPORTGROUP_FAILBACK, getForAllNPorts<agd_get_nport_failback>},
    {AGPORTGROUP_AUTOMAPBALANCEFPORTS, getBalancing<agd_is_automapbal_pg_fport_enabled>},
    {AGPORTGROUP_AUTOMAPBALANCENPORTS, getBalancing<agd_is_automapbal_pg_nport_enabled>},
    {AGPORTGROUP_PORTGROUPNPORTS, getMemberEntries<&AgPortGroup::nPorts, nPortEntry>},
    {AGPORTGROUP_PORTGROUPFPORTS, getMemberEntries<&AgPortGroup::fPorts, fPortEntry>},
    {AGPORTGROUP_PORTGROUPMODE, getModeEntries},
};

// ---- Delete

// Removes the listed ports from the group. Returns whether the request has the list.
bool removeListed(const ObjectRequest& request, int32_t id, const MOX_PropertyDesc& descriptor, const char* mapId,
                  MOX_Result (*remove)(int32_t, std::string_view))
{
    const auto* list = find(request.instance, descriptor);
    if (!list)
        return false;
    // A failure ends the request, so true means that the listed ports were accepted for removal.
    if (const auto result = remove(id, portTextIn(request, *list, mapId)); failed(result))
        refuseProperty(request, descriptor, ownOrAgError(result));
    return true;
}

// Whether a list names some members of the group but not all, or something that is no port. A text that a Get has cut
// at its limit names all.
bool namesPart(const MOX_Property& list, const AgPortList& members, const char* mapId)
{
    const auto all = portsOf(members);
    const auto text = textOf(list);
    // Without text, the entries decide: none at all means that the list names nothing. The
    // comparison with the formatted members must come before the parsing below, because a text
    // that was cut would otherwise look like a part of the group.
    if (text.empty() ? listedEntries(list).empty() : text == mox_agFormatPortList(all))
        return false;
    // A current member counts as a port even if usablePort rejects it, so that a group can still
    // be named by all its members.
    const auto isPort = [&](uint8_t port) { return usablePort(port) || std::ranges::count(all, port) > 0; };
    auto named = mox_agParsePortList(text);
    if (!named || failed(mox_ag_get_ports_from_vmap_arr(list, mapId, *named)) || !std::ranges::all_of(*named, isPort))
        return true;
    const auto isNamed = [&](uint8_t port) { return std::ranges::count(*named, port) > 0; };
    // For the members {1, 2, 3}, a list of 1 and 2 gives true. A list of all three gives false,
    // and so does one that has just port 7, if that is usable, as it names no member.
    return std::ranges::any_of(all, isNamed) && !std::ranges::all_of(all, isNamed);
}

// Whether a property of a Delete asks to remove members, and not the whole group.
bool namesMembersToRemove(const MOX_Property& given, const AgPortGroup& group)
{
    switch (given.id->index) {
    // These properties exist for removing members, so any text in them is enough. The lists below
    // can also simply repeat what a Get returned, and need the closer look of namesPart.
    case AGPORTGROUP_DELETENPORTMEMBERS:
    case AGPORTGROUP_DELETEFPORTMEMBERS:
        return !textOf(given).empty();
    case AGPORTGROUP_NPORTMEMBERS:
    case AGPORTGROUP_PORTGROUPNPORTS:
        return namesPart(given, group.nPorts, nPortEntry);
    case AGPORTGROUP_FPORTMEMBERS:
    case AGPORTGROUP_PORTGROUPFPORTS:
        return namesPart(given, group.fPorts, fPortEntry);
    default:
        return false;
    }
}

bool removeMembers(const ObjectRequest& request, int32_t id)
{
    // The name and the modes cannot be removed like members. A REST request that has either of
    // them is refused before any list is handled.
    if (find(request.instance, ZORVANT_AGPORTGROUP_PORTGROUPNAME_ID) ||
        find(request.instance, ZORVANT_AGPORTGROUP_PORTGROUPMODE_ID))
        refuseInvalidInput(request);
    // Both calls are made before the results are joined. Written as one expression with ||, a list
    // of F-ports would keep the list of N-ports from being handled. If the N-ports are refused,
    // the F-ports are already gone.
    const bool fPorts = removeListed(request, id, ZORVANT_AGPORTGROUP_PORTGROUPFPORTS_ID, fPortEntry, delFPortsFromPG);
    const bool nPorts = removeListed(request, id, ZORVANT_AGPORTGROUP_PORTGROUPNPORTS_ID, nPortEntry, delNPortsFromPG);
    return fPorts || nPorts;
}

} // namespace

GroupAnswer readGroup(int32_t id)
{
    AgPortGroup* record = nullptr;
    const int code = aglib_getpginfo(id, &record);
    // A record with an empty name counts as no group, even though the service reported success. A
    // missing record leaves the code at 0, so callers have to test the record as well. The result
    // owns the record whatever the code is.
    return {code == 0 && record && !record->name[0] ? AG_NO_SUCH_GROUP : code, Allocated<AgPortGroup>(record)};
}

int32_t groupIdIn(const ObjectRequest& request, const char* missing)
{
    return static_cast<int32_t>(request.requiredInteger(groupKey, missing));
}

Allocated<AgPortGroup> existingGroup(const ObjectRequest& request, int32_t id)
{
    auto answer = readGroup(id);
    if (answer.code != 0)
        refuseProperty(request, groupKey, agError(answer.code));
    // Can be empty if the service gave code 0 but no record, which is why Get and Delete test it.
    // The move is needed because the record is a member of `answer` and has one owner.
    return std::move(answer.record);
}

int validateNPorts(std::string_view text)
{
    // Makes the same checks of the ports as addNPortsToPG, but takes no group and changes nothing.
    const auto ports = mox_agParsePortList(text);
    return ports ? checkNPorts(*ports, AG_NO_PORT_CONFIGURATION) : AG_INVALID_PORT_LIST;
}

MOX_Result addNPortsToPG(int32_t id, std::string_view text)
{
    if (!takesMembers(id))
        return agFailure(AG_INVALID_GROUP_ID);
    const auto ports = mox_agParsePortList(text);
    if (const int code = ports ? checkNPorts(*ports, AG_NO_N_PORT_CONFIGURATION) : AG_INVALID_PORT_LIST)
        return agFailure(code);
    const int code = aglib_pgedit(id, bytesOf(*ports), ports->size(), AG_ADD_N_PORTS);
    return code == AG_EDIT_REFUSED || code == AG_EDIT_OF_NO_GROUP ? agFailure(code) : success();
}

MOX_Result delNPortsFromPG(int32_t id, std::string_view text)
{
    // The default group never gives up N-ports here, whatever the list says. The test comes before
    // the range check, so this id gets its own text.
    if (id == defaultGroup)
        return failure(AG_FAILED, "Cannot delete N_Port from default port group ID");
    if (id < 0 || id >= get_max_phy_port())
        return failure(AG_FAILED, invalidGroupId);
    const auto ports = mox_agParsePortList(text);
    if (!ports)
        return failure(AG_FAILED, "Invalid Nport list");
    // All ports are checked before the one call that removes them, so a port of the wrong kind
    // leaves the group unchanged.
    for (const int32_t port : *ports) {
        const auto configuration = configurationOf(port);
        if (!configuration)
            return failure(AG_FAILED, noConfiguration);
        if (!configuration->isNPort())
            return failure(AG_NOT_AN_N_PORT, "Port[s] not configured as N Port");
    }
    if (exceedsPhysicalPorts(ports->size()))
        return failure(AG_TOO_MANY_N_PORTS, "Exceeds maximum N_Ports supported");
    const int code = ag_plat_pgdel(id, bytesOf(*ports), ports->size());
    return code == 0 ? success() : failure(code, "Unable to remove N_Port[s] from port group");
}

MOX_Result addFPortsToPG(int32_t id, std::string_view text)
{
    if (!takesMembers(id))
        return failure(AG_FAILED, invalidGroupId);
    const auto ports = mox_agParsePortList(text);
    if (!ports)
        return failure(AG_FAILED, "Invalid Fport list");
    for (const int32_t port : *ports) {
        if (!configurationOf(port))
            return failure(AG_FAILED, noConfiguration);
        // The service is asked about each F-port with this group's id. A negative answer is a
        // failure and a positive one means that the port is taken; both stop the request before
        // the group is changed.
        if (const int group = aglib_is_fport_grouped(port, id))
            return failure(AG_FAILED,
                           group < 0 ? "Unable to get FPort information" : "Port[s] already mapped to a port group");
    }
    if (exceedsPhysicalPorts(ports->size()))
        return failure(AG_FAILED, tooManyFPorts);
    const int code = aglib_pgmap(id, bytesOf(*ports), ports->size(), AG_ADD_F_PORTS);
    return code == 0 ? success() : agFailure(code);
}

MOX_Result delFPortsFromPG(int32_t id, std::string_view text)
{
    // The id is not checked here and goes to the service as given. On the way from Delete,
    // existingGroup has already looked the group up.
    const auto ports = mox_agParsePortList(text);
    if (!ports)
        return failure(AG_FAILED, "Invalid Fport list");
    for (const int32_t port : *ports) {
        const auto configuration = configurationOf(port);
        if (!configuration)
            return failure(AG_FAILED, noConfiguration);
        if (configuration->isNPort())
            return failure(AG_NOT_AN_N_PORT, "Port[s] configured as N port");
    }
    if (exceedsPhysicalPorts(ports->size()))
        return failure(AG_FAILED, tooManyFPorts);
    const int code = aglib_pgmap(id, bytesOf(*ports), ports->size(), AG_REMOVE_F_PORTS);
    return code == 0 ? success() : failure(code, "Unable to remove F_Port[s] from port group");
}

} // namespace mox

MOX_Result mox::mox_GetAGPortGroupInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    Get get(session, *instance);
    // The rules use the record without testing it, so they must not run when it is empty.
    return get.group ? getProperties(get, rules) : failure(MOX_SUCCESS, "Invalid pginfo_p");
}

MOX_Result mox::mox_EnumerateAGPortGroupInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                     MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    for (const uint32_t group : mox_GetAGPortGroupList())
        set(session, list.addBare(), groupKey, group);
    // For REST, having no groups at all is an error with a text, while other sessions get a list
    // without entries.
    if (list.size() == 0 && isRestSession(session))
        return failure(MOX_INVALID_PARAMETER, "Port Grouping policy Not Enabled");
    return list.finish(IfNone::NoEntries);
}

// A REST request with lists of members removes only these members, and keeps the group.
MOX_Result mox::mox_DeleteAGPortGroupInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const int32_t id = groupIdIn(request);
    const auto group = existingGroup(request, id);
    // Once a list of members has been handled, the call has to end here, or the group itself would
    // be deleted below.
    if (request.isRest() && removeMembers(request, id))
        return success();
    const auto namesSome = [&](const auto& given) { return namesMembersToRemove(*given, *group); };
    // Catches requests that name members in a way the step above does not handle. If the group has
    // N-ports 1 and 2 and the request gives "1" as its N-port members, it is refused, since
    // deleting the whole group would go further than asked. The test of `group` comes first
    // because namesSome uses the record.
    if (group && std::ranges::any_of(instance->properties, namesSome))
        refuseInvalidInput(request);
    if (const int code = aglib_pgrm(id))
        refuseProperty(request, groupKey, agError(code));
    return success();
}
