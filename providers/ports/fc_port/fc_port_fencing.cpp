// Zorvant_SwitchFCPort: taking a port out of service, which the port itself, the monitoring suite or a user can do, and
// the reason for it.
#include "platform/log.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/ficu.h"
#include "tarix/port_state.h"

namespace mox {

namespace {

// ---- By the port itself

void changeAutoDisable(FcPortSet& set, AutoDisableAction action, int32_t events)
{
    int isOn = set.settings.has(PortConfig::autoDisable);
    int eventsNow = 0;
    if (const int code = unlessUnchanged(portCfgAutoDisable(set.port, action, events, &isOn, &eventsNow)))
        set.reportRefusal(set.property, code);
}

void setAutoDisable(FcPortSet& set)
{
    if (!set.isAlready(PortConfig::autoDisable))
        changeAutoDisable(set, set.number() ? AUTO_DISABLE_ON : AUTO_DISABLE_OFF, 0);
}

void getEvents(FcPortGet& get)
{
    if (get.knowsSettings())
        get.value(PortConfig::autoDisableEvents.numberIn(get.settings().words));
}

// ---- By the monitoring suite

bool actsAsEPort(const PortRecord& record)
{
    const bool followsMaster = record.kind & PortRecord::TRUNKED && !(record.kind & PortRecord::ISL_TRUNK_MASTER);
    return record.kind & PortRecord::E_PORT && !followsMaster && !(record.kind & KIND_VIRTUAL) &&
           !(record.flags & PortRecord::NOT_F_PORT);
}

void tellMainframe(int32_t port, FicuPortNotice::Type type, int32_t reason)
{
    if (ficu_fmsmode_get() != 1)
        return;
    const auto* record = usablePort(port);
    const auto object = record && actsAsFPort(*record)   ? FicuPortNotice::F_PORT
                        : record && actsAsEPort(*record) ? FicuPortNotice::E_PORT
                                                         : FicuPortNotice::OTHER_PORT;
    const FicuPortNotice notice{type, object, reason, MOX_ERROR, port, {}};
    bestEffort(ficu_PELK_notify_rule_triggered_action(&notice));
    MOX_LOG(Trace, "notifytype:%d,objtype:%d,reason:%d,port:%d ,severity:%d", type, object, reason, port,
            notice.severity);
}

void getReasonCode(FcPortGet& get)
{
    get.value(get.record.disableReason);
}

void fence(FcPortSet& set)
{
    if (set.ignoresReason(set.number()))
        return;
    int code = fportDisabled(set.handle, set.port);
    if (code > 0)
        return;
    if (code == 0)
        code = fportDoDisable(set.handle, set.port, 2, set.number());
    MOX_LOG(Trace, "portSetPELKDisableReason(%d) returned: %d, reason: %d", set.port, code, set.number());
    if (code != 0)
        return set.report(libraryError(code, "Unable to set port Pelk disable reason"));
    tellMainframe(set.port, FicuPortNotice::FENCED, set.number());
}

enum FenceFailure { NotStored = -1, NotDisabled = -2 };

int disableWithReason(const FcPortSet& set)
{
    if (fportDoDisable(set.handle, set.port, 2, set.number()) < 0)
        return NotDisabled;
    if (fportCfgDoPersistentDisableReasonSet(set.handle, set.port, set.number()) < 0)
        return NotStored;
    return portcfg_commit();
}

void fenceForGood(FcPortSet& set)
{
    constexpr int wasSoAlready = 1;
    if (set.ignoresReason(set.number()))
        return;
    const int stored = fportCfgPersistent(set.handle, set.port, 1);
    if (stored == wasSoAlready)
        return;
    const int code = stored < 0 ? int{NotStored} : disableWithReason(set);
    if (code == 0)
        return;
    if (stored >= 0) // without this, the same request would find nothing to do when it is sent again
        bestEffort(fportCfgPersistent(set.handle, set.port, 0));
    set.report(libraryError(code, "Unable to set port Pelk persistent disable reason"));
}

// ---- By a user

void decommission(FcPortSet& set)
{
    int code = fportDisabled(set.handle, set.port);
    if (code > 0)
        return;
    if (set.number() == 0)
        return set.reportInvalid("invalid parameter");
    if (code == 0)
        code = portDecommissionRequest(set.port, 0, -1);
    if (code == 0)
        return tellMainframe(set.port, FicuPortNotice::DECOMMISSIONED, -1);
    char text[1024] = "";
    printPortDecommissionErrorStr(code, text, sizeof text - 1);
    set.report(platformError(code, text, MOX_ERROR, MOX_AREA_FABRIC));
}

struct Reason {
    Reason(SwitchHandle handle, int32_t port)
    {
        const auto* record = usablePort(port);
        isOfUser = record && record->disableReason == DISABLED_BY_USERS_WORDS;
        if (isOfUser)
            portGetDisableReasonUsrStr(port, text, disableReasonLength);
        else
            code = fportGetDisableReasonStr(handle, port, text);
        text[sizeof text - 1] = '\0';
    }

