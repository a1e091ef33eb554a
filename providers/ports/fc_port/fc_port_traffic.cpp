// Zorvant_SwitchFCPort: how many devices log in through the port (NPIV), and the rates and priorities of their traffic.
#include "platform/ports/port_speeds.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/ag.h"
#include "tarix/port_state.h"

namespace mox {

namespace {

// ---- NPIV

constexpr const char* notForIcl = "Not Applicable for ICL ports";

bool mayHaveNpiv(FcPortGet& get)
{
    // The type of the port is asked for only in access gateway mode and for REST clients. Other
    // clients also see NPIV values on N-ports; ICL ports have none for anybody.
    const bool isUplink = get.reading.inAccessGateway && get.isRest() && agd_get_port_type(get.port) == AG_N_PORT;
    return get.onlyIf(!isUplink && !get.isIcl());
}

bool isNpivOn(const PortWords& settings, const PortWords& capabilities)
{
    // The `npiv` bit counts only if `npivChosen` is set. Otherwise the default holds: with both
    // `npivChosen` and `npivOffAtFirst` clear, NPIV is on.
    return settings.has(PortConfig::npivChosen) ? settings.has(PortConfig::npiv)
                                                : !capabilities.has(PortCapability::npivOffAtFirst);
}

void getNpiv(FcPortGet& get)
{
    // Settings and capabilities must both be there before they are used, hence the order. A port
    // that lacks NPIV reads as off whatever its settings say.
    if (mayHaveNpiv(get) && get.hasSettings() && get.hasCapabilities())
        get.value(!get.capabilities().has(PortCapability::noNpiv) && isNpivOn(get.settings(), get.capabilities()));
}

// Returns why the port's NPIV settings cannot be changed, or NULL. Also reads the port's settings again.
const char* npivRefusal(FcPortSet& set)
{
    if (fportICLPort(set.handle, set.port))
        return notForIcl;
    if (hasKind(set.port, PortRecord::ETHERNET))
        return "Not applicable on Ethernet ports.";
    const auto settings = portSettings(set.port);
    if (settings.status != 0)
        return "portGetCfgBm failed";
    // Stored only after a successful read, so a failure leaves the earlier settings in `set`.
    set.settings = settings;
    if (!inAccessGatewayMode())
        return nullptr;
    // This and the check for N-ports apply in access gateway mode only.
    if (agd_is_policyenabled(AG_AUTO_POLICY) && agd_get_port_type(set.port) == AG_OFFLINE_PORT)
        return "This operation is not allowed on offline ports in Auto Policy";
    return settings.has(PortConfig::nport) ? "Not Applicable for N-ports" : nullptr;
}

bool hasLogins(int32_t port)
{
    constexpr uint32_t loggedIn = PortRecord::F_PORT | uint32_t{KIND_LOGGED_IN};
    const auto* record = usablePort(port);
    // Members of F-port trunks count at once. Other ports need both bits of `loggedIn`, so an
    // F-port on which nothing has logged in does not count, nor does a port flagged NOT_F_PORT.
    return record && (record->kind & PortRecord::F_TRUNK_MEMBER ||
                      (!(record->flags & PortRecord::NOT_F_PORT) && (record->kind & loggedIn) == loggedIn));
}

void setNpiv(FcPortSet& set)
{
    const auto capabilities = portCapabilities(set.port);
    if (capabilities.status != 0)
        return set.report(unknownCapabilities(capabilities.status));
    const int32_t enable = set.number();
    // Comes before the refusals, so a client that sends back the present value gets no error, not
    // even on an ICL port. The comparison is between numbers: 1 equals on and 0 equals off.
    if (enable == isNpivOn(set.settings, capabilities))
        return;
    if (const char* refusal = npivRefusal(set))
        return set.decline(refusal);
    // Every code but 0 ends the work here, also one that unlessUnchanged lets pass, so the port is
    // neither bounced nor logged.
    if (const int code = portCfgSetNPIVPort(set.port, enable, 1))
        return set.reportCode(set.property, unlessUnchanged(code), portCodeText(set.port, code));
    // Devices that are logged in have to log in again under the new setting. In access gateway
    // mode enabling always bounces the port, disabling only if there are logins.
    const bool hasToLogInAgain = hasLogins(set.port) || (enable == 1 && inAccessGatewayMode());
    // If the bounce fails, the opposite setting is written back and no audit entry is made.
    if (hasToLogInAgain && !set.bounce(set.property, std::chrono::milliseconds(50)))
        return bestEffort(portCfgSetNPIVPort(set.port, !enable, 1));
    port_audit_log(PORT_AUDIT_NPIV, set.port);
}

void getLoginLimit(FcPortGet& get)
{
    get.valueIfKnown(fportGetNpivLimit(get.handle, get.port));
}

void getLoginLimitIfAny(FcPortGet& get)
{
    // The plain property skips this check and asks for the limit on every port.
    if (mayHaveNpiv(get))
        getLoginLimit(get);
}

void setLoginLimit(FcPortSet& set)
{
    // An unchanged limit from a REST client passes silently. Without this, sending an object back
    // would be declined on ICL ports.
    if (set.isRest() && set.number() == fportGetNpivLimit(set.handle, set.port))
        return;
    if (fportICLPort(set.handle, set.port))
        return set.decline(notForIcl);
    set.reportAnswer(set.property, unlessUnchanged(portCfgSetNpivLimit(set.port, set.number(), set.message())));
}

// ---- Rates and priorities

bool isPhysical(FcPortSet& set)
{
    // Declines on the caller's behalf, so after false the caller only has to return.
    const bool isLogical = hasKind(set.port, PortRecord::LOGICAL);
    if (isLogical)
        set.decline("Port Operation Invalid forlogical Eport");
    return !isLogical;
}

void getRateLimit(FcPortGet& get)
{
    if (!get.knowsSettings())
        return;
    const auto* words = get.settings().words;
    // The speed code is stored in two fields. High 1 and low 3, for example, give 1 * 16 + 3 = 19,
    // which is then converted to the speed.
    const auto code = PortConfig::rateLimitHigh.numberIn(words) * 16 + PortConfig::rateLimitLow.numberIn(words);
    get.value(mox_convertSpeedtoMB(static_cast<int32_t>(code)));
}

void getRateLimitIfAny(FcPortGet& get)
{
    if (get.onlyIf(get.capabilities().has(PortCapability::rateLimit)))
        getRateLimit(get);
}

void limitRate(FcPortSet& set, int32_t speedCode)
{
    // A rate of 0 turns the limit off; every other number turns it on with the given code.
    set.reportAnswer(set.property,
                     portCfgQosPortAudit(set.port, set.number() == 0 ? RATE_LIMIT_OFF : RATE_LIMIT_ON, speedCode));
}

void setRateLimit(FcPortSet& set)
{
    if (isPhysical(set))
        limitRate(set, mox_convertMBtoSpeed(set.number()));
}

void setKnownRateLimit(FcPortSet& set)
{
    if (!isPhysical(set))
        return;
    const int32_t speedCode = mox_convertMBtoSpeed(set.number());
    // A speed without a code is declined before the platform is asked to change anything.
    if (speedCode == -1)
        return set.decline("Invalid speed as input");
    limitRate(set, speedCode);
}

void getQos(FcPortGet& get)
{
    get.switchIfKnown(portQos_state(get.port));
}

// QoS can be on by default. Turning it on is therefore passed to the platform even if it is on already, on ports where
// it can be configured.
void setQos(FcPortSet& set)
{
    const bool enable = set.number() != 0;
    const int isOn = portQos_state(set.port);
    // A negative answer means that the state is unknown. Then `isSo` is false and the request is
    // carried out.
    const bool isSo = isOn >= 0 && enable == (isOn != 0);
    // Turning off what is off ends here for every port. Turning on what is on ends here only for
    // ICL and logical ports, so a logical port is not declined for a value it already has.
    if (isSo && (!enable || fportICLPort(set.handle, set.port) || hasKind(set.port, PortRecord::LOGICAL)))
        return;
    if (isPhysical(set))
        set.reportAnswer(set.property, unlessUnchanged(portCfgQosPortAudit(set.port, enable ? QOS_ON : QOS_OFF, 0)));
}

void setDefaultQos(FcPortSet& set)
{
    // Writing 0 changes nothing: this property can only restore the default.
    if (isPhysical(set) && set.number() != 0)
        set.reportAnswer(set.property, portCfgQosPortAudit(set.port, QOS_DEFAULT, 0));
}

void getCsctl(FcPortGet& get)
{
    // CS_CTL reads as on only if the port is capable of it and it is configured. If either source
    // is unknown, no value is given.
    if (get.knowsCapabilities() && get.knowsSettings())
        get.value(get.capabilities().has(PortCapability::csctl) && get.settings().has(PortConfig::csctl));
}

int changeCsctl(const FcPortSet& set)
{
    return portCfgQosPortAudit(set.port, set.number() == 0 ? CSCTL_OFF : CSCTL_ON, 0);
}

void setCsctlQuietly(FcPortSet& set)
{
    // Without a valid switch the request is passed over and no error is reported here. The
    // property CSCTLENABLED skips this check and reports the answer without unlessUnchanged.
    if (set.hasValidSwitch())
        set.reportAnswer(set.property, unlessUnchanged(changeCsctl(set)));
}

// Properties that come in two versions share their functions, so a change to one applies to both.
// The REST properties of CS_CTL have no reader here, only a writer.
constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_ISNPIVENABLED, getNpiv, setNpiv},
    {SWITCHFCPORT_ISNPIVENABLEDV2, getNpiv, setNpiv},
    {SWITCHFCPORT_NPIVLOGINLIMIT, getLoginLimit, setLoginLimit},
    {SWITCHFCPORT_NPIVLOGINLIMITREST, getLoginLimitIfAny, setLoginLimit},
    {SWITCHFCPORT_RATELIMIT, getRateLimit, setRateLimit},
    {SWITCHFCPORT_RATELIMITREST, getRateLimitIfAny, setKnownRateLimit},
    {SWITCHFCPORT_ISQOSENABLED, getQos, setQos},
    {SWITCHFCPORT_ISQOSENABLEDV2, getQos, setQos},
    {SWITCHFCPORT_QOSCONFIG, keepAsGiven, setDefaultQos},
    {SWITCHFCPORT_CSCTLENABLEDREST, nullptr, setCsctlQuietly},
    {SWITCHFCPORT_CSCTLENABLEDRESTV2, nullptr, setCsctlQuietly},
    {SWITCHFCPORT_CSCTLENABLED, getCsctl, [](FcPortSet& set) { set.reportAnswer(set.property, changeCsctl(set)); }},
};

} // namespace

const FcPortRules fcPortTrafficRules = rules;

} // namespace mox
