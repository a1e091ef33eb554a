// Zorvant_SwitchFCPort: the buffers that the port has, uses and needs, and those that are set for an E- or F-port.
#include "core/kit/repeated_set.h"
#include "providers/ports/fc_port/fc_port.h"

namespace mox {

namespace {

using Figure = int32_t PortBufferUsage::*;

// ---- The buffers allocated to the port; -1 where the figure is unknown

struct Allocation : PortBufferUsage {
    // Reached through get.shared(), so that the properties for allocated, reserved and needed
    // buffers and for the frame size take their figures from the same object.
    explicit Allocation(const FcPortGet& get) : PortBufferUsage{}
    {
        constexpr int32_t unlessTold = 10'000;
        // Set before the call, so this figure stands if the platform succeeds without filling it
        // in. The other figures start at 0.
        allocated = unlessTold;
        // Here any code but 0 makes the figures unknown, whereas measureBuffers() also accepts
        // positive codes.
        if (fportBufferAlloc(get.handle, get.port, this) != 0)
            allocated = needed = reserved = frameSize = -1;
    }
};

template <Figure figure>
void getAllocated(FcPortGet& get)
{
    get.value(get.shared<Allocation>().*figure);
}

template <Figure figure>
void getCredits(FcPortGet& get)
{
    // Only the answer 1 marks a logical port, which gets -1 whatever the allocation says. With any
    // other answer the figure is shown.
    get.value(fportLogicalPort(get.handle, get.port) == 1 ? -1 : get.shared<Allocation>().*figure);
}

void getDesiredCredits(FcPortGet& get)
{
    // Ports of other kinds show 0 here, not -1, since they have no need to report.
    if (get.isA(PortRecord::E_PORT | PortRecord::EX_PORT))
        getCredits<&PortBufferUsage::needed>(get);
    else
        get.value(0);
}

// ---- What a link would need

template <int32_t PortBufferNeeds::*figure>
void getNeeds(FcPortGet& get)
{
    constexpr int moreThanAvailable = -183; // the figures are valid with this code, too
    const auto& calculated = get.shared<BufferNeeds>();
    const int code = calculated.code;
    // Code 0 and code -183 both give the figure. For any other code a logical or FCoE port gets a
    // warning with the platform's text, and the remaining ports show 0.
    if (code == 0 || code == moreThanAvailable)
        get.value(calculated.needs.*figure);
    else if (get.isLogical() || get.isFcoe())
        get.report(platformError(code, portCodeText(get.port, code), MOX_WARNING, MOX_AREA_PLATFORM_PORT));
    else
        get.value(0);
}

// ---- The buffers that the port uses

bool isMeasured(FcPortGet& get)
{
    // The usage is empty until measureBuffers() has filled it, so that must run before the getters
    // below.
    return get.onlyIf(get.bufferUsage.has_value());
}

template <Figure figure>
void getUsage(FcPortGet& get)
{
    // The star binds more tightly than .*, so the member is picked from the measured usage. That
    // is only valid after isMeasured(). A negative figure gives no value, but 0 is shown.
    if (isMeasured(get) && get.onlyIf(*get.bufferUsage.*figure >= 0))
        get.value(*get.bufferUsage.*figure);
}

void getNeededByLink(FcPortGet& get)
{
    // The need is shown for links between switches and for ports with the dport setting. Other
    // ports get no value, even if they were measured.
    if (isMeasured(get) && (get.isA(PortRecord::E_PORT | PortRecord::EX_PORT) || get.settings().has(PortConfig::dport)))
        getUsage<&PortBufferUsage::needed>(get);
}

void getChip(FcPortGet& get)
{
    // The chip's number comes from the port's record and not from the measurement. With this test
    // it appears only together with the chip's free buffers.
    if (isMeasured(get))
        get.value(get.record.chipInstance);
}

void getAvailableOnChip(FcPortGet& get)
{
    if (isMeasured(get))
        get.value(get.bufferUsage->availableOnChip);
}

// ---- Settings for E-ports and F-ports

constexpr const char* invalidInput = "Invalid Input Parameter";

void getEportCredits(FcPortGet& get)
{
    int credits = 0;
    if (!get.knowsSettings())
        return;
    // Without the setting the platform is not asked, and the property shows 0 credits.
    const int code =
        get.settings().has(PortConfig::eportCredits) ? fportGetEportCredits(get.handle, get.port, &credits) : 0;
    if (code != 0)
        return get.report(portFailure(code, "E-port Credits Failed"));
    get.value(credits);
}

void getFportBuffers(FcPortGet& get)
{
    if (!get.knowsSettings())
        return;
    // The type tells the two cases apart: false as a boolean when no buffers are set, otherwise
    // their number as uint32.
    if (!get.settings().has(PortConfig::buffers))
        return get.valueAs(mox_ptype_boolean, false);
    int buffers = 0;
    if (get.isKnown(fportGetFportBuffers(get.handle, get.port, &buffers)))
        get.valueAs(mox_ptype_uint32, buffers);
}

// The credits that are configured for an E-port, or -1 when the platform cannot tell them.
int32_t eportCreditsNow(const FcPortSet& set)
{
    int credits = 0;
    const bool isSet = set.settings.has(PortConfig::eportCredits);
    // Gives 0 if no credits are set. The caller has refused negative numbers before it compares,
    // so -1 never counts as unchanged and the request is carried out.
    return isSet && fportGetEportCredits(set.handle, set.port, &credits) != 0 ? -1 : credits;
}

// Sets the credits at once. If the request has a credit mode as well, applyEportCredits() sets them again with it.
void setEportCredits(FcPortSet& set)
{
    const int32_t credits = numberIn(set.property);
    if (credits < 0) // the client's number was too large for 32 bits
        return set.decline(invalidInput);
    // Credits that are already in force end here for REST, before the property is noted, so
    // applyEportCredits() finds nothing to do either.
    if (set.isRest() && credits == eportCreditsNow(set))
        return;
    set.changes.eportCredits = set.property;
    // Beside a mode, credits as they were read decide nothing. This is noted for a repeated request, since the port may
    // show others by then.
    if (find(set.instance, ZORVANT_SWITCHFCPORT_EPORTCREDITSTATE_ID))
        noteWhetherGivesWay(set.instance, set.descriptor(), credits == eportCreditsNow(set));
    // The number also decides whether credits are on: 20 enables them with 20, and 0 disables
    // them.
    const int code = convertCliErrToRestErr(portCfgCreditsUpdate(credits > 0, set.port, credits, set.message()));
    set.message(); // discards the platform's message, which mentions commands
    set.reportAnswer(set.property, unlessUnchanged(code));
}

void setFportBuffers(FcPortSet& set)
{
    const int32_t buffers = numberIn(set.property);
    int now = 0;
    // This comes before the refusals, so a client may send back the present number even in Access
    // Gateway mode. If the number cannot be read, the request counts as a change.
    if (fportGetFportBuffers(set.handle, set.port, &now) == 0 && buffers == now)
        return;
    if (inAccessGatewayMode())
        return set.decline("This command is not supported in AG mode");
    if (buffers < 0)
        return set.decline(invalidInput);
    // Only noted here. applyFportBuffers() sends it to the platform.
    set.changes.fportBuffers = set.property;
}

// A property may have its getter and its setter in tables of different files. The credit state is
// read with the configuration bits, and the reserved credits and the frame size are changed with
// the distance.
constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_BBCREDITS, getCredits<&PortBufferUsage::allocated>},
    {SWITCHFCPORT_RESVBBCREDITS, getAllocated<&PortBufferUsage::reserved>},
    {SWITCHFCPORT_DESIREDBBCREDITS, getDesiredCredits},
    {SWITCHFCPORT_EPORTCREDITS, getEportCredits, setEportCredits},
    {SWITCHFCPORT_EPORTCREDITSTATE, nullptr, applyLater<&FcPortChanges::eportCreditMode>},
    {SWITCHFCPORT_FRAMESIZE, getAllocated<&PortBufferUsage::frameSize>},
    {SWITCHFCPORT_RECOMMENDEDBUFFERS, getNeeds<&PortBufferNeeds::recommended>},
    {SWITCHFCPORT_REMAININGBUFFERS, getNeeds<&PortBufferNeeds::remaining>},
    {SWITCHFCPORT_FPORTBUFFERS, getFportBuffers, setFportBuffers},
    {SWITCHFCPORT_MAXORRSVDBUFFERUSAGE, getUsage<&PortBufferUsage::reserved>},
    {SWITCHFCPORT_AVGBUFFERTXUSAGE, getUsage<&PortBufferUsage::averageTx>},
    {SWITCHFCPORT_AVGBUFFERTXFRAMESIZE, getUsage<&PortBufferUsage::averageTxFrameSize>},
    {SWITCHFCPORT_AVGBUFFERRXUSAGE, getUsage<&PortBufferUsage::averageRx>},
    {SWITCHFCPORT_AVGBUFFERRXFRAMESIZE, getUsage<&PortBufferUsage::averageRxFrameSize>},
    {SWITCHFCPORT_BUFFERUSAGE, getUsage<&PortBufferUsage::allocated>},
    {SWITCHFCPORT_BUFFERSNEEDED, getNeededByLink},
    {SWITCHFCPORT_CHIPINSTANCE, getChip},
    {SWITCHFCPORT_CHIPBUFFERSAVAILABLE, getAvailableOnChip},
};

} // namespace

