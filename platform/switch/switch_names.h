// Names of logical switches.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include <mox/result.h>

namespace mox {

std::string switchName(int32_t logicalSwitch); // at most 31 characters

// Sets the name of the current logical switch. On success the record holds no error.
mox_obj_err_t MOX_SetSwitchName(std::string_view name);

} // namespace mox
