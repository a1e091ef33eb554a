// Questions to other switches of the fabric, and its name server.
#pragma once

#include <cstdint>

#include "tarix/records.h"

extern "C" {

// A capability of another switch. The length holds the room on entry and what came on return.
// 0, -1002 when the switch has no such capability, -1000 when it cannot be reached.
int essQueryVendUniqCap(int domain, int vendor, int command, int item, void* value, int* length, int option);

int nsWwnToId(const uint8_t portWwn[8]); // 24-bit port id; -1: not logged in

// Parameters of the current logical switch.
int ffabOpSet(const FabricParameters*);
int ffabInterOpSet(const InteropParameters*);

} // extern "C"
