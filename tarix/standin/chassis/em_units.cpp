#include "tarix/em_units.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "platform/text/words.h"
#include "tarix/slots.h"
#include "tarix/standin/call.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

Inventory& inventory()
{
    return model().part<Inventory>();
}

// Runs a function that reads the details of one unit.
int read(const char* function, std::pair<int, int> place, auto answer)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    const auto found = inventory().details.find(place);
    if (found == inventory().details.end())
        return EM_NO_SUCH_UNIT;
    answer(found->second);
    return 0;
}

// Counts the units of a class; class 0 stands for all.
int countUnits(const char* function, int objectClass, int* count)
{
    const Call call(function);
    if (!call.fails)
        *count = int(std::ranges::count_if(inventory().details, [&](const auto& unit) {
            return objectClass == 0 || unit.first.first == objectClass;
        }));
    return call.code;
}

bool hasPower(std::pair<int, int> place)
{
    const auto found = inventory().units.find(place);
    return found != inventory().units.end() && found->second.state > EM_INSERTED;
}

bool liesWithin(const EmRange& range, size_t size)
{
    return range.first >= 0 && range.first <= range.end && size_t(range.end) <= size;
}

template <size_t size, size_t room>
void copyAll(const char (&from)[size], char (&to)[room])
{
    memcpy(to, from, std::min(size, room));
}

EmFru fruOf(std::pair<int, int> place, const EmChassisUnit& unit)
{
    EmFru fru{.objectClass = place.first, .unit = place.second};
    markUnread(fru.reserved8);
    fru.header.manufactured = unit.manufactured;
    fru.header.updated = unit.updated;
    fru.header.invalid = unit.invalid;
    copyAll(unit.partNumber, fru.header.partNumber);
    copyAll(unit.serialNumber, fru.header.serialNumber);
    copyAll(unit.vendorId, fru.header.vendorId);
    copyAll(unit.vendorPartNumber, fru.header.vendorPartNumber);
    copyAll(unit.vendorSerialNumber, fru.header.vendorSerialNumber);
    copyAll(unit.vendorRevision, fru.header.vendorRevision);
    return fru;
}

constexpr std::pair<int, int> firstWwnCard{EM_CLASS_WWN_CARD, 1};

} // namespace

const char* emConvertObjType(int type)
{
    constexpr mox::Word<> names[] = {
        {"CP BLADE", EM_CP_BLADE},         {"CP BLADE", EM_CP_BLADE_2},   {"SW BLADE", EM_SW_BLADE},
        {"AP BLADE", EM_AP_BLADE},         {"CORE BLADE", EM_CORE_BLADE}, {"FAN", EM_FAN},
        {"POWER SUPPLY", EM_POWER_SUPPLY}, {"WWN", EM_WWN_CARD},
    };
    return mox::wordOfValue(names, type);
}

const char* sensorStateName(int state)
{
    constexpr mox::Word<> names[] = {
        {"Ok", EM_SENSOR_OK},
        {"Faulty", EM_SENSOR_FAULTY},
        {"Absent", EM_SENSOR_ABSENT},
        {"Below minimum", EM_SENSOR_BELOW_MINIMUM},
        {"Above maximum", EM_SENSOR_ABOVE_MAXIMUM},
    };
    return mox::wordOfValue(names, state, "Unknown");
}

void em_get_slot_inventory_status(const EmInventory* blade, char* text, int size, int)
{
    constexpr mox::Word<> names[] = {
        {"VACANT", EM_VACANT}, {"INSERTED, NOT POWERED ON", EM_INSERTED}, {"ENABLED", EM_ON}, {"DISABLED", EM_DISABLED},
        {"FAULTY", EM_FAULTY},
    };
    snprintf(text, size, "%s", mox::wordOfValue(names, blade->state, "UNKNOWN"));
}

int em_obj_oid_from_type_unit(int objectClass, int unit)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return inventory().units.contains({objectClass, unit}) ? handleOf(objectClass, unit) : -1;
}

int em_obj_inventory(int handle, EmInventory* out)
{
    return read(__func__, placeOf(handle), [&](const UnitDetails&) { *out = inventory().units[placeOf(handle)]; });
}

int em_obj_fru(int handle, EmFru* out)
{
    return read(__func__, placeOf(handle),
                [&](const UnitDetails& unit) { *out = fruOf(placeOf(handle), unit.record); });
}

int emGetfru_record(int handle, EmFruUsage* out)
{
    return read(__func__, placeOf(handle), [&](const UnitDetails& unit) {
        *out = {0, unit.record.headerVersion, unit.record.hoursAlive, unit.record.hoursAwake, unit.record.power};
    });
}

int em_GetInventoryCount(int* count)
{
    return countUnits(__func__, 0, count);
}

int em_GetInventoryFruInfo(EmFru* out, int count)
{
    const Call call(__func__);
    for (const auto& [place, unit] : inventory().details)
        if (!call.fails && count-- > 0)
            *out++ = fruOf(place, unit.record);
    return call.code;
}

int em_GetSuppData(EmSupplierData* data)
{
    return read(__func__, {data->objectClass, data->unit}, [&](const UnitDetails& unit) {
        *data = usedMemory<EmSupplierData>();
        copyAll(unit.record.vendorPartNumber, data->vendorPartNumber);
        copyAll(unit.record.vendorSerialNumber, data->vendorSerialNumber);
        copyAll(unit.record.vendorRevision, data->vendorRevision);
        copyAll(unit.record.serialNumber, data->serialNumber);
    });
}

