// Ethernet ports, their counters, and the functions that the library exports about them.
#include <filesystem>

#include <mox/ethernet.h>

#include "platform/big_endian.h"
#include "tarix/ipc.h"
#include "tests/providers/ethernet/ethernet_test.h"

namespace mox::test {
namespace {

constexpr char ports[] = "CEEPhysicalInterface", counters[] = "ethernetstat";

// A process loads class modules once, with its first session.
class WithModule : public ::testing::Environment {
    void SetUp() override
    {
        tarix::reset();
        std::filesystem::create_directories(tarix::path("/tarix/lib"));
        std::filesystem::copy_file(ETHERNET_MODULE, tarix::path("/tarix/lib/libmox_ethernet.so.1.0"));
        MOX_Session first{};
        ASSERT_EQ(MOX_Initialize("test", &first, nullptr, nullptr).code, MOX_SUCCESS);
    }
};
const auto* const withModule = ::testing::AddGlobalTestEnvironment(new WithModule);

class EthernetPorts : public EthernetTest {
protected:
    EthernetPorts() { asRest(); }

    // Named properties are read alone.
    Object readPort(const char* port, const Values& named = {})
    {
        return read(ports, Values{{"slotport", port}} + named);
    }
    std::string changePort(const char* port, const Values& values)
    {
        return change(ports, Values{{"slotport", port}} + values);
    }
};

TEST_F(EthernetPorts, AreReachedThroughAModule)
{
    for (const auto& row : std::span(classes, num_classes))
        EXPECT_STRNE(row.classId->name, "Zorvant_CEEPhysicalInterface");
    EXPECT_EQ(list(ports).size(), 3u);
}

TEST_F(EthernetPorts, EachShowsItsOwnValues)
{
    EXPECT_EQ(
        columns(list(ports),
                "slotport speed FcoeMode FcoeLogin lagName lagMbrTimeout LLDPProfile LLDPFcoeVlan LLDPFcoePriority"),
        (Texts{"1/10 10 default  servers long - 1002 3", "1/11 10 default  servers long - 1002 3",
               "1/14 10 default 0e:fc:00:01:02:00 - - storage 1002 3"}));
    EXPECT_HOLDS(json(ports, "GetInstance", "'name': '1/14'"), "02:0a:0b:00:01:fc");
    EXPECT_EQ(readPort("1/3")["error"], "Error: Not a ethernet port (0xff1500)");
    asPlain();
    EXPECT_VALUES(readPort("1/10", {{"Index", ""}}), {"Index", "ifId=65802|ifName=1/10"});
    EXPECT_VALUES(readPort("1/10"), {"MACAddress", "020a.0be0.000a"}, {"portState", "1"}, {"lagName", "servers"},
                  {"lagMbrPriority", "32768"}, {"FCoEPriorityBits", "3"});
    tarix::fail("getUserPort", -1);
    EXPECT_EQ(failedList(ports), "Failed to get the list of ports (0xff1003) (opcode 5)");
}

TEST_F(EthernetPorts, ChangesReadBack)
{
    EXPECT_EQ(changePort("1/14", {{"speed", "25"},
                                  {"LLDPStatus", "0"},
                                  {"LLDPDCBXVersion", "p"},
                                  {"FcoeEnable", "0"},
                                  {"persistentenabledState", "0"}}),
              "");
    EXPECT_VALUES(readPort("1/14"), {"speed", "25"}, {"LLDPStatus", "0"}, {"LLDPDCBXVersion", "precee"},
                  {"FcoeMode", "-"}, {"LLDPFcoeVlan", "-"}, {"enabledState", "0"}, {"persistentenabledState", "0"});
    EXPECT_EQ(changePort("1/14", {{"breakoutenabled", "0"}, {"FcoeEnable", "1"}, {"FcoeMode", "ucs"}}), "");
    EXPECT_VALUES(readPort("1/14"), {"speed", "40"}, {"breakoutenabled", "0"}, {"FcoeMode", "ucs"});
    EXPECT_EQ(changePort("1/10", {{"lagMbrPriority", "65535"}, {"LLDPProfile", "storage"}}), "");
    EXPECT_EQ(changePort("1/10", {{"lagMbrTimeout", "short"}}), "");
    EXPECT_VALUES(readPort("1/10"), {"lagMbrPriority", "65535"}, {"lagMbrTimeout", "short"},
                  {"LLDPProfile", "storage"});
}

TEST_F(EthernetPorts, ARefusalTellsWhyAndChangesNothing)
{
    EXPECT_EQ(changePort("1/14", {{"persistentenabledState", "0"}, {"FcoeEnable", "0"}}), "");
    EXPECT_EQ(changePort("1/14", {{"breakoutenabled", "0"}, {"FcoeEnable", "1"}, {"FcoeMode", "ucs"}}), "");
    EXPECT_EQ(changePort("1/10", {{"lagMbrPriority", "65535"}, {"LLDPProfile", "storage"}}), "");
    EXPECT_REFUSALS(change, ports,
                    {{{"slotport", "1/14"}, {"speed", "100"}}, "0xff1002 Invalid speed for ethernet port"},
                    {{{"slotport", "1/14"}, {"speed", "10"}}, "0xff1002 Valid speed for breakout disable mode is 40G"},
                    {{{"slotport", "1/14"}, {"persistentenabledState", "0"}},
                     "persistentenabledState: No change in persistent enable/disable state (0xff1002)"},
                    {{{"slotport", "1/14"}, {"FcoeEnable", "1"}, {"FcoeMode", "default"}},
                     "Disable FCoE before changing its mode (-1)"},
                    {{{"slotport", "1/14"}, {"lagMbrTimeout", "short"}}, "Port is not member of a portchannel (-124)"},
                    {{{"slotport", "1/10"}, {"breakoutenabled", "0"}},
                     "breakoutenabled: The port is a member of a port channel (-26)"},
                    {{{"slotport", "1/10"}, {"FcoeEnable", "0"}},
                     "The port is a member of a port channel that is provisioned for FCoE (-14)"},
                    {{{"slotport", "1/10"}, {"lagMbrPriority", "1"}, {"LLDPProfile", "none"}},
                     "LLDPProfile: Profile not found. Please create the profile first (-119)"});
    EXPECT_EQ(changePort("1/3", {{"speed", "25"}}), "invalid slot/port (-1)");

    tarix::fail("mox_is_lldp_profile_exists", 0); // the profile is deleted between the check and the change
    EXPECT_EQ(changePort("1/10", {{"LLDPProfile", std::string(33, 'x')}}),
              "LLDPProfile: Profile not found. Please create the profile first (-119)")
        << "a name too long to be asked for";
    EXPECT_EQ(changePort("1/10", {{"LLDPProfile", "gone"}}), "LLDPProfile: IPC call to backend failed (-119)");
    tarix::fail("ucid_make_vyx_ipc_call", -3);
    EXPECT_EQ(changePort("1/10", {{"LLDPStatus", "0"}}), "LLDPStatus: IPC call to backend failed (-3)");
    EXPECT_VALUES(readPort("1/10"), {"lagMbrPriority", "65535"}, {"lagMbrTimeout", "long"}, {"LLDPProfile", "storage"},
                  {"LLDPStatus", "1"});
}

TEST_F(EthernetPorts, WhatCannotBeReadIsLeftOut)
{
    cutRepliesAt(100);
    EXPECT_VALUES(readPort("1/14", {{"LLDPStatus", ""}}), {"LLDPStatus", "-"});
    cutRepliesAt(SIZE_MAX);
    for (const auto& [failing, name] : {std::pair{"portcfg_get", "speed"},
                                        {"fportDisabled", "enabledState"},
                                        {"ucid_get_fcoe_provision_for_intf", "FcoeEnable"}}) {
        tarix::fail(failing, -1);
        EXPECT_VALUES(readPort("1/14"), {name, "-"}) << failing;
    }
    tarix::fail("fportGetCfgBm", -1);
    EXPECT_EQ(columns(list(ports), "slotport"), (Texts{"1/11", "1/14"}));

    asPlain();
    for (const char* name : {"LLDPStatus", "FCoEPriorityBits"}) {
        tarix::fail("ucid_make_vyx_ipc_call", -1);
        EXPECT_EQ(readPort("1/14", {{name, ""}})["error"],
                  name + std::string(": Error retrieving port attributes (0xff1003)"));
    }
}

TEST_F(EthernetPorts, FcoeIsProvisionedOnThemOnly)
{
    EXPECT_EQ(changePort("1/14", {{"FcoeEnable", "0"}}), "");
    EXPECT_EQ(changePort("1/14", {{"FcoeEnable", "1"}, {"FcoeMode", "ucs"}}), "");
    tarix::fail("validate_fcoe_provision", -7);
    EXPECT_EQ(changePort("1/14", {{"FcoeEnable", "0"}}), "");
    EXPECT_VALUES(readPort("1/14"), {"FcoeEnable", "0"});
    EXPECT_EQ(changePort("1/14", {{"FcoeEnable", "1"}, {"FcoeMode", "ucs"}}), "");

    asPlain();
    tarix::movePort(14, 1);
    EXPECT_EQ(change(ports, {{"Index", "ifName=1/14"}, {"enabledState", "0"}}),
              "object: invalid port number. (0xff1007)");
    tarix::movePort(14, 0);
    EXPECT_EQ(change(ports, {{"Index", "ifName=1/14"}, {"FCoEProvision", "2"}}),
              "FCoEProvision: invalid parameter (0xff1002)");
    EXPECT_VALUES(readPort("1/14"), {"FCoEProvision", "3"});
    EXPECT_EQ(change(ports, {{"Index", "ifId=1|ifName=1/14"}, {"FCoEProvision", "0"}}), "");
    EXPECT_VALUES(readPort("1/14"), {"FCoEProvision", "0"});
    EXPECT_EQ(change(ports, {{"Index", "=1/14"}, {"portState", "2"}}), "invalid slot/port (-1)");
}

TEST_F(EthernetPorts, CountersOfOnePortAreCleared)
{
    EXPECT_EQ(change(counters, {{"slotport", "1/11"}, {"resetstatistics", "1"}}), "");
    EXPECT_REFUSALS(
        change, counters,
        {{{"slotport", "1/10"}, {"resetstatistics", "0"}}, "resetstatistics: Invalid input action (0xff1002)"},
        {{{"slotport", "1/3"}, {"resetstatistics", "1"}}, "object: Not an ethernet port (0xff1007)"},
        {{{"slotport", "1/x"}, {"resetstatistics", "1"}}, "object: invalid port number. (0xff1007)"});
    EXPECT_EQ(columns(list(counters), "slotport ingoodpkts inpausepkts"),
              (Texts{"1/10 10000 10025", "1/11 0 0", "1/14 14000 14025"}));
    EXPECT_VALUES(read(counters, {{"slotport", "1/10"}}),
                  {"timpausepri",
                   entries("timpausepri", {"10026", "10027", "10028", "10029", "10030", "10031", "10032", "10033"})});
    tarix::fail("fportAdmin", -1);
    EXPECT_EQ(read(counters, {{"slotport", "1/10"}})["error"], "object: Failed to get port stats (0xff1007)");
}

TEST_F(EthernetPorts, TheDaemonsCountOfInterfacesIsNotTrusted)
{
    std::atomic<int32_t> status = 0;
    const tarix::IpcService daemon("MOXDIPC", [&](const tarix::IpcRequest& request) {
        if (request.message == 26)
            return request.data.substr(4);
        return RecordWriter().u32(12 + 200).i32(status).i32(INT32_MAX).skip(4).padded("first", 200).str();
    });
    void* block = nullptr;
    ASSERT_EQ(getAllCEEPhyTEInterface(&block), 0);
    EXPECT_EQ(*static_cast<int32_t*>(block), 1);
    EXPECT_STREQ(static_cast<char*>(block) + 8, "first");
    free(std::exchange(block, nullptr));
    status = 5;
    EXPECT_EQ(getAllCEEPhyTEInterface(&block), 5);
    EXPECT_EQ(block, nullptr);
    EXPECT_EQ(moxd_ipi_send_req(1, 0), 0);
    EXPECT_EQ(moxd_ipi_send_req(1, 9), -1);
}

TEST(EthernetCodes, HaveSpeedsAndTexts)
{
    EXPECT_EQ(getCEEPortSpeed(3), 4'000'000'000u);
    EXPECT_EQ(getCEEPortSpeed(6), 0u);
    const MOX_CeeInterface unknownType{{}, 1, 0, 4};
    EXPECT_STREQ(get_L2Type_string(&unknownType), "Invalid");
    EXPECT_STREQ(mox_get_fcoe_errstr(-16).platform.desc, "GE ports do not carry FCoE");
}

} // namespace
} // namespace mox::test
