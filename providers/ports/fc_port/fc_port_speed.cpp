// Zorvant_SwitchFCPort: the speed of the link, and the speeds that the ports of an octet share.
#include "platform/events.h"
#include "platform/text/words.h"
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/port_state.h"

namespace mox {

namespace {

constexpr uint32_t speedChanged = 0x3f0004;
constexpr int64_t gigabit = 1'000'000'000;

// The platform's codes for a speed to be set.
enum SpeedCode { Negotiated = 0, NegotiatedFirst = 9, NegotiatedLast = 11, UnknownSpeed = -1 };

struct Speed {
    int32_t gigabits; // Gbit/s
    const char* text;
    int32_t code;
};
constexpr Speed speeds[] = {
    {1, "1-gfc", 1},    {2, "2-gfc", 2},    {3, "3-gfc", 3},    {4, "4-gfc", 4},
    {8, "8-gfc", 5},    {10, "10-gfc", 6},  {16, "16-gfc", 7},  {25, "25-gfc", 19},
    {32, "32-gfc", 17}, {40, "40-gfc", 20}, {53, "53-gfc", 22}, {64, "64-gfc", 23},
};

// ---- Reading

const char* convert_speed_to_proto_speed(int32_t gigabits)
{
    const auto speed = std::ranges::find(speeds, gigabits, &Speed::gigabits);
    return speed == std::end(speeds) ? "auto-negotiated" : speed->text;
}

// Answers with a number or a text, by the type of the property.
void giveSpeed(FcPortGet& get, int32_t gigabits)
{
    if (get.descriptor().type == mox_ptype_string)
        get.value(convert_speed_to_proto_speed(gigabits));
    else
        get.value(gigabits * gigabit);
}

// The meaning of a code from fportGetBaudrate, or NULL when it is unknown.
const BaudRate* rateOf(int code)
{
    const auto rate = std::ranges::find(baudRates, code, &BaudRate::code);
    return rate == std::end(baudRates) ? nullptr : rate;
}

void getSpeed(FcPortGet& get)
{
    const bool hasLink = get.isInternal() || !get.isLogical();
    if (!hasLink && get.descriptor().type == mox_ptype_string)
        return get.value("not-established");
    constexpr int noSpeed = -22;
    const int code = hasLink ? fportGetBaudrate(get.handle, get.port) : noSpeed;
    if (code != noSpeed && !get.isKnown(code)) // 0 would be written back as a speed to negotiate
        return;
    const auto* rate = rateOf(code);
    giveSpeed(get, rate ? rate->gigabits : 0);
}

// Whether the speed counts as negotiated though the port runs at a fixed rate, because nobody has configured one.
bool wouldNegotiate(FcPortGet& get)
{
    const auto& settings = get.settings();
    if (get.isA(PortRecord::ETHERNET) || settings.hasAnyOf(PortConfig::fixedSpeed))
        return false;
    return settings.has(PortConfig::sim) || fportICLPort(get.handle, get.port) == 1 ||
           settings.has(PortConfig::mirror) || portGetAsicID(getMySwitch(), get.port) != ASIC_WITH_FLOW_FILTERS;
}

void getNegotiation(FcPortGet& get)
{
    const auto* rate = rateOf(fportGetBaudrate(get.handle, get.port));
    get.value(rate && (rate->isNegotiated || (get.isRest() && wouldNegotiate(get))));
}

constexpr int32_t speedOfFcoe = 10;

std::vector<int32_t> speedsOf(const PortWords& able)
{
    using namespace PortCapability;
    const std::pair<int32_t, bool> all[] = {
        {1, able.has(speed1)},   {2, able.has(speed2)},   {3, able.has(speed3)},
        {4, able.has(speed4)},   {8, able.has(speed8)},   {10, able.has(speed10) || able.has(speed10InOctet)},
        {16, able.has(speed16)}, {32, able.has(speed32)}, {50, able.has(speed50)},
        {64, able.has(speed64)},
    };
    std::vector<int32_t> found;
    for (const auto& [gigabits, isPossible] : all) {
        if (isPossible)
            found.push_back(gigabits);
    }
    return found;
}

int32_t highestOfHardware(FcPortGet& get)
{
    constexpr int octetWith10 = 1;
    if (get.capabilities().has(PortCapability::speed40))
        return 40;
    auto possible = speedsOf(get.capabilities());
    std::erase(possible, 50); // is never shown as the highest speed
    const int32_t highest = possible.empty() ? 0 : possible.back();
    return (highest == 16 || highest == 32) && portCfgGetOctetSpeedCombo(get.port, 0) == octetWith10 ? 10 : highest;
}

void getHighestSpeed(FcPortGet& get)
{
    if (get.hasApplicationHeader())
        return get.unsupported();
    if (get.isFcoe())
        return giveSpeed(get, speedOfFcoe);
    if (endsTunnel(get.record))
        return get.unsupported();
    const bool isLogical = get.isLogical();
    if (!isLogical && !get.hasCapabilities())
        return;
    const int32_t highest = isLogical ? 0 : highestOfHardware(get);
    if (get.onlyIf(highest != 0 || !get.isRest()))
        giveSpeed(get, highest);
}

void getPossibleSpeeds(FcPortGet& get)
{
    std::vector<int64_t> possible;
    if (get.isFcoe()) {
        possible = {speedOfFcoe * gigabit};
    } else if (get.isLogical()) {
        possible = {0};
    } else if (get.hasCapabilities()) {
        for (const int32_t gigabits : speedsOf(get.capabilities()))
            possible.push_back(gigabits * gigabit);
    }
    get.integers(possible);
}

// ---- Combinations of speeds in an octet of ports. REST clients count them from 1. The platform checks the numbers.

constexpr Word<> combinations[] = {{"2g-4g-8g-16g-32g-mode", 0}, {"2g-4g-8g-10g-mode", 1}, {"10g-16g-mode", 2}};

// The port's combination, or a negative number if the port has no choice.
int32_t getOctetSpeedComboREST(FcPortGet& get)
{
    constexpr int32_t bladesWithout[] = {153, 190, 196, 213};
    const auto& able = get.capabilities();
    const bool hasChoice = !able.has(PortCapability::noOctets) && able.has(PortCapability::speed10InOctet) &&
                           able.has(PortCapability::speed16) && std::ranges::count(bladesWithout, get.bladeId()) == 0;
    return hasChoice ? portCfgGetOctetSpeedCombo(get.port, 0) : -1;
}

void getCombinationNumber(FcPortGet& get)
{
    if (const int32_t code = getOctetSpeedComboREST(get); get.onlyIf(code >= 0))
        get.value(code + 1);
}

void getCombinationName(FcPortGet& get)
{
    if (const int32_t code = getOctetSpeedComboREST(get); get.onlyIf(code >= 0))
        get.value(wordOfValue(combinations, code, combinations[0].word));
}

void getOctet(FcPortGet& get)
{
    int ports[portsOfOctet]{};
    int count = 0;
    if (fportGetQPorts(get.handle, get.port, ports, &count) == -1)
        return get.value("None");
    std::string text;
    for (const int port : filledPart(ports, count))
        text += (text.empty() ? "" : ",") + std::to_string(port);
    get.value(text);
}

void chooseCombination(FcPortSet& set, int32_t code)
{
    set.choose(set.changes.combination, code, "Conflicting octet speed configuration.");
}

void setCombination(FcPortSet& set)
{
    chooseCombination(set, set.number());
}

void setCombinationNumber(FcPortSet& set)
{
    chooseCombination(set, static_cast<int32_t>(set.integer() - 1));
}

void setCombinationName(FcPortSet& set)
{
    chooseCombination(set, valueOfWord(combinations, set.text()).value_or(-1));
}

// ---- Changing

template <typename Test>
int32_t codeWhere(Test test)
{
    const auto speed = std::find_if(std::begin(speeds), std::end(speeds), test);
    return speed == std::end(speeds) ? UnknownSpeed : speed->code;
}

int32_t codeOfNumber(int64_t bitsPerSecond)
{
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

int32_t getSpeedFromProtocolSpeedStr(std::string_view text)
{
    return text == "auto-negotiated" ? Negotiated : codeWhere([&](const Speed& speed) { return speed.text == text; });
}

// An unknown speed is passed on, and refused by the platform.
void setProtocolSpeed(FcPortSet& set)
{
    set.changes.speed = {getSpeedFromProtocolSpeedStr(set.text()), set.property};
}

// REST clients cannot change the negotiation with this property.
void setNegotiation(FcPortSet& set)
{
    if (!set.isRest() && set.integer() != 0)
        set.reportAnswer(set.property, portCfgSpeedAudit(set.port, Negotiated, 0, set.message()));
}

struct SpeedArguments {
    int32_t speed;
    int32_t level;
};

// If the request limits the negotiated speed, the platform expects the limit as the speed, and the kind of negotiation
// as the level. A limit of 0, which every Get shows, means that there is none.
SpeedArguments argumentsFor(int32_t code, const MOX_Property* highest)
{
    const int32_t limit = numberIn(highest);
    if (limit == 0)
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
    {SWITCHFCPORT_SPEED, getSpeed, setSpeed},
    {SWITCHFCPORT_PROTOCOLSPEED, getSpeed, setProtocolSpeed},
    {SWITCHFCPORT_MAXSPEED, getHighestSpeed},
    {SWITCHFCPORT_MAXPROTOCOLSPEED, getHighestSpeed},
    {SWITCHFCPORT_AUTOSENSE, getNegotiation, setNegotiation},
    {SWITCHFCPORT_AUTOSENSEV2, getNegotiation, setNegotiation},
    {SWITCHFCPORT_SUPPORTEDPORTSPEEDS, getPossibleSpeeds},
    {SWITCHFCPORT_OCTETSPEEDCOMBO, [](FcPortGet& get) { get.value(portCfgGetOctetSpeedCombo(get.port, 0)); },
     setCombination},
    {SWITCHFCPORT_OCTETRANGE, getOctet},
    {SWITCHFCPORT_OCTETSPEEDCOMBOREST, getCombinationNumber, setCombinationNumber},
    {SWITCHFCPORT_OCTETSPEEDCOMBORESTSTR, getCombinationName, setCombinationName},
    {SWITCHFCPORT_MAXAUTONEGSPEED, keepAsGiven, applyLater<&FcPortChanges::highestSpeed>},
};

} // namespace

void applyCombination(FcPortSet& set)
{
    const auto& [code, property] = set.changes.combination;
    if (!property)
        return;
    const int answer = portCfgOctetSpeedCombo(set.port, code, set.message(), 0);
    const bool reportsUnchanged = property->id->index == SWITCHFCPORT_OCTETSPEEDCOMBO;
    set.reportAnswer(property, reportsUnchanged ? answer : unlessUnchanged(answer));
}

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
