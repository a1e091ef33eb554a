// The ports of an Access Gateway, and which N-port each F-port uses.
#include "tarix/ag.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "platform/text/words.h"
#include "tarix/port.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/call.h"
#include "tarix/standin/events.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/ports/settings.h"

using namespace tarix;

namespace {

// Keeps an Access Gateway's port mappings in the model and answers the ag library's calls from
// them. The AccessGateway part of the current switch holds lists of F-ports by N-port (nPortMap),
// plus static and preferred N-ports by F-port. configuredNPort reads the primary N-port from the
// first two; currentNPort derives from it the one in use, considering link state, failover,
// preference and group. Each library function first makes a Call, whose code most of them return
// when it fails. Functions that change a list of F-ports check the whole list first, so a refusal
// leaves the mappings as they were.
constexpr uint32_t nPortBits = PORT_G_LOCKED | PORT_E_DISABLED;

// Tests for the port in the model first, so callers may use model().ports.at(port) once this has
// returned true.
bool isHere(int port)
{
    return model().ports.contains(port) && ownerOf(port) == environment().logicalSwitch;
}

// A port whose record says ONLINE still counts as offline while its switch is disabled. isHere has
// to come first, since the rest dereferences the current switch and indexes the records with the
// port.
bool isOnline(int port)
{
    return isHere(port) && currentSwitch()->enabled && model().records.ports[port].state == PortRecord::ONLINE;
}

// Uses find because operator[] would insert an entry for each F-port that is merely asked about.
int nPortIn(const std::map<int, int>& byFPort, int fPort)
{
    const auto found = byFPort.find(fPort);
    return found == byFPort.end() ? AG_NO_PORT : found->second;
}

// The maps have the F-port as key, so the entries of an N-port can only be found by their value,
// and there may be several.
void eraseNPort(std::map<int, int>& byFPort, int nPort)
{
    std::erase_if(byFPort, [&](const auto& entry) { return entry.second == nPort; });
}

// Drops the primary mapping of either kind but leaves the preferred N-port, which callers erase
// where needed. An N-port whose list becomes empty stays in nPortMap, so the map does not count as
// empty for useLinksAsNPorts.
void unmap(AccessGateway& state, int fPort)
{
    for (auto& [nPort, fPorts] : state.nPortMap)
        std::erase(fPorts, fPort);
    state.staticNPort.erase(fPort);
}

// Removes a port's mappings and its group, after the port has changed its role or switch.
void forget(AccessGateway& state, int port)
{
    // The port may have been an F-port or an N-port, so it is removed both as a key and as a value
    // of each map.
    unmap(state, port);
    state.preferredNPort.erase(port);
    state.nPortMap.erase(port);
    eraseNPort(state.staticNPort, port);
    eraseNPort(state.preferredNPort, port);
    for (auto& [id, group] : state.groups) {
        group.nPorts.erase(port);
        group.fPorts.erase(port);
    }
}

// Cleans the switch that the port has left, since its mappings there would name a port that the
// switch no longer has. Nothing happens for a GE port or when the old switch is not found.
const Listener<PortMoved> forgetMoved([](const PortMoved& moved) {
    if (const LogicalSwitch* left = findSwitch(moved.from); left && !moved.gePort)
        forget(left->part<AccessGateway>(), moved.port);
});

// Returns 0 when the F-ports may be mapped to the N-port.
int checkMapping(int nPort, std::span<const uint8_t> fPorts)
{
    for (const int fPort : fPorts) {
        if (!isGatewayFPort(fPort))
            return AG_NOT_AN_F_PORT;
        // A mapping to the same N-port is no obstacle, so a call may repeat a mapping or turn it
        // from static to dynamic and back.
        if (const int mapped = configuredNPort(fPort); mapped != AG_NO_PORT && mapped != nPort)
            return AG_ALREADY_MAPPED;
    }
    return 0;
}

// Adds, replaces or removes static mappings; a change that is neither AG_STATIC_REMOVE nor
// AG_STATIC_REPLACE adds. The checks all come before the first erasure.
int changeStatic(int nPort, std::span<const uint8_t> fPorts, int change)
{
    AccessGateway& state = gateway();
    if (!isGatewayNPort(nPort))
        return AG_NOT_AN_N_PORT;
    // True if at least one F-port is not yet static on this N-port; an F-port without a static
    // mapping yields AG_NO_PORT and so counts too. It is false for an empty list.
    const bool hasOther =
        std::ranges::any_of(fPorts, [&](int fPort) { return nPortIn(state.staticNPort, fPort) != nPort; });
    if (change == AG_STATIC_REMOVE) {
        if (hasOther)
            return AG_NOT_MAPPED;
        for (const int fPort : fPorts)
            state.staticNPort.erase(fPort);
        return 0;
    }
    // A trunked N-port takes no new static F-ports, but a list that names only its present ones
    // passes.
    if (hasOther && model().ports.at(nPort).trunkMaster >= 0)
        return AG_N_PORT_TRUNKED;
    if (const int code = checkMapping(nPort, fPorts))
        return code;
    // Clears the N-port's whole static set before the loop refills it. With 1 and 2 static on
    // N-port 20, replacing by 2 and 3 leaves 2 and 3; an empty list leaves none.
    if (change == AG_STATIC_REPLACE)
        eraseNPort(state.staticNPort, nPort);
    for (const int fPort : fPorts) {
        // Removes a dynamic mapping to the same N-port, which checkMapping lets through, so that
        // the F-port is not listed twice. The preferred N-port goes as well, because
        // checkPreferred does not allow one for a static F-port.
        unmap(state, fPort);
        state.preferredNPort.erase(fPort);
        state.staticNPort[fPort] = nPort;
    }
    return 0;
}

// Returns 0 or the first reason against the preference. The primary N-port must be known before
// the groups are compared, as its group decides which N-ports can be preferred. A group that
// balances its load takes no preferences.
int checkPreferred(int nPort, int fPort)
{
    const int primary = configuredNPort(fPort);
    if (gateway().staticNPort.contains(fPort))
        return AG_PREFERRED_OF_STATIC;
    if (primary == AG_NO_PORT)
        return AG_PREFERRED_WITHOUT_PRIMARY;
    if (primary == nPort)
        return AG_PREFERRED_IS_PRIMARY;
    if (groupOfNPort(primary) != groupOfNPort(nPort))
        return AG_PREFERRED_IN_OTHER_GROUP;
    return gateway().groups.at(groupOfNPort(nPort)).modes & AG_LOAD_BALANCING ? AG_PREFERRED_WHILE_BALANCING : 0;
}

// The member pointer selects the flag, so one body serves failover, failback and unreliable. A
// port that is not an N-port here reads as 0, whereas changeSetting reports an error for it.
int readSetting(const Call& call, int nPort, bool NPortSettings::*setting)
{
    return call.fails ? call.code : isGatewayNPort(nPort) && gateway().nPorts[nPort].*setting;
}

int changeSetting(const Call& call, int nPort, bool NPortSettings::*setting, int enable)
{
    if (call.fails)
        return call.code;
    if (!isGatewayNPort(nPort))
        return AG_NOT_AN_N_PORT;
    gateway().nPorts[nPort].*setting = enable != 0;
    return 0;
}

// Describes the switch that the N-port is connected to. Its domain is in the port's address, which it has assigned.
void describeAttachment(AgNPortInfo& info)
{
    // An offline port gets an empty record, so that nothing of a former peer is reported.
    const PortRecord record = info.online ? model().records.ports[info.port] : PortRecord{};
    // The address holds the domain above bit 16 and the port in bits 8 to 15: 0x010a00 gives
    // domain 1, port 10 and the name "edge1".
    const int domain = record.address >> 16;
    info.attachedPort = record.address >> 8 & 0xff;
    memcpy(info.attachedPortWwn, record.peer.portWwn, sizeof info.attachedPortWwn);
    memcpy(info.fabricName, record.peer.nodeWwn, sizeof info.fabricName);
    snprintf(info.attachedSwitchName, sizeof info.attachedSwitchName, "edge%d", domain);
    snprintf(info.attachedSwitchAddress, sizeof info.attachedSwitchAddress, "198.51.100.%d", domain);
}

// ag_errto_string looks codes up here; a code without a row gets a general text that contains its
// number.
constexpr mox::Word<> texts[] = {
    {"F_Port is statically mapped to the N_Port", AG_STATICALLY_MAPPED},
    {"Port group to change does not exist", AG_EDIT_OF_NO_GROUP},
    {"N_Ports cannot be added to the port group", AG_EDIT_REFUSED},
    {"Preferred N_Port cannot be the primary N_Port", AG_PREFERRED_IS_PRIMARY},
    {"F_Port has no primary N_Port", AG_PREFERRED_WITHOUT_PRIMARY},
    {"Primary and preferred N_Port are in different port groups", AG_PREFERRED_IN_OTHER_GROUP},
    {"Preferred N_Ports and load balancing exclude each other", AG_PREFERRED_WHILE_BALANCING},
    {"Not allowed for the default port group", AG_DEFAULT_GROUP},
    {"Port grouping policy is not enabled", AG_GROUPING_DISABLED},
    {"Port group does not exist", AG_NO_SUCH_GROUP},
    {"Invalid port group ID", AG_INVALID_GROUP_ID},
    {"F_Port is not mapped to the N_Port", AG_NOT_MAPPED},
    {"F_Port is mapped to another N_Port", AG_MAPPED_ELSEWHERE},
    {"Mapping of the F_Port is static", AG_UNMAPPING_STATIC},
    {"Port group exists already", AG_GROUP_EXISTS},
    {"Invalid port list", AG_INVALID_PORT_LIST},
    {"Load balancing is not enabled for the port group", AG_NOT_BALANCING},
    {"F_Port is mapped already", AG_ALREADY_MAPPED},
    {"Port is not an F_Port", AG_NOT_AN_F_PORT},
    {"Port configuration cannot be read", AG_NO_PORT_CONFIGURATION},
    {"Port is not an N_Port", AG_NOT_AN_N_PORT},
    {"N_Port belongs to a port group already", AG_N_PORT_GROUPED},
    {"Port does not belong to the port group", AG_NOT_IN_GROUP},
    {"Port group of the N_Port cannot be read", AG_GROUP_UNKNOWN},
    {"N_Port is trunked", AG_N_PORT_TRUNKED},
    {"Auto policy is not enabled", AG_BALANCING_NOT_APPLICABLE},
    {"Statically mapped F_Port cannot have a preferred N_Port", AG_PREFERRED_OF_STATIC},
    {"Too many N_Ports", AG_TOO_MANY_N_PORTS},
    {"F_Port belongs to a port group already", AG_F_PORT_GROUPED},
    {"No F_Ports are mapped to the N_Port", AG_NOTHING_MAPPED},
    {"N_Port configuration cannot be read", AG_NO_N_PORT_CONFIGURATION},
    {"A new port group needs N_Ports", AG_N_PORTS_MISSING},
    {"Port group exists and has a name", AG_NAME_OF_EXISTING_GROUP},
    {"Port group exists and has its modes", AG_MODE_OF_EXISTING_GROUP},
    {"Name and N_Ports of the default port group cannot be changed", AG_DEFAULT_GROUP_FIXED},
};

} // namespace

