// The error records of the security classes. What the library finds wrong itself is a libraryError().
#pragma once

#include "core/kit/provider.h"
#include "platform/result.h"

namespace mox {

// A failure of a security library or command, with its code.
inline mox_obj_err_t securityError(int32_t rc, std::string_view text)
{
    return platformError(rc, text, MOX_ERROR, MOX_AREA_SECURITY);
}

// As ObjectRequest::refuse(), for a record that clients know under another opcode than the request's; with
// MOX_OP_NONE as an error of the object.
[[noreturn]] inline void refuseAs(const ObjectRequest& request, int32_t opcode, const mox_obj_err_t& error)
{
    addOperationError(request.session, request.instance, opcode, error);
    throw Failure{success()};
}

} // namespace mox
