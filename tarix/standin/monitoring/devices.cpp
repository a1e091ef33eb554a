// Logins, quarantine, congestion signals and applications of devices, and the incidents of the fabric.
#include "tarix/standin/text.h"
#include "tarix/standin/monitoring/devices.h"

#include "platform/big_endian.h"
#include "tarix/md_devices.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/daemons.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/events.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/standin/monitoring/calls.h"
#include "tarix/standin/monitoring/observations.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"
#include "tarix/switch.h"

using namespace tarix;
using namespace tarix::md;

namespace {

enum LoginState { BALANCED = 1, IMBALANCED = 2 };
constexpr int ftcNoSuchPort = -2;

LoginState stateOf(const std::vector<WatchedDevices::Logins>& ports)
{
    const auto [fewest, most] = std::ranges::minmax(ports, {}, &WatchedDevices::Logins::count);
    return most.count - fewest.count > 1 ? IMBALANCED : BALANCED;
}

std::optional<FtcAgFportEntry> fPortEntry(int port)
{
    const PortRecord& record = model().records.ports[port];
    if (!isGateway() || !isGatewayFPort(port) || record.state != PortRecord::ONLINE)
        return {};
    const auto& [congestion, exchanged, capabilities] = model().ports.at(port).part<PortSignalling>();
    return FtcAgFportEntry{
        port,         currentNPort(port),  exchanged ? uint32_t(record.address) : 0, congestion, capabilities,
        capabilities, capabilities.signals};
}

std::optional<FtcAgNportEntry> nPortEntry(int port)
{
    const PortRecord& record = model().records.ports[port];
    if (!isGateway() || !isGatewayNPort(port) || record.state != PortRecord::ONLINE)
        return {};
    const bool notifies = model().ports.at(port).part<PortSignalling>().exchanged;
    return FtcAgNportEntry{port, uint32_t(record.address), notifies ? FtcAgNportEntry::NEIGHBOUR_NOTIFIES : 0u};
}

template <class Entry>
int allEntries(std::optional<Entry> (*entryOf)(int), Entry** out, int* count)
{
    std::vector<Entry> entries;
    for (const auto& [number, port] : model().ports)
        if (const auto entry = entryOf(number))
            entries.push_back(*entry);
    return *count = handOutAll(entries, out);
}

template <class Entry>
int oneEntry(std::optional<Entry> (*entryOf)(int), int port, Entry* out)
{
    if (!model().ports.contains(port))
        return ftcNoSuchPort;
    const auto entry = entryOf(port);
    *out = entry.value_or(Entry{});
    return entry.has_value();
}

std::string_view bytesOf(const AppEntityId& entity)
{
    return {reinterpret_cast<const char*>(entity.bytes), entity.length};
}

// Only applications of devices that are logged in are found.
std::vector<AppServerDevice> applicationsWhere(auto&& test)
{
    std::vector<AppServerDevice> found;
    for (const auto& application : here<WatchedDevices>().applications)
        if (test(application) && findDevice(application.portId))
            found.push_back(application);
    return found;
}

AppServerDevice application(uint32_t portId, uint32_t id, const std::string& entity)
{
    AppServerDevice made{portId, id, {uint8_t(entity.size())}};
    std::ranges::copy(entity, made.entity.bytes);
    put(made.entityName, "guest" + std::to_string(id));
    put(made.hostIdentifier, "hypervisor1");
    return made;
}

std::optional<std::string> incidentCounters(const IpcRequest&)
{
    const auto& seen = here<FabricIncidents>();
    mox::RecordWriter reply(1292);
    const auto time = [&](const FabricIncidents::Incident& incident) { reply.u32(incident.time).skip(4); };
    reply.u32(seen.forcedDomainChange.count);
    time(seen.forcedDomainChange);
    reply.u32(seen.ePortOffline.port).u32(seen.ePortOffline.count);
    time(seen.ePortOffline);
    reply.u32(seen.reconfiguration.count).u32(seen.reconfiguration.port);
    time(seen.reconfiguration);
    reply.u32(seen.latestSegmentationSlot).u32(seen.latestSegmentation.port);
    time(seen.latestSegmentation);
    for (const uint32_t count : seen.segmentations)
        reply.u32(count);
    reply.skip(8);
    for (size_t slot = 0; slot < seen.segmentations.size(); slot++)
        reply.text("reason " + std::to_string(slot), 32);
    return reply.str();
}

const DaemonAnswer incidents("FABRIC_IPC", 18, incidentCounters);

const Listener<SwitchStateChanged> countReconfiguration([](const SwitchStateChanged& changed) {
    auto& incident = changed.logicalSwitch.part<FabricIncidents>().reconfiguration;
    if (changed.logicalSwitch.enabled)
        incident = {incident.count + 1, 0, time(nullptr)};
});

const PresetShare share(Stage::Late, [](Preset preset) {
    constexpr time_t hour = 3600;
    constexpr int zoningConflict = 3;
    const LogicalSwitch& owner = *findSwitch(0);
    const auto& devices = owner.part<Fabric>().devices;
    if (devices.size() < 3)
        return;
    auto& watched = owner.part<WatchedDevices>();
    watched.logins[devices[0].nodeWwn] = {{int16_t(devices[0].port), 5}, {int16_t(devices[1].port), 1}};
    if (preset == Preset::Gateway) {
        model().ports.at(devices[1].port).part<PortSignalling>() = {FtcDeviceEntry::CREDIT_STALL, true};
        model().ports.at(currentNPort(devices[1].port)).part<PortSignalling>().exchanged = true;
        return;
    }
    watched.applications = {application(devices[1].portId, 1, "vm-ledger"),
                            application(devices[1].portId, 2, "vm-mail"),
                            application(devices[2].portId, 3, "vm-ledger")};
    auto& seen = owner.part<FabricIncidents>();
    seen.ePortOffline = {3, 9, time(nullptr) - hour};
    seen.reconfiguration = {2, 9, time(nullptr) - hour};
    seen.segmentations[zoningConflict] = 1;
    seen.latestSegmentationSlot = zoningConflict + 1;
    seen.latestSegmentation = {1, 9, time(nullptr) - 2 * hour};
});

const ClassRights rights({"Zorvant_DeviceLoginRebalance", "Zorvant_SddQuarantine"}, Context::LogicalSwitch,
                         {{"switchadmin", Access::Modify}, {"operator", Access::Observe}});

} // namespace

