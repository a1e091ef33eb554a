// The error records of the security classes. What the library finds wrong itself is a libraryError().
#pragma once

#include "core/kit/method_objects.h"
#include "core/kit/refusals.h"
#include "platform/application_error.h"
#include "platform/result.h"

namespace mox {

// For methods whose results are the objects that have failed.
inline InstancePtr failedCopy(const ObjectRequest& request, std::string_view text)
{
    auto copy = cloneOf(request);
    addOperationError(request.session, *copy, MOX_OP_EXTRINSIC, applicationError(MOX_NOT_FOUND, text));
    return copy;
}

} // namespace mox
