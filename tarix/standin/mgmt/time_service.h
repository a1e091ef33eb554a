// The clock servers and the time zone.
#pragma once

#include <map>
#include <string>
#include <vector>

namespace tarix {

// Part of the model.
struct TimeService {
    std::vector<std::string> servers{"LOCL"};
    std::string activeServer = "LOCL";

    struct Key {
        std::string type;
        std::string secret;
    };
    bool legacyMode = true;
    int authMode = 0;
    std::map<int, Key> keys;
    std::map<std::string, int> keyOfServer; // may also hold servers that are no longer listed

    int offsetMinutes = 0; // from GMT
    std::string zoneName;  // empty while the zone is set by its offset
};

} // namespace tarix
