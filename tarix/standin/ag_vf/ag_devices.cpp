// The devices behind an Access Gateway, and the gateways of a fabric.
#include <algorithm>
#include <cstdio>
#include <cstring>

#include "platform/text/words.h"
#include "tarix/msag.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/ports/configure.h"

using namespace tarix;

namespace {

// Answers questions about the devices behind a gateway's F-ports, keeps their access lists and WWN
// mappings, and packs the list of a fabric's gateways. The devices come from the current switch's
// Fabric part and the settings from gateway(). The lookups by WWN or address find a device only
// while its F-port has a current N-port; nPortOf then lets the device's own mapping take
// precedence over that port. msag_get_gaginfo builds its result as bytes first and copies them
// behind a header when their size is known.
constexpr uint32_t keep = 0xfffffffe; // in a change: keep this field
// Marks a mapping for removal; aglib_wwn_set_mapping looks for it in currentNPort only.
constexpr uint32_t erase = 0xfffffffd;

// Empty without a current switch, so that loops over it need no test of their own.
std::span<const Device> devices()
{
    return currentSwitch() ? currentSwitch()->part<Fabric>().devices : std::span<const Device>();
}

// Returns the first device that passes the test and whose F-port has a current N-port, else null.
// The pointer leads into the switch's own device list and must not be kept beyond a change of that
// list.
template <class Test>
const Device* findLoggedIn(Test test)
{
    const auto all = devices();
    const auto found = std::ranges::find_if(
        all, [&](const Device& device) { return test(device) && currentNPort(device.port) != AG_NO_PORT; });
    return found == all.end() ? nullptr : &*found;
}

const Device* deviceNamed(const uint8_t wwn[8])
{
    return findLoggedIn([name = wwnAt(wwn)](const Device& device) { return device.portWwn == name; });
}

// A device uses the N-ports of its own rule while one of them is online, else that of its F-port.
int nPortOf(const Device& device)
{
    const auto found = gateway().wwnMappings.find(device.portWwn);
    if (found != gateway().wwnMappings.end() && found->second.ruleEnabled) {
        const AgWwnMapping& rule = found->second;
        // The failover N-port is tried second, and only if enabled; AG_WWN_NOT_SET takes its place
        // otherwise and is no N-port. With 20 offline and 21 as enabled failover, the result is
        // 21. If 21 is offline too, the device follows its F-port.
        for (const uint32_t nPort : {rule.nPort, rule.failoverEnabled ? rule.failoverNPort : AG_WWN_NOT_SET})
            if (isGatewayNPort(nPort) && ports::isOnline(nPort))
                return nPort;
    }
    return currentNPort(device.port);
}

// The common frame of aglib_adsset, aglib_adsadd and aglib_adsdel, which differ only in the change
// they pass. It goes port by port and stops at the first that is not an F-port, named in
// refusedPort; the ports before it keep their change.
template <class Change>
int changeAllowed(const Call& call, const int* fPorts, int count, int* refusedPort, Change change)
{
    if (call.fails)
        return call.code;
    if (!gateway().policies.contains(AG_ADS_POLICY))
        return AG_FAILED;
    for (const int port : std::span(fPorts, count)) {
        *refusedPort = port;
        if (!isGatewayFPort(port))
            return AG_NOT_AN_F_PORT;
        AllowedDevices& allowed = gateway().allowed[port];
        change(allowed);
        // A port that admits listed devices only, with none listed, admits nobody, and its mode
        // says so. This happens when the last WWN is deleted or an empty list is set.
        if (allowed.mode == AG_ALLOW_LISTED && allowed.wwns.empty())
            allowed.mode = AG_ALLOW_NONE;
    }
    return 0;
}

void allow(AllowedDevices& allowed, const uint8_t (*wwns)[8], int count)
{
    // Looks at the growing list each time, so a WWN given twice is also added once.
    for (int i = 0; i < count; i++)
        if (!std::ranges::count(allowed.wwns, wwnAt(wwns[i])))
            allowed.wwns.push_back(wwnAt(wwns[i]));
}

// Judges the mapping as it would be stored, after the merge in aglib_wwn_set_mapping, so a new
// field can clash with an old one.
int checkMapping(const AgWwnMapping& mapping)
{
    if (gateway().policies.contains(AG_AUTO_POLICY))
        return AG_WWN_AUTO_POLICY;
    for (const uint32_t port : {mapping.nPort, mapping.failoverNPort})
        if (port != AG_WWN_NOT_SET && !isGatewayNPort(port))
            return AG_WWN_NOT_AN_N_PORT;
    // Two N-ports that are both unset do not count as the same.
    if (mapping.nPort != AG_WWN_NOT_SET && mapping.nPort == mapping.failoverNPort)
        return AG_WWN_SAME_N_PORT;
    return mapping.portGroup == AG_WWN_NOT_SET || gateway().groups.contains(mapping.portGroup) ? AG_WWN_OK
                                                                                               : AG_WWN_NO_SUCH_GROUP;
}

// The lists that stand behind the record of a gateway. Each grows as bytes.
struct Lists {
    std::string nPortAddresses;
    std::string fPortEntries;
    std::string edges;
};

void append(std::string& list, const auto& entry)
{
    // Copies the entry's memory as it is, so an entry must not own memory through pointers.
    list.append(reinterpret_cast<const char*>(&entry), sizeof entry);
}

void listLogins(MsGateway& record, Lists& lists, const KnownGateway& known)
{
    record.nPorts = record.fPorts = 0;
    for (const Device& device : devices()) {
        if (!std::ranges::count(known.attachedAt, device.port))
            continue;
        // The login with the port's own address is the gateway's N-port; the others at that port
        // are devices behind it. At a port with address 0x010500, device 0x010500 is the N-port
        // and 0x010501 an F-port entry.
        if (device.portId == model().records.ports[device.port].address) {
            append(lists.nPortAddresses, device.portId);
            ++record.nPorts;
        } else {
            // fPorts serves as the entry's number, from 0, and after the increment as the count so
            // far.
            MsGatewayFPort entry{device.portId, record.fPorts++, {}};
            std::ranges::copy(device.portWwn, entry.portWwn);
            append(lists.fPortEntries, entry);
        }
    }
    record.nPortAddressCount = record.nPorts;
    record.fPortEntryCount = record.fPorts;
}

void listEdges(MsGateway& record, Lists& lists, const KnownGateway& known, std::span<const KnownGateway> all)
{
    record.edgeCount = 0;
    for (const KnownGateway& other : all) {
        if (!std::ranges::count(known.behind, other.wwn))
            continue;
        auto edge = usedMemory<MsGatewayEdge>();
        snprintf(edge.name, sizeof edge.name, "%s", other.name.c_str());
        std::ranges::copy(other.wwn, edge.wwn);
        edge.linksSize = 1;
        // The edge count is also the running number in the text: the first edge has "0:16", the
        // second "1:16".
        snprintf(edge.links, sizeof edge.links, "%d:16", record.edgeCount++);
        append(lists.edges, edge);
    }
}

void appendGateway(std::string& block, const KnownGateway& known, std::span<const KnownGateway> all)
{
    auto record = usedMemory<MsGateway>();
    snprintf(record.name, sizeof record.name, "%s", known.name.c_str());
    std::ranges::copy(known.wwn, record.wwn);
    record.hasIpv4 = !known.ipv4.empty();
    if (record.hasIpv4)
        snprintf(record.ipv4, sizeof record.ipv4, "%s", known.ipv4.c_str());
    record.hasIpv6 = !known.ipv6.empty();
    if (record.hasIpv6)
        snprintf(record.ipv6, sizeof record.ipv6, "%s", known.ipv6.c_str());
    strcpy(record.firmware, "v9.1.0");
    record.switchType = 0;
    record.ports = 24;
    // A gateway is local if it is attached to at least one port; the logins are gathered from
    // those same ports.
    record.connectivity = known.attachedAt.empty() ? MsGateway::REMOTE : MsGateway::LOCAL;
    record.isEdge = known.edge;
    Lists lists;
    listLogins(record, lists, known);
    listEdges(record, lists, known, all);
    int32_t offset = sizeof record;
    // Returns where the list begins, counted from the start of the record, and moves the offset
    // past it. Behind a record of S bytes, lists of 12, 40 and 0 bytes begin at S, S + 12 and S +
    // 52, the last flagged as absent. The calls must follow the order in which the lists are
    // appended below.
    const auto place = [&](const std::string& list) {
        return MsGateway::List{std::exchange(offset, offset + int32_t(list.size())), !list.empty()};
    };
    record.nPortAddresses = place(lists.nPortAddresses);
    record.fPortEntries = place(lists.fPortEntries);
    record.edges = place(lists.edges);
    append(block, record);
    block += lists.nPortAddresses + lists.fPortEntries + lists.edges;
    // The gap grows with the number of edges and is in none of the offsets; the next record begins
    // only after it.
    block.append(record.edgeCount * msGatewayEdgeGap, '\xa5');
}

} // namespace

