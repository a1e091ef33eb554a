// The environmental monitor: blades, other hardware units, and the stored WWNs of the chassis.
#pragma once

#include <cstdint>

extern "C" {

enum EmClass : int32_t { EM_CLASS_BLADE = 1, EM_CLASS_POWER_SUPPLY = 2, EM_CLASS_FAN = 3, EM_CLASS_WWN_CARD = 4 };

enum EmBladeType : int32_t { // 3, 4, 5, 9 and 11 carry ports
    EM_CP_BLADE = 2,
    EM_SW_BLADE = 3,
    EM_AP_BLADE = 9,
    EM_CP_BLADE_2 = 10, // another kind of control processor
    EM_CORE_BLADE = 11,
};

enum EmState : int32_t {
    EM_VACANT = 1,
    EM_INSERTED = 2,
    EM_ON = 16,
    EM_DISABLED = 32,
    EM_FAULTY = 64,
};

struct EmInventory {
    uint8_t reserved0[4];
    int32_t unit; // the slot of a blade
    uint8_t reserved8[8];
    int32_t type; // EmBladeType
    int32_t state;
    uint32_t bladeType; // the blade id in bits 8 to 23
    uint8_t reserved28[29];
    char model[43];
    uint8_t removable;
    uint8_t reserved101[39];
    int32_t sensorGroups;
    struct {
        int32_t key;
        int32_t sensors;
    } sensorGroup[8];
    uint8_t reserved208[4];
};

// A blade, or another unit that can be replaced, as the daemon moxd describes it to the library.
struct EmObject {
    int32_t number; // its sensors have the ids number * 100 + 1 and up
    int32_t absent;
    uint8_t reserved8[4];
    int32_t usable;
    int32_t objectClass; // 1 blade; 2, 3 and 4 the other units
    uint8_t reserved20[8];
    int32_t owner; // the logical switch, -1 for the whole chassis
    uint8_t reserved32[4];
    int32_t sensors;
    int32_t handle; // identifies the object in other functions of the monitor
    uint8_t reserved44[52];
};
static_assert(sizeof(EmObject) == 96);

struct EmChassisObject {
    int32_t modules; // the most it can hold
    int32_t packageType;
    uint8_t reserved8[106];
    char model[65];
    char manufactureDate[32];
    char version[58];
    uint8_t wwn[8];
    uint8_t reserved277[3];
};
static_assert(sizeof(EmChassisObject) == 280);

// EM_CLASS_BLADE: the blade in a slot; -113: no such unit.
[[nodiscard]] int em_GetOneInventory(int emClass, int unit, EmInventory*);

[[nodiscard]] int em_get_hil_led_blade_disabled(const EmInventory* blade); // 0: it is not disabled
[[nodiscard]] int em_get_slot_count(int* count);                           // 0 ok
[[nodiscard]] int em_IsTelcoModel(int* flag);
[[nodiscard]] int em_IsSupplierBrandedSwitch(int); // sold under the name of a supplier
[[nodiscard]] int em_GetEnclosureModel(uint32_t size, char* text);

// The stored WWN of a logical switch, or of the chassis for -1.
[[nodiscard]] int em_GetSwitchWWN(int logicalSwitch, uint8_t wwn[8]);
[[nodiscard]] int em_SetSwitchWWN(const uint8_t wwn[8]); // for the current logical switch; -118 or -119: not stored
[[nodiscard]] int em_CommitSwitchWWN(void);
// The offset of the WWNs reserved for one purpose (3: the chassis). -10: there are none.
[[nodiscard]] int hil_get_wwn_alloc(int use, uint32_t* offset);

} // extern "C"
