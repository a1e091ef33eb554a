// Zorvant_ConfigureLogin: limits for the logins at F-ports.
#include "core/kit/enumeration.h"
#include "core/kit/version_pair.h"
#include "platform/events.h"
#include "platform/switch/switch_records.h"
#include "platform/text/words.h"
#include "providers/switch/settings.h"
#include "providers/switch/settings/classes.h"
#include "tarix/chassis.h"
#include "tarix/port.h"
#include "tarix/product.h"

namespace mox {

namespace {

constexpr Word<> enforceModes[] = {
    {"first-flogi-or-first-fdisc-precedence", 0},
    {"second-flogi-or-second-fdisc-precedence", 1},
    {"first-flogi-or-second-fdisc-precedence", 2},
};

// The number of ports from which the limit for logins to the whole switch is calculated.
int32_t portBase()
{
    constexpr int modelsWithLogicalPorts[] = {165, 166, 173, 179, 180, 184, 200, 201};
    constexpr int32_t logicalPorts = 1600;
    if (fchassisGetNumSlots() > 1)
        return get_max_phy_port();
    const auto* record = switchRecord();
    const int32_t ports = record ? record->portRecords : 0;
    return std::ranges::count(modelsWithLogicalPorts, sysconModel()) ? std::max(ports - logicalPorts, 0) : ports;
}

struct Parameter {
    IntegerSetting setting;
    int32_t current;
    const char* description; // the setting's name in the event
};
using Parameters = std::array<Parameter, CONFIGURELOGIN_INDEX_COUNT>; // indexed by property

Parameters loadConfiguredLoginParameters(const ObjectRequest& request)
{
    const auto load = [](const char* key, int32_t minimum, int32_t maximum, int32_t usual, const char* description) {
        constexpr int32_t notLoaded = -9;
        return Parameter{{key, minimum, maximum, 1, true}, loadSetting(key, usual, notLoaded), description};
    };
    const int32_t base = portBase();
    const int32_t ports = switchRecord() ? switchRecord()->userPorts : 0;
    const int32_t highestMode = fisSwitch71FeatureCapable(switchHandle()) ? 2 : 1;
    openConfiguration(request);
    const auto enforce =
        load("switch.login.enforce_login", 0, highestMode, 0, "F-Port login parameters enforce FLOGI/FDISC login");
    return {
        load("switch.login.perSwitchMax", 1, 126 * base, 16 * base,
             "F-Port login parameters Maximum logins per switch"),
        load("switch.login.flogisPerSec", 0, ports, 0, "F-Port login parameters logins per second"),
        load("switch.login.stageInterval", 0, 10000, 0, "F-Port login parameters login stage interval"),
        load("switch.login.freeFdiscs", 0, 255, 0, "F-Port login parameters stage FDISC logins with busy reject"),
        enforce, // the mode as a number
        enforce, // and the same mode as a word
        load("switch.login.max_flogi_count", 0, 100, 100, "F-Port login parameters MAX num. of FLOGIs allowed"),
    };
}

template <typename Turn>
struct WithParameters : Turn {
    using Turn::Turn;
    const Parameter& parameter() const { return parameters[static_cast<size_t>(this->descriptor().index)]; }

    const Parameters parameters = loadConfiguredLoginParameters(*this);
};

using LoginGet = WithParameters<PropertyGet>;

void getNumber(LoginGet& get)
{
    get.value(get.parameter().current);
}

void getEnforceWord(LoginGet& get)
{
    if (const char* word = wordOfValue(enforceModes, get.parameter().current))
        get.value(word);
}

struct LoginSet : WithParameters<PropertySet> {
    using WithParameters::WithParameters;

    // Remembers the property for the event, which names only the last one.
    void handled(int64_t value) { lastDescription = parameter().description, lastValue = static_cast<int32_t>(value); }

    SettingStatus status; // result of the last change
    const char* lastDescription = "SUCCESS";
    int32_t lastValue = 0;
    VersionPair enforceMode; // written after the last property
};

void setConfigureParameter(LoginSet& set, const Parameter& parameter, int64_t value)
{
    const auto change = changeSetting(parameter.setting, value, parameter.current);
    set.status = change;
    set.commitNeeded |= !change.failed(); // an earlier request may have stored the value without a commit
}

void setNumber(LoginSet& set)
{
    set.handled(set.integer());
    setConfigureParameter(set, set.parameter(), set.integer());
    if (set.status.failed())
        set.report(settingError(set.status));
}

void requestEnforceMode(LoginSet& set)
{
    set.handled(set.integer());
    set.enforceMode.older = set.integer();
}

void requestEnforceWord(LoginSet& set)
{
    const auto mode = valueOfWord(enforceModes, set.text(), Match::Leading);
    if (!mode)
        return set.report(settingError({-1, "Invalid input for enforce login string attribute"}));
    set.handled(*mode);
    set.enforceMode.newer = mode;
}

void applyEnforceMode(LoginSet& set)
{
    set.commitNeeded = false; // setProperties has already committed what it stored
    const CommitAfterwards commit(set);
    if (set.enforceMode.differs())
        set.status = {SETTING_INVALID,
                      "The enforce-login and enforce-login-string elements must indicate the same mode "
                      "when both elements are present within the same request."};
    else if (const auto mode = set.enforceMode.value())
        setConfigureParameter(set, set.parameters[CONFIGURELOGIN_ENFORCELOGIN], *mode);
}

constexpr PropertyRule<LoginGet, LoginSet> rules[] = {
    {CONFIGURELOGIN_MAXLOGINS, getNumber, setNumber},
    {CONFIGURELOGIN_LOGINSPERSEC, getNumber, setNumber},
    {CONFIGURELOGIN_STAGEINTERVAL, getNumber, setNumber},
    {CONFIGURELOGIN_FREEFDISCS, getNumber, setNumber},
    {CONFIGURELOGIN_ENFORCELOGIN, getNumber, requestEnforceMode},
    {CONFIGURELOGIN_ENFORCELOGINSTRING, getEnforceWord, requestEnforceWord},
    {CONFIGURELOGIN_MAXFLOGIS, getNumber, setNumber},
};

} // namespace

MOX_Result mox_GetConfigureLoginInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    LoginGet get(session, *instance);
    return getProperties(get, rules);
}

// Answers only REST sessions. The class has no keys, so its only object is listed with its values.
MOX_Result mox_EnumerateConfigureLoginKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                           MOX_InstanceList* out)
{
    *out = nullptr;
    if (!isRestSession(session))
        return failure(MOX_NO_RESOURCES);
    return enumerateOne(session, id, targetWwn, out, mox_GetConfigureLoginInstance);
}

MOX_Result mox_SetConfigureLoginInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    LoginSet set(session, *instance);
    setProperties(set, rules);
    applyEnforceMode(set);
    if (set.status.failed())
        addObjectError(session, *instance, settingError(set.status));
    else
        raiseEvent(switchSettingChanged, set.lastDescription, set.lastValue);
    return success();
}

} // namespace mox
