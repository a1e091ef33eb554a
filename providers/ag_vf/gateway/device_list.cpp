// Zorvant_Devicelist: the devices that are logged in through the gateway.
#include "providers/ag_vf/gateway/gateway_service.h"

namespace mox {
namespace {

const auto& wwnKey = ZORVANT_DEVICELIST_DEVICEWWN_ID;

struct Get : PropertyGet {
    using PropertyGet::PropertyGet;

    Wwn wwn{};
    int address = -1;
    int fPort = -1;
    int nPort = -1;
};

constexpr PropertyRule<Get> rules[] = {
    {DEVICELIST_DEVICEWWN, [](Get& get) { get.value(wwnText(get.wwn.data())); }},
    {DEVICELIST_DEVICEFCID, [](Get& get) { get.value(format("0x%06x", get.address)); }},
    {DEVICELIST_DEVICEFPORT, [](Get& get) { get.value(agPortText(get.fPort)); }},
    {DEVICELIST_DEVICENPORT, [](Get& get) { get.value(agPortText(get.nPort)); }},
};

} // namespace
} // namespace mox

MOX_Result mox::mox_GetDevicelistInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    Get get(session, *instance);
    requireRest(get);
    get.wwn = mox_ValidateAGWWNEntitykeyproperty(get, wwnKey);
    get.address = aglib_agdGetPidBywwn(get.wwn.data());
    get.fPort = aglib_agdGetPortByPid(get.address);
    get.nPort = aglib_getdevicenport(get.wwn.data());
    if (get.address < 0 || get.fPort < 0 || get.nPort < 0)
        refuseObject(get, MOX_OBJECT_NOT_FOUND, "Device not logged in the switch");
    return getProperties(get, rules);
}

MOX_Result mox::mox_EnumerateDevicelistInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                    MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    for (int32_t port = 0, limit = allPortsLimit(); port < limit; ++port) {
        if (agd_get_port_type(port) != AG_F_PORT)
            continue;
        const Allocated<AgDevices> logins(agd_get_fport_wwninfo(port));
        for (int32_t i = 0; logins && i < logins->count; ++i)
            set(session, list.addBare(), wwnKey, wwnText(logins->devices[i].portWwn));
    }
    if (list.size() == 0 && !isRestSession(session))
        return failure(MOX_OBJECT_NOT_FOUND, "No devices logged in the switch");
    return list.finish(IfNone::AddEmptyList);
}
