// The logical ISLs of a logical switch.
#pragma once

#include <vector>

#include "tarix/standin/model.h"

namespace tarix {

struct LogicalLink {
    int port;
    int state;
    Wwn neighbour;
    std::vector<int> carriers; // ports of the base switch
};

// Part of a logical switch.
struct LogicalLinks {
    std::vector<LogicalLink> links;
};

} // namespace tarix
