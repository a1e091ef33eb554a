#include "platform/switch/interop_mode.h"

#include <gtest/gtest.h>

#include "tarix/standin/control.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/em.h"
#include "tarix/switch.h"

namespace mox {
namespace {

constexpr Wwn durvelWwn = {0x10, 0, 0x0e, 0x0d, 0x0a, 1, 2, 3};

class InteropModeTest : public testing::Test {
protected:
    InteropModeTest()
    {
        tarix::reset();
        current().enabled = false;
    }

    static tarix::LogicalSwitch& current() { return *tarix::currentSwitch(); }
    static SwitchRecord& record() { return tarix::model().records.switches[0]; }
    static int32_t stored(const char* key) { return std::get<int32_t>(current().config.at(key)); }

    static std::string returnToNative()
    {
        std::string text;
        const int32_t result = mox_setInteropMode(0, text, 0);
        EXPECT_EQ(result, text.empty() ? 0 : -1);
        return text;
    }
};

TEST_F(InteropModeTest, ReturnsToNativeMode)
{
    current().config["switch.drvlFabricMode"] = 1;
    current().config["switch.drvlSafeZone"] = 1;
    current().config["switch.domain_id_offset"] = 64;
    auto& zoning = current().part<tarix::Zoning>();
    zoning.defined["z"] = {"zone", {"1,1"}};
    zoning.effectiveConfiguration = "c";
    const Wwn factory = current().wwn;
    em_SetSwitchWWN(durvelWwn.data());

    EXPECT_EQ(returnToNative(), "");
    EXPECT_TRUE(zoning.defined.empty());
    EXPECT_EQ(zoning.effectiveConfiguration, "");
    EXPECT_TRUE(zoning.defaultNoAccess);
    EXPECT_EQ(current().wwn, factory);
    EXPECT_EQ(stored("switch.drvlFabricMode"), 0);
    EXPECT_EQ(stored("switch.drvlSafeZone"), 0);
    EXPECT_EQ(stored("switch.domain_id_offset"), 96);
    EXPECT_EQ(record().fabric.flags, uint32_t(FabricParameters::PORT_ID_FORMAT_1));
    EXPECT_EQ(tarix::journal(tarix::Event::Run), std::vector<std::string>{"configcommit -i 0"});
    EXPECT_EQ(returnToNative(), "Same Mode!;");
}

TEST_F(InteropModeTest, AnyLogicalSwitchGetsTheWwnOfItsFactoryBack)
{
    tarix::reset(tarix::Preset::Chassis);
    setMySwitch(2);
    current().enabled = false;
    current().config["switch.drvlFabricMode"] = 1;
    const Wwn factory = current().wwn;
    em_SetSwitchWWN(durvelWwn.data());
    EXPECT_EQ(returnToNative(), "");
    EXPECT_EQ(current().wwn, factory);
}

TEST_F(InteropModeTest, RefusesOtherModes)
{
    for (const int32_t mode : {1, 2, 3}) {
        std::string text = "before;";
        EXPECT_EQ(mox_setInteropMode(mode, text, 96), -1);
        EXPECT_EQ(text, "before;Interop Mode not supported;");
    }
    EXPECT_TRUE(tarix::journal(tarix::Event::Committed).empty());
}

TEST_F(InteropModeTest, SaysWhyItCannotChange)
{
    current().config["switch.interopMode"] = 1;
    struct Case {
        const char* function;
        int code;
        const char* text;
    };
    const Case cases[] = {
        {"tarix_init", 7, "InteropMode: tarixInit failed with 7.;"},
        {"fswitchStateGet", 1, "Please disable switch before changing the interop mode.;"},
        {"fgetMyDomain", -1, "InteropMode: Failed to get domain.;"},
        {"ls_mgr_get_bs", 0, "Switch interopmode not supported on Base Switch.;"},
        {"msGetPLStatus", 1,
         "MS Platform Service is enabled, please disable.\nSwitch interopmode not supported if MS "
         "Platform Service is enabled\n"},
        {"cfgClear", -1, "InteropMode: Failed to clear zone configuration;Operation not supported in AD255\n.;"},
        {"cfgSave", -1, "InteropMode: Failed to save zone configuration;.;"},
        {"fspfClearDb", -1, "InteropMode: Failed to clear FSPF database.;"},
        {"zoneSetDefZoneMode", 1, "InteropMode: Failed to clear defzone mode;.;"},
        {"cfgDisable", -1, "InteropMode: Failed to disable zone configuration;.;"},
        {"configSet", -1, "InteropMode: Failed to store the mode.;"},
    };
    for (const auto& one : cases) {
        tarix::fail(one.function, one.code);
        EXPECT_EQ(returnToNative(), one.text);
    }
    EXPECT_EQ(configValidateInteropMode({2, 0}).code, -2);
}

TEST_F(InteropModeTest, DependsOnTheLogicalSwitch)
{
    tarix::reset(tarix::Preset::Chassis);
    const std::pair<int, const char*> answers[] = {
        {0, ""},
        {1, "Interopmode not supported when LF enabled.;"},
        {3, "Switch interopmode not supported on Base Switch.;"},
    };
    for (const auto& [logicalSwitch, text] : answers) {
        setMySwitch(logicalSwitch);
        current().enabled = false;
        current().config["switch.interopMode"] = 1;
        EXPECT_EQ(returnToNative(), text);
    }
    EXPECT_EQ(tarix::journal(tarix::Event::Run), std::vector<std::string>{"configcommit -i 0"});
}

TEST_F(InteropModeTest, TakesTheDomainOfTheMode)
{
    struct Case {
        InteropMode mode;
        int32_t domain;
        int32_t expected;
    };
    const Case cases[] = {
        {{1, 0}, 5, 101},      {{1, 0}, 110, 110},   {{1, 0}, 32, 97},        {{0, 1, 96}, 101, 5},
        {{0, 1, 64}, 101, 69}, {{1, 1, 32}, 64, 33}, {{1, 1, 255}, 200, 200}, {{1, 1, 255}, 240, 1},
    };
    for (const auto& [mode, domain, expected] : cases) {
        record().domain = domain;
        EXPECT_EQ(configSetInteropMode(mode).code, 0);
        EXPECT_EQ(record().domain, expected);
        EXPECT_EQ(record().interop.domainOffset, mode.domainOffset);
        EXPECT_EQ(stored("zoning.standardMode"), mode.openFabric && !mode.durvelFabric);
    }
    EXPECT_EQ(configSetInteropMode({0, 1, 255}).code, -22);
    EXPECT_EQ(configSetInteropMode({0, 1, 33}).code, -23);
    EXPECT_EQ(configSetInteropMode({1, 1, 224}).code, -23);
}

TEST_F(InteropModeTest, KnowsDurvelSwitches)
{
    EXPECT_TRUE(interop_wwn_has_durvel_oui(durvelWwn));
    EXPECT_TRUE(interop_wwn_has_durvel_oui({0x50, 0xe0, 0xd0, 0xa7}));
    EXPECT_FALSE(interop_wwn_has_durvel_oui({0x30, 0, 0x0e, 0x0d, 0x0a}));
    EXPECT_FALSE(interop_wwn_has_durvel_oui(current().wwn));
}

} // namespace
} // namespace mox
