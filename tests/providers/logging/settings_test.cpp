#include "tarix/standin/logging/logs.h"
#include "tarix/standin/logging/syslog_servers.h"
#include "tests/providers/logging/logging_test.h"

namespace mox::test {
namespace {

using LogSettings = LoggingTest;
using ChassisLogSettings = ChassisLoggingTest;

// The quiet time of the error log.
Values quiet(const char* isEnabled)
{
    return {{"LogType", "raslog"}, {"IsEnabled", isEnabled}};
}

Values times(const char* start, const char* end)
{
    return {{"StartTime", start}, {"EndTime", end}};
}

Values onDays(const Texts& days)
{
    return {{"day", entries("day", days)}};
}

const Values atNight = times("22:00", "06:00"), noTimes = times("", "");

TEST_F(LogSettings, QuietTimesReadBack)
{
    const struct {
        Values given, times;
        const char* days;
    } cases[] = {
        {{}, noTimes, "day=forever"},
        {atNight, atNight, "day=everyday"},
        {atNight + onDays({"sun", "sat"}), atNight, "day=sat|day=sun"},
    };
    for (const auto& [given, times, days] : cases) {
        EXPECT_EQ(change("LogQuietControl", quiet("1") + given), "");
        const auto both = list("LogQuietControl");
        ASSERT_EQ(both.size(), 2u);
        EXPECT_VALUES(both[0], {"LogType", "audit"}, {"IsEnabled", "0"});
        EXPECT_VALUES(both[1], {"IsEnabled", "1"}, times[0], times[1], {"day", days});
        EXPECT_EQ(change("LogQuietControl", Values(both[1].begin(), both[1].end())), "");
        EXPECT_EQ(list("LogQuietControl"), both);
    }
    EXPECT_EQ(change("LogQuietControl", quiet("0")), "");
    EXPECT_VALUES(read("LogQuietControl", {{"LogType", "raslog"}}), {"IsEnabled", "0"}, {"StartTime", "-"});
}

TEST_F(LogSettings, AWholeQuietTimeIsSentBackWithAnythingEdited)
{
    const auto forever = onDays({"forever"});
    const std::pair<Values, const char*> steps[] = {
        {quiet("1"), "day=forever"},
        {quiet("1") + noTimes + forever, "day=forever"},
        {quiet("1") + atNight + forever, "day=everyday"},
        {quiet("1") + atNight + onDays({"sun"}), "day=sun"},
        {quiet("1") + atNight + forever, "day=forever"},
        {quiet("0") + noTimes + forever, ""},
        {quiet("1") + atNight, "day=everyday"},
        {quiet("0") + atNight + onDays({"everyday"}), ""},
    };
    for (const auto& [values, days] : steps) {
        for (const char* time : {"first", "again"}) {
            EXPECT_EQ(change("LogQuietControl", values), "") << time << ::testing::PrintToString(values);
            EXPECT_VALUES(read("LogQuietControl", {{"LogType", "raslog"}}), {"day", days}) << time;
        }
    }
}

TEST_F(LogSettings, AQuietTimeThatCannotBeReadIsNotOff)
{
    for (const char* opcode : {"GetInstance", "EnumerateInstances"}) {
        tarix::fail("get_rquiet_data", -1, 2);
        const auto reply = json("LogQuietControl", opcode, "'log-type': 'raslog'");
        EXPECT_HOLDS(reply, "Quiet Raslog Config failed");
        EXPECT_LACKS(reply, "quiet-enabled");
    }
}

TEST_F(LogSettings, WrongOrContradictingValuesAreRefusedAndRaiseNoEvent)
{
    const Value audit{"LogType", "audit"};
    EXPECT_REFUSALS(
        change, "LogQuietControl", {{{"LogType", "other"}, {"IsEnabled", "1"}}, "Invalid LogType (opcode 0)"},
        {{audit, atNight[0], atNight[1]}, "Quiet Flag is not given (opcode 0)"},
        {{audit, {"IsEnabled", "0"}, atNight[0], atNight[1]}, "0xff1002 -disable can not be used with time"},
        {quiet("1") + Values{{"StartTime", "7:30"}}, "Invalid Start Time (opcode 0)"},
        {quiet("1") + Values{{"EndTime", "07:30"}}, "Both Start Time and End Time have to be specified (opcode 0)"},
        {quiet("1") + times("07:30", "07:30"), "Start Time and End Time are the same (opcode 0)"},
        {quiet("1") + onDays({"mon"}), "days-of-week configuration requires start-time and end-time set (opcode 0)"},
        {quiet("1") + atNight + onDays({"mon", "mon"}), "0xff1002 Failed to parse day of week"},
        {quiet("1") + atNight + onDays({"mon", "tue", "wed", "thu", "fri", "sat", "sun", "mon"}),
         "0xff1002 Invalid Day of Week"});
    EXPECT_REFUSALS(change, "AuditCfg", {{{"severitylevel", "warn"}}, "0xff1002 Invalid Value"},
                    {{{"filterclass", "filter-class=zone|filter-class=INVALID"}}, "0xff1002 Invalid Value"});
    EXPECT_REFUSALS(change, "logsetting", {{{"alivePeriod", "25"}}, "0xffffffff Invalid Value"},
                    {{{"loglevel", "log_local8"}}, "0xffffffff Error: Invalid facility level"},
                    {{{"clearLog", "audit"}}, "0xffffffff Invalid Value"},
                    {{{"clearLog", "all-but-audit"}}, "0xffffffff Invalid Value"},
                    {{{"sourceip", "1"}}, "0xffffffff This option is available only on a Chassis"});
    EXPECT_REFUSALS(
        change, "syslogserver",
        {{{"syslogserverinfo", "192.0.2.99"}, {"port", "1"}}, "0xff1002 cannot update, server not found"},
        {{{"syslogserverinfo", "192.0.2.51"}, {"port", "65536"}}, "0xff1002 Invalid Port , Range 1..65535"});
    EXPECT_REFUSALS(create, "syslogserver",
                    {{{"syslogserverinfo", "-oOption"}}, "0xff1002 Not a valid IP address/hostname"});
    EXPECT_TRUE(tarix::journal(tarix::Event::Raised).empty());
}

TEST_F(ChassisLogSettings, AuditAndLogSettingsReadBack)
{
    EXPECT_EQ(change("AuditCfg", {{"auditenabled", "0"},
                                  {"severitylevel", "WARNING"},
                                  {"filterclass", "filter-class=cli|filter-class=zone"}}),
              "");
    EXPECT_EQ(read("AuditCfg"), (Object{{"auditenabled", "0"},
                                        {"severitylevel", "warning"},
                                        {"filterclass", "filter-class=zone|filter-class=cli"}}));
    EXPECT_EQ(change("logsetting", {{"sourceip", "1"}, {"alivePeriod", "24"}, {"loglevel", "log_local3"}}), "");
    EXPECT_EQ(list("logsetting").at(0), (Object{{"loglevel", "log_local3"}, {"sourceip", "1"}, {"alivePeriod", "24"}}));
    tarix::fail("syslogdFacilityGet", -1);
    EXPECT_EQ(list("logsetting").at(0), (Object{{"sourceip", "1"}, {"alivePeriod", "24"}}));
}

TEST_F(LogSettings, PlainSessionsAuditByNumber)
{
    session.flags = 0;
    const auto setClasses = [&](const char* numbers) {
        return change("AuditCfg", {{"Class", numbers}, {"Severity", "2"}});
    };
    EXPECT_EQ(setClasses("1|1"), "Class: Duplicate class");
    EXPECT_EQ(setClasses("11"), "Class: Invalid value");
    EXPECT_EQ(setClasses("2|10"), "");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), Texts{"0x410013 2,10"});
    session.flags = MOX_SESSION_REST;
    EXPECT_VALUES(read("AuditCfg"), {"severitylevel", "error"});

