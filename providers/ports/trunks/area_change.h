// Changes of trunk areas, which two classes make.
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

// The platform's refusal or warning becomes an error of the operation.
void changeTrunkArea(const ObjectRequest&, const AreaChange&);

// An action may go on as it likes.
std::optional<TrunkAreaAction> areaAction(std::string_view text);

// "8,9,10"; empty pieces do not count. Nothing for more than eight, or when a piece is no number.
std::optional<std::vector<int32_t>> getPortList(std::string_view text);

} // namespace mox
