// Zorvant_SwitchFCPort: what its properties share when they are read and changed.
//
// Each theme has a source file with a table of rules; the tables are declared here and gathered in
// fc_port.cpp.
#pragma once

#include <chrono>
#include <map>
#include <memory>
#include <utility>

#include "core/rule_table.h"
#include "platform/features.h"
#include "platform/port_lists.h"
#include "platform/ports.h"
#include "tarix/isw.h"
#include "tarix/port_config.h"

namespace mox {

// Settings or capabilities of a port; all off when the platform cannot tell them.
struct PortWords {
    int status = 0;
    uint32_t words[4]{};

    bool has(PortBits bits) const { return (words[bits.word] & bits.mask) == bits.mask; }
};
PortWords portSettings(int32_t port);
PortWords portCapabilities(int32_t port);

// What a port service answered: an error when negative, else a warning. In the platform's words without a text.
mox_obj_err_t portError(int code, std::string_view text);
mox_obj_err_t portAnswer(int32_t port, int code);

// ---- Get

// Answers of the platform that several rules need. Each kind is a struct of the theme that needs it;
// its constructor asks, the first time that a rule wants it.
class SharedAnswers {
public:
    template <typename Answer, typename From>
    const Answer& get(From& from)
    {
        static constexpr char kind = 0;
        for (const auto& [knownKind, answer] : answers) {
            if (knownKind == &kind)
                return *static_cast<const Answer*>(answer.get());
        }
        const auto answer = std::make_shared<const Answer>(from);
        answers.emplace_back(&kind, answer);
        return *answer;
    }

private:
    std::vector<std::pair<const void*, std::shared_ptr<const void>>> answers;
};

// An operation that reads FC ports, one or all of them.
struct FcPortReading {
    const bool inAccessGateway = inAccessGatewayMode();
    SharedAnswers answers;
};

// The reading of one port.
class FcPortGet : public PropertyGet {
public:
    FcPortGet(MOX_Session* session, MOX_Instance& instance, FcPortReading& reading, int32_t port,
              const PortRecord& record)
        : PropertyGet(session, instance), reading(reading), port(port), record(record)
    {
    }

    bool isOf(uint32_t kinds) const { return record.kind & kinds; }
    bool isIn(uint32_t flags) const { return record.flags & flags; }
    const PortWords& settings();
    bool hasSettings(); // else the property says that they cannot be read
    const PortWords& capabilities();
    SlotPort place();
    const Wwn& wwn();

    // shared<PortType>(): of this port. sharedByAll<RouterView>(): of the whole operation.
    template <typename Answer>
    const Answer& shared()
    {
        return answers.get<Answer>(*this);
    }
    template <typename Answer>
    const Answer& sharedByAll()
    {
        return reading.answers.get<Answer>(reading);
    }

    // A value whose type is another one than the class says.
    void valueAs(mox_ptype type, auto value)
    {
        clearValue(*property);
        held(*property).descriptor.type = type;
        this->value(value);
    }

    FcPortReading& reading;
    const int32_t port;
    const SwitchHandle handle = switchHandle();
    const PortRecord& record;

private:
    std::optional<PortWords> knownSettings;
    std::optional<PortWords> knownCapabilities;
    std::optional<SlotPort> knownPlace;
    std::optional<Wwn> knownWwn;
    SharedAnswers answers;
};

// The FC router's EX-ports and its routes to their fabrics; codes of the service when it has none.
struct RouterView {
    explicit RouterView(const FcPortReading&);

    int portStatus = 0;
    int routeStatus = 0;
    std::map<int32_t, ExPortConfig> ports;
    std::vector<IswRoute> routes;
};

// The buffers that a link needs, as it is or as the request describes it.
struct BufferNeeds {
    explicit BufferNeeds(const FcPortGet&);

    int code = 0; // negative: the platform cannot tell
    PortBufferNeeds needs{};
};

// A rule for a value that is one of the record's bits, and one for a setting that is on or off.
template <PortRecord::Kind kind>
void getKind(FcPortGet& get)
{
    get.value(get.isOf(kind));
}

template <PortBits setting>
void getSetting(FcPortGet& get)
{
    if (get.hasSettings())
        get.value(get.settings().has(setting));
}

// ---- Set

// An EX-port configuration that the FC router takes as "leave all as it is".
ExPortConfig unchangedExPort();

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
    ExPortConfig exPort = unchangedExPort();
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
    FcPortSet(MOX_Session* session, MOX_Instance& instance, int32_t port)
        : PropertySet(session, instance), port(port), settings(portSettings(port))
    {
    }

    // On the property, or on the object when the request has no such property.
    void reportOn(const MOX_Property*, const mox_obj_err_t&);
    // What a call answered: an error when negative, a warning when positive, nothing when 0.
    void reportCode(const MOX_Property*, int code, std::string_view text);

    // The same in the platform's words, which port-configuration calls leave in their message.
    PortConfigText* message(); // emptied for the next call
    std::string words(int code, const char* withoutWords);
    void reportAnswer(const MOX_Property*, int code, const char* withoutWords = "");

    // Disables and enables an enabled port, so that its link takes up new settings.
    void bounce(const MOX_Property*, std::chrono::milliseconds pause = std::chrono::seconds(1));

    const int32_t port;
    const SwitchHandle handle = switchHandle();
    const PortWords settings; // before the change
    FcPortChanges changes;

private:
    PortConfigText lastMessage{};
};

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

// ---- The class

using FcPortRule = PropertyRule<FcPortGet, FcPortSet>;
using FcPortRules = std::span<const FcPortRule>;

extern const FcPortRules fcPortIdentityRules;
extern const FcPortRules fcPortStateRules;
extern const FcPortRules fcPortSpeedRules;
extern const FcPortRules fcPortModeRules;
extern const FcPortRules fcPortLinkRules;
extern const FcPortRules fcPortDistanceRules;
extern const FcPortRules fcPortRouterRules;

using FcPortRuleTable = RuleTable<FcPortGet, FcPortSet, SWITCHFCPORT_PORTSCN + 1>;
const FcPortRuleTable& fcPortRules();

// The port that the object names; without one it gets the error.
std::optional<int32_t> findFcPort(MOX_Session*, MOX_Instance&);

// Fills the object's properties; an object whose port cannot be read says so.
void readFcPort(FcPortReading&, MOX_Session*, MOX_Instance&, int32_t port);

} // namespace mox
