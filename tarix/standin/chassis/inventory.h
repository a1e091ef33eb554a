// Blades and the other units of the chassis.
#pragma once

#include <map>
#include <utility>
#include <vector>

#include "tarix/em_units.h"

namespace tarix {

// Details of a unit that its inventory record does not have.
struct UnitDetails {
    EmChassisUnit record{};
    std::vector<EmSensor> sensors; // sensors of the same type are a group
    EmSupplyStatus::State supply = EmSupplyStatus::OK;
    float volts = 230;
};

// Part of the model.
struct Inventory {
    std::map<std::pair<int, int>, EmInventory> units; // by class and number; blades are {1, slot}
    std::map<std::pair<int, int>, UnitDetails> details;
    std::vector<EmHistoryEntry> history;
};

void addBlade(int slot, int type, int bladeId, const char* name, int state = EM_ON);
bool isBladeOn(int slot);

// The handle by which the monitor's functions identify a unit.
constexpr int handleOf(int objectClass, int unit)
{
    return objectClass << 8 | unit;
}
constexpr std::pair<int, int> placeOf(int handle)
{
    return {handle >> 8, handle & 0xff};
}

} // namespace tarix
