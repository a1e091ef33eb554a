// Turns the FC router of the current logical switch on or off.
#pragma once

#include "core/kit/provider.h"

namespace mox {

// What a request for the state that the router has already comes to.
enum class SameRouterState { Accepted, Refused };

// The property is a boolean, and gets the errors.
void setFcRouterState(PropertySet&, SameRouterState);

} // namespace mox
