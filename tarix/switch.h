// The current logical switch, its state, and its fabric.
#pragma once

#include "tarix/records.h"

extern "C" {

// The current logical switch of the calling thread, 0 to 127.
[[nodiscard]] int getMySwitch(void);
void setMySwitch(int logicalSwitch); // no effect when there is no such switch

[[nodiscard]] int tarix_init(int logicalSwitch, int); // opens the switch services; 0 ok

[[nodiscard]] int fswitchStateGet(SwitchHandle); // 1 online, 2 disabled, 4 testing
[[nodiscard]] int fswitchEnable(SwitchHandle);
[[nodiscard]] int fswitchDisable(SwitchHandle);
[[nodiscard]] int switchEnableAudit(SwitchHandle); // these two also make an entry in the audit log
[[nodiscard]] int switchDisableAudit(SwitchHandle);
[[nodiscard]] int fswitchBeaconGet(SwitchHandle); // not 0: it is on
[[nodiscard]] int fswitchBeaconSet(SwitchHandle, int on);
[[nodiscard]] int fswitchisFCRCapable(SwitchHandle, int slot); // 1: its hardware routes between fabrics

void fgetNodeName(SwitchHandle, uint8_t wwn[8]);           // writes nothing on failure
[[nodiscard]] int fgetMyDomain(SwitchHandle);              // also while it is disabled; -1: none
void fsetMyDomain(int domain);                             // of the current logical switch, while it is disabled
[[nodiscard]] int fisSwitch71FeatureCapable(SwitchHandle); // 0: a control processor has older firmware
void fgetDomainLst(SwitchHandle, uint8_t list[256]);       // the number of domains, then one byte for each
[[nodiscard]] int ffabGetWwn(SwitchHandle, int domain, uint8_t wwn[8]);

// 24-bit FC address of a domain's controller; -1: none.
[[nodiscard]] int fabGetElementID(const SwitchRecord*, int domain);

// WWNs and their texts of 23 characters, "10:00:02:0a:0b:00:00:01".
void wwnfmt_r(const uint8_t wwn[8], char* text, int size);
[[nodiscard]] int wwnscanf(const char* text, uint8_t wwn[8]); // negative when the text is no WWN

} // extern "C"
