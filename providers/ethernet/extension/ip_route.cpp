// Zorvant_IPRoute: the IP routes of GE and LAN ports.
#include "platform/log.h"
#include "platform/text/extension_codes.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/ethernet/extension/classes.h"
#include "providers/ethernet/extension/ip_selector.h"

namespace mox {

namespace {

constexpr char noGateway[] = "*";
constexpr uint32_t keyFields = ESM_IP_PORT | ESM_IP_DP | ESM_IP_ADDRESS | ESM_IP_MASK;

const IpKeys keys{{ZORVANT_IPROUTE_SLOTPORT_ID, ZORVANT_IPROUTE_SLOTNUMBER_ID, ZORVANT_IPROUTE_GIGEPORTNUMBER_ID},
                  ZORVANT_IPROUTE_DP_ID,
                  ZORVANT_IPROUTE_IPADDRESS_ID,
                  ZORVANT_IPROUTE_NETMASK_ID,
                  ZORVANT_IPROUTE_PREFIXLENGTH_ID,
                  nullptr,
                  MOX_INVALID_PARAMETER};

const SelectorRules getAndDeleteRules{keys, Prefix::Required, "IP Address should not contain the prefix length.",
                                      "ip-prefix-length is not specified"};
const SelectorRules createAndSetRules{keys, Prefix::Required, "IP Address should not contain prefix length.",
                                      "ip-prefix-length is not specified"};

std::string gatewayOf(const esm_iproute_rec& route)
{
    constexpr uint8_t none[16]{};
    return ipaddr_comp(route.gateway, none, route.family) == 0 ? noGateway : ipText(route.gateway, route.family);
}

// Whether a route is link-local or multicast. REST clients do not see those.
bool isHidden(const MOX_Session* session, const esm_iproute_rec& route)
{
    constexpr struct {
        const char* word;
    } hidden[] = {{"fe80"}, {"ff01"}, {"ff02"}};
    return isRestSession(session) && route.family == IP_V6 &&
           findWord(hidden, ipText(route.address, IP_V6), Match::LeadingAnyCase);
}

EsmRecords<esm_iproute_rec> routesOf(const MOX_Session* session, uint32_t node, int32_t port)
{
    auto routes = fetchRecords(esm_iproute_get, session, node, port);
    std::erase_if(routes.all, [&](const auto& route) { return isHidden(session, route); });
    return routes;
}

// ---- Enumerations

void addRoute(MOX_Session* session, MOX_Instance& object, const esm_iproute_rec& route, Detail detail)
{
    set(session, object, keys.dp, route.dp);
    if (isRestSession(session)) {
        set(session, object, keys.address, ipText(route.address, route.family));
        set(session, object, keys.prefixLength, prefixLengthOf(route));
    } else {
        set(session, object, keys.address, addressWithPrefix(route));
    }
    if (detail == Detail::Keys)
        return;
    set(session, object, ZORVANT_IPROUTE_GATEWAY_ID, gatewayOf(route));
    set(session, object, ZORVANT_IPROUTE_STATUSFLAGS_ID, flagsText(esm_iproute_flags_ntos, route.status, 44));
}

// Lists the routes of one GE port. Returns the extension manager's code.
int getIPRouteObjects_Quorbel(MOX_Session* session, ListBuilder& list, SlotPort place, Detail detail)
{
    const EsmPort port = esmPortAt(place);
    if (!port.isPresent())
        return 0;
    const auto routes = routesOf(session, esmAllNodes, port.number);
    for (const auto& route : routes.all) {
        auto& object = list.addBare();
        set(session, object, keys.port.slot, place.slot);
        set(session, object, keys.port.port, place.port);
        if (isRestSession(session))
            set(session, object, keys.port.slotPort, slotPortText(place));
        addRoute(session, object, route, detail);
        if (isRestSession(session) && route.family == IP_V4)
            set(session, object, keys.netMask, ipText(route.mask, IP_V4));
    }
    return routes.status;
}

// Lists the routes of all GE ports in the logical switch.
int mox_getIPRoutes_Quorbel(MOX_Session* session, ListBuilder& list, Detail detail)
{
    for (const GigePort& port : gigePorts())
        if (const int code = getIPRouteObjects_Quorbel(session, list, {port.slot, port.port}, detail))
            return code;
    return 0;
}

// Lists the routes of all extension slots.
int mox_getIPRoutes_Quorbel_rest(MOX_Session* session, ListBuilder& list, Detail detail)
{
    const auto ports = allEsmPorts();
    if (ports.empty())
        return 0;
    const auto routes = routesOf(session, esmAllNodes, esmAllPorts);
    auto ofPort = routes.byPort();
    for (const EsmPort& port : ports) {
        for (const auto& route : ofPort[port.number]) {
            auto& object = list.addBare();
            set(session, object, keys.port.slotPort, port.restName());
            addRoute(session, object, route, detail);
        }
    }
    return routes.status;
}

MOX_Result finish(ListBuilder& list, int code, Detail detail, IfNone form)
{
    if (code == 0)
        return list.finish(form);
    return list.error(extensionError(code, "Failed to get iproute"), opcodeOf(detail));
}

MOX_Result listRoutes(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn, MOX_InstanceList* out,
                      Detail detail)
{
    ListBuilder list(session, id, targetWwn, out);
    if (isRestSession(session))
        return finish(list, mox_getIPRoutes_Quorbel_rest(session, list, detail), detail, IfNone::AddEmptyList);
    return finish(list, mox_getIPRoutes_Quorbel(session, list, detail), detail, IfNone::NoEntries);
}

// ---- Get

constexpr FillRule<esm_iproute_rec> rules[] = {
    {IPROUTE_DP, showField<&esm_iproute_rec::dp>},
    {IPROUTE_IPADDRESS, [](auto& get) { get.value(ipText(get.from.address, get.from.family)); }},
    {IPROUTE_NETMASK, getNetMask},
    {IPROUTE_PREFIXLENGTH, [](auto& get) { get.value(prefixLengthOf(get.from)); }},
    {IPROUTE_GATEWAY, [](auto& get) { get.value(gatewayOf(get.from)); }},
    {IPROUTE_STATUSFLAGS, [](auto& get) { get.value(flagsText(esm_iproute_flags_ntos, get.from.status, 126)); }},
};

esm_iproute_rec lookUp(const ObjectRequest& request)
{
    const IpSelector selector = readSelector(request, getAndDeleteRules);
    const int32_t length =
        ip_get_pfx(readMask(request, getAndDeleteRules, selector).value().data(), selector.address.family);
    const auto routes = routesOf(request.session, selector.node, selector.port);
    if (routes.status != 0) {
        MOX_LOG(Failure, "%s: Could not find IP route with given parameters", mox_esm_lasterr(routes.status).c_str());
        request.refuse(MOX_NO_DATA, "Requested Extension IP route not found");
    }
    for (const auto& route : routes.all)
        if (isSelected(route, selector, length))
            return route;
    request.refuse(MOX_NO_DATA, "Requested Extension IP route not found.");
}

// ---- Create, Set and Delete

esm_iproute_rec requestedRoute(const ObjectRequest& request, const uint8_t* targetWwn, const SelectorRules& rules)
{
    requireExtensionForRest(request.session);
    if (!isExtensionSwitch(request.session))
        fail(MOX_INVALID_PARAMETER, "Operation Not Supported");
    requireAdminDomainControl(request, targetWwn);
    const IpSelector selector = readSelector(request, rules);
    esm_iproute_rec route{.unassigned = 0xffff};
    putSelector(route, selector, readMask(request, rules, selector));
    return route;
}

// Reads a static route from a request. A route without a gateway gives no value, because it exists as long as its
// interface.
std::optional<esm_iproute_rec> requestedStaticRoute(const ObjectRequest& request, const uint8_t* targetWwn)
{
    auto route = requestedRoute(request, targetWwn, createAndSetRules);
    const std::string gateway(givenText(request, ZORVANT_IPROUTE_GATEWAY_ID));
    if (gateway.empty())
        refuseLogged(request, MOX_MISSING_KEY, "IP gateway is not specified");
    if (gateway == noGateway) {
        MOX_LOG(Failure, "Skipping non-static routes");
        return std::nullopt;
    }
    const int family = readIpAddress(route.gateway, gateway);
    if (family <= 0)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid Gateway IP Address");
    if (family != route.family)
        request.refuse(MOX_INVALID_PARAMETER, "IP Version mismatch for destination / gateway.");
    if (isRestSession(request.session) && find(request.instance, ZORVANT_IPROUTE_STATUSFLAGS_ID))
        refuseLogged(request, MOX_INVALID_PARAMETER, readOnlyGiven);
    return route;
}

} // namespace

MOX_Result getIPRoutesPerPort(MOX_Session* session, const uint8_t* targetWwn, SlotPort place, Detail detail,
                              MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_IPROUTE_ID, targetWwn, out);
    const int code = isExtensionSwitch(session) ? getIPRouteObjects_Quorbel(session, list, place, detail) : 0;
    return finish(list, code, detail, IfNone::NoEntries);
}

} // namespace mox

