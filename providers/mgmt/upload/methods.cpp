// The methods of the support upload: its defaults, a run at once, and the inventory archive.
#include <unistd.h>

#include <mox/support_upload.h>

#include "core/kit/method_objects.h"
#include "core/kit/required.h"
#include "core/requests/extrinsic.h"
#include "platform/application_error.h"
#include "platform/daemon_request.h"
#include "platform/guards.h"
#include "platform/log.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "providers/mgmt/stored_settings.h"
#include "providers/mgmt/upload/classes.h"
#include "tarix/security.h"

namespace mox {
namespace {

constexpr char inventoryFile[] = "/var/log/inventory.tar.gz";
constexpr char wrongAction[] = "Action value is incorrect";
constexpr DaemonMessage collectNow{.service = "tessilor", .number = 21, .replyRoom = 4, .seconds = 10};
constexpr DaemonMessage sendNow{.service = "tessilor", .number = 22, .replyRoom = 4, .seconds = 10};

MOX_Instance& inputOf(MOX_Session* session, MOX_Operation* operation, const char* className)
{
    const auto input =
        methodInput(session, operation, className, format("Invalid Class Name - %s class expected", className));
    if (!input.object)
        throw Failure{failure(input.result.code)};
    return *input.object;
}

// Finds the action by its name, which is the same in the parameters of both methods.
const MOX_Property& actionOf(const ObjectRequest& request, const char* noValue)
{
    const auto* action = find(request.instance, ZORVANT_VELQUIST_ACTION_ID);
    if (!action)
        request.refuse(MOX_MISSING_KEY, "Missing Action property");
    if (!findText(request.instance, *action->id))
        refuseProperty(request, *action->id, libraryError(MOX_INVALID_PARAMETER, noValue));
    return *action;
}

[[noreturn]] void refuseAction(const ObjectRequest& request, const MOX_Property& action)
{
    MOX_LOG(Trace, "Invalid action: %s", action.value.string);
    refuseProperty(request, *action.id, libraryError(MOX_INVALID_PARAMETER, wrongAction));
}

[[noreturn]] void refuseService(const ObjectRequest& request, const char* text, int32_t code = -1)
{
    request.refuse(applicationError(code, text));
}

void checkStatus(const ObjectRequest& request, int32_t status, const char* ifNegative)
{
    if (status < 0)
        refuseService(request, ifNegative);
    if (status > 0)
        refuseService(request, "Velquist operation failed", status);
}

void runNow(const ObjectRequest& request, const DaemonMessage& message)
{
    if (const LogicalSwitchGuard context(0); getVQState() == 0)
        refuseService(request, "Velquist service is not enabled");
    const auto reply = askDaemon(message, RecordWriter(4));
    checkStatus(request, reply.status, "Velquist operation failed.");
    if (reply.reader().i32() != 0)
        refuseService(request, "Velquist service is already in progress. Please try after some time.");
}

// Encodes the inventory archive. Returns NULL on success, otherwise the reason of the failure.
const char* encodeInventory(char*& text)
{
    if (access(path(inventoryFile).c_str(), F_OK) != 0)
        return "Inventory file is not found";
    const auto archive = readFile(inventoryFile);
    if (!archive || archive->size() > INT32_MAX)
        return "Failed to read Inventory file";
    if (archive->empty())
        return "Inventory file is empty";
    text = sec_base64Encode(archive->data(), static_cast<int>(archive->size()));
    return text ? nullptr : "Failed to encode Inventory file";
}

} // namespace
} // namespace mox

int32_t vq_encodeInventory(char** text)
{
    if (!text)
        return -1;
    const char* problem =
        mox::guardedWith("Failed to allocate Inventory file", [&] { return mox::encodeInventory(*text); });
    if (problem)
        *text = strdup(problem);
    return problem ? -1 : 0;
}

MOX_Result mox::mox_VelQuistConfig(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    const ObjectRequest request(session, inputOf(session, operation, "Zorvant_velquist"), MOX_OP_EXTRINSIC);
    const auto& action = actionOf(request, "Action value is incorrect ");
    if (textOf(action) == "default")
        checkStatus(request, vqConfigDefault(), "Velquist default configuration failed.");
    else if (textOf(action).starts_with("collect"))
        runNow(request, collectNow);
    else if (textOf(action).starts_with("send"))
        runNow(request, sendNow);
    else
        refuseAction(request, action);

    addResult(*operation, cloneOf(request));
    return success();
}

MOX_Result mox::mox_VelQuistInventory(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    const ObjectRequest request(session, inputOf(session, operation, "Zorvant_velquistInventory"), MOX_OP_EXTRINSIC);
    if (const auto& action = actionOf(request, wrongAction); textOf(action) != "inventory")
        refuseAction(request, action);

    char* encoded = nullptr;
    const int32_t status = vq_encodeInventory(&encoded);
    const Allocated<char> text(encoded);
    if (status != 0)
        request.refuse(MOX_NO_RESOURCES, encoded ? encoded : "");
    addStatusResult(session, targetWwn, *operation, ZORVANT_VELQUISTINVENTORYOUTPUT_ID,
                    ZORVANT_VELQUISTINVENTORYOUTPUT_RESULT_ID, encoded);
    return success();
}
