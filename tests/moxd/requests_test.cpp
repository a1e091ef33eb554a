// Tests how the daemon handles requests, without starting a daemon process.
#include <atomic>
#include <chrono>
#include <filesystem>
#include <list>
#include <thread>

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include "core/async/async_record.h"
#include "core/async/request_files.h"
#include "core/requests/execute.h"
#include "moxd/requests.h"
#include "moxd/service.h"
#include "platform/services.h"
#include "platform/switch/em_objects.h"
#include "platform/system/descriptor.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/shared_segment.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/zone_transaction.h"
#include "tests/fixture.h"

using namespace mox;
using namespace mox::test;

namespace {

// Hands records and messages to moxd::Requests and moxd::Service as plain objects, and checks
// their answers and the files they keep. Requests run only after start(), so a test that leaves it
// out can examine the queue undisturbed. A test that holds grw_lock keeps a started request in
// progress for as long as it likes. Destroying a moxd::Requests and constructing another on the
// same folder plays a restart of the daemon. Requests run in other threads, so their outcome is
// polled for.
constexpr char request[] = R"(<Request opcode="GetInstance" objectCount="1">
    <Class name="Zorvant_MetaInfo" majorVersion="1" minorVersion="3" propertyCount="0"/></Request>)";

// The helpers take the object as an argument, because the tests make their own with different
// limits, and some make several in a row.
class RequestsTest : public SwitchTest {
protected:
    // Saves the document first, since a request without one is turned away. The role also tells
    // senders apart, which the tests of limits per sender rely on.
    int32_t schedule(moxd::Requests& requests, int32_t id, const char* role = "")
    {
        // The terminating zero is not part of the document.
        EXPECT_EQ(mox_save(id, request, sizeof request - 1), 0);
        auto record = recordOf(MOX_REQUEST_ASYNC, id);
        copyText(record.environment.role, role);
        record.command = MOX_SCHEDULE_ASYNC;
        return requests.answer(record, false).replyStatus;
    }

    // More than a question when another command is given: MOX_ABORT_ASYNC and MOX_SET_STATUS
    // change the request.
    static MOX_AsyncRecord ask(moxd::Requests& requests, int32_t id, int32_t command = MOX_GET_STATUS,
                               int32_t state = 0)
    {
        auto record = recordOf(MOX_REQUEST_ASYNC, id);
        record.command = command;
        record.state = state;
        return requests.answer(record, false);
    }

    // Polls for exactly this state, so it has to be one in which the request stays: a final one,
    // or MOX_IN_PROGRESS while the test holds grw_lock.
    static void waitFor(moxd::Requests& requests, int32_t id, int32_t state)
    {
        EXPECT_TRUE(comesTrue([&] { return ask(requests, id).state == state; }))
            << "request " << id << " does not come to state " << state;
    }
};

TEST_F(RequestsTest, OnlySoManyMayWait)
{
    moxd::Requests requests({.waiting = 2});
    requests.start();
    std::unique_lock lock(grw_lock); // no request can run meanwhile
    EXPECT_EQ(schedule(requests, 101), MOX_ACCEPTED);
    // Once 101 is in progress it no longer counts as waiting, so both places are free for 102 and
    // 20000, and 103 is one too many.
    waitFor(requests, 101, MOX_IN_PROGRESS);
    EXPECT_EQ(schedule(requests, 102), MOX_ACCEPTED);
    EXPECT_EQ(schedule(requests, 20000), MOX_ACCEPTED);
    EXPECT_EQ(schedule(requests, 103), MOX_TOO_MANY_REQUESTS);
    // A refused request leaves no trace.
    EXPECT_EQ(ask(requests, 103).replyStatus, MOX_UNKNOWN_REQUEST);
    EXPECT_EQ(schedule(requests, 20000), MOX_ALREADY_RUNNING);
    lock.unlock();
    waitFor(requests, 20000, MOX_DONE);
    EXPECT_EQ(schedule(requests, 20000), MOX_ACCEPTED) << "one firmware download after the other";
    EXPECT_EQ(schedule(requests, 101), MOX_ALREADY_RUNNING) << "other ids are used once";
    waitFor(requests, 20000, MOX_DONE);
}

