// What the Ethernet configuration service keeps of single interfaces, GE ports among them, and of port channels.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace tarix {

struct EthernetInterface {
    bool lldpDisabled = false;
    std::string lldpProfile{};
    std::set<int> vlans{};
    int fcoeProvision = 0;
};

struct ChannelMember {
    bool shortTimeout = false;
    uint32_t priority = 32768;
};

struct PortChannel {
    bool isStatic = false;
    std::map<std::string, ChannelMember> members{}; // by "slot/port"
};

struct LldpProfile {
    std::string name;
};

// Part of the model.
struct EthernetInterfaces {
    std::map<std::string, EthernetInterface> interfaces; // by "slot/port"
    std::map<std::string, PortChannel> channels;         // by name
    std::vector<LldpProfile> lldpProfiles;
};

} // namespace tarix
