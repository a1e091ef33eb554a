// Tests how the provider kit reports the faults of a request on its object.
#include "core/classes/classes.h"
#include "tests/core/patched_class.h"
#include "tests/fixture.h"

namespace mox::test {
namespace {

// The rules run in this order: sint8 asks for a commit, sint16 records an error on its own
// property and lets the request go on, and sint32 refuses, which must keep the sint64 rule from
// running.
constexpr PropertyRule<> rules[] = {
    {MEMTEST_SINT8, nullptr, [](PropertySet& set) { set.commitAfterwards(); }},
    {MEMTEST_SINT16, nullptr, [](PropertySet& set) { set.reportInvalid("too small", 3); }},
    {MEMTEST_SINT32, nullptr, [](PropertySet& set) { set.refuse(MOX_INVALID_PARAMETER, "no such number"); }},
    {MEMTEST_SINT64, nullptr, [](PropertySet& set) { set.reportInvalid("not reached"); }},
};

MOX_Result setMemtest(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance);
    setProperties(set, rules);
    return failure(MOX_FAILED, "not reached");
}

using ProviderTest = SwitchTest;

TEST_F(ProviderTest, ARefusalEndsTheCallButKeepsWhatWasStored)
{
    PatchedClass memtest(ZORVANT_MEMTEST_ID);
    memtest.operations.set = setMemtest;
    const auto object = SwitchTest::object(ZORVANT_MEMTEST_ID);
    MOX_AddAllProperties(&session, object.get());

    // The call succeeds although a rule refused, since the refusal is reported in the object's
    // operationError; a caller has to look there too.
    EXPECT_RESULT(MOX_SetInstance(&session, object.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(object->operationErrorOpcode, MOX_OP_SET);
    EXPECT_EQ(textOfError(object->operationError), "no such number");
    EXPECT_EQ(propertyError(*object, ZORVANT_MEMTEST_SINT16_ID), "too small");
    EXPECT_EQ(object->errorOf(find(*object, ZORVANT_MEMTEST_SINT16_ID))->library.index, 3);
    EXPECT_EQ(propertyError(*object, ZORVANT_MEMTEST_SINT64_ID), "");
    // The commit that the sint8 rule asked for still takes place, and just once, although the
    // refusal came after it.
    EXPECT_EQ(tarix::journal(tarix::Event::Committed).size(), 1u);
}

} // namespace
} // namespace mox::test
