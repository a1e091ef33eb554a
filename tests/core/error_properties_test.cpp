// Converts error records to properties of documents, and back.
#include "core/objects/error_properties.h"

#include "tests/fixture.h"
#include <mox/classes/core.h>

namespace mox::test {
namespace {

class ErrorPropertiesTest : public SwitchTest {
protected:
    // The order matters: sint8 is set last, and the test of an array element's error expects to
    // find it as the latest property.
    ErrorPropertiesTest()
    {
        set(&session, *object, ZORVANT_MEMTEST_UINT16_ID, 7);
        set(&session, *object, ZORVANT_MEMTEST_SINT8_ID, 1);
    }

    // Only type and name are filled in. A null name becomes an empty one, so `decode` can build a
    // descriptor even when it then passes null for the property.
    static MOX_PropertyDesc named(const char* name, mox_ptype type = mox_ptype_none)
    {
        MOX_PropertyDesc descriptor{.type = type};
        copyText(descriptor.name, name ? name : "");
        return descriptor;
    }

    // The text is taken by value because the property needs a pointer to writable characters. It
    // lives only until the call returns.
    MOX_Result decode(const char* name, std::string text, const char* property = nullptr)
    {
        const auto failed = named(property);
        const auto field = named(name, mox_ptype_string);
        const MOX_Property value{&field, {.string = text.data()}};
        return mox_DecodeErrorProperty(&session, object.get(), property ? &failed : nullptr, &value, MOX_OP_SET);
    }

    // The descriptor's type has to match the union member that is set, hence a second overload for
    // numbers.
    MOX_Result decode(const char* name, int32_t number, const char* property = nullptr)
    {
        const auto failed = named(property);
        const auto field = named(name, mox_ptype_sint32);
        const MOX_Property value{&field, {.sint32 = number}};
        return mox_DecodeErrorProperty(&session, object.get(), property ? &failed : nullptr, &value, MOX_OP_SET);
    }

    const mox_obj_err_t* errorOf(const MOX_PropertyDesc& descriptor)
    {
        return object->errorOf(find(*object, descriptor));
    }

    InstancePtr object = SwitchTest::object(ZORVANT_MEMTEST_ID);
};

TEST_F(ErrorPropertiesTest, EachHalfWithAnErrorHasFiveFields)
{
    auto error = libraryError(5, "library", 16);
    // A record without any error gives no fields at all, not fields with zeros.
    EXPECT_TRUE(mox_EncodeErrorProperties(mox_obj_err_t{}, nullptr, MOX_OP_NONE).empty());
    // The prefix depends on the arguments: an operation gives "mox_operation", a descriptor gives
    // "mox_property", and neither gives "mox_object".
    EXPECT_EQ(mox_EncodeErrorProperties(error, nullptr, MOX_OP_NONE)[0].name, "mox_object.mox_error_rc");
    EXPECT_EQ(mox_EncodeErrorProperties(error, nullptr, MOX_OP_GET)[4].name, "mox_operation.mox_error_severity_desc");
    EXPECT_EQ(mox_EncodeErrorProperties(error, nullptr, MOX_OP_GET)[4].text, "Unknown");

    error.platform.rc = 1;
    error.platform.index = 3;
    const auto fields = mox_EncodeErrorProperties(error, &ZORVANT_MEMTEST_SINT8_ID, MOX_OP_NONE);
    // Both halves now hold an error, so there are 2 * 5 fields, with the platform's in 0 to 4 and
    // the library's in 5 to 9.
    ASSERT_EQ(fields.size(), 10u);
    // The platform half has index 3, which becomes the suffix. The library half has no index, so
    // field 6 ends with the property's name instead.
    EXPECT_EQ(fields[0].name, "mox_property.vyx_error_rc.3");
    EXPECT_EQ(fields[6].name, "mox_property.mox_error_desc.sint8");
}

TEST_F(ErrorPropertiesTest, FieldsFindTheirRecord)
{
    decode("mox_object.vyx_error_desc", "object");
    // The decoded text is gone by now, so the record must hold a copy of it.
    EXPECT_STREQ(object->objectError->platform.desc, "object");
    decode("mox_operation.mox_error_rc", 4);
    EXPECT_EQ(object->operationError->library.rc, 4);
    EXPECT_EQ(object->operationErrorOpcode, MOX_OP_SET);

    // A longer word such as "Errors" is still recognised, but the shortened "Err" is not. Each
    // round overwrites the severity in the same record.
    for (const auto& [text, severity] :
         {std::pair{"warning", MOX_WARNING}, {"Errors", MOX_ERROR}, {"Err", MOX_SEVERITY_UNKNOWN}}) {
        decode("mox_operation.mox_error_severity_desc", text);
        EXPECT_EQ(object->operationError->library.severity, severity) << text;
    }

    decode("mox_property.mox_error_rc.uint16.3", 6, "uint16");
    ASSERT_TRUE(errorOf(ZORVANT_MEMTEST_UINT16_ID));
    EXPECT_EQ(errorOf(ZORVANT_MEMTEST_UINT16_ID)->library.rc, 6);
    EXPECT_EQ(errorOf(ZORVANT_MEMTEST_UINT16_ID)->library.index, 3);
    // The field belongs to the library half, so the index of the platform half keeps -1, which
    // stands for no index.
    EXPECT_EQ(errorOf(ZORVANT_MEMTEST_UINT16_ID)->platform.index, -1);
    // The error of an array's element does not name its property, but follows it in the document.
    decode("mox_property.mox_error_rc.2", 8, "2");
    ASSERT_TRUE(errorOf(ZORVANT_MEMTEST_SINT8_ID));
    // "2" matches no property, so it is read as an index and the error goes to sint8, the last
    // property of the object.
    EXPECT_EQ(errorOf(ZORVANT_MEMTEST_SINT8_ID)->library.index, 2);
}

TEST_F(ErrorPropertiesTest, StrayFieldsAreRefused)
{
    // "none" is neither a property of the object nor a number, so it cannot be taken for an array
    // element.
    EXPECT_RESULT(decode("mox_property.mox_error_rc.none", 1, "none"), MOX_NOT_FOUND, "Incorrect property name");
    // The prefix asks for a property, but none is passed, so there is no record to fill.
    EXPECT_RESULT(decode("mox_property.mox_error_rc", 1), MOX_NOT_FOUND, "could not find mox_obj_err_t instance");
    EXPECT_RESULT(decode("mox_object.colour", 1), MOX_NOT_FOUND, "Incorrect error field");
    EXPECT_EQ(decode("mox_object.colour", 1).subcode, 10);
    // The refused fields must not leave empty error records behind.
    EXPECT_TRUE(object->propertyErrors.empty());
}

} // namespace
} // namespace mox::test
