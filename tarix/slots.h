// Maintenance of whole slots.
#pragma once

#include <cstdint>

#include "tarix/ls_mgr.h"

extern "C" {

enum SlotPowerCode : int32_t { // of em_SlotPowerOn and em_SlotPowerOff
    SLOT_TIMED_OUT = -5,
    SLOT_NOT_SUPPORTED = -101,
    SLOT_NOT_READY = -102,
    SLOT_INVALID_SWITCH = -103,
    SLOT_INVALID = -105,
    SLOT_VACANT = -106,
    SLOT_ALREADY_SO = -107,
    SLOT_NOT_OFF = -108,
    SLOT_LACKS_POWER = -110,
    SLOT_FROM_STANDBY = -112,
    SLOT_RUNS_POST = -122,
    SLOT_BUSY = -123,
    SLOT_SWITCH_SHUT_DOWN = -124,
    SLOT_LOADING = -131,
    SLOT_OLD_STANDBY = -135,
    SLOT_RUNS_POST2 = -136,
};

void slotManualPoweroffSet(int slot, int byHand);
void emUpdatePersistentBmp(int slot, int off); // sets whether the slot stays off after a restart

void restore_slot_to_portCfgDefault(int slot);

// Moves its ports to the default switch; 0 ok.
[[nodiscard]] int ls_mgr_restore_slot_to_default(int slot, MOX_LsStatus*, int, int);

void hasm_update_bid(int slot, int bladeId);

constexpr int emSlots = 42; // the kind of em_GetGenericCount that counts slots; a fixed-port switch has one

enum PciTestOutcome : int32_t {
    PCI_PASSED = 0,
    PCI_FAILED = 1,
    PCI_ON_STANDBY = 2,
    PCI_NOT_REDUNDANT = 3,
    PCI_OLD_STANDBY = 4,
    PCI_INVALID_SLOT = 5,
    PCI_VACANT_SLOT = 6,
    PCI_CP_BLADE = 8,
};
[[nodiscard]] int em_syshealth_slotpcitest(int slot, int, int, int isFirstOfRequest);

} // extern "C"
