// The policies and port groups of an Access Gateway.
#include <algorithm>
#include <cstdio>
#include <string_view>

#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/call.h"

using namespace tarix;

namespace {

// Groups count only on a gateway that has the port group policy enabled. isGateway() is asked
// first, so gateway() is reached only on a gateway.
int checkGrouping()
{
    return isGateway() && gateway().policies.contains(AG_PORT_GROUP_POLICY) ? 0 : AG_GROUPING_DISABLED;
}

// Runs a call about a group, which has to exist.
template <class Body>
int withGroup(const Call& call, int id, Body body)
{
    // The order decides which error a caller sees: a failing call, then disabled grouping, then a
    // missing group. The body gets a reference to the stored group, so it changes the group in
    // place.
    if (call.fails)
        return call.code;
    if (const int code = checkGrouping())
        return code;
    const auto found = gateway().groups.find(id);
    return found == gateway().groups.end() ? AG_NO_SUCH_GROUP : int(body(found->second));
}

// Asks each N-port for its group instead of reading the group's own set, which is empty for group
// 0. For id 0 this gives the N-ports that no other group holds.
std::vector<int> nPortsOf(int id)
{
    std::vector<int> members;
    for (const auto& [port, unused] : model().ports)
        if (isGatewayNPort(port) && groupOfNPort(port) == id)
            members.push_back(port);
    return members;
}

// Returns 0 both for an F-port in group 0 and for one in no group, so callers treat 0 as free to
// join.
int groupOfFPort(int port)
{
    for (const auto& [id, group] : gateway().groups)
        if (group.fPorts.contains(port))
            return id;
    return 0;
}

// Accepts N-ports that are in group 0 or already in this group. It changes nothing, so callers can
// check a whole list before they store it.
int checkNPorts(int id, std::span<const uint8_t> ports)
{
    for (const int port : ports) {
        if (!isGatewayNPort(port))
            return AG_NOT_AN_N_PORT;
        if (groupOfNPort(port) != 0 && groupOfNPort(port) != id)
            return AG_N_PORT_GROUPED;
    }
    return 0;
}

int joinFPorts(int id, std::span<const uint8_t> ports, bool replace)
{
    // The whole list is checked before the first change, so a refused list leaves the groups as
    // they were.
    for (const int port : ports) {
        if (!isGatewayFPort(port))
            return AG_NOT_AN_F_PORT;
        if (groupOfFPort(port) != 0 && groupOfFPort(port) != id)
            return AG_F_PORT_GROUPED;
    }
    auto& groups = gateway().groups;
    if (replace)
        groups.at(id).fPorts.clear();
    // After the check a port can only be in group 0 or in this group, so erasing it from group 0
    // keeps it in one group. The erase comes first because with id 0 the other order would drop
    // the port just inserted.
    for (const int port : ports) {
        groups.at(0).fPorts.erase(port);
        groups.at(id).fPorts.insert(port);
    }
    return 0;
}

int leave(std::set<int>& members, std::span<const uint8_t> ports)
{
    // All or nothing: with members 1 and 2, a request to remove 2 and 3 fails and keeps 2.
    if (!std::ranges::all_of(ports, [&](int port) { return members.contains(port); }))
        return AG_NOT_IN_GROUP;
    for (const int port : ports)
        members.erase(port);
    return 0;
}

bool hasPreferredMappings(int id)
{
    return std::ranges::any_of(gateway().preferredNPort,
                               [&](const auto& entry) { return groupOfNPort(entry.second) == id; });
}

void include(std::set<int>& members, int member, bool included)
{
    if (included)
        members.insert(member);
    else
        members.erase(member);
}

int changeBalancing(std::set<int>& balancedKinds, int action, int kind)
{
    // Forcing only records an event and leaves the set alone. An action other than force or enable
    // takes the kind out.
    if (action == AG_BALANCING_FORCE)
        note(Event::Sent, "agd rebalance");
    else
        include(balancedKinds, kind, action == AG_BALANCING_ENABLE);
    return 0;
}

int readBalancing(const Call& call, int id, AgPortKind kind)
{
    return withGroup(call, id, [&](const PortGroup& group) {
        return group.modes & AG_LOAD_BALANCING ? int(group.balancedKinds.contains(kind)) : AG_NOT_BALANCING;
    });
}

} // namespace

// Group 0 stores no N-ports, so a port found in no set falls through to 0. Taking a port out of
// its group's set is therefore enough to return it to group 0.
int tarix::groupOfNPort(int port)
{
    for (const auto& [id, group] : gateway().groups)
        if (group.nPorts.contains(port))
            return id;
    return 0;
}

int agd_is_policyenabled(int policy)
{
    const Call call(__func__);
    return call.fails ? call.code : gateway().policies.contains(policy);
}

