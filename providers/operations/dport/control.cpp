// Starting and stopping D_Port tests and giving them options: a Set of PortDiag, and the methods PortDiag and
// PortDiagOperation.
#include "core/kit/as_read.h"
#include "core/kit/list_values.h"
#include "core/kit/repeated_set.h"
#include "core/kit/required.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "providers/operations/dport/classes.h"
#include "providers/operations/dport/dport.h"

using namespace mox;
using namespace mox::diagnostics;
using namespace mox::dport;

namespace {

constexpr const char* invalidAction = "Invalid diagnostic action";
constexpr const char* invalidTime = "Invalid time parameter";
constexpr const char* missingPort = "Slot Port value missing";

int32_t requirePort(const ObjectRequest& request, const MOX_PropertyDesc& key, const KeyedPort& named)
{
    if (named.hasForeignEntry)
        refuseProperty(request, key, libraryError(MOX_NOT_SUPPORTED, "Invalid mapId for PortDiag slotport"));
    const int32_t port = mox_checkPortDiagPort(named.place);
    if (port < 0) {
        const char* text = port == noSuchPort ? "Invalid Slot/Port values are passed" : notPhysicalText;
        refuseProperty(request, key, libraryError(MOX_NOT_SUPPORTED, text));
    }
    return port;
}

constexpr int64_t lastControl = 2;

DportAction actionOfControl(int64_t control)
{
    return control == 1 ? DPORT_ACTION_START : control == 2 ? DPORT_ACTION_RESTART : DPORT_ACTION_STOP;
}

// ---- Options

// The text that says what is wrong with an option, or NULL.
using Fault = const char*;

// Collects the options for the test of a port, and passes them to the platform's library.
class Test {
public:
    explicit Test(int32_t port) { request.ports[0] = port; }

    // Invalid numbers are stored too: for plain sessions the library decides whether it accepts them.
    Fault frameCount(int64_t value)
    {
        give(request.frameCount, value);
        return value >= 1 && value <= UINT16_MAX ? nullptr : "Number of frames should be in the range of 1-65535";
    }

    Fault frameSize(int64_t value)
    {
        give(request.frameSize, value);
        return static_cast<int32_t>(value) > 0 ? nullptr : "invalid frame Size";
    }

    Fault time(std::string_view text) // "HH:MM"
    {
        if (text.size() != 5 || text[2] != ':')
            return invalidTime;
        const auto hours = parseNumber<uint8_t>(text.substr(0, 2));
        const auto minutes = parseNumber<uint8_t>(text.substr(3), 0, 59);
        if (!hours || !minutes)
            return invalidTime;
        duration(*hours, *minutes);
        return nullptr;
    }

    void uncheckedTime(std::string_view text)
    {
        auto fields = splitList(text, ":");
        fields.resize(2);
        duration(leadingDecimal(fields[0]), leadingDecimal(fields[1]));
    }

    Fault patternOrPayload(const MOX_ValueMapEntry& entry, bool isRest)
    {
        if (matchesWord(idOfEntry(entry), "pattern", Match::LeadingAnyCase))
            return pattern(textOfEntry(entry));
        if (!matchesWord(idOfEntry(entry), "payload", Match::LeadingAnyCase))
            return "invalid PayloadPattern parameter";
        if (isRest)
            return hexPayload(textOfEntry(entry));
        payload(static_cast<uint32_t>(leadingDecimal(std::string(textOfEntry(entry)))));
        return nullptr;
    }

    void enable(DportTestRequest::Flag flag)
    {
        request.flags |= flag;
        hasOptions = true;
    }

    // These two refuse the request if the library does.
    void sendOptions(const ObjectRequest& of, DportAction action)
    {
        if (!hasOptions)
            return;
        send(of, action);
        if (reply.status != 0)
            refuseAs(of, MOX_OP_SET, dportError(reply.status));
    }

    void send(const ObjectRequest& of, DportAction action)
    {
        request.action = action;
        const int32_t code = dport_test_action(&request, &reply);
        if (code != 0 || reply.ports[0].status != 0)
            refuseAs(of, MOX_OP_SET, dportError(code != 0 ? code : reply.ports[0].status));
    }

private:
    static int64_t leadingDecimal(const std::string& text)
    {
        return std::clamp<int64_t>(strtoll(text.c_str(), nullptr, 10), INT32_MIN, UINT32_MAX);
    }

