// What telemetry collects, and where it sends it.
#pragma once

#include <map>
#include <set>
#include <string>

namespace tarix {

// Part of a logical switch.
struct TelemetryCollections {
    std::set<std::string> names;
};

// Part of the model.
struct TelemetrySettings {
    std::map<std::string, std::string> values; // by name
};

} // namespace tarix
