// The chassis for which the method ChassisDistribute last reported a status.
//
// These variables have common names, such as `domain`, so no other header includes this one. A host may define
// variables with the same names; the library then still uses its own. To read the library's, compile as
// position-independent code or call dlsym.
#pragma once

#include <stdint.h>

#pragma GCC visibility push(default)
extern "C" {

extern int32_t domain;
extern int32_t fid;
extern int32_t supportDist;
extern const char* chassisname;
extern char wwn[30];

// As weak symbols they are not copied into a host program at its start. The copies would stay empty.
#pragma weak domain
#pragma weak fid
#pragma weak supportDist
#pragma weak chassisname
#pragma weak wwn

} // extern "C"
#pragma GCC visibility pop
