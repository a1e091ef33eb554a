// Request documents that belong to a configuration transaction.
#pragma once

#include <mox/async.h>

namespace mox {

// Schedules a change as the transaction's next step, to be run with the caller's rights, or answers
// a question about the transaction; either only if the caller may. mox_txnHandler (mox/async.h) does the same
// for callers whose rights stand in the document.
MOX_Result handleTransactionRequest(MOX_Session*, const char* document, char** reply, int32_t* replyLength,
                                    const uint8_t* targetWwn, MOX_AuthInfo* caller, const MOX_RequestAttributes*);

} // namespace mox
