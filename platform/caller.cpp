#include "platform/caller.h"

#include <pwd.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <string_view>

#include "core/log.h"
#include "tarix/geps.h"

namespace mox {

namespace {

struct Application {
    std::string_view name; // the first characters of it
    ApplicationCode code;
};
constexpr Application applications[] = {
    {"HVTR-HttpConnector", WEB_APPLICATION},
    {"Lantrex", WEB_APPLICATION},
    {"KovrinMP", KOVRIN_MP},
    {"KovrinGV", KOVRIN_GV},
};

} // namespace

bool mox_is_root_user()
{
    constexpr std::string_view root = "root";
    if (const char* login = getenv("SWLOGNAME"))
        return login == root;
    char texts[1024];
    passwd entry{};
    passwd* account = nullptr;
    return getpwuid_r(geteuid(), &entry, texts, sizeof texts, &account) == 0 && account && account->pw_name == root;
}

// The functions of the C library change every thread.
int32_t zrvt_setuid(uid_t user)
{
    return static_cast<int32_t>(syscall(SYS_setuid, user));
}

int32_t zrvt_setreuid(uid_t realUser, uid_t effectiveUser)
{
    return static_cast<int32_t>(syscall(SYS_setreuid, realUser, effectiveUser));
}

EffectiveUserGuard::EffectiveUserGuard()
    : realUser(getuid()), effectiveUser(geteuid()), active(zrvt_setuid(effectiveUser) == 0)
{
    if (!active)
        MOX_LOG(1, "User id %u cannot be taken: %d\n", effectiveUser, errno);
}

bool EffectiveUserGuard::restore()
{
    if (!active)
        return true;
    active = false;
    if (zrvt_setreuid(realUser, effectiveUser) == 0)
        return true;
    MOX_LOG(1, "User ids %u and %u cannot be restored: %d\n", realUser, effectiveUser, errno);
    return false;
}

int32_t mox_get_geps_app_name()
{
    const char* name = geps_app_name();
    for (const auto& application : applications)
        if (name && std::string_view(name).starts_with(application.name))
            return application.code;
    return OTHER_APPLICATION;
}

int32_t mox_get_extension_app_name(const MOX_Session* session)
{
    return session && session->flags != 0 ? REST_APPLICATION : mox_get_geps_app_name();
}

} // namespace mox
