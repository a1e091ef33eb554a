// Firmware versions and their upgrade.
#pragma once

#include <cstdint>

extern "C" {

struct FupApplication {
    char name[20]; // of up to 5 characters
    char primaryVersion[64];
    char secondaryVersion[80];
};

struct FupRecord {
    FupApplication applications[6];
    uint8_t reserved984[1700];
};
static_assert(sizeof(FupRecord) == 2684);

// Reads the versions of a slot. Slot 0 is a fixed-port switch, 153 the whole switch.
[[nodiscard]] int fup_retrieve(int slot, FupRecord*, int flags);

} // extern "C"
