/*
 * Runs operations through mox_ExecuteOpCode and checks where, how often, with which rights and
 * under which lock the handlers of a class are called, and whether their rows end up in result
 * sets or in a streamed response file. The handlers of Memtest are replaced by functions that note
 * each call in a shared list and take their results from another. The fixture empties both lists,
 * adds two logical switches and keeps the request of the latest run, so that a test can look at
 * its objects and results afterwards. Tests of the locking use further threads, which meet the
 * handlers at grw_lock.
 */
#include <future>
#include <shared_mutex>
#include <thread>
#include <mox/classes/core.h>

#include "core/requests/execute.h"
#include "core/requests/extrinsic.h"
#include "platform/switch/wwn.h"
#include "tarix/geps.h"
#include "tarix/standin/model.h"
#include "tarix/standin/identity/accounts.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/rbac.h"
#include "tarix/switch.h"
#include "tests/core/patched_class.h"
#include "tests/documents.h"
#include "tests/fixture.h"

using namespace mox;
using namespace mox::test;

namespace {

// What a call of the class's Get has found.
struct Seen {
    int logicalSwitch;
    int32_t fabricId;
    Wwn target;
    // True if another thread could not get the lock even for reading while the handler ran.
    bool alone;
};
// Handlers append here while they run. A test that reads the list from another thread does so
// under grw_lock.
std::vector<Seen> calls;
std::vector<int32_t> answers; // results of the next calls, the last one first; after that all succeed

// Tries the lock from a new thread, because a thread that already holds a shared mutex must not
// try to lock it again. The answer is also true while a change merely waits, as new readers are
// then held back; some tests use this to see that a waiter has arrived.
bool isHeldAlone()
{
    bool shared = false;
    std::thread([&] {
        shared = grw_lock.try_lock_shared();
        if (shared)
            grw_lock.unlock_shared();
    }).join();
    return !shared;
}

// Notes the surroundings of the call first and then picks its result, so failing calls are listed
// too. The switch and fabric are those in force during the call, not those the test started with.
MOX_Result record(MOX_Session* session, const uint8_t* target)
{
    Seen& seen = calls.emplace_back(Seen{getMySwitch(), session->currentFabricId, {}, isHeldAlone()});
    std::copy_n(target, seen.target.size(), seen.target.begin());
    if (answers.empty())
        return success();
    const int32_t code = answers.back();
    answers.pop_back();
    return failure(code);
}

// Asks the platform for the name, so that the target a handler received can be compared with that
// of the switch it should have run in.
Wwn wwnOfSwitch(int logicalSwitch)
{
    Wwn wwn{};
    fgetNodeName(tarix_fcsw_instances[logicalSwitch]->handle, wwn.data());
    return wwn;
}

class ExecuteTest : public ChassisTest {
protected:
    static constexpr int roleWithoutRights = 99;

    ExecuteTest()
    {
        calls.clear();
        answers.clear();
        // The handlers are lambdas without captures and reach the test only through the lists
        // above. Get receives the target before the object, Set after it.
        memtest.operations.get = [](MOX_Session* own, const uint8_t* target, MOX_Instance*) {
            return record(own, target);
        };
        memtest.operations.set = [](MOX_Session* own, MOX_Instance*, const uint8_t* target) {
            return record(own, target);
        };
        // The last byte of each name is the switch number, so the targets of switches 3 and 9
        // differ.
        for (const auto& [number, fabricId] : {std::pair{3, 33}, {9, 39}}) {
            auto& created = tarix::createSwitch(number, fabricId);
            created.wwn = {0x10, 0, 0, 0, 0, 0, 0, static_cast<uint8_t>(number)};
        }
        tarix::model().part<tarix::Accounts>().roles["guest"] = {
            .id = roleWithoutRights, .gid = 1, .access = tarix::Access::None};
    }
    // LQAuthMode is global and would change the rights checks of later tests if it kept its value.
    ~ExecuteTest() override
    {
        mox_FreeRequest(&session, &request);
        LQAuthMode = 0;
    }

    // Runs the operation on this many Memtest objects.
    MOX_Result run(int32_t opcode, int count, const char* method = "")
    {
        mox_FreeRequest(&session, &request);
        request.auth_p = caller;
        request.audit = static_cast<MOX_AuditData*>(calloc(1, sizeof(MOX_AuditData)));
        copyText(request.audit->appName, "fabric-manager");
        request.op = {.opcode = opcode};
        copyText(request.op.opname, method);
        InstanceList objects;
        for (int i = 0; i < count; ++i) {
            objects.add(object(ZORVANT_MEMTEST_ID));
            set(&session, *objects[i], ZORVANT_MEMTEST_BOOLEAN_ID, 1);
        }
        // From here on the request owns the objects.
        request.op.objects = {nullptr, objects.release(), count};
        return mox_ExecuteOpCode(&session, wwn, &request, &request.op);
    }

