// Zorvant_AGNPortSettings: the counter that decides when an N-port is unreliable. It does not exist under the
// automatic policy.
#include "providers/ag_vf/gateway/gateway_service.h"

namespace {

// Reads, lists and sets one number, the reliability counter, through the service. All three
// functions ask first or along the way whether the automatic policy is on: Get and Set refuse the
// request then, while Enumerate adds no object. Get and Set take REST requests and succeed without
// touching the counter if the request does not contain it.
const auto& counterId = ZORVANT_AGNPORTSETTINGS_RELIABILITYCOUNTER_ID;

} // namespace

MOX_Result mox::mox_GetAGNPortSettingsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    requireRest(request);
    auto* counter = find(*instance, counterId);
    if (!counter)
        return success();
    if (agd_is_policyenabled(AG_AUTO_POLICY))
        request.refuse(MOX_FAILED, "N-port reliability counter is not applicable when Auto policy is enabled.");
    const int value = aglib_reliability_counter_show();
    if (value < 0)
        request.refuse(MOX_INVALID_PARAMETER, "Failed to get n-port reliability counter");
    setInteger(*counter, value);
    return success();
}

MOX_Result mox::mox_EnumerateNPortSettings(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                           MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    // There are three outcomes: a negative answer is a failure code, 0 means that the counter
    // applies and gives one object, and a positive answer leaves the list without objects.
    const int isAutomatic = agd_is_policyenabled(AG_AUTO_POLICY);
    if (isAutomatic < 0)
        return failure(MOX_FAILED, agText(isAutomatic));
    if (isAutomatic == 0) {
        const int value = aglib_reliability_counter_show();
        if (value < 0)
            return failure(MOX_FAILED, "Failed to retrieve n-port reliability counter");
        set(session, list.addBare(), counterId, value);
    }
    return list.finish(IfNone::AddEmptyList);
}

MOX_Result mox::mox_SetAGNPortSettingsInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    requireRest(request);
    const auto value = findInteger(*instance, counterId);
    if (!value)
        return success();
    // 0 switches the counter off, so it is allowed although it lies below the range: 0, 10 and 100
    // pass, while -1, 9 and 101 are refused. This test precedes the one for the policy, so a bad
    // number is reported as such under either policy.
    if (*value != 0 && (*value < 10 || *value > 100))
        request.refuse(MOX_INVALID_PARAMETER, "Incorrect n-port reliability counter: must be 0(disable) or 10 to 100");
    if (agd_is_policyenabled(AG_AUTO_POLICY))
        request.refuse(MOX_FAILED, "Cannot set n-port reliability counter when Auto policy is enabled");
    if (aglib_reliability_counter(*value) != 0)
        request.refuse(MOX_FAILED, "Failed to set the n-port reliability counter");
    return success();
}
