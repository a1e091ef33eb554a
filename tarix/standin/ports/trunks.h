// FC ports that work as one.
#pragma once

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
    std::map<int, TrunkArea> areas;                           // by index
    std::map<std::string, std::vector<std::string>> channels; // "slot/port" of their members
};

// Makes a trunk area of F-ports, with a trunk in it that the first one leads.
void formTrunkArea(int index, const std::vector<int>& ports, int logicalPort = -1);

} // namespace tarix
