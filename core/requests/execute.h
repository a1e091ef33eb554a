// Runs decoded operations under the caller's rights, the right logical switch and the global lock.
// The function that does it, mox_ExecuteOpCode, is declared in mox/request.h.
#pragma once

#include <mutex>

#include <mox/async.h>

#include "platform/system/fair_lock.h"

namespace mox {

// Held around every provider call of a request: shared by reads, alone by changes. Handlers and
// providers never take it. Calls of the MOX_* functions outside of requests go without, and so do requests
// for other switches: two that wait for each other's answer must not keep it from each other.
extern FairLock grw_lock;

// While one exists, other requests run although the call of this thread is under way: for waiting on a
// command.
class OthersMayRun {
public:
    OthersMayRun();
    ~OthersMayRun();
    OthersMayRun(const OthersMayRun&) = delete;
    OthersMayRun& operator=(const OthersMayRun&) = delete;

private:
    const class CallLock* const released;
};

// Of requests that come without any: command-line tools and other switches of the fabric.
constexpr int32_t defaultRole = MOX_ADMIN_ROLE;

// Waits for a mutex of a class whose wait for a command shares something with its other requests, such as a file.
// Other classes go on. Never wait for such a mutex with the global lock held: its holder needs that one again.
std::unique_lock<std::mutex> takeTurn(std::mutex&);

// "Authorization Error", as an object carries it and as a request is refused by it.
extern const mox_obj_err_t authorizationError;
MOX_Result notAuthorized();

// 0 when the caller may run the operation on the object in the fabric. The method is that of an
// Extrinsic operation, else NULL.
int32_t authorize_object_op(const MOX_Session&, const MOX_AuthInfo*, int32_t opcode, const MOX_Instance*,
                            int32_t fabricId, int32_t restFormat, const char* method);

// The caller's rights on the current logical switch, as they go with a request that runs elsewhere. A user who
// gave his credentials keeps an empty authId: his roles are those of the session's table, fabric by fabric.
MOX_AuthInfo rightsHere(const MOX_Session&, const MOX_AuthInfo&);

// Whether the caller's rights are at least those with which somebody has sent a request, in its fabric and on the
// chassis: what it has answered is for nobody else.
bool hasRightsOf(const MOX_Session&, const MOX_AuthInfo& caller, const MOX_AsyncRecord& sender);

// Whether the caller may run everything that the decoded request asks for: for requests that run
// elsewhere, where nobody knows the caller any more.
bool mayRun(const MOX_Session&, const MOX_Request&, const uint8_t* targetWwn);

// Passes the name of the application that sent the request on to the platform.
int32_t mox_setGepsFromAudit(const MOX_AuditData*);

} // namespace mox
