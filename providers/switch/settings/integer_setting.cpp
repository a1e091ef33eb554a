#include "providers/switch/settings/integer_setting.h"

#include "platform/switch/configuration.h"
#include "platform/switch/switch_records.h"

namespace mox {

SettingChange changeSetting(const IntegerSetting& setting, int64_t value, std::optional<int32_t> current)
{
    if (setting.needsDisabledSwitch && !switchIsDisabled())
        return {{SETTING_SWITCH_ENABLED, switchMustBeDisabled}};
    if (setting.maximum == 0)
        return {{SETTING_UNSUPPORTED, "Not supported system"}};
    if (value == current)
        return {};
    if (value < setting.minimum || value > setting.maximum || value % setting.step != 0)
        return {{SETTING_INVALID, "Invalid Input"}};
    if (const int status = storeConfig(setting.key, static_cast<int32_t>(value)))
        return {{SETTING_NOT_STORED, "Error in configSet"}, false, status};
    return {{}, true};
}

} // namespace mox
