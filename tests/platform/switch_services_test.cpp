// Tests helpers that change the switch or answer for its services.
#include <gtest/gtest.h>

#include <unistd.h>

#include <thread>
#include <utility>

#include "platform/switch/switch_names.h"
#include "platform/switch/trap_filter.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "platform/system/files.h"
#include "platform/system/uptime.h"
#include "platform/text/arguments.h"
#include "tarix/standin/control.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/port.h"
#include "tarix/switch.h"
#include "tests/fixture.h"
#include "tarix/geps.h"
#include "platform/switch/configuration.h"

namespace mox {
namespace {

using tarix::Event;
using Texts = std::vector<std::string>;

class SwitchServicesTest : public testing::Test {
protected:
    explicit SwitchServicesTest(tarix::Preset preset = tarix::Preset::FixedPort) { tarix::reset(preset); }

    static tarix::LogicalSwitch& current() { return *tarix::currentSwitch(); }
};

class ChassisServicesTest : public SwitchServicesTest {
protected:
    ChassisServicesTest() : SwitchServicesTest(tarix::Preset::Chassis) {}
};

TEST_F(SwitchServicesTest, NamesTheSwitch)
{
    EXPECT_FALSE(holdsError(MOX_SetSwitchName("edge7")));
    EXPECT_EQ(current().name, "edge7");
    EXPECT_FALSE(holdsError(MOX_SetSwitchName("edge7")));
    EXPECT_FALSE(holdsError(MOX_SetSwitchName(std::string(31, 'a'))));
    EXPECT_TRUE(holdsError(MOX_SetSwitchName(std::string(32, 'b'))));
    EXPECT_EQ(current().name, std::string(31, 'a'));

    const auto nameless = MOX_SetSwitchName("");
    EXPECT_EQ(nameless.platform.rc, -1);
    EXPECT_STREQ(nameless.platform.desc, "Cannot set switch name- new name is invalid.");
    const auto asPort = MOX_SetSwitchName("port5");
    EXPECT_EQ(asPort.platform.rc, -134);
    EXPECT_STREQ(asPort.platform.desc, "Port 5 is named port5;Cannot set switch name- new name is invalid or is a "
                                       "duplicate of a portname.;");
    tarix::fail("ipAdmSwitchNameSet", -7);
    const auto refused = MOX_SetSwitchName("other");
    EXPECT_EQ(refused.platform.rc, -7);
    EXPECT_STREQ(refused.platform.desc, "Cannot set switch name-new name is invalid.");
}

TEST_F(ChassisServicesTest, KnowsTheOtherLogicalSwitches)
{
    const auto taken = MOX_SetSwitchName("production");
    EXPECT_EQ(taken.platform.rc, 33);
    EXPECT_STREQ(taken.platform.desc,
                 "Cannot set switch name- production already exists for the Logical switch with FID:10;");
}

TEST_F(SwitchServicesTest, ChangesTheUserOfOneThread)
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

TEST_F(SwitchServicesTest, TellsWhoCalls)
{
    MOX_Session session{};
    tarix::environment().applicationName = "KovrinMP 3";
    EXPECT_EQ(mox_get_extension_app_name(&session), KOVRIN_MP);
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(mox_get_extension_app_name(&session), REST_APPLICATION);
}

TEST_F(SwitchServicesTest, TheCallerIsExportedToTheOwnThreadAndItsCommandsAlone)
{
    const auto shown = [](const ChildOptions& options = {}) {
        return runChild({"sh", "-c", "echo $LOGIN_ID $ROLE_ID $CURRENT_VF ${VFROLEMAP%%:*}"}, options).output;
    };
    setenv("VFROLEMAP", "host", 1);
    const std::vector<char*> before(environ, std::find(environ, environ + 10'000, nullptr) + 1);
    MOX_Session admin{}, unknown{};
    std::fill(std::begin(admin.roleTable), std::end(admin.roleTable), test::role::admin);
    gset_name("ada");
    gset_role("user");
    {
        const CallerEnvironment outer(admin);
        EXPECT_TRUE(std::equal(before.begin(), before.end(), environ));
        EXPECT_STREQ(geps_getenv("CURRENT_VF"), "128");
        std::thread([] { EXPECT_EQ(geps_getenv("CURRENT_VF"), nullptr); }).join();
        {
            const CallerEnvironment inner(unknown);
            EXPECT_EQ(shown(), "ada user 128\n");
        }
        EXPECT_EQ(shown(), "ada admin 128 2\n");
        EXPECT_EQ(shown({.environment = {"CURRENT_VF=255", "VFROLEMAP"}}), "ada admin 255\n");
    }
    gset_name("bob");
    EXPECT_EQ(shown(), "bob user host\n");
    unsetenv("VFROLEMAP");
}

TEST_F(SwitchServicesTest, AHungCommitEnds)
{
    tarix::installCommand("/tarix/cliexec/configcommit", "sleep 20");
    const auto usual = std::exchange(usualTimeLimit, std::chrono::milliseconds(100));
    EXPECT_FALSE(commitConfigAndApply());
    usualTimeLimit = usual;
}

TEST_F(SwitchServicesTest, TellsTheUptime)
{
    const int64_t uptime = getsysUptime(SINCE_START);
    EXPECT_GT(uptime, 0);
    EXPECT_EQ(getsysUptime(SINCE_BASE), -1);
    ASSERT_TRUE(writeFile("/etc/tarix/datefile0", std::to_string(uptime - 100) + ".0 1.0"));
    EXPECT_NEAR(getsysUptime(SINCE_BASE), 100, 30);
    ASSERT_TRUE(writeFile("/etc/tarix/datefile0", "5.0"));
    EXPECT_EQ(getsysUptime(SINCE_BASE), -1);
}

TEST(TrapFilter, KeepsPairs)
{
    char field[56] = "0,0;";
    const auto change = [&](int32_t entry, TrapFilterChange how, int32_t version) {
        EXPECT_EQ(MOXsnmpTrapFilterFlag(entry, field, sizeof field, how, version), 0);
        return std::string(field);
    };
    EXPECT_EQ(change(11, TRAP_FILTER_ADD, 3), "11,3;");
    EXPECT_EQ(change(1, TRAP_FILTER_ADD, 3), "11,3;1,3;");
    EXPECT_EQ(change(1, TRAP_FILTER_ADD, 3), "11,3;1,3;");
    EXPECT_EQ(change(1, TRAP_FILTER_REMOVE, 1), "11,3;1,3;");
    EXPECT_EQ(change(11, TRAP_FILTER_REMOVE, 3), "1,3;");
    EXPECT_EQ(change(1, TRAP_FILTER_REMOVE, 3), "0,0;");

    for (int32_t entry = 1; entry <= 13; ++entry)
        MOXsnmpTrapFilterFlag(entry, field, sizeof field, TRAP_FILTER_ADD, 1);
    const std::string full = field;
    EXPECT_EQ(MOXsnmpTrapFilterFlag(99, field, sizeof field, TRAP_FILTER_ADD, 1), -1);
    EXPECT_EQ(field, full);
    EXPECT_EQ(MOXsnmpTrapFilterFlag(1, field, 55, TRAP_FILTER_ADD, 1), -1);
    EXPECT_EQ(MOXsnmpTrapFilterFlag(1, nullptr, 56, TRAP_FILTER_ADD, 1), -1);
}

TEST(Arguments, AreTakenApart)
{
    EXPECT_EQ(break_args("one, two  three", 5), (Texts{"one", "two", "three"}));
    EXPECT_EQ(break_args("one two three", 2), (Texts{"one", "two"}));
    EXPECT_TRUE(break_args(" ,", 5).empty());
}

} // namespace
} // namespace mox
