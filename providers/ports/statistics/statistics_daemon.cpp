// Requests to the statistics daemon, and how enumerations answer for its replies.
#include <mox/statistics.h>

#include <pthread.h>

#include "core/kit/enumeration.h"
#include "platform/daemon_request.h"
#include "platform/system/files.h"
#include "providers/ports/ports.h"

namespace mox {
namespace {

using enum MOX_DumpStatus;

constexpr char service[] = "wyrdc";
constexpr size_t statusSize = 4;
constexpr int32_t statusRoom = 64; // larger than a status, so that a reply that is too long can be noticed

constexpr DaemonMessage performanceAsJson{service, 1, 4, 60};
constexpr DaemonMessage portPerformance{service, 3, statusRoom, 180};
constexpr DaemonMessage portCounters{service, 4, statusRoom, 120};
constexpr DaemonMessage portFlows{service, 5, statusRoom, 240};
constexpr DaemonMessage performanceGroups{service, 6, statusRoom, 500};
constexpr DaemonMessage simulateLoad{service, 7, 12, 60};

// The codes with which the daemon refuses to write a file. Any other code means that it has written one.
constexpr DumpStatus portRefusals[] = {CannotOpenFile, NothingToReport, NoBackEnd, InvalidThread};
constexpr DumpStatus groupRefusals[] = {CannotOpenFile, NoBackEnd, InvalidThread, NoGroupsToReport, NoGroupName};

constexpr DumpFailure usualWords[] = {
    {TimedOut, "IPC timed out"},
    {TransportFailed, "IPC failed"},
    {WrongReplySize, "Error in dumping the file from wyr daemon."},
    {NoBackEnd, "BAckend ptr is NULL."},
    {InvalidThread, "Error in dumping the file because invalid thread ID is received from tessilor."},
    {CannotOpenFile, "fopen fails for data dump"},
    {NoGroupName, "Error in getting PG name from CFSd."},
};

DumpStatus askForDump(const DaemonMessage& message, std::span<const DumpStatus> refusals)
try {
    const auto reply = askDaemon(message, RecordWriter().u32(static_cast<uint32_t>(pthread_self())));
    if (reply.status != 0)
        return reply.status == daemonTimedOut ? TimedOut : TransportFailed;
    if (reply.data.size() != statusSize)
        return WrongReplySize;
    const auto word = static_cast<DumpStatus>(reply.reader().i32());
    return std::ranges::count(refusals, word) > 0 ? word : Written;
} catch (const std::bad_alloc&) {
    return NoMemory;
}

const DumpFailure* findFailure(std::span<const DumpFailure> failures, DumpStatus status)
{
    const auto found = std::ranges::find(failures, status, &DumpFailure::status);
    return found != failures.end() ? &*found : nullptr;
}

// Leaves the daemon's file to the front end. In plain sessions nobody reads the file, so it is removed: otherwise it
// would become the reply to a later request.
void handOverDump(MOX_Session& session)
{
    if (isRestSession(session))
        session.nothingWritten = 0;
    else
        removeFile(ResponseFile(true).name);
}

} // namespace

MOX_Result answerToDump(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn, MOX_InstanceList* out,
                        DumpStatus status, std::span<const DumpFailure> ownWords)
{
    ListBuilder list(session, id, targetWwn, out);
    for (const auto* words : {findFailure(ownWords, status), findFailure(usualWords, status)}) {
        if (words)
            return list.error(libraryError(words->code, words->text), MOX_OP_ENUMERATE_INSTANCES);
    }
    if (status == NoMemory)
        return failure(MOX_NO_RESOURCES, "cannot allocate memory for object array");
    if (status != Written)
        return list.finish(IfNone::AddEmptyList);
    handOverDump(*session);
    return success();
}

} // namespace mox

using namespace mox;

DumpStatus dump_wyr_port_perf_file()
{
    return askForDump(portPerformance, portRefusals);
}

DumpStatus dump_wyr_port_stats_file()
{
    return askForDump(portCounters, portRefusals);
}

DumpStatus dump_wyr_tw_port_stats_file()
{
    return askForDump(portFlows, portRefusals);
}

DumpStatus dump_wyr_to_pg_stats_file()
{
    return askForDump(performanceGroups, groupRefusals);
}

int32_t wyrdc_lib_dump_port_perf_json_file()
try {
    return askDaemon(performanceAsJson, RecordWriter().i32(1)).status;
} catch (const std::bad_alloc&) {
    return static_cast<int32_t>(NoMemory);
}

int32_t simulate_wyr_cpu_busy_tm(int32_t first, int32_t second)
try {
    return askDaemon(simulateLoad, RecordWriter().i32(2).i32(first).i32(second)).status;
} catch (const std::bad_alloc&) {
    return static_cast<int32_t>(NoMemory);
}
