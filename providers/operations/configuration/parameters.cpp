#include "providers/operations/configuration/parameters.h"

#include <cctype>

#include "core/kit/required.h"
#include "platform/allocated.h"
#include "platform/log.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "platform/text/base64.h"
#include "platform/text/values.h"
#include "providers/operations/configuration/classes.h"
#include "providers/operations/download_files.h"
#include "tarix/ls.h"

namespace mox {
namespace {

constexpr int32_t highestRestFabricId = 128;
constexpr char noBuffer[] = "Buffer property value is invalid";

// ---- Plain requests

[[noreturn]] void refuseValue(const ObjectRequest& request, const MOX_PropertyDesc& property, std::string_view text)
{
    refuseProperty(request, property, libraryError(MOX_INVALID_PARAMETER, text));
}

bool asksToValidate(const ObjectRequest& request)
{
    const auto* params = find(request.instance, ZORVANT_CONFIGPARAMS_PARAMS_ID);
    if (!params)
        return false;
    const auto words = textsOf(*params);
    if (words.empty())
        refuseValue(request, ZORVANT_CONFIGPARAMS_PARAMS_ID, "Params property is invalid");
    if (!words[0].starts_with("validateOnly"))
        refuseValue(request, ZORVANT_CONFIGPARAMS_PARAMS_ID, "Unknown Params Value");
    return true;
}

// Reads a fabric id. Negative numbers, down to the lowest, are codes for other scopes.
std::optional<int32_t> fabricIn(const ObjectRequest& request, const MOX_PropertyDesc& property, int32_t lowest)
{
    const auto given = findInteger(request.instance, property);
    if (!given)
        return std::nullopt;
    const int32_t fabric = static_cast<int16_t>(*given);
    if (fabric < lowest || fabric > ls_mgr_vf_id_max())
        refuseValue(request, property, format("%s property value is invalid", property.name));
    return fabric;
}

// ---- REST requests

// What differs between REST requests for uploads and for downloads.
struct RestForm {
    const MOX_PropertyDesc& option;
    const MOX_PropertyDesc& portToArea;
    const MOX_PropertyDesc& fabricId;
    const char* noOption;
    const char* noValue;
    const char* emptyOption;
    const char* wrongOption;
    bool isPolled;
};

constexpr RestForm downloadForm{ZORVANT_CONFIGDOWNLOAD_CONFIGDOWNOPTION_ID,
                                ZORVANT_CONFIGDOWNLOAD_CONFIGMAP_ID,
                                ZORVANT_CONFIGDOWNLOAD_CONFIGVFID_ID,
                                "Missing Key Property: option ",
                                "Missing Key Property: option ",
                                "Invalid config option specified.",
                                "Invalid configuration download option specified.",
                                true};

constexpr RestForm uploadForm{ZORVANT_CONFIGUPLOAD_CONFIGUPOPTION_ID,
                              ZORVANT_CONFIGUPLOAD_CONFIGMAP_ID,
                              ZORVANT_CONFIGUPLOAD_CONFIGFID_ID,
                              "The config option shoube be entered",
                              "Missing Key Property value for config Option",
                              "Invalid configuration upload option specified.",
                              "Invalid configuration upload option specified.",
                              false};

class RestReading : public ObjectRequest {
public:
    RestReading(MOX_Session* session, MOX_Instance& object, const RestForm& form)
        : ObjectRequest(session, object, MOX_OP_EXTRINSIC), form(form)
    {
    }

    std::optional<std::string> decodedFile(const MOX_PropertyDesc& buffer) const
    {
        const auto* given = find(instance, buffer);
        if (!given)
            return std::nullopt;
        if (!given->value.string)
            refuseOn(buffer, noBuffer, noBuffer);
        std::string text = given->value.string;
        std::erase_if(text, [](unsigned char c) { return isspace(c); }); // encoders may insert line ends
        auto bytes = isBase64(text) ? base64Decode(text) : std::nullopt;
        if (!bytes || bytes->empty())
            refuseOn(buffer, "Base64 decoding failed.", "Base64 decoding failed.", MOX_NOT_FOUND);
        return bytes;
    }

    std::string_view option() const
    {
        const auto* given = find(instance, form.option);
        if (!given)
            refuseOption(form.noOption);
        if (!given->value.string)
            refuseOn(form.option, form.noValue, "Missing Key Property: option");
        if (textOf(*given).empty())
            refuseOn(form.option, form.emptyOption, form.wrongOption);
        return textOf(*given);
    }

