// IP filters, access control policies, and the other switches as receivers of both.
#pragma once

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "tarix/acl.h"
#include "tarix/distribution.h"
#include "tarix/ipfilter.h"
#include "tarix/standin/model.h"

namespace tarix {

struct FilterPolicy {
    std::string name;
    int version = IPF_IPV4;
    int state = 0;
    std::vector<IpfRule> rules;
};

// Part of the model. Of the saved policies, the active ones are in force.
struct IpFilters {
    std::vector<FilterPolicy> defined;
    std::vector<FilterPolicy> saved;
    std::vector<FilterPolicy> kept; // defined again when the open transaction ends
};

struct AclPolicy {
    std::string name;
    std::vector<std::string> members;

    bool operator==(const AclPolicy&) const = default;
};

// Another switch of the fabric: what it accepts, and what it has been sent.
struct PolicyReceiver {
    uint32_t capabilities = DistChassis::DISTRIBUTION | DistChassis::FORWARD_RULES;
    int aclVersion = 2;
    std::set<int> rejected; // numbers of databases, like the next
    std::set<int> received;
    std::vector<AclPolicy> policies;
    std::vector<FilterPolicy> filters;
};

// Part of a logical switch.
struct AclPolicies {
    std::vector<AclPolicy> defined;
    std::vector<AclPolicy> saved;
    std::vector<AclPolicy> active;
    std::vector<AclPolicy> kept; // defined again when the open transaction ends
    bool busy = false;

    std::map<int, PolicyReceiver> receivers; // by domain
    std::set<std::string> gatewaysWithPasswords;
    std::map<int, std::array<int32_t, SEC_COUNTERS>> violations; // by domain; 0 is this switch
};

// NULL when there is none.
auto* findPolicy(auto& policies, std::string_view name)
{
    const auto found = std::ranges::find_if(policies, [&](const auto& each) { return each.name == name; });
    return found != policies.end() ? &*found : nullptr;
}

// Empties the fabric-wide policy, as on a new logical switch.
void clearFabricWidePolicy(LogicalSwitch&);

// 0 when this process may change the policies of the current logical switch now.
int faultOfAclChange();

// The domain of the switch of the current fabric that has this WWN, name or domain.
std::optional<int> domainNamed(const std::string&);

} // namespace tarix
