// The FC and GigE ports of the chassis, by user port number.
#pragma once

#include <cstdint>

#include "tarix/switch.h"

extern "C" {

enum PortListing : int32_t { // the ports that an iterator visits
    PORTS_TYPED = 33,
    PORTS_USER = 97,
    PORTS_ALL = 225,
};

// Walks the user ports of the current logical switch.
struct PortIterator {
    int32_t listing;
    int32_t port;          // -1 before the first one
    uint32_t sessionFlags; // of the session that asks
};

[[nodiscard]] int initPortIterator(PortIterator*, int listing);
[[nodiscard]] int hasNext(const PortIterator*);
[[nodiscard]] int getNext(PortIterator*);
[[nodiscard]] int getUserPort(const PortIterator*, int* port); // negative on failure
void cleanIterator(PortIterator*);

// Convert between user ports and slots with ports. Negative when there is no such port.
[[nodiscard]] int fportGetSlot(SwitchHandle, int port, int* slot, int* subslot, int* portInSlot); // subslot may be NULL
[[nodiscard]] int fchassisUserPortNumber(int slot, int, int portInSlot);
[[nodiscard]] int get_max_phy_port(void); // one above the highest number of a physical port

[[nodiscard]] int fgetPortName(SwitchHandle, int port, uint8_t wwn[8]);
[[nodiscard]] int getPortByPWWN(const uint8_t wwn[8]); // -1: unknown

enum PortConfigBit : uint32_t { // of the first two words
    PORT_E_DISABLED = 0x800000,
    PORT_G_LOCKED = 0x20000000, // both: an N-port
    PORT_SIM = 0x400,           // of the second word
};
[[nodiscard]] int fportGetCfgBm(SwitchHandle, int port, uint32_t configuration[4]); // 0 ok
[[nodiscard]] int fportGetCapBm(SwitchHandle, int port, uint32_t capabilities[3]);  // 0 ok

[[nodiscard]] int fportLogicalPort(SwitchHandle, int port); // 0 for a physical port
[[nodiscard]] int fportLoopback(SwitchHandle, int port);    // 0: not in loopback

// GigE ports.

// Subslot may be NULL.
[[nodiscard]] int fgePortGetSlot(SwitchHandle, int gePort, int* slot, int* subslot, int* portInSlot);

enum GePortCapability : uint32_t { // of the first word
    GE_10G = 0x80,
    GE_EXTENSION = 0x20000, // carries tunnels of the extension service
};
[[nodiscard]] int fportGetGeCapBm(SwitchHandle, int gePort, uint32_t capabilities[2]);

} // extern "C"
