// LLDP: settings, profiles, neighbours and counters.
#include <mox/ethernet.h>

#include "tarix/em_units.h"
#include "tarix/ham.h"
#include "tarix/port_state.h"
#include "tarix/standin/chassis/processors.h"
#include "tests/daemon_process.h"
#include "tests/providers/ethernet/converged/converged_test.h"

namespace mox::test {
namespace {

class Lldp : public Converged {
protected:
    Lldp() : Converged("LLDPProfile") {}
    static auto& global() { return tarix::model().part<tarix::LldpSwitch>(); }
    std::string profiles() { return list("ProfileName Multiplier txInterval lldpEnabledTLVS"); }

    const std::string preset = "storage -1 10 dcbx;fcoe-app;fcoe-lls\n";
    const std::string needsDcbx = "The 'dcbx' tlv is required to configure 'fcoe-app' or 'fcoe-lls'";
};

TEST_F(Lldp, GlobalSettings)
{
    about("LLDPSwitch");
    const std::string description(255, 'd'), tlvs = "lldpOptionalTLVs=";
    EXPECT_EQ(change("Multiplier=10 txInterval=4 SystemName=core lldpState=0 SystemDescription=" + description + ' ' +
                     tlvs + "dot3;port-desc;iscsi-app"),
              "");
    EXPECT_EQ(create(tlvs + "mgmt-addr"), "");
    EXPECT_EQ(remove(tlvs + "dot3"), "");
    expectEach(
        MOX_OP_SET,
        {
            {"txInterval=9 Multiplier=11", "Multiplier should be in range 2-10 (set -109)"},
            {"txInterval=181", "Tx-interval value should be in range 4-180 (set -110)"},
            {"SystemName=" + std::string(33, 'n'), "System name length should be between 1-32 characters (set -107)"},
            {"SystemName=a~b", "Only alphanumeric characters and underscore(_) is allowed (set -118)"},
            {tlvs + "dot1;chassis-id", "Invalid TLV specified in the input (set -111)"},
            {tlvs + "fcoe-app", needsDcbx + " (set -115)"},
            {tlvs + "name>dot1", "Invalid Mapped ID received in the request (set -112)"},
        });
    expectEach(MOX_OP_CREATE,
               {{"Multiplier=3", "Invalid elements in the request body (create -121)"},
                {"", "The Requested operation is not Permitted (create -117)"},
                {tlvs + "port-desc", "One or more TLVs in the request body is already enabled. (create -122)"},
                {tlvs + "fcoe-app", needsDcbx + " (create -115)"}});
    EXPECT_EQ(remove(tlvs + "dot1"), "One or more TLVs in the request body is not enabled (delete -123)");
    EXPECT_EQ(list("Multiplier txInterval SystemName lldpState lldpMandatoryTLVs lldpOptionalTLVs SystemDescription"),
              "10 4 core 0 chassis-id;port-id;time-to-live port-desc;mgmt-addr " + description + '\n');
    EXPECT_EQ(create(tlvs + "dcbx"), "");
    EXPECT_EQ(read("", "lldpOptionalTLVs"), "port-desc;mgmt-addr;dcbx;iscsi-app");
    EXPECT_EQ(remove(tlvs + "dcbx"), "");
    EXPECT_EQ(change(tlvs + "port-desc"), ""); // iscsi-app is hidden at present
    EXPECT_EQ(create(tlvs + "dcbx"), "");
    EXPECT_EQ(read("", "lldpOptionalTLVs"), "port-desc;dcbx;iscsi-app");
    EXPECT_EQ(remove(tlvs + "dcbx"), "");
    for (int i = 0; i < 2; ++i) { // sent again, the same list changes nothing more
        EXPECT_EQ(change(tlvs + "port-desc;dcbx"), "");
        EXPECT_EQ(read("", "lldpOptionalTLVs"), "port-desc;dcbx");
    }
    cutRepliesAt(100);
    EXPECT_EQ(read("", ""), "Failed to retrive LLDP global profile details (get -1)");
    asPlain();
    EXPECT_EQ(create(tlvs + "dot1"), "method not supported (create 0xb0001)");
}

TEST_F(Lldp, ProfilesAreCreatedChangedListedAndDeleted)
{
    EXPECT_EQ(create("ProfileName=edge Multiplier=2 lldpEnabledTLVS=sys-name;dot1"), "");
    EXPECT_EQ(create("ProfileName=edge lldpEnabledTLVS=dcbx;fcoe-lls"), "");
    EXPECT_EQ(remove("ProfileName=edge lldpEnabledTLVS=dot1"), "");
    EXPECT_EQ(profiles(), preset + "edge 2 -1 dcbx;fcoe-lls;sys-name\n");
    EXPECT_EQ(change("ProfileName=edge Multiplier=-1 txInterval=180 lldpEnabledTLVS=sys-cap;sys-desc"), "");
    EXPECT_EQ(read("ProfileName=edge", "Multiplier txInterval lldpEnabledTLVS"), "-1 180 sys-cap;sys-desc");
    EXPECT_EQ(remove("ProfileName=edge"), "");
    EXPECT_EQ(read("ProfileName=edge", ""), "LLDP profile edge doesn't exist (get -1)");
}

TEST_F(Lldp, ProfilesStayAsTheyWereAfterARefusal)
{
    const std::string old = "ProfileName=storage", tlvs = " lldpEnabledTLVS=";
    expectEach(MOX_OP_CREATE, {
                                  {"ProfileName=" + std::string(33, 'p'),
                                   "Profile name length should be between 1-32 characters (create -106)"},
                                  {old, "LLDP profile storage already exists (create -1)"},
                                  {old + " Multiplier=3", "Invalid elements in the request body (create -121)"},
                                  {"ProfileName=a" + tlvs + "fcoe-lls", needsDcbx + " (create -115)"},
                                  {"ProfileName=a" + tlvs + "dot2", "Invalid TLV specified in the input (create -111)"},
                              });
    EXPECT_EQ(change(old + " txInterval=20" + tlvs + "port-id"),
              "The chassis-id, port-id and time-to-live tlvs are mandatory TLVs and cannot be modified (set -120)");
    EXPECT_EQ(remove(old + tlvs), "Invalid Mapped ID received in the request (delete -112)");
    tarix::fail("ucid_make_vyx_ipc_call", -3);
    EXPECT_EQ(change(old + tlvs + "dot1"), "Failed while processing the IPC request to backend (set -113)");
    EXPECT_EQ(profiles(), preset);

    service().lldpProfiles.resize(512);
    EXPECT_EQ(create("ProfileName=a"), "Error: Maximum number of profiles (512) are already created. (create -1)");
    cutRepliesAt(700);
    EXPECT_EQ(profiles(), preset);
    tarix::model().chassis.boardModel = 170;
    EXPECT_EQ(profiles(), "Error: LLDP profile is not supported on this platform (list -1)\n");
}

TEST_F(Lldp, ProfilesInPlainRequests)
{
    asPlain();
    const std::string all = "lldpProfileType=1 lldpProfileName=", edge = "lldpProfileType=2 lldpProfileName=edge";
    EXPECT_EQ(create(edge + " Multiplier=3"), "LLDP profile edge doesn't exists (create -1)");
    EXPECT_EQ(create(edge), "");
    EXPECT_EQ(change(edge + " Multiplier=3 lldpEnableTLV=0x8108 Mode=8"), "");
    EXPECT_EQ(change(all + " lldpState=Disabled Description=lab Mode=2 lldpEnableTLV=0x400"), "");
    EXPECT_EQ(change(edge + " lldpEnableTLV=0 txInterval=3"),
              "LLDP Config failed - the interval must be in the range 4-180 (set -1)");
    const std::string longest(255, 'x');
    expectEach(MOX_OP_SET, {
                               {all + " SystemName=" + longest.substr(0, 33),
                                "System name length should be between 1-32 characters (set -107)"},
                               {all + " Description=" + longest.substr(0, 51),
                                "Description length should be between 1-50 characters (set -1)"},
                               {all + " SystemDescription=x" + longest,
                                "System description length should be between 1-255 characters (set -108)"},
                               {all + " SystemName=" + longest.substr(0, 32) + " SystemDescription=" + longest, ""},
                           });
    EXPECT_EQ(read(all, "SystemName SystemDescription"), longest.substr(0, 32) + ' ' + longest);
    EXPECT_EQ(remove(all), "Global config can't be removed (delete -1)");
    EXPECT_EQ(change("lldpProfileType=7"), "Invalid LLDPPROFILE Type (set 0xff1002)");
    EXPECT_EQ(list("lldpProfileType lldpProfileName Description Multiplier lldpEnableTLV"),
              "1  lab 4 1031\n2 storage desc 0 7168\n2 edge desc 3 33032\n");
    EXPECT_EQ(change(all + " Description="), "");
    EXPECT_EQ(read(all, "Description"), "");
    EXPECT_EQ(read("lldpProfileType=7", "lldpState Mode"), "Disabled 2");
    for (const char* tlv : {"dot1", "DOT1"})
        EXPECT_EQ(remove(edge + " lldpEnabledTLVS=" + tlv), "The Requested operation is not Permitted (delete -117)");
    EXPECT_EQ(remove(edge + " lldpEnabledTLVS=port-desc;dot1;iscsi-app"), "");
    EXPECT_EQ(read(edge, ""), "LLDP profile edge doesn't exist (get -1)");
    const auto created = edge + " lldpEnabledTLVS=dot1";
    EXPECT_EQ(create(created), "");
    EXPECT_EQ(remove(created), "");
}

TEST_F(Lldp, NeighboursAndCountersOfDataPorts)
{
    about("LLDPNbr");
    EXPECT_EQ(list("portName SystemName"), "1/10 rack1\n1/11 rack1\n1/14 rack1\n3/16 lan1\n3/17 lan1\n");
    EXPECT_EQ(read("portName=1/11", "DeadInterval RemainingLife RemoteInterface ChassisId"),
              "120 97 Eth1/11 020a.0bf0.0001");
    EXPECT_EQ(read("portName=3/2", ""), "Error: Interface not found. (object -1)");
    EXPECT_EQ(read("portName=eth0", ""), "Error: Management interface is not supported in this request. (get -1)");
    cutRepliesAt(13 + 1077 + 40 + 500);
    EXPECT_EQ(list("portName"), "1/10\n");
    portDisableAudit(10);
    service().interfaces["1/11"].lldpDisabled = true;
    EXPECT_EQ(em_SlotPowerOff(0, 3), 0);
    EXPECT_EQ(list("portName"), "1/14\n");

    about("LLDPStats");
    asPlain();
    EXPECT_EQ(read("Index=other>x;IFID>65806", "Index FramesTransmitted TlvUnrecognized"), "65806;1/14 1400 1406");
    EXPECT_EQ(read("portName=1/14", ""), "Key property index is not provided (object 0xff1500)");
    tarix::fail("ucid_make_vyx_ipc_call", -3);
    EXPECT_EQ(list(""), "Error: Backend is not able to process the request. (keys 0xff1003)\n");
}

TEST_F(Lldp, ManagementInterfacesOfBothProcessors)
{
    about("LLDPStatsMgmt");
    EXPECT_EQ(list("CpName PhysicalInterface ReceivedFrames"), "cp0 eth0 104\ncp0 eth3 0\ncp1 eth0 204\ncp1 eth3 0\n");
    about("LLDPNbrMgmt");
    EXPECT_EQ(read("CpName=cp1 PhysicalInterface=eth0", "RemoteInterface"), "Eth1/2"); // from a cut reply
    EXPECT_EQ(read("CpName=cp2 PhysicalInterface=eth0", ""),
              "Invalid CP name. Valid names are cp0 and cp1 for chassis switch (object 0xff1002)");
    global().management[0].clear();
    EXPECT_EQ(list("CpName RemoteInterface"), "cp1 Eth1/2\n");
    tarix::fail("isc_send_request", -1);
    EXPECT_EQ(list(""), "Failed to fetch from standby backend (keys 0xff1003)\n");
    tarix::model().part<tarix::HighAvailability>().status &= ~HAM_SYNCHRONIZED;
    EXPECT_EQ(read("CpName=cp1 PhysicalInterface=eth0", ""), "Error: Input CP is not up (get 0xff1003)");
    EXPECT_EQ(list("CpName"), "-\n");
}

TEST_F(Lldp, OperationsClearWhatTheyName)
{
    about("LLDPOperations");
    const std::string clear = R"("action": "clear-neighbor")";
    const Case cases[] = {
        {clear, "Port name is missing from the input"},
        {R"("slot-port": "1/10", "cp-name": "cp0")", "CP name cannot be used with slot/port"},
        {R"("slot-port": "1/x")", "should be of slot/port format"},
        {R"("slot-port": "1/-2")", "non-negavtive"},
        {R"("slot-port": "1/99")", "Port not found"},
        {R"("slot-port": "1/3")", "not allowed on FC port"},
        {R"("slot-port": "1/10")", "Action is missing"},
        {R"("slot-port": "1/10", "action": "Clear-neighbor")", "Invalid action"},
        {R"("slot-port": "1//10", )" + clear, "Interface not found"},
        {R"("cp-name": "cp0", "physical-interface": "eth1")", "Valid names are eth0 and eth3"},
    };
    for (const auto& [content, outcome] : cases)
        EXPECT_NE(json("Extrinsic", content, "LLDPOperations").find(outcome), std::string::npos) << content;
    ASSERT_TRUE(service().interfaces["1/10"].lldp.neighbour);
    json("Extrinsic", R"("slot-port": "1/10", )" + clear, "LLDPOperations");
    json("Extrinsic", R"("slot-port": "3/16", )" + clear, "LLDPOperations");
    EXPECT_FALSE(service().interfaces["1/10"].lldp.neighbour || service().interfaces["3/16"].lldp.neighbour);
    json("Extrinsic", R"("cp-name": "cp1", "physical-interface": "eth0", "action": "reset-statistics")",
         "LLDPOperations");
    EXPECT_EQ(global().management[0]["eth0"].counters[0], 100u);
    EXPECT_EQ(global().management[1]["eth0"].counters[0], 0u);
}

TEST_F(Lldp, XmlRequestsAreAnsweredByTheDaemon)
{
    DaemonProcess daemon;
    daemon.start("chassis");
    asPlain();
    const auto keys =
        R"(<Property name="lldpProfileType" type="uint32" encoding="No Encoding"><Value>2</Value></Property>
        <Property name="lldpProfileName" type="string" encoding="No Encoding"><Value>remote</Value></Property>)";
    send(requestFor(entry(), Form::PlainXml, "CreateInstance", keys));
    const auto reply = send(requestFor(entry(), Form::PlainXml, "EnumerateInstances"));
    EXPECT_NE(reply.find("<Value>storage</Value>"), reply.npos) << reply;
    EXPECT_NE(reply.find("<Value>remote</Value>"), reply.npos) << reply;
    EXPECT_EQ(service().lldpProfiles.size(), 1u); // the change was made in the daemon's process, not in this one

    // The daemon has no interfaces of its own, and requests for them fail.
    void* interfaces = nullptr;
    EXPECT_NE(getAllCEEPhyTEInterface(&interfaces), 0);
    EXPECT_EQ(interfaces, nullptr);
    EXPECT_EQ(moxd_ipi_send_req(1, 2), -1);
    daemon.stop(SIGTERM);
}

} // namespace
} // namespace mox::test
