// The LLDP neighbours and counters of interfaces. There are two classes for the data ports, and two for the management
// interfaces of both control processors.
#include <mox/ethernet.h>

#include "platform/switch/hardware.h"
#include "platform/switch/switch_records.h"
#include "providers/ethernet/lldp/classes.h"
#include "providers/ethernet/lldp/lldp.h"
#include "tarix/ethernet_port.h"
#include "tarix/isc.h"
#include "tarix/product.h"

namespace mox {

namespace {

constexpr const char* notFound = "Error: Interface not found.";
constexpr const char* backendFailed = "Error: Backend is not able to process the request.";
constexpr const char* keyMissing = "Key property index is not provided";

// ---- Records

// What the service reports about one interface: its two keys, then the values of the other properties in order.
struct Row {
    std::string interface;
    int32_t number;
    std::vector<uint32_t> numbers{};
    std::vector<std::string> texts{}; // for the properties after the numbers
};
using Rows = std::optional<std::vector<Row>>; // no value: no reply, or one that ends before its first record

Row readCounters(RecordReader record)
{
    Row row{record.text(68), record.i32()};
    for (int32_t index = LLDPSTATS_FRAMESTRANSMITTED; index <= LLDPSTATS_TLVUNRECOGNIZED; ++index)
        row.numbers.push_back(record.u32());
    return row;
}

Rows countersIn(const EthernetReply& reply)
{
    return recordsIn(reply, 5, 9, 108, readCounters);
}

constexpr size_t neighboursAt = 13;
constexpr size_t neighbourSize = 1077; // without the additional entries that may follow

std::string identifierAt(RecordReader record, size_t offset)
{
    char text[132]{};
    get_lldp_composite_type_str(record.at(offset).bytes(lldpCompositeSize).data(), text);
    return std::string(textOfField(text));
}

Row readNeighbour(RecordReader record)
{
    Row row{record.text(64), record.at(76).i32()};
    row.numbers = {record.at(208).u16(), record.u16()};
    row.texts = {identifierAt(record, 156), identifierAt(record, 104), record.at(292).text(129)};
    return row;
}

Rows neighboursIn(const EthernetReply& reply)
{
    constexpr size_t entryCountAt = 1065, entrySize = 40;
    auto reader = reply.reader();
    const uint32_t count = reader.at(9).u32();
    std::vector<Row> rows;
    while (rows.size() < count) {
        auto record = reader.record(neighbourSize);
        if (!reader.ok())
            break;
        rows.push_back(readNeighbour(record));
        reader.records(entrySize, record.at(entryCountAt).u32());
    }
    return reader.ok() || !rows.empty() ? Rows(rows) : std::nullopt;
}

// ---- Queries

struct Scope {
    int32_t code;
    int32_t limit; // the highest number of records
};
constexpr Scope oneInterface{0, 1}, managementInterfaces{1, 2}, dataInterfaces{2, 512};

// Asks the standby control processor for its neighbours, over the channel between the two.
EthernetReply mox_GetLLDPInfoFromStandby(const RecordWriter& query, Scope scope)
{
    constexpr int firstService = 300;
    EthernetReply reply{.message = EthernetMessages::managementQuery, .status = -1};
    reply.data.resize(scope.limit * (neighboursAt + neighbourSize));

    const IscRegistration registration{"fcsw", "0", "moxLldp", 2};
    const int handle = isc_register(getMySwitch() + firstService, &registration, 0);
    if (handle < 0) {
        console_printf("ISC registration failed rc %d\n", handle);
        return reply;
    }
    const IscRequest request{.type = 5,
                             .operation = RecordReader(query.str()).u32(),
                             .length = static_cast<uint32_t>(query.size()),
                             .data = query.str().data()};
    IscResponse response{.length = static_cast<uint32_t>(reply.data.size()), .data = reply.data.data()};
    const IscWait wait{.seconds = 10, .response = &response};
    const int code = isc_send_request(handle, &request, &wait);
    isc_unregister(handle);
    if (code < 0)
        console_printf("ISC send failed rc %d\n", code);
    else if (response.status < 0)
        console_printf("ISC send error\n");
    else
        reply.status = 0;
    return reply;
}

EthernetReply countersFromStandby(const RecordWriter& query, Scope)
{
    return askStandbyEthernetService(EthernetMessages::managementQuery, query, 2048);
}

// The differences between the classes of neighbours and those of counters.
struct Subject {
    RecordWriter query(Scope scope, std::string_view name = {}) const
    {
        const auto code = static_cast<int32_t>(scope.code == oneInterface.code ? ofOne : ofAll);
        return lldpRequest(code, name).at(scopeAt).i32(scope.code).i32(scope.limit);
    }

    LldpQuery ofOne;
    LldpQuery ofAll;
    size_t scopeAt;
    Rows (*rowsIn)(const EthernetReply&);
    EthernetReply (*askStandby)(const RecordWriter&, Scope);
    size_t indexEntries; // how many entries of the key are searched for the interface