TEST_F(RequestsTest, OneSenderDoesNotFillTheQueue)
{
    // Without start() nothing leaves the queue, so the counts are exact. The user fills its two
    // places with 101 and 102 and is refused with 103. The operator gets the third place in all
    // with 104 and is refused with 105, although it has only one request waiting. The admin is
    // accepted beyond the total.
    moxd::Requests requests({.waiting = 2, .waitingInAll = 3});
    int32_t id = 100;
    for (const auto& [role, status] : {std::pair{"user", MOX_ACCEPTED},
                                       {"user", MOX_ACCEPTED},
                                       {"user", MOX_TOO_MANY_REQUESTS},
                                       {"operator", MOX_ACCEPTED},
                                       {"operator", MOX_TOO_MANY_REQUESTS},
                                       {"admin", MOX_ACCEPTED}})
        EXPECT_EQ(schedule(requests, ++id, role), status) << id;
}

TEST_F(RequestsTest, ADocumentIsInAFileOnlyWhileItWaits)
{
    // Looks into each file for the start of a request, whatever the file is called, so a copy
    // under an unexpected name counts too.
    const auto copies = [] {
        return std::ranges::count_if(std::filesystem::directory_iterator(path(asyncFolder)), [](const auto& entry) {
            const auto text = readFile(asyncFolder + ("/" + entry.path().filename().string())).value_or("");
            return text.find("<Request") != text.npos;
        });
    };
    {
        moxd::Requests requests;
        for (const int32_t id : {101, 102, 103})
            EXPECT_EQ(schedule(requests, id), MOX_ACCEPTED);
        EXPECT_EQ(copies(), 3);
        // Aborting a request that still waits removes its document at once.
        EXPECT_EQ(ask(requests, 102, MOX_ABORT_ASYNC).replyStatus, MOX_ACCEPTED);
        EXPECT_EQ(copies(), 2);
    }
    std::filesystem::remove(path("/tmp/mox/103.record")); // as if the daemon had been killed before it was written
    moxd::Requests requests;
    // Of the two documents left, only that of 101 has a record. That of 103 belongs to no known
    // request and is removed by the constructor.
    EXPECT_EQ(copies(), 1);
    const std::unique_lock lock(grw_lock);
    requests.start();
    waitFor(requests, 101, MOX_IN_PROGRESS);
    // The document is gone as soon as the request runs, not only when it has ended.
    EXPECT_EQ(copies(), 0);
}

TEST_F(RequestsTest, ForgetsWhatWasFetchedOrNobodyWants)
{
    const auto files = [] {
        size_t count = 0;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(tarix::path(asyncFolder)))
            count += entry.is_regular_file();
        return count;
    };
    // Both limits are in seconds. forgetOld() takes the time as an argument, so the test can look
    // ahead without waiting.
    moxd::Requests requests({.delivered = 10, .finished = 100});
    requests.start();
    for (const int32_t id : {101, 102}) {
        EXPECT_EQ(schedule(requests, id), MOX_ACCEPTED);
        waitFor(requests, id, MOX_DONE);
    }
    // Reports 101 as fetched, so that the limit of 10 applies to it, while 102 keeps the limit of
    // 100.
    EXPECT_EQ(ask(requests, 101, MOX_SET_STATUS, MOX_DELIVERED).state, MOX_DELIVERED);
    const time_t now = time(nullptr);
    requests.forgetOld(now + 5);
    EXPECT_EQ(ask(requests, 101).state, MOX_DELIVERED);
    // After 20 seconds 101 is past its limit and unknown, but 102 is not yet past its own.
    requests.forgetOld(now + 20);
    EXPECT_EQ(ask(requests, 101).replyStatus, MOX_UNKNOWN_REQUEST);
    EXPECT_EQ(ask(requests, 102).state, MOX_DONE);
    // Forgetting an unfetched reply takes two steps: after 200 seconds the file is gone but the id
    // still answers MOX_PURGED, and after 400 the id is unknown as well.
    requests.forgetOld(now + 200);
    EXPECT_EQ(ask(requests, 102).state, MOX_PURGED);
    EXPECT_EQ(readFile(requestFile(102)), std::nullopt);
    requests.forgetOld(now + 400);
    EXPECT_EQ(ask(requests, 102).replyStatus, MOX_UNKNOWN_REQUEST);
    EXPECT_EQ(files(), 0u);
}

