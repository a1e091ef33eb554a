// All properties of 60, 600 and 1,800 FC ports, as monitoring asks for them: by a JSON document, by a direct call of
// the class, and streamed into a response file. Also one property of one port, and the counters of all ports.
#include <benchmark/benchmark.h>

#include <string>
#include <string_view>

#include <mox/classes/ports_fc_port.h>

#include "bench/large_switch.h"

namespace {

// Builds a LargeSwitch of state.range(0) ports for each benchmark and repeats one read on it. The
// JSON variants go through LargeSwitch::answer, which includes decoding the request and encoding
// the reply, while readPorts calls the class directly and so leaves that work out. Each loop
// checks its result, since a failed request would otherwise pass for a fast one. Where all ports
// are read, countPorts converts the total into time for each port.
constexpr std::string_view request = R"({"request": {"restFormat": 2, "restOperation": 16,
    "opcode": "EnumerateInstances", "classname": "fibrechannel", "class": {"fibrechannel": {}}}})";

void countPorts(benchmark::State& state)
{
    state.counters["port"] =
        benchmark::Counter(static_cast<double>(state.range(0)),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void readPortsAsJson(benchmark::State& state)
{
    LargeSwitch theSwitch(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        // Expects at least 100 characters for each port, so 180,000 for 1,800 ports. The empty
        // text of a failed answer is caught as well.
        if (std::ssize(theSwitch.answer(request)) < state.range(0) * 100)
            state.SkipWithError("the reply is too short");
    }
    countPorts(state);
}

void readPorts(benchmark::State& state, uint32_t moreFlags)
{
    LargeSwitch theSwitch(static_cast<int>(state.range(0)));
    // Adds to the REST and JSON flags from LargeSwitch; 0 leaves them as they are.
    theSwitch.session.flags |= moreFlags;
    for (auto _ : state) {
        MOX_InstanceList ports = nullptr;
        const auto result = MOX_EnumerateInstances(&theSwitch.session, &ZORVANT_SWITCHFCPORT_ID, theSwitch.wwn, &ports);
        if (result.code != MOX_SUCCESS)
            state.SkipWithError(result.text);
        // A streamed enumeration may leave no list. Otherwise the list is freed with the number of
        // ports as its count, one object for each.
        if (ports)
            MOX_FreeInstances(&theSwitch.session, ports, static_cast<int32_t>(state.range(0)));
    }
    countPorts(state);
}

void readOneProperty(benchmark::State& state)
{
    LargeSwitch theSwitch(static_cast<int>(state.range(0)));
    // Asks for the highest port number, such as 0/1799 on a switch with 1,800 ports.
    const std::string lastPort = R"({"request": {"restFormat": 2, "restOperation": 16, "opcode": "GetInstance",
        "classname": "fibrechannel", "class": {"fibrechannel": {"speed": "", "name": "0/)" +
                                 std::to_string(state.range(0) - 1) + R"("}}}})";
    for (auto _ : state) {
        if (theSwitch.answer(lastPort).find("32000000000") == std::string::npos)
            state.SkipWithError("no speed in the reply");
    }
}

// The request that monitoring sends most often.
void readCounters(benchmark::State& state)
{
    constexpr std::string_view counters = R"({"request": {"restFormat": 2, "restOperation": 16,
        "opcode": "EnumerateInstances", "classname": "fibrechannel-statistics",
        "class": {"fibrechannel-statistics": {}}}})";
    LargeSwitch theSwitch(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        // The counters take more room than the port properties, so the limit is 1,000 characters
        // for each port.
        if (std::ssize(theSwitch.answer(counters)) < state.range(0) * 1000)
            state.SkipWithError("the reply is too short");
    }
    countPorts(state);
}

void sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(60)->Arg(600)->Arg(1800)->Unit(benchmark::kMillisecond);
}

// Two far-apart sizes suffice to show whether reading one port gets slower as the switch grows.
BENCHMARK(readOneProperty)->Arg(60)->Arg(1800)->Unit(benchmark::kMicrosecond);
BENCHMARK(readCounters)->Apply(sizes);
BENCHMARK(readPortsAsJson)->Apply(sizes);
BENCHMARK_CAPTURE(readPorts, as_objects, 0)->Apply(sizes);
BENCHMARK_CAPTURE(readPorts, streamed, MOX_SESSION_STREAM)->Apply(sizes);

} // namespace
