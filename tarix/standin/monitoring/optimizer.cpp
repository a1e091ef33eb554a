// The traffic optimizer: its profiles, its performance groups and their flows.
#include "tarix/standin/monitoring/optimizer.h"

#include <bit>
#include <span>

#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/monitoring/calls.h"
#include "tarix/standin/monitoring/observations.h"
#include "tarix/standin/ports/statistics_daemon.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"

using namespace tarix;
using namespace tarix::md;

namespace {

// Answers the optimizer's calls from state kept in the model. Many answers start from a set of
// setting bits: settingsOf turns a profile into bits, groupsOf turns the bits into performance
// groups, and statistics, fabric data and samples are derived from those groups on request. The
// custom profile's settings exist twice: cfsUpdateProfile edits the stored copy, and cfsSetProfile
// copies it to the active one, which alone decides the active groups. Flows come from the named
// flow that counts all F-ports, and they are credited to the first active group.
constexpr int mostCustomSettings = 3;
// Leaves out 4G and 8G, so the groups for those speeds can be active only through the custom
// profile.
constexpr uint16_t scsiSettings = TO_SCSI_16G | TO_SCSI_32G | TO_SCSI_64G;

// Searched by name in findProfile and by id in configOf, so both have to stay unique.
// cfsGetPredefProfiles hands the rows out in this order, the custom one included.
constexpr TOProfileRecord profiles[] = {
    {0, TO_BY_SPEED, {}, "Sys_TrafOpt_Version1"},
    {0, TO_BY_SPEED_AND_PROTOCOL, {}, "Sys_TrafOpt_Version2"},
    {0, TO_CUSTOM, {}, "Custom_TrafOpt_Profile"},
};

// A performance group, one for each speed and protocol. `setting` is the bit that turns it on in a profile, and the
// high word of its id.
struct Group {
    uint16_t setting;
    const char* protocol;
    int speed;
    int virtualChannel;

