// ConfigDownload: applies a configuration file, or only checks it. The file is in the request or on a server.
#include <bit>
#include <mutex>

#include <mox/classes/operations.h>
#include <mox/maintenance.h>

#include "core/kit/provider.h"
#include "core/requests/execute.h"
#include "core/requests/extrinsic.h"
#include "core/streams/escape.h"
#include "platform/allocated.h"
#include "platform/application_error.h"
#include "platform/log.h"
#include "platform/system/caller.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "providers/operations/configuration/classes.h"
#include "providers/operations/configuration/parameters.h"
#include "providers/operations/download_files.h"
#include "providers/operations/transfer_connection.h"
#include "tarix/config.h"
#include "tarix/em.h"

using namespace mox;

namespace {

constexpr char configurationFile[] = "/tmp/cfgData_mox.buf";

// ---- Why the platform has not taken a file

enum Reason : int32_t { OTHER_REASON = -1, SWITCH_ONLINE = 1 << 1 };

// The names of the reasons, indexed by the position of a reason's highest bit.
constexpr const char* reasonCodeDesc[] = {
    "",
    "SWITCH_ONLINE",
    "INVALID_VALUE",
    "UNKNOWN_KEY",
    "BLOCKED_PLATFORM",
    "BLOCKED_VERSION",
    "BLOCKED_TIME",
    "BLOCKED_ARCHITECTURE",
    "BLOCKED_DISABLED",
    "BLOCKED_LICENSE",
    "BLOCKED_HARDWARE",
    "SWITCH_REBOOT",
    "INVALID_CONFIG",
    "FAILED_TXN",
    "INVALID_KEY",
    "DUPLICATE_KEY",
    "AD_CONTEXT_ERR",
    "MISSING_FID",
};

struct Issue {
    int32_t code; // the code that the platform has returned
    Reason reason;
    std::string description;

    std::string reasonText() const
    {
        if (reason == OTHER_REASON)
            return "MOX_CFGDWLD_FAIL";
        return reasonCodeDesc[std::bit_width(static_cast<uint32_t>(reason)) - 1];
    }
};

std::string mox_formatConfigIssues(const Issue& issue)
{
    TextBuffer description;
    appendXmlText(description, issue.description);
    return format("<ConfigIssues itemCount=\"1\">\n"
                  "<ConfigIssue>\n<Severity>Error</Severity>\n<Key>MOX_CONFIG_KEY</Key>\n<Value>%d</Value>\n"
                  "<ReasonCode>%s</ReasonCode>\n<Description>%s</Description>\n</ConfigIssue>\n"
                  "</ConfigIssues>",
                  issue.code, issue.reasonText().c_str(), std::string(description.view()).c_str());
}

// ---- The download

MOX_Result failureToPoll(std::string_view text)
{
    addAsyncErrortoFile(text);
    return failure(MOX_INVALID_PARAMETER, text);
}

std::mutex downloads; // one download at a time, even while it waits for a server and lets other requests run

class ConfigDownload {
public:
    ConfigDownload(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation& operation)
        : session(session), targetWwn(targetWwn), operation(operation)
    {
    }
    ~ConfigDownload()
    {
        if (isPlaced) // otherwise it belongs to a download of another process
            removeFile(configurationFile);
        removeFile(configDownloadRunning); // removed last, when the other files are complete
    }
    ConfigDownload(const ConfigDownload&) = delete;
    ConfigDownload& operator=(const ConfigDownload&) = delete;

    void run()
    {
        takeOverDownloadFiles();
        writeFixedFile(configDownloadRunning, "", FileReaders::Everyone);
        removeFile(configDownloadMessages);
        removeFile(configDownloadStatus);
        for (int32_t i = 0; i < operation.objects.count; ++i)
            take(operation.objects.instances[i]);
        if (parameters)
            transfer = isRest ? mox_ValidateConfigDownParams(session, *parameters) : plainParameters();
        if (!parameters && !connection)
            return;
        placeFile();
        isPlaced = true;
        answer(apply());
    }

private:
    [[noreturn]] void refuse(MOX_Instance& object, const mox_obj_err_t& error) const
    {
        addAsyncErrortoFile(error.platform.rc != 0 ? error.platform.desc : error.library.desc);
        ObjectRequest(session, object, MOX_OP_EXTRINSIC).refuse(error);
    }
    [[noreturn]] void refuse(const mox_obj_err_t& error) const
    {
        refuse(parameters ? *parameters : *connection, error);
    }
    [[noreturn]] void refuse(int32_t code, std::string_view text) const { refuse(libraryError(code, text)); }

