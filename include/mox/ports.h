// Media and trunks, for class modules and other programs.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// Lists the keys of the modules in the GE ports, as objects of Zorvant_Media. The class and the target are ignored.
MOX_Result mox_EnumerateGigeMediaInstanceKeys(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn,
                                              MOX_InstanceList* out);

// Makes a Zorvant_Media with the REST keys of the module in a port that runs in Ethernet mode.
MOX_Result mox_CreateTEMediaObjectWithKeys(MOX_Session*, const uint8_t switchWwn[8], int32_t port, MOX_Instance** out);

// Runs the Action of a Zorvant_TrunkArea (ENABLE, DISABLE or DISABLE_ALL) on the port that its PortName names. Requests
// cannot: the class has no Set. Failures become errors of the object.
MOX_Result mox_SetTrunkAreaInstance(MOX_Session*, MOX_Instance*);

// Reads up to 8 port numbers from a text such as "8,9,10". 0, or -1 with a count of 0 when the text holds anything
// else.
int32_t getPortListTA(const char* text, int32_t ports[8], int32_t* count);

// Sets the time limit for requests to the fabric service, in seconds and microseconds. Returns its argument.
int32_t* fabSetIpcTimeout(int32_t timeLimit[2]);

} // extern "C"
#pragma GCC visibility pop
