#include "providers/operations/firmware/parameters.h"

#include "core/kit/required.h"
#include "platform/log.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/operations/download_files.h"
#include "providers/operations/firmware/classes.h"
#include "providers/operations/firmware/silent_tool.h"
#include "tarix/config.h"
#include "tarix/fup_status.h"

namespace mox {
namespace {

constexpr size_t longestWord = 127; // protocol, user
constexpr size_t longestPassword = 128;
constexpr size_t longestPath = 1024;

bool isPlain(std::string_view text, size_t longest)
{
    return text.size() <= longest && !hasControlCharacter(text) &&
           text.find_first_of(specialCharacters) == std::string_view::npos;
}

bool isOneOf(std::string_view text, std::initializer_list<std::string_view> words, Match match)
{
    return std::ranges::any_of(words, [&](std::string_view word) { return matchesWord(text, word, match); });
}

class Reading : public ObjectRequest {
public:
    Reading(MOX_Session* session, MOX_Instance& object, FirmwareRequest& out)
        : ObjectRequest(session, object, MOX_OP_NONE), out(out)
    {
    }

    void takeFlags() const
    {
        out.staged = findInteger(instance, ZORVANT_FWDLPARAMS_STAGEDDOWNLOAD_ID) == 1;
        out.sync = findInteger(instance, ZORVANT_FWDLPARAMS_FIRMWARESYNC_ID) == 1;
        if (const auto activate = findInteger(instance, ZORVANT_FWDLPARAMS_FIRMWAREACTIVATE_ID)) {
            if (out.staged)
                refusePoll("Invalid staged-download and firmware-activate cannot be provided together");
            out.activate = activate == 1;
        }
        if (const auto clean = findInteger(instance, ZORVANT_FWDLPARAMS_CLEANINSTALL_ID)) {
            if (out.staged || out.activate || out.sync)
                refusePoll("Invalid Options. staged-download and firmware-activate firmware-sync cannot be provided "
                           "with clean-install.");
            out.cleanInstall = clean == 1;
        }
    }

    void takeProtocol() const
    {
        const std::string supported =
            out.cleanInstall ? "Only ftp/scp/sftp is supported" : "Only ftp/scp/sftp/http is supported";
        const auto protocol = findText(instance, ZORVANT_FWDLPARAMS_PROTOCOL_ID);
        if (!protocol) {
            if (needsServer())
                refusePoll("Protocol value missing. " + supported + '.');
            return;
        }
        if (!isPlain(*protocol, longestWord) || !isOneOf(*protocol, {"ftp", "scp", "sftp", "http"}, Match::Leading))
            refuseBoth("Invalid protocol value. " + supported, "Invalid protocol value. " + supported + '.');
        int32_t isSecure = 0;
        if (configInit() < 0 || configGet("cfgload.secure", CONFIG_INT32, &isSecure) < 0)
            refuseBoth("Error in configGet");
        if (isSecure && isOneOf(*protocol, {"ftp", "http"}, Match::Leading))
            refuseBoth("Secure mode is enabled. Please use SCP or SFTP for firmwaredownload");
        if (out.cleanInstall && protocol->starts_with("http"))
            refusePoll("Invalid protocol value. http is not supported for clean-install.");
        out.protocol = *protocol;
    }

    void takePort() const
    {
        const auto port = findInteger(instance, ZORVANT_FWDLPARAMS_PORT_ID);
        if (!port)
            return;
        if (!isOneOf(out.protocol, {"scp", "sftp", "http"}, Match::Leading))
            refusePoll("Port option is only supported for SCP ,SFTP or http protocol.");
        if (*port < 1 || *port > 65535)
            refusePoll("Invalid port number. Valid range of port is 1-65535.");
        out.port = std::to_string(*port);
    }

    void takeHost() const
    {
        out.host = given(ZORVANT_FWDLPARAMS_HOSTIP_ID);
        if (out.host.empty() && needsServer())
            refusePoll("Host IP value is incorrect.");
        // The tools get the host in one argument with other fields, separated by commas.
        const bool isOneField = out.host.find_first_of(", ") == std::string::npos;
        if (!out.host.empty() && !(isOneField && isHost(out.host))) {
            MOX_LOG(Trace, "Ip address/domain verification failed");
            refuseBoth("Ip address/domain verification failed", "Ip address/domain verification failed.");
        }
    }

