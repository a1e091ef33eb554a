// Zorvant_ConfigurePort: how ports are named, and when they become D-ports. A Get or Set ends at its first error.
#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/events.h"
#include "platform/log.h"
#include "platform/switch/configuration.h"
#include "platform/switch/switch_records.h"
#include "platform/text/words.h"
#include "providers/switch/settings.h"
#include "providers/switch/settings/classes.h"
#include "tarix/switch_modes.h"

namespace mox {

namespace {

void stopWith(PropertyTurn& turn, const SettingStatus& status)
{
    MOX_LOG(Failure, "%s: Error! %s (rc %d)", turn.descriptor().name, status.text.c_str(), status.code);
    turn.report(settingError(status, MOX_AREA_APPLICATION));
    turn.stop();
}

// ---- Port names. The mode is stored in three keys. They are written in an order that never turns on two modes at once

struct NameKey {
    const char* key;
    void (*announce)(int32_t value);
};

void announceDynamicNames(int32_t on)
{
    constexpr uint32_t dynamicNamesTurned = 0x180011;
    raiseEvent(dynamicNamesTurned, on ? "enabled" : "disabled");
    configPortnameScn(switchHandle(), 1, on);
}

constexpr NameKey noDefaultNames{
    "switch.defaultPortname",
    [](int32_t on) { raiseEvent(switchSettingTurned, "Disable Default PortName", on ? "Enabled" : "Disabled"); }};
constexpr NameKey fdmiNames{"switch.fdmiHostname", [](int32_t on) {
                                raiseEvent(switchSettingTurned, "Display FDMI Host Name", on ? "Enabled" : "Disabled");
                            }};
constexpr NameKey dynamicNames{"switch.dynamicPortname", announceDynamicNames};

constexpr struct NameMode {
    const char* word;
    bool inAccessGateway;
    std::pair<NameKey, int32_t> steps[3];
} nameModes[] = {
    {"off", true, {{noDefaultNames, 1}, {fdmiNames, 0}, {dynamicNames, 0}}},
    {"default", true, {{fdmiNames, 0}, {dynamicNames, 0}, {noDefaultNames, 0}}},
    {"fdmi", false, {{noDefaultNames, 1}, {dynamicNames, 0}, {fdmiNames, 1}}},
    {"dynamic", false, {{noDefaultNames, 1}, {fdmiNames, 0}, {dynamicNames, 1}}},
};

void getPortnameMode(PropertyGet& get)
{
    const auto storedDynamic = storedInteger(dynamicNames.key);
    const auto storedFdmi = storedInteger(fdmiNames.key);
    const auto withoutDefaults = storedInteger(noDefaultNames.key);
    if (!storedDynamic || !storedFdmi || !withoutDefaults)
        return showUnread(get, libraryError(SETTING_NOT_LOADED, settingNotLoaded));
    const bool dynamic = storedDynamic == 1;
    const bool fdmi = storedFdmi == 1;
    if (dynamic && fdmi) {
        get.value("");
        return stopWith(get, {-3, "dynamic and fdmi are mutually exclusive"});
    }
    get.value(dynamic ? "dynamic" : fdmi ? "fdmi" : *withoutDefaults ? "off" : "default");
}

struct PortSet : PropertySet {
    using PropertySet::PropertySet;
    // Then the configuration must also be put into effect, which commitAfterwards() does not do.
    bool dportsChanged = false;
};

void setPortnameMode(PortSet& set)
{
    const NameMode* mode = findWord(nameModes, set.text());
    if (!mode)
        return stopWith(set, {-2, "Unknown mode"});
    if (!mode->inAccessGateway && inAccessGatewayMode())
        return stopWith(set, {-1, "Mode not supported in Access Gateway mode"});
    set.commitAfterwards();
    for (const auto& [name, value] : mode->steps) {
        const auto change = changeSetting({name.key}, value, storedInteger(name.key));
        if (change.failed())
            return stopWith(set, change);
        if (change.stored)
            name.announce(value);
    }
}

void stopWithFormatError(PropertyTurn& turn, int code)
{
    char text[1024] = "";
    dynamicPortNameCfgErrReturnStr(code, text, sizeof text);
    stopWith(turn, {-code, std::string(textOfField(text))});
}

void getNameFormat(PropertyGet& get)
{
    char nameFormat[portNameFormatSize + 1] = "";
    const int code = dynamicPortnameCfg(PORT_NAME_FORMAT_GET, nameFormat);
    get.value(code == 0 ? nameFormat : "");
    if (code != 0)
        stopWithFormatError(get, code);
}

void setNameFormat(PortSet& set)
{
    if (const int code = dynamicPortnameCfg(PORT_NAME_FORMAT_SET, std::string(set.text()).data()))
        stopWithFormatError(set, code);
}

// ---- D-ports

struct DportMode {
    const char* key;
    const char* name;
};
constexpr DportMode dynamicDports{"fabric.dynamic_dport_feature", "Dynamic D-Port"};
constexpr DportMode onDemandDports{"fabric.dport.onDemand", "On Demand D-Port"};

template <const DportMode& mode>
void getDportMode(PropertyGet& get)
{
    showSetting(get, mode.key, 0, isOn);
}

template <const DportMode& mode>
void setDportMode(PortSet& set)
{
    const bool on = set.integer() != 0;
    if (const int status = storeConfig(mode.key, on)) {
        set.report(libraryError(status, format("%s set failed", mode.name)));
        return set.stop();
    }
    raiseEvent(switchSettingTurned, mode.name, on ? "enabled" : "disabled");
    set.dportsChanged = true;
}

constexpr PropertyRule<PropertyGet, PortSet> rules[] = {
    {CONFIGUREPORT_PORTNAMEMODE, getPortnameMode, setPortnameMode},
    {CONFIGUREPORT_DYNAMICPORTNAMEFORMAT, getNameFormat, setNameFormat},
    {CONFIGUREPORT_DYNAMICDPORTMODE, getDportMode<dynamicDports>, setDportMode<dynamicDports>},
    {CONFIGUREPORT_ONDEMANDDPORTMODE, getDportMode<onDemandDports>, setDportMode<onDemandDports>},
};

} // namespace

MOX_Result mox_GetConfigurePortInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox_EnumerateConfigurePortInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    return enumerateOne(session, id, targetWwn, out, mox_GetConfigurePortInstance);
}

MOX_Result mox_SetConfigurePortInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PortSet set(session, *instance);
    setProperties(set, rules);
    if (set.dportsChanged)
        applyConfiguration(set);
    return success();
}

} // namespace mox
