// For methods that return the objects that have failed.
#pragma once

#include "core/kit/method_objects.h"
#include "platform/application_error.h"

namespace mox {

// A copy of the request's object with an error.
inline InstancePtr failedCopy(const ObjectRequest& request, std::string_view text)
{
    auto copy = cloneOf(request);
    addOperationError(request.session, *copy, MOX_OP_EXTRINSIC, applicationError(MOX_NOT_FOUND, text));
    return copy;
}

} // namespace mox
