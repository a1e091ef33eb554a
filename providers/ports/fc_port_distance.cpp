// Zorvant_SwitchFCPort: credits of the port's buffers, and links over long distances.
#include "providers/ports/fc_port.h"
#include "tarix/chassis.h"

namespace mox {

namespace {

constexpr int32_t notInThisMode = 0xff1502;

int32_t valueOr(const MOX_Property* property, int32_t otherwise)
{
    // A null property is one that the request does not contain; the caller chooses what then holds
    // instead.
    return property ? static_cast<int32_t>(integerOf(*property)) : otherwise;
}

// Modes in which the platform finds the buffers out from the distance.
bool worksFromDistance(int32_t mode)
{
    return mode == 5 || mode == 6;
}

bool mayHaveLongDistance(FcPortSet& set)
{
    const int model = sysconModel();
    // Only these two models have to ask the platform; on all others the check passes at once.
    if (model != 189 && model != 191)
        return true;
    const int code = portCfgIsLongDistanceAllowed(set.port, set.message());
    // The error goes to the distance mode, which is why applyDistance calls this only if the
    // request has one.
    if (code != 0)
        set.reportOn(set.changes.distanceMode,
                     platformError(code, set.words(code, ""), MOX_ERROR, MOX_AREA_PLATFORM_PORT));
    return code == 0;
}

// These settings exclude each other, and the whole Set says so.
void refuseTogether(FcPortSet& set, const MOX_Property* property)
{
    constexpr int notTogether = -26;
    constexpr int withUsage = 1;
    PortConfigText message{};
    // Fetches the platform's own words for this code, so that the client reads the same text as
    // from the platform.
    portCfgGetReturnStr(set.port, 0, notTogether, &message, withUsage);
    set.reportCode(property, notTogether, message.text);
    set.stop(failure(MOX_INVALID_PARAMETER));
}

void refuseDistance(FcPortSet& set, const char* text)
{
    const auto& [mode, distance] = std::tie(set.changes.distanceMode, set.changes.distance);
    // The error is put on the mode if one was sent, otherwise on the distance, and its code
    // differs accordingly.
    set.reportOn(mode ? mode : distance, libraryError(mode ? MOX_INVALID_PARAMETER : notInThisMode, text));
    set.stop();
}

// How far the link reaches: in km, or by its credits.
struct Reach {
    // Tells how `value` is to be read: as km, as a number of credits, or not at all.
    int32_t kind = NO_DISTANCE_VALUE;
    int32_t value = 0;
    int32_t frameSize = 0;
};

// An empty result means that the request was refused and the error is already reported, so the
// caller just returns.
std::optional<Reach> reachFor(FcPortSet& set, int32_t mode)
{
    const auto& changes = set.changes;
    const int32_t frameSize = valueOr(changes.frameSize, 0);
    const int32_t credits = valueOr(changes.distanceCredits, 0);
    if (!changes.distance) {
        // A frame size needs a distance to go with it. If credits were sent too, the error is put
        // on them.
        if (frameSize != 0)
            return refuseTogether(set, credits != 0 ? changes.distanceCredits : changes.frameSize), std::nullopt;
        int distanceNow = 0;
        int frameSizeNow = 0;
        fportGetDistance(set.handle, set.port, &distanceNow, &frameSizeNow);
        // Without a distance the frame size in force is passed on again. Credits of 40, for
        // example, give 40 as the value with the kind DISTANCE_CREDITS.
        return Reach{credits != 0 ? DISTANCE_CREDITS : NO_DISTANCE_VALUE, credits, frameSizeNow};
    }
    constexpr int32_t shortest = 10;
    const int32_t distance = valueOr(changes.distance, 0);
    // A distance and a number of credits both determine the reach, so only one of them may be
    // given.
    if (credits != 0)
        return refuseTogether(set, changes.distance), std::nullopt;
    // In modes 5 and 6 a distance of 8 is refused and 10 is accepted. In the other modes the next
    // check refuses every distance above 0.
    if (worksFromDistance(mode) && distance < shortest)
        return refuseDistance(set, "Failed: desired distance should be 10 Km or more"), std::nullopt;
    if (!worksFromDistance(mode) && distance > 0)
        return refuseDistance(set, "Failed: cannot set estimated long distance if extended fabric distance is not "
                                   "set to auto"),
               std::nullopt;
    return Reach{DISTANCE_KM, distance, frameSize};
}

// The writers only note the properties in `set.changes`. Their values depend on each other, so
// applyBufferCredits and applyDistance evaluate them together later.
constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_BBCREDITSENABLED, getSetting<PortConfig::buffers>, applyLater<&FcPortChanges::bufferCredits>},
    {SWITCHFCPORT_RESVBBCREDITS, nullptr, applyLater<&FcPortChanges::reservedCredits>},
    {SWITCHFCPORT_LINKDISTANCE, nullptr, applyLater<&FcPortChanges::distanceMode>},
    {SWITCHFCPORT_VCXLTLINKINIT, nullptr, applyLater<&FcPortChanges::vcLinkInit>},
    {SWITCHFCPORT_ESTIMATEDDISTANCE, nullptr, applyLater<&FcPortChanges::distance>},
    {SWITCHFCPORT_FRAMESIZE, nullptr, applyLater<&FcPortChanges::frameSize>},
    {SWITCHFCPORT_CONFIGUREDDESIREDBBCREDITS, nullptr, applyLater<&FcPortChanges::distanceCredits>},
};

} // namespace

