// What the switch's other software asks of the chassis without a request.
#pragma once

#include <mox/instance.h>

struct EmSensor;

#pragma GCC visibility push(default)
extern "C" {

// Checks the name and gives it to the chassis. The record is all zero on success.
mox_obj_err_t MOX_SetChassisName(const char* name);

// 0 when the release of the other control processor allows virtual fabrics, else -1.
int32_t checkFwVersionOnCP(void);

// The first such character among the first `length` of a text, or NULL.
const char* firmware_strnchr(const char* text, int32_t length, char wanted);

// Reads to whom the chassis is registered, and since when, into the three variables; every Get of the chassis
// does so too. 0; -1 the platform cannot be asked, -2 the chassis has no slots, -3 it is not registered; or the
// platform's status.
int32_t get_ron(void);
extern char roname[32];
extern char reg_org_date[9]; // "mar 2021" or "N/A"
extern int32_t rc_ron;

// "TEMP", "FAN", "VOLT", "RTpwr", "UNKNOWN" or "OTHER".
const char* convSensorTypeToString(const EmSensor*);

} // extern "C"
#pragma GCC visibility pop
