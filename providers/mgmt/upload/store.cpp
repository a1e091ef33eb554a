// The support upload's settings in the configuration database. The web front end reads the same keys.
#include <cstdio>

#include <mox/support_upload.h>

#include "platform/daemon_request.h"
#include "platform/events.h"
#include "platform/guards.h"
#include "platform/log.h"
#include "platform/result.h"
#include "platform/switch/configuration.h"
#include "platform/text/base64.h"
#include "platform/text/values.h"
#include "providers/mgmt/stored_settings.h"
#include "providers/mgmt/upload/upload.h"
#include "settings.h"
#include "tarix/chassis.h"

using namespace mox;

namespace {

constexpr char stateKey[] = "http.vq.state";
constexpr char ownedFieldsKey[] = "http.vq.cfgsourcebm";
constexpr char periodKey[] = "http.vq.period";
constexpr char startTimeKey[] = "http.vq.starttime";
constexpr char portKey[] = "http.vq.port";
constexpr char collectionTimeKey[] = "http.vq.cstarttime";
constexpr char serverKey[] = "http.vq.server";
constexpr char credentialsKey[] = "http.vq.user";
constexpr char userNameKey[] = "http.vq.username";
constexpr char startDateKey[] = "http.vq.startdate";
constexpr char featuresKey[] = "http.vq.feature";
constexpr char userFeaturesKey[] = "http.vq.userfeature";
constexpr char endTimePeriodKey[] = "http.vq.endtimeperiod";
constexpr char retryTimeKey[] = "http.vq.retrytime";
constexpr char proxyPortKey[] = "http.vq.proxy.port";
constexpr char proxyProtocolKey[] = "http.vq.proxy.protocol";
constexpr char proxyProtocolNameKey[] = "http.vq.proxy.protocolname";
constexpr char proxyServerKey[] = "http.vq.proxy.server";
constexpr char proxyCredentialsKey[] = "http.vq.proxy.user";
constexpr char groupTagKey[] = "http.vq.grouptag";

constexpr int modelWithoutUpload = 171;
constexpr uint32_t settingsChangedEvent = 0x01240002;
constexpr DaemonMessage settingsChanged{.service = "tessilor", .number = 20, .replyRoom = 4, .seconds = 10};
constexpr int32_t askFeatureMap = 24;

enum CredentialFault : int { NOT_BASE64 = -2, NO_USER = -3, NO_PASSWORD = -4 };

static_assert(sizeof settings::uploadServer <= sizeof VQConfig::server &&
              sizeof settings::uploadUser <= sizeof VQConfig::user &&
              sizeof settings::uploadPassword <= sizeof VQConfig::password);

int readText(const char* key, char* out, size_t size)
{
    if (!out)
        return -1;
    const StoredText stored(key);
    if (stored.text)
        copyText(out, size, stored.text.get());
    return stored.status;
}

uint64_t readBitmap(const char* key)
{
    return strtoull(StoredText(key).orEmpty(), nullptr, 10);
}

int writeBitmap(const char* key, uint64_t bits)
{
    char text[24];
    snprintf(text, sizeof text, "%lld", static_cast<long long>(bits));
    return writeSetting(key, text);
}

// Stores a text without control characters. The web front end passes these texts to the upload tool.
int writeText(const char* key, const char* text)
{
    return hasControlCharacter(text) ? -1 : writeSetting(key, text);
}

int writeHost(const char* key, const char* host)
{
    return vq_check_input_string(host, VQ_HOST_NAME) == 0 && vq_is_valid_host(host) ? writeSetting(key, host) : 0;
}

// Reads a user and their password, which are stored as "user:password" in Base64. Throws when memory is short, since
// the returned status describes the stored text.
int readCredentials(const char* key, char* user, char* password, bool bothNeeded)
{
    if (!user || !password)
        return -1;
    const StoredText stored(key);
    if (!*stored.orEmpty())
        return stored.status;
    const auto decoded = base64Decode(stored.orEmpty()).value_or("");
    if (decoded.empty())
        return NOT_BASE64;
    const size_t colon = std::min(decoded.find(':'), decoded.size());
    if (bothNeeded && colon == 0)
        return NO_USER;
    copyText(user, sizeof VQConfig::user, decoded.substr(0, colon));
    if (colon + 1 >= decoded.size())
        return bothNeeded ? NO_PASSWORD : 0;
    copyText(password, sizeof VQConfig::password, decoded.substr(colon + 1));
    return 0;
}

int writeEncoded(const char* key, std::string_view text)
{
    return guardedWith(-1, [&] { return writeSetting(key, text.empty() ? "" : base64Encode(text).c_str()); });
}

int writeCredentials(const char* key, const char* user, const char* password)
{
    char joined[100] = "";
    if (!user || !password)
        return -1;
    const bool fits =
        !hasControlCharacter(user) && !hasControlCharacter(password) &&
        (!(*user || *password) || snprintf(joined, sizeof joined, "%s:%s", user, password) < std::ssize(joined));
    const int status = fits ? writeEncoded(key, joined) : -1;
    explicit_bzero(joined, sizeof joined);
    return status;
}

// The result of reading a field. The answer is what getVQConfigBM returns for it: a status, or the value if it is a
// number.
struct Reading {
    int answer;
    bool failed; // to read what is there: a key that the configuration lacks counts as empty or 0
};

template <auto field, const char* key>
Reading readNumber(VQConfig& config)
{
    int32_t value = 0;
    const bool isRead = configGet(key, CONFIG_INT32, &value) >= 0;
    config.*field = isRead ? value : 0;
    return {static_cast<int>(config.*field), !isRead && !lacksKey(key, CONFIG_INT32)};
}

template <uint64_t VQConfig::*field, const char* key>
Reading readFeatures(VQConfig& config)
{
    const StoredText stored(key);
    config.*field = strtoull(stored.orEmpty(), nullptr, 10);
    return {static_cast<int>(config.*field & INT32_MAX), stored.status < 0 && !lacksKey(key, CONFIG_STRING)};
}

Reading asStatus(const char* key, int status)
{
    return {status, status < 0 && status != NO_PASSWORD && !lacksKey(key, CONFIG_STRING)};
}

template <typename Config, typename Answer>
struct FieldStep {
    uint32_t fields;
    Answer (*run)(Config&);
};

// How each field is read and written. The steps run in this order.
constexpr FieldStep<VQConfig, Reading> reads[] = {
    {VQ_PERIOD, readNumber<&VQConfig::period, periodKey>},
    {VQ_START_TIME, readNumber<&VQConfig::startTime, startTimeKey>},
    {VQ_START_DATE, [](auto& c) { return asStatus(startDateKey, getVQStartDate(c.startDate)); }},
    {VQ_COLLECTION_TIME, [](auto& c) { return asStatus(collectionTimeKey, getVQCollectionStartTime(&c)); }},
    {VQ_SERVER, [](auto& c) { return asStatus(serverKey, getVQServer(c.server)); }},
    {VQ_PORT, readNumber<&VQConfig::port, portKey>},
    {VQ_OWNED_FIELDS, readNumber<&VQConfig::ownedFields, ownedFieldsKey>},
    {VQ_STATE, readNumber<&VQConfig::state, stateKey>},
    {VQ_USER | VQ_PASSWORD,
     [](auto& c) { return asStatus(credentialsKey, readCredentials(credentialsKey, c.user, c.password, true)); }},
    {VQ_PROXY_SERVER, [](auto& c) { return asStatus(proxyServerKey, getVQProxyServer(c.proxyServer)); }},
    {VQ_PROXY_PORT, readNumber<&VQConfig::proxyPort, proxyPortKey>},
    {VQ_PROXY_PROTOCOL, readNumber<&VQConfig::proxyProtocol, proxyProtocolKey>},
    {VQ_PROXY_USER | VQ_PROXY_PASSWORD,
     [](auto& c) {
         return asStatus(proxyCredentialsKey,
                         readCredentials(proxyCredentialsKey, c.proxyUser, c.proxyPassword, false));
     }},
    {VQ_FEATURES, readFeatures<&VQConfig::features, featuresKey>},
    {VQ_USER_FEATURES, readFeatures<&VQConfig::userFeatures, userFeaturesKey>},
    {VQ_RETRY_TIME, readNumber<&VQConfig::retryTime, retryTimeKey>},
    {VQ_END_TIME_PERIOD, readNumber<&VQConfig::endTimePeriod, endTimePeriodKey>},
    {VQ_GROUP_TAG, [](auto& c) { return asStatus(groupTagKey, getVQGrouptag(c.groupTag)); }},
};

constexpr FieldStep<const VQConfig, int> writes[] = {
    {VQ_PERIOD, [](auto& c) { return setVQPeriod(c.period); }},
    {VQ_START_TIME, [](auto& c) { return setVQStartTime(c.startTime); }},
    {VQ_START_DATE, [](auto& c) { return setVQStartDate(c.startDate); }},
    {VQ_COLLECTION_TIME, [](auto& c) { return setVQCollectionStartTime(&c); }},
    {VQ_SERVER, [](auto& c) { return setVQServer(c.server); }},
    {VQ_PORT, [](auto& c) { return setVQPort(c.port); }},
    {VQ_PROXY_SERVER, [](auto& c) { return setVQProxyServer(c.proxyServer, c.proxyUnchecked); }},
    {VQ_PROXY_PORT, [](auto& c) { return setVQProxyPort(c.proxyPort); }},
    {VQ_PROXY_PROTOCOL, [](auto& c) { return setVQProxyProtocol(c.proxyProtocol); }},
    {VQ_PROXY_USER | VQ_PROXY_PASSWORD, [](auto& c) { return setVQProxyUserPass(c.proxyUser, c.proxyPassword); }},
    {VQ_OWNED_FIELDS, [](auto& c) { return setVQCfgSourceBM(c.ownedFields); }},
    {VQ_STATE, [](auto& c) { return setVQState(c.state); }},
    {VQ_FEATURES, [](auto& c) { return setVQFeature(c.features); }},
    {VQ_USER_FEATURES, [](auto& c) { return setVQUserFeature(c.userFeatures); }},
    {VQ_USER | VQ_PASSWORD, [](auto& c) { return setVQUserPass(c.user, c.password); }},
    {VQ_END_TIME_PERIOD, [](auto& c) { return setVQEndtimeperiod(c.endTimePeriod); }},
    {VQ_RETRY_TIME, [](auto& c) { return setVQRetrytime(c.retryTime); }},
    {VQ_GROUP_TAG, [](auto& c) { return setVQGrouptag(c.groupTag); }},
};

void traceWithoutPasswords(const VQConfig& c)
{
    MOX_LOG(Trace, "state %d owned 0x%x server %.99s:%d user %.64s tag %.64s features 0x%llx off 0x%llx", c.state,
            c.ownedFields, c.server, c.port, c.user, c.groupTag, static_cast<unsigned long long>(c.features),
            static_cast<unsigned long long>(c.userFeatures));
    MOX_LOG(Trace, "start %.19s %d period %d collection %d:%02d end %d retry %d proxy %d %.99s:%d user %.64s",
            c.startDate, c.startTime, c.period, c.collectionHour, c.collectionMinute, c.endTimePeriod, c.retryTime,
            c.proxyProtocol, c.proxyServer, c.proxyPort, c.proxyUser);
}

} // namespace

