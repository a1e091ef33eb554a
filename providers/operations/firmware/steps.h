// The steps that the current or last firmware upgrade has taken.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace mox {

// What fup_status_final says.
enum UpgradeState : int { upgradeFailed = -1, upgradeRunning = 0, upgradeCompleted = 1 };

struct FirmwareStep {
    int32_t message = 0; // 0 and no text: the step cannot be read
    std::string text;
    int32_t time = 0;
};

struct FirmwareSteps {
    bool isCounted = false;
    std::vector<FirmwareStep> all;
};

FirmwareSteps firmwareSteps();

} // namespace mox
