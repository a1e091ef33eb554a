// SupportSave: collects the switch's support data and sends it to a server.
#include <sys/wait.h>

#include <cstring>
#include <mutex>

#include "core/kit/provider.h"
#include "core/requests/execute.h"
#include "core/requests/extrinsic.h"
#include "platform/application_error.h"
#include "platform/log.h"
#include "platform/system/child.h"
#include "providers/operations/classes.h"
#include "providers/operations/transfer_connection.h"
#include "tarix/fup_status.h"
#include "tarix/switch.h"

using namespace mox;

namespace {

constexpr std::chrono::hours longestRun{6};

// Whether the request asks for the reduced set of support data.
bool isReduced(const MOX_Instance& connection)
{
    const auto option = findText(connection, ZORVANT_CONNECTION_OPTION_ID);
    if (option && option != "frudump")
        MOX_LOG(Debug, "Option value is incorrect");
    return option == "frudump";
}

// Returns what is wrong with the protocol or the password, or NULL.
const char* faultOf(const TransferConnection& connection)
{
    const std::string_view protocol = connection.protocol;
    if (protocol != "ftp" && protocol != "scp" && protocol != "sftp")
        return "Invalid protocol value - only ftp/scp/sftp is supported";
    if (connection.password.empty() && protocol != "ftp")
        return "Password value is incorrect ";
    return nullptr;
}

// Returns the lock of the current logical switch, which collects its data for only one request at a time.
std::mutex& turnOfSwitch()
{
    static std::mutex turns[128];
    return turns[static_cast<size_t>(getMySwitch()) % std::size(turns)];
}

// The command line of the tool. It contains the password, so no log may show it.
class Command {
public:
    Command(const TransferConnection& to, bool isSerial, bool isReduced)
    {
        words.reserve(20); // the vector must not grow, which would leave a copy of the password behind
        words = {"/tarix/cliexec/supportsave", "-n", "-u", to.user, "-h", to.host, "-d", to.path, "-l", to.protocol};
        if (!to.port.empty())
            add({"-b", to.port});
        add({"-t", "3"});
        if (!to.password.empty()) {
            add({"-p"});
            words.push_back(to.password);
        }
        if (isSerial)
            add({"-s"});
        if (isReduced)
            add({"-i", "frudump.conf"});
    }
    ~Command()
    {
        for (auto& word : words)
            explicit_bzero(word.data(), word.size());
    }
    Command(const Command&) = delete;
    Command& operator=(const Command&) = delete;

    int run() const
    {
        const OthersMayRun whileWaiting;
        const std::lock_guard turn(turnOfSwitch()); // never held together with the lock of all requests
        return runChild(words, {.timeLimit = longestRun}).status;
    }

private:
    void add(std::initializer_list<std::string> more) { words.insert(words.end(), more); }

    std::vector<std::string> words;
};

mox_obj_err_t errorOf(int status)
{
    char text[1024] = "";
    if (WIFSIGNALED(status))
        copyText(text, "Supportsave operation failed due to unexpected close");
    else if (ss_error_string(status, text, sizeof text) == 0)
        copyText(text, "Supportsave operation failed");
    return applicationError(status, text);
}

} // namespace

MOX_Result mox::mox_SupportSave(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    const auto input = methodInput(session, operation, ZORVANT_CONNECTION_ID.name,
                                   "Invalid Class Name - Zorvant_Connection class expected");
    if (!input.object)
        return failure(input.result.code);
    auto& object = *input.object;
    TransferConnection connection;
    if (!mox_ValidateConnectionInstance(session, object, connection))
        return success();
    if (const char* fault = faultOf(connection)) {
        addObjectError(session, object, libraryError(MOX_INVALID_PARAMETER, fault));
        return success();
    }
    const bool isSerial = findInteger(object, ZORVANT_CONNECTION_SSMETHOD_ID).value_or(0);
    const bool reduced = isReduced(object);
    const Command command(connection, isSerial, reduced);
    MOX_LOG(Debug, "Supportsave to %s:%s", connection.host.c_str(), connection.path.c_str());
    if (const int status = command.run(); status != 0) {
        addOperationError(session, object, MOX_OP_EXTRINSIC, errorOf(status));
        return success();
    }
    MOX_LOG(Debug, "%s", reduced ? "Mini Supportsave Success" : "Supportsave Success");
    addResult(*operation, withoutPassword(session, object));
    return success();
}
