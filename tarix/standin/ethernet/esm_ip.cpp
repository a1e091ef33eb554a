// The extension manager's IP interfaces and routes.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

// The order of the bits must match the letters "URGSC" in writeFlags.
enum Status : uint32_t { UP = 0x1, RUNNING = 0x2, GATEWAY = 0x4, STATIC = 0x8, CONNECTED = 0x10 };

Extension& extension()
{
    return model().part<Extension>();
}

uint32_t nodeOf(int slot, int dp)
{
    // Slot 3 with data processor 1 gives 0x301.
    return slot << 8 | dp;
}

// Gives the caller a malloc'ed array of the records that match the node and the port, or null and
// a count of 0 if there are none. It works on its own copy of the records, so the model's list
// stays whole. A record has no slot of its own: the slot comes from the port that holds it, and a
// record whose port no longer exists is left out.
template <typename Record>
int handOut(std::vector<Record> records, uint32_t node, int port, Record** out, uint32_t* count)
{
    std::erase_if(records, [&](const Record& one) {
        const GePort* holder = findExtensionPort(one.uport);
        return !holder || (port != esmAllPorts && one.uport != port) ||
               (node != esmAllNodes && node != nodeOf(holder->slot, one.dp));
    });
    *count = records.size();
    *out = records.empty() ? nullptr : static_cast<Record*>(malloc(records.size() * sizeof(Record)));
    std::ranges::copy(records, *out);
    return 0;
}

// The family is part of the place, so the callers compare addresses only between records of the
// same family.
bool samePlace(const auto& a, const auto& b)
{
    return a.uport == b.uport && a.dp == b.dp && a.family == b.family;
}

auto findInterface(const esm_ipaddr_rec& asked)
{
    return std::ranges::find_if(extension().interfaces, [&](const auto& one) {
        return samePlace(one, asked) && ipaddr_comp(one.address, asked.address, one.family) == 0;
    });
}

// The mask belongs to a route's identity, the gateway does not. Two routes to one network that
// differ only in the gateway therefore count as the same.
auto findRoute(const esm_iproute_rec& asked)
{
    return std::ranges::find_if(extension().routes, [&](const auto& one) {
        return samePlace(one, asked) && ipaddr_comp(one.address, asked.address, one.family) == 0 &&
               ipaddr_comp(one.mask, asked.mask, one.family) == 0;
    });
}

bool leadsToGateway(const esm_ipaddr_rec& interface, const esm_iproute_rec& route)
{
    for (size_t i = 0; i < sizeof route.gateway; ++i)
        if ((interface.address[i] ^ route.gateway[i]) & interface.mask[i])
            return false;
    return samePlace(interface, route);
}

int checkGateway(const esm_iproute_rec& route)
{
    const auto leads = [&](const auto& interface) { return leadsToGateway(interface, route); };
    return std::ranges::any_of(extension().interfaces, leads) ? 0 : esmRefusal("No interface reaches the gateway.");
}

// Changes an interface by what the request supplies, or leaves it unchanged when a value is not valid.
int change(esm_ipaddr_rec& interface, const esm_ipaddr_rec& request)
{
    // Both checks stand before the first assignment, because a request that fails halfway would
    // otherwise leave a half-changed interface. Only values whose bit is set in changeMask are
    // checked and taken over.
    if (request.changeMask & ESM_IP_MTU && (request.mtu < 1280 || request.mtu > 9216))
        return esmRefusal("The MTU must lie between 1280 and 9216.");
    if (request.changeMask & ESM_IP_VLAN && request.vlan > 4094)
        return esmRefusal("The VLAN id must lie below 4095.");
    if (request.changeMask & ESM_IP_MASK)
        memcpy(interface.mask, request.mask, sizeof interface.mask);
    if (request.changeMask & ESM_IP_MTU)
        interface.mtu = request.mtu;
    if (request.changeMask & ESM_IP_VLAN)
        interface.vlan = request.vlan;
    // The LAN bit stays as the interface has it, and only the special MTU bit is taken from the
    // request.
    if (request.changeMask & ESM_IP_SPECIAL_MTU)
        interface.ifFlags = (interface.ifFlags & esm_ipaddr_rec::LAN) | (request.ifFlags & esm_ipaddr_rec::SPECIAL_MTU);
    return 0;
}

esm_iproute_rec routeToNetworkOf(const esm_ipaddr_rec& interface)
{
    esm_iproute_rec route{
        .uport = interface.uport, .family = interface.family, .dp = interface.dp, .status = UP | CONNECTED};
    for (size_t i = 0; i < sizeof route.address; ++i) {
        route.mask[i] = interface.mask[i];
        route.address[i] = interface.address[i] & interface.mask[i];
    }
    return route;
}

void writeFlags(char* text, uint32_t status)
{
    std::string letters;
    for (int bit = 0; bit < 5; ++bit)
        if (status & 1 << bit)
            letters += {"URGSC"[bit], ' '};
    // Cuts off the blank after the last letter: UP | GATEWAY | STATIC gives "U G S ", of which 5
    // characters are printed. max keeps the precision at 0 when no bit is set, as printf ignores a
    // negative one.
    snprintf(text, esmFlagsTextSize, "%.*s", std::max(int(letters.size()) - 1, 0), letters.c_str());
}

} // namespace

