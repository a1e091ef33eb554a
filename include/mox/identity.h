// What the classes of identity and access offer to other components, and no operation table leads to.
#pragma once

#include <mox/instance.h>

// The security library's records of login servers. Those of TACACS+ are like those of RADIUS.
struct secRadConf_t;
struct secLdapConf_t;

#pragma GCC visibility push(default)
extern "C" {

// 1, with the first server of the list that has exactly this name; 0 when none has.
int radiusNameValid(const char* name, secRadConf_t* list, int count, secRadConf_t** found);
int tacacsNameValid(const char* name, secRadConf_t* list, int count, secRadConf_t** found);
int ldapNameValid(const char* name, secLdapConf_t* list, int count, secLdapConf_t** found);

// What the property ActiveDirectory of a Zorvant_AdirConfig asks for, by how it begins, in any case. The mode is 1 for
// "ON", 2 for "Adirlocalbackup", 3 for "Adirlocal", else 0; "Local" sets localOnly. The search always begins at the
// first property, whatever start is.
MOX_Result localAdirEnableRequested(MOX_Session*, MOX_Instance*, MOX_Property* start, int* requested, int* mode,
                                    int* localOnly);

// Succeeds and makes nothing: Zorvant_IPSECPolicy has no objects.
MOX_Result mox_CreateIPSecPolicyKeys(MOX_Session*, const uint8_t* targetWwn, MOX_Instance** out);

// Of SSH keys: "rsa", "dsa", "ecdsa".
extern const char algorithms[3][8];

} // extern "C"
#pragma GCC visibility pop
