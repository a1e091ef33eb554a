// Ports that carry Fibre Channel over IP.
#pragma once

#include <string>
#include <vector>

#include "tarix/esm.h"

namespace tarix {

// Part of the model.
struct Extension {
    std::vector<EsmPortConfig> ports;
    std::string error; // text of the last failure
};

} // namespace tarix
