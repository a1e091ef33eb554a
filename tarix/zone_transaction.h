// The transaction of zoning and of the Admin Domains.
#pragma once

#include <cstdint>

extern "C" {

// Only one transaction is open at a time. It belongs to the process that opened it. Negative on failure; -21: none is
// open, -22: it belongs to another process and must not be aborted.
[[nodiscard]] int cfgTransBegin(void);
[[nodiscard]] int cfgTransAbort(void); // the caller's own
[[nodiscard]] int cfgTransForceAbort(void);
[[nodiscard]] int cfgTransCommit(void);

struct ZoneTransaction {
    int32_t id; // 0: none is open
    int32_t isAbortable;
    uint8_t reserved8[248];
};
// The second argument is the place of `isAbortable` in the record.
[[nodiscard]] int cfgTransShow(ZoneTransaction*, int32_t* isAbortable);

} // extern "C"
