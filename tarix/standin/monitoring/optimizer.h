// The traffic optimizer, and the limits of the flow monitor that measures for it.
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
    std::map<int, int> boardModels;                // by domain; others have the model of this switch
    std::map<int, std::set<uint16_t>> lacksGroups; // TOSpeedProtocol bits, by domain
    FlowResourceCounts resources{FlowResourceCounts::HAS_ITL, 7, 8192, 21, 32768};
};

// The shared memory of the flow monitor. It outlives a reset of the model, since processes stay attached to it.
FlowMonitorBlock& flowMonitorBlock();

} // namespace tarix
