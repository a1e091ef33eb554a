// The Ethernet library: ports that run as Ethernet interfaces.
#pragma once

#include "tarix/gbic.h"

extern "C" {

// These return 0, or a code that dce_api_err_code2str explains.
[[nodiscard]] int dce_api_get_ifndex_byname(const char* name, int* interface); // "te1/5", in either case
[[nodiscard]] int dce_api_get_sfp_info(int interface, MediaRecord*);

// Finds the slot and position of a user port. If there is no such port, the outputs do not change.
[[nodiscard]] int esm_get_slotPort(int port, int* slot, int* subslot, int* portInSlot, int);

} // extern "C"
