// The states of the FC ports, by user port number, and functions that enable and disable them. The handle identifies
// their logical switch.
#pragma once

#include "tarix/switch.h"

extern "C" {

[[nodiscard]] int fportICLPort(SwitchHandle, int port); // above 0: a link between chassis
[[nodiscard]] int fportFcoEPort(SwitchHandle, int port);
// Makes a flex port an Ethernet port (0) or an FC port (1). 0 ok, else the text says why not.
[[nodiscard]] int fportFlexPort(SwitchHandle, int port, int mode, char* text, int size);

[[nodiscard]] int fportDisabled(SwitchHandle, int port);
[[nodiscard]] int fportPersistentlyDisabled(SwitchHandle, int port);       // also after a restart
[[nodiscard]] int fportDoDisable(SwitchHandle, int port, int, int reason); // 0 ok, as all below
[[nodiscard]] int fportDoEnable(SwitchHandle, int port, int);
[[nodiscard]] int portDisableAudit(int port); // these two also write the audit log
[[nodiscard]] int portEnableAudit(int port);
const char* portOpErrMsg(int code); // explains a code of these functions, or NULL

[[nodiscard]] int portGetName(int port, char text[256]);   // 0 and 1 ok, above 1 with a warning
[[nodiscard]] int portSetName(int port, const char* text); // call configUpdate afterwards; 0 or more ok

const char* fportStateName(SwitchHandle, int port); // of an active port
const char* fportPhysName(SwitchHandle, int port);  // of a port that is not active
// 2: online, or no module that can be read; 4: online; 11: no module
[[nodiscard]] int fportPhysState(SwitchHandle, int port);

// Physical conditions of a port. Not 0 when the condition is present.
[[nodiscard]] int fportPhysNoCard(SwitchHandle, int port);
[[nodiscard]] int fportPhysNoModule(SwitchHandle, int port);
[[nodiscard]] int fportPhysLaserFalt(SwitchHandle, int port);
[[nodiscard]] int fportPhysNoLight(SwitchHandle, int port);
[[nodiscard]] int fportPhysNoSync(SwitchHandle, int port);
[[nodiscard]] int fportPhysInSync(SwitchHandle, int port);
[[nodiscard]] int fportPhysPortFalt(SwitchHandle, int port);
[[nodiscard]] int fportPhysHardFalt(SwitchHandle, int port);
[[nodiscard]] int fportPhysDiagFalt(SwitchHandle, int port);
[[nodiscard]] int fportPhysLockRef(SwitchHandle, int port);

} // extern "C"
