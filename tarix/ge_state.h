// State, settings and counters of the GE ports, by their user port numbers. Calls return 0, or a negative code.
#pragma once

#include "tarix/records.h"

extern "C" {

// Further bits of the GePortCapability words.
constexpr uint32_t GE_NO_IP_INTERFACES = 0x800000; // of the first word
constexpr uint32_t GE_40G = 0x1000000;             // of the second

enum GePortStatus : uint8_t { GE_ONLINE = 1, GE_OFFLINE = 2 }; // in a port's GePortRecord
const char* fgeportStateName(int gePort);

enum GeSpeed : int32_t {
    GE_SPEED_1G = 0x10,
    GE_SPEED_10G = 0x800,
    GE_SPEED_10G_FIXED = 0x4000,
    GE_SPEED_40G = 0x40000,
    GE_SPEED_25G = 0x800000,
    GE_SPEED_100G = 0x8000000,
};
[[nodiscard]] int fgeGetportSpeed(SwitchHandle, int gePort, int32_t* speed);

// These last until the next restart. portOpErrMsg explains the codes.
[[nodiscard]] int fgePortDoEnable(SwitchHandle, int gePort, int);
[[nodiscard]] int fgePortDoDisable(SwitchHandle, int gePort, int reason, int);

struct GePortConfig {
    uint32_t persistentlyDisabled;
    uint8_t reserved4[252];
};
constexpr int GE_CONFIG_PERSISTENT_DISABLE = 1;
void fgePortCfgGet(SwitchHandle, int gePort, GePortConfig*, int setting);
[[nodiscard]] int ge_portcfg_set(int gePort, int value, int setting);

// A counter of 64 bits, aligned as one of 32.
struct GeCount {
    GeCount() = default;
    constexpr GeCount(uint64_t value) : high(value >> 32), low(value) {}
    constexpr operator uint64_t() const { return uint64_t{high} << 32 | low; }

    uint32_t high;
    uint32_t low;
};

struct GeTraffic {
    GeCount frames;
    GeCount bytes;
    GeCount unicastFrames;
    GeCount multicastFrames;
    GeCount broadcastFrames;
    GeCount vlanFrames;
    uint32_t pauseFrames;
};
struct GeErrors {
    uint32_t carrierLoss;
    uint32_t collision;
    uint32_t length;
    uint32_t crc;
    uint32_t dribbling;
    uint32_t runt;
    uint32_t jabber;
    uint32_t abort;
    uint32_t overrun;
    uint32_t fifoOverflow;
};
struct GeCounters {
    GeTraffic sent;
    GeTraffic received;
    GeErrors errors;
};
struct GePortStatistics {
    uint8_t reserved0[2];
    int16_t port;
    uint8_t reserved4[4];
    uint8_t mac[8];
    GeCounters counters;
};
[[nodiscard]] int fchassisGetBulkGEPortStats(GePortStatistics* entries, int room); // the number of entries filled

} // extern "C"
