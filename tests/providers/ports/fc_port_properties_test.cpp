// The many properties of an FC port, in tables.
#include <set>

#include <mox/port_texts.h>

#include "platform/system/files.h"
#include "tarix/port_address.h"
#include "tarix/port_link.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/ficon/ficon.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/ports/trunks.h"
#include "tests/providers/ports/fc_port_test.h"

using namespace mox;
using namespace mox::test;

namespace {

constexpr char fcPort[] = "SwitchFCPort";

struct Reading {
    const char* port;
    const char* property;
    const char* value;
};

class PortPropertiesTest : public FcPortTest {
protected:
    using FcPortTest::FcPortTest;

    void expectValues(const std::vector<Reading>& readings)
    {
        for (const auto& [port, property, expected] : readings)
            EXPECT_EQ(value(port, property), expected) << port << ' ' << property;
    }

    // All ports with all properties, for any kind of session.
    std::vector<InstancePtr> allPorts()
    {
        const auto selection = make(fcPort);
        MOX_Session plain = session;
        plain.flags = 0;
        EXPECT_RESULT(MOX_AddAllProperties(&plain, selection.get()), MOX_SUCCESS, "");
        MOX_InstanceList list = nullptr;
        EXPECT_RESULT(MOX_EnumerateSelectedInstances(&session, &ZORVANT_SWITCHFCPORT_ID, wwn, &list, selection.get()),
                      MOX_SUCCESS, "");
        return owned(list);
    }

