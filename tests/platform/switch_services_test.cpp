// Tests helpers that change the switch or answer for its services.
#include <gtest/gtest.h>

#include <utility>

#include "platform/switch/configuration.h"
#include "platform/switch/remote_support.h"
#include "platform/switch/switch_names.h"
#include "platform/switch/trap_filter.h"
#include "platform/system/child.h"
#include "platform/system/files.h"
#include "platform/system/uptime.h"
#include "platform/text/arguments.h"
#include "tarix/standin/control.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/port.h"
#include "tests/fixture.h"

namespace mox {
namespace {

using tarix::Event;
using Texts = std::vector<std::string>;

// A new fixture is built for each test, so the reset in the constructor runs before every test
// body, and a test may change the switch without restoring it.
class SwitchServicesTest : public testing::Test {
protected:
    explicit SwitchServicesTest(tarix::Preset preset = tarix::Preset::FixedPort) { tarix::reset(preset); }

    // Dereferences the pointer unchecked, so it needs a preset that leaves a current switch. It
    // looks the switch up anew at each call instead of keeping a reference.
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
    // Giving the switch the name it already has is no duplicate and succeeds.
    EXPECT_FALSE(holdsError(MOX_SetSwitchName("edge7")));
    // The longest accepted name has 31 characters. The refused one of 32 must leave the 31 letters
    // in place.
    EXPECT_FALSE(holdsError(MOX_SetSwitchName(std::string(31, 'a'))));
    EXPECT_TRUE(holdsError(MOX_SetSwitchName(std::string(32, 'b'))));
    EXPECT_EQ(current().name, std::string(31, 'a'));

