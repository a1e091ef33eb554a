// Monitoring systems: the values that a rule can watch. A system is identified by its index in the table.
#pragma once

#include <cstdint>

extern "C" {

struct MdTimeBase {
    const char* name;
    uint32_t code; // 0 ends a list
    uint8_t reserved8[16];
};

struct MdUnit {
    const char* unit;
    const char* description;
    const char* restUnit;
};

struct MdOperand;

struct MonitoringSystem {
    enum Flag : uint32_t {
        ONE_OPERATOR = 0x1,
        NO_QUIET_TIME = 0x4,
        READ_ONLY = 0x8,
        EVENT_BASED = 0x10,
        NO_RULE_ON_RULE = 0x40,
        DEFAULT_SWITCH_ONLY = 0x80,
        HIDDEN = 0x200,
    };

    const char* name; // NULL: an empty row
    int32_t groupType;
    const MdOperand* operands; // this and the other pointers may be NULL
    uint32_t actions;
    const MdTimeBase* timeBases;
    uint8_t reserved20[4];
    uint32_t platformMask;
    uint32_t flags;
    uint32_t dataset;
    const MdUnit* unit;
    uint8_t reserved40[8];
};
constexpr int MONITORING_SYSTEMS = 252;
const MonitoringSystem* msGetMetaDataUsingEnum(int first);

[[nodiscard]] int md_is_valid_platform(uint32_t platformMask, uint32_t flags);
const char* getExtMSName(int system);                                           // NULL: none
[[nodiscard]] int md_get_valid_dataset(uint32_t dataset, int size, char* text); // "type: range"
[[nodiscard]] int dbGetError(int system);                                       // its dashboard category, or -1
[[nodiscard]] int db_get_cat_from_ext_database(int system);
const char* pelkGetdbRestMap(int category); // NULL: none

// Steps through the operands of a system. Begin with a cursor of -1. Not 0 after the last operand.
[[nodiscard]] int get_severity_opr_next(const MonitoringSystem*, int* cursor, char* operand, char* severity,
                                        char* logicalOperator, int size);

[[nodiscard]] int ms_ror_support_only_in_defsw(int system);
[[nodiscard]] int md_get_ror_timebase(int system, MdTimeBase** out); // from malloc, or NULL
uint32_t md_get_ms_ror_action_bmp(int system);
uint32_t md_get_ms_min_qt(int system);

// Names of time bases; NULL: none.
const char* mdGetRestTbName(uint32_t code);
const char* md_get_rest_name(const char* name);
const char* mdGetMdTbName(const char* restName);

} // extern "C"