    const char* notSupported;
    int32_t notSupportedOpcode; // the error's opcode in enumerations
    const char* standbyGetFailed;
    const char* activeListFailed;
    const char* standbyListFailed;
    const char* standbyListEmpty;
};

constexpr Subject counters{
    .ofOne = LldpQuery::Counters,
    .ofAll = LldpQuery::AllCounters,
    .scopeAt = 136,
    .rowsIn = countersIn,
    .askStandby = countersFromStandby,
    .indexEntries = SIZE_MAX,
    .notSupported = "Error: LLDP statistics is not supported on this platform",
    .notSupportedOpcode = MOX_OP_ENUMERATE_INSTANCES,
    .standbyGetFailed = "Failed to fetch from backend",
    .activeListFailed = "Failed to fetch stats from Active CP",
    .standbyListFailed = "Failed to fetch stats from Standby CP",
    .standbyListEmpty = notFound,
};

constexpr Subject neighbours{
    .ofOne = LldpQuery::Neighbour,
    .ofAll = LldpQuery::Neighbours,
    .scopeAt = 72,
    .rowsIn = neighboursIn,
    .askStandby = mox_GetLLDPInfoFromStandby,
    .indexEntries = 1,
    .notSupported = "Error: LLDP neighbor is not supported on this platform",
    .notSupportedOpcode = MOX_OP_ENUMERATE_INSTANCE_KEYS,
    .standbyGetFailed = "Failed to fetch from standby backend",
    .activeListFailed = "Failed to fetch neighbors from Active CP",
    .standbyListFailed = "Failed to fetch from standby backend",
    .standbyListEmpty = "Error: Interface not found on standby",
};

Row firstRow(const ObjectRequest& request, const Subject& subject, const EthernetReply& reply)
{
    const auto rows = subject.rowsIn(reply);
    if (!rows || rows->empty())
        refuseObject(request, -1, notFound);
    return rows->front();
}

// ---- Objects

// The first two properties of all four classes are keys. The two classes for one kind of interface have
// the same ones.
enum : size_t { FIRST_KEY, SECOND_KEY, FIRST_VALUE };

void fillValue(MOX_Property& property, const Row& row)
{
    const size_t place = property.id->index - FIRST_VALUE;
    if (place < row.numbers.size())
        setValue(property, row.numbers[place]);
    else if (place - row.numbers.size() < row.texts.size())
        setText(property, row.texts[place - row.numbers.size()]);
}

void fillPort(MOX_Instance& instance, const Row& row)
{
    const MapEntry index[] = {{"ifId", std::to_string(row.number)}, {"ifName", row.interface}};
    char slotPort[64]{};
    convert_ifname_to_slotport(row.interface.c_str(), slotPort);
    for (const auto& property : instance.properties) {
        if (property->id->index == FIRST_KEY)
            setMaps(*property, index);
        else if (property->id->index == SECOND_KEY)
            setText(*property, textOfField(slotPort));
        else
            fillValue(*property, row);
    }
}

void fillManagement(MOX_Instance& instance, const std::string& cp, const Row& row)
{
    for (const auto& property : instance.properties) {
        if (property->id->index == FIRST_KEY)
            setText(*property, cp);
        else if (property->id->index == SECOND_KEY)
            setText(*property, row.interface);
        else
            fillValue(*property, row);
    }
}

// ---- Data ports

std::string portOf(const ObjectRequest& request, const Subject& subject)
{
    if (request.isRest())
        return std::string(requiredKeyText(request, ZORVANT_LLDPSTATS_PORTNAME_ID, keyMissing));
    const auto* index = find(request.instance, ZORVANT_LLDPSTATS_INDEX_ID);
    const auto entries = index ? mapsOf(*index) : std::span<const MOX_ValueMapEntry>();
    if (entries.empty())
        refuseObject(request, MOX_MISSING_KEY, keyMissing);
    for (const auto& entry : entries.first(std::min(entries.size(), subject.indexEntries))) {
        if (matchesWord(idOfEntry(entry), "ifId", Match::AnyCase) ||
            matchesWord(idOfEntry(entry), "ifName", Match::AnyCase))
            return std::string(textOfEntry(entry));
    }
    return {};
}

MOX_Result getPort(MOX_Session* session, MOX_Instance* instance, const Subject& subject)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    if (!hasCeePorts())
        request.refuse(-1, subject.notSupported);
    const auto name = portOf(request, subject);
    if (name == "eth0" || name == "eth3")
        request.refuse(-1, "Error: Management interface is not supported in this request.");
    const auto reply = askEthernetService(EthernetMessages::lldpQuery, subject.query(oneInterface, name));
    if (reply.status != 0)
        request.refuse(reply.status, backendFailed);
    fillPort(*instance, firstRow(request, subject, reply));
    return success();
}

MOX_Result listPorts(MOX_Session* session, const MOX_ClassId* id, MOX_InstanceList* out, const Subject& subject)
{
    ListBuilder list(session, id, out);
    if (!hasCeePorts())
        return list.error(libraryError(-1, subject.notSupported), subject.notSupportedOpcode);
    const auto reply = askEthernetService(EthernetMessages::lldpQuery, subject.query(dataInterfaces));
    const auto rows = subject.rowsIn(reply);
    if (reply.status != 0 || !rows)
        return list.error(libraryError(MOX_NOT_FOUND, reply.status != 0 ? backendFailed : notFound));
    for (const auto& row : *rows)
        fillPort(list.add(), row);
    return list.finish(IfNone::AddEmptyList);
}

MOX_Result setPort(MOX_Session* session, MOX_Instance* instance, const Subject& subject)
{
    const ObjectRequest request(session, requiredObject(session, instance, "Invalid context"), MOX_OP_SET);
    if (!hasCeePorts())
        request.refuse(-1, subject.notSupported);
    requiredKeyText(request, ZORVANT_LLDPSTATS_PORTNAME_ID, keyMissing);
    return success();
}

// ---- Management interfaces

std::string filledKey(const ObjectRequest& request, const MOX_PropertyDesc& key, std::string_view missing)
{
    const auto text = requiredKeyText(request, key, missing);
    if (text.empty())
        refuseObject(request, MOX_MISSING_KEY, missing);
    return std::string(text);
}

MOX_Result getManagement(MOX_Session* session, MOX_Instance* instance, const Subject& subject)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    CpInterface interface;
    validate_cpname(request, interface.cp = filledKey(request, ZORVANT_LLDPSTATSMGMT_CPNAME_ID, cpMissing));
    interface.name = filledKey(request, ZORVANT_LLDPSTATSMGMT_PHYSICALINTERFACE_ID, interfaceMissing);
    validate_phyintfname(request, interface.name);
    interface.requireItsCp(request);

