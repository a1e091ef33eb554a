// The servers of the built-in application, as two lists of one object. A change sends each list on its own.
#include "core/kit/list_values.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "providers/monitoring/telemetry/classes.h"
#include "providers/monitoring/telemetry/telemetry.h"

namespace mox {
namespace {

using namespace telemetry;

// Returns the stored protocol of a server, or nothing if the service does not answer.
std::optional<uint8_t> storedProtocol(std::string_view name)
{
    const auto stored = readConfiguration();
    if (!stored)
        return std::nullopt;
    const auto* server = findEntry(stored->streamServers, name, builtInApplication);
    return server ? server->protocol : 0;
}

// Reads "name;address;protocol", or the form that a Get shows: "name;address;state;status;protocol". A deletion needs
// only the name. A change without a protocol keeps the stored one.
template <typename Table>
int32_t parseServer(std::string_view text, TelemetryAction action, typename Table::Entry& server)
{
    constexpr size_t shownFields = 5;
    const auto fields = splitList(text, ";");
    const size_t needed = action == TEL_DELETE ? 1 : 2;
    constexpr char digits[] = "0123456789";
    // A number in the place of the address follows an empty one, which has been skipped
    if (fields.size() < needed || (needed > 1 && fields[1].find_first_not_of(digits) == std::string::npos))
        return TEL_BAD_LIST;
    const bool hasProtocol = action != TEL_DELETE && fields.size() > needed;
    const std::string protocol = hasProtocol ? fields[fields.size() < shownFields ? needed : shownFields - 1] : "0";
    if (protocol.find_first_not_of(digits) != std::string::npos)
        return TEL_BAD_LIST;
    if (!copyText(server.name, fields[0]))
        return TEL_BAD_SERVER_NAME;
    if (!copyText(server.address, action == TEL_DELETE ? "" : fields[1]))
        return TEL_ADDRESS_TOO_LONG;
    copyText(server.application, builtInApplication);
    if constexpr (std::is_same_v<Table, StreamServers>) {
        const bool keeps = action == TEL_CHANGE && !hasProtocol;
        const auto code = keeps ? storedProtocol(fields[0]) : parseNumber<uint8_t>(protocol);
        if (!code)
            return keeps ? TEL_BAD_INPUT : TEL_BAD_LIST;
        server.protocol = *code;
    }
    return TEL_OK;
}

template <typename Table>
int32_t mox_parse_tel_server(const MOX_Property& list, TelemetryAction action)
{
    std::vector<typename Table::Entry> servers;
    for (const auto& text : listedTexts(list)) {
        if (const int32_t code = parseServer<Table>(text, action, servers.emplace_back()))
            return code;
    }
    return sendServers<Table>(servers, action);
}

MOX_Result changeLists(const Change& change)
{
    bool hasList = false;
    for (const auto& list : change.instance.properties) {
        int32_t code = TEL_OK;
        if (list->id->index == TELEMETRYSERVER_SCHEMASERVER)
            code = mox_parse_tel_server<SchemaServers>(*list, change.action);
        else if (list->id->index == TELEMETRYSERVER_STREAMSERVER)
            code = mox_parse_tel_server<StreamServers>(*list, change.action);
        else
            continue;
        hasList = true;
        if (code != TEL_OK)
            addPropertyError(change.session, change.instance, *list->id, telemetryError(code));
    }
    if (!hasList)
        change.refuse(MOX_MISSING_KEY, "No valid resource input");
    return success();
}

std::string describe(const auto& server, int32_t state, int32_t status, int32_t protocol)
{
    return format("%s;%s;%d;%d;%d", std::string(textOfField(server.name)).c_str(),
                  std::string(textOfField(server.address)).c_str(), state, status, protocol);
}

std::string describe(const TelemetrySchemaEntry& server)
{
    return describe(server, 0, 0, 0);
}

std::string describe(const TelemetryStreamEntry& server)
{
    return describe(server, server.state, server.status, server.protocol);
}

template <typename Table>
void mox_populate_telemetry_server(GetFrom<Record>& get)
{
    std::vector<std::string> texts;
    for (const auto& server : filledPart(get.from.*Table::entries, get.from.*Table::count)) {
        if (isListed(server, builtInApplication))
            texts.push_back(describe(server));
    }
    get.texts(texts);
}

constexpr FillRule<Record> rules[] = {
    {TELEMETRYSERVER_SCHEMASERVER, mox_populate_telemetry_server<SchemaServers>},
    {TELEMETRYSERVER_STREAMSERVER, mox_populate_telemetry_server<StreamServers>},
};

} // namespace

MOX_Result mox_GetTelemetryServerInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    auto& object = *instance;
    auto stored = readConfiguration();
    if (!stored) {
        addObjectError(session, object, libraryError(MOX_OBJECT_NOT_FOUND, unreadable));
        stored = newRecord<Record>();
    }
    return fillFrom(session, object, *stored, rules);
}

MOX_Result mox_EnumerateTelemetryServerInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                    const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    auto& object = list.addBare();
    property(session, object, ZORVANT_TELEMETRYSERVER_SCHEMASERVER_ID);
    property(session, object, ZORVANT_TELEMETRYSERVER_STREAMSERVER_ID);
    return list.finish(IfNone::NullList);
}

MOX_Result mox_CreateTelemetryServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeLists({session, instance, TEL_CREATE});
}

MOX_Result mox_SetTelemetryServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeLists({session, instance, TEL_CHANGE});
}

MOX_Result mox_DeleteTelemetryServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeLists({session, instance, TEL_DELETE});
}

} // namespace mox
