// Records of the switch OS that the library fetches once and keeps, for the processes that host it.
#pragma once

#include <cstdint>

#include <pthread.h>

// The switch OS's own; its headers say what they hold.
struct EmChassisObject;
struct EmObject;
struct EsmPortConfig;
struct ExPortConfig;
struct FupRecord;
struct StateChange;

#pragma GCC visibility push(default)
extern "C" {

// ---- Firmware versions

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

// ---- Port settings, which two services only give out for all ports at once

// The first reader fetches them; each init fetches anew and returns the service's status. A port
// without settings gets zeros.

// EX-ports of the FC router. A get returns the status of the last fetch, or -1 without a record to fill.
int32_t mox_init_cache_isw_port_details(void);
int32_t mox_get_isw_port_details(int32_t port, ExPortConfig*);
void mox_uninit_isw_port_details(void);

// GE ports of the extension service. A get returns 0, or -1 when there are no settings at all.
int32_t mox_init_esm_portcfg(void);
int32_t mox_get_esm_portcfg(int32_t port, EsmPortConfig*);
void mox_uninit_esm_portcfg(void);

// ---- The environmental monitor

// Set by the daemon in its own process, where they take the place of messages. The records come from
// malloc. The number of objects, or a negative failure.
extern int32_t (*local_moxdGetAllEmObj)(EmObject** out);
// 0, or a failure.
extern int32_t (*local_moxdGetEmChassisObject)(EmChassisObject** out);

} // extern "C"
#pragma GCC visibility pop
