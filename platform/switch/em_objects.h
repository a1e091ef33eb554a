// The units of the switch (blades and others with their sensors) and its chassis. The daemon moxd gets them from the
// environmental monitor.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include <mox/records.h>

#include "platform/big_endian.h"
#include "tarix/em_units.h"

using MOX_EmObject = EmObject;
using MOX_EmChassisObject = EmChassisObject;

namespace mox {

// These return 0, or why there is no answer.
int32_t mox_getAllEmObjects(std::vector<MOX_EmObject>& out);
int32_t mox_getEmChassisObject(MOX_EmChassisObject& out);

using EmObjects = std::span<const MOX_EmObject>;

// Returns the position of the first object with this number, or, with orAbove, with this or a higher one. Returns the
// number of objects when there is none. With a filter, only objects that pass it count.
int32_t getEmObjIndex(EmObjects, int32_t number, bool orAbove = false,
                      const std::function<bool(const MOX_EmObject&)>& filter = nullptr);

// The sensors of an object are numbered from 1. Absent objects have none.
int32_t getObjNumSensors(const MOX_EmObject&);
int32_t getSensorID(const MOX_EmObject&, int32_t sensor);
// Counts the sensors that the current logical switch sees: its own and those of the chassis.
int32_t getNumSensors(EmObjects);

// Reads a list of the environment monitor, ten records at a time, until `visit` returns true. Returns 0, or the
// monitor's code.
template <typename Record>
int readInRanges(int count, int (*read)(Record*, const EmRange*), auto&& visit)
{
    constexpr int rangeSize = 10;
    for (int first = 0; first < count; first += rangeSize) {
        Record records[rangeSize] = {};
        const EmRange range{first, first + std::min(rangeSize, count - first)};
        if (const int status = read(records, &range))
            return status;
        if (std::any_of(records, records + (range.end - first), visit))
            break;
    }
    return 0;
}

// ---- Messages between the library and the daemon. The asking side makes a shared segment for the records, which have
// their layout in memory but integers in network byte order.

enum EmMessage : int32_t {
    EM_ALL_OBJECTS = 2,  // EmSegment -> int32_t: how many objects were written
    EM_OBJECT_COUNT = 3, // nothing -> int32_t
    EM_CHASSIS = 4,      // EmSegment -> int32_t: negative when there is no record
};

struct EmSegment {
    int32_t id;
    int32_t records; // for which there is room
};
static_assert(sizeof(EmSegment) == 8);

inline EmSegment swapOrder(const EmSegment& segment)
{
    return {swapOrder(segment.id), swapOrder(segment.records)};
}
inline MOX_EmObject swapOrder(MOX_EmObject object)
{
    for (int32_t* field : {&object.number, &object.absent, &object.usable, &object.objectClass, &object.owner,
                           &object.sensors, &object.handle})
        *field = swapOrder(*field);
    return object;
}
inline MOX_EmChassisObject swapOrder(MOX_EmChassisObject chassis)
{
    chassis.modules = swapOrder(chassis.modules);
    chassis.packageType = swapOrder(chassis.packageType);
    return chassis;
}

} // namespace mox
