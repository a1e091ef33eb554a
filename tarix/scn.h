// State-change notifications of the switch OS, for processes that have registered.
#pragma once

#include <cstdint>

struct StateChange {
    int32_t changeClass; // identifies the service
    uint32_t type;       // one bit
    int32_t slot;        // of a blade
    uint16_t reason;
};
