// Zorvant_ethernetstat: the counters of the Ethernet ports.
#include "platform/events.h"
#include "platform/ports/ports.h"
#include "providers/ethernet/cee/classes.h"
#include "providers/ethernet/cee/requests.h"
#include "tarix/ethernet_port.h"
#include "tarix/counter_reset.h"

namespace mox {

namespace {

constexpr const char* notEthernet = "Not an ethernet port";

// The port that the object names. If the logical switch has no such port, that is reported on the object and there is
// no value.
std::optional<EthernetPort> portOf(const ObjectRequest& request)
{
    openEventLog();
    const auto at = process_slotport_str(findText(request.instance, ZORVANT_ETHERNETSTAT_SLOTPORT_ID).value_or(""));
    const int32_t port = userPortOf(at);
    if (isUserPort(port))
        return EthernetPort{port, *at};
    addObjectError(request.session, request.instance, libraryError(MOX_INVALID_PORT, "invalid port number."));
    return std::nullopt;
}

// The properties are in the order of the platform's counters.
void fill(MOX_Property& property, const SlotPort& at, const EthernetCounters& counters)
{
    const int32_t index = property.id->index;
    static_assert(ETHERNETSTAT_TIMPAUSEPRI - ETHERNETSTAT_INGOODPKTS == std::extent_v<decltype(counters.frames)>);
    if (index == ETHERNETSTAT_SLOTPORT) {
        setText(property, slotPortText(at));
    } else if (index == ETHERNETSTAT_RESETSTATISTICS) {
        setValue(property, false);
    } else if (index == ETHERNETSTAT_TIMPAUSEPRI) {
        std::vector<MapEntry> times;
        for (const uint32_t time : counters.pauseTimes)
            times.push_back({"timpausepri", std::to_string(time)});
        setMaps(property, times);
    } else if (index >= ETHERNETSTAT_INGOODPKTS && index < ETHERNETSTAT_TIMPAUSEPRI) {
        setValue(property, counters.frames[index - ETHERNETSTAT_INGOODPKTS]);
    }
}

} // namespace

MOX_Result mox_EnumerateEthernetStatInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto ports = ethernetPorts();
    if (!ports)
        return list.error(portsNotListed());
    for (const auto& port : *ports)
        set(session, list.addBare(), ZORVANT_ETHERNETSTAT_SLOTPORT_ID, slotPortText(port.at));
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox_GetEthernetStatInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto port = portOf(request);
    if (!port)
        return failure(MOX_NO_RESOURCES, "invalid port number");
    if (!hasKind(port->number, PortRecord::ETHERNET)) {
        addObjectError(session, *instance, libraryError(MOX_INVALID_PORT, notEthernet));
        return failure(MOX_NO_RESOURCES, notEthernet);
    }
    EthernetCounters counters{};
    if (fportAdmin(switchHandle(), port->number, PORT_READ_ETHERNET_COUNTERS, &counters) != 0)
        refuseObject(request, MOX_INVALID_PORT, "Failed to get port stats");
    for (const auto& property : instance->properties)
        fill(*property, port->at, counters);
    return success();
}

MOX_Result mox_SetEthernetStatInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance);
    const auto port = portOf(set);
    if (!port)
        return success();
    if (!hasKind(port->number, PortRecord::ETHERNET))
        refuseObject(set, MOX_INVALID_PORT, notEthernet);
    set.property = find(*instance, ZORVANT_ETHERNETSTAT_RESETSTATISTICS_ID);
    if (!set.property || (!set.isRest() && set.integer() == 0))
        return success();
    if (set.isRest() && set.integer() != 1)
        set.reportInvalid("Invalid input action");
    else if (const int code = portClrStatsAudit(port->number, 0))
        set.report(serviceError(code, "Failed to reset port statistics", MOX_AREA_PLATFORM_PORT));
    return success();
}

} // namespace mox
