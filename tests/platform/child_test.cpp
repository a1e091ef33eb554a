#include "platform/system/child.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <pty.h>
#include <sys/auxv.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <thread>

#include "platform/system/awaited_child.h"
#include "platform/system/files.h"
#include "tarix/geps.h"
#include "tarix/standin/control.h"
#include "tests/fixture.h"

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

TEST(Child, ACommandReturnsItsOutputAndStatus)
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

TEST(Child, OutputIsCutAfterTheLastLineWithinItsLimit)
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
    pid_t left = 0;
    EXPECT_TRUE(test::comesTrue([&] { return (left = waitpid(-1, nullptr, WNOHANG)) != 0; })) << "a command runs on";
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

// ---- The host process may be set up in any way

TEST(Child, TheSearchPathOfTheHostDoesNotCount)
{
    tarix::reset();
    tarix::installCommand("/tarix/link_sbin/show", "echo \"$PATH\" >\"$MOX_ROOT/tmp/shown\"");
    tarix::installCommand("/own/sh", "echo foreign >\"$MOX_ROOT/tmp/shown\"");
    const std::string searched = getenv("PATH");
    for (const auto& path : {tarix::path("/own"), std::string("/nowhere")}) {
        removeFile("/tmp/shown");
        setenv("PATH", path.c_str(), 1);
        EXPECT_TRUE(startLater(0ms, {"/tarix/link_sbin/show"}));
        EXPECT_TRUE(test::comesTrue([] { return readFile("/tmp/shown").value_or("").starts_with("/bin:/usr/bin:"); }));
        EXPECT_TRUE(runChild({"show"}).succeeded());
        EXPECT_TRUE(shell("show").succeeded());
    }
    setenv("PATH", searched.c_str(), 1);
}

TEST(Child, APrivilegedHostKeepsTheVariablesOfItsUser)
{
    if (getauxval(AT_SECURE) != 0) { // in the process that is started below
        gset_role("");
        gset_eff_name("");
        const auto variables = runChild({"env"}).output;
        EXPECT_HOLDS(variables, "PATH=/bin:");
        EXPECT_LACKS(variables, "OPENSSL_CONF=") << "the SSH client would load the user's code";
        for (const char* caller : {"ROLE_ID=root", "CURRENT_VF=40", "GEPS_EFF_NAME=other"})
            EXPECT_LACKS(variables, caller);
        return;
    }
    if (geteuid() != 0)
        GTEST_SKIP() << "needs root rights";
    const auto startAsOtherUser = [] {
        char name[] = "host", filter[] = "--gtest_filter=Child.APrivilegedHostKeepsTheVariablesOfItsUser";
        char* const arguments[] = {name, filter, nullptr};
        char first[] = "OPENSSL_CONF=/own/openssl.cnf", second[] = "OPENSSL_CONF=/own/other.cnf";
        char role[] = "ROLE_ID=root", fabric[] = "CURRENT_VF=40", user[] = "GEPS_EFF_NAME=other";
        char* const variables[] = {first, second, role, role, fabric, fabric, user, user, nullptr}; // each one twice
        if (setresuid(65534, 0, 0) == 0)
            execve("/proc/self/exe", arguments, variables);
        _exit(127);
    };
    const ChildSection section;
    EXPECT_EXIT(startAsOtherUser(), ::testing::ExitedWithCode(0), "");
}

TEST(Child, StandardStreamsMayBeClosed)
{
    const auto answer = [] {
        return shell("echo proceed? >&2; read a; echo \"$a\"", {.input = "y\n", .keepErrors = false}).output;
    };
    for (int closed = 1; closed < 8; ++closed) {
        int kept[3];
        for (int fd = 0; fd < 3; ++fd)
            if (closed & 1 << fd) {
                kept[fd] = fcntl(fd, F_DUPFD_CLOEXEC, 3);
                close(fd);
            }
        const auto output = answer();
        for (int fd = 0; fd < 3; ++fd)
            if (closed & 1 << fd) {
                dup2(kept[fd], fd);
                close(kept[fd]);
            }
        EXPECT_EQ(output, "y\n") << closed;
    }
}

TEST(Child, HasNoTerminal)
{
    int terminal;
    const pid_t host = forkpty(&terminal, nullptr, nullptr, nullptr);
    if (host == 0)
        _exit(shell("read answer </dev/tty", {.timeLimit = 5s}).timedOut ? 1 : 0);
    int status;
    const ChildSection section;
    ASSERT_EQ(waitpid(host, &status, 0), host);
    EXPECT_EQ(status, 0) << "it was stopped";
    close(terminal);
}

TEST(Child, StartsInTheRootFolderWithDefaultSignals)
{
    const auto before = signal(SIGUSR1, SIG_IGN);
    sigset_t hangUp, mask;
    sigemptyset(&hangUp);
    sigaddset(&hangUp, SIGHUP);
    pthread_sigmask(SIG_BLOCK, &hangUp, &mask);
    EXPECT_EQ(shell("pwd; trap 'echo hung up' HUP; kill -HUP $$; kill -USR1 $$").output, "/\nhung up\n");
    pthread_sigmask(SIG_SETMASK, &mask, nullptr);
    signal(SIGUSR1, before);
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
