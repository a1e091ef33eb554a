// Reading PortDiag: the state and the results of D_Port tests, in the words of REST or of plain sessions.
#include <cmath>
#include <ctime>

#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "platform/allocated.h"
#include "platform/ports/ports.h"
#include "platform/ports/slot_port_text.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "providers/operations/dport/classes.h"
#include "providers/operations/dport/dport.h"
#include "tarix/ls_mgr.h"

using namespace mox;
using namespace mox::diagnostics;
using namespace mox::dport;

namespace {

// Asks the platform's library for the tests of one port, or of all ports, and holds the answer.
class Shown {
public:
    explicit Shown(std::optional<int32_t> port = std::nullopt)
        : room(port ? 1 : roomForAll()),
          reply(static_cast<DportShowReply*>(calloc(1, sizeof(DportShowReply) + room * sizeof(DportPortResult))))
    {
        if (!reply)
            fail(MOX_NO_RESOURCES, "cannot allocate memory for set_config");
        const DportTestRequest request{.count = port ? 1 : 0, .ports = {port.value_or(0)}};
        callError = dport_test_show(&request, reply.get());
    }

    int32_t replyError() const { return reply->error; }
    const DportPortResult& first() const { return *reinterpret_cast<const DportPortResult*>(reply.get() + 1); }
    std::span<const DportPortResult> results() const { return {&first(), size_t(std::clamp(reply->count, 0, room))}; }

    int32_t callError = 0;

private:
    static int32_t roomForAll()
    {
        const int32_t ports = get_max_phy_port_range();
        return ports > 0 ? ports : fcPortLimit;
    }

    const int32_t room;
    const Allocated<DportShowReply> reply;
};

struct ResultGet : PropertyGet {
    ResultGet(MOX_Session* session, MOX_Instance& instance, const DportPortResult& test)
        : PropertyGet(session, instance), test(test)
    {
    }

    const char* word(const char* ofRest, const char* plain) const { return rest ? ofRest : plain; }
    const char* yesOrNo(bool yes) const { return yes ? word("yes", "Yes") : word("no", "No"); }

