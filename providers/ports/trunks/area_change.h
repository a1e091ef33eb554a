// Changes to trunk areas, for the two classes that make them.
#pragma once

#include "platform/text/words.h"
#include "providers/ports/port_objects.h"
#include "tarix/trunk.h"

namespace mox {

constexpr int32_t noTrunkIndex = -1;

struct AreaChange {
    TrunkAreaAction action;
    int32_t index = noTrunkIndex;
    std::optional<std::vector<int32_t>> ports; // at most eight
};

// Makes the change. A refusal or warning of the platform becomes an error on the operation.
void changeTrunkArea(const ObjectRequest&, const AreaChange&);

// Reads an action. The text only has to begin with a known word.
std::optional<TrunkAreaAction> areaAction(std::string_view text);

// Reads ports such as "8,9,10", and ignores empty items. Returns nothing if an item is no number or there are more than
// eight.
std::optional<std::vector<int32_t>> getPortList(std::string_view text);

} // namespace mox
