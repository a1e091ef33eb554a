// The monitoring settings of the presets, and observations of their devices.
#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/events.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/monitoring/calls.h"
#include "tarix/standin/monitoring/observations.h"
#include "tarix/standin/monitoring/store.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"

namespace tarix {
namespace {

using namespace md;
using Devices = std::vector<Device>;

// Fills each logical switch that has devices on at least two ports with monitoring settings,
// dashboard findings and flows when a preset is applied. The first two devices have fixed roles:
// the first is the noisy port and the target of all flows, the second is the slow one, so the
// dashboard and the flows tell one story. The fill runs in the late stage because it picks devices
// and ports that must exist by then. Separately, a listener removes a moved port from the stores
// of the switches that do not own it.
constexpr time_t minute = 60;
constexpr time_t day = 86'400;

// Needs at least two devices, which the preset share below checks. It writes straight to the store
// without the checks of the policy calls, so the names used here have to agree with each other.
void configure(const LogicalSwitch& owner, const Devices& devices)
{
    auto& settings = owner.part<MonitoringSettings>();
    settings.actions = "RASLOG,SNMP,EMAIL";
    settings.recipients = "storage@example.com";
    if (owner.number == 0) {
        settings.relayHost = "192.0.2.25";
        settings.domain = "example.com";
    }

    auto& store = owner.part<MonitoringStore>();
    store.groups["critical_ports"].members = {std::to_string(devices[0].port), std::to_string(devices[1].port)};
    // The second argument has to match the key of the group made above, and the first one the name
    // used in the policy below.
    store.rules["critical_crc"] = monitoringRule("critical_crc", "critical_ports", "CRC", "MIN", "2", "RASLOG,EMAIL");
    store.policies["site_policy"].rules = {"critical_crc", "defALL_PORTSCRC_10", "defALL_F_PORTSUTIL_90"};
    store.activePolicy = "site_policy";
    store.paused[MD_SFPS] = {std::to_string(devices[1].port)};
}

// The port has to be in the model, since at() throws for one that is not. The count of one object
// matches the single entry filled in.
FiredRule fired(const char* name, const char* condition, int port, MdValue value)
{
    auto rule = usedMemory<FiredRule>();
    rule.lastFired = time(nullptr) - 3 * minute;
    rule.repetitions = 2;
    rule.objectCount = 1;
    put(rule.name, name);
    put(rule.condition, condition);
    rule.objects[0].key = keyOfPort(port);
    rule.objects[0].value = value;
    put(rule.objects[0].name, "F-Port " + interfaceOf(model().ports.at(port)));
    return rule;
}

// Returns samples for ten minutes, with one minute of each kind of congestion.
PortCongestion congestionOf(int port)
{
    const MemberKey key = keyOfPort(port);
    const time_t now = time(nullptr);
    auto record = usedMemory<PortCongestion>();
    record.inUse = true;
    record.slot = uint8_t(key.slot);
    record.portInSlot = uint16_t(key.portInSlot);
    record.userPort = uint16_t(port);
    record.newest = now;
    record.started = now - 10 * minute;
    record.creditStallNext = record.oversubscriptionNext = 10;
    // Clears both rings before the two samples below are set; the other way round, those would be
    // lost.
    for (auto* samples : {&record.creditStall, &record.oversubscription})
        std::ranges::fill(*samples, CongestionSample{});
    record.creditStall[7].counts = 0x01200003;
    record.oversubscription[4].counts = 5;
    return record;
}

void fillDashboard(const LogicalSwitch& owner, const Devices& devices)
{
    // The categories under which the two fired rules are filed.
    constexpr int portHealth = 0, traffic = 7;
    const int noisy = devices[0].port;
    const Device& slow = devices[1];

    auto& dashboard = owner.part<Dashboard>();
    dashboard.started = time(nullptr) - 3 * day;
    dashboard.firedRules = {
        {portHealth, fired("critical_crc", "critical_ports(CRC/MIN>2)", noisy, valueOf(7, " CRCs"))},
        {traffic, fired("defALL_F_PORTSUTIL_90", "ALL_F_PORTS(UTIL/HOUR>90)", slow.port, valueOf(94, " %"))},
    };
    dashboard.flowsOfPid[slow.portId] = 34;
    dashboard.congestion = {congestionOf(slow.port)};
    dashboard.quarantinedPorts = {slow.port};
    // The noisy port gets 7, 8 and 9 errors for past 0, 1 and 2, while the slow port stays at 0
    // errors and 94 percent use. The two kinds of trouble thus stay on separate ports.
    for (int past = 0; past < 3; past++) {
        dashboard.history.push_back({past, HISTORY_CRC, {keyOfPort(noisy), valueOf(7 + past)}});
        dashboard.history.push_back({past, HISTORY_CRC, {keyOfPort(slow.port), valueOf(0)}});
        dashboard.history.push_back({past, HISTORY_UTILIZATION, {keyOfPort(slow.port), valueOf(94, " %")}});
    }
    if (model().chassis.slotBased)
        dashboard.history.push_back({0, BACK_END_ITW, {{MD_BACK_END_PORTS, 0, 1, 40}, valueOf(3)}});
    // The test for an empty map also protects the use of begin() below. Only logical switch 0 gets
    // this entry.
    if (owner.number == 0 && !model().gePorts.empty())
        dashboard.history.push_back(
            {0, HISTORY_GE_CRC, {{MD_GE_PORTS, 0, uint32_t(model().gePorts.begin()->second.slot), 0}, valueOf(2)}});
}

// Adds a flow from each further device to the first one. Later devices have less traffic.
void addFlows(const LogicalSwitch& owner, const Devices& devices)
{
    constexpr uint32_t fields = FLOW_SOURCE_DEVICE | FLOW_DESTINATION_DEVICE | FLOW_SOURCE_PORT | FLOW_BOTH_DIRECTIONS;
    const Device& target = devices[0];
    auto& flows = owner.part<Flows>();
    std::vector<StatisticsEntry> counted;
    // Starts at 1 because device 0 is the target, so n devices give n - 1 flows.
    for (uint32_t rank = 1; rank < devices.size(); rank++) {
        const Device& host = devices[rank];
        // The ranks 1, 2 and 3 get loads of 6000, 3000 and 2000. The top lists below depend on
        // this falling order.
        const uint32_t load = 6000 / rank;
        const FrameCounters frames{load * 512'000ull, load * 1000ull, load, 2048, load * 2048ull};
        // The values come in pairs whose second is twice the first: at rank 2, 3000 and 6000, then
        // 300 and 600. They are given by position, so they must follow the order of the fields.
        const ScsiCounters scsi{load * 8192ull, load * 16'384ull, load,       load * 2,
                                load / 10,      load / 5,         load * 512, load * 1024};
        auto& entry = counted.emplace_back(usedMemory<StatisticsEntry>());
        entry.ends = {.sourceDevice = int32_t(host.portId),
                      .destinationDevice = int32_t(target.portId),
                      .sourcePort = host.port,
                      .destinationPort = target.port};
        entry.kind = StatisticsEntry::SCSI;
        entry.fieldMask = fields;
        // The zeros are written out because the entry does not start from cleared memory.
        entry.auxMask = entry.wildcardMask = 0;
        entry.sourceDomain = entry.destinationDomain = 0;
        entry.transmit = entry.receive = frames;
        entry.scsi[0] = scsi;
        entry.scsi[1] = {};

        const WatchedFlow watched{0, host.portId, target.portId};
        // Each flow is listed at both ends. With four devices, the target's port has three flows
        // and each host's port has one.
        flows.byPort[host.port].push_back(watched);
        flows.byPort[target.port].push_back(watched);
        // Loads fall with the rank, so slot rank - 1 is already in sorted order. The check keeps
        // flows beyond the length of a list from being written past its end.
        for (auto& ranking : flows.top.byMetric)
            if (rank <= std::size(ranking))
                ranking[rank - 1] = {watched, load};
    }

    // The count has to equal the number of entries stored beside the section: all flows for the
    // first named flow below, 1 for the second.
    const auto section = [](size_t count, uint32_t ioKind) {
        auto made = usedMemory<StatisticsSection>();
        made.count = uint32_t(count);
        made.ioKind = ioKind;
        made.flags = StatisticsSection::FRAMES | StatisticsSection::SCSI_WITH_FRAMES;
        made.stamp = {time(nullptr), 0};
        return made;
    };
    auto generator = usedMemory<GeneratorSection>();
    generator.count = 1;
    generator.option = 0;
    generator.completeRuns = 12;
    generator.percentCompleteRuns = 40;
    auto generated = usedMemory<GeneratorEntry>();
    // At least two devices mean that there is at least one flow, so the first entry exists.
    generated.ends = counted[0].ends;
    generated.received = generated.transmitted = 120'000;
    generated.csCtl = 0;
    generated.oxId = 0x1234;
    auto mirror = usedMemory<MirrorSection>();
    mirror.frames = 256;
    // The two directions add up to the 256 frames above.
    mirror.transmitted = mirror.received = 128;
    // countedFlows in the optimizer looks for exactly this name. Its entries set the flow count of
    // the first performance group: three flows there give 250 * 7 * 3 = 5250 read operations.
    flows.named["sys_mon_all_fports"] = {
        .fields = fields, .statistics = section(counted.size(), 0), .counted = counted};
    flows.named["host_to_array"] = {
        .fields = fields,
        .generator = generator,
        .generated = {generated},
        .mirror = mirror,
        .statistics = section(1, StatisticsSection::SCSI_IO),
        .counted = {counted[0]},
    };
}

const PresetShare share(Stage::Late, [](Preset) {
    for (const auto& [number, owner] : model().switches) {
        Devices local; // the first device of each port
        // Devices on ports that the model lacks are skipped, as fired looks the port up. Of
        // several devices behind one port only the first counts, so the noisy and the slow device
        // are on different ports.
        for (const Device& device : owner.part<Fabric>().devices)
            if (model().ports.contains(device.port) && std::ranges::count(local, device.port, &Device::port) == 0)
                local.push_back(device);
        // The functions below use the first two devices without a check. A switch with fewer gets
        // none of these settings.
        if (local.size() < 2)
            continue;
        configure(owner, local);
        fillDashboard(owner, local);
        addFlows(owner, local);
    }
});

// Takes a port that leaves a logical switch out of the groups, the paused members and the quarantine there.
const Listener<PortMoved> forgetPort([](const PortMoved& moved) {
    const Names port{std::to_string(moved.port)};
    for (const auto& [number, owner] : model().switches) {
        // Cleans all switches except the present owner, so the previous owner need not be known.
        // Erasing a port that is not there does nothing.
        if (number == ownerOf(moved.port))
            continue;
        owner.part<Dashboard>().quarantinedPorts.erase(moved.port);
        auto& store = owner.part<MonitoringStore>();
        for (const int type : {MD_PORTS, MD_SFPS})
            removeAll(store.paused[type], port);
        // Only these two types of group list ports by number; in others the same text could mean
        // something else. The added and removed lists are cleaned along with the members, so that
        // no trace of the port stays in the group.
        for (auto& [name, group] : store.groups)
            if (group.type == MD_PORTS || group.type == MD_SFPS)
                for (Names* list : {&group.members, &group.added, &group.removed})
                    removeAll(*list, port);
    }
});

const ClassRights rights({"Zorvant_PELKConfig", "Zorvant_QMTRule", "Zorvant_QMTPolicy", "Zorvant_QMTGroup",
                          "Zorvant_FPIPolicy", "Zorvant_pauseContinue", "Zorvant_profile",
                          "Zorvant_DashboardInfoParams", "Zorvant_SlowDrainDevice"},
                         Context::LogicalSwitch, {{"switchadmin", Access::Modify}, {"operator", Access::Observe}});

} // namespace
} // namespace tarix
