// What the associations of Zorvant_Fabric use of the classes that they lead to.
#pragma once

#include "providers/fcr/backbone/classes.h"
#include "providers/fcr/router_service.h"

namespace mox::fcr {

constexpr char noList[] = "Invalid parameter - objects cannot be NULL";

// The fabric that the object names; else the call ends.
uint16_t mox_ValidateFabricInstance(const ObjectRequest&);

InstancePtr getFcrRouteObjects(MOX_Session*, const uint8_t* targetWwn, const IswRoute&, Detail);

InstancePtr mox_CreateLsanDeviceObjectKeys(MOX_Session*, const uint8_t* targetWwn, uint16_t fabricId,
                                           const uint8_t* portWwn);

// What one fabric has; a failure of the router is an error of the fabric's object.
MOX_Result mox_LsanZoneInFabric(MOX_Session*, const uint8_t* targetWwn, MOX_Instance& fabric, uint16_t fabricId, Detail,
                                MOX_InstanceList* out);
MOX_Result mox_LsanDeviceInFabric(MOX_Session*, const uint8_t* targetWwn, MOX_Instance& fabric, uint16_t fabricId,
                                  MOX_InstanceList* out);

} // namespace mox::fcr
