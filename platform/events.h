// Events of the switch's log, in the name of whoever sent the request.
#pragma once

#include <cstdint>

#include "tarix/ras.h"
#include "tarix/switch.h"

namespace mox {

// Before this process writes to the event or audit log of the current logical switch.
inline void openEventLog()
{
    if (rasevt_init_check() == 0)
        rasevt_init("fcsw", getMySwitch(), "mox");
}

// The arguments are those of the message: texts and numbers.
template <typename... Arguments>
void raiseEvent(uint32_t message, Arguments... arguments)
{
    openEventLog();
    const RasHandle handle = rasevt_gethndl_internal();
    rasevt_log2("libmox", "", 0, "VYX", &handle, 0, 0, message, arguments...);
}

} // namespace mox
