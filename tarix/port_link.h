// The link of an FC port, by user port number: its speed, its length, its buffers and its other end.
#pragma once

#include "tarix/switch.h"

// Further bits of PortRecord::kind.
enum PortKindBit : uint32_t {
    KIND_LOGGED_IN = 0x100, // of an F-port
    KIND_VIRTUAL = 0x400,   // of an EX-port that runs through a tunnel
};
constexpr uint32_t INTERNAL_PORT = 0x18; // either bit of PortRecord::internal

// The meaning of the codes from fportGetBaudrate. For 0 and -22 the port has no speed.
struct BaudRate {
    int32_t code;
    int32_t gigabits; // Gbit/s; 0: not established
    bool isNegotiated;
};
inline constexpr BaudRate baudRates[] = {
    {0x10, 1, false},       {0x20, 2, false},      {0x40, 4, false},       {0x80, 0, true},      {0x100, 1, true},
    {0x200, 2, true},       {0x400, 4, true},      {0x800, 10, false},     {0x1000, 8, false},   {0x2000, 8, true},
    {0x4000, 10, false},    {0x8000, 10, true},    {0x10000, 16, false},   {0x20000, 16, true},  {0x40000, 40, false},
    {0x80000, 0, false},    {0x100000, 32, false}, {0x200000, 32, true},   {0x400000, 0, false}, {0x800000, 25, false},
    {0x1000000, 64, false}, {0x2000000, 64, true}, {0x4000000, 53, false}, {0, 0, false},        {-22, 0, false},
};

extern "C" {

[[nodiscard]] int fportGetBaudrate(SwitchHandle, int port);
[[nodiscard]] int getLinkCost(int port);
uint32_t fabGetPortFlag(int port);

// The reason in the low half, its detail in the high one.
[[nodiscard]] int fportGetSegmentReason(SwitchHandle, int port);

constexpr int ASIC_WITH_FLOW_FILTERS = 24;
[[nodiscard]] int portGetAsicID(int logicalSwitch, int port);
[[nodiscard]] int switchGetPhySlotNum(int port);
[[nodiscard]] int fGetBladeID(SwitchHandle, int slot, int* bladeId); // negative on failure

// Long distances, in km.
const char* portDistance2chCode(int mode);                                                // "LE", "LD" and so on
[[nodiscard]] int fportLxDistance(SwitchHandle, int port, int* measured, int* estimated); // 0 ok
[[nodiscard]] int fportGetLongdistOption(SwitchHandle, int port, int* option);            // a DistanceValue
[[nodiscard]] int fportGetEstdBuffers(SwitchHandle, int port, int* buffers); // the requested buffers; 0 or more ok

// A negative number means unknown.
struct PortBufferUsage {
    uint8_t reserved0[8];
    int32_t allocated;
    int32_t availableOnChip;
    int32_t needed;
    int32_t reserved;
    uint8_t reserved24[8];
    int32_t averageTx;
    int32_t averageRx;
    int32_t averageTxFrameSize;
    int32_t averageRxFrameSize;
    int32_t frameSize;
    uint32_t ports[(fcPortLimit + 31) / 32]; // set by the caller: a bit for each port to measure
    uint8_t reserved280[232];
};
[[nodiscard]] int fportBufferAlloc(SwitchHandle, int port, PortBufferUsage*); // 0 ok

// The other end of an E- or N-port.
[[nodiscard]] int fgetNpPortName(SwitchHandle, int port, uint8_t wwn[8]);
[[nodiscard]] int fgetNpNodeName(SwitchHandle, int port, uint8_t wwn[8]);
constexpr int UNKNOWN_SLOT = 255;
constexpr int UNKNOWN_PORT_IN_SLOT = 65535;
[[nodiscard]] int fabGetRemSlotPort(int port, int* slot, int* portInSlot);

// The protocol, group and hash with which the two ends have authenticated. Negative on failure.
enum LinkAuthentication : int32_t { LINK_AUTH_NONE, LINK_AUTH_FCAP, LINK_AUTH_DHCHAP, LINK_AUTH_SLAP };
enum LinkHash : int32_t { FCAP_SHA1 = 1, DHCHAP_MD5 = 5, DHCHAP_SHA1 = 6, LINK_SHA256 = 7 };
[[nodiscard]] int authProtocolType(int port, int* type, int* group, int* hash);

} // extern "C"
