// Changes of the current logical switch that both the switch class and the switch configuration make.
#pragma once

#include "providers/common/integer_setting.h"

namespace mox {

// "FID", "LF", "BSW", "FICON_SW" or "ADDRM"; negative on failure.
int32_t switchAttribute(const char* name);

// These two come with the platform's code and text; the first may have a text when it is done, too.
SettingStatus changeAddressMode(int32_t mode);
SettingStatus changePersistentPidMode(bool on);

constexpr char xislUseKey[] = "switch.xisluse";

// Why the use of XISLs must not be turned on, or off; NULL when it may.
const char* xislRefusal(bool on);

// The attribute and the key that hold it: both change, or neither. The key has yet to be committed.
struct XislStatus {
    int32_t attribute = 0;
    int32_t key = 0;
};
XislStatus storeXislUse(bool on);

} // namespace mox
