// What other families use of FC routing: the state of the router, and the phantom ports of <mox/fcr.h>.
#pragma once

#include <optional>

#include <mox/fcr.h>

namespace mox {

// Whether the current logical switch can route: it is the base switch, or virtual fabrics are off.
bool is_base_switch_on();

// Checks whether the router can serve a request on the current logical switch. Returns an error when the router does
// not answer or is not enabled, or when this is not the base switch.
std::optional<mox_obj_err_t> mox_ValidateFCRouterState();

} // namespace mox
