// Functions that the associations of Zorvant_Fabric use to list objects of other classes.
#pragma once

#include "providers/fcr/backbone/classes.h"
#include "providers/fcr/router_service.h"

namespace mox::fcr {

// The id of the fabric that the object names. Refuses the request when there is none.
uint16_t mox_ValidateFabricInstance(const ObjectRequest&);

InstancePtr getFcrRouteObjects(MOX_Session*, const uint8_t* targetWwn, const IswRoute&, Detail);

InstancePtr mox_CreateLsanDeviceObjectKeys(MOX_Session*, const uint8_t* targetWwn, uint16_t fabricId,
                                           const uint8_t* portWwn);

// These list what belongs to one fabric. A failure of the router is reported on the fabric's object.
MOX_Result mox_LsanZoneInFabric(MOX_Session*, const uint8_t* targetWwn, MOX_Instance& fabric, uint16_t fabricId, Detail,
                                MOX_InstanceList* out);
MOX_Result mox_LsanDeviceInFabric(MOX_Session*, const uint8_t* targetWwn, MOX_Instance& fabric, uint16_t fabricId,
                                  MOX_InstanceList* out);

} // namespace mox::fcr