    // Refusals of single objects are recorded on the objects of the request, not in its results.
    std::string errorOf(int i) { return textOfError(request.op.objects.instances[i]->operationError); }

    MOX_Request request{};
    MOX_AuthInfo* caller = nullptr;
    PatchedClass memtest{ZORVANT_MEMTEST_ID};
    MOX_AuthInfo guest = senderWith(roleWithoutRights);
};

TEST_F(ExecuteTest, RefusesOperationsThatNobodyRuns)
{
    constexpr char text[] = "Invalid opcode received, request rejected.";
    // Each pair holds an opcode and the expected sub-code. The numbers 18 and -1 come back as the
    // sub-code, while 12, 16 and 17 are refused with 0.
    for (const auto& [opcode, subcode] : {std::pair{18, 18}, {-1, -1}, {12, 0}, {16, 0}, {17, 0}}) {
        const auto result = run(opcode, 2);
        EXPECT_RESULT(result, MOX_INVALID_OPCODE, text);
        EXPECT_EQ(result.subcode, subcode) << opcode;
    }
    EXPECT_RESULT(run(MOX_OP_SET_ASSOCIATED_INSTANCE, 1), MOX_INVALID_PARAMETER, "NULL parameters");
    // No association is refused as a missing parameter, and two are refused for their number.
    request.op.objects.instances[0]->associations.resize(2);
    EXPECT_RESULT(mox_ExecuteOpCode(&session, wwn, &request, &request.op), MOX_INVALID_PARAMETER,
                  "Invalid no. of associations");
    EXPECT_RESULT(mox_ExecuteOpCode(&session, wwn, nullptr, &request.op), MOX_INVALID_PARAMETER,
                  "NULL input paramters");
}

TEST_F(ExecuteTest, ALogicalSwitchWithoutRecordsIsRefused)
{
    // Logical switches count from 0, so with a limit of 16 the number 16 is the first one beyond
    // the records. The refusal comes before any handler runs.
    tarix::environment().logicalSwitch = switchRecordLimit;
    EXPECT_RESULT(run(MOX_OP_GET, 1), MOX_NOT_FOUND, "Logical switch 16 cannot be managed: the highest one is 15");
    EXPECT_TRUE(calls.empty());
}

TEST_F(ExecuteTest, TheFirstObjectThatFailsEndsTheOperation)
{
    // Read from the back: the first object succeeds, the second is not found and the third is
    // never reached. The session still counts all three.
    answers = {MOX_NOT_FOUND, MOX_SUCCESS};
    EXPECT_EQ(run(MOX_OP_GET, 3).code, MOX_NOT_FOUND);
    EXPECT_EQ(calls.size(), 2u);
    EXPECT_EQ(session.objectCount, 3);
}

TEST_F(ExecuteTest, WhatCannotBeReadCostsARestListOnlyItself)
{
    // Static, because the handler has no captures but must see how many objects are to be readable
    // and whether they have a second property.
    static size_t sound;
    static bool hasKeys;
    hasKeys = true;
    memtest.operations.enumerateInstances = [](MOX_Session* own, const MOX_ClassId* id, const uint8_t* target,
                                               MOX_InstanceList* out) {
        InstanceList list;
        for (size_t i = 0; i < 3; ++i) {
            list.add(newInstance(own, target, *id).instance);
            auto& object = *list[i];
            set(own, object, ZORVANT_MEMTEST_UINT32_ID, 1);
            if (hasKeys)
                set(own, object, ZORVANT_MEMTEST_UINT16_ID, 1);
            // Objects from this index on stand for unreadable ones. With 2 sound objects, those at
            // 0 and 1 are good and the one at 2 carries the error.
            if (i >= sound)
                addOperationError(own, object, MOX_OP_GET, libraryError(-1, "gone"));
        }
        addPropertyError(own, *list[0], ZORVANT_MEMTEST_UINT32_ID, libraryError(-1, "unknown"));
        *out = list.release();
        return success();
    };
    session.flags = MOX_SESSION_REST;
    const auto shown = [&](size_t readable) {
        sound = readable;
        run(MOX_OP_ENUMERATE_INSTANCES, 1);
        size_t count = 0;
        // The list ends with a null pointer, so the objects can be counted without a stored
        // number.
        while (request.op.results->instances[count])
            ++count;
        return count;
    };
    // The unreadable third object is left out. The first one stays although one of its properties
    // failed; that property is marked as unsupported and loses its error.
    EXPECT_EQ(shown(2), 2u);
    const auto& first = *request.op.results->instances[0];
    EXPECT_TRUE(first.propertyErrors.empty() && first.find("uint32")->unsupported);
    // If no object can be read, all three stay, so that the reply shows an error instead of an
    // empty list.
    EXPECT_EQ(shown(0), 3u) << "an error";
    // Now the first object has only the property that failed. It no longer counts as readable
    // although it has no error of its own, so again nothing is left out.
    hasKeys = false;
    EXPECT_EQ(shown(1), 3u) << "an object of which nothing can be read is no empty object";
    hasKeys = true;
    session.flags = 0;
    EXPECT_EQ(shown(2), 3u) << "plain replies show objects and errors";
}

TEST_F(ExecuteTest, RunsOnEveryListedSwitchAndComesBack)
{
    enter(9);
    session.flags = MOX_SESSION_ALL_FABRICS;
    // The index is the logical switch and the value its fabric id. Switch 5 is not one the fixture
    // creates, and it gets no run.
    session.fabricIds[3] = 33;
    session.fabricIds[5] = 129;
    session.fabricIds[9] = 39;
    // Read from the back, this lets the run in switch 3 fail and the one in switch 9 succeed.
    answers = {MOX_SUCCESS, MOX_NOT_FOUND};
    EXPECT_EQ(run(MOX_OP_GET, 1).code, MOX_NOT_FOUND); // the failure of the first run, although the second succeeded
    ASSERT_EQ(calls.size(), 2u);
    for (const auto& [call, number, fabricId] : {std::tuple{0, 3, 33}, {1, 9, 39}}) {
        EXPECT_EQ(calls[call].logicalSwitch, number);
        EXPECT_EQ(calls[call].fabricId, fabricId);
        EXPECT_EQ(calls[call].target, wwnOfSwitch(number));
    }
    EXPECT_EQ(getMySwitch(), 9);

    // With no switch listed the operation succeeds without calling a handler, so the count stays
    // at 2.
    std::fill(std::begin(session.fabricIds), std::end(session.fabricIds), 0);
    EXPECT_EQ(run(MOX_OP_GET, 1).code, MOX_SUCCESS);
    EXPECT_EQ(calls.size(), 2u);
}

TEST_F(ExecuteTest, ChassisClassesRunInTheDefaultSwitchOthersInTheCallers)
{
    enter(3);
    // As a chassis class, Memtest runs in logical switch 0 although the caller is in 3. Once the
    // entry is erased, the same read runs in the caller's switch.
    tarix::model().part<tarix::Accounts>().chassisClasses.insert("Zorvant_Memtest");
    run(MOX_OP_GET, 2);
    ASSERT_EQ(calls.size(), 2u);
    for (const auto& call : calls) { // the first object's run must not affect the others
        EXPECT_EQ(call.logicalSwitch, 0);
        EXPECT_EQ(call.target, wwnOfSwitch(0));
    }
    EXPECT_EQ(getMySwitch(), 3);
    tarix::model().part<tarix::Accounts>().chassisClasses.erase("Zorvant_Memtest");
    run(MOX_OP_GET, 1);
    EXPECT_EQ(calls.back().logicalSwitch, 3);
    EXPECT_EQ(calls.back().fabricId, 33);
}

TEST_F(ExecuteTest, ChangesAndSomeReadsRunAlone)
{
    run(MOX_OP_GET, 1);
    run(MOX_OP_SET, 1);
    EXPECT_FALSE(calls[0].alone);
    EXPECT_TRUE(calls[1].alone);
    // The class name is changed in place because another run would build a new object. Memtest's
    // handler still records the call, while the choice of lock follows the new name.
    copyText(request.op.objects.instances[0]->classId.name, "zorvant_userconfig");
    request.op.opcode = MOX_OP_GET;
    mox_ExecuteOpCode(&session, wwn, &request, &request.op);
    EXPECT_TRUE(calls[2].alone);
    // The lock must be free again after the operations, or this attempt would fail.
    EXPECT_TRUE(grw_lock.try_lock());
    grw_lock.unlock();
}

TEST_F(ExecuteTest, AWaitingChangeGetsItsTurn)
{
    // This thread reads throughout, so the change started below has to wait.
    std::shared_lock reading(grw_lock);
    EXPECT_FALSE(isHeldAlone());
    auto change = std::async(std::launch::async, [&] { return run(MOX_OP_SET, 1); });
    // Waits until the change has queued up. Only then does the later read really come after it.
    EXPECT_TRUE(comesTrue(isHeldAlone)) << "the change does not wait for the lock";
    auto laterRead = std::async(std::launch::async, [] {
        const std::shared_lock lock(grw_lock);
        return calls.size();
    });
    // The first reader still holds the lock, so this read could join it at once if waiting changes
    // had no precedence.
    EXPECT_EQ(laterRead.wait_for(std::chrono::milliseconds(20)), std::future_status::timeout);
    reading.unlock();
    EXPECT_EQ(change.get().code, MOX_SUCCESS);
    // The change has recorded one call by then. A count of 0 would mean that the read went first.
    EXPECT_EQ(laterRead.get(), 1u) << "it has overtaken the change";
}

TEST_F(ExecuteTest, NobodyWaitsForACommandOrAnotherSwitch)
{
    memtest.operations.set = [](MOX_Session* own, MOX_Instance*, const uint8_t* target) {
        record(own, target);
        // This object lives until the handler returns, so the second call is noted while others
        // may use the lock. The first was noted before it and still ran alone.
        const OthersMayRun whileTheCommandRuns;
        return record(own, target);
    };
    EXPECT_RESULT(run(MOX_OP_SET, 1), MOX_SUCCESS, "");
    ASSERT_EQ(calls.size(), 2u);
    EXPECT_TRUE(calls[0].alone);
    EXPECT_FALSE(calls[1].alone);

    auto& other = tarix::findSwitch(0)->part<tarix::Fabric>().switches.at(2);
    // Stands in for another switch of the fabric and notes the lock state at the moment the
    // request arrives there.
    other.answer = [this](auto...) {
        record(&session, wwn);
        return "<Response opcode=\"SetInstance\"/>";
    };
    // The target is now the other switch, so the change is sent on to it and adds one call instead
    // of the two of the local handler.
    std::copy(other.wwn.begin(), other.wwn.end(), wwn);
    run(MOX_OP_SET, 1);
    ASSERT_EQ(calls.size(), 3u);
    EXPECT_FALSE(calls[2].alone);
}

TEST_F(ExecuteTest, OnlyASingleEnumerationGoesIntoAResponseFile)
{
    memtest.operations.enumerateInstances = [](MOX_Session* own, const MOX_ClassId* id, const uint8_t* target,
                                               MOX_InstanceList* out) {
        return guarded([&] {
            RowWriter rows(own, target, *id, out);
            rows.next();
            rows.write();
            // Fails after a row has been written, to see what becomes of a response file already
            // begun. The answer is not removed, so it holds until the test clears the list.
            if (!answers.empty())
                fail(answers.back());
            rows.finish();
            return success();
        });
    };
    // Counts the result sets of a run. A count of 0 together with a streamed reply means that the
    // rows went into the file.
    const auto setsOf = [&](int count) {
        EXPECT_RESULT(run(MOX_OP_ENUMERATE_INSTANCES, count), MOX_SUCCESS, "");
        int sets = 0;
        for (const auto* set = request.op.results; set; set = set->next)
            ++sets;
        return sets;
    };
    EXPECT_EQ(setsOf(1), 0);
    EXPECT_NE(takeStreamedReply(), "");
    // A second object means a second enumeration, so both return lists and no file is left.
    EXPECT_EQ(setsOf(2), 2);
    EXPECT_EQ(takeStreamedReply(), "");
    answers = {MOX_NOT_FOUND};
    EXPECT_EQ(run(MOX_OP_ENUMERATE_INSTANCES, 1).code, MOX_NOT_FOUND);
    EXPECT_EQ(takeStreamedReply(), "") << "it would be taken for the answer to the next request";
    answers.clear();
    // The assignment replaces all flags, so streaming has to be named too. With one listed switch
    // the operation is still a single enumeration; with two it becomes two runs and two sets.
    session.flags = MOX_SESSION_STREAM | MOX_SESSION_ALL_FABRICS;
    session.fabricIds[3] = 33;
    EXPECT_EQ(setsOf(1), 0);
    session.fabricIds[9] = 39;
    EXPECT_EQ(setsOf(1), 2);
}

// One source object with two associations, so a single request leads to two calls of the handler.
constexpr char twoAssociations[] = R"(<Request opcode="EnumerateAssociatedInstances" objectCount="1">
    <Class name="Zorvant_Memtest" majorVersion="1" minorVersion="3" propertyCount="0">
    <Association name="Zorvant_Memtest" objectCount="0"/><Association name="Zorvant_MetaInfo" objectCount="0"/>
    </Class></Request>)";