    static mox_obj_err_t errorOfPlatform(std::string_view text, int32_t code = -1)
    {
        return applicationError(code, text.empty() ? "Config download failed" : text);
    }

    void take(MOX_Instance* object)
    {
        if (!object)
            check(failureToPoll("Null object passed"));
        const std::string_view name = object->classId.name;
        if (name.starts_with(ZORVANT_CONNECTION_ID.name)) {
            if (std::exchange(connection, object))
                refuse(*object, libraryError(MOX_INVALID_CLASS, "Duplicate Zorvant_Connection class"));
            return;
        }
        if (name.starts_with(ZORVANT_CONFIGDOWNLOAD_ID.name)) {
            isRest = true;
        } else if (!name.starts_with(ZORVANT_CONFIGPARAMS_ID.name)) {
            refuse(*object,
                   libraryError(MOX_INVALID_CLASS, "Zorvant_ConfigParams or Zorvant_Connection class expected"));
        }
        if (std::exchange(parameters, object))
            refuse(*object, libraryError(MOX_INVALID_CLASS, "Duplicate Zorvant_ConfigParams class"));
    }

    ConfigTransfer plainParameters() const
    try {
        return mox_ValidateConfigParamsInstance(session, *parameters, Direction::Download);
    } catch (const Failure&) { // the reason is only on the object
        char text[256] = "";
        MOX_CheckErrors(nullptr, parameters, MOX_CHECK_PROPERTY_ERRORS, nullptr, text, sizeof text);
        addAsyncErrortoFile(text);
        throw;
    }

    void placeFile() const
    {
        if (transfer.text && connection)
            refuse(MOX_INVALID_PARAMETER, "Both buffer property and Connection class should not co-exist");
        if (connection)
            return fetchFile();
        if (!transfer.text)
            refuse(MOX_INVALID_PARAMETER, "No data to perform config download or validate.");
        if (!transfer.portToArea && transfer.text->find('\0') < transfer.text->find_last_not_of('\0') + 1)
            refuse(MOX_INVALID_PARAMETER, "Buffer property value is invalid"); // only port maps may contain a NUL
        const std::string_view text = transfer.portToArea ? std::string_view(*transfer.text) : transfer.text->c_str();
        if (!writeFixedFile(configurationFile, text))
            refuse(MOX_STORAGE_UNUSABLE, "Open File Error in Config Download");
    }

    void fetchFile() const
    {
        TransferConnection server;
        if (!mox_ValidateConnectionInstance(session, *connection, server)) {
            addAsyncErrortoFile("Invalid input parameters");
            throw Failure{success()};
        }
        const auto fetched = [&] {
            const OthersMayRun whileWaiting;
            return mox_downloadFile(server, configurationFile);
        }();
        if (!fetched.succeeded)
            refuse(*connection, errorOfPlatform(fetched.error));
    }

    void checkGatewayMode() const
    {
        const int status = cfg_validate_ag_status(configurationFile);
        if (status == GATEWAY_FILE_ON_SWITCH || status == GATEWAY_FILE_ON_CHASSIS)
            refuse(status, "Access Gateway configuration file cannot be downloaded on a Non-Access Gateway platform");
        if (status < 0)
            refuse(status, "The configuration file does not suit the Access Gateway mode of this switch");
    }