// ---- Logins

const StringMap mdRestDevLogin[] = {{BALANCED, "balanced"}, {IMBALANCED, "imbalanced"}, {0, nullptr}};

int devLoginShow(int32_t* count, int32_t* size, void** records)
{
    return answer(__func__, [&] {
        mox::RecordWriter all;
        for (const auto& [node, ports] : here<WatchedDevices>().logins) {
            all.wwn(node).u32(ports.size()).i32(stateOf(ports)).skip(2);
            for (const auto& logins : ports)
                all.i16(logins.count).i16(logins.port);
        }
        *count = here<WatchedDevices>().logins.size();
        *size = all.size();
        *records = memcpy(allocate<char>(all.size()), all.str().data(), all.size());
        return 0;
    });
}

int devLoginRebalance(const char* nodeWwn)
{
    return answer(__func__, [&]() -> int {
        Wwn node{};
        wwnscanf(nodeWwn, node.data());
        const auto found = here<WatchedDevices>().logins.find(node);
        if (found == here<WatchedDevices>().logins.end())
            return MD_NO_SUCH_DEVICE;
        auto& ports = found->second;
        int total = 0;
        for (auto& logins : ports)
            total += std::exchange(logins.count, 0);
        for (int login = 0; login < total; login++)
            ports[login % ports.size()].count++;
        return 0;
    });
}

void getSlotPortName_r(int port, char* text, int size)
{
    const Call call(__func__);
    snprintf(text, size, "%s", model().ports.contains(port) ? interfaceOf(model().ports.at(port)).c_str() : "");
}

