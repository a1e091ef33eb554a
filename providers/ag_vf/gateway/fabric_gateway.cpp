// Zorvant_AG: the Access Gateways that the fabric's management server knows, including those at the edge of the fabric.
#include <set>

#include "core/kit/required.h"
#include "platform/application_error.h"
#include "platform/switch/switch_records.h"
#include "providers/ag_vf/gateway/gateway_service.h"
#include "tarix/chassis.h"
#include "tarix/msag.h"
#include "tarix/name_server.h"

namespace mox {
namespace {

const auto& wwnKey = ZORVANT_AG_NODENAME_ID;

constexpr uint32_t addressBits = 0xffffff;
constexpr char queryFailed[] = "msag_get_gaginfo api failed.";

// The list that stands behind the record of a gateway.
template <typename Entry>
std::span<const Entry> listOf(const MsGateway& gateway, const MsGateway::List& list, int32_t count)
{
    const auto* start = reinterpret_cast<const char*>(&gateway) + list.offset;
    return {reinterpret_cast<const Entry*>(start), list.isPresent ? size_t(std::max(count, 0)) : 0};
}

// The text at the end of an edge entry, with the bytes behind its end.
std::string_view linksOf(const MsGatewayEdge& edge)
{
    return {edge.links, 8 * size_t(std::max(edge.linksSize, 0))};
}

size_t sizeOf(const MsGatewayEdge& edge)
{
    return offsetof(MsGatewayEdge, links) + linksOf(edge).size();
}

std::vector<const MsGatewayEdge*> edgesOf(const MsGateway& gateway)
{
    std::vector<const MsGatewayEdge*> edges;
    const auto* next = reinterpret_cast<const char*>(&gateway) + gateway.edges.offset;
    for (int32_t i = 0; gateway.edges.isPresent && i < gateway.edgeCount; ++i) {
        edges.push_back(reinterpret_cast<const MsGatewayEdge*>(next));
        next += sizeOf(*edges.back());
    }
    return edges;
}

size_t sizeWithLists(const MsGateway& gateway)
{
    size_t size = sizeof(MsGateway);
    size += std::max(gateway.nPortAddressCount, 0) * sizeof(uint32_t);
    size += std::max(gateway.fPortEntryCount, 0) * sizeof(MsGatewayFPort);
    for (const auto* edge : edgesOf(gateway))
        size += sizeOf(*edge) + msGatewayEdgeGap;
    return size;
}

class GatewayQuery {
public:
    explicit GatewayQuery(MsGatewaySelector selector)
    {
        MsGatewayList* answer = nullptr;
        code = msag_get_gaginfo(&answer, selector);
        list.reset(answer);
    }

    bool answered() const { return code == 0 && list; }
    std::vector<const MsGateway*> gateways() const
    {
        std::vector<const MsGateway*> found;
        const auto* next = reinterpret_cast<const char*>(list.get()) + list->gateways;
        for (int32_t i = 0; list->isPresent && i < list->count; ++i) {
            found.push_back(reinterpret_cast<const MsGateway*>(next));
            next += sizeWithLists(*found.back());
        }
        return found;
    }

    mox_obj_err_t error(const char* text) const { return applicationError(code != 0 ? code : MOX_FAILED, text); }

private:
    int code;
    Allocated<MsGatewayList> list;
};

struct Get : PropertyGet {
    Get(MOX_Session* session, MOX_Instance& instance, const MsGateway& gateway)
        : PropertyGet(session, instance), gateway(gateway)
    {
    }

