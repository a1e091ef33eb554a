// The telemetry service. The journal shows each request as "telemetry <operation>". A request is applied completely or
// not at all.
#include <span>

#include "platform/text/words.h"
#include "tarix/standin/monitoring/calls.h"
#include "tarix/standin/monitoring/telemetry_settings.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"

using namespace tarix;
using namespace tarix::md;

namespace {

using Profile = TelemetryProfileEntry;

constexpr int32_t usualInterval = 300;

constexpr std::string_view features[] = {"PortMetrics",          "vyx_flow_stats",       "vyx_flow_violation_stats",
                                         "vyx_dev_port_stats",   "GigEPortStats",        "FCIPCircuitMetrics",
                                         "FCIPTunnelMetrics",    "EtherPortStats",       "ChassisMetrics",
                                         "FCIPTunnelQosMetrics", "FCIPCircuitQosMetrics"};

constexpr mox::Word<> texts[] = {
    {"Invalid list of servers", TEL_BAD_LIST},
    {"The name exists already", TEL_EXISTS},
    {"The name does not exist", TEL_NOT_FOUND},
    {"There is no room for more", TEL_TABLE_FULL},
    {"A profile uses the server", TEL_SERVER_IN_USE},
    {"The server does not exist", TEL_NO_SUCH_SERVER},
    {"Invalid input", TEL_BAD_INPUT},
    {"The address is too long", TEL_ADDRESS_TOO_LONG},
    {"Invalid server name", TEL_BAD_SERVER_NAME},
    {"Invalid feature", TEL_BAD_FEATURE},
    {"Invalid profile name", TEL_BAD_PROFILE_NAME},
    {"Invalid interval", TEL_BAD_INTERVAL},
    {"The profile needs a feature and both servers", TEL_PROFILE_INCOMPLETE},
    {"There is nothing to do", TEL_NOTHING_TO_DO},
    {"Invalid application name", TEL_BAD_APPLICATION},
    {"The state cannot be changed together with servers or feature", TEL_STATE_WITH_CHANGE},
    {"A profile cannot be created enabled", TEL_CREATED_ENABLED},
};

TelemetrySettings& stored()
{
    return model().part<TelemetrySettings>();
}

auto named(auto& entries, std::string_view name, std::string_view application)
{
    return std::ranges::find_if(
        entries, [&](const auto& entry) { return entry.name == name && entry.application == application; });
}

bool uses(const Profile& profile, const auto& server, char (Profile::*field)[51])
{
    return strcmp(profile.*field, server.name) == 0 && strcmp(profile.application, server.application) == 0;
}

template <class Entry, size_t room>
int editServers(TelemetrySettings& settings, std::vector<Entry>& servers, const Entry (&given)[room], uint32_t count,
                uint32_t action, char (Profile::*field)[51])
{
    if (count == 0 || count > room)
        return TEL_BAD_LIST;
    for (const Entry& server : std::span(given, count)) {
        const auto found = named(servers, server.name, server.application);
        if (action == TEL_CREATE && found != servers.end())
            return TEL_EXISTS;
        if (action == TEL_CREATE)
            servers.push_back(server);
        else if (found == servers.end())
            return TEL_NOT_FOUND;
        else if (action == TEL_CHANGE)
            *found = server;
        else if (std::ranges::any_of(settings.profiles, [&](const auto& p) { return uses(p, server, field); }))
            return TEL_SERVER_IN_USE;
        else
            servers.erase(found);
    }
    return servers.size() > room ? TEL_TABLE_FULL : TEL_OK;
}

int changeProfile(TelemetrySettings& settings, Profile& profile, const Profile& given)
{
    const auto isUnknown = [&](auto& servers, const char* name) {
        return *name && named(servers, name, given.application) == servers.end();
    };
    if (isUnknown(settings.schemaServers, given.schemaServer) || isUnknown(settings.streamServers, given.streamServer))
        return TEL_NO_SUCH_SERVER;
    if (*given.feature && std::ranges::count(features, given.feature) == 0)
        return TEL_BAD_FEATURE;
    for (const auto field : {&Profile::schemaServer, &Profile::streamServer, &Profile::feature})
        if (*(given.*field))
            put(profile.*field, given.*field);
    if (given.interval != Profile::NO_INTERVAL)
        profile.interval = given.interval;
    return TEL_OK;
}

int editProfile(TelemetrySettings& settings, const Profile& given, uint32_t operation)
{
    auto& profiles = settings.profiles;
    const auto found = named(profiles, given.name, given.application);
    if (operation == TEL_PROFILES + TEL_CREATE) {
        if (found != profiles.end())
            return TEL_EXISTS;
        if (profiles.size() == std::extent_v<decltype(TelemetryConfigRecord::profiles)>)
            return TEL_TABLE_FULL;
        profiles.emplace_back(given).interval = usualInterval;
        return changeProfile(settings, profiles.back(), given);
    }
    if (found == profiles.end())
        return TEL_NOT_FOUND;
    switch (operation) {
    case TEL_PROFILES + TEL_CHANGE:
        return changeProfile(settings, *found, given);
    case TEL_PROFILES + TEL_DELETE:
        profiles.erase(found);
        return TEL_OK;
    case TEL_ENABLE_PROFILE:
        if (!*found->schemaServer || !*found->streamServer || !*found->feature)
            return TEL_PROFILE_INCOMPLETE;
        [[fallthrough]];
    case TEL_DISABLE_PROFILE:
        found->configuredState = found->state = given.state;
        return TEL_OK;
    }
    return TEL_BAD_INPUT;
}

int edit(TelemetrySettings& settings, const TelemetryConfigRecord& request)
{
    if (request.operation >= TEL_PROFILES)
        return editProfile(settings, request.profiles[0], request.operation);
    if (request.operation >= TEL_STREAM_SERVERS)
        return editServers(settings, settings.streamServers, request.streamServers, request.streamServerCount,
                           request.operation - TEL_STREAM_SERVERS, &Profile::streamServer);
    return editServers(settings, settings.schemaServers, request.schemaServers, request.schemaServerCount,
                       request.operation - TEL_SCHEMA_SERVERS, &Profile::schemaServer);
}

const PresetShare share(Stage::Settings, [](Preset) {
    stored().schemaServers = {{"registry", "https://192.0.2.60:8081", "raZarozod"}};
    stored().streamServers = {{"broker", "192.0.2.61:9093", 0, 0, TelemetryStreamEntry::SSL, {}, "raZarozod"}};
    stored().profiles = {
        {"ports", "registry", "broker", 60, "PortMetrics", Profile::ENABLED, Profile::ENABLED, 0, "raZarozod"}};
});

const ClassRights rights({"Zorvant_telemetryServer", "Zorvant_telemetryProfile", "Zorvant_telemetryProfileMgmt",
                          "Zorvant_telemetrySchema", "Zorvant_telemetryStream"},
                         Context::Chassis, {{"operator", Access::Observe}});

} // namespace