// ---- Quarantine

int agGetAllAVQDevice(AgAVQDeviceRecord** out)
{
    return answer(__func__, [&] {
        std::vector<AgAVQDeviceRecord> records;
        for (const Device& device : here<Fabric>().devices) {
            if (!here<Dashboard>().quarantinedPorts.contains(device.port))
                continue;
            records.push_back({.portId = device.portId, .userPort = uint32_t(device.port)});
            std::ranges::copy(device.portWwn, records.back().portWwn);
        }
        return handOutAll(records, out);
    });
}

int zoneAliasShow(const AVQDeviceRecord* device, int, char** text)
{
    return answer(__func__, [&] {
        const std::string byWwn = wwnText(device->portWwn);
        const std::string byPort = std::to_string(device->portId >> 16) + ',' + std::to_string(device->userPort);
        std::string aliases;
        for (const auto& [name, object] : here<Zoning>().defined)
            if (object.type == "alias" && (has(object.members, byWwn) || has(object.members, byPort)))
                aliases += ' ' + name;
        if (aliases.empty())
            return -1;
        *text = strdup(("Aliases:" + aliases + " \n").c_str());
        return 0;
    });
}

// ---- Congestion signals

int ftcLibGetAgFportEntries(FtcAgFportEntry** out, int* count)
{
    return answer(__func__, [&] { return allEntries(fPortEntry, out, count); });
}

int ftcLibGetAgNportEntries(FtcAgNportEntry** out, int* count)
{
    return answer(__func__, [&] { return allEntries(nPortEntry, out, count); });
}

int ftcLibGetAgFportEntryByPortIndex(int port, FtcAgFportEntry* out, int*)
{
    return answer(__func__, [&] { return oneEntry(fPortEntry, port, out); });
}

int ftcLibGetAgNportEntryByPortIndex(int port, FtcAgNportEntry* out, int*)
{
    return answer(__func__, [&] { return oneEntry(nPortEntry, port, out); });
}

// ---- Applications

int appSrvrLibShmGetAppiaByFabric(AppServerDevice** out, int)
{
    return answer(__func__, [&] { return handOutAll(applicationsWhere([](const auto&) { return true; }), out); });
}

int appSrvrLibShmGetAppiaByPid(uint32_t portId, AppServerDevice** out, int)
{
    const auto matches = [&](const AppServerDevice& device) { return device.portId == portId; };
    return answer(__func__, [&] { return handOutAll(applicationsWhere(matches), out); });
}

int appSrvrGetAppIAByEnt_v2(const AppEntityId* entity, AppServerDevice** out, int32_t*)
{
    const auto matches = [&](const AppServerDevice& device) { return bytesOf(device.entity) == bytesOf(*entity); };
    return answer(__func__, [&] { return handOutAll(applicationsWhere(matches), out); });
}

int appSrvrLibShmGetAppiaByPidVmidPair(const AppServerPair* pair, AppServerDevice* out, int)
{
    return answer(__func__, [&] {
        const auto found = applicationsWhere([&](const AppServerDevice& device) {
            return device.portId == pair->portId && device.applicationId == pair->applicationId;
        });
        if (!found.empty())
            *out = found[0];
        return int(!found.empty());
    });
}

int appSrvrConvertEntityIDtoHexString(const AppEntityId* entity, char* text, int size)
{
    int length = 0;
    for (int i = 0; i < entity->length && length + 2 < size; i++)
        length += snprintf(text + length, size - length, "%02x", entity->bytes[i]);
    return length;
}

int appSrvrConvertEntityIDtoAsciiString(const AppEntityId* entity, char* text, int size)
{
    const std::string bytes(bytesOf(*entity));
    const bool isText = std::ranges::all_of(bytes, [](unsigned char c) { return isprint(c); });
    return isText ? snprintf(text, size, "%s", bytes.c_str()) : 0;
}
