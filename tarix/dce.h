// The Ethernet library: ports that run as Ethernet interfaces.
#pragma once

#include "tarix/gbic.h"

extern "C" {

// 0, or a code for dce_api_err_code2str.
[[nodiscard]] int dce_api_get_ifndex_byname(const char* name, int* interface); // "te1/5", in either case
[[nodiscard]] int dce_api_get_sfp_info(int interface, MediaRecord*);

// Where a user port is; the outputs stay as they are when there is no such port.
[[nodiscard]] int esm_get_slotPort(int port, int* slot, int* subslot, int* portInSlot, int);

} // extern "C"
