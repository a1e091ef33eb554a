// Zorvant_ConfigurePortLog: a boolean for each type of event, true while the port log records it.
#include <fcntl.h>

#include "core/kit/enumeration.h"
#include "platform/log.h"
#include "platform/system/descriptor.h"
#include "platform/system/paths.h"
#include "providers/switch/settings/classes.h"
#include "tarix/portlog.h"
#include "tarix/switch.h"

namespace mox {

namespace {

// The port log's number of a property's events: one more than its index, but for these.
int32_t eventType(const MOX_PropertyDesc& descriptor)
{
    constexpr std::pair<int32_t, int32_t> displaced[] = {
        {CONFIGUREPORTLOG_RX, 9},     {CONFIGUREPORTLOG_IOCTL, 4}, {CONFIGUREPORTLOG_TX1, 6},
        {CONFIGUREPORTLOG_TX2, 7},    {CONFIGUREPORTLOG_TX3, 8},   {CONFIGUREPORTLOG_PSTATE, 38},
        {CONFIGUREPORTLOG_STATE, 15},
    };
    for (const auto& [index, type] : displaced)
        if (index == descriptor.index)
            return type;
    return descriptor.index + 1;
}

struct EventsGet : PropertyGet {
    using PropertyGet::PropertyGet;
    int32_t disabled[portLogEventLimit]{};
    bool isRead = false;
};

bool readEventStatus(EventsGet& get)
{
    const Descriptor device(open(path(portLogDevice).c_str(), O_RDWR | O_CLOEXEC));
    PortLogRequest request{getMySwitch(), get.disabled, sizeof get.disabled};
    if (device < 0)
        MOX_LOG(1, " portlog open failed\n");
    else if (portLogControl(device, PORTLOG_GET_EVENT_STATUS, &request) != 0)
        MOX_LOG(1, "ERROR portLogEventShow: PORTLOG_GET_EVENT_STATUS failed\n");
    else
        return true;
    return false;
}

// Without the device there is no value: "false" would say that nothing is logged.
void getLogged(EventsGet& get)
{
    get.isRead ? get.value(get.disabled[eventType(get.descriptor())] == 0) : get.unsupported();
}

constexpr auto rules = [] {
    std::array<PropertyRule<EventsGet>, CONFIGUREPORTLOG_ROUTING + 1> all{};
    for (int32_t index = 0; auto& rule : all)
        rule = {index++, getLogged,
                [](PropertySet& set) { portLogSetDisable(eventType(set.descriptor()), set.integer() == 0); }};
    return all;
}();

} // namespace

MOX_Result mox_GetConfigurePortlogInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    if (!session || !instance)
        return failure(MOX_INVALID_PARAMETER);
    EventsGet get(session, *instance);
    get.isRead = readEventStatus(get);
    return getProperties(get, rules);
}

MOX_Result mox_EnumerateConfigurePortlogInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    return enumerateOne(session, id, targetWwn, out, mox_GetConfigurePortlogInstance);
}

MOX_Result mox_SetConfigurePortlogInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    if (!session || !instance)
        return failure(MOX_INVALID_PARAMETER);
    PropertySet set(session, *instance);
    return setProperties(set, rules);
}

} // namespace mox
