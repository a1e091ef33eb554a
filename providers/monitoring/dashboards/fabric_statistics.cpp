// Counters of incidents in the fabric, read from the fabric service.
#include "platform/daemon_request.h"
#include "platform/switch/switch_records.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/monitoring/dashboards/classes.h"
#include "providers/monitoring/entries.h"

namespace mox {
namespace {

using namespace monitoring;

// Asks the fabric service for one block of counters and lists an object for each kind of incident
// that has occurred. incidentsIn decodes the reply at fixed offsets into Incident values: three
// general kinds first, then one for each segmentation reason that has a text in the reply. The
// rules turn these into properties and mark as unsupported whatever a kind of incident lacks.
// Offsets, slot numbers and replyRoom depend on each other and have to change together.
constexpr DaemonMessage readCounters{.service = "FABRIC_IPC", .number = 18, .replyRoom = 1292, .seconds = 10};

// Offsets in the reply. The "slots" are the counters and texts of the reasons for a segmentation.
enum Offset : size_t {
    DomainChanges = 0,
    DomainChangeTime = 4,
    OfflinePort = 12,
    OfflineTransitions = 16,
    OfflineTime = 20,
    Reconfigurations = 28,
    ReconfigurationPort = 32,
    ReconfigurationTime = 36,
    LatestSlot = 44, // slot for the reason of the latest segmentation, from 1
    SegmentationPort = 48,
    SegmentationTime = 52,
    SlotCounts = 60,
    // The highest slot in use is 33. Its text starts at 204 + 33 * 32 = 1260 and ends at 1292,
    // exactly the replyRoom of the request, so a higher slot would need a larger reply.
    SlotTexts = 204,
};
constexpr size_t slotTextSize = 32;

// The reasons for a segmentation, with their slots in the reply.
constexpr Word<uint32_t> segmentationReasons[] = {
    {"loopback", 0},
    {"incompatible", 1},
    {"overlap", 2},
    {"zoning", 3},
    {"e-port-segment", 4},
    {"no-license", 5},
    {"disabled-e-port", 6},
    {"platform-db", 7},
    {"security-incompatibility", 8},
    {"security-violation", 9},
    {"ecp-error", 10},
    {"duplicate-wwn", 11},
    {"e-port-isolated", 12},
    {"vf-ad-conflict", 16},
    {"esc-detected-conflict", 19},
    {"encryption-conflict", 20},
    {"compression-conflict", 21},
    {"encryption-or-compression-bandwidth-unavailability", 22},
    {"defzone-conflict", 23},
    {"alias-peer-zone-conflict", 24},
    {"enhanced-zone-object-naming-conflict", 25},
    {"chassis-zone-db-size-exceeded", 26},
    {"fabric-zone-db-size-exceeded", 27},
    {"zone-merge-timed-out", 28},
    {"zone-merge-internal-error", 29},
    {"ad-configuration-not-supported", 30},
    {"encrypted-trunk-port-limit-exceeded", 31},
    {"encryption-trunk-config-mismatch", 32},
    {"deprecated-zone-object-detected", 33},
};

// name and reason point to string constants and the numbers are copies, so an incident stays valid
// after the reply is gone.
struct Incident {
    const char* name;
    uint32_t count;
    // A time of 0 means unknown and is shown as unsupported.
    uint32_t time = 0; // time and port of the latest incident
    std::optional<uint32_t> port = {};
    const char* reason = nullptr; // reason and isLatest are only for segmentations
    bool isLatest = false;
};

std::vector<Incident> incidentsIn(RecordReader reply)
{
    const auto word = [&](size_t offset) { return reply.at(offset).u32(); };
    std::optional<uint32_t> cause = word(ReconfigurationPort);
    // A port equal to the one in the switch record is dropped, and the property then shows as
    // unsupported. Without a switch record the port is kept.
    if (const auto* record = switchRecord(); record && cause == static_cast<uint32_t>(record->reconfigurationPort))
        cause.reset();

    std::vector<Incident> incidents = {
        {"domain-id-forcibly-changed", word(DomainChanges), word(DomainChangeTime)},
        {"e-port-offline-transition", word(OfflineTransitions), word(OfflineTime), word(OfflinePort)},
        {"reconfiguration", word(Reconfigurations), word(ReconfigurationTime), cause},
    };
    for (const auto& [reason, slot] : segmentationReasons) {
        // An empty text means that the reply does not use this slot, so its counter is not read.
        if (reply.at(SlotTexts + slot * slotTextSize).u8() == 0)
            continue;
        const uint32_t count = word(SlotCounts + slot * sizeof(uint32_t));
        // LatestSlot counts from 1 but the table from 0: zoning has slot 3 and is the latest when
        // the reply says 4. A 0 matches no slot. The reply has a single time and port for all
        // segmentations, so just the latest reason gets them.
        if (slot + 1 == word(LatestSlot))
            incidents.push_back({"segmentation", count, word(SegmentationTime), word(SegmentationPort), reason, true});
        else
            incidents.push_back({"segmentation", count, 0, {}, reason});
    }
    return incidents;
}

// A null reason marks the incidents that are not segmentations. For them both the reason and the
// flag for the last event are unsupported, which keeps "not the latest" apart from "does not
// apply".
constexpr FillRule<Incident> rules[] = {
    {FABRICSTATISTICS_FABRICINCIDENT, [](auto& get) { get.value(get.from.name); }},
    {FABRICSTATISTICS_SEGMENTATIONREASON,
     [](auto& get) { get.from.reason ? get.value(get.from.reason) : get.unsupported(); }},
    {FABRICSTATISTICS_LASTEVENT, [](auto& get) { get.from.reason ? get.value(get.from.isLatest) : get.unsupported(); }},
    {FABRICSTATISTICS_INCIDENTCOUNT, [](auto& get) { get.value(get.from.count); }},
    {FABRICSTATISTICS_LATESTPORTINDEX,
     [](auto& get) { get.from.port ? get.value(*get.from.port) : get.unsupported(); }},
    {FABRICSTATISTICS_TIMESTAMP,
     [](auto& get) { get.from.time ? get.value(mox_TimeToRFC3339(get.from.time)) : get.unsupported(); }},
};

} // namespace

MOX_Result mox_EnumerateFabricStatisticsInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                     MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const auto reply = askDaemon(readCounters);
    if (reply.status != 0)
        return list.error(platformError(reply.status, "Failed to get fabric statistics", MOX_ERROR, MOX_AREA_FABRIC),
                          MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& incident : incidentsIn(reply.reader())) {
        // Kinds that have not occurred are left out here, so incidentsIn may return counts of 0.
        if (incident.count != 0)
            list.add(incident, rules);
    }
    return list.finish(IfNone::AddEmptyList);
}

} // namespace mox
