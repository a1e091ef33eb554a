// Functions for front ends of the FICON control unit port (CUP).
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// Names the ports in order from a list of texts. An empty text leaves its port as it is. Returns 0, or the code of the
// first failure and stores the port that failed.
int32_t setPortNameList(const MOX_Property*, int32_t* failedPort);

// Write an object as lines of "name=value" between `head` and `tail`, or a result as an error block. The caller frees
// the text, which has at most 32767 characters.
MOX_Result mox_NVEncodeCUPInstance(MOX_Session*, MOX_Instance*, const char* head, const char* tail, char** out,
                                   uint32_t* length);
MOX_Result mox_NVEncodeErr(const MOX_Result* error, char** out, uint32_t* length);

} // extern "C"
#pragma GCC visibility pop
