// Commands that users run, and their rights.
#include <gtest/gtest.h>
#include <sys/time.h>

#include <cstdio>

#include <mox/instance.h>

#include "tarix/rbac.h"
#include "tarix/security.h"
#include "tarix/standin/control.h"

using namespace tarix;

namespace {

// Runs the switch's commands through a shell, as users do, and checks that those that only look
// leave the settings and the clock alone; then it asks verifyRbac_mox() directly, whose 0 means
// allowed. outputOf() puts the switch's folder before the command and returns the first line of
// its output, at most 199 characters, or "" if there is none.
std::string outputOf(const std::string& line)
{
    FILE* output = popen((path("/tarix/") + line).c_str(), "r");
    char text[200] = "";
    fgets(text, sizeof text, output);
    pclose(output);
    return text;
}

TEST(Commands, ThoseThatOnlyLookChangeNothing)
{
    reset(Preset::Chassis);
    // Sets a value first, so that --show at the end has something it could spoil.
    outputOf("link_bin/seccryptocfg --apply -group Compliance -attr FIPSInside -value yes");
    EXPECT_EQ(secFipsGet("fips.inside"), 2);
    outputOf("cliexec/date 0909014601");

    // The clock was set to 01:46 and runs on, so the last digit of the minute is left open.
    for (const char* command : {"cliexec/date", "link_bin/date"})
        EXPECT_TRUE(outputOf(command).starts_with("Sun Sep  9 01:4")) << command;
    timeval now{};
    gettimeofday(&now, nullptr);
    // The test's own process has to see the changed clock too. The bound lies in 2004, well after
    // the date set and well before the real one.
    EXPECT_LT(now.tv_sec, 1'100'000'000);
    outputOf("link_bin/seccryptocfg --show");
    EXPECT_EQ(secFipsGet("fips.inside"), 2);
}

TEST(Rbac, AUserOfTheChassisAloneUsesItsClasses)
{
    reset(Preset::Chassis);
    constexpr int get = 0, set = 1, none = -1, unset = 0, admin = 2, observer = 3, chassis = 255;
    const MOX_ClassId ofChassis{-1, "Zorvant_Chassis", ""}, ofSwitch{-1, "Zorvant_Switch", ""};
    // Neither role replaces the other: an observer of the switch without a role in the chassis may
    // not change the chassis, and an admin of the chassis alone may not read a class of the
    // switch.
    const struct {
        const MOX_ClassId& id;
        int opcode, userRole, chassisRole;
        bool allowed;
    } cases[] = {
        {ofChassis, set, none, admin, true},      {ofChassis, get, none, observer, true},
        {ofChassis, set, none, observer, false},  {ofChassis, get, none, unset, false},
        {ofChassis, set, observer, unset, false}, {ofSwitch, get, none, admin, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(verifyRbac_mox(&c.id, c.opcode, c.userRole, c.chassisRole, chassis, nullptr) == 0, c.allowed)
            << c.id.name << ' ' << c.opcode << ' ' << c.userRole << ' ' << c.chassisRole;

    constexpr int call = 13, fabric = 128;
    const MOX_ClassId ofMethod{-1, "Zorvant_DashboardParams", ""};
    EXPECT_EQ(verifyRbac_mox(&ofMethod, call, observer, none, fabric, "dashboardparams"), 0) << "it only looks";
}

} // namespace
