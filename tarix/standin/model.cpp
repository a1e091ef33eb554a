#include "tarix/standin/model.h"

#include <algorithm>

#include "tarix/standin/control.h"
#include "tarix/standin/events.h"

SwitchInstance* tarix_fcsw_instances[logicalSwitchLimit];
ChassisRecords* chassis_mmap_info;

namespace tarix {

namespace {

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
    created.instance = {SwitchHandle(number), &model().records, &created.ports};
    tarix_fcsw_instances[number] = &created.instance;

    SwitchRecord& record = model().records.switches[number];
    record = {};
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
    model().records.switches[number] = {};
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
