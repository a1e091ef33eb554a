// Zorvant_sshutil_public_key: the public keys with which accounts log in.
#include "core/kit/enumeration.h"
#include "platform/text/text_stream.h"
#include "platform/text/values.h"
#include "providers/identity/local_account.h"
#include "providers/identity/ssh/classes.h"
#include "providers/identity/ssh/ssh_command.h"

using namespace mox;

namespace {

const auto& userId = ZORVANT_SSHUTIL_PUBLIC_KEY_USERNAME_ID;

constexpr char missingUser[] = "No user name received";
constexpr char unknownUser[] = "Named account does not exist";

// The account that a line names after "username"; empty when it names none.
std::string userIn(const std::string& line)
{
    constexpr std::string_view label = "username";
    std::string name;
    if (const size_t at = strToLowerCase(line).find(label); at != line.npos)
        TextStream(line.substr(at + label.size())) >> name;
    return name;
}

} // namespace

MOX_Result mox::mox_EnumerateSshutilPubKey(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                           MOX_InstanceList* out)
{
    constexpr size_t mostUsers = 256;
    ListBuilder list(session, id, out);
    const auto answer = askSshUtil(*session, {"showpubkeyusers"});
    if (!answer.succeeded())
        return failure(-1, "Internal error: cmd failure");
    for (const auto& line : answer.lines())
        if (const auto name = userIn(line); !name.empty() && list.size() < mostUsers)
            set(session, list.addBare(), userId, name);
    return list.finish(IfNone::AddEmptyList);
}

MOX_Result mox::mox_GetSecSshutilPubKeyInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    if (!isRestSession(session))
        return failure(MOX_INVALID_OPCODE);
    constexpr size_t longestName = 63;
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const std::string name(request.requiredText(userId, missingUser));
    if (name.empty())
        return success();
    if (int32_t code = 0; name.size() > longestName || !findAccount(name.c_str(), code) || !isPlainArgument(name))
        refuseSaying(request, libraryError(code != 0 ? code : SEC_ACCT_UNKNOWN, unknownUser),
                     "Unable to get account information");

    auto answer = askSshUtil(*session, {"showpubkeys", name});
    if (!answer.ranToItsEnd())
        return failure(commandFailed);
    if (answer.output.ends_with('\n'))
        answer.output.pop_back();
    if (answer.output.empty())
        request.refuse(-1, "Public key is not configured for this user");
    if (!answer.succeeded()) // the output is an error text, not a key
        request.refuse(-1, answer.output);
    auto* keys = find(*instance, ZORVANT_SSHUTIL_PUBLIC_KEY_PUBLICKEY_ID);
    if (!keys)
        request.refuse(MOX_MISSING_KEY, "No public key tag");
    setText(*keys, answer.output);
    return success();
}

MOX_Result mox::mox_DeleteSecSshUtilPubKeyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const std::string name(request.requiredText(userId, missingUser));
    if (name.empty())
        refuseSaying(request, invalidValue("Invalid input(s)"), "no user name");
    if (!isAccountName(name))
        refuseSaying(request, MOX_INVALID_PARAMETER, unknownUser);

    // The command asks for the account, then for a confirmation.
    const auto answer = askSshUtil(*session, {"delpubkeys"}, name + "\ny\n");
    for (const auto& line : answer.lines())
        if (!says(line, "deleted"))
            request.refuse(-1, line);
    if (!answer.succeeded())
        request.refuse(-1, internalFailure);
    return success();
}
