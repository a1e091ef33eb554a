// Request documents that belong to a configuration transaction.
#pragma once

#include <mox/async.h>

namespace mox {

// Adds a change to the transaction as its next step, which runs with the caller's rights, or answers a question about
// the transaction. The caller must have the right to either. mox_txnHandler (mox/async.h) does the same for callers
// whose rights the document gives.
MOX_Result handleTransactionRequest(MOX_Session*, const char* document, char** reply, int32_t* replyLength,
                                    const uint8_t* targetWwn, MOX_AuthInfo* caller, const MOX_RequestAttributes*);

} // namespace mox
