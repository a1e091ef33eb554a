// Ports of an Access Gateway as objects, and helpers for logical switches.
#pragma once

#include <mox/instance.h>

struct MOX_LsMembership;

#pragma GCC visibility push(default)
extern "C" {

// Read (Get) or change (Set) the properties that the given Zorvant_AGNPort or Zorvant_AGFPort names, for the port with
// this number. Failures become errors of that object.
MOX_Result mox_GetAGNPortObject(MOX_Session*, MOX_Instance** nPortObject, int32_t port);
MOX_Result mox_SetAGNPortObject(MOX_Session*, MOX_Instance** nPortObject, int32_t port);
MOX_Result mox_GetAGFPortObject(MOX_Session*, MOX_Instance** fPortObject, int32_t port);
MOX_Result mox_SetAGFPortObject(MOX_Session*, MOX_Instance** fPortObject, int32_t port);

// Disables every logical switch of the chassis.
void disableSwitches(void);

// Not 0 when the FC port of that index is among the members.
int32_t IsPortFCMember(const MOX_LsMembership*, int32_t port);

// Writes what the command line calls a GigE port ("ge5"), whichever logical switch owns it. Returns 0, or -1 for a slot
// and port without one.
int32_t getGigetype(char* name, int32_t slot, int32_t port, int32_t ownerKey, int32_t size);

} // extern "C"
#pragma GCC visibility pop
