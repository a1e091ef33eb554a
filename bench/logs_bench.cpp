// An audit log of 100 and of 8,192 entries, streamed into a response file: the time for each entry.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include <mox/api.h>
#include <mox/classes/logging_logs.h>

#include "tarix/standin/control.h"
#include "tarix/standin/logging/logs.h"

namespace {

// Fills the audit log with copies of its first entry and enumerates it through a session with the
// stream flag. A list handed back counts as an error, just as a failed call does, because the
// entries should have gone elsewhere.
void streamAuditLog(benchmark::State& state)
{
    tarix::reset();
    auto& audit = tarix::model().part<tarix::Logs>().audit;
    // The explicit copy matters: assign must not be given a reference to an element it is about to
    // replace.
    audit.assign(state.range(0), tarix::LogEntry(audit.at(0)));
    MOX_Session session{};
    uint8_t wwn[8];
    if (MOX_Initialize("bench", &session, nullptr, wwn).code != MOX_SUCCESS)
        std::abort();
    session.flags = MOX_SESSION_REST | MOX_SESSION_JSON | MOX_SESSION_STREAM;

    for (auto _ : state) {
        MOX_InstanceList list = nullptr;
        if (MOX_EnumerateInstances(&session, &ZORVANT_AUDITLOG_ID, wwn, &list).code != MOX_SUCCESS || list)
            state.SkipWithError("the entries were not streamed");
    }
    // Inverting the rate gives seconds per entry: 8,192 entries in 8.192 ms show as 1 µs.
    state.counters["entry"] =
        benchmark::Counter(static_cast<double>(state.range(0)),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
    MOX_Cleanup();
}

BENCHMARK(streamAuditLog)->Arg(100)->Arg(8192)->Unit(benchmark::kMillisecond);

} // namespace