TEST_F(ExecuteTest, AssociatedObjectsFollowTheirSourceAlsoIfTheyCouldBeStreamed)
{
    memtest.operations.enumerateAssociatedInstances = [](MOX_Session* own, const uint8_t* target, const MOX_ClassId* id,
                                                         MOX_Instance*, MOX_InstanceList* out) {
        RowWriter rows(own, target, *id, out);
        rows.next();
        rows.write();
        rows.finish();
        return success();
    };
    const auto reply = send(twoAssociations);
    EXPECT_HOLDS(reply, "Zorvant_MetaInfo");
    std::string one = twoAssociations;
    // Cuts out the first association, up to and including its closing mark. The tag of the class
    // does not end in this mark, so the search finds the right one. What remains is a single
    // enumeration, which could be streamed.
    one.erase(one.find("<Association"), one.find("/>") + 2 - one.find("<Association"));
    const auto shown = send(one.c_str());
    // The source has to come first in the reply. Rows in a response file could not be placed
    // behind it, so none may be left.
    EXPECT_LT(shown.find("Zorvant_Memtest"), shown.find("Zorvant_MetaInfo")) << shown;
    EXPECT_HOLDS(shown, "Zorvant_MetaInfo");
    EXPECT_EQ(takeStreamedReply(), "");
}

