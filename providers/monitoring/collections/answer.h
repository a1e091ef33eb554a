// The result of a change of a collection or a threshold rule by the monitoring daemon.
#pragma once

#include "providers/monitoring/entries.h"

namespace mox::monitoring {

// Combines the result of a call with its status word, which is more precise. Returns 0 for a success.
inline int32_t codeOfAnswer(int32_t result, int32_t status)
{
    return status != 0 ? status : result;
}

} // namespace mox::monitoring
