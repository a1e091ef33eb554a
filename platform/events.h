// Events of the switch's log, in the name of whoever sent the request.
#pragma once

#include <cstdint>

#include "tarix/ras.h"

namespace mox {

// The arguments are those of the message: texts and numbers.
template <typename... Arguments>
void raiseEvent(uint32_t message, Arguments... arguments)
{
    const RasHandle handle = rasevt_gethndl_internal();
    rasevt_log2("libmox", "", 0, "VYX", &handle, 0, 0, message, arguments...);
}

} // namespace mox
