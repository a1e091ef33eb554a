// The environmental monitor's records of single units: identification, sensors, power and history.
// Unless stated otherwise, functions return 0 on success.
#pragma once

#include <cstdint>

#include "tarix/em.h"

extern "C" {

enum EmUnitType : int32_t { EM_FAN = 6, EM_POWER_SUPPLY = 7, EM_WWN_CARD = 8 }; // beside those of EmBladeType
enum EmCode : int32_t { EM_NOT_PRESENT = -101, EM_NO_SUCH_UNIT = -113 };

const char* emConvertObjType(int type); // such as "SW BLADE"; NULL for an unknown type

// ---- The identification stored in a unit. A text that fills its field has no NUL.

struct EmDate {
    uint8_t day;
    uint8_t month;
    int16_t year;
};

struct EmFruHeader {
    enum Invalid : uint8_t {
        NO_POWER = 0x01,
        NO_NUMBERS = 0x02,
        NO_MANUFACTURE = 0x04,
        NO_UPDATE = 0x08,
        NO_VENDOR = 0x10
    };

    EmDate manufactured;
    EmDate updated;
    uint8_t invalid;
    char partNumber[15];
    char serialNumber[13];
    char vendorId[11];
    char vendorPartNumber[21];
    char vendorSerialNumber[21];
    char vendorRevision[6];
};

struct EmFru {
    int32_t objectClass;
    int32_t unit;
    uint8_t reserved8[8];
    EmFruHeader header;
};

struct EmFruUsage {
    enum Invalid : uint8_t { NO_POWER_FACTOR = 0x01, NO_TIME_ALIVE = 0x08 };

    uint8_t invalid;
    uint8_t headerVersion;
    int32_t hoursAlive;
    int32_t hoursAwake;
    int32_t powerFactor;
};

[[nodiscard]] int em_obj_oid_from_type_unit(int objectClass, int unit); // the object's handle; -1: none
[[nodiscard]] int em_obj_inventory(int handle, EmInventory*);
[[nodiscard]] int em_obj_fru(int handle, EmFru*);
[[nodiscard]] int emGetfru_record(int handle, EmFruUsage*);

// Writes "ENABLED", "VACANT" or another word.
void em_get_slot_inventory_status(const EmInventory*, char* text, int size, int);

[[nodiscard]] int em_GetInventoryCount(int* count);
[[nodiscard]] int em_GetInventoryFruInfo(EmFru* out, int count);

struct EmSupplierData {
    int32_t objectClass; // set by the caller, with `unit`
    int32_t unit;
    uint8_t reserved8[12];
    char vendorPartNumber[21];
    char vendorSerialNumber[21];
    char vendorRevision[5];
    char serialNumber[13];
    uint8_t reserved80[4];
};
[[nodiscard]] int em_GetSuppData(EmSupplierData*);
[[nodiscard]] int em_GetChassisSN(char* text, int size);

// Unit -1: the chassis; 0: its part number.
[[nodiscard]] int em_GetOnePNSN(int unit, int serialNumber, char* text, int size);

// ---- The list of all units of the chassis

struct EmRange {
    int32_t first;
    int32_t end; // one past the last
};

struct EmChassisUnit {
    enum Presence : int32_t { ABSENT = 0, UNKNOWN = 1, PRESENT = 2 }; // higher numbers also mean present
    enum Code : int32_t { AIRFLOW = 0x03, INPUT = 0x7c };

    int32_t presence;
    uint8_t reserved4[4];
    int32_t unit;
    int32_t type;
    uint8_t reserved16[4];
    uint8_t headerVersion;
    uint8_t reserved21[3];
    int32_t power;       // W: produced by a power supply, else used
    int32_t secondPower; // W: used by a blade; by a power supply, as a negative number
    char partNumber[15];
    char serialNumber[13];
    uint8_t reserved60[4];
    EmDate manufactured;
    EmDate updated;
    int32_t hoursAlive;
    int32_t hoursAwake;
    uint8_t invalid; // EmFruHeader::Invalid
    uint8_t reserved81[3];
    int32_t code;
    uint8_t reserved88[9];
    char vendorId[11];
    char vendorPartNumber[21];
    char vendorSerialNumber[21];
    char vendorRevision[14];
};
[[nodiscard]] int em_GetChassisObjectCount(int* count);
[[nodiscard]] int em_GetChassisInfo(EmChassisUnit* out, const EmRange*);

[[nodiscard]] int em_GetChassisPsCount(int* count);
[[nodiscard]] int em_GetChassisFanCount(int* count);
[[nodiscard]] int em_GetChassisWWNCount(int* count);

struct EmWwnCard {
    uint32_t generation;
    uint8_t reserved4[124];
};
[[nodiscard]] int em_GetChassisWWNcards_ID(int unit, EmWwnCard*);

// ---- Readings

enum EmSensorState : int32_t {
    EM_SENSOR_UNKNOWN = 0,
    EM_SENSOR_OK = 1,
    EM_SENSOR_FAULTY = 2,
    EM_SENSOR_ABSENT = 16,
    EM_SENSOR_BELOW_MINIMUM = 33,
    EM_SENSOR_ABOVE_MAXIMUM = 34,
};
const char* sensorStateName(int state);

enum EmSensorType : int32_t { EM_TEMPERATURE = 1024, EM_FAN_SPEED = 2048, EM_VOLTAGE = 3072, EM_POWER = 4096 };

struct EmSensor {
    int32_t objectClass;
    int32_t unit;
    uint8_t reserved8[8];
    int32_t state; // of its unit
    uint8_t reserved20[4];
    int32_t type;
    int32_t number;
    int32_t status; // EmSensorState
    int32_t value;
};
[[nodiscard]] int em_obj_sensor(int handle, int groupKey, EmSensor* out, int count);

struct EmTemperature {
    static constexpr uint16_t secondBank = 176;     // the first index of the second bank
    static constexpr uint32_t noValue = 0xdeadfeed; // `celsius` of a sensor in the second bank without a reading

    int32_t id;
    int32_t state; // EmSensorState
    int32_t celsius;
    uint16_t slot;
    uint16_t index;
};
struct EmTemperatures {
    EmTemperature entries[1200];
    int32_t count;
};
[[nodiscard]] int emProcessTempSensor(EmTemperatures*); // negative on failure

struct EmSupplyStatus {
    enum State : int32_t { ABSENT = 0, FAULTY = 1, OK = 2, FAILED = 4, PREDICTS_FAILURE = 8 };

    uint8_t reserved0[4];
    int32_t state;
    int32_t unknown; // 1: the state is not known
    uint8_t reserved12[116];
};
[[nodiscard]] int em_GetOnePsHwStatus(int unit, EmSupplyStatus*);

struct EmSupplyTemperature {
    uint8_t reserved0[4];
    float celsius;
    int32_t error;
    int32_t state; // EmSensorState
    uint8_t reserved16[112];
};
[[nodiscard]] int em_Get_PSTempSensor_Supported(int* supported); // 1
[[nodiscard]] int em_GetOnePsTemp(int unit, EmSupplyTemperature*);
[[nodiscard]] int em_GetOnePsVin(int unit, float* volts); // 1.11: it cannot be measured

struct EmFanStatus {
    uint8_t reserved0[32];
    int32_t state; // EmSensorState
    uint32_t speed;
    uint8_t reserved40[88];
};
[[nodiscard]] int em_GetOneFanRpm(int unit, EmFanStatus*);

// ---- Power

[[nodiscard]] int em_obj_power_control(int handle, int on);
[[nodiscard]] int em_SlotPowerOn(int logicalSwitch, int slot);
[[nodiscard]] int em_SlotPowerOff(int logicalSwitch, int slot);
[[nodiscard]] int em_SlotOn(int logicalSwitch, int slot); // enables a blade that has power
[[nodiscard]] int em_SlotOff(int logicalSwitch, int slot);

// ---- History

struct EmHistoryEntry {
    enum Event : uint8_t { REMOVED = 1, INSERTED = 2 };

    char partNumber[15];
    char serialNumber[13];
    uint8_t unit;
    uint8_t reserved29;
    uint8_t event;
    uint8_t type;
    int32_t time;
};
constexpr int emHistoryEntries = 40; // the `kind` of em_GetGenericCount for history entries
[[nodiscard]] int em_GetGenericCount(int kind, int* count);
[[nodiscard]] int em_GetHistoryInfo(EmHistoryEntry* out, const EmRange*);

} // extern "C"
