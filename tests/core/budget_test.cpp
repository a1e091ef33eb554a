/*
 * Sends requests that would cost far more than their size suggests and checks that each is refused
 * with the message of the limit it breaks: objects, data, child commands or enumerations of a
 * class. Helpers build the JSON and XML documents, and callbacks put into `memtest` decide what a
 * single requested object costs. Some tests follow a refused request with a modest one, because
 * the counts must not carry over. The last test makes objects directly, to show how much still
 * fits.
 */
#include "core/objects/budget.h"

#include <mox/classes/core.h>

#include "platform/switch/switch_records.h"
#include "platform/system/child.h"
#include "tests/core/patched_class.h"
#include "tests/fixture.h"

using namespace mox;
using namespace mox::test;

namespace {

constexpr char tooManyObjects[] = "The request holds or asks for too many objects";

class BudgetTest : public ChassisTest {
protected:
    static std::string json(const std::string& opcode, const std::string& resource, int count)
    {
        // One object is there from the start and the counter is decremented first, so 3 gives
        // "{},{},{}". A count of 0 would still give one object.
        std::string objects = "{}";
        while (--count > 0)
            objects += ",{}";
        return R"({"request": {"restFormat": 2, "restOperation": 16, "opcode": ")" + opcode + R"(", "classname": ")" +
               resource + R"(", "class": {")" + resource + "\": [" + objects + "]}}}";
    }

    static std::string xml(const std::string& opcode, int count)
    {
        // The announced objectCount and the number of Class elements have to agree, so both come
        // from `count` before the loop uses it up.
        std::string document = "<Request opcode='" + opcode + "' objectCount='" + std::to_string(count) + "'>";
        while (count-- > 0)
            document += "<Class name='Zorvant_Memtest' majorVersion='1' minorVersion='3' propertyCount='0'/>";
        return document + "</Request>";
    }

