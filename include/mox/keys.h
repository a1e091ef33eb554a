// Objects that hold the keys of a class: how class modules and other programs name what they mean.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// Any switch of the fabric. After a failure the caller frees what there is of the object.
MOX_Result mox_CreateSwitchObjectKeys(MOX_Session*, const uint8_t* targetWwn, const uint8_t switchWwn[8],
                                      MOX_Instance** out);

// The configuration of this switch. It has no keys, and comes with its values; the node name is not used.
MOX_Result mox_CreateConfigureSwitchObjectKeys(MOX_Session*, const uint8_t* targetWwn, const uint8_t nodeName[8],
                                               MOX_Instance** out);

// An FC port of this switch.
MOX_Result mox_CreatePortObjectKeys(MOX_Session*, const uint8_t switchWwn[8], const uint8_t portWwn[8],
                                    MOX_Instance** out);

} // extern "C"
#pragma GCC visibility pop
