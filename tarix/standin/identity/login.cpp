// The servers of remote login, and the mode that decides which of them are asked.
#include "tarix/standin/identity/login.h"

#include <cstring>

#include <arpa/inet.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include "tarix/resolver.h"
#include "tarix/standin/call.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

enum Code : int {
    badName = -3,
    badPort = -4,
    badTimeout = -5,
    badSecret = -6,
    exists = -7,
    unknown = -8,
    tooMany = -9,
    inUse = -11,
    badPosition = -12,
    badMode = -15,
    badDomain = -18,
};

constexpr auto messages = [] {
    std::array<const char*, SEC_LOGIN_MESSAGES> texts;
    texts.fill("The security library has failed");
    texts[0] = "No error";
    texts[-badName] = "The server's name or address is not valid";
    texts[-badPort] = "The port must be from 1 to 65535";
    texts[-badTimeout] = "The timeout must be from 1 to 30 seconds";
    texts[-badSecret] = "The shared secret must have 1 to 128 characters";
    texts[-exists] = "The server is configured already";
    texts[-unknown] = "The server is not configured";
    texts[-tooMany] = "No more than 5 servers can be configured";
    texts[-inUse] = "The last server cannot be removed while logins depend on it";
    texts[-badPosition] = "There is no such position";
    texts[-SEC_NO_SERVERS] = "No server is configured";
    texts[-badMode] = "The authentication mode is not valid";
    texts[-SEC_SERVER_UNCHANGED] = "The server has these settings already";
    texts[-badDomain] = "The domain is not valid";
    for (const int code : {SEC_LOCAL_ALREADY, SEC_MODE_ALREADY})
        texts[-code] = "The authentication mode is in force already";
    for (const int code : {SEC_TACACS_NOT_MOVED, SEC_RADIUS_NOT_MOVED, SEC_LDAP_NOT_MOVED})
        texts[-code] = "The server has that position already";
    return texts;
}();

constexpr size_t mostServers = 5;
constexpr size_t longestSecret = 128;
constexpr int rsaServers = 3; // the kind of RSA servers, which cannot be configured here

// Indexed by kind of server: the modes for these servers alone, with local accounts, and with those as a backup.
constexpr std::array<int, 3> modesOf[] = {
    {SEC_AUTH_RADIUS, SEC_AUTH_RADIUS_LOCAL, SEC_AUTH_RADIUS_BACKUP},
    {SEC_AUTH_LDAP, SEC_AUTH_LDAP_LOCAL, SEC_AUTH_LDAP_BACKUP},
    {SEC_AUTH_TACACS, SEC_AUTH_TACACS_LOCAL, SEC_AUTH_TACACS_BACKUP},
    {SEC_AUTH_RSA, SEC_AUTH_RSA_LOCAL, SEC_AUTH_RSA_BACKUP},
};
constexpr int notMoved[] = {SEC_RADIUS_NOT_MOVED, SEC_LDAP_NOT_MOVED, SEC_TACACS_NOT_MOVED};

RemoteLogin& login()
{
    return model().part<RemoteLogin>();
}

// The kind of the servers that a mode asks, or -1 for none.
int kindOf(int mode)
{
    for (int kind = 0; kind < std::ssize(modesOf); kind++)
        if (std::ranges::count(modesOf[kind], mode))
            return kind;
    return -1;
}

// ---- Secrets

constexpr size_t counterSize = 16;

uint8_t* bytesOf(std::string& text)
{
    return reinterpret_cast<uint8_t*>(text.data());
}

// Encrypts or decrypts the part of a text that follows the counter, with AES-256 in counter mode. The key lasts as long
// as the process.
void applyCipher(std::string& text)
{
    static const auto key = [] {
        std::array<uint8_t, 32> bytes;
        RAND_bytes(bytes.data(), bytes.size());
        return bytes;
    }();
    const std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    uint8_t* content = bytesOf(text) + counterSize;
    int length = 0;
    EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_ctr(), nullptr, key.data(), bytesOf(text));
    EVP_EncryptUpdate(cipher.get(), content, &length, content, text.size() - counterSize);
}

// ---- Servers

std::string textOf(const char* text)
{
    return text ? text : "";
}

bool isSameServer(const std::string& a, const std::string& b)
{
    in6_addr first, second;
    return a == b || (inet_pton(AF_INET6, a.c_str(), &first) == 1 && inet_pton(AF_INET6, b.c_str(), &second) == 1 &&
                      memcmp(&first, &second, sizeof first) == 0);
}

