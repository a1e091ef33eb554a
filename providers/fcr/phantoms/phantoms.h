// What the classes of phantom domains share, and what Zorvant_Fabric uses of them.
#pragma once

#include "providers/fcr/phantoms/classes.h"
#include "providers/fcr/router_service.h"

namespace mox::fcr {

constexpr char phantomSwitchClass[] = "Zorvant_PhantomSwitch";
constexpr char missingDeviceId[] = "missing DEVICEID property";
constexpr char noSuchAssociation[] = "Association name not found";

InstancePtr mox_CreatePhantomObjectKeys(MOX_Session*, const uint8_t* targetWwn, const uint8_t phantomWwn[8]);
InstancePtr phantomPortKey(MOX_Session*, const uint8_t phantomWwn[8], const uint8_t portWwn[8]);

// Lists the phantom domains that one edge fabric sees. A front domain is listed once for each of its EX-ports.
MOX_Result mox_EnumPhantomSwitchInFabric(MOX_Session*, const uint8_t* targetWwn, MOX_Instance& fabric,
                                         uint16_t fabricId, Detail, MOX_InstanceList* out);

// The phantom domain in the key SystemName of a port or module. Refuses the request when there is none.
Wwn requiredSystem(const ObjectRequest&, const MOX_PropertyDesc& key);

// Refuses the request with the router's own text, unless the code is 0.
void checkRouter(const ObjectRequest&, int status);

// Ports and modules have no enumeration; clients find them through associations.
MOX_Result refuseEnumeration(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn, MOX_InstanceList* out);

} // namespace mox::fcr
