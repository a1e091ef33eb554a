// The fabric around a logical switch: its other switches, devices and Admin Domains.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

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
};

// A device that is logged in, here or at another switch.
struct Device {
    uint32_t portId;
    Wwn portWwn;
    Wwn nodeWwn;
    std::string symbolicName;
    int port = -1; // user port here
};

struct AdminDomain {
    std::string name;
    bool active = true;
    std::vector<std::string> members;
};

struct PrincipalSelection {
    bool enabled = false;
    int priority = 1;
};

// Part of a logical switch.
struct Fabric {
    std::map<int, RemoteSwitch> switches; // by domain
    std::vector<Device> devices;
    bool platformService = false; // of the management server
    PrincipalSelection principalSelection;
    std::map<int, AdminDomain> definedDomains; // by number
    std::map<int, AdminDomain> effectiveDomains;
};

} // namespace tarix
