// Questions to other switches of the fabric, and its name server.
#pragma once

#include <cstdint>

#include "tarix/switch.h"

extern "C" {

// Reads a capability of another switch. `length` is the size of the buffer on entry and that of the value on return.
// Returns 0, -1002 when the switch has no such capability, or -1000 when it cannot be reached.
[[nodiscard]] int essQueryVendUniqCap(int domain, int vendor, int command, int item, void* value, int* length,
                                      int option);

[[nodiscard]] int nsWwnToId(const uint8_t portWwn[8]); // 24-bit port id; -1: not logged in

[[nodiscard]] int nsIdToWwn(uint32_t portId, uint8_t portWwn[8]); // 0 ok
// Stores the ids of the devices that are logged in at a port, for the caller to free. Returns their number.
[[nodiscard]] int nsFPnameToIds(const uint8_t switchPortWwn[8], uint32_t** portIds);

// Switches of the fabric, including this one. -1 for an unknown switch.
[[nodiscard]] int ffabGetSwitchID(SwitchHandle, const uint8_t nodeWwn[8]); // its domain
[[nodiscard]] int fabGetName(int domain, char* name, int size);
void ffabFabricName(SwitchHandle, uint8_t wwn[8]); // the WWN of the principal switch; unchanged when it is not known

// Set parameters of the current logical switch.
void ffabOpSet(const FabricParameters*);
void ffabInterOpSet(const InteropParameters*);

} // extern "C"
