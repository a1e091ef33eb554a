// A flag that a function of the switch OS answers with: not 0 when it is set, negative when it cannot be read.
#pragma once

#include "core/kit/provider.h"
#include "platform/application_error.h"

namespace mox {

// Shows the flag as a boolean. Without an answer the property gets an error, because a client might write a wrong value
// back. `ifSet` is the value for a flag that is set.
inline void showFlag(PropertyGet& get, int answer, const char* failure, bool ifSet = true)
{
    if (answer < 0)
        get.report(applicationError(answer, failure));
    else
        get.value((answer != 0) == ifSet);
}

} // namespace mox
