// Zorvant_fcoeswitch: the switch as an FCoE forwarder.
#include "platform/switch/switch_records.h"
#include "providers/ethernet/fcoe/classes.h"
#include "providers/ethernet/fcoe/fcoe.h"

namespace mox {

namespace {

// Asks the FCoE service. A failure or a reply shorter than `size` is reported as an error, and the Get continues.
std::optional<EthernetReply> ask(PropertyGet& get, const RecordWriter& request, size_t size, std::string_view ifNone)
{
    auto reply = askFcoe(request);
    if (reply.status != 0)
        addOperationError(get.session, get.instance, MOX_OP_SET, fcoeServiceError(reply));
    else if (reply.data.size() < size)
        get.reportOperation(libraryError(-1, ifNone));
    else
        return reply;
    return std::nullopt;
}

void MOX_FillFcoeFcf(PropertyGet& get)
{
    constexpr size_t addressAt = 12, enodesAt = 32;
    const auto reply =
        ask(get, fcoeRequest(FcoeQuery::Forwarder), enodesAt + 4, "Failed to get the fcoe-switch details");
    if (reply && get.descriptor().index == FCOESWITCH_FCFMACADDRESS)
        get.texts(std::array{reply->reader().at(addressAt).text(enodesAt - addressAt)});
    else if (reply)
        get.value(reply->reader().at(enodesAt).u32());
}

void MOX_FillFcoeLogin(PropertyGet& get)
{
    if (const auto reply =
            ask(get, fcoeRequest(FcoeQuery::Logins, allFcoePorts), fcoeCountAt + 4, "Failed to get the login count"))
        get.value(reply->reader().at(fcoeCountAt).u32());
}

void setEnodes(PropertySet& set)
{
    constexpr int32_t enodeLimit = 2;
    const auto count = static_cast<uint32_t>(set.integer());
    char refusal[256]{};
    if (const int code = mox_ValidateEnode(count, refusal))
        set.refuse(code, textOfField(refusal));
    auto request = EthernetMessages::fcoeSwitch.record();
    const auto reply = askEthernetService(EthernetMessages::fcoeSwitch, request.i32(enodeLimit).u32(count));
    if (reply.status != 0)
        set.refuse(fcoeServiceError(reply));
}

constexpr PropertyRule<> rules[] = {
    {FCOESWITCH_FCFMACADDRESS, MOX_FillFcoeFcf},
    {FCOESWITCH_ENODESCOUNT, MOX_FillFcoeFcf, setEnodes},
    {FCOESWITCH_LOGINSCOUNT, MOX_FillFcoeLogin},
};

} // namespace

MOX_Result mox_GetFCOESwitchInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox_EnumerateFCOESwitchInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                           MOX_InstanceList* out)
{
    return enumerateOne(session, id, switchWwn().data(), out, mox::mox_GetFCOESwitchInstance);
}

MOX_Result mox_SetFCOESwitchInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance);
    return setProperties(set, rules);
}

} // namespace mox
