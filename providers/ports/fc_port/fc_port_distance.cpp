// Zorvant_SwitchFCPort: credits of the port's buffers, and links over long distances.
#include "core/kit/as_read.h"
#include "platform/text/values.h"
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/chassis.h"

namespace mox {

namespace {

// The modes that need a distance: it is measured in the first, and configured in the second.
enum DistanceMode { MeasuredDistance = 5, ToldDistance = 6 };

// ---- Reading

int32_t modeOf(FcPortGet& get)
{
    // The mode is a number inside the settings' words, and 0 stands for no long-distance mode.
    return static_cast<int32_t>(PortConfig::distanceMode.numberIn(get.settings().words));
}

void getModeNumber(FcPortGet& get)
{
    // Clients see the modes shifted by one, except for 0: mode 5 is shown as 6, while 0 stays 0.
    if (get.hasCapabilities() && get.knowsSettings())
        get.valueAs(mox_ptype_uint8, modeOf(get) == 0 ? 0 : modeOf(get) + 1);
}

void getModeName(FcPortGet& get)
{
    constexpr size_t longest = 8;
    if (!get.hasCapabilities() || !get.knowsSettings())
        return;
    // A mode without a name gives an empty text. The limit of eight characters just leaves room
    // for "disabled".
    const char* name = modeOf(get) == 0 ? "disabled" : portDistance2chCode(modeOf(get));
    get.value(strToLowerCase(cutText(name ? name : "", longest)));
}

// One query yields both lengths, and the properties for the measured and the estimated distance
// share it through get.shared().
struct Length {
    explicit Length(const FcPortGet& get)
    {
        // A failed call resets both, so that no half-written pair is shown.
        if (fportLxDistance(get.handle, get.port, &measured, &estimated) != 0)
            measured = estimated = -1;
    }