    const MsGateway& gateway;
    const std::span<const uint32_t> nPorts =
        listOf<uint32_t>(gateway, gateway.nPortAddresses, gateway.nPortAddressCount);
    const std::span<const MsGatewayFPort> fPorts =
        listOf<MsGatewayFPort>(gateway, gateway.fPortEntries, gateway.fPortEntryCount);
};

std::string addressIn(bool isPresent, std::string_view field)
{
    constexpr std::string_view scheme = "http://";
    const auto address = isPresent ? field : "";
    return std::string(address.substr(address.starts_with(scheme) ? scheme.size() : 0));
}

void getAddresses(Get& get)
{
    const auto ipv4 = addressIn(get.gateway.hasIpv4, textOfField(get.gateway.ipv4));
    const auto ipv6 = addressIn(get.gateway.hasIpv6, textOfField(get.gateway.ipv6));
    std::vector<MapEntry> entries = {{"ipv4", ipv4}, {"ipv6", ipv6}};
    if (get.isRest()) {
        // In a REST reply, an entry without a value would hide the entries after it.
        entries = {{"ip-address", ipv4}, {"ip-address", ipv6}};
        std::erase_if(entries, [](const MapEntry& entry) { return entry.value.empty(); });
    }
    get.maps(entries);
}

void getConnectivity(Get& get)
{
    const int32_t connectivity = get.gateway.connectivity;
    get.value(connectivity == MsGateway::REMOTE  ? "remote"
              : connectivity == MsGateway::LOCAL ? "local"
                                                 : "local/remote");
}

void getNPortAddresses(Get& get)
{
    std::vector<std::string> texts;
    for (const uint32_t address : get.nPorts)
        texts.push_back(format("0x%06x", address & addressBits));
    get.texts(texts);
}

// Lists the devices behind an N-port. They are logged in at the same port of the fabric as the N-port itself, and their
// port ids are the next ones in its area.
void listDevicesBehind(const Get& get, uint32_t nPort, std::vector<std::string>& texts)
{
    NsEntry own{};
    if (nsGetEntryByPid(nPort, NS_EXACT, &own) < 0)
        return;
    const uint32_t area = nPort & 0xf0 ? 0xfffff0 : 0xffff00;
    NsEntry next{};
    for (uint32_t last = nPort; nsGetEntryByPid(last, NS_NEXT, &next) >= 0;) {
        const uint32_t address = next.portId & addressBits;
        const auto isIt = [&](uint32_t other) { return (other & addressBits) == address; };
        if (address <= last || (address ^ nPort) & area || !std::ranges::equal(next.fabricPortWwn, own.fabricPortWwn) ||
            std::ranges::any_of(get.nPorts, isIt))
            return;
        if (get.gateway.isEdge != 1 || std::ranges::any_of(get.fPorts, isIt, &MsGatewayFPort::address))
            texts.push_back(format("0x%06x,%s", address, wwnText(next.portWwn).c_str()));
        last = address;
    }
}

void mox_getFportInfo(Get& get)
{
    std::vector<std::string> texts;
    for (const uint32_t nPort : get.nPorts)
        listDevicesBehind(get, nPort & addressBits, texts);
    get.texts(texts);
}

void getFPorts(Get& get)
{
    std::vector<std::string> texts;
    for (const auto& fPort : get.fPorts)
        texts.push_back(format("%d, 0x%06x, %s", fPort.port, fPort.address, wwnText(fPort.portWwn).c_str()));
    get.texts(texts);
}

void getIsEdge(Get& get)
{
    if (get.isRest())
        get.valueAs(mox_ptype_boolean_v2, get.gateway.isEdge != 0);
    else
        get.value(get.gateway.isEdge);
}

void getTopology(Get& get)
{
    std::vector<MapEntry> entries;
    for (const auto* edge : edgesOf(get.gateway)) {
        const auto links = linksOf(*edge);
        entries.push_back({"AG", std::string(textOfField(edge->name)) + ',' + wwnText(edge->wwn) + ',' +
                                     std::string(links.substr(0, links.find('\0')))});
    }
    get.maps(entries);
}

constexpr PropertyRule<Get> rules[] = {
    {AG_NODENAME, [](Get& get) { get.value(wwnText(get.gateway.wwn)); }},
    {AG_NAME, [](Get& get) { get.value(textOfField(get.gateway.name)); }},
    {AG_NUMPORTS, [](Get& get) { get.value(get.gateway.ports); }},
    {AG_IPADDRESS, getAddresses},
    {AG_FIRMWAREVERSION, [](Get& get) { get.value(textOfField(get.gateway.firmware)); }},
    {AG_CONNECTIVITY, getConnectivity},
    {AG_NPORTIDS, getNPortAddresses},
    {AG_NUMNPORTS, [](Get& get) { get.value(get.gateway.nPorts); }},
    {AG_NUMFPORTS, [](Get& get) { get.value(get.gateway.fPorts); }},
    {AG_SWITCHTYPE, [](Get& get) { get.value(get.gateway.switchType ? get.gateway.switchType : sysconModel()); }},
    {AG_ATTACHEDFPORTINFO, mox_getFportInfo},
    {AG_AGFPORTLIST, getFPorts},
    {AG_ISEDGEAG, getIsEdge},
    {AG_TOPOLOGY, getTopology},
};

MOX_Result mox_GetAGs(MOX_Session* session, MOX_Instance& instance, const MsGateway& gateway)
{
    Get get(session, instance, gateway);
    return getProperties(get, rules);
}

MOX_Result mox_EnumerateAGs(MOX_Session* session, const MOX_ClassId* id, MOX_InstanceList* out, bool keysOnly)
{
    ListBuilder list(session, id, out);
    const GatewayQuery ofFabric(MS_FABRIC_GATEWAYS);
    if (!ofFabric.answered())
        return list.error(ofFabric.error(queryFailed));
    const GatewayQuery atEdge(MS_EDGE_GATEWAYS);
    if (!atEdge.answered())
        return list.error(atEdge.error("msag_get_gaginfo api failed for Edge AG."));

    std::set<std::string> listed; // a gateway can be in both answers
    for (const auto* query : {&ofFabric, &atEdge}) {
        for (const auto* gateway : query->gateways()) {
            const auto wwn = wwnText(gateway->wwn);
            if (!listed.insert(wwn).second)
                continue;
            if (keysOnly)
                set(session, list.addBare(), wwnKey, wwn);
            else
                check(mox_GetAGs(session, list.add(), *gateway));
        }
    }
    return list.finish(isRestSession(session) ? IfNone::AddEmptyList : IfNone::NoEntries);
}

} // namespace
} // namespace mox

MOX_Result mox::mox_GetAGInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    constexpr size_t longestKey = 255;
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const std::string key(request.requiredText(wwnKey, "Missing key property: NodeName"));
    if (Wwn wwn; key.size() > longestKey || wwnscanf(key.c_str(), wwn.data()) < 0)
        refuseProperty(request, wwnKey, libraryError(MOX_INVALID_PARAMETER, "Invalid wwn value"));

    for (const auto selector : {MS_FABRIC_GATEWAYS, MS_EDGE_GATEWAYS}) {
        const GatewayQuery query(selector);
        if (!query.answered())
            refuseObject(request, query.error(selector == MS_EDGE_GATEWAYS ? "msag_get_gaginfo api failed for EDGE AG."
                                                                           : queryFailed));
        for (const auto* gateway : query.gateways())
            if (wwnText(gateway->wwn) == key)
                return mox_GetAGs(session, *instance, *gateway);
    }
    refuseObject(request, MOX_FAILED, "No such node name present in AG object db.");
}

MOX_Result mox::mox_EnumerateAGInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                         MOX_InstanceList* out)
{
    return mox_EnumerateAGs(session, id, out, false);
}

MOX_Result mox::mox_EnumerateAGInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                            MOX_InstanceList* out)
{
    return mox_EnumerateAGs(session, id, out, true);
}
