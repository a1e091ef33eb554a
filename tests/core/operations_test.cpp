#include <thread>
#include <mox/classes/core.h>
#include <mox/classes/rest_examples.h>

#include "tarix/standin/control.h"
#include "tests/core/patched_class.h"
#include "tests/fixture.h"

using namespace mox;
using namespace mox::test;

namespace {

class OperationsTest : public SwitchTest {
protected:
    ~OperationsTest() override { freeList(list); }

    MOX_Instance& only()
    {
        EXPECT_NE(list, nullptr);
        EXPECT_EQ(list[1], nullptr);
        return *list[0];
    }

    MOX_InstanceList list = nullptr;
};

TEST_F(OperationsTest, AMissingSlotIsAnErrorOfTheObject)
{
    auto info = object(ZORVANT_METAINFO_ID);
    EXPECT_RESULT(MOX_CreateInstance(&session, wwn, info.get()), MOX_SUCCESS, "");
    EXPECT_EQ(info->operationErrorOpcode, MOX_OP_CREATE);
    EXPECT_EQ(info->operationError->library.rc, MOX_METHOD_NOT_SUPPORTED);
    EXPECT_EQ(textOfError(info->operationError), "method not supported");
    EXPECT_RESULT(MOX_RenameInstance(&session, wwn, info.get()), MOX_SUCCESS, "");
    EXPECT_EQ(info->operationError->library.rc, MOX_NOT_SUPPORTED);

    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_METAINFO_ID, wwn, &list), MOX_SUCCESS, "");
    EXPECT_EQ(only().operationErrorOpcode, MOX_OP_ENUMERATE_INSTANCES);
}

TEST_F(OperationsTest, GetFillsAllOrWhatIsAskedFor)
{
    auto info = object(ZORVANT_METAINFO_ID);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, info.get()), MOX_SUCCESS, "");
    EXPECT_EQ(findInteger(*info, ZORVANT_METAINFO_MINORVERSION_ID), 3);
    EXPECT_EQ(find(*info, ZORVANT_METAINFO_CLASSES_SUPPORTED_ID), nullptr); // a key: only on request

    info = object(ZORVANT_METAINFO_ID);
    property(&session, *info, ZORVANT_METAINFO_CLASSES_SUPPORTED_ID);
    property(&session, *info, ZORVANT_METAINFO_MAJORVERSION_ID);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, info.get()), MOX_SUCCESS, "");
    EXPECT_EQ(mox_getNumberOfProperties(info.get()), 2);
    const auto names = textsOf(*find(*info, ZORVANT_METAINFO_CLASSES_SUPPORTED_ID));
    ASSERT_EQ(static_cast<int32_t>(names.size()), num_classes);
    EXPECT_EQ(names[0], classes[0].classId->name);
}

