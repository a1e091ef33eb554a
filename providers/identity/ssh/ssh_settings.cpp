// Zorvant_sshutil: the settings of the switch's SSH service.
#include <cstdio>

#include "core/kit/enumeration.h"
#include "platform/text/words.h"
#include "providers/identity/ssh/classes.h"
#include "providers/identity/ssh/ssh_command.h"

using namespace mox;

namespace {

const auto& userId = ZORVANT_SSHUTIL_USERNAME_ID;
const auto& intervalId = ZORVANT_SSHUTIL_REKEYINTERVAL_ID;

struct Settings {
    int rekeyInterval = 0;
    std::string allowedUser; // with its line end, which clients get as well

    bool isUserHidden() const { return contains(allowedUser, "Permission denied"); }
};

Settings mox_getSshutilShowAll(const MOX_Session& session)
{
    const auto answer = askSshUtil(session, {"showall"});
    if (!answer.ranToItsEnd())
        fail(commandFailed);
    const auto lines = answer.lines();
    if (lines.empty())
        fail(-1, "Internal error: no output");
    Settings settings;
    sscanf(lines[0].c_str(), "Configured Interval : %9d", &settings.rekeyInterval);
    if (lines.size() > 1)
        settings.allowedUser = lines[1] + (std::ranges::count(answer.output, '\n') > 1 ? "\n" : "");
    if (!answer.succeeded() && !settings.isUserHidden())
        fail(-1, lastWords(answer));
    return settings;
}

void allowUser(const ObjectRequest& request, const std::string& name)
{
    if (name.empty())
        request.refuse(-1, "Invalid user name");
    if (!isAccountName(name))
        request.refuse(-1, "Named account does not exist");
    reportAnswer(request, askSshUtil(*request.session, {"allowuser", name}),
                 {"successfully changed", "Named allowed user already exists"}, MOX_FAILED);
}

void setRekeyInterval(const ObjectRequest& request, int64_t seconds)
{
    const auto answer = askSshUtil(*request.session, {"rekeyinterval", std::to_string(seconds)});
    if (!answer.ranToItsEnd())
        fail(commandFailed);
    reportAnswer(request, answer,
                 {"Rekey Time Interval Configured", "Rekey Time Interval is already disabled",
                  "Rekey Time Interval is same as the input"});
}

} // namespace

MOX_Result mox::mox_GetSecSshutilInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    if (!isRestSession(session))
        return failure(MOX_INVALID_OPCODE);
    const auto settings = mox_getSshutilShowAll(*session);
    if (auto* user = find(*instance, userId)) {
        if (settings.isUserHidden())
            return failure(-1, settings.allowedUser.substr(0, settings.allowedUser.find('\n')));
        setText(*user, settings.allowedUser);
    }
    setIfAsked(*instance, intervalId, settings.rekeyInterval);
    return success();
}

MOX_Result mox::mox_EnumerateSshutil(MOX_Session* session, const MOX_ClassId* id, const uint8_t*, MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const auto settings = mox_getSshutilShowAll(*session);
    auto& object = list.addBare();
    if (!settings.isUserHidden())
        set(session, object, userId, settings.allowedUser);
    set(session, object, intervalId, settings.rekeyInterval);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_SetSecSshUtilInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto* user = find(*instance, userId);
    const auto seconds = findInteger(*instance, intervalId);
    if (!user && !seconds)
        return failure(MOX_INVALID_PARAMETER, "Parameter not found");
    if (user) {
        std::string name(textOf(*user));
        if (name.ends_with('\n')) // a Get shows the name with a line end
            name.pop_back();
        allowUser(request, name);
    }
    if (seconds && !holdsError(instance->operationError))
        setRekeyInterval(request, *seconds);
    return success();
}
