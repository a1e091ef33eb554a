// The health of a logical switch, as the monitoring suite reports it.
#pragma once

#include <string>

namespace tarix {

// Part of a logical switch.
struct Monitoring {
    bool enabled = true;
    int health = 3; // 1 down, 2 marginal, 3 healthy
    std::string status = "HEALTHY";
    std::string contributors;
};

} // namespace tarix
