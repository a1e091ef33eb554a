// High availability: the two control processors.
#pragma once

#include <cstdint>

extern "C" {

enum HamStatus : int32_t { // bits of getHAMStat
    HAM_ACTIVE = 0x1,
    HAM_HEARTBEAT = 0x2,
    HAM_SYNCHRONIZED = 0x4,
    HAM_ENABLED = 0x40,
    HAM_STANDBY_PRESENT = 0x80,
    HAM_STANDBY_UP = 0x400,
    HAM_WARM_RECOVERY = 0x200000,
    HAM_REDUNDANT = 0x2000000, // there are two control processors
    HAM_STANDBY_HEALTHY = 0x8000000,
};

struct CpStatus {
    uint8_t reserved0[8];
    int32_t flags; // 0x82: a firmware download is running
    int32_t number;
    int32_t slot;
    uint8_t reserved20[256];
    char rebootReason[31];
    uint8_t reserved307[717];
};

[[nodiscard]] int getHAMStat(void);           // negative on failure
[[nodiscard]] int ham_get_state(void);        // the same bits
[[nodiscard]] int getActiveStatus(CpStatus*); // 0, or 1 while a firmware download runs elsewhere
[[nodiscard]] int getStandbyStatus(CpStatus*);

// Locks held by a transaction, which is given by its number. 0: granted.
[[nodiscard]] int ha_lock(int transaction, int flags, const char* caller);
[[nodiscard]] int ha_unlock(int transaction);
[[nodiscard]] int ha_restart_lock(int transaction, int flags, const char* caller); // before a component restarts

[[nodiscard]] int getThisCPNum(void); // negative when unknown, as all below
[[nodiscard]] int getThisCPSlot(void);
[[nodiscard]] int getPeerCPNum(void);
[[nodiscard]] int getPeerCPSlot(void);

// Writes the IPv4 address of the other control processor inside the chassis. 0 on success.
constexpr int peerAddressSize = 64;
[[nodiscard]] int get_peer_ip_str(char text[peerAddressSize]);

} // extern "C"
