// Zorvant_Switch: the operating parameters that all switches of a fabric have to share.
#include "platform/switch/configuration.h"
#include "providers/switch/settings/integer_setting.h"
#include "providers/switch/classes.h"
#include "providers/switch/settings.h"
#include "providers/switch/switch.h"
#include "tarix/switch_modes.h"

namespace mox {

namespace {

constexpr char resourceTimeoutKey[] = "fabric.ops.R_A_TOV";
constexpr char errorTimeoutKey[] = "fabric.ops.E_D_TOV";
constexpr int32_t second = 1000;

constexpr IntegerSetting whileDisabled(const char* key, int64_t minimum = INT32_MIN, int64_t maximum = INT32_MAX,
                                       int32_t step = 1)
{
    return {key, minimum, maximum, step, true};
}

constexpr struct Parameter {
    int32_t index;
    IntegerSetting setting;
    const char* invalid = "";
} parameters[] = {
    {SWITCH_R_A_TOV, whileDisabled(resourceTimeoutKey, 0, 120 * second, second), "RA_TOV set failed, Invalid value."},
    {SWITCH_E_D_TOV, whileDisabled(errorTimeoutKey, second, INT32_MAX, second), "ED_TOV set failed, Invalid value."},
    {SWITCH_WAN_TOV, whileDisabled("fabric.ops.wan_tov", 0, 30 * second, second), "WAN_TOV set failed, Invalid value."},
    {SWITCH_MAX_HOPS, whileDisabled("fabric.ops.max_hops", 7, 19), "MAX_HOPS set failed, Invalid value."},
    {SWITCH_DATAFIELDSIZE, whileDisabled("fabric.ops.dataFieldSize", 256, 2112, 4),
     "DataFieldSize set failed, Invalid value."},
    {SWITCH_SEQUENCELEVELSWITCHING, whileDisabled("fabric.ops.mode.tachyonCompat")},
    {SWITCH_DISABLEDEVICEPROBING, whileDisabled("fabric.ops.mode.fcpProbeDisable")},
    {SWITCH_SUPPRESSFCLASSTRAFFIC, whileDisabled("fabric.ops.mode.noClassF")},
    {SWITCH_PERFRAMEROUTEPRIORITY, whileDisabled("fabric.ops.mode.useCsCtl")},
    {SWITCH_LONGDISTANCEFABRIC, whileDisabled("fabric.ops.mode.longDistance")},
    {SWITCH_BBCREDIT, whileDisabled("fabric.ops.BBCredit")},
    {SWITCH_INSISTENTDOMAINIDMODE, {"fabric.ididmode"}},
};

const Parameter& parameterOf(const PropertyTurn& turn)
{
    return *findRule(parameters, turn.descriptor().index);
}

bool isFlag(const PropertyTurn& turn)
{
    return turn.descriptor().type == mox_ptype_boolean;
}

// Sets the limits of a parameter. R_A_TOV and E_D_TOV limit each other, by the value that is stored at present. Returns
// nothing when that value cannot be read.
std::optional<IntegerSetting> boundedSetting(const Parameter& parameter)
{
    auto setting = parameter.setting;
    const bool isResourceTimeout = parameter.index == SWITCH_R_A_TOV;
    if (!isResourceTimeout && parameter.index != SWITCH_E_D_TOV)
        return setting;
    const auto other = storedInteger(isResourceTimeout ? errorTimeoutKey : resourceTimeoutKey);
    if (!other)
        return std::nullopt;
    if (isResourceTimeout)
        setting.minimum = int64_t{2} * *other;
    else // half of R_A_TOV, rounded up to whole seconds
        setting.maximum = (int64_t{*other} + 2 * second - 1) / (2 * second) * second;
    return setting;
}

void getParameter(SwitchGet& get)
{
    showSetting(get, parameterOf(get).setting.key, 0,
                [&](int32_t stored) { return isFlag(get) ? stored == 1 : stored; });
}

void setParameter(SwitchSet& set)
{
    const auto& parameter = parameterOf(set);
    const auto setting = boundedSetting(parameter);
    if (!setting)
        return set.report(libraryError(SETTING_NOT_LOADED, settingNotLoaded));
    const auto change = changeSetting(*setting, isFlag(set) ? set.integer() != 0 : set.integer());
    if (change.stored)
        set.commitAfterwards();
    else if (change.code == SETTING_NOT_STORED)
        set.report(libraryError(change.platformStatus, format("%s set failed", set.descriptor().name)));
    else
        set.report(libraryError(-1, change.code == SETTING_SWITCH_ENABLED ? switchMustBeDisabled : parameter.invalid));
}

constexpr auto rules = [] {
    std::array<SwitchRule, std::size(parameters) + 1> all{};
    all[0] = {SWITCH_DOMAINIDCONFIGURABLE, [](SwitchGet& get) { get.value(configGetIdidMode() == 0); }};
    for (size_t i = 0; i < std::size(parameters); ++i)
        all[i + 1] = {parameters[i].index, getParameter, setParameter};
    return all;
}();

} // namespace

const SwitchRules switchFabricParameterRules = rules;

} // namespace mox
