// The message that updateMoxThread sends to the daemon.
#pragma once

#include <mox/agents.h>

namespace mox {

// Sends a MOX_ThreadRecord. The reply is a text of at most 256 bytes, with "fail" in any case if it has failed.
constexpr int32_t updateThreadMessage = 39;

} // namespace mox
