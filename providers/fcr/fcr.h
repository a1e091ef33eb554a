// What other families use of FC routing: the state of the router, its errors, and the phantom ports of <mox/fcr.h>.
#pragma once

#include <optional>
#include <string_view>

#include <mox/fcr.h>

namespace mox {

// Whether the current logical switch can route: it is the base switch, or virtual fabrics are off.
bool is_base_switch_on();

// Checks whether the router can serve a request on the current logical switch. Returns an error when the router does
// not answer or is not enabled, or when this is not the base switch.
std::optional<mox_obj_err_t> mox_ValidateFCRouterState();

namespace fcr {

// An error record of the FC routing area. Code 0 becomes MOX_FAILED, because a record with code 0 would not reach the
// client.
mox_obj_err_t routerError(int32_t code, std::string_view text);
// The error of a call that failed or returned no list.
mox_obj_err_t readError(int32_t code, std::string_view text, std::string_view ifNotRunning);

constexpr char notRunning[] = "FC Router daemon is not running";
constexpr char invalidFabricId[] = "Invalid Fabric ID. Enter a valid Fabric ID in the range [1-128]";

constexpr bool isDomain(int64_t number)
{
    return number >= 1 && number <= 239;
}

} // namespace fcr
} // namespace mox
