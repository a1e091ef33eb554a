#include "platform/switch/wwn.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/standin/monitoring/devices.h"
#include "tests/providers/monitoring/monitoring_test.h"

namespace mox::test {
namespace {

constexpr char quarantined[] = "QuarantinedDevices";
constexpr char quarantine[] = "SddQuarantine";

using Devices = MonitoringTest;

class GatewayDevices : public MonitoringTest {
protected:
    GatewayDevices() : MonitoringTest(tarix::Preset::Gateway) {}
};

TEST_F(Devices, TheQuarantineListsLocalAndRemoteDevices)
{
    tarix::model().ports.at(1).name = "slow host";
    state<tarix::Zoning>().defined = {{"a1", {"alias", {"1,1"}}}, {"a2", {"alias", {"1,1"}}}};
    state<tarix::Dashboard>().remoteQuarantined = {
        {0x02ab00, {}, {}, 171, AVQDeviceRecord::REMOTE | AVQDeviceRecord::BEHIND_GATEWAY}};
    EXPECT_VALUES(list(quarantined).at(0), {"portId", "0x010100"}, {"Locality", "LOCAL"}, {"portName", "slow host"},
                  {"zoneAliases", "alias-name=a1|alias-name=a2"});
    EXPECT_VALUES(read(quarantined, {{"portIndex", "171"}, {"portId", "0x02AB00"}}), {"Locality", "REMOTE(AG)"},
                  {"portName", "-"}, {"zoneAliases", "-"});
    EXPECT_VALUES(read(quarantined, {{"portIndex", "1"}, {"portId", "0x02AB00"}}), {"error", "10020"});
    tarix::fail("nsGetAllAVQDeviceFourTuples", -1, 2);
    EXPECT_EQ(columns(list(quarantined), "portIndex"), Texts{"Failed to get the quarantined devices"});
    EXPECT_VALUES(read(quarantined, {{"portIndex", "1"}, {"portId", "10100"}}),
                  {"error", "Failed to get the quarantined devices"});
    tarix::fail("portGetName", -1, 3);
    EXPECT_EQ(columns(list(quarantined), "portIndex"), (Texts{"1", "171"}));
    EXPECT_VALUES(list(quarantined).at(0), {"portName", "-"}, {"zoneAliases", "alias-name=a1|alias-name=a2"});
    EXPECT_VALUES(read(quarantined, {{"portIndex", "1"}, {"portId", "10100"}}), {"error", "10025"});
}

TEST_F(Devices, AClearedPortLeavesTheQuarantine)
{
    state<tarix::Dashboard>().quarantinedPorts = {1, 2, 3};
    const std::pair<Values, const char*> refused[] = {
        {{{"Action", "clear-al"}}, "10022"},
        {{{"Action", "clear"}}, "object: Port index is missing from the input"},
        {{{"Action", "clear-all"}, {"portIndex", "1"}}, "object: Invalid parameter port-index for action clear-all"},
        {{{"Action", "clear"}, {"portIndex", "64"}, {"Force", "1"}}, "10021"},
        {{{"Action", "clear"}, {"portIndex", "4294967295"}, {"Force", "1"}}, "10021"},
        {{{"Action", "clear"}, {"portIndex", "5"}}, ""},
    };
    for (const auto& [values, error] : refused)
        EXPECT_EQ(call(quarantine, {values}), error);
    tarix::fail("sddqClear", 0, 2);
    EXPECT_EQ(call(quarantine, {{{"Action", "clear"}, {"portIndex", "5"}, {"Force", "1"}}}), "10024");
    EXPECT_EQ(call(quarantine, {{{"Action", "clear-all"}}}), "10024");
    tarix::fail("getQuarantGrpBmp", -1, 2);
    EXPECT_EQ(call(quarantine, {{{"Action", "clear"}, {"portIndex", "2"}}}), ""); // there are no sets
    EXPECT_EQ(call(quarantine, {{{"Action", "clear-all"}, {"Force", "1"}}}), "10024");

    EXPECT_EQ(call(quarantine, {{{"Action", "CLEAR"}, {"portIndex", "2"}}}), "");
    EXPECT_EQ(columns(list(quarantined), "portIndex"), (Texts{"1", "3"}));
    EXPECT_EQ(call(quarantine, {{{"Action", "clear-all"}}}), "");
    EXPECT_EQ(columns(list(quarantined), "portIndex"), Texts{"10020"});
}

TEST_F(Devices, LoginsAreRebalanced)
{
    constexpr char logins[] = "PelkDeviceLogin";
    constexpr char rebalance[] = "DeviceLoginRebalance";
    auto device = list(logins).at(0);
    EXPECT_VALUES(device, {"state", "imbalanced"}, {"masterPort", "0/0"}, {"ports", "port=0/0(5)|port=0/1(1)"});
    tarix::fail("devLoginShow", MD_BAD_OPTIONS);
    EXPECT_VALUES(read(logins, {{"nodeWwn", device["nodeWwn"]}}), {"error", "40"});
    EXPECT_EQ(call(rebalance, {{{"nodeWwn", ""}}}), "Value for node wwn is missing");
    EXPECT_EQ(call(rebalance, {{{"nodeWwn", "host"}}}), "Invalid WWN specified");
    EXPECT_EQ(call(rebalance, {{{"nodeWwn", wwnText(otherWwn)}}}), "Rebalance action for the port group has failed");
    EXPECT_EQ(call(rebalance, {{{"nodeWwn", device["nodeWwn"]}}}), "");
    EXPECT_VALUES(read(logins, {{"nodeWwn", device["nodeWwn"]}}), {"ports", "port=0/0(3)|port=0/1(3)"});
    EXPECT_VALUES(read(logins, {{"nodeWwn", wwnText(otherWwn)}}), {"error", "10019"});
    state<tarix::WatchedDevices>().logins.clear();
    EXPECT_TRUE(list(logins).empty());
}

TEST_F(Devices, ApplicationsAreSelectedByQueries)
{
    constexpr char id[] = "applicationServerDevice";
    const std::pair<Values, Texts> cases[] = {
        {{}, {"1", "2", "3"}},
        {{{"n-port-id", "0X010100"}}, {"1", "2"}},
        {{{"entity-id-ascii", "vm-ledger"}}, {"1", "3"}},
        {{{"entity-id-ascii", "vm-ledger"}, {"n-port-id", "0x010200"}}, {"3"}},
        {{{"n-port-id", "0x010200"}, {"entity-id-ascii", "vm-mail"}}, {}},
        {{{"application-id", "2"}, {"n-port-id", "0x010100"}}, {"2"}},
        {{{"application-id", "2"}}, {"Query must also include an n-port-id"}},
        {{{"application-id", "4294967298"}}, {"Invalid application-id property"}},
        {{{"n-port-id", "0x10100"}}, {"Invalid n-port-id property"}},
        {{{"entity-id-ascii", std::string(256, 'e')}}, {"Invalid entity-id-ascii property"}},
        {{{"entity-id-ascii", "vm-mail"}, {"application-id", "2"}}, {"Query combination not supported"}},
    };
    for (const auto& [query, answer] : cases)
        EXPECT_EQ(columns(list(id, query), "APPLICATION_ID"), answer);
    EXPECT_VALUES(list(id).at(1), {"ENTITY_ID_HEX", "766d2d6d61696c"}, {"SYMBOLIC_DATA", ""});
    tarix::fail("appSrvrLibShmGetAppiaByFabric", -2);
    EXPECT_EQ(columns(list(id), "APPLICATION_ID"), Texts{"APPLICATION SERVER LIB error"});
}

TEST_F(Devices, FabricIncidentsAreListedWhenCounted)
{
    state<tarix::FabricIncidents>().segmentations[19] = 4;
    tarix::model().records.switches[0].reconfigurationPort = 9;
    auto rows = list("FabricStatistics");
    ASSERT_EQ(rows.size(), 4u);
    EXPECT_VALUES(rows[0], {"FabricIncident", "e-port-offline-transition"}, {"IncidentCount", "3"},
                  {"LatestPortIndex", "9"}, {"LastEvent", "-"});
    EXPECT_EQ(rows[0]["TimeStamp"].size(), 25u);
    EXPECT_VALUES(rows[1], {"FabricIncident", "reconfiguration"}, {"LatestPortIndex", "-"});
    EXPECT_VALUES(rows[2], {"SegmentationReason", "zoning"}, {"LastEvent", "1"}, {"LatestPortIndex", "9"});
    EXPECT_VALUES(rows[3], {"SegmentationReason", "esc-detected-conflict"}, {"LastEvent", "0"}, {"TimeStamp", "-"});
    tarix::fail("FABRIC_IPC", -1);
    EXPECT_VALUES(list("FabricStatistics").at(0), {"error", "Failed to get fabric statistics"});
}

TEST_F(GatewayDevices, PortsShowTheirCongestionSignals)
{
    constexpr char fPorts[] = "ftcAGFport";
    auto& signalling = tarix::model().ports.at(1).part<tarix::PortSignalling>();
    signalling.congestion = 0x30000000;
    signalling.capabilities.signals = {{0x12, 7, 4}, {}};
    EXPECT_VALUES(read(fPorts, {{"PORT_INDEX", "1"}}), {"AG_MAPPED_N_PORT_INDEX", "16"},
                  {"CONGESTION_STATES", "congestion-state=credit-stall|congestion-state=lost-credit"},
                  {"APPLIED_SIGNALING_CAPABILITIES",
                   "tx-signal-capability=warning-and-alarm|tx-signal-cycle=7|tx-signal-scale=nanoseconds|"
                   "rx-signal-capability=none|rx-signal-cycle=0|rx-signal-scale=none"});
    EXPECT_VALUES(list(fPorts).at(0), {"CONGESTION_STATES", "congestion-state=none"},
                  {"N_PORT_DIAGNOSTIC_CAPABILITIES", "-"});
    EXPECT_VALUES(read(fPorts, {{"PORT_INDEX", "16"}}), {"error", "port-index entry not found"});
    EXPECT_VALUES(read(fPorts, {{"PORT_INDEX", "9999"}}), {"error", "invalid port-index property"});
    EXPECT_EQ(columns(list("ftcAGNport"), "FABRIC_NEIGHBOR_NOTIFICATION_CAPABILITIES"),
              (Texts{"capability=agpin", "", "", ""}));
    tarix::fail("ftcLibGetAgNportEntries", -3);
    EXPECT_EQ(columns(list("ftcAGNport"), "PORT_ID"), Texts{"FTC LIB error"});
}

TEST_F(GatewayDevices, TheQuarantineIsTheGateways)
{
    tarix::fail("nsGetAllAVQDeviceFourTuples", -1);
    EXPECT_VALUES(list(quarantined).at(0), {"portIndex", "1"}, {"Locality", "LOCAL"});
    tarix::fail("getBoundPortFromIndex", -1);
    EXPECT_EQ(columns(list(quarantined), "portIndex"), Texts{"10025"});
}

} // namespace
} // namespace mox::test
