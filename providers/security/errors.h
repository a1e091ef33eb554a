// Error records of the security classes, beside libraryError() for faults in a request.
#pragma once

#include "core/kit/method_objects.h"
#include "core/kit/refusals.h"
#include "platform/application_error.h"
#include "platform/result.h"

namespace mox {

// A copy of the request's object with an error, for methods that return the objects that have failed.
inline InstancePtr failedCopy(const ObjectRequest& request, std::string_view text)
{
    auto copy = cloneOf(request);
    addOperationError(request.session, *copy, MOX_OP_EXTRINSIC, applicationError(MOX_NOT_FOUND, text));
    return copy;
}

} // namespace mox
