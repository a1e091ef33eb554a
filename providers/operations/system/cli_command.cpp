// CLICommand runs a line of the command-line interface for its caller; AbortOperation ends an async request.
#include <csignal>
#include <mutex>

#include <mox/async.h>

#include "core/async/request_files.h"
#include "core/kit/method_objects.h"
#include "core/requests/execute.h"
#include "platform/system/files.h"
#include "providers/operations/system/classes.h"

using namespace mox;

namespace {

constexpr size_t longestLine = 1024;

struct Fault {
    int32_t code;
    const char* text;
};
constexpr Fault noCommand{1000, "Empty command received in the input"};
constexpr Fault wrongSize{1001, "Command size is invalid"};
constexpr Fault notExecuted{1002, "Unable to execute the command"};
constexpr Fault aborted{1004, "Operation aborted"};
constexpr Fault unsupportedCommand{1006, "Unsupported command received"};

constexpr Fault unknownRequest{1001, "Invalid message id received"};
constexpr Fault notAborted{1002, "Unable to abort the operation"};

// Returns the only input object of a method and its only property. Without them the method fails.
std::pair<MOX_Instance&, const MOX_Property&> inputOf(MOX_Session* session, MOX_Operation* operation,
                                                      const MOX_ClassId& id, const MOX_PropertyDesc& descriptor)
{
    constexpr char missing[] = "Invalid command input received";
    if (operation->objects.count == 0)
        fail(MOX_NOT_SUPPORTED, missing);
    const auto input = methodInput(session, operation, id.name);
    if (!input.object)
        throw Failure{input.result};
    const auto* property = find(*input.object, descriptor);
    if (!property)
        fail(MOX_NOT_SUPPORTED, missing);
    return {*input.object, *property};
}

// Whether a line begins with the path of a command. Only commands on the search path may run.
bool namesAPath(std::string_view line)
{
    line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
    return line.substr(0, line.find(' ')).find('/') != std::string_view::npos;
}

// Runs a line. Its output replaces the document in the request's file. If the command fails, the file is removed.
const Fault* run(MOX_Session* session, const char* line)
{
    if (!line)
        return &noCommand;
    if (!*line || strlen(line) > longestLine)
        return &wrongSize;
    if (namesAPath(line))
        return &unsupportedCommand;
    static std::mutex turns; // for requests that are not asynchronous, which share a file
    const auto turn = session->asyncId == 0 ? takeTurn(turns) : std::unique_lock<std::mutex>();
    const auto file = requestFile(session->asyncId);
    int32_t status = -1;
    if (mox_save(session->asyncId, "\n", 1) == 0) {
        const OthersMayRun whileWaiting;
        status = mox_system(session, line, file.c_str());
    }
    if (const auto output = status == 0 ? readFile(file) : std::nullopt; output && !output->empty() && output != "\n")
        return nullptr;
    removeFile(file);
    return status == SIGKILL || status == SIGTERM ? &aborted : &notExecuted;
}

} // namespace

MOX_Result mox::mox_CLICommand(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    const auto [object, line] = inputOf(session, operation, ZORVANT_CLICOMMAND_ID, ZORVANT_CLICOMMAND_CMDBUFFER_ID);
    if (const Fault* fault = run(session, line.value.string))
        addOperationError(session, object, MOX_OP_EXTRINSIC, libraryError(fault->code, fault->text));
    return success();
}

// Aborts an async request. The daemon checks whether the caller may do that.
MOX_Result mox::mox_AbortOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    const auto [object, id] =
        inputOf(session, operation, ZORVANT_ABORTOPERATION_ID, ZORVANT_ABORTOPERATION_MESSAGEID_ID);
    MOX_AsyncRecord question{};
    MOX_AsyncRecord reply{};
    question.id = static_cast<int32_t>(integerOf(id));
    question.requestType = MOX_REQUEST_ASYNC;
    const bool isKnown =
        mox_abortAsyncOperation(session, &question, &reply) == 0 && reply.replyStatus != MOX_UNKNOWN_REQUEST;
    if (!isKnown || reply.replyStatus < 0) {
        const Fault& fault = isKnown ? notAborted : unknownRequest;
        addOperationError(session, object, MOX_OP_EXTRINSIC, libraryError(fault.code, fault.text));
    }
    return success();
}
