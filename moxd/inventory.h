// Describes the hardware to the library, in the records that it asks moxd for. In a process that does so itself, the
// hooks local_moxdGetAllEmObj and local_moxdGetEmChassisObject are set to these functions.
#pragma once

#include <cstdio>
#include <cstdlib>

#include "platform/allocated.h"
#include "platform/switch/em_objects.h"
#include "tarix/ipadm.h"

namespace moxd {

inline EmObject objectOf(const EmChassisUnit& unit)
{
    const EmClass objectClass = unit.type == EM_POWER_SUPPLY ? EM_CLASS_POWER_SUPPLY
                                : unit.type == EM_FAN        ? EM_CLASS_FAN
                                : unit.type == EM_WWN_CARD   ? EM_CLASS_WWN_CARD
                                                             : EM_CLASS_BLADE;
    EmObject object{};
    EmInventory inventory{};
    object.number = objectClass * 100 + unit.unit;
    object.objectClass = objectClass;
    object.owner = -1;
    object.handle = em_obj_oid_from_type_unit(objectClass, unit.unit);
    object.usable = em_obj_inventory(object.handle, &inventory) == 0;
    object.absent = inventory.state == EM_VACANT;
    for (const auto& group : mox::filledPart(inventory.sensorGroup, inventory.sensorGroups))
        object.sensors += group.sensors;
    return object;
}

// Returns their number, or a negative code.
inline int32_t countObjects()
{
    int count = 0;
    return em_GetChassisObjectCount(&count) == 0 ? count : -1;
}

inline int32_t copyObjects(EmObject** out)
{
    const int32_t count = countObjects();
    mox::Allocated<EmObject> objects(count > 0 ? static_cast<EmObject*>(calloc(count, sizeof(EmObject))) : nullptr);
    int32_t copied = 0;
    const auto copy = [&](const EmChassisUnit& unit) {
        objects.get()[copied++] = objectOf(unit);
        return false;
    };
    *out = nullptr;
    if (count > 0 && (!objects || mox::readInRanges(count, em_GetChassisInfo, copy) != 0))
        return -1;
    *out = objects.release();
    return count;
}

// Returns 0, or the code of the environmental monitor.
inline int32_t describeChassis(EmChassisObject& chassis)
{
    constexpr int32_t withSlots = 17, withoutSlots = 3; // as CIM numbers the types of packages
    if (const int status = em_get_slot_count(&chassis.modules))
        return status;
    if (em_GetEnclosureModel(sizeof chassis.model, chassis.model) != 0)
        chassis.model[0] = '\0';
    if (const int status = em_GetSwitchWWN(-1, chassis.wwn))
        return status;
    chassis.packageType = ipAdmIsSlotBased() ? withSlots : withoutSlots;
    EmFru card{}; // the first WWN card, which has the data of the chassis
    if (em_obj_fru(em_obj_oid_from_type_unit(EM_CLASS_WWN_CARD, 1), &card) == 0) {
        const auto& [day, month, year] = card.header.manufactured;
        snprintf(chassis.manufactureDate, sizeof chassis.manufactureDate, "%04d-%02d-%02d", year, month, day);
        snprintf(chassis.version, sizeof chassis.version, "%.*s", int{sizeof card.header.vendorRevision},
                 card.header.vendorRevision);
    }
    return 0;
}

inline int32_t copyChassis(EmChassisObject** out)
{
    *out = static_cast<EmChassisObject*>(calloc(1, sizeof(EmChassisObject)));
    return *out ? describeChassis(**out) : -1;
}

} // namespace moxd
