// Functions of the fabric's classes that no operation table leads to.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// The keys of the activated Admin Domains that a user may see. Why there are none becomes an error of the instance.
MOX_Result mox_VisibleADList(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*, const char* userName,
                             MOX_InstanceList* out);

// Leaves the key of a Zorvant_VirtualSwitchFCPort as it is, and gives slot 0.
MOX_Result mox_GetVirtualSwitchFCPortInstance(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*);

} // extern "C"
#pragma GCC visibility pop
