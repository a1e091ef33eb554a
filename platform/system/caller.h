// Who a request comes from, and work under another user id.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include <sys/types.h>

#include <mox/session.h>

namespace mox {

// Both change the calling thread only; 0 on success.
int32_t zrvt_setuid(uid_t user);
int32_t zrvt_setreuid(uid_t realUser, uid_t effectiveUser);

// While one exists, the calling thread is the effective user in every respect: the platform's
// services look at the real user id.
class EffectiveUserGuard {
public:
    EffectiveUserGuard();
    ~EffectiveUserGuard() { restore(); }
    EffectiveUserGuard(const EffectiveUserGuard&) = delete;
    EffectiveUserGuard& operator=(const EffectiveUserGuard&) = delete;

    bool holds() const { return active; }
    bool restore(); // false when the thread has kept the other identity

private:
    uid_t realUser;
    uid_t effectiveUser;
    bool active;
};

// The caller's role in each fabric, as group ids (-1: none); entry 255 is the chassis role. Where the
// front end left the session's table empty, the caller has the role of the request everywhere.
std::array<int32_t, 256> callerGroups(const MOX_Session&);

// Roles by fabric as the platform's services pass them on: "602:602:-1:..."
std::string secAcctConvertGIDToStr(std::span<const int32_t> roles);

// The one way to export the caller. While one exists, the libraries of the switch OS that this thread
// calls, and the commands that it runs, find:
//
//   LOGIN_ID, CURRENT_AD, the audit context   by geps_2env
//   TARIX_SWITCHNO, CURRENT_VF                the logical switch that was current when it was made
//   ROLE_ID                                   the name of his role in that fabric, or "unknown"
//   CHASSIS_ROLEID                            his chassis role as a group id, or -1
//   VFROLEMAP                                 the session's role table; empty when that is
//
// All of it belongs to the thread: nobody waits, and they nest. Never call setenv, putenv or unsetenv,
// which crash the host's other threads. Read a variable with geps_getenv; give a command another value
// in ChildOptions::environment. Without a session at hand, a plain geps_2env() is safe as well.
class CallerEnvironment {
public:
    explicit CallerEnvironment(const MOX_Session&);
    ~CallerEnvironment();
    CallerEnvironment(const CallerEnvironment&) = delete;
    CallerEnvironment& operator=(const CallerEnvironment&) = delete;

private:
    std::vector<std::string> variables;
    std::vector<const char*> list;
    const char* const* outerList;
};

// The calling application as the extension service numbers it.
enum ApplicationCode : int32_t {
    WEB_APPLICATION = 6,
    OTHER_APPLICATION = 9,
    REST_APPLICATION = 13,
    KOVRIN_MP = 16,
    KOVRIN_GV = 17,
};
int32_t mox_get_geps_app_name();
int32_t mox_get_extension_app_name(const MOX_Session*);

} // namespace mox
