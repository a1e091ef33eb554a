#include <mox/app_registry.h>

#include "tests/providers/mgmt/mgmt_test.h"

namespace mox::test {
namespace {

class ApplicationsTest : public MgmtTest {
protected:
    std::string associated(const std::string& name, const Fields& keys, const char* association, const char* field)
    {
        const auto source = make(name, keys);
        MOX_ClassId id{-1, "", ""};
        copyText(id.name, association);
        MOX_InstanceList list = nullptr;
        const auto result =
            entryOf(name).operations->enumerateAssociatedInstances(&session, wwn, &id, source.get(), &list);
        Texts values;
        for (auto** one = list; one && *one; ++one)
            values.push_back(shown(result, **one)[field]);
        freeList(list);
        return errorOf(result, *source) + joinList(values);
    }
};

// One test, since registrations last as long as the process.
TEST_F(ApplicationsTest, WhatRegistersIsListedOnce)
{
    constexpr char system[] = "FabricApplicationSystem", feature[] = "FabricAgentSoftwareFeature";
    session.flags = 0;
    EXPECT_EQ(column(system, "SystemId"), "");

    const data_model_t models[] = {{0x10002, "", "Copy", "first", 1, 0, 0}, {2, "", "Copy", "second", 1, 0, 1}};
    app_info_t application{{"Blade", "1.0", "env"}, {7, "", "2.0", "Mirror"}};
    EXPECT_EQ(addAppRegistry(&application, models, 2), 0);
    memset(application.feature.name, 'n', sizeof application.feature.name);
    EXPECT_EQ(addAppRegistry(&application, nullptr, 0), 0);
    application.feature.id = 8;
    EXPECT_EQ(addAppRegistry(&application, nullptr, 0), 0);

    EXPECT_EQ(column(system, "Description") + column(system, "OperationalStatus"), "Blade2");
    EXPECT_EQ(column(feature, "ProductName"), "Mirror," + std::string(256, 'n'));
    EXPECT_EQ(column("FabricAgentSupportedModelProfile", "RegisteredOrganization"), "2,2");
    EXPECT_EQ(read(feature, {{"FeatureId", "env;9"}})["error"], "0xffffffff");
    EXPECT_EQ(read(feature, {{"FeatureId", ";"}})["error"], "missing app ID in feature id");

    EXPECT_EQ(associated(system, {{"SystemId", "env"}}, "SoftwareFeaturesInSystem", "FeatureId"), "env;7,env;8");
    EXPECT_EQ(associated(feature, {{"FeatureId", "env;7"}}, "ModelProfilesInSoftwareFeature", "Description"), "first");
    EXPECT_EQ(associated(feature, {{"FeatureId", "env;8"}}, "ModelProfilesInSoftwareFeature", ""),
              "No matching instances available");
}

} // namespace
} // namespace mox::test
