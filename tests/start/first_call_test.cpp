// The first call of a host that runs out of memory or is killed meanwhile.
#include <dlfcn.h>
#include <poll.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <new>
#include <set>

#include "platform/system/caller.h"
#include "tarix/geps.h"
#include "tests/fixture.h"

namespace {
// Makes the library's first call in forked children, with one allocation failing or with the host
// killed midway. The replaced operator new counts allocationsLeft down for its own thread, and the
// replaced geps_2env() blocks once hangs is set. The parent leaves the first call to its children,
// so that each of them starts afresh.
constexpr long never = -1;
thread_local long allocationsLeft = never;
bool hangs = false;
} // namespace

// Fails exactly one allocation: with 2 left, two succeed and the third throws. The count is then
// -1, which equals never, so later ones succeed again.
void* operator new(size_t size)
{
    const bool fails = allocationsLeft != never && allocationsLeft-- == 0;
    if (void* block = fails ? nullptr : malloc(size ? size : 1))
        return block;
    throw std::bad_alloc();
}
void* operator new(size_t size, const std::nothrow_t&) noexcept
{
    return malloc(size ? size : 1);
}
void operator delete(void* block) noexcept
{
    free(block);
}
void operator delete(void* block, size_t) noexcept
{
    free(block);
}

// Replaces the function of the switch OS, which may wait for a lock of another thread.
void geps_2env()
{
    // RTLD_NEXT finds the definition that this one hides; a plain call would recurse.
    static const auto real = reinterpret_cast<decltype(&geps_2env)>(dlsym(RTLD_NEXT, "geps_2env"));
    hangs ? pause() : (real(), 0);
}

namespace mox::test {
namespace {

bool namesAllOnceAndNobody()
{
    // Walks environ itself, since getenv() shows only the first of two entries with the same name.
    std::set<std::string> names;
    for (char** variable = environ; *variable; ++variable)
        if (!names.insert(std::string(*variable, strcspn(*variable, "="))).second)
            return false;
    const auto isEmpty = [](const char* name) { return getenv(name) && !*getenv(name); };
    return isEmpty("LOGIN_ID") && isEmpty("GEPS_ROLE");
}

TEST(FirstCall, CanBeRepeatedAfterAShortageOfMemory)
{
    // Differ from 1, a bad environment, and from 0, which the parent takes for a child ended by a
    // signal.
    enum { HadMemory = 40, WasShort };
    const auto startTwice = [](long allocations, bool canBeCopied) {
        rlimit files{};
        getrlimit(RLIMIT_NOFILE, &files);
        const rlimit none{0, files.rlim_max};
        // A limit of 0 keeps new descriptors from being opened, while the open ones stay usable.
        setrlimit(RLIMIT_NOFILE, canBeCopied ? &files : &none);
        int outcome = HadMemory;
        allocationsLeft = allocations;
        try {
            CallerInProcess::prepare();
        } catch (const std::bad_alloc&) {
            outcome = WasShort;
        }
        allocationsLeft = never;
        withCaller([] { return 0; });
        _exit(namesAllOnceAndNobody() ? outcome : 1);
    };
    for (const bool canBeCopied : {true, false}) {
        int allocations = 0, status = 0;
        do {
            if (fork() == 0)
                startTwice(allocations, canBeCopied);
            wait(&status);
            // WasShort moves the failure one allocation further, until prepare() needs no more
            // than are granted.
            status = WIFEXITED(status) ? WEXITSTATUS(status) : 0;
        } while (status == WasShort && ++allocations < 1000);
        EXPECT_EQ(status, HadMemory) << "after " << allocations << " allocations";
        EXPECT_GT(allocations, 10);
    }
}

TEST(FirstCall, LeavesNoProcessOfAKilledHost)
{
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    const pid_t host = fork();
    if (host == 0) {
        hangs = true;
        write(ends[1], "", 1);
        CallerInProcess::prepare();
        _exit(0);
    }
    char started = 0;
    ASSERT_EQ(read(ends[0], &started, 1), 1);
    // The read end reports a hang-up only when no process holds the write end, so the parent has
    // to give up its own. A surviving copy of the host would let poll() time out with 0.
    close(ends[1]);
    usleep(300'000);
    kill(host, SIGKILL);
    waitpid(host, nullptr, 0);
    pollfd ended{ends[0], POLLIN, 0};
    EXPECT_EQ(poll(&ended, 1, 2000), 1) << "a copy of the host still has its files open";
}

} // namespace
} // namespace mox::test
