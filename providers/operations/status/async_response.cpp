#include "providers/operations/status/async_response.h"

#include <strings.h>

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include <mox/async.h>

#include "core/async/request_files.h"
#include "core/kit/provider.h"
#include "platform/switch/switch_records.h"
#include "platform/system/files.h"
#include "platform/system/settle.h"
#include "providers/operations/download_files.h"
#include "providers/operations/firmware/silent_tool.h"
#include "providers/operations/firmware/status.h"
#include "providers/operations/status/classes.h"
#include "tarix/fup_status.h"

namespace mox {

std::chrono::milliseconds firmwareStartTime{3000};

namespace {

constexpr char checkInProgress[] = "Firmwaredownload sanity check in-progress.";

bool isOperation(const MOX_AsyncRecord& record, std::string_view name)
{
    return strncasecmp(record.methodName, name.data(), name.size()) == 0;
}

bool isFinished(const MOX_AsyncRecord& record)
{
    const bool hasFailed = record.message[0] != '\0';
    return !hasFailed && (record.state == MOX_DONE || record.state == MOX_DELIVERED);
}

std::string mox_flattenNewlines(std::string text)
{
    std::replace(text.begin(), text.end(), '\n', '.');
    return text;
}

// ---- Files and states that the downloads leave behind

using Messages = std::vector<std::string>;

// Returns the messages of a configuration download: the lines of its file, up to the end mark.
Messages process_configdownload_status()
{
    const auto text = readFile(configDownloadMessages);
    if (!text)
        return {"Error while retriving the status"};
    if (text->empty())
        return {"configdownload status log file empty"};
    constexpr size_t longestLine = 511;
    Messages messages;
    for (size_t begin = 0; begin < text->size();) {
        const size_t end = std::min({text->find('\n', begin), begin + longestLine, text->size()});
        const auto line = text->substr(begin, end - begin);
        if (line.find(configDownloadMessages) != std::string::npos)
            break;
        if (!line.empty())
            messages.push_back(line);
        begin = end < text->size() && (*text)[end] == '\n' ? end + 1 : end;
    }
    return messages;
}

std::string firmwareCheckError()
{
    const std::string error = mox_flattenNewlines(firmwareFault());
    return error.size() > longestEmptyFault ? error : "";
}

// Whether the daemon has not yet finished the request, so that the files may still be those of the last download. A
// poll under a download's own id has no record from the daemon. The request's file tells then: it is empty from the
// moment when the daemon takes the request until the reply is there.
bool isStillWithDaemon(const MOX_AsyncRecord& record)
{
    if (record.state != 0)
        return record.state == MOX_QUEUED || record.state == MOX_IN_PROGRESS;
    return readFile(requestFile(record.id)) == "";
}

// Whether the files and the status are still those of the last download.
bool hasNotBegun(const MOX_AsyncRecord& record)
{
    return isStillWithDaemon(record) || isToolSilent();
}

bool isFirmwareBeingChecked(const MOX_AsyncRecord& record)
{
    return isThere(firmwareCheckRunning) || hasNotBegun(record);
}

bool isConfigurationUnderWay(const MOX_AsyncRecord& record)
{
    return isThere(configDownloadRunning) || isStillWithDaemon(record);
}

bool isFirmwareRefused()
{
    return isThere(firmwareRefusal) || !firmwareCheckError().empty();
}

// Whether a configuration download has failed. If it never reached the platform, it leaves a message but no code. If
// the disk was full, it leaves neither.
bool hasConfigurationFailed(const MOX_AsyncRecord& record)
{
    if (const auto outcome = readFile(configDownloadStatus))
        return atoi(outcome->c_str()) != 0;
    return isThere(configDownloadMessages) ? !process_configdownload_status().empty() : record.state == 0;
}

// ---- Status and percentage

std::string firmwareStatus(const MOX_AsyncRecord& record, const std::string& ofRecord)
{
    if (isFirmwareBeingChecked(record))
        return "in-progress";
    const int outcome = fup_status_final();
    if (outcome == upgradeRunning)
        return "in-progress";
    if (outcome == upgradeFailed || isFirmwareRefused())
        return "error";
    return outcome == upgradeCompleted ? "done" : ofRecord;
}

std::string statusOf(const MOX_AsyncRecord& record, uint32_t sessionFlags)
{
    const char* state = mox_getReqState(record.state, sessionFlags);
    const std::string status = state ? state : "Unknown";
    if (status == "queued")
        return status;
    if (isOperation(record, "FirmwareDownload"))
        return firmwareStatus(record, status);
    if (isOperation(record, "ConfigDownload"))
        return isConfigurationUnderWay(record) ? "in-progress" : hasConfigurationFailed(record) ? "error" : "done";
    return status;
}

int32_t supportSavePercentage(const MOX_AsyncRecord& record)
{
    SupportSaveProgress progress{};
    if (ss_get_progress(&progress) != -1 && record.state == MOX_IN_PROGRESS)
        return progress.percentage;
    return isFinished(record) ? 100 : 0;
}

int32_t firmwarePercentage(const MOX_AsyncRecord& record)
{
    const bool isDone = fup_status_final() == upgradeCompleted;
    return isDone && !isFirmwareBeingChecked(record) && !isFirmwareRefused() ? 100 : 0;
}

// A failed download does not count as complete, although its request is done.
int32_t configDownloadPercentage(const MOX_AsyncRecord& record)
{
    if (!isFinished(record) && isConfigurationUnderWay(record))
        return 0;
    return !hasConfigurationFailed(record) && (isFinished(record) || isThere(configDownloadStatus)) ? 100 : 0;
}

int32_t finishedPercentage(const MOX_AsyncRecord& record)
{
    return isFinished(record) ? 100 : 0;
}

int32_t mox_getPercentageStatus(const MOX_AsyncRecord& record)
{
    constexpr struct {
        std::string_view operation;
        int32_t (*percentage)(const MOX_AsyncRecord&);
    } table[] = {
        {"SupportSave", supportSavePercentage},       {"FirmwareDownload", firmwarePercentage},
        {"CLICommand", finishedPercentage},           {"VelQuist", finishedPercentage},
        {"ConfigDownload", configDownloadPercentage}, {"PortDecommission", finishedPercentage},
    };
    for (const auto& row : table) {
        if (isOperation(record, row.operation))
            return row.percentage(record);
    }
    return 0;
}

// ---- Messages

// Returns the message for a step that ends an upgrade, or NULL for any other step.
const char* finalText(const FirmwareStep& step)
{
    switch (step.message >> 8 & 0xff) {
    case 0xbf:
        return "Firmwaredownload command has completed successfully on CP(s). "
               "Upgrade on extension blade(s) may still be in progress.";
    case 0xc3:
        return "Firmwaredownload command has completed successfully on CP(s). DP(s) upgrade may still be in progress.";
    case 0x8a:
        return "Firmwaredownload command has completed successfully.";
    default:
        return nullptr;
    }
}

// ---- The properties

class StatusGet : public PropertyGet {
public:
    StatusGet(MOX_Session* session, MOX_Instance& instance, const MOX_AsyncRecord& record, bool isNew)
        : PropertyGet(session, instance), record(record), isNew(isNew)
    {
    }

