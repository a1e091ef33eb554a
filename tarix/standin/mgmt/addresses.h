// The management network: parts of the model.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "tarix/dns.h"
#include "tarix/ipadm.h"
#include "tarix/standin/used_memory.h"

namespace tarix {

inline ipAdmLocalAddrId localId(ipAdmInterface interface, int logicalSwitch, int ownerKind, int owner, int family)
{
    auto id = usedMemory<ipAdmLocalAddrId>();
    id.interface = interface;
    id.logicalSwitch = logicalSwitch;
    id.ownerKind = ownerKind;
    id.owner = owner;
    id.family = family;
    return id;
}

inline ipAdmGwAddrId gatewayId(int ownerKind, int owner, int family)
{
    auto id = usedMemory<ipAdmGwAddrId>();
    id.ownerKind = ownerKind;
    id.owner = owner;
    id.family = family;
    return id;
}

struct ManagementAddresses {
    struct Local {
        ipAdmLocalAddrId id;
        sockaddr_storage address;
        uint8_t prefix;
        uint32_t flags;
    };
    struct Gateway {
        ipAdmGwAddrId id;
        sockaddr_storage address;
        uint32_t flags;
    };
    std::vector<Local> local;
    std::vector<Gateway> gateways;
    uint32_t flags = 0; // ipAdmAddrTable::Flag
};

// The Ethernet interfaces of the control processors; ethif keeps their link modes in files.
struct ManagementInterfaces {
    std::set<std::pair<bool, std::string>> withoutLldp; // whether it is on the standby processor, and its name
};

struct NameService {
    std::optional<NameServers> servers;
};

void addIpfcAddress(int logicalSwitch); // adds an empty slot for its address

} // namespace tarix