void mox::raiseUploadEvent(const char* source, bool audited)
{
    raiseEvent({settingsChangedEvent, audited ? LoggedEvent::AUDITED : LoggedEvent::PLAIN}, source);
}

// ---- The whole record

UploadReading mox::readUploadSettings(VQConfig& config, uint32_t fields)
{
    const LogicalSwitchGuard context(0);
    UploadReading all;
    for (const auto& step : reads) {
        if (fields != 0 && !(fields & step.fields))
            continue;
        const auto reading = step.run(config);
        all.answer = reading.answer;
        all.unread |= reading.failed ? step.fields : 0;
    }
    traceWithoutPasswords(config);
    return all;
}

int32_t getVQConfigBM(VQConfig* config, uint32_t fields)
{
    return config ? guardedWith(-1, [&] { return readUploadSettings(*config, fields).answer; }) : -1;
}

int32_t getVQConfig(VQConfig* config)
{
    return getVQConfigBM(config, VQ_ALL_FIELDS);
}

int32_t setVQConfig(const VQConfig* config, uint32_t fields)
{
    if (!config)
        return -1;
    return guardedWith(-1, [&] {
        const LogicalSwitchGuard context(0);
        traceWithoutPasswords(*config);
        int status = 0;
        for (const auto& step : writes) {
            if (fields & step.fields && (status = step.run(*config)) < 0)
                return status;
        }
        return commitSettings(status);
    });
}

