// Zorvant_SwitchFCPort: error correction, fill words, diagnostics, and the buffers of E- and F-ports.
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/chassis.h"

namespace mox {

namespace {

// ---- Error correction and its negotiation: 1 on, 2 off

template <int32_t flag>
void setErrorCorrection(FcPortSet& set)
{
    auto& change = set.changes.errorCorrection;
    change.mode |= numberIn(set.property);
    change.flags |= flag;
    change.property = set.property;
}

// ---- Diagnostic port

void setDport(FcPortSet& set)
{
    if (set.integer() != 0 && set.integer() != 1)
        return set.reportInvalid("Invalid input parameter");
    set.changes.dport = set.property;
}

// {"DWDM": "1"}; only the first entry counts.
void setDportParameters(FcPortSet& set)
{
    const auto entries = set.maps();
    if (entries.empty())
        return;
    const std::string_view name = entries[0].mapId ? entries[0].mapId : "";
    const std::string_view value = entries[0].value ? entries[0].value : "";
    if (name.starts_with("DWDM")) {
        set.changes.dportDwdm = value.starts_with('1');
        return;
    }
    addObjectError(set.session, set.instance, libraryError(MOX_INVALID_PARAMETER, "invalid D port Parameter."));
    set.stop();
}

// Ports that several links share.
bool isQsfpPort(int32_t port)
{
    const int board = get_swbd();
    return (board == 175 && port >= 24 && port <= 31) || (board == 176 && port >= 32 && port <= 39);
}

// ---- Buffers

int32_t eportCreditsNow(const FcPortSet& set)
{
    int credits = 0;
    if (set.settings.has(PortConfig::eportCredits))
        fportGetEportCredits(set.handle, set.port, &credits);
    return credits;
}

// With a mode in the same request they are set once more, as that says.
void setEportCredits(FcPortSet& set)
{
    const int32_t credits = numberIn(set.property);
    if (set.isRest() && credits == eportCreditsNow(set))
        return;
    set.changes.eportCredits = set.property;
    const int code = convertCliErrToRestErr(portCfgCreditsUpdate(credits > 0, set.port, credits, set.message()));
    set.message(); // spoke of commands
    set.reportAnswer(set.property, unlessUnchanged(code));
}

void setFportBuffers(FcPortSet& set)
{
    const auto refuse = [&](const char* text) {
        set.report(platformError(-1, text, MOX_ERROR, MOX_AREA_PLATFORM_PORT));
    };
    const int32_t buffers = numberIn(set.property);
    int now = 0;
    fportGetFportBuffers(set.handle, set.port, &now);
    if (buffers == now)
        return;
    if (inAccessGatewayMode())
        return refuse("This command is not supported in AG mode");
    if (buffers < 0)
        return refuse("Invalid Input Parameter");
    set.changes.fportBuffers = set.property;
}

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_EPORTCREDITS, nullptr, setEportCredits},
    {SWITCHFCPORT_EPORTCREDITSTATE, getSetting<PortConfig::eportCredits>, applyLater<&FcPortChanges::eportCreditMode>},
    {SWITCHFCPORT_DPORTCFG, nullptr, setDport},
    {SWITCHFCPORT_DPORTCFGV2, nullptr, setDport},
    {SWITCHFCPORT_DPORTCFGPARAMS, nullptr, setDportParameters},
    {SWITCHFCPORT_ISPORTFECENABLED, nullptr, setErrorCorrection<ERROR_CORRECTION>},
    {SWITCHFCPORT_ISPORTTTSENABLED, nullptr, setErrorCorrection<ERROR_CORRECTION_NEGOTIATION>},
    {SWITCHFCPORT_FILLWORD, nullptr, applyLater<&FcPortChanges::fillWord>},
    {SWITCHFCPORT_FPORTBUFFERS, nullptr, setFportBuffers},
};

} // namespace

void applyErrorCorrection(FcPortSet& set)
{
    const auto& [mode, flags, property] = set.changes.errorCorrection;
    if (mode == 0)
        return;
    if (!portCapabilities(set.port).has(PortCapability::errorCorrection))
        return set.reportOn(property, platformError(-1, "FEC feature is not supported on this port", MOX_WARNING,
                                                    MOX_AREA_PLATFORM_PORT));
    int unused[2];
    const int code = portCfgFwdErrCorrectionAudit(set.port, mode, &unused[0], flags, &unused[1], 0);
    if (code == 0)
        return set.bounce(property);
    set.reportAnswer(property, code, code < 0 ? "port Fec Enabled failed" : "port Fec Enabled warning");
}

void applyDport(FcPortSet& set)
{
    constexpr int32_t notSupported = 0xff1010;
    constexpr int nothingToChange = 1;
    const auto* property = set.changes.dport;
    if (!property)
        return;
    if (isQsfpPort(set.port))
        set.refuse(notSupported, "D-Port not supported on QSFP port on this platform");
    const int32_t enable = numberIn(property);
    const int code = portCfgDport(set.port, enable, set.changes.dportDwdm, 0);
    if (code == nothingToChange)
        return;
    if (code != 0) {
        const auto words = set.words(code, "Dport configuration failed");
        return set.reportOn(property, platformError(code, words, MOX_ERROR, MOX_AREA_FABRIC));
    }
    const DportRequest request{enable, 1, {}, set.changes.dportDwdm, set.port};
    DportReply reply{};
    if (dport_enable_disable(&request, &reply) == 0)
        return;
    addOperationError(set.session, set.instance, MOX_OP_GET,
                      libraryError(MOX_INVALID_PARAMETER, "dport_enable_disable failed"));
    set.stop();
}

void applyEportCredits(FcPortSet& set)
{
    const auto* property = set.changes.eportCredits;
    const auto* mode = set.changes.eportCreditMode;
    if (!property || !mode)
        return;
    const bool enable = numberIn(mode) != 0;
    const int32_t credits = enable ? numberIn(property) : 0;
    set.reportAnswer(property, unlessUnchanged(portCfgCreditsUpdate(enable, set.port, credits, set.message())));
}

void applyFportBuffers(FcPortSet& set)
{
    const auto* property = set.changes.fportBuffers;
    if (!property)
        return;
    const int32_t buffers = numberIn(property);
    set.reportAnswer(property, unlessUnchanged(portCfgBuffersUpdate(buffers > 0, set.port, buffers, set.message())));
}

void applyFillWord(FcPortSet& set)
{
    if (const auto* property = set.changes.fillWord)
        set.reportAnswer(property, portCfgFillWord(set.port, numberIn(property), set.message(), 0));
}

const FcPortRules fcPortLinkRules = rules;

} // namespace mox
