// Makes error records for what the switch OS has refused.
#pragma once

#include "platform/result.h"

namespace mox {

// An error of a command or service that has no area of its own.
inline mox_obj_err_t applicationError(int32_t code, std::string_view text, int32_t severity = MOX_ERROR)
{
    return platformError(code, text, severity, MOX_AREA_APPLICATION);
}

inline mox_obj_err_t portFailure(int32_t code, std::string_view text) // an error of the port service
{
    return platformError(code, text, MOX_ERROR, MOX_AREA_PLATFORM_PORT);
}

// An error of a service whose records have nothing in the half for this library's own errors, not even an index of -1.
inline mox_obj_err_t serviceError(int32_t code, std::string_view text, int32_t area)
{
    auto error = platformError(code, text, MOX_ERROR, area);
    error.library = {};
    return error;
}

// An error of a security library or command, with its code.
inline mox_obj_err_t securityError(int32_t rc, std::string_view text)
{
    return platformError(rc, text, MOX_ERROR, MOX_AREA_SECURITY);
}

} // namespace mox
