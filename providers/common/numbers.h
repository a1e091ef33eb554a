// Numbers that requests give as texts.
#pragma once

#include <optional>

#include "core/objects/instance.h"

namespace mox {

// A decimal number within the bounds. Anything else puts "Invalid value for <name> specified in
// request." on the property.
std::optional<int32_t> mox_validate_strtol(MOX_Session*, MOX_Instance&, const MOX_PropertyDesc&, const char* text,
                                           int32_t lower, int32_t upper, const char* name);

} // namespace mox