TEST_F(OperationsTest, MemtestAnswersEveryOperation)
{
    auto memtest = object(ZORVANT_MEMTEST_ID);
    EXPECT_RESULT(MOX_SetInstance(&session, memtest.get(), wwn), MOX_FAILED, "No settable data");
    set(&session, *memtest, ZORVANT_MEMTEST_BOOLEAN_ID, 1);
    EXPECT_RESULT(MOX_SetInstance(&session, memtest.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(memtest->operationError), "Missing key property");
    set(&session, *memtest, ZORVANT_MEMTEST_UINT16_ID, 7);
    EXPECT_RESULT(MOX_SetInstance(&session, memtest.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(findInteger(*memtest, ZORVANT_MEMTEST_BOOLEAN_ID), 0);

    EXPECT_RESULT(MOX_RenameInstance(&session, wwn, memtest.get()), MOX_SUCCESS, "");
    EXPECT_EQ(propertyError(*memtest, ZORVANT_MEMTEST_UINT16_ID), "Missing new key property uint16");
    MOX_Value newKey{};
    newKey.uint16 = 8;
    EXPECT_RESULT(addNewKey(*memtest, &ZORVANT_MEMTEST_UINT16_ID, newKey), MOX_SUCCESS, "");
    MOX_Property* renamed = nullptr;
    EXPECT_RESULT(MOX_GetNewKeyProperty(&session, memtest.get(), &ZORVANT_MEMTEST_UINT16_ID, &renamed), MOX_SUCCESS,
                  "");
    EXPECT_EQ(renamed->value.uint16, 8);
    newKey.uint16 = 9; // for another Rename with the same object
    EXPECT_RESULT(addNewKey(*memtest, &ZORVANT_MEMTEST_UINT16_ID, newKey), MOX_SUCCESS, "");
    EXPECT_EQ(renamed->value.uint16, 9);

    EXPECT_RESULT(MOX_GetInstance(&session, wwn, memtest.get()), MOX_SUCCESS, "");
    EXPECT_EQ(findInteger(*memtest, ZORVANT_MEMTEST_UINT16_ID), 0);

    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_MEMTEST_ID, wwn, &list), MOX_SUCCESS, "");
    EXPECT_EQ(textsOf(*find(only(), ZORVANT_MEMTEST_STRING_ARRAY_ID)),
              (std::vector<std::string>{"element1", "element2"}));
}

TEST_F(OperationsTest, SelectedInstancesHoldWhatWasSelected)
{
    auto selection = object(ZORVANT_MEMTEST_ID);
    property(&session, *selection, ZORVANT_MEMTEST_SINT16_ARRAY_ID);
    EXPECT_RESULT(MOX_EnumerateSelectedInstances(&session, &ZORVANT_MEMTEST_ID, wwn, &list, selection.get()),
                  MOX_SUCCESS, "");
    EXPECT_EQ(mox_getNumberOfProperties(&only()), 2);
    EXPECT_EQ(find(only(), ZORVANT_MEMTEST_SINT16_ARRAY_ID)->value.numbers.count, 2);
}

TEST_F(OperationsTest, NothingIsSelectedOfObjectsThatAreNotThere)
{
    auto selection = object(ZORVANT_MEMTEST_ID);
    property(&session, *selection, ZORVANT_MEMTEST_SINT16_ID);
    PatchedClass memtest(ZORVANT_MEMTEST_ID);
    memtest.operations.enumerateInstanceKeys = [](MOX_Session* own, const MOX_ClassId* id, const uint8_t* target,
                                                  MOX_InstanceList* out) {
        return mox_AddEmptyList(own, target, id, out);
    };
    EXPECT_RESULT(MOX_EnumerateSelectedInstances(&session, &ZORVANT_MEMTEST_ID, wwn, &list, selection.get()),
                  MOX_SUCCESS, "");
    EXPECT_TRUE(only().properties.empty());
    freeList(std::exchange(list, nullptr));

    // An object that could not be listed keeps its error.
    memtest.operations.enumerateInstanceKeys = [](MOX_Session* own, const MOX_ClassId* id, const uint8_t* target,
                                                  MOX_InstanceList* out) {
        auto faulty = newObject(own, target, *id);
        set(own, *faulty, ZORVANT_MEMTEST_UINT16_ID, 1);
        addObjectError(own, *faulty, libraryError(5, "unreadable"));
        *out = listOf(std::move(faulty));
        return success();
    };
    EXPECT_RESULT(MOX_EnumerateSelectedInstances(&session, &ZORVANT_MEMTEST_ID, wwn, &list, selection.get()),
                  MOX_SUCCESS, "");
    EXPECT_EQ(mox_getNumberOfProperties(&only()), 1);
    EXPECT_EQ(textOfError(only().objectError), "unreadable");
}

TEST_F(OperationsTest, WhatASlotThrowsIsAResult)
{
    auto object = SwitchTest::object(ZORVANT_MEMTEST_ID);
    PatchedClass memtest(ZORVANT_MEMTEST_ID);
    memtest.operations.get = [](MOX_Session*, const uint8_t*, MOX_Instance*) -> MOX_Result { throw std::bad_alloc(); };
    EXPECT_EQ(MOX_GetInstance(&session, wwn, object.get()).code, MOX_NO_RESOURCES);
    memtest.operations.get = [](MOX_Session*, const uint8_t*, MOX_Instance*) -> MOX_Result {
        throw std::out_of_range("a slip");
    };
    EXPECT_EQ(MOX_GetInstance(&session, wwn, object.get()).code, MOX_FAILED);
}

TEST_F(OperationsTest, AssociatedInstancesFollowTheirSource)
{
    auto source = object(ZORVANT_MEMTEST_ID);
    set(&session, *source, ZORVANT_MEMTEST_UINT16_ID, 3);
    const MOX_ClassId association = {-1, "memtest_in_memtest", ""};
    EXPECT_RESULT(MOX_EnumerateAssociatedInstances(&session, wwn, &association, source.get(), &list), MOX_SUCCESS, "");
    ASSERT_NE(list, nullptr);
    EXPECT_EQ(findInteger(*list[0], ZORVANT_MEMTEST_UINT16_ID), 3);
    ASSERT_NE(list[1], nullptr);
    EXPECT_GT(mox_getNumberOfProperties(list[1]), 1);
    freeList(std::exchange(list, nullptr));

    const MOX_ClassId other = {-1, "Other_In_Memtest", ""};
    EXPECT_RESULT(MOX_EnumerateAssociatedInstanceKeys(&session, wwn, &other, source.get(), &list), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(source->operationError), "Invalid association name");
}

TEST_F(OperationsTest, ApplicationRecordsAreLinesOfText)
{
    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_APPSERVER_ID, wwn, &list), MOX_SUCCESS, "");
    const std::string text(findText(only(), ZORVANT_APPSERVER_BUFFER_ID).value_or(""));
    EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 2);
    EXPECT_HOLDS(text, "portid1,appid1,entityid1,entityname1");
}

