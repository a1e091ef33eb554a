// Clearing the configuration and the counters of the extension service. 0 ok; esm_lasterr explains other codes.
#pragma once

#include <cstdint>

extern "C" {

[[nodiscard]] int esm_model_to_blade(void); // the model of extension blade that corresponds to this switch
[[nodiscard]] int esm_blade_get_max_dps(int bladeModel);

constexpr int ESM_SLOT_APPLICATION = 2; // the application that restores slots
enum EsmClearKind : int32_t { ESM_TO_DEFAULTS = 4, ESM_CLEAR = 6 };
[[nodiscard]] int esm_config_clear(int application, int kind, int slot, int anyBlade, int);

constexpr uint32_t ESM_RESET_LAN_STATISTICS = 0x02400004;
struct EsmGlobalStatsRequest {
    uint32_t reserved0;
    uint32_t code;
    uint32_t slot;
    uint32_t processor;
};
// The reply comes from malloc, and may be NULL.
[[nodiscard]] int esm_glbl_stats_get(int application, const EsmGlobalStatsRequest*, void** reply, int* length);

[[nodiscard]] int esm_intvl_reset_req(int application); // the interval statistics of all circuits

} // extern "C"
