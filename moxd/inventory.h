// Copies the environmental monitor's records in a process that can read them itself. The hooks local_moxdGetAllEmObj
// and local_moxdGetEmChassisObject are set to these functions.
#pragma once

#include <algorithm>
#include <cstdlib>

#include "tarix/em.h"

namespace moxd {

inline int32_t copyObjects(EmObject** out)
{
    const int32_t count = em_GetObjects(nullptr, 0);
    *out = count > 0 ? static_cast<EmObject*>(calloc(count, sizeof(EmObject))) : nullptr;
    if (count > 0 && !*out)
        return -1;
    return *out ? std::min(em_GetObjects(*out, count), count) : count;
}

inline int32_t copyChassis(EmChassisObject** out)
{
    *out = static_cast<EmChassisObject*>(calloc(1, sizeof(EmChassisObject)));
    return *out ? em_GetChassisObject(*out) : -1;
}

} // namespace moxd