    // The low word is the same for all groups, so the high word alone tells them apart, and
    // findGroup needs nothing else.
    PGId id() const { return {setting, 2}; }
    std::string name() const { return std::string("PG_") + protocol + '_' + std::to_string(speed) + 'G'; }
};
// The order matters: groupsOf keeps it, and the first active group gets all the flows. With
// TO_BY_SPEED_AND_PROTOCOL that is PG_SCSI_16G on virtual channel 4.
constexpr Group groups[] = {
    {TO_SCSI_4G, "SCSI", 4, 2},    {TO_SCSI_8G, "SCSI", 8, 3},    {TO_SCSI_16G, "SCSI", 16, 4},
    {TO_SCSI_32G, "SCSI", 32, 5},  {TO_SCSI_64G, "SCSI", 64, 10}, {TO_NVME_32G, "NVME", 32, 11},
    {TO_NVME_64G, "NVME", 64, 12},
};

TrafficOptimizer& optimizer()
{
    return model().part<TrafficOptimizer>();
}

const TOProfileRecord* findProfile(const char* name)
{
    const auto* found = std::ranges::find_if(profiles, [&](const auto& profile) { return same(profile.name, name); });
    return found == std::end(profiles) ? nullptr : found;
}

// Matches a whole setting, not a mask: a value with two setting bits finds nothing and gives null.
// The result points into the table, which fswitchGetPgInfo uses to work out an index.
const Group* findGroup(uint32_t high)
{
    const auto* found = std::ranges::find(groups, high, &Group::setting);
    return found == std::end(groups) ? nullptr : found;
}

// Only TO_CUSTOM uses the second argument. Callers pass the active settings to learn what is in
// force and the stored ones to learn what the profile would bring.
uint16_t settingsOf(int32_t profile, uint16_t custom)
{
    return profile == TO_CUSTOM     ? custom
           : profile == TO_BY_SPEED ? scsiSettings
                                    : scsiSettings | TO_NVME_32G | TO_NVME_64G;
}

// The id has to be one from the table, because the result of the search is dereferenced at once.
TOProfileConfig configOf(int32_t profile, uint16_t custom)
{
    auto config = usedMemory<TOProfileConfig>();
    config.id = profile;
    config.settings = {settingsOf(profile, custom), {}};
    put(config.name, std::ranges::find(profiles, profile, &TOProfileRecord::id)->name);
    return config;
}

// Returns copies in table order. Bits that belong to no group are ignored, and no bits give an
// empty list.
std::vector<Group> groupsOf(uint16_t settings)
{
    std::vector<Group> chosen;
    std::ranges::copy_if(groups, back_inserter(chosen), [&](const Group& group) { return group.setting & settings; });
    return chosen;
}

std::vector<Group> activeGroups()
{
    return groupsOf(settingsOf(optimizer().activeProfile, optimizer().activeSettings));
}

using CountedFlows = std::span<const StatisticsEntry>;

// The span refers to the entries inside the switch's Flows without copying them, so it must not be
// kept across a change to that named flow. It is empty if the switch has no such flow.
CountedFlows countedFlows(const LogicalSwitch& owner)
{
    const auto& named = owner.part<Flows>().named;
    const auto all = named.find("sys_mon_all_fports");
    return all != named.end() ? CountedFlows(all->second.counted) : CountedFlows();
}

// Returns the flows of a logical switch. All belong to the first active group.
std::vector<CFSFlowRecord> flowsOf(const LogicalSwitch& owner)
{
    std::vector<CFSFlowRecord> flows;
    const auto active = activeGroups();
    // Needed before active[0] is read below. No group is active when the custom profile is active
    // with no settings that match a group.
    if (active.empty())
        return flows;
    for (const auto& flow : countedFlows(owner)) {
        auto& record = flows.emplace_back(usedMemory<CFSFlowRecord>());
        // Moves the 24-bit address to the upper three bytes: 0x010200 becomes 0x01020000.
        record.source = uint32_t(flow.ends.sourceDevice) << 8;
        record.destination = uint32_t(flow.ends.destinationDevice) << 8;
        record.virtualChannel = active[0].virtualChannel;
        // The record has been appended already, so its index is the size less one. Numbering
        // starts again at 0 for each switch.
        record.slot = flows.size() - 1;
        record.group = active[0].id();
    }
    return flows;
}

// Makes up statistics for a group: one operation in eight is a write, and both durations have the same values.
PGMonitorRecord recordOf(const Group& group, uint32_t flows)
{
    auto record = usedMemory<PGMonitorRecord>();
    record.id = group.id();
    for (auto& duration : record.statistics)
        for (int category = 0; const uint64_t eighths : {7, 1, 8}) {
            auto& sums = duration[category++];
            sums.longestLatency = flows ? 900 : 0;
            sums.iops = 250 * eighths * flows;
            // Counts 8192 bytes for each operation, so 500 writes give 4,096,000.
            sums.throughput = sums.iops * 8192;
            sums.errors = sums.violations = 0;
            // Compares addresses to find out which duration is being filled. The number of flows
            // appears only in the five-minute one; the other has 0.
            sums.flows = &duration == &record.statistics[PGMonitorRecord::FIVE_MINUTES] ? flows : 0;
        }
    return record;
}

void* localData(int32_t& length)
{
    // The whole array is handed out, whatever the number of active groups. Clearing every id first
    // lets a reader recognize the slots without a group.
    auto* records = allocate<PGMonitorRecord>(TO_MOST_GROUPS);
    for (int i = 0; i < TO_MOST_GROUPS; i++)
        records[i].id = {};
    const uint32_t flows = currentSwitch() ? flowsOf(*currentSwitch()).size() : 0;
    for (int i = 0; const Group& group : activeGroups()) {
        // Only the first group has flows, in step with flowsOf; the others get records with zero
        // sums.
        records[i] = recordOf(group, i == 0 ? flows : 0);
        i++;
    }
    length = TO_MOST_GROUPS * sizeof *records;
    return records;
}

void* fabricData(int32_t& length)
{
    // A status set in the model replaces the data. The length of a single int32_t is what
    // distinguishes this answer from the normal one.
    if (optimizer().fabricStatus != 0) {
        length = sizeof(int32_t);
        return &(*allocate<int32_t>() = optimizer().fabricStatus);
    }
    // Starts with the current domain, so there is always at least one entry, and the set keeps the
    // domains sorted and without duplicates. Switches that translate are left out.
    std::set<int> domains{currentDomain()};
    for (const auto& [domain, other] : currentFabric().switches)
        if (!other.translates)
            domains.insert(domain);
    // Only as many switch entries are allocated as there are domains, so the loop below must not
    // write more entries than the set holds.
    length = offsetof(PGFabricData, switches) + domains.size() * sizeof(PGFabricData::switches[0]);
    auto* data = reinterpret_cast<PGFabricData*>(allocate<char>(length));
    data->switchCount = 0;
    for (const int domain : domains) {
        auto* slot = data->switches[data->switchCount].groups;
        data->domains[data->switchCount++] = domain;
        for (int i = 0; i < TO_MOST_GROUPS; i++)
            slot[i].id = {};
        for (const Group& group : activeGroups()) {
            slot->id = group.id();
            // A group that a domain lacks keeps its slot and is only marked. This keeps the slots
            // aligned across switches, which cfsConsumeFabricWidePGstateData relies on. A domain
            // without an entry in lacksGroups gets an empty set here and so has no marks.
            slot++->flags = optimizer().lacksGroups[domain].contains(group.setting) ? PGFabricData::Slot::PARTIAL : 0;
        }
    }
    return data;
}

// ---- Samples of the statistics daemon

void addSamples(SampledObject& object, const char* metric, uint64_t read, uint64_t written)
{
    object.samples.emplace_back(std::string("read-") + metric + "-samples", samplesUpTo(read));
    object.samples.emplace_back(std::string("write-") + metric + "-samples", samplesUpTo(written));
}

// Returns the source ports of the flows, each with its first flow.
std::vector<SampledObject> sampledPorts()
{
    std::vector<SampledObject> objects;
    for (const auto& flow : currentSwitch() ? countedFlows(*currentSwitch()) : CountedFlows()) {
        const auto port = model().ports.find(flow.ends.sourcePort);
        // A flow can name a source port that the model does not have; it is passed over because
        // there is no interface to name.
        if (port == model().ports.end())
            continue;
        const auto name = interfaceOf(port->second);
        // Later flows from the same port are dropped, not added up, so the samples show the first
        // flow's counters alone.
        if (std::ranges::count(objects, name, &SampledObject::name) > 0)
            continue;
        auto& object = objects.emplace_back(SampledObject{name, {}});
        const ScsiCounters& counters = flow.scsi[0];
        addSamples(object, "io-total-count", counters.reads, counters.writes);
        addSamples(object, "byte-count", counters.readData, counters.writeData);
        addSamples(object, "io-per-second-maximum", counters.readRate, counters.writeRate);
    }
    return objects;
}

std::vector<SampledObject> sampledGroups()
{
    std::vector<SampledObject> objects;
    const uint32_t flows = currentSwitch() ? flowsOf(*currentSwitch()).size() : 0;
    for (const Group& group : activeGroups()) {
        // The list is still empty only for the first group, so that one gets the flows, as in
        // localData. The check has to come before the object is appended.
        const auto record = recordOf(group, objects.empty() ? flows : 0);
        const auto& read = record.statistics[PGMonitorRecord::FIVE_MINUTES][PGMonitorRecord::READ];
        const auto& written = record.statistics[PGMonitorRecord::FIVE_MINUTES][PGMonitorRecord::WRITE];
        auto& object = objects.emplace_back(SampledObject{group.name(), {}});
        addSamples(object, "aggregate-throughput", read.throughput, written.throughput);
        addSamples(object, "aggregate-iops", read.iops, written.iops);
        addSamples(object, "max-io-latency", read.longestLatency, written.longestLatency);
        addSamples(object, "io-errors", read.errors, written.errors);
        addSamples(object, "flow-count", read.flows, written.flows);
        addSamples(object, "aggregate-violation", read.violations, written.violations);
    }
    return objects;
}

const StatisticsDump portDump(5, "tidewatch-statistics-db", "name", sampledPorts);
const StatisticsDump groupDump(6, "traffic-optimizer-statistics-db", "performance-group-name", sampledGroups);

const PresetShare share(Stage::Settings, [](Preset) {
    // The block outlives a reset of the model, so its states are set again with each preset.
    for (auto& monitor : flowMonitorBlock().switches)
        monitor.state = FlowMonitorBlock::ACTIVE;
    optimizer().storedSettings = TO_SCSI_32G;
    // With the default profile, the NVMe group for 64G is active, so fabricData marks it as
    // partial for domain 2 if that domain is in the fabric.
    optimizer().lacksGroups[2] = {TO_NVME_64G};
});

const ClassRights rights({"Zorvant_trafficoptimizerparameters"}, Context::Chassis, {{"operator", Access::Observe}});

} // namespace

