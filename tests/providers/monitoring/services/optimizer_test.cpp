#include <mox/classes/monitoring_optimizer.h>
#include <mox/monitoring.h>

#include "tarix/standin/monitoring/optimizer.h"
#include "tests/documents.h"
#include "tests/providers/monitoring/monitoring_test.h"

namespace mox::test {
namespace {

constexpr char profiles[] = "performancegroupprofile";
constexpr char groups[] = "performancegroups";
constexpr char partialGroups[] = "partialperformancegroup";

constexpr char custom[] = "Custom_TrafOpt_Profile";
constexpr char monitorIsOff[] = "Tidewatch Monitoring required to be activated to get Performance groups statistics";

class Optimizer : public MonitoringTest {
protected:
    std::string act(const char* action, const char* name, const Values& more = {})
    {
        return call("trafficoptimizerparameters", {more + Values{{"Action", action}, {"name", name}}});
    }
    static Values members(const char* protocol, const Texts& speeds)
    {
        return {{"protocol", protocol}, {"speeds", entries("speed", speeds)}};
    }
    Object statistics(const char* name, const char* duration, const char* category)
    {
        return read(groups, {{"identifier", name}, {"statsduration", duration}, {"iocategory", category}});
    }

    tarix::TrafficOptimizer& optimizer = tarix::model().part<tarix::TrafficOptimizer>();
};

TEST_F(Optimizer, TheCustomProfileIsChangedAndActivated)
{
    EXPECT_EQ(act("add-config-member", custom, members("nvme", {"32-GFC", "64"})), "");
    EXPECT_EQ(act("remove-config-member", custom, members("scsi", {"32"})), "");
    EXPECT_EQ(act("add-config-member", custom, members("scsi", {""})), "");
    EXPECT_VALUES(
        read(profiles, {{"name", "custom_trafopt_profile"}}), {"name", custom}, {"profileactivated", "0"},
        {"delaydays", "-"}, {"configuredspeedprotocoltypes", ""},
        {"pendingspeedprotocoltypes", "pending-speed-protocol-type=NVMe-64G|pending-speed-protocol-type=NVMe-32G"});
    EXPECT_EQ(act("remove-config-member", custom, members("nvme", {"64"})), "");
    EXPECT_EQ(act("activate-all-vf", custom), "");
    EXPECT_EQ(columns(list(profiles), "profileactivated"), (Texts{"0", "0", "1"}));
    EXPECT_VALUES(read(profiles, {{"name", custom}}), {"performancegroups", "identifier=PG_NVME_32G"},
                  {"configuredspeedprotocoltypes", "configured-speed-protocol-type=NVMe-32G"},
                  {"pendingspeedprotocoltypes", ""});
    EXPECT_VALUES(list(profiles).at(0), {"pendingspeedprotocoltypes", "-"});
    tarix::fail("cfsGetActiveProfile", -1);
    EXPECT_EQ(columns(list(profiles), "profilescheduledtoactivate"), (Texts{"0", "0", "0"}));
    tarix::fail("cfsGetActiveProfileConfig", -1, 2);
    EXPECT_VALUES(read(profiles, {{"name", custom}}), {"configuredspeedprotocoltypes", "-"},
                  {"pendingspeedprotocoltypes", "-"});
}

TEST_F(Optimizer, AScheduleCountsDownAndCanBeAborted)
{
    EXPECT_EQ(act("schedule", custom, {{"delay", "2"}}), "");
    for (const auto& [seconds, days, minutes] : {std::tuple{10, "2", "0"}, {90, "1", "1439"}, {100'000, "1", "0"}}) {
        optimizer.schedule.referenceTime = time(nullptr) - seconds;
        EXPECT_VALUES(read(profiles, {{"name", custom}}), {"delaydays", days}, {"delaymins", minutes});
    }
    EXPECT_EQ(act("abort", ""), "");
    EXPECT_EQ(act("abort", ""), "object: No profile scheduled to Activate");
}

TEST_F(Optimizer, BadRequestsChangeNothing)
{
    EXPECT_EQ(act("Schedule", custom), "object: Invalid action");
    EXPECT_EQ(act("schedule", "other"), "object: Unknown Profile name");
    EXPECT_EQ(act("schedule", custom, {{"delay", "61"}}), "object: Delay value should be in the range 1 to 60");
    EXPECT_EQ(act("activate-all-vf", "sys_trafopt_version2"),
              "object: Current profile same as the requested profile sys_trafopt_version2.");
    EXPECT_EQ(act("add-config-member", custom, members("nvme", {"32", "16"})),
              "object: Unsupported speed and protocol configuration");
    EXPECT_EQ(act("remove-config-member", custom, members("SCSI", {"32"})),
              "object: Invalid Protocol name for action remove-config-member");
    EXPECT_EQ(act("add-config-member", "Sys_TrafOpt_Version1", members("scsi", {"8"})),
              "object: Updating Predefined Profiles Not Allowed");
    EXPECT_EQ(optimizer.storedSettings, TO_SCSI_32G);
    MOX_Operation empty{};
    EXPECT_RESULT(mox_trafficoptimizerOperations(&session, wwn, &empty), MOX_INVALID_PARAMETER, "Null object passed");
}

TEST_F(Optimizer, StatisticsNeedAFlowMonitorWithRoom)
{
    const auto flows = list("performancegroupflows");
    EXPECT_VALUES(flows.at(0), {"identifier", "PG_SCSI_16G"}, {"sourcepid", "0x010100"}, {"virtualchannel", "4"});
    EXPECT_EQ(list(groups).size(), 5u * 6);
    EXPECT_VALUES(statistics("pg_scsi_16g", "24-HOUR", "Write"), {"statsduration", "24-hour"},
                  {"flowcount", std::to_string(flows.size())}, {"aggregateiops", std::to_string(250 * flows.size())},
                  {"virtualchannels", "virtual-channel=4"});
    tarix::fail("fswitchGetPgInfo", -1);
    EXPECT_VALUES(statistics("PG_SCSI_16G", "5-minute", "read"), {"virtualchannels", "-"});
    EXPECT_VALUES(statistics("none", "5-minute", "read"), {"error", "object: Requested PG not Found"});
    EXPECT_VALUES(statistics("none", "hour", "read"),
                  {"error", "object: Error: Stats duration can be 5-minute or 24-hour"});
    for (const int32_t id : {0, -1}) { // answers like any other
        optimizer.activeProfile = id;
        EXPECT_VALUES(statistics("PG_SCSI_16G", "5-minute", "read"), {"virtualchannels", "virtual-channel=4"});
        EXPECT_VALUES(read(profiles, {{"name", "Sys_TrafOpt_Version1"}}), {"profileactivated", "0"});
    }

    optimizer.mostFlows = 2;
    EXPECT_EQ(list("performancegroupflows").size(), 2u);
    EXPECT_VALUES(statistics("PG_SCSI_16G", "5-minute", "read"), {"flowcount", "-"});
    tarix::flowMonitorBlock().switches[0].state = 0;
    EXPECT_VALUES(statistics("PG_SCSI_16G", "5-minute", "read"), {"error", std::string("object: ") + monitorIsOff});
    EXPECT_EQ(columns(list(groups), "identifier"), Texts{std::string("0xff100c ") + monitorIsOff});
    EXPECT_EQ(columns(list("trafoptwyrstats"), "identifier"), Texts{monitorIsOff});
}

TEST_F(Optimizer, SamplesAreAskedOfTheStatisticsDaemon)
{
    const auto dumped = [&](const char* name) {
        return answerTo(session, wwn, requestFor(*MOX_getClassByName(name), Form::Json, "EnumerateInstances")).reply;
    };
    EXPECT_HOLDS(dumped("Zorvant_TwPortStats"), "read-byte-count-samples");
    EXPECT_HOLDS(dumped("Zorvant_trafoptwyrstats"), "PG_SCSI_16G");

    tarix::fail("wyrdc", -1, 2);
    EXPECT_EQ(columns(list("TwPortStats"), "Name"), Texts{"IPC failed"});
    EXPECT_EQ(columns(list("trafoptwyrstats"), "identifier"), Texts{"IPC failed"});
}

TEST_F(Optimizer, PartialGroupsNameTheirDomains)
{
    EXPECT_VALUES(list(partialGroups).at(0), {"name", "PG_NVME_64G"}, {"reason", "TO Profile Mismatch"},
                  {"domains", "domain=2"});
    const auto one = make(partialGroups, {{"name", "PG_NVME_64G"}, {"domains", ""}});
    EXPECT_RESULT(mox_GetPGStateInstance(&session, wwn, one.get()), MOX_SUCCESS, "");
    EXPECT_VALUES(shown(*one), {"domains", "domain=2"});

    tarix::fail("cfsConsumeFabricWidePGstateData", -1);
    EXPECT_EQ(columns(list(partialGroups), "name"), Texts{"0xff1509 Error: Failed to get Monitor data"});
    optimizer.boardModels[3] = 1;
    EXPECT_EQ(columns(list(partialGroups), "domains"),
              (Texts{"domain=3", "domain=3", "domain=3", "domain=3", "domain=3", "domain=2"}));
    optimizer = {};
    EXPECT_EQ(columns(list(partialGroups), "name"), Texts{});
    optimizer.fabricStatus = TO_COLLECTING;
    EXPECT_EQ(columns(list(partialGroups), "name"), Texts{"0xff1509 Fabric wide Data collection in Progress"});
}

TEST_F(Optimizer, FlowResourcesAreOnlyRead)
{
    constexpr char id[] = "resourceReservation";
    EXPECT_VALUES(read(id), {"IT_configuration", "Used=7|Maximum=8192"},
                  {"ITL_configuration", "Used=21|Maximum=32768"});
    optimizer.resources.status = 0;
    EXPECT_VALUES(read(id), {"ITL_configuration", ""});
    optimizer.resources.status = -5;
    EXPECT_VALUES(read(id), {"error", "Flow monitoring error -5"}, {"IT_configuration", ""});
    EXPECT_EQ(change(id, {{"IT_configuration", "Maximum=9"}}), "The reservation of flow resources cannot be changed");
}

} // namespace
} // namespace mox::test
