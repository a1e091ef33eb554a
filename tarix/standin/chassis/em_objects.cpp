#include <cstdio>
#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/em.h"

using namespace tarix;

namespace {

EmObject objectOf(int objectClass, int unit, const EmInventory& inventory)
{
    EmObject object{};
    object.number = objectClass * 100 + unit;
    object.absent = inventory.state == EM_VACANT;
    object.usable = 1;
    object.objectClass = objectClass;
    object.owner = -1;
    for (int group = 0; group < inventory.sensorGroups; ++group)
        object.sensors += inventory.sensorGroup[group].sensors;
    object.handle = handleOf(objectClass, unit);
    return object;
}

} // namespace

int em_GetObjects(EmObject* out, int room)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    int count = 0;
    for (const auto& [place, inventory] : model().part<Inventory>().units) {
        if (count < room)
            out[count] = objectOf(place.first, place.second, inventory);
        ++count;
    }
    return count;
}

int em_GetChassisObject(EmChassisObject* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Chassis& chassis = model().chassis;
    *out = {};
    out->modules = chassis.slots;
    out->packageType = chassis.slotBased ? 17 : 3;
    snprintf(out->model, sizeof out->model, "%s", chassis.enclosure.c_str());
    snprintf(out->manufactureDate, sizeof out->manufactureDate, "2024-03-18");
    snprintf(out->version, sizeof out->version, "A1");
    memcpy(out->wwn, chassis.wwn.data(), sizeof out->wwn);
    return 0;
}
