// Zorvant_SwitchFCPort: the port's name, whether it is enabled, and the state of its link.
#include "platform/log.h"
#include "platform/text/values.h"
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/fclag.h"
#include "tarix/ficu.h"
#include "tarix/port_state.h"
#include "tarix/trunk.h"

namespace mox {

namespace {

// ---- Name

void getPortName(FcPortGet& get)
{
    // The buffer has room for 256 bytes, but the text given to the client is cut to 128.
    constexpr size_t longest = 128;
    char name[256] = "";
    const int code = portGetName(get.port, name);
    // Codes 0 and 1 both count as success. A negative code is reported and gives no value, while a
    // code above 1, such as 2, is reported and the name is still given.
    if (code < 0 || code > 1)
        get.report(portAnswer(get.port, code));
    if (code >= 0)
        get.value(cutText(textOfField(name), longest));
}

void setPortName(FcPortSet& set)
{
    // The std::string supplies the terminating zero that the call needs, and as a temporary it
    // lives until the call has returned.
    const int code = portSetName(set.port, std::string(set.text()).c_str());
    // Only negative codes are failures. The commit is asked for after a successful change only.
    if (code < 0)
        set.report(portAnswer(set.port, code));
    else
        set.commitAfterwards();
}

// ---- States

struct State {
    // The key of the row: stateOf compares it with the state in the port's record. The other three
    // fields are what OperationalStatus, OperationalStatusStr and EnabledState show for it.
    uint8_t record;
    int32_t status;
    const char* text;
    int32_t enabledState;
};
// One row feeds three properties, so they cannot contradict each other. An offline port, for
// example, reads as status 3, "offline" and enabled state 6.
constexpr State states[] = {
    {PortRecord::ONLINE, 2, "online", 2},
    {PortRecord::OFFLINE, 3, "offline", 6},
    {PortRecord::TESTING, 6, "testing", 7},
    {PortRecord::FAULTY, 5, "faulty", 20},
};
// The answer for a state that has no row. Its own `record` is not compared with anything, because
// it stands outside the table.
constexpr State undefined{0, 0, "undefined", 0};

// Returns a reference, so both the rows and `undefined` have to stay objects of static lifetime.
const State& stateOf(const FcPortGet& get)
{
    for (const auto& state : states) {
        if (state.record == get.record.state)
            return state;
    }
    return undefined;
}

// Values of the property RequestedState. Clients without REST always read `noRequest`.
constexpr int32_t toBeEnabled = 2;
// Besides the setter, showsDisabled compares a sent RequestedState with this value.
constexpr int32_t toBeDisabled = 6;
// For reading only: setRequestedState refuses 5 as invalid, and showsNoRequest tells whether an
// object carries it.
constexpr int32_t noRequest = 5;

void getRequestedState(FcPortGet& get)
{
    // REST clients get no stored request but one derived from the DISABLED flag of the record: 6
    // if it is set, otherwise 2.
    if (get.isRest())
        get.value(get.is(PortRecord::DISABLED) ? toBeDisabled : toBeEnabled);
    else
        get.value(noRequest);
}

void getTrunkMaster(FcPortGet& get)
{
    const int master = fportGetTMaster(get.handle, get.port);
    // A negative answer is an error only if the port is trunked. For other ports the negative
    // number itself becomes the value.
    if (master < 0 && get.isA(PortRecord::TRUNKED))
        get.report(portFailure(master, "portGetTMaster failed"));
    else
        get.value(master);
}

void getPhysicalState(FcPortGet& get)
{
    constexpr int32_t noCard = 1;
    // The order of the rows is their priority, since the first function that answers with more
    // than 0 decides. Port faults and hard faults share state 8.
    constexpr struct {
        int (*isSo)(SwitchHandle, int port);
        int32_t state;
    } physicalStates[] = {
        {fportPhysNoCard, noCard}, {fportPhysNoModule, 3}, {fportPhysLaserFalt, 4}, {fportPhysNoLight, 5},
        {fportPhysNoSync, 6},      {fportPhysInSync, 7},   {fportPhysPortFalt, 8},  {fportPhysHardFalt, 8},
        {fportPhysDiagFalt, 9},    {fportPhysLockRef, 10},
    };
    for (const auto& [isSo, state] : physicalStates) {
        if (isSo(get.handle, get.port) > 0)
            return get.value(state);
    }
    // Reached if no function said yes. Negative answers count as no, so a port whose queries all
    // fail also reads as having no card.
    get.value(noCard);
}

void getPhysicalStateText(FcPortGet& get)
{
    // Any answer but 0 counts as a logical port here, while getPortKind asks for exactly 1.
    const bool hasState =
        get.is(PortRecord::ACTIVE) || get.isA(PortRecord::LOGICAL) || fportLogicalPort(get.handle, get.port) != 0;
    // Active and logical ports are described by their port state, the others by their physical
    // state.
    const char* name = hasState ? fportStateName(get.handle, get.port) : fportPhysName(get.handle, get.port);
    const auto text = trimbuffer(name ? name : "");
    get.value(get.isRest() ? strToLowerCase(text) : text);
}

void getPortKind(FcPortGet& get)
{
    // Asked before the LOGICAL kind, so a port to which both apply is "Virtual".
    if (fportLogicalPort(get.handle, get.port) == 1)
        return get.value("Virtual");
    get.value(get.isA(PortRecord::LOGICAL) ? "Logical" : "Physical");
}

// ---- Enabling and disabling

int setEnabled(const FcPortSet& set, bool enabled)
{
    return enabled ? portEnableAudit(set.port) : portDisableAudit(set.port);
}

void reportEnabling(FcPortSet& set, int code, bool enabled)
{
    // The platform's own words are preferred; the fixed texts serve only for codes without any.
    const char* text = portOpErrMsg(code);
    set.report(portFailure(code, text ? text : enabled ? "Port Enable Failed" : "Port Disable Failed"));
}

// Tells the port channel, if the port is a member, that the port was enabled or disabled.
void tellChannel(const FcPortSet& set, bool enabled)
{
    const auto place = placeOf(set.port);
    bestEffort(fclag_member_admin_state_change(place.slot, place.port, enabled));
}

// The reason that a user has given for disabling the port, or an empty text.
std::string usersReason(int32_t port)
{
    // The record is checked first and the stored text is read last, so a port without a record, or
    // one disabled for another reason, costs no read. A failed read gives an empty text as well.
    const auto* record = usablePort(port);
    char text[256] = "";
    const bool isKnown =
        record && record->disableReason == DISABLED_BY_USERS_WORDS && portCfgReadDisableReason(port, text) == 0;
    return std::string(isKnown ? textOfField(text) : "");
}

// The switch OS forgets the reason when a disabled port is disabled again. If the request has it, too, it stays.
void keepReason(FcPortSet& set, const std::string& reason)
{
    // `reason` has to be read before the port is switched, because this compares it with what is
    // left afterwards. If the port had "maintenance", the request sends "maintenance" and the port
    // now has none, it is written again. A different reason in the request is not handled here.
    if (!reason.empty() && reason == set.sentReason && fportDisabled(set.handle, set.port) != 0 &&
        usersReason(set.port).empty())
        set.reportFailure(portSetDisableReason(set.port, reason.c_str()));
}

void setRequestedState(FcPortSet& set)
{
    const int64_t state = set.integer();
    if (state != toBeEnabled && state != toBeDisabled)
        return set.reportInvalid("invalid parameter");
    const auto reason = usersReason(set.port);
    // Each code but 0 is reported here, whereas setIsEnabled also accepts 1.
    if (const int code = setEnabled(set, state == toBeEnabled))
        reportEnabling(set, code, state == toBeEnabled);
    keepReason(set, reason);
}

void setIsEnabled(FcPortSet& set)
{
    const int64_t enabled = set.integer();
    if (enabled != 0 && enabled != 1)
        return set.reportInvalid("invalid parameter");
    // The channel hears of the change before the port itself is switched.
    tellChannel(set, enabled);
    // Asked before the switch, since usersReason goes by the current record of the port.
    const bool forgetsReason = enabled && !usersReason(set.port).empty();
    const int code = setEnabled(set, enabled);
    // A stored reason is cleared only once the port was enabled. If clearing fails, that is only
    // logged, and the request still counts as done.
    if (code != 0 && code != 1)
        reportEnabling(set, code, enabled);
    else if (forgetsReason && portCfgWriteDisableReason(set.port, "") != 0)
        MOX_LOG(Trace, "portCfgWriteDisableReason(%d) failed", set.port);
}

void reportPersistent(FcPortSet& set, int code, const char* text, const char* refusedByFicon)
{
    // In FMS mode every failure gets the text that points to the other option, whatever its code;
    // the code itself is passed on unchanged.
    if (code != 0)
        set.report(portFailure(code, ficu_fmsmode_get() == 1 ? refusedByFicon : text));
}

constexpr const char* disablingFailed = "Port Persistent Disable option failed.";
constexpr const char* enablingFailed = "portCfgPersistentEnable failed";

void disableForGood(FcPortSet& set)
{
    tellChannel(set, false);
    reportPersistent(set, portCfgPersistentDisableAudit(set.port, 1, 0), disablingFailed,
                     "Persistent disable option is not allowed in FMS Mode.Please use Port Disable option instead.");
}

// Ends the persistent disabling, which also enables the port. If the same request has the port as disabled, also if it
// is only sent back so, it is disabled again afterwards.
void enableForGood(FcPortSet& set, bool wasForGood)
{
    const auto* record = usablePort(set.port);
    const bool staysDisabled = wantsDisabled(set);
    // A port that was persistently disabled always goes on. Any other goes on only if its record
    // has the DISABLED flag and the request does not want it disabled, so an enabled port is left
    // alone.
    if (!wasForGood && (staysDisabled || !(record && record->flags & PortRecord::DISABLED)))
        return;
    // The channel is told the state in which the port is meant to end up, not the enabled state in
    // between.
    tellChannel(set, !staysDisabled);
    const int code = portCfgPersistentEnableAudit(set.port);
    reportPersistent(set, code, enablingFailed,
                     "Persistent enable option is not allowed in FMS Mode.Please use Port enable option instead.");
    // The second switch depends on the first: if persistent disabling could not be ended, the port
    // is not touched again.
    if (code == 0 && staysDisabled)
        if (const int disabled = unlessUnchanged(setEnabled(set, false)))
            reportEnabling(set, disabled, false);
}

void setPersistentlyDisabled(FcPortSet& set)
{
    const int isSo = fportPersistentlyDisabled(set.handle, set.port);
    const bool wanted = set.integer() != 0;
    // The present state is unknown, so nothing is changed. The text fits the direction that was
    // asked for.
    if (isSo < 0)
        return set.report(portFailure(isSo, wanted ? disablingFailed : enablingFailed));
    const auto reason = usersReason(set.port);
    // If the port is already persistently disabled and is to stay so, neither branch runs and only
    // keepReason is left to do.
    if (!wanted)
        enableForGood(set, isSo != 0);
    else if (isSo == 0)
        disableForGood(set);
    keepReason(set, reason);
}

void getPersistentlyDisabled(FcPortGet& get)
{
    get.switchIfKnown(fportPersistentlyDisabled(get.handle, get.port));
}

void getIsEnabled(FcPortGet& get)
{
    if (const int isDisabled = fportDisabled(get.handle, get.port); get.isKnown(isDisabled))
        get.value(isDisabled == 0);
}

// Each row holds a property, its reader and, if it can be written, its writer. ENABLEDSTATEREST
// goes by the flag in the record, while ISENABLED asks the platform.
constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_NETWORKADDRESSES, [](FcPortGet& get) { get.value(std::to_string(get.record.address)); }},
    {SWITCHFCPORT_PORTNAME, getPortName, setPortName},
    {SWITCHFCPORT_OPERATIONALSTATUS, [](FcPortGet& get) { get.value(stateOf(get).status); }},
    {SWITCHFCPORT_OPERATIONALSTATUSSTR, [](FcPortGet& get) { get.value(stateOf(get).text); }},
    {SWITCHFCPORT_ENABLEDSTATE, [](FcPortGet& get) { get.value(stateOf(get).enabledState); }},
    {SWITCHFCPORT_REQUESTEDSTATE, getRequestedState, setRequestedState},
    {SWITCHFCPORT_ENABLEDSTATEREST, [](FcPortGet& get) { get.value(!get.is(PortRecord::DISABLED)); }, setIsEnabled},
    {SWITCHFCPORT_ISENABLED, getIsEnabled},
    {SWITCHFCPORT_TRUNKED, [](FcPortGet& get) { get.value(get.isA(PortRecord::TRUNKED)); }},
    {SWITCHFCPORT_TRUNKMASTER, getTrunkMaster},
    {SWITCHFCPORT_PHYSICALSTATE, getPhysicalState},
    {SWITCHFCPORT_PHYSICALSTATESTRING, getPhysicalStateText},
    {SWITCHFCPORT_ISPRESENT, [](FcPortGet& get) { get.value(usablePort(get.port) != nullptr); }},
    {SWITCHFCPORT_PORTKIND, getPortKind},
    {SWITCHFCPORT_ISPERSISTENTLYDISABLED, getPersistentlyDisabled, setPersistentlyDisabled},
    {SWITCHFCPORT_ISPERSISTENTLYDISABLEDV2, getPersistentlyDisabled, setPersistentlyDisabled},
};

} // namespace

bool showsDisabled(const MOX_Instance& port)
{
    // One of the two properties is enough, even if the other one says enabled.
    return findInteger(port, ZORVANT_SWITCHFCPORT_ENABLEDSTATEREST_ID) == 0 ||
           findInteger(port, ZORVANT_SWITCHFCPORT_REQUESTEDSTATE_ID) == toBeDisabled;
}

bool showsNoRequest(const MOX_Instance& port)
{
    return findInteger(port, ZORVANT_SWITCHFCPORT_REQUESTEDSTATE_ID) == noRequest;
}

bool wantsDisabled(const FcPortSet& set)
{
    // Stricter than showsDisabled: a request to enable in either property outweighs the disabled
    // state that was sent.
    return set.isSentDisabled && findInteger(set.instance, ZORVANT_SWITCHFCPORT_ENABLEDSTATEREST_ID) != 1 &&
           findInteger(set.instance, ZORVANT_SWITCHFCPORT_REQUESTEDSTATE_ID) != toBeEnabled;
}

const FcPortRules fcPortStateRules = rules;

} // namespace mox
