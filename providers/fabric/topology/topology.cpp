// Zorvant_TopologyDomain, Zorvant_TopologyRoute and Zorvant_TopologyError: the fabric as its routing service sees it.
#include <mutex>

#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/ports/ports.h"
#include "platform/switch/switch_records.h"
#include "providers/fabric/topology/classes.h"
#include "tarix/fspf.h"
#include "tarix/isw.h"

namespace mox {
namespace {

// Whether the element's bit is set. Elements beyond the bitmap count as not set.
bool isSet(std::span<const uint32_t> bitmap, uint32_t element)
{
    return element / 32 < bitmap.size() && bitmap[element / 32] >> element % 32 & 1;
}

MapEntry portEntry(uint32_t port)
{
    return {"port", std::to_string(port), mox_ptype_uint32};
}

// ---- Domains

// Error texts, which differ between a Get and an enumeration.
struct Wording {
    struct Code {
        int fspf;
        int32_t result;
        const char* text;
    };
    const char* noRouterState;
    const char* noBitmap;
    std::span<const Code> codes;
    const char* otherCode;
};

constexpr Wording::Code getCodes[] = {
    {FSPF_NO_MEMORY, MOX_NO_RESOURCES, "Memory allocation failure"},
    {FSPF_API_ERROR, MOX_NOT_FOUND, "API errors getting topology data"},
    {FSPF_NO_DATA, MOX_NOT_FOUND, "Errors getting topology data"},
    {FSPF_BAD_DOMAIN, MOX_INVALID_PARAMETER, "Invalid domain ID specified"},
    {FSPF_UNREACHABLE, MOX_NO_RESOURCES, "Unreachable domain"},
    {FSPF_OWN_DOMAIN, MOX_INVALID_PARAMETER, "Input data is the local domain"},
};
constexpr Wording ofGet{"Errors getting current FCR state", "Error getting additional fabric data", getCodes,
                        "Unhandled error"};

constexpr Wording::Code enumerationCodes[] = {
    {FSPF_NO_MEMORY, MOX_NO_RESOURCES, "memory allocation failure"},
    {FSPF_API_ERROR, MOX_NOT_FOUND, "Problem getting FSPF topology data"},
    {FSPF_NO_DATA, MOX_NOT_FOUND, "Problems getting topology data"},
    {FSPF_BAD_DOMAIN, MOX_INVALID_PARAMETER, "Invalid domain ID provided"},
    {FSPF_OWN_DOMAIN, MOX_INVALID_PARAMETER, "Local switch's domain ID"},
};
constexpr Wording ofEnumeration{"Problems getting current FCR state", "Problems getting additional fabric data",
                                enumerationCodes, "Unexpected error"};

[[noreturn]] void failWith(int status, const Wording& wording)
{
    for (const auto& code : wording.codes)
        if (code.fspf == status)
            fail(code.result, code.text);
    fail(MOX_NOT_FOUND, wording.otherCode, status);
}

// The translate domains as a bitmap; no value while this switch is not an FC router.
using TranslateDomains = std::optional<std::array<uint32_t, 8>>;

TranslateDomains translateDomains(const Wording& wording)
{
    uint16_t state = 0;
    const int status = isw_get_fcr_state(&state);
    if (status == ISW_NOT_RUNNING)
        return {};
    if (status != 0)
        fail(MOX_NOT_FOUND, wording.noRouterState);
    TranslateDomains::value_type bitmap{};
    if (getLogicalDomainBitmap(bitmap.data()) != 0)
        fail(MOX_NOT_FOUND, wording.noBitmap);
    return state == ISW_DISABLED || state == ISW_BEING_DISABLED ? TranslateDomains() : bitmap;
}

std::vector<FspfDomain> readDomains(int domain, const Wording& wording)
{
    FspfDomain* answer = nullptr;
    const int status = fspfGetTopoDomainsInfo(domain, &answer);
    const Allocated<FspfDomain> owned(answer);
    if (status != 0)
        failWith(status, wording);
    return {answer, answer + (answer ? std::max(answer->records, 0) : 0)};
}

struct DomainGet : PropertyGet {
    DomainGet(MOX_Session* session, MOX_Instance& object, const FspfDomain& record, const TranslateDomains& translated)
        : PropertyGet(session, object), record(record), translated(translated)
    {
    }

