/*
 * Checks two ways to gather the objects of several logical switches in one answer. In the first,
 * an outer class holds a list of inner objects for each switch, and the fixture replaces the
 * operations of both classes so that an inner object carries the number of the switch it was made
 * on. In the second, a REST request names several fabrics and the objects come back as one list.
 * Both depend on session.fabricIds, where the position is the switch and the value its fabric.
 */
#include "core/classes/all_switches/all_switches.h"
#include "core/requests/operations.h"
#include "tarix/standin/model.h"
#include "tarix/switch.h"
#include "tests/core/patched_class.h"
#include "tests/documents.h"
#include "tests/fixture.h"
#include <jansson.h>
#include <mox/classes/core.h>
#include <mox/classes/core_all_switches.h>

using namespace mox;
using namespace mox::test;

namespace {

constexpr char wrapped[] = "Zorvant_Memtest";

// Lists a test class over all logical switches. Its objects tell on which switch they were made.
class AllSwitchesTest : public ChassisTest {
protected:
    AllSwitchesTest()
    {
        // Fabric and switch numbers differ by 30, so a test can tell them apart: switch 3 must
        // show 33 in the outer object and 3 in the inner one.
        tarix::createSwitch(3, 33);
        tarix::createSwitch(9, 39);
        // The constant wrapped needs no capture, so these lambdas still convert to plain function
        // pointers.
        outer.operations.get = [](MOX_Session* own, const uint8_t* target, MOX_Instance* object) {
            return mox_GetVfAllInstance(own, target, *object, wrapped);
        };
        outer.operations.enumerateInstanceKeys = [](MOX_Session* own, const MOX_ClassId* id, const uint8_t* target,
                                                    MOX_InstanceList* out) {
            return mox_EnumerateVfAllInstanceKeys(own, id, target, out, wrapped);
        };
        inner.operations.enumerateInstanceKeys = enumerateInner;
        // The key function fills the 16-bit property and this one the 32-bit property. An object
        // with both, such as 9 and 90, shows that both ran, and on the same switch.
        inner.operations.get = [](MOX_Session* own, const uint8_t*, MOX_Instance* object) {
            set(own, *object, ZORVANT_MEMTEST_SINT32_ID, getMySwitch() * 10);
            return success();
        };
    }
    ~AllSwitchesTest() override { freeList(list); }

    static MOX_Result enumerateInner(MOX_Session* own, const MOX_ClassId* id, const uint8_t* target,
                                     MOX_InstanceList* out)
    {
        // The order matters: next() gives the object to fill, write() follows once its properties
        // are set, and finish() ends the list.
        RowWriter rows(own, target, *id, out);
        set(own, rows.next(), ZORVANT_MEMTEST_UINT16_ID, getMySwitch());
        rows.write();
        rows.finish();
        return success();
    }

    static std::span<MOX_Instance*> objectsIn(const MOX_Instance& outer)
    {
        // The property must be there, since the result of find() is used at once. The span only
        // views the array of the outer object and must not outlive it.
        const auto& objects = find(outer, ZORVANT_VFALLSWITCH_OBJLIST_ID)->value.objects;
        return {objects.items, static_cast<size_t>(objects.count)};
    }

    PatchedClass outer{ZORVANT_VFALLSWITCH_ID};
    PatchedClass inner{ZORVANT_MEMTEST_ID};
    MOX_InstanceList list = nullptr;
};

TEST_F(AllSwitchesTest, EachLogicalSwitchHoldsItsObjects)
{
    // The result must also be a list where large enumerations are written to a file.
    session.flags = MOX_SESSION_REST | MOX_SESSION_STREAM | MOX_SESSION_ALL_FABRICS;
    session.fabricIds[3] = 33;
    session.fabricIds[9] = 39;
    auto asked = object(ZORVANT_VFALLSWITCH_ID);
    MOX_Instance* objects[] = {asked.get(), nullptr};
    auto request = mox_CreateRequest(MOX_OP_ENUMERATE_INSTANCES, objects, 1);
    EXPECT_RESULT(mox_ExecuteOpCode(&session, wwn, &request, &request.op), MOX_SUCCESS, "");

    const auto results = nodesOf<MOX_ObjArray>(request.op.results);
    ASSERT_EQ(results.size(), 2u);
    for (const int number : {3, 9}) {
        // The comparison gives index 0 for switch 3 and index 1 for switch 9, so the order of the
        // results is checked too.
        const auto& one = *results[number == 9]->instances[0];
        EXPECT_EQ(findInteger(one, ZORVANT_VFALLSWITCH_VFID_ID), 30 + number);
        ASSERT_EQ(objectsIn(one).size(), 1u);
        EXPECT_EQ(findInteger(*objectsIn(one)[0], ZORVANT_MEMTEST_UINT16_ID), number);
        EXPECT_EQ(findInteger(*objectsIn(one)[0], ZORVANT_MEMTEST_SINT32_ID), number * 10);
    }
    // The answer was a list in spite of this flag, yet the session must still have it for later
    // calls.
    EXPECT_TRUE(session.flags & MOX_SESSION_STREAM);
    // The object belongs to asked and its array lies on the stack, so they are detached before the
    // request is freed.
    request.op.objects = {};
    mox_FreeRequest(&session, &request);
}

TEST_F(AllSwitchesTest, ErrorsInsideShowOutside)
{
    inner.operations.get = [](MOX_Session* own, const uint8_t*, MOX_Instance* object) {
        // The warning comes first, but the outer object must show the real error that follows it.
        addPropertyError(own, *object, ZORVANT_MEMTEST_UINT16_ID, libraryError(5, "only a warning", MOX_WARNING));
        addObjectError(own, *object, libraryError(6, "unreadable"));
        return success();
    };
    session.flags = MOX_SESSION_REST;
    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_VFALLSWITCH_ID, wwn, &list), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(list[0]->operationError), "unreadable");
    // Clearing the member in the same step keeps the destructor from freeing this list a second
    // time if the next enumeration leaves none.
    freeList(std::exchange(list, nullptr));

    inner.operations.enumerateInstanceKeys = [](MOX_Session* own, const MOX_ClassId* id, const uint8_t* target,
                                                MOX_InstanceList* out) {
        // Now the listing of keys fails, before there is any inner object. The outer object must
        // still come, with the error and an empty list.
        const auto error = libraryError(7, "no list");
        return mox_AddEnumerateError(own, target, id, out, MOX_OP_ENUMERATE_INSTANCES, &error);
    };
    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_VFALLSWITCH_ID, wwn, &list), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(list[0]->operationError), "no list");
    EXPECT_TRUE(objectsIn(*list[0]).empty());
}

