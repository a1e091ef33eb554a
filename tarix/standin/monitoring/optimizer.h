// The traffic optimizer, and the room of the flow monitor that measures for it.
#pragma once

#include <map>
#include <set>

#include "tarix/flow_resources.h"
#include "tarix/traffic_optimizer.h"

namespace tarix {

// Part of the model. Its groups follow from the active profile, and its flows from those that are watched.
struct TrafficOptimizer {
    int32_t activeProfile = TO_BY_SPEED_AND_PROTOCOL;
    TOScheduleRecord schedule{TO_NO_PROFILE};
    uint16_t storedSettings = 0; // of the custom profile
    uint16_t activeSettings = 0;
    int mostFlows = 4096;
    int32_t fabricStatus = 0;                      // a TOCode in place of the fabric's data
    std::map<int, int> boardModels;                // by domain, unless it is that of this switch
    std::map<int, std::set<uint16_t>> lacksGroups; // by domain: TOSpeedProtocol
    FlowResourceCounts resources{FlowResourceCounts::HAS_ITL, 7, 8192, 21, 32768};
};

// It outlives the model, as processes keep it attached; every preset has all monitors active.
FlowMonitorBlock& flowMonitorBlock();

} // namespace tarix
