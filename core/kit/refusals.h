// Refusals that the classes of several families word alike.
#pragma once

#include "core/kit/provider.h"

namespace mox {

constexpr char extraParameters[] = "Invalid or extra parameters in input request";

// Fails for plain requests. For slots that serve REST requests only.
inline void requireRest(const ObjectRequest& request)
{
    if (!request.isRest())
        fail(MOX_INVALID_OPCODE);
}

// Like ObjectRequest::refuse(), but with another opcode than the request's on the error, where clients expect it so.
// With MOX_OP_NONE the error belongs to the object.
[[noreturn]] inline void refuseAs(const ObjectRequest& request, int32_t opcode, const mox_obj_err_t& error)
{
    addOperationError(request.session, request.instance, opcode, error);
    throw Failure{success()};
}

// Like ObjectRequest::refuse(), but the successful result has a text, too.
[[noreturn]] inline void refuseSaying(const ObjectRequest& request, const mox_obj_err_t& error, std::string_view text)
{
    request.reportOperation(error);
    fail(MOX_SUCCESS, text);
}
[[noreturn]] inline void refuseSaying(const ObjectRequest& request, int32_t code, std::string_view text)
{
    refuseSaying(request, libraryError(code, text), text);
}

// Refuses a request that has any other properties than these.
inline void refuseOtherProperties(const ObjectRequest& request, std::initializer_list<int32_t> indexes)
{
    for (const auto& given : request.instance.properties)
        if (!std::ranges::count(indexes, given->id->index))
            request.refuse(MOX_INVALID_PARAMETER, extraParameters);
}

} // namespace mox