    std::optional<Issue> apply() const
    {
        uint8_t chassisWwn[8];
        if (const int status = em_GetSwitchWWN(-1, chassisWwn); status != 0)
            refuse(status, "em_GetSwitchWWN fails in Config Download");
        if (const int status = configInit(); status < 0)
            refuse(status, "Config dwnld: configInit() failed");
        const ErrorInfo errors;
        if (errors.allocated <= 0)
            refuse(-1, "Config dwnld: allocErrInfo() failed");
        if (clrErrInfo() != 0)
            refuse(-1, "Config dwnld: clrErrInfo() failed");
        checkGatewayMode();

        const CallerEnvironment caller(*session);
        char text[4096] = "";
        const int code = withCaller([&] {
            return configdownload(configurationFile, text, transfer.portToArea, transfer.validateOnly, transfer.scope,
                                  transfer.sourceFabric);
        });
        if (code == DOWNLOAD_FAILED_WITH_TEXT)
            refuse(errorOfPlatform(textOfField(text)));
        MOX_LOG(Debug, "configDownload_action retVal= %d", code);
        if (code == 0)
            return std::nullopt;
        if (code == DOWNLOAD_NEEDS_DISABLED_SWITCH)
            return Issue{code, SWITCH_ONLINE, "Switch needs to be disabled"};
        return Issue{code, OTHER_REASON, transfer.validateOnly ? "Config Validation Failed" : errors.texts()};
    }

    InstancePtr resultObject() const
    {
        MOX_Instance* object = nullptr;
        const auto result = parameters ? MOX_CloneObject(session, &object, parameters)
                                       : MOX_AllocInstance(session, targetWwn, &ZORVANT_CONFIGPARAMS_ID, &object);
        if (failed(result))
            addAsyncErrortoFile(parameters ? "ConfigDownload: Object cloning error."
                                           : "ConfigDownload: Object creation error.");
        check(result);
        return InstancePtr(object);
    }

    // Writes the outcome into the files for clients that poll, and into the reply for a client that has waited for it.
    void answer(const std::optional<Issue>& issue) const
    {
        const auto error = issue ? errorOfPlatform(issue->description, issue->code) : mox_obj_err_t{};
        const bool written =
            writeFixedFile(configDownloadStatus, std::to_string(error.platform.rc), FileReaders::Everyone);
        addAsyncErrortoFile(written || issue ? error.platform.desc : "Failed to write final status");
        auto result = resultObject();
        if (!isRest)
            showOutcome(*result, issue);
        else if (issue)
            addOperationError(session, *result, MOX_OP_EXTRINSIC, error);
        addResult(operation, std::move(result));
    }

    void showOutcome(MOX_Instance& result, const std::optional<Issue>& issue) const
    {
        const char* validated = issue ? "validation_failed" : "validation_successful";
        const char* applied = issue ? "download_failed" : "download_successful";
        set(session, result, ZORVANT_CONFIGPARAMS_STATUS_ID, transfer.validateOnly ? validated : applied);
        if (issue) {
            setTexts(property(session, result, ZORVANT_CONFIGPARAMS_REASONCODES_ID), std::vector{issue->reasonText()});
            set(session, result, ZORVANT_CONFIGPARAMS_STATUSDETAILS_ID, mox_formatConfigIssues(*issue).c_str());
        }
    }

    const std::unique_lock<std::mutex> turn = takeTurn(downloads);
    MOX_Session* const session;
    const uint8_t* const targetWwn;
    MOX_Operation& operation;
    MOX_Instance* parameters = nullptr;
    MOX_Instance* connection = nullptr;
    bool isRest = false;
    bool isPlaced = false; // whether the file, which may hold secrets, has to be removed
    ConfigTransfer transfer;
};

} // namespace

MOX_Result mox::mox_ConfigDownload(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    if (!session || !operation) {
        addAsyncErrortoFile("Invalid input parameters");
        return failure(MOX_INVALID_PARAMETER);
    }
    if (operation->objects.count > 2)
        return failureToPoll("Invalid no. of objects");
    ConfigDownload(session, targetWwn, *operation).run();
    return success();
}

MOX_Result mox_ConfigDownloadOp(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    guarded([&] { return mox::mox_ConfigDownload(session, targetWwn, operation); });
    return success();
}
