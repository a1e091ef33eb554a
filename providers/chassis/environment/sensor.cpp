// Zorvant_Sensor has two kinds of objects. REST clients get the table of temperatures, identified by SensorId. Others
// get all sensors of all units, identified by DeviceID.
#include <mox/chassis.h>

#include "core/kit/enumeration.h"
#include "core/kit/fill_from.h"
#include "core/kit/required.h"
#include "platform/allocated.h"
#include "platform/switch/em_objects.h"
#include "platform/switch/switch_records.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/chassis/environment/classes.h"
#include "providers/chassis/hardware.h"

using namespace mox;

namespace {

// ---- Temperatures

constexpr char noTemperatures[] = "unable to retrieve information";

struct Temperatures {
    std::span<const EmTemperature> entries() const { return filledPart(table->entries, table->count); }

    const std::unique_ptr<EmTemperatures> table = std::make_unique<EmTemperatures>();
    const int status = emProcessTempSensor(table.get());
};

struct TemperatureGet : PropertyGet {
    TemperatureGet(MOX_Session* session, MOX_Instance& instance, const EmTemperature& sensor)
        : PropertyGet(session, instance), sensor(sensor)
    {
    }

    bool measures() const { return sensor.state != EM_SENSOR_UNKNOWN && sensor.state != EM_SENSOR_ABSENT; }
    bool inSecondBank() const { return sensor.index >= EmTemperature::secondBank; }
    int64_t celsius() const // 0 if there is no reading
    {
        return inSecondBank() && static_cast<uint32_t>(sensor.celsius) == EmTemperature::noValue ? 0 : sensor.celsius;
    }

