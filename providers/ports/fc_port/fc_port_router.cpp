// Zorvant_SwitchFCPort: EX-ports, which attach other fabrics to the FC router of the switch.
#include <arpa/inet.h>

#include "providers/common/service_errors.h"
#include "providers/fcr/fcr.h"
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/ls.h"

namespace mox {

namespace {

// Comes from no call; applyExPort puts it into the error that it builds itself.
constexpr int32_t notOnThisSwitch = 0x50000;

// ---- Configuration

void getIsExPort(FcPortGet& get)
{
    get.value(get.isA(PortRecord::EX_PORT));
}

// Wraps another getter so that it runs for EX-ports only. Around getField it adds this condition
// to the one on the configuration.
template <void (*rule)(FcPortGet&)>
void ofExPort(FcPortGet& get)
{
    if (get.onlyIf(get.isA(PortRecord::EX_PORT)))
        rule(get);
}

// One getter for many properties: the member pointer picks the field at compile time.
template <auto ExPortConfig::*field>
void getField(FcPortGet& get)
{
    if (get.hasExPortConfig())
        get.value(get.exPort().config.*field);
}

void getFrontDomain(FcPortGet& get)
{
    constexpr int32_t negotiated = 1;
    const auto& config = get.exPort().config;
    // The domain from the negotiation is shown only if frontState is 1; in any other state it is
    // the configured one. setFrontDomain always writes the configured one.
    if (get.hasExPortConfig())
        get.value(config.frontState == negotiated ? config.frontDomain : config.domain);
}

// Clients see the two formats as 1 and 2, and any other as 3.
int32_t shownPidFormat(const ExPortConfig& config)
{
    switch (config.pidFormat) {
    case FabricParameters::PORT_ID_FORMAT_1:
        return 1;
    case FabricParameters::PORT_ID_FORMAT_2:
        return 2;
    default:
        return 3;
    }
}

void getPidFormat(FcPortGet& get)
{
    if (get.hasExPortConfig())
        get.value(shownPidFormat(get.exPort().config));
}

template <auto ExPortConfig::*field>
void setField(FcPortSet& set)
{
    using Field = std::decay_t<decltype(set.changes.exPort.*field)>;
    // The check uses the type of the field, because the cast below would cut off a larger value.
    // For a uint8_t field, 256 is refused instead of becoming 0.
    if (!std::in_range<Field>(set.integer()))
        return set.reportInvalid("invalid parameter");
    set.changes.exPort.*field = static_cast<Field>(set.integer());
    // Nothing reaches the port yet. applyExPort writes all noted fields in one call, and does so
    // only if this flag is set.
    set.changes.exPortChanged = true;
}

// Takes a format as a Get shows it, or in the form of the router service. The one that the port has is no change.
void setPidFormat(FcPortSet& set)
{
    // If the configuration cannot be read, the comparison is skipped and the value is noted like
    // any other.
    if (ExPortConfig now{}; isw_get_ex_cfg(set.port, &now) == 0 && set.integer() == shownPidFormat(now))
        return;
    // This checks the range and sets the flag, storing the value as given. It must come before the
    // lines that replace 1 and 2 by the service's constants, or it would overwrite them.
    setField<&ExPortConfig::pidFormat>(set);
    if (set.integer() == 1)
        set.changes.exPort.pidFormat = FabricParameters::PORT_ID_FORMAT_1;
    else if (set.integer() == 2)
        set.changes.exPort.pidFormat = FabricParameters::PORT_ID_FORMAT_2;
}

void setIsExPort(FcPortSet& set)
{
    enum : uint8_t { Enable = 1, Disable = 2 };
    const int64_t wanted = set.integer();
    // A REST request that asks for what the port already is leaves the flag alone, so that this
    // property by itself causes no write.
    if (set.isRest() && (wanted != 0) == hasKind(set.port, PortRecord::EX_PORT))
        return;
    // Off is 2 here, not 0, so the value of the property cannot be copied as it is.
    if (wanted == 0 || wanted == 1)
        set.changes.exPort.admin = wanted == 1 ? Enable : Disable;
    set.changes.exPortChanged = true;
}

void setEdgeFabric(FcPortSet& set)
{
    const int64_t fabricId = set.integer();
    if (!isFabricId(fabricId)) {
        set.report(fcr::routerError(MOX_FAILED, fcr::invalidFabricId));
        // Stopping also keeps applyExPort from writing the fields that earlier rules have noted.
        return set.stop();
    }
    ExPortConfig now{};
    // The present id is needed for the comparison below, so a failed read ends the Set, unlike in
    // setPidFormat.
    if (const int code = isw_get_ex_cfg(set.port, &now)) {
        addObjectError(set.session, set.instance, mox_get_fcr_errstr(code));
        return set.stop();
    }
    // The fabric id that the port already has is no change, and alone does not make the configuration be written.
    const bool wasChanged = set.changes.exPortChanged;
    setField<&ExPortConfig::edgeFabricId>(set);
    // setField has just set the flag, hence the copy made before it. With id 5 on the port and 5
    // in the request, the flag stays as it was; with 6 it becomes true.
    set.changes.exPortChanged = wasChanged || now.edgeFabricId != fabricId;
}

void setFrontDomain(FcPortSet& set)
{
    if (fcr::isDomain(set.integer()))
        return setField<&ExPortConfig::domain>(set);
    set.report(fcr::routerError(MOX_FAILED, "Invalid Domain ID. Enter a valid domain ID in the range [1-239]"));
    set.stop();
}

// ---- The edge fabric, as seen in the routes through the port

using Routes = std::vector<const IswRoute*>;

// Like the other functions on routes here, it needs at least one route, which getOfEdge makes sure
// of.
std::string principalOf(const Routes& routes)
{
    return wwnText(routes.back()->principalWwn);
}

std::string fabricNameOf(const Routes& routes)
{
    return std::string(textOfField(routes.back()->fabricName));
}

std::string ipv4Of(const Routes& routes)
{
    const uint32_t address = routes.front()->ipv4;
    return format("%u.%u.%u.%u", address >> 24, address >> 16 & 0xff, address >> 8 & 0xff, address & 0xff);
}

std::string ipv6Of(const Routes& routes)
{
    char text[INET6_ADDRSTRLEN] = "";
    for (const auto* route : routes) {
        // One route with an unusable or unset address makes the whole value empty. Otherwise the
        // buffer ends up with the address of the last route.
        if (!inet_ntop(AF_INET6, route->ipv6, text, sizeof text) || textOfField(text) == "::")
            return "";
    }
    return text;
}

// Joins a text function with the domain from which the routes are read, either fgetMyDomain or
// domainInFabric.
template <std::string (*textOfRoutes)(const Routes&), int32_t (*ownDomain)(SwitchHandle)>
void getOfEdge(FcPortGet& get)
{
    if (!get.onlyIf(get.isA(PortRecord::EX_PORT) && get.isOnline()))
        return;
    const int32_t domain = ownDomain(get.handle);
    // An invalid domain gives empty text, whereas a valid one without routes gives no value at
    // all.
    if (!fcr::isDomain(domain))
        return get.value("");
    if (const auto routes = get.routesFrom(domain); !routes.empty())
        get.value(textOfRoutes(routes));
}

// ---- The cost of the route through the port, which is set without waiting for other properties

void getCost(FcPortGet& get)
{
    get.value(get.exPort().config.portCost);
}

void setCost(FcPortSet& set)
{
    // This code gets a text of its own; the others are put into words by mox_get_fcr_errstr. None
    // of them stops the Set.
    constexpr int servedByAnother = -6;
    const int code = isw_set_rport_cost(set.port, numberIn(set.property));
    if (code == servedByAnother)
        set.report(fcr::routerError(MOX_FAILED, "Cost cannot be set for agent port."));
    else if (code != 0)
        addObjectError(set.session, set.instance, mox_get_fcr_errstr(code));
}

// Only SWITCHFCPORT_FCROUTERPORTCOST is limited to these two costs. SWITCHFCPORT_FCRROUTERPORTCOST
// goes to setCost directly.
void setUsualCost(FcPortSet& set)
{
    if (set.integer() != 1000 && set.integer() != 10'000)
        return set.report(fcr::routerError(MOX_FAILED, "Only 1000 and 10,000 are the valid router port costs."));
    setCost(set);
}

// A getter and setter in one row need not use the same field:
// SWITCHFCPORT_EXPORTNEGOTIATEFABRICPARAM reads frontState but writes negotiate.
constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_ISEXPORTLOCKED, getIsExPort, setIsExPort},
    {SWITCHFCPORT_ISEXPORTLOCKEDV2, getIsExPort, setIsExPort},
    {SWITCHFCPORT_FCROUTERPORTCOST, ofExPort<getCost>, setUsualCost},
    {SWITCHFCPORT_EXPORTFABRICID, getField<&ExPortConfig::edgeFabricId>, setField<&ExPortConfig::edgeFabricId>},
    {SWITCHFCPORT_EXPORTEDGEFABRICID, ofExPort<getField<&ExPortConfig::edgeFabricId>>, setEdgeFabric},
    {SWITCHFCPORT_DESTFABPRINCIPALWWN, getOfEdge<principalOf, fgetMyDomain>},
    {SWITCHFCPORT_NEIGHBORFABRICNAME, getOfEdge<fabricNameOf, fgetMyDomain>},
    {SWITCHFCPORT_EXPORTRATOV, getField<&ExPortConfig::resourceTimeout>, setField<&ExPortConfig::resourceTimeout>},
    {SWITCHFCPORT_EXPORTEDTOV, getField<&ExPortConfig::errorTimeout>, setField<&ExPortConfig::errorTimeout>},
    {SWITCHFCPORT_EXPORTDOMAINID, getField<&ExPortConfig::domain>, setFrontDomain},
    {SWITCHFCPORT_EXPORTEDGEDOMAINID, ofExPort<getFrontDomain>, setFrontDomain},
    {SWITCHFCPORT_EXPORTDOMAINOFFSET, getField<&ExPortConfig::domainOffset>},
    {SWITCHFCPORT_EXPORTPIDFORMAT, getPidFormat, setPidFormat},
    {SWITCHFCPORT_EXPORTINTEROPMODE, getField<&ExPortConfig::interopMode>, setField<&ExPortConfig::interopMode>},
    {SWITCHFCPORT_EXPORTNEGOTIATEFABRICPARAM, getField<&ExPortConfig::frontState>, setField<&ExPortConfig::negotiate>},
    {SWITCHFCPORT_NBRSWITCHIPV4, getOfEdge<ipv4Of, domainInFabric>},
    {SWITCHFCPORT_NBRSWITCHIPV6, getOfEdge<ipv6Of, domainInFabric>},
    {SWITCHFCPORT_FCRROUTERPORTCOST, getCost, setCost},
};

} // namespace

