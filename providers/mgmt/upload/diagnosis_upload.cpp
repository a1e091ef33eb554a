// Checks the destination of an upload and starts supportsave with it.
#include <chrono>
#include <vector>

#include <mox/support_upload.h>

#include "platform/result.h"
#include "platform/system/child.h"
#include "platform/text/values.h"
#include "providers/mgmt/stored_settings.h"
#include "providers/mgmt/upload/upload.h"
#include "tarix/fup_status.h"

using namespace mox;

namespace {

constexpr int messageSize = 512;
constexpr size_t longestPassword = 127; // the tool takes no more

enum Code : int32_t {
    BAD_USER = 1,
    BAD_PASSWORD = 2,
    BAD_HOST = 3,
    BAD_PORT = 4,
    BAD_PROTOCOL = 5,
    BAD_DIRECTORY = 6,
    UNKNOWN = 8,
    FAILED = 9,
    NO_REQUEST = 10,
};

constexpr const char* texts[] = {
    "Success",
    "Invalid user name.",
    "Invalid password.",
    "Invalid server ipaddress/domain.",
    "Invalid port number.",
    "Invalid protocol.",
    "Invalid remote directory.",
    "Memory allocation failure.",
    "Unknown error.",
    "Operation failed.",
    "Invalid input parameters.",
};

int32_t explained(int32_t code, char* message)
{
    vq_err2str(code, message);
    return code;
}

// Whether a field fits on one line. The tool writes its arguments into a log.
template <size_t width>
bool isOneLine(const char (&field)[width])
{
    return !hasControlCharacter(textOfField(field));
}

int runSupportSave(const VqUploadRequest& request)
{
    const auto password = textOfField(request.password).substr(0, longestPassword);
    std::vector<std::string> command{"/tarix/cliexec/supportsave", "-n"};
    const auto add = [&](const char* option, std::string_view value) {
        command.insert(command.end(), {option, std::string(value)});
    };
    add("-u", textOfField(request.user));
    add("-h", textOfField(request.host));
    add("-d", textOfField(request.directory));
    add("-l", textOfField(request.protocol));
    // A request without a port has -1 if it has no password, and 0 if it has one.
    if (request.port != (password.empty() ? -1 : 0))
        add("-b", std::to_string(request.port));
    add("-t", "3");
    if (!password.empty())
        add("-p", password);
    add("-i", "vqs.conf");
    const auto child = runChild(command, {.timeLimit = std::chrono::hours(2)});
    return child.status;
}

} // namespace

char* vq_err2str(int32_t code, char message[512])
{
    if (message)
        copyText(message, messageSize, texts[code >= 1 && code <= NO_REQUEST ? code : UNKNOWN]);
    return message;
}

int32_t vq_validate_upload_params(const VqUploadRequest* request)
{
    if (!request)
        return NO_REQUEST;
    if (!memchr(request->host, '\0', sizeof request->host) || !vq_is_valid_host(request->host) ||
        !isPlainArgument(textOfField(request->host)))
        return BAD_HOST;
    const std::string_view protocol(request->protocol, sizeof request->protocol);
    if ((!protocol.starts_with("ftp") && !protocol.starts_with("scp") && !protocol.starts_with("sftp")) ||
        !isOneLine(request->protocol))
        return BAD_PROTOCOL;
    if (!isPlainArgument(textOfField(request->user)))
        return BAD_USER;
    if (!isOneLine(request->password))
        return BAD_PASSWORD;
    if (!isPlainArgument(textOfField(request->directory)))
        return BAD_DIRECTORY;
    return request->port < 0 || request->port > 65535 ? BAD_PORT : 0;
}

int32_t vq_upload_diagnosis(const VqUploadRequest* request, char message[512])
{
    if (!request)
        return explained(NO_REQUEST, message);
    const int status = guardedWith(-1, [&] { return runSupportSave(*request); });
    if (status == 0 || (message && ss_error_string(status, message, messageSize - 1)))
        return status;
    return explained(FAILED, message);
}

int32_t vqUploadDiag(const VqUploadRequest* request, char message[512])
{
    const int32_t refusal = vq_validate_upload_params(request);
    return refusal ? explained(refusal, message) : vq_upload_diagnosis(request, message);
}
