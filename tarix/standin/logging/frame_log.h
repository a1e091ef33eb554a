// The frames that ports have discarded.
#pragma once

#include <vector>

#include "tarix/frame_log.h"

namespace tarix {

// Part of the model.
struct FrameLog {
    std::vector<DiscardRecord> records;
};

} // namespace tarix