// A stream server shows as connected while an enabled profile uses it.
int getTelemetryConfig(TelemetryConfigRecord* out)
{
    return answer(__func__, [&] {
        memset(out, 0, sizeof *out);
        leaveUnset(out->reserved7128);
        out->schemaServerCount = std::ranges::copy(stored().schemaServers, out->schemaServers).out - out->schemaServers;
        out->streamServerCount = std::ranges::copy(stored().streamServers, out->streamServers).out - out->streamServers;
        out->profileCount = std::ranges::copy(stored().profiles, out->profiles).out - out->profiles;
        for (auto& server : std::span(out->streamServers, out->streamServerCount))
            for (const Profile& profile : stored().profiles)
                if (profile.state == Profile::ENABLED && uses(profile, server, &Profile::streamServer))
                    server.state = TelemetryStreamEntry::CONNECTED;
        return 0;
    });
}

int setTelemetryConfig(const TelemetryConfigRecord* request)
{
    return answer(__func__, [&] {
        note(Event::Sent, "telemetry " + std::to_string(request->operation));
        TelemetrySettings changed = stored();
        const int code = edit(changed, *request);
        if (code == TEL_OK)
            stored() = changed;
        return code;
    });
}

int telClearConfig(const char* setting, int)
{
    return answer(__func__, [&] {
        stored().values.erase(setting);
        return 0;
    });
}

void tel_err2str(int16_t code, char text[128])
{
    if (const char* known = mox::wordOfValue(texts, code))
        snprintf(text, 128, "%s", known);
    else
        snprintf(text, 128, "Telemetry error %d", code);
}
