// The access control policies, as the security library returns them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include <mox/result.h>

#include "tarix/acl.h"

namespace mox::policy {

constexpr char sccPolicy[] = "SCC_POLICY";
constexpr char fcsPolicy[] = "FCS_POLICY";
constexpr char dccPolicy[] = "DCC_POLICY"; // part of the name of each DCC policy
constexpr char fabricWidePolicy[] = "FABWIDE_POLICY";

struct StoredPolicy {
    std::string name;
    std::string memberText; // separated by ";"
    AclDatabase database;

    std::vector<std::string> members() const;
};

struct StoredPolicies {
    std::vector<StoredPolicy> all;
    int code = 0; // of the last database that could not be read

    // Appends the policies of a database, in their order.
    void read(AclDatabase);

    mox_obj_err_t error() const; // for `code`

    // Finds the policy of that name, else the first whose name begins with it, else NULL.
    const StoredPolicy* named(std::string_view) const;
};

} // namespace mox::policy
