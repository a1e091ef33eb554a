#include "platform/system/caller.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <string>
#include <string_view>
#include <utility>

#include "platform/allocated.h"
#include "platform/log.h"
#include "platform/session.h"
#include "platform/system/lost_user.h"
#include "tarix/geps.h"
#include "tarix/ls.h"
#include "tarix/rbac.h"
#include "tarix/security.h"
#include "tarix/switch.h"

namespace mox {

namespace {

struct Application {
    std::string_view name; // or its first characters
    ApplicationCode code;
};
constexpr Application applications[] = {
    {"HVTR-HttpConnector", WEB_APPLICATION},
    {"Lantrex", WEB_APPLICATION},
    {"KovrinMP", KOVRIN_MP},
    {"KovrinGV", KOVRIN_GV},
};

thread_local bool hasLostUser = false;
thread_local const MOX_AuthInfo* requestRights = nullptr;

int32_t groupOf(const char* role)
{
    const int32_t group = secAcctGetGIDFromRole(role);
    return group > 0 || std::string_view(role) == "root" ? group : -1; // 0 is also the answer for an unknown role
}

std::string roleName(int32_t groupId)
{
    const Allocated<char> name(secAcctGetRoleFromGID(groupId));
    return name ? name.get() : "unknown";
}

} // namespace

// The C library's functions of this kind change the ids of all threads.
int32_t zrvt_setresuid(const ThreadIds& user)
{
    return static_cast<int32_t>(syscall(SYS_setresuid, user.real, user.effective, user.saved));
}

int32_t zrvt_setresgid(const ThreadIds& group)
{
    return static_cast<int32_t>(syscall(SYS_setresgid, group.real, group.effective, group.saved));
}

ThreadIds ThreadIds::ofUser()
{
    ThreadIds ids;
    getresuid(&ids.real, &ids.effective, &ids.saved);
    return ids;
}

ThreadIds ThreadIds::ofGroup()
{
    ThreadIds ids;
    getresgid(&ids.real, &ids.effective, &ids.saved);
    return ids;
}

EffectiveUserGuard::EffectiveUserGuard() : user(ThreadIds::ofUser()), group(ThreadIds::ofGroup())
{
    if (user.real == user.effective && group.real == group.effective)
        return;
    // A thread without root's rights can only return to an id that it keeps as the saved one.
    const auto canReturn = [this](const ThreadIds& ids) {
        return user.effective == 0 || ids.saved == ids.real || ids.saved == ids.effective;
    };
    const auto effective = [](const ThreadIds& ids) { return ThreadIds{ids.effective, ids.effective, ids.real}; };
    active = canReturn(user) && canReturn(group);
    if (active && (zrvt_setresgid(effective(group)) != 0 || zrvt_setresuid(effective(user)) != 0))
        restore();
    if (!active)
        MOX_LOG(Important, "User id %u cannot be taken: %d", user.effective, errno);
}

bool EffectiveUserGuard::restore()
{
    if (!std::exchange(active, false) || (ThreadIds::ofUser() == user && ThreadIds::ofGroup() == group))
        return true;
    if (zrvt_setresuid(user) == 0 && zrvt_setresgid(group) == 0)
        return true;
    MOX_LOG(Important, "User ids %u and %u cannot be restored: %d", user.real, user.effective, errno);
    hasLostUser = true;
    return false;
}

bool threadHasLostItsUser()
{
    return hasLostUser;
}

RequestRights::RequestRights(const MOX_AuthInfo* rights) : outer(std::exchange(requestRights, rights))
{
}

RequestRights::~RequestRights()
{
    requestRights = outer;
}

const MOX_AuthInfo* RequestRights::ofThread()
{
    return requestRights;
}

std::array<int32_t, 256> callerGroups(const MOX_Session& session)
{
    std::array<int32_t, 256> groups;
    if (isFilled(session.roleTable)) {
        std::copy(std::begin(session.roleTable), std::end(session.roleTable), groups.begin());
        secAcctConvertRoleIDToGID(groups.data());
        return groups;
    }
    groups.fill(groupOf(geps_role()));
    const int32_t chassisRole = VF_ENABLED() && requestRights ? requestRights->chassisRole : 0;
    char role[64] = "";
    if (chassisRole < 0)
        groups[MOX_CHASSIS_ENTRY] = -1;
    else if (chassisRole != 0 && chassisRole != requestRights->userRole) // 0 may have been left unset
        groups[MOX_CHASSIS_ENTRY] = vyxRoleToRoleName(chassisRole, role) < 0 ? -1 : groupOf(role);
    return groups;
}

std::string secAcctConvertGIDToStr(std::span<const int32_t> roles)
{
    std::string text;
    for (const int32_t role : roles)
        text.append(text.empty() ? "" : ":").append(std::to_string(role));
    return text;
}

CallerEnvironment::CallerEnvironment(const MOX_Session& session)
{
    const auto groups = callerGroups(session);
    const int logicalSwitch = getMySwitch();
    const int fabricId = ls_get_attribute(logicalSwitch, "FID", nullptr);
    variables = {
        "TARIX_SWITCHNO=" + std::to_string(logicalSwitch),
        "CURRENT_VF=" + std::to_string(fabricId),
        "ROLE_ID=" + (fabricId >= 0 && fabricId < MOX_CHASSIS_ENTRY ? roleName(groups[fabricId]) : "unknown"),
        "CHASSIS_ROLEID=" + std::to_string(groups[MOX_CHASSIS_ENTRY]),
        "VFROLEMAP=" + (isFilled(session.roleTable) ? secAcctConvertGIDToStr(session.roleTable) : ""),
    };
    for (const auto& variable : variables)
        list.push_back(variable.c_str());
    list.push_back(nullptr);
    geps_2env();
    outerList = geps_use_variables(list.data());
}

CallerEnvironment::~CallerEnvironment()
{
    geps_use_variables(outerList);
}

static int32_t mox_get_geps_app_name()
{
    const char* name = geps_app_name();
    for (const auto& application : applications)
        if (name && std::string_view(name).starts_with(application.name))
            return application.code;
    return OTHER_APPLICATION;
}

int32_t mox_get_extension_app_name(const MOX_Session* session)
{
    return isRestSession(session) ? REST_APPLICATION : mox_get_geps_app_name();
}

} // namespace mox
