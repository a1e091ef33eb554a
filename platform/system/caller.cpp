#include "platform/system/caller.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/auxv.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>
#include <string>
#include <string_view>
#include <utility>

#include "platform/allocated.h"
#include "platform/log.h"
#include "platform/session.h"
#include "platform/system/descriptor.h"
#include "platform/system/fair_lock.h"
#include "platform/system/lost_user.h"
#include "platform/text/comma_lists.h"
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
thread_local const CallerEnvironment* threadsCaller = nullptr;

// Held while the environment of the process names a caller. A request with many calls lets others in between them.
FairLock& processLock = *new FairLock; // never destroyed, since threads may outlive static objects
thread_local bool holdsProcessLock = false;
constexpr const char* librariesRead[] = {"CURRENT_VF", "VFROLEMAP"};

std::string_view nameOf(std::string_view variable)
{
    return variable.substr(0, variable.find('='));
}

std::string_view valueIn(const std::vector<std::string>& variables, std::string_view name)
{
    const auto found = std::ranges::find(variables, name, nameOf);
    return found == variables.end() ? "" : std::string_view(*found).substr(name.size() + 1);
}

std::string ofProcess(const std::string& name)
{
    const char* value = getenv(name.c_str());
    return value ? value : "";
}

bool isPrivileged()
{
    return getauxval(AT_SECURE) != 0;
}

// What geps_2env writes into the environment, which only the switch OS knows in full. A copy of this process finds out,
// since setenv may free the list that other threads are reading whenever it adds a variable. Returns nothing if there
// can be no copy.
std::vector<std::string> namesOfAuditContext()
{
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        return {};
    const Descriptor output(ends[0]);
    Descriptor input(ends[1]);
    const pid_t host = getpid(), copy = fork();
    if (copy == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL); // it may hang, and nobody else would end it
        if (getppid() != host)
            _exit(1);
        try {
            clearenv();
            geps_2env();
            std::string names;
            for (char** variable = environ; variable && *variable; ++variable)
                names.append(nameOf(*variable)).append(",");
            _exit(write(input, names.data(), names.size()) < 0);
        } catch (...) { // else the copy would go on as a second host
            _exit(1);
        }
    }
    input.close();
    // The copy hangs if it needs a lock that another thread held. Signals must not prolong the wait.
    pollfd waited{output, POLLIN, 0};
    constexpr timespec limit{5, 0};
    sigset_t all;
    sigfillset(&all);
    ppoll(&waited, 1, &limit, &all);
    char names[PIPE_BUF]; // comes as a whole
    const ssize_t length = waited.revents & POLLIN ? read(output, names, sizeof names) : 0;
    if (copy > 0) {
        if (waited.revents == 0) // else it has ended, and another process may have its number
            kill(copy, SIGKILL);
        while (waitpid(copy, nullptr, 0) < 0 && errno == EINTR)
            continue;
    }
    return splitList({names, static_cast<size_t>(std::max<ssize_t>(length, 0))});
}

// Whether getenv finds this variable. A user can give a privileged host another one of the same name.
bool isFirstOfName(const char* variable)
{
    const std::string name(nameOf(variable));
    return getenv(name.c_str()) == variable + name.size() + 1;
}

// A list of variables that the library has given to the process.
struct Environment {
    std::vector<std::string> added;
    std::vector<char*> variables; // ends with NULL
};

// Gives the process a list that has each of these variables once. The texts stay the host's, which may change them.
std::vector<char*>& replaceEnvironment(const std::vector<std::string>& names)
{
    auto own = std::make_unique<Environment>(Environment{names, {}});
    for (char** variable = environ; variable && *variable; ++variable)
        if (isFirstOfName(*variable) || std::ranges::find(names, nameOf(*variable)) == names.end())
            own->variables.push_back(*variable);
    for (auto& text : own->added)
        if (!getenv(text.c_str()))
            own->variables.push_back(text.append("=").data());
    own->variables.push_back(nullptr);
    // Never destroyed, since other threads may go on reading a former list.
    static auto& all = *new std::vector<std::unique_ptr<Environment>>;
    all.push_back(std::move(own));
    std::atomic_ref<char**>(environ).store(all.back()->variables.data()); // last: what comes before may lack memory
    return all.back()->variables;
}

