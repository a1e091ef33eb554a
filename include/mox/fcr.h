// Objects and settings of FC routing, for other programs on the switch.
#pragma once

#include <pthread.h>

#include <mox/instance.h>

struct ExPort; // of the switch OS

#pragma GCC visibility push(default)
extern "C" {

// The first makes a Zorvant_PhantomPort with its keys; the second adds the other properties. What cannot be read
// becomes an error of the object.
MOX_Result mox_CreatePhantomPortObjectKeys(MOX_Session*, const uint8_t phantomWwn[8], const uint8_t portWwn[8],
                                           MOX_Instance** out);
MOX_Result mox_AddPhantomPortAttributes(MOX_Session*, const uint8_t phantomWwn[8], const uint8_t portWwn[8],
                                        MOX_Instance** port);

// Makes a Zorvant_LsanDevice with its keys and reads its other properties.
MOX_Result mox_CreateLsanDeviceObject(MOX_Session*, const uint8_t* targetWwn, uint16_t fabricId,
                                      const uint8_t portWwn[8], MOX_Instance** out);

// The lock of the cached EX-port settings (see mox/records.h).
extern pthread_mutex_t gisw_lock;

// The cached settings. Hold gisw_lock to read them.
extern ExPort* mox_ex_cfg_groups;
extern int32_t mox_ex_entries; // -1: not fetched
extern int32_t mox_fcr_err;    // the status of the last fetch

} // extern "C"
#pragma GCC visibility pop
