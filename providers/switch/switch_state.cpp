// Zorvant_Switch: whether the switch is enabled, how healthy it is, and its beacon.
#include "platform/allocated.h"
#include "platform/switch/features.h"
#include "platform/switch/switch_records.h"
#include "providers/common/flag_answer.h"
#include "providers/switch/classes.h"
#include "providers/switch/switch.h"
#include "tarix/md.h"

namespace mox {

namespace {

// A state of the platform, with the number and the text that clients get.
struct State {
    int platform;
    int32_t number;
    const char* text;
};
constexpr State states[] = {{1, 2, "enabled"}, {2, 3, "disabled"}, {4, 7, "testing"}};
constexpr State unknownState = {0, 0, "unknown"};
constexpr int32_t enabledState = 2;
constexpr int32_t disabledState = 3;

const State& currentState()
{
    const int platform = fswitchStateGet(switchHandle());
    const auto state = std::find_if(std::begin(states), std::end(states),
                                    [&](const State& state) { return state.platform == platform; });
    return state == std::end(states) ? unknownState : *state;
}

void getState(SwitchGet& get)
{
    get.value(currentState().number);
}

void getEnabled(SwitchGet& get)
{
    const int platform = fswitchStateGet(switchHandle());
    if (platform < 0)
        showUnread(get, applicationError(platform, "fswitchStateGet failed"));
    else
        get.value(platform == states[0].platform);
}

void getOperationalStatus(SwitchGet& get)
{
    constexpr int32_t unknown = 0;
    constexpr int32_t statusOfHealth[] = {unknown, 6, 3, 2}; // down, marginal, healthy
    get.value(unknown);
    if (!is_pelk_enabled())
        return;
    SwitchHealth health{};
    if (const int status = md_get_SSP_data(&health))
        get.report(platformError(status, "md_get_SSP_data failed", MOX_ERROR, MOX_AREA_PELK));
    else if (health.state > 0 && health.state < static_cast<int32_t>(std::size(statusOfHealth)))
        get.value(statusOfHealth[health.state]);
}

void getStatusReason(SwitchGet& get)
{
    constexpr size_t longest = 499;
    if (!is_pelk_enabled())
        return;
    SwitchHealth health{};
    if (md_get_SSP_data(&health) != 0)
        return get.value("Unknown");
    const auto reason = "Switch Status is " + std::string(textOfField(health.status)) +
                        ". Contributors:" + std::string(textOfField(health.contributors));
    get.value(reason.substr(0, longest));
}

void getSupportedStates(SwitchGet& get)
{
    get.texts(std::vector<std::string>{"Online", "Offline", "Testing", "Faulty", "Segmented"});
}

// Enables or disables the switch if the request has one of the two values. Any other value is refused.
void setState(SwitchSet& set, int32_t enabling, int32_t disabling)
{
    const int64_t wanted = set.integer();
    if (wanted != enabling && wanted != disabling)
        return set.reportInvalid("invalid parameter");
    set.lastEnabling = wanted == enabling;
    enableSwitch(set, *set.lastEnabling);
}

void getBeacon(SwitchGet& get)
{
    showFlag(get, fswitchBeaconGet(switchHandle()), "switchBeaconGet failed");
}

void setBeacon(SwitchSet& set)
{
    if (const int status = fswitchBeaconSet(switchHandle(), static_cast<int>(set.integer())))
        set.report(platformError(status, "switchBeaconSet failed", MOX_ERROR, MOX_AREA_SECURITY));
}

constexpr SwitchRule rules[] = {
    {SWITCH_OPERATIONALSTATUS, getOperationalStatus},
    {SWITCH_STATUSREASON, getStatusReason},
    {SWITCH_ENABLEDSTATE, getState, [](SwitchSet& set) { setState(set, enabledState, disabledState); }},
    {SWITCH_ENABLEDSTATEREST, getEnabled, [](SwitchSet& set) { setState(set, true, false); }},
    {SWITCH_OPERATIONALSTATUSREST, getState},
    {SWITCH_OPERATIONALSTATUSRESTSTR, [](SwitchGet& get) { get.value(currentState().text); }},
    {SWITCH_REQUESTEDSTATE, [](SwitchGet& get) { get.value(5); }},
    {SWITCH_SUPPORTED_SWITCH_STATES, getSupportedStates},
    {SWITCH_OPERATINGMODE, [](SwitchGet& get) { get.value(std::max(getSwitchOperationMode(), 0)); }},
    {SWITCH_BEACON, getBeacon, setBeacon},
    {SWITCH_SWITCHBEACON, getBeacon},
};

} // namespace

const SwitchRules switchStateRules = rules;

std::pair<Setting, Setting> switchState(SwitchSet& set)
{
    const auto* state = find(set.instance, ZORVANT_SWITCH_ENABLEDSTATE_ID);
    const auto* stateRest = find(set.instance, ZORVANT_SWITCH_ENABLEDSTATEREST_ID);
    const bool isDisabled = state && integerOf(*state) == disabledState;
    const bool isDisabledRest = stateRest && integerOf(*stateRest) == 0;
    set.isShownDisabled = isDisabled || isDisabledRest;
    // A plain request may disable the switch, change something that needs this, and enable it again. Then both count.
    const bool bothCount = !set.isRest() && state && stateRest && isDisabled != isDisabledRest &&
                           std::abs(state->place - stateRest->place) > 1;
    // Both say "disabled", so neither contradicts the other, though EnabledStateRest also reads so during a test. As
    // two settings that decide about each other, they are never refused.
    if (isDisabled && isDisabledRest)
        return {{{&ZORVANT_SWITCH_ENABLEDSTATE_ID}, {&ZORVANT_SWITCH_ENABLEDSTATEREST_ID}},
                {{&ZORVANT_SWITCH_ENABLEDSTATEREST_ID}, {&ZORVANT_SWITCH_ENABLEDSTATE_ID}}};
    // Disabling the switch for good undoes an order to enable it, but not one to disable it: a command can enable the
    // switch until it restarts.
    const bool isDisabledForGood = findInteger(set.instance, ZORVANT_SWITCH_PERSISTENTENABLEDSTATE_ID) == 0;
    return {bothCount ? Setting() : Setting(&ZORVANT_SWITCH_ENABLEDSTATE_ID, &ZORVANT_SWITCH_ENABLEDSTATEREST_ID),
            {{isDisabled ? nullptr : &ZORVANT_SWITCH_ENABLEDSTATE_ID,
              isDisabledRest ? nullptr : &ZORVANT_SWITCH_ENABLEDSTATEREST_ID},
             {isDisabledForGood ? &ZORVANT_SWITCH_PERSISTENTENABLEDSTATE_ID : nullptr},
             Setting::LaterInRequest,
             bothCount}};
}

bool wantsDisabled(const SwitchSet& set)
{
    if (set.lastEnabling)
        return !*set.lastEnabling;
    const bool isEnabledLater = findInteger(set.instance, ZORVANT_SWITCH_ENABLEDSTATE_ID) == enabledState ||
                                findInteger(set.instance, ZORVANT_SWITCH_ENABLEDSTATEREST_ID) == 1;
    return set.isShownDisabled && !isEnabledLater && switchIsDisabled();
}

void enableSwitch(SwitchSet& set, bool enabled)
{
    const int status = enabled ? switchEnableAudit(switchHandle()) : switchDisableAudit(switchHandle());
    if (status != 0)
        set.report(platformError(status, enabled ? "switchEnable failed" : "switchDisable failed", MOX_ERROR,
                                 MOX_AREA_APPLICATION));
}

} // namespace mox