    int measured = -1; // km
    int estimated = -1;
};

std::string measuredText(FcPortGet& get)
{
    constexpr size_t digits = 3;
    // A length is only shown for links between switches and for ports with the dport setting.
    const bool joinsSwitches =
        get.isA(PortRecord::E_PORT | PortRecord::EX_PORT) || get.settings().has(PortConfig::dport);
    if (get.isA(PortRecord::LOGICAL) || !get.isOnline() || !joinsSwitches)
        return "-";
    const int km = get.shared<Length>().measured;
    // If the lookup fails, this value stays and the port counts as one without configured credits.
    int option = NO_DISTANCE_VALUE;
    bestEffort(fportGetLongdistOption(get.handle, get.port, &option));
    // In the mode with a configured distance, a link that was set up by credits shows no length,
    // even if one was measured.
    if (km < 0 || (modeOf(get) == ToldDistance && option == DISTANCE_CREDITS))
        return "-";
    // Lengths of 0 and 1 km both read "lt 2", and 2 km reads "2".
    return km < 2 ? "lt 2" : std::to_string(km).substr(0, digits);
}

void getMeasuredText(FcPortGet& get)
{
    // The ports ruled out here get no value, unlike those for which measuredText() gives a dash.
    if (get.onlyIf(!endsTunnel(get.record) && !get.isFcoe() && !get.isA(PortRecord::ETHERNET) && !get.isVePort()))
        get.value(measuredText(get));
}

void getDistanceCredits(FcPortGet& get)
{
    int credits = 0;
    // A logical port is never asked for. It shows -1, as does a port whose query fails with a
    // negative code.
    const bool isKnown = !get.isA(PortRecord::LOGICAL) && fportGetEstdBuffers(get.handle, get.port, &credits) >= 0;
    get.value(isKnown ? credits : -1);
}

// ---- Changing

bool mayHaveLongDistance(FcPortSet& set)
{
    const int model = sysconModel();
    // Only these two models have to ask the platform. The others pass without a query.
    if (model != 189 && model != 191)
        return true;
    const int code = portCfgIsLongDistanceAllowed(set.port, set.message());
    // The refusal is reported on the distance mode, so this may only be called when the request
    // has one.
    if (code != 0)
        set.reportRefusal(set.changes.distanceMode, code);
    return code == 0;
}

// Some of distance, credits and frame size exclude each other. Returns the property that must not be there, or NULL.
const MOX_Property* excessIn(const FcPortChanges& changes)
{
    // Credits of 0 count as none.
    const bool hasCredits = numberIn(changes.distanceCredits) != 0;
    // A distance next to 50 credits is itself the excess, while a distance with a frame size is
    // allowed.
    if (changes.distance)
        return hasCredits ? changes.distance : nullptr;
    if (numberIn(changes.frameSize) == 0)
        return nullptr;
    // Without a distance the frame size has nothing to go with. Next to credits the credits are
    // named as the excess, otherwise the frame size is.
    return hasCredits ? changes.distanceCredits : changes.frameSize;
}

void refuseExcess(FcPortSet& set, const MOX_Property* property)
{
    constexpr int notTogether = -26;
    constexpr int withUsage = 1;
    PortConfigText message{};
    // Fetches the platform's own text for this code, so that the client reads the same words as
    // for a refusal by the platform.
    portCfgGetReturnStr(set.port, 0, notTogether, &message, withUsage);
    set.reportCode(property, notTogether, message.text);
    set.stop(failure(MOX_INVALID_PARAMETER));
}

bool needsDistance(int32_t mode)
{
    return mode == MeasuredDistance || mode == ToldDistance;
}

// Returns why a distance in km does not suit the mode, or NULL. Only the modes that need a distance accept one.
const char* distanceFault(int32_t mode, int32_t distance)
{
    constexpr int32_t shortest = 10;
    // In modes 5 and 6 a distance of 9 is refused and 10 is accepted. In the other modes 0 passes
    // and anything above it is refused.
    if (needsDistance(mode))
        return distance < shortest ? "Failed: desired distance should be 10 Km or more" : nullptr;
    return distance > 0 ? "Failed: cannot set estimated long distance if extended fabric distance is not set to auto"
                        : nullptr;
}

void refuseDistance(FcPortSet& set, const char* fault)
{
    // The fault lies between mode and distance. If the request has both, the mode gets the error.
    // If the mode is the port's present one, the distance gets it, with another code.
    if (set.changes.distanceMode)
        set.reportOn(set.changes.distanceMode, libraryError(MOX_INVALID_PARAMETER, fault));
    else
        set.reportOn(set.changes.distance, libraryError(MOX_UNSUITABLE_VALUE, fault));
    set.stop();
}

// The length of the link, in km or as buffer credits.
struct Reach {
    // Tells how to read the value: as km, as credits, or not at all.
    int32_t kind = DISTANCE_KM;
    int32_t value = 0;
    int32_t frameSize = 0;
    int code = 0; // not 0: the present frame size, which should stay, cannot be read
};

Reach wantedReach(const FcPortSet& set)
{
    const auto& changes = set.changes;
    const int32_t credits = numberIn(changes.distanceCredits);
    // With 50 credits this is the kind for credits with the value 50, and without credits it says
    // that no length is given. A distance replaces it on the next lines; excessIn() has already
    // ruled out having both.
    Reach reach{credits != 0 ? DISTANCE_CREDITS : NO_DISTANCE_VALUE, credits};
    if (changes.distance)
        reach = {DISTANCE_KM, numberIn(changes.distance)};
    int distanceNow = 0;
    // A frame size is only taken from the request together with a distance. Otherwise the port's
    // present one is read and sent again, as the platform call sets it along with the rest. The
    // distance that is read with it is not used.
    if (changes.distance && changes.frameSize)
        reach.frameSize = numberIn(changes.frameSize);
    else
        reach.code = fportGetDistance(set.handle, set.port, &distanceNow, &reach.frameSize);
    return reach;
}

void getCreditSharing(FcPortGet& get)
{
    get.switchIfKnown(fportCreditSharing(get.handle, get.port));
}

// REST clients cannot change these two properties.
void setCreditSharing(FcPortSet& set)
{
    // Sent to the platform at once, unlike the link initialization below, which is only noted
    // because applyDistance() sends it together with the mode. A REST request is passed over
    // without an error.
    if (!set.isRest())
        set.reportAnswer(set.property, portCfgCreditShare(set.port, set.number(), set.message()));
}

void setVcLinkInit(FcPortSet& set)
{
    if (!set.isRest())
        set.changes.vcLinkInit = set.property;
}

// Entries with a null getter only add the change. Their values are read by the rules for the
// configuration bits and for the buffers.
constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_ISLONGDISTANCECAPABLE, getModeNumber},
    {SWITCHFCPORT_ISLONGDISTANCECAPABLESTRING, getModeName},
    {SWITCHFCPORT_ISCREDITSHARINGENABLED, getCreditSharing, setCreditSharing},
    {SWITCHFCPORT_BBCREDITSENABLED, nullptr, applyLater<&FcPortChanges::bufferCredits>},
    {SWITCHFCPORT_RESVBBCREDITS, nullptr, applyLater<&FcPortChanges::reservedCredits>},
    {SWITCHFCPORT_LINKDISTANCE, [](FcPortGet& get) { get.valueIfKnown(fportDistance(get.handle, get.port)); },
     applyLater<&FcPortChanges::distanceMode>},
    {SWITCHFCPORT_VCXLTLINKINIT, [](FcPortGet& get) { get.value(fportVcxltLinit(get.handle, get.port)); },
     setVcLinkInit},
    {SWITCHFCPORT_VCXLTLINKINITV2, [](FcPortGet& get) { get.value(fportVcxltLinit(get.handle, get.port) == 1); }},
    {SWITCHFCPORT_ESTIMATEDDISTANCE, [](FcPortGet& get) { get.value(get.shared<Length>().estimated); },
     applyLater<&FcPortChanges::distance>},
    {SWITCHFCPORT_ACTUALDISTANCE, [](FcPortGet& get) { get.valueAs(mox_ptype_uint16, get.shared<Length>().measured); }},
    {SWITCHFCPORT_RESTACTUALDISTANCE, getMeasuredText},
    {SWITCHFCPORT_FRAMESIZE, nullptr, applyLater<&FcPortChanges::frameSize>},
    {SWITCHFCPORT_CONFIGUREDDESIREDBBCREDITS, getDistanceCredits, applyLater<&FcPortChanges::distanceCredits>},
};