    const DportPortResult& test;
    const bool rest = isRestSession(session);
};

// Returns a time in the form "Tue Nov 14 22:13:20 2023".
std::string dateText(uint32_t seconds)
{
    constexpr size_t length = 24;
    const auto time = static_cast<time_t>(seconds);
    return textFrom<32>([&](char* text, int) { ctime_r(&time, text); }).substr(0, length);
}

void getName(ResultGet& get)
{
    if (!get.rest)
        return;
    const auto place = placeOf(get.test.port);
    get.value(slotPortText(place));
}

void getState(ResultGet& get)
{
    constexpr size_t longestName = 256;
    auto state = std::string(orEmpty(fabDportTestStatusName(get.test.status))).substr(0, longestName);
    if (get.rest && get.test.comment == DportPortResult::commentOnState)
        state += " (" + std::string(orEmpty(fabDportTestCommentName(get.test.comment))) + ')';
    get.value(state);
}

void getErrorMessage(ResultGet& get)
{
    if (!get.rest)
        return;
    if (const char* comment = get.test.comment ? fabDportTestCommentName(get.test.comment) : "")
        get.value(comment);
}

void getDistance(ResultGet& get)
{
    constexpr int32_t tooShortToMeasure = 1000;
    get.value(get.test.latency > 0 && get.test.distance > tooShortToMeasure ? get.test.distance : -1);
}

void getRemoteSwitch(ResultGet& get)
{
    if (get.rest)
        get.value(wwnText(get.test.remoteSwitch));
}

void getRemotePort(ResultGet& get)
{
    if (get.rest)
        get.value(get.test.remotePort);
}

void getTrafficTest(ResultGet& get)
{
    const auto& test = get.test;
    const auto comment = std::string(orEmpty(fabDportTestCommentName(test.trafficComment)));
    std::vector<MapEntry> entries = {
        {get.word("result", "Result"), std::string(orEmpty(fabDportTestStatusName(test.trafficStatus)))},
        {get.word("comments", "Comments"), comment.starts_with("----------") ? "" : comment},
    };
    if (get.rest) {
        constexpr size_t clockPlace = 11, clockLength = 8;
        const auto start = test.trafficStartTime ? dateText(test.trafficStartTime) : "";
        const int32_t seconds = test.trafficEstimate;
        entries.push_back({"start-time", start.substr(std::min(clockPlace, start.size()), clockLength)});
        entries.push_back({"estimate-time",
                           seconds ? format("%.2d:%.2d:%.2d", seconds / 3600, seconds % 3600 / 60, seconds % 60) : ""});
    }
    get.maps(entries);
}

template <uint32_t DportPortResult::*time>
void getDate(ResultGet& get)
{
    get.value(get.rest && get.test.*time == 0 ? "" : dateText(get.test.*time));
}

void getFrameCount(ResultGet& get)
{
    if (get.test.duration != 0)
        return get.unsupported();
    get.value(get.test.frameCount);
}

void getDuration(ResultGet& get)
{
    const int32_t seconds = get.test.duration;
    if (seconds == 0)
        return get.unsupported();
    get.value(get.test.showsDuration ? format("%.2d:%.2d%s", seconds / 3600, seconds % 3600 / 60, get.word("", ":00"))
                                     : "");
}

bool isPattern(int32_t number)
{
    return number >= 1 && number <= dportLastPattern;
}

std::optional<std::string> patternName(int32_t number)
{
    constexpr int size = 20;
    char name[size + 1]{};
    if (!isPattern(number) || fabGetDportPatternStrFromNum(number, name, size) != 0)
        return std::nullopt;
    return name;
}

void getPlainPattern(ResultGet& get)
{
    if (get.rest)
        return;
    std::vector<MapEntry> entries = {{"Pattern", "0"}, {"Payload", "0"}};
    if (get.test.payload)
        entries = {{"Payload", format("0x%x", get.test.payload)}};
    else if (isPattern(get.test.pattern))
        entries = {{"Pattern", patternName(get.test.pattern).value_or("")}};
    get.maps(entries);
}

void getRestPattern(ResultGet& get)
{
    if (!get.rest)
        return;
    if (get.test.payload)
        get.map({"payload", format("0x%x", get.test.payload)});
    else if (const auto name = patternName(get.test.pattern))
        get.map({"pattern", *name});
}

template <uint8_t enabled, uint8_t active, uint8_t option>
void getFeature(ResultGet& get)
{
    std::vector<MapEntry> entries = {{get.word("enable", "Enable"), get.yesOrNo(get.test.options & enabled)},
                                     {get.word("active", "Active"), get.yesOrNo(get.test.options & active)}};
    if (get.rest)
        entries.push_back({"option", get.yesOrNo(get.test.options & option)});
    get.maps(entries);
}

void getBuffers(ResultGet& get)
{
    const auto& test = get.test;
    if (test.latency <= 0)
        get.value(get.word("", "unknown"));
    else if (get.rest)
        get.value(test.buffers ? std::to_string(test.buffers) : "");
    else
        get.value(format("Buffers required: %d (for %d byte frames at %dGbps speed)", test.buffers,
                         test.bufferFrameSize, test.speed / 1000));
}

void getFailureReport(ResultGet& get)
{
    const MapEntry entries[] = {
        {get.word("errors-detected-local", "Errors detected-Local"), get.yesOrNo(get.test.localErrors)},
        {get.word("errors-detected-remote", "Errors detected-Remote"), get.yesOrNo(get.test.remoteErrors)},
    };
    get.maps(entries);
}

std::vector<std::string> errorNames(uint32_t errors)
{
    auto names =
        strToLowerCase(textFrom<257>([&](char* text, int size) { fabDportPrintErrorStats(0, errors, text, size); }));
    if (!names.empty())
        names.pop_back();
    std::ranges::replace(names, '_', '-');
    return splitList(names, ", ");
}

template <uint32_t DportPortResult::*errors>
void getErrors(ResultGet& get)
{
    const std::vector<std::string> none = {get.word("none", "None")};
    get.maps(entriesNamed(get.word("error", "Error"), get.test.*errors ? errorNames(get.test.*errors) : none));
}

// ---- Power loss

bool isMissing(double power)
{
    return !std::isfinite(power);
}

// Whether the other end has reported a power. It sends 0 for a value that it does not know.
bool isReported(double remotePower)
{
    return remotePower != 0 && !isMissing(remotePower);
}

double cutToTenths(float power)
{
    return std::trunc(power * 10) * 0.1 + 0.0; // adding 0 turns -0 into 0
}

enum class Direction { Egress, Ingress };

template <Direction direction>
void getPowerLoss(ResultGet& get)
{
    constexpr bool isEgress = direction == Direction::Egress;
    const auto& test = get.test;
    const float local = isEgress ? test.localTx : test.localRx;
    const float remote = isEgress ? test.remoteRx : test.remoteTx;
    const bool showsRemote = isReported(test.remoteTx) && isReported(test.remoteRx);
    if (showsRemote && isMissing(local) && get.rest)
        return get.unsupported();

    struct Reading {
        double power;
        bool isShown;
    };
    const Reading here{showsRemote ? cutToTenths(local) : local, !isMissing(local)};
    const Reading there{showsRemote ? cutToTenths(remote) : remote, showsRemote};
    const Reading tx = isEgress ? here : there;
    const Reading rx = isEgress ? there : here;
    const bool hasLoss = isReported(remote) && !isMissing(local);

    std::vector<MapEntry> entries;
    const auto add = [&](const char* id, Reading reading, int plainWidth, const char* otherwise) {
        if (reading.isShown)
            entries.push_back({id, format("%-*.2f", get.rest ? 0 : plainWidth, reading.power), mox_ptype_real32});
        else if (!get.rest)
            entries.push_back({id, otherwise});
    };
    add(get.word("tx", "TX"), tx, 5, "Not Avail");
    add(get.word("rx", "RX"), rx, 5, "Not Avail");
    add(get.word("loss", "LOSS"), {std::max(0.0, tx.power - rx.power), hasLoss}, 4, "");
    const int32_t comment = isEgress ? test.egressComment : test.ingressComment;
    entries.push_back(
        {get.word("comments", "COMMENTS"), hasLoss ? std::string(orEmpty(fabDportPowerLossStr(comment))) : ""});
    get.maps(entries);
}

using Result = DportPortResult;

constexpr PropertyRule<ResultGet> rules[] = {
    {PORTDIAG_NAME, getName},
    {PORTDIAG_MODE,
     [](ResultGet& get) {
         get.value(get.test.isManual ? get.word("manual", "Manual") : get.word("automatic", "Automatic"));
     }},
    {PORTDIAG_STATE, getState},
    {PORTDIAG_ERRORMESSAGE, getErrorMessage},
    {PORTDIAG_DISTANCE, getDistance},
    {PORTDIAG_REMOTESWITCHWWN, getRemoteSwitch},
    {PORTDIAG_REMOTEPORTINDEX, getRemotePort},
    {PORTDIAG_REMOTELOOPBACKTEST, getTrafficTest},
    {PORTDIAG_STARTTIME, getDate<&Result::startTime>},
    {PORTDIAG_FRAMECOUNT, getFrameCount},
    {PORTDIAG_FRAMESIZE, [](ResultGet& get) { get.value(get.test.frameSize); }},
    {PORTDIAG_TIME, getDuration},
    {PORTDIAG_PAYLOADPATTERN, getPlainPattern},
    {PORTDIAG_FEC, getFeature<Result::FEC_ENABLED, Result::FEC_ACTIVE, Result::FEC_OPTION>},
    {PORTDIAG_CR, getFeature<Result::CR_ENABLED, Result::CR_ACTIVE, Result::CR_OPTION>},
    {PORTDIAG_RTLATENCY, [](ResultGet& get) { get.value(get.test.latency); }},
    {PORTDIAG_BUFFERREQUIRED, getBuffers},
    {PORTDIAG_FAILUREREPORT, getFailureReport},
    {PORTDIAG_FAILUREREPORTLOCAL, getErrors<&Result::localErrors>},
    {PORTDIAG_FAILUREREPORTREMOTE, getErrors<&Result::remoteErrors>},
    {PORTDIAG_ENDTIME, getDate<&Result::endTime>},
    {PORTDIAG_EGRESSPOWERLOSS, getPowerLoss<Direction::Egress>},
    {PORTDIAG_INGRESSPOWERLOSS, getPowerLoss<Direction::Ingress>},
    {PORTDIAG_PAYLDPATTN, getRestPattern},
};

void mox_FillPortDiagProperties(MOX_Session* session, MOX_Instance& object, const DportPortResult& test)
{
    if (test.error != 0)
        return addObjectError(session, object, dportError(test.error));
    ResultGet get(session, object, test);
    // There is nothing to show, and an empty value would read as 0, which stops a test when a client writes it back.
    // So REST replies leave it out, and other objects keep what they were given.
    if (get.rest)
        leaveOut(object, ZORVANT_PORTDIAG_DIAGSTART_ID);
    check(getProperties(get, rules));
}

void setSlotPortKey(MOX_Session* session, MOX_Instance& object, int32_t port)
{
    const auto place = placeOf(port);
    const MapEntry entries[] = {{"Slot", std::to_string(place.slot)}, {"Port", std::to_string(place.port)}};
    setMaps(property(session, object, ZORVANT_PORTDIAG_SLOTPORT_ID), entries);
}

} // namespace

