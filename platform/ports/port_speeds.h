// Converts speeds and capabilities of FC ports between the platform's codes and those of management.
#pragma once

#include <cstdint>

namespace mox {

// These convert between MB/s and the platform's speed codes. 0 stays 0, and unknown values become -1.
int32_t mox_convertMBtoSpeed(int32_t megabytesPerSecond);
int32_t mox_convertSpeedtoMB(int32_t code);

// Returns the features that management shows, one bit for each. NULL has none.
uint32_t getPortCapSupported(const uint32_t* capabilities, int32_t port);

} // namespace mox
