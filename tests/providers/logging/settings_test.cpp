#include <mox/classes/logging_settings.h>

#include "tarix/standin/logging/logs.h"
#include "tarix/standin/logging/syslog_servers.h"
#include "tests/providers/logging/logging_test.h"

namespace mox::test {
namespace {

using LogSettings = LoggingTest<>;
using ChassisLogSettings = LoggingTest<ChassisTest>;

const std::string quietRasLog = R"("log-type": "raslog", "quiet-enabled": true)";
const std::string atNight = R"(, "start-time": "22:00", "end-time": "06:00")";

std::string onDays(const std::string& days)
{
    return R"(, "days-of-week": {"day": [)" + days + "]}";
}

TEST_F(LogSettings, QuietTimesReadBack)
{
    const std::pair<std::string, const char*> cases[] = {
        {"", R"({"day":["forever"]})"},
        {atNight, R"(22:0006:00{"day":["everyday"]})"},
        {atNight + onDays(R"("sun", "sat")"), R"(22:0006:00{"day":["sat","sun"]})"},
    };
    for (const auto& [leaves, shown] : cases) {
        EXPECT_EQ(change("log-quiet-control", quietRasLog + leaves), "");
        auto rows = list("log-quiet-control");
        EXPECT_EQ(rows.at(0)["quiet-enabled"] + rows.at(1)["quiet-enabled"], "falsetrue");
        EXPECT_EQ(rows[1]["start-time"] + rows[1]["end-time"] + rows[1]["days-of-week"], shown);
        const auto times = leaves.empty() ? "" : atNight;
        EXPECT_EQ(change("log-quiet-control", quietRasLog + times + R"(, "days-of-week": )" + rows[1]["days-of-week"]),
                  "");
        EXPECT_EQ(list("log-quiet-control"), rows);
    }
    EXPECT_EQ(change("log-quiet-control", R"("log-type": "raslog", "quiet-enabled": false)"), "");
    EXPECT_FALSE(read("log-quiet-control", R"("log-type": "raslog")").contains("start-time"));
}

TEST_F(LogSettings, AWholeQuietTimeIsSentBackWithAnythingEdited)
{
    const std::string raslog = R"("log-type": "raslog", "quiet-enabled": )";
    const std::string noTimes = R"(, "start-time": "", "end-time": "")";
    const std::pair<std::string, const char*> steps[] = {
        {"true", "forever"},
        {"true" + noTimes + onDays(R"("forever")"), "forever"},
        {"true" + atNight + onDays(R"("forever")"), "everyday"},
        {"true" + atNight + onDays(R"("sun")"), "sun"},
        {"true" + atNight + onDays(R"("forever")"), "forever"},
        {"false" + noTimes + onDays(R"("forever")"), "{}"},
        {"true" + atNight, "everyday"},
        {"false" + atNight + onDays(R"("everyday")"), "{}"},
    };
    for (const auto& [leaves, shown] : steps) {
        EXPECT_EQ(change("log-quiet-control", raslog + leaves), "") << leaves;
        EXPECT_HOLDS(read("log-quiet-control", R"("log-type": "raslog")")["days-of-week"], shown) << leaves;
    }
}

TEST_F(LogSettings, AQuietTimeThatCannotBeReadIsNotOff)
{
    for (const char* opcode : {"GetInstance", "EnumerateInstances"}) {
        tarix::fail("get_rquiet_data", -1, 2);
        const auto reply = rest(opcode, "log-quiet-control", R"("log-type": "raslog")");
        EXPECT_HOLDS(reply, "Quiet Raslog Config failed");
        EXPECT_EQ(reply.find("quiet-enabled"), reply.npos) << reply;
    }
}

TEST_F(LogSettings, Refusals)
{
    const char* quiet = "log-quiet-control";
    const std::tuple<const char*, std::string, const char*> cases[] = {
        {quiet, R"("log-type": "other", "quiet-enabled": true)", "Invalid LogType"},
        {quiet, R"("log-type": "audit")" + atNight, "Quiet Flag is not given"},
        {quiet, R"("log-type": "audit", "quiet-enabled": false)" + atNight, "-disable can not be used with time"},
        {quiet, quietRasLog + R"(, "start-time": "7:30")", "Invalid Start Time"},
        {quiet, quietRasLog + R"(, "end-time": "07:30")", "Both Start Time and End Time"},
        {quiet, quietRasLog + R"(, "start-time": "07:30", "end-time": "07:30")", "are the same"},
        {quiet, quietRasLog + onDays(R"("mon")"), "requires start-time"},
        {quiet, quietRasLog + atNight + onDays(R"("mon", "mon")"), "Failed to parse day of week"},
        {quiet, quietRasLog + atNight + onDays(R"("mon","tue","wed","thu","fri","sat","sun","mon")"),
         "Invalid Day of Week"},
        {"audit", R"("severity-level": "warn")", "Invalid Value"},
        {"audit", R"("filter-class-list": {"filter-class": ["zone", "INVALID"]})", "Invalid Value"},
        {"log-setting", R"("keep-alive-period": 25)", "Invalid Value"},
        {"log-setting", R"("syslog-facility-level": "log_local8")", "Invalid facility level"},
        {"log-setting", R"("clear-log": "audit")", "Invalid Value"},
        {"log-setting", R"("clear-log": "all-but-audit")", "Invalid Value"},
        {"log-setting", R"("syslog-source-ip-chassis": 1)", "only on a Chassis"},
        {"syslog-server", R"("server": "192.0.2.99", "port": 1)", "cannot update, server not found"},
        {"syslog-server", R"("server": "192.0.2.51", "port": 65536)", "Invalid Port , Range 1..65535"},
    };
    EXPECT_HOLDS(change("syslog-server", R"("server": "-oOption")", "CreateInstance"), "Not a valid IP address");
    for (const auto& [resource, leaves, text] : cases)
        EXPECT_HOLDS(change(resource, leaves), text);
    EXPECT_TRUE(tarix::journal(tarix::Event::Raised).empty());
}

TEST_F(ChassisLogSettings, AuditAndLogSettingsReadBack)
{
    EXPECT_EQ(change("audit", R"("audit-enabled": false, "severity-level": "WARNING",
                                 "filter-class-list": {"filter-class": ["cli", "zone"]})"),
              "");
    EXPECT_EQ(list("audit").at(0), (Row{{"audit-enabled", "false"},
                                        {"severity-level", "warning"},
                                        {"filter-class-list", R"({"filter-class":["zone","cli"]})"}}));
    EXPECT_EQ(change("log-setting", R"("syslog-source-ip-chassis": 1, "keep-alive-period": 24,
                                       "syslog-facility-level": "log_local3")"),
              "");
    EXPECT_EQ(list("log-setting").at(0), (Row{{"syslog-facility-level", "log_local3"},
                                              {"syslog-source-ip-chassis", "true"},
                                              {"keep-alive-period", "24"}}));
    tarix::fail("syslogdFacilityGet", -1);
    EXPECT_EQ(list("log-setting").at(0), (Row{{"syslog-source-ip-chassis", "true"}, {"keep-alive-period", "24"}}));
}

TEST_F(LogSettings, PlainSessionsAuditByNumber)
{
    const auto setClasses = [&](std::vector<int64_t> numbers) {
        const auto audit = object(ZORVANT_AUDITCFG_ID);
        setIntegers(property(&session, *audit, ZORVANT_AUDITCFG_CLASS_ID), numbers);
        set(&session, *audit, ZORVANT_AUDITCFG_SEVERITY_ID, 2);
        EXPECT_RESULT(MOX_SetInstance(&session, audit.get(), wwn), MOX_SUCCESS, "");
        return propertyError(*audit, ZORVANT_AUDITCFG_CLASS_ID);
    };
    EXPECT_EQ(setClasses({1, 1}), "Duplicate class");
    EXPECT_EQ(setClasses({11}), "Invalid value");
    EXPECT_EQ(setClasses({2, 10}), "");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), std::vector<std::string>{"0x410013 2,10"});
    EXPECT_EQ(list("audit").at(0)["severity-level"], "error");

