// Settings of the whole switch that need more than a configuration key.
#pragma once

#include <cstdint>
#include <string>

namespace mox {

// How the switch reads the class-specific control field of frames. The setting lies with logical
// switch 0.
enum CsctlMode : int32_t { CSCTL_DEFAULT = 0, CSCTL_AUTO = 1 };
bool mox_vyx_validation_csctl(int32_t mode, std::string& refusal); // false: refused or not stored
int32_t mox_get_csctl();                                           // -1: cannot be read

// How many devices may log in at one port. Changing it disables the switch for a moment.
constexpr uint32_t npivLimitMaximum = 255;
int32_t get_npivlimit();
bool set_npivlimit(uint32_t limit);

// Takes all F-ports of an Access Gateway away from an N-port; else false and a message.
bool clearNFMapping(int32_t port, std::string& message);

} // namespace mox
