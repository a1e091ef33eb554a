// Zorvant_FCRouter and Zorvant_FibrechannelRouter: the FC routers of the backbone fabric.
#include "core/kit/query.h"
#include "platform/application_error.h"
#include "platform/switch/wwn.h"
#include "platform/text/addresses.h"
#include "platform/text/numbers.h"
#include "providers/fcr/backbone/backbone.h"
#include "tarix/fabric.h"
#include "tarix/fabric_switches.h"

using namespace mox;
using namespace mox::fcr;

namespace {

constexpr char routersNotRead[] = "Error retrieving routers information";

// The routers that the service lists.
struct Routers {
    Routers()
    {
        IswRouter* given = nullptr;
        status = isw_get_groups(&given);
        const Allocated<IswRouter> owner(given);
        missing = status != 0 || !given;
        for (const auto* router = given; !missing && (router->backboneFabricId != 0 || router->domain != 0); ++router)
            found.push_back(*router);
    }

    int32_t status;
    bool missing;
    std::vector<IswRouter> found;
};

// A router, with what the fabric knows about its switch. A field that cannot be read has no value. For a switch that
// has left the fabric, the addresses and the name are empty.
struct Router : IswRouter {
    std::optional<Wwn> wwn{};
    std::optional<SwitchAddresses> addresses = SwitchAddresses{};
    std::optional<std::string> name = "";
};

template <size_t nameSize>
Router describe(const IswRouter& listed)
{
    Router router{listed};
    const auto domain = static_cast<int>(listed.domain);
    if (fabGetIpAddr2(domain, SWITCH_ETHERNET, &*router.addresses) != 0)
        router.addresses.reset();
    char name[nameSize]{};
    router.name = fabGetName(domain, name, sizeof name) < 0 ? std::nullopt : std::optional(textOfField(name));
    if (Wwn wwn{}; ffabGetWwn(switchHandle(), domain, wwn.data()) != -1)
        router.wwn = wwn;
    return router;
}

void getWwn(GetFrom<Router>& get)
{
    if (!get.from.wwn)
        return get.report(applicationError(MOX_FAILED, "Could not get WWN for the specified Did"));
    get.value(wwnText(get.from.wwn->data()));
}

template <auto Router::*part, auto rule>
void from(GetFrom<Router>& get)
{
    if (get.from.*part)
        rule(get, *(get.from.*part));
    else
        get.unsupported();
}

void getName(GetFrom<Router>& get, const std::string& name)
{
    get.value(name);
}

void getAddresses(GetFrom<Router>& get, const SwitchAddresses& addresses)
{
    const auto& [ipv4, ipv6] = addresses;
    const MapEntry entries[] = {{"IPv6", ipv6Text(ipv6)}, {"IPv4", getIPAddrFromInt(ipv4)}};
    get.maps(entries);
}

constexpr FillRule<Router> rules[] = {
    {FCROUTER_ROUTERDID, [](auto& get) { get.value(get.from.domain); }},
    {FCROUTER_ROUTERWWN, getWwn},
    {FCROUTER_BACKBONEFID, [](auto& get) { get.value(get.from.backboneFabricId); }},
    {FCROUTER_IPADDRESSES, from<&Router::addresses, getAddresses>},
    {FCROUTER_SWITCHNAME, from<&Router::name, getName>},
};

void getRestWwn(GetFrom<Router>& get)
{
    const Wwn wwn = get.from.wwn.value_or(Wwn{});
    get.value(wwn[0] == 0 ? "" : wwnText(wwn.data()));
}

void getRestIpv4(GetFrom<Router>& get, const SwitchAddresses& addresses)
{
    get.value(getIPAddrFromInt(addresses.ipv4));
}

void getRestIpv6(GetFrom<Router>& get, const SwitchAddresses& addresses)
{
    const auto text = ipv6Text(addresses.ipv6);
    get.value(text.starts_with("::") ? "" : text);
}

constexpr FillRule<Router> restRules[] = {
    {FIBRECHANNELROUTER_DOMAINID, [](auto& get) { get.from.domain ? get.value(get.from.domain) : get.unsupported(); }},
    {FIBRECHANNELROUTER_ROUTERWWN, getRestWwn},
    {FIBRECHANNELROUTER_IPV4ADDRESS, from<&Router::addresses, getRestIpv4>},
    {FIBRECHANNELROUTER_IPV6ADDRESS, from<&Router::addresses, getRestIpv6>},
    {FIBRECHANNELROUTER_SWITCHNAME, from<&Router::name, getName>},
};

mox_obj_err_t restListError(int32_t status)
{
    constexpr Word<> texts[] = {
        {"FC Router daemon is not running.", ISW_NOT_RUNNING},
        {"FC Router is busy. Please try again later.", ISW_BUSY},
    };
    return libraryError(status != 0 ? status : MOX_FAILED,
                        wordOfValue(texts, status, "Error retrieving routers information."));
}

} // namespace

