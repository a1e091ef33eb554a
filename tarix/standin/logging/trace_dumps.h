// Trace dumps of the slots.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "tarix/trace.h"

namespace tarix {

// Part of the model.
struct TraceDumps {
    std::map<int, TraceDumpStatus> bySlot;
    std::map<int, std::set<uint32_t>> triggers; // by slot
};

// Part of the model.
struct TraceUpload {
    std::string host, user, password, directory, protocol;
    uint32_t port = 0;
    bool automatic = false;
    int checkInterval = 0;
    std::vector<std::string> uploaded; // "user@host:directory/file"
};

} // namespace tarix
