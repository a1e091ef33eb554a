// Importing security templates from other hosts and exporting them there.
#include "providers/security/crypto/classes.h"

#include <sys/stat.h>
#include <unistd.h>

#include "platform/application_error.h"
#include "platform/log.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "platform/system/paths.h"
#include "platform/system/transfer_tools.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/security/crypto/template_file.h"
#include "providers/security/crypto_commands.h"
#include "tarix/crypto.h"

namespace mox {
namespace {

// Copies templates between the switch and a remote host by scp, sftp or ftp. Both directions
// collect the arguments from the request, check them, and run one external tool whose exit code
// decides the outcome. An import also limits the number and size of templates and parses the
// fetched file, while a Replacement holds the old template ready to come back. Results travel as
// TransferCode values and become texts only in cryptoCfgImport and cryptoCfgExport, which raise
// the event on success.
constexpr size_t longestRemotePath = 256;
constexpr off_t largestTemplate = 20480;
constexpr int mostUserTemplates = 4;
constexpr char batchFile[] = "/tmp/.mox_sec_sftp.bat";
constexpr char emptyParameter[] = "Empty parameter specified";

enum Protocol : int32_t { SCP = 1, SFTP = 2, FTP = 3 };
constexpr Word<> protocols[] = {{"scp", SCP}, {"sftp", SFTP}, {"ftp", FTP}};

enum TransferCode : int32_t {
    TRANSFERRED = 0,
    NO_FILE = -1,
    PATH_TOO_LONG = -3,
    BAD_NAME = -7,
    NO_FOLDER = -9,
    TOO_MANY = -10,
    EMPTY_FILE = -12,
    TOO_LARGE = -13,
    NO_TEMPLATE = -14,
    BAD_HEADER = -15,
    BAD_HOST = -16,
    BAD_PATH = -17,
    BAD_USER = -18,
    TRANSFER_FAILED = -19,
    NOT_SAVED = -20,
};

// Codes without a text of their own, such as TRANSFER_FAILED and PATH_TOO_LONG, are reported as
// plain "Import failed".
constexpr Word<> importTexts[] = {
    {"Import failed: Invalid template name passed", BAD_NAME},
    {"Import failed: Template default directory open failed", NO_FOLDER},
    {"Import failed: No more user defined templates allowed. Max limit reached", TOO_MANY},
    {"Import failed: Empty template file", EMPTY_FILE},
    {"Import failed: Template exceeds maximum supported file size", TOO_LARGE},
    {"Import failed: Empty or invalid template file", NO_TEMPLATE},
    {"Import failed: Invalid template header", BAD_HEADER},
    {"Import failed: Invalid remote server IP address", BAD_HOST},
    {"Import failed:  Invalid remote filename passed", BAD_PATH},
    {"Import failed:  Invalid remote username passed", BAD_USER},
};

constexpr Word<> exportTexts[] = {
    {"Export failed: Template does not exist", NO_FILE},
    {"Export failed: Invalid template name passed", BAD_NAME},
    {"Export failed: Invalid remote server IP address", BAD_HOST},
    {"Export failed: Invalid remote filename passed", BAD_PATH},
    {"Export failed: Invalid remote username passed", BAD_USER},
};

using Words = std::vector<std::string>;

// Reads the arguments of a transfer. Their texts belong to the request.
TemplateTransferArgs getTemplateTransferArgs(const ObjectRequest& request, const std::string& name)
{
    // Returns NULL for a property that is absent and "" for one that is empty, because the two
    // lead to different refusals.
    const auto given = [&](const MOX_PropertyDesc& descriptor) -> const char* {
        const auto* property = find(request.instance, descriptor);
        return !property ? nullptr : textOf(*property).empty() ? "" : textOf(*property).data();
    };
    // Only insists that the property is there; empty values are dealt with further down or by the
    // callers.
    const auto required = [&](const MOX_PropertyDesc& descriptor, const char* missing) {
        if (!given(descriptor))
            request.refuse(MOX_INVALID_PARAMETER, missing);
        return given(descriptor);
    };
    // Points into the caller's name, which therefore has to outlive the returned arguments.
    TemplateTransferArgs transfer{.templateName = name.c_str()};
    transfer.user = required(ZORVANT_SECCRYPTOTEMPLATE_REMOTEUSERNAME_ID, "Missing remote server user name");
    transfer.host = required(ZORVANT_SECCRYPTOTEMPLATE_REMOTEHOSTIP_ID, "Missing remote server ip");
    transfer.password = given(ZORVANT_SECCRYPTOTEMPLATE_REMOTEUSERPASSWORD_ID);
    const std::string_view password = transfer.password ? transfer.password : "";
    // sendByFtp writes the password into a text of several lines, where a line end inside it would
    // start a line of its own.
    if (password.find(';') != password.npos || hasControlCharacter(password))
        request.refuse(MOX_INVALID_PARAMETER, "Invalid character found in Password.");
    if (password.size() > ConvertedPassword::longest)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid input parameters");
    transfer.remotePath = required(ZORVANT_SECCRYPTOTEMPLATE_REMOTEDIRECTORY_ID, "Missing remote absolute file path");
    const char* protocol =
        required(ZORVANT_SECCRYPTOTEMPLATE_FILETRANSFERPROTOCOL_ID, "Missing file transfer protocol");
    // The known protocols start at 1, so 0 can stand for an unknown word.
    transfer.protocol = valueOfWord(protocols, protocol, Match::AnyCase).value_or(0);
    if (!transfer.protocol)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid protocol type");
    // FTP cannot do without a password. For scp and sftp it is optional, and runSshTool then
    // starts the tool without offering one.
    if (transfer.protocol == FTP && password.empty())
        request.refuse(MOX_INVALID_PARAMETER, transfer.password ? emptyParameter : "Missing remote server password");
    if (!*transfer.host || !*transfer.user)
        request.refuse(MOX_INVALID_PARAMETER, emptyParameter);
    return transfer;
}

// Returns the code of the first check that fails, or 0. The general checks of isValidInputArgs
// come first, then the stricter ones for template names and for texts that are passed to the
// tools.
int32_t checkArguments(const TemplateTransferArgs& transfer)
{
    if (const int32_t code = isValidInputArgs(&transfer))
        return code;
    if (!isValidTemplateName(transfer.templateName))
        return BAD_NAME;
    // The tools read some of these texts line by line, so they must not contain line ends.
    return hasControlCharacter(transfer.remotePath) ? BAD_PATH
           : !isPlainArgument(transfer.host)        ? BAD_HOST
           : !isPlainArgument(transfer.user)        ? BAD_USER
                                                    : TRANSFERRED;
}

// Logs a path that is too long. The client only learns that the transfer has failed.
bool remotePathFits(const TemplateTransferArgs& transfer)
{
    if (strlen(transfer.remotePath) <= longestRemotePath)
        return true;
    MOX_LOG(Failure, "\n Remote file name length should be less than 256 characters");
    return false;
}

// ---- The tools: each function returns an exit code.

int runWithPassword(const Words& tool, ChildOptions options)
{
    Words command{"sh", path(systemScript)};
    command.insert(command.end(), tool.begin(), tool.end());
    // Waits for the tool before its input is wiped, since the input may hold the password.
    const int code = runChild(command, options).exitCode();
    wipe(options.input);
    return code;
}

// Runs scp or sftp, which only connect to a server whose host key the switch knows.
int runSshTool(const TemplateTransferArgs& transfer, Words tool, const Words& operands)
{
    // The "--" ends the options, so an operand that starts with "-" is not taken for one. Further
    // options must therefore be added before this line.
    tool.insert(tool.end(), {"-oStrictHostKeyChecking=yes", "--"});
    tool.insert(tool.end(), operands.begin(), operands.end());
    if (!transfer.password || !*transfer.password)
        return runChild(tool).exitCode();
    // The offer has to stay in scope until the tool has finished. If it could not be set up, the
    // tool is not started and -1 counts as a failed transfer.
    const PasswordOffer offer(ConvertedPassword(transfer.password).text);
    return offer.stands() ? runWithPassword(tool, {.environment = offer.environment()}) : -1;
}

std::string remoteSide(const TemplateTransferArgs& transfer, const std::string& remotePath)
{
    // The brackets keep the colons of an IPv6 address apart from the colon before the path.
    return format("%s@[%s]:%s", transfer.user, transfer.host, remotePath.c_str());
}

int fetchByFtp(const TemplateTransferArgs& transfer, const std::string& file)
{
    auto password = mox_ConvertSplChar(ConvertedPassword(transfer.password).text);
    // In the URL only hosts with a colon get brackets, as those are IPv6 addresses; names and IPv4
    // addresses stay as they are.
    const std::string host = strchr(transfer.host, ':') ? format("[%s]", transfer.host) : transfer.host;
    auto url = format("ftp://%s:%s@%s/%s\n", mox_ConvertSplChar(transfer.user).c_str(), password.c_str(), host.c_str(),
                      urlPath(transfer.remotePath).c_str());
    // The URL now holds the password. It is moved into the input below, which runWithPassword
    // wipes in turn.
    wipe(password);
    // With "-i -", wget reads the URL from its input, which keeps the password out of the argument
    // list that other processes can see. It makes a single attempt, with a timeout of 60 seconds.
    return runWithPassword({"/bin/wget", "-T", "60", "-t", "1", "-O", file, "-i", "-"}, {.input = std::move(url)});
}

int fetch(const TemplateTransferArgs& transfer, const std::string& file)
{
    if (transfer.protocol == FTP)
        return fetchByFtp(transfer, file);
    const auto tool = transfer.protocol == SCP ? Words{"/usr/bin/scp", "-q"} : Words{"/usr/bin/sftp"};
    return runSshTool(transfer, tool, {remoteSide(transfer, sshPath(transfer.remotePath)), file});
}

// Sends a file. The remote path is tried as a folder first, then as the name of the file.
int sendByFtp(const TemplateTransferArgs& transfer, const std::string& file)
{
    constexpr int noSuchFolder = 5;
    // The login goes to ncftpput through its standard input rather than as arguments. Each attempt
    // builds the text again, because runWithPassword wipes it after use.
    const auto put = [&](const Words& operands) {
        Words tool{"/bin/ncftpput", "-t", "60", "-f", "/dev/stdin"};
        tool.insert(tool.end(), operands.begin(), operands.end());
        const ConvertedPassword password(transfer.password);
        return runWithPassword(
            tool, {.input = format("host %s\nuser %s\npass %s\n", transfer.host, transfer.user, password.text)});
    };
    // Only the code for a missing folder leads to a second attempt; any other failure is returned
    // at once. For "/in/a.txt", the tool first looks for a folder of that name and then stores the
    // file under exactly that path.
    const int code = put({"--", transfer.remotePath, file});
    return code == noSuchFolder ? put({"-C", "--", file, transfer.remotePath}) : code;
}

int sendBySftp(const TemplateTransferArgs& transfer, const std::string& file)
{
    // The batch holds a single command, with both paths passed through sshPath. It has to stay in
    // scope until sftp has read it.
    const ScratchFile batch(batchFile, "put " + sshPath(file) + ' ' + sshPath(transfer.remotePath) + '\n');
    if (!batch.written) {
        MOX_LOG(Failure, "File open error");
        return -1;
    }
    // BatchMode=no has to come before -b. That option makes sftp turn batch mode on, which rules
    // out password prompts, and ssh keeps the first value it gets for an option.
    return runSshTool(transfer, {"/usr/bin/sftp", "-oBatchMode=no", "-b", path(batchFile)},
                      {format("%s@[%s]", transfer.user, transfer.host)});
}

int send(const TemplateTransferArgs& transfer, const std::string& file)
{
    if (transfer.protocol == SCP) // which looks for patterns only in the path that it copies from
        return runSshTool(transfer, {"/usr/bin/scp", "-q"}, {file, remoteSide(transfer, transfer.remotePath)});
    return transfer.protocol == SFTP ? sendBySftp(transfer, file) : sendByFtp(transfer, file);
}

// ---- Import

int32_t checkFetched(const std::string& name)
{
    // The remote host decides on the size of the file, so the size is checked before reading it.
    if (struct stat status; stat(path(templatePath(name)).c_str(), &status) == 0 && status.st_size > largestTemplate)
        return TOO_LARGE;
    // Parsing happens only after the size check above, so at most 20480 bytes of a fetched file
    // are normally read.
    const auto text = readFile(templatePath(name));
    if (!text)
        return BAD_HEADER;
    if (text->empty())
        return EMPTY_FILE;
    const Template fetched(*text);
    // A text without errors is not enough: it must also name at least one known option. A file
    // with nothing but group headers is turned down.
    return fetched.errors.empty() && fetched.namesAnOption ? TRANSFERRED : NO_TEMPLATE;
}

// Checks whatever can be checked without the network first, then moves an existing template aside,
// fetches the new one to its final place and parses it there.
int32_t importTemplate(const TemplateTransferArgs& transfer)
{
    if (const int32_t code = checkArguments(transfer))
        return code;
    if (!remotePathFits(transfer))
        return PATH_TOO_LONG;
    const auto names = filesIn(templateFolder);
    if (!names)
        return NO_FOLDER;
    // Default templates do not count towards the limit. With three others an import can go ahead;
    // with four it ends here, before any file is moved.
    if (std::ranges::count_if(*names, [](const auto& name) { return isUserTempName(name.c_str()); }) >=
        mostUserTemplates)
        return TOO_MANY;

    // From here on, every way out that does not set accepted brings the old template back or
    // removes what was fetched.
    Replacement replacement(transfer.templateName);
    if (!replacement.hasRoom)
        return NO_FILE;
    // The file is examined only if the tool reports success, so a partial download is not parsed.
    const int32_t code = fetch(transfer, replacement.file) == 0 ? checkFetched(transfer.templateName) : TRANSFER_FAILED;
    replacement.accepted = code == TRANSFERRED && saveTemplates(templateFolder);
    return code == TRANSFERRED && !replacement.accepted ? NOT_SAVED : code;
}

int32_t exportTemplate(const TemplateTransferArgs& transfer)
{
    if (const int32_t code = checkArguments(transfer))
        return code;
    const auto file = path(templatePath(transfer.templateName));
    // Tested before the tool is started, so that a missing template gets its own message instead
    // of a failed transfer.
    if (access(file.c_str(), F_OK) != 0)
        return NO_FILE;
    if (!remotePathFits(transfer))
        return PATH_TOO_LONG;
    return send(transfer, file) == 0 ? TRANSFERRED : TRANSFER_FAILED;
}

} // namespace

// Refuses the names of the default templates, so an import cannot replace them. The name is kept
// in a local variable because the transfer arguments point to it.
void cryptoCfgImport(const ObjectRequest& request)
{
    const auto name = requiredTemplateName(request);
    if (!isUserTempName(name.c_str()))
        request.refuse(MOX_INVALID_PARAMETER, "Import failed: Template name should not be same as default Templates");
    const auto transfer = getTemplateTransferArgs(request, name);
    // An empty path is refused here for imports only; exports leave it to the later checks.
    if (!*transfer.remotePath)
        request.refuse(MOX_INVALID_PARAMETER, emptyParameter);
    if (const int32_t code = importTemplate(transfer))
        request.refuse(securityError(code, wordOfValue(importTexts, code, "Import failed")));
    raiseTemplateEvent("Imported", name);
}

// Default templates may be exported, so there is no check for their names as in the import.
void cryptoCfgExport(const ObjectRequest& request)
{
    const auto name = requiredTemplateName(request);
    if (const int32_t code = exportTemplate(getTemplateTransferArgs(request, name)))
        request.refuse(securityError(code, wordOfValue(exportTexts, code, "Export failed")));
    raiseTemplateEvent("Exported", name);
}

} // namespace mox

// Returns the code of the first argument that its platform check rejects, in the order template
// name, remote path, host and user. The pointer itself must not be NULL.
int32_t isValidInputArgs(const TemplateTransferArgs* arguments)
{
    using namespace mox;
    return secValidateFilename(arguments->templateName) != 0 ? BAD_NAME
           : secValidateFilename(arguments->remotePath) != 0 ? BAD_PATH
           : secValidateHostname(arguments->host) != 0       ? BAD_HOST
           : secValidateUsername(arguments->user) != 0       ? BAD_USER
                                                             : TRANSFERRED;
}