int cfsGetPredefProfiles(TOProfileRecord out[TO_MOST_PROFILES])
{
    return answer(__func__, [&] {
        for (const auto& profile : profiles) {
            *out = profile;
            // Comes after the copy, which writes the whole record and would otherwise overwrite
            // the reserved field again.
            leaveUnset(out++->reserved8);
        }
        return int(std::size(profiles));
    });
}

void cfsGetActiveProfile(int32_t* id)
{
    run(__func__, [&] { *id = optimizer().activeProfile; });
}

void cfsGetScheduleProfile(TOScheduleRecord* out)
{
    run(__func__, [&] { *out = optimizer().schedule; });
}

// Fills only what comes before the flags of an update.
void cfsGetActiveProfileConfig(TOProfileConfig* out)
{
    run(__func__, [&] {
        const auto config = configOf(optimizer().activeProfile, optimizer().activeSettings);
        // Stops at the offset of reserved112, so whatever the caller has from there on is
        // preserved.
        memcpy(out, &config, offsetof(TOProfileConfig, reserved112));
    });
}

// Shows the stored settings of the custom profile, which can differ from those in force that
// cfsGetActiveProfileConfig shows. For an unknown name the output stays untouched.
void cfsGetProfileConfig(TOProfileConfig* out, const char* name)
{
    run(__func__, [&] {
        if (const auto* profile = findProfile(name))
            *out = configOf(profile->id, optimizer().storedSettings);
    });
}

