// The settings of interfaces, including GE ports, and of port channels in the Ethernet configuration service.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "tarix/lacp.h"

namespace tarix {

// What LLDP has seen on an interface.
struct LldpLink {
    struct Neighbour {
        std::string chassis;
        std::string port;
        std::string systemName;
        uint32_t furtherTlvs = 0;
    };
    std::optional<Neighbour> neighbour{};
    std::array<uint32_t, 7> counters{}; // sent, aged out, discarded, in error, received; TLVs discarded, unknown
};

using FipCounters = std::array<uint32_t, 16>;

struct EthernetInterface {
    bool lldpDisabled = false;
    std::string lldpProfile{};
    std::set<int> vlans{};
    int fcoeProvision = 0;
    int dcbxVersion = 0; // 0: automatic, 1: CEE, 2: the version before CEE
    LldpLink lldp{};
    FipCounters fip{};
};

struct ChannelMember {
    bool shortTimeout = false;
    uint32_t priority = 32768;
};

struct PortChannel {
    bool isStatic = false;
    std::map<std::string, ChannelMember> members{}; // indexed by "slot/port"
    int key = 0;
    bool enabled = true;
    int fcoeProvision = 0;
    LagCounters counters{};
    FipCounters fip{};
    int logicalSwitch = 0; // other logical switches do not see it
};

struct LldpProfile {
    std::string name;
    uint32_t txInterval = 0; // this and the next: 0 for the global value
    uint32_t multiplier = 0;
    uint32_t tlvs = 0;
};

// Part of the model.
struct EthernetInterfaces {
    std::map<std::string, EthernetInterface> interfaces; // indexed by "slot/port"
    std::map<std::string, PortChannel> channels;         // indexed by name
    std::vector<LldpProfile> lldpProfiles;
};

// Part of the model.
struct LldpSwitch {
    bool disabled = false;
    uint32_t mode = 4;
    uint32_t txInterval = 30;
    uint32_t multiplier = 4;
    uint32_t tlvs = 0x1c17;
    std::string systemName;
    std::string description;
    std::string systemDescription;
    std::array<std::map<std::string, LldpLink>, 2> management; // the interfaces of the active and the standby processor
};

// Part of an FC port that runs as an Ethernet port.
struct EthernetFrames {
    std::array<uint32_t, 34> counters{};
};

struct InterfacePlace {
    int slot = -1; // both are -1 for a text that is not "slot/port"
    int port = -1;
};
InterfacePlace placeOf(const std::string& interface);
std::string interfaceOf(const auto& port) // an FC or GE port
{
    return std::to_string(port.slot) + '/' + std::to_string(port.portInSlot);
}
int interfaceNumber(const std::string& interface);
int ethernetPortOf(const std::string& interface); // the user port; -1 for a GE port or an unknown interface
bool isInterfaceOnline(const std::string& name);

// This function and those below return NULL when nothing is found.
EthernetInterface* findInterface(const std::string& name);
PortChannel* findChannel(const std::string& name); // searches the current logical switch
std::pair<const std::string, PortChannel>* channelOf(const std::string& interface);

} // namespace tarix
