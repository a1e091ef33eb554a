// The transaction of zoning and of the Admin Domains.
#pragma once

#include <cstdint>

extern "C" {

// One at a time, known by the process that opened it. Negative on failure: -21 there is none, -22 it
// is another's and must not be aborted.
[[nodiscard]] int cfgTransBegin(void);
[[nodiscard]] int cfgTransAbort(void); // the caller's own
[[nodiscard]] int cfgTransForceAbort(void);
[[nodiscard]] int cfgTransCommit(void);
[[nodiscard]] int cfgTransShow(int32_t* owner, int32_t* abortable); // owner 0: none is open

} // extern "C"

namespace tarix {

// Opens a transaction for a change, if there is none that the process, or its REST client of that session,
// may go on with. 0, or -20 when another one is open.
[[nodiscard]] int joinTransaction(int session = 0);

} // namespace tarix
