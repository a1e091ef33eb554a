// Trace dumps of the slots.
#pragma once

#include <cstdint>

extern "C" {

struct TraceDumpStatus {
    uint32_t time; // of the last dump; 0: none
    int32_t uploadState;
};

void trace_mgmt_init(void);
int trace_dump_get_status(TraceDumpStatus* slots, int count);

} // extern "C"
