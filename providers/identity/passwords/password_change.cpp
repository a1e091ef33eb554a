// Zorvant_passwd: changes an account's password. The passwords stay in their properties until they become the input of
// the password program.
#include <ctime>

#include "platform/system/caller.h"
#include "platform/text/values.h"
#include "providers/identity/accounts/account_change.h"
#include "providers/identity/commands.h"
#include "providers/identity/request_checks.h"
#include "providers/identity/passwords/classes.h"
#include "providers/identity/passwords/entered.h"
#include "tarix/geps.h"
#include "tarix/passwords.h"

using namespace mox;

namespace {

constexpr size_t longestName = 32;
constexpr size_t longestFailure = 511;
constexpr int32_t mustLogInFirst = 0x30000;

// The name with which the caller has logged in; empty when it is not known.
std::string callerName()
{
    geps_2env();
    const std::string login(orEmpty(geps_getenv("LOGIN_ID")));
    return login == "none" ? "" : login;
}

// Whether the caller has the right to change the account.
bool mayManage(const MOX_Session& session, const std::string& name)
{
    const CallerEnvironment environment(session);
    int32_t code = 0;
    const auto account = readAccount(name.c_str(), code);
    return account && askForRights(session, *account, "change") == 0;
}

// The old password, or an empty text where it may be left out: in sessions without MOX_SESSION_REST, when a known
// caller changes the password of another account that they may manage.
std::string_view oldPasswordOf(const ObjectRequest& request, const std::string& name, const std::string& caller)
{
    const auto given = findText(request.instance, ZORVANT_PASSWD_OLDPASSWORD_ID);
    if (!given) {
        if ((request.session->flags & MOX_SESSION_REST) || caller.empty() || caller == name ||
            !mayManage(*request.session, name))
            request.refuse(MOX_MISSING_KEY, "Old password not provided.");
        return "";
    }
    const auto password = trimmedPassword(*given);
    if (!hasPasswordLength(*given) || password.empty() || !isOneLine(password, longestPassword))
        request.refuse(invalidValue("Invalid Old Password."));
    return password;
}

std::string_view newPasswordOf(const ObjectRequest& request)
{
    const auto given = request.requiredText(ZORVANT_PASSWD_NEWPASSWORD_ID, "No new password received.");
    const auto password = trimmedPassword(given);
    if (isUnicode(given.data()) || hasControlCharacter(password))
        request.refuse(invalidValue("Password contains invalid characters."));
    if (!hasPasswordLength(given))
        request.refuse(invalidValue(badPasswordLength));
    if (password.empty())
        request.refuse(invalidValue("Invalid new password received."));
    return password;
}

// Access times that pass midnight include the minute of their end, others do not.
bool isAccessTime(int start, int end)
{
    const time_t now = time(nullptr);
    tm local{};
    localtime_r(&now, &local);
    const int minute = local.tm_hour * 60 + local.tm_min;
    return start < end ? minute >= start && minute < end : minute >= start || minute <= end;
}

// The role of an account. Refuses the request when the account could not log in now.
std::string roleOfUsableAccount(const ObjectRequest& request, const std::string& name)
{
    const auto account = findAccount(name);
    if (!account)
        request.refuse(invalidValue("Unable to get account information."));
    if (account->locked)
        request.refuse(-1, "User account locked.");
    if (!account->enabled)
        request.refuse(-1, "User account disabled.");
    if (!isAccessTime(account->accessStart, account->accessEnd))
        request.refuse(-1, "User account is restricted by access time.");
    if (orEmpty(account->role).empty())
        request.refuse(invalidValue("Invalid user role."));
    return account->role;
}

// Makes the audit log name the account as the user until the scope ends, then the caller again.
class ActingAs {
public:
    explicit ActingAs(const std::string& account) { become(account, account); }
    ~ActingAs() { become(name, effectiveName); }
    ActingAs(const ActingAs&) = delete;
    ActingAs& operator=(const ActingAs&) = delete;

private:
    static void become(const std::string& user, const std::string& effectiveUser)
    {
        gset_name(user.c_str());
        gset_eff_name(effectiveUser.c_str());
        geps_2env();
    }

    const std::string name{orEmpty(geps_name())};
    const std::string effectiveName{orEmpty(geps_eff_name())};
};

ChildResult runPasswd(const ObjectRequest& request, const std::string& name, std::string_view oldPassword,
                      std::string_view newPassword)
{
    std::vector<std::string> command{"/tarix/link_bin/passwd", name};
    if (!oldPassword.empty())
        command.push_back("-old");
    command.push_back("-new");

    SecretInput options{oldPassword, newPassword};
    options.environment = {"OLD_PASS_CHECK"};
    std::optional<ActingAs> owner;
    if (request.session->flags & MOX_SESSION_REST) {
        options.environment = {"ROLE_ID=" + roleOfUsableAccount(request, name), "OLD_PASS_CHECK=Yes"};
        owner.emplace(name);
    }
    const CallerEnvironment caller(*request.session);
    return runChild(command, options);
}

} // namespace

MOX_Result mox::mox_SetSecPasswdInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    if (!isRestSession(session))
        return failure(MOX_INVALID_OPCODE);
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    constexpr char noName[] = "No username received.";
    const std::string name(request.requiredText(ZORVANT_PASSWD_USERNAME_ID, noName));
    if (name.empty())
        request.refuse(MOX_MISSING_KEY, noName);
    if (name == "root")
        request.refuse(-1, "Root user is not supported in REST.");
    if (!isPlainArgument(name, longestName) || !findAccount(name))
        request.refuse(-1, format("Unknown user name '%s'.", name.c_str()));

    const auto caller = callerName();
    const auto oldPassword = oldPasswordOf(request, name, caller);
    if (!caller.empty() && caller != "admin" && secChkDefaultPasswd(name.c_str()))
        request.refuse(mustLogInFirst, "You must first login as admin or user and answer password prompts before the "
                                       "passwd command may be run");
    const auto newPassword = newPasswordOf(request);
    const bool logsOut = (name == "admin" || name == "user") && secChkDefaultPasswd(name.c_str());

    auto result = runPasswd(request, name, oldPassword, newPassword);
    if (!result.ranToItsEnd())
        return failure(commandFailed);
    if (!result.succeeded() || !says(result.output, "successfully")) {
        std::ranges::replace(result.output, '\n', ' ');
        request.refuse(-1, result.output.substr(0, longestFailure));
    }
    if (logsOut)
        bestEffort(secUserLogout(name.c_str(), 1)); // fails when nobody is logged in
    return success();
}
