// ConfigUpload: returns the switch's configuration file in the reply.
#include <mutex>

#include "core/kit/provider.h"
#include "core/requests/extrinsic.h"
#include "platform/application_error.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "platform/text/base64.h"
#include "providers/operations/configuration/classes.h"
#include "providers/operations/configuration/parameters.h"
#include "tarix/ls.h"
#include "tarix/switch.h"

using namespace mox;

namespace {

constexpr char uploadFile[] = "/tmp/cfgData_upld.buf";
constexpr char uploaded[] = "Config upload success";

struct Upload {
    int status;
    UploadKind kind;
    int logicalSwitch = 0; // only set if the request names a fabric id
};

Upload uploadFabric(const ObjectRequest& answer, const ConfigTransfer& transfer, char* text)
{
    const int number = ls_mgr_get_ls_id(transfer.scope);
    if (number < 0)
        answer.refuse(platformError(number, "VF_ID not present", MOX_ERROR, MOX_AREA_FABRIC));
    if (transfer.portToArea == PORT_MAP_OF_FABRIC)
        return {configupload_port_to_area_map(uploadFile, 1, number), UPLOAD_PORT_MAP, number};
    return {configupload_switch(uploadFile, text, number, transfer.withZoning), UPLOAD_SWITCH, number};
}

Upload uploadScope(const ObjectRequest& answer, const ConfigTransfer& transfer)
{
    char text[256] = "";
    switch (transfer.scope) {
    case SCOPE_SWITCH:
        return {configupload_switch(uploadFile, text, getMySwitch(), transfer.withZoning), UPLOAD_SWITCH};
    case SCOPE_ALL:
        if (transfer.portToArea == PORT_MAP_OF_ALL)
            return {configupload_port_to_area_map(uploadFile, 0, 0), UPLOAD_PORT_MAP};
        return {configupload_all(uploadFile, text, 0, transfer.withZoning), UPLOAD_ALL};
    case SCOPE_CHASSIS:
        return {configupload_all(uploadFile, text, 1, transfer.withZoning), UPLOAD_CHASSIS};
    case SCOPE_VIRTUAL_FABRICS: {
        const ChildSection waitsForTools;
        const int status = ham_cfg_upload(uploadFile);
        return {status < 0 ? status : cfg_prepend_header(uploadFile), UPLOAD_VIRTUAL_FABRICS};
    }
    default:
        return uploadFabric(answer, transfer, text);
    }
}

std::string configurationOf(const ObjectRequest& answer, const ConfigTransfer& transfer)
{
    static std::mutex mutex;
    const std::lock_guard turn(mutex);
    const ErrorInfo errors;
    if (errors.allocated <= 0) // an error record with the code 0 would not count
        answer.refuse(errors.allocated != 0 ? errors.allocated : -1, "Config Upload: allocErrInfo() failed");
    if (const int status = clrErrInfo(); status != 0)
        answer.refuse(status, "Config Upload: clrErrInfo() failed");
    if (const int status = config_updown_log_init(); status != 0)
        answer.refuse(status, "Config logfile init failed");

    // The platform writes into a file that nobody else can read. It is removed in any case.
    constexpr char notOpened[] = "Config Upload: File open error";
    const ScratchFile file(uploadFile, "");
    if (!file.written)
        answer.refuse(MOX_FILE_NOT_OPENED, notOpened);
    const CallerEnvironment caller(*answer.session);
    const int switchNumber = getSwitchNo();
    const auto upload = withCaller([&] { return uploadScope(answer, transfer); });
    if (upload.status < 0) {
        raslog_post(switchNumber, UPLOAD_FAILED, upload.kind, 0);
        answer.refuse(applicationError(upload.status, errors.texts()));
    }
    raslog_post(switchNumber, UPLOAD_SUCCEEDED, upload.kind, upload.logicalSwitch);
    auto text = readFile(uploadFile);
    if (!text)
        answer.refuse(MOX_FILE_NOT_OPENED, notOpened);
    return std::move(*text);
}

} // namespace

MOX_Result mox::mox_ConfigUpload(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    if (operation->objects.count > 1)
        return failure(MOX_INVALID_PARAMETER, "Invalid no. of objects");
    ConfigTransfer transfer;
    bool isRest = false;
    if (operation->objects.count == 1) {
        auto* input = operation->objects.instances[0];
        if (!input)
            return failure(MOX_INVALID_PARAMETER, "Null object passed");
        const std::string_view name = input->classId.name;
        isRest = name.starts_with(ZORVANT_CONFIGUPLOAD_ID.name);
        if (!isRest && !name.starts_with(ZORVANT_CONFIGPARAMS_ID.name))
            ObjectRequest(session, *input, MOX_OP_EXTRINSIC)
                .refuse(MOX_INVALID_CLASS, "ConfigUpload or Zorvant_ConfigParams class expected");
        transfer = isRest ? mox_ValidateConfigUpParams(session, *input)
                          : mox_ValidateConfigParamsInstance(session, *input, Direction::Upload);
    }

    auto object = newObject(session, targetWwn, isRest ? ZORVANT_CONFIGUPLOADOUTPUT_ID : ZORVANT_CONFIGPARAMS_ID);
    auto& result = *object;
    addResult(*operation, std::move(object));
    const auto text = configurationOf(ObjectRequest(session, result, MOX_OP_EXTRINSIC), transfer);
    if (isRest) {
        set(session, result, ZORVANT_CONFIGUPLOADOUTPUT_CONFIGUPLOADSTATUS_ID, uploaded);
        set(session, result, ZORVANT_CONFIGUPLOADOUTPUT_CONFIGOUTPUTBUFF_ID, base64Encode(text).c_str());
    } else {
        set(session, result, ZORVANT_CONFIGPARAMS_STATUS_ID, uploaded);
        set(session, result, ZORVANT_CONFIGPARAMS_BUFFER_ID, text.c_str());
    }
    return success();
}
