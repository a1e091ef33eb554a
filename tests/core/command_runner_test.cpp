/*
 * Runs command lines through mox_system and judges them by exit status and by the text left in the
 * output file. The fixture installs small scripts that print their words, print their environment
 * or fail, which makes visible what the runner passed on. A DaemonDouble in the same process
 * records what the daemon would be told.
 */
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "platform/system/files.h"
#include "tarix/geps.h"
#include "tests/core/daemon_double.h"

using namespace mox;
using namespace mox::test;

namespace {

constexpr char output[] = "/tmp/output";

class CommandRunnerTest : public SwitchTest {
protected:
    CommandRunnerTest()
    {
        // The brackets show where each word begins and ends.
        tarix::installCommand("/tarix/link_abin/show", "for word; do echo \"[$word]\"; done");
        tarix::installCommand("/tarix/link_bin/env",
                              "echo \"$PATH $CURRENT_VF $TARIX_SWITCHNO $CHASSIS_ROLEID $ROLE_ID $GEPS_EFF_NAME\"");
        tarix::installCommand("/tarix/link_bin/fail", "exit 3");
    }

    std::string run(const std::string& line, int expectedExit = 0)
    {
        const int32_t status = mox_system(&session, line.c_str(), output);
        // The result is a wait status, except for -1, which means that nothing was run.
        // WEXITSTATUS would turn -1 into 255.
        EXPECT_EQ(status == -1 ? -1 : WEXITSTATUS(status), expectedExit) << line;
        return readFile(output).value_or("");
    }

    DaemonDouble daemon;
};

TEST_F(CommandRunnerTest, RunsWordsWithoutAShell)
{
    EXPECT_EQ(run("show  a;b $HOME "), "[a;b]\n[$HOME]\n");
    EXPECT_EQ(run("show c"), "[c]\n") << "nothing is left of a longer output";
    EXPECT_EQ(run("fail", 3), "");
    run("missing", 127);
    // Nine words of 4 bytes, such as "[1]" with its line end, and four of 5 bytes make 56.
    EXPECT_EQ(run("show 1 2 3 4 5 6 7 8 9 10 11 12 13").size(), 56u);
}

TEST_F(CommandRunnerTest, EndsACommandThatWritesTooMuch)
{
    const size_t limit = ChildOptions().outputLimit;
    tarix::installCommand("/tarix/link_bin/flood", "exec /usr/bin/head -c $1 /dev/zero");
    EXPECT_EQ(run("flood " + std::to_string(limit)).size(), limit);
    // The status is compared as it is, because that of a process ended by a signal holds the
    // signal number.
    EXPECT_EQ(mox_system(&session, ("flood " + std::to_string(limit + 1)).c_str(), output), SIGKILL);
    EXPECT_LE(readFile(output).value_or("").size(), limit);
}

TEST_F(CommandRunnerTest, RefusesWhatItWouldHaveToChange)
{
    const std::string longWord(200, 'x');
    // The second line has 15 words, one more than the longest line accepted above.
    for (const std::string& line :
         {std::string(), std::string("show 1 2 3 4 5 6 7 8 9 10 11 12 13 14"), "show " + longWord,
          "show" + std::string(3200, ' ') + "x", std::string("../link_abin/show a"), std::string("/bin/sh")})
        run(line, -1);
    EXPECT_EQ(mox_system(&session, nullptr, output), -1);
    // Refusal comes before any start, so no part of a bad line is run.
    EXPECT_TRUE(tarix::journal(tarix::Event::Run).empty());
}

TEST_F(CommandRunnerTest, PassesTheCallersNameAndRolesOn)
{
    setenv("GEPS_EFF_NAME", "eve", 1); // left by an earlier request
    gset_eff_name("ada");
    std::fill(std::begin(session.roleTable), std::end(session.roleTable), role::admin);
    const auto text = run("env");
    EXPECT_EQ(text.find("/tarix/link_bin:/tarix/link_abin:/tarix/link_sbin 128 0 "), 0u) << text;
    EXPECT_HOLDS(text, " admin ada\n");
}

TEST_F(CommandRunnerTest, RunsWhatTheEffectiveUserMayRun)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "needs root rights";
    // Now only the owner may run the script, so a check against the real user would refuse it.
    ASSERT_EQ(chmod(tarix::path("/tarix/link_abin/show").c_str(), 0700), 0);
    // The user is changed in a thread of its own, which ends with the test.
    std::thread([this] {
        ASSERT_EQ(zrvt_setresuid({65534, 0, 0}), 0); // as in a set-user-ID program
        EXPECT_EQ(run("show a"), "[a]\n");
    }).join();
}

TEST_F(CommandRunnerTest, TellsTheDaemonWhatToEnd)
{
    run("show");
    EXPECT_TRUE(daemon.asked.empty());
    session.asyncId = 99;
    daemon.answer.state = MOX_IN_PROGRESS;
    run("show");
    // While the daemon reports the work as in progress, a second request tells it the process to
    // end. Once it answers MOX_DONE, the next run adds just one request.
    ASSERT_EQ(daemon.asked.size(), 2u);
    EXPECT_EQ(daemon.asked[1].command, MOX_SET_STATUS);
    EXPECT_GT(daemon.asked[1].pid, 0);
    daemon.answer.state = MOX_DONE;
    run("show");
    EXPECT_EQ(daemon.asked.size(), 3u);
}

} // namespace