TEST_F(RequestsTest, ThePlatformMayEndATransactionItself)
{
    moxd::Requests requests;
    auto record = recordOf(MOX_REQUEST_TXN, 77);
    record.txnType = MOX_AD_TXN;
    record.txnAction = MOX_TXN_START;
    record.command = MOX_SCHEDULE_TXN;
    // The start of a transaction is answered at once with its status, even though start() was not
    // called.
    record = requests.answer(record, false);
    EXPECT_EQ(record.txnStatus, MOX_TXN_OPEN);
    for (const auto type : {MOX_IPF_TXN, MOX_ZONE_TXN, MOX_AD_TXN}) { // the last two share one transaction
        record.txnType = type;
        EXPECT_EQ(requests.transactionOf(record), type == MOX_IPF_TXN ? 0 : 77);
    }
    // ask() sends MOX_REQUEST_ASYNC, with which this command is refused. The same command as
    // MOX_REQUEST_SYNC, below, closes the transaction.
    EXPECT_EQ(ask(requests, 77, MOX_FINISH_AD_COMMIT).replyStatus, -1) << "its request type says that it has ended";
    record.command = MOX_FINISH_AD_COMMIT;
    record.requestType = MOX_REQUEST_SYNC;
    EXPECT_EQ(requests.answer(record, false).txnStatus, MOX_TXN_CLOSED);
    EXPECT_EQ(requests.transactionOf(record), 0);
}

