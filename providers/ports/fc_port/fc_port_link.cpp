// Zorvant_SwitchFCPort: error correction, fill words and diagnostics.
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/chassis.h"

namespace mox {

namespace {

// ---- Error correction and its negotiation. In requests, 1 means on and 2 off.

bool mayCorrectErrors(FcPortGet& get)
{
    return get.capabilities().has(PortCapability::errorCorrection);
}

bool correctsErrors(const FcPortGet& get)
{
    return fportFECState(get.handle, get.port) == 1;
}

struct ErrorCorrection {
    explicit ErrorCorrection(const FcPortGet& get)
        : code(portCfgFwdErrCorrection(get.port, SIGNAL_READ, &isOn, 1, &isNegotiated, 0))
    {
    }

    int isOn = 0;
    int isNegotiated = 0;
    const int code;
};

template <int ErrorCorrection::*state>
void getErrorCorrection(FcPortGet& get)
{
    if (!mayCorrectErrors(get))
        return get.value(-1);
    if (const auto& correction = get.shared<ErrorCorrection>(); correction.code == 0)
        get.value(correction.*state);
}

void getCorrectionActive(FcPortGet& get)
{
    if (get.onlyIf(mayCorrectErrors(get)))
        get.value(correctsErrors(get));
}

SignalMode modeFor(bool on)
{
    return on ? SIGNAL_ENABLE : SIGNAL_DISABLE;
}

int changeErrorCorrection(const FcPortSet& set, int32_t mode, int32_t flags)
{
    int unused[2];
    return portCfgFwdErrCorrectionAudit(set.port, mode, &unused[0], flags, &unused[1], 0);
}

// Restores the two settings in calls of their own, since one call sets all flagged settings to the same mode.
void restoreErrorCorrection(const FcPortSet& set, int32_t flags)
{
    if (flags != ERROR_CORRECTION_NEGOTIATION)
        bestEffort(changeErrorCorrection(set, modeFor(!set.settings.has(PortConfig::noErrorCorrection)),
                                         flags & ERROR_CORRECTION));
    if (flags & ERROR_CORRECTION_NEGOTIATION)
        bestEffort(changeErrorCorrection(set, modeFor(set.settings.has(PortConfig::trainingSignal)),
                                         ERROR_CORRECTION_NEGOTIATION));
}

void setErrorCorrectionAtOnce(FcPortSet& set)
{
    constexpr int nothingToChange = 1;
    if (!set.hasValidSwitch())
        return;
    const int code = changeErrorCorrection(set, modeFor(set.number() != 0), 0);
    if (code == nothingToChange)
        return;
    if (code != 0)
        return set.reportFailure(code);
    if (!set.bounce(set.property))
        restoreErrorCorrection(set, 0);
}

// A Get shows 0 for off and `notCapable` where there is nothing to set. Both leave the setting as it is.
template <int32_t flag>
void setErrorCorrection(FcPortSet& set)
{
    constexpr int32_t notCapable = UINT16_MAX;
    const int32_t mode = set.number();
    if (mode == 0 || mode == notCapable)
        return;
    if (mode != SIGNAL_ENABLE && mode != SIGNAL_DISABLE)
        return set.decline("Invalid range as input");
    auto& change = mode == SIGNAL_ENABLE ? set.changes.errorCorrectionOn : set.changes.errorCorrectionOff;
    change.flags |= flag;
    change.property = set.property;
}

// ---- The receiver's equalizer, and fill words

void getWithoutEqualizer(FcPortGet& get)
{
    int isSo = 0;
    if (get.onlyIf(portCfgNonDfe(get.port, SIGNAL_READ, &isSo) == 0))
        get.value(isSo);
}

void setWithoutEqualizer(FcPortSet& set)
{
    if (!set.hasValidSwitch())
        return;
    int now = 0;
    const bool wanted = set.number() != 0;
    if (portCfgNonDfe(set.port, SIGNAL_READ, &now) == 0 && wanted == (now != 0))
        return;
    if (const int code = convertCliErrToRestErr(portCfgNonDfeAudit(set.port, modeFor(wanted), &now)))
        return set.report(portAnswer(set.port, code));
    if (!set.bounce(set.property))
        bestEffort(portCfgNonDfeAudit(set.port, modeFor(!wanted), &now));
}

void getFillWord(FcPortGet& get)
{
    FillWordSetting setting{};
    PortConfigText unused{};
    const int code = portCfgGetFillword(get.port, &setting, &unused);
    get.value(code < 0 ? code : setting.fillWord);
}

// ---- Diagnostic port

// REST clients only see whether the port is configured as a D_Port, others also whether it is one during a test.
void getDport(FcPortGet& get)
{
    if (get.knowsSettings())
        get.value(get.isRest() ? get.settings().has(PortConfig::dport) : get.isDport());
}

void getDportTests(FcPortGet& get)
{
    const MapEntry tests[] = {{"ELoopback", "True"}, {"OLoopback", "True"}};
    get.maps(tests);
}

void getDportParameters(FcPortGet& get)
{
    const MapEntry parameters[] = {{"DWDM", get.settings().has(PortConfig::dportDwdm) ? "1" : "0"}};
    if (get.knowsSettings())
        get.maps(parameters);
}

void setDport(FcPortSet& set)
{
    if (set.integer() != 0 && set.integer() != 1)
        return set.reportInvalid("Invalid input parameter");
    set.changes.dport = set.property;
}

// Reads a list such as {"DWDM": "1"}, of which only the first entry counts.
void setDportParameters(FcPortSet& set)
{
    const auto entries = set.maps();
    if (entries.empty())
        return;
    if (!orEmpty(entries[0].mapId).starts_with("DWDM")) {
        addObjectError(set.session, set.instance, libraryError(MOX_INVALID_PARAMETER, "invalid D port Parameter."));
        return set.stop();
    }
    set.changes.dportDwdm = orEmpty(entries[0].value).starts_with('1');
}

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_DPORTCFG, getDport, setDport},
    {SWITCHFCPORT_DPORTCFGV2, getDport, setDport},
    {SWITCHFCPORT_DPORTCAPABILITIES, getDportTests},
    {SWITCHFCPORT_DPORTCFGPARAMS, getDportParameters, setDportParameters},
    {SWITCHFCPORT_ISPORTFECSTATE, [](FcPortGet& get) { get.value(correctsErrors(get) ? "Active" : "InActive"); }},
    {SWITCHFCPORT_ISPORTFECENABLED, getErrorCorrection<&ErrorCorrection::isOn>, setErrorCorrection<ERROR_CORRECTION>},
    {SWITCHFCPORT_ISPORTTTSENABLED, getErrorCorrection<&ErrorCorrection::isNegotiated>,
     setErrorCorrection<ERROR_CORRECTION_NEGOTIATION>},
    {SWITCHFCPORT_ISPORTNONDFEENABLED, getWithoutEqualizer, setWithoutEqualizer},
    {SWITCHFCPORT_ISPORTFEC10G16G, nullptr, setErrorCorrectionAtOnce},
    {SWITCHFCPORT_ISPORTFEC10G16GV2, nullptr, setErrorCorrectionAtOnce},
    {SWITCHFCPORT_FECENFORCED, getCorrectionActive},
    {SWITCHFCPORT_FECENFORCEDV2, getCorrectionActive},
    {SWITCHFCPORT_FILLWORD, getFillWord, applyLater<&FcPortChanges::fillWord>},
};

} // namespace