    void give(int32_t& option, int64_t value)
    {
        if (static_cast<int32_t>(value) < 0)
            return;
        option = static_cast<int32_t>(value);
        hasOptions = true;
    }

    void duration(int64_t hours, int64_t minutes)
    {
        if (const int64_t seconds = hours * 3600 + minutes * 60; seconds > 0)
            give(request.duration, std::min<int64_t>(seconds, INT32_MAX));
    }

    Fault pattern(std::string_view name)
    {
        constexpr size_t longestName = 20;
        int number = 0;
        if (fabGetDportPatternNumFromStr(&number, std::string(name.substr(0, longestName)).c_str()) != 0 ||
            number < 1 || number > dportLastPattern)
            return "invalid Pattern parameter";
        give(request.pattern, number);
        return nullptr;
    }

    Fault hexPayload(std::string_view text)
    {
        constexpr size_t longestText = sizeof "0xffffffff" - 1;
        if (!matchesWord(text, "0x", Match::LeadingAnyCase) || text.size() == 2 ||
            text.find_first_not_of("0123456789abcdefABCDEF", 2) != text.npos)
            return " Invalid value for payload. Use proper hexadecimal";
        if (text.size() > longestText || leadingHex(text) == 0)
            return "The valid range of Payload is from 0x1 to 0xffffffff";
        payload(leadingHex(text));
        return nullptr;
    }

    void payload(uint32_t word)
    {
        request.payload = word;
        hasOptions |= word != 0;
    }

    DportTestRequest request{.count = 1};
    DportActionReply reply{};
    bool hasOptions = false;
};

mox_obj_err_t optionError(Fault fault, int32_t position = -1, int32_t code = MOX_INVALID_PARAMETER)
{
    auto error = libraryError(code, fault);
    error.library.index = position;
    return error;
}

// ---- Set

struct TestSet : PropertySet {
    TestSet(MOX_Session* session, MOX_Instance& instance, int32_t port) : PropertySet(session, instance), test(port) {}

    void note(Fault fault, int32_t position = -1, int32_t code = MOX_INVALID_PARAMETER)
    {
        if (counts(fault))
            reportOperation(optionError(fault, position, code));
    }

    void noteOnProperty(Fault fault)
    {
        if (counts(fault))
            reportInvalid(fault);
    }

    // A Get shows some options in a form that cannot be set. The action may change what it shows.
    bool counts(Fault fault)
    {
        const bool isFault = fault && !givesWay(instance, descriptor(), isAsRead(*this, descriptor()));
        hasFault |= isFault;
        return isFault;
    }

