// Refusals that the classes of several families word alike.
#pragma once

#include "core/kit/provider.h"

namespace mox {

constexpr char extraParameters[] = "Invalid or extra parameters in input request";

// For slots that serve REST requests alone.
inline void requireRest(const ObjectRequest& request)
{
    if (!request.isRest())
        fail(MOX_INVALID_OPCODE);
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

} // namespace mox
