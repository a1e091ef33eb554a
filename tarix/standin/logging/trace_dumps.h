// Trace dumps of the slots.
#pragma once

#include <map>

#include "tarix/trace.h"

namespace tarix {

// Part of the model.
struct TraceDumps {
    std::map<int, TraceDumpStatus> bySlot;
};

} // namespace tarix