int32_t set_defaultVQConfig()
{
    VQConfig config{.state = vq_get_platform_default_state(),
                    .period = 1,
                    .port = 443,
                    .collectionHour = 24,
                    .endTimePeriod = 2,
                    .proxyUnchecked = 1};
    copyText(config.server, settings::uploadServer);
    copyText(config.user, settings::uploadUser);
    copyText(config.password, settings::uploadPassword);
    copyText(config.startDate, "06/01/2019");
    return setVQConfig(&config, VQ_ALL_FIELDS);
}

int32_t vqConfigDefault()
{
    const int32_t status = set_defaultVQConfig();
    if (status < 0)
        return status;
    bestEffort(vq_cfg_notify_tesl(VQ_ALL_FIELDS));
    raiseUploadEvent("default", false);
    return status;
}

// ---- Single fields

// clang-format off
int32_t getVQState()         { return configInteger(stateKey); }
int32_t getVQPeriod()        { return configInteger(periodKey); }
int32_t getVQStartTime()     { return configInteger(startTimeKey); }
int32_t getVQPort()          { return configInteger(portKey); }
int32_t getVQCfgSourceBM()   { return configInteger(ownedFieldsKey); }
int32_t getVQProxyPort()     { return configInteger(proxyPortKey); }
int32_t getVQProxyProtocol() { return configInteger(proxyProtocolKey); }
int32_t getVQRetrytime()     { return configInteger(retryTimeKey); }
int32_t getVQEndtimeperiod() { return configInteger(endTimePeriodKey); }
uint64_t getVQFeature()      { return readBitmap(featuresKey); }
uint64_t getVQUserFeature()  { return readBitmap(userFeaturesKey); }

