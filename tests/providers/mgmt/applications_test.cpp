/*
 * Registers one application with its features and model profiles, then checks how the mgmt classes
 * list them, read them by key and follow the links between them. The registry is shared by the
 * whole process, so the order matters: the empty list has to be checked before the first
 * addAppRegistry call, and later expectations count what all three calls left behind.
 */
#include <mox/app_registry.h>

#include "tests/providers/mgmt/mgmt_test.h"

namespace mox::test {
namespace {

using ApplicationsTest = MgmtTest;

// One test, since registrations last as long as the process.
TEST_F(ApplicationsTest, WhatRegistersIsListedOnce)
{
    constexpr char system[] = "FabricApplicationSystem", feature[] = "FabricAgentSoftwareFeature";
    session.flags = 0;
    EXPECT_EQ(list(system), std::vector<Object>());

    const data_model_t models[] = {{0x10002, "", "Copy", "first", 1, 0, 0}, {2, "", "Copy", "second", 1, 0, 1}};
    app_info_t application{{"Blade", "1.0", "env"}, {7, "", "2.0", "Mirror"}};
    EXPECT_EQ(addAppRegistry(&application, models, 2), 0);
    // Feature 7 is registered again under a name that fills its array with no terminating zero.
    // The list still shows Mirror for it, so a repeated id keeps its first registration; the 256
    // characters show up only through id 8.
    memset(application.feature.name, 'n', sizeof application.feature.name);
    EXPECT_EQ(addAppRegistry(&application, nullptr, 0), 0);
    application.feature.id = 8;
    EXPECT_EQ(addAppRegistry(&application, nullptr, 0), 0);

    EXPECT_EQ(columns(list(system), "Description OperationalStatus"), Texts{"Blade 2"});
    EXPECT_EQ(columns(list(feature), "ProductName"), (Texts{"Mirror", std::string(256, 'n')}));
    // The first profile was registered with 0x10002 and is still listed with 2, so the higher bit
    // does not reach the client.
    EXPECT_EQ(columns(list("FabricAgentSupportedModelProfile"), "RegisteredOrganization"), (Texts{"2", "2"}));
    EXPECT_EQ(read(feature, {{"FeatureId", "env;9"}})["error"], "0xffffffff");
    EXPECT_EQ(read(feature, {{"FeatureId", ";"}})["error"], "object: missing app ID in feature id");

    const auto features = follow(system, {{"SystemId", "env"}}, "SoftwareFeaturesInSystem");
    EXPECT_EQ(columns(features, "FeatureId"), (Texts{"env;7", "env;8"}));
    const auto modelsOf = [&](const char* id) {
        return columns(follow(feature, {{"FeatureId", id}}, "ModelProfilesInSoftwareFeature"), "Description");
    };
    // The profile called second came in the same call, with 1 as its last field, and is listed as
    // a profile but not linked to feature 7.
    EXPECT_EQ(modelsOf("env;7"), Texts{"first"});
    EXPECT_EQ(modelsOf("env;8"), Texts{"No matching instances available"});
}

} // namespace
} // namespace mox::test