    void takeScope(std::string_view option, ConfigTransfer& transfer) const
    {
        const bool wantsMap = findInteger(instance, form.portToArea) == 1;
        const int64_t fabricId = findInteger(instance, form.fabricId).value_or(0);
        const bool standsAlone = !wantsMap && fabricId == 0;
        if (option == "chassis" && standsAlone) {
            transfer.scope = SCOPE_CHASSIS;
        } else if (option == "switch" && standsAlone) {
            const std::string text = "The switch option is not allowed on VF enabled system";
            if (VF_ENABLED())
                refuseOn(form.option, text, text + '.');
            transfer.scope = SCOPE_SWITCH;
        } else if (option == "virtual-fabric" && standsAlone) {
            transfer.scope = SCOPE_VIRTUAL_FABRICS;
        } else if (option == "all" && fabricId == 0) {
            transfer.scope = SCOPE_ALL;
            transfer.portToArea = wantsMap ? PORT_MAP_OF_ALL : NO_PORT_MAP;
        } else if (option == "fabric-id") {
            if (inAccessGatewayMode())
                refuseOption("The fabric-id option is not allowed on AG enabled system.");
            if (fabricId < 1 || fabricId > highestRestFabricId)
                refuseOption("vf-id attribute is missing or invalid value entered.");
            transfer.scope = static_cast<int32_t>(fabricId);
            transfer.portToArea = wantsMap ? PORT_MAP_OF_FABRIC : NO_PORT_MAP;
        } else {
            refuseOption(form.wrongOption);
        }
    }

    [[noreturn]] void refuseOption(std::string_view text) const { refuseOn(form.option, text, text); }

private:
    [[noreturn]] void refuseOn(const MOX_PropertyDesc& property, std::string_view text, std::string_view whenPolled,
                               int32_t code = MOX_INVALID_PARAMETER) const
    {
        if (form.isPolled)
            addAsyncErrortoFile(whenPolled);
        refuseProperty(*this, property, libraryError(code, text));
    }

    const RestForm& form;
};

} // namespace

ConfigTransfer mox_ValidateConfigParamsInstance(MOX_Session* session, MOX_Instance& object, Direction direction)
{
    const ObjectRequest request(session, object, MOX_OP_NONE);
    ConfigTransfer transfer;
    transfer.validateOnly = asksToValidate(request);
    if (const auto* buffer = find(object, ZORVANT_CONFIGPARAMS_BUFFER_ID)) {
        if (!buffer->value.string)
            refuseValue(request, ZORVANT_CONFIGPARAMS_BUFFER_ID, noBuffer);
        transfer.text = buffer->value.string;
    }
    const auto& source = ZORVANT_CONFIGPARAMS_TEMPLATEFABRICID_ID;
    transfer.scope = fabricIn(request, ZORVANT_CONFIGPARAMS_FABRICID_ID, SCOPE_VIRTUAL_FABRICS).value_or(SCOPE_SWITCH);
    transfer.sourceFabric = fabricIn(request, source, noSourceFabric).value_or(noSourceFabric);
    if (transfer.sourceFabric != noSourceFabric && direction == Direction::Upload)
        refuseValue(request, source, "TemplateFabricID property only supported for config download");
    if (transfer.sourceFabric != noSourceFabric && transfer.scope == SCOPE_VIRTUAL_FABRICS)
        refuseValue(request, source, "TemplateFabricID property must be used with FabricID property");
    transfer.withZoning = static_cast<int32_t>(findInteger(object, ZORVANT_CONFIGPARAMS_UPLOADZONECFG_ID).value_or(1));
    if (transfer.withZoning < 0)
        refuseValue(request, ZORVANT_CONFIGPARAMS_UPLOADZONECFG_ID, "UploadZoneCfg property value is invalid");
    return transfer;
}

ConfigTransfer mox_ValidateConfigDownParams(MOX_Session* session, MOX_Instance& object)
{
    const RestReading reading(session, object, downloadForm);
    ConfigTransfer transfer;
    transfer.text = reading.decodedFile(ZORVANT_CONFIGDOWNLOAD_CONFIGPAYLOAD_ID);
    transfer.sourceFabric =
        static_cast<int32_t>(findInteger(object, ZORVANT_CONFIGDOWNLOAD_SOURCEVFID_ID).value_or(noSourceFabric));
    const auto option = reading.option();
    if (find(object, downloadForm.fabricId) && !option.starts_with("fabric-id"))
        reading.refuseOption(
            "Invalid input. The config-upload-download-option must be fabric-id when vf is is specified");
    reading.takeScope(option, transfer);
    return transfer;
}

ConfigTransfer mox_ValidateConfigUpParams(MOX_Session* session, MOX_Instance& object)
{
    const RestReading reading(session, object, uploadForm);
    ConfigTransfer transfer;
    transfer.withZoning = findInteger(object, ZORVANT_CONFIGUPLOAD_ZONECONFIG_ID).value_or(1) == 1;
    reading.takeScope(reading.option(), transfer);
    return transfer;
}

void addAsyncErrortoFile(std::string_view message)
{
    constexpr size_t longestMessage = 511;
    const std::string lines = message.empty() ? "" : std::string(cutText(message, longestMessage)) + '\n';
    removeFile(configDownloadMessages);
    const bool written = writeFixedFile(configDownloadMessages, lines + configDownloadMessages, FileReaders::Everyone);
    MOX_LOG(Debug, "%s", written ? "CFGDWN: file updated with errors successfully" : "CFGDWN: file processing error");
}

std::string ErrorInfo::texts() const
{
    constexpr size_t longest = 4095;
    std::string all;
    for (int index = 0, count = getErrCnt(); index < count && all.size() < longest; ++index) {
        char text[errorInfoSize] = "";
        getErrInfo(text, index);
        all += textOfField(text);
    }
    return std::string(cutText(all, longest));
}

} // namespace mox
