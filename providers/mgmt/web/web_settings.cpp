// The settings of the management interface, and what the web front end's daemons are told.
#include <optional>

#include <mox/web_front_end.h>

#include "platform/daemon_request.h"
#include "platform/guards.h"
#include "platform/log.h"
#include "platform/services.h"
#include "platform/switch/configuration.h"
#include "providers/mgmt/stored_settings.h"

using namespace mox;

int32_t cfg_read_failed_flag = 0;

namespace {

constexpr char interfaceStateKey[] = "http.interfacestate"; // 1 enabled, 2 disabled
constexpr char maxSessionsKey[] = "http.maxrestsession";
constexpr char restProtocolKey[] = "http.restprotocol"; // 1 HTTPS, 2 HTTP
constexpr char keepAliveKey[] = "http.keepalive.enabled";
constexpr char nonAdminKey[] = "lantrex.nonadminuser.enabled";

constexpr DaemonMessage askHttpsState{.service = "WEBDIPC", .number = 14, .replyRoom = 4, .seconds = 20};
constexpr DaemonMessage logicalSwitchNotice{.service = "tessilor", .number = 31, .replyRoom = 4, .seconds = 15};
constexpr int32_t webSettingChanged = 2;

int32_t isSwitchedOn(const char* key)
{
    return orOnFailure(false, [&] {
        const LogicalSwitchGuard context(0);
        int32_t value = 0;
        if (configGet(key, CONFIG_INT32, &value) >= 0)
            return value == 1;
        cfg_read_failed_flag = 1;
        return false;
    });
}

int readSettings(MgmtAppConfig& settings)
{
    const LogicalSwitchGuard context(0);
    settings.restDisabled = configInteger(interfaceStateKey, 1) - 1;
    settings.maxRestSessions = configInteger(maxSessionsKey, 3);
    settings.restOverHttp = settings.restDisabled ? 1 : configInteger(restProtocolKey, 1) - 1;
    settings.effectiveProtocol = get_https_state() ? 2 : 1;
    settings.keepAliveDisabled = !isKeepAliveEnabled();
    settings.keepAliveTimeout = 15;
    settings.nonAdminAccess = 0;
    return configGet(nonAdminKey, CONFIG_INT32, &settings.nonAdminAccess);
}

int writeSettings(const MgmtAppConfig& wanted)
{
    const LogicalSwitchGuard context(0);
    MgmtAppConfig now{};
    readSettings(now);
    const bool accessChanges = wanted.nonAdminAccess != now.nonAdminAccess;
    const struct {
        bool needed;
        const char* key;
        int32_t value;
    } writes[] = {
        {wanted.restDisabled != now.restDisabled, interfaceStateKey, wanted.restDisabled + 1},
        {wanted.maxRestSessions != 0, maxSessionsKey, wanted.maxRestSessions},
        {wanted.restOverHttp != now.restOverHttp, restProtocolKey, wanted.restOverHttp + 1},
        {wanted.keepAliveDisabled != now.keepAliveDisabled && isHttpsEnabled(), keepAliveKey,
         !wanted.keepAliveDisabled},
        {accessChanges, nonAdminKey, wanted.nonAdminAccess},
    };

    std::optional<int> status;
    for (const auto& write : writes) {
        if (write.needed && *(status = writeSetting(write.key, write.value)) < 0)
            return *status;
    }
    if (accessChanges)
        notifyWebd(wanted.nonAdminAccess);
    return status ? commitSettings(*status) : 0;
}

} // namespace

int32_t isHttpEnabled()
{
    return isSwitchedOn("http.enabled");
}

int32_t isKeepAliveEnabled()
{
    return isSwitchedOn(keepAliveKey);
}

int32_t get_https_state()
{
    return orOnFailure(
        0, [] { return atoi(askDaemon(askHttpsState, RecordWriter().bytes("http.state:0")).data.c_str()); });
}

int32_t getMgmtAppConfig(MgmtAppConfig* settings)
{
    return settings ? orOnFailure(-1, [&] { return readSettings(*settings); }) : -1;
}

int32_t setMgmtAppConfig(const MgmtAppConfig* settings)
{
    return settings ? orOnFailure(-1, [&] { return writeSettings(*settings); }) : -1;
}

int32_t LQauthModeUpdate(int32_t nonAdminAccess)
{
    return orOnFailure(-1, [&] {
        const LogicalSwitchGuard context(0);
        return writeSetting(nonAdminKey, nonAdminAccess);
    });
}

int32_t notifyWebd(int32_t nonAdminAccess)
{
    const std::string_view text = nonAdminAccess ? "lantrex.nonadminuser.enabled:1" : "lantrex.nonadminuser.enabled:0";
    const auto address = serviceAddress("WEBDIPC");
    const IpcItem item{text.data(), static_cast<int32_t>(text.size())};
    return ipcVASend(&address, webSettingChanged, 1, &item);
}

int32_t teslLSoperationNotify(int32_t notice, int32_t fabricId)
{
    return orOnFailure(-1, [&] {
        const auto reply = askDaemon(logicalSwitchNotice, RecordWriter().i32(notice).i32(fabricId));
        const int32_t answer = reply.reader().i32();
        MOX_LOG(4, "rc = %d, recv= %d, status = %d:%d ", reply.status, answer, notice, fabricId);
        return reply.status < 0 ? reply.status : answer;
    });
}

uint32_t byteSwapLtoB(uint32_t value)
{
    return value;
}
