// The message behind updateMoxThread.
#pragma once

#include <mox/agents.h>

namespace mox {

// MOX_ThreadRecord -> a text of at most 256 bytes, which says "fail" in any case when it did.
constexpr int32_t updateThreadMessage = 39;

} // namespace mox
