// What the FCoE service keeps beside the settings of interfaces and port channels.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace tarix {

struct FabricMap {
    uint32_t vlan = 1002;
    uint32_t fabricId = 128;
    uint32_t fcMap = 0x0efc00;
    uint32_t priority = 3;
    uint32_t keepAliveInterval = 8000; // ms
    bool keepAliveTimeout = true;
};

// The devices that the name server has at an FCoE port log in through this.
struct FcoeLink {
    int port;
    std::string interface; // or port channel
    std::string deviceMac;
};

// Part of the model.
struct FcoeService {
    std::map<std::string, FabricMap> maps{{"default", {}}};
    std::vector<FcoeLink> links;
};

// Of an interface, which may have it from its port channel, or of a port channel; -1: there is neither.
int fcoeProvisionOf(const std::string& name);

} // namespace tarix
