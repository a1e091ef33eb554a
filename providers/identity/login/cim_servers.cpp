// Zorvant_RadiusServer, Zorvant_TacacsServer and Zorvant_AdirServer: shared functions, and a table for each class.
#include "providers/identity/login/cim_servers.h"

#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "core/kit/required.h"
#include "platform/application_error.h"
#include "platform/system/child.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/identity/login/classes.h"
#include "providers/identity/login/servers.h"

using namespace mox;

namespace {

// "%s" in the text of a failure stands for the server and then the platform's reason; for LDAP, for the reason alone.
struct Texts {
    const char* cannotCount;
    const char* cannotRead;
    const char* cannotList;
    const char* listIsEmpty = nullptr; // NULL: an empty list is no error
    const char* noneToGet = nullptr;
    const char* unknownInGet;
    const char* unknownInSet;
    const char* unknownInOrder;
    const char* addFailed;
    const char* changeFailed;
    const char* removeFailed;
    const char* moveFailed;
    const char* encryptionFailed = nullptr;
};

template <typename Record>
struct ServerClass {
    SecServerKind kind;
    const MOX_PropertyDesc& className;
    const MOX_PropertyDesc& key;
    const MOX_PropertyDesc& port;
    const MOX_PropertyDesc& timeout;

    int (*list)(Record**, int*);
    int (*add)(Record*);
    int (*change)(Record*);
    int (*remove)(Record*);
    int (*move)(Record*, int);
    SecLoginCode notMoved;

    const char* const* messages;
    Texts texts;

