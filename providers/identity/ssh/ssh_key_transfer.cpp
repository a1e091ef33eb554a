// Zorvant_sshutil_pub_key_action: fetches public keys from a server or sends them there.
#include "platform/system/paths.h"
#include "platform/system/transfer_tools.h"
#include "platform/text/words.h"
#include "providers/identity/ssh/classes.h"
#include "providers/identity/ssh/ssh_command.h"
#include "providers/security/crypto_commands.h"
#include "tarix/ls.h"
#include "tarix/transfer.h"

using namespace mox;

namespace {

const auto& algorithmId = ZORVANT_SSHUTIL_PUB_KEY_ACTION_ALGORITHMTYPE_ID;
const auto& userId = ZORVANT_SSHUTIL_PUB_KEY_ACTION_USERNAME_ID;
const auto& fileId = ZORVANT_SSHUTIL_PUB_KEY_ACTION_PUBLICKEYNAME_ID;

constexpr size_t longestName = 63;
constexpr size_t longestDirectory = 255;
constexpr int32_t invalidInput = 0x10000;

// The texts for the exit codes of an import.
constexpr Word<> importFailures[] = {
    {"Named user does not exist.", 2},
    {"Failed to import public key.", 3},
    {"Public key file size exceeds limit, max allowed size is 1 MB", 4},
    {"DSA keys are not allowed in FIPS mode.", 5},
    {"Key size not allowed in FIPS MODE.", 6},
};
constexpr Word<> exportFailures[] = {
    {"Permission denied to perform this operation.", 2},
    {"Invalid algorithm type.", 3},
    {"Public key doesn't exist.", 4},
};

using Words = std::vector<std::string>;

std::string validText(const ObjectRequest& request, const MOX_PropertyDesc& descriptor, size_t longest,
                      int (*validate)(const char*), const char* missing, const char* invalid)
{
    const std::string text(request.requiredText(descriptor, missing));
    if (!isPlainArgument(text, longest) || validate(text.c_str()) != 0)
        request.refuse(invalidValue(invalid));
    return text;
}

struct Server {
    std::string host, directory, login;
    std::string_view password; // belongs to the request
};

Server serverOf(const ObjectRequest& request)
{
    const Server server{
        validText(request, ZORVANT_SSHUTIL_PUB_KEY_ACTION_REMOTEHOSTNAME_ID, longestName, secValidateHostname,
                  "Missing remote host name/ip", "Invalid remote server IP."),
        validText(request, ZORVANT_SSHUTIL_PUB_KEY_ACTION_REMOTEDIRECTORY_ID, longestDirectory, secValidateDirname,
                  "Missing remote dir name", "Invalid remote server directory"),
        validText(request, ZORVANT_SSHUTIL_PUB_KEY_ACTION_LOGINNAME_ID, longestName, secValidateUsername,
                  "Missing remote login name", "Invalid remote username."),
        findText(request.instance, ZORVANT_SSHUTIL_PUB_KEY_ACTION_LOGINPASSWORD_ID).value_or(""),
    };
    if (contains(server.password, ";") || !isOneLine(server.password, longestName))
        request.refuse(invalidValue("Invalid character found in Password."));
    return server;
}

Words importCommand(const ObjectRequest& request, const Server& server)
{
    if (find(request.instance, algorithmId))
        request.refuse(invalidInput, "Invalid Input Parameter: Algorithm Type");
    const std::string user(request.requiredText(userId, "Missing key property: username"));
    if (!isAccountName(user))
        request.refuse(invalidInput, "Named account does not exist");
    if (user == "root")
        request.refuse(invalidInput, "This operation is not supported for root user");
    if (user == "maintenance")
        request.refuse(invalidInput, "This operation is not supported for maintenance user");
    const auto file = validText(request, fileId, longestName, secValidateFilename, "Missing public key name",
                                "Invalid remote filename.");
    return {sshUtil, "importpubkey", user, server.host, server.directory, file, server.login};
}

Words exportCommand(const ObjectRequest& request, const Server& server)
{
    if (find(request.instance, userId))
        request.refuse(invalidInput, "Invalid input parameter for export action: UserName");
    if (find(request.instance, fileId))
        request.refuse(invalidInput, "Invalid input parameter for export action:PublicKeyName");
    const std::string algorithm(request.requiredText(algorithmId, "Missing property: algorithm type"));
    if (!isAlgorithm(algorithm))
        request.refuse(invalidValue("Invalid algorithm type."));
    return {sshUtil, "exportpubkey", '-' + algorithm, server.host, server.directory, server.login};
}

// Runs the command through a script if it needs the password or the caller's chassis role.
ChildResult transfer(const MOX_Session& session, Words command, const Server& server, bool needsChassisRole)
{
    SecretInput options{server.password.empty() ? "" : ConvertedPassword(server.password.data()).text};
    if (!server.password.empty() || needsChassisRole)
        command.insert(command.begin(), {"sh", path(systemScript)});
    if (!needsChassisRole)
        options.environment = {"CHASSIS_ROLEID"};
    return runForCaller(session, command, options);
}

} // namespace

MOX_Result mox::mox_SetSecSshUtilPubKeyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto action = request.requiredText(ZORVANT_SSHUTIL_PUB_KEY_ACTION_ACTION_ID, "Missing key property: action");
    const bool imports = action == "import";
    if (!imports && action != "export")
        request.refuse(invalidValue("Invalid Input action"));
    const auto server = serverOf(request);
    const auto command = imports ? importCommand(request, server) : exportCommand(request, server);

    const auto result = transfer(*session, command, server, !imports && VF_ENABLED());
    const auto failures = imports ? std::span<const Word<>>(importFailures) : exportFailures;
    if (!result.succeeded())
        request.refuse(-1, wordOfValue(failures, result.exitCode(), "Operation failed."));
    return success();
}
