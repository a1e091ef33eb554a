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
    std::map<int, std::string> capabilities; // bytes of an answer, by item

    // Answers request documents; without one the switch does not answer.
    std::function<std::string(uint16_t opcode, const Wwn& target, const std::string& document)> answer;

    Wwn chassisWwn{};
    std::string chassisName;
    int model = 0;
    int revision = 0;
    SwitchAddresses addresses{};
    int behind = 0;                       // the domain that leads to it, when it has no link to this switch
    bool translates = false;              // a translate domain of this switch's router
    std::optional<std::string> portReply; // for tests: what it answers about its ports, whatever is asked
};

// A device that is logged in, here or at another switch.
struct Device {
    uint32_t portId;
    Wwn portWwn;
    Wwn nodeWwn;
    std::string symbolicName;
    int port = -1; // user port here
    std::string nodeSymbolicName;
    uint8_t type = NS_PHYSICAL | NS_INITIATOR;
    uint32_t flags = nsEntryInternal::LSAN_KNOWN;
    std::optional<Wwn> permanentWwn; // of an NPIV login: the port that it shares

    // Of a device without a user port: one of another switch, or one inside a blade of this one.
    bool remote = false;
    Wwn fabricPortWwn{};
    int slot = 0;
};

// What an adapter has registered with the device management server; it shows while its ports are logged in.
struct Hba {
    using Attributes = std::vector<std::pair<uint16_t, std::string>>; // type and bytes
    struct Port {
        Wwn wwn;
        Attributes attributes;
    };
    Wwn id; // the WWN of its first port
    Attributes attributes;
    std::vector<Port> ports;
    bool hasAgent = true; // that answers requests for counters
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
    std::map<int, RemoteSwitch> switches; // by domain
    std::vector<Device> devices;          // see isLoggedIn
    std::vector<Hba> hbas;
    std::optional<std::string> fdmiDump; // for tests: what every dump of the adapters holds
    std::set<int> nonRoutingDomains;     // kept out of the fabric by these restrictions
    std::set<int> logicalIslRestrictedDomains;
    bool platformService = false; // of the management server
    PrincipalSelection principalSelection;
    std::map<int, AdminDomain> definedDomains; // by number
    std::map<int, AdminDomain> effectiveDomains;
};

// Of the current logical switch; an empty fabric and -1 where there is none.
const Fabric& currentFabric();
int currentDomain();
const RemoteSwitch* findDomain(int domain); // NULL for this switch too

// A device is known to the name server while its port is online, or its switch can be reached.
bool isLoggedIn(const Device&);
const Device* findDevice(const uint8_t portWwn[8]); // NULL when it is not logged in
const Device* findDevice(uint32_t portId);
int portIndexOf(const Device&); // at its own switch
Wwn fabricPortOf(const Device&);

// The online ports that lead straight to a switch; of a trunk, all of them.
std::vector<int> portsTo(const RemoteSwitch&);
int numberInPortWwn(const Wwn&);

} // namespace tarix