AgDevices* agd_get_fport_wwninfo(int fPort)
{
    const Call call(__func__);
    // A switch that has just become a gateway has no mappings yet, but still has its devices.
    const bool unmapped = gateway().nPortMap.empty() && isGatewayFPort(fPort) && ports::isOnline(fPort);
    if (call.fails || !isGateway() || (currentNPort(fPort) == AG_NO_PORT && !unmapped))
        return nullptr;
    // Counts with the same condition as the loop below, so the block holds exactly the devices
    // copied. An F-port without devices gives an empty list, unlike the null above.
    auto* list = newBlock<AgDevices, AgDevice>(std::ranges::count(devices(), fPort, &Device::port));
    list->count = 0;
    for (const Device& device : devices())
        if (device.port == fPort)
            std::ranges::copy(device.portWwn, list->devices[list->count++].portWwn);
    return list;
}

int aglib_agdGetPidBywwn(const uint8_t wwn[8])
{
    const Call call(__func__);
    const Device* device = deviceNamed(wwn);
    return call.fails ? call.code : device ? int(device->portId) : -1;
}

int aglib_agdGetPortByPid(int address)
{
    const Call call(__func__);
    const Device* device = findLoggedIn([&](const Device& one) { return int(one.portId) == address; });
    return call.fails ? call.code : device ? device->port : -1;
}

