// Zorvant_SwitchFCPort: what the rules share that change a port.
#pragma once

#include <chrono>

#include "providers/ports/fc_port/fc_port_get.h"

namespace mox {

// Makes it one that the FC router takes as "leave all as it is".
void setExPortDefaults(ExPortConfig&);

// Settings that wait until all properties are read, because the platform takes them together: each is
// the property that asks for it.
struct FcPortChanges {
    using Wanted = const MOX_Property*;

    struct {
        int32_t mode = 0; // 1 on, 2 off
        int32_t flags = 0;
        Wanted property = nullptr;
    } errorCorrection;
    Wanted dport = nullptr;
    bool dportDwdm = false;
    struct {
        int32_t code = 0;
        Wanted property = nullptr;
    } speed;
    Wanted highestSpeed = nullptr;
    Wanted bufferCredits = nullptr;
    Wanted reservedCredits = nullptr;
    Wanted eportCredits = nullptr;
    Wanted eportCreditMode = nullptr;
    Wanted fportBuffers = nullptr;
    Wanted fillWord = nullptr;
    ExPortConfig exPort{};
    bool exPortChanged = false;
    Wanted eport = nullptr;
    Wanted lport = nullptr;
    Wanted gport = nullptr;
    Wanted nport = nullptr;
    Wanted distanceMode = nullptr;
    Wanted vcLinkInit = nullptr;
    Wanted distance = nullptr;
    Wanted frameSize = nullptr;
    Wanted distanceCredits = nullptr;
};

// The change of one port.
class FcPortSet : public PropertySet {
public:
    FcPortSet(MOX_Session* session, MOX_Instance& instance, int32_t port, const PortWords& settings)
        : PropertySet(session, instance), port(port), settings(settings)
    {
        setExPortDefaults(changes.exPort);
    }

    int32_t number() const { return static_cast<int32_t>(integer()); }
    bool isAlready(PortBits setting) const { return number() == settings.has(setting); }
    // A number that stands for on or off has to be 1 or 0; else the property says so.
    bool hasValidSwitch();

    void decline(std::string_view why) { report(portFailure(-1, why)); }
    // An error of this property, in the platform's words for the code; nothing when it is 0.
    void reportFailure(int code);

    // On the property, or on the object when the request has no such property.
    void reportOn(const MOX_Property*, const mox_obj_err_t&);
    // What a call answered: an error when negative, a warning when positive, nothing when 0.
    void reportCode(const MOX_Property*, int code, std::string_view text);

    // The same in the platform's words, which port-configuration calls leave in their message. It
    // clears itself: it is told once, and never outlasts the rule or the step that made the call.
    PortConfigText* message(); // an empty one, for the next call
    std::string words(int code, const char* withoutWords);
    void reportAnswer(const MOX_Property*, int code, const char* withoutWords = "");
    void reportRefusal(const MOX_Property*, int code); // an error, whatever the code

    // Disables and enables an enabled port, so that its link takes up new settings. False when it could not be
    // disabled: the caller then takes them back, so that the same request tries again.
    [[nodiscard]] bool bounce(const MOX_Property*, std::chrono::milliseconds pause = std::chrono::seconds(1));

    const int32_t port;
    const SwitchHandle handle = switchHandle();
    PortWords settings; // before the change
    FcPortChanges changes;

private:
    PortConfigText lastMessage{};
    const MOX_Property* turnOfMessage = nullptr;
};

// The number that a property of the request holds; the other one when it is not given.
inline int32_t numberIn(const MOX_Property* property, int32_t otherwise = 0)
{
    return property ? static_cast<int32_t>(integerOf(*property)) : otherwise;
}

// Many calls answer 1 when there was nothing to change, which is as good as a change.
constexpr int unlessUnchanged(int code)
{
    return code == 1 ? 0 : code;
}

// A rule for a setting that waits.
template <FcPortChanges::Wanted FcPortChanges::*change>
void applyLater(FcPortSet& set)
{
    set.changes.*change = set.property;
}

// What waits is applied by these, in the platform's order. Each may end the Set.
void applyErrorCorrection(FcPortSet&);
void applyDport(FcPortSet&);
void applySpeed(FcPortSet&);
void applyBufferCredits(FcPortSet&);
void applyEportCredits(FcPortSet&);
void applyFportBuffers(FcPortSet&);
void applyFillWord(FcPortSet&);
void applyExPort(FcPortSet&);
void applyEport(FcPortSet&);
void applyLport(FcPortSet&);
void applyGport(FcPortSet&);
void applyNport(FcPortSet&);
void applyDistance(FcPortSet&);

} // namespace mox
