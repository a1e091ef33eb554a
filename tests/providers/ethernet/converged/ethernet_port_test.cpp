// Ethernet ports, their counters, and the functions that the library exports about them.
#include <filesystem>

#include <mox/ethernet.h>

#include "platform/big_endian.h"
#include "tarix/ipc.h"
#include "tests/providers/ethernet/converged/converged_test.h"

namespace mox::test {
namespace {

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

class EthernetPorts : public Converged {
protected:
    EthernetPorts() : Converged("CEEPhysicalInterface") {}
};

TEST_F(EthernetPorts, AreReachedThroughAModule)
{
    for (const auto& row : std::span(classes, num_classes))
        EXPECT_STRNE(row.classId->name, "Zorvant_CEEPhysicalInterface");
    EXPECT_EQ(list("slotport speed FcoeMode FcoeLogin lagName lagMbrTimeout LLDPProfile LLDPFcoeVlan LLDPFcoePriority"),
              "1/10 10 default  servers long - 1002 3\n1/11 10 default  servers long - 1002 3\n"
              "1/14 10 default 0e:fc:00:01:02:00 - - storage 1002 3\n");
    EXPECT_NE(json("GetInstance", R"("name": "1/14")").find("02:0a:0b:00:01:fc"), std::string::npos);
    EXPECT_EQ(read("slotport=1/3", ""), "Error: Not a ethernet port (get 0xff1500)");
    asPlain();
    EXPECT_EQ(read("slotport=1/10 Index=", "Index MACAddress portState lagName lagMbrPriority FCoEPriorityBits"),
              "65802;1/10 020a.0be0.000a 1 servers 32768 3");
    tarix::fail("getUserPort", -1);
    EXPECT_EQ(list(""), "Failed to get the list of ports (keys 0xff1003)\n");
}

TEST_F(EthernetPorts, ChangesReadBack)
{
    const std::string port = "slotport=1/14 ", member = "slotport=1/10 ";
    EXPECT_EQ(change(port + "speed=25 LLDPStatus=0 LLDPDCBXVersion=p FcoeEnable=0 persistentenabledState=0"), "");
    EXPECT_EQ(read(port, "speed LLDPStatus LLDPDCBXVersion FcoeMode LLDPFcoeVlan enabledState persistentenabledState"),
              "25 0 precee - - 0 0");
    EXPECT_EQ(change(port + "breakoutenabled=0 FcoeEnable=1 FcoeMode=ucs"), "");
    EXPECT_EQ(read(port, "speed breakoutenabled FcoeMode"), "40 0 ucs");
    EXPECT_EQ(change(member + "lagMbrPriority=65535 LLDPProfile=storage"), "");
    EXPECT_EQ(change(member + "lagMbrTimeout=short"), "");
    expectEach(
        MOX_OP_SET,
        {
            {"slotport=1/3", "invalid slot/port (set -1)"},
            {port + "speed=100", "Invalid speed for ethernet port (result 0xff1002)"},
            {port + "speed=10", "Valid speed for breakout disable mode is 40G (result 0xff1002)"},
            {port + "persistentenabledState=0", "No change in persistent enable/disable state (property 0xff1002)"},
            {port + "FcoeEnable=1 FcoeMode=default", "Disable FCoE before changing its mode (set -1)"},
            {port + "lagMbrTimeout=short", "Port is not member of a portchannel (set -124)"},
            {member + "breakoutenabled=0", "The port is a member of a port channel (property -26)"},
            {member + "FcoeEnable=0", "The port is a member of a port channel that is provisioned for FCoE (set -14)"},
            {member + "lagMbrPriority=1 LLDPProfile=none",
             "Profile not found. Please create the profile first (property -119)"},
        });
    tarix::fail("mox_is_lldp_profile_exists", 0); // the profile is deleted between the check and the change
    EXPECT_EQ(change(member + "LLDPProfile=gone"), "IPC call to backend failed (property -119)");
    tarix::fail("ucid_make_vyx_ipc_call", -3);
    EXPECT_EQ(change(member + "LLDPStatus=0"), "IPC call to backend failed (property -3)");
    EXPECT_EQ(read(member, "lagMbrPriority lagMbrTimeout LLDPProfile LLDPStatus"), "65535 short storage 1");
    cutRepliesAt(100);
    EXPECT_EQ(read(port + " LLDPStatus=0", "LLDPStatus"), "-");
    cutRepliesAt(SIZE_MAX);

    for (const auto& [failing, name] : {std::pair{"portcfg_get", "speed"},
                                        {"fportDisabled", "enabledState"},
                                        {"ucid_get_fcoe_provision_for_intf", "FcoeEnable"}}) {
        tarix::fail(failing, -1);
        EXPECT_EQ(read(port, name), "-") << failing;
    }
    tarix::fail("fportGetCfgBm", -1);
    EXPECT_EQ(list("slotport"), "1/11\n1/14\n");
    tarix::fail("validate_fcoe_provision", -7);
    EXPECT_EQ(change(port + "FcoeEnable=0"), "");
    EXPECT_EQ(read(port, "FcoeEnable"), "0");
    EXPECT_EQ(change(port + "FcoeEnable=1 FcoeMode=ucs"), "");

    asPlain();
    for (const auto& [failing, name] : {std::pair{"fportGetEthIdentity", "MACAddress"},
                                        {"ucid_make_vyx_ipc_call", "LLDPStatus"},
                                        {"ucid_make_vyx_ipc_call", "FCoEPriorityBits"}}) {
        tarix::fail(failing, -1);
        EXPECT_TRUE(read(port + name + "=0", name).starts_with("Error retrieving port attributes")) << name;
    }
    tarix::movePort(14, 1);
    EXPECT_EQ(change("Index=ifName>1/14 enabledState=0"), "invalid port number. (object 0xff1007)");
    tarix::movePort(14, 0);
    EXPECT_EQ(change("Index=ifName>1/14 FCoEProvision=2"), "invalid parameter (property 0xff1002)");
    EXPECT_EQ(read(port, "FCoEProvision"), "3");
    EXPECT_EQ(change("Index=ifId>1;ifName>1/14 FCoEProvision=0"), "");
    EXPECT_EQ(read(port, "FCoEProvision"), "0");
    EXPECT_EQ(change("Index=>1/14 portState=2"), "invalid slot/port (set -1)");
}

TEST_F(EthernetPorts, Counters)
{
    about("ethernetstat");
    EXPECT_EQ(change("slotport=1/11 resetstatistics=1"), "");
    expectEach(MOX_OP_SET, {{"slotport=1/10 resetstatistics=0", "Invalid input action (property 0xff1002)"},
                            {"slotport=1/3 resetstatistics=1", "Not an ethernet port (object 0xff1007)"},
                            {"slotport=1/x resetstatistics=1", "invalid port number. (object 0xff1007)"}});
    EXPECT_EQ(list("slotport ingoodpkts inpausepkts"), "1/10 10000 10025\n1/11 0 0\n1/14 14000 14025\n");
    EXPECT_EQ(read("slotport=1/10", "timpausepri"), "10026;10027;10028;10029;10030;10031;10032;10033");
    tarix::fail("fportAdmin", -1);
    EXPECT_EQ(read("slotport=1/10", ""), "Failed to get port stats (object 0xff1007)");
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

    EXPECT_EQ(getCEEPortSpeed(3), 4'000'000'000u);
    EXPECT_EQ(getCEEPortSpeed(6), 0u);
    const MOX_CeeInterface unknownType{{}, 1, 0, 4};
    EXPECT_STREQ(get_L2Type_string(&unknownType), "Invalid");
    EXPECT_STREQ(mox_get_fcoe_errstr(-16).platform.desc, "GE ports do not carry FCoE");
}

} // namespace
} // namespace mox::test