// Without a current switch the state of the model itself is used, so callers always get a
// reference and need no null test.
AccessGateway& tarix::gateway()
{
    return currentSwitch() ? currentSwitch()->part<AccessGateway>() : model().part<AccessGateway>();
}

// Only the existence of the file counts, not its content. Each logical switch has its own: for
// number 2 it is ag_platform.2.
bool tarix::isGateway()
{
    return access(path("/etc/tarix/ag_platform." + std::to_string(environment().logicalSwitch)).c_str(), F_OK) == 0;
}

// Both bits must be set. A port with only one of them is still an F-port for isGatewayFPort.
bool tarix::isGatewayNPort(int port)
{
    return isHere(port) && (model().ports.at(port).configuration[0] & nPortBits) == nPortBits;
}

bool tarix::isGatewayFPort(int port)
{
    return isHere(port) && !isGatewayNPort(port);
}

// Gives the ports and their devices addresses of this switch or, in a gateway, of the switches behind the N-ports.
// There an N-port has the address of the port at its other end, and the devices of its F-ports have the next ones.
static void readdress(bool inGateway)
{
    // Counts on over all ports, because F-ports that share an N-port must not give their devices
    // the same address.
    int alpa = 1;
    for (const auto& [port, unused] : model().ports) {
        PortRecord& record = model().records.ports[port];
        // Address 0 means that the port has none, and it stays so.
        if (!isHere(port) || record.address == 0)
            continue;
        // The address within this switch: domain 1 and area 0x0a give 0x010a00. An F-port without
        // an N-port keeps it even in a gateway.
        record.address = currentDomain() << 16 | record.area << 8;
        const int nPort = isGatewayNPort(port) ? port : configuredNPort(port);
        if (inGateway && nPort != AG_NO_PORT) {
            const PeerRecord& peer = model().records.ports[nPort].peer;
            // The last byte of the peer's node WWN serves as the domain. With 2 there and peer
            // port 5, the N-port gets 0x020500. An F-port behind it with two devices gets 0x020501
            // and its devices 0x020501 and 0x020502; the next F-port goes on at 0x020503.
            record.address = peer.nodeWwn[7] << 16 | portNumberIn(peer.portWwn) << 8 | (nPort == port ? 0 : alpa);
        }
        uint32_t address = record.address;
        for (Device& device : currentSwitch()->part<Fabric>().devices)
            if (device.port == port) {
                // The first device has the address of the port itself, and the others count up
                // from it.
                device.portId = address++;
                ++alpa;
            }
    }
}

