// The FC router.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "tarix/isw.h"

namespace tarix {

struct Router {
    uint16_t state = 2; // 1 enabled, 2 disabled, 3 being disabled
    uint16_t backboneFabricId = 128;
    std::map<int, ExPortConfig> exPorts; // by user port
    std::vector<IswRoute> routes;
    std::vector<LsanTag> lsanTags{{LSAN_ENFORCE_TAG, "backup"}, {LSAN_SPEED_TAG, "fast"}};
};

using RouterService = std::optional<Router>; // part of the model; empty where the hardware cannot route

} // namespace tarix