TEST_F(ExecuteTest, OthersGetTheirTurnBetweenAssociations)
{
    static std::future<size_t> other; // the result of a request that waits for the lock
    calls.clear();
    memtest.operations.enumerateAssociatedInstances = [](MOX_Session* own, const uint8_t* target, const MOX_ClassId*,
                                                         MOX_Instance*, MOX_InstanceList*) {
        // An empty list marks the first association. The other request is started from within it,
        // and the handler goes on only when that request is waiting.
        if (calls.empty()) {
            other = std::async(std::launch::async, [] {
                const std::lock_guard lock(grw_lock);
                return calls.size();
            });
            EXPECT_TRUE(comesTrue(isHeldAlone)) << "the other request does not wait for the lock";
        }
        return record(own, target);
    };
    send(twoAssociations);
    // The other request saw one call, so it ran after the first association and before the second.
    // With the lock held throughout it would have seen 2.
    EXPECT_EQ(other.get(), 1u);
}

// Writes three rows, as class modules do.
MOX_Result writeRows(MOX_Session* session, const MOX_ClassId* id, const uint8_t* target, MOX_InstanceList*)
{
    // One row is allocated and then filled again for each write. The call receives the address of
    // the pointer, so the handler must go on with whatever row it holds afterwards.
    MOX_Instance* row = nullptr;
    check(MOX_AllocFileWriteInstance(session, target, id, &row));
    // The numbers tell the switch and the row: in switch 3 they are 30, 31 and 32. Only the last
    // row has a property error.
    for (int i = 0; i < 3; ++i) {
        set(session, *row, ZORVANT_MEMTEST_UINT32_ID, 10 * getMySwitch() + i);
        if (i == 2)
            addPropertyError(session, *row, ZORVANT_MEMTEST_UINT32_ID, libraryError(MOX_FAILED, "odd"));
        EXPECT_EQ(MOX_FileWriteInstance(session, &row), 0u);
    }
    return MOX_FreeFileWriteInstance(session, row);
}