// Which of these properties the request edits, by index. The others stay in it, since their values are used as well.
std::vector<int32_t> editedOf(const FcPortSet& set, Setting::Properties properties, Setting::Properties decidedBy,
                              Setting::Winner winner)
{
    std::vector<Setting> settings;
    for (const auto* property : properties)
        settings.push_back({{property}, decidedBy, winner});
    // Not used by name, but it has to live until the function returns: while it exists, find()
    // meets only the edited properties, and afterwards the request is whole again.
    const WithoutValuesAsRead withoutOthers(set, settings);
    std::vector<int32_t> edited;
    // The result keeps the order in which the caller listed the properties. applyBufferCredits()
    // relies on that.
    for (const auto* property : properties)
        if (find(set.instance, *property))
            edited.push_back(property->index);
    return edited;
}

} // namespace

void applyBufferCredits(FcPortSet& set)
{
    constexpr int nothingToChange = 1;
    constexpr int32_t unknown = 0xffff; // so it reads where the switch OS does not tell it
    const auto* enabled = set.changes.bufferCredits;
    const auto* reserved = set.changes.reservedCredits;
    // Reserved credits alone change nothing. They are only sent along with the switch that enables
    // them.
    if (!enabled)
        return;
    const auto edited =
        editedOf(set, {&ZORVANT_SWITCHFCPORT_BBCREDITSENABLED_ID, &ZORVANT_SWITCHFCPORT_RESVBBCREDITS_ID},
                 {&ZORVANT_SWITCHFCPORT_FPORTBUFFERS_ID}, Setting::WhatDecides);
    if (edited.empty())
        return;
    // The reserved credits are listed last, so back() names them exactly when they were edited. A
    // 0xffff that is merely sent back, or a missing property, becomes -1, while a 0xffff that the
    // client entered is sent as 65535.
    const bool isKnown = numberIn(reserved, unknown) != unknown || edited.back() == SWITCHFCPORT_RESVBBCREDITS;
    const int32_t credits = isKnown ? numberIn(reserved) : -1; // -1: as they are
    const int code = portCfgBuffersUpdate(numberIn(enabled), set.port, credits, set.message());
    // Settings that are already in force pass silently when the request is not a single one. A
    // single request gets a warning instead.
    if (code == 0 || (code == nothingToChange && !set.isSingle))
        return;
    if (code == nothingToChange)
        set.reportCode(reserved, code, "Warning:Same configuration");
    else
        set.reportRefusal(reserved, code);
}

