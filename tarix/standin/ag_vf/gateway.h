// A switch as an Access Gateway.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <vector>

namespace tarix {

// Part of a logical switch.
struct AccessGateway {
    std::map<int, std::vector<uint8_t>> nPortMap; // the F-ports of each N-port
    std::set<int> policies;                       // those that are enabled
    std::set<int> balancedKinds;                  // AgPortKind: those that it balances by itself
};

} // namespace tarix
