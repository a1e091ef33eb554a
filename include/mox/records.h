// Caches of records of the switch OS, for the processes that host the library.
#pragma once

#include <cstdint>

#include <pthread.h>

// Records of the switch OS, described in its own headers.
struct EmChassisObject;
struct EmObject;
struct EsmPortConfig;
struct ExPortConfig;
struct FupRecord;
struct StateChange;

#pragma GCC visibility push(default)
extern "C" {

// ---- Firmware versions

// The firmware version of each slot, from slot 1 on. A fixed-port switch has a single record. NULL until first used.
extern FupRecord* switchVersionListInfo;
// The number of slots, followed by the switch OS's result for each slot.
extern int32_t* ReturnValue;
extern pthread_mutex_t switchVersionLock; // protects both

// Fetch the versions, the second function only if that has not happened yet. 0, or -1 on failure.
int32_t mox_switchVersionInitialize(void);
int32_t mox_switchVersionSet(void);

// Copies the record of a slot and returns the switch OS's result for it; -1 when there is no such slot or no version,
// -2 for slot 0 of a chassis. `cleared` is filled with zeros.
int32_t mox_switchVersionGet(int32_t slot, FupRecord*, uint8_t cleared[36]);

// Pass state-change notifications on to these. The first then fetches the version of a changed blade, the second all
// versions after a failover. 0 for other notifications.
int32_t mox_switchVercionSCNSet(const StateChange*);
int32_t mox_HAscnHandleForVersion(const StateChange*);

// 1 when a high-availability component may restart now, as part of the given transaction.
int32_t checkHAtoRestart(int32_t transaction);

// ---- Port settings
//
// Two services deliver the settings of all ports at once, so the library caches them. The first read fetches them; the
// init functions fetch them again and return the status of the service. For a port without settings a read gives zeros.

// EX-ports of the FC router. A read returns the status of the last fetch, or -1 when the record is NULL.
int32_t mox_init_cache_isw_port_details(void);
int32_t mox_get_isw_port_details(int32_t port, ExPortConfig*);
void mox_uninit_isw_port_details(void);

// GE ports of the extension service. A read returns 0, or -1 when the service has delivered nothing.
int32_t mox_init_esm_portcfg(void);
int32_t mox_get_esm_portcfg(int32_t port, EsmPortConfig*);
void mox_uninit_esm_portcfg(void);

// ---- The environmental monitor

// Inside the daemon the library calls these hooks instead of sending messages. They store a block for the caller to
// free. The first returns the number of objects, or a negative error code; the second returns 0 or an error code.
extern int32_t (*local_moxdGetAllEmObj)(EmObject** out);
extern int32_t (*local_moxdGetEmChassisObject)(EmChassisObject** out);

} // extern "C"
#pragma GCC visibility pop
