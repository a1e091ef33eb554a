// Zorvant_SwitchFCPort has many properties. Those on one subject share a source file with a table of rules. The tables
// are declared here and gathered in fc_port.cpp.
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

using FcPortRuleTable = RuleTable<FcPortGet, FcPortSet, SWITCHFCPORT_INDEX_COUNT>;
const FcPortRuleTable& fcPortRules();

// The number of the port that the object names; negative, without an error, if there is no such port. If the keys are
// missing or not valid, the object gets an error, and there is no number.
std::optional<int32_t> findFcPort(MOX_Session*, MOX_Instance&);

// Fills the object's properties, or adds an error to it if the port cannot be read.
void mox_getport(FcPortReading&, MOX_Session*, MOX_Instance&, int32_t port);

} // namespace mox
