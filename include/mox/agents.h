// What the switch's own agents ask the library: SNMP, and the service that watches flows.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

// SNMP numbers interfaces one way and walks its tables another: by a running number within each
// type of interface. The map between the two has to be built first, and anew when ports change.
int32_t getPortDynamicmapping(void); // 0, or -1 without memory

// Each also gives the number of ports of the types 4 and 1; -1 when there is no such entry.
int32_t getSnmpPort(int32_t relative, int32_t type, int32_t* count4, int32_t* count1); // the interface index
int32_t getRelativePort(int32_t ifIndex, int32_t* count4, int32_t* count1);            // the running number

// Moves on to the next entry: 0, or -1 at the end. Start with type 0; go on with the type that came
// back plus 1.
int32_t getNextRelativePort(int32_t* relative, int32_t* type, int32_t* ifIndex);

// Percentage of the running firmware download; -2: none runs.
int32_t snmp_getFwdlStatus(void);

// Flow monitoring: 0 once it is available. Until then ports show no capabilities for it.
void mox_set_TQ_status(int32_t status);
int32_t mox_get_TQ_status(void);

} // extern "C"
#pragma GCC visibility pop
