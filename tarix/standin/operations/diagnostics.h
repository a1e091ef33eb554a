// The results of tests and maintenance.
#pragma once

#include <optional>
#include <set>
#include <string>

#include "tarix/dport.h"
#include "tarix/ftc.h"

namespace tarix {

// Part of an FC port. A started test stays in progress until it is stopped.
struct DportTest {
    enum Status : int32_t { NOT_STARTED, IN_PROGRESS, PASSED, FAILED, STOPPED };
    enum Error : int32_t { NO_DPORT = 1, RUNNING, BAD_FRAME_SIZE };

    DportPortResult result{.frameCount = 1'000'000, .frameSize = 1024, .pattern = 18};
    bool hasNewOptions = false; // given since the last start, for the next one
};

// Part of an FC port: what the traffic controller knows about the devices there, except their names.
struct TrafficControl {
    FtcDeviceEntry entry{};
};

// Part of the model.
struct Diagnostics {
    std::set<int> slotsPoweredOffByHand;
    std::optional<std::string> pathReply; // for tests: what every path trace answers
};

} // namespace tarix
