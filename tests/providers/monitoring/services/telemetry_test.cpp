#include "tarix/standin/monitoring/telemetry_settings.h"
#include "tests/providers/monitoring/monitoring_test.h"

namespace mox::test {
namespace {

constexpr char schemas[] = "telemetrySchema";
constexpr char streams[] = "telemetryStream";
constexpr char profiles[] = "telemetryProfileMgmt";
constexpr char builtInServers[] = "telemetryServer";
constexpr char builtInProfiles[] = "telemetryProfile";

class Telemetry : public MonitoringTest {
protected:
    static Values schema(const std::string& name, const std::string& host, const char* port = "8081")
    {
        return {{"appId", "app"}, {"schemaServerName", name}, {"schemaServerIP", host}, {"schemaServerPort", port}};
    }
    static Values stream(const std::string& host, const char* port, const std::string& protocol = "ssl")
    {
        return {{"appId", "app"},
                {"streamServerName", "sink"},
                {"streamServerIP", host},
                {"streamServerPort", port},
                {"protocol", protocol}};
    }
    static Values profile(const Values& more = {}) { return Values{{"appId", "app"}, {"profileName", "flows"}} + more; }

    // The operations that the service has received since the last call.
    std::string sent()
    {
        std::string operations;
        const auto all = tarix::journal(tarix::Event::Sent);
        for (; seen < all.size(); ++seen) {
            if (all[seen].starts_with("telemetry "))
                operations += all[seen].substr(strlen("telemetry"));
        }
        return operations;
    }