// Accepts a null list and stops at the null pointer behind the last row. A row without the number
// shows up as -1.
std::vector<int64_t> numbersOf(MOX_InstanceList rows)
{
    std::vector<int64_t> numbers;
    for (; rows && *rows; ++rows)
        numbers.push_back(findInteger(**rows, ZORVANT_MEMTEST_UINT32_ID).value_or(-1));
    return numbers;
}

TEST_F(ExecuteTest, RowsOfAClassModuleBecomeAListWhereNothingStreams)
{
    memtest.operations.enumerateInstances = writeRows;
    EXPECT_RESULT(run(MOX_OP_ENUMERATE_INSTANCES, 2), MOX_SUCCESS, "");
    ASSERT_TRUE(request.op.results && request.op.results->next);
    // The second set is checked, as each of the two objects has its own.
    const auto rows = request.op.results->next->instances;
    ASSERT_EQ(numbersOf(rows), (std::vector<int64_t>{0, 1, 2}));
    // The handler fills the same row each time, so this shows that the lists hold separate
    // objects: the error of the third row does not appear in the second.
    EXPECT_EQ(propertyError(*rows[1], ZORVANT_MEMTEST_UINT32_ID), "");
    EXPECT_EQ(propertyError(*rows[2], ZORVANT_MEMTEST_UINT32_ID), "odd");
}

