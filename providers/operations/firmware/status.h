// The steps that the current or last firmware upgrade has taken.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace mox {

// The answers of fup_status_final.
enum UpgradeState : int { upgradeFailed = -1, upgradeRunning = 0, upgradeCompleted = 1 };

struct FirmwareStep {
    int32_t message = 0; // 0 without a text if the step cannot be read
    std::string text;
    int32_t time = 0;
    std::string details; // what else the platform tells of the step
};

struct FirmwareSteps {
    bool isCounted = false;
    std::vector<FirmwareStep> all;
};

FirmwareSteps firmwareSteps();

inline bool isUnread(const FirmwareStep& step)
{
    return step.message == 0 && step.text.empty();
}

} // namespace mox