    const bool rest = isRestSession(session);
    Test test;
    std::optional<DportAction> action;
    bool hasFault = false;
};

void setControl(TestSet& set)
{
    if (!set.rest)
        return;
    if (set.integer() > lastControl)
        return set.noteOnProperty(invalidAction);
    set.action = actionOfControl(set.integer());
}

void setFrameCount(TestSet& set)
{
    // The default is larger than any count that can be set. It needs no option.
    if (set.integer() <= UINT16_MAX || !givesWay(set.instance, set.descriptor(), isAsRead(set, set.descriptor())))
        set.note(set.test.frameCount(set.integer()));
}

void setTime(TestSet& set)
{
    if (set.rest)
        set.noteOnProperty(set.test.time(set.text()));
    else
        set.test.uncheckedTime(set.text());
}

void setPlainPattern(TestSet& set)
{
    if (set.rest)
        return;
    for (int32_t position = 0; const auto& entry : set.maps())
        set.note(set.test.patternOrPayload(entry, false), position++);
}

void setRestPattern(TestSet& set)
{
    if (set.rest && !set.maps().empty())
        set.note(set.test.patternOrPayload(set.maps()[0], true), 0);
}

void setFeature(TestSet& set, DportTestRequest::Flag flag, Fault fault)
{
    const auto turnsOn = [](const MOX_ValueMapEntry& entry) {
        return matchesWord(idOfEntry(entry), "Enable", Match::LeadingAnyCase) &&
               matchesWord(textOfEntry(entry), "Yes", Match::LeadingAnyCase);
    };
    const bool isTurnedOn = std::ranges::any_of(set.maps(), turnsOn);
    if (isTurnedOn)
        set.test.enable(flag);
    int32_t code = MOX_INVALID_PARAMETER;
    for (int32_t position = 0; const auto& entry : set.maps()) {
        const auto idBegins = [&](const char* word) {
            return matchesWord(idOfEntry(entry), word, Match::LeadingAnyCase);
        };
        const bool isReadOnly = set.rest && (idBegins("active") || idBegins("option"));
        if (isReadOnly)
            code = MOX_READ_ONLY_LEAF;
        if (!turnsOn(entry) && !(isReadOnly && isTurnedOn)) // a Get shows the read-only ones beside "enable"
            set.note(fault, position, code);
        ++position;
    }
}

constexpr PropertyRule<PropertyGet, TestSet> rules[] = {
    {PORTDIAG_DIAGSTART, nullptr, setControl},
    {PORTDIAG_FRAMECOUNT, nullptr, setFrameCount},
    {PORTDIAG_FRAMESIZE, nullptr, [](TestSet& set) { set.note(set.test.frameSize(set.integer())); }},
    {PORTDIAG_TIME, nullptr, setTime},
    {PORTDIAG_PAYLOADPATTERN, nullptr, setPlainPattern},
    {PORTDIAG_FEC, nullptr, [](TestSet& set) { setFeature(set, DportTestRequest::FEC, "invalid FEC parameter"); }},
    {PORTDIAG_CR, nullptr,
     [](TestSet& set) { setFeature(set, DportTestRequest::CREDIT_RECOVERY, "invalid CR parameter"); }},
    {PORTDIAG_PAYLDPATTN, nullptr, setRestPattern},
};

int32_t portOfSet(const ObjectRequest& request)
{
    if (const auto named = slotPortKey(request.instance))
        return requirePort(request, ZORVANT_PORTDIAG_SLOTPORT_ID, *named);
    if (const auto named = nameKey(request.instance, ZORVANT_PORTDIAG_NAME_ID))
        return requirePort(request, ZORVANT_PORTDIAG_NAME_ID, *named);
    refuseObject(request, MOX_FAILED, missingKeyText);
}

// ---- PortDiagOperation

constexpr Word<DportAction> actions[] = {
    {"start-test", DPORT_ACTION_START},
    {"stop-test", DPORT_ACTION_STOP},
    {"restart-test", DPORT_ACTION_RESTART},
};

bool isOption(int32_t index, bool isRest)
{
    if (index == PORTDIAGOPERATION_FEC || index == PORTDIAGOPERATION_CR || index == PORTDIAGOPERATION_PAYLDPATTN)
        return isRest;
    return index == PORTDIAGOPERATION_FRAMECOUNT || index == PORTDIAGOPERATION_FRAMESIZE ||
           index == PORTDIAGOPERATION_TIME;
}

// Reads an option. The pattern is not read here, but after all other options.
Fault readOption(Test& test, const MOX_Property& option)
{
    switch (option.id->index) {
    case PORTDIAGOPERATION_FRAMECOUNT:
        return test.frameCount(integerOf(option));
    case PORTDIAGOPERATION_FRAMESIZE:
        return test.frameSize(integerOf(option));
    case PORTDIAGOPERATION_TIME:
        return test.time(textOf(option));
    case PORTDIAGOPERATION_FEC:
    case PORTDIAGOPERATION_CR:
        if (integerOf(option) == 1)
            test.enable(option.id->index == PORTDIAGOPERATION_FEC ? DportTestRequest::FEC
                                                                  : DportTestRequest::CREDIT_RECOVERY);
    }
    return nullptr;
}

void runOperation(const ObjectRequest& request, int32_t position)
{
    const auto named = nameKey(request.instance, ZORVANT_PORTDIAGOPERATION_PORTNAME_ID);
    if (!named)
        refuseObject(request, MOX_FAILED, missingPort);
    Test test(requirePort(request, ZORVANT_PORTDIAGOPERATION_PORTNAME_ID, *named));

    const bool isRest = isRestSession(request.session);
    const auto refuseAction = [&] {
        refuseProperty({request.session, request.instance, MOX_OP_SET}, ZORVANT_PORTDIAGOPERATION_DIAGSTART_ID,
                       optionError(invalidAction));
    };
    std::optional<DportAction> action;
    for (const auto& given : request.instance.properties) {
        if (given->id->index == PORTDIAGOPERATION_DIAGSTART && isRest) {
            action = valueOfWord(actions, textOf(*given), Match::Leading);
            if (!action)
                refuseAction();
        } else if (isOption(given->id->index, isRest)) { // options are only valid after the action
            if (const Fault fault =
                    action == DPORT_ACTION_START ? readOption(test, *given) : "Unsupported option for this action")
                refuseAs(request, MOX_OP_SET, optionError(fault));
        }
    }
    if (!isRest)
        return;
    if (!action)
        refuseAction();
    const auto* pattern = find(request.instance, ZORVANT_PORTDIAGOPERATION_PAYLDPATTN_ID);
    if (pattern && !mapsOf(*pattern).empty()) {
        if (const Fault fault = test.patternOrPayload(mapsOf(*pattern)[0], true))
            refuseAs(request, MOX_OP_SET, optionError(fault, position));
    }
    // Unlike in a Set, the options go with a STOP, which also ends a running test. The action then repeats them.
    test.sendOptions(request, DPORT_ACTION_STOP);
    test.send(request, *action);
}

MethodObjects inputsOf(const MOX_ClassId& id, const char* foreignText)
{
    return {
        .className = id.name, .foreignText = foreignText, .foreignOpcode = MOX_OP_EXTRINSIC, .ifNull = IfNull::Stop};
}

} // namespace

