// Zorvant_ConfigurePortLog: a boolean for each type of event, true while the port log records it.
#include <fcntl.h>
#include <sys/ioctl.h>

#include "core/kit/enumeration.h"
#include "platform/application_error.h"
#include "platform/system/descriptor.h"
#include "platform/system/paths.h"
#include "providers/switch/settings/classes.h"
#include "tarix/portlog.h"
#include "tarix/switch.h"

namespace mox {

namespace {

// Returns the port log's number for the type of events that a property stands for. It is the property's index plus one,
// except for the properties listed here.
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
};

// Reads which events are logged. A failure is an error of the object, since without data all events would seem to be
// off.
void readEventStatus(EventsGet& get)
{
    const Descriptor device(open(path(portLogDevice).c_str(), O_RDWR | O_CLOEXEC));
    if (device < 0)
        get.refuse(applicationError(-1, "portlog open failed"));
    PortLogRequest request{getMySwitch(), get.disabled, sizeof get.disabled};
    if (const int status = ioctl(device, PORTLOG_GET_EVENT_STATUS, &request))
        get.refuse(applicationError(status, "PORTLOG_GET_EVENT_STATUS failed"));
}

void getLogged(EventsGet& get)
{
    get.value(get.disabled[eventType(get.descriptor())] == 0);
}

void setLogged(PropertySet& set)
{
    if (const int status = portLogSetDisable(eventType(set.descriptor()), set.integer() == 0); status < 0)
        set.report(applicationError(status, "portLogSetDisable failed"));
}

constexpr auto rules = [] {
    std::array<PropertyRule<EventsGet>, CONFIGUREPORTLOG_INDEX_COUNT> all{};
    for (int32_t index = 0; auto& rule : all)
        rule = {index++, getLogged, setLogged};
    return all;
}();

} // namespace

MOX_Result mox_GetConfigurePortlogInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    EventsGet get(session, *instance);
    readEventStatus(get);
    return getProperties(get, rules);
}

MOX_Result mox_EnumerateConfigurePortlogInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    return enumerateOne(session, id, targetWwn, out, mox_GetConfigurePortlogInstance);
}

MOX_Result mox_SetConfigurePortlogInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance);
    return setProperties(set, rules);
}

} // namespace mox
