/*
 * Reads and changes the state of the FC router through the isw calls, and turns their status codes
 * into property values or errors. ISW_NOT_RUNNING stands for a platform without a router, so the
 * reading functions return it as false instead of reporting an error. A change reads the current
 * state first, because the transition decides whether the request is refused, ignored or carried
 * out.
 */
#include "providers/common/fc_router_state.h"

#include "providers/common/flag_answer.h"
#include "tarix/isw.h"

namespace mox {

namespace {

// The text depends on both the status and the wanted state. ISW_BUSY has a text when disabling,
// but when enabling it gives "Unknown error".
const char* reasonOf(int status, IswState wanted)
{
    constexpr struct {
        IswState wanted;
        int status;
        const char* text;
    } reasons[] = {
        {ISW_DISABLED, ISW_BUSY, "Please disable all the EX-ports first before running disable\n"},
        {ISW_DISABLED, ISW_BAD_ARGUMENT, "No valid argument"},
        {ISW_ENABLED, ISW_BAD_ARGUMENT, "No valid argument"},
        {ISW_ENABLED, -93, "FC Router functionality not supported for current interopmode"},
        {ISW_ENABLED, ISW_NOT_RUNNING, "FC Router Functionality not Supported on this system"},
    };
    for (const auto& reason : reasons)
        if (reason.wanted == wanted && reason.status == status)
            return reason.text;
    return "Unknown error";
}

} // namespace

bool hasFcRouter()
{
    uint16_t backboneFabricId = 0;
    // The fabric id itself is not needed, just the status of the call. Any other error still
    // counts as having a router.
    return isw_get_fabric_tag(&backboneFabricId) != ISW_NOT_RUNNING;
}

bool showFcRouterState(PropertyGet& get)
{
    uint16_t state = 0;
    const int status = isw_get_fcr_state(&state);
    if (status == ISW_NOT_RUNNING)
        return false;
    // A failed read still returns true, since the router exists. When the state is known, being
    // disabled already counts as off.
    if (status != 0)
        showUnread(get, platformError(status, "Failed to access FCR feature", MOX_ERROR, MOX_AREA_FC_ROUTE));
    else
        get.value(state != ISW_DISABLED && state != ISW_BEING_DISABLED);
    return true;
}

void setFcRouterState(PropertySet& set, SameRouterState same)
{
    // This restriction applies to REST requests; other requests go on to the checks below.
    if (set.isRest() && inAccessGatewayMode())
        return set.reportInvalid("FCR Operations are not allowed in AG mode");
    uint16_t state = 0;
    // The range test relies on the numeric order of the states, with ISW_ENABLED lowest and
    // ISW_BEING_DISABLED highest.
    if (isw_get_fcr_state(&state) != 0 || state < ISW_ENABLED || state > ISW_BEING_DISABLED)
        return set.reportInvalid("Failed to access FCR feature");

    const IswState wanted = set.integer() ? ISW_ENABLED : ISW_DISABLED;
    // This must come before the comparison below, which treats a router that is being disabled as
    // already disabled. That is right for a request to disable it, but would silently drop a
    // request to enable it.
    if (wanted == ISW_ENABLED && state == ISW_BEING_DISABLED)
        return set.reportInvalid("FC Router is in the process of being disabled,please try again after a few minutes");
    if (state == wanted || state == ISW_BEING_DISABLED) {
        if (same == SameRouterState::Refused)
            set.reportInvalid(wanted == ISW_ENABLED ? "FC Router feature is already enabled"
                                                    : "FC Router feature is already disabled");
        return;
    }
    if (const int status = isw_set_fcr_state(wanted))
        set.report(platformError(status, reasonOf(status, wanted), MOX_ERROR, MOX_AREA_FC_ROUTE));
}

} // namespace mox
