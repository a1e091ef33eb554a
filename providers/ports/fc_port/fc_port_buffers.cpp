// Zorvant_SwitchFCPort: the buffers that the port has, uses and needs.
#include "providers/ports/fc_port/fc_port.h"

namespace mox {

namespace {

using Figure = int32_t PortBufferUsage::*;

// ---- The buffers allocated to the port; -1 where the figure is unknown

struct Allocation : PortBufferUsage {
    explicit Allocation(const FcPortGet& get) : PortBufferUsage{}
    {
        constexpr int32_t unlessTold = 10'000;
        allocated = unlessTold;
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
    get.value(fportLogicalPort(get.handle, get.port) == 1 ? -1 : get.shared<Allocation>().*figure);
}

void getDesiredCredits(FcPortGet& get)
{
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
    return get.onlyIf(get.bufferUsage.has_value());
}

template <Figure figure>
void getUsage(FcPortGet& get)
{
    if (isMeasured(get) && get.onlyIf(*get.bufferUsage.*figure >= 0))
        get.value(*get.bufferUsage.*figure);
}

void getNeededByLink(FcPortGet& get)
{
    if (isMeasured(get) && (get.isA(PortRecord::E_PORT | PortRecord::EX_PORT) || get.settings().has(PortConfig::dport)))
        getUsage<&PortBufferUsage::needed>(get);
}

void getChip(FcPortGet& get)
{
    if (isMeasured(get))
        get.value(get.record.chipInstance);
}

void getAvailableOnChip(FcPortGet& get)
{
    if (isMeasured(get))
        get.value(get.bufferUsage->availableOnChip);
}

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_BBCREDITS, getCredits<&PortBufferUsage::allocated>},
    {SWITCHFCPORT_RESVBBCREDITS, getAllocated<&PortBufferUsage::reserved>},
    {SWITCHFCPORT_DESIREDBBCREDITS, getDesiredCredits},
    {SWITCHFCPORT_FRAMESIZE, getAllocated<&PortBufferUsage::frameSize>},
    {SWITCHFCPORT_RECOMMENDEDBUFFERS, getNeeds<&PortBufferNeeds::recommended>},
    {SWITCHFCPORT_REMAININGBUFFERS, getNeeds<&PortBufferNeeds::remaining>},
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
    if (get.isInternal() || get.isLogical() || endsTunnel(get.record))
        return;
    PortBufferUsage usage{};
    usage.ports[get.port / 32] = 1u << get.port % 32;
    if (fportBufferAlloc(get.handle, get.port, &usage) >= 0) {
        get.bufferUsage = usage;
        return;
    }
    const auto error =
        platformError(notAvailable, "Buffer allocated for given port not available.", MOX_ERROR, MOX_AREA_BUFFER);
    if (find(get.instance, ZORVANT_SWITCHFCPORT_SLOTPORT_ID))
        addPropertyError(get.session, get.instance, ZORVANT_SWITCHFCPORT_SLOTPORT_ID, error);
    else
        addObjectError(get.session, get.instance, error);
}

const FcPortRules fcPortBufferRules = rules;

} // namespace mox
