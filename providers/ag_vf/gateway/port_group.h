// Zorvant_AGPortGroup: what its operations share.
#pragma once

#include "providers/ag_vf/gateway/gateway_service.h"

namespace mox {

constexpr int32_t defaultGroup = 0;
constexpr char missingGroupId[] = "Missing key property: PortGroupID";

// A mode of a group, with the names of its entries in "port-group-mode".
struct GroupMode {
    AgGroupMode bit;
    const char* name;
    const char* nameV2;
};
constexpr GroupMode groupModes[] = {
    {AG_LOAD_BALANCING, "load-balancing-mode-enabled", "load-balancing-mode-enabled-v2"},
    {AG_FABRIC_NAME_MONITORING, "multiple-fabric-name-monitoring-mode-enabled",
     "multiple-fabric-name-monitoring-mode-enabled-v2"},
};

struct GroupAnswer {
    int code;                      // the service's code, or AG_NO_SUCH_GROUP for a record without a name
    Allocated<AgPortGroup> record; // can be missing even after success
};
GroupAnswer readGroup(int32_t id);

int32_t groupIdIn(const ObjectRequest&, const char* missing = missingGroupId);

// The record of a group. Refuses the request when the group does not exist.
Allocated<AgPortGroup> existingGroup(const ObjectRequest&, int32_t id);

// Checks whether the ports can join a group. Returns 0 or an AgCode.
int validateNPorts(std::string_view nPorts);

// These fail with a code of the service, or with -1 and their own text.
MOX_Result addNPortsToPG(int32_t id, std::string_view nPorts);
MOX_Result delNPortsFromPG(int32_t id, std::string_view nPorts);
MOX_Result addFPortsToPG(int32_t id, std::string_view fPorts);
MOX_Result delFPortsFromPG(int32_t id, std::string_view fPorts);

} // namespace mox
