// What the hardware is, and how its states read.
#pragma once

#include <cstdint>

namespace mox {

bool isEmbeddedSwitch();
int32_t mox_getNumOfSlots(); // -1: not known

// Air flow and input of a power supply or fan; NULL, or "not available" unless quiet, for other codes.
const char* getPSFanstring(int32_t code, bool quiet);

const char* getPortLedStateInString(uint32_t code);

} // namespace mox
