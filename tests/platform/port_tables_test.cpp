// Tests the tables of codes, speeds and texts.
#include <gtest/gtest.h>

#include <mox/agents.h>

#include "platform/ports/port_speeds.h"
#include "platform/switch/hardware.h"
#include "platform/text/extension_codes.h"
#include "tarix/standin/control.h"

namespace mox {
namespace {

TEST(PortSpeeds, ConvertBothWays)
{
    const std::pair<int32_t, int32_t> speeds[] = {{0, 0}, {200, 1}, {1500, 6}, {6000, 13}, {10000, 17}, {16000, 23}};
    for (const auto& [megabytes, code] : speeds) {
        EXPECT_EQ(mox_convertMBtoSpeed(megabytes), code);
        EXPECT_EQ(mox_convertSpeedtoMB(code), megabytes);
    }
    EXPECT_EQ(mox_convertMBtoSpeed(16500), -1);
    EXPECT_EQ(mox_convertSpeedtoMB(24), -1);
    EXPECT_EQ(mox_convertSpeedtoMB(-1), -1);
}

TEST(PortCapabilities, BecomeFeatures)
{
    struct Case {
        uint32_t words[3];
        uint32_t features;
    };
    const Case cases[] = {
        {{0, 0, 0}, 0x8},
        {{0, 1u << 24, 0}, 0x8},
        {{0x8, 1u << 24, 0}, 0x8},
        {{0x1040, 0x8000, 0}, 0x8},
        {{0xc1004000, 1u << 18 | 1u << 28, 0x200}, 0x10833},
        {{1u << 30, 0, 0x08000200}, 0x4000},
    };
    tarix::reset();
    mox_set_TQ_status(-1);
    for (const auto& one : cases)
        EXPECT_EQ(getPortCapSupported(one.words, 0), one.features);
    EXPECT_EQ(getPortCapSupported(nullptr, 0), 0u);

    mox_set_TQ_status(0);
    EXPECT_EQ(getPortCapSupported(cases[0].words, 0), 0x308u);
    EXPECT_EQ(getPortCapSupported(cases[0].words, 99), 0x8u);
    tarix::fail("tqGetPortCapability", -1);
    EXPECT_EQ(getPortCapSupported(cases[0].words, 0), 0x8u);
    mox_set_TQ_status(-1);
}

TEST(ExtensionEnums, TakeThirtyTwoForSuccess)
{
    EXPECT_EQ(mox_esm_get_set_error(32), 0);
    EXPECT_EQ(mox_esm_get_set_error(33), 33);
}

TEST(HardwareTexts, NameCodes)
{
    tarix::reset();
    EXPECT_STREQ(getPSFanstring(1, false), "non-portside exhaust");
    tarix::model().chassis.speed = 16;
    EXPECT_STREQ(getPSFanstring(1, false), "forward (non-portside exhaust)");
    EXPECT_STREQ(getPSFanstring(100, false), "AC");
    EXPECT_STREQ(getPSFanstring(3, false), "not available");
    EXPECT_EQ(getPSFanstring(3, true), nullptr);
    EXPECT_STREQ(getPortLedStateInString(10), "MEDIUM_YELLOW_GREEN");
    for (const uint32_t code : {0u, 11u})
        EXPECT_STREQ(getPortLedStateInString(code), "STEADY_BLACK");
}

} // namespace
} // namespace mox
