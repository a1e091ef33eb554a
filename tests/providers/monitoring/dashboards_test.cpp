#include "platform/text/values.h"
#include "tarix/standin/monitoring/monitoring.h"
#include "tarix/port_features.h"
#include "tests/providers/monitoring/monitoring_test.h"

namespace mox::test {
namespace {

struct Dashboards : MonitoringTest {
    using MonitoringTest::MonitoringTest;

    // The number of rules that the method returns for a time, or its error.
    std::string firedIn(const std::string& window, const std::string& value = "")
    {
        const auto reply = send(requestFor(entryOf(ZORVANT_DASHBOARDPARAMS_ID), Form::PlainXml, "Extrinsic",
                                           R"(<Property name="TimeStatus" type="valuemap"><Value mapId=")" + window +
                                               "\">" + value + "</Value></Property>",
                                           "DashboardParams"));
        for (const char* error : {"Invalid TimeStatus", "Invalid mapId"}) {
            if (reply.find(error) != reply.npos)
                return error;
        }
        size_t count = 0;
        for (size_t place = 0; (place = reply.find("name=\"RuleName\"", place)) != reply.npos; ++place)
            ++count;
        return std::to_string(count);
    }

    tarix::Dashboard& dashboard = state<tarix::Dashboard>();
};

TEST_F(Dashboards, FiredRulesStayWithinTheirRecord)
{
    auto rule = dashboard.firedRules.begin()->second;
    rule.objectCount = 9;
    std::ranges::fill(rule.objects, FiredRule::Object{{MD_PORTS, 1234}, {3}, "p"});
    dashboard.firedRules.clear();
    for (int i = 0; i < 200; ++i)
        dashboard.firedRules.insert({13, rule});
    session.flags = 0;
    const auto rows = list(ZORVANT_DASHBOARDSUMMARY_ID);
    ASSERT_EQ(rows.size(), 5u);
    EXPECT_SHOWS(rows[0], {"TORT", "400"}, {"TargetObjValueList", "p#1234=3,p#1234=3,p#1234=3,p#1234=3,p#1234=3"});
    dashboard.firedRules.begin()->second.objects[1].key.type = MD_GROUP_TYPES;
    EXPECT_SHOWS(list(ZORVANT_DASHBOARDSUMMARY_ID).at(0), {"error", "Key Type Unknown"});
    session.flags = MOX_SESSION_REST;
    EXPECT_SHOWS(list(ZORVANT_DASHBOARDSUMMARY_ID).at(0), {"error", ""}, {"objectsV2", "(left out)"});
    session.flags = 0;

    tm fired{};
    localtime_r(&rule.lastFired, &fired);
    EXPECT_EQ(firedIn("all"), "5");
    EXPECT_EQ(firedIn("details"), "155");
    EXPECT_EQ(firedIn("hr", std::to_string(fired.tm_hour)), "155");
    EXPECT_EQ(firedIn("day", "01/01/2001"), "0");
    EXPECT_EQ(firedIn("day", "02/30/2026"), "Invalid TimeStatus");
    EXPECT_EQ(firedIn("hr", "noon"), "Invalid TimeStatus");
    EXPECT_EQ(firedIn("week"), "Invalid mapId");
}

TEST_F(Dashboards, EachKindOfCongestionFoldsItsOwnQuietMinutes)
{
    constexpr time_t noon = 1'767'268'800;
    auto& port = dashboard.congestion.at(0);
    port = {1, 3, 17, port.userPort, noon + 10, noon - 200}; // counts as four minutes
    port.creditStall.next = 1;
    port.creditStall.samples[0] = {{1}, 9};
    port.creditStall.samples[597] = {{0, 0, 0, 2}};
    port.oversubscription.samples[598].frequency = 4;

    EXPECT_EQ(list(ZORVANT_CREDITSTALLDB_ID).size(), 4u);
    const auto stalls = list(ZORVANT_CREDITSTALLDBV2_ID);
    ASSERT_EQ(stalls.size(), 3u);
    EXPECT_SHOWS(stalls[0], {"SlotPort", "3/17"}, {"State", "frame-loss"}, {"Frequency", "9"});
    EXPECT_SHOWS(stalls[1], {"StartTimestamp", mox_TimeToRFC3339(noon - 120)},
                 {"EndTimestamp", mox_TimeToRFC3339(noon - 60)});
    EXPECT_SHOWS(stalls[2], {"State", "low"}, {"low", "2"});
    EXPECT_SHOWS(list(ZORVANT_DBOVERSUBSCRIPTIONV2_ID).at(1), {"State", "oversubscription"}, {"Frequency", "4"});

    port.started = 1;
    EXPECT_EQ(list(ZORVANT_DBOVERSUBSCRIPTION_ID).size(), 600u);
    tarix::fail("getCongData", 5);
    EXPECT_SHOWS(list(ZORVANT_CREDITSTALLDB_ID).at(0), {"error", "getCongData failed"});
}

TEST_F(Dashboards, LooseItemsAreListsForRestAndTextsForOthers)
{
    const auto& info = ZORVANT_DASHBOARDINFOPARAMS_ID;
    dashboard.fencedPorts = {30, 31};
    dashboard.flowsOfPid = {{0x10400, 7}, {0x10500, 0}};
    EXPECT_SHOWS(get(info), {"FencedPorts", "port=0/30,port=0/31"}, {"FencedCircuits", "circuit=N/A"},
                 {"PidItFlows", "pid=0x010400(7)"}, {"clearDashboardData", "(left out)"});
    session.flags = 0;
    EXPECT_SHOWS(get(info), {"FencedPorts", "0/30,0/31"}, {"DecommissionedPorts", "None"});
    tarix::fail("mdGetFencedPorts", -7);
    EXPECT_SHOWS(list(info).at(0), {"error", "Dashboard API failed"}, {"FencedPorts", ""});
    ASSERT_EQ(portDecommissionRequest(0, 1, -1), 0);
    EXPECT_SHOWS(get(info), {"DecommissionedPorts", "0/0"});
    EXPECT_EQ(change(info, {{"clearDashboardData", 1}}), "");
    EXPECT_TRUE(list(ZORVANT_DASHBOARDSUMMARY_ID).empty());
}

TEST_F(Dashboards, HistoryListsThePortsThatCountedSomething)
{
    const auto days = list(ZORVANT_PELKHISTORY_ID);
    ASSERT_EQ(days.size(), 7u);
    EXPECT_SHOWS(days[0], {"Date", "current"}, {"CRC", "port-data=0/0:7"});
    EXPECT_SHOWS(days[6], {"Date", "--/--/--"}, {"CRC", ""});
    EXPECT_TRUE(list(ZORVANT_PELKGEHISTORY_ID).empty());
    EXPECT_TRUE(list(ZORVANT_PELKBEHISTORY_ID).empty());
}

TEST_F(Dashboards, ASwitchThatIsDownIsCriticalForOtherSessions)
{
    state<tarix::Monitoring>().health = 1;
    tarix::model().part<tarix::ComponentHealth>().details.fans = 4;
    EXPECT_SHOWS(get(ZORVANT_PELKSSP_ID), {"SwitchHealth", "down"}, {"FanHealth", "unknown"}, {"HaHealth", "healthy"});
    session.flags = 0;
    EXPECT_SHOWS(get(ZORVANT_PELKSSP_ID), {"SwitchHealth", "critical"});
}

TEST_F(Dashboards, OnlyThePortThatIsNamedLeavesTheQuarantine)
{
    session.flags = 0;
    dashboard.quarantinedPorts = {0, 1};
    const auto release = [&](const Entries& key, const char* operation = "restore") {
        return change(ZORVANT_SLOWDRAINDEVICE_ID, {{"SwitchPort", key}, {"Operation", operation}});
    };
    EXPECT_SHOWS(list(ZORVANT_SLOWDRAINDEVICE_ID).at(0), {"SwitchPort", "Slot=0,PortNo=0"});
    EXPECT_EQ(release({}), "invalid port number.");
    EXPECT_EQ(release({{"Slot", "Remote"}, {"PortNo", "0"}}), "invalid port number.");
    EXPECT_EQ(release({{"Slot", "0"}, {"PortNo", "1"}}, "Restore"), "Invalid Operation");
    EXPECT_EQ(release({{"Slot", "0"}, {"PortNo", "2"}}), "Port is not quarantined. No action needed");
    tarix::fail("getQuarantGrpBmp", -1);
    EXPECT_EQ(release({{"Slot", "0"}, {"PortNo", "1"}}), "The port could not be taken out of quarantine");
    EXPECT_EQ(release({{"Slot", "0"}, {"PortNo", "1"}}), "");
    EXPECT_EQ(dashboard.quarantinedPorts, std::set{0});
}

struct ChassisDashboards : Dashboards {
    ChassisDashboards() : Dashboards(tarix::Preset::Chassis) {}
};

TEST_F(ChassisDashboards, EveryListHasRows)
{
    for (const auto* id : {&ZORVANT_DASHBOARDSUMMARY_ID, &ZORVANT_CREDITSTALLDB_ID, &ZORVANT_DBOVERSUBSCRIPTIONV2_ID,
                           &ZORVANT_PELKGEHISTORY_ID, &ZORVANT_PELKBEHISTORY_ID, &ZORVANT_SLOWDRAINDEVICE_ID,
                           &ZORVANT_TWTOPFLOWS_ID, &ZORVANT_TWPORTMETADATA_ID, &ZORVANT_PAUSECONTINUE_ID}) {
        auto row = list(*id).at(0);
        EXPECT_GT(row.size(), 2u) << id->name;
        EXPECT_EQ(row["error"], "") << id->name;
    }
}

} // namespace
} // namespace mox::test