    mox_obj_err_t error(const char* pattern, const Record& server, int code) const
    {
        const char* reason = loginMessage(messages, code);
        return securityError(code, kind == SEC_LDAP ? format(pattern, reason) : format(pattern, server.server, reason));
    }
};

// RADIUS and TACACS+ have the same record and the same properties.
static_assert(int32_t{RADIUS_SERVER_ENCRYPTION} == TACACSSERVER_ENCRYPTION);
using SecretClass = ServerClass<secRadConf_t>;
using LdapClass = ServerClass<secLdapConf_t>;

// ---- The classes

template <int (*call)(const secAuthconfReq_t*)>
int ofLdap(secLdapConf_t* server)
{
    const secAuthconfReq_t request{server, SEC_LDAP};
    return call(&request);
}

constexpr SecretClass radius{
    .kind = SEC_RADIUS,
    .className = ZORVANT_RADIUS_SERVER_CREATIONCLASSNAME_ID,
    .key = ZORVANT_RADIUS_SERVER_SERVERNAME_ID,
    .port = ZORVANT_RADIUS_SERVER_PORT_ID,
    .timeout = ZORVANT_RADIUS_SERVER_TIMEOUT_ID,
    .list = secRadiusGet,
    .add = secRadiusAdd,
    .change = secRadiusChange,
    .remove = secRadiusRemove,
    .move = secRadiusMove,
    .notMoved = SEC_RADIUS_NOT_MOVED,
    .messages = secRadiusErrMsg,
    .texts{
        .cannotCount = "Failed to retrieve Radius configuration",
        .cannotRead = "Failed to get Radius configuration",
        .cannotList = "cannot get list of radius entries",
        .listIsEmpty = "list of radius entries is empty",
        .unknownInGet = "Radius config not found for the name",
        .unknownInSet = "invalid radius name",
        .unknownInOrder = "radius name invalid",
        .addFailed = "Failed to add Radius configuration (%s): %s",
        .changeFailed = "Failed to change Radius configuration (%s): %s",
        .removeFailed = "Failed to remove Radius configuration (%s): %s",
        .moveFailed = "Failed to move Radius configuration (%s): %s",
        .encryptionFailed = "Radius shared secret encryption failed",
    },
};

constexpr SecretClass tacacs{
    .kind = SEC_TACACS,
    .className = ZORVANT_TACACSSERVER_CREATIONCLASSNAME_ID,
    .key = ZORVANT_TACACSSERVER_SERVER_ID,
    .port = ZORVANT_TACACSSERVER_PORT_ID,
    .timeout = ZORVANT_TACACSSERVER_TIMEOUT_ID,
    .list = secTacacsGet,
    .add = secTacacsAdd,
    .change = secTacacsChange,
    .remove = secTacacsRemove,
    .move = secTacacsMove,
    .notMoved = SEC_TACACS_NOT_MOVED,
    .messages = secTacacsErrMsg,
    .texts{
        .cannotCount = "Failed to retrieve TACACS configuration",
        .cannotRead = "Failed to get Tacacs configuration",
        .cannotList = "cannot get list of tacacs entries",
        .listIsEmpty = "list of tacacs entries is empty",
        .unknownInGet = "Tacacs config not found for the name",
        .unknownInSet = "invalid tacacs name",
        .unknownInOrder = "Tacacs name invalid",
        .addFailed = "Failed to add Tacacs configuration (%s): %s",
        .changeFailed = "Failed to change Tacacs configuration (%s): %s",
        .removeFailed = "Failed to remove Tacacs configuration (%s): %s",
        .moveFailed = "Failed to move Tacacs configuration (%s): %s",
        .encryptionFailed = "Tacacs+ shared secret encryption failed",
    },
};

constexpr LdapClass ldap{
    .kind = SEC_LDAP,
    .className = ZORVANT_ADIRSERVER_CREATIONCLASSNAME_ID,
    .key = ZORVANT_ADIRSERVER_SERVER_ID,
    .port = ZORVANT_ADIRSERVER_PORT_ID,
    .timeout = ZORVANT_ADIRSERVER_TIMEOUT_ID,
    .list = readServers<secLdapConf_t, SEC_LDAP>,
    .add = ofLdap<secAuthconfAdd>,
    .change = ofLdap<secAuthconfChange>,
    .remove = ofLdap<secAuthconfRemove>,
    .move = moveServer<secLdapConf_t, SEC_LDAP>,
    .notMoved = SEC_LDAP_NOT_MOVED,
    .messages = secLdapErrMsg,
    .texts{
        .cannotCount = "Failed to retrieve Adir configuration",
        .cannotRead = "Failed to get Adir configuration",
        .cannotList = "cannot get list of Adir entries",
        .noneToGet = "LDAP Configuration does not exist",
        .unknownInGet = "Adir config not found for the name",
        .unknownInSet = "invalid Adir name",
        .unknownInOrder = "Adir name invalid",
        .addFailed = "Failed to add Adir configuration: %s",
        .changeFailed = "Failed to change Adir configuration:%s",
        .removeFailed = "Failed to remove Adir configuration:%s",
        .moveFailed = "Failed to move Adir configuration: %s",
    },
};

void withClassOf(SecServerKind kind, const auto& work)
{
    if (kind == SEC_LDAP)
        work(ldap);
    else
        work(kind == SEC_RADIUS ? radius : tacacs);
}

constexpr Word<> protocols[] = {{"CHAP", SEC_CHAP}, {"PAP", SEC_PAP}, {"PEAP-MSCHAPV2", SEC_PEAP}};

// ---- Finding a server

// Whether the list of servers could be read. If not, the operation gets an error.
template <typename Record>
bool isReadable(const ObjectRequest& request, const ServerClass<Record>& of, const ServerList<Record>& list)
{
    if (!list.hasFailed() && !list.isMissing())
        return true;
    request.reportOperation(securityError(list.code(), of.texts.cannotRead));
    return false;
}

template <typename Record>
Record& findServer(const ObjectRequest& request, const ServerClass<Record>& of, const ServerList<Record>& list,
                   const char* unknown)
{
    const auto name = findText(request.instance, of.key);
    auto* server = name ? list.named(*name) : nullptr;
    if (!server)
        refuseProperty(request, of.key, invalidValue(unknown));
    return *server;
}

// ---- Reading

using SecretGet = GetFrom<secRadConf_t>;
using LdapGet = GetFrom<secLdapConf_t>;

constexpr auto getPort = [](auto& get) { get.value(std::to_string(get.from.port)); };
constexpr auto getTimeout = [](auto& get) { get.value(std::to_string(get.from.timeout)); };

constexpr PropertyRule<SecretGet> secretRules[] = {
    {RADIUS_SERVER_PORT, getPort},
    {RADIUS_SERVER_SECRET, [](SecretGet&) {}}, // stays empty: no reply shows it
    {RADIUS_SERVER_TIMEOUT, getTimeout},
    {RADIUS_SERVER_AUTHTYPE, [](SecretGet& get) { get.word(wordOfValue(protocols, get.from.protocol)); }},
    {RADIUS_SERVER_ENCRYPTION,
     [](SecretGet& get) { get.value(get.from.encryption == SEC_AES256 ? "AES256" : "NONE"); }},
};

constexpr PropertyRule<LdapGet> ldapRules[] = {
    {ADIRSERVER_DOMAIN, [](LdapGet& get) { get.word(get.from.domain); }},
    {ADIRSERVER_PORT, getPort},
    {ADIRSERVER_TIMEOUT, getTimeout},
    {ADIRSERVER_TLSMODE, [](LdapGet& get) { get.value(wordOfValue(tlsModes, get.from.tlsMode, "starttls")); }},
};

const auto& rulesOf(const SecretClass&)
{
    return secretRules;
}

const auto& rulesOf(const LdapClass&)
{
    return ldapRules;
}

template <typename Record>
MOX_Result getServer(const ServerClass<Record>& of, MOX_Session* session, MOX_Instance& instance)
{
    const ObjectRequest request(session, instance, MOX_OP_GET);
    if (!findText(instance, of.key))
        refuseObject(request, libraryError(MOX_MISSING_KEY, "missing key property"));
    const ServerList list(of.list);
    if (list.status == SEC_NO_SERVERS && of.texts.noneToGet)
        request.refuse(securityError(list.status, of.texts.noneToGet));
    if (!isReadable(request, of, list))
        return success();
    return fillFrom(session, instance, findServer(request, of, list, of.texts.unknownInGet), rulesOf(of));
}

template <typename Record>
MOX_Result enumerateKeys(const ServerClass<Record>& of, MOX_Session* session, const MOX_ClassId* id,
                         const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder answer(session, id, targetWwn, out);
    const auto refuse = [&](const char* text) { return answer.error(applicationError(-1, text)); };
    const ServerList list(of.list);
    if (list.status == SEC_NO_SERVERS && of.texts.listIsEmpty)
        return refuse(of.texts.listIsEmpty);
    if (list.hasFailed() || list.isMissing())
        return refuse(of.texts.cannotList);
    if (list.servers().empty() && of.texts.listIsEmpty)
        return refuse(of.texts.listIsEmpty);
    for (const auto& server : list.servers()) {
        auto& object = answer.addBare();
        set(session, object, of.className, id->name);
        set(session, object, of.key, server.server);
    }
    return answer.finish(IfNone::NoEntries);
}

// ---- From a request into a record

// The number that a text says, or 0 for any other text.
int32_t numberOf(std::string_view text)
{
    return parseNumber(trimbuffer(text)).value_or(0);
}

// An empty text means "NONE" for a new server. An unknown word must not, since the secret would be stored unencrypted.
uint8_t encryptionOf(const ObjectRequest& request, const MOX_Property& given, const char* invalid)
{
    const auto text = textOf(given);
    if (matchesWord(text, "AES256", Match::LeadingAnyCase))
        return SEC_AES256;
    if (!text.empty() && !matchesWord(text, "NONE", Match::AnyCase))
        refuseProperty(request, *given.id, invalidValue(invalid));
    return SEC_NOT_ENCRYPTED;
}

const MOX_Property& requiredAt(const ObjectRequest& request, int32_t index, const char* missing)
{
    const auto* given = propertyAt(request, index);
    if (!given || !findText(request.instance, *given->id))
        request.refuse(MOX_MISSING_KEY, missing);
    return *given;
}

void takeSecret(const ObjectRequest& request, const MOX_Property& given, secRadConf_t& server)
{
    if (!isOneLine(textOf(given), longestServerText))
        refuseProperty(request, *given.id, invalidValue("invalid SECRET property"));
    replaceText(server.secret, textOf(given));
}

void protectSecret(const ObjectRequest& request, const SecretClass& of, secRadConf_t& server)
{
    if (const int code = storeSecret(server); code != 0)
        request.refuse(securityError(code, of.texts.encryptionFailed));
}

// An empty domain counts as not given.
void takeDomain(const ObjectRequest& request, secLdapConf_t& server)
{
    const auto domain = findText(request.instance, ZORVANT_ADIRSERVER_DOMAIN_ID).value_or("");
    if (!isPlainArgument(domain, longestServerText))
        refuseProperty(request, ZORVANT_ADIRSERVER_DOMAIN_ID, invalidValue("invalid DOMAIN property"));
    if (!domain.empty())
        replaceText(server.domain, domain);
}

void describeNew(const ObjectRequest& request, const SecretClass& of, secRadConf_t& server)
{
    server.port = numberOf(request.requiredText(of.port, "missing PORT property"));
    takeSecret(request, requiredAt(request, RADIUS_SERVER_SECRET, "missing SECRET property"), server);
    server.timeout = numberOf(request.requiredText(of.timeout, "missing TIMEOUT property"));
    const auto& authentication = requiredAt(request, RADIUS_SERVER_AUTHTYPE, "missing AUTHENTICATION property");
    const auto protocol = valueOfWord(protocols, textOf(authentication), Match::LeadingAnyCase);
    if (!protocol)
        refuseProperty(request, *authentication.id, invalidValue("invalid AUTHENTICATION property"));
    server.protocol = *protocol;
    const auto& encryption = requiredAt(request, RADIUS_SERVER_ENCRYPTION, "missing ENCRYPTION property");
    server.encryption = encryptionOf(request, encryption, "invalid ENCRYPTION property");
    if (of.kind == SEC_TACACS)
        server.attempts = tacacsAttempts;
    protectSecret(request, of, server);
}

void describeNew(const ObjectRequest& request, const LdapClass& of, secLdapConf_t& server)
{
    replaceText(server.domain, defaultDomain);
    takeDomain(request, server);
    server.port = numberOf(request.requiredText(of.port, "missing PORT property"));
    server.timeout = numberOf(request.requiredText(of.timeout, "missing TIMEOUT property"));
    const auto text = request.requiredText(ZORVANT_ADIRSERVER_TLSMODE_ID, "missing TLSMODE property");
    const auto mode = valueOfWord(tlsModes, text, Match::Leading);
    if (!mode)
        fail(-1, "Invalid Value", -1);
    server.tlsMode = *mode;
}

void changeNumber(const ObjectRequest& request, const MOX_PropertyDesc& descriptor, int32_t& field, const char* invalid)
{
    constexpr int32_t notGiven = -1;
    const auto text = findText(request.instance, descriptor);
    const int32_t number = text ? numberOf(*text) : notGiven;
    if (number == 0)
        refuseProperty(request, descriptor, invalidValue(invalid));
    if (number != notGiven)
        field = number;
}

template <typename Record>
void changeTimeoutAndPort(const ObjectRequest& request, const ServerClass<Record>& of, Record& server)
{
    changeNumber(request, of.timeout, server.timeout, "invalid timeout value");
    changeNumber(request, of.port, server.port, "invalid port value");
}

void describeChange(const ObjectRequest& request, const SecretClass& of, secRadConf_t& server)
{
    const auto before = server.encryption;
    if (const auto* authentication = propertyAt(request, RADIUS_SERVER_AUTHTYPE)) {
        if (const auto protocol = valueOfWord(protocols, textOf(*authentication), Match::LeadingAnyCase))
            server.protocol = *protocol;
        else // the other changes are still made
            addPropertyError(request.session, request.instance, *authentication->id, invalidValue("invalid parameter"));
    }
    const auto* secret = propertyAt(request, RADIUS_SERVER_SECRET);
    const bool hasSecret = secret && !textOf(*secret).empty();
    if (hasSecret)
        takeSecret(request, *secret, server);
    changeTimeoutAndPort(request, of, server);
    const auto* encryption = propertyAt(request, RADIUS_SERVER_ENCRYPTION);
    if (encryption && !textOf(*encryption).empty())
        server.encryption = encryptionOf(request, *encryption, "invalid parameter");
    if (hasSecret || server.encryption != before)
        protectSecret(request, of, server);
}

void describeChange(const ObjectRequest& request, const LdapClass& of, secLdapConf_t& server)
{
    takeDomain(request, server);
    changeTimeoutAndPort(request, of, server);
    if (const auto text = findText(request.instance, ZORVANT_ADIRSERVER_TLSMODE_ID)) {
        const auto mode = valueOfWord(tlsModes, *text, Match::Leading);
        if (!mode)
            refuseProperty(request, ZORVANT_ADIRSERVER_TLSMODE_ID, invalidValue("invalid tls value"));
        server.tlsMode = *mode;
    }
}

// ---- Changes

template <typename Record>
MOX_Result createServer(const ServerClass<Record>& of, MOX_Session* session, MOX_Instance& instance)
{
    const ObjectRequest request(session, instance, MOX_OP_CREATE);
    const auto name = request.requiredText(of.key, "missing SERVER property");
    if (!isPlainArgument(name, longestServerText))
        refuseProperty(request, of.key, invalidValue("servername property invalid"));
    NewServer<Record> server(name);
    describeNew(request, of, server);
    if (const int code = of.add(&server); code < 0)
        request.refuse(of.error(of.texts.addFailed, server, code));
    return success();
}

template <typename Record>
MOX_Result setServer(const ServerClass<Record>& of, MOX_Session* session, MOX_Instance& instance)
{
    const ObjectRequest request(session, instance, MOX_OP_SET);
    const ServerList list(of.list);
    if (!isReadable(request, of, list))
        return success();
    if (findText(instance, of.key).value_or("").empty())
        refuseObject(request, libraryError(MOX_MISSING_KEY, "missing SERVERNAME property"));
    auto& server = findServer(request, of, list, of.texts.unknownInSet);
    describeChange(request, of, server);
    if (const int code = of.change(&server); code < 0)
        request.refuse(of.error(of.texts.changeFailed, server, code));
    return success();
}

template <typename Record>
MOX_Result deleteServer(const ServerClass<Record>& of, MOX_Session* session, MOX_Instance& instance)
{
    const ObjectRequest request(session, instance, MOX_OP_DELETE);
    const ServerList list(of.list);
    if (!isReadable(request, of, list))
        return success();
    if (!find(instance, of.key))
        refuseObject(request, libraryError(MOX_MISSING_KEY, "missing key property servername"));
    auto& server = findServer(request, of, list, "servername property invalid");
    if (const int code = of.remove(&server); code < 0)
        request.refuse(of.error(of.texts.removeFailed, server, code));
    return success();
}

// Moves the named servers to the first places, or none of them if a name is unknown.
template <typename Record>
std::optional<mox_obj_err_t> reorder(const ServerClass<Record>& of, const ServerList<Record>& list,
                                     std::string_view order)
{
    const auto names = splitList(order, ";");
    const auto isKnown = [&](const std::string& name) { return list.named(name) != nullptr; };
    if (names.size() > list.servers().size() || !std::ranges::all_of(names, isKnown))
        return invalidValue(of.texts.unknownInOrder);
    int position = 0;
    for (const auto& name : names) {
        auto* server = list.named(name);
        if (const int code = of.move(server, ++position); code < 0 && code != of.notMoved)
            return of.error(of.texts.moveFailed, *server, code);
    }
    return std::nullopt;
}

} // namespace

