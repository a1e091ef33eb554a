// How the monitoring daemon answers a change of a collection or of a threshold rule.
#pragma once

#include "providers/monitoring/entries.h"

namespace mox::monitoring {

// Of a call and its status word; the status says more. 0: it went well.
inline int32_t codeOfAnswer(int32_t result, int32_t status)
{
    return status != 0 ? status : result;
}

} // namespace mox::monitoring
