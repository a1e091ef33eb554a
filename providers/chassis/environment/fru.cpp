// Zorvant_FRU: power supplies, fans and WWN cards, identified by the handles of the environment monitor.
#include "core/kit/enumeration.h"
#include "core/kit/required.h"
#include "platform/switch/em_objects.h"
#include "platform/text/numbers.h"
#include "providers/chassis/environment/classes.h"
#include "providers/chassis/hardware.h"
#include "providers/chassis/product_names.h"

using namespace mox;

namespace {

constexpr char noInventory[] = "Could not get EM inventory";
constexpr char invalidTag[] = "TAG is invalid";

bool is_fru(const EmObject& object)
{
    return object.objectClass >= EM_CLASS_POWER_SUPPLY && object.objectClass <= EM_CLASS_WWN_CARD && !object.absent &&
           object.usable;
}

void mox_CreateFruObjectKeys(MOX_Session* session, MOX_Instance& unit, int32_t handle)
{
    set(session, unit, ZORVANT_FRU_CREATIONCLASSNAME_ID, "Zorvant_FRU");
    set(session, unit, ZORVANT_FRU_TAG_ID, std::to_string(static_cast<uint32_t>(handle)));
}

int32_t namedHandle(const ObjectRequest& request)
{
    if (!find(request.instance, ZORVANT_FRU_CREATIONCLASSNAME_ID))
        refuseObject(request, MOX_MISSING_KEY, "CreationClassName is absent");
    const auto tag = requiredKeyText(request, ZORVANT_FRU_TAG_ID, "TAG is absent");
    const auto handle = parseNumber<uint32_t>(tag, 0, UINT32_MAX - 1);
    if (!handle)
        refuseProperty(request, ZORVANT_FRU_TAG_ID, libraryError(MOX_INVALID_PARAMETER, invalidTag));
    return static_cast<int32_t>(*handle);
}

// Returns the unit for a Set. Refuses objects that the class does not list, since they are blades, and some of these
// are control processors.
int32_t namedUnit(const ObjectRequest& request)
{
    const int32_t handle = namedHandle(request);
    std::vector<EmObject> objects;
    if (mox_getAllEmObjects(objects) != 0)
        request.refuse(monitorError(-1, noInventory));
    if (std::ranges::none_of(objects, [&](const auto& object) { return object.handle == handle && is_fru(object); }))
        refuseProperty(request, ZORVANT_FRU_TAG_ID, libraryError(MOX_INVALID_PARAMETER, invalidTag));
    return handle;
}

struct FruGet : PropertyGet {
    using PropertyGet::PropertyGet;

    EmInventory inventory{};
    EmFru fru{};
};

struct FruSet : PropertySet {
    using PropertySet::PropertySet;

    const int32_t handle = namedUnit(*this);
};

using Header = EmFruHeader;

template <auto field, Header::Invalid invalid>
void getText(FruGet& get)
{
    get.value(get.fru.header.invalid & invalid ? "" : textOfField(get.fru.header.*field));
}

template <EmDate Header::*field, Header::Invalid invalid>
void getDate(FruGet& get)
{
    const EmDate& date = get.fru.header.*field;
    get.valueAs(mox_ptype_string,
                get.fru.header.invalid & invalid ? "" : format("%d/%d/%d", date.month, date.day, date.year));
}

void getType(FruGet& get)
{
    if (const char* name = emConvertObjType(get.inventory.type))
        get.value(name);
}

void setPower(FruSet& set)
{
    if (const int status = em_obj_power_control(set.handle, set.integer() != 0))
        set.report(monitorError(status, "em_obj_power_control failed"));
}

constexpr PropertyRule<FruGet, FruSet> rules[] = {
    {FRU_PARTNUMBER, getText<&Header::partNumber, Header::NO_NUMBERS>},
    {FRU_SERIALNUMBER, getText<&Header::serialNumber, Header::NO_NUMBERS>},
    {FRU_VENDORID, getText<&Header::vendorId, Header::NO_VENDOR>},
    {FRU_VENDORPARTNUMBER, getText<&Header::vendorPartNumber, Header::NO_VENDOR>},
    {FRU_VENDORSERIALNUMBER, getText<&Header::vendorSerialNumber, Header::NO_VENDOR>},
    {FRU_ISREMOVABLE, [](FruGet& get) { get.value(get.inventory.removable != 0); }},
    {FRU_SLOTNUMBER, [](FruGet& get) { get.value(get.fru.unit); }},
    {FRU_MANUFACTUREDATE, getDate<&Header::manufactured, Header::NO_MANUFACTURE>},
    {FRU_UPDATEDATE, getDate<&Header::updated, Header::NO_UPDATE>},
    {FRU_VERSION, getText<&Header::vendorRevision, Header::NO_VENDOR>},
    {FRU_MANUFACTURER, [](FruGet& get) { get.value(brandName); }},
    {FRU_VENDOREQUIPMENTTYPE, getType},
    {FRU_POWEREDON, [](FruGet& get) { get.value(get.inventory.state == EM_ON); }, setPower},
    {FRU_OPERATIONALSTATUS, [](FruGet& get) { get.value(get.inventory.state); }},
};

} // namespace

MOX_Result mox::mox_EnumerateFRUInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                             MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    std::vector<EmObject> objects;
    if (mox_getAllEmObjects(objects) != 0 || objects.empty())
        return list.error(monitorError(-1, noInventory));
    for (const auto& object : objects)
        if (is_fru(object))
            mox_CreateFruObjectKeys(session, list.addBare(), object.handle);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_GetFRUInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    FruGet get(session, *instance);
    const int32_t handle = namedHandle(get);
    if (const int status = em_obj_inventory(handle, &get.inventory))
        get.refuse(monitorError(status, "em_obj_inventory failed"));
    if (const int status = em_obj_fru(handle, &get.fru))
        get.refuse(monitorError(status, "em_obj_fru failed"));
    return getProperties(get, rules);
}

MOX_Result mox::mox_SetFRUInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    FruSet set(session, *instance);
    return setProperties(set, rules);
}
