// Runs decoded operations under the caller's rights, the right logical switch and the global lock.
// The function that does it, mox_ExecuteOpCode, is declared in mox/request.h.
#pragma once

#include <chrono>
#include <mutex>

#include <mox/async.h>

#include "platform/system/fair_lock.h"

namespace mox {

// The global lock, held around every provider call of a request: shared by reads, exclusive for changes. Handlers and
// providers never take it. Calls of MOX_* functions outside requests do without it, and so do requests for other
// switches: two switches that ask each other would both wait for ever.
extern FairLock& grw_lock;

// While an object of this class exists, other requests can run although this thread's call has not ended. Use it to
// wait for a command.
class OthersMayRun {
public:
    OthersMayRun();
    ~OthersMayRun();
    OthersMayRun(const OthersMayRun&) = delete;
    OthersMayRun& operator=(const OthersMayRun&) = delete;

private:
    const class CallLock* const released;
};

// Locks a mutex with which a class keeps its own requests apart, because their commands share something such as a file.
// The global lock is released while waiting. Never lock such a mutex directly with the global lock held, unless its
// holder never waits for the global lock.
std::unique_lock<std::mutex> takeTurn(std::mutex&);

// How long a command of the command-line interface may run for an async request. Tests shorten it.
extern std::chrono::milliseconds asyncCommandLimit;

// "Authorization Error", as an error of an object and as the result of a whole request.
extern const mox_obj_err_t authorizationError;
MOX_Result notAuthorized();

// The caller's rights on the current logical switch, for a request that runs elsewhere. If authId is not NULL, the
// caller gave their credentials, and their role in each fabric is in the session's table.
MOX_AuthInfo rightsHere(const MOX_Session&, const MOX_AuthInfo&);

// Whether the caller may run everything that the decoded request asks for. Used for requests that run elsewhere, where
// the caller is not known any more.
bool mayRun(const MOX_Session&, const MOX_Request&, const uint8_t* targetWwn);

// Tells the platform the name of the application that sent the request.
int32_t mox_setGepsFromAudit(const MOX_AuditData*);

} // namespace mox