TEST_F(OperationsTest, ChangesOfAssociationsStayOnThisSwitch)
{
    auto remote = newObject(&session, otherWwn, ZORVANT_MEMTEST_ID);
    MOX_Instance* others[] = {nullptr};
    EXPECT_RESULT(MOX_SetAssociatedInstance(&session, otherWwn, remote.get(), &ZORVANT_MEMTEST_ID, others), MOX_SUCCESS,
                  "");
    EXPECT_EQ(remote->operationErrorOpcode, MOX_OP_SET_ASSOCIATED_INSTANCE);
    EXPECT_EQ(textOfError(remote->operationError), "method not supported");
}

class SamplesTest : public OperationsTest {
protected:
    MOX_Result create(uint32_t key, int texts = 0)
    {
        auto sample = object(ZORVANT_SAMPLELIST_ID);
        set(&session, *sample, ZORVANT_SAMPLELIST_SAMPLEUINT32_ID, key);
        if (texts)
            setTexts(property(&session, *sample, ZORVANT_SAMPLELIST_SAMPLESTRINGARRAY_ID),
                     std::vector<std::string>(texts, "x"));
        const auto result = MOX_CreateInstance(&session, wwn, sample.get());
        error = textOfError(sample->operationError);
        return result;
    }

    std::string error;
};