    // Shows messages as a value map, whatever type the class declares.
    void messages(const Messages& texts)
    {
        std::vector<MapEntry> entries;
        for (const auto& text : texts)
            entries.push_back({"message", text});
        valueAs(mox_ptype_valuemap_array, entries);
    }

    const MOX_AsyncRecord& record;
    const bool isNew;   // whether the library makes the object; otherwise a client has asked for it
    std::string status; // empty until getStatus has found it
};

void getStatus(StatusGet& get)
{
    get.status = statusOf(get.record, get.session->flags);
    get.value(std::string_view(get.status));
}

void getElapsedTime(StatusGet& get)
{
    get.value(static_cast<int32_t>(get.record.changedAt - get.record.startedAt));
}

void getPercentage(StatusGet& get)
{
    get.value(isRestSession(get.session) ? mox_getPercentageStatus(get.record) : 0);
}

void getOperation(StatusGet& get)
{
    get.value(isRestSession(get.session) ? get.record.methodName : " ");
}

// Shows the steps of an upgrade as messages. If a step has failed, the request fails with its text.
void getUpgrade(StatusGet& get)
{
    Messages messages;
    char text[4096] = "";
    bestEffort(qev_fwdl_sanity_warn_get(text, sizeof text));
    if (const auto warning = mox_flattenNewlines(text); warning.size() > longestEmptyWarning)
        messages.push_back(warning);
    const auto steps = firmwareSteps();
    if (!steps.isCounted)
        return get.unsupported();
    for (const auto& step : steps.all) {
        if (isUnread(step))
            continue;
        if ((step.message & 0xff) == 0x1e)
            return get.stop(failure(-1, "Firmware download failed - New image has not been committed"));
        if (step.text.find("failed") != std::string::npos)
            return get.stop(failure(-1, step.text));
        const char* final = finalText(step);
        messages.push_back(final ? final : step.text);
    }
    get.messages(messages);
}

// Shows the start of a firmware download. The daemon refuses it if another one is running, and then removes the
// request's file. This looks as soon as the daemon has decided, since the next download's request has the same file.
void getFirmwareStart(StatusGet& get)
{
    const auto file = requestFile(get.record.id);
    constexpr std::chrono::milliseconds step{50};
    for (auto left = firmwareStartTime; left > left.zero() && readFile(file) == ""; left -= step)
        letSettle(step);
    const bool isRefused = !isThere(file.c_str());
    if (isRefused && (check_fwdl_status() == 0 || (isThere(firmwareCheckRunning) && isThere(firmwareCheckLocked))))
        return get.stop(failure(-1, "Another Firmwaredownload is already running."));
    get.messages({checkInProgress});
}

void getFirmwareOutcome(StatusGet& get)
{
    if (get.status == "queued")
        return getFirmwareStart(get);
    if (hasNotBegun(get.record))
        return get.messages({checkInProgress});
    if (isThere(firmwareRefusal))
        return get.stop(failure(MOX_INVALID_PARAMETER, readFile(firmwareRefusal).value_or("")));
    if (const auto error = firmwareCheckError(); !error.empty())
        return get.stop(failure(-1, error));
    if (isThere(firmwareCheckRunning))
        return get.messages({checkInProgress});
    getUpgrade(get);
}

void getFirmwareMessages(StatusGet& get)
{
    if (!isOperation(get.record, "FirmwareDownload")) {
        if (get.isNew)
            get.unsupported();
        return;
    }
    if (get.isNew)
        return getFirmwareOutcome(get);
    if (isFirmwareBeingChecked(get.record))
        return get.messages({checkInProgress});
    if (const auto refusal = readFile(firmwareRefusal))
        return get.messages({*refusal});
    if (const auto error = firmwareCheckError(); !error.empty())
        return get.stop(failure(-1, error));
    const auto steps = firmwareSteps();
    if (!steps.isCounted)
        return get.unsupported();
    Messages messages;
    for (const auto& step : steps.all) {
        if (!isUnread(step))
            messages.push_back(step.text);
    }
    get.messages(messages);
}

// Shows the output of a command, which is in the request's file.
void getCommandOutput(StatusGet& get)
{
    if (!get.isNew)
        return;
    if (!isRestSession(get.session) || !isOperation(get.record, "CLICommand") || !isFinished(get.record))
        return get.unsupported();
    const auto output = readFile(requestFile(get.record.id));
    if (!output)
        fail(-1, "Async Object Creation Error");
    if (!output->empty())
        get.value(std::string_view(*output));
}

void getConfigDownloadMessages(StatusGet& get)
{
    if (!isOperation(get.record, "ConfigDownload"))
        return get.unsupported();
    if (get.status == "queued")
        return get.messages({"configdownload request queued"});
    if (isConfigurationUnderWay(get.record))
        return get.messages({"configdownload is in progress"});
    get.messages(process_configdownload_status());
}

constexpr PropertyRule<StatusGet> rules[] = {
    {ASYNCRESPONSE_CREATIONCLASSNAME, [](StatusGet& get) { get.value(ZORVANT_ASYNCRESPONSE_ID.name); }},
    {ASYNCRESPONSE_ID, [](StatusGet& get) { get.value(get.record.id); }},
    {ASYNCRESPONSE_STATUS, getStatus},
    {ASYNCRESPONSE_ELAPSEDTIME, getElapsedTime},
    {ASYNCRESPONSE_APPLICATIONNAME, [](StatusGet& get) { get.value(get.record.appName); }},
    {ASYNCRESPONSE_PERCENTAGECOMPLETE, getPercentage},
    {ASYNCRESPONSE_OPERATION, getOperation},
    {ASYNCRESPONSE_FIRMWAREDOWNLOADSTATUS, getFirmwareMessages},
    {ASYNCRESPONSE_CLICOMMAND, getCommandOutput},
    {ASYNCRESPONSE_CONFIGDOWNLOADSTATUS, getConfigDownloadMessages},
};

} // namespace
} // namespace mox

