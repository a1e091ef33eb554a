// Flows that Tidewatch monitors: the top flows of the switch, and the flows of each F-port. If a marker file exists, an
// enumeration also writes the library's data to a file.
#include <unistd.h>

#include "core/kit/enumeration.h"
#include "platform/application_error.h"
#include "platform/log.h"
#include "platform/ports/ports.h"
#include "platform/ports/slot_port_text.h"
#include "platform/switch/switch_records.h"
#include "platform/system/fixed_files.h"
#include "platform/system/paths.h"
#include "providers/monitoring/flows/classes.h"
#include "providers/monitoring/monitoring_values.h"
#include "tarix/flow_data.h"
#include "tarix/port.h"

namespace mox {
namespace {

constexpr struct {
    const char* name;
    const char* banner;
} metrics[] = {
    {"exchange-completion-time", "=================TOP ECT FLOWS===============\n"},
    {"first-response-time", "=================TOP FRT FLOWS===============\n"},
    {"pending-io", "==============TOP PENDING IO FLOWS=============\n"},
    {"io-per-second", "=================TOP IOPS FLOWS==============\n"},
    {"bits-per-second", "=================TOP BPS FLOWS===============\n"},
};
constexpr char closingLine[] = "=============================================\n";

constexpr uint32_t usualFlows = 1024; // first asked for on each port
constexpr uint32_t mostFlows = std::extent_v<decltype(PortFlowMetadata::flows)>;

bool isMarked(const char* marker)
{
    return access(path(marker).c_str(), R_OK) == 0;
}

std::string addressText(uint32_t address)
{
    return format("0x%x", address);
}

// ---- Top flows

void fillTopFlows(MOX_Session* session, RowWriter& rows, std::span<const TopFlow> flows, const char* metric)
{
    for (const auto& [flow, value] : flows) {
        auto& row = rows.next();
        set(session, row, ZORVANT_TWTOPFLOWS_SOURCEAPPLICATIONID_ID, flow.vmid);
        set(session, row, ZORVANT_TWTOPFLOWS_SID_ID, addressText(flow.sid));
        set(session, row, ZORVANT_TWTOPFLOWS_DID_ID, addressText(flow.did));
        set(session, row, ZORVANT_TWTOPFLOWS_METRICVALUE_ID, value);
        set(session, row, ZORVANT_TWTOPFLOWS_METRICTYPE_ID, metric);
        rows.write();
    }
}

void dumpTopFlows()
{
    MOX_LOG(Info, "DEBUG_ENABLE_TW_TOPFLOWS is enabled.");
    std::string dump = "\ndebug API to get this info:\n"
                       "flow --debug wyr_api -twportlist"
                       "\nflow --debug wyr_api -port <port-num"
                       "\nflow --debug wyr_api -topflows\n";
    TopFlows top{};
    tqGetTopFlows(&top);
    for (size_t metric = 0; metric < std::size(metrics); ++metric) {
        dump += metrics[metric].banner;
        for (const auto& [flow, value] : top.byMetric[metric])
            dump += format("vmid %d sid 0x%x did 0x%x metric %llu\n", flow.vmid, flow.sid, flow.did,
                           static_cast<unsigned long long>(value));
    }
    writeFixedFile("/var/log/twtopflows", dump + closingLine);
}

// ---- Flows of the ports

// Returns the number of ports, or the library's negative code.
int readWatchedPorts(std::vector<int>& ports)
{
    const int room = std::max(userPortLimit(), 0) + 1; // more than there can be, so that a count differs from it
    ports.resize(room);
    int capacity = room;
    const int result = tqGetValidTidewatchPorts(ports.data(), &capacity);
    const int count = capacity != room ? capacity : result;
    ports.resize(std::clamp(count, 0, room));
    return count;
}

// Reads the flows of one port at a time. All ports use the same record.
struct PortFlows {
    enum Outcome { Read, NotWatched, TooMany };

    // Reads again if the port has more flows than were asked for.
    Outcome read(int port)
    {
        const auto outcome = ask(port, usualFlows);
        return outcome == Read && record->flow_count > usualFlows ? ask(port, record->flow_count) : outcome;
    }

    std::span<const WatchedFlow> flows() const
    {
        return filledPart(record->flows, std::min(+record->flow_count, asked)); // a copy, since the record is packed
    }

    Outcome ask(int port, uint32_t most)
    {
        asked = most;
        memset(record.get(), 0, offsetof(PortFlowMetadata, flows));
        if (tqGetPortFlowMetadata(port, FLOW_WILDCARD, FLOW_WILDCARD, FLOW_WILDCARD, static_cast<int>(most),
                                  record.get()) < 0)
            return NotWatched;
        return record->flow_count > mostFlows ? TooMany : Read;
    }

