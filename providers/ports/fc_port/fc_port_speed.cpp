// Zorvant_SwitchFCPort: the speed of the link.
#include "platform/events.h"
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/port_state.h"

namespace mox {

namespace {

constexpr uint32_t speedChanged = 0x3f0004;

// What the platform calls a speed that is to be set.
enum SpeedCode { Negotiated = 0, NegotiatedFirst = 9, NegotiatedLast = 11, UnknownSpeed = -1 };

struct Speed {
    int32_t gigabits; // a second
    const char* text;
    int32_t code;
};
constexpr Speed speeds[] = {
    {1, "1-gfc", 1},    {2, "2-gfc", 2},    {3, "3-gfc", 3},    {4, "4-gfc", 4},
    {8, "8-gfc", 5},    {10, "10-gfc", 6},  {16, "16-gfc", 7},  {25, "25-gfc", 19},
    {32, "32-gfc", 17}, {40, "40-gfc", 20}, {53, "53-gfc", 22}, {64, "64-gfc", 23},
};

template <typename Test>
int32_t codeWhere(Test test)
{
    const auto speed = std::find_if(std::begin(speeds), std::end(speeds), test);
    return speed == std::end(speeds) ? UnknownSpeed : speed->code;
}

int32_t codeOfNumber(int64_t bitsPerSecond)
{
    constexpr int64_t gigabit = 1'000'000'000;
    constexpr int32_t onlyAsText = 3;
    switch (bitsPerSecond) {
    case 0:
        return Negotiated;
    case 98:
        return NegotiatedFirst;
    case 99:
        return NegotiatedLast;
    default:
        return codeWhere([&](const Speed& speed) {
            return speed.gigabits * gigabit == bitsPerSecond && speed.gigabits != onlyAsText;
        });
    }
}

void setSpeed(FcPortSet& set)
{
    const int32_t code = codeOfNumber(set.integer());
    if (code == UnknownSpeed)
        return set.reportInvalid("invalid parameter");
    set.changes.speed = {code, set.property};
}

// The platform refuses a text that is no speed.
void setProtocolSpeed(FcPortSet& set)
{
    const auto text = set.text();
    const int32_t code =
        text == "auto-negotiated" ? Negotiated : codeWhere([&](const Speed& speed) { return speed.text == text; });
    set.changes.speed = {code, set.property};
}

// REST clients cannot change it.
void setNegotiation(FcPortSet& set)
{
    if (!set.isRest() && set.integer() != 0)
        set.reportAnswer(set.property, portCfgSpeedAudit(set.port, Negotiated, 0, set.message()));
}

struct SpeedArguments {
    int32_t speed;
    int32_t level;
};

// The highest speed that may be negotiated takes the speed's place, which says how it is negotiated.
SpeedArguments argumentsFor(int32_t code, const MOX_Property* highest)
{
    const int32_t limit = numberIn(highest);
    if (!highest)
        return {code, 0};
    switch (code) {
    case NegotiatedFirst:
        return {limit, 1};
    case Negotiated:
        return {limit, 2};
    case NegotiatedLast:
        return {limit, 3};
    default:
        return {-1, limit};
    }
}

bool isOnline(const FcPortSet& set)
{
    const int state = fportPhysState(set.handle, set.port);
    return state == 2 || state == 4;
}

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_SPEED, nullptr, setSpeed},
    {SWITCHFCPORT_PROTOCOLSPEED, nullptr, setProtocolSpeed},
    {SWITCHFCPORT_AUTOSENSE, nullptr, setNegotiation},
    {SWITCHFCPORT_AUTOSENSEV2, nullptr, setNegotiation},
    {SWITCHFCPORT_MAXAUTONEGSPEED, keepAsGiven, applyLater<&FcPortChanges::highestSpeed>},
};

} // namespace

void applySpeed(FcPortSet& set)
{
    constexpr int notSupported = -16;
    const auto& [code, property] = set.changes.speed;
    const auto* highest = set.changes.highestSpeed;
    if (!property && highest)
        return set.reportOn(highest, libraryError(-1, "Invalid Request for Speed configuration"));
    if (!property)
        return;
    const bool wasOnline = isOnline(set);
    const auto [speed, level] = argumentsFor(code, highest);
    const int answer = portCfgSpeedAudit(set.port, speed, level, set.message());
    if (answer == notSupported)
        return set.reportCode(property, answer, "Invalid speed or auto max level or Not supported");
    if (answer == 0 && wasOnline && fportICLPort(set.handle, set.port) == 0)
        raiseEvent(speedChanged, set.port);
    set.reportAnswer(property, unlessUnchanged(answer));
}

const FcPortRules fcPortSpeedRules = rules;

} // namespace mox
