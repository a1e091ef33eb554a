// The associations of Zorvant_SwitchFCPort: the node attached to a port, the phantom port behind an EX-port, and the
// port's part in an Access Gateway.

#include "platform/ports/ports.h"
#include "platform/text/beginnings.h"
#include "platform/text/words.h"
#include "providers/ag_vf/ag_vf.h"
#include "providers/fabric/fabric.h"
#include "providers/fcr/fcr.h"
#include "providers/ports/fc_port/fc_port.h"
#include "providers/ports/port_keys.h"
#include "tarix/isw_fabrics.h"

using namespace mox;

namespace {

// Both enumerations compare with this one prefix, so they agree on which names mean the node: the
// one with instances answers them, the one with keys refuses them.
constexpr char connectedNode[] = "Connected_Node";

// Ties a session and a port object together for the functions below. The get and the set build it
// as well, so they pass the same operation code to ObjectRequest as the enumerations do.
class PortRequest : public ObjectRequest {
public:
    PortRequest(MOX_Session* session, MOX_Instance& port)
        : ObjectRequest(session, port, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS)
    {
    }

    // It never returns, which is why the key enumeration can end with this call and has no return
    // statement after it.
    [[noreturn]] void refuseName() const { refuse(MOX_NOT_SUPPORTED, "Unrecognized association name"); }

    // The port's WWN, the only key that associations accept.
    Wwn wwn(int32_t codeIfNone) const
    {
        // The Failure carries a success result: a port that findFcPort() does not find ends the
        // request at once, but not as an error of its own.
        if (!findFcPort(session, instance))
            throw Failure{success()};
        const auto text = findText(instance, ZORVANT_SWITCHFCPORT_DEVICEID_ID);
        Wwn parsed{};
        // The copy into a std::string gives wwnscanf() a terminated text. A missing key and one
        // that cannot be parsed end alike, with the code that the caller chose.
        if (!text || wwnscanf(std::string(*text).c_str(), parsed.data()) < 0)
            refuseObject(*this, codeIfNone, "Failed to parse port wwn");
        return parsed;
    }

    // The number is not checked here. Callers test it themselves, with requireUserPort() or by
    // asking for the kind of port.
    int32_t port(int32_t codeIfNone) const { return portWithWwn(wwn(codeIfNone)); }

    void requireUserPort(int32_t port) const
    {
        if (!isUserPort(port))
            refuseObject(*this, MOX_INVALID_PORT, "invalid port number.");
    }
};

// ---- The phantom port behind an EX-port

void checkRouter(const PortRequest& request, int status)
{
    if (status == 0)
        return;
    // The text starts empty, so routerError() gets a valid string even if the lookup writes
    // nothing.
    char text[128] = "";
    bestEffort(isw_get_err_string(status, text, sizeof text));
    // refuse() does not return, so what follows a call of checkRouter() runs only when the status
    // was 0.
    request.refuse(fcr::routerError(status, text));
}

// Finds the front domain's port whose traffic leaves through the EX-port.
std::optional<IswPortKey> phantomPortBehind(const PortRequest& request, int32_t port)
{
    constexpr int32_t inUse = 1;
    ExPortConfig config{};
    checkRouter(request, isw_get_ex_cfg(port, &config));
    // An EX-port without a front domain in use is no error. The caller then gives an empty list.
    if (config.frontState != inUse || mox_isWWNZero(config.frontWwn))
        return std::nullopt;
    // This is the number that the ports of the front domain are compared with below. The EX-port's
    // own number would not match them, as the records name the port where the traffic leaves.
    int32_t outputPort = 0;
    checkRouter(request, isw_get_output_port(port, &outputPort));

    IswListedPort* listed = nullptr;
    int count = 0;
    const int status = isw_get_Gpl(config.frontWwn, &listed, &count);
    // The array gets its owner before the status is checked, since checkRouter() may leave the
    // function and the array would then leak.
    const Allocated<IswListedPort> owner(listed);
    checkRouter(request, status);
    // A null array or a negative count gives an empty span. Without std::max(), a count of -1
    // would turn into a huge unsigned size.
    for (const auto& candidate : std::span(listed, listed ? std::max(count, 0) : 0)) {
        if (candidate.type != IswListedPort::EX_PORT)
            continue;
        // The phantom WWN is the same for each candidate, and only the port WWN tells them apart.
        // Each EX-port costs one more query, and a query that fails ends the whole search, even if
        // a later candidate would fit.
        IswPortKey key;
        std::ranges::copy(config.frontWwn, key.phantomWwn);
        std::ranges::copy(candidate.wwn, key.portWwn);
        IswPhantomPort record{};
        checkRouter(request, isw_get_GPort4(&key, &record));
        if (record.localPort == outputPort)
            return key;
    }
    return std::nullopt;
}

// The phantom port behind an EX-port. The list is empty if there is none, or if the port's object gets an error.
MOX_InstanceList listPhantomPort(const PortRequest& request)
{
    // The key is read outside guarded(), so a WWN that cannot be parsed ends the request directly,
    // while the refusals inside first become a result for check().
    const int32_t port = request.port(MOX_MISSING_KEY);
    InstanceList list;
    check(guarded([&] {
        if (!hasKind(port, PortRecord::EX_PORT))
            refuseObject(request, MOX_MISSING_KEY, "Specified port is not an EX port");
        const auto key = phantomPortBehind(request, port);
        if (!key)
            return success();
        MOX_Instance* phantom = nullptr;
        check(mox_CreatePhantomPortObjectKeys(request.session, key->phantomWwn, key->portWwn, &phantom));
        // The list takes the object over before its attributes are added, so it is freed if that
        // step fails. The raw pointer still refers to the same object, which is filled in place.
        list.add(InstancePtr(phantom));
        return mox_AddPhantomPortAttributes(request.session, key->phantomWwn, key->portWwn, &phantom);
    }));
    return list.release();
}

// ---- Ports of an Access Gateway

void requireNPort(const PortRequest& request, int32_t port)
{
    // A negative status goes to the client as the error code. The flags are only looked at once
    // the settings are known to be readable.
    const auto settings = portSettings(port);
    if (settings.status < 0)
        refuseObject(request, settings.status, "Unable to get N port info");
    if (!settings.has(PortConfig::nport))
        refuseObject(request, MOX_FAILED, "The port is not an N port");
}

// One row describes how an association is recognized, listed, read and written. Listing, get and
// set all work from the row, so they need no branches of their own for N- and F-ports.
struct GatewayRole {
    const char* word; // the association's name
    const MOX_ClassId& id;
    MOX_Result (*get)(MOX_Session*, MOX_Instance**, int32_t port);
    MOX_Result (*set)(MOX_Session*, MOX_Instance**, int32_t port);
    // May be null, for a role that has no extra condition. Only listGatewayPort() calls it; the
    // get and the set do not.
    void (*requireForList)(const PortRequest&, int32_t port);
};

constexpr GatewayRole gatewayRoles[] = {
    {"AGNPortEntity", ZORVANT_AGNPORT_ID, mox_GetAGNPortObject, mox_SetAGNPortObject, requireNPort},
    {"AGFPortEntity", ZORVANT_AGFPORT_ID, mox_GetAGFPortObject, mox_SetAGFPortObject, nullptr},
};

const GatewayRole* gatewayRole(const MOX_ClassId& association)
{
    // Gives null for a name that no row fits. The enumeration refuses such a name, whereas the get
    // and the set answer it with success and do nothing.
    return findWord(gatewayRoles, association.name, Match::LeadingAnyCase);
}

MOX_InstanceList listGatewayPort(const PortRequest& request, const GatewayRole& role)
{
    const int32_t port = request.port(MOX_INVALID_PARAMETER);
    // The check of the role comes before the general one, so a port that fails both is refused
    // with the error of the role.
    if (role.requireForList)
        role.requireForList(request, port);
    request.requireUserPort(port);
    auto object = newObject(request.session, switchWwn().data(), role.id);
    // The role's function wants the address of a pointer. It gets that of a plain copy, while
    // object keeps the ownership until the list takes it.
    auto* filled = object.get();
    check(MOX_AddAllProperties(request.session, filled));
    check(role.get(request.session, &filled, port));
    return listOf(std::move(object));
}

} // namespace

