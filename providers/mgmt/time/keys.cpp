// The keys with which NTP servers authenticate. No read shows a secret.
#include <vector>

#include "core/kit/enumeration.h"
#include "platform/log.h"
#include "platform/text/values.h"
#include "providers/mgmt/time/time_service.h"

namespace mox {
namespace {

// Returns the indexes of all stored keys, or an empty list if the service fails. The entries come
// with their secrets, so they stay inside this function.
std::vector<int> indexesOfKeys()
{
    std::vector<int> indexes(tsKeyLimit);
    std::vector<TsKeyEntry> entries(tsKeyLimit);
    int count = 0;
    const int status = tsGetAllNtpKeyEntries(entries.data(), tsKeyLimit, &count);
    // The indexes are copied out first, as the next line wipes the entries.
    std::ranges::transform(entries, indexes.begin(), &TsKeyEntry::index);
    // explicit_bzero is used because a compiler may drop a plain memset on memory that is not read
    // again.
    explicit_bzero(entries.data(), entries.size() * sizeof(TsKeyEntry)); // they hold the secrets
    // The count is clamped to the size of the buffer, so that the list can shrink but does not
    // grow by entries that were never read.
    indexes.resize(status == 0 ? std::clamp(count, 0, tsKeyLimit) : 0);
    return indexes;
}

// Fills one object for both Get and enumeration. The request carries the operation, under which a
// failure is reported.
void showKey(const ObjectRequest& request, int index)
{
    char type[tsKeyTypeSize] = "", secret[tsSecretSize] = "";
    const int status = tsGetNtpKeyEntry(index, type, secret);
    // Wiped before the status is looked at, so that the failing path leaves no secret on the stack
    // either.
    explicit_bzero(secret, sizeof secret);
    // Set ahead of the refusal, so that an object that could not be read still tells which key it
    // was about.
    setIfAsked(request.instance, ZORVANT_NTPCLOCKSERVERKEY_INDEX_ID, index);
    if (status != 0) {
        MOX_LOG(Failure, "Get operation failed %d", status);
        request.refuse(timeServiceError(status));
    }
    setIfAsked(request.instance, ZORVANT_NTPCLOCKSERVERKEY_TYPE_ID, textOfField(type));
    leaveOut(request.instance, ZORVANT_NTPCLOCKSERVERKEY_KEY_ID);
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
    showKey(request, index);
    return success();
}

MOX_Result mox::mox_EnumerateNtpClockServerKeyInstances(MOX_Session* session, const MOX_ClassId* id,
                                                        const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    // The indexes are fetched first, and showKey then asks the service again for each key. A key
    // deleted in between shows up as a failed object.
    for (const int index : indexesOfKeys())
        list.add([&](MOX_Instance& key) { showKey({session, key, MOX_OP_ENUMERATE_INSTANCES}, index); });
    if (list.size() == 0)
        MOX_LOG(Failure, "No NTP authentication keys available");
    return list.finish(IfNone::NullList);
}

MOX_Result mox::mox_CreateNtpClockServerKeyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    refuseOtherProperties(request, {NTPCLOCKSERVERKEY_INDEX, NTPCLOCKSERVERKEY_TYPE, NTPCLOCKSERVERKEY_KEY});
    // A missing index becomes -1 and is left to ts_check_ntp_key to judge, while a missing type or
    // secret is refused here.
    const int index = indexOf(*instance, -1);
    const auto type = findText(*instance, ZORVANT_NTPCLOCKSERVERKEY_TYPE_ID); // both texts end with a NUL
    const auto secret = findText(*instance, ZORVANT_NTPCLOCKSERVERKEY_KEY_ID);
    if (!type || !secret)
        request.refuse(timeServiceError(TS_KEY_INCOMPLETE));
    if (const int status = ts_check_ntp_key(index, type->data(), secret->data()))
        request.refuse(timeServiceError(status));
    // The sizes of the service's fields include the final NUL, so a text as long as the field is
    // already too long.
    if (type->size() >= tsKeyTypeSize || secret->size() >= tsSecretSize || hasControlCharacter(*type) ||
        hasControlCharacter(*secret)) // the service stores each key as a line
        request.refuse(MOX_INVALID_PARAMETER, extraParameters);
    if (const int status = tsAddKey(std::to_string(index).c_str(), type->data(), secret->data()); status < 0)
        request.refuse(timeServiceError(status));
    return success();
}

MOX_Result mox::mox_DeleteNtpClockServerKeyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    refuseOtherProperties(request, {NTPCLOCKSERVERKEY_INDEX});
    // A missing index becomes 0, which lies outside the range tested below. It is thus answered
    // with TS_BAD_KEY_INDEX, and tsDeleteKey is not called.
    const int index = indexOf(*instance, 0);
    const int status =
        index >= 1 && index <= tsHighestKeyIndex ? tsDeleteKey(std::to_string(index).c_str()) : TS_BAD_KEY_INDEX;
    if (status < 0)
        request.refuse(timeServiceError(status));
    return success();
}
