// Modes of a logical switch: port addressing, start-up behaviour and port names.
#pragma once

#include <cstdint>

#include "tarix/switch.h"

extern "C" {

constexpr int ADDRESS_MODE_UNCHANGED = -4; // a success as well
[[nodiscard]] int fswitchConfigAddrMode(SwitchHandle, int mode);
void fswitchAddrModeGetErrorMsg(SwitchHandle, int status, const char** text); // may give NULL

// Port ids that stay with the WWN of a device.
[[nodiscard]] int getPersistentPID(void);
[[nodiscard]] int fswitchConfigPersistentPIDMode(SwitchHandle, int on); // -29: not on this platform
void fswitchConfigPersistentPIDModeGetErrorMsg(SwitchHandle, int status, const char** text);

// `device` is an open "/dev/switch<number>". Returns 0, or 1 when 8G ports keep the hold time of the default switch.
[[nodiscard]] int fswitchSetEdgeHoldTime(int device, int milliseconds, int);

// The last argument is 1: the change is also written to the configuration of the switch.
[[nodiscard]] int fswitchCfgPersistent(SwitchHandle, int disable, int); // 0 or 1: done
[[nodiscard]] int fswitchCfgSuspend(SwitchHandle, int suspend, int);    // negative on failure

[[nodiscard]] int switchCfgTrunkPortAudit(int enable, char* message, int size); // trunking of all ports

[[nodiscard]] int configGetIdidMode(void); // not 0: the switch insists on its domain id
[[nodiscard]] int configGetHIFMode(void);  // not 0: high-integrity fabric mode

// Conditions that prevent a change of mode.
[[nodiscard]] int get_fcoe_vf_ports(void); // their number
[[nodiscard]] int isAppHeaderConfiguredInLS(void);
[[nodiscard]] int essIsFCRPhantomDomain(int domain, int); // a front or a translate domain of an FC router
[[nodiscard]] int essIsDomainFrontPhantom(int domain, int);

// The format of dynamic port names. 0, or a positive code.
enum PortNameOperation : int32_t { PORT_NAME_FORMAT_SET = 2, PORT_NAME_FORMAT_GET = 3 };
constexpr int portNameFormatSize = 32;
[[nodiscard]] int dynamicPortnameCfg(int operation, char* format);
void dynamicPortNameCfgErrReturnStr(int code, char* text, int size);
void configPortnameScn(SwitchHandle, int, int dynamic); // tells the ports; the second argument is 1

} // extern "C"