    const auto nameless = MOX_SetSwitchName("");
    EXPECT_EQ(nameless.platform.rc, -1);
    EXPECT_STREQ(nameless.platform.desc, "Cannot set switch name- new name is invalid.");
    // A name that belongs to a port is refused with a code of its own, and the description joins
    // two messages, each closed by a semicolon.
    const auto asPort = MOX_SetSwitchName("port5");
    EXPECT_EQ(asPort.platform.rc, -134);
    EXPECT_STREQ(asPort.platform.desc, "Port 5 is named port5;Cannot set switch name- new name is invalid or is a "
                                       "duplicate of a portname.;");
    // The code of the failing service, -7, is handed through as rc instead of being replaced by a
    // general one.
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

TEST_F(SwitchServicesTest, AHungCommitEnds)
{
    tarix::installCommand("/tarix/cliexec/configcommit", "sleep 20");
    // The command would sleep for 20 seconds, so the limit of 100 milliseconds ends the wait. The
    // limit is a global that outlives the fixture, hence the old value is kept and put back.
    // EXPECT_FALSE does not leave the test on failure, so the restoring line is reached.
    const auto usual = std::exchange(usualTimeLimit, std::chrono::milliseconds(100));
    EXPECT_FALSE(commitConfigAndApply());
    usualTimeLimit = usual;
}

TEST_F(SwitchServicesTest, RemoteSupportSettingsAreStoredAndCommitted)
{
    EXPECT_EQ(getReportInterval(), 15);
    EXPECT_EQ(setReportInterval(30), 0);
    EXPECT_EQ(getReportInterval(), 30);
    EXPECT_EQ(setDeviceKey("k-1"), 0);
    const MOX_SupportServer server{8443, "192.0.2.7", "M-12", "SN5"};
    EXPECT_EQ(setscgconfig(&server), 0);
    // Being a reference, this shows later commits too. std::get throws if a setting was stored
    // with another type, so the checks also fix the key as text and the port as a 32-bit number.
    const auto& committed = tarix::currentSwitch()->committedConfig;
    EXPECT_EQ(std::get<std::string>(committed.at("mox.rmsv.devicekey")), "k-1");
    EXPECT_EQ(std::get<int32_t>(committed.at("mox.rmsv.serverport")), 8443);
    EXPECT_EQ(configText("mox.rmsv.serverip") + configText("mox.rmsv.model") + configText("mox.rmsv.serial"),
              "192.0.2.7M-12SN5");
    // Interval, key and server make three commits: the four values of the server share one.
    EXPECT_EQ(tarix::journal(tarix::Event::Committed).size(), 3u);

    testing::internal::CaptureStdout();
    // The address is the first of the server's values to be set. Its failure ends the call before
    // any commit, so the count stays at 3.
    tarix::fail("configSet", -1);
    EXPECT_EQ(setscgconfig(&server), -1);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "ConfigSet failed for mox.rmsv.serverip\n");
    EXPECT_EQ(tarix::journal(tarix::Event::Committed).size(), 3u);
    tarix::fail("configUpdate", -1);
    EXPECT_EQ(setReportInterval(5), -1);
}

TEST_F(SwitchServicesTest, TellsTheUptime)
{
    const int64_t uptime = getsysUptime(SINCE_START);
    EXPECT_GT(uptime, 0);
    // Without a usable date file there is no base to count from, which gives -1.
    EXPECT_EQ(getsysUptime(SINCE_BASE), -1);
    // The first number in the file is the uptime at the base. With uptime - 100 stored there, the
    // answer is about 100; the tolerance covers the seconds that pass meanwhile.
    ASSERT_TRUE(writeFile("/etc/tarix/datefile0", std::to_string(uptime - 100) + ".0 1.0"));
    EXPECT_NEAR(getsysUptime(SINCE_BASE), 100, 30);
    ASSERT_TRUE(writeFile("/etc/tarix/datefile0", "5.0"));
    EXPECT_EQ(getsysUptime(SINCE_BASE), -1);
}

TEST(TrapFilter, KeepsPairs)
{
    char field[56] = "0,0;";
    // Works on the one shared field, so each expectation below builds on the field the previous
    // call left.
    const auto change = [&](int32_t entry, TrapFilterChange how, int32_t version) {
        EXPECT_EQ(MOXsnmpTrapFilterFlag(entry, field, sizeof field, how, version), 0);
        return std::string(field);
    };
    // The pair 0,0 marks an empty field: the first added pair replaces it, and removing the last
    // pair brings it back.
    EXPECT_EQ(change(11, TRAP_FILTER_ADD, 3), "11,3;");
    EXPECT_EQ(change(1, TRAP_FILTER_ADD, 3), "11,3;1,3;");
    EXPECT_EQ(change(1, TRAP_FILTER_ADD, 3), "11,3;1,3;");
    // A pair matches only if entry and version both agree. Removing 1 with version 1 leaves 1,3
    // alone and still succeeds.
    EXPECT_EQ(change(1, TRAP_FILTER_REMOVE, 1), "11,3;1,3;");
    EXPECT_EQ(change(11, TRAP_FILTER_REMOVE, 3), "1,3;");
    EXPECT_EQ(change(1, TRAP_FILTER_REMOVE, 3), "0,0;");

    // Entries 1 to 9 take 4 characters each and 10 to 12 take 5, which makes 51. A thirteenth
    // would make 56 and leave no byte for the terminating zero, so results are not checked here.
    for (int32_t entry = 1; entry <= 13; ++entry)
        MOXsnmpTrapFilterFlag(entry, field, sizeof field, TRAP_FILTER_ADD, 1);
    const std::string full = field;
    EXPECT_EQ(MOXsnmpTrapFilterFlag(99, field, sizeof field, TRAP_FILTER_ADD, 1), -1);
    EXPECT_EQ(field, full);
    // The pair 1,1 is in the field already and needs no more room, so it is the size of 55 that is
    // refused.
    EXPECT_EQ(MOXsnmpTrapFilterFlag(1, field, 55, TRAP_FILTER_ADD, 1), -1);
    EXPECT_EQ(MOXsnmpTrapFilterFlag(1, nullptr, 56, TRAP_FILTER_ADD, 1), -1);
}

TEST(Arguments, AreTakenApart)
{
    EXPECT_EQ(break_args("one, two  three", 5), (Texts{"one", "two", "three"}));
    // The second argument limits the number of words, and those beyond it are dropped.
    EXPECT_EQ(break_args("one two three", 2), (Texts{"one", "two"}));
    EXPECT_TRUE(break_args(" ,", 5).empty());
}

} // namespace
} // namespace mox