TEST_F(ExecuteTest, CollectModeKeepsTheRowsOfAllRunsOfOneOperation)
{
    memtest.operations.enumerateInstances = writeRows;
    session.flags = MOX_SESSION_STREAM | MOX_SESSION_COLLECT | MOX_SESSION_ALL_FABRICS;
    session.fabricIds[3] = 33;
    session.fabricIds[9] = 39;
    const auto collected = [&](int objects) {
        EXPECT_RESULT(run(MOX_OP_ENUMERATE_INSTANCES, objects), MOX_SUCCESS, "");
        // The numbers are taken before the rows are freed. The rows of all runs stand in one list,
        // in the order of the switches.
        const auto numbers = numbersOf(session.collected.items);
        MOX_FreeInstances(&session, session.collected.items, session.collected.count);
        return numbers;
    };
    EXPECT_EQ(collected(1), (std::vector<int64_t>{30, 31, 32, 90, 91, 92}));
    // Two objects in two switches with three rows each give 12. Rows left from the operation
    // before would raise this to 18.
    EXPECT_EQ(collected(2).size(), 12u);
}

TEST_F(ExecuteTest, AnErrorBehindStreamedRowsLeavesNoResponseFile)
{
    memtest.operations.enumerateInstances = [](MOX_Session* own, const MOX_ClassId* id, const uint8_t* target,
                                               MOX_InstanceList* out) {
        RowWriter rows(own, target, *id, out);
        rows.next();
        rows.write();
        // The row is already written when the error comes, and the writer is never finished. The
        // error must then arrive as an object in a result set, and the file must be gone.
        const auto error = libraryError(MOX_FAILED, "the service is gone");
        return mox_AddEnumerateError(own, target, id, out, MOX_OP_ENUMERATE_INSTANCES, &error);
    };
    EXPECT_RESULT(run(MOX_OP_ENUMERATE_INSTANCES, 1), MOX_SUCCESS, "");
    ASSERT_NE(request.op.results, nullptr);
    EXPECT_EQ(textOfError(request.op.results->instances[0]->operationError), "the service is gone");
    EXPECT_EQ(takeStreamedReply(), "");
}

TEST_F(ExecuteTest, AnAssociationThatTheClassDoesNotEnumerateSaysSo)
{
    // Without this handler the operation itself does not fail; the reply holds one object that
    // carries the error.
    memtest.operations.enumerateAssociatedInstances = nullptr;
    const auto reply = send(R"(<Request opcode="EnumerateAssociatedInstances" objectCount="1">
        <Class name="Zorvant_Memtest" majorVersion="1" minorVersion="3" propertyCount="0">
        <Association name="Zorvant_Switch" objectCount="0"/></Class></Request>)");
    EXPECT_HOLDS(reply, R"(objectCount="1" hasError="1")");
    EXPECT_HOLDS(reply, "method not supported");
}

TEST_F(ExecuteTest, ARefusedObjectSaysSoAndDoesNotRun)
{
    caller = &guest;
    // The operation as a whole succeeds although both objects were refused, so a caller has to
    // look at each object.
    EXPECT_RESULT(run(MOX_OP_GET, 2), MOX_SUCCESS, "");
    EXPECT_TRUE(calls.empty());
    EXPECT_EQ(errorOf(1), "Authorization Error");
    EXPECT_EQ(request.op.objects.instances[1]->operationError->library.rc, MOX_NOT_AUTHORIZED);

    LQAuthMode = 1; // only REST requests and callers with class-based rights are checked
    run(MOX_OP_GET, 1);
    EXPECT_EQ(calls.size(), 1u);
    // The guest's read ran once without a check. The REST format, and below it mode 2, bring the
    // check back, so the count stays at 1.
    request.restFormat = MOX_REST_XML;
    run(MOX_OP_GET, 1);
    request.restFormat = MOX_PLAIN_XML;
    guest.mode = 2;
    run(MOX_OP_GET, 1);
    EXPECT_EQ(calls.size(), 1u);

    session.flags = MOX_SESSION_REST;
    run(MOX_OP_GET, 1);
    EXPECT_EQ(calls.size(), 2u);
}

