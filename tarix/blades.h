// The ports of blades, swapping two blades, and the modes of extension blades.
#pragma once

#include <cstdint>

#include "tarix/switch.h"

extern "C" {

[[nodiscard]] int fswitchPortsOnBlade(SwitchHandle, int slot); // FC ports; negative on failure
[[nodiscard]] int fbladeNumGePortsGet(int slot);               // -1 on failure

// Returns 0 or a failure, and stores the number of messages. fswitchBladeSwapGetErrorMsg reads the next message and
// lowers the number. Do not free its text.
[[nodiscard]] int fswitchPerformBladeSwap(SwitchHandle, uint32_t slot, uint32_t otherSlot, int* messages);
[[nodiscard]] int fswitchBladeSwapGetErrorMsg(SwitchHandle, int* messages, const char** text, int* code);

// These return 0 for no.
[[nodiscard]] int esm_is_extn_blade(int bladeId);
[[nodiscard]] int esm_is_extn_slot(int slot);

enum EsmAppMode : int32_t { ESM_APP_FCIP = 0, ESM_APP_HYBRID = 2 };
enum EsmVeMode : int32_t { ESM_10VE = 0, ESM_20VE = 1, ESM_VE_NOT_APPLICABLE = 2, ESM_6VE = 3, ESM_18VE = 5 };
enum EsmGeMode : int32_t { ESM_GE_NOT_APPLICABLE = 0, ESM_GE_COPPER = 1, ESM_GE_OPTICAL = 2 };

[[nodiscard]] int esm_supported_appmode(int slot, int mode);
[[nodiscard]] int esm_supported_vemode(int slot, int mode);
[[nodiscard]] int esm_supported_gemode(int slot, int mode);

struct EsmBladeConfig {
    enum Change : uint32_t { VE_MODE = 0x1, APP_MODE = 0x2, GE_MODE = 0x8 };

    int32_t slot;
    uint8_t reserved4[8];
    int32_t veMode;
    int32_t geMode;
    int32_t appMode;
    uint32_t changes; // Change bits: the modes that esm_bladecfg_modify is to set
    uint8_t reserved28[8];
};
constexpr int esmRestartNeeded = 0x20; // esm_bladecfg_modify succeeded, and the blade must restart
[[nodiscard]] int esm_bladecfg_get_mode(int application, int slot, EsmBladeConfig*);
[[nodiscard]] int esm_bladecfg_modify(int application, int slot, const EsmBladeConfig*);

struct EsmProcessorStatus {
    uint16_t slot;
    uint16_t processor;
    uint8_t reserved4[11];
    char version[64];
    uint8_t reserved79[63];
};
struct EsmHaStatus {
    uint8_t reserved0[132];
    int32_t count;
    uint8_t reserved136[4];
    EsmProcessorStatus* entries;
};
// The state of the data processors in a slot, or in all slots for -1. The caller frees the record, not the entries.
[[nodiscard]] int esm_tunnel_ha_status(int application, int slot, int, EsmHaStatus** out);

} // extern "C"
