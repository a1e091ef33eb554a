// Operations, as the core itself uses them.
#pragma once

#include "core/objects/instance.h"

namespace mox {

// Makes a request that holds one operation on the given objects. The request does not own them.
MOX_Request mox_CreateRequest(int32_t opcode, MOX_InstanceList objects, int32_t count);

} // namespace mox
