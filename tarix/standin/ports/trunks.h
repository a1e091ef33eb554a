// Groups of FC ports that act as one: trunk areas and FC LAGs.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace tarix {

// Ports that share one index, whether they have formed a trunk or not.
struct TrunkArea {
    std::vector<int> ports;
    int logicalPort = -1; // represents them
};

// Part of a logical switch.
struct Trunks {
    std::map<int, TrunkArea> areas; // by index
};
std::pair<const int, TrunkArea>* trunkAreaOf(int port, int logicalSwitch); // NULL when it is in none

// Makes a trunk area of F-ports, which form a trunk. The first one is its master.
void formTrunkArea(int index, const std::vector<int>& ports, int logicalPort = -1);

struct FcLag {
    int index = 0;
    bool enabled = false;
    std::array<std::string, 16> members{}; // "slot/port"; empty for a free place
};

// Part of a logical switch. Its configuration keys hold the same data.
struct FcLags {
    std::map<std::string, FcLag> byName;
    size_t longestReply = SIZE_MAX; // for tests: longer replies are cut off
};

// Adds an enabled FC LAG to the current logical switch.
void addFcLag(const std::string& name, const std::vector<std::string>& members);

} // namespace tarix
