#include "core/classes/classes.h"
#include "tests/fixture.h"
#include <mox/classes/rest_examples.h>

using namespace mox;
using namespace mox::test;

namespace {

class InstanceTest : public SwitchTest {
protected:
    MOX_Property text(const MOX_PropertyDesc& descriptor, const char* value)
    {
        MOX_Property property{&descriptor};
        property.value.string = strdup(value);
        return property;
    }
};

constexpr MOX_PropertyDesc unknownText = {
    0, mox_ptype_string, "NoSuchProperty", 0, MOX_NO_ENCODING, 0, "", MOX_READ, 0, "", 0};

TEST_F(InstanceTest, ALocalObjectTakesOnlyWhatItsClassHas)
{
    auto memtest = object(ZORVANT_MEMTEST_ID);

    auto property = text(unknownText, "dropped");
    EXPECT_RESULT(MOX_AddProperty(&session, memtest.get(), &property), MOX_SUCCESS, "");
    EXPECT_EQ(mox_getNumberOfProperties(memtest.get()), 0);

    auto wrongType = unknownText;
    copyText(wrongType.name, "SINT32");
    property = text(wrongType, "5");
    EXPECT_RESULT(MOX_AddProperty(&session, memtest.get(), &property), MOX_INVALID_PARAMETER,
                  "property type mismatch for SINT32");

    auto wrongEncoding = ZORVANT_MEMTEST_STRING_ID;
    wrongEncoding.encoding = MOX_NO_ENCODING;
    property = text(wrongEncoding, "x");
    EXPECT_RESULT(MOX_AddProperty(&session, memtest.get(), &property), MOX_INVALID_PARAMETER,
                  "property encoding mismatch for string");

    property = text(ZORVANT_MEMTEST_STRING_ID, "first");
    EXPECT_RESULT(MOX_AddProperty(&session, memtest.get(), &property), MOX_SUCCESS, "");
    property = text(ZORVANT_MEMTEST_STRING_ID, "second");
    EXPECT_RESULT(MOX_AddProperty(&session, memtest.get(), &property), MOX_ALREADY_EXISTS, "Parameter already exists");
    EXPECT_EQ(findText(*memtest, ZORVANT_MEMTEST_STRING_ID), "first");
}

TEST_F(InstanceTest, AnotherSwitchsObjectTakesAnyProperty)
{
    auto remote = newObject(&session, otherWwn, ZORVANT_MEMTEST_ID);
    {
        auto descriptor = unknownText; // destroyed before the property is read
        copyText(descriptor.name, "Anything");
        const auto property = text(descriptor, "kept");
        EXPECT_RESULT(MOX_AddProperty(&session, remote.get(), &property), MOX_SUCCESS, "");
    }
    MOX_Property* found = nullptr;
    EXPECT_RESULT(MOX_GetNextProperty(&session, remote.get(), &found), MOX_SUCCESS, "");
    ASSERT_NE(found, nullptr);
    EXPECT_STREQ(found->id->name, "Anything");
    EXPECT_STREQ(found->value.string, "kept");
}

TEST_F(InstanceTest, MissingArgumentsAreRefusedAndValuesFreed)
{
    MOX_Instance* out = nullptr;
    EXPECT_RESULT(MOX_AllocInstance(nullptr, wwn, &ZORVANT_MEMTEST_ID, &out), MOX_INVALID_PARAMETER,
                  "Alloc - NULL parameters");
    const MOX_ClassId unknown = {-1, "Zorvant_Unknown", ""};
    EXPECT_RESULT(MOX_AllocInstance(&session, wwn, &unknown, &out), MOX_NOT_SUPPORTED, "Requested class not supported");
    EXPECT_EQ(out, nullptr);
    const auto property = text(ZORVANT_MEMTEST_STRING_ID, "freed");
    EXPECT_RESULT(MOX_AddProperty(&session, nullptr, &property), MOX_INVALID_PARAMETER, "Invalid parameters");
    EXPECT_RESULT(MOX_FreeInstance(&session, nullptr), MOX_SUCCESS, "");
}

TEST_F(InstanceTest, WalkingSeesEveryPropertyOnceInOrder)
{
    auto memtest = object(ZORVANT_MEMTEST_ID);
    MOX_Property* cursor = nullptr;
    EXPECT_RESULT(MOX_GetNextProperty(&session, memtest.get(), &cursor), MOX_SUCCESS, "");
    EXPECT_EQ(cursor, nullptr);

    EXPECT_RESULT(MOX_AddAllProperties(&session, memtest.get()), MOX_SUCCESS, "");
    EXPECT_EQ(mox_getNumberOfKeyProperties(memtest.get()), 1);
    int32_t index = 0;
    for (MOX_GetNextProperty(&session, memtest.get(), &cursor); cursor;
         MOX_GetNextProperty(&session, memtest.get(), &cursor))
        EXPECT_EQ(cursor->id->index, index++);
    EXPECT_EQ(index, ZORVANT_MEMTEST_num_properties);

    // The cursor may also be a property of the caller with the same name.
    MOX_Property mine{&ZORVANT_MEMTEST_SINT64_ID};
    cursor = &mine;
    MOX_GetNextProperty(&session, memtest.get(), &cursor);
    ASSERT_NE(cursor, nullptr);
    EXPECT_EQ(cursor->id->index, MEMTEST_UINT8_ARRAY);
}

TEST_F(InstanceTest, AnEmptiedObjectCanBeFilledAnew)
{
    auto memtest = object(ZORVANT_MEMTEST_ID);
    EXPECT_RESULT(MOX_AddAllProperties(&session, memtest.get()), MOX_SUCCESS, "");
    EXPECT_RESULT(MOX_FreeProperties(&session, memtest.get()), MOX_SUCCESS, "");
    set(&session, *memtest, ZORVANT_MEMTEST_UINT16_ID, 1);
    set(&session, *memtest, ZORVANT_MEMTEST_SINT8_ID, 2);
    EXPECT_EQ(mox_getNumberOfNonKeyProperties(memtest.get()), 1);
}

TEST_F(InstanceTest, RestObjectsGetOnlyLeaves)
{
    session.flags = MOX_SESSION_REST;
    auto memtest = object(ZORVANT_MEMTEST_ID);
    EXPECT_RESULT(MOX_AddAllProperties(&session, memtest.get()), MOX_SUCCESS, "");
    EXPECT_EQ(mox_getNumberOfProperties(memtest.get()), 0);
    auto container = object(ZORVANT_SAMPLECONTAINER_ID);
    EXPECT_RESULT(MOX_AddAllProperties(&session, container.get()), MOX_SUCCESS, "");
    EXPECT_EQ(mox_getNumberOfProperties(container.get()), 13);
}

TEST_F(InstanceTest, ACloneOwnsEveryValue)
{
    auto source = object(ZORVANT_SAMPLECONTAINER_ID);
    ASSERT_EQ(MOX_GetInstance(&session, wwn, source.get()).code, MOX_SUCCESS);
    find(*source, ZORVANT_SAMPLECONTAINER_SAMPLEENUM_ID)->unsupported = 1;
    MOX_Instance* clone = nullptr;
    EXPECT_RESULT(MOX_CloneObject(&session, &clone, source.get()), MOX_SUCCESS, "");
    const InstancePtr owner(clone);
    source.reset();

    EXPECT_EQ(findText(*clone, ZORVANT_SAMPLECONTAINER_SAMPLESTRING_ID), "SampleString");
    EXPECT_EQ(find(*clone, ZORVANT_SAMPLECONTAINER_SAMPLEENUM_ID)->unsupported, 1);
    const auto rows = mapsOf(*find(*clone, ZORVANT_SAMPLECONTAINER_SAMPLEVALUEMAPLIST_ID));
    ASSERT_EQ(rows.size(), 12u);
    EXPECT_STREQ(rows[11].mapId, "sample-string-leaf");
    EXPECT_EQ(rows[10].type, mox_ptype_uint32);
    const auto& numbers = find(*clone, ZORVANT_SAMPLECONTAINER_SAMPLEUINT32ARRAY_ID)->value.numbers;
    ASSERT_EQ(numbers.count, 5);
    EXPECT_EQ(static_cast<uint32_t*>(numbers.items)[4], 5u);
}

TEST_F(InstanceTest, FreeInstancesTakesTheArrayOnlyWithACount)
{
    InstanceList list;
    list.add(object(ZORVANT_MEMTEST_ID));
    auto* array = list.release();
    EXPECT_RESULT(MOX_FreeInstances(&session, array, 0), MOX_SUCCESS, "");
    EXPECT_STREQ(mox_getClassName(array[0]), "Zorvant_Memtest");
    EXPECT_RESULT(MOX_FreeInstances(&session, array, 1), MOX_SUCCESS, "");
}

TEST_F(InstanceTest, OnlySimpleTypesHaveAName)
{
    char text[64] = "";
    const MOX_Property real{&ZORVANT_MEMTEST_REAL32_ID}, map{&ZORVANT_SAMPLECONTAINER_SAMPLEVALUEMAP_ID};
    mox_propertyTypeToString(&real, text, sizeof text);
    EXPECT_STREQ(text, "mox_ptype_real32");
    mox_propertyTypeToString(&map, text, sizeof text);
    EXPECT_STREQ(text, "*unknown*");
    EXPECT_TRUE(mox_isArrayType(mox_ptype_valuemap_array));
    EXPECT_FALSE(mox_isArrayType(mox_ptype_object_array));
    EXPECT_FALSE(mox_isArrayType(mox_ptype_nested_list));
}

TEST(Names, ConvertOnlyWhileTheThreadAsksForIt)
{
    char name[106];
    EXPECT_EQ(mox_getCamelCase("fibrechannel-switch", name), 0);
    EXPECT_STREQ(name, "fibrechannel-switch");

    int32_t on = 1;
    pthread_setspecific(ccaseKey, &on);
    const struct {
        const char* kebab;
        const char* camel;
    } camelCases[] = {{"fibrechannel-switch", "fibrechannelSwitch"}, {"a--b", "aB"}, {"name-", "name"}};
    for (const auto& [kebab, camel] : camelCases) {
        EXPECT_EQ(mox_getCamelCase(kebab, name), 0);
        EXPECT_STREQ(name, camel);
    }
    const struct {
        const char* camel;
        const char* kebab;
        int32_t status;
    } kebabCases[] = {{"portName", "port-name", 0}, {"PortName", "-port-name", 0}, {"port-name", "port-name", -1}};
    for (const auto& [camel, kebab, status] : kebabCases) {
        EXPECT_EQ(mox_getKebabCase(camel, name), status);
        EXPECT_STREQ(name, kebab);
    }
    EXPECT_EQ(mox_getKebabCase(std::string(200, 'A').c_str(), name), 0);
    EXPECT_EQ(strlen(name), 105u);
    pthread_setspecific(ccaseKey, nullptr);
}

} // namespace