void setExPortDefaults(ExPortConfig& config)
{
    // Has to come first, since it clears the markers set below. They are needed because
    // applyExPort passes the whole structure, including fields that the request does not mention.
    config = {};
    config.resourceTimeout = config.errorTimeout = EX_TIMEOUT_UNCHANGED;
    config.pidFormat = EX_PID_FORMAT_UNCHANGED;
    config.interopMode = config.negotiate = EX_MODE_UNCHANGED;
}

void applyExPort(FcPortSet& set)
{
    if (!set.changes.exPortChanged)
        return;
    // The base switch is compared only for REST requests and with virtual fabrics enabled.
    // Stopping here also skips the later steps, from applyEport to applyDistance.
    if (set.isRest() && VF_ENABLED() && ls_mgr_get_bs() != getMySwitch()) {
        addObjectError(set.session, set.instance,
                       libraryError(notOnThisSwitch, "EX-Port related operations are allowed on base switch only, "
                                                     "not on any other logical switch."));
        return set.stop();
    }
    const int code = isw_set_ex_cfg(set.port, &set.changes.exPort);
    // A negative code is reported but does not stop the Set, so the remaining steps still run.
    if (code < 0)
        return addObjectError(set.session, set.instance, mox_get_fcr_errstr(code));
    char text[1024] = "";
    if (code > 0)
        bestEffort(isw_get_err_string(code, text, sizeof text));
    // Without a property the warning is reported on the object, as the write covers several
    // properties. For code 0 this does nothing.
    set.reportCode(nullptr, code, text);
}

const FcPortRules fcPortRouterRules = rules;

} // namespace mox