LoginServer serverOf(int kind, const void* record)
{
    if (kind == SEC_LDAP) {
        const auto& given = *static_cast<const secLdapConf_t*>(record);
        return {.name = textOf(given.server),
                .port = given.port,
                .timeout = given.timeout,
                .domain = textOf(given.domain),
                .tlsMode = given.tlsMode};
    }
    const auto& given = *static_cast<const secRadConf_t*>(record);
    return {textOf(given.server), given.port,     given.timeout, textOf(given.storedSecret),
            given.encryption,     given.protocol, given.attempts};
}

void describe(const LoginServer& server, secLdapConf_t& record)
{
    record = usedMemory<secLdapConf_t>();
    record.server = strdup(server.name.c_str());
    record.domain = strdup(server.domain.c_str());
    record.timeout = server.timeout;
    record.port = server.port;
    std::ranges::fill(record.reserved, nullptr);
    record.tlsMode = server.tlsMode;
}

void describe(const LoginServer& server, secRadConf_t& record)
{
    record = {strdup(server.name.c_str()),
              strdup(server.secret().c_str()),
              strdup(server.storedSecret.c_str()),
              server.timeout,
              server.attempts,
              server.port,
              uint8_t(server.protocol),
              uint8_t(server.encryption)};
}

template <typename Record>
int listServers(int kind, Record** list, int* count)
{
    const auto& servers = login().servers.at(kind);
    *list = static_cast<Record*>(calloc(servers.size() + 1, sizeof(Record)));
    *count = servers.size();
    for (size_t i = 0; i < servers.size(); i++)
        describe(servers[i], (*list)[i]);
    return servers.empty() ? SEC_NO_SERVERS : 0;
}

int faultOf(int kind, const LoginServer& server)
{
    if (int reason = 0; validate_ipaddress_ex(server.name.c_str(), &reason) != 0)
        return badName;
    if (server.port < 1 || server.port > 65535)
        return badPort;
    if (server.timeout < 1 || server.timeout > 30)
        return badTimeout;
    if (kind == SEC_LDAP)
        return server.domain.empty() || server.domain.find(' ') != std::string::npos ? badDomain : 0;
    const size_t length = server.secret().size();
    return length < 1 || length > longestSecret ? badSecret : 0;
}

LoginServer* findServer(int kind, const void* record)
{
    const auto name = serverOf(kind, record).name;
    for (auto& server : login().servers.at(kind))
        if (isSameServer(server.name, name))
            return &server;
    return nullptr;
}

int addServer(int kind, const void* record)
{
    const auto server = serverOf(kind, record);
    if (const int code = faultOf(kind, server))
        return code;
    if (findServer(kind, record))
        return exists;
    if (login().servers[kind].size() == mostServers)
        return tooMany;
    login().servers[kind].push_back(server);
    return 0;
}

int changeServer(int kind, const void* record)
{
    const auto changed = serverOf(kind, record);
    auto* server = findServer(kind, record);
    if (const int code = server ? faultOf(kind, changed) : unknown)
        return code;
    return std::exchange(*server, changed) == changed ? SEC_SERVER_UNCHANGED : 0;
}

int removeServer(int kind, const void* record)
{
    auto& servers = login().servers.at(kind);
    const auto* server = findServer(kind, record);
    if (!server)
        return unknown;
    if (servers.size() == 1 && kindOf(login().mode) == kind)
        return inUse;
    servers.erase(servers.begin() + (server - servers.data()));
    return 0;
}

int moveServer(int kind, const void* record, int position)
{
    auto& servers = login().servers.at(kind);
    const auto* server = findServer(kind, record);
    if (!server)
        return unknown;
    if (position < 1 || position > std::ssize(servers))
        return badPosition;
    if (server == &servers[position - 1])
        return notMoved[kind];
    const auto moved = *server;
    servers.erase(servers.begin() + (server - servers.data()));
    servers.insert(servers.begin() + position - 1, moved);
    return 0;
}

// ---- The mode

int enable(int mode)
{
    const int kind = kindOf(mode);
    if (kind < 0 && mode != SEC_AUTH_LOCAL)
        return badMode;
    if (kind == rsaServers || (kind >= 0 && login().servers[kind].empty()))
        return SEC_NO_SERVERS;
    if (mode == SEC_AUTH_TACACS && login().mode == mode)
        return SEC_MODE_ALREADY;
    login().mode = mode;
    return 0;
}

