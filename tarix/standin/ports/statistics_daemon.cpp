#include "tarix/standin/ports/statistics_daemon.h"

#include <algorithm>
#include <ctime>

#include <pthread.h>

#include "platform/session.h"
#include "tarix/standin/daemons.h"
#include "tarix/standin/files.h"
#include "tarix/standin/registry.h"

namespace tarix {

std::vector<uint64_t> samplesUpTo(uint64_t present)
{
    constexpr uint64_t sampleCount = 6;
    std::vector<uint64_t> samples;
    for (uint64_t age = sampleCount; age-- > 0;)
        samples.push_back(present - present / 50 * age);
    return samples;
}

StatisticsDump::StatisticsDump(int32_t message, const char* resource, const char* keyLeaf,
                               std::vector<SampledObject> (*objects)())
    : message(message), resource(resource), keyLeaf(keyLeaf), objects(objects)
{
    registered<StatisticsDump>().push_back(*this);
}

namespace {

constexpr char service[] = "wyrdc";
constexpr int32_t performanceGroups = 6;

enum Status : int32_t { Written = 0, NothingToReport = -2, InvalidThread = -6, NoGroupsToReport = -9 };

std::string quoted(const std::string& text)
{
    return '"' + text + '"';
}

std::string jsonOf(const SampledObject& object, const char* keyLeaf)
{
    std::string text =
        '{' + quoted(keyLeaf) + ": " + quoted(object.name) + ", \"time-stamp\": " + std::to_string(time(nullptr));
    for (const auto& [leaf, samples] : object.samples) {
        text += ", " + quoted(leaf) + ": {\"sample\": [";
        for (size_t i = 0; i < samples.size(); ++i)
            text += (i > 0 ? ", " : "") + std::to_string(samples[i]);
        text += "]}";
    }
    return text + '}';
}

// Names the file after the asking thread. The request has only 32 bits of the thread's id, but daemons run on the
// thread that asks, and so know all 64.
std::optional<std::string> dump(const IpcRequest& request)
{
    if (const auto& reply = model().part<StatisticsDaemon>().reply)
        return reply;
    if (wordOf(request.data, 0) != static_cast<uint32_t>(pthread_self()))
        return words({InvalidThread});
    const auto& dumps = registered<StatisticsDump>();
    const auto kind = std::ranges::find(dumps, request.message, &StatisticsDump::message);
    const auto objects = kind != dumps.end() ? kind->objects() : std::vector<SampledObject>();
    if (objects.empty())
        return words({request.message == performanceGroups ? NoGroupsToReport : NothingToReport});
    std::string text = "{\"Response\": {" + quoted(kind->resource) + ": [\n";
    for (const auto& object : objects)
        text += jsonOf(object, kind->keyLeaf) + (&object == &objects.back() ? "\n" : ",\n");
    writeFile(mox::ResponseFile(true).name, text + "]}}\n", 0600);
    return words({Written});
}

std::optional<std::string> acknowledge(const IpcRequest& request)
{
    return std::string(request.data.size(), '\0');
}

const DaemonAnswer answers[] = {
    {service, 1, acknowledge}, {service, 3, dump}, {service, 4, dump},
    {service, 5, dump},        {service, 6, dump}, {service, 7, acknowledge},
};

// ---- The histories of the ports

using Readings = std::vector<std::pair<std::string, uint64_t>>;

template <Readings (*read)(const PortRecord&)>
std::vector<SampledObject> onlinePorts()
{
    std::vector<SampledObject> objects;
    for (const auto& [number, port] : model().ports) {
        const auto& record = model().records.ports[number];
        if (!(currentSwitch()->ports.fc[number] & PortMap::MEMBER) || record.state != PortRecord::ONLINE)
            continue;
        auto& object = objects.emplace_back();
        object.name = std::to_string(port.slot) + '/' + std::to_string(port.portInSlot);
        for (const auto& [leaf, present] : read(record))
            object.samples.emplace_back(leaf + "-sample-list", samplesUpTo(present));
    }
    return objects;
}

Readings performanceOf(const PortRecord& record)
{
    return {{"rx-performance", record.counters.rxByteRate}, {"tx-performance", record.counters.txByteRate}};
}

Readings countersOf(const PortRecord& record)
{
    const auto& counters = record.counters;
    return {{"tx-credit-zero", counters.bbCreditZero},
            {"single-credit-loss", 0},
            {"multi-credit-loss", 0},
            {"other-credit-loss", 0},
            {"invalid-crc", counters.crcErrors},
            {"c3-tx-frames-timeout", counters.timedOutFrames},
            {"invalid-transmission-word", counters.invalidTransmissionWords},
            {"tx-queue-latency", 1},
            {"sfp-tx-power", 600},
            {"sfp-rx-power", 550},
            {"current", 7},
            {"out-encoding-err", counters.encodingErrorsOutsideFrames},
            {"remote-sfp-current", record.peer.current / 500},
            {"remote-sfp-tx", record.peer.txPower / 10},
            {"remote-sfp-rx", record.peer.rxPower / 10}};
}

const StatisticsDump performance(3, "fibrechannel-performance", "name", onlinePorts<performanceOf>);
const StatisticsDump counters(4, "fibrechannel-statistics-db", "name", onlinePorts<countersOf>);

} // namespace
} // namespace tarix