TEST_F(RequestsTest, AStepMayEndThePlatformsTransaction)
{
    const auto step = [](const char* opcode, const char* className, const std::string& name, const char* value,
                         const char* others = "") {
        return format("<Request opcode='%s' objectCount='1'><Class name='%s' majorVersion='1' minorVersion='3' "
                      "propertyCount='1'><Property name='%s' type='string'><Value>%s</Value></Property>%s</Class>"
                      "</Request>",
                      opcode, className, name.c_str(), value, others);
    };
    // The checksum agrees with the one that each case gives to the model below.
    const auto zoning = [&](const std::string& name, const char* value) {
        return step(
            "SetInstance", "Zorvant_effectiveConfiguration", name, value,
            "<Property name='checkSum' type='string'><Value>01000000000000000000000000000000</Value></Property>");
    };
    const std::string enable = zoning("cfgName", "site");
    const std::string abortAndFail = zoning("cfgActionV2", "transaction-abort"); // it takes no checksum
    const std::string apply = step("SetInstance", "Zorvant_ADConfig", "action", "apply");
    const std::string remove = step("DeleteInstance", "Zorvant_zone", "zoneName", "spare");
    // Marks a place in the list of steps. The loop compares with it and aborts the platform's
    // transaction there instead of sending a document.
    const std::string lost; // another tool of the switch aborts the transaction
    // Each case lists its steps, the action that ends it, and the state and transaction status
    // expected then. Enabling or applying ends the platform's transaction by itself: a commit
    // afterwards succeeds, while a stop fails because there is nothing left to undo, yet closes
    // the transaction. Where changes were lost to an abort, the commit must fail and the
    // transaction stays open, even if further steps followed.
    const struct {
        MOX_TxnType type;
        std::vector<std::string> steps;
        MOX_TxnAction end;
        int32_t state;
        int32_t txnStatus;
    } cases[] = {
        {MOX_ZONE_TXN, {remove, enable}, MOX_TXN_COMMIT, MOX_DONE, MOX_TXN_CLOSED},
        {MOX_ZONE_TXN, {enable, remove}, MOX_TXN_COMMIT, MOX_DONE, MOX_TXN_CLOSED},
        {MOX_AD_TXN, {apply}, MOX_TXN_COMMIT, MOX_DONE, MOX_TXN_CLOSED},
        {MOX_ZONE_TXN, {enable}, MOX_TXN_STOP, MOX_ASYNC_ERROR, MOX_TXN_CLOSED},
        {MOX_ZONE_TXN, {remove, lost}, MOX_TXN_COMMIT, MOX_ASYNC_ERROR, MOX_TXN_OPEN},
        {MOX_ZONE_TXN, {remove, lost, request}, MOX_TXN_COMMIT, MOX_ASYNC_ERROR, MOX_TXN_OPEN},
        {MOX_ZONE_TXN, {enable, remove, lost}, MOX_TXN_COMMIT, MOX_ASYNC_ERROR, MOX_TXN_OPEN},
        {MOX_ZONE_TXN, {remove, abortAndFail}, MOX_TXN_COMMIT, MOX_ASYNC_ERROR, MOX_TXN_OPEN},
    };
    moxd::Requests requests;
    requests.start();
    auto record = recordOf(MOX_REQUEST_TXN, 77);
    record.command = MOX_SCHEDULE_TXN;
    // Waits until the action is over before it returns, so that each step meets the state that the
    // one before has left.
    const auto act = [&](MOX_TxnAction action) {
        record.txnAction = action;
        EXPECT_EQ(requests.answer(record, false).replyStatus, MOX_ACCEPTED);
        MOX_AsyncRecord now{};
        EXPECT_TRUE(comesTrue([&] {
            now = ask(requests, record.id);
            return now.state != MOX_QUEUED && now.state != MOX_IN_PROGRESS;
        }));
        return now;
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        // Earlier cases have changed the zoning, so each begins with the same configuration and
        // checksum.
        auto& model = tarix::currentSwitch()->part<tarix::Zoning>();
        model.defined = {{"zone", {"zone", {"1,5"}}}, {"spare", {"zone", {"1,6"}}}, {"site", {"cfg", {"zone"}}}};
        model.checksum = {1};
        ++record.id;
        record.txnType = each.type;
        record.opcode = MOX_OP_SET;
        EXPECT_EQ(act(MOX_TXN_START).txnStatus, MOX_TXN_OPEN);
        for (const auto& document : each.steps) {
            if (document == lost) {
                EXPECT_EQ(cfgTransForceAbort(), 0);
                continue;
            }
            ASSERT_EQ(mox_save(record.id, document.data(), static_cast<int32_t>(document.size())), 0);
            act(MOX_TXN_STEP);
            // The number of the latest step is part of the name of its reply; the first step of
            // transaction 78 is in /tmp/mox/78.1.xml.
            const int32_t sequence = ask(requests, record.id).sequence;
            const auto reply = readFile(format("/tmp/mox/%d.%d.xml", record.id, sequence)).value_or("");
            // Only the abort by a step shows an error in the reply of that step. The other
            // failures come to light at the end of the transaction.
            EXPECT_EQ(reply.find("hasError=\"1\"") != reply.npos, document == abortAndFail) << reply;
        }
        const auto ended = act(each.end);
        EXPECT_EQ(ended.state, each.state) << ended.message;
        EXPECT_EQ(ended.txnStatus, each.txnStatus);
    }
}

