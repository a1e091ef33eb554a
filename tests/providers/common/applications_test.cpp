#include "providers/common/applications.h"

#include "tests/fixture.h"

namespace mox::test {
namespace {

class ApplicationsTest : public SwitchTest {};

TEST_F(ApplicationsTest, TheSwitchOsIsNoApplication)
{
    FupRecord record{};
    ASSERT_EQ(fup_retrieve(0, &record, 0), 0);
    const char* names[] = {"FCIP", "VYX"};
    for (int i = 0; i < 2; ++i) {
        copyText(record.applications[i + 2].name, names[i]);
        copyText(record.applications[i + 2].primaryVersion, "1." + std::to_string(i));
        copyText(record.applications[i + 2].secondaryVersion, "0." + std::to_string(i));
    }
    constexpr MOX_PropertyDesc nameList = {.type = mox_ptype_string_array, .name = "Names"};
    constexpr MOX_PropertyDesc versionList = {.type = mox_ptype_valuemap_array, .name = "Versions"};
    const auto object = newObject(&session, otherWwn, {-1, "Zorvant_Test", "test"});
    PropertyGet get(&session, *object);
    for (const auto* descriptor : {&nameList, &versionList}) {
        get.property = &property(&session, *object, *descriptor);
        mox_fillAppVersions(get, record);
    }
    EXPECT_EQ(textsOf(*find(*object, nameList)), (std::vector<std::string>{"FCIP", "VYX"}));
    std::string versions;
    for (const auto& entry : mapsOf(*find(*object, versionList)))
        versions += std::string(entry.mapId) + ' ' + entry.value + '\n';
    EXPECT_EQ(versions, "FCIPPrimaryApplVersion 1.0\nFCIPSecondaryApplVersion 0.0\n"
                        "VYXPrimaryApplVersion 1.1\nVYXSecondaryApplVersion 0.1\n");
}

} // namespace
} // namespace mox::test
