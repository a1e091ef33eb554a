// For front ends of the FICON control unit port.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// Gives the ports the names of a list of texts; an empty one leaves its port alone. 0, or the code of the first
// failure and its port.
int32_t setPortNameList(const MOX_Property*, int32_t* failedPort);

// An object as "name=value" lines between a head and a tail, and a result as an error block. The text is from
// malloc, and cut at 32767 characters.
MOX_Result mox_NVEncodeCUPInstance(MOX_Session*, MOX_Instance*, const char* head, const char* tail, char** out,
                                   uint32_t* length);
MOX_Result mox_NVEncodeErr(const MOX_Result* error, char** out, uint32_t* length);

} // extern "C"
#pragma GCC visibility pop
