// Copies of the system's roles.
#include "core/requests/extrinsic.h"
#include "tarix/roles.h"
#include "tarix/standin/identity/rbac_classes.h"
#include "tests/providers/identity/access/access_test.h"

namespace mox::test {
namespace {

using RoleCopies = AccessTest;

// Each of the seven system roles is copied with drbac_role_copy, and copy and source must give the
// same access for every class through which something can be changed.
TEST_F(RoleCopies, HaveTheRightsOfTheirSource)
{
    std::vector<std::string> changeable;
    for (const auto& entry : std::span(classes, num_classes)) {
        const auto& does = *entry.operations;
        // A class that can only be read is left out; one changing operation is enough to include
        // it.
        if (does.set || does.create || does.deleteInstance || does.rename)
            changeable.push_back(entry.classId->name);
    }
    for (const auto& method : extrinsicMethods)
        if (method.parameters && strcasecmp(method.name, "DashboardParams") != 0) // it only looks
            changeable.push_back(method.parameters->name);

    for (const char* source :
         {"admin", "fabricadmin", "operator", "switchadmin", "basicswitchadmin", "securityadmin", "zoneadmin"}) {
        // The first two letters tell the copies apart: admin gives "copyad", switchadmin "copysw"
        // and securityadmin "copyse".
        const auto name = std::string("copy") + source[0] + source[1];
        ASSERT_EQ(drbac_role_copy(name.c_str(), source), 0) << source;
        const auto& roles = tarix::model().part<tarix::Accounts>().roles;
        for (const auto& each : changeable)
            EXPECT_EQ(roles.at(name).accessTo(each), roles.at(source).accessTo(each)) << source << ' ' << each;
    }
}

} // namespace
} // namespace mox::test
