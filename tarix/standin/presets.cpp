/*
 * Builds the model of a chosen preset, and derives the names and addresses in it from numbers.
 * buildPreset() finds the preset's row in the table and runs its builder, which sets up the
 * chassis, adds ports and then switches, and only then moves the ports into them. After that it
 * runs the shares that PresetShare objects have registered, ordered by stage. These objects are
 * static, so the list is filled before a preset is built.
 */
#include "tarix/standin/presets.h"

#include <algorithm>

#include "tarix/standin/ports/settings.h"
#include "tarix/standin/registry.h"

namespace tarix {

// Only the low 24 bits of the number are used. For 0x10, 0 and 0x000100 the result is
// 10:00:02:0a:0b:00:01:00.
Wwn wwnOf(uint8_t first, uint8_t second, uint32_t number)
{
    constexpr uint8_t maker[3] = {0x02, 0x0a, 0x0b}; // locally administered
    return {first, second, maker[0], maker[1], maker[2], uint8_t(number >> 16), uint8_t(number >> 8), uint8_t(number)};
}

Wwn switchWwn(uint32_t number)
{
    return wwnOf(0x10, 0, number);
}

// Bits above the low eight of the port number go into the first byte: port 300 is 0x12c, so its
// name starts with 21:2c.
Wwn portWwn(int port, uint32_t switchNumber)
{
    return wwnOf(0x20 | port >> 8, port, switchNumber);
}

// Fills both the model's port and its record, which have to exist side by side. The speed is
// copied from the chassis now, so a later change there does not reach the port.
void addPort(int port, int slot, int portInSlot)
{
    model().ports[port] = {
        .wwn = portWwn(port, thisSwitch),
        .name = (slot ? "slot" + std::to_string(slot) + " port" : "port") + std::to_string(portInSlot),
        .slot = slot,
        .portInSlot = portInSlot,
        .configuration = usualConfiguration,
        .capabilities = usualCapabilities,
        .speed = model().chassis.speed,
    };
    PortRecord& record = model().records.ports[port];
    record.flags = PortRecord::VALID;
    record.kind = PortRecord::U_PORT;
    record.state = PortRecord::OFFLINE;
    // The area is a single byte, so port 300 has area 44.
    record.area = port & 0xff;
    record.leDomain = -1;
}

LogicalSwitch& addSwitch(int number, int fabricId, int domain, const std::string& name)
{
    LogicalSwitch& created = createSwitch(number, fabricId);
    created.name = name;
    created.config["http.port"] = 80;
    created.config["switch.interopMode"] = 0;
    created.config["switch.login.perPortMax"] = 126;
    // Copied after the settings above, so that a new switch has no uncommitted changes.
    created.committedConfig = created.config;
    SwitchRecord& record = model().records.switches[number];
    record.domain = record.principalDomain = domain;
    return created;
}

namespace {

void buildFixedPort()
{
    Chassis& chassis = model().chassis;
    chassis.wwn = switchWwn(thisSwitch);
    chassis.model = 170;
    chassis.boardModel = 170;
    chassis.slots = 1;

    for (int port = 0; port < 64; port++)
        addPort(port, 0, port);
    addSwitch(0, 128, 1, "core1");
    // Moving comes last, since both the ports and switch 0 have to exist.
    for (int port = 0; port < 64; port++)
        movePort(port, 0);
}

// The same hardware as the fixed-port switch; only the switch name differs at this point.
void buildGateway()
{
    buildFixedPort();
    findSwitch(0)->name = "gateway1";
}

void buildChassis()
{
    Chassis& chassis = model().chassis;
    chassis.wwn = switchWwn(thisSwitch);
    chassis.wwnOffset = 0x80;
    chassis.model = 179;
    chassis.boardModel = 179;
    chassis.slotBased = true;
    chassis.virtualFabrics = true;
    chassis.slots = 12;

    const std::pair<int, int> blades[] = {{1, 32}, {2, 32}, {3, 16}}; // slot, FC ports
    // Each slot reserves 48 numbers, even if its blade has fewer ports: slot 1 has 0 to 31, slot 2
    // starts at 48 and slot 3 at 96.
    for (const auto& [slot, ports] : blades)
        for (int port = 0; port < ports; port++)
            addPort((slot - 1) * portsPerSlot + port, slot, port);
    for (int port = 0; port < 18; port++) {
        model().gePorts[port] = {.slot = 3, .portInSlot = port};
        model().records.gePorts[port].flags = GePortRecord::VALID;
    }

    addSwitch(0, 128, 1, "dir1");
    addSwitch(1, 10, 11, "production").usesBaseSwitch = true;
    addSwitch(2, 20, 21, "mainframe").ficon = true;
    addSwitch(3, 40, 41, "base").base = true;
    for (const auto& [port, made] : model().ports) {
        const bool upperHalf = made.portInSlot >= 16;
        // The bool counts as 0 or 1. Slot 1 is split between switches 0 and 1, slot 2 between 2
        // and 3, and slot 3 goes to 0: port 1/28 is in switch 1, and 2/16 in switch 3.
        movePort(port, made.slot == 1 ? upperHalf : made.slot == 2 ? 2 + upperHalf : 0);
    }
    for (const auto& [port, made] : model().gePorts)
        moveGePort(port, 0);
}

struct Row {
    Preset preset;
    const char* name;
    void (*build)(); // makes what has to exist before the families add their shares
};

constexpr Row table[] = {
    {Preset::FixedPort, "fixed-port", buildFixedPort},
    {Preset::Chassis, "chassis", buildChassis},
    {Preset::Gateway, "gateway", buildGateway},
};

// The result of the search is used without a check, so each Preset value needs a row in the table.
const Row& rowOf(Preset preset)
{
    return *std::ranges::find(table, preset, &Row::preset);
}

struct Share {
    Stage stage;
    void (*build)(Preset);
};

} // namespace

std::vector<Preset> allPresets()
{
    std::vector<Preset> presets;
    for (const Row& row : table)
        presets.push_back(row.preset);
    return presets;
}

const char* presetName(Preset preset)
{
    return rowOf(preset).name;
}

std::optional<Preset> findPreset(std::string_view name)
{
    for (const Row& row : table)
        if (name == row.name)
            return row.preset;
    return {};
}

// Gives "fixed-port|chassis|gateway", in the order of the table.
std::string presetNames()
{
    std::string names;
    for (const Row& row : table)
        names.append(names.empty() ? "" : "|").append(row.name);
    return names;
}

// Inserting behind the entries of the same or an earlier stage keeps the list sorted, whatever
// order the static objects are constructed in.
PresetShare::PresetShare(Stage stage, void (*build)(Preset))
{
    auto& shares = registered<Share>();
    shares.insert(std::ranges::upper_bound(shares, stage, {}, &Share::stage), {stage, build});
}

// The builder must run first, because the shares look up ports and switches that it makes.
void buildPreset(Preset preset)
{
    rowOf(preset).build();
    for (const Share& share : registered<Share>())
        share.build(preset);
}

} // namespace tarix