using namespace mox;

MOX_Result mox_createAsyncResponseObject(MOX_Session* session, const MOX_AsyncRecord* record, MOX_Instance** out)
{
    if (!session || !out || !record)
        return failure(MOX_INVALID_PARAMETER, "Invalid input");
    *out = nullptr;
    return guarded([&] {
        auto object = newObject(session, switchWwn().data(), ZORVANT_ASYNCRESPONSE_ID);
        check(MOX_AddAllProperties(session, object.get()));
        StatusGet get(session, *object, *record, true);
        const auto result = getProperties(get, rules);
        *out = object.release(); // returned even on failure, since it shows the outcome of the operation
        return result;
    });
}

MOX_Result mox::mox_GetAsyncResponseInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    MOX_Property* id = nullptr;
    const auto found = MOX_GetProperty(session, instance, &ZORVANT_ASYNCRESPONSE_ID_ID, &id);
    if (failed(found) || id->value.uint32 == 0) {
        addOperationError(session, *instance, MOX_OP_GET, libraryError(MOX_MISSING_KEY, "Missing ID Property"));
        return found;
    }
    MOX_AsyncRecord question{};
    MOX_AsyncRecord record{};
    question.id = static_cast<int32_t>(id->value.uint32);
    question.requestType = MOX_REQUEST_ASYNC;
    if (mox_getAsyncStatus(session, &question, &record) != 0 || record.replyStatus != MOX_ACCEPTED) {
        addOperationError(session, *instance, MOX_OP_GET,
                          libraryError(MOX_FAILED, "Cannot retrieve async status, id may be invalid"));
        return success();
    }
    StatusGet get(session, *instance, record, false);
    return getProperties(get, rules);
}
