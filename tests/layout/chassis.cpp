/*
 * States sizes and offsets of the records for extension blades, the hardware service and control
 * processors, and the types of two functions.
 */
#include "tests/layout/statements.h"

#include "tarix/blades.h"
#include "tarix/chassis_services.h"
#include "tarix/ham.h"

SIZE(EsmBladeConfig, 36);
AT(EsmBladeConfig, veMode, 12);
AT(EsmBladeConfig, changes, 24);

SIZE(EsmProcessorStatus, 142);
AT(EsmProcessorStatus, processor, 2);
// An odd offset, so the member must be of a kind that needs no alignment.
AT(EsmProcessorStatus, version, 15);
AT(EsmHaStatus, count, 132);
AT(EsmHaStatus, entries, 140);

AT(HardwareService, result, 4);
AT(HardwareService, command, 16);
ROOM(HardwareService, 20);
FUNCTION(sysCtrlGetHWRevision, void(SystemModule*, int, uint32_t*));

AT(CpStatus, flags, 8);
AT(CpStatus, slot, 16);
AT(CpStatus, rebootReason, 276);
ROOM(CpStatus, 307);
FUNCTION(get_peer_ip_str, int(char*));
