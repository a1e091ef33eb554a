// The tracker of the management port's connections.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace tarix {

struct TrackedConnection {
    std::string local;
    uint16_t localPort = 0;
    std::string remote;
    uint16_t remotePort = 0;
    uint8_t protocol = 6;
    uint8_t state = 1;
    std::string process = "----";
    int idleSeconds = 0; // since the tracker last saw it
};

// Part of the model. Its settings are in the configuration.
struct PortTracker {
    std::vector<TrackedConnection> own;
    std::vector<TrackedConnection> ofStandby;
};

} // namespace tarix
