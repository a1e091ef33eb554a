// The FC router of the current logical switch: whether there is one, whether it is on, and turning it on or off.
#pragma once

#include "core/kit/provider.h"

namespace mox {

bool hasFcRouter();

// Shows whether the router is on. Returns false, and shows nothing, on a platform without a router.
bool showFcRouterState(PropertyGet&);

// Whether a request for the router's current state is accepted or refused.
enum class SameRouterState { Accepted, Refused };

// Turns the router on or off by a boolean property. Errors are reported on the property.
void setFcRouterState(PropertySet&, SameRouterState);

} // namespace mox
