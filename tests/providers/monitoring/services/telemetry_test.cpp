#include "tarix/standin/monitoring/telemetry_settings.h"
#include "tests/providers/monitoring/services/services_test.h"

namespace mox::test {
namespace {

const auto& schemas = ZORVANT_TELEMETRYSCHEMA_ID;
const auto& streams = ZORVANT_TELEMETRYSTREAM_ID;
const auto& profiles = ZORVANT_TELEMETRYPROFILEMGMT_ID;
const auto& builtInServers = ZORVANT_TELEMETRYSERVER_ID;
const auto& builtInProfiles = ZORVANT_TELEMETRYPROFILE_ID;

class Telemetry : public ServicesTest {
protected:
    static Fields schema(const std::string& name, const std::string& host, int port = 8081)
    {
        return {{"appId", "app"}, {"schemaServerName", name}, {"schemaServerIP", host}, {"schemaServerPort", port}};
    }
    static Fields stream(const std::string& host, int port, const std::string& protocol = "ssl")
    {
        return {{"appId", "app"},
                {"streamServerName", "sink"},
                {"streamServerIP", host},
                {"streamServerPort", port},
                {"protocol", protocol}};
    }
    static Fields profile(Fields more = {})
    {
        more.insert(more.begin(), {{"appId", "app"}, {"profileName", "flows"}});
        return more;
    }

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
    EXPECT_EQ(create(streams, stream("2001:db8::7", 9093)), "");
    EXPECT_EQ(create(profiles, wanted), "");
    EXPECT_SHOWS(get(profiles, profile()), {"cfgState", "disable"}, {"feature", "flow-metrics"}, {"interval", "300"});
    EXPECT_EQ(change(profiles, profile({{"cfgState", "enable"}, {"feature", "chassis-metrics"}})),
              "The state cannot be changed together with servers or feature");
    EXPECT_EQ(change(profiles, profile({{"cfgState", "enable"}, {"streamServer", "sink"}})), "");
    EXPECT_EQ(sent(), " 9 1 5 9 14 13");
    EXPECT_STREQ(tarix::model().part<tarix::TelemetrySettings>().profiles.back().feature, "vyx_flow_stats");

    EXPECT_SHOWS(get(profiles, profile()), {"opState", "enabled"}, {"opStatus", "success"});
    EXPECT_SHOWS(get(streams, {{"appId", "app"}, {"streamServerName", "sink"}}), {"streamServerIP", "2001:db8::7"},
                 {"streamServerPort", "9093"}, {"protocol", "ssl"}, {"state", "connected"});
    EXPECT_SHOWS(get(schemas, {{"appId", "app"}, {"schemaServerName", "forms"}}),
                 {"schemaServerIP", "host.example.com"}, {"securemode", "0"});

