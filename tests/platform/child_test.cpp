#include "platform/system/child.h"

#include <gtest/gtest.h>
#include <sys/wait.h>

#include <cerrno>
#include <csignal>
#include <fstream>
#include <iterator>
#include <thread>

#include "platform/system/awaited_child.h"
#include "platform/system/files.h"
#include "tarix/standin/control.h"

using namespace mox;
using namespace std::chrono_literals;

namespace {

auto childDisposition()
{
    struct sigaction action;
    sigaction(SIGCHLD, nullptr, &action);
    return action.sa_handler;
}

ChildResult shell(const std::string& commands, const ChildOptions& options = {})
{
    return runChild({"sh", "-c", commands}, options);
}

} // namespace

TEST(Child, OverlappingSectionsKeepTheStatusOfChildren)
{
    {
        const ChildSection outer;
        {
            const ChildSection inner;
            EXPECT_EQ(childDisposition(), SIG_DFL);
        }
        EXPECT_EQ(childDisposition(), SIG_DFL);
    }
    EXPECT_EQ(childDisposition(), SIG_IGN);
}

TEST(Child, OutputStatusAndEnvironment)
{
    setenv("MOX_TEST_KEPT", "kept", 1);
    setenv("MOX_TEST_REPLACED", "old", 1);
    const auto result = shell("cat; echo \"$MOX_TEST_KEPT $MOX_TEST_REPLACED\"; echo error >&2; exit 3",
                              {.environment = {"MOX_TEST_REPLACED=new"}, .input = "input\n"});
    EXPECT_EQ(result.output, "input\nkept new\nerror\n");
    EXPECT_EQ(result.exitCode(), 3);
    EXPECT_FALSE(result.succeeded());

    EXPECT_EQ(shell("echo out; echo error >&2", {.keepErrors = false}).output, "out\n");
    EXPECT_EQ(runChild({"echo", "$HOME; *"}).output, "$HOME; *\n");
    EXPECT_EQ(shell("kill -9 $$").exitCode(), 128 + SIGKILL);
    EXPECT_EQ(runChild({"/no/such/program"}).exitCode(), 127);
    EXPECT_EQ(runChild({}).exitCode(), 127);
}

TEST(Child, LargeInputAndOutputDoNotBlock)
{
    const std::string large(3'000'000, 'x');
    EXPECT_EQ(runChild({"cat"}, {.input = large}).output, large);
    EXPECT_TRUE(runChild({"true"}, {.input = large}).succeeded());
}

TEST(Child, TimeLimitEndsTheWholeGroup)
{
    const auto start = std::chrono::steady_clock::now();
    const auto result = shell("echo started; (sleep 30; echo late) & sleep 30", {.timeLimit = 1s});
    EXPECT_TRUE(result.timedOut);
    EXPECT_EQ(result.output, "started\n");
    EXPECT_EQ(result.exitCode(), 128 + SIGKILL);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);
}

TEST(Child, OutputByLinesAndWithinItsLimit)
{
    const auto whole = shell("printf 'a\\n\\nb'; exit 1", {.outputLimit = 4});
    EXPECT_EQ(whole.lines(), (std::vector<std::string>{"a", "", "b"}));
    EXPECT_TRUE(whole.ranToItsEnd());
    for (const char* commands : {"yes", "printf 'y\\ny\\ny'"}) {
        const auto cut = shell(commands, {.outputLimit = 4});
        EXPECT_EQ(cut.output, "y\ny\n");
        EXPECT_TRUE(cut.outputCut);
        EXPECT_FALSE(cut.succeeded() || cut.ranToItsEnd() || cut.timedOut);
    }
}

TEST(Child, AShellWordMeansItself)
{
    for (const std::string text : {"", "eth0", "a b", "it's", "'; echo x; '", "$(id) `id` \\ \"*\"\n#", "~", "A=b"})
        EXPECT_EQ(shell("printf '[%s]' " + shellWord(text) + " end").output, '[' + text + "][end]");
}

TEST(Child, DoesNotWaitForProcessesThatItLeavesBehind)
{
    const auto start = std::chrono::steady_clock::now();
    const auto result = shell("sleep 20 & echo $!");
    EXPECT_TRUE(result.succeeded());
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);
    kill(std::stoi(result.output), SIGKILL);
}

// The system reaps no children while a ChildSection exists. Those that end meanwhile must be reaped afterwards.
TEST(Child, NobodyWaitsForAndNoneStaysBehind)
{
    tarix::reset();
    tarix::installCommand("/tarix/sbin/report", "echo ready");
    {
        const ChildSection otherCommand;
        EXPECT_TRUE(startLater(0ms, {"/tarix/sbin/report"}));
        EXPECT_EQ(startAndAwait({"/tarix/sbin/report"}, "ready"), Awaited::Said);
        std::this_thread::sleep_for(200ms); // both commands end while the section exists
    }
    pid_t left;
    while ((left = waitpid(-1, nullptr, WNOHANG)) == 0) // on a busy machine they may still run
        std::this_thread::sleep_for(1ms);
    EXPECT_EQ(left, -1);
    EXPECT_EQ(errno, ECHILD);
}

TEST(Child, CommandsAndFilesLieBelowTheRootFolder)
{
    tarix::reset();
    tarix::installCommand("/tarix/sbin/report", "echo \"$1\"");
    ASSERT_TRUE(writeFile("/tmp/report", "an older and longer text"));
    const auto result = runChild({"/tarix/sbin/report", "new"}, {.outputFile = "/tmp/report"});
    EXPECT_TRUE(result.succeeded());
    EXPECT_EQ(result.output, "");
    EXPECT_EQ(readFile("/tmp/report"), "new\n");
}

TEST(Child, ThreadsRunCommandsSideBySide)
{
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i) {
        threads.emplace_back([i] {
            for (int n = 0; n < 10; ++n)
                EXPECT_EQ(shell("exit " + std::to_string(i)).exitCode(), i);
        });
    }
    for (auto& thread : threads)
        thread.join();
}
