// States of the FC ports, by user port number, and what changes them. The handle names their logical switch.
#pragma once

#include "tarix/switch.h"

extern "C" {

[[nodiscard]] int fportICLPort(SwitchHandle, int port); // above 0: a link between chassis
[[nodiscard]] int fportFcoEPort(SwitchHandle, int port);
// Makes a flex port an Ethernet port (0) or an FC port (1). 0 ok, else the text says why not.
[[nodiscard]] int fportFlexPort(SwitchHandle, int port, int mode, char* text, int size);

[[nodiscard]] int fportDisabled(SwitchHandle, int port);
[[nodiscard]] int fportPersistentlyDisabled(SwitchHandle, int port);       // over restarts, too
[[nodiscard]] int fportDoDisable(SwitchHandle, int port, int, int reason); // 0 ok, as all below
[[nodiscard]] int fportDoEnable(SwitchHandle, int port, int);
[[nodiscard]] int portDisableAudit(int port); // these two also write the audit log
[[nodiscard]] int portEnableAudit(int port);
const char* portOpErrMsg(int code); // why one of them failed; NULL: not known

[[nodiscard]] int portGetName(int port, char text[256]);   // 0 and 1 ok, above 1 with a warning
[[nodiscard]] int portSetName(int port, const char* text); // then configUpdate; 0 or more ok

const char* fportStateName(SwitchHandle, int port);       // of an active port
const char* fportPhysName(SwitchHandle, int port);        // of any other
[[nodiscard]] int fportPhysState(SwitchHandle, int port); // 2 and 4: online; 11: no module

// What keeps a port from being in sync; not 0 when it is so.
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
