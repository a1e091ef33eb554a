// The vendor, model and release of the switch, its slots, its certificate and FIPS mode, and its console.
#pragma once

#include <cstdint>

extern "C" {

const char* msVendorName(void); // NULL: not known, as the next
const char* msModelNum(void);
[[nodiscard]] int em_get_swmodel_name(char name[256]);
[[nodiscard]] int em_get_platform_option(int, int* option); // 1: the "E" variant of its model

struct ReleaseInfo {
    uint8_t reserved0[36];
    char version[128]; // "Tarix Version 9.2.0"
    uint8_t reserved164[860];
};
[[nodiscard]] int get_release_info(int, ReleaseInfo*);

[[nodiscard]] int fchassisGetNumSlots(void);

[[nodiscard]] int secIsCertInstalled(void);
[[nodiscard]] int secFipsModeGet(void); // not 0: FIPS mode is on

void console_printf(const char* format, ...) __attribute__((format(printf, 1, 2)));

} // extern "C"