const PresetShare share(Stage::Settings, [](Preset) {
    auto& servers = login().servers;
    servers[SEC_RADIUS] = {{"192.0.2.41", 1812, 3, "radius-Pass1"}, {"radius.example", 1812, 5, "radius-Pass1"}};
    servers[SEC_LDAP] = {{.name = "ldap.example", .port = 389, .domain = "storage.example"}};
    servers[SEC_TACACS] = {{.name = "192.0.2.43", .port = 49, .storedSecret = "tacacs-Pass1", .attempts = 3}};
    login().groups["storage-admins"] =
        model().chassis.virtualFabrics ? LdapGroup{"admin=1-128;", "128", "admin"} : LdapGroup{"admin"};
});

} // namespace

// All four tables are this one.
extern "C" const std::array<const char*, SEC_LOGIN_MESSAGES> loginMessages = messages;
extern const char* const secRadiusErrMsg[SEC_LOGIN_MESSAGES] __attribute__((alias("loginMessages")));
extern const char* const secLdapErrMsg[SEC_LOGIN_MESSAGES] __attribute__((alias("loginMessages")));
extern const char* const secTacacsErrMsg[SEC_LOGIN_MESSAGES] __attribute__((alias("loginMessages")));
extern const char* const secAuthErrMsg[SEC_LOGIN_MESSAGES] __attribute__((alias("loginMessages")));

std::string LoginServer::secret() const
{
    if (encryption != SEC_AES256)
        return storedSecret;
    std::string stored = storedSecret, text(stored.size(), '\0');
    const int size = EVP_DecodeBlock(bytesOf(text), bytesOf(stored), stored.size()) - std::ranges::count(stored, '=');
    if (size <= int(counterSize))
        return "";
    text.resize(size);
    applyCipher(text);
    return text.substr(counterSize);
}

bool RemoteLogin::admitsLocalAccounts() const
{
    return kindOf(mode) < 0 || mode != modesOf[kindOf(mode)][0];
}

int encryptPassword(const char* secret, char encrypted[SEC_SERVER_TEXT_SIZE])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (strlen(secret) > longestSecret)
        return badSecret;
    OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr); // requests may still come while the process ends
    std::string text = std::string(counterSize, '\0') + secret;
    RAND_bytes(bytesOf(text), counterSize);
    applyCipher(text);
    EVP_EncodeBlock(reinterpret_cast<uint8_t*>(encrypted), bytesOf(text), text.size());
    return 0;
}

int secAuthconfGet(int kind, void** list, int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (kind == SEC_LDAP)
        return listServers(kind, reinterpret_cast<secLdapConf_t**>(list), count);
    return listServers(kind, reinterpret_cast<secRadConf_t**>(list), count);
}

int secAuthconfAdd(const secAuthconfReq_t* request)
{
    const Call call(__func__);
    return call.fails ? call.code : addServer(request->kind, request->record);
}

int secAuthconfChange(const secAuthconfReq_t* request)
{
    const Call call(__func__);
    return call.fails ? call.code : changeServer(request->kind, request->record);
}

int secAuthconfRemove(const secAuthconfReq_t* request)
{
    const Call call(__func__);
    return call.fails ? call.code : removeServer(request->kind, request->record);
}

int secAuthconfMove(const secAuthconfReq_t* request, int position)
{
    const Call call(__func__);
    return call.fails ? call.code : moveServer(request->kind, request->record, position);
}

int secRadiusGet(secRadConf_t** list, int* count)
{
    const Call call(__func__);
    return call.fails ? call.code : listServers(SEC_RADIUS, list, count);
}

int secRadiusAdd(secRadConf_t* server)
{
    const Call call(__func__);
    return call.fails ? call.code : addServer(SEC_RADIUS, server);
}

int secRadiusChange(secRadConf_t* server)
{
    const Call call(__func__);
    return call.fails ? call.code : changeServer(SEC_RADIUS, server);
}

int secRadiusRemove(secRadConf_t* server)
{
    const Call call(__func__);
    return call.fails ? call.code : removeServer(SEC_RADIUS, server);
}

int secRadiusMove(secRadConf_t* server, int position)
{
    const Call call(__func__);
    return call.fails ? call.code : moveServer(SEC_RADIUS, server, position);
}

int secTacacsGet(secTacacsConf_t** list, int* count)
{
    const Call call(__func__);
    return call.fails ? call.code : listServers(SEC_TACACS, list, count);
}

int secTacacsAdd(secTacacsConf_t* server)
{
    const Call call(__func__);
    return call.fails ? call.code : addServer(SEC_TACACS, server);
}

int secTacacsChange(secTacacsConf_t* server)
{
    const Call call(__func__);
    return call.fails ? call.code : changeServer(SEC_TACACS, server);
}

int secTacacsRemove(secTacacsConf_t* server)
{
    const Call call(__func__);
    return call.fails ? call.code : removeServer(SEC_TACACS, server);
}

