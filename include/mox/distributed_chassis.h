// The chassis whose status the ChassisDistribute method has built last.
//
// The names are common words, so no other header brings them in, and the library never writes through them: a host
// may have a `domain` or a `wwn` of its own. To read the library's, use position-independent code or dlsym.
#pragma once

#include <stdint.h>

#pragma GCC visibility push(default)
extern "C" {

extern int32_t domain;
extern int32_t fid;
extern int32_t supportDist;
extern const char* chassisname;
extern char wwn[30];

// Or the linker would give a program copies, which stay empty.
#pragma weak domain
#pragma weak fid
#pragma weak supportDist
#pragma weak chassisname
#pragma weak wwn

} // extern "C"
#pragma GCC visibility pop
