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
[[nodiscard]] int cfgTransShow(int32_t* owner, int32_t* abortable); // owner 0: none is open

} // extern "C"
