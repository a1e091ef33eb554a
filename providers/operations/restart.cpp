// RestartOperation: restarts or halts the switch, once the reply has had time to reach the client.
#include "providers/operations/restart.h"

#include "core/kit/method_objects.h"
#include "core/requests/extrinsic.h"
#include "platform/events.h"
#include "platform/log.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "providers/operations/classes.h"
#include "tarix/geps.h"

using namespace mox;
using namespace std::chrono_literals;

std::chrono::milliseconds mox::timeToAnswer = 2s;

namespace {

constexpr int haltAudit = 4;

// These return false if the command cannot be started. The switch then stays up.

bool restart()
{
    return startLater(timeToAnswer, {"/tarix/cliexec/reboot"}, {.input = "y\n"});
}

// The tool only works for the admin role, so it gets this role whatever the caller's is.
bool halt()
{
    const ChildOptions asAdmin{
        .environment = {"ROLE_ID=admin", "LOGIN_ID=root", "CURRENT_AD=0", "CURRENT_VF=0", "CHASSIS_ROLEID=0"}};
    if (!startLater(timeToAnswer, {"/tarix/cliexec/sysshutdown", "-f"}, asAdmin))
        return false;
    openEventLog();
    withCaller([] { audit_log(haltAudit, 0); });
    return true;
}

constexpr struct {
    const char* word;
    const char* announcement;
    bool (*start)();
} actions[] = {
    {"reboot", "The system is going down for reboot NOW!", restart},
    {"sysshutdown", "The system is going down for system halt NOW!", halt},
};

} // namespace

MOX_Result mox::mox_Reboot(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    const auto input = firstInput(session, operation, ZORVANT_RESTARTOPERATION_ID.name);
    if (!input.object)
        return input.result;
    const auto* option = find(*input.object, ZORVANT_RESTARTOPERATION_RESTARTOPTION_ID);
    if (!option)
        return failure(MOX_INVALID_PARAMETER, "No optione given");
    const auto* action = findWord(actions, textOf(*option));
    if (!action)
        return failure(MOX_INVALID_PARAMETER, "Invalid input");

    addStatusResult(session, targetWwn, *operation, ZORVANT_RESTARTSTATUS_ID,
                    ZORVANT_RESTARTSTATUS_RESTARTSTATUSMESSAGE_ID, action->announcement);
    MOX_LOG(Important, "%s: %s by %s from %s", operation->opname, option->value.string, geps_eff_name(),
            geps_eff_ip_addr());
    const CallerEnvironment environment(*session);
    return action->start() ? success() : failure(MOX_FAILED, "The system could not be taken down");
}
