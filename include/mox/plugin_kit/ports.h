// FC ports of the current logical switch, and the links between switches.
#pragma once

#include <mox/session.h>

#pragma GCC visibility push(default)
extern "C" {

// Stores the WWNs of all user ports, for the caller to free.
int32_t mox_GetPortList(const MOX_Session*, uint8_t (**wwns)[8], int32_t* count);

// The master of the trunk that a port belongs to.
int32_t getMasterPortNum(int32_t port, int32_t* master);

// The highest speed of a port in Gbit/s, read from its capability words; -1 when they name none.
int32_t getPortSpeedFromCap(const uint32_t capabilities[3]);

// Appends a set of speeds to a text, such as "1,2,4,Gb/s", as far as it fits.
void portsupspeed(uint32_t speeds, char* text, uint32_t size);

// 0 when the record of an end-to-end monitor belongs to an active monitor, else -1.
int32_t isValidEE(const int32_t monitor[5]);

// The number of devices that may log in at one port, at most 255. To change it, the switch is disabled for a moment.
int32_t get_npivlimit(int32_t* limit);
int32_t set_npivlimit(uint32_t limit);

// Removes all F-ports from an N-port of an Access Gateway. On failure the message says why.
int32_t clearNFMapping(int32_t port, char* message, uint32_t size);

// ---- Links between switches

// Stores the numbers of the links (0, 1, and so on) and a text that describes them all, the topology. Both are NULL
// when there are no links.
int32_t mox_GetISLList(int32_t** list, int32_t* count, char** topology);

// Reads one link from a topology text. Returns the number of values found: 6 on success.
int32_t mox_GetISLValues(const char* topology, int32_t isl, int32_t* cost, int32_t* speed, int32_t* domain,
                         int32_t* neighbourDomain, int32_t* port, int32_t* neighbourPort);

// Reads one link from the current topology. If there is no such link, the ports are -1 and the other values 0.
int32_t mox_GetISLAttribs(int32_t isl, int32_t* cost, int32_t* speed, int32_t* domain, int32_t* neighbourDomain,
                          int32_t* port, int32_t* neighbourPort);

} // extern "C"
#pragma GCC visibility pop