int aglib_getdevicenport(const uint8_t wwn[8])
{
    const Call call(__func__);
    const Device* device = deviceNamed(wwn);
    return call.fails ? call.code : device ? nPortOf(*device) : -1;
}

int aglib_pwwn_alpa_map_mox(const int* fPort, uint8_t (**wwns)[8], int32_t** alpas, int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Both arrays run in step: alpas[i] belongs to wwns[i]. They are separate calloc blocks that
    // pass to the caller, with one spare element so that an empty table does not ask for zero
    // bytes.
    const auto& table = gateway().alpas[*fPort];
    *wwns = static_cast<uint8_t(*)[8]>(calloc(table.size() + 1, sizeof **wwns));
    *alpas = static_cast<int32_t*>(calloc(table.size() + 1, sizeof **alpas));
    *count = 0;
    for (const auto& [wwn, alpa] : table) {
        std::ranges::copy(wwn, (*wwns)[*count]);
        (*alpas)[(*count)++] = alpa;
    }
    return 0;
}

int aglib_clearPersistentTable(int fPort)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Comes before the check of the role, so the table of a port that is no longer an F-port goes
    // too, though the result is an error.
    gateway().alpas.erase(fPort);
    return isGatewayFPort(fPort) ? 0 : AG_NOT_AN_F_PORT;
}

int aglib_getadsinfo(int fPort, AgAllowedDevices** record)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const AllowedDevices& allowed = gateway().allowed[fPort];
    AgAllowedDevices& info = *(*record = newBlock<AgAllowedDevices, Wwn>(allowed.wwns.size()));
    info.mode = allowed.mode;
    info.count = 0;
    // The WWNs lie behind the record in the same block, so they live exactly as long as it does.
    info.wwns = reinterpret_cast<uint8_t(*)[8]>(&info + 1);
    for (const Wwn& wwn : allowed.wwns)
        std::ranges::copy(wwn, info.wwns[info.count++]);
    return 0;
}

int aglib_adsset(int mode, int, const uint8_t (*wwns)[8], int count, const int* fPorts, int ports, int* refusedPort)
{
    return changeAllowed(Call(__func__), fPorts, ports, refusedPort, [&](AllowedDevices& allowed) {
        // Discards the old list and mode before the new WWNs are added.
        allowed = {mode, {}};
        allow(allowed, wwns, count);
    });
}

int aglib_adsadd(int, const uint8_t (*wwns)[8], int count, const int* fPorts, int ports, int* refusedPort)
{
    return changeAllowed(Call(__func__), fPorts, ports, refusedPort, [&](AllowedDevices& allowed) {
        // Adding a WWN restricts the port to its list, whatever mode it had before.
        allowed.mode = AG_ALLOW_LISTED;
        allow(allowed, wwns, count);
    });
}