bool isQsfpPort(int32_t port)
{
    const int board = get_swbd();
    return (board == 175 && port >= 24 && port <= 31) || (board == 176 && port >= 32 && port <= 39);
}

void applyErrorCorrection(FcPortSet& set)
{
    const auto& on = set.changes.errorCorrectionOn;
    const auto& off = set.changes.errorCorrectionOff;
    const auto* last = off.property ? off.property : on.property;
    if (!last)
        return;
    if (!portCapabilities(set.port).has(PortCapability::errorCorrection))
        return set.reportOn(
            last, platformError(-1, "FEC feature is not supported on this port", MOX_WARNING, MOX_AREA_PLATFORM_PORT));
    int32_t changed = 0;
    for (const auto& [mode, change] : {std::pair(SIGNAL_ENABLE, on), std::pair(SIGNAL_DISABLE, off)}) {
        const int code = change.property ? changeErrorCorrection(set, mode, change.flags) : 0;
        set.reportAnswer(change.property, code, code < 0 ? "port Fec Enabled failed" : "port Fec Enabled warning");
        if (code == 0)
            changed |= change.flags;
    }
    if (changed != 0 && !set.bounce(last))
        restoreErrorCorrection(set, changed);
}

void applyDport(FcPortSet& set)
{
    constexpr int nothingToChange = 1;
    const auto* property = set.changes.dport;
    if (!property)
        return;
    if (isQsfpPort(set.port))
        set.refuse(MOX_NOT_ON_PLATFORM, "D-Port not supported on QSFP port on this platform");
    const int32_t enable = numberIn(property);
    const bool dwdm = set.changes.dportDwdm.value_or(enable && set.settings.has(PortConfig::dportDwdm));
    const int code = portCfgDport(set.port, enable, dwdm, 0);
    if (code == nothingToChange)
        return;
    if (code != 0) {
        const auto words = set.words(code, "Dport configuration failed");
        return set.reportOn(property, platformError(code, words, MOX_ERROR, MOX_AREA_FABRIC));
    }
    const DportRequest request{enable, 1, {}, dwdm, set.port};
    DportReply reply{};
    if (dport_enable_disable(&request, &reply) == 0)
        return;
    // Restores the old setting, so that the same request does not find nothing to do when it is sent again.
    bestEffort(portCfgDport(set.port, set.settings.has(PortConfig::dport), set.settings.has(PortConfig::dportDwdm), 0));
    addOperationError(set.session, set.instance, MOX_OP_GET,
                      libraryError(MOX_INVALID_PARAMETER, "dport_enable_disable failed"));
    set.stop();
}

void applyFillWord(FcPortSet& set)
{
    if (const auto* property = set.changes.fillWord)
        set.reportAnswer(property, portCfgFillWord(set.port, numberIn(property), set.message(), 0));
}

const FcPortRules fcPortLinkRules = rules;

} // namespace mox
