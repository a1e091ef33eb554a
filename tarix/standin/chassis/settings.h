// Settings of the chassis and of its blades. Each struct is a part of the model.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "tarix/blades.h"
#include "tarix/chassis_services.h"

namespace tarix {

struct ChassisServices {
    std::string name = "Chassis1";
    std::string organization = "Example Storage2402";
    bool beacon = false;
    bool enabled = true;
    uint32_t hardwareRevision = 0x1a;
    std::vector<int> heldDown; // logical switches that were running when the chassis was disabled

    std::map<std::string, int32_t> config; // the configuration database of the chassis
    std::map<std::string, int32_t> committedConfig;
};

struct CreditRecovery {
    int32_t state = CREDIT_LOSS_RECOVERY | CREDIT_MODE_RESET_ONLY | CREDIT_RESET_AT_ONCE;
    int32_t threshold = 2;
    int32_t faultOption = FAULT_EDGE_BLADE;
};

struct BladeSettings {
    std::map<int, EsmBladeConfig> modes;                   // by slot
    std::vector<std::pair<int, std::string>> swapRefusals; // reasons why the last swap was refused
};

struct UsbDevice {
    bool plugged = true;
    bool enabled = false;
};

} // namespace tarix
