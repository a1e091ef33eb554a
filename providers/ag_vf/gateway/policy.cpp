// Zorvant_AGPolicy: whether F-ports get their N-ports within port groups or automatically.
#include "core/kit/version_pair.h"
#include "providers/ag_vf/gateway/gateway_service.h"

namespace mox {
namespace {

// 1, 0, or the negative code of a failure.
int isEnabled(AgPolicy policy)
{
    // Caps positive answers at 1 and keeps negative ones: 2 becomes 1, and -3 stays -3. Set
    // compares the result with the 0 or 1 of a request, which would fail for a larger number.
    return std::min(agd_is_policyenabled(policy), 1);
}

template <AgPolicy policy>
void getEnabled(PropertyGet& get)
{
    const int enabled = isEnabled(policy);
    if (enabled < 0)
        get.report(agError(enabled)); // the class has nothing else to show
    else
        get.value(enabled);
}

// Both versions of a policy property show the same state. Get also uses this table to recognise
// the properties it accepts, so a property without a rule here is refused there.
constexpr PropertyRule<> rules[] = {
    {AGPOLICY_PORTGROUPPOLICY, getEnabled<AG_PORT_GROUP_POLICY>},
    {AGPOLICY_PORTGROUPPOLICYV2, getEnabled<AG_PORT_GROUP_POLICY>},
    {AGPOLICY_AUTOPOLICY, getEnabled<AG_AUTO_POLICY>},
    {AGPOLICY_AUTOPOLICYV2, getEnabled<AG_AUTO_POLICY>},
};

constexpr char unexpected[] = "Unexpected error while updating policy";

MOX_Result setPolicy(AgPolicy policy, int enable)
{
    const int code = aglib_setpolicy(policy, enable);
    // Gets its own text because the user can act on it, and so comes before the general failure
    // below.
    if (code == AG_POLICY_WWN_MAPPINGS)
        return failure(MOX_FAILED, "Static WWN mappings must be deleted before enabling auto policy");
    return code < 0 || code == AG_POLICY_FAILED ? failure(MOX_FAILED, "Failed to set policy") : success();
}

MOX_Result mox_ag_policy_change(AgPolicy policy, int enable)
{
    int conflicting = 0;
    // The service is asked first whether the change is possible, and setPolicy runs only for the
    // answers that permit it. An unchanged policy is a success without a write; the other known
    // answers become texts that tell the user what stands in the way.
    switch (aglib_checkpolicy(policy, enable, &conflicting)) {
    case 0:
    case 2:
    case 3:
        return setPolicy(policy, enable);
    case AG_POLICY_UNCHANGED:
        return success();
    case AG_POLICY_CONFLICT:
        return failure(MOX_FAILED, "Attempted policy config conflicts with the existing policy");
    case AG_POLICY_NEEDS_GROUPS:
        return failure(MOX_FAILED, "Enable port-group policy before enabling this policy");
    case AG_POLICY_SWITCH_ENABLED:
        return failure(MOX_FAILED, "Before setting the Auto policy,the switch must be disabled");
    case AG_POLICY_NOT_ON_PLATFORM:
        return failure(MOX_FAILED, "Cannot change Policy on this Platform");
    default:
        return failure(MOX_FAILED, unexpected);
    }
}

// Refuses a request that does not change exactly one of the two policies.
void requireOnePolicy(const ObjectRequest& request, const VersionPair& groups, const VersionPair& automatic)
{
    // The two differ exactly when one policy has a value and the other has none. Both given or
    // both absent makes them equal and leads to the refusal.
    if (groups.value().has_value() != automatic.value().has_value())
        return;
    request.refuse(MOX_INVALID_PARAMETER,
                   automatic.newer && !automatic.older
                       ? "Both Auto Policy and Port Group Policy can't be update in single operation"
                       : "Invalid policy Inputs");
}

} // namespace
} // namespace mox

MOX_Result mox::mox_GetAGPolicyInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    requireRest(get);
    // Checks all properties before reading any, so one unknown property refuses the whole request.
    for (const auto& property : instance->properties)
        if (!findRule(rules, property->id->index))
            get.refuse(MOX_INVALID_PARAMETER, "Invalid policy provided");
    return getProperties(get, rules);
}

MOX_Result mox::mox_EnumeratePolices(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                     MOX_InstanceList* out)
{
    return enumerateOne(session, id, targetWwn, out, [&](MOX_Instance& object) {
        PropertyGet get(session, object);
        return getProperties(get, rules);
    });
}

MOX_Result mox::mox_SetAGPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    requireRest(request);
    // The current state is needed for the comparison below. If either policy cannot be read, the
    // request ends before anything is changed.
    const int hasGroups = isEnabled(AG_PORT_GROUP_POLICY);
    const int isAutomatic = isEnabled(AG_AUTO_POLICY);
    if (hasGroups < 0 || isAutomatic < 0)
        request.refuse(MOX_FAILED, unexpected);

    const auto groups =
        versionPair(*instance, ZORVANT_AGPOLICY_PORTGROUPPOLICY_ID, ZORVANT_AGPOLICY_PORTGROUPPOLICYV2_ID);
    const auto automatic = versionPair(*instance, ZORVANT_AGPOLICY_AUTOPOLICY_ID, ZORVANT_AGPOLICY_AUTOPOLICYV2_ID);
    // Has to come before value() is used, which gives one value for both versions and so needs
    // them to agree.
    groups.agreedOrFail(MOX_INVALID_PARAMETER, "conflicting the values  are passed in input for "
                                               "Port-Group-Policy-Enabled and Port-Group-Policy-Enabled-v2");
    automatic.agreedOrFail(MOX_INVALID_PARAMETER, "conflicting the values  are passed in input for "
                                                  "Auto-Policy-Enabled and Auto-Policy-Enabled-v2");
    // A request that repeats the current state of both policies succeeds, although
    // requireOnePolicy would refuse it for naming both. With port groups on and auto off, the pair
    // 1 and 0 returns here, while 1 and 1 goes on and is refused. A value that is absent equals
    // neither 0 nor 1, so both policies must be given in the same version.
    if ((groups.older == hasGroups && automatic.older == isAutomatic) ||
        (groups.newer == hasGroups && automatic.newer == isAutomatic))
        return success();
    requireOnePolicy(request, groups, automatic);
    // Applies to enabling the automatic policy only; a request for 0 or for the port group policy
    // passes without the question about static F-ports.
    if (automatic.value().value_or(0) != 0 && agd_is_sfportsconfigured())
        request.refuse(MOX_INVALID_PARAMETER, "Static F-ports configured. Auto policy enable failed.");

    // requireOnePolicy has made sure that exactly one policy has a value, so the one that is read
    // here exists.
    const auto result = automatic.value() ? mox_ag_policy_change(AG_AUTO_POLICY, *automatic.value())
                                          : mox_ag_policy_change(AG_PORT_GROUP_POLICY, *groups.value());
    // The failure is reported on the operation and is also returned as the result of the call.
    if (failed(result))
        request.reportOperation(libraryErrorOf(result));
    return result;
}