    // Class 10 has no word.
    EXPECT_EQ(change("audit", R"("filter-class-list": {"filter-class": ["cli", "zone"]})"), "");
    EXPECT_EQ(tarix::model().part<tarix::Logs>().auditing.classes, 1u << 1 | 1u << 8 | 1u << 10);
}

TEST_F(LogSettings, ThereIsRoomForSixSyslogServers)
{
    const auto server = [](int number) { return format(R"("server": "192.0.2.%d")", number); };
    for (int number = 1; number <= 5; ++number)
        EXPECT_EQ(change("syslog-server", server(number), "CreateInstance"), "");
    EXPECT_HOLDS(change("syslog-server", server(6), "CreateInstance"), "Maximum number of addresses exceeded");
    EXPECT_HOLDS(change("syslog-server", server(5), "CreateInstance"), "cannot add, server already exists");
    EXPECT_EQ(change("syslog-server", server(5) + R"(, "secure-mode": true)"), "");
    EXPECT_EQ(read("syslog-server", server(5)),
              (Row{{"server", "192.0.2.5"}, {"port", "6514"}, {"secure-mode", "true"}}));
    const auto plain = object(ZORVANT_SYSLOGSERVER_ID);
    set(&session, *plain, ZORVANT_SYSLOGSERVER_SYSLOGSERVERINFO_ID, "192.0.2.5");
    set(&session, *plain, ZORVANT_SYSLOGSERVER_SECUREMODE_ID, false);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, plain.get()), MOX_SUCCESS, "");
    EXPECT_EQ(findInteger(*plain, ZORVANT_SYSLOGSERVER_SECUREMODE_ID), 1);
    EXPECT_EQ(change("syslog-server", server(5), "DeleteInstance"), "");
    EXPECT_EQ(list("syslog-server").size(), 5u);
    EXPECT_HOLDS(rest("GetInstance", "syslog-server", server(5)), "Server not added in syslog server list");
}

TEST_F(LogSettings, AFailedUpdateLosesNoSyslogServer)
{
    const auto before = list("syslog-server");
    tarix::model().part<tarix::Syslog>().hasCertificate = false;
    tarix::fail("syslogdIpAdd", 1, 5);
    EXPECT_HOLDS(change("syslog-server", R"("server": "192.0.2.51", "port": 7000, "secure-mode": true)"),
                 "Server CA certificate is required");
    EXPECT_EQ(list("syslog-server"), before);
    tarix::fail("syslogdIpAdd", 1, 5);
    EXPECT_EQ(change("syslog-server", R"("server": "192.0.2.51", "port": 7000)"), "");
    EXPECT_EQ(list("syslog-server").at(0)["port"], "7000");
}

} // namespace
} // namespace mox::test
