// FC ports of the current logical switch, and the links between switches.
#pragma once

#include <mox/session.h>

#pragma GCC visibility push(default)
extern "C" {

// The WWNs of all user ports.
int32_t mox_GetPortList(const MOX_Session*, uint8_t (**wwns)[8], int32_t* count);

// The master of the trunk that a port belongs to.
int32_t getMasterPortNum(int32_t port, int32_t* master);

// The highest speed, in Gbit/s, that the capability words of a port allow; -1: none.
int32_t getPortSpeedFromCap(const uint32_t capabilities[3]);

// Adds a set of speeds to a text, as far as it has room: "1,2,4,Gb/s".
void portsupspeed(uint32_t speeds, char* text, uint32_t size);

// 0 when the words of an end-to-end monitor are those of one that counts, else -1.
int32_t isValidEE(const int32_t monitor[5]);

// How many devices may log in at one port, at most 255. A change disables the switch for a moment.
int32_t get_npivlimit(int32_t* limit);
int32_t set_npivlimit(uint32_t limit);

// Takes all F-ports of an Access Gateway away from an N-port. A failure says why.
int32_t clearNFMapping(int32_t port, char* message, uint32_t size);

// ---- Links between switches

// Their numbers, 0, 1, ..., and the topology that describes them; both NULL when there are none.
int32_t mox_GetISLList(int32_t** list, int32_t* count, char** topology);

// One link of a topology. The result is the number of values that were read: 6 when all is well.
int32_t mox_GetISLValues(const char* topology, int32_t isl, int32_t* cost, int32_t* speed, int32_t* domain,
                         int32_t* neighbourDomain, int32_t* port, int32_t* neighbourPort);

// The same from the present topology. Without such a link the ports are -1 and the rest is 0.
int32_t mox_GetISLAttribs(int32_t isl, int32_t* cost, int32_t* speed, int32_t* domain, int32_t* neighbourDomain,
                          int32_t* port, int32_t* neighbourPort);

} // extern "C"
#pragma GCC visibility pop
