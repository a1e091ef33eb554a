// The management agents of host bus adapters (HBAs), which answer requests for counters.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "tarix/ct.h"

namespace tarix {

// Part of the model.
struct HbaAgents {
    // Returns the header and payload of the reply.
    std::function<std::optional<std::string>(const CtUnit& request)> answer;
};

} // namespace tarix