    void takeUser() const
    {
        out.user = given(ZORVANT_FWDLPARAMS_USER_ID);
        if (out.user.empty() && needsServer() && !protocolIs({"http"}))
            refuseBoth("Missing user name property", "Missing user name property.", MOX_MISSING_KEY);
        if (!isPlain(out.user, longestWord))
            refuseBoth("Invalid Username value");
        if (protocolIs({"scp", "sftp", "http"}) && isAnonymous())
            refusePoll("User name cannot be anonymous for scp/sftp/http protocol.");
    }

    void takePassword() const
    {
        const bool isNeeded = protocolIs({"scp", "sftp"}) || (protocolIs({"http"}) && out.user.size() >= 3);
        const auto* property = find(instance, ZORVANT_FWDLPARAMS_PASSWORD_ID);
        if (!property) {
            if (isNeeded && needsServer())
                refuseBoth("Missing Password property", "Missing password property.", MOX_MISSING_KEY);
            return;
        }
        const auto password = textOf(*property);
        const bool isChecked = isNeeded || (protocolIs({"ftp"}) && !isAnonymous());
        if (isChecked && (password.empty() || password.size() > longestPassword))
            refuseBoth("Password value is incorrect ", "Password value is incorrect.");
        out.password = password;
    }

    void takePath() const
    {
        out.path = given(ZORVANT_FWDLPARAMS_PATH_ID);
        if (out.path.empty() && needsServer())
            refuseBoth("Missing Path property", "Missing path property.", MOX_MISSING_KEY);
        if (!isPlain(out.path, longestPath)) {
            mox_add_validation_err("Path value is incorrect.");
            refuseProperty(*this, ZORVANT_FWDLPARAMS_PATH_ID,
                           libraryError(MOX_INVALID_PARAMETER, "Path value is incorrect "));
        }
    }

    // Refuses a synchronisation or an activation if the request has other parameters too.
    void checkAlone() const
    {
        const bool hasMore = out.staged || !out.host.empty() || !out.user.empty() || !out.protocol.empty() ||
                             !out.password.empty() || !out.port.empty();
        if (out.sync && (hasMore || out.activate))
            refuseBoth("Invalid input parameters for firmwaresync.", "Invalid input parameters for  firmwaresync.");
        if (out.activate && hasMore)
            refuseBoth("Invalid input parameters for firmwareactivate.");
    }

private:
    bool needsServer() const { return !out.sync && !out.activate; }
    bool isAnonymous() const { return matchesWord(out.user, "anonymous", Match::AnyCase); }
    bool protocolIs(std::initializer_list<std::string_view> words) const
    {
        return isOneOf(out.protocol, words, Match::AnyCase);
    }

    // Returns the text of a property. A single character counts as an empty text.
    std::string_view given(const MOX_PropertyDesc& property) const
    {
        const auto text = findText(instance, property).value_or("");
        return text.size() >= 2 ? text : "";
    }

    [[noreturn]] static void refusePoll(std::string_view text)
    {
        mox_add_validation_err(text);
        throw Failure{success()};
    }

    [[noreturn]] void refuseBoth(std::string_view text, std::string_view whenPolled = {},
                                 int32_t code = MOX_INVALID_PARAMETER) const
    {
        addObjectError(session, instance, libraryError(code, text));
        refusePoll(whenPolled.empty() ? text : whenPolled);
    }

    FirmwareRequest& out;
};

} // namespace

void mox_ValidateFwdlParamsInstance(MOX_Session* session, MOX_Instance& object, FirmwareRequest& out)
{
    const Reading reading(session, object, out);
    reading.takeFlags();
    reading.takeProtocol();
    reading.takePort();
    reading.takeHost();
    reading.takeUser();
    reading.takePassword();
    reading.takePath();
    reading.checkAlone();
}

bool isFirmwareBusy()
{
    return check_fwdl_status() == 0 || isThere(firmwareCheckRunning) || isToolRunning();
}

void mox_add_validation_err(std::string_view text)
{
    takeOverDownloadFiles();
    writeFixedFile(firmwareRefusal, text, FileReaders::Everyone);
}

} // namespace mox
