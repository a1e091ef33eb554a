// FC ports that work as one.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace tarix {

// Ports that share one index, whether a trunk has formed there or not.
struct TrunkArea {
    std::vector<int> ports;
    int logicalPort = -1; // stands for them
};

// Part of the model.
struct Trunks {
    std::map<int, TrunkArea> areas; // by index
};

// Makes a trunk area of F-ports, with a trunk in it that the first one leads.
void formTrunkArea(int index, const std::vector<int>& ports, int logicalPort = -1);

struct FcLag {
    int index = 0;
    bool enabled = false;
    std::array<std::string, 16> members{}; // "slot/port"; empty for a free place
};

// Part of a logical switch, whose configuration keys say the same.
struct FcLags {
    std::map<std::string, FcLag> byName;
    size_t longestReply = SIZE_MAX; // longer replies arrive cut
};

// An enabled one, in the current logical switch.
void addFcLag(const std::string& name, const std::vector<std::string>& members);

} // namespace tarix
