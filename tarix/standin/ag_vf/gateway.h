// The state of a switch in Access Gateway mode, and the gateways that a fabric knows.
#pragma once

#include <cstdlib>
#include <map>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "tarix/ag.h"
#include "tarix/standin/model.h"
#include "tarix/standin/used_memory.h"

namespace tarix {

struct NPortSettings {
    bool failover = true;
    bool failback = true;
    bool unreliable = false;
};

struct PortGroup {
    std::string name;
    uint32_t modes = 0;
    std::set<int> nPorts; // empty for group 0
    std::set<int> fPorts;
    std::set<int> balancedKinds; // AgPortKind: the kinds that are balanced automatically
};

struct AllowedDevices {
    int mode = AG_ALLOW_ALL;
    std::vector<Wwn> wwns;
};

// Part of a logical switch. A mapped F-port is either in nPortMap or in staticNPort.
struct AccessGateway {
    std::map<int, std::vector<uint8_t>> nPortMap; // the F-ports of each N-port
    std::map<int, int> staticNPort;               // indexed by F-port
    std::map<int, int> preferredNPort;
    std::map<int, NPortSettings> nPorts;
    std::map<int, PortGroup> groups = {{0, {.name = "pg0"}}};
    std::set<int> policies = {AG_PORT_GROUP_POLICY}; // the enabled ones
    int reliabilityCounter = 25;
    std::set<int> balancedKinds;             // AgPortKind: the kinds that are balanced automatically
    std::map<int, AllowedDevices> allowed;   // indexed by F-port
    std::map<int, std::map<Wwn, int>> alpas; // indexed by F-port
    std::map<Wwn, AgWwnMapping> wwnMappings;
};

// A gateway that is logged in to the fabric. Its devices are the other logins at its ports.
struct KnownGateway {
    std::string name;
    Wwn wwn;
    std::string ipv4;
    std::string ipv6;
    std::vector<int> attachedAt; // user ports of this switch
    bool edge = false;
    std::vector<Wwn> behind; // the edge gateways behind it
};

// Part of a logical switch.
struct FabricGateways {
    std::vector<KnownGateway> gateways;
};

// These use the current logical switch.
AccessGateway& gateway();
bool isGateway();
bool isGatewayNPort(int port);
bool isGatewayFPort(int port);
void useLinksAsNPorts(bool use); // turns the links to other switches into N-ports, and maps the other ports to them
int groupOfNPort(int port);
int configuredNPort(int fPort); // this and the next: AG_NO_PORT for none
int currentNPort(int fPort);

// A list is never NULL, also when it is empty.
inline std::span<const uint8_t> portsOf(const uint8_t* ports, int count)
{
    if (!ports)
        abort();
    return {ports, size_t(count)};
}

void append(AgPortList&, int port);

// Allocates a record in used memory, with space for items behind it.
template <class Record, class Item = char>
Record* newBlock(size_t items = 0)
{
    auto* record = static_cast<Record*>(malloc(sizeof(Record) + items * sizeof(Item)));
    *record = usedMemory<Record>();
    return record;
}

// The same with two or three lists of ports behind the record, which are still empty.
template <class Record>
Record* newBlockWithPorts(std::span<AgPortList> lists)
{
    auto* record = newBlock<Record>(lists.size() * AG_PORT_LIMIT);
    auto* ports = reinterpret_cast<uint8_t*>(record + 1);
    for (AgPortList& list : lists)
        list = {0, std::exchange(ports, ports + AG_PORT_LIMIT)};
    return record;
}

} // namespace tarix