    const EmTemperature& sensor;
};

void getIndex(TemperatureGet& get)
{
    get.value(get.sensor.index - (get.inSecondBank() ? EmTemperature::secondBank : 0));
}

void getStateName(TemperatureGet& get)
{
    constexpr size_t longest = 19;
    if (const char* name = sensorStateName(get.sensor.state))
        get.value(strToLowerCase(cutText(name, longest)));
}

// Temperatures below zero are left out, since the property is unsigned.
void getCelsius(TemperatureGet& get)
{
    valueOrUnsupported(get, get.measures() && get.celsius() >= 0, get.celsius());
}

void getFahrenheit(TemperatureGet& get)
{
    valueOrUnsupported(get, get.measures(), get.celsius() == 0 ? 0 : get.celsius() * 9 / 5 + 32);
}

constexpr PropertyRule<TemperatureGet> temperatureRules[] = {
    {SENSOR_SENSORID, [](TemperatureGet& get) { get.value(get.sensor.id); }},
    {SENSOR_SLOTNUMBER, [](TemperatureGet& get) { valueOrUnsupported(get, get.sensor.slot != 0, get.sensor.slot); }},
    {SENSOR_SENSORINDEX, getIndex},
    {SENSOR_SENSORSTATE, getStateName},
    {SENSOR_SENSORTYPE, [](TemperatureGet& get) { valueOrUnsupported(get, get.measures(), "temperature"); }},
    {SENSOR_TEMPERATURE, getCelsius},
    {SENSOR_TEMPERATUREINFAHRENHEIT, getFahrenheit},
};

MOX_Result mox_printsensorInfo(MOX_Session* session, MOX_Instance& instance, const EmTemperature& sensor)
{
    TemperatureGet get(session, instance, sensor);
    return getProperties(get, temperatureRules);
}

MOX_Result readTemperature(const ObjectRequest& request)
{
    const auto id = requiredKeyInteger(request, ZORVANT_SENSOR_SENSORID_ID, "sensor id is absent");
    const Temperatures temperatures;
    if (temperatures.status < 0)
        request.refuse(monitorError(temperatures.status, noTemperatures));
    const auto entries = temperatures.entries();
    if (id < 1 || id > std::ssize(entries))
        refuseProperty(request, ZORVANT_SENSOR_SENSORID_ID, libraryError(MOX_INVALID_PARAMETER, "invalid sensor id"));
    const auto sensor = std::ranges::find(entries, id, &EmTemperature::id);
    return sensor == entries.end() ? success() : mox_printsensorInfo(request.session, request.instance, *sensor);
}

MOX_Result listTemperatures(MOX_Session* session, const MOX_ClassId* id, MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const Temperatures temperatures;
    if (temperatures.status < 0)
        return list.error(monitorError(temperatures.status, noTemperatures));
    for (const auto& sensor : temperatures.entries())
        mox_printsensorInfo(session, list.add(), sensor);
    return list.finish(IfNone::NoEntries);
}

// ---- The sensors of all units

constexpr int32_t idsPerObject = 100;

struct SensorGroup {
    int32_t key;
    int32_t sensors;
};

// Returns the groups of sensors of an object, or none if its inventory cannot be read.
std::vector<SensorGroup> groupsOf(const EmObject& object)
{
    std::vector<SensorGroup> groups;
    EmInventory inventory{};
    if (em_obj_inventory(object.handle, &inventory) != 0)
        return groups;
    for (const auto& group : filledPart(inventory.sensorGroup, inventory.sensorGroups))
        groups.push_back({group.key, std::clamp(group.sensors, 0, idsPerObject)});
    return groups;
}

// Returns the sensors of a group, or none if they cannot be read.
std::vector<EmSensor> sensorsOf(const EmObject& object, const SensorGroup& group)
{
    std::vector<EmSensor> sensors(static_cast<size_t>(group.sensors));
    if (em_obj_sensor(object.handle, group.key, sensors.data(), group.sensors) != 0)
        sensors.clear();
    return sensors;
}

std::optional<EmSensor> mox_getSensorByID(int32_t id)
{
    std::vector<EmObject> objects;
    int32_t n = id % idsPerObject;
    if (n < 1 || mox_getAllEmObjects(objects) != 0)
        return std::nullopt;
    const auto place = static_cast<size_t>(getEmObjIndex(objects, id / idsPerObject));
    if (place >= objects.size())
        return std::nullopt;
    for (const auto& group : groupsOf(objects[place])) {
        if (n > group.sensors) {
            n -= group.sensors;
            continue;
        }
        const auto sensors = sensorsOf(objects[place], group);
        return sensors.empty() ? std::nullopt : std::optional(sensors[static_cast<size_t>(n - 1)]);
    }
    return std::nullopt;
}

void getDescription(GetFrom<EmSensor>& get)
{
    const EmSensor& sensor = get.from;
    std::string place;
    if (sensor.objectClass == EM_CLASS_BLADE)
        place = format("SLOT #%d: ", sensor.unit);
    else if (sensor.objectClass == EM_CLASS_FAN)
        place = format("FAN FRU #%d: ", sensor.unit);
    get.valueAs(mox_ptype_string, format("%s%s #%d", place.c_str(), convSensorTypeToString(&sensor), sensor.number));
}

constexpr FillRule<EmSensor> sensorRules[] = {
    {SENSOR_TYPE, showField<&EmSensor::type>},
    {SENSOR_SUBTYPE, showField<&EmSensor::number>},
    {SENSOR_VALUE, showField<&EmSensor::value>},
    {SENSOR_DESCRIPTION, getDescription},
    {SENSOR_STATUS, showField<&EmSensor::status>},
    {SENSOR_FRUTYPE, showField<&EmSensor::objectClass>},
    {SENSOR_UNITNUMBER, showField<&EmSensor::unit>},
    {SENSOR_STATE, showField<&EmSensor::state>},
    {SENSOR_TYPEVALUE, [](auto& get) { get.value(convSensorTypeToString(&get.from)); }},
};

MOX_Result showSensor(const ObjectRequest& request, const EmSensor* sensor) // NULL: it cannot be read
{
    if (!sensor)
        refuseObject(request, MOX_INVALID_PARAMETER, "EM Inventory API error");
    return fillFrom(request.session, request.instance, *sensor, sensorRules);
}

MOX_Result readSensor(const ObjectRequest& request)
{
    if (!find(request.instance, ZORVANT_SENSOR_CREATIONCLASSNAME_ID))
        refuseObject(request, MOX_MISSING_KEY, "Incorrect creation class name");
    const auto id = requiredKeyInteger(request, ZORVANT_SENSOR_DEVICEID_ID, "No Device ID");
    if (id == UINT32_MAX)
        refuseProperty(request, ZORVANT_SENSOR_DEVICEID_ID, libraryError(-1, "Incorrect Device ID"));
    const auto sensor = mox_getSensorByID(static_cast<int32_t>(id));
    return showSensor(request, sensor ? &*sensor : nullptr);
}

// Lists the sensors of an object group by group. Stops before a group that would exceed the limit.
void mox_CreateSensorObjectsKeys(MOX_Session* session, ListBuilder& list, const EmObject& object, int32_t limit,
                                 Detail detail)
{
    int32_t n = 0;
    for (const auto& group : groupsOf(object)) {
        if (static_cast<int32_t>(list.size()) + group.sensors > limit)
            return;
        const auto readings = detail == Detail::Whole ? sensorsOf(object, group) : std::vector<EmSensor>();
        for (size_t i = 0; i < static_cast<size_t>(group.sensors); ++i) {
            auto& sensor = list.addBare();
            set(session, sensor, ZORVANT_SENSOR_CREATIONCLASSNAME_ID, "Zorvant_Sensor");
            set(session, sensor, ZORVANT_SENSOR_DEVICEID_ID, getSensorID(object, ++n));
            if (detail == Detail::Keys)
                continue;
            check(mox_AddPropertiesFromMetaData(session, &sensor, true));
            check(guarded([&] {
                return showSensor({session, sensor, MOX_OP_GET}, readings.empty() ? nullptr : &readings[i]);
            }));
        }
    }
}

MOX_Result listSensors(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn, MOX_InstanceList* out,
                       Detail detail)
{
    ListBuilder list(session, id, targetWwn, out);
    std::vector<EmObject> objects;
    if (mox_getAllEmObjects(objects) != 0 || objects.empty())
        return list.error(monitorError(-1, "EM API Failed"));
    const int32_t total = getNumSensors(objects);
    for (const auto& object : objects)
        if ((object.owner == -1 || object.owner == getMySwitch()) && getObjNumSensors(object) > 0)
            mox_CreateSensorObjectsKeys(session, list, object, total, detail);
    return list.finish(total == 0 ? IfNone::NullList : IfNone::NoEntries);
}

} // namespace

const char* convSensorTypeToString(const EmSensor* sensor)
{
    constexpr Word<> types[] = {
        {"UNKNOWN", 0}, {"TEMP", EM_TEMPERATURE}, {"FAN", EM_FAN_SPEED}, {"VOLT", EM_VOLTAGE}, {"RTpwr", EM_POWER}};
    return wordOfValue(types, sensor ? sensor->type : 0, "OTHER");
}

MOX_Result mox::mox_GetSensorInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    return request.isRest() ? readTemperature(request) : readSensor(request);
}

MOX_Result mox::mox_EnumerateSensorInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                MOX_InstanceList* out)
{
    return isRestSession(session) ? listTemperatures(session, id, out)
                                  : listSensors(session, id, targetWwn, out, Detail::Keys);
}

// A Get of each sensor would ask for all units every time.
MOX_Result mox::mox_EnumerateSensorInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                             MOX_InstanceList* out)
{
    return isRestSession(session) ? mox_DefaultEnumerateInstances(session, id, targetWwn, out)
                                  : listSensors(session, id, targetWwn, out, Detail::Whole);
}
