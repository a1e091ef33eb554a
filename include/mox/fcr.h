// Objects of FC routing that other classes and programs build.
#pragma once

#include <pthread.h>

#include <mox/instance.h>

struct ExPort; // of the switch OS

#pragma GCC visibility push(default)
extern "C" {

// A Zorvant_PhantomPort with its keys, and then its other properties. What the router cannot tell is an error of
// that object.
MOX_Result mox_CreatePhantomPortObjectKeys(MOX_Session*, const uint8_t phantomWwn[8], const uint8_t portWwn[8],
                                           MOX_Instance** out);
MOX_Result mox_AddPhantomPortAttributes(MOX_Session*, const uint8_t phantomWwn[8], const uint8_t portWwn[8],
                                        MOX_Instance** port);

// A Zorvant_LsanDevice with its keys, after a Get.
MOX_Result mox_CreateLsanDeviceObject(MOX_Session*, const uint8_t* targetWwn, uint16_t fabricId,
                                      const uint8_t portWwn[8], MOX_Instance** out);

// Held from the fetch of the EX-port settings (mox/records.h) to their release.
extern pthread_mutex_t gisw_lock;

// Those settings as they are kept, to be read under that lock.
extern ExPort* mox_ex_cfg_groups;
extern int32_t mox_ex_entries; // -1: not fetched
extern int32_t mox_fcr_err;    // the status of the last fetch

} // extern "C"
#pragma GCC visibility pop
