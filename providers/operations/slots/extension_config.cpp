// ExtnCfgParams and ExtnTnlCfgParams: clear the configuration or the statistics of the extension service.
#include "platform/log.h"
#include "platform/system/caller.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "platform/text/extension_codes.h"
#include "providers/operations/slots/classes.h"
#include "providers/operations/slots/extension_errors.h"
#include "tarix/chassis.h"
#include "tarix/esm_maintenance.h"
#include "tarix/ge_port.h"
#include "tarix/product.h"

using namespace mox;
using namespace mox::diagnostics;

namespace {

// Checks the parameters of a request. Most errors are also written into a file for other programs. It only exists if
// the last request had such an error.
class Validation {
public:
    Validation(const ObjectRequest& request, const char* file) : request(request), file(file)
    {
        removeFile(file);
        if (!IsESMCapableFCIPSwitch(request.session->flags))
            refuseObject(request, MOX_NOT_SUPPORTED, "The operation is not supported on this platform.");
    }

    [[noreturn]] void refuseWithoutFile(const char* text) const { refuseObject(request, MOX_INVALID_PARAMETER, text); }

    [[noreturn]] void refuse(const char* text, const char* otherTextInFile = nullptr) const
    {
        writeFixedFile(file, otherTextInFile ? otherTextInFile : text, FileReaders::Everyone);
        refuseWithoutFile(text);
    }

    bool flag(const MOX_PropertyDesc& descriptor, const char* text, const char* otherTextInFile = nullptr) const
    {
        const auto value = findInteger(request.instance, descriptor).value_or(0);
        if (!isBoolean(value))
            refuse(text, otherTextInFile);
        return value;
    }

private:
    const ObjectRequest& request;
    const char* file;
};

struct Task {
    int32_t slot;
    std::optional<int64_t> processor; // set to reset its LAN statistics; otherwise the configuration is cleared
    EsmClearKind kind;
};

Task mox_ValidateExtnCfgParamsInstance(const ObjectRequest& request)
{
    const Validation validation(request, "/tmp/rest_extncfg_validation_err");
    const auto slot = findInteger(request.instance, ZORVANT_EXTNCFGPARAMS_SLOT_ID);
    if (!slot)
        validation.refuse("Missing slot argument in the request.");
    if (isSlotBased() ? *slot < 1 || *slot > fchassisGetNumSlots() : *slot != 0)
        validation.refuseWithoutFile("Incorrect slot argument in the request.");
    const auto processor = findInteger(request.instance, ZORVANT_EXTNCFGPARAMS_DP_ID);
    if (processor && *processor >= esm_blade_get_max_dps(esm_model_to_blade()))
        validation.refuseWithoutFile("Incorrect input value for DP id specified.");

    const bool resetLan = validation.flag(ZORVANT_EXTNCFGPARAMS_RESETLANSTATS_ID,
                                          "Invalid inputs provided for global LAN reset statistics.");
    const bool clear =
        validation.flag(ZORVANT_EXTNCFGPARAMS_CONFIGCLEAR_ID, "Invalid inputs provided for config clear.");
    const bool toDefaults =
        validation.flag(ZORVANT_EXTNCFGPARAMS_CONFIGDEFAULT_ID, "Invalid inputs provided for configuration clear.",
                        "Invalid inputs provided for config clear operation.");

    constexpr const char* onlyOne = "Incorrect inputs, only one of global LAN reset, configuration clear and "
                                    "configuration default must be provided.";
    if (resetLan && (clear || toDefaults))
        validation.refuse(onlyOne);
    if (clear && toDefaults)
        validation.refuse(
            onlyOne,
            "Incorrect inputs, only one of global LAN reset, config clear and config default must be provided");
    if (resetLan && !processor)
        validation.refuse("Missing DP id, The Global LAN statistics reset option needs additional DP ID.",
                          "Missing DP id, The Global LAN statistics reset option needs DP processor ID.");
    if ((clear || toDefaults) && processor)
        validation.refuse("Incorrect DP id in the request, its only supported for Global LAN statistics.",
                          "Incorrect DP id in the request.");
    if (!resetLan && !clear && !toDefaults)
        validation.refuse("No configuration option specified in the request.", "No config operation is specified");

    MOX_LOG(Failure, "Validate(S:%d/DP:%d): inputs Global:%d, Clear: %d, Default %d", int(*slot),
            int(processor.value_or(-1)), resetLan, clear, toDefaults);
    return {static_cast<int32_t>(*slot), processor, clear ? ESM_CLEAR : ESM_TO_DEFAULTS};
}

void mox_ValidateExtnTnlCfgParamsInstance(const ObjectRequest& request)
{
    const Validation validation(request, "/tmp/rest_extntnlcfg_validation_err");
    if (!find(request.instance, ZORVANT_EXTNTNLCFGPARAMS_ACTION_ID))
        validation.refuse("Incorrect leaf name or value in the request.",
                          "Incorrect Leaf name or value used in the request.");
    const auto action = findText(request.instance, ZORVANT_EXTNTNLCFGPARAMS_ACTION_ID);
    if (action && action != "interval-statistics-reset")
        validation.refuse("Invalid inputs provided for action leaf for the extension-tunnel operation.");
}

void requireReset(const ObjectRequest& request, int32_t code, const char* failure)
{
    if (code != 0)
        refuseAs(request, MOX_OP_GET,
                 platformError(MOX_INVALID_PARAMETER, failure + mox_esm_lasterr(code), MOX_ERROR, MOX_AREA_REST));
}

int32_t resetLanStatistics(int32_t application, const Task& task)
{
    const EsmGlobalStatsRequest request{0, ESM_RESET_LAN_STATISTICS, uint32_t(task.slot), uint32_t(*task.processor)};
    void* reply = nullptr;
    int length = 0;
    const int32_t code = esm_glbl_stats_get(application, &request, &reply, &length);
    free(reply);
    return code;
}

} // namespace

MOX_Result mox::mox_ExtnCfg(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    const SoleInput input{ZORVANT_EXTNCFGPARAMS_ID.name,
                          "Invalid Class Name - Zorvant Extension Config Params class expected"};
    return withSoleInput(session, operation, input, [&](const ObjectRequest& request) {
        const auto task = mox_ValidateExtnCfgParamsInstance(request);
        const int32_t application = mox_get_extension_app_name(session);
        if (task.processor)
            requireReset(request, resetLanStatistics(application, task), "Failed to reset Global LAN Stats: ");
        else
            requireCleared(request, esm_config_clear(application, task.kind, task.slot, 0, 0));
        addStatusResult(session, targetWwn, *operation, ZORVANT_EXTNCFGSTATUS_ID,
                        ZORVANT_EXTNCFGSTATUS_STATUSMESSAGE_ID, mox_esm_lasterr(0));
    });
}

MOX_Result mox::mox_ExtnTnlCfg(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    const SoleInput input{ZORVANT_EXTNTNLCFGPARAMS_ID.name,
                          "Invalid Class Name - Zorvant Extension Tunnel Config Params class expected"};
    return withSoleInput(session, operation, input, [&](const ObjectRequest& request) {
        mox_ValidateExtnTnlCfgParamsInstance(request);
        requireReset(request, esm_intvl_reset_req(mox_get_extension_app_name(session)),
                     "Failed to reset circuit interval statistics: ");
    });
}