TEST_F(ExecuteTest, ARefusedClassIsListedBesideTheOthers)
{
    MOX_AuthInfo rights = senderWith(role::zoneAdmin); // may not read the communities
    // The refused class is first in the request but last in the results. A plain reply lists it
    // behind the rows of the other class, a REST reply leaves it out.
    for (const auto& [restFormat, sets] : {std::pair{MOX_PLAIN_XML, 2}, {MOX_REST_XML, 1}}) {
        // Must come before the assignment, which overwrites the pointers to the objects and
        // results of the round before.
        mox_FreeRequest(&session, &request);
        request = {.auth_p = &rights, .restFormat = restFormat};
        request.op.opcode = MOX_OP_ENUMERATE_INSTANCES;
        InstanceList objects;
        objects.add(object(*MOX_getClassByName("Zorvant_SNMPV1Account")->classId));
        objects.add(object(ZORVANT_MEMTEST_ID));
        request.op.objects = {nullptr, objects.release(), 2};
        EXPECT_RESULT(mox_ExecuteOpCode(&session, wwn, &request, &request.op), MOX_SUCCESS, "");
        const auto* results = request.op.results;
        ASSERT_TRUE(results);
        EXPECT_STREQ(results->instances[0]->classId.name, "Zorvant_Memtest");
        ASSERT_EQ(results->next != nullptr, sets == 2);
        if (results->next) {
            EXPECT_EQ(textOfError(results->next->instances[0]->operationError), "Authorization Error");
        }
    }
}

TEST_F(ExecuteTest, AChangeOfAllFabricsNeedsTheRightToEach)
{
    char checked[] = "";
    MOX_AuthInfo user{nullptr, checked, MOX_ADMIN_ROLE, MOX_ADMIN_ROLE, 0};
    caller = &user;
    session.flags = MOX_SESSION_ALL_FABRICS;
    session.fabricIds[3] = 33;
    session.fabricIds[9] = 39;
    // This table is indexed by fabric id, whereas the list of fabrics is indexed by logical
    // switch.
    session.roleTable[33] = MOX_ADMIN_ROLE;
    session.roleTable[39] = roleWithoutRights;
    // A read skips the fabric without rights and runs once. A change is refused as a whole, so
    // that it does not reach only some of the fabrics.
    run(MOX_OP_GET, 1);
    EXPECT_EQ(calls.size(), 1u);
    run(MOX_OP_SET, 1);
    EXPECT_EQ(calls.size(), 1u);
    EXPECT_EQ(errorOf(0), "Authorization Error");
    session.roleTable[39] = MOX_ADMIN_ROLE;
    // With rights to both fabrics the change runs twice, which brings the count from 1 to 3.
    run(MOX_OP_SET, 1);
    EXPECT_EQ(calls.size(), 3u);
    session.fabricIds[3] = session.fabricIds[9] = 0;
    run(MOX_OP_SET, 1);
    EXPECT_EQ(errorOf(0), "Authorization Error") << "nothing was changed";
}

TEST_F(ExecuteTest, ARightToOneFabricIsNoRightToAnother)
{
    // Switch 3 has the fabric id 33. The listed id does not match it, so reads and changes are
    // both refused, in a REST session as well.
    session.fabricIds[3] = 39; // the id of logical switch 9
    for (const uint32_t flags : {0u, uint32_t{MOX_SESSION_REST}}) {
        session.flags = MOX_SESSION_ALL_FABRICS | flags;
        for (const int32_t opcode : {MOX_OP_GET, MOX_OP_SET}) {
            run(opcode, 1);
            EXPECT_EQ(errorOf(0), "Authorization Error") << opcode;
        }
    }
    EXPECT_TRUE(calls.empty());
}

TEST_F(ExecuteTest, TellsThePlatformWhoAsks)
{
    MOX_AuthInfo admin = senderWith(role::admin);
    caller = &admin;
    run(MOX_OP_GET, 1);
    EXPECT_EQ(calls.size(), 1u);
    // The name comes from the audit data of the request and the role from its caller.
    EXPECT_STREQ(geps_app_name(), "fabric-manager");
    EXPECT_STREQ(geps_role(), "admin");
}

TEST_F(ExecuteTest, MethodsAreKnownByTheirWholeNameAndNeedRights)
{
    constexpr char unknown[] = "The Extrinsic opname not supported";
    // The start of a known name, a longer name and an empty one are all unknown.
    for (const char* name : {"Support", "SupportSaveNow", ""})
        EXPECT_RESULT(run(MOX_OP_EXTRINSIC, 1, name), MOX_NOT_SUPPORTED, unknown);

    caller = &guest;
    // Without an object the refusal is the result of the call. With one it is recorded on the
    // object, and the call succeeds.
    EXPECT_RESULT(run(MOX_OP_EXTRINSIC, 0, "SupportSave"), MOX_NOT_AUTHORIZED, "Authorization Error");
    EXPECT_RESULT(run(MOX_OP_EXTRINSIC, 1, "SupportSave"), MOX_SUCCESS, "");
    EXPECT_EQ(errorOf(0), "Authorization Error");
    // With this flag the guest gets as far as the name, which is then refused as unknown.
    session.flags = MOX_SESSION_TRUST_EXTRINSIC;
    EXPECT_RESULT(run(MOX_OP_EXTRINSIC, 1, "Support"), MOX_NOT_SUPPORTED, unknown);
}

