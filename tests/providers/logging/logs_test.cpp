#include "tarix/standin/logging/logs.h"

#include "tests/providers/logging/logging_test.h"

namespace mox::test {
namespace {

class Logs : public LoggingTest<> {
protected:
    tarix::Logs& logs = tarix::model().part<tarix::Logs>();
};

TEST_F(Logs, AChangeThroughAnotherClassShowsInAllThree)
{
    ASSERT_EQ(change("port-configuration", R"("dynamic-portname-format": "S.T.I.A", "portname-mode": "dynamic")"), "");
    for (const char* log : {"error-log", "global-error-log", "audit-log"})
        EXPECT_HOLDS(rest("EnumerateInstances", log), "Dynamic port names are enabled.");
    auto entry = list("audit-log").back();
    EXPECT_EQ(entry["user-name"] + ' ' + entry["event-class"] + ' ' + entry["fabric-id"], "admin configuration 128");
    EXPECT_EQ(list("error-log").back()["severity-level"], "info");
    EXPECT_EQ(list("global-error-log").back()["severity-level"], "4");
}

TEST_F(Logs, WhatTheSwitchAuditsItselfShowsInTheAuditLogAlone)
{
    ASSERT_EQ(change("fibrechannel", R"("name": "0/9", "npiv-enabled-v2": false)"), "");
    EXPECT_EQ(list("audit-log").back()["message-text"], "The NPIV setting of port 9 has changed.");
    const auto name = list("fibrechannel-switch").at(0)["name"];
    ASSERT_EQ(change("fibrechannel-switch", R"("name": ")" + name + R"(", "is-enabled-state": false)"), "");
    EXPECT_EQ(list("audit-log").back()["message-text"], "The switch has been disabled.");
    EXPECT_EQ(list("error-log").size(), 1u);
}

TEST_F(Logs, TheErrorLogsReadFlagsSlotsAndLines)
{
    auto& entry = logs.messages.at(0);
    entry.text = "first <\nsecond\n";
    entry.messageFlags = ras_record::ffdc;
    logs.messages.push_back(entry);
    entry.eventFlags = ras_record::ffdcCancelled;
    entry.slot = 7;
    entry.entity = 5;
    auto rows = list("error-log");
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0]["ffdc-generated-event"] + rows[0]["slot-id"] + rows[0]["event-info"], "false7port 4");
    EXPECT_FALSE(rows[1].contains("event-info"));
    EXPECT_EQ(rows[1]["ffdc-generated-event"] + rows[1]["slot-id"], "true0");
    EXPECT_EQ(list("global-error-log").at(0)["message-text"], "first < second");
    tarix::fail("raslogm_get_log", -1);
    EXPECT_HOLDS(rest("EnumerateInstances", "error-log"), "Corrupted Errorlog");
    tarix::fail("ads_get_log", -1);
    EXPECT_HOLDS(rest("EnumerateInstances", "audit-log"), "Failed to read Auditlog");
}

TEST_F(Logs, TheAuditLogHidesCommandsOfRoot)
{
    auto entry = logs.audit.at(0);
    entry.auditClass = AUDIT_CLI;
    entry.caller.role = "root";
    logs.audit.push_back(entry);
    entry.auditClass = 6;
    entry.text = "one\ntwo";
    logs.audit.push_back(entry);
    auto rows = list("audit-log");
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0]["user-name"], "none");
    EXPECT_EQ(rows[1]["sequence-number"] + rows[1]["event-class"] + rows[1]["message-text"], "3systemone");
}

TEST_F(Logs, ACountBeyondTheRoomIsHeldToIt)
{
    logs.overstated = 1'000'000;
    EXPECT_EQ(list("error-log").size(), rasLogRoom);
    EXPECT_EQ(list("audit-log").size(), auditLogRoom);
}

TEST_F(Logs, ClearingFollowsAnUnchangedSettingAndReportsItsFailure)
{
    tarix::fail("ads_clear_log", 5);
    EXPECT_HOLDS(change("log-setting", R"("clear-log": "audit-logs")"), "Failed to clear Auditlog");
    EXPECT_EQ(change("log-setting", R"("keep-alive-period": 1, "clear-log": "all")"), "");
    for (const char* log : {"error-log", "audit-log"}) {
        auto rows = list(log);
        ASSERT_EQ(rows.size(), 1u);
        EXPECT_EQ(rows[0]["message-text"], "The error log has been cleared.");
    }
    logs.messages.clear();
    EXPECT_TRUE(list("error-log").empty());
    EXPECT_HOLDS(rest("EnumerateInstances", "global-error-log"), "Failed to gather raslog events");
}

} // namespace
} // namespace mox::test