    bool isOfUser;
    int code = 0; // negative: the reason cannot be read
    char text[256] = "";
};

void getReason(FcPortGet& get)
{
    if (!get.onlyIf(fportDisabled(get.handle, get.port) > 0))
        return;
    if (const Reason reason(get.handle, get.port); get.isKnown(reason.code))
        get.value(std::string_view(reason.text));
}

mox_obj_err_t reasonNotSet(int code)
{
    return portFailure(code, "unable to set port disable reason.");
}

// Stores a user's reason for the disabled port. It cannot replace one that the system has given.
std::optional<mox_obj_err_t> storeReason(const FcPortSet& set)
{
    const int isDisabled = fportDisabled(set.handle, set.port);
    const std::string wanted(set.text());
    if (isDisabled == 0 && (wanted.empty() || wanted == "None") && !set.isSingle) // none, as ports show it
        return std::nullopt;
    if (isDisabled == 0)
        return libraryError(MOX_NOT_FOUND, "port not disabled.");
    const Reason now(set.handle, set.port);
    if (const int code = std::min(isDisabled, now.code); code < 0)
        return reasonNotSet(code);
    const bool isOfSystem = !now.isOfUser && !std::string_view("None").starts_with(now.text);
    if (isOfSystem ? wanted.starts_with(now.text) : wanted == now.text)
        return std::nullopt;
    if (isOfSystem)
        return portFailure(-1, "system defined disable reason cannot be changed.");
    if (wanted.size() > disableReasonLength)
        return libraryError(MOX_INVALID_PARAMETER, "invalid length for disable reason.");
    if (!now.isOfUser && wanted.empty()) // there is no reason to remove
        return std::nullopt;
    const int code = portSetDisableReason(set.port, wanted.c_str());
    MOX_LOG(Trace, "portSetDisableReason(%d) returned: %d, reason: %s", set.port, code, wanted.c_str());
    return code == 0 ? std::nullopt : std::optional(reasonNotSet(code));
}

void setReason(FcPortSet& set)
{
    if (const auto refusal = storeReason(set)) {
        set.report(*refusal);
        set.stop();
    }
}

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_PORTAUTODISABLE, nullptr, setAutoDisable},
    {SWITCHFCPORT_PORTAUTODISABLEV2, nullptr, setAutoDisable},
    {SWITCHFCPORT_PADEVENT, getEvents,
     [](FcPortSet& set) { changeAutoDisable(set, AUTO_DISABLE_EVENTS, set.number()); }},
    {SWITCHFCPORT_PORTPELKDISABLEREASON, getReasonCode, fence},
    {SWITCHFCPORT_PORTPELKPERSISTENTDISABLEREASON, getReasonCode, fenceForGood},
    {SWITCHFCPORT_PORTDISABLEREASON, getReason, setReason},
    {SWITCHFCPORT_PORTDECOM, keepAsGiven, decommission},
};

} // namespace

const FcPortRules fcPortFencingRules = rules;

} // namespace mox