    void useRest() { session.flags = MOX_SESSION_REST; }
};

class BaseSwitchPortTest : public PortPropertiesTest {
protected:
    BaseSwitchPortTest() : PortPropertiesTest(tarix::Preset::Chassis) { enter(3); }
};

TEST_F(PortPropertiesTest, PlainClientsReadEachPortsOwnValues)
{
    expectValues({
        {"0/0", "Speed", "32000000000"},
        {"0/0", "ProtocolSpeed", "32-gfc"},
        {"0/0", "AutoSense", "1"},
        {"0/24", "Speed", "0"},
        {"0/24", "ProtocolSpeed", "auto-negotiated"},
        {"0/0", "MaxProtocolSpeed", "32-gfc"},
        {"0/53", "MaxSpeed", "-"},
        {"0/0", "Location", "0/A/0"},
        {"0/0", "SupportedPortStates", "Online|Offline|Testing|Faulty"},
        {"0/0", "BBCredits", "8"},
        {"0/0", "DesiredBBCredits", "0"},
        {"0/20", "DesiredBBCredits", "20"},
        {"0/20", "TxLinkRouteCost", "500"},
        {"0/20", "RestActualDistance", "12"},
        {"0/16", "RestActualDistance", "lt 2"},
        {"0/0", "RestActualDistance", "-"},
        {"0/24", "ActualDistance", "65535"},
        {"0/3", "PIDHEX", "0x010300"},
        {"0/3", "ClassOfService", "12"},
        {"0/20", "ClassOfService", "13"},
        {"0/0", "RateLimitCapability", "3"},
        {"0/0", "HealthState", "online"},
        {"0/0", "Health", "healthy"},
        {"0/0", "PortFPIState", "FPIState=0"},
        {"0/0", "QsfpUnitNumber", "-1"},
        {"0/9", "Octetrange", "8,9,10,11,12,13,14,15"},
        {"0/0", "isPortFECState", "Active"},
        {"0/0", "PortEncCmpSpeed", "-1"},
        {"0/20", "Authentication", "type DHCHAP, hash SHA256, group 4"},
        {"0/50", "segmentation_reason", "zone conflict"},
        {"0/20", "segmentation_reason", ""},
        {"0/0", "segmentation_reason", "-"},
        {"0/51", "DPortCfg", "1"},
        {"0/28", "portDisableReason", "None"},
        {"0/3", "isSwapped", "0"},
        {"0/0", "lightState", "STEADY_GREEN"},
        {"0/26", "BoundAddressList", "bound-address=0x1a00"},
        {"0/0", "AreaList", "-"},
        {"0/0", "EXPortEdgeFabricID", "-"},
        {"0/0", "EXPortPIDFormat", "3"},
        // Only for REST clients:
        {"0/0", "Neighbor", ""},
        {"0/0", "BufferUsage", "-"},
        {"0/54", "lagName", "-"},
        {"0/0", "PortScn", ""},
    });
    read(fcPort, {{"SlotPort", "0/0"}, {"IsTrunkable", ""}, {"faultDelay", ""}, {"fportbuffers", ""}});
    EXPECT_EQ(last->find("IsTrunkable")->id->type, mox_ptype_uint8);
    EXPECT_EQ(last->find("faultDelay")->id->type, mox_ptype_boolean);
    EXPECT_EQ(last->find("fportbuffers")->id->type, mox_ptype_boolean);
}

TEST_F(PortPropertiesTest, RestClientsAlsoReadNeighboursAndBuffers)
{
    useRest();
    tarix::currentSwitch()->part<tarix::Fabric>().devices.push_back({0x010001, {0xc0, 1}, {0xc1, 1}, "guest", 0});
    tarix::addFcLag("fast", {"0/24", "0/6"});
    expectValues({
        {"0/0", "Neighbor", "wwn=10:00:02:0a:0b:01:00:00|wwn=c0:01:00:00:00:00:00:00"},
        {"0/0", "NeighborNodeWWN", "20:00:02:0a:0b:01:00:00"},
        {"0/0", "NeighborSlotPort", "-"},
        {"0/20", "Neighbor", "wwn=20:14:02:0a:0b:00:02:03"},
        {"0/20", "NeighborSlotPort", "0/20"},
        {"0/20", "NeighborPortIndex", "20"},
        {"0/20", "NeighborSwitchName", "edge3"},
        {"0/50", "NeighborSwitchName", ""},
        {"0/51", "NeighborSwitchName", "-"},
        {"0/24", "Neighbor", ""},
        {"0/24", "NeighborNodeWWN", "-"},
        {"0/0", "BufferUsage", "8"},
        {"0/24", "AvgBufferTxUsage", "-"},
        {"0/20", "BuffersNeeded", "20"},
        {"0/54", "lagName", "backup"},
        {"0/6", "lagMemberLinkStatus", "up"},
        {"0/24", "lagMemberLinkStatus", "down"},
        {"0/0", "PortScn", "f-port"},
        {"0/50", "PortScn", "segmented"},
        {"0/0", "LeDomain", "65535"},
        {"0/0", "IsAppHdrRest", "-"},
    });
    tarix::fail("fportBufferAlloc", -1);
    EXPECT_VALUES(read(fcPort, {{"SlotPort", "0/0"}, {"BufferUsage", ""}, {"Speed", ""}}), {"BufferUsage", "-"},
                  {"Speed", "32000000000"}, {"error", "SlotPort: Buffer allocated for given port not available."});
}

TEST_F(PortPropertiesTest, PortsOfOtherKindsLackValues)
{
    useRest();
    record(1).attributes = PortRecord::ICL;
    record(20).attributes = PortRecord::VE_PORT;
    record(2).kind = PortRecord::E_PORT | PortRecord::LOGICAL;
    model(3).capabilities = {0, PortCapability::speed50.mask};
    tarix::currentSwitch()->ports.fc[4] |= PortMap::FCOE;
    expectValues({
        {"0/1", "IsNPIVEnabled", "-"},
        {"0/1", "PID", "0"},
        {"0/1", "AddressBindingMode", "-"},
        {"0/1", "npivflogilogout", "-"},
        {"0/20", "MaxSpeed", "-"},
        {"0/20", "CongestionSignal", "-"},
        {"0/20", "BufferUsage", "-"},
        {"0/20", "LeDomain", "-"},
        {"0/2", "ProtocolSpeed", "not-established"},
        {"0/2", "BBCredits", "65535"},
        {"0/2", "SupportedPortTypes", "E Port"},
        {"0/2", "Health", "not monitored"},
        {"0/3", "MaxSpeed", "-"},
        {"0/3", "isPortFECEnabled", "65535"},
        {"0/3", "isPortFEC10G16G", "-"},
        {"0/3", "creditrecovery", "-"},
        {"0/3", "OctetspeedcomboRest", "-"},
        {"0/4", "MaxProtocolSpeed", "10-gfc"},
        {"0/4", "AreaList", "area=0x0400"},
    });
    ASSERT_TRUE(writeFile("/etc/tarix/ag_platform.0", ""));
    model(5).configuration[PortConfig::nport.word] |= PortConfig::nport.mask;
    expectValues({
        {"0/5", "NPIVLoginLimitRest", "-"},
        {"0/5", "PIDHEX", "0x010500"},
        {"0/24", "PID", "0"},
        {"0/5", "Neighbor", "wwn=10:00:02:0a:0b:01:00:05"},
        {"0/6", "Neighbor", "wwn=10:00:02:0a:0b:01:00:06"},
    });
    EXPECT_EQ(change("0/5", {{"IsNPIVEnabled", "0"}}), "IsNPIVEnabled: Not Applicable for N-ports");
    EXPECT_EQ(change("0/1", {{"NPIVLoginLimit", "9"}}), "NPIVLoginLimit: Not Applicable for ICL ports");
    EXPECT_EQ(change("0/2", {{"RateLimit", "200"}}), "RateLimit: Port Operation Invalid forlogical Eport");
}

TEST_F(PortPropertiesTest, AFailedQuestionShowsNoWrongValue)
{
    const struct {
        const char* call;
        const char* property;
        const char* value;
        const char* error = "-";
    } cases[] = {
        {"fportGetCapBm", "MaxSpeed", "0", "MaxSpeed: portGetCapBm failed"},
        {"fportGetCfgBm", "ISLModeEnable", "0", "ISLModeEnable: portGetCfgBm failed"},
        {"fportLxDistance", "EstimatedDistance", "65535"},
        {"fportBufferAlloc", "FrameSize", "4294967295"},
        {"fportEncCompStatus", "PortCompression", "-7"},
        {"fportEncCompStatus", "PortCfgEncrypt", "-"}, // "false", sent back, would turn it off
        {"fportGetCfgBm", "IsTrunkableV2", "-"},
        {"fportGetCfgBm", "PortTypeStr", "-"},
        {"fportPersistentlyDisabled", "IsPersistentlyDisabled", "-"},
        {"portQos_state", "isQOSEnabled", "-"},
        {"fportGetNpivLimit", "NPIVLoginLimit", "-"},
        {"fportGetBaudrate", "ProtocolSpeed", "-"},
        {"getSamData", "HealthState", "Unmonitored"},
        {"getString", "Health", "unknown"},
        {"authProtocolType", "Authentication", "error"},
        {"fportAddressShow", "BoundAddressList", "",
         "BoundAddressList: The address of the port is not available. (warning)"},
    };
    for (const auto& [call, property, value, error] : cases) {
        tarix::fail(call, -7);
        EXPECT_VALUES(read(fcPort, {{"SlotPort", "0/0"}, {property, ""}}), {property, value}, {"error", error}) << call;
    }
}

// Each change is made on a new switch. Properties that are not read back under their own name have other tests.
TEST_F(PortPropertiesTest, ChangesAreReadBack)
{
    const struct {
        const char* property;
        const char* wanted;
        const char* alike = property; // another property that shows the same value
        const char* port = "0/5";
    } cases[] = {
        {"Speed", "8000000000"},
        {"ProtocolSpeed", "16-gfc"},
        {"EportDisable", "1", "IsEPortDisabled"},
        {"ISLModeEnable", "1", "ISLModeEnableV2"},
        {"ISLModeEnableV2", "1"},
        {"TRUNK_ENABLED", "0", "IsTrunkable"},
        {"IsTrunkable", "0", "IsTrunkableV2"},
        {"IsTrunkableV2", "0"},
        {"IsCreditSharingEnabled", "1"},
        {"BBCreditsEnabled", "1"},
        {"LinkDistance", "3"},
        {"PortAddress", "16875520" /* 0x1018000 */},
        {"IsNPIVEnabled", "0", "IsNPIVEnabledV2"},
        {"IsNPIVEnabledV2", "0"},
        {"NPIVLoginLimit", "20", "NPIVLoginLimitRest"},
        {"NPIVLoginLimitRest", "255"},
        {"RateLimit", "3000", "RateLimitRest"},
        {"RateLimitRest", "16000"},
        {"isQOSEnabled", "0", "isQOSEnabledV2"},
        {"isQOSEnabledV2", "0"},
        {"CSCTLEnabledRest", "1", "CSCTLEnabled"},
        {"CSCTLEnabledRestV2", "1"},
        {"CSCTLEnabled", "1"},
        {"portAutoDisable", "1", "portAutoDisableV2"},
        {"portAutoDisableV2", "1"},
        {"padEvent", "21"},
        {"portPELKDisableReason", "40"},
        {"portPELKpersistentDisableReason", "41"},
        {"portDisableReason", "sixteen letters.", "portDisableReason", "0/28"},
        {"EportCredits", "12"},
        {"PortBeacon", "1"},
        {"DPortCfg", "1", "DPortCfgV2"},
        {"DPortCfgV2", "1"},
        {"Octetspeedcombo", "2"},
        {"OctetspeedcomboRest", "3"},
        {"OctetspeedcomboRestStr", "2g-4g-8g-10g-mode"},
        {"PortCfgEncrypt", "1", "PortEncryptionActive", "0/20"},
        {"PortCfgEncryptV2", "1", "PortEncryptionActiveV2", "0/20"},
        {"PortCfgCompress", "1", "PortCfgCompressActiveV2", "0/20"},
        {"PortCfgCompressV2", "1"},
        {"IsMirrorPortRest", "1", "IsMirrorPort"},
        {"IsMirrorPortRestv2", "1"},
        {"IsMirrorPort", "1"},
        {"IsAppHdrRest", "1", "IsAppHdrRest", "0/53"},
        {"isPortTTSEnabled", "1", "isPortFECviaTTS"},
        {"isPortNonDFEEnabled", "1"},
        {"isPortFEC10G16G", "0", "isPortFECEnabled"},
        {"isPortFEC10G16GV2", "0", "fecenforced"},
        {"FillWord", "3"},
        {"PortPeerBeacon", "1", "PortPeerBeaconRest"},
        {"PortPeerBeaconRest", "1"},
        {"portTdz", "1", "portTdzV2"},
        {"portTdzV2", "1"},
        {"isSimPort", "1", "isSimPortV2"},
        {"isSimPortV2", "1"},
        {"fportbuffers", "16", "ResvBBCredits"},
        {"CleanAddress", "1"},
        {"CongestionSignal", "0"},
        {"faultDelay", "1", "faultDelayV2"},
        {"faultDelayV2", "1"},
        {"creditrecovery", "0", "creditrecoveryenforced"},
        {"CreditRecoveryV2", "0"},
        {"rscndisabled", "1", "rscnDisabledV2"},
        {"rscnDisabledV2", "1"},
        {"lostovmode", "1"},
        {"lostovmodestr", "enabled-all"},
        {"ApplicationServerAccess", "no-access"},
        {"EnhancedFabricConfigurationServerAccess", "read-only"},
        {"FabricConfigurationServerAccess", "write-only"},
        {"FabricDeviceManagementInterfaceAccess", "read-only"},
        {"FabricZoneServerAccess", "read-only"},
        {"UnzonedNameServerAccess", "no-access"},
    };
    for (const auto& [property, wanted, alike, port] : cases) {
        tarix::reset();
        EXPECT_NE(value(port, property), wanted) << property;
        EXPECT_EQ(change(port, {{property, wanted}}), "");
        EXPECT_EQ(value(port, property), wanted) << property;
        EXPECT_EQ(value(port, alike), wanted) << alike;
    }
}

TEST_F(PortPropertiesTest, EveryWritablePropertyHasARule)
{
    const auto all = object(ZORVANT_SWITCHFCPORT_ID);
    EXPECT_RESULT(MOX_AddAllProperties(&session, all.get()), MOX_SUCCESS, "");
    for (const auto& known : all->properties) {
        const auto& descriptor = *known->id;
        if (descriptor.isKey || descriptor.access == MOX_READ)
            continue;
        EXPECT_LACKS(change("0/30", {{descriptor.name, ""}}), "Operation not supported");
    }
}

TEST_F(PortPropertiesTest, SettingsOfOneRequestAreAllStored)
{
    EXPECT_EQ(
        change("0/20",
               {{"LinkDistance", "6"}, {"EstimatedDistance", "50"}, {"vcXltLinkInit", "1"}, {"FrameSize", "1024"}}),
        "");
    EXPECT_EQ(change("0/16", {{"LinkDistance", "6"}, {"configuredDesiredBBCredits", "400"}}), "");
    EXPECT_EQ(
        change(
            "0/5",
            {{"BBCreditsEnabled", "1"}, {"ResvBBCredits", "24"}, {"OctetspeedcomboRest", "2"}, {"isQOSEnabled", "0"}}),
        "");
    expectValues({
        {"0/20", "IsLongDistanceCapable", "7"},
        {"0/20", "IsLongDistanceCapableString", "ls"},
        {"0/20", "EstimatedDistance", "50"},
        {"0/20", "vcXltLinkInitV2", "1"},
        {"0/20", "FrameSize", "1024"},
        {"0/20", "RecommendedBuffers", "806"},
        {"0/16", "configuredDesiredBBCredits", "400"},
        {"0/16", "RestActualDistance", "-"},
        {"0/5", "ResvBBCredits", "24"},
        {"0/2", "MaxSpeed", "10000000000"},
    });
    EXPECT_EQ(change("0/5", {{"qosConfig", "1"}}), "");
    EXPECT_EQ(change("0/20", {{"isPortCfgDefault", "1"}}), "");
    expectValues({{"0/5", "isQOSEnabled", "1"}, {"0/20", "IsLongDistanceCapableString", "disabled"}});
}

TEST_F(PortPropertiesTest, EachRefusalHasItsReasonAndLeavesTheRestAlone)
{
    constexpr char range[] = "Invalid range as input", byPlatform[] = "The value is not valid";
    const struct {
        std::string property;
        const char* wanted;
        const char* error;
    } cases[] = {
        {"IsTrunkable", "2", "invalid parameter"},
        {"PortAddress", "33554464" /* 0x2000020 */, "Invalid range."},
        {"PortAddress", "16777984" /* 0x1000300 */, "The address is taken. The area 0x0300 is assigned to port 3"},
        {"NPIVLoginLimit", "256", "A port takes 1 to 255 logins"},
        {"RateLimitRest", "1234", "Invalid speed as input"},
        {"RateLimit", "1234", byPlatform},
        {"CSCTLEnabledRest", "2", range},
        {"IsMirrorPortRest", "2", range},
        {"isPortNonDFEEnabled", "2", range},
        {"isPortFEC10G16G", "-1", range},
        {"creditrecovery", "2", range},
        {"padEvent", "32", byPlatform},
        {"OctetspeedcomboRest", "0", byPlatform},
        {"lostovmodestr", "Enabled-All", byPlatform},
        {"FabricZoneServerAccess", "all", byPlatform},
        {"IsAppHdrRest", "1", "This port cannot add application headers"},
    };
    for (const auto& [property, wanted, error] : cases) {
        tarix::reset();
        EXPECT_EQ(change("0/5", {{property, wanted}, {"CleanAddress", "1"}}), property + ": " + error);
        EXPECT_EQ(value("0/5", "CleanAddress"), "1") << property;
    }
    tarix::fail("portCfgSetNPIVPort", -16);
    EXPECT_EQ(change("0/5", {{"IsNPIVEnabled", "0"}, {"creditrecovery", "0"}}),
              "IsNPIVEnabled: This port does not support the setting");
    EXPECT_EQ(value("0/5", "creditrecovery"), "0");

    EXPECT_EQ(change("0/16", {{"PortPeerBeacon", "1"}}), "");
    EXPECT_EQ(change("0/17", {{"PortBeacon", "1"}}), "PortBeacon: The peer beacon of port 16 is on");
}

TEST_F(PortPropertiesTest, OnlyARefusedReasonEndsTheSet)
{
    EXPECT_EQ(change("0/6", {{"portPELKDisableReason", "40"}}), "");
    const struct {
        const char* port;
        const char* reason;
        std::string error;
    } cases[] = {
        {"0/5", "spare", "portDisableReason: port not disabled."},
        {"0/6", "spare", "portDisableReason: system defined disable reason cannot be changed."},
        {"0/28", "seventeen letters", "portDisableReason: invalid length for disable reason."},
        {"0/28", "spare", ""},
    };
    for (const auto& [port, reason, error] : cases) {
        EXPECT_EQ(change(port, {{"FillWord", "2"}, {"portDisableReason", reason}}), error);
        EXPECT_EQ(value(port, "FillWord"), error.empty() ? "2" : "0");
    }
    EXPECT_EQ(change("0/8", {{"RequestedState", "6"}, {"portDisableReason", "Nonessential"}}),
              ""); // begins like "None"
    EXPECT_EQ(value("0/8", "portDisableReason"), "Nonessential");
}

TEST_F(PortPropertiesTest, ChangesHaveConsequences)
{
    EXPECT_EQ(change("0/20", {{"IsEPortDisabled", "1"}}), "");
    EXPECT_EQ(change("0/16", {{"RequestedState", "6"}}), "");
    expectValues(
        {{"0/20", "OperationalStatusStr", "offline"}, {"0/16", "Trunked", "0"}, {"0/17", "TrunkMaster", "17"}});
    EXPECT_EQ(change("0/20", {{"EportDisable", "0"}}), "");
    EXPECT_EQ(change("0/16", {{"RequestedState", "2"}}), "");
    expectValues({{"0/20", "OperationalStatusStr", "online"}, {"0/16", "TrunkMaster", "17"}});
    EXPECT_EQ(change("0/17", {{"IsTrunkable", "0"}}), "");
    expectValues({{"0/17", "OperationalStatusStr", "online"}, {"0/17", "Trunked", "0"}, {"0/16", "TrunkMaster", "16"}});

    EXPECT_EQ(change("0/1", {{"IsNPIVEnabled", "1"}}), "");
    EXPECT_EQ(record(1).transitions, 0u);
    EXPECT_EQ(change("0/1", {{"IsNPIVEnabled", "0"}}), "");
    EXPECT_EQ(record(1).transitions, 2u);

    tarix::currentSwitch()->part<tarix::Ficon>().managed = true;
    EXPECT_EQ(change("0/2", {{"portPELKDisableReason", "40"}}), "");
    EXPECT_EQ(change("0/20", {{"PortCfgCompress", "1"}, {"PortDecom", "1"}}), "");
    EXPECT_EQ(tarix::journal(tarix::Event::Sent),
              (Texts{"ficu notice 1 2 40 2", "flow filters 20 on", "ficu notice 2 1 -1 20"}));
    EXPECT_EQ(value("0/20", "IsPersistentlyDisabled"), "1");
}

TEST_F(PortPropertiesTest, APortWithSeveralAreasShowsAllItsAddresses)
{
    auto& addressing = tarix::model().part<tarix::AreaAddressing>();
    addressing.isDynamic = true;
    EXPECT_EQ(change("0/5", {{"PortAddress", "16875520" /* 0x1018000 */}}), "");
    expectValues({
        {"0/5", "BoundAddressList",
         "bound-address=0x8000|bound-address=0x8040|bound-address=0x8080|bound-address=0x80c0"},
        {"0/5", "UserBoundEnabled", "1"},
        {"0/6", "UserBoundEnabled", "0"},
    });
    addressing.has8Bits = true;
    expectValues({{"0/5", "BoundAddressList", "bound-address=0x8000"}, {"0/5", "AddressBindingMode", "8-bit"}});

    tarix::fail("fportGetBaseAreaPidCount", -22);
    EXPECT_VALUES(read(fcPort, {{"SlotPort", "0/5"}, {"BoundAddressList", ""}, {"Location", ""}}), {"Location", ""},
                  {"error", "BoundAddressList: Internal error, please try after sometime"});
}

// The first call for each table fails. A second one would succeed, and show in the last row.
TEST_F(PortPropertiesTest, TablesOfTheSwitchAreFetchedOnce)
{
    model(63).part<tarix::PortSettings>().latency = 2;
    EXPECT_EQ(value("0/63", "PortFPIState"), "FPIState=2");
    for (const char* call : {"getSamData", "hwMsGetHwHealthData", "md_get_ports_latency"})
        tarix::fail(call, -7);
    EXPECT_VALUES(shown(*allPorts().at(63)), {"HealthState", "Unmonitored"}, {"Health", "Monitoring error -7"},
                  {"PortFPIState", "FPIState=0"});
}

TEST_F(BaseSwitchPortTest, AMemberOfAnFPortTrunkShowsNoMaster)
{
    enter(1);
    expectValues({{"1/29", "TrunkMaster", "65535"}, {"1/29", "Trunked", "0"}});
}

TEST_F(BaseSwitchPortTest, ExPortsTellOfTheirFabrics)
{
    useRest();
    expectValues({
        {"2/20", "PortTypeStr", "ex-port"},
        {"2/20", "EXPortEdgeFabricID", "50"},
        {"2/24", "NeighborFabricName", "fabric60"},
        {"2/20", "DestFabPrincipalWwn", "10:00:02:0a:0b:00:03:32"},
        {"2/20", "NbrSwitchIpV4", "198.51.100.50"},
        {"2/20", "NbrSwitchIpV6", "2001:db8::32"},
        {"2/20", "NeighborSwitchName", "edge50"},
        {"2/20", "NeighborPortIndex", "68"},
        {"2/20", "Neighbor", "wwn=20:44:02:0a:0b:00:03:32"},
        {"2/20", "EXPortPIDFormat", "1"},
        {"2/20", "segmentation_reason", "-"},
    });
    EXPECT_EQ(change("2/20", {{"EXPortEdgeDomainID", "161"},
                              {"EXPortRATOV", "9000"},
                              {"EXPortEDTOV", "1500"},
                              {"EXPortPIDFormat", "2048"},
                              {"EXPortInteropmode", "2"},
                              {"EXPortNegotiateFabricParam", "0"},
                              {"FcRouterPortCost", "10000"}}),
              "");
    expectValues({
        {"2/20", "EXPortEdgeDomainID", "161"},
        {"2/20", "EXPortRATOV", "9000"},
        {"2/20", "EXPortEDTOV", "1500"},
        {"2/20", "EXPortPIDFormat", "2"},
        {"2/20", "EXPortInteropmode", "2"},
        {"2/20", "EXPortNegotiateFabricParam", "0"},
        {"2/20", "FCRRouterPortCost", "10000"},
        {"2/20", "EXPortFabricID", "50"},
    });
    EXPECT_EQ(change("2/20", {{"EXPortPIDFormat", "1"}}), ""); // as a Get shows it
    expectValues({{"2/20", "EXPortPIDFormat", "1"}});

    tarix::fail("isw_get_ex_cfg", -7); // not called by an enumeration, which reads the whole table
    EXPECT_EQ(shown(*allPorts().at(8))["EXPortEdgeFabricID"], "60");
    EXPECT_EQ(value("2/20", "EXPortRATOV"), "object: FC router error -7; EXPortRATOV: FC router error -7");
}

TEST_F(BaseSwitchPortTest, EveryPropertyHasAValueOnSomePort)
{
    useRest();
    std::set<std::string> all;
    std::set<std::string> withValue;
    const auto look = [&] {
        for (const auto& port : allPorts()) {
            EXPECT_EQ(errorsOf(*port), "");
            for (const auto& property : port->properties) {
                all.insert(property->id->name);
                if (!property->unsupported)
                    withValue.insert(property->id->name);
            }
        }
    };
    look();
    tarix::reset();
    enter(0);
    look();
    EXPECT_EQ(all.size(), 235u);
    std::erase_if(all, [&](const std::string& name) { return withValue.contains(name); });
    EXPECT_EQ(all, std::set<std::string>{});
}

TEST(SegmentationTexts, EachReasonIsFollowedByItsDetail)
{
    const struct {
        uint32_t reason;
        uint32_t detail;
        std::string text;
    } cases[] = {
        {2, 0, "(incompatible)"},           {2, 35, R"(("Tachyon compatibility mode" incompatible))"},
        {2, 63, "(Unknown incompat)"},      {20, 0, "(ESC mismatch, Unknown)"},
        {20, 6, "(ESC mismatch, Unknown)"}, {10, 2, "(ESA - SCC policy mismatch)"},
        {3, 9, "(domain overlap)"},         {5, 0, ""},
    };
    for (const auto& [reason, detail, text] : cases) {
        char buffer[64] = "> ";
        EXPECT_EQ(segReasonPrt(detail << 16 | reason, buffer, 2, sizeof buffer), 2 + std::ssize(text));
        EXPECT_EQ(buffer, "> " + text);
    }
    char small[6] = "";
    EXPECT_EQ(segReasonPrt(1, small, 0, sizeof small), 10);
    EXPECT_STREQ(small, "(loop");
}

} // namespace