TEST_F(AllSwitchesTest, MissingClassesAndPropertiesAreReported)
{
    // The class of the defined zoning comes with a plug-in module.
    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_VFALLDEFINEDCONF_ID, wwn, &list), MOX_NOT_SUPPORTED,
                  "class not recognized");

    // The same object is used twice. Without a VFID the call itself fails; once that is set, the
    // missing list is only noted in objectError and the call succeeds.
    auto incomplete = object(ZORVANT_VFALLSWITCH_ID);
    EXPECT_RESULT(mox_GetVfAllInstance(&session, wwn, *incomplete, wrapped), MOX_INVALID_PARAMETER,
                  "Parameter not found");
    EXPECT_EQ(textOfError(incomplete->objectError), "missing VFID property");
    set(&session, *incomplete, ZORVANT_VFALLSWITCH_VFID_ID, 33);
    EXPECT_RESULT(mox_GetVfAllInstance(&session, wwn, *incomplete, wrapped), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(incomplete->objectError), "missing ObjList property");
}

class SeveralFabricsTest : public ChassisTest {
protected:
    SeveralFabricsTest() { session.flags = MOX_SESSION_REST | MOX_SESSION_ALL_FABRICS; }

    Answer ask(const std::string& restName, const char* opcode, std::vector<int32_t> fabrics,
               const std::string& content = "")
    {
        // Filling up with zeros wipes the fabrics of an earlier call. With {0, 10} only position
        // 1, the second switch, is asked.
        fabrics.resize(std::size(session.fabricIds));
        std::ranges::copy(fabrics, session.fabricIds);
        return answerTo(session, wwn,
                        requestFor(*MOX_getClassByRestName(restName.c_str()), Form::Json, opcode, content));
    }

    // Returns how many objects the list shows.
    size_t count(const std::string& restName, const std::vector<int32_t>& fabrics)
    {
        const auto [result, reply] = ask(restName, "EnumerateInstances", fabrics);
        EXPECT_RESULT(result, MOX_SUCCESS, "");
        json_t* document = json_loads(reply.c_str(), 0, nullptr);
        EXPECT_TRUE(document) << reply;
        // jansson gives size 0 for null or anything that is no array, so a fabric without objects
        // adds 0 to a sum.
        const size_t size = json_array_size(json_object_get(json_object_get(document, "Response"), restName.c_str()));
        json_decref(document);
        return size;
    }
};

TEST_F(SeveralFabricsTest, TheirObjectsAreOneList)
{
    for (const char* name : {"quarantined-devices", "flexport", "logical-e-port", "fibrechannel-statistics-db",
                             "fibrechannel-performance", "tidewatch-statistics-db"}) {
        // Each call asks one fabric alone, at the position it also has in the joint request below:
        // 128 at 0, 10 at 1, 20 at 2 and 40 at 3.
        const size_t sum =
            count(name, {128}) + count(name, {0, 10}) + count(name, {0, 0, 20}) + count(name, {0, 0, 0, 40});
        // If no fabric had objects, the comparison below would hold as 0 equals 0 and prove
        // nothing.
        EXPECT_GT(sum, 0u) << name;
        EXPECT_EQ(count(name, {128, 10, 20, 40}), sum) << name;
    }
}

TEST_F(SeveralFabricsTest, AnErrorIsNotTakenForAnEmptyFabric)
{
    tarix::fail("ipcSendRcv", -1); // in the first fabric
    // The second fabric can still answer, and what it gives must not hide the failure of the
    // first.
    const auto [result, reply] = ask("fibrechannel-statistics-db", "EnumerateInstances", {128, 10});
    EXPECT_STREQ(result.text, "IPC failed");
    EXPECT_HOLDS(reply, "errors");
}

TEST_F(SeveralFabricsTest, AccountsAreChangedOnce)
{
    // Accounts are shared by the fabrics. A change repeated for each of the four would fail in the
    // second round: the old password would no longer fit, the new account would already exist, and
    // the deleted one would be gone.
    const auto changed =
        ask("password", "SetInstance", {128, 10, 20, 40},
            R"("user-name": "user", "old-password": "dXNlci1QYXNzMQ==", "new-password": "b3RoZXItUGFzczI=")");
    EXPECT_RESULT(changed.result, MOX_SUCCESS, "");
    const auto content = R"("name": "ada", "password": "YW5hbHl0aWNhbC0x", "home-virtual-fabric": 128,
                            "virtual-fabric-role-id-list": {"role-id": ["admin=128"]})";
    EXPECT_RESULT(ask("user-config", "CreateInstance", {128, 10, 20, 40}, content).result, MOX_SUCCESS, "");
    EXPECT_RESULT(ask("user-config", "DeleteInstance", {128, 10, 20, 40}, R"("name": "ada")").result, MOX_SUCCESS, "");
}

} // namespace
