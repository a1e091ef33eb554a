// Speeds and capabilities of FC ports: as the platform keeps them, and as management shows them.
#pragma once

#include <cstdint>
#include <string>

namespace mox {

// MB/s and the platform's speed codes; 0 stands for 0, and -1 answers what is neither.
int32_t mox_convertMBtoSpeed(int32_t megabytesPerSecond);
int32_t mox_convertSpeedtoMB(int32_t code);

// The features that management shows, one bit each; 0 for NULL.
uint32_t getPortCapSupported(const uint32_t* capabilities, int32_t port);

// What flow monitoring can do at the port; 0 while it is not available (mox/agents.h).
uint32_t mox_tqGetPortCapability(int32_t port);

} // namespace mox
