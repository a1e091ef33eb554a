// D_Port tests. The journal shows each action as Event::Sent, "dport <action> <port>".
#include <strings.h>

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "tarix/standin/operations/diagnostics.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/presets.h"

using namespace tarix;

namespace {

// A pattern's number is its place in this table plus one, so the order must not change: 1 is
// "BYTE_FILL", and the usual 18 is "jCJTPAT". If dportLastPattern were larger than the list, the
// rest would be null pointers, which strcasecmp must not get.
constexpr const char* patterns[dportLastPattern] = {
    "BYTE_FILL", "WORD_FILL", "QUAD_FILL", "BYTE_NOT",  "WORD_NOT", "QUAD_NOT", "BYTE_RAMP", "WORD_RAMP",
    "QUAD_RAMP", "BYTE_LFSR", "RANDOM",    "CRPAT",     "CSPAT",    "CHALF_SQ", "CQTR_SQ",   "RDRAM_PAT",
    "jCRPAT",    "jCJTPAT",   "jCSPAT",    "PRED_RAND", "SMI_TEST", "CJPAT"};

// The compiler takes the count from the argument, even from a braced list, so the bound follows
// the table. An index outside it gives a null pointer; the sign is tested before the cast, which
// would turn -1 into a huge number.
template <size_t count>
const char* textAt(const char* const (&texts)[count], int index)
{
    return index >= 0 && size_t(index) < count ? texts[index] : nullptr;
}

// Must come before testOf and resultOf's lookups, whose at() throws for a port that the model
// lacks. A port qualifies by its present state or by its configuration alone, but only as a member
// of the current switch.
bool isDport(int port)
{
    return model().ports.contains(port) && currentSwitch() && currentSwitch()->ports.fc[port] & PortMap::MEMBER &&
           (ports::recordOf(port).dportState & PortRecord::DPORT ||
            ports::has(model().ports.at(port), PortConfig::dport));
}

DportTest& testOf(int port)
{
    return model().ports.at(port).part<DportTest>();
}

// A zero field in the request means "not given" and keeps the old setting. Option bits are only
// added here, so act() has to clear them for a new test.
void takeOptions(DportPortResult& test, const DportTestRequest& request)
{
    // Frame count and duration replace each other as a pair: a request with only a duration of 60
    // sets the frame count to 0.
    if (request.frameCount || request.duration) {
        test.frameCount = request.frameCount;
        test.duration = request.duration;
        test.showsDuration = request.duration != 0;
    }
    if (request.frameSize)
        test.frameSize = request.frameSize;
    // Pattern and payload are a pair too, so giving one resets the other.
    if (request.pattern || request.payload) {
        test.pattern = request.pattern;
        test.payload = request.payload;
    }
    if (request.flags & DportTestRequest::FEC)
        test.options |= DportPortResult::FEC_ENABLED | DportPortResult::FEC_OPTION;
    if (request.flags & DportTestRequest::CREDIT_RECOVERY)
        test.options |= DportPortResult::CR_ENABLED | DportPortResult::CR_OPTION;
}

// Returns 0 or a DportTest::Error for this one port. The journal entry is written before the
// checks, so refused actions show up there as well.
int act(const DportTestRequest& request, int port)
{
    note(Event::Sent, "dport " + std::to_string(request.action) + ' ' + std::to_string(port));
    if (!isDport(port))
        return DportTest::NO_DPORT;
    // Binds by reference, so the assignments below change the test in the model.
    auto& [test, hasNewOptions] = testOf(port);
    const bool isRunning = test.status == DportTest::IN_PROGRESS;
    // Only a start is refused here; a restart goes on and sets new start times for the running
    // test.
    if (request.action == DPORT_ACTION_START && isRunning)
        return DportTest::RUNNING;
    // The first options for a new test replace all those of the test before it.
    if (!hasNewOptions && (request.action == DPORT_ACTION_START || request.action == DPORT_ACTION_OPTIONS)) {
        const DportPortResult usual = DportTest().result;
        // Goes through takeOptions because the nonzero frame count and pattern also clear an old
        // duration and payload. The status and times of the last test stay.
        takeOptions(test, {.frameCount = usual.frameCount, .frameSize = usual.frameSize, .pattern = usual.pattern});
        test.options = 0;
    }
    takeOptions(test, request);
    // Options given ahead survive until the next start. After an options action with frame size
    // 512, a plain start runs with 512 and clears the flag, so the start after that returns to
    // 1024. A stop leaves the flag alone.
    if (request.action != DPORT_ACTION_STOP)
        hasNewOptions = request.action == DPORT_ACTION_OPTIONS;
    const auto now = uint32_t(time(nullptr));
    if (request.action == DPORT_ACTION_START || request.action == DPORT_ACTION_RESTART) {
        test.isManual = 1;
        test.status = test.trafficStatus = DportTest::IN_PROGRESS;
        test.startTime = test.trafficStartTime = now;
        test.endTime = 0;
        test.trafficEstimate = test.duration;
    } else if (request.action == DPORT_ACTION_STOP && isRunning) {
        // Stopping a test that is not in progress changes neither status nor times, and still
        // returns 0.
        test.status = test.trafficStatus = DportTest::STOPPED;
        test.endTime = now;
    }
    return 0;
}

// Combines the stored test with what the port and its peer look like now. It works on a copy, so
// the live values never get into the stored test.
DportPortResult resultOf(int port)
{
    if (!isDport(port))
        return {.error = DportTest::NO_DPORT, .port = port};
    DportPortResult result = testOf(port).result;
    const PeerRecord& peer = ports::recordOf(port).peer;
    result.port = port;
    std::ranges::copy(peer.nodeWwn, result.remoteSwitch);
    result.remotePort = portNumberIn(peer.portWwn);
    result.speed = model().ports.at(port).speed * 1000;
    return result;
}

// Each D_Port of a preset has passed a test.
const PresetShare share(Stage::Late, [](Preset) {
    for (const auto& [number, port] : model().ports) {
        // Looks at the state only, so a port that is merely configured as a D_Port keeps the
        // status it had.
        if (!(ports::recordOf(number).dportState & PortRecord::DPORT))
            continue;
        DportPortResult& test = testOf(number).result;
        test.status = test.trafficStatus = DportTest::PASSED;
        test.startTime = test.trafficStartTime = 1'700'000'000;
        test.endTime = test.startTime + 95;
        test.latency = 12'400;
        test.distance = 1200;
        test.buffers = 20;
        test.bufferFrameSize = 2112;
        test.localTx = -2.37f;
        test.localRx = -3.12f;
        test.remoteTx = -2.15f;
        test.remoteRx = -5.04f;
    }
});

} // namespace

