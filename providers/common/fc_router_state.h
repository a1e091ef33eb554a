// The FC router of the current logical switch: whether there is one, whether it is on, and turning it on or off.
#pragma once

#include "core/kit/provider.h"

namespace mox {

bool hasFcRouter();

// None on a platform without a router; false when its state cannot be read.
std::optional<bool> isFcRouterOn();

// What a request for the state that the router has already comes to.
enum class SameRouterState { Accepted, Refused };

// The property is a boolean, and gets the errors.
void setFcRouterState(PropertySet&, SameRouterState);

} // namespace mox
