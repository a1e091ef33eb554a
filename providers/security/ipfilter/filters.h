// What both forms of the IP filter classes share.
#pragma once

#include "providers/security/policy_requests.h"
#include "tarix/ipfilter.h"

namespace mox::policy {

constexpr Word<> ipVersions[] = {{"IPv4", IPF_IPV4}, {"IPv6", IPF_IPV6}};
constexpr Word<> ipProtocols[] = {{"tcp", IPF_TCP}, {"udp", IPF_UDP}};

mox_obj_err_t filterError(int code, const char* function);

// Refuses the request unless the library's function has answered 0.
void checkFilter(const ObjectRequest&, int code, const char* function);

// A name that the library would cut is refused: it could be that of another policy.
std::string filterName(const ObjectRequest&, std::string_view);

// The key "Name" of a policy or a rule, and the "Type" of a new policy; the request is refused without them.
std::string mox_getPolicyName(const ObjectRequest&);
int requestedVersion(const ObjectRequest&, Match);

IpfPolicy readPolicy(const ObjectRequest&, const std::string& name); // or the request is refused

// Each gives the library's code.
int readPolicies(std::vector<IpfPolicy>&);
int readRules(const IpfPolicy&, std::vector<IpfRule>&);
int addRule(const std::string& policy, int number, const IpfRule&);

inline const char* protocolOf(const IpfRule& rule)
{
    return wordOfValue(ipProtocols, rule.protocol, "udp");
}

// Around a change of the REST classes. What is not saved when it goes is dropped, unless the change has joined
// somebody else's transaction.
class FilterTransaction {
public:
    explicit FilterTransaction(const ObjectRequest&);
    ~FilterTransaction();
    FilterTransaction(const FilterTransaction&) = delete;
    FilterTransaction& operator=(const FilterTransaction&) = delete;

    void save(const char* policy); // NULL: an activation or a deletion

private:
    const ObjectRequest& request;
    bool ended = false;
};

} // namespace mox::policy