int dport_test_action(const DportTestRequest* request, DportActionReply* reply)
{
    constexpr int largestFrame = 2112;
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // One oversized frame refuses the whole request before any port is touched. The function still
    // returns 0; the reason is in the reply's status, while errors of single ports stand beside
    // their port numbers.
    if (request->frameSize > largestFrame) {
        reply->status = DportTest::BAD_FRAME_SIZE;
        return 0;
    }
    reply->count = request->count;
    for (int i = 0; i < request->count; i++)
        reply->ports[i] = {request->ports[i], act(*request, request->ports[i])};
    return 0;
}

int dport_test_show(const DportTestRequest* request, DportShowReply* reply)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // The results lie directly behind the reply's header, so the caller's buffer must have room
    // for them. Counting goes on from the count already in the reply.
    auto* results = reinterpret_cast<DportPortResult*>(reply + 1);
    for (int i = 0; i < request->count; i++)
        results[reply->count++] = resultOf(request->ports[i]);
    // An empty list asks for all D_Ports. Other ports are skipped here, whereas a port asked for
    // by number gets an entry with NO_DPORT.
    if (request->count == 0)
        for (const auto& [number, port] : model().ports)
            if (isDport(number))
                results[reply->count++] = resultOf(number);
    return 0;
}

// The texts follow the values of DportTest::Error, with 0 for success.
const char* fabDportErrCodeStr(int code)
{
    const char* text =
        textAt({"Success", "The port is not a D_Port", "A test is in progress", "Invalid frame size"}, code);
    return text ? text : "D_Port operation failed";
}

// The texts follow the order of DportTest::Status; an unknown status gives a null pointer.
const char* fabDportTestStatusName(int status)
{
    return textAt({"NOT STARTED", "IN PROGRESS", "PASSED", "FAILED", "STOPPED"}, status);
}

const char* fabDportTestCommentName(int comment)
{
    if (comment == DportPortResult::commentOnState)
        return "Remote port is not ready";
    return textAt({"----------", "See failure report"}, comment);
}

const char* fabDportPowerLossStr(int comment)
{
    return textAt({"Loss is within tolerable limit", "Loss is not within tolerable limit"}, comment);
}

// Ignores case, so "cjpat" gives 22. An unknown name leaves the number untouched.
int fabGetDportPatternNumFromStr(int* pattern, const char* name)
{
    const auto found = std::ranges::find_if(patterns, [&](const char* known) { return !strcasecmp(known, name); });
    if (found == std::end(patterns))
        return -1;
    *pattern = int(found - patterns) + 1;
    return 0;
}

int fabGetDportPatternStrFromNum(int pattern, char* name, int size)
{
    const char* text = textAt(patterns, pattern - 1);
    if (text)
        snprintf(name, size, "%s", text);
    return text ? 0 : -1;
}

// Reads the bits from the lowest up: 5 is binary 101 and gives "CRC, BAD_EOF". Bits above the
// fourth are ignored, and 0 gives an empty line.
void fabDportPrintErrorStats(int, uint32_t errors, char* text, int size)
{
    std::string names;
    for (const char* name : {"CRC", "ENC_OUT", "BAD_EOF", "LOSS_OF_SYNC"}) {
        if (errors & 1)
            names += (names.empty() ? "" : ", ") + std::string(name);
        errors >>= 1;
    }
    snprintf(text, size, "%s\n", names.c_str());
}