MOX_Result mox::mox_GetPortDiag(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    auto named = slotPortKey(*instance);
    if (!named)
        named = nameKey(*instance, ZORVANT_PORTDIAG_NAME_ID);
    if (!named)
        request.refuse(MOX_MISSING_KEY, missingKeyText);
    const int32_t port = mox_checkPortDiagPort(named->place);
    if (port < 0)
        request.refuse(MOX_FAILED, port == noSuchPort ? "Invalid Slot/Port values" : notPhysicalText);

    const Shown shown(port);
    if (const int32_t code = shown.callError ? shown.callError : shown.replyError())
        request.refuse(dportError(code));
    mox_FillPortDiagProperties(session, *instance, shown.first());
    return success();
}

MOX_Result mox::mox_EnumeratePortDiagInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto error = [&](int32_t code, const char* text) {
        return list.error(dportError(code, text), MOX_OP_ENUMERATE_INSTANCES);
    };
    const Shown shown;
    if (shown.callError)
        return error(shown.callError, "Unable to retrieve port diagnostics test details");
    if (shown.replyError())
        return error(shown.replyError(), nullptr);

    const bool isRest = isRestSession(session);
    for (const auto& test : shown.results()) {
        if (test.error != 0)
            continue;
        auto& object = list.add();
        if (!isRest)
            setSlotPortKey(session, object, test.port);
        mox_FillPortDiagProperties(session, object, test);
    }
    if (list.size() == 0 && !isRest) // an error record with the code 0 would not count
        return error(shown.first().error != 0 ? shown.first().error : -1, "No port diagnostics test results available");
    return list.finish(IfNone::AddEmptyList);
}

// Unlike the enumeration above, this also lists the ports whose test has an error.
MOX_Result mox::mox_EnumerateSelectedPortDiagInstances(MOX_Session* session, const MOX_ClassId* id,
                                                       const uint8_t* targetWwn, MOX_InstanceList* out,
                                                       MOX_Instance* selection)
{
    ListBuilder list(session, id, targetWwn, out);
    const ObjectRequest request(session, *selection, MOX_OP_ENUMERATE_SELECTED_INSTANCES);
    const Shown shown;
    if (shown.callError)
        request.refuse(dportError(shown.callError, "Unable to retrieve dport_testdetails"));
    if (shown.replyError())
        request.refuse(dportError(shown.replyError(), "dport_test_show failed"));
    for (const auto& test : shown.results()) {
        auto& object = list.addBare();
        setSlotPortKey(session, object, test.port);
        for (const auto& selected : selection->properties)
            property(session, object, *selected->id);
        mox_FillPortDiagProperties(session, object, test);
    }
    return list.finish(IfNone::NoEntries);
}