int32_t getVQServer(char server[100])      { return readText(serverKey, server, sizeof VQConfig::server); }
int32_t getVQProxyServer(char server[100]) { return readText(proxyServerKey, server, sizeof VQConfig::proxyServer); }
int32_t getVQStartDate(char date[20])      { return readText(startDateKey, date, sizeof VQConfig::startDate); }
int32_t getVQGrouptag(char tag[65])        { return readText(groupTagKey, tag, sizeof VQConfig::groupTag); }
int32_t getVQUserConfig(char encoded[100]) { return readText(credentialsKey, encoded, 100); }

int32_t setVQState(int32_t state)          { return writeSetting(stateKey, state); }
int32_t setVQPeriod(int32_t days)          { return writeSetting(periodKey, days); }
int32_t setVQStartTime(int32_t hour)       { return writeSetting(startTimeKey, hour); }
int32_t setVQPort(int32_t port)            { return writeSetting(portKey, port); }
int32_t setVQCfgSourceBM(uint32_t fields)  { return writeSetting(ownedFieldsKey, CONFIG_BITMAP, &fields); }
int32_t setVQProxyPort(int32_t port)       { return writeSetting(proxyPortKey, port); }
int32_t setVQRetrytime(int32_t time)       { return writeSetting(retryTimeKey, time); }
int32_t setVQEndtimeperiod(int32_t period) { return writeSetting(endTimePeriodKey, period); }
int32_t setVQFeature(uint64_t bits)        { return writeBitmap(featuresKey, bits); }
int32_t setVQUserFeature(uint64_t bits)    { return writeBitmap(userFeaturesKey, bits); }
int32_t setVQServer(const char* server)    { return writeHost(serverKey, server); }
int32_t setVQStartDate(const char* date)   { return date ? writeText(startDateKey, date) : 0; }
int32_t setVQGrouptag(const char* tag)     { return tag ? writeText(groupTagKey, tag) : 0; }
// clang-format on

int32_t getVQCollectionStartTime(VQConfig* config)
{
    const StoredText stored(collectionTimeKey);
    if (stored.status < 0)
        return stored.status;
    if (!config || !vq_is_valid_cstime(stored.orEmpty(), 1))
        return -1;
    sscanf(stored.orEmpty(), "%d:%d", &config->collectionHour, &config->collectionMinute);
    return stored.status;
}

int32_t setVQCollectionStartTime(const VQConfig* config)
{
    if (!config)
        return -1;
    char text[24];
    snprintf(text, sizeof text, "%d:%02d", config->collectionHour, config->collectionMinute);
    return writeSetting(collectionTimeKey, text);
}

