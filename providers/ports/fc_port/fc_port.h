// Zorvant_SwitchFCPort: each theme of its many properties has a source file with a table of rules. The
// tables are declared here and gathered in fc_port.cpp.
#pragma once

#include "core/kit/rule_table.h"
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port_get.h"
#include "providers/ports/fc_port/fc_port_set.h"

namespace mox {

using FcPortRule = PropertyRule<FcPortGet, FcPortSet>;
using FcPortRules = std::span<const FcPortRule>;

extern const FcPortRules fcPortIdentityRules;
extern const FcPortRules fcPortStateRules;
extern const FcPortRules fcPortSpeedRules;
extern const FcPortRules fcPortModeRules;
extern const FcPortRules fcPortLinkRules;
extern const FcPortRules fcPortDistanceRules;
extern const FcPortRules fcPortRouterRules;
extern const FcPortRules fcPortBitRules;
extern const FcPortRules fcPortFeatureRules;
extern const FcPortRules fcPortHardwareRules;
extern const FcPortRules fcPortAddressRules;
extern const FcPortRules fcPortTrafficRules;
extern const FcPortRules fcPortFencingRules;
extern const FcPortRules fcPortEncryptionRules;
extern const FcPortRules fcPortHealthRules;
extern const FcPortRules fcPortNeighbourRules;
extern const FcPortRules fcPortBufferRules;

using FcPortRuleTable = RuleTable<FcPortGet, FcPortSet, SWITCHFCPORT_PORTSCN + 1>;
const FcPortRuleTable& fcPortRules();

// The port that the object names; without one it gets the error.
std::optional<int32_t> findFcPort(MOX_Session*, MOX_Instance&);

// Fills the object's properties; an object whose port cannot be read says so.
void mox_getport(FcPortReading&, MOX_Session*, MOX_Instance&, int32_t port);

} // namespace mox
