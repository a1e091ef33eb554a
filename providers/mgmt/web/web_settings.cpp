// The settings of the management interface, and what the web front end's daemons are told.
#include <optional>

#include "platform/daemon_request.h"
#include "platform/guards.h"
#include "platform/log.h"
#include "platform/services.h"
#include "platform/switch/configuration.h"
#include "providers/mgmt/stored_settings.h"
#include "providers/mgmt/web/web_settings.h"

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

std::optional<int32_t> storedNumber(const char* key, std::optional<int32_t> ifMissing = {})
{
    int32_t value = 0;
    if (configGet(key, CONFIG_INT32, &value) >= 0)
        return value;
    cfg_read_failed_flag = 1;
    return ifMissing && lacksKey(key, CONFIG_INT32) ? ifMissing : std::nullopt;
}

int32_t isSwitchedOn(const char* key)
{
    return guardedWith(false, [&] {
        const LogicalSwitchGuard context(0);
        return storedNumber(key) == 1;
    });
}

std::optional<int32_t> httpsState()
{
    const auto reply = askDaemon(askHttpsState, RecordWriter().bytes("http.state:0"));
    const char* text = reply.data.c_str(); // empty if there is no answer
    return *text ? std::optional(atoi(text)) : std::nullopt;
}

// Returns the fields whose stored value is not the wanted one or cannot be read.
uint32_t fieldsThatDiffer(const MgmtAppConfig& wanted)
{
    const auto state = storedNumber(interfaceStateKey);
    const auto protocol = state.value_or(1) == 1 ? storedNumber(restProtocolKey) : 2; // the protocol that a read shows
    uint32_t fields = MAX_REST_SESSIONS;
    if (state != wanted.restDisabled + 1)
        fields |= REST_DISABLED;
    if (protocol != wanted.restOverHttp + 1)
        fields |= REST_OVER_HTTP;
    if (storedNumber(keepAliveKey) != !wanted.keepAliveDisabled)
        fields |= KEEP_ALIVE_DISABLED;
    if (storedNumber(nonAdminKey) != wanted.nonAdminAccess)
        fields |= NON_ADMIN_ACCESS;
    return fields;
}

int writeSettings(const MgmtAppConfig& wanted, uint32_t fields)
{
    if (wanted.maxRestSessions == 0)
        fields &= ~MAX_REST_SESSIONS;
    if (fields & KEEP_ALIVE_DISABLED && storedNumber(keepAliveKey) != !wanted.keepAliveDisabled) {
        const auto hasHttps = hasHttpsFiles();
        if (!hasHttps)
            return -1;
        if (!*hasHttps) // keep-alive needs HTTPS
            fields &= ~KEEP_ALIVE_DISABLED;
    }

    const struct {
        MgmtAppField field;
        const char* key;
        int32_t value;
    } writes[] = {
        {REST_DISABLED, interfaceStateKey, wanted.restDisabled + 1},
        {MAX_REST_SESSIONS, maxSessionsKey, wanted.maxRestSessions},
        {REST_OVER_HTTP, restProtocolKey, wanted.restOverHttp + 1},
        {KEEP_ALIVE_DISABLED, keepAliveKey, !wanted.keepAliveDisabled},
        {NON_ADMIN_ACCESS, nonAdminKey, wanted.nonAdminAccess},
    };
    int status = 0;
    for (const auto& write : writes) {
        if (fields & write.field && (status = writeSetting(write.key, write.value)) < 0)
            return status;
    }
    if (fields & NON_ADMIN_ACCESS)
        bestEffort(notifyWebd(wanted.nonAdminAccess));
    return commitSettings(status); // also what an earlier call has only written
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
    return guardedWith(0, [] { return httpsState().value_or(0); });
}

MgmtAppReading mox::readMgmtAppConfig()
{
    const LogicalSwitchGuard context(0);
    MgmtAppReading all;
    const auto read = [&](MgmtAppField field, std::optional<int32_t> value, int32_t otherwise) {
        if (!value)
            all.unread |= field;
        return value.value_or(otherwise);
    };
    auto& settings = all.settings;
    settings.restDisabled = read(REST_DISABLED, storedNumber(interfaceStateKey, 1), 1) - 1;
    settings.maxRestSessions = read(MAX_REST_SESSIONS, storedNumber(maxSessionsKey, 3), 3);
    settings.restOverHttp = settings.restDisabled ? 1 : read(REST_OVER_HTTP, storedNumber(restProtocolKey, 1), 1) - 1;
    settings.effectiveProtocol = read(EFFECTIVE_PROTOCOL, httpsState(), 0) ? 2 : 1;
    settings.keepAliveDisabled = read(KEEP_ALIVE_DISABLED, storedNumber(keepAliveKey, 0), 0) != 1;
    settings.keepAliveTimeout = 15;
    settings.nonAdminAccess = read(NON_ADMIN_ACCESS, storedNumber(nonAdminKey), 0);
    return all;
}

int32_t getMgmtAppConfig(MgmtAppConfig* settings)
{
    return settings ? guardedWith(-1,
                                  [&] {
                                      const auto all = readMgmtAppConfig();
                                      *settings = all.settings;
                                      return all.unread & NON_ADMIN_ACCESS ? -1 : 0;
                                  })
                    : -1;
}

int32_t setMgmtAppConfig(const MgmtAppConfig* settings)
{
    return settings ? guardedWith(-1,
                                  [&] {
                                      const LogicalSwitchGuard context(0);
                                      return writeSettings(*settings, fieldsThatDiffer(*settings));
                                  })
                    : -1;
}

int32_t mox::changeMgmtAppConfig(const MgmtAppConfig& wanted, uint32_t fields)
{
    return guardedWith(-1, [&] {
        const LogicalSwitchGuard context(0);
        // While REST is off, reads show its protocol as HTTP, whatever is stored. Writing that back must not change it.
        if (wanted.restOverHttp && storedNumber(interfaceStateKey).value_or(1) != 1)
            fields &= ~REST_OVER_HTTP;
        return writeSettings(wanted, fields);
    });
}

int32_t LQauthModeUpdate(int32_t nonAdminAccess)
{
    return guardedWith(-1, [&] {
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
    return guardedWith(-1, [&] {
        const auto reply = askDaemon(logicalSwitchNotice, RecordWriter().i32(notice).i32(fabricId));
        const int32_t answer = reply.reader().i32();
        MOX_LOG(Info, "rc = %d, recv= %d, status = %d:%d", reply.status, answer, notice, fabricId);
        return reply.status < 0 ? reply.status : answer;
    });
}

uint32_t byteSwapLtoB(uint32_t value)
{
    return value;
}
