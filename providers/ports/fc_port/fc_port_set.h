// Zorvant_SwitchFCPort: what the rules that change a port have in common.
#pragma once

#include <chrono>

#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port_get.h"

namespace mox {

// Fills a configuration that makes the FC router leave all settings as they are.
void setExPortDefaults(ExPortConfig&);

// Whether the request has only one value, which is then an order also as it was read. `force` is no value of the port.
bool isSingleOrder(const MOX_Instance& port);

// Whether the request shows the port as disabled.
bool showsDisabled(const MOX_Instance& port);
// Whether the request has the value of RequestedState that clients without REST read, and that nobody orders.
bool showsNoRequest(const MOX_Instance& port);

// Whether the port is one of those that share a QSFP module. They can be no D_Ports.
bool isQsfpPort(int32_t port);

// Settings that are applied after all properties have been read, because the platform takes several of them together.
// Most are kept as the property that asks for them.
struct FcPortChanges {
    using Wanted = const MOX_Property*;

    struct ErrorCorrection {
        int32_t flags = 0;
        Wanted property = nullptr;
    };
    ErrorCorrection errorCorrectionOn;
    ErrorCorrection errorCorrectionOff;
    Wanted dport = nullptr;
    std::optional<bool> dportDwdm;
    // A setting that a request can give in several properties, for example as a number and as a text.
    struct Choice {
        int32_t code = 0;
        Wanted property = nullptr;
    };
    Choice combination;
    Choice signalTimeout;
    Choice speed;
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
    // Checks that a number that means on or off is 1 or 0. If not, the property gets an error.
    bool hasValidSwitch();

    void decline(std::string_view why) { report(portFailure(-1, why)); }
    // Adds an error to this property, with the platform's text for the code. Does nothing for the code 0.
    void reportFailure(int code);

    // Whether this reason of the monitoring suite is no order. A disabled port shows one number in both reasons, a
    // running one 0, so beside the state such values were only read.
    bool ignoresReason(std::optional<int64_t> reason) const { return hasState && (reason == 0 || hasSameReasons); }

    // Adds an error to the property, or to the object if the property is NULL.
    void reportOn(const MOX_Property*, const mox_obj_err_t&);
    // Reports the code of a call: an error if it is negative, a warning if positive, nothing for 0.
    void reportCode(const MOX_Property*, int code, std::string_view text);

    // Returns an empty message, in which the next port-configuration call can leave a text.
    PortConfigText* message();
    // Returns that text, once and only to the rule or step that made the call. Otherwise, returns the platform's text
    // for the code.
    std::string words(int code, const char* withoutWords);
    // Both report the code with this text: the first like reportCode(), the second always as an error.
    void reportAnswer(const MOX_Property*, int code, const char* withoutWords = "");
    void reportRefusal(const MOX_Property*, int code);

    // Notes the value that this property gives to a setting with several properties. If they disagree, the Set ends
    // with the text for the conflict.
    void choose(FcPortChanges::Choice&, int32_t code, const char* conflict);

    // Disables and enables an enabled port, so that new settings take effect on its link. Returns false if it could not
    // be disabled. The caller then restores the old settings, so that the same request can be tried again.
    [[nodiscard]] bool bounce(const MOX_Property*, std::chrono::milliseconds pause = std::chrono::seconds(1));

    const int32_t port;
    const SwitchHandle handle = switchHandle();
    const bool isSentDisabled = showsDisabled(instance); // also if only as it was read
    const bool isSingle = isSingleOrder(instance);
    const bool hasState = find(instance, ZORVANT_SWITCHFCPORT_ENABLEDSTATEREST_ID); // also if only as it was read
    const bool hasSameReasons = findInteger(instance, ZORVANT_SWITCHFCPORT_PORTPELKDISABLEREASON_ID) ==
                                findInteger(instance, ZORVANT_SWITCHFCPORT_PORTPELKPERSISTENTDISABLEREASON_ID);
    const std::string sentReason{findText(instance, ZORVANT_SWITCHFCPORT_PORTDISABLEREASON_ID).value_or("")};
    PortWords settings; // before the change, but after a reset
    FcPortChanges changes;

private:
    PortConfigText lastMessage{};
    const MOX_Property* turnOfMessage = nullptr;
};

// Whether the request has the port as disabled, and nothing in it enables the port.
bool wantsDisabled(const FcPortSet&);

// The number in a property of the request, or `otherwise` if the request lacks it.
inline int32_t numberIn(const MOX_Property* property, int32_t otherwise = 0)
{
    return property ? static_cast<int32_t>(integerOf(*property)) : otherwise;
}

// Many calls return 1 when there was nothing to change. This counts as success.
constexpr int unlessUnchanged(int code)
{
    return code == 1 ? 0 : code;
}

// A rule that only notes the property, for a setting that is applied later.
template <FcPortChanges::Wanted FcPortChanges::*change>
void applyLater(FcPortSet& set)
{
    set.changes.*change = set.property;
}

// Restores the port's factory settings.
void resetPort(FcPortSet&);

// These apply the noted settings, in the order that the platform needs. Each may end the Set.
void applyCombination(FcPortSet&);
void applySignalTimeout(FcPortSet&);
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
