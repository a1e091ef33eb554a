// Zorvant_Switch: Access Gateway mode, and the settings of a switch in this mode.
#include "platform/allocated.h"
#include "platform/log.h"
#include "platform/text/words.h"
#include "providers/common/delayed_reboot.h"
#include "providers/common/flag_answer.h"
#include "providers/switch/classes.h"
#include "providers/switch/switch.h"
#include "tarix/ag.h"
#include "tarix/ag_mode.h"

namespace mox {

namespace {

mox_obj_err_t gatewayError(int operation, int code)
{
    char text[1024] = "";
    ag_errto_string(operation, code, text, sizeof text);
    return platformError(code, textOfField(text), MOX_ERROR, MOX_AREA_ACCESS_GATEWAY);
}

// ---- The mode

enum AgMode : int32_t { UNSUPPORTED = 0, DISABLED = 1, ENABLED = 3 };
constexpr Word<> modes[] = {{"disabled", DISABLED}, {"enabled", ENABLED}, {"not-supported", UNSUPPORTED}};

AgMode currentMode()
{
    if (!ag_mode_supported())
        return UNSUPPORTED;
    return inAccessGatewayMode() ? ENABLED : DISABLED;
}

// Stores the mode, which takes effect when the switch restarts.
int agModeOperation(bool enable)
{
    const int status = agd_mode_set(enable);
    if (status == 0)
        bestEffort(snmpAGCfgUpdate(enable)); // the mode changes even if this fails
    return status;
}

void changeMode(SwitchSet& set, int64_t wanted)
{
    if (wanted == UNSUPPORTED && !ag_mode_supported())
        return;
    if (wanted != DISABLED && wanted != ENABLED)
        return set.reportInvalid("Invalid parameter");
    const bool enable = wanted == ENABLED;
    if (enable == inAccessGatewayMode() || std::exchange(set.agModeChangeDone, true))
        return;
    const int status = agModeOperation(enable);
    MOX_LOG(Debug, "agModeOperation rc:%d mode:%d val:%d", status, enable, static_cast<int>(wanted));
    if (status != 0)
        return set.report(
            gatewayError(enable ? AG_ENABLING : AG_DISABLING, agd_get_error_code_from_error_bitmap(status)));
    set.reboot = {&set.descriptor(), enable ? "agmode enable" : "agmode disable"};
}

void setModeWord(SwitchSet& set)
{
    changeMode(set, valueOfWord(modes, set.text(), Match::Leading).value_or(UNSUPPORTED));
}

// ---- The distribution of F-ports over N-ports

bool requireAccessGateway(PropertyTurn& turn, int32_t severity)
{
    if (inAccessGatewayMode())
        return true;
    turn.report(platformError(MOX_FEATURE_OFF, "AG mode not enabled or AG not supported in this platform", severity,
                              MOX_AREA_ACCESS_GATEWAY));
    return false;
}

template <int (*isEnabled)()>
void getBalancing(SwitchGet& get)
{
    if (!requireAccessGateway(get, MOX_WARNING))
        return;
    const int answer = isEnabled();
    if (answer == 0 || answer == 1 || answer == AG_BALANCING_NOT_APPLICABLE)
        get.value(answer);
    else
        get.report(gatewayError(AG_ANY_OPERATION, answer));
}

void balance(SwitchSet& set, bool isValid, AgBalancing action, int kind)
{
    if (!requireAccessGateway(set, MOX_ERROR))
        return;
    if (!isValid)
        return set.reportInvalid("Invalid Input Value");
    if (const int code = agd_automapbalance(action, kind, -1, -1))
        set.report(gatewayError(AG_ANY_OPERATION, code));
}

template <AgPortKind kind>
void setBalancing(SwitchSet& set)
{
    const int64_t on = set.integer();
    balance(set, on == 0 || on == 1, on ? AG_BALANCING_ENABLE : AG_BALANCING_DISABLE, kind);
}

// ---- Advanced Device Security

void getAdsPolicy(SwitchGet& get)
{
    showFlag(get, agd_is_policyenabled(AG_ADS_POLICY), "Get ADS Policy operation failed");
}

void setAdsPolicy(SwitchSet& set)
{
    if (aglib_setpolicy(AG_ADS_POLICY, set.integer() != 0) != 0)
        set.report(platformError(MOX_NOT_FOUND, "Set ADS Policy operation failed", MOX_ERROR, MOX_AREA_ACCESS_GATEWAY));
}

constexpr SwitchRule rules[] = {
    {SWITCH_ISAGMODE, [](SwitchGet& get) { get.value(static_cast<int32_t>(currentMode())); },
     [](SwitchSet& set) { changeMode(set, set.integer()); }},
    {SWITCH_ISAGMODESTRING, [](SwitchGet& get) { get.value(wordOfValue(modes, currentMode())); }, setModeWord},
    {SWITCH_AUTOMAPBALANCEFPORTS, getBalancing<agd_is_automapbal_fport_enabled>, setBalancing<AG_F_PORTS>},
    {SWITCH_AUTOMAPBALANCENPORTS, getBalancing<agd_is_automapbal_nport_enabled>, setBalancing<AG_N_PORTS>},
    {SWITCH_FORCEAUTOMAPBALANCE, keepAsGiven,
     [](SwitchSet& set) { balance(set, set.integer() == 1, AG_BALANCING_FORCE, -1); }},
    {SWITCH_ADSPOLICY, getAdsPolicy, setAdsPolicy},
};

} // namespace

const SwitchRules switchAccessGatewayRules = rules;

void checkAccessGatewayMode(const MOX_Instance& instance)
{
    const auto word = findText(instance, ZORVANT_SWITCH_ISAGMODESTRING_ID);
    if (!word)
        return;
    const auto mode = valueOfWord(modes, *word, Match::Leading);
    if (!mode)
        fail(MOX_INVALID_PARAMETER, "invalid inputs");
    if (findInteger(instance, ZORVANT_SWITCH_ISAGMODE_ID).value_or(*mode) != *mode)
        fail(MOX_INVALID_PARAMETER);
}

void rebootForAccessGatewayMode(SwitchSet& set)
{
    if (set.reboot && !startRebootCommand({"-s", "-f", "-r", set.reboot->reason}))
        addPropertyError(set.session, set.instance, *set.reboot->cause,
                         libraryError(MOX_FAILED, "The mode has changed, but the switch could not be rebooted"));
}

} // namespace mox
