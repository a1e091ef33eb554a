// The fabric around a logical switch: its other switches, devices and Admin Domains.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "tarix/fabric_switches.h"
#include "tarix/name_server.h"
#include "tarix/standin/model.h"

namespace tarix {

// Another switch of the fabric.
struct RemoteSwitch {
    Wwn wwn;
    std::string name;
    bool reachable = true;
    std::map<int, std::string> capabilities; // indexed by item, such as ESS_FIRMWARE

    // Answers request documents. If it is not set, the switch does not answer.
    std::function<std::string(uint16_t opcode, const Wwn& target, const std::string& document)> answer;

    Wwn chassisWwn{};
    std::string chassisName;
    int model = 0;
    int revision = 0;
    SwitchAddresses addresses{};
    int behind = 0;                       // the domain through which it is reached, if it has no link to this switch
    bool translates = false;              // a translate domain of this switch's router
    std::optional<std::string> portReply; // for tests: replaces every answer about its ports
};

// A device that is logged in, here or at another switch.
struct Device {
    uint32_t portId;
    Wwn portWwn;
    Wwn nodeWwn;
    std::string symbolicName;
    int port = -1; // its user port on this switch, or -1
    std::string nodeSymbolicName;
    uint8_t type = NS_PHYSICAL | NS_INITIATOR;
    uint32_t flags = nsEntryInternal::LSAN_KNOWN;
    std::optional<Wwn> permanentWwn; // for an NPIV login: the WWN of the port that it shares

    // For a device without a user port here: it is logged in to another switch, or built into a blade of this one.
    bool remote = false;
    Wwn fabricPortWwn{};
    int slot = 0;
};

// What a host bus adapter has registered with the device management server. It is visible while the adapter's ports are
// logged in.
struct Hba {
    using Attributes = std::vector<std::pair<uint16_t, std::string>>; // type and bytes
    struct Port {
        Wwn wwn;
        std::optional<Attributes> attributes; // for tests: replaces what registeredAttributes returns
    };
    Wwn id; // the WWN of its first port
    Attributes attributes;
    std::vector<Port> ports;
    bool hasAgent = true; // an agent that answers requests for counters
};

struct AdminDomain {
    std::string name;
    bool active = true;
    std::vector<std::string> members; // switches by WWN or domain id, and ports as "domain,index"
    std::vector<std::string> devices; // port WWNs

    bool operator==(const AdminDomain&) const = default;
};

struct PrincipalSelection {
    bool enabled = false;
    int priority = 1;
};

// Part of a logical switch.
struct Fabric {
    std::map<int, RemoteSwitch> switches; // indexed by domain
    std::vector<Device> devices;          // isLoggedIn tells which are logged in
    std::vector<Hba> hbas;
    std::optional<std::string> fdmiDump; // for tests: replaces every dump of the adapters
    std::set<int> nonRoutingDomains;     // this and the next: domains that are restricted
    std::set<int> logicalIslRestrictedDomains;
    bool platformService = false; // of the management server
    PrincipalSelection principalSelection;
    std::map<int, AdminDomain> definedDomains; // indexed by number
    std::map<int, AdminDomain> effectiveDomains;
};

// The fabric and the domain of the current logical switch. Without such a switch they are empty and -1.
const Fabric& currentFabric();
int currentDomain();
const RemoteSwitch* findDomain(int domain); // NULL also for this switch's own domain

// Whether the name server knows a device: its port is online, or its switch can be reached.
bool isLoggedIn(const Device&);
const Device* findDevice(const uint8_t portWwn[8]); // NULL when it is not logged in
const Device* findDevice(uint32_t portId);
int portIndexOf(const Device&); // its port's index on its own switch
Wwn fabricPortOf(const Device&);
Hba::Attributes registeredAttributes(const Device&); // of its adapter's port

// The online ports with a direct link to a switch, including all ports of a trunk.
std::vector<int> portsTo(const RemoteSwitch&);

Wwn wwnAt(const uint8_t bytes[8]);

} // namespace tarix
