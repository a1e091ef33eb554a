// Tests WWNs, features and Admin Domains.
#include <cstring>

#include "platform/guards.h"
#include "platform/switch/admin_domains.h"
#include "platform/switch/features.h"
#include "platform/switch/wwn.h"
#include "platform/system/files.h"
#include "tarix/geps.h"
#include "tarix/switch.h"
#include "tests/fixture.h"
#include "tarix/standin/identity/accounts.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/logging/trace_dumps.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/standin/chassis/inventory.h"

namespace mox::test {
namespace {

class SwitchHelpersTest : public SwitchTest {};
class ChassisHelpersTest : public ChassisTest {};

// ---- WWNs

TEST_F(SwitchHelpersTest, AnIncompleteTextIsNoWwn)
{
    const std::string text = "20:00:00:11:22:33:44:55";
    Wwn wwn;
    EXPECT_EQ(mox_string_to_wwn(text.c_str(), wwn.data()), 0);
    EXPECT_EQ(wwnText(wwn.data()), text);
    EXPECT_EQ(mox_string_to_wwn(text.substr(0, 22).c_str(), wwn.data()), 22);
    EXPECT_EQ(wwn, Wwn{});
    for (const char* wrong : {"", "20:00:00:11:22:33:44:5x"}) {
        EXPECT_NE(mox_string_to_wwn(wrong, wwn.data()), 0) << wrong;
        EXPECT_TRUE(mox_isWWNZero(wwn.data()));
    }
    EXPECT_EQ(mox_string_to_wwn(nullptr, wwn.data()), 0);
    EXPECT_TRUE(mox_isWWNZero(nullptr));
}

TEST_F(ChassisHelpersTest, RequestsForTheCurrentSwitchAreLocal)
{
    EXPECT_TRUE(mox_isWWNLocal(wwn));
    EXPECT_FALSE(mox_isWWNLocal(otherWwn));
    EXPECT_FALSE(mox_isWWNLocal(nullptr));
    {
        const LogicalSwitchGuard guard(1);
        EXPECT_EQ(getMySwitch(), 1);
        EXPECT_FALSE(mox_isWWNLocal(wwn));
    }
    EXPECT_THROW(const LogicalSwitchGuard missing(99), Failure);
    tarix::fail("configInit", -1);
    EXPECT_THROW(const LogicalSwitchGuard withoutItsConfiguration(1), Failure);
    EXPECT_EQ(getMySwitch(), 0);
}

TEST_F(SwitchHelpersTest, TheListHoldsTheSwitchesThatAreThere)
{
    const auto& fabric = tarix::model().switches.at(0).part<tarix::Fabric>();
    const std::vector<Wwn> whole = {tarix::model().switches.at(0).wwn, fabric.switches.at(2).wwn,
                                    fabric.switches.at(3).wwn};
    EXPECT_EQ(mox_GetSwitchList(), whole);
    tarix::fail("ffabGetWwn", -1); // the first switch has left meanwhile
    EXPECT_EQ(mox_GetSwitchList(), std::vector<Wwn>(whole.begin() + 1, whole.end()));

    // A disabled switch has no domains and is alone in the fabric.
    tarix::model().switches.at(0).enabled = false;
    const AdminDomainGuard guard(7);
    const auto alone = mox_GetSwitchList();
    ASSERT_EQ(alone.size(), 1u);
    EXPECT_EQ(alone[0][1], 7);
}

TEST_F(SwitchHelpersTest, ChassisWwnStandsAtItsOffset)
{
    tarix::model().switches.at(0).wwn = {0x10, 0, 0, 1, 0, 0, 0, 0x10};
    const struct {
        int status;
        uint32_t offset;
        uint8_t last;
    } cases[] = {{0, 5, 0x15}, {-10, 0, 0x10}, {-3, 0, 0}};
    for (const auto& [status, offset, last] : cases) {
        tarix::model().chassis.wwnOffset = offset;
        if (status != 0)
            tarix::fail("hil_get_wwn_alloc", status);
        Wwn chassis{};
        EXPECT_EQ(mox_GetChassisWWN(chassis.data()), status);
        EXPECT_EQ(chassis[7], last);
    }
}

// ---- Features

TEST_F(SwitchHelpersTest, AccessGatewayModeHidesAndShowsLeaves)
{
    const auto visible = [] {
        std::string masks;
        for (uint32_t mask = 0; mask < 4; ++mask)
            masks += mox_rest_is_platform_supported(mask) ? '1' : '0';
        return masks;
    };
    {
        const SteadyMode walk;
        EXPECT_EQ(visible(), "1100");
        ASSERT_TRUE(writeFile("/etc/tarix/ag_platform.0", ""));
        EXPECT_EQ(visible(), "1100");
    }
    EXPECT_EQ(visible(), "1010");
    tarix::model().chassis.boardModel = 157;
    EXPECT_EQ(getSwitchOperationMode(), ACCESS_GATEWAY | BOARD_157);
    partInit_vyx_utils();
    tarix::fail("em_IsTelcoModel", -1);
    EXPECT_EQ(getSwitchOperationMode(), -1);
}

TEST_F(SwitchHelpersTest, RoutingBladesDependOnTheChassis)
{
    const struct {
        int model, blade;
        bool canRoute;
    } cases[] = {{42, 37, false}, {42, 75, true}, {166, 37, true}, {166, 38, false}, {143, 75, false}};
    for (const auto& [model, blade, canRoute] : cases) {
        tarix::model().chassis.model = model;
        EXPECT_EQ(isBladeFCRCapable(blade), canRoute) << model << ' ' << blade;
    }
    EXPECT_EQ(mox_switch_check_valid_slot(0), 0);
    EXPECT_EQ(mox_switch_check_valid_slot(2), -2);
}

TEST_F(ChassisHelpersTest, OnlySlotsWithABladeAreValid)
{
    EXPECT_EQ(mox_switch_check_valid_slot(1), 0);
    EXPECT_EQ(mox_switch_check_valid_slot(12), -3);
    EXPECT_EQ(mox_switch_check_valid_slot(13), -2);
    tarix::fail("sysCfgGetNumOfSlots", -1);
    EXPECT_EQ(mox_switch_check_valid_slot(1), -1);
    tarix::fail("sysModInit_v1", -1);
    EXPECT_EQ(mox_switch_check_valid_slot(12), 0); // not known, and so not refused
}

TEST_F(ChassisHelpersTest, TellsTheStatesOfServices)
{
    EXPECT_FALSE(mox_getFwdlType());
    tarix::model().part<tarix::HighAvailability>().processors[0].status.flags = 0x82;
    EXPECT_TRUE(mox_getFwdlType());

    EXPECT_EQ(mox_tqGetDaemonState(), 0);
    tarix::fail("tqGetStatus", 3);
    EXPECT_EQ(mox_tqGetDaemonState(), -4);
    tarix::fail("tqIsSupportedPlatform", -9);
    EXPECT_EQ(mox_tqGetDaemonState(), -9);
}

// ---- Admin Domains

TEST_F(SwitchHelpersTest, TheRequestChoosesItsAdminDomain)
{
    auto& fabric = tarix::model().switches.at(0).part<tarix::Fabric>();
    fabric.effectiveDomains = {{1, {"red"}}, {3, {"blue"}}};

    const AdminDomainGuard guard(3);
    std::string name;
    EXPECT_EQ(getADName(getMyADId(), name), 0);
    EXPECT_EQ(name, "blue");
    EXPECT_TRUE(isTrueADEnvironment());
    EXPECT_EQ(geps_ad_code(), 3);
    tarix::model().part<tarix::Accounts>().secureFabric = true;
    EXPECT_FALSE(isTrueADEnvironment());
}

TEST_F(SwitchHelpersTest, ASwitchThatCannotBeReachedMayBeCapableOfAll)
{
    EXPECT_EQ(MOX_GetRemoteCapability(2, 0), -1); // returns all bits
    auto& other = tarix::model().switches.at(0).part<tarix::Fabric>().switches.at(2);
    other.capabilities.clear();
    EXPECT_EQ(MOX_GetRemoteCapability(2, 0), 0);
    other.reachable = false;
    EXPECT_EQ(MOX_GetRemoteCapability(2, 0), -1);
}

} // namespace
} // namespace mox::test