TEST_F(RequestsTest, ATransactionThatCannotBeAbortedStaysOpen)
{
    auto record = recordOf(MOX_REQUEST_TXN, 77);
    record.txnType = MOX_ZONE_TXN;
    record.txnAction = MOX_TXN_START;
    record.command = MOX_SCHEDULE_TXN;
    // Either call can fail while a transaction is being cleared up, so each gets a round and a
    // transaction of its own.
    for (const char* question : {"cfgTransShow", "cfgTransForceAbort"}) {
        ++record.id;
        {
            moxd::Requests requests;
            EXPECT_EQ(requests.answer(record, false).txnStatus, MOX_TXN_OPEN);
            // Two failures are set up, so the third attempt, by `last`, succeeds and closes the
            // transaction.
            tarix::fail(question, -1, 2); // when this daemon ends, and when the next one starts
        }
        {
            moxd::Requests next;
            const auto left = ask(next, record.id);
            EXPECT_EQ(left.txnStatus, MOX_TXN_OPEN) << question;
            EXPECT_STREQ(left.message, "The switch could not be asked to abort the transaction");
        }
        moxd::Requests last;
        EXPECT_EQ(ask(last, record.id).txnStatus, MOX_TXN_CLOSED) << question;
    }
}

TEST_F(RequestsTest, OnlyUserAndGroupAreAnswered)
{
    moxd::Requests requests;
    moxd::Service service(requests);
    // Serves as user and as group, neither of which may talk to the service. Once the group is
    // right, the message is answered.
    constexpr uid_t stranger = 65534;
    tarix::IpcRequest message{EM_OBJECT_COUNT, "", stranger, stranger};
    EXPECT_EQ(service.answer(message), std::nullopt);
    message.senderGroup = getegid();
    EXPECT_TRUE(service.answer(message));

    // A segment of somebody else must be neither read nor run.
    SharedSegment segment(sizeof request);
    memcpy(segment.data(), request, sizeof request);
    // The message holds only the id of the segment and the length of the document, in the byte
    // order that the service expects.
    const auto named = swapOrder(DocumentMessage{segment.id(), sizeof request - 1});
    message.message = runDocumentMessage;
    message.data.assign(reinterpret_cast<const char*>(&named), sizeof named);
    const auto runFor = [&](uid_t sender) {
        message.sender = sender;
        DocumentReply reply;
        // Without an answer, the reply is filled with question marks: memcpy() then still has
        // enough bytes to read, and the checks below fail.
        memcpy(&reply, service.answer(message).value_or(std::string(sizeof reply, '?')).data(), sizeof reply);
        return swapOrder(reply);
    };
    // The group is right by now, so this sender may talk to the service, but the segment belongs
    // to another user and is refused.
    EXPECT_EQ(runFor(stranger).result.code, MOX_INVALID_PARAMETER);
    const auto reply = runFor(geteuid());
    EXPECT_EQ(reply.result.code, MOX_SUCCESS);
    // The reply lies in a segment that stays for the client to fetch. cleanUp() is given a time
    // 1000 seconds ahead and has to remove it.
    const int32_t left = reply.document.segment;
    shmid_ds status{};
    EXPECT_EQ(shmctl(left, IPC_STAT, &status), 0);
    service.cleanUp(moxd::Service::Clock::now() + std::chrono::seconds(1000));
    EXPECT_NE(shmctl(left, IPC_STAT, &status), 0) << "nobody has come for it";
}