    // Class 10 has no word.
    EXPECT_EQ(change("AuditCfg", {{"filterclass", "filter-class=cli|filter-class=zone"}}), "");
    EXPECT_EQ(tarix::model().part<tarix::Logs>().auditing.classes, 1u << 1 | 1u << 8 | 1u << 10);
}

TEST_F(LogSettings, ThereIsRoomForSixSyslogServers)
{
    const auto server = [](int number) { return Value{"syslogserverinfo", format("192.0.2.%d", number)}; };
    for (int number = 1; number <= 5; ++number)
        EXPECT_EQ(create("syslogserver", {server(number)}), "");
    EXPECT_REFUSALS(create, "syslogserver", {{server(6)}, "0xff1002 Maximum number of addresses exceeded"},
                    {{server(5)}, "0xff1002 cannot add, server already exists"});
    EXPECT_EQ(change("syslogserver", {server(5), {"securemode", "1"}}), "");
    EXPECT_EQ(read("syslogserver", {server(5)}), (Object{server(5), {"port", "6514"}, {"securemode", "1"}}));
    session.flags = 0;
    EXPECT_VALUES(read("syslogserver", {server(5)}), {"securemode", "1"});
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(remove("syslogserver", {server(5)}), "");
    EXPECT_EQ(list("syslogserver").size(), 5u);
    EXPECT_VALUES(read("syslogserver", {server(5)}), {"error", "0xff1509 Server not added in syslog server list"});
}

TEST_F(LogSettings, AFailedUpdateLosesNoSyslogServer)
{
    const auto before = list("syslogserver");
    tarix::model().part<tarix::Syslog>().hasCertificate = false;
    const Value server{"syslogserverinfo", "192.0.2.51"}, port{"port", "7000"};
    tarix::fail("syslogdIpAdd", 1, 5);
    EXPECT_EQ(change("syslogserver", {server, port, {"securemode", "1"}}),
              "0xff1002 Server CA certificate is required before configuring secure syslog server IP");
    EXPECT_EQ(list("syslogserver"), before);
    tarix::fail("syslogdIpAdd", 1, 5);
    EXPECT_EQ(change("syslogserver", {server, port}), "");
    EXPECT_VALUES(list("syslogserver").at(0), port);
}

} // namespace
} // namespace mox::test
