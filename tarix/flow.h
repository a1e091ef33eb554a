// Flow monitoring and traffic analysis.
#pragma once

extern "C" {

void traflib_init(void);
[[nodiscard]] int tqIsSupportedPlatform(void);   // 0 supported
[[nodiscard]] int tqGetStatus(void);             // 0 ready
[[nodiscard]] int tqGetPortCapability(int port); // bits 0 to 2; -2518: none
[[nodiscard]] int tqIsPortMirrorPort(int port);  // not 0: it carries mirrored frames

} // extern "C"
