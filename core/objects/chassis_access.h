// Which objects belong to the chassis.
#pragma once

#include <cstdint>

struct MOX_Instance;

namespace mox {

// Whether the switch OS has this done to the object in the chassis context, by logical switch 0.
bool isServedByChassis(const MOX_Instance&, int32_t opcode);

} // namespace mox
