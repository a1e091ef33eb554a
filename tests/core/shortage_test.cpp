// Lets each allocation of a request fail in turn. The request must always report it.
#include <dlfcn.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <new>

#include <mox/classes/core.h>
#include <mox/classes/core_all_switches.h>

#include "platform/session.h"
#include "platform/system/caller.h"
#include "platform/system/files.h"
#include "tests/core/patched_class.h"
#include "tests/documents.h"
#include "tests/fixture.h"

namespace {

constexpr long never = -1;
// Number of allocations that still succeed before one fails. Each thread has its own, so a test
// does not disturb other threads.
thread_local long allocationsLeft = never;
thread_local bool streamsFail = false;

void* allocate(size_t size) noexcept
{
    // With 2, two allocations succeed and the third fails. That last step turns 0 into -1, which
    // is never, so exactly one allocation fails and the counter switches itself off.
    const bool fails = allocationsLeft != never && allocationsLeft-- == 0;
    // malloc(0) may return null, which would look like a shortage.
    return fails ? nullptr : malloc(size ? size : 1);
}

} // namespace

// Counts what C++ code allocates. Direct calls of malloc are not counted. Both forms of delete
// below use free, because the blocks come from malloc.
void* operator new(size_t size)
{
    if (void* block = allocate(size))
        return block;
    throw std::bad_alloc();
}
void* operator new(size_t size, const std::nothrow_t&) noexcept
{
    return allocate(size);
}
void operator delete(void* block) noexcept
{
    free(block);
}
void operator delete(void* block, size_t) noexcept
{
    free(block);
}

// Replaces the C library's function, which fails when it gets no memory for the stream.
extern "C" FILE* fdopen(int descriptor, const char* mode) noexcept
{
    // RTLD_NEXT finds the definition after this one; calling fdopen by name would end up here
    // again.
    static const auto real = reinterpret_cast<decltype(&fdopen)>(dlsym(RTLD_NEXT, "fdopen"));
    return streamsFail ? nullptr : real(descriptor, mode);
}

namespace mox::test {
namespace {

using Shortage = SwitchTest;

TEST_F(Shortage, LeavesNoEmptyReply)
{
    const ResponseFile file(false);
    int32_t length = 0;
    streamsFail = true;
    EXPECT_EQ(MOX_FilePrint(&session, nullptr, 0), MOX_NO_RESPONSE_FILE);
    streamsFail = false;
    char* reply = get_file_response(file.name, &length);
    // A file left behind without content could be taken for a finished reply.
    EXPECT_EQ(reply, nullptr);
    free(reply);
}

TEST_F(Shortage, AStreamedReplyWaitsForMemory)
{
    const ResponseFile file(false);
    ASSERT_TRUE(writeFile(file.name, "a reply that does not fit into the string itself"));
    int32_t length = 0;
    // The text is too long for a string's internal buffer, so reading it has to allocate, and the
    // first allocation fails.
    allocationsLeft = 0;
    EXPECT_EQ(get_file_response(file.name, &length), nullptr);
    EXPECT_EQ(errno, ENOMEM);
    // The counter has switched itself off by now. The second call succeeds only if the failed one
    // left the file in place.
    char* reply = get_file_response(file.name, &length);
    EXPECT_STREQ(reply, "a reply that does not fit into the string itself");
    free(reply);
}

// If an object were lost, the leak check at the end of the program would report it.
TEST_F(Shortage, LosesNoObjects)
{
    const std::function<MOX_Result()> cases[] = {
        [&] {
            MOX_InstanceList rows = nullptr;
            const RowWriter writer(&session, wwn, ZORVANT_MEMTEST_ID, &rows);
            return success();
        },
        [&] {
            MOX_InstanceList switches = nullptr;
            const auto result = MOX_EnumerateInstances(&session, &ZORVANT_VFALLFABRICVIEW_ID, wwn, &switches);
            // Needed after a failure too, since the list may already hold objects.
            freeList(switches);
            return result;
        },
    };
    for (const auto& run : cases) {
        int refused = 0;
        bool hasFailed = true;
        for (long n = 0; hasFailed; ++n) {
            allocationsLeft = n;
            const auto result = guarded(run);
            // If the counter is back at never, the failure took place. Otherwise the run needed at
            // most n allocations and all positions have been tried: with five allocations, n = 0
            // to 4 fail and n = 5 ends the loop. The exchange also switches the counter off before
            // the test itself allocates.
            hasFailed = std::exchange(allocationsLeft, never) == never;
            refused += result.code == MOX_NO_RESOURCES;
        }
        // Makes sure that the shortage was met and reported several times, and that the loop did
        // not end at once.
        EXPECT_GT(refused, 3);
    }
}

TEST_F(Shortage, LeavesNoCallerInTheThread)
{
    // The first allocation succeeds and the second throws in the middle of the constructor. No
    // destructor runs for such an object, so the constructor has to take back what it has already
    // set.
    allocationsLeft = 1;
    EXPECT_THROW(CallerEnvironment{session}, std::bad_alloc);
    EXPECT_EQ(callerVariable("CURRENT_VF"), "");
}

TEST_F(Shortage, IsNeverAnsweredAsDone)
{
    copyText(session.appName, "moxd");
    PatchedClass memtest(ZORVANT_MEMTEST_ID);
    // Returns success and puts the refusal into the object alone. If a shortage lost that error,
    // the reply would look like a completed change.
    memtest.operations.set = [](MOX_Session* own, MOX_Instance* object, const uint8_t*) {
        const auto refusal = libraryError(MOX_NOT_AUTHORIZED, "Authorization Error");
        addOperationError(own, *object, MOX_OP_SET, refusal);
        return success();
    };
    memtest.operations.get = [](MOX_Session* own, const uint8_t*, MOX_Instance* object) {
        set(own, *object, ZORVANT_MEMTEST_STRING_ID, "a text that does not fit into the string itself");
        addPropertyError(own, *object, ZORVANT_MEMTEST_UINT8_ID, libraryError(MOX_FAILED, "unreadable"));
        return success();
    };
    const auto& entry = *MOX_getClassByName(ZORVANT_MEMTEST_ID.name);
    const std::string number =
        R"(<Property name="uint32" type="uint32" encoding="Base64 Encoding"><Value>MQ==</Value></Property>)";
    for (const char* opcode : {"SetInstance", "GetInstance"}) {
        const auto document = requestFor(entry, Form::PlainXml, opcode, number);
        bool hasFailed = true;
        for (long n = 0; hasFailed; ++n) {
            char* reply = nullptr;
            int32_t length = 0;
            allocationsLeft = n;
            const auto result = mox_xmlHandler(&session, document.c_str(), static_cast<int32_t>(document.size()),
                                               &reply, &length, wwn, nullptr, nullptr, nullptr);
            hasFailed = std::exchange(allocationsLeft, never) == never;
            const std::string text = reply ? reply : "";
            free(reply);
            // Also holds in the last round, where no allocation fails, because both providers
            // report an error of their own.
            EXPECT_TRUE(result.code != MOX_SUCCESS || text.find("hasError=\"1\"") != text.npos)
                << opcode << ", allocation " << n << ": " << text;
        }
    }
}

} // namespace
} // namespace mox::test
