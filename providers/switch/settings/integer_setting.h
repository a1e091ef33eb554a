// Settings that are integer keys of the configuration database. A class lists them in a table, and changeSetting checks
// and stores them. The class itself raises events and commits.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace mox {

struct IntegerSetting {
    const char* key;
    int64_t minimum = INT32_MIN;
    int64_t maximum = INT32_MAX; // 0: the platform does not have the setting
    int32_t step = 1;            // values must be multiples of this
    bool needsDisabledSwitch = false;
};

// The status codes in the replies of the configuration classes.
enum SettingCode : int32_t {
    SETTING_DONE = 0,
    SETTING_INVALID = -25,
    SETTING_SWITCH_ENABLED = -26,
    SETTING_NOT_LOADED = -27,
    SETTING_UNSUPPORTED = -29,
    SETTING_NOT_STORED = -30,
};

constexpr char switchMustBeDisabled[] = "Switch must be disabled to modify this property";

struct SettingStatus {
    int32_t code = SETTING_DONE;
    std::string text{};

    bool failed() const { return code != SETTING_DONE; }
};

struct SettingChange : SettingStatus {
    bool stored = false;        // also false when the setting already had the value
    int32_t platformStatus = 0; // the platform's code when storing failed
};

// Checks the switch's state. Unless the value equals `current`, it then checks its range and stores it.
SettingChange changeSetting(const IntegerSetting&, int64_t value, std::optional<int32_t> current = {});

} // namespace mox
