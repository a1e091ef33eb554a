/*
 * Looks up, creates and deletes logical switches, moves ports between them and commits their
 * settings. A switch has an entry in the model's map, a row in its records and a pointer in
 * tarix_fcsw_instances, and creation and deletion change all three together.
 */
#include "tarix/model.h"

#include <algorithm>

#include "tarix/control.h"

SwitchInstance* tarix_fcsw_instances[logicalSwitchLimit];
ChassisRecords* chassis_mmap_info;

namespace tarix {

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
    // The table keeps an address inside the map's entry, so the entry must stay in place until
    // deleteSwitch.
    tarix_fcsw_instances[number] = &created.instance;

    SwitchRecord& record = model().records.switches[number];
    record = {};
    record.fabric.hbaTimeout = 2000;
    record.domain = record.principalDomain = 1;
    record.domainLimit = 240;
    record.fabricState = 5;
    // One above the highest index, not the number of ports: ports 0, 1 and 8 give 9.
    record.userPorts = record.portRecords = model().ports.empty() ? 0 : model().ports.rbegin()->first + 1;
    record.gePorts = model().gePorts.empty() ? 0 : model().gePorts.rbegin()->first + 1;
    return created;
}

void deleteSwitch(int number)
{
    // Cleared first, as erasing the entry destroys the instance it points to.
    tarix_fcsw_instances[number] = nullptr;
    model().records.switches[number] = {};
    model().switches.erase(number);
}

void movePort(int port, int logicalSwitch)
{
    // Visiting every switch takes the port from its former owner; an unknown number leaves it
    // without one.
    for (auto& [number, owner] : model().switches)
        owner.ports.fc[port] = number == logicalSwitch ? PortMap::MEMBER : 0;
}

void moveGePort(int port, int logicalSwitch)
{
    for (auto& [number, owner] : model().switches)
        owner.ports.ge[port] = number == logicalSwitch ? PortMap::MEMBER : 0;
}

void commitConfiguration(int logicalSwitch)
{
    LogicalSwitch* committed = findSwitch(logicalSwitch);
    if (!committed)
        return;
    const auto before = std::exchange(committed->committedConfig, committed->config);
    const auto valueIn = [](const auto& config) {
        const auto domain = config.find("fabric.domain");
        // With no domain in either configuration, -1 equals -1 and the record keeps its present
        // domain.
        return domain == config.end() ? -1 : std::get<int32_t>(domain->second);
    };
    const int domain = valueIn(committed->config);
    if (!committed->enabled && domain != valueIn(before))
        model().records.switches[logicalSwitch].domain = domain;
    note(Event::Committed, "switch " + std::to_string(logicalSwitch));
}

} // namespace tarix
