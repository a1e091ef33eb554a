// Zorvant_LsanDevice and Zorvant_LsanDeviceList: the members of LSAN zones, as each fabric sees them.
#include "providers/fcr/backbone/backbone.h"

using namespace mox;
using namespace mox::fcr;

namespace {

using DeviceGet = GetFrom<IswLsanDevice>;

const char* iswddb_dev_state_str(int32_t state)
{
    constexpr Word<> states[] = {
        {"absent", IswLsanDevice::ABSENT},
        {"exist", IswLsanDevice::EXISTS},
        {"initializing", IswLsanDevice::INITIALIZING},
        {"imported", IswLsanDevice::IMPORTED},
    };
    return wordOfValue(states, state, "invalid state type\n");
}

void getIsPhysical(DeviceGet& get)
{
    if (get.from.state == IswLsanDevice::EXISTS)
        get.value(true);
}

constexpr FillRule<IswLsanDevice> rules[] = {
    {LSANDEVICE_CREATIONCLASSNAME, [](DeviceGet& get) { get.value("Zorvant_LsanDevice"); }},
    {LSANDEVICE_PORTWWN, [](DeviceGet& get) { get.value(wwnText(get.from.portWwn)); }},
    {LSANDEVICE_NODEWWN, [](DeviceGet& get) { get.value(wwnText(get.from.nodeWwn)); }},
    {LSANDEVICE_STATE, [](DeviceGet& get) { get.value(iswddb_dev_state_str(get.from.state)); }},
    {LSANDEVICE_ISPHYSICAL, getIsPhysical},
    {LSANDEVICE_PROXYPHYSICALFABRICID, [](DeviceGet& get) { get.value(get.from.physicalFabricId); }},
    {LSANDEVICE_PHYSICALPID, [](DeviceGet& get) { get.value(get.from.physicalAddress); }},
    {LSANDEVICE_PROXYPID, [](DeviceGet& get) { get.value(get.from.proxyAddress); }},
};

// Shows a value that only devices with a proxy have.
void ofProxy(DeviceGet& get, const auto& value)
{
    const bool hasNone = get.from.state == IswLsanDevice::EXISTS || get.from.state == IswLsanDevice::INITIALIZING;
    hasNone ? get.unsupported() : get.value(value);
}

void getListedState(DeviceGet& get)
{
    get.value(get.from.state == IswLsanDevice::ABSENT ? "Configured" : iswddb_dev_state_str(get.from.state));
}

constexpr FillRule<IswLsanDevice> listRules[] = {
    {LSANDEVICELIST_SOURCEFABRICID, [](DeviceGet& get) { get.value(get.from.physicalFabricId); }},
    {LSANDEVICELIST_DEVICEWWN, [](DeviceGet& get) { get.value(wwnText(get.from.portWwn)); }},
    {LSANDEVICELIST_PHYPID, [](DeviceGet& get) { get.value(format("0x%06x", get.from.physicalAddress)); }},
    {LSANDEVICELIST_PROXYPID, [](DeviceGet& get) { ofProxy(get, format("0x%06x", get.from.proxyAddress)); }},
    {LSANDEVICELIST_IMPORTEDFID, [](DeviceGet& get) { ofProxy(get, get.from.fabricId); }},
    {LSANDEVICELIST_DEVICESTATE, getListedState},
};

mox_obj_err_t devicesNotRead(int32_t status)
{
    return readError(status, "Failed to get lsandevices", notOnThisPlatform);
}

} // namespace

InstancePtr fcr::mox_CreateLsanDeviceObjectKeys(MOX_Session* session, const uint8_t* targetWwn, uint16_t fabricId,
                                                const uint8_t* portWwn)
{
    auto device = newObject(session, targetWwn, ZORVANT_LSANDEVICE_ID);
    set(session, *device, ZORVANT_LSANDEVICE_FABRICID_ID, fabricId);
    set(session, *device, ZORVANT_LSANDEVICE_PORTWWN_ID, portWwn ? wwnText(portWwn) : "");
    return device;
}

MOX_Result mox_CreateLsanDeviceObject(MOX_Session* session, const uint8_t* targetWwn, uint16_t fabricId,
                                      const uint8_t portWwn[8], MOX_Instance** out)
{
    return guarded([&] {
        requireArguments(session && out, "Input NULL");
        *out = mox_CreateLsanDeviceObjectKeys(session, targetWwn, fabricId, portWwn).release();
        return mox::mox_GetLsanDeviceInstance(session, targetWwn, *out);
    });
}

MOX_Result fcr::mox_LsanDeviceInFabric(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance& fabric,
                                       uint16_t fabricId, MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_LSANDEVICE_ID, targetWwn, out);
    const Listing<IswLsanDevice> devices(isw_get_devices);
    if (devices.missing())
        ObjectRequest(session, fabric, MOX_OP_ENUMERATE_INSTANCE_KEYS).refuse(devicesNotRead(devices.status));
    for (const auto& device : devices)
        if (device.fabricId == fabricId)
            list.add(mox_CreateLsanDeviceObjectKeys(session, targetWwn, fabricId, device.portWwn));
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_GetLsanDeviceInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto fabricId = requiredKeyInteger(request, ZORVANT_LSANDEVICE_FABRICID_ID, "Missing FabricId Property");
    if (!isFabricId(fabricId))
        refuseObject(request, libraryError(MOX_INVALID_PARAMETER, "Invalid FabricId Property"));
    const auto* wwnKey = find(*instance, ZORVANT_LSANDEVICE_PORTWWN_ID);
    if (!wwnKey)
        refuseObject(request, libraryError(MOX_MISSING_KEY, "Missing port wwn property"));
    const auto wwn = scanWwn(textOf(*wwnKey));
    if (!wwn)
        refuseObject(request, libraryError(MOX_MISSING_KEY, "Invalid port wwn property"));

    IswLsanDevice device{};
    if (const int status = isw_get_device(static_cast<uint16_t>(fabricId), wwn->data(), &device))
        request.refuse(devicesNotRead(status));
    return fillFrom(session, *instance, device, rules);
}

MOX_Result mox::mox_EnumerateLsanDeviceInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                    const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const Listing<IswLsanDevice> devices(isw_get_devices);
    if (devices.missing())
        return list.error(devicesNotRead(devices.status));
    for (const auto& device : devices)
        list.add(mox_CreateLsanDeviceObjectKeys(session, targetWwn, device.fabricId, device.portWwn));
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_EnumerateLsanDeviceInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const bool isRest = isRestSession(session);
    if (isRest && !is_base_switch_on())
        return list.finish(IfNone::AddEmptyList);
    const Listing<IswLsanDevice> devices(isw_get_devices);
    if (devices.missing())
        return list.error(devicesNotRead(devices.status));
    for (const auto& device : devices)
        list.add(device, listRules);
    return list.finish(isRest ? IfNone::AddEmptyList : IfNone::NoEntries);
}
