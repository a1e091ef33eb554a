// Media modules of the FC and GE ports.
#pragma once

#include "tarix/records.h"

extern "C" {

// The identification and readings of a module.
struct MediaRecord {
    uint8_t reserved0[4];
    uint32_t transitions; // of its state
    uint8_t highWarnings;
    uint8_t lowWarnings;
    uint8_t reserved10[6];
    uint8_t identification[128]; // SFF-8472 page A0h; SFF-8636 upper page 00h of QSFP modules
    uint8_t reserved144[12];
    int32_t temperature;
    int32_t voltage;
    int32_t current;
    int32_t txPower;
    int32_t rxPower;
};

const char* gbicName(int port);          // "--" without a module; "id" when the module has to be asked
[[nodiscard]] int gbicPresent(int port); // 0: no, as in all functions here that answer yes or no
[[nodiscard]] int gbicCopper(int port);
[[nodiscard]] int gbicDisplayable(int port);                 // the port can have a module
[[nodiscard]] int gbicSerialId(int port, MediaRecord*);      // 0: not readable
[[nodiscard]] int gbicPwrOnTime(int port);                   // hours; negative: not known
[[nodiscard]] int checkAnd_GetOui(int port, char text[256]); // the module has digital diagnostics

[[nodiscard]] int geGbicPresent(int gePort);
[[nodiscard]] int geGbicCopper(int gePort);
[[nodiscard]] int geGbicSerialId(int gePort, MediaRecord*);

// Texts for the fields of a record; NULL when there is none. They stay valid until the thread's next call.
const char* gbicIdName(const MediaRecord*); // "sw", "lw", "ld", "cu"
const char* gbicIdType(const MediaRecord*);
const char* gbicIdConnector(const MediaRecord*);
const char* gbicIdEncoding(const MediaRecord*);
const char* gbicIdMedia(const MediaRecord*); // a list with commas, as the next three
const char* gbicIdDistance(const MediaRecord*);
const char* gbicIdOptions(const MediaRecord*);
const char* gbicIdSpeed(int port, const MediaRecord*);

[[nodiscard]] int gbic_is_DWDM_Smartopt(const MediaRecord*);
[[nodiscard]] int gbic_is_DWDM_Smartopt_support_wrap(const MediaRecord*);
[[nodiscard]] int gbic_support_adv_opt(const MediaRecord*);

// The health of the modules according to the monitoring daemon, indexed by user port.
struct MediaHealthTable {
    enum State : int32_t { UNKNOWN = -1, UNMONITORED = 7 };

    int32_t count;
    int32_t state[fcPortLimit];
    int32_t diagnostics[fcPortLimit];
    uint8_t reserved14404[1980];
};
[[nodiscard]] int mdGetSfpHealth(MediaHealthTable*); // 0 ok

} // extern "C"
