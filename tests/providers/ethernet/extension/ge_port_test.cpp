#include "tarix/standin/ethernet/ethernet_service.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tests/providers/ethernet/extension/extension_test.h"

namespace mox::test {
namespace {

const auto& ports = ZORVANT_SWITCHGIGEPORT_ID;
const auto& counters = ZORVANT_GIGESTATS_ID;

struct GePortTest : ExtensionTest {
    std::string read(const std::string& port, const std::string& names)
    {
        const auto error = run(MOX_OP_GET, ports, "SlotPort=" + port + ' ' + names);
        return error.empty() ? show(*last, names) : error;
    }
    std::string change(const std::string& port, const std::string& settings)
    {
        return run(MOX_OP_SET, ports, "SlotPort=" + port + ' ' + settings);
    }
    std::string associated(const char* name, const std::string& names)
    {
        MOX_ClassId association{-1};
        copyText(association.name, name);
        const auto port = make(ports, "SlotNumber=3 GigEPortNumber=2");
        MOX_InstanceList found = nullptr;
        const auto result = MOX_EnumerateAssociatedInstances(&session, wwn, &association, port.get(), &found);
        return rows(result, found, names).substr(found ? 1 : 0); // the first object is the port itself
    }
    static auto& service() { return tarix::model().part<tarix::EthernetInterfaces>(); }
};

TEST_F(GePortTest, ShowsAPort)
{
    EXPECT_EQ(
        read("3/2",
             "Enabled Speed ProtocolSpeed MaxSpeed MACAddress PortName OperationalStatus InBandMgmtEnabled GEFec"),
        "1 10000000000 10-ge 10000000000 02:0a:0b:00:01:02 ge2 1 No supported N/A");
    EXPECT_EQ(read("3/0", "MaxSpeed OperationalStatus GEProtocol AutoNegotiation"), "40000000000 2 WAN");
    useRest();
    EXPECT_EQ(read("3/2", "lagName lagMbrTimeout"), "");
    EXPECT_EQ(read("3/16", "lagName lagMbrTimeout GEProtocol"), "lan-uplink long LAN");
    EXPECT_EQ(run(MOX_OP_GET, ports, "SlotPort=3/16 extensionVlans"), "");
    const auto vlans = mapsOf(*last->find("extensionVlans"));
    ASSERT_EQ(vlans.size(), 2u);
    EXPECT_STREQ(vlans[1].value, "100");

    for (const char* failing : {"fportGetGeCapBm", "fgePortGetState", "fgeGetportSpeed", "fgetGeMac", "fgePortCfgGet",
                                "esm_portcfg_get", "ucid_make_vyx_ipc_call"}) {
        tarix::fail(failing, -4);
        EXPECT_TRUE(list(ports, "SlotPort").starts_with("3/0\n3/1\n3/2\n")) << failing;
    }
    useRest(false);
    tarix::fail("fgeGetportSpeed", -4);
    EXPECT_EQ(read("3/2", "Speed"), "Error getting gige speed");
    for (const auto& [failing, name] :
         {std::pair{"fgePortGetState", "Enabled"}, {"fgePortCfgGet", "IsPersistentlyDisabled"}}) {
        tarix::fail(failing, -4);
        EXPECT_EQ(read("3/2", name), "Error retrieving port attributes");
    }
    tarix::moveGePort(2, 1);
    EXPECT_EQ(read("3/2", "Speed"), "GE port 3/2 is not present in the system");
    EXPECT_EQ(run(MOX_OP_SET, counters, "SlotPort=3/2 ClearStats=1"), "GE port 3/2 is not present in the system");
}

TEST_F(GePortTest, ChangesReadBack)
{
    useRest();
    service().lldpProfiles.push_back({"edge"});
    const std::array<const char*, 3> steps[] = {
        {"EnabledV1=0 EnabledV2=0", "EnabledV2 OperationalStatus IsPersistentlyDisabledV2", "0 2 0"},
        {"EnabledV2=1", "EnabledV1 OperationalStatus", "1 1"},
        {"IsPersistentlyDisabledV1=1 EnabledV2=1", "EnabledV2 IsPersistentlyDisabledV2", "0 1"}, // it was enabled
        {"IsPersistentlyDisabledV2=0 EnabledV2=0", "EnabledV2 IsPersistentlyDisabledV2", "0 0"}, // it stays disabled
        {"IsPersistentlyDisabledV2=1", "EnabledV2 IsPersistentlyDisabledV2", "0 1"},
        {"IsPersistentlyDisabledV2=0", "EnabledV2 IsPersistentlyDisabledV1", "1 0"},
        {"Speed=1000000000 ProtocolSpeed=1-ge AutoNegotiation=1", "Speed AutoNegotiation", "1000000000 1"},
        {"Speed=10000000000 ProtocolSpeed=1-ge", "ProtocolSpeed", "10-ge"},
        {"Speed=10000000000 ProtocolSpeed=1-ge GEFec=N/A", "Speed GEFec", "1000000000 N/A"},
        {"GEFec=cl91 GEProtocol=LAN", "GEFec GEProtocol", "cl91 LAN"},
        {"lldpProfile=edge lldpEnabledState=0", "lldpProfile lldpEnabledState", "edge 0"},
        {"lldpProfile= lldpEnabledState=1", "lldpProfile lldpEnabledState", "1"},
        {"lagMbrTimeout=short", "lagMbrTimeout", "short"},
    };
    for (const auto& [settings, names, values] : steps) {
        EXPECT_EQ(change("3/16", settings), "") << settings;
        EXPECT_EQ(read("3/16", names), values) << settings;
    }
    useRest(false);
    last = make(ports, "SlotPort=3/16");
    EXPECT_EQ(MOX_AddAllProperties(&session, last.get()).code, MOX_SUCCESS);
    EXPECT_EQ(MOX_GetInstance(&session, wwn, last.get()).code, MOX_SUCCESS);
    set(&session, *last, *MOX_getPropertyIdByName(&ports, "lldpEnabledState"), false);
    EXPECT_EQ(MOX_SetInstance(&session, last.get(), wwn).code, MOX_SUCCESS);
    EXPECT_EQ(shownErrors(*last), "");
    EXPECT_EQ(read("3/16", "lldpEnabledState"), "0");
    EXPECT_EQ(change("3/16", "Enabled=1 EnabledV1=0 IsPersistentlyDisabled=0"), "");
    EXPECT_EQ(read("3/16", "Enabled"), "0") << "the value that was edited counts";
    EXPECT_EQ(change("3/16", "Enabled=1 EnabledV1=0 EnabledV2=1"), "");
    EXPECT_EQ(read("3/16", "Enabled"), "1");
    EXPECT_EQ(change("3/16", "isPortCfgDefault=1 ProtocolSpeed=40-ge"), "");
    EXPECT_EQ(read("3/16", "ProtocolSpeed GEFec"), "10-ge N/A");
    EXPECT_FALSE(service().channels["lan-uplink"].members.contains("3/16"));
    for (int i = 0; i < 2; i++) {
        EXPECT_EQ(change("3/16", "isPortCfgDefault=1 IsPersistentlyDisabled=1"), "");
        EXPECT_EQ(read("3/16", "IsPersistentlyDisabled"), "1");
    }
}

TEST_F(GePortTest, RefusalsDropWhatWasCollected)
{
    useRest();
    const std::pair<const char*, const char*> cases[] = {
        {"ProtocolSpeed=1-ge Speed=5", "Invalid speed value specified in request (property -1)"},
        {"ProtocolSpeed=1-ge GEFec=CL91", "Incorrect FEC value \"CL91\" given for GE port (set 0xff1002)"},
        {"ProtocolSpeed=1-ge GEProtocol=lan", "Incorrect protocol \"lan\" used for GE port (set 0xff1002)"},
        {"ProtocolSpeed=1-ge lldpProfile=none", "Profile not found. Please create the profile first (property -119)"},
        {"MACAddress=x EnabledV2=0", "Invalid read-only attribute specified in request (set 0xff1002)"},
        {"Speed=1000000000 ProtocolSpeed=25-ge", "The values of speed and protocol-speed differ (set 0xff1002)"},
        {"ProtocolSpeed=100-ge", "The port cannot run at that speed. Failed to set speed. (set -22)"},
        {"lagMbrTimeout=short", "Port is not member of a portchannel (set -124)"},
        {"PortName=x", "Nothing to modify. (set 0xff1002)"},
    };
    for (const auto& [settings, error] : cases) {
        EXPECT_NE(change("3/2", settings), "");
        EXPECT_EQ(shownErrors(*last), error);
    }
    EXPECT_NE(change("3/2", "EnabledV1=0 EnabledV2=1"), "");
    EXPECT_EQ(change("3/16", "GEProtocol=WAN"), "The port is a member of a port channel.");
    EXPECT_EQ(read("3/2", "ProtocolSpeed EnabledV2"), "10-ge 1");
}

TEST_F(GePortTest, FailuresOfTheServicesAreReported)
{
    tarix::fail("ucid_make_vyx_ipc_call", -7);
    EXPECT_EQ(change("3/2", "lldpEnabledState=0"), "Error -7 of the Ethernet service");
    tarix::fail("ucid_make_vyx_ipc_call", -7);
    EXPECT_EQ(read("3/2", "lldpEnabledState"), "Error retrieving port attributes"); // not false
    useRest();
    tarix::fail("ucid_make_vyx_ipc_call", -7);
    EXPECT_EQ(read("3/2", "lldpEnabledState"), "");
    useRest(false);
    tarix::fail("fgePortDoDisable", -9);
    EXPECT_EQ(change("3/2", "IsPersistentlyDisabled=1"), "3/ge2: Unknown error");
    EXPECT_EQ(read("3/2", "IsPersistentlyDisabled"), "0"); // so that a repeated request makes the change
    EXPECT_EQ(change("3/2", "IsPersistentlyDisabled=1"), "");
    tarix::fail("fgePortCfgGet", -4);
    tarix::fail("fgePortDoDisable", -9);
    EXPECT_EQ(change("3/2", "IsPersistentlyDisabled=1"), "3/ge2: Unknown error");
    EXPECT_EQ(read("3/2", "IsPersistentlyDisabled"), "1");

    service().lldpProfiles.push_back({"edge"});
    EXPECT_EQ(change("3/2", "lldpProfile=edge"), "");
    tarix::fail("mox_is_lldp_profile_exists", 0); // the profile is deleted between the check and the change
    EXPECT_EQ(change("3/2", "lldpProfile=gone"), "No such profile");
    EXPECT_EQ(read("3/2", "lldpProfile"), "edge");

    tarix::model().part<tarix::EthernetSwitch>().longestReply = 200;
    EXPECT_EQ(read("3/2", "lldpEnabledState"), "Error retrieving port attributes");
}

TEST_F(GePortTest, LeadsToItsInterfacesAndRoutes)
{
    EXPECT_EQ(associated("ipinterface_in_port", "IPAddress flags"), "192.0.2.65/26 U R\n");
    EXPECT_EQ(associated("IPRoute_In_Port", "IPAddress Gateway"), "198.51.100.0/24 192.0.2.126\n192.0.2.64/26 *\n");
    EXPECT_EQ(associated("FCPort_In_Port", ""), "");
    EXPECT_EQ(associated("iSCSIPort_In_Port", ""), "MOX_getClassByName failed");
    EXPECT_EQ(associated("Other", ""), "Unrecognized association name unspecified");
}

TEST_F(GePortTest, CountersAreReadAndCleared)
{
    const auto read = [&] {
        const auto error = run(MOX_OP_GET, counters, "Slot=3 GigEPort=16");
        return error + show(*last, "BytesTransmitted FramesReceived ErrorCrc");
    };
    EXPECT_EQ(run(MOX_OP_SET, counters, "Slot=3 GigEPort=16 ClearStats=0"), "");
    EXPECT_EQ(read(), "22400000000 8000030 16");
    EXPECT_EQ(run(MOX_OP_SET, counters, "Slot=3 GigEPort=16 ClearStats=1"), "");
    EXPECT_EQ(read(), "0 0 0");
    useRest();
    EXPECT_TRUE(list(counters, "SlotPort ErrorCrc").starts_with("3/0 0\n3/1 0\n3/2 2\n"));
    EXPECT_TRUE(run(MOX_OP_SET, counters, "SlotPort=3/2 ClearStats=0").starts_with("Invalid value for reset"));
    tarix::fail("fchassisGetBulkGEPortStats", -1);
    EXPECT_EQ(list(counters, ""), "Cannot retrieve GIGE stats information\n");
    EXPECT_EQ(run(MOX_OP_GET, ZORVANT_IPPORTSTATS_ID, "Slot=3"), "Not supported on this platform");
}

TEST_F(GePortTest, WrappersListPortsAndCounters)
{
    session.flags = MOX_SESSION_REST | MOX_SESSION_JSON;
    for (const auto& [name, leaf] :
         {std::pair("Zorvant_VFAllSwitchGigEPort", "lan-uplink"), std::pair("Zorvant_VFAllGigEStats", "22400000000")}) {
        const auto request = requestFor(*MOX_getClassByName(name), Form::Json, "EnumerateInstances");
        const auto reply = answerTo(session, wwn, request).reply;
        EXPECT_NE(reply.find(leaf), reply.npos) << reply.substr(0, 1000);
    }
}

TEST_F(GePortTest, FlexPortsChangeTheirProtocol)
{
    const auto& flex = ZORVANT_FLEXPORT_ID;
    EXPECT_EQ(run(MOX_OP_SET, flex, "slotport=1/12 protocol=EtherNet"), "");
    EXPECT_EQ(list(flex, "slotport protocol"), "1/12 ethernet\n1/13 fibrechannel\n");
    EXPECT_EQ(run(MOX_OP_SET, flex, "slotport=1/12 protocol=fc"), "Invalid protocol");
    EXPECT_EQ(run(MOX_OP_SET, flex, "slotport=1/2 protocol=ethernet"), "The protocol of this port cannot be changed");
    EXPECT_EQ(run(MOX_OP_GET, flex, "slotport=1/2"), "Port is not a flexport.");
    EXPECT_EQ(run(MOX_OP_GET, flex, "slotport=1/70"), "invalid port number.");
}

} // namespace
} // namespace mox::test