int em_GetChassisSN(char* text, int size)
{
    return read(__func__, firstWwnCard,
                [&](const UnitDetails&) { snprintf(text, size, "ZVC2411F%03d", model().chassis.model); });
}

int em_GetOnePNSN(int, int serialNumber, char* text, int size)
{
    return read(__func__, firstWwnCard, [&](const UnitDetails& card) {
        snprintf(text, size, "%s", serialNumber ? card.record.serialNumber : card.record.partNumber);
    });
}

int em_GetChassisObjectCount(int* count)
{
    return countUnits(__func__, 0, count);
}

int em_GetChassisInfo(EmChassisUnit* out, const EmRange* range)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!liesWithin(*range, inventory().details.size()))
        return EM_NO_SUCH_UNIT;
    auto unit = std::next(inventory().details.begin(), range->first);
    for (int place = range->first; place < range->end; ++place, ++unit, ++out) {
        *out = unit->second.record;
        if (!hasPower(unit->first))
            out->secondPower = 0;
    }
    return 0;
}

int em_GetChassisPsCount(int* count)
{
    return countUnits(__func__, EM_CLASS_POWER_SUPPLY, count);
}

int em_GetChassisFanCount(int* count)
{
    return countUnits(__func__, EM_CLASS_FAN, count);
}

int em_GetChassisWWNCount(int* count)
{
    return countUnits(__func__, EM_CLASS_WWN_CARD, count);
}

int em_GetChassisWWNcards_ID(int unit, EmWwnCard* card)
{
    return read(__func__, {EM_CLASS_WWN_CARD, unit}, [&](const UnitDetails&) {
        *card = usedMemory<EmWwnCard>();
        card->generation = 7;
    });
}

int em_obj_sensor(int handle, int groupKey, EmSensor* out, int count)
{
    return read(__func__, placeOf(handle), [&](const UnitDetails& unit) {
        for (EmSensor sensor : unit.sensors) {
            sensor.state = inventory().units[placeOf(handle)].state;
            if (sensor.type == groupKey && count-- > 0)
                *out++ = sensor;
        }
    });
}

int emProcessTempSensor(EmTemperatures* table)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    table->count = 0;
    for (const auto& [place, unit] : inventory().details) {
        for (const EmSensor& sensor : unit.sensors) {
            if (sensor.type != EM_TEMPERATURE || size_t(table->count) == std::size(table->entries))
                continue;
            const int32_t id = ++table->count;
            table->entries[id - 1] = {id, hasPower(place) ? sensor.status : EM_SENSOR_ABSENT, sensor.value,
                                      uint16_t(place.second), uint16_t(sensor.number - 1)};
        }
    }
    return 0;
}

int em_GetOnePsHwStatus(int unit, EmSupplyStatus* status)
{
    return read(__func__, {EM_CLASS_POWER_SUPPLY, unit}, [&](const UnitDetails& details) {
        *status = usedMemory<EmSupplyStatus>();
        status->state = hasPower({EM_CLASS_POWER_SUPPLY, unit}) ? details.supply : EmSupplyStatus::FAULTY;
        status->unknown = 0;
    });
}

int em_Get_PSTempSensor_Supported(int* supported)
{
    const Call call(__func__);
    if (!call.fails)
        *supported = 1;
    return call.code;
}

int em_GetOnePsTemp(int unit, EmSupplyTemperature* reading)
{
    return read(__func__, {EM_CLASS_POWER_SUPPLY, unit}, [&](const UnitDetails&) {
        *reading = usedMemory<EmSupplyTemperature>();
        reading->celsius = 30.5f + float(unit);
        reading->error = 0;
        reading->state = EM_SENSOR_OK;
    });
}

int em_GetOnePsVin(int unit, float* volts)
{
    return read(__func__, {EM_CLASS_POWER_SUPPLY, unit}, [&](const UnitDetails& details) { *volts = details.volts; });
}

int em_GetOneFanRpm(int unit, EmFanStatus* status)
{
    return read(__func__, {EM_CLASS_FAN, unit}, [&](const UnitDetails& fan) {
        const bool isOn = hasPower({EM_CLASS_FAN, unit}) && !fan.sensors.empty();
        *status = usedMemory<EmFanStatus>();
        status->state = fan.sensors.empty() ? EM_SENSOR_ABSENT : isOn ? fan.sensors[0].status : EM_SENSOR_BELOW_MINIMUM;
        status->speed = isOn ? uint32_t(fan.sensors[0].value) : 0;
    });
}

int em_GetGenericCount(int kind, int* count)
{
    const Call call(__func__);
    if (!call.fails)
        *count = kind == emHistoryEntries ? int(inventory().history.size())
                 : kind == emSlots        ? model().chassis.slots
                                          : 0;
    return call.code;
}

int em_GetHistoryInfo(EmHistoryEntry* out, const EmRange* range)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!liesWithin(*range, inventory().history.size()))
        return EM_NO_SUCH_UNIT;
    std::copy_n(inventory().history.begin() + range->first, range->end - range->first, out);
    return 0;
}
