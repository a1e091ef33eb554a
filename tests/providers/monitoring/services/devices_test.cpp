#include "platform/switch/wwn.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/standin/monitoring/devices.h"
#include "tests/providers/monitoring/services/services_test.h"

namespace mox::test {
namespace {

const auto& quarantined = ZORVANT_QUARANTINEDDEVICES_ID;
const auto& quarantine = ZORVANT_SDDQUARANTINE_ID;

using Devices = ServicesTest;

class GatewayDevices : public ServicesTest {
protected:
    GatewayDevices() : ServicesTest(tarix::Preset::Gateway) {}
};

TEST_F(Devices, TheQuarantineListsLocalAndRemoteDevices)
{
    tarix::model().ports.at(1).name = "slow host";
    state<tarix::Zoning>().defined = {{"a1", {"alias", {"1,1"}}}, {"a2", {"alias", {"1,1"}}}};
    state<tarix::Dashboard>().remoteQuarantined = {
        {0x02ab00, {}, {}, 171, AVQDeviceRecord::REMOTE | AVQDeviceRecord::BEHIND_GATEWAY}};
    EXPECT_SHOWS(list(quarantined).at(0), {"portId", "0x010100"}, {"Locality", "LOCAL"}, {"portName", "slow host"},
                 {"zoneAliases", "alias-name=a1,alias-name=a2"});
    EXPECT_SHOWS(get(quarantined, {{"portIndex", 171}, {"portId", "0x02AB00"}}), {"Locality", "REMOTE(AG)"},
                 {"portName", "(left out)"}, {"zoneAliases", "(left out)"});
    EXPECT_SHOWS(get(quarantined, {{"portIndex", 1}, {"portId", "0x02AB00"}}), {"error", "10020"});
    tarix::fail("nsGetAllAVQDeviceFourTuples", -1, 2);
    EXPECT_EQ(column(quarantined, "portIndex"), "Failed to get the quarantined devices");
    EXPECT_SHOWS(get(quarantined, {{"portIndex", 1}, {"portId", "10100"}}),
                 {"error", "Failed to get the quarantined devices"});
    tarix::fail("portGetName", -1, 3);
    EXPECT_EQ(column(quarantined, "portIndex"), "1 171");
    EXPECT_SHOWS(list(quarantined).at(0), {"portName", "(left out)"}, {"zoneAliases", "alias-name=a1,alias-name=a2"});
    EXPECT_SHOWS(get(quarantined, {{"portIndex", 1}, {"portId", "10100"}}), {"error", "10025"});
}

TEST_F(Devices, AClearedPortLeavesTheQuarantine)
{
    state<tarix::Dashboard>().quarantinedPorts = {1, 2, 3};
    const std::pair<Fields, const char*> refused[] = {
        {{{"Action", "clear-al"}}, "10022"},
        {{{"Action", "clear"}}, "Port index is missing from the input"},
        {{{"Action", "clear-all"}, {"portIndex", 1}}, "Invalid parameter port-index for action clear-all"},
        {{{"Action", "clear"}, {"portIndex", 64}, {"Force", 1}}, "10021"},
        {{{"Action", "clear"}, {"portIndex", 0xffffffff}, {"Force", 1}}, "10021"},
        {{{"Action", "clear"}, {"portIndex", 5}}, ""},
    };
    for (const auto& [fields, error] : refused)
        EXPECT_EQ(call(quarantine, fields), error);
    tarix::fail("sddqClear", 0, 2);
    EXPECT_EQ(call(quarantine, {{"Action", "clear"}, {"portIndex", 5}, {"Force", 1}}), "10024");
    EXPECT_EQ(call(quarantine, {{"Action", "clear-all"}}), "10024");
    tarix::fail("getQuarantGrpBmp", -1, 2);
    EXPECT_EQ(call(quarantine, {{"Action", "clear"}, {"portIndex", 2}}), "10024");
    EXPECT_EQ(call(quarantine, {{"Action", "clear-all"}, {"Force", 1}}), "10024");

    EXPECT_EQ(call(quarantine, {{"Action", "CLEAR"}, {"portIndex", 2}}), "");
    EXPECT_EQ(column(quarantined, "portIndex"), "1 3");
    EXPECT_EQ(call(quarantine, {{"Action", "clear-all"}}), "");
    EXPECT_EQ(column(quarantined, "portIndex"), "10020");
}

TEST_F(Devices, LoginsAreRebalanced)
{
    const auto& logins = ZORVANT_PELKDEVICELOGIN_ID;
    const auto& rebalance = ZORVANT_DEVICELOGINREBALANCE_ID;
    auto device = list(logins).at(0);
    EXPECT_SHOWS(device, {"state", "imbalanced"}, {"masterPort", "0/0"}, {"ports", "port=0/0(5),port=0/1(1)"});
    tarix::fail("devLoginShow", MD_BAD_OPTIONS);
    EXPECT_SHOWS(get(logins, {{"nodeWwn", device["nodeWwn"]}}), {"error", "40"});
    EXPECT_EQ(call(rebalance, {{"nodeWwn", ""}}), "Value for node wwn is missing");
    EXPECT_EQ(call(rebalance, {{"nodeWwn", "host"}}), "Invalid WWN specified");
    EXPECT_EQ(call(rebalance, {{"nodeWwn", wwnText(otherWwn)}}), "Rebalance action for the port group has failed");
    EXPECT_EQ(call(rebalance, {{"nodeWwn", device["nodeWwn"]}}), "");
    EXPECT_SHOWS(get(logins, {{"nodeWwn", device["nodeWwn"]}}), {"ports", "port=0/0(3),port=0/1(3)"});
    EXPECT_SHOWS(get(logins, {{"nodeWwn", wwnText(otherWwn)}}), {"error", "10019"});
    state<tarix::WatchedDevices>().logins.clear();
    EXPECT_EQ(list(logins), (std::vector<Shown>{{{"error", ""}}}));
}

TEST_F(Devices, ApplicationsAreSelectedByQueries)
{
    const auto& id = ZORVANT_APPLICATIONSERVERDEVICE_ID;
    const std::pair<Query, const char*> cases[] = {
        {{}, "1 2 3"},
        {{{"n-port-id", "0X010100"}}, "1 2"},
        {{{"entity-id-ascii", "vm-ledger"}}, "1 3"},
        {{{"entity-id-ascii", "vm-ledger"}, {"n-port-id", "0x010200"}}, "3"},
        {{{"n-port-id", "0x010200"}, {"entity-id-ascii", "vm-mail"}}, ""},
        {{{"application-id", "2"}, {"n-port-id", "0x010100"}}, "2"},
        {{{"application-id", "2"}}, "Query must also include an n-port-id"},
        {{{"application-id", "4294967298"}}, "Invalid application-id property"},
        {{{"n-port-id", "0x10100"}}, "Invalid n-port-id property"},
        {{{"entity-id-ascii", std::string(256, 'e')}}, "Invalid entity-id-ascii property"},
        {{{"entity-id-ascii", "vm-mail"}, {"application-id", "2"}}, "Query combination not supported"},
    };
    for (const auto& [query, answer] : cases)
        EXPECT_EQ(column(id, "APPLICATION_ID", query), answer);
    EXPECT_SHOWS(list(id).at(1), {"ENTITY_ID_HEX", "766d2d6d61696c"}, {"SYMBOLIC_DATA", ""});
    tarix::fail("appSrvrLibShmGetAppiaByFabric", -2);
    EXPECT_EQ(column(id, "APPLICATION_ID"), "APPLICATION SERVER LIB error");
}

TEST_F(Devices, FabricIncidentsAreListedWhenCounted)
{
    state<tarix::FabricIncidents>().segmentations[19] = 4;
    tarix::model().records.switches[0].reconfigurationPort = 9;
    auto rows = list(ZORVANT_FABRICSTATISTICS_ID);
    ASSERT_EQ(rows.size(), 4u);
    EXPECT_SHOWS(rows[0], {"FabricIncident", "e-port-offline-transition"}, {"IncidentCount", "3"},
                 {"LatestPortIndex", "9"}, {"LastEvent", "(left out)"});
    EXPECT_EQ(rows[0]["TimeStamp"].size(), 25u);
    EXPECT_SHOWS(rows[1], {"FabricIncident", "reconfiguration"}, {"LatestPortIndex", "(left out)"});
    EXPECT_SHOWS(rows[2], {"SegmentationReason", "zoning"}, {"LastEvent", "1"}, {"LatestPortIndex", "9"});
    EXPECT_SHOWS(rows[3], {"SegmentationReason", "esc-detected-conflict"}, {"LastEvent", "0"},
                 {"TimeStamp", "(left out)"});
    tarix::fail("FABRIC_IPC", -1);
    EXPECT_SHOWS(list(ZORVANT_FABRICSTATISTICS_ID).at(0), {"error", "Failed to get fabric statistics"});
}

TEST_F(GatewayDevices, PortsShowTheirCongestionSignals)
{
    const auto& fPorts = ZORVANT_FTCAGFPORT_ID;
    auto& signalling = tarix::model().ports.at(1).part<tarix::PortSignalling>();
    signalling.congestion = 0x30000000;
    signalling.capabilities.signals = {{0x12, 7, 4}, {}};
    EXPECT_SHOWS(get(fPorts, {{"PORT_INDEX", 1}}), {"AG_MAPPED_N_PORT_INDEX", "16"},
                 {"CONGESTION_STATES", "congestion-state=credit-stall,congestion-state=lost-credit"},
                 {"APPLIED_SIGNALING_CAPABILITIES",
                  "tx-signal-capability=warning-and-alarm,tx-signal-cycle=7,tx-signal-scale=nanoseconds,"
                  "rx-signal-capability=none,rx-signal-cycle=0,rx-signal-scale=none"});
    EXPECT_SHOWS(list(fPorts).at(0), {"CONGESTION_STATES", "congestion-state=none"},
                 {"N_PORT_DIAGNOSTIC_CAPABILITIES", "(left out)"});
    EXPECT_SHOWS(get(fPorts, {{"PORT_INDEX", 16}}), {"error", "port-index entry not found"});
    EXPECT_SHOWS(get(fPorts, {{"PORT_INDEX", 9999}}), {"error", "invalid port-index property"});
    EXPECT_EQ(column(ZORVANT_FTCAGNPORT_ID, "FABRIC_NEIGHBOR_NOTIFICATION_CAPABILITIES"), "capability=agpin   ");
    tarix::fail("ftcLibGetAgNportEntries", -3);
    EXPECT_EQ(column(ZORVANT_FTCAGNPORT_ID, "PORT_ID"), "FTC LIB error");
}

TEST_F(GatewayDevices, TheQuarantineIsTheGateways)
{
    tarix::fail("nsGetAllAVQDeviceFourTuples", -1);
    EXPECT_SHOWS(list(quarantined).at(0), {"portIndex", "1"}, {"Locality", "LOCAL"});
    tarix::fail("getBoundPortFromIndex", -1);
    EXPECT_EQ(column(quarantined, "portIndex"), "10025");
}

} // namespace
} // namespace mox::test
