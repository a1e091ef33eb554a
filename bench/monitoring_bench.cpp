// Streams 100 and 2,000 monitoring rules into a response file, and reads the largest dashboard record.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include <mox/api.h>
#include <mox/classes/monitoring_dashboards.h>
#include <mox/classes/monitoring_policies.h>

#include "tarix/standin/control.h"
#include "tarix/standin/monitoring/store.h"

namespace {

// Opens a session with the stream flag, enumerates one class in the timed loop and closes the
// session again. The two benchmarks below reset and prepare the model first and then call this, so
// their setup is not timed.
void stream(benchmark::State& state, const MOX_ClassId& id)
{
    MOX_Session session{};
    uint8_t wwn[8]{};
    if (MOX_Initialize("bench", &session, nullptr, wwn).code != MOX_SUCCESS)
        std::abort();
    session.flags = MOX_SESSION_REST | MOX_SESSION_JSON | MOX_SESSION_STREAM;
    for (auto _ : state) {
        MOX_InstanceList rows = nullptr;
        const auto result = MOX_EnumerateInstances(&session, &id, wwn, &rows);
        if (result.code != MOX_SUCCESS)
            state.SkipWithError(result.text);
    }
    MOX_Cleanup();
}

void streamRules(benchmark::State& state)
{
    tarix::reset();
    auto& rules = tarix::findSwitch(0)->part<tarix::MonitoringStore>().rules;
    // Tops up the rules already there until the requested number is reached. The current size
    // supplies each name: if 3 rules exist, the first new one is rule_3.
    while (std::ssize(rules) < state.range(0)) {
        const auto name = "rule_" + std::to_string(rules.size());
        rules[name] = tarix::monitoringRule(name.c_str(), "ALL_PORTS", "CRC", "MIN", "10", "RASLOG,EMAIL");
    }
    stream(state, ZORVANT_QMTRULE_ID);
    // Set after stream() has finished the loop. It shows the time for one rule: 2,000 rules in 10
    // ms give 5 µs.
    state.counters["rule"] =
        benchmark::Counter(static_cast<double>(state.range(0)),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void streamCreditStalls(benchmark::State& state)
{
    tarix::reset();
    stream(state, ZORVANT_CREDITSTALLDB_ID);
}

BENCHMARK(streamRules)->Arg(100)->Arg(2000)->Unit(benchmark::kMillisecond);
BENCHMARK(streamCreditStalls)->Unit(benchmark::kMillisecond);

} // namespace
