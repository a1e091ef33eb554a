// The error record for commands and services of the switch OS that have no area of their own.
#pragma once

#include "platform/result.h"

namespace mox {

inline mox_obj_err_t applicationError(int32_t code, std::string_view text, int32_t severity = MOX_ERROR)
{
    return platformError(code, text, severity, MOX_AREA_APPLICATION);
}

} // namespace mox