MOX_Result mox::mox_EnumerateIPRouteInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    return listRoutes(session, id, targetWwn, out, Detail::Keys);
}

MOX_Result mox::mox_EnumerateIPRouteInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                              MOX_InstanceList* out)
{
    return listRoutes(session, id, targetWwn, out, Detail::Whole);
}

MOX_Result mox::mox_GetIPRouteInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    if (!isExtensionSwitch(session))
        return success();
    const auto route = lookUp({session, *instance, MOX_OP_GET});
    if (!isRestSession(session))
        check(MOX_AddAllProperties(session, instance));
    return fillFrom(session, *instance, route, rules);
}

MOX_Result mox::mox_CreateIPRouteInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    if (auto route = requestedStaticRoute(request, targetWwn)) {
        markSupplied(*route, keyFields | ESM_IP_GATEWAY);
        reportEsmFailure(request, esm_iproute_add(mox_get_extension_app_name(session), &*route),
                         "Failed to create IP route.");
    }
    return success();
}

MOX_Result mox::mox_SetIPRouteInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    if (const auto route = requestedStaticRoute(request, targetWwn))
        reportEsmFailure(request, mox_esm_get_set_error(esm_iproute_mod(mox_get_extension_app_name(session), &*route)),
                         "Failed to modify IP route.");
    return success();
}

MOX_Result mox::mox_DeleteIPRouteInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    auto route = requestedRoute(request, targetWwn, getAndDeleteRules);
    markSupplied(route, keyFields);
    reportEsmFailure(request, esm_iproute_del(mox_get_extension_app_name(session), &route),
                     "Failed to delete IP route.");
    return success();
}
