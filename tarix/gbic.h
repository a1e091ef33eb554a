// Media modules of the FC ports.
#pragma once

#include <cstdint>

extern "C" {

// What a module says of itself, as read from it.
struct MediaRecord {
    uint32_t transitions; // of its state
    uint8_t highWarnings;
    uint8_t lowWarnings;
    uint8_t identification[128]; // SFF-8472 page A0h; SFF-8636 upper page 00h of QSFP modules
    int32_t temperature;
    int32_t voltage;
    int32_t current;
    int32_t txPower;
    int32_t rxPower;
};

const char* gbicName(int port); // "--" without a module; "id" when the module has to be asked
int gbicSerialId(int port, MediaRecord*); // 0: not readable
const char* gbicIdName(const MediaRecord*);

} // extern "C"