MOX_Result mox::mox_EnumerateFCRouterInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                  MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const Routers routers;
    if (routers.status == ISW_NOT_RUNNING)
        return list.error(libraryError(MOX_NOT_FOUND, notRunning));
    if (routers.missing)
        return list.error(routerError(routers.status, routersNotRead));
    for (const auto& router : routers.found)
        set(session, list.addBare(), ZORVANT_FCROUTER_ROUTERDID_ID, router.domain);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_GetFCRouterInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    constexpr size_t nameSize = 128;
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const int64_t domain = request.requiredInteger(ZORVANT_FCROUTER_ROUTERDID_ID, "Missing key property: RouterDid");
    const Routers routers;
    if (routers.missing)
        request.refuse(readError(routers.status, routersNotRead, notRunning));
    const auto router = std::ranges::find(routers.found, domain, &IswRouter::domain);
    if (router == routers.found.end())
        request.refuse(routerError(MOX_FAILED, "Required router not present in the fabric"));
    return fillFrom(session, *instance, describe<nameSize>(*router), rules);
}

MOX_Result mox::mox_EnumerateFibrechannelRouterInstances(MOX_Session* session, const MOX_ClassId* id,
                                                         const uint8_t* targetWwn, MOX_InstanceList* out)
{
    constexpr size_t nameSize = 33;
    ListBuilder list(session, id, targetWwn, out);
    uint16_t state = 0;
    if (const int status = isw_get_fcr_state(&state))
        return list.error(libraryError(status, "Internal error, cannot talk to FC Router daemon."),
                          MOX_OP_ENUMERATE_INSTANCES);
    std::vector<IswRouter> routers;
    if (state != ISW_DISABLED && state != ISW_BEING_DISABLED && !switchIsDisabled() && is_base_switch_on()) {
        Routers listed;
        if (listed.missing)
            return list.error(restListError(listed.status), MOX_OP_ENUMERATE_INSTANCES);
        routers = std::move(listed.found);
    }

    const auto query = singleQuery(*session, "domain-id");
    if (query.kind == SingleQuery::Several)
        return list.error(libraryError(MOX_QUERY_NOT_SUPPORTED, "Multi-parameter queries are not supported"));
    if (query.kind == SingleQuery::OtherName)
        return failure(MOX_UNKNOWN_QUERY);
    if (query.kind == SingleQuery::Given) {
        const uint32_t wanted = parseNumber<uint32_t>(query.value).value_or(0);
        if (!isDomain(wanted))
            return list.error(libraryError(MOX_INVALID_PARAMETER, "Invalid domain-id property"));
        std::erase_if(routers, [&](const IswRouter& router) { return router.domain != wanted; });
    }

    const auto domains = fabricDomains();
    for (const auto& router : routers) {
        const bool isInFabric = std::ranges::count(domains, router.domain) > 0;
        list.add(isInFabric ? describe<nameSize>(router) : Router{router}, restRules);
    }
    return list.finish(IfNone::AddEmptyList);
}
