// The message catalogue and the logs, for other software on the switch.
#pragma once

#include <pthread.h>

#include <mox/instance.h>

struct RasLibrary;
struct RasCatalogue;
struct RasFilter;

#pragma GCC visibility push(default)
extern "C" {

// Opens the message catalogue and fills the variables below. The catalogue stays open until the process ends. 0, or -1.
// Further calls do no harm.
int32_t __log_init__(void);
extern RasLibrary* log_msgcat;
extern const RasCatalogue* log_cat_ptr;
extern const RasFilter* log_msgid_fil;
extern int32_t log_msg_count;
extern int32_t log_init_check; // 1 once they are filled
extern pthread_mutex_t msgcat_Lock;

extern int32_t log_con; // above 1: failures are also printed on the console

extern const char* const raslogm_severity_str[5]; // "NONE", "CRITICAL", "ERROR", "WARNING", "INFO"

int32_t get_msg_count(const char* catalogue); // 0 when there is no such catalogue

MOX_Result mox_ClearAuditLogInstances(void);

// Adds the text of an audit message's reserved field to that in the buffer: nothing, unless the flag is 0.
// Returns its length, or -1.
int32_t get_auditm_reserved(char* buffer, int32_t size, int32_t flag);

int32_t get_totalslots(void); // of the chassis; -1 on failure

int32_t check_portwwn(const uint8_t wwn[8]); // 1 unless it is all zero

// Does nothing and returns success: the resource monitor has no settings.
MOX_Result mox_SetSysMonitorInstance(MOX_Session*, MOX_Instance*, const uint8_t* targetWwn);

} // extern "C"
#pragma GCC visibility pop
