// How other providers name switches.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// An object with the keys of a switch, any one of the fabric. After a failure the caller frees what
// there is of it.
MOX_Result mox_CreateSwitchObjectKeys(MOX_Session*, const uint8_t* targetWwn, const uint8_t switchWwn[8],
                                      MOX_Instance** out);

int32_t isSwitchEncryptionCapable(void); // 0: no switch is

} // extern "C"
#pragma GCC visibility pop
