// Observations of the monitoring suite and of flow monitoring.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "tarix/flow_data.h"
#include "tarix/md_dashboard.h"

namespace tarix {

struct CountedOnDay {
    int day; // 0 for today
    int counter;
    HistoryEntry entry; // the key's type tells a back-end counter from a front-end one
};

// Part of a logical switch.
struct Dashboard {
    time_t started = 0;
    std::multimap<int, FiredRule> firedRules; // by category
    std::map<uint32_t, uint32_t> flowsOfPid;
    std::vector<PortCongestion> congestion;
    std::vector<CountedOnDay> history;
    std::set<int> fencedPorts;
    std::set<int> decommissionedPorts;
    std::vector<MemberKey> fencedCircuits;
    std::set<int> quarantinedPorts;
    std::vector<AVQDeviceRecord> remoteQuarantined;
};

EnvironmentDetails allHealthy();

// Part of the model.
struct ComponentHealth {
    EnvironmentDetails details = allHealthy();
};

MemberKey keyOfPort(int port);
MdValue valueOf(uint64_t number, const char* unit = "");

// A flow and the data of its features. A feature is active if it has a section. The counts in the sections are returned
// unchecked, so that tests can make them wrong.
struct NamedFlow {
    uint32_t fields = 0; // of the definition
    std::optional<GeneratorSection> generator;
    std::vector<GeneratorEntry> generated;
    std::optional<MirrorSection> mirror;
    std::optional<StatisticsSection> statistics;
    std::vector<StatisticsEntry> counted;
};

// Part of a logical switch.
struct Flows {
    std::map<std::string, NamedFlow> named;
    std::map<int, std::vector<WatchedFlow>> byPort;
    TopFlows top{};
};

} // namespace tarix
