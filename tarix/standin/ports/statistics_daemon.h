// The statistics daemon, "wyrdc". It writes its dumps as JSON into the REST response file of the thread that asks.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace tarix {

// A port or a group: its name, and its samples by REST leaf.
struct SampledObject {
    std::string name;
    std::vector<std::pair<std::string, std::vector<uint64_t>>> samples;
};

// A few samples that lead up to a present reading.
std::vector<uint64_t> samplesUpTo(uint64_t present);

// A static object of this type defines what the daemon dumps for a message (3 to 6). Without one, or without objects,
// it has nothing to report.
struct StatisticsDump {
    StatisticsDump(int32_t message, const char* resource, const char* keyLeaf, std::vector<SampledObject> (*objects)());

    int32_t message;
    const char* resource;
    const char* keyLeaf;
    std::vector<SampledObject> (*objects)();
};

// Part of the model.
struct StatisticsDaemon {
    std::optional<std::string> reply; // for tests: the reply to requests for dumps, which are not written then
};

} // namespace tarix
