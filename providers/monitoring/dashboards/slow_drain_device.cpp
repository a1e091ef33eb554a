// Lists the devices in quarantine, and releases their ports.
#include "providers/monitoring/dashboards/classes.h"

#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "platform/ports/port_lists.h"
#include "platform/ports/ports.h"
#include "platform/switch/switch_records.h"
#include "platform/switch/wwn.h"
#include "platform/text/numbers.h"
#include "platform/text/words.h"
#include "providers/monitoring/dashboards/dashboard.h"
#include "providers/monitoring/quarantine.h"
#include "tarix/port.h"

namespace mox {
namespace {

std::vector<MapEntry> switchPortOf(const AVQDeviceRecord& device)
{
    switch (device.flags & AVQDeviceRecord::LOCALITY) {
    case AVQDeviceRecord::LOCAL:
        if (const auto [slot, port] = placeOf(static_cast<int32_t>(device.userPort)); slot >= 0)
            return {{"Slot", std::to_string(slot)}, {"PortNo", std::to_string(port)}};
        return {};
    case AVQDeviceRecord::REMOTE:
        return {{"Slot", "Remote"}, {"PortNo", std::to_string(device.userPort)}};
    default:
        return {};
    }
}

// Returns the port that the key names. Keys of remote devices are refused: they have "Remote" as the slot.
int32_t requestedPort(const ObjectRequest& request)
{
    std::optional<int32_t> slot = 0;
    std::optional<int32_t> port;
    if (const auto* key = find(request.instance, ZORVANT_SLOWDRAINDEVICE_SWITCHPORT_ID)) {
        for (const auto& entry : mapsOf(*key)) {
            if (idOfEntry(entry).empty())
                continue;
            if (matchesWord(idOfEntry(entry), "Slot", Match::Abbreviated))
                slot = parseNumber(textOfEntry(entry), 0);
            else if (matchesWord(idOfEntry(entry), "PortNo", Match::Abbreviated))
                port = parseNumber(textOfEntry(entry), 0);
        }
    }
    const int32_t userPort = slot && port ? fchassisUserPortNumber(*slot, 0, *port) : -1;
    if (userPort < 0 || !usablePort(userPort))
        refuseObject(request, MOX_INVALID_PORT, "invalid port number.");
    return userPort;
}

std::optional<mox_obj_err_t> releaseQuarantine(int32_t port)
{
    const monitoring::QuarantineSets sets;
    if (!sets.areKnown)
        return monitoringRefusal(monitoringError(MD_RELEASE_FAILED).platform.desc);
    if (!sets.isQuarantined(port))
        return libraryError(-1, "Port is not quarantined. No action needed");
    if (const int answer = sets.release(port, false); answer != MD_QUARANTINE_RELEASED)
        return monitoringRefusal(monitoringError(answer).platform.desc);
    return std::nullopt;
}

} // namespace

MOX_Result mox_EnumerateSlowDrainDeviceInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const HandedArray<AVQDeviceRecord> devices(nsGetAllAVQDeviceFourTuples);
    if (devices.count < 0)
        return list.error(platformError(devices.count,
                                        "Failed to get Slow Drain DeviceDetails - nsGetAllAVQDeviceFourTuples failed",
                                        MOX_ERROR, MOX_AREA_EXTENSION_SERVICE),
                          MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& device : devices.entries()) {
        auto& object = list.add();
        setMaps(property(session, object, ZORVANT_SLOWDRAINDEVICE_SWITCHPORT_ID), switchPortOf(device));
        setMaps(
            property(session, object, ZORVANT_SLOWDRAINDEVICE_DEVICEID_ID),
            std::array{MapEntry{"PID", std::to_string(device.portId)}, MapEntry{"DeviceWWN", wwnText(device.portWwn)}});
    }
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox_SetSlowDrainDeviceInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const int32_t port = requestedPort({session, *instance, MOX_OP_SET});
    const auto* operation = find(*instance, ZORVANT_SLOWDRAINDEVICE_OPERATION_ID);
    if (!operation)
        return success();
    if (const auto error =
            textOf(*operation) == "restore" ? releaseQuarantine(port) : libraryError(-1, "Invalid Operation"))
        addPropertyError(session, *instance, ZORVANT_SLOWDRAINDEVICE_OPERATION_ID, *error);
    return success();
}

} // namespace mox
