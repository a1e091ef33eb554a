// What the distribution classes and methods share.
#pragma once

#include "providers/security/policy_requests.h"
#include "tarix/distribution.h"

namespace mox::policy {

// The entries of the fabric-wide policy: the clients' words, and the stored texts.
constexpr Word<const char*> fabricWideEntries[] = {{"tolerant-scc", "SCC"}, {"strict-scc", "SCC:S"},
                                                   {"tolerant-dcc", "DCC"}, {"strict-dcc", "DCC:S"},
                                                   {"tolerant-fcs", "FCS"}, {"strict-fcs", "FCS:S"}};

constexpr size_t longestPolicyList = 127;

// A request to distribute, which the security library fills. Owns the gateways that the library may allocate.
struct Distribution : DistRequest {
    Distribution() : DistRequest{} {}
    ~Distribution() { free(gateways); }
    Distribution(const Distribution&) = delete;
    Distribution& operator=(const Distribution&) = delete;

    std::span<const int32_t> listedDomains() const { return filledPart(domains, domainCount); }
    std::span<const int32_t> listedDatabases() const { return filledPart(databases, databaseCount); }
    std::span<const DistGateway> listedGateways() const
    {
        return {gateways, gateways && gatewayCount > 0 ? size_t(gatewayCount) : 0};
    }
};

// The session's flags, in the form that the security library's parsers take.
inline uint8_t flagByte(const MOX_Session& session)
{
    return static_cast<uint8_t>(session.flags);
}

// Whether a request has destinations, and the security library has room for them.
inline bool areDestinations(const MOX_Property& given)
{
    const auto names = listedTexts(given);
    return !names.empty() && names.size() <= DIST_MOST_DOMAINS &&
           std::ranges::all_of(names, [](const auto& name) { return name.size() < sizeof DistGateway::name; });
}

inline std::string withoutSpaces(const std::string& text)
{
    std::string stripped(text.size() + 1, '\0');
    fddstripoffspaces(text.c_str(), stripped.data());
    return stripped.c_str();
}

// In a fabric with an FCS policy, only the primary FCS switch may change the distribution settings.
inline void requirePrimaryServer(const ObjectRequest& request)
{
    if (aclIsFCSPolicyPresent() && secValidFCSRule(FCS_CONFIGURE_DISTRIBUTION) != 0)
        refuseSaying(request, MOX_INVALID_PARAMETER, "Can only execute this command on the Primary FCS switch.");
}

// Returns nothing when the policy cannot be read.
std::optional<std::string> readFabricWidePolicy();

} // namespace mox::policy
