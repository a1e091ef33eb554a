#include "platform/system/caller.h"

#include <unistd.h>

#include <thread>

#include "platform/system/child.h"
#include "tarix/geps.h"
#include "tests/fixture.h"

using namespace std::chrono_literals;

namespace mox::test {
namespace {

using CallerTest = SwitchTest;

TEST_F(CallerTest, ChangesTheUserOfOneThread)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "needs root rights";
    constexpr uid_t other = 65534;
    for (const ThreadIds ids : {ThreadIds{other, 0, 0}, {0, other, 0}, {1, other, other}, {1, other, 1}}) {
        std::thread([&] {
            ASSERT_EQ(zrvt_setresgid(ids), 0);
            ASSERT_EQ(zrvt_setresuid(ids), 0);
            const auto command = format("[ $(id -ru)$(id -u)$(id -rg)$(id -g) = %1$u%1$u%1$u%1$u ]", ids.effective);
            EXPECT_TRUE(runChild({"sh", "-c", command}).succeeded());
            {
                const EffectiveUserGuard user;
                EXPECT_TRUE(user.holds());
                EXPECT_EQ(getuid(), ids.effective);
            }
            EXPECT_EQ(ThreadIds::ofUser(), ids);
            EXPECT_EQ(ThreadIds::ofGroup(), ids);
        }).join();
    }
    EXPECT_EQ(getuid(), 0u);
}

TEST_F(CallerTest, TellsWhoCalls)
{
    tarix::environment().applicationName = "KovrinMP 3";
    EXPECT_EQ(mox_get_extension_app_name(&session), KOVRIN_MP);
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(mox_get_extension_app_name(&session), REST_APPLICATION);
}

TEST_F(CallerTest, CommandsFindTheCallerOfTheirThread)
{
    const auto shown = [](const ChildOptions& options = {}) {
        return runChild({"sh", "-c", "echo $LOGIN_ID $ROLE_ID $CURRENT_VF ${VFROLEMAP%%:*}"}, options).output;
    };
    setenv("VFROLEMAP", "host", 1);
    MOX_Session admin{}, unknown{};
    std::fill(std::begin(admin.roleTable), std::end(admin.roleTable), role::admin);
    gset_name("ada");
    gset_role("user");
    {
        const CallerEnvironment outer(admin);
        EXPECT_EQ(callerVariable("CURRENT_VF"), "128");
        std::thread([] { EXPECT_EQ(callerVariable("CURRENT_VF"), ""); }).join();
        {
            const CallerEnvironment inner(unknown);
            EXPECT_EQ(shown(), "ada user 128\n");
        }
        EXPECT_EQ(shown(), "ada admin 128 2\n");
        EXPECT_EQ(shown({.environment = {"CURRENT_VF=255", "VFROLEMAP"}}), "ada admin 255\n");
    }
    gset_name("bob");
    EXPECT_EQ(shown(), "bob user host\n");
    setenv("VFROLEMAP", "", 1);
}

TEST_F(CallerTest, TheHostCanChangeItsVariablesWhereTheyAre)
{
    static char login[] = "LOGIN_ID=host";
    putenv(login);
    EXPECT_TRUE(runChild({"true"}).succeeded());
    login[sizeof login - 2] = 'e';
    EXPECT_STREQ(getenv("LOGIN_ID"), "hose");
    setenv("LOGIN_ID", "", 1);
}

TEST_F(CallerTest, OtherThreadsNeedNotWaitForAllCallsOfARequest)
{
    std::atomic<bool> isServed = false;
    int calls = 0;
    std::thread other;
    withCaller([&] {
        other = std::thread([&] { withCaller([&] { isServed = true; }); });
        std::this_thread::sleep_for(20ms);
    });
    for (; !isServed && calls < 100; ++calls)
        withCaller([] { std::this_thread::sleep_for(1ms); });
    EXPECT_LT(calls, 100);
    other.join();
}

// The closed libraries ask getenv, in whichever thread they run.
TEST_F(CallerTest, TheProcessNamesOneCallerAtATimeAndForgetsThem)
{
    const auto named = [] { return std::string(getenv("LOGIN_ID")) + getenv("CURRENT_VF"); };
    CallerInProcess::prepare();
    char** const list = environ;
    const auto length = std::find(environ, environ + 10'000, nullptr) - environ;
    const auto call = [&](const char* name) {
        gset_name(name);
        const CallerEnvironment caller(session);
        for (int i = 0; i < 200; ++i) {
            const CallerInProcess inProcess;
            EXPECT_EQ(named(), name + std::string("128"));
            EXPECT_TRUE(withCaller([&] { return named() == name + std::string("128"); }));
        }
    };
    std::thread ada(call, "ada"), bob(call, "bob");
    ada.join();
    bob.join();
    EXPECT_EQ(named(), "");
    EXPECT_EQ(environ, list);
    EXPECT_EQ(std::find(environ, environ + 10'000, nullptr) - environ, length);
}

} // namespace
} // namespace mox::test
