// What the IP filter classes for REST and for other clients share.
#pragma once

#include "providers/security/policy_requests.h"
#include "tarix/ipfilter.h"

namespace mox::policy {

constexpr Word<> ipVersions[] = {{"IPv4", IPF_IPV4}, {"IPv6", IPF_IPV6}};
constexpr Word<> ipProtocols[] = {{"tcp", IPF_TCP}, {"udp", IPF_UDP}};

mox_obj_err_t filterError(int code, const char* function);

// Refuses the request unless a function of the IP filter library has returned 0.
void checkFilter(const ObjectRequest&, int code, const char* function);

// Refuses names that are too long for the library: cut off, they could name another policy.
std::string filterName(const ObjectRequest&, std::string_view);

// The key "Name" of a policy or a rule, and the "Type" of a new policy; the request is refused without them.
std::string mox_getPolicyName(const ObjectRequest&);
int requestedVersion(const ObjectRequest&, Match);

IpfPolicy readPolicy(const ObjectRequest&, const std::string& name); // refuses the request if it cannot be read

// These return the library's code.
int readPolicies(std::vector<IpfPolicy>&);
int readRules(const IpfPolicy&, std::vector<IpfRule>&);
int addRule(const std::string& policy, int number, const IpfRule&);

// These read a property of a new rule, and refuse the request if its value is unknown or too long.
template <size_t count>
int wordOf(const ObjectRequest& request, const Word<> (&words)[count], const MOX_Property& given, Match match,
           const char* unknown)
{
    const auto value = valueOfWord(words, textOf(given), match);
    if (!value)
        request.refuse(MOX_FAILED, unknown);
    return *value;
}

template <size_t size>
void copyAddress(const ObjectRequest& request, char (&field)[size], const MOX_Property& given, const char* tooLong)
{
    if (!copyText(field, textOf(given)))
        request.refuse(MOX_FAILED, tooLong);
}

inline const char* protocolOf(const IpfRule& rule)
{
    return wordOfValue(ipProtocols, rule.protocol, "udp");
}

// The transaction around a change by a REST client. If it cannot begin, the request is refused. At the end of the scope
// a change that was not saved is dropped, unless it is part of somebody else's transaction.
class FilterTransaction {
public:
    explicit FilterTransaction(const ObjectRequest&);
    ~FilterTransaction();
    FilterTransaction(const FilterTransaction&) = delete;
    FilterTransaction& operator=(const FilterTransaction&) = delete;

    void save(const char* policy); // NULL after an activation or a deletion

private:
    const ObjectRequest& request;
    bool ended = false;
};

} // namespace mox::policy
