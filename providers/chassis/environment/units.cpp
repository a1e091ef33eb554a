// Zorvant_Powersupply, Zorvant_Fan and Zorvant_WWNCARD. They share their operations, and each has a table of rules.
#include "core/kit/enumeration.h"
#include "core/kit/required.h"
#include "platform/switch/hardware.h"
#include "platform/switch/system_module.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/chassis/environment/classes.h"
#include "providers/chassis/hardware.h"
#include "tarix/chassis_services.h"

using namespace mox;

namespace {

using Header = EmFruHeader;
constexpr char notApplicable[] = "not applicable";

struct UnitGet : PropertyGet {
    using PropertyGet::PropertyGet;

    bool lacks(Header::Invalid fields) const { return unit.invalid & fields || absent; }

    EmChassisUnit unit{};
    // These are read again before each property.
    bool absent = false;
    std::optional<EmSupplyStatus> supply;
    std::optional<float> celsius;
    std::optional<EmFanStatus> fan;
};
using Rule = PropertyRule<UnitGet>;

// ---- Properties of all units

void getUnit(UnitGet& get)
{
    get.value(get.unit.unit);
}

template <auto field>
void getNumber(UnitGet& get)
{
    const auto text = textOfField(get.unit.*field);
    if (!(get.unit.invalid & Header::NO_NUMBERS))
        valueOrUnsupported(get, !text.empty(), get.unit.type == EM_WWN_CARD ? std::string(text) : trimbuffer(text));
}

void getPower(UnitGet& get)
{
    valueOrUnsupported(get, !get.lacks(Header::NO_POWER), get.unit.power);
}

template <int32_t hours>
void getTimeAlive(UnitGet& get)
{
    valueOrUnsupported(get, !get.lacks(Header::NO_UPDATE), get.unit.hoursAlive / hours);
}

template <int32_t hours>
void getTimeAwake(UnitGet& get)
{
    valueOrUnsupported(get, !get.absent, get.unit.hoursAwake / hours);
}

void getManufactureDate(UnitGet& get)
{
    if (!get.lacks(Header::NO_MANUFACTURE))
        get.value(dayMonthYear(get.unit.manufactured));
}

void getUpdateDate(UnitGet& get)
{
    valueOrUnsupported(get, !get.lacks(Header::NO_UPDATE), dayMonthYear(get.unit.updated));
}

void getHeaderVersion(UnitGet& get)
{
    valueOrUnsupported(get, !get.lacks(Header::NO_UPDATE), get.unit.headerVersion);
}

void getAirflow(UnitGet& get)
{
    get.value(get.unit.code != 0 ? getPSFanstring(get.unit.code & EmChassisUnit::AIRFLOW, false) : notApplicable);
}

// ---- Power supplies

// Reads the present state of a power supply. One that was absent for an earlier property stays absent for the whole
// answer.
void readSupply(UnitGet& get)
{
    EmSupplyStatus status{};
    get.supply = em_GetOnePsHwStatus(get.unit.unit, &status) == 0 ? std::optional(status) : std::nullopt;
    get.absent |=
        get.supply && (status.state == EmSupplyStatus::ABSENT || status.state == EmSupplyStatus::PREDICTS_FAILURE);

    int supported = 0;
    EmSupplyTemperature reading{};
    const bool measured = !get.absent && em_Get_PSTempSensor_Supported(&supported) == 0 && supported == 1 &&
                          em_GetOnePsTemp(get.unit.unit, &reading) == 0 && reading.error == 0 &&
                          reading.state != EM_SENSOR_FAULTY;
    get.celsius = measured ? std::optional(reading.celsius) : std::nullopt;
}

void getSupplySource(UnitGet& get)
{
    valueOrUnsupported(get, get.unit.code != 0 && !get.absent,
                       getPSFanstring(get.unit.code & EmChassisUnit::INPUT, false));
}

void getSupplyState(UnitGet& get)
{
    constexpr char unknown[] = "unknown, try reseating unit";
    constexpr Word<> states[] = {
        {"absent", EmSupplyStatus::ABSENT},
        {"faulty", EmSupplyStatus::FAULTY},
        {"faulty", EmSupplyStatus::FAILED},
        {"ok", EmSupplyStatus::OK},
        {"predicting failure", EmSupplyStatus::PREDICTS_FAILURE},
    };
    if (get.supply)
        get.value(get.supply->unknown == 1 ? unknown : wordOfValue(states, get.supply->state, unknown));
}

// Reads the airflow from the maker's data, a text like "Airflow: Portside Exhaust :".
void getAirflowFromMaker(UnitGet& get)
{
    constexpr int airflowField = 2;
    const OpenModule system;
    char data[256] = "";
    int length = sizeof data;
    if (!system.opened || hilGetPsOemData(system.module, airflowField, get.unit.unit, data, &length) != 0)
        return;
    const auto text = textOfField(data);
    const size_t colon = text.find(':');
    const auto rest = colon == text.npos ? "" : text.substr(colon + 1);
    if (const auto value = rest.substr(0, rest.find(':')); !value.empty())
        get.value(trimbuffer(strToLowerCase(value)));
}

void getSupplyAirflow(UnitGet& get)
{
    constexpr int32_t modelsWithMakersData[] = {133, 148};
    if (std::ranges::count(modelsWithMakersData, sysconModel()))
        return getAirflowFromMaker(get);
    const char* text =
        get.absent || get.unit.code == 0 ? notApplicable : getPSFanstring(get.unit.code & EmChassisUnit::AIRFLOW, true);
    valueOrUnsupported(get, text != nullptr, text);
}

void getSupplyVoltage(UnitGet& get)
{
    constexpr float notMeasured = 1.11f;
    if (get.unit.code == 0 || get.absent)
        return get.unsupported();
    float volts = 0;
    get.value(em_GetOnePsVin(get.unit.unit, &volts) != 0 || volts == notMeasured ? -1.0f : volts);
}

void getSupplyUsage(UnitGet& get)
{
    valueOrUnsupported(get, get.unit.secondPower != 0 && !get.absent, -int64_t{get.unit.secondPower});
}

template <auto field>
void getSupplyVendor(UnitGet& get)
{
    const auto text = textOfField(get.unit.*field);
    if (get.lacks(Header::NO_VENDOR))
        get.unsupported();
    else if (!isBlank(text))
        get.value(text);
}

constexpr Rule supplyRules[] = {
    {POWERSUPPLY_UNITNUMBER, getUnit},
    {POWERSUPPLY_SERIALNUMBER, getNumber<&EmChassisUnit::serialNumber>},
    {POWERSUPPLY_PARTNUMBER, getNumber<&EmChassisUnit::partNumber>},
    {POWERSUPPLY_POWERCONSUMERFACTOR, getPower},
    {POWERSUPPLY_POWERSOURCE, getSupplySource},
    {POWERSUPPLY_OPERATIONALSTATE, getSupplyState},
    {POWERSUPPLY_PSDIRECTION, getSupplyAirflow},
    {POWERSUPPLY_POWERVOLTAGEINPUT, getSupplyVoltage},
    {POWERSUPPLY_TEMPERATURE,
     [](UnitGet& get) { valueOrUnsupported(get, get.celsius.has_value(), get.celsius.value_or(0)); }},
    {POWERSUPPLY_TIMEALIVE, getTimeAlive<hoursInDay>},
    {POWERSUPPLY_TIMEAWAKE, getTimeAwake<hoursInDay>},
    {POWERSUPPLY_POWERUSAGE, getSupplyUsage},
    {POWERSUPPLY_TEMPMONITORSUPPORTED,
     [](UnitGet& get) { valueOrUnsupported(get, !get.absent, get.celsius.has_value()); }},
    {POWERSUPPLY_VENDORVERSION, getSupplyVendor<&EmChassisUnit::vendorRevision>},
    {POWERSUPPLY_VENDORPARTNUMBER, getSupplyVendor<&EmChassisUnit::vendorPartNumber>},
    {POWERSUPPLY_VENDORSERIALNUMBER, getSupplyVendor<&EmChassisUnit::vendorSerialNumber>},
    {POWERSUPPLY_VENDORID, getSupplyVendor<&EmChassisUnit::vendorId>},
    {POWERSUPPLY_MANUFACTUREDATE, getManufactureDate},
    {POWERSUPPLY_HEADERUPDATEDATE, getUpdateDate},
    {POWERSUPPLY_HEADERVERSION, getHeaderVersion},
};

// ---- Fans

void readFan(UnitGet& get)
{
    EmFanStatus status{};
    get.fan = em_GetOneFanRpm(get.unit.unit, &status) == 0 ? std::optional(status) : std::nullopt;
    get.absent = status.state == EM_SENSOR_ABSENT;
}

void getFanState(UnitGet& get)
{
    const char* name = get.fan ? sensorStateName(get.fan->state) : nullptr;
    valueOrUnsupported(get, name != nullptr, strToLowerCase(name ? name : ""));
}

void getFanSpeed(UnitGet& get)
{
    constexpr int32_t withoutSpeed[] = {EM_SENSOR_UNKNOWN, EM_SENSOR_FAULTY, EM_SENSOR_ABSENT, EM_SENSOR_BELOW_MINIMUM,
                                        EM_SENSOR_ABOVE_MAXIMUM};
    const auto fan = get.fan.value_or(EmFanStatus{});
    valueOrUnsupported(get, !std::ranges::count(withoutSpeed, fan.state), fan.speed);
}

template <auto field>
void getFanVendor(UnitGet& get)
{
    const auto text = textOfField(get.unit.*field);
    valueOrUnsupported(get, !get.lacks(Header::NO_VENDOR) && !isBlank(text), text);
}

constexpr Rule fanRules[] = {
    {FAN_UNITNUMBER, getUnit},
    {FAN_SERIALNUMBER, getNumber<&EmChassisUnit::serialNumber>},
    {FAN_PARTNUMBER, getNumber<&EmChassisUnit::partNumber>},
    {FAN_POWERCONSUMERFACTOR, getPower},
    {FAN_OPERATIONALSTATE, getFanState},
    {FAN_FANDIRECTION, getAirflow},
    {FAN_FANSPEED, getFanSpeed},
    {FAN_TIMEALIVE, getTimeAlive<hoursInDay>},
    {FAN_TIMEAWAKE, getTimeAwake<hoursInDay>},
    {FAN_VENDORVERSION, getFanVendor<&EmChassisUnit::vendorRevision>},
    {FAN_VENDORPARTNUMBER, getFanVendor<&EmChassisUnit::vendorPartNumber>},
    {FAN_VENDORSERIALNUMBER, getFanVendor<&EmChassisUnit::vendorSerialNumber>},
    {FAN_VENDORID, getFanVendor<&EmChassisUnit::vendorId>},
    {FAN_MANUFACTUREDATE, getManufactureDate},
    {FAN_HEADERUPDATEDATE, getUpdateDate},
    {FAN_HEADERVERSION, getHeaderVersion},
};

// ---- WWN cards

void getCardGeneration(UnitGet& get)
{
    constexpr uint32_t withoutNumber = 6; // cards of this generation do not report it
    if (!isSlotBased())
        return get.unsupported();
    EmWwnCard card{};
    if (em_GetChassisWWNcards_ID(get.unit.unit, &card) != 0)
        card.generation = get.unit.presence >= EmChassisUnit::PRESENT ? withoutNumber : 0;
    get.value(card.generation);
}

template <auto field>
void getCardVendor(UnitGet& get)
{
    if (const auto text = textOfField(get.unit.*field); !get.lacks(Header::NO_VENDOR) && !beginsBlank(text))
        get.value(text);
}

template <void (*rule)(UnitGet&)>
void ifUpdated(UnitGet& get)
{
    if (!get.lacks(Header::NO_UPDATE))
        rule(get);
}

void getCardState(UnitGet& get)
{
    constexpr Word<> states[] = {{"absent", EmChassisUnit::ABSENT}, {"unknown", EmChassisUnit::UNKNOWN}};
    get.value(wordOfValue(states, get.unit.presence, "ok"));
}

constexpr Rule cardRules[] = {
    {WWNCARD_UNITNUMBER, getUnit},
    {WWNCARD_SERIALNUMBER, getNumber<&EmChassisUnit::serialNumber>},
    {WWNCARD_PARTNUMBER, getNumber<&EmChassisUnit::partNumber>},
    {WWNCARD_GENERATIONNUMBER, getCardGeneration},
    {WWNCARD_VENDORVERSION, getCardVendor<&EmChassisUnit::vendorRevision>},
    {WWNCARD_VENDORPARTNUMBER, getCardVendor<&EmChassisUnit::vendorPartNumber>},
    {WWNCARD_VENDORSERIALNUMBER, getCardVendor<&EmChassisUnit::vendorSerialNumber>},
    {WWNCARD_VENDORID, getCardVendor<&EmChassisUnit::vendorId>},
    {WWNCARD_SYSTEMAIRFLOWDIRECTION, getAirflow},
    {WWNCARD_POWERUSAGE, getPower},
    {WWNCARD_TIMEALIVEINHOURS, getTimeAlive<1>},
    {WWNCARD_TIMEAWAKEINHOURS, getTimeAwake<1>},
    {WWNCARD_MANUFACTUREDATE, getManufactureDate},
    {WWNCARD_HEADERUPDATEDATE, ifUpdated<getUpdateDate>},
    {WWNCARD_HEADERVERSION, ifUpdated<getHeaderVersion>},
    {WWNCARD_OPERATIONALSTATE, getCardState},
};

// ---- Operations

struct UnitKind {
    const MOX_PropertyDesc& key;
    EmUnitType type;
    int (*count)(int*);
    void (*readStatus)(UnitGet&);
    std::span<const Rule> rules;
    const char* uncounted;
    const char* missingKey;
    const char* invalidKey;
};

const UnitKind supplies{ZORVANT_POWERSUPPLY_UNITNUMBER_ID,
                        EM_POWER_SUPPLY,
                        em_GetChassisPsCount,
                        readSupply,
                        supplyRules,
                        "cannot get total powersupply count",
                        "missing key property: powersupply unit number",
                        "invalid powersupply unit number"};
const UnitKind fans{ZORVANT_FAN_UNITNUMBER_ID,
                    EM_FAN,
                    em_GetChassisFanCount,
                    readFan,
                    fanRules,
                    "cannot get total fan count",
                    "missing key property: fan unit number",
                    "invalid fan unit number"};
const UnitKind cards{ZORVANT_WWNCARD_UNITNUMBER_ID,
                     EM_WWN_CARD,
                     em_GetChassisWWNCount,
                     [](UnitGet&) {},
                     cardRules,
                     "cannot get total wwn count",
                     "missing key property: wwn unit number",
                     "invalid wwn card unit number"};

MOX_Result listUnits(const UnitKind& kind, MOX_Session* session, const MOX_ClassId* id, MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    int count = 0;
    if (const int status = kind.count(&count))
        return list.error(monitorError(status, kind.uncounted));
    for (int32_t unit = 1; unit <= count; ++unit)
        set(session, list.addBare(), kind.key, unit);
    return list.finish(IfNone::NoEntries);
}

MOX_Result readUnit(const UnitKind& kind, MOX_Session* session, MOX_Instance* instance)
{
    UnitGet get(session, *instance);
    const auto number = requiredKeyInteger(get, kind.key, kind.missingKey);
    const auto unreadable = monitorError(-1, "unable to retrieve information");
    int count = 0;
    if (kind.count(&count) != 0)
        get.refuse(unreadable);
    if (number < 1 || number > count)
        refuseProperty(get, kind.key, libraryError(MOX_INVALID_PARAMETER, kind.invalidKey));

    std::optional<EmChassisUnit> unit;
    if (findChassisUnit(unit, [&](const EmChassisUnit& one) { return one.type == kind.type && one.unit == number; }) !=
        0)
        get.refuse(unreadable);
    if (!unit) // a unit can be pulled after it was counted
        return success();
    get.unit = *unit;
    for (const auto& property : instance->properties) {
        get.property = property.get();
        kind.readStatus(get);
        if (const auto rule = std::ranges::find(kind.rules, get.descriptor().index, &Rule::index);
            rule != kind.rules.end())
            rule->get(get);
    }
    return success();
}

} // namespace

MOX_Result mox::mox_EnumeratePSInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                            MOX_InstanceList* out)
{
    return listUnits(supplies, session, id, out);
}

MOX_Result mox::mox_GetPSInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return readUnit(supplies, session, instance);
}

MOX_Result mox::mox_EnumerateFANInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                             MOX_InstanceList* out)
{
    return listUnits(fans, session, id, out);
}

MOX_Result mox::mox_GetFANInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return readUnit(fans, session, instance);
}

MOX_Result mox::mox_EnumerateWWNInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                             MOX_InstanceList* out)
{
    return listUnits(cards, session, id, out);
}

MOX_Result mox::mox_GetWWNInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return readUnit(cards, session, instance);
}
