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
    struct State {
        uint8_t reserved0[20];
        uint32_t sessionFlags; // of the session that asks; set by the caller
    };

    uint8_t reserved0[8];
    State* state; // set by initPortIterator
    uint8_t reserved12[116];
};

void initPortIterator(PortIterator*, int listing);
[[nodiscard]] int hasNext(const PortIterator*);
void getNext(PortIterator*);
[[nodiscard]] int getUserPort(const PortIterator*, int* port); // negative on failure
void cleanIterator(PortIterator*);

// Convert between user ports and slots with ports.
void fportGetSlot(SwitchHandle, int port, int* slot, int* subslot, int* portInSlot); // subslot may be NULL
[[nodiscard]] int fchassisUserPortNumber(int slot, int, int portInSlot);             // negative: no such port
[[nodiscard]] int get_max_phy_port(void); // one above the highest number of a physical port

void fgetPortName(SwitchHandle, int port, uint8_t wwn[8]);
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
constexpr int geCapabilityWords = 8; // room for all; two are known
[[nodiscard]] int fportGetGeCapBm(SwitchHandle, int gePort, uint32_t capabilities[geCapabilityWords]);

} // extern "C"
