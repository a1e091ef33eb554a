// Zorvant_AGNPort: a Get over REST, and the functions through which the FC port class reads and changes an N-port.
#include "providers/ag_vf/gateway/n_port.h"

#include <mox/ag_vf.h>

#include "platform/log.h"
#include "platform/ports/ports.h"
#include "providers/common/flag_answer.h"
#include "providers/common/slot_port_keys.h"

namespace mox {
namespace {

const auto& nPortKey = ZORVANT_AGNPORT_NPORTMAPNPORT_ID;
constexpr char noDetails[] = "Failed to get NPort details";

[[noreturn]] void refusePortNumber(const ObjectRequest& request)
{
    refuseObject(request, MOX_INVALID_PORT, "invalid port number.");
}

struct Get : PropertyGet {
    Get(MOX_Session* session, MOX_Instance& instance) : PropertyGet(session, instance) {}

    // Keeps the raw answers, also negative ones. getSetting judges them later, so a failed query
    // leaves one property unread instead of refusing the whole object.
    void readSettings(int32_t nPort)
    {
        port = nPort;
        failover = agd_get_nport_failover(port);
        failback = agd_get_nport_failback(port);
    }

    int32_t port = 0;
    int failover = 0;
    int failback = 0;
    // Must be filled before getProperties runs, because getters dereference it unchecked.
    // nPortInfo ensures that by refusing the request when there is no record.
    Allocated<AgNPortInfo> info;
    int unreliable = 0;           // only for REST clients
    Allocated<AgPortGroup> group; // only for the FC port class
    AgPorts preferred;
};

// The member pointer picks the field, so failover and failback share one body. A negative answer
// becomes an error record, another one the value.
template <int Get::*setting>
void getSetting(Get& get)
{
    if (answered(get, get.*setting))
        get.value(get.*setting);
}
constexpr auto getFailover = getSetting<&Get::failover>;
constexpr auto getFailback = getSetting<&Get::failback>;

// ---- For REST clients

void getReliability(Get& get)
{
    // The policy is asked first: when it is enabled, the property is unsupported whatever
    // agd_get_unreliable said. An error from either call leaves the property unread.
    const int isAutomatic = agd_is_policyenabled(AG_AUTO_POLICY);
    if (isAutomatic > 0)
        return get.unsupported();
    if (!answered(get, isAutomatic) || !answered(get, get.unreliable))
        return;
    // Two properties share this getter. With unreliable at 1, the first gives false and the other
    // gives "unreliable".
    if (get.descriptor().index == AGNPORT_NPORTMAPISRELIABLE)
        get.value(!get.unreliable);
    else
        get.value(get.unreliable ? "unreliable" : "reliable");
}

void getAttachment(Get& get)
{
    const auto& info = *get.info;
    if (!info.online)
        return;
    // The address is cut to its low 24 bits, so 0x12010203 is printed as 0x010203.
    const MapEntry entries[] = {
        {"attached-fabric-name", wwnText(info.fabricName)},
        {"attached-port-wwn", wwnText(info.attachedPortWwn)},
        {"n-port-fcid", format("0x%06x", info.address & 0xffffff)},
        {"attached-switch-user-friendly-name", std::string(textOfField(info.attachedSwitchName))},
        {"attached-switch-f-port", agPortText(info.attachedPort)},
        {"attached-switch-ip-address", std::string(textOfField(info.attachedSwitchAddress))},
    };
    get.maps(entries);
}

template <AgPorts (*fPortsOf)(const AgNPortInfo&)>
void getFPortEntries(Get& get)
{
    mox_ag_set_vmap_arr_from_ports(*get.property, fPortEntry, fPortsOf(*get.info));
}

void getPreferredEntries(Get& get)
{
    // A failed read marks this one property. mox_GetAGNPortObject refuses the whole object for the
    // same failure.
    if (const auto preferred = preferredFPortsOf(get.port))
        mox_ag_set_vmap_arr_from_ports(*get.property, preferredEntry, *preferred);
    else
        showUnread(get, libraryError(MOX_FAILED, noPreferredFPorts));
}

constexpr PropertyRule<Get> restRules[] = {
    {AGNPORT_NPORTMAPNPORT, [](Get& get) { get.value(agPortText(get.info->port)); }},
    {AGNPORT_NPORTMAPFAILOVER, getFailover},
    {AGNPORT_NPORTMAPFAILOVERV2, getFailover},
    {AGNPORT_NPORTMAPFAILBACK, getFailback},
    {AGNPORT_NPORTMAPFAILBACKV2, getFailback},
    {AGNPORT_NPORTMAPSTATUS, [](Get& get) { get.value(get.info->online); }},
    {AGNPORT_NPORTMAPISRELIABLE, getReliability},
    {AGNPORT_NPORTOPERATIONALSTATUS, [](Get& get) { get.value(get.info->online ? "online" : "offline"); }},
    {AGNPORT_NPORTMAPISRELIABLESTRING, getReliability},
    {AGNPORT_NPORTMAPNPORTINFO, getAttachment},
    {AGNPORT_NPORTMAPMAPPEDFPORTS, getFPortEntries<configuredFPortsOf>},
    {AGNPORT_NPORTMAPSTATICFPORTS, getFPortEntries<staticFPortsOf>},
    {AGNPORT_NPORTMAPPREFERREDFPORTS, getPreferredEntries},
};

// The N-ports. A port that the service cannot tell from an F-port is left out; no value when no other is listed.
std::optional<std::vector<int32_t>> mox_GetAGNPortList()
{
    bool known = true;
    const auto ports = portsWhere([&](int32_t port) {
        const int isNPort = agd_is_nport(port);
        known &= isNPort >= 0;
        return isNPort > 0;
    });
    // Tells a switch without N-ports from a failed scan. If port 3 fails and port 17 is an N-port,
    // the list holds 17. If port 3 fails and no N-port is found, there is no value. If no query
    // fails, an empty list is a valid answer.
    return known || !ports.empty() ? std::optional(ports) : std::nullopt;
}

// ---- For the FC port class

struct Set : PropertySet {
    Set(MOX_Session* session, MOX_Instance& instance, int32_t port) : PropertySet(session, instance), port(port) {}

