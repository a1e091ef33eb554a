// Uses properties as class modules and other programs do.
#include <mox/classes/core.h>

#include "tests/fixture.h"

namespace mox::test {
namespace {

using PropertyValuesTest = SwitchTest;

TEST_F(PropertyValuesTest, ACloneKeepsAChangedType)
{
    const auto original = object(ZORVANT_MEMTEST_ID);
    auto& changed = property(&session, *original, ZORVANT_MEMTEST_UINT32_ID);
    // The property is declared as uint32 but now holds text, so a clone made by the declared type
    // would lose "auto"; it has to follow the type that is held.
    held(changed).setType(mox_ptype_string);
    setText(changed, "auto");
    MOX_Instance* clone = nullptr;
    ASSERT_EQ(MOX_CloneObject(&session, &clone, original.get()).code, MOX_SUCCESS);
    const InstancePtr owner(clone);
    EXPECT_EQ(findText(*clone, ZORVANT_MEMTEST_UINT32_ID), "auto");
}

TEST_F(PropertyValuesTest, ANewKeyIsTakenOverWhateverHappens)
{
    const auto renamed = object(ZORVANT_MEMTEST_ID);
    // Each call hands over a fresh strdup() copy that nothing here frees, neither after the
    // refusal nor after the success, so the callee has to own it in both cases.
    const auto add = [&] {
        const MOX_Value value{.string = strdup("new")};
        return mox_AddNewKeyProperty(&session, renamed.get(), &ZORVANT_MEMTEST_STRING_ID, &value);
    };
    EXPECT_RESULT(add(), MOX_NOT_FOUND, "Incorrect property name");
    set(&session, *renamed, ZORVANT_MEMTEST_STRING_ID, "old");
    EXPECT_RESULT(add(), MOX_SUCCESS, "");
    MOX_Property** values = nullptr;
    ASSERT_EQ(mox_NewPropListToArray(renamed.get(), &values).code, MOX_SUCCESS);
    EXPECT_EQ(textOf(*values[0]), "new");
    EXPECT_EQ(values[1], nullptr);
    free(values);
}

TEST_F(PropertyValuesTest, AnArrayOutsideOfAnObjectCanBeCopiedAndPrinted)
{
    MOX_Property numbers{&ZORVANT_MEMTEST_SINT8_ARRAY_ID};
    setIntegers(numbers, std::vector<int64_t>{1, -2});
    // This block is raw memory, so copyProperty() must not rely on anything it holds.
    auto* copy = static_cast<MOX_Property*>(malloc(sizeof(MOX_Property)));
    EXPECT_EQ(copyProperty(copy, &numbers), 0);
    EXPECT_STREQ(copy->id->name, numbers.id->name);
    EXPECT_EQ(mox_getArraySize(copy), 2);
    char text[16] = "";
    FILE* stream = fmemopen(text, sizeof text, "w");
    // Indexes count from 0: index 1 is -2, printed as the unsigned byte 256 - 2 = 254, while index
    // 2 lies past the end and adds no text, yet still returns 0.
    for (int32_t index : {1, 2})
        EXPECT_EQ(mox_printArrayElement(stream, copy, index), 0u);
    fclose(stream);
    EXPECT_STREQ(text, "254");
    mox_freeArrayValue(copy);
    EXPECT_EQ(mox_getArraySize(copy), 0);
    freeProperty(copy);
}

} // namespace
} // namespace mox::test
