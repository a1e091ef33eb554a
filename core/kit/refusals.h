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

} // namespace mox
