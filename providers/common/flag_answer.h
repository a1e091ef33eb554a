// A flag that a function of the switch OS answers with: not 0 when it is set, negative when it cannot be read.
#pragma once

#include "core/kit/provider.h"
#include "platform/application_error.h"

namespace mox {

// Without an answer the property has an error in place of a value that a client would write back. The last argument
// is what a set flag reads as.
inline void showFlag(PropertyGet& get, int answer, const char* failure, bool ifSet = true)
{
    if (answer < 0)
        get.report(applicationError(answer, failure));
    else
        get.value((answer != 0) == ifSet);
}

} // namespace mox
