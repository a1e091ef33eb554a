// The 16-bit addresses (areas) that FC ports are bound to. 0 ok; fportAddressGetErrorMsg explains other codes.
#pragma once

#include "tarix/switch.h"

extern "C" {

// Dynamic area addressing: areas are assigned on demand, and a port can have several.
[[nodiscard]] int DAA_ENABLED(void);

[[nodiscard]] int sysconIs8BitUAM(void); // areas have 8 bits
[[nodiscard]] int fswitchFCoEVFPortsRdy(SwitchHandle);

enum AddressBits : int32_t {
    NO_ADDRESS = -1,
    ADDRESS_AREA = 0xffff,
    ADDRESS_8_BIT_MODE = 0x10000,      // when binding
    ADDRESS_BOUND_BY_USER = 0x1000000, // of a base area
    ADDRESS_IS_8_BIT = 0x10000000,     // when shown
};
enum AddressMode : int32_t { ADDRESS_MODE_8_BIT = 1, ADDRESS_MODE_9_BIT = 2, ADDRESS_MODE_BY_USER = 0x100 };
enum AddressTaken : int32_t { ADDRESS_IN_USE = -2, ADDRESS_ALREADY_BOUND = -5 };

[[nodiscard]] int fportAddressShow(SwitchHandle, int port, int* address, int* mode, int* boundByUser);

// Stores the port that already uses the address.
[[nodiscard]] int fportAddressBind(SwitchHandle, int port, int address, int mode, int* holder);

[[nodiscard]] int fportAddressUnbind(SwitchHandle, int port);
void fportAddressGetErrorMsg(SwitchHandle, int code, const char** text);

[[nodiscard]] int fportGetBaseAreaPidCount(SwitchHandle, const int* port, int* baseArea, int* count);
// Stores the number of areas in list[0], and the areas after it. `count` is the size of the list on entry and its
// length on return.
[[nodiscard]] int fportAddressMultiAreaShow(SwitchHandle, const int* port, int* list, int* count, int* mode);

struct PortAreas {
    int32_t count;
    struct {
        uint16_t area;
        uint16_t reserved;
    } areas[256];
};
[[nodiscard]] int fportGetDaaDevInfo16bList(SwitchHandle, int port, PortAreas*, int);

} // extern "C"
