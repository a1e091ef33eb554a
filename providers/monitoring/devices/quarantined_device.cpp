// The devices in quarantine. On an Access Gateway they come from the gateway, else from the name server.
#include "core/kit/list_values.h"
#include "platform/application_error.h"
#include "platform/log.h"
#include "platform/text/comma_lists.h"
#include "providers/monitoring/devices/classes.h"
#include "providers/monitoring/entries.h"
#include "tarix/md_devices.h"
#include "tarix/port_state.h"
#include "tarix/trunk.h"

namespace mox {
namespace {

using namespace monitoring;

struct Device : AVQDeviceRecord {
    bool ofGateway;

    bool isLocal() const { return (flags & LOCALITY) == LOCAL; }
};
using DeviceGet = GetFrom<Device>;

// Returns nothing if the devices cannot be read.
std::optional<std::vector<Device>> readDevices(bool ofGateway)
{
    std::vector<Device> devices;
    if (ofGateway) {
        const HandedArray<AgAVQDeviceRecord> records(agGetAllAVQDevice);
        if (records.count < 0)
            return std::nullopt;
        for (const auto& record : records.entries()) {
            devices.push_back({{record.portId, {}, {}, record.userPort, Device::LOCAL}, true});
            std::ranges::copy(record.portWwn, devices.back().portWwn);
        }
    } else {
        const HandedArray<AVQDeviceRecord> records(nsGetAllAVQDeviceFourTuples);
        if (records.count < 0)
            return std::nullopt;
        for (const auto& record : records.entries())
            devices.push_back({record, false});
    }
    return devices;
}

mox_obj_err_t unreadDevices()
{
    return applicationError(-1, "Failed to get the quarantined devices");
}

std::vector<std::string> quarantineDevGetZoneAliasName(const AVQDeviceRecord& device)
{
    constexpr size_t closing = 2;
    char* text = nullptr;
    const int answer = zoneAliasShow(&device, 1, &text);
    const auto line = takeText(text).value_or("");
    const size_t colon = line.find(':');
    if (answer < 0 || colon == line.npos || colon + 2 + closing >= line.size())
        return {};
    return splitList(std::string_view(line).substr(0, line.size() - closing).substr(colon + 2), " ,");
}

void getLocality(DeviceGet& get)
{
    const bool isRemote = (get.from.flags & Device::LOCALITY) == Device::REMOTE;
    const std::string place = get.from.isLocal() ? "LOCAL" : isRemote ? "REMOTE" : "";
    get.textUnlessEmpty(get.from.flags & Device::BEHIND_GATEWAY ? place + "(AG)" : place);
}

void getPortName(DeviceGet& get)
{
    get.unsupported();
    if (!get.from.isLocal())
        return;
    char name[256] = {};
    const int port = getBoundPortFromIndex(static_cast<int>(get.from.userPort), 0, 0);
    if (port < 0 || portGetName(port, name) != 0)
        get.result = failure(MD_NO_PORT_NAME);
    else
        get.value(textOfField(name));
}

void getAliases(DeviceGet& get)
{
    if (get.from.ofGateway)
        return;
    const auto aliases = quarantineDevGetZoneAliasName(get.from);
    aliases.empty() ? get.unsupported() : get.maps(entriesNamed("alias-name", aliases));
}

// If a rule fails, its result has a code of the monitoring library.
constexpr FillRule<Device> rules[] = {
    {QUARANTINEDDEVICES_PORTINDEX, [](auto& get) { get.value(get.from.userPort); }},
    {QUARANTINEDDEVICES_PORTID, [](auto& get) { get.value(portIdText(get.from.portId)); }},
    {QUARANTINEDDEVICES_PORTWWN, [](auto& get) { get.textUnlessEmpty(wwnText(get.from.portWwn)); }},
    {QUARANTINEDDEVICES_LOCALITY, getLocality},
    {QUARANTINEDDEVICES_PORTNAME, getPortName},
    {QUARANTINEDDEVICES_ZONEALIASES, getAliases},
};

std::optional<Device> mox_validateQuarantinedDevicesInstance(const ObjectRequest& request, bool ofGateway)
{
    const auto devices = readDevices(ofGateway);
    if (!devices)
        request.refuse(unreadDevices());
    if (devices->empty())
        return std::nullopt;
    const auto port =
        requiredKeyInteger(request, ZORVANT_QUARANTINEDDEVICES_PORTINDEX_ID, "Missing key property: port-index");
    const std::string text(requiredKeyText(request, ZORVANT_QUARANTINEDDEVICES_PORTID_ID,
                                           ofGateway ? "Missing key property: pid" : "Missing key property: port-id"));
    const int64_t portId = strtoll(text.c_str(), nullptr, 16);
    for (const auto& device : *devices) {
        if (device.userPort == port && device.portId == portId)
            return device;
    }
    return std::nullopt;
}

} // namespace

MOX_Result mox_GetQuarantinedDevicesInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const bool ofGateway = inAccessGatewayMode();
    const char* source = ofGateway ? "AG" : "quarantined";
    const auto device = mox_validateQuarantinedDevicesInstance(request, ofGateway);
    if (!device) {
        MOX_LOG(Info, "Validating %s data failed with err_code: %d", source, MD_NO_QUARANTINED_DEVICE);
        request.refuse(monitoringError(MD_NO_QUARANTINED_DEVICE));
    }
    if (const int32_t code = fillFrom(session, *instance, *device, rules).code) {
        MOX_LOG(Info, "Filling %s data returned with err_code: %d", source, code);
        request.refuse(monitoringError(code));
    }
    return success();
}

MOX_Result mox_EnumerateQuarantinedDevicesInstances(MOX_Session* session, const MOX_ClassId* id,
                                                    const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto devices = readDevices(inAccessGatewayMode());
    if (!devices)
        return list.error(unreadDevices(), MOX_OP_ENUMERATE_INSTANCES);
    if (devices->empty() && !isForSeveralFabrics(session))
        return list.error(monitoringError(MD_NO_QUARANTINED_DEVICE), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& device : *devices) {
        const int32_t code = fillFrom(session, list.add(), device, rules).code;
        if (code != 0 && device.ofGateway) { // a switch lists the device without the name of its port
            MOX_LOG(Info, "mox_fillAgQuarantinedDevices failed with err: %d", code);
            return list.error(monitoringError(code), MOX_OP_ENUMERATE_INSTANCES);
        }
    }
    return list.finish(IfNone::NullList);
}

} // namespace mox