void mox::getServerCount(PropertyGet& get, SecServerKind kind)
{
    withClassOf(kind, [&](const auto& of) {
        const ServerList list(of.list);
        if (list.hasFailed())
            get.report(securityError(list.status, of.texts.cannotCount));
        else
            get.value(std::to_string(list.servers().size()));
    });
}

void mox::changeOrder(const ObjectRequest& request, const MOX_PropertyDesc& order, SecServerKind kind)
{
    const auto names = findText(request.instance, order);
    if (!names || isAsRead(request, order))
        return;
    withClassOf(kind, [&](const auto& of) {
        const ServerList list(of.list);
        if (!isReadable(request, of, list))
            return;
        if (const auto error = reorder(of, list, *names))
            addPropertyError(request.session, request.instance, order, *error);
    });
}

MOX_Result mox::mox_GetRadiusServerCfgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getServer(radius, session, *instance);
}

MOX_Result mox::mox_EnumerateRadiusServerCfgInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                         const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerateKeys(radius, session, id, targetWwn, out);
}

MOX_Result mox::mox_CreateRadiusServerCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return createServer(radius, session, *instance);
}

MOX_Result mox::mox_SetRadiusServerCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return setServer(radius, session, *instance);
}

MOX_Result mox::mox_DeleteRadiusServerCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return deleteServer(radius, session, *instance);
}

MOX_Result mox::mox_GetTacacsServerCfgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getServer(tacacs, session, *instance);
}

MOX_Result mox::mox_EnumerateTacacsServerCfgInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                         const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerateKeys(tacacs, session, id, targetWwn, out);
}

MOX_Result mox::mox_CreateTacacsServerCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return createServer(tacacs, session, *instance);
}

MOX_Result mox::mox_SetTacacsServerCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return setServer(tacacs, session, *instance);
}

MOX_Result mox::mox_DeleteTacacsServerCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return deleteServer(tacacs, session, *instance);
}

MOX_Result mox::mox_GetAdirServerCfgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getServer(ldap, session, *instance);
}

MOX_Result mox::mox_EnumerateAdirServerCfgInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                       const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerateKeys(ldap, session, id, targetWwn, out);
}

MOX_Result mox::mox_CreateAdirServerCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return createServer(ldap, session, *instance);
}

MOX_Result mox::mox_SetAdirServerCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return setServer(ldap, session, *instance);
}

MOX_Result mox::mox_DeleteAdirServerCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return deleteServer(ldap, session, *instance);
}