// Turns the E-ports of the current switch into N-ports or back by setting or clearing both bits.
// Switching back leaves the mappings in place, so a later switch to N-ports finds them again.
void tarix::useLinksAsNPorts(bool use)
{
    std::vector<int> nPorts;
    for (auto& [port, settings] : model().ports) {
        if (!isHere(port) || !(model().records.ports[port].kind & PortRecord::E_PORT))
            continue;
        uint32_t& bits = settings.configuration[0];
        bits = use ? bits | nPortBits : bits & ~nPortBits;
        nPorts.push_back(port);
    }
    auto& map = gateway().nPortMap;
    // Only an empty map gets the default distribution, which keeps mappings made earlier.
    if (use && !nPorts.empty() && map.empty()) {
        size_t next = 0;
        for (const auto& [port, unused] : model().ports)
            if (isGatewayFPort(port)) {
                // Deals the F-ports out in turn: with N-ports 20 and 21, F-ports visited as 0, 1,
                // 2 go to 20, 21, 20. The bits are already set at this point, so the new N-ports
                // are not taken for F-ports.
                map[nPorts[next++ % nPorts.size()]].push_back(port);
                gateway().groups.at(0).fPorts.insert(port);
            }
    }
    // Must come last, since the new addresses depend on both the N-port bits and the mappings.
    readdress(use);
}

