// Shows answers of the switch OS that it may fail to give.
#pragma once

#include "core/kit/provider.h"
#include "platform/application_error.h"

namespace mox {

// Shows no value, because a client might write a wrong one back. REST replies leave the property out: an error would
// take the place of all other values and objects.
inline void showUnread(PropertyGet& get, const mox_obj_err_t& error)
{
    get.isRest() ? get.unsupported() : get.report(error);
}

// Shows a flag as a boolean. The answer is negative when the flag cannot be read, and not 0 when it is set. `ifSet` is
// the value for a flag that is set.
inline void showFlag(PropertyGet& get, int answer, const char* failure, bool ifSet = true)
{
    if (answer < 0)
        showUnread(get, applicationError(answer, failure));
    else
        get.value((answer != 0) == ifSet);
}

} // namespace mox
