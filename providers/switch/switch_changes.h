// Changes that both Zorvant_Switch and Zorvant_ConfigureSwitch make to a logical switch.
#pragma once

#include "providers/switch/settings/integer_setting.h"

namespace mox {

// Reads the attribute "FID", "LF", "BSW", "FICON_SW" or "ADDRM". Negative on failure.
int32_t switchAttribute(const char* name);

// Both functions return the platform's code and text. changeAddressMode may have a text even after a success.
SettingStatus changeAddressMode(int32_t mode);
SettingStatus changePersistentPidMode(bool on);

constexpr char xislUseKey[] = "switch.xisluse";

// Returns why the use of XISLs cannot be turned on or off, or NULL if it can.
const char* xislRefusal(bool on);

// Stores whether the switch uses XISLs, in an attribute and in a key of the configuration. Both change, or neither. The
// caller has to commit the key.
struct XislStatus {
    int32_t attribute = 0;
    int32_t key = 0;
};
XislStatus storeXislUse(bool on);

} // namespace mox
