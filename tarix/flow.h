// Flow monitoring and traffic analysis.
#pragma once

extern "C" {

void traflib_init(void);
int tqIsSupportedPlatform(void);   // 0 supported
int tqGetStatus(void);             // 0 ready
int tqGetPortCapability(int port); // bits 0 to 2; -2518: none
int tqIsPortMirrorPort(int port);  // not 0: it carries mirrored frames

} // extern "C"
