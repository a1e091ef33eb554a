// What the classes of the traffic optimizer ask of it alike.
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

// Ends the call when the optimizer has refused an answer.
inline void requireAnswer(int32_t code, const char* failureText = noProfileData)
{
    if (code != 0)
        fail(MOX_SERVICE_FAILED, failureText);
}

// A key that is there and not empty.
std::string requiredKey(const ObjectRequest&, const MOX_PropertyDesc&, std::string_view missing);

// ---- Profiles

std::vector<TOProfileRecord> readProfiles(); // empty after a failure
int32_t activeProfileId();
bool hasName(const TOProfileRecord&, std::string_view); // in any case

// ---- Performance groups

struct MonitorData {
    explicit MonitorData(TOMonitorData);

    bool isMissing() const { return length == 0; }
    std::span<const PGMonitorRecord> records(size_t most = TO_MOST_GROUPS) const; // of the local data

    Allocated<void> block;
    size_t length = 0;
};

inline bool isEmpty(const PGId& id)
{
    return id == PGId{} || id == PG_NONE;
}

// The first profile shows only one of its groups of class 1.
inline bool isHidden(const PGId& id, int32_t profile)
{
    return profile == TO_BY_SPEED && (id.low & 0x7) == 1 && id.high >> 28 != 1;
}

std::string groupName(const PGId&, int32_t profile);

// ---- Flows

// The first so many of one logical switch or of all, with the empty slots among them.
std::vector<CFSFlowRecord> readFlows(int32_t fabricId, int32_t most);

enum class ScaleLimit { Within, Reached, MonitorOff };
ScaleLimit get_tq_scale_limit();

} // namespace mox::optimizer