void measureBuffers(FcPortGet& get)
{
    constexpr int notAvailable = -4;
    // These ports are left without a measurement and without an error, so their usage properties
    // simply have no value.
    if (get.isInternal() || get.isLogical() || endsTunnel(get.record))
        return;
    PortBufferUsage usage{};
    // The ports are a bit mask in words of 32. Port 37 is bit 5 of word 1, since 37 / 32 is 1 and
    // 37 % 32 is 5.
    usage.ports[get.port / 32] = 1u << get.port % 32;
    if (fportBufferAlloc(get.handle, get.port, &usage) >= 0) {
        get.bufferUsage = usage;
        return;
    }
    const auto error =
        platformError(notAvailable, "Buffer allocated for given port not available.", MOX_ERROR, MOX_AREA_BUFFER);
    // The error goes to the slot and port property if the object has it, and otherwise to the
    // object as a whole.
    if (find(get.instance, ZORVANT_SWITCHFCPORT_SLOTPORT_ID))
        addPropertyError(get.session, get.instance, ZORVANT_SWITCHFCPORT_SLOTPORT_ID, error);
    else
        addObjectError(get.session, get.instance, error);
}

void applyEportCredits(FcPortSet& set)
{
    const auto* property = set.changes.eportCredits;
    const auto* mode = set.changes.eportCreditMode;
    // Both are needed. Credits without a mode were already set by setEportCredits().
    if (!property || !mode)
        return;
    const bool enable = numberIn(mode) != 0;
    // The mode wins over the number: mode 0 with 20 credits is sent as disabled with 0.
    const int32_t credits = enable ? numberIn(property) : 0;
    set.reportAnswer(property, unlessUnchanged(portCfgCreditsUpdate(enable, set.port, credits, set.message())));
}

void applyFportBuffers(FcPortSet& set)
{
    const auto* property = set.changes.fportBuffers;
    if (!property)
        return;
    const int32_t buffers = numberIn(property);
    // As with the credits, 0 turns the setting off and 8 turns it on with 8 buffers.
    // setFportBuffers() has already refused negative numbers.
    set.reportAnswer(property, unlessUnchanged(portCfgBuffersUpdate(buffers > 0, set.port, buffers, set.message())));
}

const FcPortRules fcPortBufferRules = rules;

} // namespace mox