MOX_Result mox::mox_SetPortDiag(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    TestSet set(session, *instance, portOfSet({session, *instance, MOX_OP_SET}));
    check(setProperties(set, rules));
    if (set.rest && set.hasFault)
        return success();
    set.test.sendOptions(set, DPORT_ACTION_OPTIONS);
    if (set.action)
        set.test.send(set, *set.action);
    return success();
}

// Starts or stops tests, with one call of the library for neighbouring objects that ask for the same action.
MOX_Result mox::mox_PortDiag(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    struct Wish {
        MOX_Instance* object;
        int32_t port;
        DportAction action;
    };
    std::vector<Wish> wishes;
    const auto addPort = [&](const ObjectRequest& request) {
        const auto named = slotPortKey(request.instance);
        if (!named)
            refuseObject(request, MOX_FAILED, missingPort);
        if (wishes.size() == fcPortLimit)
            fail(MOX_INVALID_PARAMETER, "Invalid number of objects");
        const int32_t port = requirePort(request, ZORVANT_PORTDIAG_SLOTPORT_ID, *named);
        const auto control = findInteger(request.instance, ZORVANT_PORTDIAG_DIAGSTART_ID);
        if (!control)
            refuseObject(request, MOX_FAILED, "Diagstart missing");
        if (*control > lastControl)
            refuseProperty(request, ZORVANT_PORTDIAG_DIAGSTART_ID, libraryError(MOX_INVALID_PARAMETER, invalidAction));
        wishes.push_back({&request.instance, port, actionOfControl(*control)});
    };
    const auto inputs = inputsOf(ZORVANT_PORTDIAG_ID, "Not an instance of Zorvant_PortDiag class");
    if (!forEachInput(session, operation, inputs, addPort))
        return success();

    for (size_t first = 0; first < wishes.size();) {
        DportTestRequest test{.action = wishes[first].action};
        for (size_t i = first; i < wishes.size() && wishes[i].action == test.action; ++i)
            test.ports[test.count++] = wishes[i].port;
        DportActionReply reply{};
        const int32_t code = dport_test_action(&test, &reply);
        for (int32_t i = 0; i < test.count; ++i) {
            const int32_t status = code != 0 ? code : reply.ports[i].status;
            if (status != 0)
                addPropertyError(session, *wishes[first + i].object, ZORVANT_PORTDIAG_DIAGSTART_ID,
                                 dportError(status, code != 0 ? "dport_start_stop failed" : "Operation failed"));
        }
        first += test.count;
    }
    return success();
}

// Handles each object by itself, with its own action and options, also behind one that was refused.
MOX_Result mox::mox_PortDiagOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    auto inputs = inputsOf(ZORVANT_PORTDIAGOPERATION_ID, "Not an instance of Zorvant_Operation_Diagnostics class");
    inputs.afterRefusal = Then::GoOn;
    int32_t position = 0;
    forEachInput(session, operation, inputs, [&](const ObjectRequest& request) { runOperation(request, position++); });
    return success();
}
