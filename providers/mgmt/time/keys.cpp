// The keys with which NTP servers authenticate. No read shows a secret.
#include <vector>

#include "core/kit/enumeration.h"
#include "core/objects/secrets.h"
#include "platform/log.h"
#include "platform/text/values.h"
#include "providers/mgmt/time/time_service.h"

namespace mox {
namespace {

// Returns the status of the time service.
int readType(int index, std::string& type)
{
    char name[tsKeyTypeSize] = "", secret[tsSecretSize] = "";
    const int status = tsGetNtpKeyEntry(index, name, secret);
    explicit_bzero(secret, sizeof secret);
    type = textOfField(name);
    return status;
}

int countKeys()
{
    std::vector<TsKeyEntry> entries(tsKeyLimit);
    int count = 0;
    const int status = tsGetAllNtpKeyEntries(entries.data(), tsKeyLimit, &count);
    explicit_bzero(entries.data(), entries.size() * sizeof(TsKeyEntry)); // they hold the secrets
    return status == 0 ? count : 0;
}

void fillKey(MOX_Instance& instance, int index, const std::string& type)
{
    setIfAsked(instance, ZORVANT_NTPCLOCKSERVERKEY_INDEX_ID, index);
    setIfAsked(instance, ZORVANT_NTPCLOCKSERVERKEY_TYPE_ID, type);
    leaveOut(instance, ZORVANT_NTPCLOCKSERVERKEY_KEY_ID);
}

int indexOf(const MOX_Instance& instance, int otherwise)
{
    return static_cast<int>(findInteger(instance, ZORVANT_NTPCLOCKSERVERKEY_INDEX_ID).value_or(otherwise));
}

} // namespace
} // namespace mox

MOX_Result mox::mox_GetNtpClockServerKeyInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    requireRest(request);
    const auto index =
        static_cast<int>(request.requiredInteger(ZORVANT_NTPCLOCKSERVERKEY_INDEX_ID, "Missing key property: Index"));
    std::string type;
    if (const int status = readType(index, type)) {
        MOX_LOG(Failure, "Get operation failed %d", status);
        request.refuse(timeServiceError(status));
    }
    fillKey(*instance, index, type);
    return success();
}

MOX_Result mox::mox_EnumerateNtpClockServerKeyInstances(MOX_Session* session, const MOX_ClassId* id,
                                                        const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    int left = countKeys();
    if (left <= 0) {
        MOX_LOG(Failure, "No NTP authentication keys available");
        return success();
    }
    std::string type;
    for (int index = 1; left > 0 && index <= tsHighestKeyIndex; ++index) {
        if (readType(index, type) != 0)
            continue;
        fillKey(list.add(), index, type);
        --left;
    }
    return list.finish(IfNone::NullList);
}

MOX_Result mox::mox_CreateNtpClockServerKeyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const SecretsGuard secrets(*instance);
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    refuseOtherProperties(request, {NTPCLOCKSERVERKEY_INDEX, NTPCLOCKSERVERKEY_TYPE, NTPCLOCKSERVERKEY_KEY});
    const int index = indexOf(*instance, -1);
    const auto type = findText(*instance, ZORVANT_NTPCLOCKSERVERKEY_TYPE_ID); // both texts end with a NUL
    const auto secret = findText(*instance, ZORVANT_NTPCLOCKSERVERKEY_KEY_ID);
    if (!type || !secret)
        request.refuse(timeServiceError(TS_KEY_INCOMPLETE));
    if (const int status = ts_check_ntp_key(index, type->data(), secret->data()))
        request.refuse(timeServiceError(status));
    if (type->size() >= tsKeyTypeSize || secret->size() >= tsSecretSize || hasControlCharacter(*type) ||
        hasControlCharacter(*secret)) // the service stores each key as a line
        request.refuse(MOX_INVALID_PARAMETER, extraParameters);
    if (const int status = tsAddKey(std::to_string(index).c_str(), type->data(), secret->data()); status < 0)
        request.refuse(timeServiceError(status));
    return success();
}

MOX_Result mox::mox_DeleteNtpClockServerKeyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const SecretsGuard secrets(*instance);
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    refuseOtherProperties(request, {NTPCLOCKSERVERKEY_INDEX});
    const int index = indexOf(*instance, 0);
    const int status =
        index >= 1 && index <= tsHighestKeyIndex ? tsDeleteKey(std::to_string(index).c_str()) : TS_BAD_KEY_INDEX;
    if (status < 0)
        request.refuse(timeServiceError(status));
    return success();
}