TEST_F(RequestsTest, ASendersDocumentsLeavePlacesForOthers)
{
    moxd::Requests requests;
    moxd::Service service(requests);
    std::atomic<int> refused = 0, done = 0;
    // Runs in a thread of its own for each document, since answer() returns only when the document
    // has run or been refused.
    const auto send = [&](const char* name, const char* role) {
        MOX_AsyncRecord sender{};
        copyText(sender.environment.userName, name);
        copyText(sender.environment.role, role);
        // The sender's record follows the document and its terminating zero, while the length in
        // the message covers the document alone.
        SharedSegment segment(sizeof request + sizeof sender);
        memcpy(segment.data(), request, sizeof request);
        mox_writeAsyncRecord(&sender, segment.data() + sizeof request);
        const auto named = swapOrder(DocumentMessage{segment.id(), sizeof request - 1});
        const std::string data(reinterpret_cast<const char*>(&named), sizeof named);
        DocumentReply reply;
        const auto answer = service.answer({runDocumentMessage, data, geteuid(), getegid()});
        memcpy(&reply, answer.value_or(std::string(sizeof reply, '?')).data(), sizeof reply);
        ++(swapOrder(reply).result.code == MOX_NO_RESOURCES ? refused : done);
    };
    // While it is held, accepted documents cannot finish and keep their places, so the numbers of
    // refusals are exact.
    std::unique_lock lock(grw_lock);
    std::list<std::jthread> senders;
    const auto start = [&](const char* name, const char* role, int count) {
        while (count-- > 0)
            senders.emplace_back([=] { send(name, role); });
    };
    // The eager user gets 16 places and is refused 16 times. The other then gets 8 and is refused
    // 8 times, which makes 24. The admin's 8 are accepted on top, so 16 + 8 + 8 = 32 are done in
    // the end.
    start("eager", "user", 32);
    EXPECT_TRUE(comesTrue([&] { return refused == 16; })) << refused;
    start("other", "user", 16);
    EXPECT_TRUE(comesTrue([&] { return refused == 24; })) << refused;
    start("ada", "admin", 8);
    // Has to come before clear(), which joins the threads; they would wait for the lock forever.
    lock.unlock();
    senders.clear();
    EXPECT_EQ(refused, 24);
    EXPECT_EQ(done, 32);
    service.cleanUp(moxd::Service::Clock::now() +
                    std::chrono::seconds(1000)); // removes the replies, for which nobody has come
}

