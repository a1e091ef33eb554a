// Schema servers and stream servers, each identified by application and name.
#include <arpa/inet.h>

#include "platform/text/numbers.h"
#include "platform/text/words.h"
#include "providers/monitoring/telemetry/classes.h"
#include "providers/monitoring/telemetry/telemetry.h"

namespace mox {
namespace {

using namespace telemetry;
using Stream = TelemetryStreamEntry;

constexpr size_t longestStoredAddress = 99; // with scheme and port

constexpr Word<uint8_t> protocols[] = {{"ssl", Stream::SSL}, {"plaintext", Stream::PLAINTEXT}};
constexpr Word<uint32_t> srvOpStateTbl[] = {
    {"init", Stream::INIT},
    {"connecting", Stream::CONNECTING},
    {"connected", Stream::CONNECTED},
    {"connection-error", Stream::CONNECTION_ERROR},
    {"disconnected", Stream::DISCONNECTED},
};

// ---- Reading

bool endsHost(unsigned char character)
{
    return character <= ' ' || strchr("/?#@;", character);
}

// Checks that a host is only a name or an address. With a port, scheme, user or path in it, the stored address would
// name another server. Only IPv6 addresses may contain colons.
bool isBareHost(std::string_view host)
{
    if (host.find(':') == host.npos)
        return !host.empty() && std::ranges::none_of(host, endsHost);
    if (host.starts_with('[') && host.ends_with(']'))
        host = host.substr(1, host.size() - 2);
    in6_addr address;
    return inet_pton(AF_INET6, std::string(host).c_str(), &address) == 1;
}

// An entry with the parts of its address.
template <typename Entry>
struct Server : Entry {
    std::string scheme;
    std::string host;
    std::optional<uint16_t> port;
    std::string path;
};

// Splits an address like "[scheme://]host:port[/path]". The host may contain colons.
template <typename Entry>
Server<Entry> withAddress(const Entry& entry)
{
    auto rest = textOfField(entry.address);
    std::string_view scheme;
    if (const size_t end = rest.find("://"); end != rest.npos) {
        scheme = rest.substr(0, end);
        rest.remove_prefix(end + strlen("://"));
    }
    const auto path = rest.substr(std::min(rest.find('/'), rest.size()));
    rest.remove_suffix(path.size());
    const size_t colon = rest.rfind(':');
    auto port = colon == rest.npos ? std::nullopt : parseNumber<uint16_t>(rest.substr(colon + 1));
    if (const auto host = rest.substr(0, colon); host.find(':') != host.npos && !isBareHost(host))
        port.reset(); // what looks like a port is the end of an IPv6 address
    return {entry, std::string(scheme), std::string(port ? rest.substr(0, colon) : rest), port, std::string(path)};
}

void getPort(auto& get)
{
    get.from.port ? get.value(*get.from.port) : get.unsupported();
}

// ---- What the two classes differ in

struct SchemaClass : SchemaServers {
    static constexpr auto& application = ZORVANT_TELEMETRYSCHEMA_APPID_ID;
    static constexpr auto& name = ZORVANT_TELEMETRYSCHEMA_SCHEMASERVERNAME_ID;
    static constexpr auto& host = ZORVANT_TELEMETRYSCHEMA_SCHEMASERVERIP_ID;
    static constexpr auto& port = ZORVANT_TELEMETRYSCHEMA_SCHEMASERVERPORT_ID;
    static constexpr char missingName[] = "Schema server name missing";
    static constexpr char noneStored[] = "No valid schema server configuration";
    static constexpr char unknownName[] = "Invalid Schema server name";

    static constexpr FillRule<Server<Entry>> rules[] = {
        {TELEMETRYSCHEMA_APPID, getText<&Entry::application>},
        {TELEMETRYSCHEMA_SCHEMASERVERNAME, getText<&Entry::name>},
        {TELEMETRYSCHEMA_SCHEMASERVERIP, [](auto& get) { get.value(get.from.host); }},
        {TELEMETRYSCHEMA_SCHEMASERVERPORT, getPort},
        {TELEMETRYSCHEMA_SECUREMODE, [](auto& get) { get.value(get.from.scheme == "https"); }},
    };

