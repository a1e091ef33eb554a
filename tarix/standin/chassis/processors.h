// The control processors.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "tarix/ham.h"
#include "tarix/standin/used_memory.h"

namespace tarix {

struct ControlProcessor {
    CpStatus status = usedMemory<CpStatus>();
    std::string address; // its address inside the chassis
};

// Part of the model.
struct HighAvailability {
    std::vector<ControlProcessor> processors; // the one that runs this, then its peer
    int status = 0;                           // HamStatus bits
    std::set<int> locks;                      // numbers of the transactions that hold a lock
};

} // namespace tarix
