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

namespace tarix {

// Opens a transaction, or continues the open one if it belongs to this process and REST session. Async requests have a
// session each, so those of the same user and role count as one. 0, or -20 when another transaction is open.
[[nodiscard]] int joinTransaction(int session = 0);

} // namespace tarix
