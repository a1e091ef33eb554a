// Switches units on and off. A blade without power has no ports; those of a disabled blade are offline.
#include "tarix/slots.h"
#include "tarix/standin/call.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/ports/settings.h"

using namespace tarix;

namespace {

// Part of a port. Its state before its blade was switched off, which it gets back later.
struct PortAtRest {
    bool resting = false;
    int owner = 0;
    uint8_t membership = 0;
    uint32_t flags = 0;
    uint8_t state = 0;
};

void wake(int number, PortAtRest& rest)
{
    if (!std::exchange(rest.resting, false))
        return;
    model().records.ports[number].flags = rest.flags;
    model().records.ports[number].state = rest.state;
    const bool hasOwner = findSwitch(ownerOf(number))->ports.fc[number] & PortMap::MEMBER;
    if (!hasOwner)
        findSwitch(findSwitch(rest.owner) ? rest.owner : 0)->ports.fc[number] = rest.membership;
}

void putToRest(int number, PortAtRest& rest, bool withoutPower)
{
    PortRecord& record = model().records.ports[number];
    const int owner = ownerOf(number);
    uint8_t& membership = findSwitch(owner)->ports.fc[number];
    rest = {true, owner, membership, record.flags, record.state};
    record.state = PortRecord::OFFLINE;
    record.flags = PortRecord::DISABLED | (withoutPower ? 0u : uint32_t(PortRecord::VALID));
    if (withoutPower)
        membership = 0;
}

void followBlade(int slot, int state)
{
    for (const auto& [number, port] : model().ports) {
        if (port.slot != slot)
            continue;
        wake(number, port.part<PortAtRest>());
        if (state != EM_ON)
            putToRest(number, port.part<PortAtRest>(), state == EM_INSERTED);
        if (model().records.ports[number].peer.flags != 0)
            updateLink(number); // its logical switch may have been disabled in the meantime
    }
    for (const auto& [number, port] : model().gePorts) {
        if (port.slot != slot)
            continue;
        model().records.gePorts[number].flags = state == EM_INSERTED ? 0u : uint32_t(GePortRecord::VALID);
        updateGeLink(number);
    }
}

enum class Needs { Presence, Power, OtherState };

int change(const char* function, std::pair<int, int> place, int state, Needs needs)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    const auto found = model().part<Inventory>().units.find(place);
    if (found == model().part<Inventory>().units.end())
        return EM_NO_SUCH_UNIT;
    EmInventory& unit = found->second;
    if (unit.state == EM_VACANT || (needs == Needs::Power && unit.state == EM_INSERTED))
        return needs == Needs::OtherState ? int{SLOT_VACANT} : int{EM_NOT_PRESENT};
    const bool isProcessor = unit.type == EM_CP_BLADE || unit.type == EM_CP_BLADE_2;
    if (isProcessor && state != EM_ON) // without it, the switch could not be managed
        return SLOT_NOT_SUPPORTED;
    if (needs == Needs::OtherState && unit.state == state)
        return SLOT_ALREADY_SO;
    if (std::exchange(unit.state, state) != state && place.first == EM_CLASS_BLADE)
        followBlade(place.second, state);
    note(Event::Logged, std::string(function) + ' ' + std::to_string(place.second) + (state == EM_ON ? " on" : " off"));
    return 0;
}

} // namespace

bool tarix::isBladeOn(int slot)
{
    const auto& units = model().part<Inventory>().units;
    const auto blade = units.find({EM_CLASS_BLADE, slot});
    return blade != units.end() && blade->second.state == EM_ON;
}

int em_obj_power_control(int handle, int on)
{
    return change(__func__, placeOf(handle), on ? EM_ON : EM_INSERTED, Needs::Presence);
}

int em_SlotPowerOn(int, int slot)
{
    return change(__func__, {EM_CLASS_BLADE, slot}, EM_ON, Needs::OtherState);
}

int em_SlotPowerOff(int, int slot)
{
    return change(__func__, {EM_CLASS_BLADE, slot}, EM_INSERTED, Needs::OtherState);
}

int em_SlotOn(int, int slot)
{
    return change(__func__, {EM_CLASS_BLADE, slot}, EM_ON, Needs::Power);
}

int em_SlotOff(int, int slot)
{
    return change(__func__, {EM_CLASS_BLADE, slot}, EM_DISABLED, Needs::Power);
}