int32_t setVQProxyServer(const char* server, int32_t unchecked)
{
    return server && unchecked ? writeText(proxyServerKey, server) : writeHost(proxyServerKey, server);
}

int32_t setVQProxyProtocol(int32_t index)
{
    const char* name = vq_get_protocolname(index);
    const int status = name ? writeSetting(proxyProtocolKey, index) : -1;
    return status < 0 ? status : writeSetting(proxyProtocolNameKey, name);
}

int32_t getVQUserPass(char user[65], char password[32])
{
    return guardedWith(-1, [&] { return readCredentials(credentialsKey, user, password, true); });
}

int32_t getVQProxyUserPass(char user[65], char password[32])
{
    return guardedWith(-1, [&] { return readCredentials(proxyCredentialsKey, user, password, false); });
}

int32_t setVQUserPass(const char* user, const char* password)
{
    const int status = writeCredentials(credentialsKey, user, password);
    return status < 0 ? status : writeEncoded(userNameKey, user);
}

int32_t setVQProxyUserPass(const char* user, const char* password)
{
    return writeCredentials(proxyCredentialsKey, user, password);
}

// ---- Keys that hold copies of other settings

int32_t initVQUserName()
{
    VQConfig config{};
    getVQUserPass(config.user, config.password);
    if (!*config.user)
        return -1;
    return guardedWith(-1, [&] {
        const StoredText stored(userNameKey);
        const bool isRight = std::string_view(stored.orEmpty()).starts_with(base64Encode(config.user));
        return stored.status < 0 || isRight ? stored.status : writeEncoded(userNameKey, config.user);
    });
}

int32_t initVQProxyProtocolName()
{
    const char* name = vq_get_protocolname(getVQProxyProtocol());
    if (!name)
        return -1;
    const StoredText stored(proxyProtocolNameKey);
    return strcmp(stored.orEmpty(), name) == 0 ? stored.status : writeSetting(proxyProtocolNameKey, name);
}

int32_t vq_init_config_keys()
{
    initVQUserName();
    return initVQProxyProtocolName();
}

int32_t vq_get_platform_default_state()
{
    return 0;
}

int32_t vq_is_platform_supported()
{
    return sysconModel() != modelWithoutUpload;
}

// ---- Features, and the front end

int32_t isVQfeatureDisabled(uint64_t bits)
{
    VQConfig config{};
    const bool isRead = guardedWith(
        false, [&] { return readUploadSettings(config, VQ_STATE | VQ_FEATURES | VQ_USER_FEATURES).unread == 0; });
    const bool disabled =
        !isRead || !config.state || (config.features && !(config.features & bits)) || config.userFeatures & bits;
    if (disabled)
        MOX_LOG(Notice, "Feature 0x%llx is disabled", static_cast<unsigned long long>(bits));
    return disabled;
}

int32_t vq_is_valid_feature(uint64_t bits, uint64_t* bitmap, int32_t action, int32_t entries)
{
    constexpr int32_t entrySize = sizeof(VqMetaMapEntry);
    if (!bitmap || entries <= 0 || entries > INT32_MAX / entrySize)
        return 0;
    return guardedWith(false, [&] {
        std::string map(entries * entrySize, '\0');
        if (const int status = vq_get_meta_map(map.data(), entries * entrySize); status != 0) {
            MOX_LOG(Failure, "No map of features: %d", status);
            return false;
        }
        const uint64_t before = *bitmap;
        for (auto entry : RecordReader(map).records(entrySize)) {
            const uint64_t feature = entry.at(offsetof(VqMetaMapEntry, bits)).u64();
            if (feature == 0)
                break;
            if (feature & bits)
                *bitmap = action == VQ_REMOVE_FEATURE ? *bitmap & ~feature : *bitmap | feature;
        }
        return *bitmap != before;
    });
}

int32_t vq_cfg_notify_tesl(uint32_t changedFields)
{
    return guardedWith(-1, [&] { return askDaemon(settingsChanged, RecordWriter().u32(changedFields)).status; });
}

int32_t vq_get_meta_map(void* map, int32_t size)
{
    if (!map || size < 0)
        return -1;
    return guardedWith(-1, [&] {
        const auto reply =
            askDaemon({.service = "tessilor", .number = askFeatureMap, .replyRoom = size, .seconds = 10});
        reply.data.copy(static_cast<char*>(map), size);
        return reply.status;
    });
}
