// The answers of authGetPolicy.
#pragma once

#include "tarix/fcsp.h"

namespace mox {

// Any other answer is the code of a failure.
constexpr bool isAuthPolicy(int answer)
{
    return answer >= 0 && answer < AUTH_POLICIES;
}

} // namespace mox
