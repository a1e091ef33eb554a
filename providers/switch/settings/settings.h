// Shared by the classes for the settings of the switch.
#pragma once

#include "core/kit/provider.h"
#include "providers/common/integer_setting.h"
#include "tarix/config.h"

namespace mox {

// Events with the name of a setting and its new value.
constexpr uint32_t fabricSettingChanged = 0x18000e; // the value is a number
constexpr uint32_t switchSettingTurned = 0x18000f;  // the value is a word
constexpr uint32_t switchSettingChanged = 0x180012; // the value is a number

constexpr char noConfiguration[] = "Failed to initialize config";

inline mox_obj_err_t settingError(const SettingStatus& status, int32_t area = MOX_AREA_FABRIC)
{
    return platformError(status.code, status.text, MOX_ERROR, area);
}

// Opens the configuration of the current logical switch. Without this, a Get would show the settings of another switch,
// and a Set would change them.
inline void openConfiguration(const ObjectRequest& request)
{
    if (configInit() != 0)
        request.refuse(MOX_INVALID_PARAMETER, noConfiguration);
}

// Returns the value of a key, or `otherwise` if it is not set. Fails the call if nothing could be read, which leaves
// the value `notLoaded`.
inline int32_t loadSetting(const char* key, int32_t otherwise, int32_t notLoaded)
{
    int32_t value = notLoaded;
    bestEffort(configGetDefault(key, CONFIG_INT32, &value, otherwise));
    if (value == notLoaded)
        fail(SETTING_NOT_LOADED, "Error Loading the configured parameter");
    return value;
}

} // namespace mox
