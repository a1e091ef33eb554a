// Zorvant_FCoEConnectedDevice: the logins of FCoE devices.
#include "providers/ethernet/fcoe/classes.h"
#include "providers/ethernet/fcoe/fcoe.h"

namespace mox {

namespace {

constexpr FillRule<FcoeLogin> rules[] = {
    {FCOECONNECTEDDEVICE_RESTSESSIONMAC, showField<&FcoeLogin::sessionMac>},
    {FCOECONNECTEDDEVICE_INDEX,
     [](GetFrom<FcoeLogin>& get) {
         get.maps(entriesNamed("ifName", {&get.from.interface, 1}));
     }},
    {FCOECONNECTEDDEVICE_INTERFACENAME, showField<&FcoeLogin::interface>},
    {FCOECONNECTEDDEVICE_VFPORT, showField<&FcoeLogin::port>},
    {FCOECONNECTEDDEVICE_DEVICEWWN, showField<&FcoeLogin::deviceWwn>},
    {FCOECONNECTEDDEVICE_DEVICEMAC, showField<&FcoeLogin::deviceMac>},
    {FCOECONNECTEDDEVICE_SESSIONMAC, showField<&FcoeLogin::sessionMac>},
};

EthernetReply askBySession(const ObjectRequest& request)
{
    const auto text = fcoeKey(request, ZORVANT_FCOECONNECTEDDEVICE_RESTSESSIONMAC_ID, MOX_OP_GET,
                              "Missing key property: session-mac-address");
    uint8_t address[fcoeMacSize]{};
    if (validate_and_convert_mac(text.c_str(), address) < 0)
        refuseObject(request, MOX_INVALID_PARAMETER, "invalid session-mac-address");
    return askFcoe(
        fcoeRequest(FcoeQuery::LoginOfSession).at(68).bytes({reinterpret_cast<char*>(address), sizeof address}));
}

std::optional<EthernetReply> askByInterface(const ObjectRequest& request)
{
    const auto interface = interfaceInIndex(request, ZORVANT_FCOECONNECTEDDEVICE_INDEX_ID, {"ifName", "LagName"});
    return interface ? std::optional(askLoginsOf(*interface)) : std::nullopt;
}

} // namespace

MOX_Result mox_GetconnectedFcoeDeviceInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto reply = request.isRest() ? askBySession(request) : askByInterface(request);
    if (!reply)
        return success();
    if (reply->status != 0)
        request.refuse(fcoeServiceError(*reply));
    const auto logins = loginsIn(*reply);
    if (!logins)
        request.refuse(numberedError(0, MOX_FAILED, "Cannot get details"));
    if (logins->empty())
        request.refuse(numberedError(0, MOX_OBJECT_NOT_FOUND, "No device for the requested info"));
    return fillFrom(session, *instance, logins->front(), rules);
}

MOX_Result mox_EnumerateFCoEConnectedDeviceInstances(MOX_Session* session, const MOX_ClassId* id,
                                                     const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto reply = askFcoe(fcoeRequest(FcoeQuery::Logins, allFcoePorts));
    if (reply.status != 0)
        return list.error(fcoeServiceError(reply), MOX_OP_ENUMERATE_INSTANCES);
    const auto logins = loginsIn(reply);
    if (!logins)
        return list.error(numberedError(0, MOX_FAILED, "Cannot get the details"), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& login : *logins)
        list.add(login, rules);
    return list.finish(IfNone::NoEntries);
}

} // namespace mox
