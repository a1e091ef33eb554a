// The fabric around a logical switch: its other switches, devices, zones and Admin Domains.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace tarix {

using Wwn = std::array<uint8_t, 8>;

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

struct Zoning {
    struct Object {
        std::string type; // "zone", "cfg", "alias"
        std::vector<std::string> members;
        int zoneType = 0;                    // 1: a peer zone, 2: one that its target device has made
        std::vector<std::string> principals; // of a peer zone; its members reach them, but not each other

        bool operator==(const Object&) const = default;
    };
    // Changes go to its copies until they are committed.
    struct Transaction {
        int owner; // the process that opened it
        bool abortable;
        std::map<std::string, Object> objects;
        std::map<int, AdminDomain> domains;
        int session = 0; // of the REST client that opened it; 0: the process itself
        std::optional<bool> defaultNoAccess;
    };
    std::map<std::string, Object> defined; // by name
    std::map<std::string, Object> effective;
    std::string effectiveConfiguration; // its name; empty: zoning is disabled
    bool defaultNoAccess = false;
    std::array<uint8_t, 16> checksum{1}; // another one after every commit
    std::optional<Transaction> transaction;
};

struct PrincipalSelection {
    bool enabled = false;
    int priority = 1;
};

struct Fabric {
    std::map<int, RemoteSwitch> switches; // by domain
    std::vector<Device> devices;
    Zoning zoning;
    PrincipalSelection principalSelection;
    std::map<int, AdminDomain> definedDomains; // by number
    std::map<int, AdminDomain> effectiveDomains;
};

} // namespace tarix
