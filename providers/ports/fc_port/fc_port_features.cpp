// Zorvant_SwitchFCPort: features that a single call of the platform changes, without waiting for other properties.
#include "platform/events.h"
#include "platform/text/words.h"
#include "providers/common/service_errors.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/isw.h"

namespace mox {

namespace {

constexpr uint32_t applicationHeaderChanged = 0x3f0050;

template <int (*change)(int port, int value)>
void setFeature(FcPortSet& set)
{
    set.reportFailure(unlessUnchanged(change(set.port, set.number())));
}

// ---- Links between switches

void setEportDisabled(FcPortSet& set)
{
    if (const int code = portCfgEportAudit(set.port, set.number(), 0))
        set.report(portFailure(code, "portCfgEport failed"));
}

void setIslReady(FcPortSet& set)
{
    if (!set.isRest() || !set.isAlready(PortConfig::islReady))
        set.reportAnswer(set.property, unlessUnchanged(portCfgIslInteropAudit(set.port, set.number())));
}

void setTrunking(FcPortSet& set)
{
    if (set.isAlready(PortConfig::trunking))
        return;
    if (set.number() != 0 && set.number() != 1)
        return set.reportInvalid("invalid parameter");
    set.reportAnswer(set.property, unlessUnchanged(portCfgTrunkPortAudit(set.port, set.number(), set.message())));
}

void getCreditRecoveryActive(FcPortGet& get)
{
    if (get.onlyIf(get.capabilities().has(PortCapability::creditRecovery)))
        get.switchIfKnown(fportCreditRecovery(get.handle, get.port));
}

void setCreditRecovery(FcPortSet& set)
{
    const auto capabilities = portCapabilities(set.port);
    if (capabilities.status != 0)
        return set.report(unknownCapabilities(capabilities.status));
    const int32_t now = !set.settings.has(PortConfig::noCreditRecovery);
    if (capabilities.has(PortCapability::creditRecovery) && set.number() == now)
        return;
    if (set.hasValidSwitch())
        set.reportFailure(unlessUnchanged(portCfgCreditRecoveryPort(set.port, set.number() == 0)));
}

// ---- Mirrors and frames

void setMirror(FcPortSet& set)
{
    set.reportFailure(portCfgMirrorPort(set.port, set.number(), 0));
}

void setValidatedMirror(FcPortSet& set)
{
    if (!set.hasValidSwitch())
        return;
    const int verdict = portCfgValidateMirrorPort(set.port, set.number(), 0);
    set.reportFailure(unlessUnchanged(verdict != 0 ? verdict : portCfgMirrorPort(set.port, set.number(), 0)));
}

void setApplicationHeader(FcPortSet& set)
{
    if (set.isAlready(PortConfig::applicationHeader))
        return;
    char text[640] = "";
    const int code = fportAppHeader(set.handle, set.port, set.number(), text, sizeof text);
    if (code < 0)
        set.report(portFailure(code, text));
    else if (code == 0)
        raiseEvent(applicationHeaderChanged, set.number() ? "enabled" : "disabled", set.port);
}

// ---- Devices

void setTargetZoning(FcPortSet& set)
{
    if (const int code = unlessUnchanged(portCfgTdzPort(set.port, set.number())))
        set.report(portAnswer(set.port, code));
}

void setSim(FcPortSet& set)
{
    if (const int code = unlessUnchanged(portCfgFShooterPort(set.port, set.number())))
        set.reportRefusal(set.property, code);
}

void setCongestionSignal(FcPortSet& set)
{
    const auto* record = usablePort(set.port);
    if (!record || !endsTunnel(*record))
        setFeature<portCfgCongestionSignal>(set);
}

void setStateChanges(FcPortSet& set)
{
    if (!set.isAlready(PortConfig::noStateChanges))
        setFeature<portCfgRSCN>(set);
}

// ---- How long the port waits before it reacts to a fault or a lost signal

void setFaultDelay(FcPortSet& set)
{
    set.reportFailure(unlessUnchanged(portCfgFaultDelay(set.port, set.number(), set.message())));
}

constexpr Word<> signalTimeouts[] = {{"disabled", 0}, {"enabled-fixed", 1}, {"enabled-all", 2}, {"invalid", 3}};

int32_t signalTimeoutIn(const PortWords& settings)
{
    return settings.has(PortConfig::signalTimeoutAll) * 2 + settings.has(PortConfig::signalTimeoutFixed);
}

void getSignalTimeout(FcPortGet& get)
{
    if (get.knowsSettings())
        get.value(signalTimeoutIn(get.settings()));
}

void getSignalTimeoutName(FcPortGet& get)
{
    if (get.knowsSettings())
        get.value(wordOfValue(signalTimeouts, signalTimeoutIn(get.settings())));
}

void chooseSignalTimeout(FcPortSet& set, int32_t mode)
{
    set.choose(set.changes.signalTimeout, mode, "Conflicting LOS_TOV mode configuration.");
}

void setSignalTimeout(FcPortSet& set)
{
    chooseSignalTimeout(set, set.number());
}

// An unknown mode is passed on as -1, which the platform refuses.
void setSignalTimeoutByName(FcPortSet& set)
{
    chooseSignalTimeout(set, valueOfWord(signalTimeouts, set.text()).value_or(-1));
}

// ---- Access to the management server: the properties are in the order of its services

int serverOf(const PropertyTurn& turn)
{
    return turn.descriptor().index - SWITCHFCPORT_APPLICATIONSERVERACCESS + 1;
}

void getAccess(FcPortGet& get)
{
    constexpr Word<> names[] = {{"read-write", ACCESS_READ_WRITE},
                                {"write-only", ACCESS_WRITE_ONLY},
                                {"read-only", ACCESS_READ_ONLY},
                                {"no-access", ACCESS_NONE},
                                {"invalid", ACCESS_INVALID}};
    if (!get.knowsSettings())
        return;
    if (const char* name = wordOfValue(names, portCfgMsAclGetAccessFromBm(get.settings().words, serverOf(get))))
        get.value(name);
}

void setAccess(FcPortSet& set)
{
    constexpr int invalidValue = -3;
    const int access = msacl_parseAccess(std::string(set.text()).c_str(), 1);
    set.reportFailure(access == ACCESS_INVALID ? invalidValue
                                               : unlessUnchanged(portCfgMsAcl(set.port, serverOf(set), access)));
}

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_EPORTDISABLE, nullptr, setEportDisabled},
    {SWITCHFCPORT_ISLMODEENABLE, nullptr, setIslReady},
    {SWITCHFCPORT_ISLMODEENABLEV2, nullptr, setIslReady},
    {SWITCHFCPORT_TRUNK_ENABLED, nullptr, setTrunking},
    {SWITCHFCPORT_ISTRUNKABLE, nullptr, setTrunking},
    {SWITCHFCPORT_ISTRUNKABLEV2, nullptr, setTrunking},
    {SWITCHFCPORT_ISMIRRORPORTREST, nullptr, setValidatedMirror},
    {SWITCHFCPORT_ISMIRRORPORTRESTV2, nullptr, setValidatedMirror},
    {SWITCHFCPORT_ISMIRRORPORT, nullptr, setMirror},
    {SWITCHFCPORT_ISAPPHDRREST, nullptr, setApplicationHeader},
    {SWITCHFCPORT_ISPORTCFGDEFAULT, keepAsGiven, keepAsGiven}, // comes before all rules
    {SWITCHFCPORT_PORTTDZ, nullptr, setTargetZoning},
    {SWITCHFCPORT_PORTTDZV2, nullptr, setTargetZoning},
    {SWITCHFCPORT_ISSIMPORT, nullptr, setSim},
    {SWITCHFCPORT_ISSIMPORTV2, nullptr, setSim},
    {SWITCHFCPORT_CLEANADDRESS, nullptr, setFeature<portCfgCleanAddress>},
    {SWITCHFCPORT_CONGESTIONSIGNAL, nullptr, setCongestionSignal},
    {SWITCHFCPORT_FAULTDELAY, nullptr, setFaultDelay},
    {SWITCHFCPORT_FAULTDELAYV2, nullptr, setFaultDelay},
    {SWITCHFCPORT_CREDITRECOVERY, nullptr, setCreditRecovery},
    {SWITCHFCPORT_CREDITRECOVERYV2, nullptr, setCreditRecovery},
    {SWITCHFCPORT_CREDITRECOVERYENFORCED, getCreditRecoveryActive},
    {SWITCHFCPORT_CREDITRECOVERYENFORCEDV2, getCreditRecoveryActive},
    {SWITCHFCPORT_RSCNDISABLED, nullptr, setStateChanges},
    {SWITCHFCPORT_RSCNDISABLEDV2, nullptr, setStateChanges},
    {SWITCHFCPORT_LOSTOVMODE, getSignalTimeout, setSignalTimeout},
    {SWITCHFCPORT_LOSTOVMODESTR, getSignalTimeoutName, setSignalTimeoutByName},
    {SWITCHFCPORT_APPLICATIONSERVERACCESS, getAccess, setAccess},
    {SWITCHFCPORT_ENHANCEDFABRICCONFIGURATIONSERVERACCESS, getAccess, setAccess},
    {SWITCHFCPORT_FABRICCONFIGURATIONSERVERACCESS, getAccess, setAccess},
    {SWITCHFCPORT_FABRICDEVICEMANAGEMENTINTERFACEACCESS, getAccess, setAccess},
    {SWITCHFCPORT_FABRICZONESERVERACCESS, getAccess, setAccess},
    {SWITCHFCPORT_UNZONEDNAMESERVERACCESS, getAccess, setAccess},
};

} // namespace

void applySignalTimeout(FcPortSet& set)
{
    const auto& [mode, property] = set.changes.signalTimeout;
    const int code = property ? unlessUnchanged(portCfgLossSig(set.port, mode)) : 0;
    if (code != 0)
        set.reportOn(property, portFailure(code, portCodeText(set.port, code)));
}

void resetPort(FcPortSet& set)
{
    const bool isExPort = hasKind(set.port, PortRecord::EX_PORT);
    if (const int code = portCfgDefault(set.port, set.message(), 0, 0, 0))
        return set.reportRefusal(set.property, code);
    if (const int code = iswPortCfgDefault(set.port); code < 0 && isExPort) // the router only knows EX-ports
        set.report(mox_get_fcr_errstr(code));
}

const FcPortRules fcPortFeatureRules = rules;

} // namespace mox
