// Shared by the telemetry classes. They store nothing themselves: a request reads the telemetry service's record, or
// sends one with the entries to change.
#pragma once

#include "providers/monitoring/entries.h"
#include "tarix/telemetry_config.h"

namespace mox::telemetry {

using namespace monitoring;
using Record = TelemetryConfigRecord;

constexpr char builtInApplication[] = "raZarozod";
constexpr char unreadable[] = "Telemetry IPC error.";
constexpr char missingApplication[] = "Application-ID missing";

constexpr size_t longestName = 50;
constexpr size_t longestApplication = 32;
constexpr size_t longestAddress = 100;

inline bool mox_isInvalidTelemetryName(std::string_view name, size_t limit = longestName)
{
    return name.empty() || name.size() > limit || name.front() == ' ';
}

mox_obj_err_t telemetryError(int32_t code);

// Ends a change. A code other than TEL_OK is reported as an error of the operation.
MOX_Result answerWith(const ObjectRequest&, int32_t code);

Allocated<Record> readConfiguration(); // NULL if the service does not answer

template <typename Entry, size_t room>
const Entry* findEntry(const Entry (&table)[room], std::string_view name, std::string_view application)
{
    const auto* found = std::ranges::find_if(table, [&](const Entry& entry) {
        return entry.name[0] && textOfField(entry.name) == name && textOfField(entry.application) == application;
    });
    return found == std::end(table) ? nullptr : found;
}

// Returns the application that the query of an enumeration names, if any. Other query parameters fail the call.
std::optional<std::string_view> queriedApplication(const MOX_Session&, ListBuilder&);

inline bool isListed(const auto& entry, std::optional<std::string_view> application)
{
    return entry.name[0] && (!application || textOfField(entry.application) == *application);
}

// The two tables of servers in the service's record.
struct SchemaServers {
    using Entry = TelemetrySchemaEntry;
    static constexpr auto entries = &Record::schemaServers;
    static constexpr auto count = &Record::schemaServerCount;
    static constexpr uint32_t operation = TEL_SCHEMA_SERVERS;
};

struct StreamServers {
    using Entry = TelemetryStreamEntry;
    static constexpr auto entries = &Record::streamServers;
    static constexpr auto count = &Record::streamServerCount;
    static constexpr uint32_t operation = TEL_STREAM_SERVERS;
};

template <typename Table>
int32_t sendServers(std::span<const typename Table::Entry> servers, TelemetryAction action)
{
    const auto request = newRecord<Record>();
    auto& entries = (*request).*Table::entries;
    if (servers.empty() || servers.size() > std::size(entries))
        return TEL_BAD_LIST;
    std::ranges::copy(servers, entries);
    (*request).*Table::count = static_cast<uint32_t>(servers.size());
    request->operation = Table::operation + action;
    return setTelemetryConfig(request.get());
}

// The request of a Create, Set or Delete.
struct Change : ObjectRequest {
    Change(MOX_Session* session, MOX_Instance* instance, TelemetryAction action)
        : ObjectRequest(session, *instance,
                        action == TEL_CREATE   ? MOX_OP_CREATE
                        : action == TEL_DELETE ? MOX_OP_DELETE
                                               : MOX_OP_SET),
          action(action)
    {
    }

    const TelemetryAction action;
};

} // namespace mox::telemetry
