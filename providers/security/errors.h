// The error records of the security classes. What the library finds wrong itself is a libraryError().
#pragma once

#include "core/kit/provider.h"
#include "core/kit/refusals.h"
#include "platform/application_error.h"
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

// Refuses a request that has any property but those of these indexes.
inline void refuseOtherProperties(const ObjectRequest& request, std::initializer_list<int32_t> indexes)
{
    for (const auto& given : request.instance.properties)
        if (!std::ranges::count(indexes, given->id->index))
            request.refuse(MOX_INVALID_PARAMETER, extraParameters);
}

// For methods whose results are the objects that have failed.
inline InstancePtr failedCopy(const ObjectRequest& request, std::string_view text)
{
    MOX_Instance* made = nullptr;
    check(MOX_CloneObject(request.session, &made, &request.instance));
    InstancePtr copy(made);
    addOperationError(request.session, *copy, MOX_OP_EXTRINSIC, applicationError(MOX_NOT_FOUND, text));
    return copy;
}

} // namespace mox
