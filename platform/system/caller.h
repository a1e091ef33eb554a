// Passes on who a request comes from, and works under another user id.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <iterator>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <sys/types.h>

#include <mox/request.h>
#include <mox/session.h>

namespace mox {

// The ids of the calling thread, as a user or as a group.
struct ThreadIds {
    static ThreadIds ofUser();
    static ThreadIds ofGroup();
    bool operator==(const ThreadIds&) const = default;

    id_t real, effective, saved;
};

// These change only the calling thread. They return 0 on success.
int32_t zrvt_setresuid(const ThreadIds& user);
int32_t zrvt_setresgid(const ThreadIds& group);

// While an object of this class exists, the calling thread's real user and group are its effective ones. Services of
// the platform and shells look at the real ones.
class EffectiveUserGuard {
public:
    EffectiveUserGuard();
    ~EffectiveUserGuard() { restore(); }
    EffectiveUserGuard(const EffectiveUserGuard&) = delete;
    EffectiveUserGuard& operator=(const EffectiveUserGuard&) = delete;

    bool holds() const { return active; }
    bool restore(); // false when the thread could not return to its own user ids

private:
    const ThreadIds user, group;
    bool active = true;
};

// While an object of this class exists, the calling thread runs a request whose sender has these rights. NULL: they are
// not known.
class RequestRights {
public:
    explicit RequestRights(const MOX_AuthInfo*);
    ~RequestRights();
    RequestRights(const RequestRights&) = delete;
    RequestRights& operator=(const RequestRights&) = delete;

    static const MOX_AuthInfo* ofThread();

private:
    const MOX_AuthInfo* const outer;
};

// Whether a session's table of roles is filled. An empty one is all 0, the number of root, but not even root has a role
// in all 256 entries.
inline bool isFilled(const int32_t (&roleTable)[256])
{
    return std::any_of(std::begin(roleTable), std::end(roleTable), [](int32_t role) { return role != 0; });
}

// Returns the caller's role in each fabric as a group id, or -1 for none. Entry 255 is the chassis role. If the front
// end has left the session's table empty, the caller has the role of the thread in every fabric, and on the chassis the
// one that the request's rights say.
std::array<int32_t, 256> callerGroups(const MOX_Session&);

// Writes roles, one for each fabric, in the form that the platform's services pass on: "602:602:-1:..."
std::string secAcctConvertGIDToStr(std::span<const int32_t> roles);

// Tells the switch OS who the caller is. While an object of this class exists, the commands that the thread runs find
// these variables:
//
//   LOGIN_ID, CURRENT_AD, the audit context   by geps_2env
//   TARIX_SWITCHNO, CURRENT_VF                the logical switch that was current when it was made
//   ROLE_ID                                   the name of their role in that fabric, or "unknown"
//   CHASSIS_ROLEID                            their chassis role as a group id, or -1
//   VFROLEMAP                                 the session's role table; empty when that is
//
// They belong to the thread, so nobody has to wait, and objects can nest. Never call setenv, putenv or unsetenv, which
// can crash the host's other threads. Give a command another value in ChildOptions::environment.
class CallerEnvironment {
public:
    explicit CallerEnvironment(const MOX_Session&);
    ~CallerEnvironment();
    CallerEnvironment(const CallerEnvironment&) = delete;
    CallerEnvironment& operator=(const CallerEnvironment&) = delete;

    std::vector<std::string> variables; // "NAME=value"

private:
    const CallerEnvironment* const outer;
};

// Some libraries of the switch OS ask the environment of the process who their caller is. While an object of this class
// exists, they find the thread's caller there: the audit context, CURRENT_VF and VFROLEMAP. No other thread can have
// one then, so keep it for a single call, and not while a command runs or something is waited for.
class CallerInProcess {
public:
    CallerInProcess();
    ~CallerInProcess();
    CallerInProcess(const CallerInProcess&) = delete;
    CallerInProcess& operator=(const CallerInProcess&) = delete;

    // Adds these variables to the environment, empty, unless it has them. They stay: whenever setenv adds one, it may
    // free the list that other threads are reading.
    static void prepare();

private:
    const std::vector<std::string>& names;
    std::vector<char*> former; // "NAME=value", the host's own texts
    const bool isOuter;        // not within another one of the thread
};

//   const int code = withCaller([&] { return secAcctGet(name, &record, &more, VF_ENABLED()); });
template <class Call>
decltype(auto) withCaller(const Call& call)
{
    const CallerInProcess caller;
    return call();
}

// The same for all calls of a request that neither starts a command nor waits: those for accounts and roles.
struct CallerOfLibraries {
    explicit CallerOfLibraries(const MOX_Session& session) : environment(session) {}

    const CallerEnvironment environment;
    const CallerInProcess inProcess;
};

// The variables with which a command starts, the caller's before those of the process.
std::vector<std::string> variablesForCommands();
// One of them, or an empty text.
std::string callerVariable(const char* name);

// The calling application in the extension service's numbering.
enum ApplicationCode : int32_t {
    WEB_APPLICATION = 6,
    OTHER_APPLICATION = 9,
    REST_APPLICATION = 13,
    KOVRIN_MP = 16,
    KOVRIN_GV = 17,
};
int32_t mox_get_extension_app_name(const MOX_Session*);

} // namespace mox
