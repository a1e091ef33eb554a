// Requests of the policy classes.
#pragma once

#include "tarix/standin/security/policies.h"
#include "tarix/standin/security/transactions.h"
#include "tests/providers/identity/access/access_test.h"

namespace mox::test {

class PolicyTest : public AccessTest {
protected:
    explicit PolicyTest(tarix::Preset preset = tarix::Preset::FixedPort) : AccessTest(preset) {}

    static tarix::AclPolicies& policies() { return tarix::model().switches.at(0).part<tarix::AclPolicies>(); }
    static tarix::IpFilters& filters() { return tarix::model().part<tarix::IpFilters>(); }
    static tarix::Transactions& transactions() { return tarix::model().part<tarix::Transactions>(); }

    // The tests use this as the name of the switch that gets the requests, and the names below for
    // other members.
    const std::string own = "10:00:02:0a:0b:00:01:00";
    const std::string edge2 = "10:00:02:0a:0b:00:02:02";
    const std::string edge3 = "10:00:02:0a:0b:00:02:03";
    const std::string stranger = "10:00:02:0a:0b:0f:0f:0f";
};

// The chassis has an FCS policy, and is its primary server.
class ChassisPolicyTest : public PolicyTest {
protected:
    ChassisPolicyTest() : PolicyTest(tarix::Preset::Chassis) {}
};

} // namespace mox::test
