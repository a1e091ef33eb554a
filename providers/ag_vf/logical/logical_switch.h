// Zorvant_LogicalSwitch: what its operations share.
#pragma once

#include "core/kit/version_pair.h"
#include "platform/switch/wwn.h"
#include "providers/ag_vf/logical/classes.h"
#include "providers/ag_vf/slot_port_input.h"

namespace mox {

constexpr char vfNotEnabledText[] = "VF feature is not enabled";
constexpr char membersNotRead[] = "Failed to fetch port list";
constexpr char lislMismatch[] = "LISL mode mismatch between ver1 and ver2";
constexpr char invalidFiconMode[] = "Invalid value for FICON mode";

void requireVirtualFabrics(const ObjectRequest&);

// The fabric id of the logical switch that the request names. Refuses the request when there is none.
int32_t mox_validateLSInstance(const ObjectRequest&);

// Settings that a request can give in an old and a new form.
VersionPair baseSwitchIn(const MOX_Instance&);
VersionPair ficonModeIn(const MOX_Instance&);
VersionPair lislStatusIn(const MOX_Instance&);

Wwn wwnOfLogicalSwitch(int32_t logicalSwitch);

// Runs the command that disables the switch.
void disableLogicalSwitch(int32_t logicalSwitch);

} // namespace mox
