// Blades and the other units of the chassis.
#pragma once

#include <map>
#include <utility>

#include "tarix/em.h"

namespace tarix {

// Part of the model.
struct Inventory {
    std::map<std::pair<int, int>, EmInventory> units; // by class and number: {1, slot} the blades
};

void addBlade(int slot, int type, int bladeId, const char* name, int state = EM_ON);

} // namespace tarix