TEST_F(RequestsTest, SilentClientsKeepNobodyWaiting)
{
    const tarix::IpcService echo(
        "MOXDIPC", [](const auto& request) { return request.data; }, 2);
    sockaddr_un address{AF_UNIX, {}};
    copyText(address.sun_path, path("/run/tarix/ipc/MOXDIPC"));
    // Keeps the connections open until the test ends; closed ones would not be silent.
    std::list<Descriptor> silent;
    for (int i = 0; i < 20; ++i) {
        const int client = silent.emplace_back(socket(AF_UNIX, SOCK_STREAM, 0));
        ASSERT_EQ(connect(client, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
        // Every second client writes these two integers and then nothing more. The others connect
        // and write nothing at all.
        const int32_t claim[] = {1, 16 << 20};
        ASSERT_GE(write(client, claim, i % 2 ? sizeof claim : 0), 0);
    }
    const auto service = serviceAddress("MOXDIPC");
    constexpr int32_t timeLimit[2] = {3, 0};
    // An empty message and a large one must both get through within the time limit, despite the 20
    // open connections.
    for (const size_t size : {0, 300'000}) {
        const std::string data(size, 'x');
        std::string reply(size, '?');
        auto length = static_cast<int32_t>(size);
        EXPECT_EQ(ipcSendRcv(&service, 1, data.data(), length, reply.data(), &length, timeLimit), 0);
        // EXPECT_EQ would print both texts when they differ, up to 300'000 characters each.
        EXPECT_TRUE(reply == data);
    }
}

TEST_F(RequestsTest, PromisesNothingThatItCannotKeep)
{
    moxd::Requests requests;
    requests.start();
    auto record = recordOf(MOX_REQUEST_ASYNC, 101);
    record.command = MOX_SCHEDULE_ASYNC;
    EXPECT_LT(requests.answer(record, false).replyStatus, 0) << "there is no document";
    ASSERT_EQ(mox_save(101, request, sizeof request - 1), 0);
    const std::string inTheWay = "/tmp/mox/101.record";
    // A folder with the name of the record keeps the record from being written. The request must
    // then be refused and forgotten, because a restart would lose it.
    ASSERT_TRUE(makeFolder(inTheWay, 0700));
    EXPECT_LT(schedule(requests, 101), 0);
    EXPECT_EQ(ask(requests, 101).replyStatus, MOX_UNKNOWN_REQUEST);

    // The logical switch of a request may have been removed before the request runs.
    ASSERT_EQ(rmdir(path(inTheWay).c_str()), 0);
    record.context.logicalSwitch = 5;
    // The document from the refused attempt is still there, so none is saved again. The switch is
    // looked up only when the request runs, hence it is accepted first and fails later.
    EXPECT_EQ(requests.answer(record, false).replyStatus, MOX_ACCEPTED);
    record.command = MOX_GET_STATUS;
    EXPECT_TRUE(comesTrue([&] { return requests.answer(record, false).state == MOX_APPLICATION_ERROR; }));
    EXPECT_STREQ(requests.answer(record, false).message, "The logical switch of the request does not exist");
}

TEST_F(RequestsTest, NobodyFillsTheStore)
{
    std::string large = R"(<Request opcode="GetInstance" objectCount="100">)";
    for (int i = 0; i < 100; ++i)
        large += R"(<Class name="Zorvant_MetaInfo" majorVersion="1" minorVersion="3" propertyCount="0"/>)";
    large += "</Request>";
    const auto scheduleFor = [&](moxd::Requests& requests, const char* role, int32_t id) {
        EXPECT_EQ(mox_save(id, large.data(), large.size()), 0);
        auto record = recordOf(MOX_REQUEST_ASYNC, id);
        copyText(record.environment.role, role);
        record.command = MOX_SCHEDULE_ASYNC;
        return requests.answer(record, false).replyStatus;
    };
    // The reply to 101 is stored although it exceeds the limit by itself. From then on nothing
    // more fits: 102, accepted before, ends with an error, and 103 is refused at once.
    const moxd::Limits limits{.senderBytes = 40'000, .totalBytes = 40'000}; // smaller than one reply
    {
        moxd::Requests requests(limits);
        for (const int32_t id : {101, 102})
            EXPECT_EQ(scheduleFor(requests, "", id), MOX_ACCEPTED);
        requests.start();
        waitFor(requests, 102, MOX_APPLICATION_ERROR);
        EXPECT_TRUE(std::string(ask(requests, 102).message).starts_with("Max request limit exceeded"));
        EXPECT_EQ(scheduleFor(requests, "", 103), MOX_TOO_MANY_REQUESTS);
    }
    moxd::Requests requests(limits);
    EXPECT_EQ(scheduleFor(requests, "", 103), MOX_TOO_MANY_REQUESTS) << "the next daemon counts them too";
    // The operator has stored nothing, but the total is used up as well. Only the admin is
    // accepted beyond it.
    EXPECT_EQ(scheduleFor(requests, "operator", 104), MOX_TOO_MANY_REQUESTS);
    EXPECT_EQ(scheduleFor(requests, "admin", 105), MOX_ACCEPTED);
    // Once its reply is marked as fetched, 101 may be removed early to make room for 103.
    ask(requests, 101, MOX_SET_STATUS, MOX_DELIVERED);
    EXPECT_EQ(scheduleFor(requests, "", 103), MOX_ACCEPTED);
    EXPECT_EQ(readFile(requestFile(101)), std::nullopt) << "a fetched reply has made way";
}

TEST_F(RequestsTest, TheReadsOfATransactionDoNotOverfillTheStore)
{
    moxd::Requests requests({.senderBytes = 60'000}); // smaller than one reply
    auto record = recordOf(MOX_REQUEST_TXN, 77);
    record.command = MOX_SCHEDULE_TXN;
    record.txnAction = MOX_TXN_START;
    // The steps are queued before start() is called, so they run one after the other in the order
    // given.
    ASSERT_EQ(requests.answer(record, false).replyStatus, MOX_ACCEPTED);
    record.txnAction = MOX_TXN_STEP;
    std::string document = R"(<Request opcode="GetInstance" objectCount="200">)";
    for (int i = 0; i < 200; ++i)
        document += R"(<Class name="Zorvant_MetaInfo" majorVersion="1" minorVersion="3" propertyCount="0"/>)";
    document += "</Request>";
    for (const int32_t opcode : {MOX_OP_GET, MOX_OP_GET, MOX_OP_SET}) { // this counts, not the opcode of the document
        record.opcode = opcode;
        // The steps share the id 77, so each document has to be handed over by answer() before the
        // next is saved under the same id.
        ASSERT_EQ(mox_save(77, document.data(), static_cast<int32_t>(document.size())), 0);
        ASSERT_EQ(requests.answer(record, false).replyStatus, MOX_ACCEPTED);
    }
    requests.start();
    waitFor(requests, 77, MOX_DONE);
    const auto stepSays = [](int step, const char* text) {
        return readFile(format("/tmp/mox/77.%d.xml", step)).value_or("").find(text) != std::string::npos;
    };
    // The first read finds the store empty and is kept whole, the second finds it full and gets an
    // error in its place, and the third counts as a change and runs regardless.
    EXPECT_TRUE(stepSays(1, "MajorVersion"));
    EXPECT_TRUE(stepSays(2, "Max request limit exceeded"));
    EXPECT_TRUE(stepSays(3, "MajorVersion")) << "a change is never left out";
}

TEST_F(RequestsTest, NothingRunsTwiceAlthoughNothingCanBeWritten)
{
    {
        moxd::Requests requests;
        EXPECT_EQ(schedule(requests, 101), MOX_ACCEPTED);
        // Taken before start(), while the record still says that the request waits.
        const auto queued = readFile("/tmp/mox/101.record");
        // Declared after `requests` and so released before it is destroyed, which lets the request
        // in progress come to its end.
        std::unique_lock lock(grw_lock);
        requests.start();
        waitFor(requests, 101, MOX_IN_PROGRESS);
        // What remains when a daemon is killed while the disk is full.
        std::filesystem::copy(path(asyncFolder), path("/tmp/left"));
        // Puts the earlier record back, as if the change to in progress had never reached the
        // disk. The document is gone from the copy by then, since the request has begun.
        ASSERT_TRUE(writeFile("/tmp/left/101.record", queued.value()));
    }
    std::filesystem::remove_all(path(asyncFolder));
    std::filesystem::rename(path("/tmp/left"), path(asyncFolder));
    // The record alone would have the request run again. The daemon has to conclude from the rest
    // of the folder that it had begun, and report it as interrupted.
    moxd::Requests requests;
    EXPECT_STREQ(ask(requests, 101).message, "The request was interrupted by a restart of the daemon");
}

TEST_F(RequestsTest, WhatKilledProcessesLeaveIsRemoved)
{
    moxd::Requests requests;
    requests.start();
    EXPECT_EQ(schedule(requests, 101), MOX_ACCEPTED);
    waitFor(requests, 101, MOX_DONE);
    // A document without a record, and two files with a suffix as temporary files have. None
    // belongs to a request that the daemon knows.
    const char* const strays[] = {"/tmp/mox/102.xml", "/tmp/mox/103.xml.aB3dE5", "/tmp/mox/7.task.aB3dE5"};
    for (const char* stray : strays)
        ASSERT_TRUE(writeFile(stray, "a password"));
    requests.forgetOld();
    EXPECT_TRUE(readFile(strays[0])) << "it may be on its way";
    // 100 seconds later the files are too old to be on their way. The reply to 101 has to survive
    // the same call, since its request is known.
    requests.forgetOld(time(nullptr) + 100);
    for (const char* stray : strays)
        EXPECT_FALSE(readFile(stray)) << stray;
    EXPECT_TRUE(readFile(requestFile(101)));
}

TEST_F(RequestsTest, TheStoreOpensWithoutRoomOrSaysWhyNot)
{
    ASSERT_TRUE(writeFile(asyncFolder, "in the way"));
    // open() returns the reason for a failure, and an empty text when it succeeds.
    EXPECT_EQ(moxd::Store::open(), "/tmp/mox is no folder of root or of this user");
    ASSERT_TRUE(removeFile(asyncFolder));
    // A folder in place of the file for the process id makes writing it fail, which must not keep
    // the store from opening.
    std::filesystem::create_directories(path("/tmp/mox/moxd.pid")); // cannot be written
    EXPECT_EQ(moxd::Store::open(), "");
}

} // namespace
