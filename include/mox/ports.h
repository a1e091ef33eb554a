// Media and trunks, for class modules and other programs.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// The keys of the modules in the GE ports, as objects of Zorvant_Media. The class and the target are not used.
MOX_Result mox_EnumerateGigeMediaInstanceKeys(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn,
                                              MOX_InstanceList* out);

// The REST keys of the module in a port that runs as Ethernet, as an object of Zorvant_Media.
MOX_Result mox_CreateTEMediaObjectWithKeys(MOX_Session*, const uint8_t switchWwn[8], int32_t port, MOX_Instance** out);

// Does what the Action of a Zorvant_TrunkArea says (ENABLE, DISABLE or DISABLE_ALL) to the port of its PortName.
// The class itself has no Set. What goes wrong is an error of the object.
MOX_Result mox_SetTrunkAreaInstance(MOX_Session*, MOX_Instance*);

// The port numbers of a text such as "8,9,10". 0, or -1 with a count of 0 for more than 8 or for any other text.
int32_t getPortListTA(const char* text, int32_t ports[8], int32_t* count);

// Sets how long a request waits for the fabric service, in seconds and microseconds, and returns its argument.
int32_t* fabSetIpcTimeout(int32_t timeLimit[2]);

} // extern "C"
#pragma GCC visibility pop
