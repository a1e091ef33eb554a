// The user, address and role of the request that the calling thread works on.
#pragma once

extern "C" {

const char* geps_name(void);
const char* geps_eff_name(void);
const char* geps_eff_ip_addr(void);
const char* geps_role(void);
const char* geps_app_name(void);
const char* geps_app_user_name(void);
[[nodiscard]] int geps_ad_code(void); // Admin Domain; 255: the physical fabric
[[nodiscard]] int geps_interface(void);
[[nodiscard]] int geps_auth_type(void); // 1: by a REST login

void gset_name(const char*);
void gset_eff_name(const char*);
void gset_eff_ip_addr(const char*);
void gset_role(const char*);
void gset_app_name(const char*);
void gset_app_user_name(const char*);
void gset_ad_code(int);
void gset_interface(int);

// Copies the request into the environment of the process, where other libraries of the switch OS and commands look for
// it: LOGIN_ID ("none" for nobody), ROLE_ID, CURRENT_AD and the audit context.
void geps_2env(void);

// Lets the switch OS look up named values of the calling thread's request.
void mox_registerGetNVData(void* (*get)(const char* name));

} // extern "C"