TEST_F(SamplesTest, TheContainerKeepsWhatItAccepts)
{
    auto sample = object(ZORVANT_SAMPLECONTAINER_ID);
    setTexts(property(&session, *sample, ZORVANT_SAMPLECONTAINER_SAMPLESTRINGARRAY_ID),
             std::vector<std::string>{"one", "two"});
    set(&session, *sample, ZORVANT_SAMPLECONTAINER_SAMPLEDATETIME_ID, 1000000);
    EXPECT_RESULT(MOX_SetInstance(&session, sample.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(sample->operationError), "");

    sample = object(ZORVANT_SAMPLECONTAINER_ID);
    set(&session, *sample, ZORVANT_SAMPLECONTAINER_SAMPLEUINT32_ID, 99);
    setMaps(property(&session, *sample, ZORVANT_SAMPLECONTAINER_SAMPLEVALUEMAPARRAY_ID),
            std::vector<MapEntry>{{"sample-float-leaf", "1", mox_ptype_invalid}});
    EXPECT_RESULT(MOX_SetInstance(&session, sample.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(sample->operationError), "Invalid data type provided for sample-container-multiple-leaves");

    sample = object(ZORVANT_SAMPLECONTAINER_ID);
    setMaps(property(&session, *sample, ZORVANT_SAMPLECONTAINER_SAMPLEVALUEMAPARRAY_ID),
            std::vector<MapEntry>(5, {"sample-string-leaf", "SampleString"}));
    EXPECT_RESULT(MOX_SetInstance(&session, sample.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(sample->operationError), "Too many sample-container-multiple-leaves.");

    sample = object(ZORVANT_SAMPLECONTAINER_ID);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, sample.get()), MOX_SUCCESS, "");
    EXPECT_EQ(textsOf(*find(*sample, ZORVANT_SAMPLECONTAINER_SAMPLESTRINGARRAY_ID)),
              (std::vector<std::string>{"one", "two", "SampleString", "SampleString", "SampleString"}));
    EXPECT_EQ(findInteger(*sample, ZORVANT_SAMPLECONTAINER_SAMPLEDATETIME_ID), 1000000);
    EXPECT_EQ(findInteger(*sample, ZORVANT_SAMPLECONTAINER_SAMPLEUINT32_ID), 5);

    set(&session, *sample, ZORVANT_SAMPLECONTAINER_SAMPLEINT32_ID, 7);
    EXPECT_RESULT(MOX_SetInstance(&session, sample.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(sample->operationError), "") << "the whole object, with one value changed";
}

TEST_F(SamplesTest, TheListHoldsFiveObjects)
{
    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_SAMPLELIST_ID, wwn, &list), MOX_SUCCESS, "");
    EXPECT_EQ(mox_getNumberOfProperties(&only()), 0);
    freeList(std::exchange(list, nullptr));

    create(1, 5);
    EXPECT_EQ(error, "Failed to create object");
    for (uint32_t key = 1; key <= 5; ++key) {
        create(key, 4);
        EXPECT_EQ(error, "");
    }
    create(6);
    EXPECT_EQ(error, "Failed to create object");

    for (const uint32_t key : {2, 6}) {
        auto changed = object(ZORVANT_SAMPLELIST_ID);
        set(&session, *changed, ZORVANT_SAMPLELIST_SAMPLEUINT32_ID, key);
        set(&session, *changed, ZORVANT_SAMPLELIST_SAMPLEINT32_ID, -7);
        EXPECT_RESULT(MOX_SetInstance(&session, changed.get(), wwn), MOX_SUCCESS, "");
        EXPECT_EQ(textOfError(changed->operationError), key == 2 ? "" : "SampleList configuration failed.");
    }

    auto sample = object(ZORVANT_SAMPLELIST_ID);
    set(&session, *sample, ZORVANT_SAMPLELIST_SAMPLEUINT32_ID, 3);
    EXPECT_RESULT(MOX_DeleteInstance(&session, sample.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(sample->operationError), "");
    set(&session, *sample, ZORVANT_SAMPLELIST_SAMPLEBOOL_ID, 0);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, sample.get()), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(sample->operationError), "Object not found");

    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_SAMPLELIST_ID, wwn, &list), MOX_SUCCESS, "");
    EXPECT_EQ(findInteger(*list[1], ZORVANT_SAMPLELIST_SAMPLEINT32_ID), -7);
    EXPECT_EQ(findInteger(*list[2], ZORVANT_SAMPLELIST_SAMPLEUINT32_ID), 4);
    for (auto* instance = list; *instance; ++instance)
        MOX_DeleteInstance(&session, *instance, wwn);
}

TEST_F(SamplesTest, DirectCallsRunSideBySide)
{
    std::vector<std::thread> threads;
    for (uint32_t i = 0; i < 8; ++i)
        threads.emplace_back([this, i] {
            MOX_Session own = session;
            for (int turn = 0; turn < 50; ++turn) {
                auto sample = newObject(&own, wwn, ZORVANT_SAMPLECONTAINER_ID);
                set(&own, *sample, ZORVANT_SAMPLECONTAINER_SAMPLESTRING_ID,
                    std::string(100, static_cast<char>('a' + i)));
                MOX_SetInstance(&own, sample.get(), wwn);
                MOX_GetInstance(&own, wwn, sample.get());
                const auto text = *findText(*sample, ZORVANT_SAMPLECONTAINER_SAMPLESTRING_ID);
                EXPECT_EQ(text.find_first_not_of(text[0]), std::string::npos);
            }
        });
    for (auto& thread : threads)
        thread.join();
}

TEST(RequestData, BelongsToTheThreadUntilTheRequestEnds)
{
    static int cleanUps = 0;
    int value = 5;
    EXPECT_EQ(mox_addNVData("async", &value, [](void*) { ++cleanUps; }), 0);
    const MOX_OperationCleanup cleanUp{{}, [](void* count) { ++*static_cast<int*>(count); }, &value};
    EXPECT_EQ(mox_addOperationCleanup(&cleanUp), 0);
    EXPECT_EQ(mox_getNVData("asyncMoxdTask"), &value);
    std::thread([] { EXPECT_EQ(mox_getNVData("asyncMoxdTask"), nullptr); }).join();
    mox_doOperationCleanup();
    EXPECT_EQ(cleanUps, 1);
    EXPECT_EQ(value, 6);
    EXPECT_EQ(mox_getNVData("async"), nullptr);
    EXPECT_EQ(mox_doOperationCleanup(), 0);
}

} // namespace