int aglib_adsdel(int, const uint8_t (*wwns)[8], int count, const int* fPorts, int ports, int* refusedPort)
{
    return changeAllowed(Call(__func__), fPorts, ports, refusedPort, [&](AllowedDevices& allowed) {
        for (int i = 0; i < count; i++)
            std::erase(allowed.wwns, wwnAt(wwns[i]));
    });
}

// The start of a new mapping: no N-ports, no group, and the three flags on.
const AgWwnMapping wwn_default_mapping = {{}, AG_WWN_NOT_SET, AG_WWN_NOT_SET, AG_WWN_NOT_SET, 1, 1, 1, AG_WWN_NOT_SET};
// A caller can copy this and fill in the WWN and the fields to change; the rest keep their stored
// values.
const AgWwnMapping wwn_blank_mapping = {{}, keep, keep, keep, keep, keep, keep, keep};
const AgWwnMapping wwn_erase_mapping = {{}, erase, erase, erase, erase, erase, erase, erase};

int aglib_wwn_get_mapping_list(int* count, AgWwnMapping** list)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *list = newBlock<AgWwnMapping, AgWwnMapping>(gateway().wwnMappings.size());
    *count = 0;
    for (const auto& [wwn, mapping] : gateway().wwnMappings) {
        // The current N-port is worked out at each query, since it changes with the links. A
        // device that is not logged in has AG_WWN_NOT_SET.
        const Device* device = deviceNamed(wwn.data());
        (*list)[*count] = mapping;
        (*list)[(*count)++].currentNPort = device ? nPortOf(*device) : int(AG_WWN_NOT_SET);
    }
    return AG_WWN_OK;
}

int aglib_wwn_set_mapping(const AgWwnMapping* given)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    auto& mappings = gateway().wwnMappings;
    const Wwn wwn = wwnAt(given->wwn);
    if (given->currentNPort == erase)
        return mappings.erase(wwn) ? AG_WWN_OK : AG_WWN_NO_MAPPING;

    // Works on a copy, so that a mapping refused by checkMapping leaves the stored one untouched.
    AgWwnMapping changed = mappings.contains(wwn) ? mappings.at(wwn) : wwn_default_mapping;
    std::ranges::copy(wwn, changed.wwn);
    using Mapping = AgWwnMapping;
    // Takes over the fields that are not marked keep. With 20 stored as N-port, a failover of 21
    // alone gives 20 and 21, while a failover of 20 is refused with AG_WWN_SAME_N_PORT.
    // currentNPort is left out because it is computed when read.
    for (const auto field : {&Mapping::nPort, &Mapping::failoverNPort, &Mapping::portGroup, &Mapping::failoverEnabled,
                             &Mapping::failbackEnabled, &Mapping::ruleEnabled})
        if (given->*field != keep)
            changed.*field = given->*field;
    const int code = checkMapping(changed);
    if (code == AG_WWN_OK)
        mappings[wwn] = changed;
    return code;
}

int aglib_wwn_rebalance_pg(int group)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return gateway().groups.contains(group) ? AG_WWN_OK : AG_WWN_NO_SUCH_GROUP;
}

const char* aglib_wwn_err_str(int code)
{
    const Call call(__func__);
    constexpr mox::Word<> texts[] = {
        {"Success", AG_WWN_OK},
        {"WWN has no mapping", AG_WWN_NO_MAPPING},
        {"Port is not an N_Port", AG_WWN_NOT_AN_N_PORT},
        {"Port group does not exist", AG_WWN_NO_SUCH_GROUP},
        {"N_Port and failover N_Port are the same", AG_WWN_SAME_N_PORT},
        {"Not allowed while the auto policy is enabled", AG_WWN_AUTO_POLICY},
    };
    return mox::wordOfValue(texts, code, "Operation failed");
}

int msag_get_gaginfo(MsGatewayList** list, int selector)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!currentSwitch())
        return -1;
    const auto& all = currentSwitch()->part<FabricGateways>().gateways;
    // The records follow directly behind the header, hence its own size as the second value.
    MsGatewayList head{0, sizeof head, 0};
    std::string gateways;
    for (const KnownGateway& known : all)
        if (known.edge == (selector == MS_EDGE_GATEWAYS)) {
            // Gets the unfiltered list, because the edges of a gateway are looked up there even if
            // the selector excludes them from the result.
            appendGateway(gateways, known, all);
            head.isPresent = ++head.count;
        }
    *list = newBlock<MsGatewayList>(gateways.size());
    **list = head;
    memcpy(*list + 1, gateways.data(), gateways.size());
    return 0;
}
