// Data of the traffic optimizer that several of its classes use.
#pragma once

#include "providers/monitoring/entries.h"
#include "tarix/traffic_optimizer.h"

namespace mox::optimizer {

using namespace monitoring;

constexpr char noMonitorData[] = "Error: Failed to get Monitor data";
constexpr char noProfileData[] = "Error: Failed to get profile data";
constexpr char noObjects[] = "cannot allocate memory for object array";
constexpr char monitorIsOff[] = "Tidewatch Monitoring required to be activated to get Performance groups statistics";
constexpr char missingName[] = "Missing key property: Name";

constexpr uint32_t minutesOfDay = 1440;

// Returns a key of the object. A missing or empty key is refused.
std::string requiredKey(const ObjectRequest&, const MOX_PropertyDesc&, std::string_view missing);

// ---- Profiles

constexpr int32_t unansweredId = INT32_MIN; // stays so if the optimizer does not tell the active profile

std::vector<TOProfileRecord> readProfiles(); // empty after a failure
int32_t activeProfileId();
bool hasName(const TOProfileRecord&, std::string_view); // ignores case

// ---- Performance groups

struct MonitorData {
    explicit MonitorData(TOMonitorData);

    bool isMissing() const { return length == 0; }
    std::span<const PGMonitorRecord> records(size_t most = TO_MOST_GROUPS) const; // only for local data

    Allocated<void> block;
    size_t length = 0;
};

inline bool isEmpty(const PGId& id)
{
    return id == PGId{} || id == PG_NONE;
}

// Whether clients do not see the group: the profile TO_BY_SPEED shows only one of its groups of class 1.
inline bool isHidden(const PGId& id, int32_t profile)
{
    return profile == TO_BY_SPEED && (id.low & 0x7) == 1 && id.high >> 28 != 1;
}

std::string groupName(const PGId&, int32_t profile);

// ---- Flows

// Reads up to `most` entries of the flow table, for one logical switch or all (CFS_ANY). Empty entries are included.
std::vector<CFSFlowRecord> readFlows(int32_t fabricId, int32_t most);

enum class ScaleLimit { Within, Reached, MonitorOff };
ScaleLimit get_tq_scale_limit();

} // namespace mox::optimizer
