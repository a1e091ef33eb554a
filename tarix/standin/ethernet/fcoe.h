// The data of the FCoE service, except the settings of interfaces and port channels.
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

// The interface through which the devices at an FCoE port log in.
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

// The FCoE state of a port channel or an interface, which may get it from its port channel. -1 when the name is
// unknown.
int fcoeProvisionOf(const std::string& name);

} // namespace tarix
