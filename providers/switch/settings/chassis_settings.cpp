// Zorvant_ConfigureConfig: settings of the whole chassis. A Set fails at its first bad property.
#include "core/kit/enumeration.h"
#include "platform/events.h"
#include "platform/log.h"
#include "platform/text/words.h"
#include "providers/switch/settings.h"
#include "providers/switch/settings/classes.h"
#include "tarix/product.h"

namespace mox {

namespace {

constexpr char unparsed[] = "Error in parsing values";
constexpr int32_t noValue = -1;

constexpr Word<> csCtlModes[] = {{"default-mode", 0}, {"auto-mode", 1}};

// Indexed by property.
constexpr struct {
    IntegerSetting setting;
    uint32_t event = 0;
} configParamTable[] = {
    {{"cfgload.firmware_sync", 0, 1}, 0x180018},
    {{"lantrex.session.ttl", 60, 432000}},
    {{"vyx.csctlMode", 0, 1}},
    {{"vyx.sddqChassisLimit", 0, 32}},
    {{"vyx.vTapQosHiZnCompMode", 0, 1}},
    {{"cfgload.secure", 0, 1}, 0x180016},
    {{"cfgload.cfgfile_suffix", 0, 1}, 0x180017},
    {{"Custom.index", 0, 1000}},
};

using Values = std::array<int32_t, std::size(configParamTable)>;

Values loadConfiguredConfigParameters(const ObjectRequest& request)
{
    if (configInit() != 0)
        request.refuse(MOX_INVALID_PARAMETER, noConfiguration);
    Values values;
    for (size_t row = 0; row < values.size(); ++row)
        values[row] = loadSetting(configParamTable[row].setting.key, 0, noValue);
    return values;
}

template <typename Turn>
struct WithValues : Turn {
    using Turn::Turn;
    size_t row() const { return static_cast<size_t>(this->descriptor().index); }
    int32_t current() const { return values[row()]; }

    const Values values = loadConfiguredConfigParameters(*this);
};
using Get = WithValues<PropertyGet>;
using Set = WithValues<PropertySet>;

void getNumber(Get& get)
{
    get.value(get.current());
}

void stopWith(Set& set, const SettingStatus& status)
{
    set.stop(failure(MOX_INVALID_PARAMETER, status.text, status.code));
}

void setConfigParameter(Set& set, int32_t value)
{
    const auto& [setting, event] = configParamTable[set.row()];
    const auto change = changeSetting(setting, value, set.current());
    if (change.code == SETTING_INVALID)
        MOX_LOG(Failure, "min=%d, max=%d, val=%d", static_cast<int>(setting.minimum), static_cast<int>(setting.maximum),
                value);
    if (change.failed())
        return stopWith(set, change);
    set.commitAfterwards(); // an earlier request may have stored the value without a commit
    if (change.stored && event)
        raiseEvent(event, value == 1 ? "enabled" : "disabled");
}

void setNumber(Set& set)
{
    const auto value = static_cast<int32_t>(set.integer());
    const bool hasFullStop = set.row() == CONFIGURECONFIG_VTAPQOSCOMPMODE;
    if (value == noValue)
        return stopWith(set, {SETTING_INVALID, hasFullStop ? "Error in parsing values." : unparsed});
    setConfigParameter(set, value);
}

void setSecureMode(Set& set)
{
    if (set.integer() == 0 && secFipsModeGet())
        return stopWith(
            set, {SETTING_INVALID, "Secure config Upload/Download cannot be disabled when FIPS mode is enabled.\n"});
    setNumber(set);
}

void setCsCtlMode(Set& set)
{
    if (const auto mode = valueOfWord(csCtlModes, set.text()))
        return setConfigParameter(set, *mode);
    set.reportOperation(libraryError(MOX_INVALID_PARAMETER, "Invalid CSCTL-MOde parameter specified in the request."));
    stopWith(set, {SETTING_INVALID, unparsed});
}

constexpr PropertyRule<Get, Set> rules[] = {
    {CONFIGURECONFIG_FIRMSYNC, getNumber, setNumber},
    {CONFIGURECONFIG_SESSIONTTL, getNumber, setNumber},
    {CONFIGURECONFIG_CSCTLMODE, [](Get& get) { get.value(wordOfValue(csCtlModes, get.current() != 0)); }, setCsCtlMode},
    {CONFIGURECONFIG_SDDQLIMIT, getNumber, setNumber},
    {CONFIGURECONFIG_VTAPQOSCOMPMODE, getNumber, setNumber},
    {CONFIGURECONFIG_SECUREMODE, getNumber, setSecureMode},
    {CONFIGURECONFIG_FILESUFFIX, getNumber, setNumber},
    {CONFIGURECONFIG_INDEX, getNumber, setNumber},
};

} // namespace

MOX_Result mox_GetConfigureConfigInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    Get get(session, *instance);
    return getProperties(get, rules);
}

// The class has no keys, so its only object is listed with its values.
MOX_Result mox_EnumerateConfigureConfigKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                            MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    if (configInit() != 0)
        return list.error(libraryError(MOX_NOT_FOUND, noConfiguration));
    auto& object = list.addBare();
    for (const auto* descriptor : {&ZORVANT_CONFIGURECONFIG_SECUREMODE_ID, &ZORVANT_CONFIGURECONFIG_FILESUFFIX_ID,
                                   &ZORVANT_CONFIGURECONFIG_INDEX_ID, &ZORVANT_CONFIGURECONFIG_FIRMSYNC_ID,
                                   &ZORVANT_CONFIGURECONFIG_SESSIONTTL_ID, &ZORVANT_CONFIGURECONFIG_CSCTLMODE_ID,
                                   &ZORVANT_CONFIGURECONFIG_SDDQLIMIT_ID, &ZORVANT_CONFIGURECONFIG_VTAPQOSCOMPMODE_ID})
        property(session, object, *descriptor);
    check(::mox_GetConfigureConfigInstance(session, targetWwn, &object));
    return list.finish(IfNone::NullList);
}

MOX_Result mox_SetConfigureConfigInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    Set set(session, *instance);
    return setProperties(set, rules);
}

} // namespace mox
