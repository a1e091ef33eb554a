#include "providers/common/fc_router_state.h"

#include "providers/common/flag_answer.h"
#include "tarix/isw.h"

namespace mox {

namespace {

enum RouterState : uint16_t { ENABLED = 1, DISABLED = 2, BEING_DISABLED = 3 };
constexpr int noRouter = -5;

const char* reasonOf(int status, RouterState wanted)
{
    constexpr struct {
        RouterState wanted;
        int status;
        const char* text;
    } reasons[] = {
        {DISABLED, -16, "Please disable all the EX-ports first before running disable\n"},
        {DISABLED, -22, "No valid argument"},
        {ENABLED, -22, "No valid argument"},
        {ENABLED, -93, "FC Router functionality not supported for current interopmode"},
        {ENABLED, noRouter, "FC Router Functionality not Supported on this system"},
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
    return isw_get_fabric_tag(&backboneFabricId) != noRouter;
}

bool showFcRouterState(PropertyGet& get)
{
    uint16_t state = 0;
    const int status = isw_get_fcr_state(&state);
    if (status == noRouter)
        return false;
    if (status != 0)
        showUnread(get, platformError(status, "Failed to access FCR feature", MOX_ERROR, MOX_AREA_FC_ROUTE));
    else
        get.value(state != DISABLED && state != BEING_DISABLED);
    return true;
}

void setFcRouterState(PropertySet& set, SameRouterState same)
{
    if (set.isRest() && inAccessGatewayMode())
        return set.reportInvalid("FCR Operations are not allowed in AG mode");
    uint16_t state = 0;
    if (isw_get_fcr_state(&state) != 0 || state < ENABLED || state > BEING_DISABLED)
        return set.reportInvalid("Failed to access FCR feature");

    const RouterState wanted = set.integer() ? ENABLED : DISABLED;
    if (wanted == ENABLED && state == BEING_DISABLED)
        return set.reportInvalid("FC Router is in the process of being disabled,please try again after a few minutes");
    if (state == wanted || state == BEING_DISABLED) {
        if (same == SameRouterState::Refused)
            set.reportInvalid(wanted == ENABLED ? "FC Router feature is already enabled"
                                                : "FC Router feature is already disabled");
        return;
    }
    if (const int status = isw_set_fcr_state(wanted))
        set.report(platformError(status, reasonOf(status, wanted), MOX_ERROR, MOX_AREA_FC_ROUTE));
}

} // namespace mox
