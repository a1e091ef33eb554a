#include "platform/text/values.h"
#include "tarix/standin/monitoring/monitoring.h"
#include "tarix/port_features.h"
#include "tests/providers/monitoring/monitoring_test.h"

namespace mox::test {
namespace {

struct Dashboards : MonitoringTest {
    using MonitoringTest::MonitoringTest;

    // The number of rules that the method returns for a time, or its errors.
    std::string firedIn(const std::string& time)
    {
        // The call leaves its rows in answers, so their number is read only after it has returned
        // without errors.
        const auto errors = call("DashboardParams", {{{"TimeStatus", time}}});
        return errors.empty() ? std::to_string(answers.size()) : errors;
    }

    tarix::Dashboard& dashboard = state<tarix::Dashboard>();
};

TEST_F(Dashboards, FiredRulesStayWithinTheirRecord)
{
    // A copy, since clear() below destroys the stored element; it also serves to restore a record
    // later.
    auto rule = dashboard.firedRules.begin()->second;
    // The count claims nine objects while the row below shows five, so a reader that trusted
    // objectCount would go past the array.
    rule.objectCount = 9;
    std::ranges::fill(rule.objects, FiredRule::Object{{MD_PORTS, 1234}, {3}, "p"});
    dashboard.firedRules.clear();
    for (int i = 0; i < 200; ++i)
        dashboard.firedRules.insert({13, rule});
    session.flags = 0;
    const auto rows = list("DashboardSummary");
    ASSERT_EQ(rows.size(), 5u);
    EXPECT_VALUES(rows[0], {"TORT", "400"}, {"TargetObjValueList", "p#1234=3|p#1234=3|p#1234=3|p#1234=3|p#1234=3"});
    // One unknown key type turns the whole first row into an error, but only where objects are
    // written as text; the REST row shows "-" for the same record.
    dashboard.firedRules.begin()->second.objects[1].key.type = MD_GROUP_TYPES;
    EXPECT_VALUES(list("DashboardSummary").at(0), {"error", "object: Key Type Unknown"});
    session.flags = MOX_SESSION_REST;
    EXPECT_VALUES(list("DashboardSummary").at(0), {"objectsV2", "-"});
    session.flags = 0;
    // Undoes the bad key type before the queries by time.
    dashboard.firedRules.begin()->second = rule;

    tm fired{};
    // The hour comes from the rule's own time in local time, so the queries match in whatever time
    // zone the test runs.
    localtime_r(&rule.lastFired, &fired);
    EXPECT_EQ(firedIn("all"), "5");
    EXPECT_EQ(firedIn("details"), "155");
    EXPECT_EQ(firedIn("hr=" + std::to_string(fired.tm_hour)), "155");
    EXPECT_EQ(firedIn("hr=" + std::to_string(fired.tm_hour) + ":00"), "155");
    // A valid day on which nothing fired gives zero rows, whereas a day or hour that does not
    // exist, such as February 30 or hour 24, is an error.
    EXPECT_EQ(firedIn("day=01/01/2001"), "0");
    EXPECT_EQ(firedIn("day=01/01/2001 00:00"), "0");
    EXPECT_EQ(firedIn("day=02/30/2026"), "object: Invalid TimeStatus");
    EXPECT_EQ(firedIn("hr=noon"), "object: Invalid TimeStatus");
    EXPECT_EQ(firedIn("hr=24"), "object: Invalid TimeStatus");
    EXPECT_EQ(firedIn("week"), "TimeStatus: Invalid mapId for TimeStatus");
}

TEST_F(Dashboards, EachKindOfCongestionFoldsItsOwnQuietMinutes)
{
    // A multiple of 60, so the expected times fall on whole minutes.
    constexpr time_t noon = 1'767'268'800;
    auto& port = dashboard.congestion.at(0);
    // The two times lie 210 seconds apart, three and a half minutes, for which the plain list has
    // four rows.
    port = {1, 3, 17, port.userPort, noon + 10, noon - 200}; // counts as four minutes
    // The samples form a ring and next is the place to be written next, so the newest is 0 and the
    // older ones follow as 599, 598 and 597. Places 599 and 598 are quiet and fold into the one
    // row from noon - 120 to noon - 60.
    port.creditStall.next = 1;
    port.creditStall.samples[0] = {{1}, 9};
    port.creditStall.samples[597] = {{0, 0, 0, 2}};
    // Here next is 0 from the assignment above, so the newest sample is 599 and 598 belongs to the
    // second row.
    port.oversubscription.samples[598].frequency = 4;

    EXPECT_EQ(list("creditstalldb").size(), 4u);
    const auto stalls = list("creditstalldbv2");
    ASSERT_EQ(stalls.size(), 3u);
    EXPECT_VALUES(stalls[0], {"SlotPort", "3/17"}, {"State", "frame-loss"}, {"Frequency", "9"});
    EXPECT_VALUES(stalls[1], {"StartTimestamp", mox_TimeToRFC3339(noon - 120)},
                  {"EndTimestamp", mox_TimeToRFC3339(noon - 60)});
    EXPECT_VALUES(stalls[2], {"State", "low"}, {"low", "2"});
    EXPECT_VALUES(list("DbOversubscriptionv2").at(1), {"State", "oversubscription"}, {"Frequency", "4"});

    // A start that far back is cut to the 600 samples that the ring holds.
    port.started = 1;
    EXPECT_EQ(list("DbOversubscription").size(), 600u);
    tarix::fail("getCongData", 5);
    EXPECT_VALUES(list("creditstalldb").at(0), {"error", "object: getCongData failed"});
}

TEST_F(Dashboards, LooseItemsAreListsForRestAndTextsForOthers)
{
    constexpr char info[] = "DashboardInfoParams";
    dashboard.fencedPorts = {30, 31};
    // The second flow has a count of 0 and is left out of the text.
    dashboard.flowsOfPid = {{0x10400, 7}, {0x10500, 0}};
    EXPECT_VALUES(read(info), {"FencedPorts", "port=0/30|port=0/31"}, {"FencedCircuits", "circuit=N/A"},
                  {"PidItFlows", "pid=0x010400(7)"});
    EXPECT_VALUES(read(info, {{"clearDashboardData", ""}}), {"clearDashboardData", "-"});
    session.flags = 0;
    EXPECT_VALUES(read(info), {"FencedPorts", "0/30,0/31"}, {"DecommissionedPorts", "None"});
    // A failed read still gives a row, with the error beside an empty value.
    tarix::fail("mdGetFencedPorts", -7);
    EXPECT_VALUES(list(info).at(0), {"error", "Dashboard API failed"}, {"FencedPorts", ""});
    ASSERT_EQ(portDecommissionRequest(0, 1, -1), 0);
    EXPECT_VALUES(read(info), {"DecommissionedPorts", "0/0"});
    EXPECT_EQ(change(info, {{"clearDashboardData", "1"}}), "");
    EXPECT_TRUE(list("DashboardSummary").empty());
}

TEST_F(Dashboards, HistoryListsThePortsThatCountedSomething)
{
    const auto days = list("PelkHistory");
    ASSERT_EQ(days.size(), 7u);
    EXPECT_VALUES(days[0], {"Date", "current"}, {"CRC", "port-data=0/0:7"});
    EXPECT_VALUES(days[6], {"Date", "--/--/--"}, {"CRC", ""});
    // The switch of this fixture has no rows here; the chassis below has some.
    EXPECT_TRUE(list("PelkGEHistory").empty());
    EXPECT_TRUE(list("PelkBEHistory").empty());
}

TEST_F(Dashboards, ASwitchThatIsDownIsCriticalForOtherSessions)
{
    // One health value reads "down" for REST and "critical" for other sessions.
    state<tarix::Monitoring>().health = 1;
    tarix::model().part<tarix::ComponentHealth>().details.fans = 4;
    EXPECT_VALUES(read("PELKSsp"), {"SwitchHealth", "down"}, {"FanHealth", "unknown"}, {"HaHealth", "healthy"});
    session.flags = 0;
    EXPECT_VALUES(read("PELKSsp"), {"SwitchHealth", "critical"});
}

TEST_F(Dashboards, OnlyThePortThatIsNamedLeavesTheQuarantineAndRefusalsSayWhy)
{
    session.flags = 0;
    dashboard.quarantinedPorts = {0, 1};
    const auto release = [&](const char* port, const char* operation = "restore") {
        return change("SlowDrainDevice", {{"SwitchPort", port}, {"Operation", operation}});
    };
    EXPECT_VALUES(list("SlowDrainDevice").at(0), {"SwitchPort", "Slot=0|PortNo=0"});
    EXPECT_EQ(release(""), "object: invalid port number.");
    EXPECT_EQ(release("Slot=Remote|PortNo=0"), "object: invalid port number.");
    // Operations are compared with regard to case.
    EXPECT_EQ(release("Slot=0|PortNo=1", "Restore"), "Operation: Invalid Operation");
    EXPECT_EQ(release("Slot=0|PortNo=2"), "Operation: Port is not quarantined. No action needed");
    // The failure hits one call: the same request succeeds right after it, so a failed release
    // must leave the port in quarantine.
    tarix::fail("getQuarantGrpBmp", -1);
    EXPECT_EQ(release("Slot=0|PortNo=1"), "Operation: The port could not be taken out of quarantine");
    EXPECT_EQ(release("Slot=0|PortNo=1"), "");
    EXPECT_EQ(dashboard.quarantinedPorts, std::set{0});
}

struct ChassisDashboards : Dashboards {
    ChassisDashboards() : Dashboards(tarix::Preset::Chassis) {}
};

TEST_F(ChassisDashboards, EveryListHasRows)
{
    for (const char* name : {"DashboardSummary", "creditstalldb", "DbOversubscriptionv2", "PelkGEHistory",
                             "PelkBEHistory", "SlowDrainDevice", "TwTopFlows", "TwPortMetaData", "pauseContinue"}) {
        // An empty list makes at() throw, which fails the test as well.
        const auto row = list(name).at(0);
        EXPECT_GT(row.size(), 1u) << name;
        EXPECT_FALSE(row.contains("error")) << name;
    }
}

} // namespace
} // namespace mox::test