TEST_F(ExecuteTest, AMethodNeedsTheRightToItsParametersAndToEachObject)
{
    using Ids = std::vector<const MOX_ClassId*>;
    // Only asks for the right and runs no method, so methods such as a firmware download can be
    // tried without effect.
    const auto mayCall = [&](int32_t role, const char* method, const Ids& ids) {
        MOX_AuthInfo rights = senderWith(role);
        MOX_Request asked{};
        asked.auth_p = &rights;
        asked.op.opcode = MOX_OP_EXTRINSIC;
        copyText(asked.op.opname, method);
        InstanceList objects;
        for (const auto* id : ids)
            objects.add(object(*id));
        asked.op.objects = {nullptr, objects.release(), static_cast<int32_t>(ids.size())};
        const bool may = mayRun(session, asked, wwn);
        mox_FreeRequest(&session, &asked);
        return may;
    };
    using role::admin, role::user; // user: may change known passwords, and nothing else
    const auto* password = MOX_getClassByName("Zorvant_passwd")->classId;
    // Goes through the whole table, so a method added there is checked as well.
    for (const auto& [name, handler, parameters] : extrinsicMethods) {
        EXPECT_TRUE(mayCall(admin, name, {parameters})) << name;
        const bool onlyLooks = strcasecmp(name, "DashboardParams") == 0;
        // Objects of a class that the user may change do not help: the right to the method's own
        // parameters counts, even if no object or only a foreign one is passed.
        for (const auto& ids : {Ids{}, Ids{password}, Ids{password, parameters}, Ids{parameters}})
            EXPECT_EQ(mayCall(user, name, ids), onlyLooks) << name << ' ' << ids.size();
    }
    constexpr int32_t maintainer = 701;
    // The role has no general access and may change just two groups of classes, so the outcome
    // depends on the class of each object.
    tarix::model().part<tarix::Accounts>().roles["maintainer"] = {
        .id = maintainer,
        .gid = maintainer,
        .systemDefined = false,
        .access = tarix::Access::None,
        .classes = {{"Maintenance", tarix::Access::Modify}, {"Operation", tarix::Access::Modify}}};
    const auto* connection = findMethod("supportsave")->parameters;
    const auto* firmware = findMethod("FirmwareDownload")->parameters;
    EXPECT_TRUE(mayCall(maintainer, "FirmwareDownload", {connection, firmware}));
    // One object outside these groups is enough to refuse the call, although the two before it
    // were accepted.
    EXPECT_FALSE(mayCall(maintainer, "FirmwareDownload", {connection, firmware, &ZORVANT_MEMTEST_ID}));
}

TEST_F(ExecuteTest, MethodsCheckTheirInput)
{
    auto input = [&](int count, const char* className) {
        // The empty method name is refused, but the request keeps its objects, and these are what
        // the input check looks at.
        run(MOX_OP_EXTRINSIC, count);
        return methodInput(&session, &request.op, className);
    };
    const auto* object = input(1, "Zorvant_Memtest").object;
    EXPECT_EQ(object, request.op.objects.instances[0]);
    EXPECT_RESULT(input(0, "Zorvant_Memtest").result, MOX_INVALID_PARAMETER, "Null object passed");
    EXPECT_RESULT(input(2, "Zorvant_Memtest").result, MOX_INVALID_PARAMETER, "Invalid number of objects");
    // A wrong class is reported on the object while the result is a success, so a method must also
    // test the returned object for null.
    const auto foreign = input(1, "Zorvant_Blade");
    EXPECT_RESULT(foreign.result, MOX_SUCCESS, "");
    EXPECT_EQ(foreign.object, nullptr);
    EXPECT_EQ(errorOf(0), "Invalid class name");
}

TEST_F(ExecuteTest, ResultSetsKeepTheirOrder)
{
    addResult(request.op, object(ZORVANT_MEMTEST_ID));
    MOX_ObjArray* results = nullptr;
    ASSERT_EQ(mox_CreateObjArryInstance(&results, 2), 0);
    results->instances[0] = object(ZORVANT_METAINFO_ID).release();
    results->count = 2;
    // The set is linked in behind the existing one without being copied, so the request owns it
    // from here on.
    addResults(request.op, results);
    EXPECT_STREQ(mox_getClassName(request.op.results->instances[0]), "Zorvant_Memtest");
    EXPECT_EQ(request.op.results->next, results);
    EXPECT_EQ(mox_CreateObjArryInstance(&results, -1), -1);
}

} // namespace
