// The daemons of the web front end.
#include "tarix/standin/mgmt/web.h"

#include <optional>
#include <cstdio>

#include "platform/big_endian.h"
#include "tarix/standin/daemons.h"
#include "tarix/standin/events.h"
#include "tarix/standin/model.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"
#include "tarix/standin/switch/settings.h"

namespace tarix {
namespace {

using mox::RecordWriter;
using Reply = std::optional<std::string>;

constexpr int32_t day = 24 * 60 * 60;
constexpr int32_t lastUpload = 1714568400;

WebFrontEnd& web()
{
    return model().part<WebFrontEnd>();
}

using Settings = std::map<std::string, ConfigValue>;

// Adds the settings that the configuration lacks.
void provideFactorySettings()
{
    const Settings settings = {
        {"http.enabled", 1},
        {"http.keepalive.enabled", 0},
        {"http.interfacestate", 1},
        {"http.maxrestsession", 3},
        {"http.restprotocol", 1},
        {"lantrex.nonadminuser.enabled", 1},
        {"ssl.certfile", "switch.crt"},
        {"ssl.keyfile", "switch.key"},
        {"ssl.root.certfile", "none"},
        {"http.vq.state", 0},
        {"http.vq.cfgsourcebm", 0},
        {"http.vq.period", 1},
        {"http.vq.starttime", 0},
        {"http.vq.startdate", "06/01/2019"},
        {"http.vq.cstarttime", "24:00"},
        {"http.vq.endtimeperiod", 2},
        {"http.vq.retrytime", 0},
        {"http.vq.feature", "0"},
        {"http.vq.userfeature", "0"},
        {"http.vq.server", "192.0.2.40"},
        {"http.vq.port", 443},
        {"http.vq.user", ""},
        {"http.vq.username", ""},
        {"http.vq.proxy.server", ""},
        {"http.vq.proxy.port", 0},
        {"http.vq.proxy.user", ""},
        {"http.vq.proxy.protocol", 0},
        {"http.vq.proxy.protocolname", "none"},
        {"http.vq.grouptag", ""},
    };
    for (auto* config : {&findSwitch(0)->config, &findSwitch(0)->committedConfig})
        config->insert(settings.begin(), settings.end());
}

// A factory reset empties the configuration and commits it. The settings of the web front end are then added again.
const Listener<ConfigurationCommitted> furnish([](const ConfigurationCommitted& committed) {
    if (committed.logicalSwitch.number == 0)
        provideFactorySettings();
});

const PresetShare share(Stage::Settings, [](Preset) {
    provideFactorySettings();
    const Settings chosen = {
        {"http.vq.state", 1},
        {"http.vq.starttime", 2},
        {"http.vq.cstarttime", "1:30"},
        {"http.vq.user", "dXBsb2FkZXI6VXBsb2FkLVBhc3Mx"}, // uploader:Upload-Pass1
        {"http.vq.username", "dXBsb2FkZXI="},
    };
    for (const auto& [key, value] : chosen)
        storeCommitted(*findSwitch(0), key, value);

    web().sessions = {
        {"2024/05/01-13:00:00", "192.0.2.10", "admin", "rest", "5f0c1a", 128, true},
        {"2024/05/01-09:12:40", "192.0.2.11", "user", "web", "77b2e4", 128, false, "http", false},
    };
    web().uploads = {{lastUpload, "192.0.2.40", 443, 0, "Success"},
                     {lastUpload - day, "192.0.2.40", 443, 28, "Timeout was reached"}};
    web().uploadFeatures = {0x1, 0x6, 0x8};
});

const ClassRights rights({"Zorvant_velquistprofile", "Zorvant_velquisthistory", "Zorvant_velquist",
                          "Zorvant_velquistInventory", "Zorvant_MgmtAppCfg", "Zorvant_MgmtSessionInfo",
                          "Zorvant_MgmtRBACInfo"},
                         Context::Chassis, {{"operator", Access::Observe}, {"basicswitchadmin", Access::Observe}});

Reply acknowledge(const IpcRequest&)
{
    return words({0});
}

Reply startUpload(const IpcRequest&)
{
    return words({web().uploadBusy});
}

template <typename Value>
Value setting(const char* key)
{
    const auto& config = findSwitch(0)->config;
    const auto* value = config.contains(key) ? std::get_if<Value>(&config.at(key)) : nullptr;
    return value ? *value : Value{};
}

Reply uploadStatus(const IpcRequest&)
{
    const int32_t last = web().uploads.empty() ? 0 : web().uploads.front().time;
    const int32_t next = setting<int32_t>("http.vq.state") ? lastUpload + day * setting<int32_t>("http.vq.period") : 0;
    int hour = 0, minute = 0;
    sscanf(setting<std::string>("http.vq.cstarttime").c_str(), "%2d:%2d", &hour, &minute);
    const auto startDate = setting<std::string>("http.vq.startdate");

    RecordWriter status(56);
    status.i32(last).i32(last).i32(next).i32(next).i32(0);
    status.i32(setting<int32_t>("http.vq.starttime")).i32(17).i32(hour).i32(minute);
    return status.text(startDate.size() == 3 ? startDate : "Thu", 20).str().substr(0, web().longestReply);
}

Reply uploadHistory(const IpcRequest&)
{
    RecordWriter history;
    for (const auto& run : web().uploads)
        history.i32(run.time).text(run.server, 100).i32(run.port).i32(run.errorCode).text(run.message, 512);
    return history.str();
}

Reply featureMap(const IpcRequest&)
{
    RecordWriter map;
    for (const uint64_t bits : web().uploadFeatures)
        map.skip(1064).u64(bits);
    return map.str();
}

Reply sessions(const IpcRequest&)
{
    RecordWriter list;
    for (const auto& one : web().sessions) {
        list.text(one.loginTime, 65).text(one.host, 47).text(one.user, 129).text(one.application, 65).text(one.id, 66);
        list.i32(one.fabricId).i32(one.hasToken).text(one.protocol, 8).i32(one.active);
    }
    return list.str();
}

Reply accessMap(const IpcRequest&)
{
    constexpr const char* rows[][3] = {
        {"/rest/running/zorvant-chassis/chassis", "ChassisManagement", "chassis"},
        {"/rest/running/zorvant-snmp/system", "SNMP", "chassis"},
        {"/rest/running/zorvant-zone/defined-configuration", "Zoning", "switch"},
    };
    RecordWriter map;
    for (const auto& row : rows)
        map.text(row[0], 257).text(row[1], 51).text(row[2], 51);
    return map.str();
}

const DaemonAnswer answers[] = {
    {"tessilor", 20, acknowledge}, // upload settings have changed
    {"tessilor", 21, startUpload}, // collect
    {"tessilor", 22, startUpload}, // send
    {"tessilor", 23, uploadStatus},
    {"tessilor", 24, featureMap},
    {"tessilor", 26, accessMap},
    {"tessilor", 29, [](const IpcRequest&) -> Reply { return words({web().httpsTestStatus}); }},
    {"tessilor", 30, uploadHistory},
    {"WEBDIPC", 2, [](const IpcRequest&) -> Reply { return ""; }},
    {"WEBDIPC", 11, sessions},
    {"WEBDIPC", 14,
     [](const IpcRequest&) -> Reply { return std::string(web().https ? "1" : "0").substr(0, web().longestReply); }},
};

} // namespace
} // namespace tarix