    const bool isHere = interface.isOnThisCp();
    const auto query = subject.query(oneInterface, interface.name);
    const auto reply =
        isHere ? askEthernetService(EthernetMessages::managementQuery, query) : subject.askStandby(query, oneInterface);
    if (reply.status != 0)
        request.refuse(reply.status, isHere ? "Failed to fetch from backend" : subject.standbyGetFailed);
    fillManagement(*instance, interface.cp, firstRow(request, subject, reply));
    return success();
}

MOX_Result listManagement(MOX_Session* session, const MOX_ClassId* id, MOX_InstanceList* out, const Subject& subject)
{
    const Wwn wwn = switchWwn();
    if (isEmbeddedSwitch())
        return mox_AddEmptyList(session, wwn.data(), id, out);
    ListBuilder list(session, id, wwn.data(), out);
    // Adds the interfaces of a reply. Returns the error text, or NULL on success.
    const auto add = [&](const std::string& cp, const EthernetReply& reply, const char* ifFailed,
                         const char* ifEmpty) -> const char* {
        const auto rows = subject.rowsIn(reply);
        if (reply.status != 0 || !rows)
            return reply.status != 0 ? ifFailed : ifEmpty;
        for (const auto& row : *rows)
            fillManagement(list.add(), cp, row);
        return nullptr;
    };
    const auto query = subject.query(managementInterfaces);
    const auto cp = thisCpName();
    const char* error =
        add(cp, askEthernetService(EthernetMessages::managementQuery, query), subject.activeListFailed, notFound);
    if (!error && is_standbycp_up())
        error = add(cp == "cp0" ? "cp1" : "cp0", subject.askStandby(query, managementInterfaces),
                    subject.standbyListFailed, subject.standbyListEmpty);
    return error ? list.error(libraryError(MOX_NOT_FOUND, error)) : list.finish(IfNone::AddEmptyList);
}

} // namespace

MOX_Result mox_GetLLDPStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getPort(session, instance, counters);
}

MOX_Result mox_EnumerateLLDPStatsInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                           MOX_InstanceList* out)
{
    return listPorts(session, id, out, counters);
}

MOX_Result mox_GetLLDPNbrInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getPort(session, instance, neighbours);
}

MOX_Result mox_EnumerateLLDPNbrInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                         MOX_InstanceList* out)
{
    return listPorts(session, id, out, neighbours);
}

MOX_Result mox_GetLLDPStatsMgmtInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getManagement(session, instance, counters);
}

MOX_Result mox_EnumerateLLDPStatsMgmtInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                               MOX_InstanceList* out)
{
    return listManagement(session, id, out, counters);
}

MOX_Result mox_GetLLDPNbrMgmtInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getManagement(session, instance, neighbours);
}

MOX_Result mox_EnumerateLLDPNbrMgmtInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                             MOX_InstanceList* out)
{
    return listManagement(session, id, out, neighbours);
}

} // namespace mox

MOX_Result mox_SetLLDPStatsInstance(MOX_Session* session, MOX_Instance* instance)
{
    return mox::guarded([&] { return mox::setPort(session, instance, mox::counters); });
}

MOX_Result mox_SetLLDPNbrInstance(MOX_Session* session, MOX_Instance* instance)
{
    return mox::guarded([&] { return mox::setPort(session, instance, mox::neighbours); });
}