int esm_get_node(int slot, int dp, uint32_t* node)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // A slot counts as present if it has at least one GE port; LAN ports are not looked at.
    const auto isThere = [&](const auto& port) { return port.second.slot == slot; };
    if (dp < 0 || dp >= dataProcessorsPerSlot || std::ranges::none_of(model().gePorts, isThere))
        return esmRefusal("No such data processor.");
    *node = nodeOf(slot, dp);
    return 0;
}

int esm_ipaddr_get(int, uint32_t node, int port, int, esm_ipaddr_rec** out, uint32_t* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    auto interfaces = extension().interfaces;
    // The status is worked out on the copy at each query, so the stored interfaces need no update
    // when a port goes on or off line.
    for (auto& one : interfaces)
        one.status = isGePortOnline(one.uport) ? UP | RUNNING : UP;
    return handOut(std::move(interfaces), node, port, out, count);
}

int esm_ipaddr_add(int, const esm_ipaddr_rec* request)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!findExtensionPort(request->uport))
        return esmRefusal("No such port.");
    if (findInterface(*request) != extension().interfaces.end())
        return esmRefusal("The interface exists already.");
    esm_ipaddr_rec added = *request;
    // Set before change(), which keeps the LAN bit it finds. The bit thus depends on the table
    // that holds the port and not on the request.
    added.ifFlags = extension().lanPorts.contains(added.uport) ? esm_ipaddr_rec::LAN : 0;
    const int code = change(added, *request);
    // The new interface enters the model only after its values have passed the checks.
    if (code == 0)
        extension().interfaces.push_back(added);
    return code;
}

int esm_ipaddr_mod(int, const esm_ipaddr_rec* request)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto found = findInterface(*request);
    // change() works on the stored interface itself, which is found by port, data processor,
    // family and address. The address can therefore not be changed this way.
    return found != extension().interfaces.end() ? change(*found, *request) : esmRefusal("No such interface.");
}

int esm_ipaddr_del(int, const esm_ipaddr_rec* request)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto found = findInterface(*request);
    if (found == extension().interfaces.end())
        return esmRefusal("No such interface.");
    // Refuses as soon as one stored route has its gateway in the interface's network, even if
    // another interface reaches that gateway too. Deleting the routes first makes the interface
    // removable.
    if (std::ranges::any_of(extension().routes, [&](const auto& route) { return leadsToGateway(*found, route); }))
        return esmRefusal("A route uses the interface.");
    extension().interfaces.erase(found);
    return 0;
}

int esm_iproute_get(int, uint32_t node, int port, int, esm_iproute_rec** out, uint32_t* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    auto routes = extension().routes;
    // Adds a connected route for each interface to the copy of the stored ones, so that both kinds
    // pass through the same filter.
    for (const auto& interface : extension().interfaces)
        routes.push_back(routeToNetworkOf(interface));
    return handOut(std::move(routes), node, port, out, count);
}

int esm_iproute_add(int, const esm_iproute_rec* request)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (findRoute(*request) != extension().routes.end())
        return esmRefusal("The route exists already.");
    const int code = checkGateway(*request);
    // The status is set here and overrides whatever the request carries.
    if (code == 0)
        extension().routes.emplace_back(*request).status = UP | GATEWAY | STATIC;
    return code;
}

int esm_iproute_mod(int, const esm_iproute_rec* request)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto found = findRoute(*request);
    // checkGateway tests the request, which holds the new gateway. A code of 0 also means that the
    // route was found, so it may be dereferenced below.
    const int code = found == extension().routes.end() ? esmRefusal("No such route.") : checkGateway(*request);
    if (code == 0)
        memcpy(found->gateway, request->gateway, sizeof found->gateway);
    return code;
}

int esm_iproute_del(int, const esm_iproute_rec* request)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto found = findRoute(*request);
    if (found == extension().routes.end())
        return esmRefusal("No such route.");
    extension().routes.erase(found);
    return 0;
}

void esm_ipaddr_flags_ntos(char text[esmFlagsTextSize], uint32_t status)
{
    writeFlags(text, status);
}

void esm_iproute_flags_ntos(char text[esmFlagsTextSize], uint32_t status)
{
    writeFlags(text, status);
}

// Answers a path probe from the table pathMtus, whose keys are addresses as text, so an entry must
// be spelled the way ip_ntop writes it. The probe is kept in the model as lastProbe. An unknown
// destination is no error: the call returns 0 with attempts that saw no peer and the smallest
// probe size as MTU. The reply is malloc'ed and left to the caller.
int esm_iptool_pmtu(int, const EsmPathProbe* probe, EsmPathReply** out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    extension().lastProbe = *probe;
    char destination[46];
    ip_ntop(destination, probe->destination, probe->family);
    const auto known = extension().pathMtus.find(destination);
    *out = static_cast<EsmPathReply*>(malloc(sizeof **out));
    const bool answers = known != extension().pathMtus.end();
    **out = usedMemory<EsmPathReply>();
    // The whole reply was filled by usedMemory just before, so the attempts and the MTU must be
    // set after it.
    std::ranges::fill((*out)->attempts, answers ? EsmPathReply::PEER_SEEN : 0);
    (*out)->mtu = answers ? known->second : esmSmallestProbe;
    return 0;
}
