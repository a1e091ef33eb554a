/*
 * Attaches error records to one Memtest object at its three levels, property, operation and
 * object, and checks which of them decides, how records of a property replace or remove each
 * other, and how they are read back. The fixture holds the object and the code last reported.
 * Within a test the records pile up on that object, so each expectation depends on the additions
 * before it. The last test needs no object and checks how error texts are shortened.
 */
#include "tests/fixture.h"
#include <mox/classes/core.h>

using namespace mox;
using namespace mox::test;

namespace {

class ErrorsTest : public SwitchTest {
protected:
    // The members are initialised before this body runs, so the object already exists when its
    // properties are added.
    ErrorsTest() { MOX_AddAllProperties(&session, memtest.get()); }

    // Returns the level that decided: 0 for none, 1 for the call's own result, 2 for the object, 3
    // for the operation and 4 for a property. The code of the deciding record goes to the member
    // of the same name.
    int32_t checkErrors(int32_t flags, std::string* text = nullptr)
    {
        char buffer[64];
        const int32_t where = MOX_CheckErrors(nullptr, memtest.get(), flags, &code, buffer, sizeof buffer);
        if (text)
            *text = buffer;
        return where;
    }

    InstancePtr memtest = object(ZORVANT_MEMTEST_ID);
    int32_t code = 0;
};

TEST_F(ErrorsTest, TheGravestRecordDecides)
{
    std::string text = "old";
    EXPECT_EQ(checkErrors(0, &text), 0);
    EXPECT_EQ(text, "");

    // A warning at a property counts only if the flags ask for warnings. Asking for property
    // errors leaves the answer at 0.
    addPropertyError(&session, *memtest, ZORVANT_MEMTEST_STRING_ID, libraryError(1, "warned", MOX_WARNING));
    EXPECT_EQ(checkErrors(MOX_CHECK_PROPERTY_ERRORS), 0);
    EXPECT_EQ(checkErrors(MOX_CHECK_PROPERTY_WARNINGS, &text), 4);
    EXPECT_EQ(text, "warned");

    addObjectError(&session, *memtest, libraryError(2, "only a warning", MOX_WARNING));
    EXPECT_EQ(checkErrors(MOX_CHECK_PROPERTY_ERRORS), 0);

    // A record with code 0 is no error, so the level stays 0 until the record with code 3 follows.
    addOperationError(&session, *memtest, MOX_OP_GET, libraryError(0, "without a code"));
    EXPECT_EQ(checkErrors(0), 0);
    addOperationError(&session, *memtest, MOX_OP_GET, libraryError(3, "operation"));
    EXPECT_EQ(checkErrors(0, &text), 3);
    // The object held only a warning so far. Now that it has an error, it outranks the operation,
    // and the level goes from 3 to 2.
    addObjectError(&session, *memtest, platformError(-4, "object", MOX_ERROR, MOX_AREA_ZONE));
    EXPECT_EQ(checkErrors(0, &text), 2);
    EXPECT_EQ(text, "object");
    EXPECT_EQ(code, -4);

    // A failed call outranks all records of the object. The text may be left out by passing a null
    // buffer of size 0.
    const auto result = failure(MOX_FAILED, "the call");
    EXPECT_EQ(MOX_CheckErrors(&result, memtest.get(), 0, &code, nullptr, 0), 1);
    EXPECT_EQ(code, MOX_FAILED);
}

TEST_F(ErrorsTest, ANewPropertyErrorReplacesTheOldOne)
{
    const auto& property = ZORVANT_MEMTEST_STRING_ID;
    const auto none = libraryError(0, ""), first = libraryError(1, "first"), second = libraryError(2, "second");
    addPropertyError(&session, *memtest, property, first);
    addPropertyError(&session, *memtest, property, second);
    EXPECT_EQ(propertyError(*memtest, property), "second");
    EXPECT_EQ(memtest->propertyErrors.size(), 1u);

    // When a property has a record without an error, that record is removed and the new one is dropped.
    addPropertyError(&session, *memtest, property, none);
    addPropertyError(&session, *memtest, property, first);
    EXPECT_TRUE(memtest->propertyErrors.empty());

    // This property belongs to another class, so the object has nothing to attach the record to.
    EXPECT_RESULT(MOX_AddError(&session, memtest.get(), MOX_OP_NONE, &ZORVANT_METAINFO_MAJORVERSION_ID, &first),
                  MOX_NOT_FOUND, "Incorrect property name");
}

TEST_F(ErrorsTest, RecordsAreReadBack)
{
    const auto& first = ZORVANT_MEMTEST_SINT8_ID;
    const auto& second = ZORVANT_MEMTEST_STRING_ID;
    mox_obj_err_t error{};
    EXPECT_RESULT(MOX_GetPropertyError(&session, memtest.get(), &first, &error), MOX_INVALID_PARAMETER,
                  "Parameter not found");
    addPropertyError(&session, *memtest, first, libraryError(1, "one"));
    addPropertyError(&session, *memtest, second, libraryError(2, "two"));

    std::vector<std::string> seen;
    // The cursor starts as null, moves on with each call and is null again after the last record,
    // which ends the loop.
    MOX_Property* cursor = nullptr;
    for (MOX_GetNextPropertyError(&session, memtest.get(), &cursor, &error); cursor;
         MOX_GetNextPropertyError(&session, memtest.get(), &cursor, &error))
        seen.push_back(std::string(cursor->id->name) + " " + error.library.desc);
    EXPECT_EQ(seen, (std::vector<std::string>{"sint8 one", "string two"}));

    addOperationError(&session, *memtest, MOX_OP_SET, libraryError(3, "three"));
    int32_t opcode = 0;
    EXPECT_RESULT(MOX_GetObjError(&session, memtest.get(), &opcode, &error), MOX_SUCCESS, "");
    EXPECT_EQ(opcode, MOX_OP_SET);
    EXPECT_STREQ(error.library.desc, "three");
}

TEST_F(ErrorsTest, APropertyMayHaveFurtherRecords)
{
    auto* const text = find(*memtest, ZORVANT_MEMTEST_STRING_ID);
    auto* const number = find(*memtest, ZORVANT_MEMTEST_SINT8_ID);
    auto* const key = find(*memtest, ZORVANT_MEMTEST_UINT16_ID);
    // These records are appended and do not replace each other, so the sint8 property ends up with
    // the codes 1, 2 and 4.
    for (const auto& [property, code] : {std::pair{text, 0}, {number, 1}, {number, 2}, {key, 3}, {number, 4}}) {
        const auto record = libraryError(code, "");
        EXPECT_EQ(MOX_AddPropertyError(memtest.get(), property, &record).code, MOX_SUCCESS);
    }
    // The record without an error is removed, and those after it move up.
    addPropertyError(&session, *memtest, ZORVANT_MEMTEST_STRING_ID, libraryError(5, ""));
    EXPECT_EQ(memtest->errorOf(text), nullptr);
    EXPECT_EQ(memtest->errorOf(number)->library.rc, 1);
    EXPECT_EQ(memtest->errorOf(key)->library.rc, 3);

    std::vector<int32_t> seen;
    MOX_Property* cursor = nullptr;
    mox_obj_err_t error{};
    // The walk stops once at each property and shows its first record, hence 1 and 3 but not 2 or
    // 4. The limit of 9 ends the loop if the cursor should go round in circles.
    while (MOX_GetNextPropertyError(&session, memtest.get(), &cursor, &error).code == 0 && cursor && seen.size() < 9)
        seen.push_back(error.library.rc);
    EXPECT_EQ(seen, (std::vector<int32_t>{1, 3}));
}

TEST(ResultTexts, AreCutWhereTheyMustBe)
{
    // Room for 29 characters and the terminator, so the text ends within the sub-code.
    char text[30];
    const auto result = failure(0xff1002, "missing", 7);
    moxErrorToStr(&result, text, sizeof text);
    EXPECT_STREQ(text, "code = 0xff1002, sub-code = 0");

    EXPECT_EQ(REST_errorTagFormat("Zone not found\n\nCheck name", 64), "Zone not found Check name");
    EXPECT_EQ(REST_errorTagFormat("Zone not found\n Check name", 64), "Zone not found Check name");
    // Text is dropped by whole lines: a single line of 14 characters does not fit into 10 and
    // leaves nothing, while below the short first line stays, with the space that replaced its
    // line break.
    EXPECT_EQ(REST_errorTagFormat("Zone not found", 10), "");
    EXPECT_EQ(REST_errorTagFormat("one\nmuch too long for this", 10), "one ");
}

} // namespace
