#include "tarix/standin/model.h"

#include <algorithm>

#include "tarix/standin/control.h"
#include "tarix/standin/events.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/used_memory.h"

SwitchInstance* tarix_fcsw_instances[switchRecordLimit];
ChassisRecords* chassis_mmap_info;

namespace tarix {

namespace {

constexpr int peerHandles = 0x100; // the handle of a logical switch for questions to the other end of a link

GePortRecord emptyGePort()
{
    GePortRecord port{};
    markUnread(port.reserved0, port.reserved52, port.reserved57, port.reserved266, port.reserved272);
    return port;
}

OpticRecord emptyOptic()
{
    OpticRecord optic{};
    markUnread(optic.reserved0, optic.reserved10, optic.reserved36);
    for (auto& wraps : optic.wraps)
        markUnread(wraps.reserved1);
    for (auto& powerOn : optic.powerOn)
        markUnread(powerOn.reserved2);
    return optic;
}

void changeOwner(int port, bool gePort, int to)
{
    const auto entryIn = [&](LogicalSwitch& one) -> uint8_t& {
        return gePort ? one.ports.ge[port] : one.ports.fc[port];
    };
    int from = -1;
    uint8_t entry = PortMap::MEMBER;
    for (auto& [number, owner] : model().switches)
        if (entryIn(owner) & PortMap::MEMBER) {
            from = number;
            entry = std::exchange(entryIn(owner), 0);
        }
    if (LogicalSwitch* owner = findSwitch(to))
        entryIn(*owner) = entry;
    if (from != to)
        announce(PortMoved{port, gePort, from, to});
}

} // namespace

SwitchRecord SharedRecords::emptySwitch()
{
    SwitchRecord record{};
    markUnread(record.fabric.reserved0, record.fabric.reserved12, record.fabric.reserved20, record.interop.reserved4,
               record.reserved136, record.reserved168, record.reserved192, record.reserved204);
    return record;
}

PortRecord SharedRecords::emptyPort()
{
    PortRecord port{};
    markUnread(port.reserved0, port.reserved61, port.reserved248, port.reserved292, port.reserved515, port.reserved518,
               port.reserved522, port.reserved564, port.reserved576, port.reserved594, port.reserved892,
               port.reserved1488, port.reserved1496, port.reserved1512, port.reserved1544);
    port.dportState = usedMemory<uint32_t>() & ~PortRecord::DPORT;
    PeerRecord& peer = port.peer;
    markUnread(peer.reserved4, peer.reserved60, peer.reserved90, peer.reserved98, peer.reserved106, peer.reserved190);
    PortCounters& counters = port.counters;
    markUnread(counters.reserved64, counters.reserved200, counters.reserved440, counters.reserved472,
               counters.reserved496, counters.reserved520);
    return port;
}

SharedRecords::SharedRecords()
{
    std::ranges::fill(switches, emptySwitch());
    std::ranges::fill(ports, emptyPort());
    std::ranges::fill(gePorts, emptyGePort());
    markUnread(reserved2849344);
    std::fill_n(optics[0], portsOfChip, emptyOptic());
    for (auto& chip : opticsOfFurtherChips)
        std::ranges::fill(chip, emptyOptic());
}

LogicalSwitch* findSwitch(int number)
{
    const auto found = model().switches.find(number);
    return found == model().switches.end() ? nullptr : &found->second;
}

LogicalSwitch* findSwitch(SwitchHandle handle)
{
    return findSwitch(static_cast<int>(handle));
}

LogicalSwitch* currentSwitch()
{
    return findSwitch(environment().logicalSwitch);
}

LogicalSwitch& createSwitch(int number, int fabricId)
{
    LogicalSwitch& created = model().switches[number];
    created.number = number;
    created.fabricId = fabricId;
    created.wwn = switchWwn(thisSwitch + number);
    created.instance = {SwitchHandle(number), peerHandles + number, &model().records, {}, &created.ports};
    markUnread(created.instance.reserved12, created.ports.reserved0, created.ports.reserved1808);
    tarix_fcsw_instances[number] = &created.instance;

    SwitchRecord& record = model().records.switches[number];
    record = SharedRecords::emptySwitch();
    record.fabric.hbaTimeout = 2000;
    record.domain = record.principalDomain = 1;
    record.domainLimit = 240;
    record.fabricState = 5;
    record.userPorts = record.portRecords = model().ports.empty() ? 0 : model().ports.rbegin()->first + 1;
    record.gePorts = model().gePorts.empty() ? 0 : model().gePorts.rbegin()->first + 1;
    announce(SwitchCreated{created});
    return created;
}

void deleteSwitch(int number)
{
    if (LogicalSwitch* deleted = findSwitch(number))
        announce(SwitchDeleted{*deleted});
    tarix_fcsw_instances[number] = nullptr;
    model().records.switches[number] = SharedRecords::emptySwitch();
    model().switches.erase(number);
}

void movePort(int port, int logicalSwitch)
{
    changeOwner(port, false, logicalSwitch);
}

void moveGePort(int port, int logicalSwitch)
{
    changeOwner(port, true, logicalSwitch);
}

int ownerOf(int port)
{
    for (const auto& [number, owner] : model().switches)
        if (owner.ports.fc[port] & PortMap::MEMBER)
            return number;
    return 0;
}

// Gives a switch that is not in its fabric the configured domain id, and its ports the addresses that follow from it.
static void takeConfiguredDomain(const LogicalSwitch& logicalSwitch)
{
    const auto configured = logicalSwitch.config.find("fabric.domain");
    if (configured == logicalSwitch.config.end())
        return;
    const int domain = std::get<int32_t>(configured->second);
    SwitchRecord& record = model().records.switches[logicalSwitch.number];
    if (record.principalDomain == record.domain)
        record.principalDomain = domain;
    record.domain = domain;
    for (const auto& [port, unused] : model().ports) {
        auto& address = model().records.ports[port].address;
        if (address != 0 && ownerOf(port) == logicalSwitch.number)
            address = domain << 16 | (address & 0xffff);
    }
}

void setSwitchEnabled(LogicalSwitch& logicalSwitch, bool enabled)
{
    if (std::exchange(logicalSwitch.enabled, enabled) == enabled)
        return;
    if (enabled)
        takeConfiguredDomain(logicalSwitch);
    announce(SwitchStateChanged{logicalSwitch});
}

void commitConfiguration(int logicalSwitch)
{
    LogicalSwitch* committed = findSwitch(logicalSwitch);
    if (!committed)
        return;
    const auto before = std::exchange(committed->committedConfig, committed->config);
    const auto domain = committed->config.find("fabric.domain");
    const bool isNewDomain = domain != committed->config.end() && std::ranges::count(before, *domain) == 0;
    if (!committed->enabled && isNewDomain)
        takeConfiguredDomain(*committed);
    note(Event::Committed, "switch " + std::to_string(logicalSwitch));
    announce(ConfigurationCommitted{*committed});
}

} // namespace tarix