void applyBufferCredits(FcPortSet& set)
{
    constexpr int nothingToChange = 1;
    // Reserved credits alone change nothing; they only accompany the buffer credits.
    if (!set.changes.bufferCredits)
        return;
    const auto* reserved = set.changes.reservedCredits;
    const int code = portCfgBuffersUpdate(valueOr(set.changes.bufferCredits, 0), set.port, valueOr(reserved, -1),
                                          set.message());
    if (code == nothingToChange)
        set.reportCode(reserved, code, "Warning:Same configuration");
    else if (code != 0)
        set.reportOn(reserved, platformError(code, set.words(code, ""), MOX_ERROR, MOX_AREA_PLATFORM_PORT));
}

void applyDistance(FcPortSet& set)
{
    const auto& changes = set.changes;
    // Credits or a frame size alone do not start a change of the distance.
    if (!changes.distanceMode && !changes.vcLinkInit && !changes.distance)
        return;
    if (changes.distanceMode && !mayHaveLongDistance(set))
        return;
    // If the request has no mode, the port's present one is used for the checks and written again.
    const int32_t mode = valueOr(changes.distanceMode, fportDistance(set.handle, set.port));
    const auto reach = reachFor(set, mode);
    if (!reach)
        return;
    // Asked after reachFor, so contradictions within the request are reported before the platform
    // judges the mode.
    if (const int code = portCfgIsLongDistanceCapable(set.port, mode, set.message()))
        return set.reportOn(changes.distanceMode,
                            platformError(code, set.words(code, ""), MOX_ERROR, MOX_AREA_PLATFORM_PORT));
    // Mode 0 forces this to 0, even if the request says otherwise. In other modes the sent value
    // holds, or else the present one.
    const int32_t vcLinkInit = mode == 0 ? 0 : valueOr(changes.vcLinkInit, fportVcxltLinit(set.handle, set.port));
    const int code = portCfgLongDistanceAudit(set.port, mode, vcLinkInit, set.message(), reach->kind, reach->value,
                                              reach->frameSize);
    // The answer covers the whole change but needs one property to stand on: the distance, then
    // the mode, then the link setting. The check at the top ensures that one of them exists.
    const auto* first = changes.distance ? changes.distance : changes.distanceMode;
    set.reportAnswer(first ? first : changes.vcLinkInit, code);
}

const FcPortRules fcPortDistanceRules = rules;

} // namespace mox
