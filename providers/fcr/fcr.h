// What other families use of FC routing: the state of the router, and the phantom ports of <mox/fcr.h>.
#pragma once

#include <optional>

#include <mox/fcr.h>

namespace mox {

// Whether the current logical switch is the one that routes: the base switch, or any without virtual fabrics.
bool is_base_switch_on();

// Why the router cannot serve a request on the current logical switch: it does not answer, it is not enabled, or this
// is not the base switch. Nothing when it can.
std::optional<mox_obj_err_t> mox_ValidateFCRouterState();

} // namespace mox
