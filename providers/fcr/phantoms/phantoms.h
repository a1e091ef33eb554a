// What the classes of phantom domains share, and what the fabrics use of them.
#pragma once

#include "providers/fcr/phantoms/classes.h"
#include "providers/fcr/router_service.h"

namespace mox::fcr {

constexpr char phantomSwitchClass[] = "Zorvant_PhantomSwitch";
constexpr char missingDeviceId[] = "missing DEVICEID property";
constexpr char noSuchAssociation[] = "Association name not found";

InstancePtr mox_CreatePhantomObjectKeys(MOX_Session*, const uint8_t* targetWwn, const uint8_t phantomWwn[8]);
InstancePtr phantomPortKey(MOX_Session*, const uint8_t phantomWwn[8], const uint8_t portWwn[8]);

// The phantom domains that one edge fabric is shown; a front domain once for each of its EX-ports.
MOX_Result mox_EnumPhantomSwitchInFabric(MOX_Session*, const uint8_t* targetWwn, MOX_Instance& fabric,
                                         uint16_t fabricId, Detail, MOX_InstanceList* out);

// The phantom domain that a port or a module names in its key SystemName; else the call ends.
Wwn requiredSystem(const ObjectRequest&, const MOX_PropertyDesc& key);

// Ends the call with the router's own text for a code other than 0.
void checkRouter(const ObjectRequest&, int status);

// Ports and modules cannot be listed by themselves: associations lead to them.
MOX_Result refuseEnumeration(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn, MOX_InstanceList* out);

} // namespace mox::fcr