int aglib_checkpolicy(int policy, int enable, int* conflicting)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!isGateway())
        return AG_POLICY_NOT_ON_PLATFORM;
    if (gateway().policies.contains(policy) == bool(enable))
        return AG_POLICY_UNCHANGED;
    if (policy == AG_AUTO_POLICY && currentSwitch()->enabled)
        return AG_POLICY_SWITCH_ENABLED;
    *conflicting = policy == AG_AUTO_POLICY ? AG_PORT_GROUP_POLICY : AG_AUTO_POLICY;
    // The automatic and the port group policy exclude each other, so only enabling one while the
    // other is on conflicts. The counterpart has been written to conflicting even when the result
    // is 0.
    return enable && policy != AG_ADS_POLICY && gateway().policies.contains(*conflicting) ? AG_POLICY_CONFLICT : 0;
}

int aglib_setpolicy(int policy, int enable)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    AccessGateway& state = gateway();
    if (policy == AG_AUTO_POLICY && enable && !state.wwnMappings.empty())
        return AG_POLICY_WWN_MAPPINGS;
    // Disabling the port group policy dissolves the groups. Their F-ports are collected first,
    // because the assignment below destroys the old sets: group 0 with F-port 1 and group 3 with
    // F-port 7 become group 0 with 1 and 7. N-ports need no move, as one in no set counts as group
    // 0.
    if (policy == AG_PORT_GROUP_POLICY && !enable) {
        std::set<int> fPorts;
        for (auto& [id, group] : state.groups)
            fPorts.merge(group.fPorts);
        state.groups = AccessGateway().groups;
        state.groups[0].fPorts = std::move(fPorts);
    }
    include(state.policies, policy, enable);
    return 0;
}

int agd_automapbalance(int action, int kind, int scope, int id)
{
    const Call call(__func__);
    // Outside the group scope the gateway's own setting changes, id is ignored and the port group
    // policy is not required.
    if (scope != AG_BALANCE_GROUP)
        return call.fails ? call.code : changeBalancing(gateway().balancedKinds, action, kind);
    return withGroup(call, id, [&](PortGroup& group) {
        return group.modes & AG_LOAD_BALANCING ? changeBalancing(group.balancedKinds, action, kind) : AG_NOT_BALANCING;
    });
}

int agd_is_automapbal_fport_enabled()
{
    const Call call(__func__);
    return call.fails ? call.code : gateway().balancedKinds.contains(AG_F_PORTS);
}

int agd_is_automapbal_nport_enabled()
{
    const Call call(__func__);
    return call.fails ? call.code : gateway().balancedKinds.contains(AG_N_PORTS);
}

int agd_is_automapbal_pg_fport_enabled(int id)
{
    return readBalancing(Call(__func__), id, AG_F_PORTS);
}

int agd_is_automapbal_pg_nport_enabled(int id)
{
    return readBalancing(Call(__func__), id, AG_N_PORTS);
}

int aglib_getpginfo(int id, AgPortGroup** record)
{
    const Call call(__func__);
    // A failing call returns here even if its code is 0, and then the record pointer stays
    // unwritten.
    if (const int code = call.fails ? call.code : checkGrouping(); code || call.fails)
        return code;
    AgPortList lists[2];
    AgPortGroup& info = *(*record = newBlockWithPorts<AgPortGroup>(lists));
    // A missing group is no error here: the caller gets a record with the asked id, an empty name,
    // no modes and no F-ports.
    const auto found = gateway().groups.find(id);
    const PortGroup group = found == gateway().groups.end() ? PortGroup() : found->second;
    info.id = id;
    snprintf(info.name, sizeof info.name, "%s", group.name.c_str());
    info.modes = group.modes;
    for (const int port : nPortsOf(id))
        append(lists[0], port);
    for (const int port : group.fPorts)
        append(lists[1], port);
    info.nPorts = lists[0];
    info.fPorts = lists[1];
    return 0;
}

int aglib_is_port_grouped(int nPort)
{
    const Call call(__func__);
    return call.fails ? call.code : groupOfNPort(nPort);
}

int aglib_is_fport_grouped(int fPort, int)
{
    const Call call(__func__);
    return call.fails ? call.code : groupOfFPort(fPort);
}

int aglib_pgmodes_bm(const char* text, uint32_t* modes)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // The index of a text is its mode bits: lb is 1, mfnm is 2 and both are 3. An unknown text
    // gives 4, which is still written to modes before the call fails.
    constexpr std::string_view byModes[] = {"default", "lb", "mfnm", "lb,mfnm"};
    *modes = std::ranges::find(byModes, text) - std::begin(byModes);
    return *modes < std::size(byModes) ? 0 : AG_FAILED;
}

int aglib_pgcreate(int id, const char* name, uint32_t modes, const uint8_t* nPorts, int count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (const int code = checkGrouping())
        return code;
    if (!model().ports.contains(id))
        return AG_INVALID_GROUP_ID;
    if (gateway().groups.contains(id))
        return AG_GROUP_EXISTS;
    if (const int code = checkNPorts(id, portsOf(nPorts, count)))
        return code;
    // An empty name is replaced by one made from the id, such as pg5 for group 5.
    gateway().groups[id] = {
        .name = *name ? name : "pg" + std::to_string(id), .modes = modes, .nPorts = {nPorts, nPorts + count}};
    return 0;
}