void applyDistance(FcPortSet& set)
{
    auto& changes = set.changes;
    // Credits or a frame size alone start nothing. They only take effect beside one of these
    // three.
    if (!changes.distanceMode && !changes.vcLinkInit && !changes.distance)
        return;
    const Setting::Properties parts = {&ZORVANT_SWITCHFCPORT_LINKDISTANCE_ID, &ZORVANT_SWITCHFCPORT_VCXLTLINKINIT_ID,
                                       &ZORVANT_SWITCHFCPORT_ESTIMATEDDISTANCE_ID, &ZORVANT_SWITCHFCPORT_FRAMESIZE_ID,
                                       &ZORVANT_SWITCHFCPORT_CONFIGUREDDESIREDBBCREDITS_ID};
    // The five parts are judged as one group, because the platform call at the end sets them
    // together. If none was edited, the port is left alone.
    const auto edited = editedOf(set, parts, parts, Setting::ThisSetting);
    if (edited.empty())
        return;
    const auto isEdited = [&](int32_t part) { return std::ranges::count(edited, part) > 0; };
    // The frame size counts as part of the distance, since it is only sent with one.
    const bool hasNewDistance = isEdited(SWITCHFCPORT_ESTIMATEDDISTANCE) || isEdited(SWITCHFCPORT_FRAMESIZE);
    const bool hasNewCredits = isEdited(SWITCHFCPORT_CONFIGUREDDESIREDBBCREDITS);
    if (changes.distanceMode && !mayHaveLongDistance(set))
        return;
    // Without a mode in the request the port's present one applies. It can be a negative error
    // code, which is dealt with below.
    const int32_t mode = changes.distanceMode ? numberIn(changes.distanceMode) : fportDistance(set.handle, set.port);
    // What is as it was read is only sent along where it suits what was edited.
    if (!hasNewDistance && (hasNewCredits || distanceFault(mode, numberIn(changes.distance))))
        changes.distance = changes.frameSize = nullptr;
    // The counterpart for credits: unedited ones stay only if no distance is left and the mode
    // needs a length.
    if (!hasNewCredits && (changes.distance || !needsDistance(mode)))
        changes.distanceCredits = nullptr;
    // Runs after the unedited values were dropped, so that these do not count as a conflict with
    // what the client changed.
    if (const auto* excess = excessIn(changes))
        return refuseExcess(set, excess);
    // The property that carries the answer of the whole change. It is chosen from what is left
    // after the steps above.
    const auto* first = changes.distance       ? changes.distance
                        : changes.distanceMode ? changes.distanceMode
                                               : changes.vcLinkInit;
    // A negative mode is the error code of fportDistance() and goes to the client as the answer.
    if (mode < 0)
        return set.reportAnswer(first, mode);
    const char* fault = changes.distance ? distanceFault(mode, numberIn(changes.distance)) : nullptr;
    if (fault)
        return refuseDistance(set, fault);
    // Any code but 0 refuses the change before the platform is told to make it.
    if (const int code = portCfgIsLongDistanceCapable(set.port, mode, set.message()))
        return set.reportRefusal(changes.distanceMode, code);

    // Mode 0 always goes with link initialization 0, whatever the request says. In other modes the
    // port's present setting fills in for a missing property.
    const int32_t vcLinkInit = mode == 0 ? 0 : numberIn(changes.vcLinkInit, fportVcxltLinit(set.handle, set.port));
    const auto reach = wantedReach(set);
    // If the present frame size could not be read, its error is the answer and nothing is sent,
    // since the call would otherwise overwrite the size with 0.
    set.reportAnswer(first, reach.code != 0 ? reach.code
                                            : portCfgLongDistanceAudit(set.port, mode, vcLinkInit, set.message(),
                                                                       reach.kind, reach.value, reach.frameSize));
}

const FcPortRules fcPortDistanceRules = rules;

} // namespace mox
