// Writes a port as replies name it: "slot/port", even on a switch without slots.
#pragma once

#include "platform/ports/port_lists.h"
#include "platform/result.h"

namespace mox {

inline std::string slotPortText(SlotPort place)
{
    return format("%d/%d", place.slot, place.port);
}

} // namespace mox