MOX_Result mox::mox_EnumerateSwitchFCPortAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn,
                                                             const MOX_ClassId* associated, MOX_Instance* instance,
                                                             MOX_InstanceList* out)
{
    *out = nullptr;
    const PortRequest request(session, *instance);
    // The node is looked up by WWN alone, so this branch never turns the WWN into a port number
    // and does not require a user port.
    if (beginsWith(associated->name, connectedNode))
        return mox_GetConnectedNode(session, targetWwn, instance, request.wwn(MOX_MISSING_KEY).data(), out);
    if (beginsWith(associated->name, "VirtualOutPort"))
        *out = listPhantomPort(request);
    else if (const auto* role = gatewayRole(*associated))
        *out = listGatewayPort(request, *role);
    else
        request.refuseName();
    return success();
}

MOX_Result mox::mox_EnumerateSwitchFCPortAssociatedInstanceKeys(MOX_Session* session, const uint8_t*,
                                                                const MOX_ClassId* associated, MOX_Instance* instance,
                                                                MOX_InstanceList* out)
{
    *out = nullptr;
    // The name is known here, but its keys cannot be listed on their own. Hence it gets another
    // message than the remaining names, which are all refused as unrecognized, even those that the
    // enumeration of instances serves.
    if (beginsWith(associated->name, connectedNode))
        return failure(MOX_NOT_SUPPORTED, "Method not supported");
    PortRequest(session, *instance).refuseName();
}

MOX_Result mox::mox_GetFCPortAssociatedInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance,
                                                const MOX_ClassId* associated, MOX_InstanceList objects)
{
    const auto* role = gatewayRole(*associated);
    // Other associations are passed over with success, before the port's key is even read.
    if (!role)
        return success();
    const PortRequest request(session, *instance);
    const int32_t port = request.port(MOX_INVALID_PARAMETER);
    request.requireUserPort(port);
    return role->get(session, objects, port);
}

MOX_Result mox::mox_SetFCPortAssociatedInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance,
                                                const MOX_ClassId* associated, MOX_InstanceList objects)
{
    const auto* role = gatewayRole(*associated);
    if (!role)
        return success();
    const PortRequest request(session, *instance);
    const int32_t port = request.port(MOX_INVALID_PARAMETER);
    request.requireUserPort(port);
    // Only the set needs this right. It is checked once the number is known to be a user port, and
    // before anything is written.
    if (!mayChangePort(port))
        refuseObject(request, MOX_NOT_AUTHORIZED, "input parameters failed ad check.");
    return role->set(session, objects, port);
}
