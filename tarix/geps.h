// The environment of the calling thread's request: who asks, from where, in which role.
#pragma once

extern "C" {

const char* geps_name(void);
const char* geps_eff_name(void);
const char* geps_eff_ip_addr(void);
const char* geps_role(void);
const char* geps_app_name(void);
const char* geps_app_user_name(void);
int geps_ad_code(void); // Admin Domain; 255: the physical fabric
int geps_interface(void);
int geps_auth_type(void); // 1: by a REST login

void gset_name(const char*);
void gset_eff_name(const char*);
void gset_eff_ip_addr(const char*);
void gset_role(const char*);
void gset_app_name(const char*);
void gset_app_user_name(const char*);
void gset_ad_code(int);
void gset_interface(int);

// Hands the environment to the child processes started from now on.
void geps_2env(void);

// Lets the switch OS look up named values of the calling thread's request.
void mox_registerGetNVData(void* (*get)(const char* name));

} // extern "C"