    const FspfDomain& record;
    const TranslateDomains& translated;
};

void getIsTranslateDomain(DomainGet& get)
{
    if (get.translated)
        get.value(isSet(*get.translated, get.record.domain));
    else
        get.unsupported();
}

void getOutPorts(DomainGet& get)
{
    std::vector<MapEntry> ports;
    for (size_t i = 0; i < get.record.outPortCount && i < std::size(get.record.outPorts); ++i)
        ports.push_back(portEntry(get.record.outPorts[i]));
    get.maps(ports);
}

constexpr PropertyRule<DomainGet> domainRules[] = {
    {TOPOLOGYDOMAIN_DOMAINID, [](DomainGet& get) { get.value(get.record.domain); }},
    {TOPOLOGYDOMAIN_PATHCOUNT, [](DomainGet& get) { get.value(get.record.pathCount); }},
    {TOPOLOGYDOMAIN_METRIC, [](DomainGet& get) { get.value(get.record.metric); }},
    {TOPOLOGYDOMAIN_LOCALXLATEDOMAIN, getIsTranslateDomain},
    {TOPOLOGYDOMAIN_OUTPORTSLIST, getOutPorts},
};

// ---- Routes

// Reads the routes to a domain. Returns false when it has none.
bool readRoutes(int domain, FspfRoutes& routes)
{
    static std::mutex asking; // the service allows one thread at a time
    const std::lock_guard lock(asking);
    void* workArea = nullptr;
    const int status = fspfGetTopoDomRoutes(domain, &routes, &workArea);
    free(workArea);
    switch (status) {
    case 0:
    case FSPF_NO_ROUTES:
        return status == 0;
    case FSPF_BAD_DOMAIN:
        fail(MOX_INVALID_PARAMETER, "Invalid domain ID encountered", domain);
    case FSPF_NO_MEMORY:
        fail(MOX_NOT_FOUND, "Memory allocation failure", -1);
    case FSPF_API_ERROR:
        fail(MOX_NOT_FOUND, "API error", -2);
    default:
        fail(MOX_NOT_FOUND, "Unhandled error", status);
    }
}

void describeRoute(MOX_Session* session, MOX_Instance& object, const FspfRoutes& routes, const FspfRoutes::Route& route)
{
    std::vector<MapEntry> inPorts;
    for (const int32_t port : portsWhere([&](int32_t port) { return isSet(route.inPorts, port); }))
        inPorts.push_back(portEntry(port));
    set(session, object, ZORVANT_TOPOLOGYROUTE_DOMAINID_ID, routes.domain);
    set(session, object, ZORVANT_TOPOLOGYROUTE_HOPS_ID, routes.hops);
    set(session, object, ZORVANT_TOPOLOGYROUTE_OUTPORT_ID, route.outPort);
    setMaps(property(session, object, ZORVANT_TOPOLOGYROUTE_INPORTSLIST_ID), inPorts);
}

// ---- Errors

constexpr struct {
    DomainBitmap FspfErrors::*domains;
    const char* name;
} errorTypes[] = {
    {&FspfErrors::logicalIslRestricted, "logical-isl-restriction"},
    {&FspfErrors::nonRouting, "non-routing-domain-restriction"},
    {&FspfErrors::unreachable, "unreachable-domain"},
};

} // namespace

MOX_Result mox_GetTopologyDomainInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const auto translated = translateDomains(ofGet);
    const auto domain = findInteger(*instance, ZORVANT_TOPOLOGYDOMAIN_DOMAINID_ID);
    if (!domain)
        return failure(MOX_MISSING_KEY, "Errors parsing Domain ID key provided", -1);
    if (*domain > INT32_MAX) // the service might read a negative number as "all domains"
        failWith(FSPF_BAD_DOMAIN, ofGet);
    const auto records = readDomains(static_cast<int>(*domain), ofGet);
    if (records.empty())
        failWith(FSPF_NO_DATA, ofGet);
    DomainGet get(session, *instance, records[0], translated);
    return getProperties(get, domainRules);
}

MOX_Result mox_EnumerateTopologyDomainInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                MOX_InstanceList* out)
{
    if (!out)
        return failure(MOX_INVALID_PARAMETER, "Error", -1);
    ListBuilder list(session, id, targetWwn, out);
    const auto translated = translateDomains(ofEnumeration);
    for (const auto& record : readDomains(FSPF_ALL_DOMAINS, ofEnumeration)) {
        DomainGet get(session, list.add(), record, translated);
        check(getProperties(get, domainRules));
    }
    return list.finish(IfNone::AddEmptyList);
}

MOX_Result mox_EnumerateTopologyRouteInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                              MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto domains = fabricDomains();
    if (domains.empty())
        return failure(MOX_NOT_FOUND, "Failure getting domain list", -1);
    if (switchIsDisabled())
        return list.finish(IfNone::AddEmptyList);
    // Nothing here needs this bitmap, but without it the list fails.
    if (DomainBitmap logical{}; getLogicalDomainBitmap(logical) != 0)
        return failure(MOX_NOT_FOUND, "Invalid API parameter");
    FspfRoutes routes{};
    for (const int domain : domains) {
        if (!readRoutes(domain, routes))
            continue;
        for (size_t i = 0; i < routes.count && i < std::size(routes.routes); ++i)
            describeRoute(session, list.add(), routes, routes.routes[i]);
    }
    return list.finish(IfNone::AddEmptyList);
}

MOX_Result mox_EnumerateTopologyErrorInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    if (!out)
        return failure(MOX_INVALID_PARAMETER, "Error", -1);
    ListBuilder list(session, id, targetWwn, out);
    if (switchIsDisabled())
        return list.finish(IfNone::AddEmptyList);
    FspfErrors errors{};
    if (const int status = fspfGetTopologyErrors(&errors); status != 0)
        return failure(MOX_NOT_FOUND,
                       status == FSPF_NOT_ACTIVE ? "FSPF is not FSS ACITVE" : "Error retreiving topology error data",
                       -1);
    if (!errors.hasReport || errors.domainsLeft != 0)
        return list.finish(IfNone::AddEmptyList);
    for (const auto& type : errorTypes)
        for (int32_t domain = 1; isDomainId(domain); ++domain) {
            if (!isSet(errors.*type.domains, domain))
                continue;
            auto& object = list.add();
            set(session, object, ZORVANT_TOPOLOGYERROR_DOMAINID_ID, domain);
            set(session, object, ZORVANT_TOPOLOGYERROR_ERRORTYPE_ID, type.name);
        }
    return list.finish(IfNone::AddEmptyList);
}

} // namespace mox
