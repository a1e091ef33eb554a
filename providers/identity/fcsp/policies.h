// The answers of authGetPolicy.
#pragma once

#include "tarix/fcsp.h"

namespace mox {

// Whether the answer is a policy. If not, it is an error code.
constexpr bool isAuthPolicy(int answer)
{
    return answer >= 0 && answer < AUTH_POLICIES;
}

} // namespace mox
