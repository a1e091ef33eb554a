// Tables of codes, speeds and texts.
#include <gtest/gtest.h>

#include <mox/agents.h>

#include "platform/ports/port_speeds.h"
#include "platform/switch/hardware.h"
#include "platform/text/extension_enums.h"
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
    EXPECT_EQ(portsupspeed(0b1011), "1,2,4,Gb/s");
    EXPECT_EQ(portsupspeed(0), "");
}

TEST(PortCapabilities, BecomeSpeedsAndFeatures)
{
    struct Case {
        uint32_t words[3];
        int32_t speed;
        uint32_t features;
    };
    const Case cases[] = {
        {{0, 0, 0}, -1, 0x8},
        {{0, 1u << 24, 0}, 40, 0x8},
        {{0x8, 1u << 24, 0}, 1, 0x8},
        {{0x1040, 0x8000, 0}, 16, 0x8},
        {{0xc1004000, 1u << 18 | 1u << 28, 0x200}, -1, 0x10833},
        {{1u << 30, 0, 0x08000200}, -1, 0x4000},
    };
    tarix::reset();
    mox_set_TQ_status(-1);
    for (const auto& one : cases) {
        EXPECT_EQ(getPortSpeedFromCap(one.words), one.speed);
        EXPECT_EQ(getPortCapSupported(one.words, 0), one.features);
    }
    EXPECT_EQ(getPortSpeedFromCap(nullptr), -1);
    EXPECT_EQ(getPortCapSupported(nullptr, 0), 0u);

    mox_set_TQ_status(0);
    EXPECT_EQ(getPortCapSupported(cases[0].words, 0), 0x308u);
    EXPECT_EQ(getPortCapSupported(cases[0].words, 99), 0x8u);
    tarix::fail("tqGetPortCapability", -1);
    EXPECT_EQ(getPortCapSupported(cases[0].words, 0), 0x8u);
    mox_set_TQ_status(-1);
}

TEST(PortCapabilities, TellMonitorsThatCount)
{
    constexpr int32_t counting[] = {0, 0, 0, 7, 1};
    constexpr int32_t without[][5] = {{0, 0, 0, 7, 0}, {0, 2, 0, 7, 1}, {0, 0, 0, 0, 1}};
    EXPECT_TRUE(isValidEE(counting));
    EXPECT_FALSE(isValidEE(nullptr));
    for (const auto& monitor : without)
        EXPECT_FALSE(isValidEE(monitor));
}

TEST(ExtensionEnums, NameCodes)
{
    EXPECT_STREQ(mox_esm_dp_state_ntos(16), "faulty");
    EXPECT_STREQ(mox_esm_dp_state_ntos(17), "invalid");
    EXPECT_STREQ(mox_esm_hclstage_ntos(5), "invalid");
    EXPECT_STREQ(mox_esm_hclstage_ntos(15), "simulator");
    EXPECT_STREQ(mox_esm_qos_str(-1), "invalid");
    EXPECT_STREQ(mox_esm_dpcom_ntos(9), "not-applicable");
    EXPECT_STREQ(mox_esm_tnlcir_op_status(40), "failed");
    EXPECT_STREQ(mox_esm_tnlcir_op_status(41), "unknown");
    EXPECT_STREQ(mox_esm_ntos_peerboardtype(213), "Fennick");
    EXPECT_STREQ(mox_esm_cir_admin_status_ntos(5), "test");
    EXPECT_EQ(mox_esm_cir_admin_status_ntos(6), nullptr);
    EXPECT_STREQ(mox_esm_compression_ntos(-1), "default");
    EXPECT_STREQ(mox_esm_compression_ntos(5), "fast-deflate");
    for (const int32_t code : {-2, 1, 6})
        EXPECT_EQ(mox_esm_compression_ntos(code), nullptr) << code;
}

TEST(ExtensionEnums, ReadTextsThatMatchWhole)
{
    EXPECT_EQ(compressionMode("fast-deflate"), 5);
    EXPECT_EQ(compressionMode("default"), -1);
    EXPECT_EQ(arlAlgorithm("step-down"), 2);
    EXPECT_EQ(arlAlgorithm("step"), std::nullopt);
    EXPECT_EQ(mox_get_qos_val("FC-priority-low"), 3);
    EXPECT_EQ(mox_get_qos_val("fc-priority-low"), -1);
    EXPECT_EQ(mox_get_hacfg_val("main"), 2);
    EXPECT_EQ(mox_get_hacfg_val("invalid"), -1);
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
