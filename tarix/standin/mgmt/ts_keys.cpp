// The time service: its modes, and the keys of its servers.
#include <algorithm>
#include <optional>
#include <set>
#include <vector>
#include <cstdio>
#include <cstring>

#include "platform/text/comma_lists.h"
#include "platform/text/words.h"
#include "tarix/standin/call.h"
#include "tarix/standin/mgmt/time_service.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"
#include "tarix/standin/used_memory.h"
#include "tarix/ts.h"

using namespace tarix;

namespace {

enum : int { BAD_SERVER = -1, UNKNOWN_SERVER = -30, UNKNOWN_KEY = -31, KEY_EXISTS = -32, KEY_IN_USE = -33 };
enum : int { BAD_KEY_TYPE = -35, BAD_SECRET = -36, TOO_MANY_KEYS = -37 };

constexpr mox::Word<> messages[] = {
    {"Invalid clock server", BAD_SERVER},
    {"Clock server is not configured", UNKNOWN_SERVER},
    {"Key index does not exist", UNKNOWN_KEY},
    {"Key index already exists", KEY_EXISTS},
    {"Key is in use by a clock server", KEY_IN_USE},
    {"Key index must be between 1 and 65535", TS_BAD_KEY_INDEX},
    {"Invalid key type", BAD_KEY_TYPE},
    {"Invalid key", BAD_SECRET},
    {"Key table is full", TOO_MANY_KEYS},
    {"Key type and key are required", TS_KEY_INCOMPLETE},
};

TimeService& service()
{
    return model().part<TimeService>();
}

bool isServer(const std::string& name)
{
    return std::ranges::count(service().servers, name) > 0;
}

int keyOf(const std::string& server)
{
    return service().keyOfServer.contains(server) ? service().keyOfServer.at(server) : -1;
}

// Reads the index of a key: -1 for "NONE", nothing for a key that does not exist.
std::optional<int> parseKey(const std::string& text)
{
    if (text == "NONE")
        return -1;
    const int index = atoi(text.c_str());
    return service().keys.contains(index) ? std::optional(index) : std::nullopt;
}

const PresetShare share(Stage::Late, [](Preset preset) {
    if (preset != Preset::Chassis)
        return;
    service().keys[1] = {"HMAC-SHA256", "Clock-Pass1"};
    service().keyOfServer[service().servers.front()] = 1;
});

const ClassRights rights({"Zorvant_ClockServer", "Zorvant_NtpClockServer", "Zorvant_NtpClockServerKey",
                          "Zorvant_TimeServerOperation", "Zorvant_TimeZone"},
                         Context::Chassis, {{"basicswitchadmin", Access::Observe}});

} // namespace

void tsPrintErrMessage(int code, char text[256])
{
    snprintf(text, 256, "%s", mox::wordOfValue(messages, code, "Time service failure"));
}

int tsGetClockServerLegacyMode(int* on)
{
    const Call call(__func__);
    *on = service().legacyMode;
    return call.code;
}

int tsConfigureLegacyMode(int on)
{
    const Call call(__func__);
    if (!call.fails)
        service().legacyMode = on;
    return call.code;
}

int tsGetNonLegacyActiveServer(char** active)
{
    const Call call(__func__);
    if (call.fails || service().activeServer == "LOCL")
        return call.fails ? call.code : UNKNOWN_SERVER;
    *active = strdup(service().activeServer.c_str());
    return 0;
}

int tsGetClockServerAuthSpec(int* mode)
{
    const Call call(__func__);
    if (!call.fails)
        *mode = service().authMode;
    return call.code;
}

int tsConfigureAuthSpec(int mode)
{
    const Call call(__func__);
    if (!call.fails)
        service().authMode = mode;
    return call.code;
}

int tsGetClockServerKeyIndexList(char** list)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    std::vector<std::string> keys;
    for (const auto& server : service().servers)
        keys.push_back(keyOf(server) > 0 ? std::to_string(keyOf(server)) : "NONE");
    *list = strdup(mox::joinList(keys, ";").c_str());
    return 0;
}

int tsGetClockServerKeyIndex(const char* server, int* index)
{
    const Call call(__func__);
    if (call.fails || !isServer(server))
        return call.fails ? call.code : UNKNOWN_SERVER;
    *index = keyOf(server);
    return 0;
}

// If no keys are given, the servers that were there before keep theirs.
int tsConfigureClockServerAndKey(const char* servers, const char* keys, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto names = mox::splitList(servers, ";");
    const auto given = mox::splitList(keys ? keys : "", ";");
    std::map<std::string, int> chosen;
    for (size_t i = 0; i < names.size(); ++i) {
        const auto key = i < given.size() ? parseKey(given[i]) : keyOf(names[i]);
        if (!key)
            return UNKNOWN_KEY;
        chosen[names[i]] = *key;
    }
    if (tsSetClockServer(servers) != 0)
        return BAD_SERVER;
    service().keyOfServer = chosen;
    return 0;
}

int tsConfigureClockKey(const char* server, const char* key)
{
    const Call call(__func__);
    if (call.fails || !isServer(server))
        return call.fails ? call.code : UNKNOWN_SERVER;
    const auto index = parseKey(key);
    if (!index)
        return UNKNOWN_KEY;
    service().keyOfServer[server] = *index;
    return 0;
}

int tsGetNtpKeyEntry(int index, char type[16], char secret[256])
{
    const Call call(__func__);
    if (call.fails || !service().keys.contains(index))
        return call.fails ? call.code : UNKNOWN_KEY;
    snprintf(type, 16, "%s", service().keys[index].type.c_str());
    snprintf(secret, 256, "%s", service().keys[index].secret.c_str());
    return 0;
}

int tsGetAllNtpKeyEntries(TsKeyEntry* entries, int room, int* count)
{
    const Call call(__func__);
    *count = 0;
    for (const auto& [index, key] : service().keys) {
        if (call.fails || *count == room)
            break;
        TsKeyEntry& entry = entries[(*count)++] = usedMemory<TsKeyEntry>();
        entry.index = index;
        snprintf(entry.type, sizeof entry.type, "%s", key.type.c_str());
        snprintf(entry.secret, sizeof entry.secret, "%s", key.secret.c_str());
    }
    return call.code;
}

int ts_check_ntp_key(int index, const char* type, const char* secret)
{
    if (index < 1 || index > tsHighestKeyIndex)
        return TS_BAD_KEY_INDEX;
    if (!std::set<std::string>{"SHA1", "HMAC-SHA256", "CMAC-AES-128"}.contains(type))
        return BAD_KEY_TYPE;
    return strlen(secret) < 8 || strlen(secret) > 255 ? BAD_SECRET : 0;
}

int tsAddKey(const char* index, const char* type, const char* secret)
{
    const Call call(__func__);
    if (call.fails || service().keys.size() == tsKeyLimit)
        return call.fails ? call.code : TOO_MANY_KEYS;
    return service().keys.insert({atoi(index), {type, secret}}).second ? 0 : KEY_EXISTS;
}

int tsDeleteKey(const char* index)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (std::ranges::count(service().servers, atoi(index), keyOf) > 0)
        return KEY_IN_USE;
    return service().keys.erase(atoi(index)) ? 0 : UNKNOWN_KEY;
}
