// Ports of an Access Gateway as objects, and helpers for logical switches.
#pragma once

#include <mox/instance.h>

struct MOX_LsMembership;

#pragma GCC visibility push(default)
extern "C" {

// Fill or apply the properties that a Zorvant_AGNPort or a Zorvant_AGFPort has, for a user port. What goes wrong is an
// error of that object.
MOX_Result mox_GetAGNPortObject(MOX_Session*, MOX_Instance** nPortObject, int32_t port);
MOX_Result mox_SetAGNPortObject(MOX_Session*, MOX_Instance** nPortObject, int32_t port);
MOX_Result mox_GetAGFPortObject(MOX_Session*, MOX_Instance** fPortObject, int32_t port);
MOX_Result mox_SetAGFPortObject(MOX_Session*, MOX_Instance** fPortObject, int32_t port);

// Disables every logical switch of the chassis.
void disableSwitches(void);

// Not 0 when the FC port of that index is among the members.
int32_t IsPortFCMember(const MOX_LsMembership*, int32_t port);

// The name of a GigE port of any logical switch, such as "ge5". 0, or -1 when there is no such port.
int32_t getGigetype(char* name, int32_t slot, int32_t port, int32_t ownerKey, int32_t size);

} // extern "C"
#pragma GCC visibility pop