int cfsSetProfile(const TOProfileRecord* profile)
{
    return answer(__func__, [&]() -> int {
        auto& state = optimizer();
        const bool isActive = profile->id == state.activeProfile;
        if (!findProfile(profile->name))
            return TO_UNKNOWN_PROFILE;
        if (profile->id != TO_CUSTOM && isActive)
            return TO_ACTIVE_ALREADY;
        if (profile->id == TO_CUSTOM && state.storedSettings == 0)
            return TO_NO_SETTINGS;
        // Only the custom profile can get here while active. Setting it again is how edited
        // settings take effect: if 64G was added to the stored copy since the last activation, the
        // copies differ and the call goes on.
        if (isActive && state.storedSettings == state.activeSettings)
            return TO_SAME_SETTINGS;
        // A delayed change only records the schedule, replacing an earlier one. The active profile
        // and settings stay as they are.
        if (profile->delayMinutes > 0) {
            state.schedule = {profile->id, uint32_t(profile->delayMinutes), time(nullptr) - 1};
            return 0;
        }
        // An immediate change also drops a pending schedule, so that it cannot remain beside the
        // new profile.
        state.schedule = {TO_NO_PROFILE};
        state.activeProfile = profile->id;
        // Copied for predefined profiles too, where settingsOf ignores it. Because it is a copy,
        // later updates do not reach the active groups until the profile is set again.
        state.activeSettings = state.storedSettings;
        return 0;
    });
}