// Searches the dynamic lists, then the static map, and returns AG_NO_PORT if neither has the
// F-port. Link state plays no part here; currentNPort adds it.
int tarix::configuredNPort(int fPort)
{
    for (const auto& [nPort, fPorts] : gateway().nPortMap)
        if (std::ranges::count(fPorts, fPort))
            return nPort;
    return nPortIn(gateway().staticNPort, fPort);
}

int tarix::currentNPort(int fPort)
{
    const int primary = configuredNPort(fPort);
    if (!isOnline(fPort) || primary == AG_NO_PORT)
        return AG_NO_PORT;
    if (isOnline(primary))
        return primary;
    // A static F-port stays with its N-port, so it has none while that is offline. The same holds
    // when the primary N-port has failover switched off.
    if (gateway().staticNPort.contains(fPort) || !gateway().nPorts[primary].failover)
        return AG_NO_PORT;
    // A preferred N-port is the sole substitute. If 20 is the primary and 21 the preferred one and
    // both are offline, the result is AG_NO_PORT even when 22 of the same group is online.
    if (const int preferred = nPortIn(gateway().preferredNPort, fPort); preferred != AG_NO_PORT)
        return isOnline(preferred) ? preferred : AG_NO_PORT;
    // Without a preference, the first online N-port in the primary's group takes over.
    for (const auto& [port, unused] : model().ports)
        if (isGatewayNPort(port) && isOnline(port) && groupOfNPort(port) == groupOfNPort(primary))
            return port;
    return AG_NO_PORT;
}

// A full list drops further ports without telling the caller, so the count stays within
// AG_PORT_LIMIT.
void tarix::append(AgPortList& list, int port)
{
    if (list.count < AG_PORT_LIMIT)
        list.ports[list.count++] = port;
}

void ag_errto_string(int, int code, char* text, int size)
{
    const Call call(__func__);
    // snprintf cuts either text to the size of the caller's buffer.
    if (const char* known = mox::wordOfValue(texts, code))
        snprintf(text, size, "%s", known);
    else
        snprintf(text, size, "The Access Gateway service refused the change (%d)", code);
}

int get_max_fi_port()
{
    const Call call(__func__);
    return call.code;
}

