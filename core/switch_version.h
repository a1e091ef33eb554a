// The firmware version of every slot, asked once and kept: for the processes that host the library and
// hear of state changes.
#pragma once

#include <cstdint>

#include <pthread.h>

#include "tarix/fup.h"
#include "tarix/scn.h"

#pragma GCC visibility push(default)
extern "C" {

// One record a slot, slot 1 first; a fixed-port switch has one. NULL until they are first asked for.
extern FupRecord* switchVersionListInfo;
// The number of slots, then for each what the platform returned when asked.
extern int32_t* ReturnValue;
extern pthread_mutex_t switchVersionLock; // of both

// 0, or -1 when the versions are not known.
int32_t mox_switchVersionInitialize(void); // asks anew
int32_t mox_switchVersionSet(void);        // asks when that has not been done yet

// What the platform returned for the slot; -1: no such slot, or no versions; -2: slot 0 of a chassis.
// The second record is only cleared.
int32_t mox_switchVersionGet(int32_t slot, FupRecord*, uint8_t cleared[36]);

// A changed blade's version is asked anew, and all of them after a failover. 0 for other changes.
int32_t mox_switchVercionSCNSet(const StateChange*);
int32_t mox_HAscnHandleForVersion(const StateChange*);

// 1 when a component that takes part in high availability may restart now, in the given transaction.
int32_t checkHAtoRestart(int32_t transaction);

} // extern "C"
#pragma GCC visibility pop
