// The name server of a fabric with 100 and with 10,000 devices, streamed into a response file: the time for each
// entry, and how far the process's memory grows meanwhile.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include <mox/api.h>
#include <mox/classes/fabric_devices.h>

#include "bench/memory.h"
#include "tarix/standin/control.h"
#include "tarix/standin/fabric/links.h"

namespace {

void streamNameServer(benchmark::State& state)
{
    constexpr int devicesPerSwitch = 100;
    tarix::reset();
    auto& fabric = tarix::currentSwitch()->part<tarix::Fabric>();
    fabric.devices.clear();
    for (int device = 0; device < state.range(0); ++device) {
        const int domain = 2 + device / devicesPerSwitch;
        tarix::addNeighbour(0, domain);
        tarix::attachRemoteDevice(0, domain, device % devicesPerSwitch);
    }
    MOX_Session session{};
    uint8_t wwn[8];
    if (MOX_Initialize("bench", &session, nullptr, wwn).code != MOX_SUCCESS)
        std::abort();
    session.flags = MOX_SESSION_REST | MOX_SESSION_JSON | MOX_SESSION_STREAM;

    const PeakMemory memory;
    for (auto _ : state) {
        MOX_InstanceList list = nullptr;
        if (MOX_EnumerateInstances(&session, &ZORVANT_NSINFO_ID, wwn, &list).code != MOX_SUCCESS || list)
            state.SkipWithError("the entries were not streamed");
    }
    state.counters["entry"] =
        benchmark::Counter(static_cast<double>(state.range(0)),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
    state.counters["grown_kB"] = memory.grownKilobytes(); // includes the name server's own array
    MOX_Cleanup();
}

BENCHMARK(streamNameServer)->Arg(100)->Arg(10'000)->Unit(benchmark::kMillisecond);

} // namespace
