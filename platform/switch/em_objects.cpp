#include "platform/switch/em_objects.h"

#include <algorithm>

#include "platform/allocated.h"
#include "platform/log.h"
#include "platform/services.h"
#include "platform/system/shared_segment.h"
#include "tarix/switch.h"

int32_t (*local_moxdGetAllEmObj)(MOX_EmObject**) = nullptr;
int32_t (*local_moxdGetEmChassisObject)(MOX_EmChassisObject**) = nullptr;

namespace mox {
namespace {

// Sends a message and returns 0 when the daemon has replied. The answer is negative if the reply is not a number.
int32_t ask(EmMessage message, const SharedSegment* segment, int32_t records, int32_t seconds, int32_t& answer)
{
    const auto daemon = serviceAddress(daemonService);
    const auto request = segment ? swapOrder(EmSegment{segment->id(), records}) : EmSegment{};
    const int32_t timeLimit[2] = {seconds, 0};
    int32_t length = sizeof answer;
    const int status =
        ipcSendRcv(&daemon, message, &request, segment ? sizeof request : 0, &answer, &length, timeLimit);
    answer = length == sizeof answer ? swapOrder(answer) : -1;
    return status;
}

int32_t mox_getAllEmObjectsCount(int32_t& count)
{
    return ask(EM_OBJECT_COUNT, nullptr, 0, 20, count);
}

} // namespace

int32_t mox_getAllEmObjects(std::vector<MOX_EmObject>& out)
{
    out.clear();
    MOX_LOG(Debug, "local_moxdGetAllEmObj is %s", local_moxdGetAllEmObj ? "not NULL" : "NULL ");
    if (local_moxdGetAllEmObj) {
        MOX_EmObject* records = nullptr;
        const int32_t count = local_moxdGetAllEmObj(&records);
        const Allocated<MOX_EmObject> owner(records);
        if (records && count > 0)
            out.assign(records, records + count);
        return std::min(count, 0);
    }
    int32_t count = 0;
    if (const int32_t status = mox_getAllEmObjectsCount(count); status != 0)
        return status;
    if (count <= 0)
        return count;
    const SharedSegment segment(size_t(count) * sizeof(MOX_EmObject));
    if (!segment.data())
        return -1;
    int32_t written = 0;
    if (const int32_t status = ask(EM_ALL_OBJECTS, &segment, count, 20, written); status != 0)
        return status;
    const auto* records = reinterpret_cast<const MOX_EmObject*>(segment.data());
    for (int32_t i = 0; i < std::min(written, count); ++i)
        out.push_back(swapOrder(records[i]));
    return std::min(written, 0);
}

int32_t mox_getEmChassisObject(MOX_EmChassisObject& out)
{
    if (local_moxdGetEmChassisObject) {
        MOX_EmChassisObject* record = nullptr;
        const int32_t status = local_moxdGetEmChassisObject(&record);
        const Allocated<MOX_EmChassisObject> owner(record);
        if (status == 0 && record)
            out = *record;
        return status == 0 && !record ? -1 : status;
    }
    const SharedSegment segment(sizeof out);
    if (!segment.data())
        return -1;
    int32_t written = 0;
    if (const int32_t status = ask(EM_CHASSIS, &segment, 1, 5, written); status != 0)
        return status;
    if (written < 0)
        return written;
    out = swapOrder(*reinterpret_cast<const MOX_EmChassisObject*>(segment.data()));
    return 0;
}

int32_t getEmObjIndex(EmObjects objects, int32_t number, bool orAbove,
                      const std::function<bool(const MOX_EmObject&)>& filter)
{
    const auto found = std::find_if(objects.begin(), objects.end(), [&](const auto& object) {
        return (!filter || filter(object)) && (object.number == number || (orAbove && object.number > number));
    });
    return static_cast<int32_t>(found - objects.begin());
}

int32_t getObjNumSensors(const MOX_EmObject& object)
{
    return object.absent ? 0 : object.sensors;
}

int32_t getSensorID(const MOX_EmObject& object, int32_t sensor)
{
    return object.number * 100 + sensor;
}

int32_t getNumSensors(EmObjects objects)
{
    const int32_t here = getMySwitch();
    int32_t total = 0;
    for (const auto& object : objects)
        if (object.owner == -1 || object.owner == here)
            total += getObjNumSensors(object);
    return total;
}

} // namespace mox
