// DeviceManagement: sends a payload to an end device and returns its answer. The switch interprets neither.
#include "core/kit/required.h"
#include "platform/log.h"
#include "platform/switch/wwn.h"
#include "platform/text/base64.h"
#include "providers/operations/diagnostics.h"
#include "providers/operations/fabric/classes.h"
#include "tarix/fdmi.h"
#include "tarix/switch.h"

using namespace mox;
using namespace mox::diagnostics;

namespace {

constexpr size_t longestPayload = 0x1ffff0;
constexpr size_t longestWwn = 31;
constexpr size_t longestAddress = 9;
constexpr int longestResponse = 16392;

enum ErrorCode : int32_t { BAD_WWN = 100, BAD_ENCODING = 101, EMPTY_PAYLOAD = 103, LONG_PAYLOAD = 104 };

constexpr const char* statusTexts[] = {
    "No error",
    "Internal Error",
    "Device not found in FDMI",
    "Device not registered for e2eMgmt in FDMI",
    "Device WWN and PID do not match",
    "FC timeout to device",
    "CT REJECT (0x0B) NOT SUPPORTED",
    "CT REJECT (0x09) UNABLE TO PERFORM",
    "CT REJECT (0x05) BUSY",
    "CT REJECT (0x04) CT SIZE ERROR",
    "CT REJECT OTHER",
    "CT REJECT (0x07) PROTOCOL ERROR",
    "PLOGI ELS REJECT",
};

[[noreturn]] void refuseWithStatus(const ObjectRequest& request, int32_t status)
{
    const char* text = status >= 0 && status < std::ssize(statusTexts) ? statusTexts[status] : "Unknown error code";
    request.refuse(platformError(status, text, MOX_ERROR, MOX_AREA_FDMI));
}

std::string required(const ObjectRequest& request, const MOX_PropertyDesc& descriptor, const char* missing,
                     const char* invalid, size_t longest = SIZE_MAX)
{
    if (!find(request.instance, descriptor))
        refuseObject(request, applicationError(MOX_MISSING_KEY, missing));
    const auto text = findText(request.instance, descriptor);
    if (!text || text->size() > longest)
        refuseProperty(request, descriptor, libraryError(MOX_INVALID_PARAMETER, invalid));
    return std::string(*text);
}

std::string exchange(const ObjectRequest& request, uint32_t address, const Wwn& wwn, const std::string& payload)
{
    std::string response(longestResponse, '\0');
    int length = longestResponse;
    int status = 0;
    if (fdmix_sendExternalCmd(address, wwn.data(), payload.data(), static_cast<int>(payload.size()), &status,
                              response.data(), &length) != 0)
        refuseWithStatus(request, status != 0 ? status : FDMI_DELIVERY_FAILED); // code 0 would not count as an error
    if (length < 0 || length > longestResponse)
        refuseWithStatus(request, FDMI_DELIVERY_FAILED);
    response.resize(length);
    return response;
}

InstancePtr manage(const ObjectRequest& request, const uint8_t* targetWwn)
{
    const auto payload = required(request, ZORVANT_DEVICEMANAGEMENT_PAYLOAD_ID, "Missing Key Property: Payload",
                                  "Payload property value is invalid");
    if (payload.size() > longestPayload)
        refuseObject(request, LONG_PAYLOAD, "Payload size exceeds maximum size supported");
    if (payload.empty())
        refuseObject(request, EMPTY_PAYLOAD, "Empty Payload received in the Input");
    const auto version = findInteger(request.instance, ZORVANT_DEVICEMANAGEMENT_VERSION_ID).value_or(0);
    const auto name = required(request, ZORVANT_DEVICEMANAGEMENT_WWN_ID, "Missing Key Property: device PWWN",
                               "WWN property value is invalid", longestWwn);
    const auto address = required(request, ZORVANT_DEVICEMANAGEMENT_FCID_ID, "Missing Key Property: port-id",
                                  "FCID property value is invalid", longestAddress);
    Wwn wwn{};
    if (wwnscanf(name.c_str(), wwn.data()) < 0)
        request.refuse(BAD_WWN, "Failed to parse port wwn");
    const auto bytes = isBase64(payload) ? base64Decode(payload) : std::nullopt;
    if (!bytes)
        request.refuse(BAD_ENCODING, "Failed to Decode Received payload");
    // The payload may hold credentials.
    MOX_LOG(Trace, "payload:%zu bytes, wwn:%s fcid:%s ver:%d", bytes->size(), name.c_str(), address.c_str(),
            int(version));

    auto answer = newObject(request.session, targetWwn, ZORVANT_DEVICEMANAGEMENT_ID);
    set(request.session, *answer, ZORVANT_DEVICEMANAGEMENT_PAYLOAD_ID,
        base64Encode(exchange(request, leadingHex(address), wwn, *bytes)));
    set(request.session, *answer, ZORVANT_DEVICEMANAGEMENT_WWN_ID, name);
    set(request.session, *answer, ZORVANT_DEVICEMANAGEMENT_FCID_ID, address);
    set(request.session, *answer, ZORVANT_DEVICEMANAGEMENT_VERSION_ID, version);
    return answer;
}

} // namespace

MOX_Result mox::mox_DeviceManagement(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    return withSoleInput(session, operation, {ZORVANT_DEVICEMANAGEMENT_ID.name},
                         [&](const ObjectRequest& request) { addResult(*operation, manage(request, targetWwn)); });
}
