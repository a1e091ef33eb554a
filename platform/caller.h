// Who a request comes from, and work under another user id.
#pragma once

#include <cstdint>

#include <sys/types.h>

#include <mox/session.h>

namespace mox {

bool mox_is_root_user(); // by its login name, or else by the effective user id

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
