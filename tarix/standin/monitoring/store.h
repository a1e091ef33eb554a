// The configuration of the monitoring suite: policies contain rules, rules watch groups, and groups have members. The
// stand-in stores and checks it, but never evaluates a rule.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "tarix/md_policies.h"

namespace tarix {

struct MonitoringPolicy {
    std::vector<std::string> rules;
    bool isPredefined = false;
};

struct MonitoringGroup {
    int32_t type = MD_PORTS;
    int32_t feature = QMTGroupRecord::STATIC;
    std::vector<std::string> members; // empty if a pattern or the port kinds select the members
    std::string pattern;
    uint32_t portKinds = 0; // PortRecord kinds, only for predefined groups
    bool isModifiable = true;
    std::vector<std::string> added; // added by an administrator to a group that is not static
    std::vector<std::string> removed;
};

struct FlowProfile {
    std::string name;
    uint32_t threshold;
    std::string description;
};

// The factory settings. Rules that a predefined policy no longer has are its deleted rules.
std::map<std::string, QMTRuleRecord> predefinedRules();
std::map<std::string, MonitoringPolicy> predefinedPolicies();
std::map<std::string, MonitoringGroup> predefinedGroups();
std::map<std::string, FpiProfile> predefinedFpiProfiles();
std::vector<FlowProfile> predefinedFlowProfiles();

QMTRuleRecord monitoringRule(const char* name, const char* group, const char* monitor, const char* timeBase,
                             const char* threshold, const char* actions);

// Restores one predefined item, or all of them, to the factory settings.
template <class Item>
int restore(std::map<std::string, Item>& items, const std::map<std::string, Item>& predefined,
            const std::string& wanted, int unknown)
{
    for (const auto& [name, item] : predefined)
        if (wanted == name || wanted == MD_RESTORE_ALL)
            items[name] = item;
    return wanted == MD_RESTORE_ALL || predefined.contains(wanted) ? 0 : unknown;
}

// Part of a logical switch.
struct MonitoringStore {
    std::map<std::string, QMTRuleRecord> rules = predefinedRules();
    std::map<std::string, MonitoringPolicy> policies = predefinedPolicies();
    std::map<std::string, MonitoringGroup> groups = predefinedGroups();
    std::string activePolicy = "dflt_base_policy";
    std::map<int, std::vector<std::string>> paused; // members by group type, or "all"
};

// Part of a logical switch.
struct MonitoringSettings {
    std::string actions = "RASLOG";
    std::string recipients;
    std::string sender;
    std::string relayHost;
    std::string domain;
    std::vector<std::string> sentMails; // "<subject>: <body>"
    int decommissionMode = MD_DECOMMISSION_WITH_DISABLE;
    uint32_t quietTime = 0;
    int notificationMode = 0;

    std::map<std::string, FpiProfile> fpiProfiles = predefinedFpiProfiles();
    std::string fPortProfile = "dflt_fpi_profile";
    std::string ePortProfile = "dflt_fpi_profile";
    std::vector<FlowProfile> flowProfiles = predefinedFlowProfiles();
};

} // namespace tarix