    // Replaces the writer's code with MOX_FAILED and keeps its text. Success reports nothing.
    void reportWriter(const MOX_Result& result)
    {
        if (failed(result))
            report(libraryError(MOX_FAILED, result.text));
    }

    const int32_t port;
};

template <AgPorts (*fPortsOf)(const AgNPortInfo&)>
void getFPortText(Get& get)
{
    // SIZE_MAX lifts the default limit of portTextSize, so no port is dropped from the text.
    get.value(mox_agFormatPortList(fPortsOf(*get.info), SIZE_MAX));
}

void getStaticFPorts(Get& get)
{
    const auto ports = staticFPortsOf(*get.info);
    get.integers(std::vector<int64_t>(ports.begin(), ports.end()));
}

void setFailover(Set& set)
{
    if (agd_portcfgnportfailover(set.port, set.integer()) != 0)
        set.report(libraryError(MOX_FAILED, "Failover operation failed"));
}

void setFailback(Set& set)
{
    if (agd_portcfgnportfailback(set.port, set.integer()) != 0)
        set.report(libraryError(MOX_FAILED, "Failback operation failed"));
}

template <AgStaticChange change>
void changeStaticFPorts(Set& set)
{
    // The numbers are collected and checked before the service is called, so a single number above
    // 255 means that no static port is changed.
    AgPorts ports;
    if (const auto result = portsFromNumbers(*set.property, ports); failed(result))
        return set.report(libraryErrorOf(result));
    // An empty list asks for no change and ends without a call or an error.
    if (ports.empty())
        return;
    if (const int code = ag_apply_static_fport_to_nport_config(set.port, ports.data(), ports.size(), change))
        set.report(agError(code, AG_ANY_OPERATION));
}

// The add and delete entries have no getter. They act as commands, and their effect is read
// through other entries: what AGNPORT_ADDSTATICFPORTS adds shows up in AGNPORT_STATICFPORTS.
constexpr PropertyRule<Get, Set> portRules[] = {
    {AGNPORT_ISFAILOVERENABLED, getFailover, setFailover},
    {AGNPORT_ISFAILBACKENABLED, getFailback, setFailback},
    {AGNPORT_MAPPEDFPORTS, getFPortText<configuredFPortsOf>},
    {AGNPORT_STATICFPORTS, getStaticFPorts},
    {AGNPORT_ADDMAPPEDFPORTS, nullptr,
     [](Set& set) { set.reportWriter(addFPortsToMapping(set.port, set.text(), Mapping::Add)); }},
    {AGNPORT_DELETEMAPPEDFPORTS, nullptr, [](Set& set) { set.reportWriter(delMappedFPorts(set.port, set.text())); }},
    {AGNPORT_ADDSTATICFPORTS, nullptr, changeStaticFPorts<AG_STATIC_ADD>},
    {AGNPORT_DELETESTATICFPORTS, nullptr, changeStaticFPorts<AG_STATIC_REMOVE>},
    {AGNPORT_CURRENTFPORTS, getFPortText<currentFPortsOf>},
    {AGNPORT_PREFERREDFPORTS, [](Get& get) { get.value(mox_agFormatPortList(get.preferred)); }},
    {AGNPORT_ADDPREFERREDFPORTS, nullptr,
     [](Set& set) { set.reportWriter(addPreferredFPorts(set, set.port, set.text())); }},
    {AGNPORT_DELETEPREFERREDFPORTS, nullptr,
     [](Set& set) { set.reportWriter(delPreferredFPorts(set.port, set.text())); }},
    {AGNPORT_FABRICNAME, [](Get& get) { get.value(wwnText(get.info->fabricName)); }},
    {AGNPORT_PORTGROUPID, getGroupId},
    {AGNPORT_PORTGROUPNAME, getGroupName},
};

void refuseInternalPort(const ObjectRequest& request, int32_t port)
{
    constexpr uint32_t internal = 0x20;
    uint32_t capabilities[3]{};
    // A port whose capabilities cannot be read is refused too; otherwise the zeros in the array
    // would pass it as not internal.
    if (fportGetCapBm(switchHandle(), port, capabilities) != 0)
        request.refuse(MOX_INVALID_PARAMETER, noDetails);
    if (capabilities[1] & internal)
        request.refuse(MOX_INVALID_PARAMETER, "Internal ports cannot be configured as N-Ports");
}

} // namespace

// Turns the key text into a port number in three steps: parse slot and port, map them with
// fchassisUserPortNumber, then check the result with isUserPort. A missing key and an unusable one
// are refused with different codes.
int32_t nPortIn(const ObjectRequest& request)
{
    const auto* key = find(request.instance, nPortKey);
    if (!key)
        request.refuse(MOX_MISSING_KEY, "Missing key property: Nport");
    const std::string text(textOf(*key));
    const auto place = plainSlotPort(text);
    if (!place)
        refusePortNumber(request);
    const int32_t port = fchassisUserPortNumber(place->slot, 0, place->port);
    MOX_LOG(Trace, "prop:%s s:%d si:%d p:%d", text.c_str(), place->slot, place->port, port);
    if (!isUserPort(port))
        refusePortNumber(request);
    return port;
}

// Decides by the configuration bits rather than by agd_is_nport, which the Get by key and the key
// listing use.
void requireNPort(const ObjectRequest& request, int32_t port)
{
    const auto configuration = configurationOf(port);
    if (!configuration)
        request.refuse(MOX_INVALID_PARAMETER, noDetails);
    if (!configuration->isNPort())
        request.refuse(MOX_INVALID_PARAMETER, "Port is not an NPort");
}

// Never returns an empty record, so callers may dereference it. codeWithout is the code for a
// missing record; the REST Get passes MOX_OBJECT_NOT_FOUND.
Allocated<AgNPortInfo> nPortInfo(const ObjectRequest& request, int32_t port, int32_t codeWithout)
{
    Allocated<AgNPortInfo> info(agd_get_nport_info(port));
    if (!info)
        refuseObject(request, codeWithout, "could not get agnport information");
    return info;
}

} // namespace mox

