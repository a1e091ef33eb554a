// The zones of a fabric.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "tarix/standin/fabric/fabric.h"

namespace tarix {

// Part of a logical switch.
struct Zoning {
    struct Object {
        std::string type; // "zone", "cfg", "alias"
        std::vector<std::string> members;
        int zoneType = 0;                    // 1: a peer zone, 2: a peer zone that its target device has created
        std::vector<std::string> principals; // for a peer zone: its members reach these, but not each other

        bool operator==(const Object&) const = default;
    };
    // The copies that changes are made in until they are committed.
    struct Transaction {
        int owner; // the process that opened it
        bool abortable;
        std::map<std::string, Object> objects;
        std::map<int, AdminDomain> domains;
        int session = 0;    // the async request that opened it; 0: the process itself
        std::string client; // who sent that request
        std::optional<bool> defaultNoAccess;
    };
    std::map<std::string, Object> defined;   // indexed by name
    std::map<std::string, Object> effective; // zones, with the devices of their aliases
    std::string effectiveConfiguration;      // the name; empty while zoning is disabled
    bool defaultNoAccess = false;
    std::array<uint8_t, 16> checksum{1}; // changes with every commit
    std::optional<Transaction> transaction;
};

// Opens a transaction, or continues the open one if it belongs to this process and REST session. Async requests have a
// session each, so those of the same user and role count as one. 0, or -20 when another transaction is open.
[[nodiscard]] int joinTransaction(int session = 0);

} // namespace tarix