    size_t seen = 0;
};

TEST_F(Telemetry, IsSetUpFromServersToAnActiveProfile)
{
    const auto wanted = profile({{"schemaServer", "forms"}, {"streamServer", "sink"}, {"feature", "flow-metrics"}});
    EXPECT_EQ(create(profiles, wanted), "The server does not exist");
    EXPECT_EQ(create(schemas, schema("forms", "host.example.com")), "");
    EXPECT_EQ(create(streams, stream("2001:db8::7", "9093")), "");
    EXPECT_EQ(create(profiles, wanted), "");
    EXPECT_VALUES(read(profiles, profile()), {"cfgState", "disable"}, {"feature", "flow-metrics"}, {"interval", "300"});
    EXPECT_EQ(change(profiles, profile({{"cfgState", "enable"}, {"feature", "chassis-metrics"}})),
              "The state cannot be changed together with servers or feature");
    EXPECT_EQ(change(profiles, profile({{"cfgState", "enable"}, {"streamServer", "sink"}})), "");
    EXPECT_EQ(sent(), " 9 1 5 9 14 13");
    EXPECT_STREQ(tarix::model().part<tarix::TelemetrySettings>().profiles.back().feature, "vyx_flow_stats");

    EXPECT_VALUES(read(profiles, profile()), {"opState", "enabled"}, {"opStatus", "success"});
    EXPECT_VALUES(read(streams, {{"appId", "app"}, {"streamServerName", "sink"}}), {"streamServerIP", "2001:db8::7"},
                  {"streamServerPort", "9093"}, {"protocol", "ssl"}, {"state", "connected"});
    EXPECT_VALUES(read(schemas, {{"appId", "app"}, {"schemaServerName", "forms"}}),
                  {"schemaServerIP", "host.example.com"}, {"securemode", "0"});

    EXPECT_EQ(change(streams, stream("2001:db8::7", "9093")) + change(profiles, wanted), "");
    EXPECT_EQ(sent(), "");
    EXPECT_EQ(change(streams, stream("2001:db8::7", "9093", "plaintext")), "");
    EXPECT_EQ(sent(), " 7");
    EXPECT_EQ(remove(schemas, schema("forms", "host.example.com")), "A profile uses the server");
    EXPECT_EQ(remove(profiles, profile()), "");
    EXPECT_EQ(remove(schemas, {{"appId", "app"}, {"schemaServerName", "forms"}}), "");
    EXPECT_VALUES(read(profiles, profile()), {"error", "object: Invalid profile name"});
}

TEST_F(Telemetry, AWholeProfileIsSentBackWithOneValueEdited)
{
    const Values key{{"profileName", "new"}};
    ASSERT_EQ(create(builtInProfiles, {key[0], {"interval", "20"}}), ""); // has no servers and no feature yet
    EXPECT_EQ(edit(builtInProfiles, key, {{"interval", "30"}}), "");
    EXPECT_EQ(edit(builtInProfiles, key, {{"feature", "PortMetrics"}}), "");
    EXPECT_EQ(edit(profiles, {{"appId", "raZarozod"}, key[0]}, {{"streamServer", "broker"}}), "");
    EXPECT_EQ(edit(builtInProfiles, key, {{"schemaServer", "registry"}}), "");
    EXPECT_EQ(edit(builtInProfiles, key, {{"cfgState", "2"}}), "");
    EXPECT_VALUES(read(builtInProfiles, key), {"cfgState", "2"}, {"streamServer", "broker"}, {"interval", "30"});
    EXPECT_EQ(change(builtInProfiles, {key[0], {"streamServer", ""}, {"interval", "30"}}), "Invalid server name");
    EXPECT_EQ(create(builtInProfiles, {{"profileName", "as on another switch"}, {"interval", "20"}, {"cfgState", "0"}}),
              "");
}

TEST_F(Telemetry, BadInputIsRefusedAndNothingSent)
{
    const std::string tooLong(51, 'n');
    const std::tuple<const char*, Values, const char*> cases[] = {
        {schemas, schema("s", "192.0.2.1", "0"), "Invalid input"},
        {schemas, schema(tooLong, "192.0.2.1"), "Invalid server name"},
        {schemas, schema("s", std::string(88, 'h')), "The address is too long"},
        {schemas, schema("s", "192.0.2.1/x?"), "Invalid input"},
        {streams, stream("192.0.2.1\n", "9093"), "Invalid input"},
        {streams, stream("[2001:db8::7]:9093", "9093"), "Invalid input"},
        {streams, stream("192.0.2.1", "9093", "SSL"), "Invalid input"},
        {profiles, profile({{"feature", "PortMetrics"}}), "Invalid feature"},
        {profiles, profile({{"cfgState", "init"}}), "Invalid input"},
        {profiles, profile({{"cfgState", "enable"}}), "A profile cannot be created enabled"},
        {profiles, profile(), "There is nothing to do"},
        {profiles, {{"profileName", "p"}}, "object: Missing key resource"},
        {builtInProfiles, {{"profileName", "p"}, {"interval", "0"}}, "Invalid interval"},
        {builtInProfiles, {{"profileName", " p"}, {"interval", "5"}}, "Invalid profile name"},
        {builtInServers, {{"streamServer", "a;b|a;b|a;b|a;b|a;b|a;b"}}, "streamServer: Invalid list of servers"},
        {builtInServers, {{"streamServer", "a;b|c;d;3x"}}, "streamServer: Invalid list of servers"},
        {builtInServers, {{"streamServer", "c;d;259"}}, "streamServer: Invalid list of servers"},
        {builtInServers, {{"streamServer", "c;;3"}}, "streamServer: Invalid list of servers"},
        {builtInServers, {{"schemaServer", "a"}}, "schemaServer: Invalid list of servers"},
        {builtInServers, {{"schemaServer", tooLong + ";b"}}, "schemaServer: Invalid server name"},
        {builtInServers, {}, "No valid resource input"},
    };
    for (const auto& [name, values, error] : cases)
        EXPECT_EQ(create(name, values), error) << name;
    EXPECT_EQ(remove(builtInProfiles, {{"profileName", tooLong}}), "Invalid profile name");
    EXPECT_EQ(change(profiles, {{"appId", "app"}, {"profileName", "ports"}, {"cfgState", "disable"}}), "Invalid input");
    EXPECT_EQ(sent(), "");
    EXPECT_EQ(create(builtInProfiles, {{"profileName", "p"}, {"feature", "flow-metrics"}}), "Invalid feature");
}

TEST_F(Telemetry, TheBuiltInApplicationSeesOnlyItsOwn)
{
    EXPECT_EQ(create(schemas, schema("foreign", "192.0.2.1")), "");
    EXPECT_EQ(create(builtInServers, {{"schemaServer", "x"}, {"streamServer", ";;second;;h:1;3"}}),
              "schemaServer: Invalid list of servers");
    EXPECT_VALUES(list(builtInServers).at(0), {"schemaServer", "registry;https://192.0.2.60:8081;0;0;0"},
                  {"streamServer", "broker;192.0.2.61:9093;2;0;3|second;h:1;0;0;3"});
    EXPECT_EQ(remove(builtInServers, {{"streamServer", "second"}}), "");
    EXPECT_EQ(sent(), " 1 5 6");

    EXPECT_EQ(create(builtInProfiles, {{"profileName", "p"}, {"interval", "30"}, {"cfgState", "3"}}), "Invalid input");
    EXPECT_EQ(change(builtInProfiles, {{"profileName", "ports"}, {"cfgState", "4"}}), "");
    EXPECT_EQ(sent(), " 9 14");
    EXPECT_EQ(columns(list(builtInProfiles), "cfgState"), (Texts{"4", "0"}));
    EXPECT_VALUES(read(builtInProfiles, {{"profileName", "p"}}), {"interval", "30"});
}

TEST_F(Telemetry, AChangeKeepsTheProtocolThatItDoesNotName)
{
    const auto shownServers = list(builtInServers);
    EXPECT_EQ(change(builtInServers, {{"streamServer", shownServers.at(0).at("streamServer")}}), "");
    EXPECT_EQ(list(builtInServers), shownServers);
    EXPECT_EQ(change(builtInServers, {{"streamServer", "broker;192.0.2.62:9093"}}), "");
    EXPECT_VALUES(list(streams).at(0), {"streamServerIP", "192.0.2.62"}, {"protocol", "ssl"});
    EXPECT_EQ(change(builtInServers, {{"streamServer", "broker;192.0.2.62:9093;0"}}), "");
    EXPECT_VALUES(list(streams).at(0), {"protocol", "plaintext"});

    const Values registry{{"appId", "raZarozod"},
                          {"schemaServerName", "registry"},
                          {"schemaServerIP", "192.0.2.60"},
                          {"schemaServerPort", "8082"}};
    EXPECT_EQ(change(schemas, registry), "");
    EXPECT_VALUES(list(schemas).at(0), {"schemaServerPort", "8082"}, {"securemode", "1"});
    EXPECT_EQ(change(schemas, registry + Values{{"securemode", "0"}}), "");
    EXPECT_VALUES(list(schemas).at(0), {"securemode", "0"});
}

TEST_F(Telemetry, AServerWithoutAPortIsListedAndDeleted)
{
    EXPECT_EQ(create(builtInServers, {{"streamServer", "bare;host.example.com"}}), "");
    EXPECT_VALUES(list(streams).at(1), {"appId", "raZarozod"}, {"streamServerName", "bare"},
                  {"streamServerIP", "host.example.com"}, {"streamServerPort", "-"});
    EXPECT_EQ(remove(streams, {{"appId", "raZarozod"}, {"streamServerName", "bare"}}), "");
    EXPECT_EQ(create(builtInServers, {{"streamServer", "bare;2001:db8::9"}}), "");
    EXPECT_VALUES(list(streams).at(1), {"streamServerIP", "2001:db8::9"}, {"streamServerPort", "-"});
    EXPECT_EQ(remove(streams, {{"appId", "raZarozod"}, {"streamServerName", "bare"}}), "");
    EXPECT_EQ(columns(list(streams), "streamServerName"), Texts{"broker"});
}

TEST_F(Telemetry, ASchemaServerKeepsThePathOfItsAddress)
{
    const Values forms{{"appId", "raZarozod"}, {"schemaServerName", "forms"}};
    ASSERT_EQ(create(builtInServers, {{"schemaServer", "forms;http://192.0.2.1:8081/v2"}}), "");
    EXPECT_VALUES(read(schemas, forms), {"schemaServerIP", "192.0.2.1"}, {"schemaServerPort", "8081"});
    sent();
    EXPECT_EQ(edit(schemas, forms, {}), "");
    EXPECT_EQ(sent(), "");
    EXPECT_EQ(edit(schemas, forms, {{"securemode", "1"}}), "");
    EXPECT_HOLDS(list(builtInServers).at(0).at("schemaServer"), "forms;https://192.0.2.1:8081/v2;");
}

TEST_F(Telemetry, EnumerationsFollowTheirQuery)
{
    EXPECT_EQ(create(schemas, schema("forms", "192.0.2.1")), "");
    EXPECT_EQ(columns(list(schemas), "securemode"), (Texts{"1", "0"}));
    EXPECT_EQ(columns(list(schemas, {{"application-name", "app"}}), "schemaServerName"), Texts{"forms"});
    EXPECT_EQ(columns(list(profiles, {{"application-name", "app"}}), "profileName"), Texts{});
    EXPECT_EQ(columns(list(profiles, {{"name", "ports"}}), "profileName"), Texts{"0xff150c"});
    EXPECT_EQ(columns(list(streams, {{"a", "1"}, {"b", "2"}}), "appId"),
              Texts{"Multi-parameter queries are not supported"});
    tarix::fail("getTelemetryConfig", -1, 3);
    EXPECT_VALUES(read(profiles, {{"appId", "app"}, {"profileName", "ports"}}),
                  {"error", "object: Telemetry IPC error."});
    EXPECT_EQ(columns(list(streams), "appId"), Texts{"Telemetry IPC error."});
    EXPECT_VALUES(read(builtInServers), {"error", "object: Telemetry IPC error."}, {"schemaServer", ""});
}

} // namespace
} // namespace mox::test
