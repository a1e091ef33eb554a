// Zorvant_LogicalSwitch: what its operations share.
#pragma once

#include "core/kit/version_pair.h"
#include "platform/switch/wwn.h"
#include "providers/ag_vf/logical/classes.h"
#include "providers/ag_vf/slot_port_input.h"

namespace mox {

constexpr int32_t vfNotEnabled = 0xff1009;
constexpr char vfNotEnabledText[] = "VF feature is not enabled";
constexpr char missingInput[] = "Input NULL";
constexpr char membersNotRead[] = "Failed to fetch port list";
constexpr char lislMismatch[] = "LISL mode mismatch between ver1 and ver2";
constexpr char invalidFiconMode[] = "Invalid value for FICON mode";

constexpr bool isFabricId(int64_t number)
{
    return number >= 1 && number <= 128;
}

void requireVirtualFabrics(const ObjectRequest&);

// The fabric id of the logical switch that the request names; else it is refused.
int32_t mox_validateLSInstance(const ObjectRequest&);

// The settings that a request can give in two forms.
VersionPair baseSwitchIn(const MOX_Instance&);
VersionPair ficonModeIn(const MOX_Instance&);
VersionPair lislStatusIn(const MOX_Instance&);

Wwn wwnOfLogicalSwitch(int32_t logicalSwitch);

// Runs the command that disables it.
void disableLogicalSwitch(int32_t logicalSwitch);

} // namespace mox