int secTacacsMove(secTacacsConf_t* server, int position)
{
    const Call call(__func__);
    return call.fails ? call.code : moveServer(SEC_TACACS, server, position);
}

int secLdapGet(secLdapConf_t** list, int* count)
{
    const Call call(__func__);
    return call.fails ? call.code : listServers(SEC_LDAP, list, count);
}

int secLdapAdd(secLdapConf_t* server)
{
    const Call call(__func__);
    return call.fails ? call.code : addServer(SEC_LDAP, server);
}

int secLdapChange(secLdapConf_t* server)
{
    const Call call(__func__);
    return call.fails ? call.code : changeServer(SEC_LDAP, server);
}

int secLdapRemove(secLdapConf_t* server)
{
    const Call call(__func__);
    return call.fails ? call.code : removeServer(SEC_LDAP, server);
}

int secAuthGetSpec()
{
    const Call call(__func__);
    return call.fails ? call.code : login().mode;
}

int secIsAuthTypeEnabled(int mode)
{
    const Call call(__func__);
    return call.fails ? call.code : login().mode == mode;
}

int secEnableAuthType(int mode, int)
{
    const Call call(__func__);
    return call.fails ? call.code : enable(mode);
}

int secAuthLocal()
{
    const Call call(__func__);
    return call.fails ? call.code : login().mode == SEC_AUTH_LOCAL ? SEC_LOCAL_ALREADY : enable(SEC_AUTH_LOCAL);
}

int secAuthRadius()
{
    const Call call(__func__);
    return call.fails ? call.code : kindOf(login().mode) == SEC_RADIUS ? SEC_MODE_ALREADY : enable(SEC_AUTH_RADIUS);
}

int secAuthRadiusLocal()
{
    const Call call(__func__);
    return call.fails ? call.code : enable(SEC_AUTH_RADIUS_LOCAL);
}

int secAuthRadiusLocalBkp()
{
    const Call call(__func__);
    return call.fails ? call.code : enable(SEC_AUTH_RADIUS_BACKUP);
}

int secRadiusDisableLocal()
{
    const Call call(__func__);
    return call.fails ? call.code : kindOf(login().mode) == SEC_RADIUS ? enable(SEC_AUTH_RADIUS) : badMode;
}

int secIsRadiusEnabled()
{
    const Call call(__func__);
    return call.fails ? call.code : kindOf(login().mode) == SEC_RADIUS;
}

int secIsRadiusLocalEnabled()
{
    const Call call(__func__);
    return call.fails ? call.code : login().mode == SEC_AUTH_RADIUS_LOCAL;
}

int secIsRadiusLocalBkupEnabled()
{
    const Call call(__func__);
    return call.fails ? call.code : login().mode == SEC_AUTH_RADIUS_BACKUP;
}

int secIsTacacsEnabled()
{
    const Call call(__func__);
    return call.fails ? call.code : kindOf(login().mode) == SEC_TACACS;
}

int secIsTacacsLocalEnabled()
{
    const Call call(__func__);
    return call.fails ? call.code : login().mode == SEC_AUTH_TACACS_LOCAL;
}

int secIsTacacsLocalBkupEnabled()
{
    const Call call(__func__);
    return call.fails ? call.code : login().mode == SEC_AUTH_TACACS_BACKUP;
}

int secIsLdapEnabled()
{
    const Call call(__func__);
    return call.fails ? call.code : kindOf(login().mode) == SEC_LDAP;
}

int secIsLdapLocalEnabled()
{
    const Call call(__func__);
    return call.fails ? call.code : login().mode == SEC_AUTH_LDAP_LOCAL;
}

int secIsLdapLocalBkupEnabled()
{
    const Call call(__func__);
    return call.fails ? call.code : login().mode == SEC_AUTH_LDAP_BACKUP;
}

int secIsRSAEnabled()
{
    const Call call(__func__);
    return call.fails ? call.code : kindOf(login().mode) == rsaServers;
}

int secIsRSALocalEnabled()
{
    const Call call(__func__);
    return call.fails ? call.code : login().mode == SEC_AUTH_RSA_LOCAL;
}

int secIsRSALocalBkupEnabled()
{
    const Call call(__func__);
    return call.fails ? call.code : login().mode == SEC_AUTH_RSA_BACKUP;
}

int secLogMsgSet(const char* text)
{
    const Call call(__func__);
    if (!call.fails)
        login().logsAnswers = strcasecmp(text, "Yes") == 0;
    return call.code;
}

void secLogMsgGet(char** text)
{
    const Call call(__func__);
    if (!call.fails)
        free(std::exchange(*text, strdup(login().logsAnswers ? "Yes" : "No")));
}