int agd_get_port_type(int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // An N-port is reported as such even when offline, because its role comes from its
    // configuration.
    if (isGatewayNPort(port))
        return AG_N_PORT;
    // Under the auto policy the role of an offline port is still open, so it is reported as
    // AG_OFFLINE_PORT, as is a port of another switch.
    const bool isUndecided = gateway().policies.contains(AG_AUTO_POLICY) && !isOnline(port);
    return isHere(port) && !isUndecided ? AG_F_PORT : AG_OFFLINE_PORT;
}

int agd_is_nport(int port)
{
    const Call call(__func__);
    return call.fails ? call.code : isGatewayNPort(port);
}

AgNPortInfo* agd_get_nport_info(int port)
{
    const Call call(__func__);
    if (call.fails || !isGatewayNPort(port))
        return nullptr;
    AgPortList lists[3];
    // Has to precede the first append: the ports that append writes through the lists are the ones
    // that the block points to in the end.
    auto* info = newBlockWithPorts<AgNPortInfo>(lists);
    auto& [current, configured, fixed] = lists;
    for (const auto& [fPort, unused] : model().ports) {
        if (configuredNPort(fPort) == port)
            append(gateway().staticNPort.contains(fPort) ? fixed : configured, fPort);
        // Tested apart from the configuration, because after a failover an F-port is current on
        // one N-port and configured on another. A port may thus appear in two of the lists.
        if (currentNPort(fPort) == port)
            append(current, fPort);
    }
    info->port = port;
    info->address = model().records.ports[port].address;
    info->online = isOnline(port);
    info->currentFPorts = current.ports;
    info->currentFPortCount = current.count;
    info->configuredFPorts = configured.ports;
    info->configuredFPortCount = configured.count;
    info->staticFPorts = fixed.ports;
    info->staticFPortCount = fixed.count;
    describeAttachment(*info);
    return info;
}

AgFPortInfo* agd_get_fport_info(int port)
{
    const Call call(__func__);
    if (call.fails || !isGatewayFPort(port))
        return nullptr;
    auto* info = newBlock<AgFPortInfo, AgFPortInfo::NPorts>(1);
    // The N-ports lie directly behind the record in the same block.
    info->nPorts = reinterpret_cast<AgFPortInfo::NPorts*>(info + 1);
    info->nPorts->current = currentNPort(port);
    info->nPorts->preferred = nPortIn(gateway().preferredNPort, port);
    info->nPorts->configured = configuredNPort(port);
    info->isStatic = gateway().staticNPort.contains(port);
    // Here online means that the F-port has a usable N-port. The address depends on the link
    // alone, so a port can have an address and still not be online.
    info->online = info->nPorts->current != AG_NO_PORT;
    info->loginExceeded = 0;
    info->address = isOnline(port) ? model().records.ports[port].address : 0;
    return info;
}

int aglib_get_nport_master(int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return isGatewayNPort(port) && model().ports.at(port).trunkMaster >= 0 ? model().ports.at(port).trunkMaster
                                                                           : AG_NO_PORT;
}

int agd_portcfgnport(int port, int enable)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto found = model().ports.find(port);
    if (found == model().ports.end())
        return AG_FAILED;
    uint32_t& settings = found->second.configuration[0];
    // Only both bits together count as enabled, so disabling a port that has just one of them
    // returns AG_UNCHANGED and leaves that bit set.
    if (((settings & nPortBits) == nPortBits) == bool(enable))
        return AG_UNCHANGED;
    settings = enable ? settings | nPortBits : settings & ~nPortBits;
    // The mappings describe the old role of the port and would be wrong for the new one.
    forget(gateway(), port);
    return 0;
}

int agd_get_nport_failover(int nPort)
{
    // The Call is made here rather than in readSetting so that __func__ gives the name of the
    // library function.
    return readSetting(Call(__func__), nPort, &NPortSettings::failover);
}

int agd_get_nport_failback(int nPort)
{
    return readSetting(Call(__func__), nPort, &NPortSettings::failback);
}

int agd_get_unreliable(int nPort)
{
    return readSetting(Call(__func__), nPort, &NPortSettings::unreliable);
}

int agd_portcfgnportfailover(int nPort, int enable)
{
    return changeSetting(Call(__func__), nPort, &NPortSettings::failover, enable);
}

int agd_portcfgnportfailback(int nPort, int enable)
{
    return changeSetting(Call(__func__), nPort, &NPortSettings::failback, enable);
}

