// Prints an object for debugging.
#include "tests/fixture.h"
#include <mox/classes/core.h>

namespace mox::test {
namespace {

using PrintObjectTest = SwitchTest;

TEST_F(PrintObjectTest, ShowsValuesButNoSecrets)
{
    // With secret set to 1 the output must show *** in place of "hidden", while the property keeps
    // its name and type there and counts as one of the four.
    const MOX_PropertyDesc password{
        .type = mox_ptype_string, .name = "Password", .encoding = MOX_BASE64_ENCODING, .secret = 1};
    const auto object = newObject(&session, otherWwn, ZORVANT_MEMTEST_ID);
    set(&session, *object, ZORVANT_MEMTEST_UINT16_ID, 300);
    set(&session, *object, ZORVANT_MEMTEST_STRING_ID, "text");
    set(&session, *object, password, "hidden");
    setIntegers(property(&session, *object, ZORVANT_MEMTEST_SINT16_ARRAY_ID), std::vector<int64_t>{1, -2});
    // The error joins a property that already has the value 300, and both must be printed, the
    // error between type and value.
    addPropertyError(&session, *object, ZORVANT_MEMTEST_UINT16_ID, libraryError(5, "odd"));

    // The capture collects only what is written after this call.
    testing::internal::CaptureStdout();
    mox_printObject(&session, object.get());

    EXPECT_EQ(testing::internal::GetCapturedStdout(), R"(Class name: Zorvant_Memtest
Number of properties: 4
Number of key properties: 0
Properties: 
Name: uint16, Type: mox_ptype_uint16
mox_error_rc = 5
mox_error_desc = odd
mox_error_severity = 2
mox_error_area = 1
Value: 300 (0x12c)
Name: string, Type: mox_ptype_string
Value: text
Name: Password, Type: mox_ptype_string
Value: ***
Name: sint16_array, Type: mox_ptype_sint16_array
Values:
1,-2,
)");
}

} // namespace
} // namespace mox::test
