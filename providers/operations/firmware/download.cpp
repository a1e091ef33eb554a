// FirmwareDownload and Zorvant_Activate: start the platform's commands that download and activate firmware. The
// commands continue after the reply; the status objects show their progress.
#include <sys/wait.h>

#include <cstdlib>
#include <mutex>

#include <mox/classes/chassis_blades.h>
#include <mox/classes/operations.h>
#include <mox/maintenance.h>

#include "core/kit/provider.h"
#include "core/requests/execute.h"
#include "core/requests/extrinsic.h"
#include "platform/application_error.h"
#include "platform/events.h"
#include "platform/log.h"
#include "platform/system/awaited_child.h"
#include "platform/system/caller.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "providers/operations/download_files.h"
#include "providers/operations/firmware/classes.h"
#include "providers/operations/firmware/parameters.h"
#include "providers/operations/firmware/silent_tool.h"
#include "tarix/fup_history.h"
#include "tarix/fup_status.h"

using namespace mox;

namespace {

constexpr uint32_t activationEvent = 0x460039;
constexpr char nothingToActivate[] = "No need to activate firmware";
constexpr char stillSilent[] = "The activation of the firmware has not announced its reboot in time";

std::mutex turns; // one download or activation at a time: they share a partition and the status files

Awaited activateFirmware(const MOX_Session& session, const char* option)
{
    const CallerEnvironment caller(session);
    const OthersMayRun whileWaiting;
    return startAndAwait({"/tarix/cliexec/firmwareactivate", option}, "going down for reboot to Activate firmware",
                         std::chrono::minutes(10));
}

// The command line of a firmware tool. Its last argument contains the password, so no log may show it.
class Command {
public:
    explicit Command(const FirmwareRequest& request)
    {
        if (request.sync) {
            add({path("/tarix/cliexec/firmwaresync"), "-f"});
            return;
        }
        if (request.cleanInstall)
            add({path("/tarix/cliexec/firmwarecleaninstall"), "-f"});
        else
            add({path("/tarix/cliexec/firmwaredownload"), "-R"});
        if (request.staged)
            add({"-r"});
        add({"-p", request.protocol});
        if (!request.port.empty() && !request.cleanInstall)
            add({"-m", request.port});
        add({request.host + ',' + request.user + ',' + request.path + ','});
        words.back() += request.password;
    }
    ~Command() { explicit_bzero(words.back().data(), words.back().size()); }
    Command(const Command&) = delete;
    Command& operator=(const Command&) = delete;

    // Starts the tool without waiting for its end. Returns the wait status of the start, or -1 if there is no such
    // tool.
    int launch() const
    {
        if (eaccess(words[launcherWords].c_str(), X_OK) != 0)
            return -1;
        const auto mark = markOfStatus();
        const auto launched = runChild(words);
        if (launched.succeeded())
            rememberTool(launched.output.substr(0, launched.output.find('\n')), mark);
        return launched.status;
    }

private:
    void add(std::initializer_list<std::string> more) { words.insert(words.end(), more); }

    // The shell only starts the tool in the background and prints its process id. It passes the arguments on unchanged.
    std::vector<std::string> words{"sh", "-c", "\"$@\" >/dev/null 2>&1 & echo $!", "sh"};
    const size_t launcherWords = words.size();
};

class FirmwareDownload {
public:
    FirmwareDownload(MOX_Session* session, MOX_Operation& operation) : session(session), operation(operation) {}

    void run()
    {
        for (int32_t i = 0; i < operation.objects.count; ++i)
            take(operation.objects.instances[i]);
        takeOverDownloadFiles();
        removeFile(firmwareRefusal);
        if (isFirmwareBusy()) {
            writeFixedFile(firmwareCheckLocked, "", FileReaders::Everyone);
            fail(-1, "Another Firmwaredownload is already running.");
        }
        removeFile(firmwareCheckLocked);
        if (!parameters)
            failToPoll(MOX_INVALID_PARAMETER, "Missing Zorvant_FwdlParams object");
        FirmwareRequest request;
        mox_ValidateFwdlParamsInstance(session, *parameters, request);
        if (request.activate)
            activate();
        else
            launch(request);
        addResult(operation, withoutPassword(session, *parameters));
        MOX_LOG(Debug, "%s",
                request.cleanInstall ? "firmwaredownload cleaninstall Success" : "firmwaredownload Success");
    }

private:
    [[noreturn]] static void failToPoll(int32_t code, std::string_view text)
    {
        mox_add_validation_err(text);
        fail(code, text);
    }

    [[noreturn]] void refuse(MOX_Instance& object, int32_t opcode, const mox_obj_err_t& error,
                             const char* whenPolled = nullptr) const
    {
        const char* text = error.platform.rc != 0 ? error.platform.desc : error.library.desc;
        mox_add_validation_err(whenPolled ? whenPolled : text);
        addOperationError(session, object, opcode, error);
        throw Failure{success()};
    }

