// Lets each allocation of the daemon fail in turn. It must go on, and say what has become of the request.
#include <dlfcn.h>
#include <execinfo.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <new>
#include <string_view>
#include <thread>

#include <mox/classes/operations_status.h>

#include "core/async/async_record.h"
#include "moxd/requests.h"
#include "moxd/runner.h"
#include "moxd/service.h"
#include "tests/fixture.h"

namespace {

std::atomic<int> countdown = 0;     // counts allocations down; the one that reaches 0 fails. Two threads can pass 0
thread_local bool isExempt = false; // whether this thread's allocations do not count

const void* libraryOf(void* address)
{
    dl_find_object found{};
    return _dl_find_object(address, &found) == 0 ? found.dlfo_link_map : nullptr;
}

// Whether the simulated switch is allocating. It always gets its memory, since the switch OS throws no exceptions.
bool isOfTheSwitch()
{
    static const void* const standIn = libraryOf(reinterpret_cast<void*>(&tarix::reset));
    void* frames[100];
    const int count = backtrace(frames, std::size(frames));
    return std::any_of(frames, frames + count, [](void* frame) { return libraryOf(frame) == standIn; });
}

} // namespace

void* operator new(size_t size)
{
    if (countdown > 0 && !isExempt && !isOfTheSwitch() && --countdown == 0)
        throw std::bad_alloc();
    void* block = malloc(size ? size : 1);
    if (!block)
        throw std::bad_alloc();
    return block;
}

void* operator new(size_t size, const std::nothrow_t&) noexcept
try {
    return operator new(size);
} catch (const std::bad_alloc&) {
    return nullptr;
}

void operator delete(void* block) noexcept
{
    free(block);
}

void operator delete(void* block, size_t) noexcept
{
    free(block);
}

using namespace mox;
using namespace mox::test;

namespace {

class MemoryTest : public SwitchTest {
protected:
    MemoryTest()
    {
        moxd::setHooks(&requests);
        requests.start();
    }
    ~MemoryTest() override { moxd::setHooks(nullptr); }

    // Returns the final state of the request, or 0 when the daemon has refused it. Allocates nothing itself.
    int32_t run(std::string_view document)
    {
        char* reply = nullptr;
        int32_t length = 0;
        mox_xmlHandler(&session, document.data(), static_cast<int32_t>(document.size()), &reply, &length, wwn, nullptr,
                       nullptr, nullptr);
        const char* id = reply ? strstr(reply, "name=\"id\"") : nullptr;
        const char* number = id ? strstr(id, "<Value>") : nullptr;
        MOX_AsyncRecord record{};
        auto question = recordOf(MOX_REQUEST_ASYNC, number ? atoi(number + strlen("<Value>")) : 0);
        free(reply);
        if (question.id == 0)
            return 0;
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        do {
            std::this_thread::sleep_for(std::chrono::microseconds(100));
            if (mox_getAsyncStatus(&session, &question, &record) != 0)
                record.state = MOX_IN_PROGRESS; // there was no memory for the reply
            isExempt = true;                    // else the polls of a slow request would use up the countdown
        } while ((record.state == MOX_QUEUED || record.state == MOX_IN_PROGRESS) &&
                 std::chrono::steady_clock::now() < end);
        isExempt = false;
        return record.state;
    }

    moxd::Requests requests;
};

constexpr char read[] = R"(<Request type="async" opcode="GetInstance" objectCount="1">
    <Class name="Zorvant_MetaInfo" majorVersion="1" minorVersion="3" propertyCount="0"/></Request>)";

TEST_F(MemoryTest, TheDaemonGoesOn)
{
    int failed = 0;
    int allocation = 1;
    for (bool isSpent = true; isSpent; ++allocation) {
        countdown = allocation;
        const int32_t state = run(read);
        isSpent = countdown.exchange(0) <= 0;
        failed += state != MOX_DONE;
        ASSERT_EQ(run(read), MOX_DONE) << "after allocation " << allocation;
    }
    EXPECT_GT(failed, 0);
    for (allocation = 1; allocation < 20; ++allocation) { // it needs more with each request that is kept
        countdown = allocation;
        requests.forgetOld();
        countdown = 0;
        ASSERT_EQ(run(read), MOX_DONE) << "after allocation " << allocation;
    }
}

TEST_F(MemoryTest, AStreamedReplyIsWholeOrRefused)
{
    const std::string document = R"(<Request opcode="EnumerateInstances" objectCount="1">
        <Class name="Zorvant_ErrLog" majorVersion="1" minorVersion="3" propertyCount="0"/></Request>)";
    const auto sender = recordOf(MOX_REQUEST_SYNC, 0);
    int allocation = 1;
    for (bool isSpent = true; isSpent; ++allocation) {
        countdown = allocation;
        const auto outcome = moxd::runForwarded(sender, document);
        isSpent = countdown.exchange(0) <= 0;
        EXPECT_TRUE(failed(outcome.result) || outcome.reply.find("<Property ") != std::string::npos)
            << allocation << outcome.reply;
    }
    EXPECT_GT(allocation, 10);
}

// Nobody could end a transaction without its id, and it would keep others from opening one.
TEST_F(MemoryTest, NoTransactionStaysOpenWhoseIdNobodyKnows)
{
    const auto isOpen = [] {
        MOX_ActiveTxn active{};
        return mox_getActiveTxn(MOX_ZONE_TXN, &active) == 0 && active.id > 0;
    };
    int refused = 0;
    int allocation = 1;
    for (bool isSpent = true; isSpent; ++allocation) {
        auto transaction = object(ZORVANT_TXN_ID);
        set(&session, *transaction, ZORVANT_TXN_TYPE_ID, "ZONE_TXN");
        set(&session, *transaction, ZORVANT_TXN_ACTION_ID, "START");
        countdown = allocation;
        MOX_CreateInstance(&session, wwn, transaction.get());
        isSpent = countdown.exchange(0) <= 0;
        if (findInteger(*transaction, ZORVANT_TXN_ID_ID).value_or(0) == 0) {
            ++refused;
        } else {
            set(&session, *transaction, ZORVANT_TXN_ACTION_ID, "STOP");
            EXPECT_RESULT(MOX_SetInstance(&session, transaction.get(), wwn), MOX_SUCCESS, "");
        }
        ASSERT_TRUE(comesTrue([&] { return !isOpen(); })) << "after allocation " << allocation;
    }
    EXPECT_GT(refused, 0);
}

} // namespace
