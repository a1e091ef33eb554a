// The FICON records of the management server, big-endian.
#pragma once

#include <cstdint>

extern "C" {

// Sizes of the entries.
constexpr int MS_RNID_SIZE = 76, MS_SWITCH_RNID_SIZE = 44, MS_LIRR_SIZE = 28, MS_RLIR_SIZE = 176;

// The flags of RNID and LIRR entries.
enum MsFiconFlag : uint32_t {
    MS_CONDITIONAL = 0x1,
    MS_UNCONDITIONAL = 0x2,
    MS_N_PORT = 0x4,
    MS_NL_PORT = 0x8,
    MS_CONFIGURED_LISTENER = 0x80,
    MS_CURRENT_LISTENER = 0x100,
    MS_SECONDARY_LISTENER = 0x200,
    MS_E_PORT = 0x400,
    MS_FICON_FORMAT = 0x18000000,
};

struct MsFabricRequest {
    uint8_t reserved0[12];
    uint8_t fabricWwn[8];
    uint8_t reserved20[12];
};

// Each stores a buffer, or NULL. The buffer holds the number of groups, then for each group a word, the number of
// entries and the entries.
[[nodiscard]] int ms_getFabricAllRNID(const MsFabricRequest*, void** buffer, int* length, int* spare);
[[nodiscard]] int ms_getFabricAllSwitchRNID(const MsFabricRequest*, void** buffer, int* length);
[[nodiscard]] int ms_getFabricAllLIRR(const MsFabricRequest*, void** buffer, int* length);
[[nodiscard]] int ms_getFabricAllRLIR(const MsFabricRequest*, void** buffer, int* length);
void ms_ficon_free(void* buffer, int length, const char* caller, int line);

// The entries of one switch, for the caller to free. Their number is at byte 8; they begin at byte 12.
[[nodiscard]] int msGetAllLIRR(int* domain, void** table, int* length);

} // extern "C"
