/*
 * Checks the firmware versions kept for each slot, and the test of high availability that comes
 * before a restart. The version tests set up the model, let mox_switchVersionInitialize read it,
 * and then query single slots. Changing the model after that call tells a kept version from one
 * that was asked for anew. The restart test works on the status flags and the set of locks
 * instead.
 */
#include <gtest/gtest.h>

#include <mox/records.h>

#include "tarix/standin/control.h"
#include "tarix/fup.h"
#include "tarix/standin/model.h"
#include "tarix/standin/operations/progress.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/scn.h"

namespace {

std::string versionOf(int32_t slot)
{
    FupRecord record{};
    EXPECT_EQ(mox_switchVersionGet(slot, &record, nullptr), 0);
    return record.applications[0].primaryVersion;
}

TEST(SwitchVersion, SlotsOfAFixedPortSwitchAndOfAChassis)
{
    FupRecord record{};
    // The first byte starts as 1 so that the last check can show the buffer is zeroed even though
    // the call fails for want of a record.
    uint8_t cleared[36] = {1};
    tarix::reset();
    tarix::model().chassis.slots = 1;
    tarix::model().part<tarix::Firmware>().bySlot[0] = "v1";
    EXPECT_EQ(mox_switchVersionInitialize(), 0);
    // On a fixed-port switch, slots 0 and 1 both name the only unit.
    EXPECT_EQ(versionOf(0) + versionOf(1), "v1v1");
    EXPECT_EQ(mox_switchVersionGet(2, &record, nullptr), -1);

    tarix::reset(tarix::Preset::Chassis);
    const int slots = tarix::model().chassis.slots;
    // The one failure hits the first slot read. Initializing succeeds all the same, and slot 1
    // keeps -7 as its own status while the last slot stays readable.
    tarix::fail("fup_retrieve", -7);
    EXPECT_EQ(mox_switchVersionInitialize(), 0);
    EXPECT_EQ(mox_switchVersionGet(1, &record, nullptr), -7);
    EXPECT_EQ(mox_switchVersionGet(slots, &record, nullptr), 0);
    EXPECT_EQ(mox_switchVersionGet(slots + 1, &record, nullptr), -1);
    EXPECT_EQ(mox_switchVersionGet(0, &record, nullptr), -2);
    EXPECT_EQ(mox_switchVersionGet(1, nullptr, cleared), -1);
    EXPECT_EQ(cleared[0], 0);
}

TEST(SwitchVersion, ChangesAreAskedForAnew)
{
    tarix::reset(tarix::Preset::Chassis);
    tarix::model().part<tarix::Inventory>().units[{1, 3}].type = EM_AP_BLADE;
    tarix::model().part<tarix::Inventory>().units[{1, 4}] = {};
    EXPECT_EQ(mox_switchVersionInitialize(), 0);
    for (int slot = 1; slot <= 4; ++slot)
        tarix::model().part<tarix::Firmware>().bySlot[slot] = "new";

    const struct {
        StateChange change;
        int32_t status;
        bool isAsked;
    } blades[] = {
        {{0, 16, 3, 0}, 0, false},  // reason 0: its firmware has not changed
        {{0, 16, 4, 39}, 0, false}, // a blade without firmware of its own
        {{0, 16, 99, 39}, -1, false},
        {{0, 16, 3, 39}, 0, true},
    };
    // The row that does refresh slot 3 has to come last, since the slot shows the new version from
    // then on.
    for (const auto& [change, status, isAsked] : blades) {
        EXPECT_EQ(mox_switchVercionSCNSet(&change), status);
        EXPECT_EQ(versionOf(3) == "new", isAsked);
    }
    EXPECT_NE(versionOf(2), "new");

    // Both changes differ only in the last field: 3 leaves the kept versions alone, while 10 has
    // them read again, which slot 2 shows.
    const StateChange other{0, 4096, 0, 3};
    const StateChange failover{0, 4096, 0, 10};
    EXPECT_EQ(mox_HAscnHandleForVersion(&other), 0);
    EXPECT_NE(versionOf(2), "new");
    EXPECT_EQ(mox_HAscnHandleForVersion(&failover), 0);
    EXPECT_EQ(versionOf(2), "new");
}

TEST(SwitchVersion, RestartsWaitForTheStandbyAndTheLock)
{
    tarix::reset(tarix::Preset::Chassis);
    tarix::model().part<tarix::HighAvailability>().status =
        HAM_ENABLED | HAM_REDUNDANT | HAM_HEARTBEAT; // the standby processor is not up to date
    EXPECT_EQ(checkHAtoRestart(1001), 0);
    tarix::model().part<tarix::HighAvailability>().status |= HAM_SYNCHRONIZED;
    EXPECT_EQ(checkHAtoRestart(1001), 1);
    // The check for 1001 leaves no lock behind, whereas the one for 7 keeps its lock and so blocks
    // a second restart.
    EXPECT_TRUE(tarix::model().part<tarix::HighAvailability>().locks.empty());
    EXPECT_EQ(checkHAtoRestart(7), 1);
    EXPECT_EQ(checkHAtoRestart(7), 0); // the lock of the first restart is still held
    // A lock that was there before the call makes the check fail and must survive it.
    tarix::model().part<tarix::HighAvailability>().locks.insert(1001);
    EXPECT_EQ(checkHAtoRestart(1001), 0);
    EXPECT_TRUE(tarix::model().part<tarix::HighAvailability>().locks.contains(1001));
}

} // namespace
