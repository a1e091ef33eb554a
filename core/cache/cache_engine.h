// The inside of the cache engine (mox/cache.h).
#pragma once

#include <mox/cache.h>

namespace mox {

// What the engine's thread does in each cycle.
void runCacheCycle(cache_ctrl_dt&);

} // namespace mox
