// Long-running operations of the switch OS.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "tarix/fup_status.h"

namespace tarix {

struct FirmwareUpgrade {
    struct Step {
        int32_t message;
        std::string text;
        int32_t time = 0;
        std::string process = "";
    };
    bool running = false;
    int outcome = -2; // 1 finished, 0 running, -1 failed, -2 there was none
    std::vector<Step> steps;
    std::string error; // the error of the check before the upgrade
    std::string warning;
};

// Part of the model.
struct Firmware {
    std::map<int, std::string> bySlot; // only blades whose version differs from that of the chassis
};

// Part of the model.
struct Progress {
    FirmwareUpgrade upgrade;
    std::optional<SupportSaveProgress> supportSave;
};

} // namespace tarix