int aglib_pgrm(int id)
{
    return withGroup(Call(__func__), id, [&](PortGroup& group) -> int {
        if (id == 0)
            return AG_DEFAULT_GROUP;
        // The F-ports move to group 0 before the erase destroys their set. The erase also ends the
        // life of group, so nothing may use it afterwards.
        gateway().groups.at(0).fPorts.merge(group.fPorts);
        gateway().groups.erase(id);
        return 0;
    });
}

int aglib_pgrename(int id, const char* name)
{
    return withGroup(Call(__func__), id, [&](PortGroup& group) -> int {
        // Group 0 accepts only the name it already has.
        if (id == 0 && group.name != name)
            return AG_DEFAULT_GROUP;
        group.name = name;
        return 0;
    });
}

int aglib_pgmodes_edit(int id, int mode, int edit, int)
{
    return withGroup(Call(__func__), id, [&](PortGroup& group) -> int {
        const bool on = edit == AG_MODE_ON;
        if (bool(group.modes & mode) == on)
            return on ? AG_MODE_ALREADY_ON : AG_MODE_ALREADY_OFF;
        if (on && mode == AG_LOAD_BALANCING && hasPreferredMappings(id))
            return AG_PREFERRED_WHILE_BALANCING;
        // The check above has shown that the mode is in the opposite state, so flipping the bit
        // sets or clears it as asked.
        group.modes ^= mode;
        return 0;
    });
}

int aglib_set_pgfailover(int id, int enable)
{
    return withGroup(Call(__func__), id, [&](PortGroup&) {
        // The setting is stored with each N-port, not with the group, so a port that changes
        // groups later keeps it.
        for (const int port : nPortsOf(id))
            gateway().nPorts[port].failover = enable != 0;
        return 0;
    });
}

int aglib_set_pgfailback(int id, int enable)
{
    return withGroup(Call(__func__), id, [&](const PortGroup& group) -> int {
        // Failback cannot be turned on while the group balances its load, but it can be turned
        // off.
        if (enable && group.modes & AG_LOAD_BALANCING)
            return AG_FAILED;
        for (const int port : nPortsOf(id))
            gateway().nPorts[port].failback = enable != 0;
        return 0;
    });
}

// The report is cleared before any check, so it is null on every return.
int aglib_mapreset(int id, char** report)
{
    *report = nullptr;
    return withGroup(Call(__func__), id, [](const PortGroup& group) {
        return group.modes & AG_LOAD_BALANCING ? AG_BALANCED_ALREADY : AG_NOT_BALANCING;
    });
}

int aglib_pgedit(int id, const uint8_t* nPorts, int count, int)
{
    const Call call(__func__);
    // Disabled grouping and a missing group share one code here. A failing call skips this test,
    // so that withGroup returns the call's own code.
    if (!call.fails && (checkGrouping() != 0 || !gateway().groups.contains(id)))
        return AG_EDIT_OF_NO_GROUP;
    return withGroup(call, id, [&](PortGroup& group) -> int {
        if (checkNPorts(id, portsOf(nPorts, count)) != 0)
            return AG_EDIT_REFUSED;
        // For group 0 the check lets through only ports that belong to it already, and its set has
        // to stay empty.
        if (id != 0)
            group.nPorts.insert(nPorts, nPorts + count);
        return 0;
    });
}

int ag_plat_pgdel(int id, const uint8_t* nPorts, int count)
{
    return withGroup(Call(__func__), id, [&](PortGroup& group) { return leave(group.nPorts, portsOf(nPorts, count)); });
}

int aglib_pgmap(int id, const uint8_t* fPorts, int count, int edit)
{
    return withGroup(Call(__func__), id, [&](PortGroup& group) {
        const auto ports = portsOf(fPorts, count);
        return edit == AG_ADD_F_PORTS ? joinFPorts(id, ports, false) : leave(group.fPorts, ports);
    });
}

int ag_apply_nport_to_pg_config(int id, const uint8_t* nPorts, int count)
{
    return withGroup(Call(__func__), id, [&](PortGroup& group) -> int {
        if (const int code = checkNPorts(id, portsOf(nPorts, count)))
            return code;
        // The N-ports of group 0 cannot be chosen, only confirmed. The check has shown that each
        // listed port is in group 0, so for distinct ports an equal count means the same set: with
        // 1, 2 and 3 in the group, a list of 1 and 2 is refused.
        if (id == 0)
            return size_t(count) == nPortsOf(0).size() ? 0 : AG_DEFAULT_GROUP_FIXED;
        group.nPorts = {nPorts, nPorts + count};
        return 0;
    });
}

int ag_apply_fport_to_pg_config(int id, const uint8_t* fPorts, int count)
{
    return withGroup(Call(__func__), id, [&](PortGroup&) { return joinFPorts(id, portsOf(fPorts, count), true); });
}
