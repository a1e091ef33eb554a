#include <mox/metadata.h>

#include "tests/fixture.h"

using namespace mox;
using namespace mox::test;

namespace {

using MetadataTest = SwitchTest;

TEST_F(MetadataTest, PropertiesAreFoundInTheClassOfALocalObject)
{
    const auto* entry = MOX_getClassByRestName("sample-container");
    const auto local = newObject(&session, wwn, *entry->classId);
    const auto* row = &entry->properties[4];
    EXPECT_EQ(mox_getPropertyByName(local.get(), "samplestring"), row);
    EXPECT_EQ(mox_getPropertyByRestName(local.get(), "Sample-String"), row);
    EXPECT_EQ(mox_getPropertyByClassRestName(entry, "sample-string"), row);
    EXPECT_EQ(mox_getPropertyByName(local.get(), "sample-string"), nullptr);
    EXPECT_EQ(mox_getPropertyByClassRestName(entry, nullptr), nullptr);
    EXPECT_RESULT(mox_is_valid_local_class(local.get()), MOX_SUCCESS, "");

    const auto remote = newInstance(&session, nullptr, *entry->classId).instance;
    EXPECT_EQ(mox_getPropertyByName(remote.get(), "SampleString"), nullptr);
    EXPECT_RESULT(mox_is_valid_local_class(remote.get()), MOX_INVALID_PARAMETER, "Invalid class for local switch");
}

} // namespace
