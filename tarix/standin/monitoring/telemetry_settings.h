// The settings of telemetry: collections, servers and profiles.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "tarix/telemetry_config.h"

namespace tarix {

struct MonitoringCollection {
    uint32_t type = 0;
    std::vector<std::string> members;
    uint8_t services = 0;
    bool policyEnabled = false;
    uint32_t defaultRule = 0;
    uint32_t granularity = 0;
    uint32_t realTime = 0;
};

// Part of a logical switch.
struct TelemetryCollections {
    std::map<std::string, MonitoringCollection> byName;
};

// Part of the model.
struct TelemetrySettings {
    std::map<std::string, std::string> values; // by name
    std::vector<TelemetrySchemaEntry> schemaServers;
    std::vector<TelemetryStreamEntry> streamServers;
    std::vector<TelemetryProfileEntry> profiles;
};

} // namespace tarix
