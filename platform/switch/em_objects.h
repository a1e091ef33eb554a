// What the switch is made of, as the daemon moxd has it from the environmental monitor: blades and
// other units with their sensors, and the chassis.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include <arpa/inet.h>

#include <mox/records.h>

#include "tarix/em.h"

using MOX_EmObject = EmObject;
using MOX_EmChassisObject = EmChassisObject;

namespace mox {

// Both give 0, or why there is no answer.
int32_t mox_getAllEmObjects(std::vector<MOX_EmObject>& out);
int32_t mox_getEmChassisObject(MOX_EmChassisObject& out);

using EmObjects = std::span<const MOX_EmObject>;

// The place of the first object with that number, or, with orAbove, that number or a higher one; the
// number of objects when there is none. With a filter only those count for which it is true.
int32_t getEmObjIndex(EmObjects, int32_t number, bool orAbove = false,
                      const std::function<bool(const MOX_EmObject&)>& filter = nullptr);

// Sensors count from 1 within their object; absent objects have none.
int32_t getObjNumSensors(const MOX_EmObject&);
int32_t getSensorID(const MOX_EmObject&, int32_t sensor);
// Those that the current logical switch sees: its own and the chassis's.
int32_t getNumSensors(EmObjects);

// ---- The messages, for both sides. Records travel in a shared segment that the asking side makes,
// whole and in their layout, with their integers in network byte order.

enum EmMessage : int32_t {
    EM_ALL_OBJECTS = 2,  // EmSegment -> int32_t: how many objects were written
    EM_OBJECT_COUNT = 3, // nothing -> int32_t
    EM_CHASSIS = 4,      // EmSegment -> int32_t: negative when there is no record
};

struct EmSegment {
    int32_t id;
    int32_t records; // that it has room for
};
static_assert(sizeof(EmSegment) == 8);

// The same change for both directions.
inline int32_t networkOrder(int32_t number)
{
    return static_cast<int32_t>(htonl(static_cast<uint32_t>(number)));
}
inline EmSegment networkOrder(const EmSegment& segment)
{
    return {networkOrder(segment.id), networkOrder(segment.records)};
}
inline MOX_EmObject networkOrder(MOX_EmObject object)
{
    for (int32_t* field : {&object.number, &object.absent, &object.usable, &object.objectClass, &object.owner,
                           &object.sensors, &object.handle})
        *field = networkOrder(*field);
    return object;
}
inline MOX_EmChassisObject networkOrder(MOX_EmChassisObject chassis)
{
    chassis.modules = networkOrder(chassis.modules);
    chassis.packageType = networkOrder(chassis.packageType);
    return chassis;
}

} // namespace mox
