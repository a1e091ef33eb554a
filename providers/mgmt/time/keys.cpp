// The keys with which NTP servers authenticate. No read shows a secret.
#include <vector>

#include "core/kit/enumeration.h"
#include "core/objects/secrets.h"
#include "platform/log.h"
#include "platform/text/values.h"
#include "providers/mgmt/time/time_service.h"

namespace mox {
namespace {

// The keys as the time service returns them. They contain secrets, so their memory is wiped after use.
struct KeyEntries : std::vector<TsKeyEntry> {
    using vector::vector;
    ~KeyEntries() { explicit_bzero(data(), size() * sizeof(TsKeyEntry)); }
};

void fillKey(MOX_Instance& instance, const TsKeyEntry& entry)
{
    setIfAsked(instance, ZORVANT_NTPCLOCKSERVERKEY_INDEX_ID, entry.index);
    setIfAsked(instance, ZORVANT_NTPCLOCKSERVERKEY_TYPE_ID, textOfField(entry.type));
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
    KeyEntries entries(1);
    auto& entry = entries[0];
    entry.index =
        static_cast<int>(request.requiredInteger(ZORVANT_NTPCLOCKSERVERKEY_INDEX_ID, "Missing key property: Index"));
    if (const int status = tsGetNtpKeyEntry(entry.index, entry.type, entry.secret)) {
        MOX_LOG(Failure, "Get operation failed %d", status);
        request.refuse(timeServiceError(status));
    }
    fillKey(*instance, entry);
    return success();
}

MOX_Result mox::mox_EnumerateNtpClockServerKeyInstances(MOX_Session* session, const MOX_ClassId* id,
                                                        const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    KeyEntries entries(tsKeyLimit);
    int count = 0;
    if (tsGetAllNtpKeyEntries(entries.data(), tsKeyLimit, &count) != 0 || count <= 0) {
        MOX_LOG(Failure, "No NTP authentication keys available");
        return success();
    }
    for (const auto& entry : std::span(entries).first(std::min(count, tsKeyLimit)))
        fillKey(list.add(), entry);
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
    if (type->size() >= sizeof TsKeyEntry::type || secret->size() >= sizeof TsKeyEntry::secret ||
        hasControlCharacter(*type) || hasControlCharacter(*secret)) // the service stores each key as a line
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
    const int status = index >= 1 && index <= 65535 ? tsDeleteKey(std::to_string(index).c_str()) : TS_BAD_KEY_INDEX;
    if (status < 0)
        request.refuse(timeServiceError(status));
    return success();
}
