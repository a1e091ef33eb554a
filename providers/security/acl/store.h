// The access control policies, as the security library hands them out.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include <mox/result.h>

#include "tarix/acl.h"

namespace mox::policy {

constexpr char sccPolicy[] = "SCC_POLICY";
constexpr char fcsPolicy[] = "FCS_POLICY";
constexpr char dccPolicy[] = "DCC_POLICY"; // part of the name of each
constexpr char fabricWidePolicy[] = "FABWIDE_POLICY";

struct StoredPolicy {
    std::string name;
    std::string memberText; // with ";" between them
    AclDatabase database;

    std::vector<std::string> members() const;
};

struct StoredPolicies {
    std::vector<StoredPolicy> all;
    int code = 0; // of the last database that could not be read

    // Appends those of a database, in their order.
    void read(AclDatabase);

    mox_obj_err_t error() const; // for that code

    // The one of that name, else the first whose name begins so, else NULL.
    const StoredPolicy* named(std::string_view) const;
};

} // namespace mox::policy
