// What other families use of the FC ports.
#pragma once

#include <mox/instance.h>

#include "tarix/md.h"

#pragma GCC visibility push(default)
extern "C" {

// An object with the keys of an FC port of this switch.
MOX_Result mox_CreatePortObjectKeys(MOX_Session*, const uint8_t switchWwn[8], const uint8_t portWwn[8],
                                    MOX_Instance** out);

// How long frames wait at each port, in a record that the caller frees: the status of the monitoring
// suite. -1 when there is a record already.
int32_t getFPIState(PortLatencies** out);

} // extern "C"
#pragma GCC visibility pop
