// New records of async requests and transactions, and how they describe their caller.
#pragma once

#include <string>

#include <mox/async.h>

namespace mox {

// Beside the reply of a transaction's step lies its record: the sender's rights decide who may read the reply.
inline std::string stepRecordName(int32_t id, int32_t sequence)
{
    return std::to_string(id) + '.' + std::to_string(sequence) + ".record";
}

// A record that asks about a request; everything else is zero.
MOX_AsyncRecord recordOf(MOX_RequestType, int32_t id);

// Who sends the request, from where, with which rights, and where it runs. Without a caller's record
// the rights are those of the document.
void describeCaller(MOX_AsyncRecord&, const MOX_Session&, const uint8_t* targetWwn, const MOX_AuthInfo* caller);

// Only what the daemon needs to tell whose requests he may reach: the thread's user, role and logical switch.
void describeAsker(MOX_AsyncRecord&);

// Copies the calling thread's environment.
void mox_copyGeps(MOX_Environment&);

} // namespace mox
