// All properties of 60, 600 and 1,800 FC ports by way of JSON documents, as monitoring asks for them: the
// whole request, what of it is the class's own work, and the same rows streamed into a response file. And one
// property of one port among them, and the counters of all.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <string>
#include <string_view>

#include <mox/api.h>
#include <mox/classes/ports_fc_port.h>

#include "tarix/standin/control.h"

namespace {

constexpr std::string_view request = R"({"request": {"restFormat": 2, "restOperation": 16,
    "opcode": "EnumerateInstances", "classname": "fibrechannel", "class": {"fibrechannel": {}}}})";

// A switch with that many ports, every other one online.
class Switch {
public:
    explicit Switch(int ports)
    {
        tarix::reset();
        auto& model = tarix::model();
        const auto port = model.ports.at(0);
        const auto record = model.records.ports[0];
        for (int number = 0; number < ports; ++number) {
            auto& added = model.ports[number] = port;
            added.wwn[0] = static_cast<uint8_t>(0x20 | number >> 8);
            added.wwn[1] = static_cast<uint8_t>(number);
            added.portInSlot = number;
            model.records.ports[number] = record;
            model.records.ports[number].flags &= number % 2 ? ~uint32_t{PortRecord::ACTIVE} : ~0u;
            tarix::movePort(number, 0);
        }
        for (int number = ports; number < 64; ++number)
            tarix::movePort(number, -1);
        model.records.switches[0].userPorts = model.records.switches[0].portRecords = ports;
        if (MOX_Initialize("bench", &session, nullptr, wwn).code != MOX_SUCCESS)
            std::abort();
        session.flags = MOX_SESSION_REST | MOX_SESSION_JSON;
    }
    ~Switch() { MOX_Cleanup(); }

    std::string answer(std::string_view document)
    {
        char* reply = nullptr;
        int32_t length = 0;
        MOX_RequestAttributes attributes{};
        const auto result = mox_jsonHandler(&session, document.data(), static_cast<int32_t>(document.size()), &reply,
                                            &length, wwn, nullptr, nullptr, &attributes);
        const std::string text = result.code == MOX_SUCCESS && reply ? std::string(reply, length) : "";
        for (void* block : {reply, attributes.responseUrl, attributes.className, attributes.opname})
            free(block);
        return text;
    }

    MOX_Session session{};
    uint8_t wwn[8]{};
};

void countPorts(benchmark::State& state)
{
    state.counters["port"] =
        benchmark::Counter(static_cast<double>(state.range(0)),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void readPortsAsJson(benchmark::State& state)
{
    Switch theSwitch(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        if (std::ssize(theSwitch.answer(request)) < state.range(0) * 100)
            state.SkipWithError("the reply is too short");
    }
    countPorts(state);
}

void readPorts(benchmark::State& state, uint32_t moreFlags)
{
    Switch theSwitch(static_cast<int>(state.range(0)));
    theSwitch.session.flags |= moreFlags;
    for (auto _ : state) {
        MOX_InstanceList ports = nullptr;
        const auto result = MOX_EnumerateInstances(&theSwitch.session, &ZORVANT_SWITCHFCPORT_ID, theSwitch.wwn, &ports);
        if (result.code != MOX_SUCCESS)
            state.SkipWithError(result.text);
        if (ports)
            MOX_FreeInstances(&theSwitch.session, ports, static_cast<int32_t>(state.range(0)));
    }
    countPorts(state);
}

void readOneProperty(benchmark::State& state)
{
    Switch theSwitch(static_cast<int>(state.range(0)));
    const std::string lastPort = R"({"request": {"restFormat": 2, "restOperation": 16, "opcode": "GetInstance",
        "classname": "fibrechannel", "class": {"fibrechannel": {"speed": "", "name": "0/)" +
                                 std::to_string(state.range(0) - 1) + R"("}}}})";
    for (auto _ : state) {
        if (theSwitch.answer(lastPort).find("32000000000") == std::string::npos)
            state.SkipWithError("no speed in the reply");
    }
}

// What monitoring asks all day.
void readCounters(benchmark::State& state)
{
    constexpr std::string_view counters = R"({"request": {"restFormat": 2, "restOperation": 16,
        "opcode": "EnumerateInstances", "classname": "fibrechannel-statistics",
        "class": {"fibrechannel-statistics": {}}}})";
    Switch theSwitch(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        if (std::ssize(theSwitch.answer(counters)) < state.range(0) * 1000)
            state.SkipWithError("the reply is too short");
    }
    countPorts(state);
}

void sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(60)->Arg(600)->Arg(1800)->Unit(benchmark::kMillisecond);
}

BENCHMARK(readOneProperty)->Arg(60)->Arg(1800)->Unit(benchmark::kMicrosecond);
BENCHMARK(readCounters)->Apply(sizes);
BENCHMARK(readPortsAsJson)->Apply(sizes);
BENCHMARK_CAPTURE(readPorts, as_objects, 0)->Apply(sizes);
BENCHMARK_CAPTURE(readPorts, streamed, MOX_SESSION_STREAM)->Apply(sizes);

} // namespace
