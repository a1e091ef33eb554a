#include "tarix/standin/monitoring/optimizer.h"
#include "tests/providers/monitoring/services/services_test.h"

namespace mox::test {
namespace {

const auto& profiles = ZORVANT_PERFORMANCEGROUPPROFILE_ID;
const auto& groups = ZORVANT_PERFORMANCEGROUPS_ID;
const auto& partialGroups = ZORVANT_PARTIALPERFORMANCEGROUP_ID;

constexpr char custom[] = "Custom_TrafOpt_Profile";
constexpr char monitorIsOff[] = "Tidewatch Monitoring required to be activated to get Performance groups statistics";

class Optimizer : public ServicesTest {
protected:
    std::string act(const char* action, const char* name, Fields more = {})
    {
        more.insert(more.end(), {{"Action", action}, {"name", name}});
        return call(ZORVANT_TRAFFICOPTIMIZERPARAMETERS_ID, more);
    }
    static Fields members(const char* protocol, const Texts& speeds)
    {
        return {{"protocol", protocol}, {"speeds", entriesNamed("speed", speeds)}};
    }
    Shown statistics(const char* name, const char* duration, const char* category)
    {
        return get(groups, {{"identifier", name}, {"statsduration", duration}, {"iocategory", category}});
    }

    tarix::TrafficOptimizer& optimizer = tarix::model().part<tarix::TrafficOptimizer>();
};

TEST_F(Optimizer, TheCustomProfileIsChangedAndActivated)
{
    EXPECT_EQ(act("add-config-member", custom, members("nvme", {"32-GFC", "64"})), "");
    EXPECT_EQ(act("remove-config-member", custom, members("scsi", {"32"})), "");
    EXPECT_EQ(act("add-config-member", custom, members("scsi", {""})), "");
    EXPECT_SHOWS(
        get(profiles, {{"name", "custom_trafopt_profile"}}), {"name", custom}, {"profileactivated", "0"},
        {"delaydays", "(left out)"}, {"configuredspeedprotocoltypes", ""},
        {"pendingspeedprotocoltypes", "pending-speed-protocol-type=NVMe-64G,pending-speed-protocol-type=NVMe-32G"});
    EXPECT_EQ(act("remove-config-member", custom, members("nvme", {"64"})), "");
    EXPECT_EQ(act("activate-all-vf", custom), "");
    EXPECT_EQ(column(profiles, "profileactivated"), "0 0 1");
    EXPECT_SHOWS(get(profiles, {{"name", custom}}), {"performancegroups", "identifier=PG_NVME_32G"},
                 {"configuredspeedprotocoltypes", "configured-speed-protocol-type=NVMe-32G"},
                 {"pendingspeedprotocoltypes", ""});
    EXPECT_SHOWS(list(profiles).at(0), {"pendingspeedprotocoltypes", "(left out)"});
    tarix::fail("cfsGetActiveProfile", -1);
    EXPECT_EQ(column(profiles, "profilescheduledtoactivate"), "0 0 0");
    tarix::fail("cfsGetActiveProfileConfig", -1, 2);
    EXPECT_SHOWS(get(profiles, {{"name", custom}}), {"error", ""}, {"configuredspeedprotocoltypes", "(left out)"},
                 {"pendingspeedprotocoltypes", "(left out)"});
}

TEST_F(Optimizer, AScheduleCountsDownAndCanBeAborted)
{
    EXPECT_EQ(act("schedule", custom, {{"delay", 2}}), "");
    for (const auto& [seconds, days, minutes] : {std::tuple{10, "2", "0"}, {90, "1", "1439"}, {100'000, "1", "0"}}) {
        optimizer.schedule.referenceTime = time(nullptr) - seconds;
        EXPECT_SHOWS(get(profiles, {{"name", custom}}), {"delaydays", days}, {"delaymins", minutes});
    }
    EXPECT_EQ(act("abort", ""), "");
    EXPECT_EQ(act("abort", ""), "No profile scheduled to Activate");
}

TEST_F(Optimizer, BadRequestsChangeNothing)
{
    EXPECT_EQ(act("Schedule", custom), "Invalid action");
    EXPECT_EQ(act("schedule", "other"), "Unknown Profile name");
    EXPECT_EQ(act("schedule", custom, {{"delay", 61}}), "Delay value should be in the range 1 to 60");
    EXPECT_EQ(act("activate-all-vf", "sys_trafopt_version2"),
              "Current profile same as the requested profile sys_trafopt_version2.");
    EXPECT_EQ(act("add-config-member", custom, members("nvme", {"32", "16"})),
              "Unsupported speed and protocol configuration");
    EXPECT_EQ(act("remove-config-member", custom, members("SCSI", {"32"})),
              "Invalid Protocol name for action remove-config-member");
    EXPECT_EQ(act("add-config-member", "Sys_TrafOpt_Version1", members("scsi", {"8"})),
              "Updating Predefined Profiles Not Allowed");
    EXPECT_EQ(optimizer.storedSettings, TO_SCSI_32G);
    MOX_Operation empty{};
    EXPECT_RESULT(mox_trafficoptimizerOperations(&session, wwn, &empty), MOX_INVALID_PARAMETER, "Null object passed");
}

TEST_F(Optimizer, StatisticsNeedAFlowMonitorWithRoom)
{
    const auto flows = list(ZORVANT_PERFORMANCEGROUPFLOWS_ID);
    EXPECT_SHOWS(flows.at(0), {"identifier", "PG_SCSI_16G"}, {"sourcepid", "0x010100"}, {"virtualchannel", "4"});
    EXPECT_EQ(list(groups).size(), 5u * 6);
    EXPECT_SHOWS(statistics("pg_scsi_16g", "24-HOUR", "Write"), {"statsduration", "24-hour"},
                 {"flowcount", std::to_string(flows.size())}, {"aggregateiops", std::to_string(250 * flows.size())},
                 {"virtualchannels", "virtual-channel=4"});
    EXPECT_SHOWS(statistics("none", "5-minute", "read"), {"error", "Requested PG not Found"});
    EXPECT_SHOWS(statistics("none", "hour", "read"), {"error", "Error: Stats duration can be 5-minute or 24-hour"});

    optimizer.mostFlows = 2;
    EXPECT_EQ(list(ZORVANT_PERFORMANCEGROUPFLOWS_ID).size(), 2u);
    EXPECT_SHOWS(statistics("PG_SCSI_16G", "5-minute", "read"), {"flowcount", "(left out)"}, {"error", ""});
    tarix::flowMonitorBlock().switches[0].state = 0;
    EXPECT_SHOWS(statistics("PG_SCSI_16G", "5-minute", "read"), {"error", monitorIsOff});
    EXPECT_EQ(column(groups, "identifier"), std::string("ff100c ") + monitorIsOff);
    EXPECT_EQ(column(ZORVANT_TRAFOPTWYRSTATS_ID, "identifier"), monitorIsOff);
}

TEST_F(Optimizer, SamplesAreAskedOfTheStatisticsDaemon)
{
    const auto dumped = [&](const MOX_ClassId& id) { return json(id, "EnumerateInstances"); };
    EXPECT_NE(dumped(ZORVANT_TWPORTSTATS_ID).find("read-byte-count-samples"), std::string::npos);
    EXPECT_NE(dumped(ZORVANT_TRAFOPTWYRSTATS_ID).find("PG_SCSI_16G"), std::string::npos);

    tarix::fail("wyrdc", -1, 2);
    EXPECT_EQ(column(ZORVANT_TWPORTSTATS_ID, "Name"), "IPC failed");
    EXPECT_EQ(column(ZORVANT_TRAFOPTWYRSTATS_ID, "identifier"), "IPC failed");
}

TEST_F(Optimizer, PartialGroupsNameTheirDomains)
{
    EXPECT_SHOWS(list(partialGroups).at(0), {"name", "PG_NVME_64G"}, {"reason", "TO Profile Mismatch"},
                 {"domains", "domain=2"});
    const auto one = request(partialGroups, {{"name", "PG_NVME_64G"}, {"domains", Entries{}}});
    EXPECT_RESULT(mox_GetPGStateInstance(&session, wwn, one.get()), MOX_SUCCESS, "");
    EXPECT_SHOWS(shown(*one), {"domains", "domain=2"});

    optimizer.boardModels[3] = 1;
    EXPECT_EQ(column(partialGroups, "domains"), "domain=3 domain=3 domain=3 domain=3 domain=3 domain=2");
    optimizer = {};
    EXPECT_EQ(column(partialGroups, "name"), "");
    optimizer.fabricStatus = TO_COLLECTING;
    EXPECT_EQ(column(partialGroups, "name"), "ff1509 Fabric wide Data collection in Progress");
}

TEST_F(Optimizer, FlowResourcesAreOnlyRead)
{
    const auto& id = ZORVANT_RESOURCERESERVATION_ID;
    EXPECT_SHOWS(get(id), {"IT_configuration", "Used=7,Maximum=8192"}, {"ITL_configuration", "Used=21,Maximum=32768"});
    optimizer.resources.status = 0;
    EXPECT_SHOWS(get(id), {"ITL_configuration", ""});
    optimizer.resources.status = -5;
    EXPECT_SHOWS(get(id), {"error", "Flow monitoring error -5"}, {"IT_configuration", ""});
    EXPECT_EQ(change(id, {{"IT_configuration", Entries{{"Maximum", "9"}}}}),
              "The reservation of flow resources cannot be changed");
}

} // namespace
} // namespace mox::test
