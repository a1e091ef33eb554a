// Functions of the fabric classes that requests cannot reach.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// Lists the keys of the activated Admin Domains that a user may see. A failure becomes an error of the given instance.
MOX_Result mox_VisibleADList(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*, const char* userName,
                             MOX_InstanceList* out);

// Sets the slot of a Zorvant_VirtualSwitchFCPort to 0. Its key stays.
MOX_Result mox_GetVirtualSwitchFCPortInstance(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*);

} // extern "C"
#pragma GCC visibility pop