    const Allocated<PortFlowMetadata> record = newRecord<PortFlowMetadata>();
    uint32_t asked = 0;
};

// Returns false if the port no longer exists.
bool mox_fillPortFlowMetadata(MOX_Session* session, MOX_Instance& row, const PortFlows& read, int port)
{
    constexpr int32_t entriesOfFlow = 3;
    const SlotPort place = placeOf(port);
    if (place.slot < 0)
        return false;
    set(session, row, ZORVANT_TWPORTMETADATA_NAME_ID, slotPortText(place));
    set(session, row, ZORVANT_TWPORTMETADATA_NPIVDEVICECOUNT_ID, read.record->npiv_dev_count);
    set(session, row, ZORVANT_TWPORTMETADATA_PROTOCOL_ID, read.record->protocol);
    set(session, row, ZORVANT_TWPORTMETADATA_FLOWCOUNT_ID, read.record->flow_count);
    std::vector<MapEntry> entries;
    for (const auto& flow : read.flows()) {
        entries.push_back({"source-application-id", std::to_string(flow.vmid), mox_ptype_sint16});
        entries.push_back({"host-id", addressText(flow.sid)});
        entries.push_back({"target-id", addressText(flow.did)});
    }
    setNestedList(property(session, row, ZORVANT_TWPORTMETADATA_FLOWDATA_ID), entries, entriesOfFlow);
    return true;
}

std::string dumpOfPort(PortFlows& read, int port)
{
    constexpr char frame[] = "================================================\n";
    constexpr char divider[] = "///////////////////////////\n";
    if (const auto outcome = read.read(port); outcome != PortFlows::Read)
        return format(outcome == PortFlows::NotWatched ? "Port %d not an F-Port tracked by tidewatch"
                                                       : "Port %d returns greater than 8k flow count",
                      port) +
               (read.asked == usualFlows ? ".\n" : "\n");
    const auto& record = *read.record;
    auto dump = frame + format("\nPort Metadata:\n  port_id: 0x%x\n  port_num : %d\n", record.port_id, port) + divider +
                format("  is_npiv: %d\n  port_speed: %d\n  dev_type: %d\n", record.is_npiv, record.port_speed,
                       record.dev_type) +
                divider +
                format("  protocol: %d\n  npiv_dev_count: %d\n  flow_count: %d\n", record.protocol,
                       record.npiv_dev_count, record.flow_count) +
                divider + "IT info:\n";
    for (const auto& flow : read.flows())
        dump += format("  vmid %d sid 0x%x did 0x%x\n", flow.vmid, flow.sid, flow.did);
    return dump + frame;
}

void dumpPortFlows(PortFlows& read)
{
    std::vector<int> ports;
    bestEffort(readWatchedPorts(ports));
    std::string dump = "=============Tidewatch Port List ===========\n";
    for (const int port : ports)
        dump += format("port num: %d\n", port);
    dump.append(closingLine)
        .append("debug API to get this info:\n"
                "flow --debug wyr_api -twportlist\n"
                "flow --debug wyr_api -port <port-num\n"
                "flow --debug wyr_api -topflows\n");
    for (const int port : ports)
        dump += dumpOfPort(read, port);
    writeFixedFile("/var/log/twportmetadata", dump);
}

// Writes a row for each port. Returns false at the first port with too many flows.
bool writePorts(MOX_Session* session, RowWriter& rows, std::span<const int> ports)
{
    PortFlows read;
    if (isMarked("/tmp/tarix/.enabletwportmetadata"))
        dumpPortFlows(read);
    for (const int port : ports) {
        if (!usablePort(port))
            continue;
        const auto outcome = read.read(port);
        if (outcome == PortFlows::TooMany)
            return false;
        if (outcome == PortFlows::NotWatched) {
            MOX_LOG(Info, "Port is not an F port tracked by TW");
            continue;
        }
        if (mox_fillPortFlowMetadata(session, rows.next(), read, port))
            rows.write();
    }
    return true;
}

} // namespace

MOX_Result mox_EnumeratetwtopflowsInstances(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                            MOX_InstanceList* out)
{
    TopFlows top{}; // flows that the library leaves empty are shown with zeros
    tqGetTopFlows(&top);
    RowWriter rows(session, targetWwn, ZORVANT_TWTOPFLOWS_ID, out);
    for (size_t metric = 0; metric < std::size(metrics); ++metric)
        fillTopFlows(session, rows, top.byMetric[metric], metrics[metric].name);
    rows.finish();
    if (isMarked("/tmp/tarix/.enabletwtopflows"))
        dumpTopFlows();
    return success();
}

MOX_Result mox_EnumeratetwportmetadataInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                MOX_InstanceList* out)
{
    ListBuilder answer(session, id, targetWwn, out);
    std::vector<int> ports;
    const int count = readWatchedPorts(ports);
    const auto refuse = [&](const char* text) {
        return answer.error(applicationError(count, text), MOX_OP_ENUMERATE_INSTANCES);
    };
    if (count == 0)
        return answer.finish(IfNone::AddEmptyList);
    if (count < 0)
        return refuse("TQ returns invalid number of ports");

    RowWriter rows(session, targetWwn, ZORVANT_TWPORTMETADATA_ID, out);
    if (!writePorts(session, rows, ports))
        return refuse("MetaData from TW returned flows greater than 8k");
    rows.finish();
    return success();
}

} // namespace mox