    // If the request lacks the property, a change keeps the server's scheme.
    static const char* scheme(const MOX_Instance& object, const Entry* old)
    {
        const auto mode = findInteger(object, ZORVANT_TELEMETRYSCHEMA_SECUREMODE_ID);
        const bool wasSecure = old && textOfField(old->address).starts_with("https://");
        return (mode ? *mode == 1 : wasSecure) ? "https://" : "http://";
    }
    static bool lacksProtocol(const MOX_Instance&) { return false; }
    static bool takeProtocol(const MOX_Instance&, Entry&) { return true; }
    static bool sameProtocol(const Entry&, const Entry&) { return true; }
};

struct StreamClass : StreamServers {
    static constexpr auto& application = ZORVANT_TELEMETRYSTREAM_APPID_ID;
    static constexpr auto& name = ZORVANT_TELEMETRYSTREAM_STREAMSERVERNAME_ID;
    static constexpr auto& host = ZORVANT_TELEMETRYSTREAM_STREAMSERVERIP_ID;
    static constexpr auto& port = ZORVANT_TELEMETRYSTREAM_STREAMSERVERPORT_ID;
    static constexpr char missingName[] = "Stream server name missing";
    static constexpr char noneStored[] = "No valid stream server configuration";
    static constexpr char unknownName[] = "Invalid Stream server name";

    static constexpr FillRule<Server<Entry>> rules[] = {
        {TELEMETRYSTREAM_APPID, getText<&Entry::application>},
        {TELEMETRYSTREAM_STREAMSERVERNAME, getText<&Entry::name>},
        {TELEMETRYSTREAM_STREAMSERVERIP, [](auto& get) { get.value(get.from.host); }},
        {TELEMETRYSTREAM_STREAMSERVERPORT, getPort},
        {TELEMETRYSTREAM_PROTOCOL,
         [](auto& get) { get.value(wordOfValue(protocols, get.from.protocol, "plaintext")); }},
        {TELEMETRYSTREAM_STATE, [](auto& get) { get.word(wordOfValue(srvOpStateTbl, get.from.state)); }},
    };

