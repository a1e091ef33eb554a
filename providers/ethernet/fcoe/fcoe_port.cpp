// Zorvant_FCOEPort: the virtual F-ports of FCoE devices.
#include <map>

#include "platform/log.h"
#include "platform/ports/ports.h"
#include "providers/common/flag_answer.h"
#include "providers/ethernet/fcoe/classes.h"
#include "providers/ethernet/fcoe/fcoe.h"
#include "tarix/fabric.h"

namespace mox {

namespace {

constexpr char portNotRead[] = "Failed to Retrive the VF port details";

bool isFcoePort(int64_t port)
{
    const auto* ports = portMap();
    return ports && port >= 0 && port < fcPortLimit && ports->fc[port] == (PortMap::MEMBER | PortMap::FCOE);
}

int32_t portOf(const ObjectRequest& request, std::string_view missing)
{
    const int64_t port = request.requiredInteger(ZORVANT_FCOEPORT_NAME_ID, missing);
    if (!isFcoePort(port))
        refuseAs(request, MOX_OP_GET, libraryError(-1, "Not a valid FCoE Port"));
    return static_cast<int32_t>(port);
}

using LoginInterfaces = std::map<uint32_t, std::string>; // indexed by FCoE port

std::optional<LoginInterfaces> loginInterfaces()
{
    const auto reply = askFcoe(fcoeRequest(FcoeQuery::Ports, allFcoePorts));
    const auto records = interfacesIn(reply);
    if (reply.status != 0 || !records)
        return std::nullopt;
    LoginInterfaces names;
    for (const auto& record : *records)
        names.emplace(record.port, record.name);
    return names;
}

// The addresses of the devices at a port.
std::vector<uint32_t> devicesAt(int32_t port)
{
    uint32_t* ids = nullptr;
    const int count = nsFPnameToIds(portWwn(port).data(), &ids);
    const Allocated<uint32_t> owner(ids);
    return ids && count > 0 ? std::vector(ids, ids + count) : std::vector<uint32_t>(); // a negative count means none
}

struct FcoePort {
    int32_t number;
    const PortRecord* record; // NULL: there is no usable record
    std::string interface;
};
using PortGet = GetFrom<FcoePort>;

void getAdminState(PortGet& get)
{
    get.value(!(get.from.record && get.from.record->flags & PortRecord::DISABLED));
}

void getOperationalStatus(PortGet& get)
{
    constexpr int unknown = 0, online = 1, offline = 2;
    const uint8_t state = get.from.record ? get.from.record->state : 0;
    if (state == PortRecord::ONLINE || state == PortRecord::TESTING)
        get.value(online);
    else
        get.value(state == PortRecord::OFFLINE ? offline : unknown);
}

void getNeighbours(PortGet& get)
{
    std::vector<std::string> names;
    const auto ids = devicesAt(get.from.number);
    for (const uint32_t id : ids) {
        Wwn wwn{};
        if (nsIdToWwn(id, wwn.data()) != 0)
            continue; // it has just logged out
        names.push_back(wwnText(wwn.data()));
        MOX_LOG(Trace, "Fport Neighbor:%s", names.back().c_str());
    }
    if (names.empty() && !ids.empty())
        return showUnread(get, libraryError(-1, portNotRead));
    get.maps(entriesNamed("wwn", names));
}

constexpr FillRule<FcoePort> rules[] = {
    {FCOEPORT_NAME, showField<&FcoePort::number>},
    {FCOEPORT_ADMINSTATE, getAdminState},
    {FCOEPORT_OPERATIONALSTATUS, getOperationalStatus},
    {FCOEPORT_DEVICELOGINCOUNT, [](PortGet& get) { get.value(devicesAt(get.from.number).size()); }},
    {FCOEPORT_NEIGHBOR, getNeighbours},
    {FCOEPORT_LOGININTERFACENAME, showField<&FcoePort::interface>},
};

MOX_Result MOX_FillFCoEPort(MOX_Session* session, MOX_Instance& instance, int32_t port, const LoginInterfaces& names)
{
    const auto name = names.find(port);
    return fillFrom(session, instance, FcoePort{port, usablePort(port), name != names.end() ? name->second : ""},
                    rules);
}

} // namespace

MOX_Result mox_GetfcoeportInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const int32_t port = portOf(request, "Missing key property: name");
    const auto names = loginInterfaces();
    if (!names)
        request.refuse(-1, portNotRead);
    return MOX_FillFCoEPort(session, *instance, port, *names);
}

MOX_Result mox_EnumeratefcoeportInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                         MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const auto names = loginInterfaces();
    if (!names)
        return list.error(libraryError(-1, "Failed to Retrive the FCoE VF Port details"), MOX_OP_ENUMERATE_INSTANCES);
    for (const int32_t port : portsWhere(isFcoePort))
        check(MOX_FillFCoEPort(session, list.add(), port, *names));
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox_SetfcoeportInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance);
    const int32_t port = portOf(set, "Missing key property: Name");
    set.property = find(*instance, ZORVANT_FCOEPORT_ADMINSTATE_ID);
    if (set.property && set.integer() > 1)
        refuseAs(set, MOX_OP_GET, libraryError(-1, "Not a valid admin state"));
    if (set.property)
        enablePortAudited(set, port, set.integer() == 1);
    return success();
}

} // namespace mox
