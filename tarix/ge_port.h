// GigE ports, and the switches that have them.
#pragma once

#include "tarix/records.h"

extern "C" {

[[nodiscard]] int IsESMCapableFCIPSwitch(uint32_t sessionFlags); // not 0: it has tunnels of the extension service
[[nodiscard]] int fswitchGeUserPortNumber(int slot, int, int portInSlot); // -1: none
[[nodiscard]] int fgetGeMac(SwitchHandle, int gePort, uint8_t mac[6]);    // -1 on failure

} // extern "C"
