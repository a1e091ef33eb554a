// Zorvant_AAARadiusServer, Zorvant_TacacsPServer and Zorvant_LdapServer: shared functions, and a table for each class.
#include <array>

#include <resolv.h>

#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "core/kit/required.h"
#include "core/objects/secrets.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "platform/text/words.h"
#include "providers/identity/login/classes.h"
#include "providers/identity/login/servers.h"
#include "tarix/chassis_services.h"
#include "tarix/resolver.h"

using namespace mox;

namespace {

constexpr int32_t defaultTimeout = 3;

template <typename Record>
struct ServerClass {
    SecServerKind kind;
    const MOX_PropertyDesc& key;
    const MOX_PropertyDesc& position;
    int32_t defaultPort;

    int (*list)(Record**, int*); // each operation has its own call to read the servers
    int (*listForGet)(Record**, int*);
    int (*listForSet)(Record**, int*);
    int (*add)(Record*);
    int (*change)(Record*);
    int (*remove)(Record*);
    SecLoginCode notMoved;

    const char* const* messages;
    const char* listFailed;
    const char* encryptionFailed = nullptr;
    std::span<const Word<>> protocols = {};

    mox_obj_err_t error(int code) const { return securityError(code, loginMessage(messages, code)); }
};

// RADIUS and TACACS+ have the same record and the same properties.
static_assert(int32_t{AAARADIUSSERVER_POSITION} == TACACSPSERVER_POSITION);
using SecretClass = ServerClass<secRadConf_t>;
using LdapClass = ServerClass<secLdapConf_t>;

// ---- The classes

// Wraps a call that runs a command and writes to the audit log.
template <int (*call)(secRadConf_t*)>
int audited(secRadConf_t* server)
{
    const CallerInProcess caller;
    const ChildSection children;
    return call(server);
}

constexpr Word<> radiusProtocols[] = {{"chap", SEC_CHAP}, {"pap", SEC_PAP}, {"peap-mschapv2", SEC_PEAP}};
constexpr Word<> tacacsProtocols[] = {{"chap", SEC_CHAP}, {"pap", SEC_PAP}, {"peap", SEC_PEAP}};
constexpr Word<> encryptions[] = {{"none", SEC_NOT_ENCRYPTED}, {"aes256", SEC_AES256}};

constexpr SecretClass radius{
    .kind = SEC_RADIUS,
    .key = ZORVANT_AAARADIUSSERVER_SERVER_ID,
    .position = ZORVANT_AAARADIUSSERVER_POSITION_ID,
    .defaultPort = 1812,
    .list = readServers<secRadConf_t, SEC_RADIUS>,
    .listForGet = secRadiusGet,
    .listForSet = secRadiusGet,
    .add = audited<secRadiusAdd>,
    .change = audited<secRadiusChange>,
    .remove = secRadiusRemove,
    .notMoved = SEC_RADIUS_NOT_MOVED,
    .messages = secRadiusErrMsg,
    .listFailed = "Radius configuration failed: %s",
    .encryptionFailed = "Radius shared secret encryption failed",
    .protocols = radiusProtocols,
};

constexpr SecretClass tacacs{
    .kind = SEC_TACACS,
    .key = ZORVANT_TACACSPSERVER_SERVER_ID,
    .position = ZORVANT_TACACSPSERVER_POSITION_ID,
    .defaultPort = 49,
    .list = readServers<secTacacsConf_t, SEC_TACACS>,
    .listForGet = secTacacsGet,
    .listForSet = secTacacsGet,
    .add = secTacacsAdd,
    .change = secTacacsChange,
    .remove = secTacacsRemove,
    .notMoved = SEC_TACACS_NOT_MOVED,
    .messages = secTacacsErrMsg,
    .listFailed = "Tacacs configuration failed: %s",
    .encryptionFailed = "Tacacs+ shared secret encryption failed",
    .protocols = tacacsProtocols,
};

constexpr LdapClass ldap{
    .kind = SEC_LDAP,
    .key = ZORVANT_LDAPSERVER_SERVER_ID,
    .position = ZORVANT_LDAPSERVER_POSITION_ID,
    .defaultPort = 389,
    .list = readServers<secLdapConf_t, SEC_LDAP>,
    .listForGet = readServers<secLdapConf_t, SEC_LDAP>,
    .listForSet = secLdapGet,
    .add = secLdapAdd,
    .change = secLdapChange,
    .remove = secLdapRemove,
    .notMoved = SEC_LDAP_NOT_MOVED,
    .messages = secLdapErrMsg,
    .listFailed = "Ldap configuration failed: %s",
};

// ---- Finding a server

std::string serverName(const ObjectRequest& request, const MOX_PropertyDesc& key)
{
    // Clients find this error under the opcode of a Create, whatever the operation is.
    const ObjectRequest asCreate(request.session, request.instance, MOX_OP_CREATE);
    const auto name = asCreate.requiredText(key, "missing SERVER property");
    if (!isPlainArgument(name, longestServerText))
        request.refuse(invalidValue("invalid SERVER property"));
    return std::string(name);
}

mox_obj_err_t unknownServer(std::string_view text)
{
    return platformError(MOX_INVALID_PARAMETER, text, MOX_ERROR, MOX_AREA_REST);
}

void checkResolves(const ObjectRequest& request, const std::string& name, SecServerKind kind)
{
    if (const auto fault = hostFault(name, kind))
        request.refuse(unknownServer(*fault));
}

// Finds a server: an IPv6 address in any spelling, any other name only exactly.
template <typename Record>
Record& findServer(const ObjectRequest& request, const ServerClass<Record>& of, const ServerList<Record>& list,
                   const std::string& name)
{
    if (list.status < 0 || list.isMissing())
        request.refuse(of.error(list.code()));
    std::array<uint8_t, 16> wanted{}, address{};
    const int form = getAddrIPv6(name.c_str(), wanted.data());
    if (form == ADDRESS_UNUSABLE) {
        checkResolves(request, name, of.kind);
    } else if (form == ADDRESS_IPV6) {
        for (auto& server : list.servers()) {
            const int itsForm = getAddrIPv6(orEmpty(server.server).data(), address.data());
            if (itsForm == ADDRESS_UNUSABLE)
                break;
            if (itsForm == ADDRESS_IPV6 && address == wanted)
                return server;
        }
    } else if (auto* server = list.named(name)) {
        return *server;
    }
    request.refuse(unknownServer(""));
}

// ---- Reading

template <typename Record>
struct Listed {
    const ServerClass<Record>& of;
    const Record& server;
    ptrdiff_t position;
};
using SecretGet = GetFrom<Listed<secRadConf_t>>;
using LdapGet = GetFrom<Listed<secLdapConf_t>>;

constexpr auto getPort = [](auto& get) { get.value(get.from.server.port); };
constexpr auto getTimeout = [](auto& get) { get.valueAs(mox_ptype_uint32, get.from.server.timeout); };
constexpr auto getPosition = [](auto& get) { get.valueAs(mox_ptype_uint32, get.from.position); };

constexpr PropertyRule<SecretGet> secretRules[] = {
    {AAARADIUSSERVER_SERVERPORT, getPort},
    {AAARADIUSSERVER_SECRET, [](SecretGet& get) { get.unsupported(); }},
    {AAARADIUSSERVER_INTERVAL, getTimeout},
    {AAARADIUSSERVER_AUTHENTICATION,
     [](SecretGet& get) { get.word(wordOfValue(get.from.of.protocols, get.from.server.protocol)); }},
    {AAARADIUSSERVER_ENCRYPTIONTYPE,
     [](SecretGet& get) { get.word(wordOfValue(encryptions, get.from.server.encryption)); }},
    {AAARADIUSSERVER_POSITION, getPosition},
};

constexpr PropertyRule<LdapGet> ldapRules[] = {
    {LDAPSERVER_SERVERPORT, getPort},
    {LDAPSERVER_DOMAIN, [](LdapGet& get) { get.word(get.from.server.domain); }},
    {LDAPSERVER_INTERVAL, getTimeout},
    {LDAPSERVER_TLSMODE, [](LdapGet& get) { get.value(wordOfValue(tlsModes, get.from.server.tlsMode, "starttls")); }},
    {LDAPSERVER_POSITION, getPosition},
};

MOX_Result fill(MOX_Session* session, MOX_Instance& instance, const Listed<secRadConf_t>& listed)
{
    check(fillFrom(session, instance, listed, secretRules));
    const auto& asked = instance.properties;
    const auto isSecretOne = [](const auto& property) { return property->id->index == AAARADIUSSERVER_SECRET; };
    if (asked.size() != 2 || std::ranges::none_of(asked, isSecretOne)) // asked for other properties than the secret
        return success();
    addObjectError(session, instance, invalidValue("Not supported"));
    return failure(MOX_NOT_AUTHORIZED);
}

MOX_Result fill(MOX_Session* session, MOX_Instance& instance, const Listed<secLdapConf_t>& listed)
{
    return fillFrom(session, instance, listed, ldapRules);
}

template <typename Record>
MOX_Result getServer(const ServerClass<Record>& of, MOX_Session* session, MOX_Instance& instance)
{
    const ObjectRequest request(session, instance, MOX_OP_GET);
    const auto name = serverName(request, of.key);
    const ServerList list(of.listForGet);
    const auto& server = findServer(request, of, list, name);
    return fill(session, instance, Listed<Record>{of, server, &server - list.servers().data() + 1});
}

template <typename Record>
MOX_Result enumerateServers(const ServerClass<Record>& of, MOX_Session* session, const MOX_ClassId* id,
                            MOX_InstanceList* out)
{
    ListBuilder answer(session, id, out);
    const ServerList list(of.list);
    if (list.status == SEC_NO_SERVERS)
        return answer.finish(IfNone::AddEmptyList);
    if (list.status != 0)
        return answer.error(securityError(list.status, format(of.listFailed, loginMessage(of.messages, list.status))),
                            MOX_OP_ENUMERATE_INSTANCES);
    ptrdiff_t position = 0;
    for (const auto& server : list.servers()) {
        answer.add([&](MOX_Instance& object) {
            set(session, object, of.key, server.server);
            return fill(session, object, Listed<Record>{of, server, ++position});
        });
    }
    return answer.finish(IfNone::NoEntries);
}

// ---- From a request into a record

void take(const ObjectRequest& request, const SecretClass& of, const MOX_Property& given, secRadConf_t& server)
{
    const auto code = [&](std::span<const Word<>> words, const char* invalid) {
        const auto value = valueOfWord(words, textOf(given), Match::AnyCase);
        if (!value)
            refuseProperty(request, *given.id, invalidValue(invalid));
        return *value;
    };
    switch (given.id->index) {
    case AAARADIUSSERVER_SERVERPORT:
        server.port = integerOf(given);
        break;
    case AAARADIUSSERVER_SECRET:
        if (request.opcode == MOX_OP_SET && isAsRead(request, *given.id))
            break;
        if (!isOneLine(textOf(given), longestServerText))
            refuseProperty(request, *given.id, invalidValue("invalid SECRET property"));
        replaceText(server.secret, textOf(given));
        break;
    case AAARADIUSSERVER_INTERVAL:
        server.timeout = integerOf(given);
        break;
    case AAARADIUSSERVER_AUTHENTICATION:
        server.protocol = code(of.protocols, "invalid AUTHENTICATION property");
        break;
    case AAARADIUSSERVER_ENCRYPTIONTYPE:
        server.encryption = code(encryptions, "invalid ENCRYPTIONTYPE property");
        break;
    }
}

void take(const ObjectRequest& request, const LdapClass&, const MOX_Property& given, secLdapConf_t& server)
{
    switch (given.id->index) {
    case LDAPSERVER_SERVERPORT:
        server.port = integerOf(given);
        break;
    case LDAPSERVER_DOMAIN:
        if (!isPlainArgument(textOf(given), longestServerText))
            refuseProperty(request, *given.id, invalidValue("invalid DOMAIN property"));
        replaceText(server.domain, textOf(given));
        break;
    case LDAPSERVER_INTERVAL:
        server.timeout = integerOf(given);
        break;
    case LDAPSERVER_TLSMODE:
        if (const auto mode = valueOfWord(tlsModes, textOf(given)))
            server.tlsMode = *mode;
        else if (request.opcode == MOX_OP_CREATE)
            fail(-1, "Invalid argument for ldap encryption configuration (valid values: ldaps/starttls)", -1);
        else
            fail(-1, "Invalid setting for LDAP TLS mode configuration (valid values: ldaps/starttls)", -1);
        break;
    }
}

template <typename Record>
void takeAll(const ObjectRequest& request, const ServerClass<Record>& of, Record& server)
{
    for (const auto& given : request.instance.properties)
        take(request, of, *given, server);
}

void protectSecret(const ObjectRequest& request, const SecretClass& of, secRadConf_t& server)
{
    if (const int code = storeSecret(server); code < 0)
        request.refuse(securityError(code, of.encryptionFailed));
}

void refusePosition(const ObjectRequest& request, const MOX_PropertyDesc& position)
{
    if (find(request.instance, position))
        refuseProperty(request, position, invalidValue("Position attribute not supported while adding a AAA server"));
}

void describeNew(const ObjectRequest& request, const SecretClass& of, secRadConf_t& server)
{
    if (!propertyAt(request, AAARADIUSSERVER_SECRET))
        refuseSaying(request, MOX_INVALID_PARAMETER, "Missing shared secret");
    refusePosition(request, of.position);
    if (of.kind == SEC_TACACS)
        server.attempts = tacacsAttempts;
    for (const int32_t index : {AAARADIUSSERVER_SERVERPORT, AAARADIUSSERVER_SECRET, AAARADIUSSERVER_INTERVAL,
                                AAARADIUSSERVER_AUTHENTICATION, AAARADIUSSERVER_ENCRYPTIONTYPE})
        if (const auto* given = propertyAt(request, index))
            take(request, of, *given, server);
    protectSecret(request, of, server);
}

void describeNew(const ObjectRequest& request, const LdapClass& of, secLdapConf_t& server)
{
    replaceText(server.domain, defaultDomain);
    takeAll(request, of, server);
    refusePosition(request, of.position);
}

void describeChange(const ObjectRequest& request, const SecretClass& of, secRadConf_t& server)
{
    const auto encryption = server.encryption;
    takeAll(request, of, server);
    const auto* secret = propertyAt(request, AAARADIUSSERVER_SECRET);
    const bool isTaken = secret && textOf(*secret) == orEmpty(server.secret);
    if (isTaken || server.encryption != encryption)
        protectSecret(request, of, server);
}

void describeChange(const ObjectRequest& request, const LdapClass& of, secLdapConf_t& server)
{
    takeAll(request, of, server);
}

// ---- Changes

template <typename Record>
MOX_Result createServer(const ServerClass<Record>& of, MOX_Session* session, MOX_Instance& instance)
{
    const ObjectRequest request(session, instance, MOX_OP_CREATE);
    res_init();
    const auto name = serverName(request, of.key);
    checkResolves(request, name, of.kind);
    NewServer<Record> server(name);
    server.port = of.defaultPort;
    server.timeout = defaultTimeout;
    describeNew(request, of, server);
    if (const int code = of.add(&server); code < 0)
        request.refuse(of.error(code));
    return success();
}

template <typename Record>
MOX_Result setServer(const ServerClass<Record>& of, MOX_Session* session, MOX_Instance& instance)
{
    const ObjectRequest request(session, instance, MOX_OP_SET);
    res_init();
    const auto name = serverName(request, of.key);
    const ServerList list(of.listForSet);
    auto& server = findServer(request, of, list, name);
    replaceText(server.server, name);
    describeChange(request, of, server);
    if (const int code = of.change(&server); code < 0 && code != SEC_SERVER_UNCHANGED)
        request.refuse(of.error(code));

    if (const auto position = findInteger(instance, of.position)) {
        NewServer<Record> named(name);
        const secAuthconfReq_t move{static_cast<Record*>(&named), of.kind};
        if (const int code = secAuthconfMove(&move, *position); code < 0 && code != of.notMoved)
            request.refuse(of.error(code));
    }
    return success();
}

template <typename Record>
MOX_Result deleteServer(const ServerClass<Record>& of, MOX_Session* session, MOX_Instance& instance)
{
    const ObjectRequest request(session, instance, MOX_OP_DELETE);
    NewServer<Record> named(serverName(request, of.key));
    refuseOtherProperties(request, {of.key.index});
    int code = isConfigChassisInitialized() ? 0 : configChassisInit();
    if (code >= 0)
        code = of.remove(&named);
    configChassisClean();
    if (code < 0)
        request.refuse(of.error(code));
    return success();
}

} // namespace

