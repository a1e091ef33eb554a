// Functions for other software on the switch that needs the chassis but sends no request documents.
#pragma once

#include <mox/instance.h>

struct EmSensor;

#pragma GCC visibility push(default)
extern "C" {

// Changes the name of the chassis. Returns an error record without an error on success.
mox_obj_err_t MOX_SetChassisName(const char* name);

// 0 when the release of the other control processor allows virtual fabrics, else -1.
int32_t checkFwVersionOnCP(void);

// Finds a character among the first `length` characters of a text, or returns NULL.
const char* firmware_strnchr(const char* text, int32_t length, char wanted);

// Reads the registered organisation and the date of registration into the three variables below. Every Get of the
// chassis does the same. Returns 0; -1 when the platform cannot be asked, -2 when the chassis has no slots, -3 when it
// is not registered; or the platform's status.
int32_t get_ron(void);
extern char roname[32];
extern char reg_org_date[9]; // "mar 2021" or "N/A"
extern int32_t rc_ron;

// "TEMP", "FAN", "VOLT", "RTpwr", "UNKNOWN" or "OTHER".
const char* convSensorTypeToString(const EmSensor*);

} // extern "C"
#pragma GCC visibility pop