    static const char* scheme(const MOX_Instance&, const Entry*) { return ""; }
    static bool lacksProtocol(const MOX_Instance& object)
    {
        return !findText(object, ZORVANT_TELEMETRYSTREAM_PROTOCOL_ID);
    }
    static bool takeProtocol(const MOX_Instance& object, Entry& server)
    {
        const auto protocol =
            valueOfWord(protocols, findText(object, ZORVANT_TELEMETRYSTREAM_PROTOCOL_ID).value_or("plaintext"));
        server.protocol = protocol.value_or(0);
        return protocol.has_value();
    }
    static bool sameProtocol(const Entry& a, const Entry& b) { return a.protocol == b.protocol; }
};

// ---- Operations

template <typename Class>
int32_t takeServer(const Change& change, const Record& stored, typename Class::Entry& server)
{
    const auto& object = change.instance;
    const auto name = findText(object, Class::name);
    const auto application = findText(object, Class::application);
    const auto host = findText(object, Class::host);
    const int64_t port = findInteger(object, Class::port).value_or(0);
    if (!name || !application || (change.action != TEL_DELETE && (!host || port == 0 || Class::lacksProtocol(object))))
        return TEL_BAD_INPUT;
    if (name->empty() || !copyText(server.name, *name))
        return TEL_BAD_SERVER_NAME;
    if (host && host->size() > longestAddress)
        return TEL_ADDRESS_TOO_LONG;
    if (!copyText(server.application, *application))
        return TEL_BAD_APPLICATION;
    if (host && port != 0) {
        const auto* old = findEntry(stored.*Class::entries, *name, *application);
        const auto address = Class::scheme(object, old) + std::string(*host) + ':' + std::to_string(port) +
                             (old ? withAddress(*old).path : "");
        if (address.size() > longestStoredAddress)
            return TEL_ADDRESS_TOO_LONG;
        if (!isBareHost(*host))
            return TEL_BAD_INPUT;
        copyText(server.address, address);
    }
    return Class::takeProtocol(object, server) ? TEL_OK : TEL_BAD_INPUT;
}

template <typename Class>
int32_t commitServer(const Change& change)
{
    typename Class::Entry server{};
    const auto stored = change.action == TEL_CHANGE ? readConfiguration().value_or(Record{}) : Record{};
    if (const int32_t code = takeServer<Class>(change, stored, server))
        return code;
    if (change.action == TEL_CHANGE) {
        const auto* old = findEntry(stored.*Class::entries, server.name, server.application);
        if (stored.*Class::count == 0 || !old)
            return TEL_BAD_INPUT;
        if (textOfField(old->address) == server.address && Class::sameProtocol(*old, server))
            return TEL_OK;
    }
    return sendServers<Class>({&server, 1}, change.action);
}

template <typename Class>
MOX_Result changeServer(const Change& change)
{
    return answerWith(change, commitServer<Class>(change));
}

template <typename Class>
MOX_Result fillServer(MOX_Session* session, MOX_Instance& object, const typename Class::Entry& entry)
{
    return fillFrom(session, object, withAddress(entry), Class::rules);
}

template <typename Class>
MOX_Result getServer(MOX_Session* session, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto application = requiredKeyText(request, Class::application, missingApplication);
    const auto name = requiredKeyText(request, Class::name, Class::missingName);
    const auto stored = readConfiguration();
    if (!stored)
        refuseObject(request, MOX_OBJECT_NOT_FOUND, unreadable);
    if ((*stored).*Class::count == 0)
        addObjectError(session, *instance, libraryError(MOX_INVALID_PARAMETER, Class::noneStored));
    const auto* entry = findEntry((*stored).*Class::entries, name, application);
    if (!entry)
        refuseObject(request, MOX_INVALID_PARAMETER, Class::unknownName);
    return fillServer<Class>(session, *instance, *entry);
}

template <typename Class>
MOX_Result listServers(MOX_Session* session, const MOX_ClassId* id, MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const auto application = queriedApplication(*session, list);
    const auto stored = readConfiguration();
    if (!stored)
        return list.error(libraryError(MOX_OBJECT_NOT_FOUND, unreadable), MOX_OP_ENUMERATE_INSTANCES);
    const auto& table = (*stored).*Class::entries;
    for (const auto& entry : filledPart(table, application ? std::size(table) : (*stored).*Class::count)) {
        if (isListed(entry, application))
            check(fillServer<Class>(session, list.add(), entry));
    }
    return list.finish(IfNone::NullList);
}

} // namespace

MOX_Result mox_GetTelemetrySchemaServerInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getServer<SchemaClass>(session, instance);
}

MOX_Result mox_EnumerateTelemetrySchemaServerInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                       MOX_InstanceList* out)
{
    return listServers<SchemaClass>(session, id, out);
}

MOX_Result mox_CreateTelemetrySchemaServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeServer<SchemaClass>({session, instance, TEL_CREATE});
}

MOX_Result mox_SetTelemetrySchemaServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeServer<SchemaClass>({session, instance, TEL_CHANGE});
}

MOX_Result mox_DeleteTelemetrySchemaServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeServer<SchemaClass>({session, instance, TEL_DELETE});
}

MOX_Result mox_GetTelemetryStreamServerInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getServer<StreamClass>(session, instance);
}

MOX_Result mox_EnumerateTelemetryStreamServerInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                       MOX_InstanceList* out)
{
    return listServers<StreamClass>(session, id, out);
}

MOX_Result mox_CreateTelemetryStreamServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeServer<StreamClass>({session, instance, TEL_CREATE});
}

MOX_Result mox_SetTelemetryStreamServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeServer<StreamClass>({session, instance, TEL_CHANGE});
}

MOX_Result mox_DeleteTelemetryStreamServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeServer<StreamClass>({session, instance, TEL_DELETE});
}

} // namespace mox
