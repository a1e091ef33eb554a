#include "tarix/standin/logging/logs.h"
#include "tests/providers/logging/logging_test.h"

namespace mox::test {
namespace {

class Logs : public LoggingTest {
protected:
    tarix::Logs& logs = tarix::model().part<tarix::Logs>();
};

TEST_F(Logs, AChangeThroughAnotherClassShowsInAllThree)
{
    ASSERT_EQ(change("ConfigurePort", {{"DynamicPortnameFormat", "S.T.I.A"}, {"PortnameMode", "dynamic"}}), "");
    const Value text{"MessageText", "Dynamic port names are enabled."};
    EXPECT_VALUES(list("ErrLog").back(), text, {"Severity", "info"});
    EXPECT_VALUES(list("GlobalErrLog").back(), text, {"Severity", "4"});
    EXPECT_VALUES(list("Auditlog").back(), text, {"UserName", "admin"}, {"EventClass", "configuration"},
                  {"FID", "128"});
}

TEST_F(Logs, WhatTheSwitchAuditsItselfShowsInTheAuditLogAlone)
{
    ASSERT_EQ(change("SwitchFCPort", {{"SlotPort", "0/9"}, {"IsNPIVEnabledV2", "0"}}), "");
    EXPECT_VALUES(list("Auditlog").back(), {"MessageText", "The NPIV setting of port 9 has changed."});
    const auto name = list("Switch").at(0)["Name"];
    ASSERT_EQ(change("Switch", {{"Name", name}, {"EnabledStateRest", "0"}}), "");
    EXPECT_VALUES(list("Auditlog").back(), {"MessageText", "The switch has been disabled."});
    EXPECT_EQ(list("ErrLog").size(), 1u);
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
    EXPECT_EQ(columns(list("ErrLog"), "FFDC SlotId EventInfo"), (Texts{"0 7 port 4", "1 0 -"}));
    EXPECT_VALUES(list("GlobalErrLog").at(0), {"MessageText", "first < second"}, {"OID", "5"}, {"EventInfo", "port 4"});
    tarix::fail("raslogm_get_log", -1);
    EXPECT_EQ(columns(list("ErrLog"), "ESeq"), Texts{"0xff100c Corrupted Errorlog"});
    tarix::fail("ads_get_log", -1);
    EXPECT_EQ(columns(list("Auditlog"), "Seq"), Texts{"Failed to read Auditlog"});
}

TEST_F(Logs, TheAuditLogHidesCommandsOfRoot)
{
    auto entry = logs.audit.at(0);
    entry.auditClass = AUDIT_CLI;
    entry.caller.role = "root";
    logs.audit.push_back(entry);
    entry.auditClass = 6;
    entry.text = "one\ntwo";
    entry.entity = 5;
    logs.audit.push_back(entry);
    const auto entries = list("Auditlog");
    ASSERT_EQ(entries.size(), 2u);
    EXPECT_VALUES(entries[0], {"UserName", "none"});
    EXPECT_VALUES(entries[1], {"Seq", "3"}, {"EventClass", "system"}, {"MessageText", "one"}, {"EventInfo", "port 4"});
}

TEST_F(Logs, ACountBeyondTheRoomIsHeldToIt)
{
    logs.overstated = 1'000'000;
    EXPECT_EQ(list("ErrLog").size(), rasLogRoom);
    EXPECT_EQ(list("Auditlog").size(), auditLogRoom);
}

TEST_F(Logs, ClearingFollowsAnUnchangedSettingAndReportsItsFailure)
{
    tarix::fail("ads_clear_log", 5);
    EXPECT_EQ(change("logsetting", {{"clearLog", "audit-logs"}}), "clearLog: Failed to clear Auditlog");
    EXPECT_EQ(change("logsetting", {{"alivePeriod", "1"}, {"clearLog", "all"}}), "");
    for (const char* log : {"ErrLog", "Auditlog"})
        EXPECT_EQ(columns(list(log), "MessageText"), Texts{"The error log has been cleared."});
    logs.messages.clear();
    EXPECT_TRUE(list("ErrLog").empty());
    EXPECT_EQ(columns(list("GlobalErrLog"), "GSeq"), Texts{"0xff100c Failed to gather raslog events"});
}

} // namespace
} // namespace mox::test
