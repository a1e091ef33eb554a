// The clock servers and the time zone.
#pragma once

#include <string>
#include <vector>

namespace tarix {

// Part of the model.
struct TimeService {
    std::vector<std::string> servers{"LOCL"};
    std::string activeServer = "LOCL";

    int offsetMinutes = 0; // from GMT
    std::string zoneName;  // empty while the zone is set by its offset
};

} // namespace tarix
