// The blades, control processors and other units of the presets.
#include <cstdio>
#include <cstring>

#include "tarix/standin/mgmt/addresses.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/standin/used_memory.h"

namespace tarix {

namespace {

constexpr int32_t installation = 1710756000; // 18 March 2024

UnitDetails& addUnit(int objectClass, int unit, int type, const char* name, int state = EM_ON)
{
    Inventory& inventory = model().part<Inventory>();
    EmInventory& added = inventory.units[{objectClass, unit}] = usedMemory<EmInventory>();
    added.unit = unit;
    added.type = type;
    added.state = state;
    added.bladeType = 0;
    snprintf(added.model, sizeof added.model, "%s", name);
    added.removable = unit > 0;
    added.sensorGroups = 0;

    UnitDetails& details = inventory.details[{objectClass, unit}] = {};
    EmChassisUnit& record = details.record;
    markUnread(record.reserved4, record.reserved16, record.reserved21, record.reserved60, record.reserved81,
               record.reserved88);
    record.unit = unit;
    record.type = type;
    if (state == EM_VACANT)
        return details;
    record.presence = EmChassisUnit::PRESENT;
    record.headerVersion = 2;
    record.hoursAlive = 9650;
    record.hoursAwake = 1210;
    record.manufactured = {7, 2, 2024};
    record.updated = {18, 3, 2024};
    snprintf(record.partNumber, sizeof record.partNumber, "60-1000%03u-01", unsigned(type) % 1000);
    snprintf(record.serialNumber, sizeof record.serialNumber, "ZV%u24A%03u", unsigned(objectClass) % 10,
             unsigned(unit) % 1000);
    strcpy(record.vendorId, "ZORVANT");
    strcpy(record.vendorPartNumber, record.partNumber);
    strcpy(record.vendorSerialNumber, record.serialNumber);
    strcpy(record.vendorRevision, "A1");

    auto entry = usedMemory<EmHistoryEntry>();
    entry.unit = uint8_t(unit);
    entry.event = EmHistoryEntry::INSERTED;
    entry.type = uint8_t(type);
    entry.time = installation + 60 * int32_t(inventory.history.size());
    strcpy(entry.partNumber, record.partNumber);
    strcpy(entry.serialNumber, record.serialNumber);
    inventory.history.push_back(entry);
    return details;
}

// Adds a group of sensors with the given readings.
void addSensors(int objectClass, int unit, int type, std::initializer_list<int32_t> values)
{
    EmInventory& owner = model().part<Inventory>().units.at({objectClass, unit});
    owner.sensorGroup[owner.sensorGroups++] = {type, int32_t(values.size())};
    auto& sensors = model().part<Inventory>().details.at({objectClass, unit}).sensors;
    int number = 0;
    for (const int32_t value : values) {
        auto& sensor = sensors.emplace_back(usedMemory<EmSensor>());
        sensor.objectClass = objectClass;
        sensor.unit = unit;
        sensor.state = owner.state;
        sensor.type = type;
        sensor.number = ++number;
        sensor.status = EM_SENSOR_OK;
        sensor.value = value;
    }
}

} // namespace

void addBlade(int slot, int type, int bladeId, const char* name, int state)
{
    EmChassisUnit& record = addUnit(EM_CLASS_BLADE, slot, type, name, state).record;
    model().part<Inventory>().units.at({EM_CLASS_BLADE, slot}).bladeType = bladeId << 8;
    if (state == EM_VACANT)
        return;
    record.power = -245;
    record.secondPower = 120 + slot;
    addSensors(EM_CLASS_BLADE, slot, EM_TEMPERATURE, {34 + slot, 41 + slot});
    addSensors(EM_CLASS_BLADE, slot, EM_VOLTAGE, {12});
}

namespace {

void addSuppliesAndFans(int supplies, int fans, int wwnCards)
{
    constexpr int32_t intake = 2, alternatingCurrent = 4;
    for (int unit = 1; unit <= supplies; ++unit) {
        EmChassisUnit& record = addUnit(EM_CLASS_POWER_SUPPLY, unit, EM_POWER_SUPPLY, "PS").record;
        record.power = 2870;
        record.secondPower = -410;
        record.code = intake | alternatingCurrent;
    }
    for (int unit = 1; unit <= fans; ++unit) {
        EmChassisUnit& record = addUnit(EM_CLASS_FAN, unit, EM_FAN, "FAN").record;
        record.power = -300;
        record.code = intake;
        addSensors(EM_CLASS_FAN, unit, EM_FAN_SPEED, {5400 + 20 * unit});
    }
    for (int unit = 1; unit <= wwnCards; ++unit) {
        EmChassisUnit& record = addUnit(EM_CLASS_WWN_CARD, unit, EM_WWN_CARD, "WWN").record;
        record.power = -1;
        record.code = intake;
    }
}

void addProcessor(int number, int slot)
{
    ControlProcessor processor;
    processor.status.flags = 0;
    processor.status.number = number;
    processor.status.slot = slot;
    strcpy(processor.status.rebootReason, "Reboot");
    processor.address = "127.1.1." + std::to_string(slot + 1);
    model().part<HighAvailability>().processors.push_back(processor);
}

void equipFixedPort()
{
    model().part<HighAvailability>().status = HAM_ACTIVE;
    addBlade(0, EM_SW_BLADE, 178, "FIXED-64");
    addSuppliesAndFans(2, 3, 1);
    addProcessor(0, 0);
}

void equipChassis()
{
    model().part<HighAvailability>().status = HAM_ACTIVE | HAM_HEARTBEAT | HAM_SYNCHRONIZED | HAM_ENABLED |
                                              HAM_STANDBY_PRESENT | HAM_STANDBY_UP | HAM_WARM_RECOVERY | HAM_REDUNDANT |
                                              HAM_STANDBY_HEALTHY;

    addBlade(1, EM_SW_BLADE, 178, "FC32-32");
    addBlade(2, EM_SW_BLADE, 178, "FC32-32");
    addBlade(3, EM_AP_BLADE, 186, "EXT-16");
    addBlade(4, EM_SW_BLADE, 178, "FC32-32", EM_FAULTY);
    addBlade(5, EM_CORE_BLADE, 177, "CORE-8");
    addBlade(6, EM_CP_BLADE, 175, "CP");
    addBlade(7, EM_CP_BLADE, 175, "CP");
    addBlade(8, EM_CORE_BLADE, 177, "CORE-8");
    for (int slot = 9; slot <= 12; slot++)
        addBlade(slot, 0, 0, "", EM_VACANT);
    addSuppliesAndFans(4, 3, 2);
    addProcessor(0, 6);
    addProcessor(1, 7);
}

const PresetShare share(Stage::Hardware,
                        [](Preset preset) { preset == Preset::Chassis ? equipChassis() : equipFixedPort(); });

// The extension blade has two management interfaces and a gateway. Their addresses are not set.
const PresetShare addresses(Stage::Late, [](Preset preset) {
    if (preset != Preset::Chassis)
        return;
    constexpr int slot = 3;
    sockaddr_storage none{};
    none.ss_family = AF_INET;
    auto& table = model().part<ManagementAddresses>();
    for (const int interface : {0, 1})
        table.local.push_back({localId(IPADM_ETHERNET, interface, IPADM_BLADE, slot, AF_INET), none, 0,
                               IPADM_NO_ADDRESS | IPADM_NO_PREFIX});
    table.gateways.push_back({gatewayId(IPADM_BLADE, slot, AF_INET), none, IPADM_NO_ADDRESS});
});

const ClassRights rights({"Zorvant_Chassis", "Zorvant_HAstatus", "Zorvant_creditRecovery", "Zorvant_Blade",
                          "Zorvant_FRU", "Zorvant_Powersupply", "Zorvant_Fan", "Zorvant_WWNCARD", "Zorvant_History",
                          "Zorvant_Sensor"},
                         Context::Chassis, {{"securityadmin", Access::Observe}, {"zoneadmin", Access::Observe}});
const ClassRights portModules({"Zorvant_PortModule"}, Context::ChassisToChange,
                              {{"securityadmin", Access::Observe}, {"zoneadmin", Access::Observe}});

} // namespace
} // namespace tarix