int cfsAbortSchedule()
{
    return answer(__func__, [] {
        // Clears the schedule and looks at the old one in a single step; with nothing pending, the
        // state remains the same and the code says so.
        return std::exchange(optimizer().schedule, {TO_NO_PROFILE}).profileId == TO_NO_PROFILE ? TO_NOTHING_SCHEDULED
                                                                                               : 0;
    });
}

int cfsUpdateProfile(const TOProfileConfig* update)
{
    return answer(__func__, [&]() -> int {
        const auto* profile = findProfile(update->name);
        if (!profile || profile->id != TO_CUSTOM)
            return profile ? TO_PREDEFINED : TO_BAD_NAME;
        const bool adds = update->flags & TOProfileConfig::ADD;
        const uint16_t given = update->settings.speedProtocols;
        uint16_t& stored = optimizer().storedSettings;
        // Works on a copy, so a refused update leaves the stored settings alone. Removing 32G and
        // 64G from 16G and 32G leaves 16G: one matching bit is enough for a change.
        const uint16_t changed = adds ? stored | given : stored & ~given;
        if (changed == stored)
            return adds ? TO_SET_ALREADY : TO_BAD_SETTINGS;
        // Counts the bits of the result, not of the request: adding one setting to three is
        // refused, while three in all are accepted.
        if (std::popcount(changed) > mostCustomSettings)
            return TO_TOO_MANY_SETTINGS;
        stored = changed;
        return 0;
    });
}

int cfsGetProfileProperties(TOCriterion criteria[TO_MOST_CRITERIA], const char* name)
{
    return answer(__func__, [&]() -> int {
        const auto* profile = findProfile(name);
        if (!profile)
            return TO_UNKNOWN_PROFILE;
        // Puts all the setting bits in the first value of one criterion, the same place where
        // cfs_getPgClassName reads them.
        criteria[0] = {0, {settingsOf(profile->id, optimizer().storedSettings)}};
        return 1;
    });
}

int cfs_getPgClassName(const TOCriterion* criterion, PGClassNames*, PGClassNames* out, const char*)
{
    return answer(__func__, [&] {
        int count = 0;
        for (const Group& group : groupsOf(criterion->values[0]))
            put(out->names[count++], group.name());
        return count;
    });
}

// An unknown id gives an empty name here, whereas getPGdescFromPGID leaves its buffer untouched.
void get_pg_name_from_pgid(uint32_t high, uint32_t, char name[64], int32_t)
{
    const Group* group = findGroup(high);
    snprintf(name, 64, "%s", group ? group->name().c_str() : "");
}

void getPGdescFromPGID(uint32_t high, uint32_t, char description[256], int32_t)
{
    if (const Group* group = findGroup(high))
        snprintf(description, 256, "%s flows to devices of %d Gbit/s", group->protocol, group->speed);
}

// A fabric status travels inside the data, so the return value is 0 in that case too.
int cfsGetMonitorData(int, TOMonitorData type, void** out, int32_t* length)
{
    return answer(__func__, [&] {
        *out = type == TO_LOCAL_DATA ? localData(*length) : fabricData(*length);
        return 0;
    });
}

