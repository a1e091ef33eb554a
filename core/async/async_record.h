// New records of async requests and transactions, and how they describe their caller.
#pragma once

#include <mox/async.h>

namespace mox {

// The message that carries a record to the daemon. Its reply is a record, too, or the id that mox_getTxnIdFromPid asks
// for.
constexpr int32_t asyncRecordMessage = 13;

// Makes a record with the type and the id of a request. All other fields are zero.
MOX_AsyncRecord recordOf(MOX_RequestType, int32_t id);

// Notes in the record who sends the request, from where, with which rights, and where it runs. Without a caller, the
// rights are those that the document gives.
void describeCaller(MOX_AsyncRecord&, const MOX_Session&, const uint8_t* targetWwn, const MOX_AuthInfo* caller);

// Notes only the thread's user, role and logical switch. By these the daemon decides which requests the caller may
// reach.
void describeAsker(MOX_AsyncRecord&);

} // namespace mox
