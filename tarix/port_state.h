// States of the FC ports, by user port number, and what changes them. The handle names their logical switch.
#pragma once

#include "tarix/switch.h"

extern "C" {

int fportICLPort(SwitchHandle, int port); // above 0: a link between chassis
int fportFcoEPort(SwitchHandle, int port);
// Makes a flex port an Ethernet port (0) or an FC port (1). 0 ok, else the text says why not.
int fportFlexPort(SwitchHandle, int port, int mode, char* text, int size);

int fportDisabled(SwitchHandle, int port);
int fportPersistentlyDisabled(SwitchHandle, int port); // over restarts, too
int fportDoDisable(SwitchHandle, int port, int, int reason); // 0 ok, as all below
int fportDoEnable(SwitchHandle, int port, int);
int portDisableAudit(int port); // these two also write the audit log
int portEnableAudit(int port);
const char* portOpErrMsg(int code); // why one of them failed; NULL: not known

int portGetName(int port, char text[256]); // 0 and 1 ok, above 1 with a warning
int portSetName(int port, const char* text); // then configUpdate; 0 or more ok

const char* fportStateName(SwitchHandle, int port); // of an active port
const char* fportPhysName(SwitchHandle, int port);  // of any other
int fportPhysState(SwitchHandle, int port);         // 2 and 4: online; 11: no module

// What keeps a port from being in sync; not 0 when it is so.
int fportPhysNoCard(SwitchHandle, int port);
int fportPhysNoModule(SwitchHandle, int port);
int fportPhysLaserFalt(SwitchHandle, int port);
int fportPhysNoLight(SwitchHandle, int port);
int fportPhysNoSync(SwitchHandle, int port);
int fportPhysInSync(SwitchHandle, int port);
int fportPhysPortFalt(SwitchHandle, int port);
int fportPhysHardFalt(SwitchHandle, int port);
int fportPhysDiagFalt(SwitchHandle, int port);
int fportPhysLockRef(SwitchHandle, int port);

} // extern "C"