int aglib_reliability_counter_show()
{
    const Call call(__func__);
    return call.fails ? call.code : gateway().reliabilityCounter;
}

int aglib_reliability_counter(int value)
{
    const Call call(__func__);
    if (!call.fails)
        gateway().reliabilityCounter = value;
    return call.code;
}

int agd_is_port_mapped(int fPort)
{
    const Call call(__func__);
    return call.fails ? call.code : configuredNPort(fPort) != AG_NO_PORT;
}

int agd_get_staticfport_config(int fPort)
{
    const Call call(__func__);
    return call.fails ? call.code : gateway().staticNPort.contains(fPort);
}

int agd_is_sfportsconfigured()
{
    const Call call(__func__);
    return call.fails ? call.code : !gateway().staticNPort.empty();
}

int agd_portcfgnporttopo(int nPort, const uint8_t* fPorts, int count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!currentSwitch())
        return AG_FAILED;
    if (const int code = checkMapping(nPort, portsOf(fPorts, count)))
        return code;
    AccessGateway& state = gateway();
    // The list given replaces the old one. If 20 had 0 and 1 and the call names 1 and 2, then 20
    // has 1 and 2, and 0 is left without an N-port.
    state.nPortMap[nPort].clear();
    for (const int fPort : portsOf(fPorts, count)) {
        // Drops a static mapping, which thereby becomes dynamic, and keeps a port that is named
        // twice from being listed twice.
        unmap(state, fPort);
        state.nPortMap[nPort].push_back(fPort);
        // A preferred N-port must differ from the primary one, as checkPreferred demands.
        if (nPortIn(state.preferredNPort, fPort) == nPort)
            state.preferredNPort.erase(fPort);
    }
    return 0;
}

int agd_mapdel(int nPort, const uint8_t* fPorts, int count, int* refusedPort)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Checks all F-ports before the second loop removes any. On a refusal refusedPort names the
    // port at fault; after success it just holds the last one.
    for (const int fPort : portsOf(fPorts, count)) {
        *refusedPort = fPort;
        if (const int mapped = configuredNPort(fPort); mapped != nPort)
            return mapped == AG_NO_PORT ? AG_NOT_MAPPED : AG_MAPPED_ELSEWHERE;
        if (gateway().staticNPort.contains(fPort))
            return AG_UNMAPPING_STATIC;
    }
    for (const int fPort : portsOf(fPorts, count))
        unmap(gateway(), fPort);
    return 0;
}

int ag_apply_static_fport_to_nport_config(int nPort, const uint8_t* fPorts, int count, int change)
{
    const Call call(__func__);
    return call.fails ? call.code : changeStatic(nPort, portsOf(fPorts, count), change);
}

int agd_staticportcfgnporttopo(int nPort, const uint8_t* fPorts, int count, int change)
{
    const Call call(__func__);
    // Removal with an empty list means all static F-ports of the N-port. It becomes a replacement
    // by nothing, since changeStatic would find nothing to remove in an empty list.
    // ag_apply_static_fport_to_nport_config passes the change on as it is.
    const bool removesAll = change == AG_STATIC_REMOVE && count == 0;
    return call.fails ? call.code
                      : changeStatic(nPort, portsOf(fPorts, count), removesAll ? AG_STATIC_REPLACE : change);
}

int aglib_getprefnport(int nPort, AgPortList* fPorts)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    fPorts->count = 0;
    for (const auto& [fPort, preferred] : gateway().preferredNPort)
        if (preferred == nPort)
            append(*fPorts, fPort);
    return 0;
}

int aglib_setprefnport(int nPort, const uint8_t* fPorts, int count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (const int fPort : portsOf(fPorts, count))
        if (const int code = checkPreferred(nPort, fPort))
            return code;
    for (const int fPort : portsOf(fPorts, count))
        gateway().preferredNPort[fPort] = nPort;
    return 0;
}

int aglib_delprefnport(int nPort, const uint8_t* fPorts, int count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Each F-port must have this very N-port as its preferred one, else nothing is erased.
    for (const int fPort : portsOf(fPorts, count))
        if (nPortIn(gateway().preferredNPort, fPort) != nPort)
            return AG_NOT_MAPPED;
    for (const int fPort : portsOf(fPorts, count))
        gateway().preferredNPort.erase(fPort);
    return 0;
}