    EXPECT_EQ(change(streams, stream("2001:db8::7", 9093)) + change(profiles, wanted), "");
    EXPECT_EQ(sent(), "");
    EXPECT_EQ(change(streams, stream("2001:db8::7", 9093, "plaintext")), "");
    EXPECT_EQ(sent(), " 7");
    EXPECT_EQ(remove(schemas, schema("forms", "host.example.com")), "A profile uses the server");
    EXPECT_EQ(remove(profiles, profile()), "");
    EXPECT_EQ(remove(schemas, {{"appId", "app"}, {"schemaServerName", "forms"}}), "");
    EXPECT_SHOWS(get(profiles, profile()), {"error", "Invalid profile name"});
}

TEST_F(Telemetry, AWholeProfileIsSentBackWithOneValueEdited)
{
    const Fields key{{"profileName", "new"}};
    ASSERT_EQ(create(builtInProfiles, {key[0], {"interval", 20}}), ""); // has no servers and no feature yet
    EXPECT_EQ(changeWhole(builtInProfiles, key, {{"interval", 30}}), "");
    EXPECT_EQ(changeWhole(builtInProfiles, key, {{"feature", "PortMetrics"}}), "");
    EXPECT_EQ(changeWhole(profiles, {{"appId", "raZarozod"}, key[0]}, {{"streamServer", "broker"}}), "");
    EXPECT_EQ(changeWhole(builtInProfiles, key, {{"schemaServer", "registry"}}), "");
    EXPECT_EQ(changeWhole(builtInProfiles, key, {{"cfgState", 2}}), "");
    EXPECT_SHOWS(get(builtInProfiles, key), {"cfgState", "2"}, {"streamServer", "broker"}, {"interval", "30"});
    EXPECT_EQ(change(builtInProfiles, {key[0], {"streamServer", ""}, {"interval", 30}}), "Invalid server name");
    EXPECT_EQ(create(builtInProfiles, {{"profileName", "as on another switch"}, {"interval", 20}, {"cfgState", 0}}),
              "");
}

TEST_F(Telemetry, BadInputIsRefusedAndNothingSent)
{
    const std::string tooLong(51, 'n');
    const std::tuple<const MOX_ClassId&, Fields, const char*> cases[] = {
        {schemas, schema("s", "192.0.2.1", 0), "Invalid input"},
        {schemas, schema(tooLong, "192.0.2.1"), "Invalid server name"},
        {schemas, schema("s", std::string(88, 'h')), "The address is too long"},
        {schemas, schema("s", "192.0.2.1/x?"), "Invalid input"},
        {streams, stream("192.0.2.1\n", 9093), "Invalid input"},
        {streams, stream("[2001:db8::7]:9093", 9093), "Invalid input"},
        {streams, stream("192.0.2.1", 9093, "SSL"), "Invalid input"},
        {profiles, profile({{"feature", "PortMetrics"}}), "Invalid feature"},
        {profiles, profile({{"cfgState", "init"}}), "Invalid input"},
        {profiles, profile({{"cfgState", "enable"}}), "A profile cannot be created enabled"},
        {profiles, profile(), "There is nothing to do"},
        {profiles, {{"profileName", "p"}}, "Missing key resource"},
        {builtInProfiles, {{"profileName", "p"}, {"interval", 0}}, "Invalid interval"},
        {builtInProfiles, {{"profileName", " p"}, {"interval", 5}}, "Invalid profile name"},
        {builtInServers, {{"streamServer", Texts(6, "a;b")}}, "Invalid list of servers"},
        {builtInServers, {{"streamServer", Texts{"a;b", "c;d;3x"}}}, "Invalid list of servers"},
        {builtInServers, {{"streamServer", Texts{"c;d;259"}}}, "Invalid list of servers"},
        {builtInServers, {{"streamServer", Texts{"c;;3"}}}, "Invalid list of servers"},
        {builtInServers, {{"schemaServer", Texts{"a"}}}, "Invalid list of servers"},
        {builtInServers, {{"schemaServer", Texts{tooLong + ";b"}}}, "Invalid server name"},
        {builtInServers, {}, "No valid resource input"},
    };
    for (const auto& [id, fields, error] : cases)
        EXPECT_EQ(create(id, fields), error) << id.name;
    EXPECT_EQ(remove(builtInProfiles, {{"profileName", tooLong}}), "Invalid profile name");
    EXPECT_EQ(change(profiles, {{"appId", "app"}, {"profileName", "ports"}, {"cfgState", "disable"}}), "Invalid input");
    EXPECT_EQ(sent(), "");
    EXPECT_EQ(create(builtInProfiles, {{"profileName", "p"}, {"feature", "flow-metrics"}}), "Invalid feature");
}

TEST_F(Telemetry, TheBuiltInApplicationSeesOnlyItsOwn)
{
    EXPECT_EQ(create(schemas, schema("foreign", "192.0.2.1")), "");
    EXPECT_EQ(create(builtInServers, {{"schemaServer", Texts{"x"}}, {"streamServer", Texts{";;second;;h:1;3"}}}),
              "Invalid list of servers");
    EXPECT_SHOWS(list(builtInServers).at(0), {"schemaServer", "registry;https://192.0.2.60:8081;0;0;0"},
                 {"streamServer", "broker;192.0.2.61:9093;2;0;3,second;h:1;0;0;3"});
    EXPECT_EQ(remove(builtInServers, {{"streamServer", Texts{"second"}}}), "");
    EXPECT_EQ(sent(), " 1 5 6");

    EXPECT_EQ(create(builtInProfiles, {{"profileName", "p"}, {"interval", 30}, {"cfgState", 3}}), "Invalid input");
    EXPECT_EQ(change(builtInProfiles, {{"profileName", "ports"}, {"cfgState", 4}}), "");
    EXPECT_EQ(sent(), " 9 14");
    EXPECT_EQ(column(builtInProfiles, "cfgState"), "4 0");
    EXPECT_SHOWS(get(builtInProfiles, {{"profileName", "p"}}), {"interval", "30"});
}

TEST_F(Telemetry, AChangeKeepsTheProtocolThatItDoesNotName)
{
    const auto shownServers = list(builtInServers);
    const Texts broker{shownServers.at(0).at("streamServer")};
    EXPECT_EQ(change(builtInServers, {{"streamServer", broker}}), "");
    EXPECT_EQ(list(builtInServers), shownServers);
    EXPECT_EQ(change(builtInServers, {{"streamServer", Texts{"broker;192.0.2.62:9093"}}}), "");
    EXPECT_SHOWS(list(streams).at(0), {"streamServerIP", "192.0.2.62"}, {"protocol", "ssl"});
    EXPECT_EQ(change(builtInServers, {{"streamServer", Texts{"broker;192.0.2.62:9093;0"}}}), "");
    EXPECT_SHOWS(list(streams).at(0), {"protocol", "plaintext"});

    const Fields registry{{"appId", "raZarozod"},
                          {"schemaServerName", "registry"},
                          {"schemaServerIP", "192.0.2.60"},
                          {"schemaServerPort", 8082}};
    EXPECT_EQ(change(schemas, registry), "");
    EXPECT_SHOWS(list(schemas).at(0), {"schemaServerPort", "8082"}, {"securemode", "1"});
    auto open = registry;
    open.push_back({"securemode", 0});
    EXPECT_EQ(change(schemas, open), "");
    EXPECT_SHOWS(list(schemas).at(0), {"securemode", "0"});
}

TEST_F(Telemetry, AServerWithoutAPortIsListedAndDeleted)
{
    EXPECT_EQ(create(builtInServers, {{"streamServer", Texts{"bare;host.example.com"}}}), "");
    EXPECT_SHOWS(list(streams).at(1), {"appId", "raZarozod"}, {"streamServerName", "bare"},
                 {"streamServerIP", "host.example.com"}, {"streamServerPort", "(left out)"});
    EXPECT_EQ(remove(streams, {{"appId", "raZarozod"}, {"streamServerName", "bare"}}), "");
    EXPECT_EQ(create(builtInServers, {{"streamServer", Texts{"bare;2001:db8::9"}}}), "");
    EXPECT_SHOWS(list(streams).at(1), {"streamServerIP", "2001:db8::9"}, {"streamServerPort", "(left out)"});
    EXPECT_EQ(remove(streams, {{"appId", "raZarozod"}, {"streamServerName", "bare"}}), "");
    EXPECT_EQ(column(streams, "streamServerName"), "broker");
}

TEST_F(Telemetry, EnumerationsFollowTheirQuery)
{
    EXPECT_EQ(create(schemas, schema("forms", "192.0.2.1")), "");
    EXPECT_EQ(column(schemas, "securemode"), "1 0");
    EXPECT_EQ(column(schemas, "schemaServerName", {{"application-name", "app"}}), "forms");
    EXPECT_EQ(column(profiles, "profileName", {{"application-name", "app"}}), "");
    EXPECT_EQ(column(profiles, "profileName", {{"name", "ports"}}), "ff150c ");
    EXPECT_EQ(column(streams, "appId", {{"a", "1"}, {"b", "2"}}), "Multi-parameter queries are not supported");
    tarix::fail("getTelemetryConfig", -1, 3);
    EXPECT_SHOWS(get(profiles, {{"appId", "app"}, {"profileName", "ports"}}), {"error", "Telemetry IPC error."});
    EXPECT_EQ(column(streams, "appId"), "Telemetry IPC error.");
    EXPECT_SHOWS(get(builtInServers), {"error", "Telemetry IPC error."}, {"schemaServer", ""});
}

} // namespace
} // namespace mox::test