    void takeOne(MOX_Instance*& place, MOX_Instance& object, const MOX_ClassId& id) const
    {
        if (std::exchange(place, &object))
            refuse(object, MOX_OP_EXTRINSIC, libraryError(MOX_INVALID_CLASS, format("Duplicate %s class", id.name)));
    }

    void take(MOX_Instance* object)
    {
        if (!object)
            fail(MOX_INVALID_PARAMETER, "Null object passed");
        const std::string_view name = object->classId.name;
        if (name.starts_with(ZORVANT_CONNECTION_ID.name))
            return takeOne(connection, *object, ZORVANT_CONNECTION_ID);
        if (name.starts_with(ZORVANT_FWDLPARAMS_ID.name))
            return takeOne(parameters, *object, ZORVANT_FWDLPARAMS_ID);
        if (!name.starts_with(ZORVANT_BLADE_ID.name))
            refuse(*object, MOX_OP_EXTRINSIC,
                   libraryError(MOX_INVALID_CLASS,
                                "Only Zorvant_FwdlParams Zorvant_Connection and Zorvant_Blade objects are expected"),
                   "Requested classname is invalid");
        if (!find(*object, ZORVANT_BLADE_SLOTNUMBER_ID))
            refuse(*object, MOX_OP_NONE, libraryError(MOX_MISSING_KEY, "Slot No is absent"));
    }

    [[noreturn]] void refuseAsNotStarted() const
    {
        refuse(connection ? *connection : *parameters, MOX_OP_NONE,
               applicationError(-1, "popen to execute Firmwaredwonload failed"));
    }

    void activate() const
    {
        raiseEvent({activationEvent, LoggedEvent::AUDITED});
        const auto outcome = activateFirmware(*session, "-f");
        if (outcome == Awaited::NotStarted)
            refuseAsNotStarted();
        if (outcome != Awaited::Said)
            failToPoll(-1, outcome == Awaited::Ended ? nothingToActivate : stillSilent);
    }

    void launch(const FirmwareRequest& request) const
    {
        const CallerEnvironment caller(*session);
        const int status = Command(request).launch();
        if (status == -1)
            refuseAsNotStarted();
        if (status != 0)
            refuse(*parameters, MOX_OP_EXTRINSIC,
                   applicationError(status, WIFSIGNALED(status)
                                                ? "Firmwaredwonload operation failed due to unexpected close"
                                                : "Firmwaredownload operation failed"));
    }

    MOX_Session* const session;
    MOX_Operation& operation;
    MOX_Instance* parameters = nullptr;
    MOX_Instance* connection = nullptr;
};

void setAction(PropertySet& set)
{
    if (set.integer() != 1)
        return set.stop(failure(MOX_NOT_SUPPORTED, "Operation not supported"));
    switch (activateFirmware(*set.session, "-r")) {
    case Awaited::NotStarted:
        return addObjectError(set.session, set.instance,
                              applicationError(-1, "popen to execute firmwareactivate failed"));
    case Awaited::Ended:
        set.refuse(MOX_NOT_SUPPORTED, "No Need to Actate firmware");
    case Awaited::Silent:
        set.refuse(MOX_FAILED, stillSilent);
    case Awaited::Said:
        return;
    }
}

constexpr PropertyRule<> activateRules[] = {{ACTIVATE_ACTION, nullptr, setAction}};

} // namespace

MOX_Result mox::mox_FirmwareDownload(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    if (operation->objects.count > 3)
        return failure(MOX_INVALID_PARAMETER, "Invalid no. of objects");
    const auto turn = takeTurn(turns);
    FirmwareDownload(session, *operation).run();
    return success();
}

MOX_Result mox::mox_SetFirmwareInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const auto turn = takeTurn(turns);
    PropertySet set(session, *instance);
    return setProperties(set, activateRules);
}

int32_t mox_populate_slotbitmap(const char* slots, uint32_t* bitmap)
{
    if (!slots || !bitmap)
        return 0;
    *bitmap = *slots == '0';
    if (*bitmap)
        return 0;
    for (const char* piece = slots + strspn(slots, ","); *piece; piece += strspn(piece, ",")) {
        if (const auto slot = strtol(piece, nullptr, 10) & 63; slot < 32)
            *bitmap |= 1u << slot;
        piece += strcspn(piece, ",");
    }
    return 0;
}

int32_t mox_getSanityState(const char* host, const char* path, const char* user, const char* password, int32_t,
                           uint32_t slots, char message[1024])
{
    constexpr int32_t unknownPlatform = -2;
    int32_t platform = 0;
    if (check_local_platform(&platform) != 0)
        return unknownPlatform;
    char application[10] = "sas";
    int32_t outcome = 0;
    const int status = soft_upgrade_sanity(mox_getFwdlType() ? 0 : upgradeOfThisProcessor, "ftp", -1, host, user, path,
                                           password, platform, application, &outcome, slots);
    if (status != 0 && message)
        bestEffort(fup_sanity_status_get(message, 1024));
    return status;
}
