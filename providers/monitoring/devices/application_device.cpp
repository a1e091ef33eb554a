// The applications that devices have registered with the fabric, selected by up to two query parameters.
#include "core/kit/query.h"
#include "platform/application_error.h"
#include "platform/text/numbers.h"
#include "providers/monitoring/devices/classes.h"
#include "providers/monitoring/entries.h"
#include "tarix/appsrv_devices.h"

namespace mox {
namespace {

using namespace monitoring;
using Device = AppServerDevice;

template <auto convert>
void getEntity(GetFrom<Device>& get)
{
    char text[2048] = {};
    get.value(convert(&get.from.entity, text, sizeof text) < 1 ? "" : textOfField(text));
}

constexpr FillRule<Device> rules[] = {
    {APPLICATIONSERVERDEVICE_N_PORT_ID, [](auto& get) { get.value(portIdText(get.from.portId)); }},
    {APPLICATIONSERVERDEVICE_APPLICATION_ID, [](auto& get) { get.value(get.from.applicationId); }},
    {APPLICATIONSERVERDEVICE_ENTITY_ID_HEX, getEntity<appSrvrConvertEntityIDtoHexString>},
    {APPLICATIONSERVERDEVICE_ENTITY_ID_ASCII, getEntity<appSrvrConvertEntityIDtoAsciiString>},
    {APPLICATIONSERVERDEVICE_ENTITY_NAME, getText<&Device::entityName>},
    {APPLICATIONSERVERDEVICE_HOST_IDENTIFIER, getText<&Device::hostIdentifier>},
    {APPLICATIONSERVERDEVICE_SYMBOLIC_DATA, getText<&Device::symbolicData>},
};

struct Selection {
    std::optional<AppEntityId> entity;
    std::optional<uint32_t> applicationId;
    std::optional<uint32_t> portId;
};

using Refusal = std::optional<mox_obj_err_t>;

Refusal badCombination()
{
    return libraryError(MOX_QUERY_NOT_SUPPORTED, "Query combination not supported");
}

// Adds a query parameter to the selection. A port can be combined with an entity or an application, but not these two
// with each other.
Refusal narrow(Selection& selection, const QueryParameter& parameter)
{
    const auto& [name, value] = parameter;
    const bool isOpen = !selection.entity && !selection.applicationId;
    if (name.starts_with("entity-id-ascii") && isOpen) {
        if (value.size() > sizeof AppEntityId::bytes)
            return libraryError(MOX_INVALID_PARAMETER, "Invalid entity-id-ascii property");
        selection.entity = {static_cast<uint8_t>(value.size()), {}};
        std::ranges::copy(value, selection.entity->bytes);
    } else if (name.starts_with("application-id") && isOpen) {
        selection.applicationId = parseNumber<uint32_t>(value.empty() ? "0" : value);
        if (!selection.applicationId)
            return libraryError(MOX_INVALID_PARAMETER, "Invalid application-id property");
    } else if (name.starts_with("n-port-id") && !selection.portId) {
        selection.portId = parseHex(value, HexPrefix::Required);
        if (!selection.portId || value.size() != strlen("0x010200"))
            return libraryError(MOX_INVALID_PARAMETER, "Invalid n-port-id property");
    } else {
        return badCombination();
    }
    return std::nullopt;
}

Refusal readQuery(const MOX_Session& session, Selection& selection)
{
    if (session.queryCount < 0)
        return libraryError(MOX_QUERY_NOT_SUPPORTED, "Unsupported query parameter");
    if (session.queryCount > 2)
        return badCombination();
    for (const auto& parameter : queryParameters(session)) {
        if (auto refusal = narrow(selection, parameter))
            return refusal;
    }
    if (selection.applicationId && !selection.portId)
        return libraryError(MOX_QUERY_NOT_SUPPORTED, "Query must also include an n-port-id");
    return std::nullopt;
}

int readDevices(const Selection& selection, Device** out)
{
    if (int32_t unused = 0; selection.entity)
        return appSrvrGetAppIAByEnt_v2(&*selection.entity, out, &unused);
    if (!selection.portId)
        return appSrvrLibShmGetAppiaByFabric(out, 1);
    if (!selection.applicationId)
        return appSrvrLibShmGetAppiaByPid(*selection.portId, out, 1);
    *out = tryRecord<Device>().release();
    if (!*out)
        fail(MOX_NO_RESOURCES, "APPLICATION SERVER MOX allocation failure");
    const AppServerPair pair{*selection.portId, *selection.applicationId};
    return std::min(appSrvrLibShmGetAppiaByPidVmidPair(&pair, *out, 1), 1);
}

} // namespace

MOX_Result mox_EnumerateApplicationServerDeviceInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                         MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    Selection selection;
    if (const auto refusal = readQuery(*session, selection))
        return list.error(*refusal);
    const HandedArray<Device> devices([&](Device** found) { return readDevices(selection, found); });
    if (devices.count < 0)
        return list.error(applicationError(devices.count, "APPLICATION SERVER LIB error"));

    const bool firstAtPort = selection.entity && selection.portId;
    for (const auto& device : devices.entries()) {
        if (!firstAtPort || (device.portId == selection.portId && list.size() == 0))
            list.add(device, rules);
    }
    return list.finish(IfNone::AddEmptyList);
}

} // namespace mox
