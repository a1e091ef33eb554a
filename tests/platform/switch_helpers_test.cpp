// Tests WWNs, features, Admin Domains and requests to HBAs.
#include <cstring>

#include "platform/guards.h"
#include "platform/ports/hba_ct.h"
#include "platform/switch/admin_domains.h"
#include "platform/switch/features.h"
#include "platform/switch/wwn.h"
#include "platform/system/files.h"
#include "tarix/geps.h"
#include "tarix/switch.h"
#include "tests/fixture.h"
#include "tarix/standin/identity/accounts.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/fabric/hba_agents.h"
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

// ---- Requests to HBAs

std::string hex(std::span<const uint8_t> bytes)
{
    std::string text;
    for (const uint8_t byte : bytes)
        text += format("%02x", byte);
    return text;
}

std::span<const uint8_t> bytesOf(std::string_view text)
{
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

TEST_F(SwitchHelpersTest, TheDigestIsThatOfTheStandard)
{
    const auto digest = HmacSha1(bytesOf("what do ya want for nothing?"), bytesOf("Jefe"));
    ASSERT_TRUE(digest);
    EXPECT_EQ(hex(*digest), "effcdf6ae5eb2fa2d27416d5f184df9c259a7c79");
}

class HbaRequestTest : public SwitchTest {
protected:
    HbaRequestTest()
    {
        EXPECT_TRUE(writeFile("/etc/tarix/hba_ct_key", key));
        tarix::model().part<tarix::HbaAgents>().answer = [this](const CtUnit& unit) {
            header.assign(unit.header, unit.header + 88);
            payload.assign(unit.payload, unit.payload + unit.payloadLength);
            destination = tarix::destinationOf(unit);
            return std::optional(answer);
        };
    }

    // Makes the header of a reply: command code, reason and explanation.
    static std::string replyWith(uint16_t code, char reason = 0, char explanation = 0)
    {
        std::string reply(16, '\0');
        reply[8] = static_cast<char>(code >> 8);
        reply[9] = static_cast<char>(code);
        reply[13] = reason;
        reply[14] = explanation;
        return reply;
    }
    HbaAnswer send() { return mox_HBASendCT(device.portWwn.data(), 0x120, bytesOf("payload"), 2000); }

    const std::string key = "twenty bytes of key.";
    const tarix::Device device = tarix::model().switches.at(0).part<tarix::Fabric>().devices.at(0);
    std::vector<uint8_t> header;
    std::vector<uint8_t> payload;
    uint32_t destination = 0;
    std::string answer = replyWith(0x8002) + "counters";
};

TEST_F(HbaRequestTest, IsSignedAndNumbered)
{
    const auto reply = send();
    EXPECT_EQ(reply.result, 0);
    ASSERT_TRUE(reply.reply);
    EXPECT_EQ(memcmp(reply.reply->payload, "counters", 8), 0);

    ASSERT_EQ(header.size(), 88u);
    EXPECT_EQ(destination, device.portId);
    EXPECT_EQ(hex({header.data(), 10}), "03000000fa2020000120");
    const auto signature = hex({header.data() + 40, 20});
    auto signedBytes = header;
    std::fill_n(signedBytes.begin() + 40, 20, 0);
    signedBytes.insert(signedBytes.end(), payload.begin(), payload.end());
    EXPECT_EQ(signature, hex(HmacSha1(signedBytes, bytesOf(key)).value()));

    const uint8_t number = header[23];
    send();
    EXPECT_EQ(header[23], static_cast<uint8_t>(number + 1));
}

TEST_F(HbaRequestTest, AFailureIsNoReply)
{
    const struct {
        std::string answer;
        int32_t result;
    } cases[] = {
        {replyWith(0x8001, 9, 42), 9 << 16 | 42},
        {replyWith(0x8001), MOX_NOT_FOUND}, // a refusal without a reason must not be taken for a success
        {"short", MOX_NOT_FOUND},
    };
    for (const auto& [text, result] : cases) {
        answer = text;
        const auto reply = send();
        EXPECT_EQ(reply.result, result);
        EXPECT_FALSE(reply.reply);
    }
    EXPECT_EQ(mox_HBASendCT(otherWwn, 0x120, {}, 2000).result, MOX_INVALID_PARAMETER);
    ASSERT_TRUE(removeFile("/etc/tarix/hba_ct_key"));
    EXPECT_EQ(send().result, MOX_NO_RESOURCES);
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
