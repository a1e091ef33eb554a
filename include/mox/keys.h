// Make objects that hold only the keys of a switch or port. Class modules and other programs name a switch or port so.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// For any switch of the fabric. On failure *out may still hold an object, for the caller to free.
MOX_Result mox_CreateSwitchObjectKeys(MOX_Session*, const uint8_t* targetWwn, const uint8_t switchWwn[8],
                                      MOX_Instance** out);

// For the configuration of this switch. The class has no keys, so the object holds all values. nodeName is ignored.
MOX_Result mox_CreateConfigureSwitchObjectKeys(MOX_Session*, const uint8_t* targetWwn, const uint8_t nodeName[8],
                                               MOX_Instance** out);

// For an FC port of this switch.
MOX_Result mox_CreatePortObjectKeys(MOX_Session*, const uint8_t switchWwn[8], const uint8_t portWwn[8],
                                    MOX_Instance** out);

} // extern "C"
#pragma GCC visibility pop
