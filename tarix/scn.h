// State-change notifications: what the switch OS tells the processes that asked for it.
#pragma once

#include <cstdint>

struct StateChange {
    int32_t changeClass; // of which service
    uint32_t type;       // one bit
    int32_t slot;        // of a blade
    uint16_t reason;
};