    PatchedClass memtest{ZORVANT_MEMTEST_ID};
};

TEST_F(BudgetTest, SmallDocumentsDoNotGetLargeAnswers)
{
    // The document is small, but each of its 1000 objects asks for the whole class again. Two such
    // objects are still accepted below.
    EXPECT_EQ(send(json("EnumerateInstances", "fibrechannel", 1000)), "The request enumerates a class too often");
    EXPECT_EQ(send(json("GetInstance", "fibrechannel", 49'000)), tooManyObjects);
    EXPECT_EQ(send(xml("EnumerateSelectedInstances", 1000)), "The request enumerates a class too often");
    EXPECT_HOLDS(send(json("EnumerateInstances", "fibrechannel", 2)), "fibrechannel") << "the next request starts anew";
}

TEST_F(BudgetTest, LargeValuesCountAsWhatTheyAre)
{
    // Each object gets a string of 1 MiB, so 200 short elements ask for 200 MiB.
    memtest.operations.get = [](MOX_Session* own, const uint8_t*, MOX_Instance* object) {
        set(own, *object, ZORVANT_MEMTEST_STRING_ID, std::string(1 << 20, 'x'));
        return success();
    };
    // The expected message is shorter than 100 characters, so the comparison is still exact. The
    // cut keeps a failed test from printing a huge answer.
    EXPECT_EQ(send(xml("GetInstance", 200)).substr(0, 100), "The request asks for too much data");
    EXPECT_GT(send(xml("GetInstance", 2)).size(), 2u << 20) << "the next request starts anew";
}

TEST_F(BudgetTest, ErrorsOfPropertiesCountToo)
{
    // No value is set here. The error is attached to every property of the object, so error
    // records alone have to reach the data limit.
    memtest.operations.get = [](MOX_Session* own, const uint8_t*, MOX_Instance* object) {
        const auto error = libraryError(MOX_FAILED, "unreadable");
        for (const auto& property : object->properties)
            addPropertyError(own, *object, *property->id, error);
        return success();
    };
    EXPECT_EQ(send(xml("GetInstance", 10'000)).substr(0, 100), "The request asks for too much data");
}

TEST_F(BudgetTest, AProviderThatGoesOnDoesNotHideTheLimit)
{
    // The provider never looks at the result of newInstance and reports success, and its list ends
    // with the callback. The refusal must therefore be remembered outside the provider.
    memtest.operations.get = [](MOX_Session* own, const uint8_t* target, MOX_Instance*) {
        InstanceList ports;
        for (int i = 0; i < 20'000; ++i)
            ports.add(newInstance(own, target, *MOX_getClassByRestName("fibrechannel")->classId).instance);
        return success();
    };
    EXPECT_EQ(send(xml("GetInstance", 1)), tooManyObjects);
}

TEST_F(BudgetTest, ARequestStartsOnlySoManyCommands)
{
    memtest.operations.get = [](MOX_Session*, const uint8_t*, MOX_Instance*) {
        // The program does not exist, which keeps the test cheap. The attempt counts as a command
        // all the same.
        runChild({"/no/such/program"});
        return success();
    };
    const size_t before = childrenOfThread();
    EXPECT_EQ(send(xml("GetInstance", 600)), "The request starts too many commands");
    // Equality shows that the limit is used in full and that nothing is started beyond it. The
    // earlier count is subtracted because the thread may have had children before.
    EXPECT_EQ(childrenOfThread() - before, RequestBudget::commandsOfReads);
}

TEST_F(BudgetTest, EachAssociationOfAnObjectCounts)
{
    // Static, because the callback captures nothing and still has to count its calls.
    static int calls;
    // The Class element stays open here; `withAssociations` adds the associations and closes it.
    const std::string document = "<Request opcode='EnumerateAssociatedInstances' objectCount='1'>"
                                 "<Class name='Zorvant_Memtest' majorVersion='1' minorVersion='3' propertyCount='0'>";
    const auto withAssociations = [&](int count) {
        std::string associations;
        while (count-- > 0)
            associations += "<Association name='Memtest_In_Memtest' objectCount='0'/>";
        return document + associations + "</Class></Request>";
    };

    calls = 0;
    memtest.operations.enumerateAssociatedInstances = [](MOX_Session* own, const uint8_t*, const MOX_ClassId*,
                                                         MOX_Instance* source, MOX_InstanceList*) {
        if (++calls == 1)
            set(own, *source, ZORVANT_MEMTEST_STRING_ID, std::string(8 << 20, 'x')); // each result holds a copy of it
        return success();
    };
    EXPECT_EQ(send(withAssociations(32)).substr(0, 100), "The request asks for too much data");
    // 32 copies of 8 MiB would be 256 MiB. Fewer than 20 calls show that the request ends early
    // instead of being refused after all the work.
    EXPECT_LT(calls, 20);

    memtest.operations.enumerateAssociatedInstances = [](MOX_Session*, const uint8_t*, const MOX_ClassId*,
                                                         MOX_Instance*, MOX_InstanceList*) {
        // One object with 32 associations would start 32 * 20 = 640 commands, so the count must
        // run across associations.
        for (int i = 0; i < 20; ++i)
            runChild({"/no/such/program"});
        return success();
    };
    const size_t before = childrenOfThread();
    EXPECT_EQ(send(withAssociations(32)).substr(0, 100), "The request starts too many commands");
    EXPECT_EQ(childrenOfThread() - before, RequestBudget::commandsOfReads);
    // 32 associations pass this check and 33 do not. Its message wins although 660 commands would
    // be too many as well.
    EXPECT_EQ(send(withAssociations(33)).substr(0, 100), "The request enumerates a class too often");
}

TEST_F(BudgetTest, TheLargestHonestRequestsFit)
{
    // No document is sent in this test, so it opens a budget of its own for the objects made
    // below.
    const RequestBudget budget;
    const auto make = [&](const char* resource, int count) {
        const Wwn own = switchWwn();
        InstanceList objects;
        while (count-- > 0)
            objects.add(newObject(&session, own.data(), *MOX_getClassByRestName(resource)->classId));
        return objects;
    };
    // The list is a temporary that ends with this statement, before any port is made.
    EXPECT_EQ(make("zone", 45'000).size(), 45'000u);
    const auto ports = make("fibrechannel", 9'000); // the zones are freed and do not count any more
    enter(1);
    // `ports` is still alive, so 18,000 ports exist at the same time.
    EXPECT_EQ(make("fibrechannel", 9'000).size(), ports.size());
}

} // namespace
