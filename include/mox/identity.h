// Functions for login servers and SSH keys, for other programs on the switch.
#pragma once

#include <mox/instance.h>

// Records of the security library for login servers. TACACS+ servers use the record of RADIUS servers.
struct secRadConf_t;
struct secLdapConf_t;

#pragma GCC visibility push(default)
extern "C" {

// Find a server in a list by its exact name. 1 when it is there, else 0.
int radiusNameValid(const char* name, secRadConf_t* list, int count, secRadConf_t** found);
int tacacsNameValid(const char* name, secRadConf_t* list, int count, secRadConf_t** found);
int ldapNameValid(const char* name, secLdapConf_t* list, int count, secLdapConf_t** found);

// Reads the property ActiveDirectory of a Zorvant_AdirConfig. The mode is 1 for "ON", 2 for "Adirlocalbackup", 3 for
// "Adirlocal", else 0; "Local" sets localOnly. Only the beginning of the value counts, in upper or lower case. The
// argument `start` is ignored.
MOX_Result localAdirEnableRequested(MOX_Session*, MOX_Instance*, MOX_Property* start, int* requested, int* mode,
                                    int* localOnly);

// Does nothing and returns success: the class Zorvant_IPSECPolicy has no objects.
MOX_Result mox_CreateIPSecPolicyKeys(MOX_Session*, const uint8_t* targetWwn, MOX_Instance** out);

// The algorithms of SSH keys: "rsa", "dsa", "ecdsa".
extern const char algorithms[3][8];

} // extern "C"
#pragma GCC visibility pop