// Finds out in this process what geps_2env writes, where there can be no copy. The list is that of the process.
void learnNamesHere(std::vector<std::string>& names, std::vector<char*>& list)
{
    MOX_LOG(Important, "This process learns the variables of the audit context itself");
    const auto before = list;
    try {
        geps_2env();
        for (size_t i = 0; environ[i]; ++i) {
            const bool isAdded = i + 1 >= before.size();
            if (!isAdded && environ[i] == before[i])
                continue;
            names.emplace_back(nameOf(environ[i]));
            if (!isAdded)
                environ[i] = before[i];
            else if (setenv(names.back().c_str(), "", 1) != 0)
                throw std::bad_alloc();
        }
    } catch (...) { // else the next try would take the caller's variables for the host's
        std::ranges::copy(before, list.begin());
        environ = list.data();
        throw;
    }
}

// The variables that name a caller in the environment of the process: what geps_2env writes there, and what the
// libraries of the switch OS read beside that. From the first call on, the environment has each of them once.
const std::vector<std::string>& callersNames()
{
    static const auto& names = *new auto([] {
        auto names = namesOfAuditContext();
        const bool areKnown = !names.empty();
        for (const char* name : {"LOGIN_ID", "ROLE_ID", "CURRENT_AD", "CURRENT_VF", "VFROLEMAP"})
            if (std::ranges::find(names, name) == names.end())
                names.emplace_back(name);
        auto& list = replaceEnvironment(names);
        if (!areKnown)
            learnNamesHere(names, list);
        return names;
    }());
    return names;
}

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
    groups.fill(groupOf(orEmpty(geps_role()).data()));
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

CallerEnvironment::CallerEnvironment(const MOX_Session& session) : outer(threadsCaller)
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
    threadsCaller = this; // last, since a shortage of memory ends this early
}

CallerEnvironment::~CallerEnvironment()
{
    threadsCaller = outer;
}

void CallerInProcess::prepare()
{
    callersNames();
}

CallerInProcess::CallerInProcess()
    : names(callersNames()), former(names.size()), isOuter(!std::exchange(holdsProcessLock, true))
{
    if (isOuter)
        processLock.lock();
    std::ranges::transform(names, former.begin(), [](const std::string& name) {
        char* value = getenv(name.c_str());
        return value ? value - name.size() - 1 : nullptr;
    });
    geps_2env();
    for (const char* name : librariesRead) {
        if (threadsCaller)
            setenv(name, valueIn(threadsCaller->variables, name).data(), 1);
        else if (isPrivileged()) // the host's user may have chosen the value
            setenv(name, "", 1);
    }
}

CallerInProcess::~CallerInProcess()
{
    for (size_t i = 0; i < names.size(); ++i)
        former[i] ? putenv(former[i]) : setenv(names[i].c_str(), "", 1);
    if (isOuter) {
        processLock.unlock();
        holdsProcessLock = false;
    }
}

std::vector<std::string> variablesForCommands()
{
    auto all = threadsCaller ? threadsCaller->variables : std::vector<std::string>();
    const CallerInProcess caller;
    for (const char* const* variable = environ; variable && *variable; ++variable) {
        const auto name = nameOf(*variable);
        const bool isCallers = std::ranges::find(callersNames(), name) != callersNames().end();
        // Many variables can make a program run the user's code, so a privileged host only hands on its time zone.
        if (isCallers ? isFirstOfName(*variable) && name.size() + 1 < strlen(*variable)
                      : !isPrivileged() || name == "TZ")
            all.emplace_back(*variable);
    }
    return all;
}

std::string callerVariable(const char* name)
{
    if (const auto value = threadsCaller ? valueIn(threadsCaller->variables, name) : ""; !value.empty())
        return std::string(value);
    return withCaller([&] { return ofProcess(name); });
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
