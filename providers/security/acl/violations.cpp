// The counters of security violations. Only the primary FCS switch can read and reset those of other domains.
#include "core/kit/enumeration.h"
#include "providers/security/acl/classes.h"
#include "providers/security/fabric_members.h"
#include "providers/security/policy_requests.h"
#include "tarix/switch_modes.h"

using namespace mox;
using namespace mox::policy;

namespace {

// The names of the counters in requests and in the security library.
constexpr Word<const char*> counterNames[] = {
    {"telnet-policy", "TELNET_POLICY"},
    {"http-policy", "HTTP_POLICY"},
    {"scc-policy", "SCC_POLICY"},
    {"dcc-policy", "DCC_POLICY"},
    {"login", "LOGIN"},
    {"authentication-fail", "AUTH_FAIL"},
    {"ts-out-sync", "TS_OUT_SYNC"},
    {"illegal-command", "ILLEGAL_CMD"},
    {"all", "*"},
};

constexpr char invalidDomain[] = "Error: An Invalid 'Domain ID' was specified.";

int ownDomain()
{
    return fgetMyDomain(switchHandle()) & 0xff;
}

bool isPrimaryServer()
{
    const int present = aclIsFCSPolicyPresent();
    return present && secIsThisSwitchFCSPrimary(present) == 1;
}

std::string problemOfReading(int code)
{
    return code == ACL_NOT_PRIMARY           ? "Error: Switch is not primary FCS across the fabric.\n"
           : code == ACL_ONLY_OWN_STATISTICS ? "Only Primary FCS can display statistics of one/more domains"
                                             : securityMessage(code);
}

std::string problemOfReset(int code)
{
    return code == ACL_NOT_PRIMARY   ? "Allowed only on FCS enabled primary switch"
           : code == ACL_UNREACHABLE ? "Domain Unreachable"
                                     : securityMessage(code);
}

struct Reset {
    MOX_Instance* object;
    int domain;
    const char* counter;
};

Reset readReset(const ObjectRequest& request)
{
    const auto domain = findInteger(request.instance, ZORVANT_RESETSECURITYSTATISTICS_DOMAINID_ID);
    if (!domain)
        refuseObject(request, MOX_FAILED, "Error: Domain ID value is missing");
    if (*domain < 1 || *domain > UINT8_MAX)
        refuseObject(request, MOX_FAILED, invalidDomain);
    const auto* name = find(request.instance, ZORVANT_RESETSECURITYSTATISTICS_STATISTICSNAME_ID);
    if (!name)
        refuseObject(request, MOX_FAILED, "Error:  Statistics name is missing.");
    if (textOf(*name).empty())
        refuseObject(request, MOX_FAILED, "Error: An empty 'statistics-names' value was specified.");
    const auto counter = valueOfWord(counterNames, textOf(*name));
    if (!counter)
        refuseObject(request, MOX_FAILED, "Error: An invalid 'statistics-names' value was specified.");
    return {&request.instance, static_cast<int>(*domain), *counter};
}

} // namespace

MOX_Result mox::mox_GetSecStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    if (!isRestSession(session))
        return failure(MOX_INVALID_OPCODE);
    const auto domain = findInteger(*instance, ZORVANT_SECURITYSTATS_DOMAINID_ID);
    if (!domain)
        request.refuse(MOX_MISSING_KEY, "Missing key property: domainId");
    if (*domain > UINT8_MAX)
        request.refuse(MOX_FAILED, invalidDomain);

    std::array<int32_t, SEC_COUNTERS> counters;
    counters.fill(-1);
    const auto text = std::to_string(*domain);
    if (const int code = secStatsShow(0, *domain == ownDomain() ? nullptr : text.c_str(), counters.data()); code < 0)
        request.refuse(MOX_FAILED, problemOfReading(code));
    if (counters[0] < 0)
        request.refuse(MOX_FAILED, essIsFCRPhantomDomain(*domain, 0) ? "Not supported to get stats from FCR"
                                                                     : "fail to get statistics");
    for (const auto& asked : instance->properties)
        if (const size_t position = asked->id->index - SECURITYSTATS_TELNETPOLICY; position < counters.size())
            setInteger(*asked, counters[position]);
    return success();
}

MOX_Result mox::mox_EnumerateSecStats(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                      MOX_InstanceList* out)
{
    constexpr int32_t tooManyDomains = 0x900f3;
    ListBuilder list(session, id, out);
    auto domains = isPrimaryServer() ? fabricDomains() : std::vector<uint8_t>{};
    if (std::ssize(domains) > domainLimit())
        return failure(tooManyDomains);
    if (domains.empty())
        domains.push_back(static_cast<uint8_t>(ownDomain()));
    for (const int domain : domains)
        set(session, list.addBare(), ZORVANT_SECURITYSTATS_DOMAINID_ID, domain);
    return list.finish(IfNone::NullList);
}

// Nothing is reset unless all objects are valid and permitted.
MOX_Result mox::mox_ResetSecurityStatistics(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    constexpr MethodObjects inputs{.className = "Zorvant_ResetSecurityStatistics",
                                   .foreignText = "Not an instance of Zorvant_ResetSecurityStatistics class",
                                   .foreignOpcode = MOX_OP_EXTRINSIC,
                                   .ifNull = IfNull::Stop};
    std::vector<Reset> resets;
    if (!forEachInput(session, operation, inputs, [&](const auto& request) { resets.push_back(readReset(request)); }))
        return success();

    const bool isPrimary = isPrimaryServer();
    for (const auto& reset : resets) {
        if (!isPrimary && reset.domain != ownDomain()) {
            secStatsValIncr(SEC_COUNT_ILLEGAL_COMMAND);
            addObjectError(session, *reset.object, libraryError(MOX_FAILED, "Switch is not primary across the fabric"));
            return success();
        }
    }
    for (const auto& reset : resets) {
        const auto domain = isPrimary ? std::to_string(reset.domain) : "";
        if (const int code = secStatsReset(reset.counter, domain.c_str()); code < 0)
            addObjectError(session, *reset.object, libraryError(MOX_FAILED, problemOfReset(code)));
    }
    return success();
}