// Assumes that all switches have their groups in the same slots.
void cfsConsumeFabricWidePGstateData(const PGFabricData* data, PGFabricState* state)
{
    // Groups are appended at groupCount and bits are only ever set, so the state has to start out
    // zeroed. The first switch decides how many groups there are; its first empty slot ends the
    // loop.
    run(__func__, [&] {
        state->domainCount = data->switchCount;
        std::copy_n(data->domains, data->switchCount, state->domains);
        for (int slot = 0; slot < TO_MOST_GROUPS && data->switches[0].groups[slot].id != PGId{}; slot++) {
            auto& group = state->groups[state->groupCount++];
            group.id = data->switches[0].groups[slot].id;
            group.isTracked = true;
            leaveUnset(group.reserved44);
            for (int i = 0; i < data->switchCount; i++)
                if (data->domains[i] >= 0 && !(data->switches[i].groups[slot].flags & PGFabricData::Slot::PARTIAL))
                    group.inForce[data->domains[i] / 32] |= 1u << data->domains[i] % 32;
        }
    });
}

void fswitchGetPgInfo(PGInfoEntry entries[TO_MOST_GROUPS])
{
    run(__func__, [&] {
        for (const Group& group : activeGroups()) {
            // activeGroups returns copies, so the index has to come from the table entry that
            // findGroup points to. SCSI at 64G goes to entry 4, with 1 << 10 = 1024 as its channel
            // mask.
            PGInfoEntry& entry = entries[findGroup(group.setting) - groups]; // those of other groups stay unused
            entry.id = group.id();
            entry.virtualChannels = uint64_t(1) << group.virtualChannel;
            leaveUnset(entry.reserved16);
        }
    });
}

int cfs_get_max_flow_count()
{
    return answer(__func__, [] { return optimizer().mostFlows; });
}

// The count includes flows for which there is no room.
void fchassisGetCfsFlowDb(CFSFlowDb* out, int size, const CFSFlowFilter* filter)
{
    run(__func__, [&] {
        // The size is in bytes and covers the header; the records follow directly after it.
        const int room = (size - sizeof *out) / sizeof(CFSFlowRecord);
        out->count = 0;
        for (const auto& [number, owner] : model().switches) {
            if (filter->fabricId != CFS_ANY && filter->fabricId != owner.fabricId)
                continue;
            for (const CFSFlowRecord& flow : flowsOf(owner))
                if (const int place = out->count++; place < room)
                    reinterpret_cast<CFSFlowRecord*>(out + 1)[place] = flow;
        }
    });
}

int essGetSWBDmodel(int domain)
{
    return answer(__func__, [&] {
        const auto& models = optimizer().boardModels;
        return models.contains(domain) ? models.at(domain) : model().chassis.boardModel;
    });
}

FlowMonitorBlock& tarix::flowMonitorBlock()
{
    // Created by the first call and kept at one address until the process ends, so pointers from
    // tqShmBlockAttach stay valid. Callers do not own it.
    static auto block = usedMemory<FlowMonitorBlock>();
    return block;
}

FlowMonitorBlock* tqShmBlockAttach(int)
{
    const Call call(__func__);
    return call.fails ? nullptr : &flowMonitorBlock();
}

int tqMoxGetResourceItItlCount(FlowResourceCounts* out)
{
    return answer(__func__, [&] {
        *out = optimizer().resources;
        leaveUnset(out->reserved20);
        return 0;
    });
}

void tqGetMonDefaultItItlCount(FlowResourceCounts* out)
{
    run(__func__, [&] {
        *out = optimizer().resources;
        leaveUnset(out->reserved20);
    });
}

// Writes only the first output; the other three stay as the caller had them.
void tq_shmGetResourceCount(uint32_t* used, uint32_t*, uint32_t*, uint32_t*)
{
    run(__func__, [&] { *used = optimizer().resources.itlUsed; });
}

void tqLibStatus2CompleteErrMsgConversion(int status, int size, char* text)
{
    if (status == TQ_RESERVATION_FIXED)
        snprintf(text, size, "The reservation of flow resources cannot be changed");
    else
        tqLibStatus2ErrStrConversion(status, size, text);
}