MOX_Result mox::mox_GetRadiusServerInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getServer(radius, session, *instance);
}

MOX_Result mox::mox_EnumerateRadiusServerInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                   MOX_InstanceList* out)
{
    return enumerateServers(radius, session, id, out);
}

MOX_Result mox::mox_CreateRadiusServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return createServer(radius, session, *instance);
}

MOX_Result mox::mox_SetRadiusServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return setServer(radius, session, *instance);
}

MOX_Result mox::mox_DeleteRadiusServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return deleteServer(radius, session, *instance);
}

MOX_Result mox::mox_GetTacacsServerInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getServer(tacacs, session, *instance);
}

MOX_Result mox::mox_EnumerateTacacsServerInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                   MOX_InstanceList* out)
{
    return enumerateServers(tacacs, session, id, out);
}

MOX_Result mox::mox_CreateTacacsServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return createServer(tacacs, session, *instance);
}

MOX_Result mox::mox_SetTacacsServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return setServer(tacacs, session, *instance);
}

MOX_Result mox::mox_DeleteTacacsServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return deleteServer(tacacs, session, *instance);
}

MOX_Result mox::mox_GetLdapServerInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getServer(ldap, session, *instance);
}

MOX_Result mox::mox_EnumerateLdapServerInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                 MOX_InstanceList* out)
{
    return enumerateServers(ldap, session, id, out);
}

MOX_Result mox::mox_CreateLdapServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return createServer(ldap, session, *instance);
}

MOX_Result mox::mox_SetLdapServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return setServer(ldap, session, *instance);
}

MOX_Result mox::mox_DeleteLdapServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return deleteServer(ldap, session, *instance);
}
