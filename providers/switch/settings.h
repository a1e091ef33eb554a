// Shared by the classes for the settings of the switch.
#pragma once

#include "core/kit/provider.h"
#include "platform/switch/configuration.h"
#include "providers/common/flag_answer.h"
#include "providers/switch/settings/integer_setting.h"
#include "tarix/config.h"

namespace mox {

// Events with the name of a setting and its new value.
constexpr uint32_t fabricSettingChanged = 0x18000e; // the value is a number
constexpr uint32_t switchSettingTurned = 0x18000f;  // the value is a word
constexpr uint32_t switchSettingChanged = 0x180012; // the value is a number

constexpr char noConfiguration[] = "Failed to initialize config";
constexpr char settingNotLoaded[] = "Error Loading the configured parameter";

inline mox_obj_err_t settingError(const SettingStatus& status, int32_t area = MOX_AREA_FABRIC)
{
    return platformError(status.code, status.text, MOX_ERROR, area);
}

// Opens the configuration of the current logical switch. Without this, a Get would show the settings of another switch,
// and a Set would change them.
inline void openConfiguration(const ObjectRequest& request)
{
    if (configInit() < 0)
        request.refuse(MOX_INVALID_PARAMETER, noConfiguration);
}

// Returns the value of a key, or `otherwise` if it is not set. Fails the call if nothing could be read, which can also
// leave the value `notLoaded`.
inline int32_t loadSetting(const char* key, int32_t otherwise, int32_t notLoaded)
{
    int32_t value = notLoaded;
    const bool isUnread = configGetDefault(key, CONFIG_INT32, &value, otherwise) < 0 && !lacksKey(key, CONFIG_INT32);
    if (isUnread || value == notLoaded)
        fail(SETTING_NOT_LOADED, settingNotLoaded);
    return value;
}

// Shows what `valueOf` makes of a stored number. It gets `otherwise` when the key is missing.
template <typename ValueOf>
void showSetting(PropertyGet& get, const char* key, int32_t otherwise, ValueOf valueOf)
{
    if (const auto stored = storedInteger(key, otherwise))
        get.value(valueOf(*stored));
    else
        showUnread(get, libraryError(SETTING_NOT_LOADED, settingNotLoaded));
}
inline bool isOff(int32_t stored)
{
    return stored == 0;
}
inline bool isOn(int32_t stored)
{
    return stored != 0;
}

} // namespace mox