using namespace mox;

// Checks the key for both kinds of session, then parts them. REST sessions are answered by
// restRules, others by mox_GetAGNPortObject, which builds its own Get for the same instance and
// uses portRules.
MOX_Result mox::mox_GetAGNportmapNPortObject(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    Get get(session, *instance);
    const int32_t port = nPortIn(get);
    // A negative answer, with which the service could not tell, is refused like a 0.
    if (agd_is_nport(port) <= 0)
        refusePortNumber(get);
    if (!get.isRest())
        return mox_GetAGNPortObject(session, &instance, port);
    get.readSettings(port);
    get.unreliable = agd_get_unreliable(port);
    get.info = nPortInfo(get, port, MOX_OBJECT_NOT_FOUND);
    return getProperties(get, restRules);
}

MOX_Result mox::mox_EnumerateAGNPortInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                 MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const auto ports = mox_GetAGNPortList();
    if (!ports)
        return list.error(libraryError(MOX_NOT_FOUND, "cannot get agnport list"));
    for (const int32_t port : *ports)
        set(session, list.addBare(), nPortKey, agPortText(port));
    // Without N-ports, other clients get an error, while REST clients get the empty list itself.
    if (list.size() == 0 && !isRestSession(session))
        return failure(MOX_OBJECT_NOT_FOUND, "No N-ports found");
    return list.finish(IfNone::AddEmptyList);
}

// Collects what portRules needs before getProperties runs. The group, the record and the preferred
// ports refuse the object when they cannot be read, while failover and failback fail one by one.
// The port comes from the caller; the key in the instance is not read.
MOX_Result mox_GetAGNPortObject(MOX_Session* session, MOX_Instance** object, int32_t port)
{
    return withPortObject(session, object, ZORVANT_AGNPORT_ID, [&](MOX_Instance& instance) {
        Get get(session, instance);
        get.readSettings(port);
        get.group = groupOfNPort(get, port);
        get.info = nPortInfo(get, port);
        const auto preferred = preferredFPortsOf(port);
        if (!preferred)
            refuseObject(get, MOX_FAILED, noPreferredFPorts);
        get.preferred = *preferred;
        return getProperties(get, portRules);
    });
}

MOX_Result mox_SetAGNPortObject(MOX_Session* session, MOX_Instance** object, int32_t port)
{
    return withPortObject(session, object, ZORVANT_AGNPORT_ID, [&](MOX_Instance& instance) {
        Set set(session, instance, port);
        // Both checks run before setProperties, so a refused port has had no property applied. The
        // internal check comes first and thus decides the message when a port would fail both.
        refuseInternalPort(set, port);
        requireNPort(set, port);
        return setProperties(set, portRules);
    });
}
