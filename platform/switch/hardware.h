// Describes the hardware and its states.
#pragma once

#include <cstdint>

namespace mox {

bool isEmbeddedSwitch();
int32_t mox_getNumOfSlots(); // -1: not known

// Returns the text for the air flow and input of a power supply or fan. For other codes returns "not available", or
// NULL if quiet.
const char* getPSFanstring(int32_t code, bool quiet);

const char* getPortLedStateInString(uint32_t code);

} // namespace mox
